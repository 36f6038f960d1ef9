/*
 * Eight buttons whose state parameters are polled once in each pass and turned into control levels
 * and MIDI messages. paramWasSet keeps radio groups to one pressed button as states are set;
 * render then compares each state with what buttons_ remembers, and sendChange sends the
 * difference. Because only the state at the pass counts, a press and release between two passes
 * sends nothing. The on and off texts take no part in this and are only kept as properties.
 */
#include "model/modules/midi/button_box.h"

#include <algorithm>

namespace quarlo_module {

void ButtonBox::fields(Fields& f) {
  NamedItems::fields(f);
  for (Ref<ArrayList>& list : strings_) f.ref(list);
}

void ButtonBox::subObjects(Fields& f) {
  NamedItems::subObjects(f);
  for (Ref<ArrayList>& list : strings_) f.ref(list);
}

void ButtonBox::copyFrom(Object* source) {
  NamedItems::copyFrom(source);
  // Copying through the properties yields separate strings and creates the lists where they are
  // missing.
  for (const unsigned id : {kPropOnString, kPropOffString})
    for (int button = 0; button < int(kButtons); ++button)
      if (Object* text = as<ButtonBox>(source)->getProperty(id, button, nullptr))
        setProperty(id, button, text, nullptr);
}

Object* ButtonBox::getProperty(unsigned id, int index, Object* arg) {
  if (id != kPropOnString && id != kPropOffString) return NamedItems::getProperty(id, index, arg);
  // The two ids are consecutive, so the difference is 0 for the on texts and 1 for the off texts.
  // The list is null until a text is first set.
  const ArrayList* list = strings_[id - kPropOnString];
  return cloneOf(list ? list->get<String>(itemOf(index, arg)) : nullptr);
}

void ButtonBox::setProperty(unsigned id, int index, Object* value, Object* arg) {
  if (id != kPropOnString && id != kPropOffString) return NamedItems::setProperty(id, index, value, arg);
  if (itemOf(index, arg) >= kButtons) return;
  Ref<ArrayList>& list = strings_[id - kPropOnString];
  if (!list) list = ArrayList::newArray(mm(), kButtons);
  const auto* text = dynamic_cast<String*>(value);
  list->set(itemOf(index, arg), text ? String::newFromCString(mm(), text->view()) : nullptr);
}

void ButtonBox::paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) {
  NamedItems::paramWasSet(id, index, oldValue, newValue);
  // Only a button that goes on can push others out. The zeros set below end here if they come back
  // through this method, so the calls do not run on.
  if (id != kState || newValue.asInt() != 1 || unsigned(index) >= kButtons) return;
  const int group = intValue(kMode, unsigned(index));
  if (group < kRadioA || group > kRadioD) return;
  // With buttons 0, 2 and 5 in kRadioA and 5 on, pressing 2 sets 5 to 0; button 0 is off already
  // and is not set again. Other groups and plain toggles are left alone.
  for (unsigned other = 0; other < kButtons; ++other)
    if (other != unsigned(index) && intValue(kMode, other) == group && intValue(kState, other))
      setIntParamById(kState, other, 0);
}

// A preset, a file or a copy may have been made while one was pressed.
void ButtonBox::forgetPresses() {
  // Only momentary buttons are released, since nothing else would let them go; toggles and radio
  // buttons keep their stored state.
  for (unsigned n = 0; n < kButtons; ++n)
    if (intValue(kMode, n) == kMomentary && intValue(kState, n)) setIntParamById(kState, n, 0);
}

void ButtonBox::initProductionData() {
  NamedItems::initProductionData();
  forgetPresses();
}

void ButtonBox::presetWasSet(unsigned n) {
  NamedItems::presetWasSet(n);
  // Setting the number that prevPresetNum() gives leaves a held button pressed.
  if (n != prevPresetNum()) forgetPresses();
}

void ButtonBox::sendChange(unsigned n, bool on, MidiEvent*& out) {
  Button& button = buttons_[n];
  const Note now{channelField(intValue(kChannel, 0)), dataByteOf(intValue(kNumber, n))};
  const int message = intValue(kMessage, n);
  // A sounding note is ended with the channel and number it began with, not with the present
  // settings. If 60 is held and the number becomes 64, the note off goes out for 60; the button
  // has not changed, so the line after this block returns and no note on for 64 follows until the
  // next press.
  if (button.note && (!on || message != kSendsNote || button.note != now)) {
    addMidiEvent(out,
                 MidiEvent::newNoteOffEvent(mm(), button.note->channel, float(button.note->number), kReleaseVelocity));
    button.note.reset();
  }
  // This must come after the note off above, which is also due when the button stays on but its
  // settings change. Remembered states begin as off, so a button that is on at the first pass
  // sends its message then.
  if (std::exchange(button.on, on) == on) return;
  // A controller reports both directions, 1 for on and 0 for off, while a program change is sent
  // only on the press.
  if (message == kSendsController) addMidiEvent(out, MidiEvent::newCcEvent(mm(), now.channel, now.number, on));
  if (message == kSendsProgram && on) addMidiEvent(out, MidiEvent::newProgChangeEvent(mm(), now.channel, now.number));
  if (message != kSendsNote || !on) return;
  addMidiEvent(out, MidiEvent::newNoteOnEvent(mm(), now.channel, float(now.number), 1));
  // Remembered so that the matching note off can be sent whatever the parameters are by then.
  button.note = now;
}

void ButtonBox::render(RenderContext* context) {
  // Without frames there is no first slot for messages; the change is not lost, as buttons_ is not
  // updated either.
  if (!context->controlFrames) return;
  for (unsigned n = 0; n < kButtons; ++n) {
    const bool on = intValue(kState, n);
    std::fill_n(getMediaBuffer(context, kCvPort, kOutputPort, n)->cv(), context->controlFrames, float(on));
    sendChange(n, on, midiOf(context, kMidiOut)[0]);
  }
}

}  // namespace quarlo_module
