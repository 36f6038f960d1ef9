/*
 * Holds a panel as data: controls with their place, range, target and MIDI assignment, and the
 * list that keeps them in order. Controls are found by their custom parameter through a search of
 * that list, so a change to a number needs no other update. valueAt and travelOf convert between a
 * control's travel from 0 to 1 and the value in its range. The list may be null or have null
 * entries, which the searches pass over.
 */
#include "model/modules/hosted/panel/panel_spec.h"

#include <cmath>

#include "model/music/units.h"

namespace quarlo_model {

ControlSpec* ControlSpec::newControlSpec(MemoryManager* mm, uint32_t type, float x, float y, float width,
                                         float height) {
  ControlSpec* control = make(mm);
  control->type = type;
  control->x = x;
  control->y = y;
  control->width = width;
  control->height = height;
  return control;
}

void ControlSpec::fields(Fields& f) {
  f.segment();
  for (uint32_t* word : {&type, &flags, &layoutFlags}) f.u32(*word);
  f.ref(label);
  for (float* number : {&minValue, &maxValue, &x, &y, &width, &height}) f.f32(*number);
  for (int32_t* target : {&targetModuleId, &targetParamId, &targetParamIndex}) f.s32(*target);
  // reserved_ keeps its place in this sequence, although clone() sets it to 0.
  for (uint32_t* word : {&customParamId, &reserved_, &midiAssnType, &midiAssnNum, &midiAssnNum2, &midiAssnChannel})
    f.u32(*word);
  f.f32(midiAssnMinValue);
  f.f32(midiAssnMaxValue);
  f.ref(midiAssnString);
}

Object* ControlSpec::clone() {
  ControlSpec* clone = copy();
  clone->reserved_ = 0;
  return clone;
}

std::string_view ControlSpec::getTypeDescription() const {
  static constexpr std::string_view kNames[] = {
      "None",       "Label",          "Button",       "Slider",   "Menu",        "Number Box",
      "Slider Row", "Timing Scane",   "Multi Button", "Port Box", "Control Row", "Port View",
      "XY Pad",     "Knob",           "Envelope",     "Grid",     "Fader Pad",   "Timing Row",
      "LED",        "Audio Waveform", "Keyboard",     "Meter"};
  // The type is the index into the table, so the order of the names matters: 13 gives "Knob", and
  // 22 or more gives "Unknown".
  return type < std::size(kNames) ? kNames[type] : "Unknown";
}

// Equal ends would make travelOf divide by zero. Testing the difference also rules out finite ends
// too far apart for a float, such as -3e38 and 3e38. A reversed range is allowed.
bool ControlSpec::hasRange() const { return minValue != maxValue && std::isfinite(maxValue - minValue); }

// From 10 to 0, a travel of 0.25 gives 7.5. The travel is not limited here, so 1.5 goes beyond the
// end.
float ControlSpec::valueAt(float travel) const { return hasRange() ? std::lerp(minValue, maxValue, travel) : travel; }

float ControlSpec::travelOf(float value) const {
  // The inverse of valueAt, but limited: from -12 to 12, the value 6 gives 18 / 24 = 0.75, and 20
  // gives 1. Without a range the value itself is limited to 0 to 1.
  return music::limitValue(hasRange() ? (value - minValue) / (maxValue - minValue) : value, 0, 1);
}

PanelSpec* PanelSpec::newPanelSpec(MemoryManager* mm, float size) {
  PanelSpec* panel = make(mm);
  panel->size = size;
  panel->controls_ = ArrayList::newArray(mm);
  return panel;
}

void PanelSpec::fields(Fields& f) {
  f.segment();
  f.ref(controls_);
  f.f32(size);
  f.u32(flags);
}

void PanelSpec::addControlSpec(ControlSpec* control) {
  if (!controls_) controls_ = ArrayList::newArray(mm());
  controls_->add(control);
}

void PanelSpec::removeControlSpec(const ControlSpec* control) {
  // A control that isn't in the list, or a list that is null, gives -1 and nothing is removed.
  if (const int index = controls_ ? controls_->indexOf(control) : -1; index >= 0)
    controls_->removeItemAt(size_t(index));
}

int PanelSpec::getIndexForControlSpecWithParam(unsigned customParamId) const {
  // If two controls have the same number, the first in the list is found.
  for (size_t i = 0; i < numControlSpecs(); ++i)
    if (const ControlSpec* control = getControlSpecAtIndex(i); control && control->customParamId == customParamId)
      return int(i);
  return -1;
}

ControlSpec* PanelSpec::getControlSpecWithParam(unsigned customParamId) const {
  const int index = getIndexForControlSpecWithParam(customParamId);
  return index < 0 ? nullptr : getControlSpecAtIndex(size_t(index));
}

unsigned PanelSpec::freeCustomParam() const {
  // Gives the lowest number that no control uses: with the first and third taken, it is the
  // second. 0 means that all are taken. The isCustomParam test keeps other numbers from indexing
  // outside the array.
  std::array<bool, kLastCustomParam - kFirstCustomParam + 1> taken{};
  for (size_t i = 0; i < numControlSpecs(); ++i)
    if (const ControlSpec* control = getControlSpecAtIndex(i); control && isCustomParam(control->customParamId))
      taken[control->customParamId - kFirstCustomParam] = true;
  const auto free = std::ranges::find(taken, false);
  return free == taken.end() ? 0 : kFirstCustomParam + unsigned(free - taken.begin());
}

}  // namespace quarlo_model
