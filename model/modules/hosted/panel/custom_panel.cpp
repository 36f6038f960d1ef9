/*
 * Turns a move of a control on the musician's panel into a parameter change in another module, a
 * MIDI controller event, or both. setParamById finds the control by its custom parameter and sets
 * the target at once, while the controller event waits in pendingMidi_ until render() puts it on
 * the MIDI output. The layout passes through the property as a clone, so a window edits its own
 * copy. Targets are held as module numbers, so they have to be remapped when ids change and
 * dropped when their module goes. preProdSetup must run before events can be queued.
 */
#include "model/modules/hosted/panel/custom_panel.h"

#include "model/rack/port/patchbay.h"

namespace quarlo_module {

void CustomPanel::init() {
  ModuleType::init();
  createDefaultPanelSpec();
}

void CustomPanel::createDefaultPanelSpec() {
  constexpr struct {
    ControlSpec::Type type;
    const char* name;
    float x, y, width, height;
  } kRows[] = {{ControlSpec::kLabel, "Lbl ", 72, 100, 50, 18},
               {ControlSpec::kKnob, "Knob ", 77, 60, 35, 35},
               {ControlSpec::kButton, "Button ", 70, 30, 50, 18}};
  constexpr int kColumns = 8, kColumnWidth = 72;

  panelSpec_ = PanelSpec::newPanelSpec(mm());
  unsigned nextParam = kFirstCustomParam;
  for (const auto& row : kRows) {
    for (int column = 0; column < kColumns; ++column) {
      auto* control = ControlSpec::newControlSpec(mm(), row.type, row.x + float(column * kColumnWidth), row.y,
                                                  row.width, row.height);
      control->setLabel(row.name + std::to_string(column + 1));
      // Numbers run on across the rows: the knobs take kFirstCustomParam + 0 to 7, the buttons + 8
      // to 15. Labels take none.
      if (row.type != ControlSpec::kLabel) control->customParamId = nextParam++;
      panelSpec_->addControlSpec(control);
    }
  }
}

void CustomPanel::fields(Fields& f) {
  ModuleType::fields(f);
  f.segment();
  f.ref(panelSpec_);
  f.own(pendingMidi_);
}

void CustomPanel::wasRead() {
  ModuleType::wasRead();
  // A module read without a layout gets the default one.
  if (!panelSpec_) createDefaultPanelSpec();
}

void CustomPanel::copyFrom(Object* source) {
  ModuleType::copyFrom(source);
  // setPanelSpec clones, so the two modules don't share a layout.
  setPanelSpec(as<CustomPanel>(source)->panelSpec_);
}

// A target that has not come along is still there in the same project. In another, its id is a stranger's.
void CustomPanel::remapEids(unsigned domainId, unsigned oldScope, const HashMap* oldToNew) {
  ModuleType::remapEids(domainId, oldScope, oldToNew);
  for (size_t i = 0; panelSpec_ && i < panelSpec_->numControlSpecs(); ++i) {
    ControlSpec* control = panelSpec_->getControlSpecAtIndex(i);
    if (!control || control->targetModuleId <= 0) continue;
    const entityId old{uint16_t(domainId), uint16_t(oldScope), kModuleEntity, uint16_t(control->targetModuleId)};
    // If module 12 was copied as 40, the control now points to 40. If it isn't in the map, 12
    // stays within the same scope and is cleared in another.
    if (const auto* target = oldToNew->get<quarlo_base::EntityRef>(old)) {
      control->targetModuleId = target->getEntityId().id;
    } else if (oldScope != getEntityId().scope) {
      control->targetModuleId = ControlSpec::kNoTarget;
    }
  }
}

// Clears the module number of each control whose target isGone reports. The control itself stays,
// with its MIDI assignment.
template <class IsGone>
void CustomPanel::forgetTargets(IsGone isGone) {
  for (size_t i = 0; panelSpec_ && i < panelSpec_->numControlSpecs(); ++i)
    if (ControlSpec* control = panelSpec_->getControlSpecAtIndex(i); control && control->targetModuleId > 0)
      if (isGone(unsigned(control->targetModuleId))) control->targetModuleId = ControlSpec::kNoTarget;
}

void CustomPanel::moduleWillBeDeleted(StandardModule* module) {
  ModuleType::moduleWillBeDeleted(module);
  forgetTargets([&](unsigned id) { return id == module->getModuleId(); });
}

void CustomPanel::preProdSetup(EngineContext* context) {
  constexpr size_t kUsualMostPending = 64;
  ModuleType::preProdSetup(context);
  // Until this has run, sendMidiIfNeeded and render() return without doing anything.
  pendingMidi_ = ArrayList::newArray(mm(), kUsualMostPending);
}

Object* CustomPanel::getProperty(unsigned id, int index, Object* arg) {
  if (id != kPropPanelSpec) return ModuleType::getProperty(id, index, arg);
  return cloneOf(panelSpec_);
}

void CustomPanel::setProperty(unsigned id, int index, Object* value, Object* arg) {
  if (id != kPropPanelSpec) return ModuleType::setProperty(id, index, value, arg);
  setPanelSpec(dynamic_cast<PanelSpec*>(value));
  // The panel's window may not know yet what was deleted.
  if (const Patchbay* patchbay = getPatchbay()) forgetTargets([&](unsigned id) { return !patchbay->findModule(id); });
}

ParamValue CustomPanel::getParamById(unsigned id, unsigned index) const {
  // A custom parameter reads as 0, whatever was last set.
  return isCustomParam(id) ? ParamValue(0) : ModuleType::getParamById(id, index);
}

void CustomPanel::setParamById(unsigned id, unsigned index, ParamValue value, SetOptions options) {
  if (!isCustomParam(id)) return ModuleType::setParamById(id, index, value, options);
  // Comes before the control is looked up, so the change is reported even if no control uses the
  // parameter.
  setParamChanged(id, int(index), value, options.refNum);
  const ControlSpec* control = panelSpec_ ? panelSpec_->getControlSpecWithParam(id) : nullptr;
  if (!control) return;
  // The various origins that count as by hand reach the target as plain kHand; others pass
  // unchanged.
  sendParamChangeIfNeeded(*control, value.asFloat(), isByHand(options.origin) ? Origin::kHand : options.origin);
  sendMidiIfNeeded(*control, value.asFloat());
}

void CustomPanel::sendParamChangeIfNeeded(const ControlSpec& control, float value, Origin origin) {
  StandardModule* target = getPatchbay() ? getPatchbay()->findModule(unsigned(control.targetModuleId)) : nullptr;
  const auto id = unsigned(control.targetParamId), index = control.targetIndex();
  const ParamMeta* meta = target ? target->getModuleMeta()->getParamMetaForParamId(id) : nullptr;
  // A control that has no target, or whose target lacks the parameter, ends here quietly; one that
  // only sends MIDI takes this way too. Parameters of other types than float are not driven.
  if (!meta || meta->type != kFloatParam || index >= target->numParamItems(id)) return;
  float min = 0, max = 1;
  target->getMinMaxValuesForParam(id, index, meta, &min, &max);
  // The target's range has the last word, not the control's: 1.5 sent to a parameter from 0 to 1
  // sets 1.
  target->setParamById(id, index, music::limitValue(value, min, max), {.origin = origin});
}

// The controller follows the control's travel, whatever range it has for its target.
void CustomPanel::sendMidiIfNeeded(const ControlSpec& control, float value) {
  if (control.midiAssnType != ControlSpec::kController || !pendingMidi_) return;
  // With a control from 20 to 220, the value 70 is sent as a travel of 0.25.
  pendingMidi_->add(MidiEvent::newCcEvent(mm(), channelField(int(control.midiAssnChannel)),
                                          dataByteOf(int(control.midiAssnNum)), control.travelOf(value)));
}

void CustomPanel::render(RenderContext* context) {
  // Without a control frame there is no slot to write to, so the queue is kept for a later pass.
  if (!context->controlFrames || !pendingMidi_) return;
  MidiEvent** out = midiOf(context, kMidiOut);
  // passed tells whether the last pass was bypassed, passesMidi_ whether this one is. Only when
  // the first is true and the second is not may notes that went through still be sounding.
  const bool passed = std::exchange(passesMidi_, bypassed());
  if (passesMidi_) return copyMidiInToOut(context, midiOf(context, kMidiIn), out);
  if (passed) portOf(kMidiOut)->endNotes(0);  // their own ends would not get through any more
  // Whatever was queued since the last pass goes out together in the first slot.
  if (isConnected(kMidiOut))
    for (size_t i = 0; i < pendingMidi_->size(); ++i) addMidiEvent(out[0], pendingMidi_->get<MidiEvent>(i));
  // Emptied even if nothing is connected, or old moves would burst out at a later connection.
  pendingMidi_->clear();
}

}  // namespace quarlo_module
