/*
 * Keeps a controller's set-up and translates between its messages and its keys. A key is the index
 * of a description in eventMetas_, which may have holes. An incoming event is first matched to a
 * key, then valueForEvent turns it into a number, asking pressValue of the derived class about
 * presses of notes and programs. New set-ups get their descriptions from the control rows.
 */
#include "model/remote/controller_spec.h"

#include <algorithm>
#include <cmath>

#include "model/runtime/events/midi_event.h"
#include "model/runtime/events/osc_event.h"
#include "platform/midi_bytes.h"

namespace quarlo_model {

using namespace quarlo_event;

void ControllerSpec::initSelf() {
  midiInputNames_ = ArrayList::newArray(mm(), 2);
  midiOutputNames_ = ArrayList::newArray(mm(), 2);
  midiChannels_ = ParamValueArray::newArray(mm(), 2);
  eventMetas_ = ArrayList::newArray(mm(), 64);
}

void ControllerSpec::fields(Fields& f) {
  f.segment();
  f.ref(name);
  f.ref(uuid);
  f.u32(setupType);
  f.u32(enabled);
  f.ref(midiInputNames_);
  f.ref(midiOutputNames_);
  f.ref(midiChannels_);
  f.ref(eventMetas_);
  f.u32(oscPortNum);
  f.own(filePath);
}

// Lists that the file left out are replaced by new ones, since the accessors use them without a
// null check. A channel outside 0 to midi::kChannels becomes 0, which stands for any channel.
void ControllerSpec::wasRead() {
  if (!midiInputNames_) midiInputNames_ = ArrayList::newArray(mm(), 2);
  if (!midiOutputNames_) midiOutputNames_ = ArrayList::newArray(mm(), 2);
  if (!midiChannels_) midiChannels_ = ParamValueArray::newArray(mm(), 2);
  if (!eventMetas_) eventMetas_ = ArrayList::newArray(mm(), 64);
  for (size_t i = 0; i < midiChannels_->size(); ++i)
    if (const int channel = midiChannels_->get(i).asInt(); channel < 0 || channel > midi::kChannels)
      midiChannels_->set(i, 0);
}

// A type missing from a list keeps that member's default. For example, kOscGridMidiNavSetup gets a
// second connection for editing, navigates by MIDI and edits by OSC.
ControllerIo ControllerSpec::io() const {
  ControllerIo io;
  const auto is = [this](std::initializer_list<unsigned> types) {
    return std::find(types.begin(), types.end(), setupType) != types.end();
  };
  if (is({kOscGridOscNavSetup, kOscGridMidiNavSetup, kMidiKnobsOscNavSetup})) io.mode = ControllerIo::kEditConnection;
  if (is({kClassicGridSetup, kRgbGridSetup, kOscGridMidiNavSetup, kMidiKnobsSetup, kFootSetup, kPushSetup, kLpad2Setup,
          kLpadProSetup, kLpadPro3Setup, kLpadMini3Setup, kLpadXSetup}))
    io.nav = ControllerIo::kMidi;
  if (is({kOscGridOscNavSetup, kOscKnobsSetup, kMidiKnobsOscNavSetup})) io.nav = ControllerIo::kOsc;
  if (is({kRgbGridSetup, kPushSetup})) io.edit = ControllerIo::kMidi;
  if (is({kOscGridOscNavSetup, kOscGridMidiNavSetup, kMidiKnobsOscNavSetup})) io.edit = ControllerIo::kOsc;
  return io;
}

String* ControllerSpec::descriptionForKey(int key) const {
  const ControlRow* row = rowFor(controls(), key);
  // Three question marks: the set-up declares no controls at all. Four: it has some, but none with
  // this key.
  return String::newFromCString(mm(), row ? row->labelFor(key) : controls().empty() ? "???" : "????");
}

// Descriptions --------------------------------------------------------------------------------------------------------

ParamValueArray* ControllerSpec::getEventKeys() const {
  ParamValueArray* keys = ParamValueArray::newArray(mm(), eventMetas_->size());
  for (int key = 0; key < int(eventMetas_->size()); ++key)
    if (getEventMeta(key)) keys->add(key);
  return keys;
}

void ControllerSpec::setupMidiParamDefault(int key) {
  setEventMeta(key, MidiEventMeta::newMidiEventMeta(mm(), kUnassignedEvent));
}
void ControllerSpec::setupOscParamDefault(int key, std::string_view address) {
  setEventMeta(key, OscEventMeta::newOscEventMeta(mm(), address));
}

// A row with first 10, midi 4 and cc 20 gives keys 10 to 13 the controllers 20 to 23; with cc 0
// they are left to be learned. For OSC, the address "/fader%d" becomes "/fader1" for the row's
// first key. A kPage row takes its count from controlsOnPage, so it yields nothing when that is 0.
void ControllerSpec::genDefaultMapping(unsigned eventType, int controlsOnPage) {
  if (eventType != kControlChange && eventType != kOscEvent) return;
  for (const ControlRow& row : controls()) {
    const int count = eventType == kOscEvent ? row.osc : row.midi;
    for (int i = 0; i < (count == ControlRow::kPage ? controlsOnPage : count); ++i) {
      if (eventType == kOscEvent) {
        setupOscParamDefault(row.first + i, numbered(row.address, i + 1));
      } else if (row.cc) {
        setEventMeta(row.first + i, MidiEventMeta::newMidiCcMeta(mm(), row.cc + i, int(getMidiEditChannel())));
      } else {
        setupMidiParamDefault(row.first + i);
      }
    }
  }
}

bool ControllerSpec::metaMatch(int key, const Event& event) const {
  const EventMeta* meta = getEventMeta(key);
  return meta && meta->matches(event);
}

EventMeta* ControllerSpec::findMatchingEvent(const Event& event, int& key) const {
  // Goes up by key, so of two controls with the same message the lower key wins.
  for (int i = 0; i < int(eventMetas_->size()); ++i) {
    if (!metaMatch(i, event)) continue;
    key = i;
    return getEventMeta(i);
  }
  return nullptr;
}

// Values --------------------------------------------------------------------------------------------------------------

float ControllerSpec::valueForEvent(const Event& event, int key) {
  if (!getEventMeta(key)) return 0;
  // NaN and infinity become 0 before they can reach a parameter.
  if (const auto* osc = dynamic_cast<const OscEvent*>(&event))  // whatever a host on the network sends
    return std::isfinite(osc->getNumericArgument1()) ? osc->getNumericArgument1() : 0;
  const auto* midi = dynamic_cast<const MidiEvent*>(&event);
  // Releases end here, so pressValue sees only presses and a release doesn't flip a toggle.
  if (!midi || midi->isNoteOffEquivalent()) return 0;
  return event.getEventType() == kControlChange ? midi->getData3() : pressValue(event, key);
}

float ControllerSpec::valueForEvent(const Event& event, int key, bool& autoScale) {
  if (const EventMeta* meta = getEventMeta(key)) autoScale = meta->autoScale;
  return valueForEvent(event, key);
}

// Programs and notes have separate halves of one bit set: program 60 uses bit 60, note 60 bit
// kNumbers + 60. After a reset the first press gives 1, the second 0. A number out of range, also
// a negative one cast to unsigned, gives 0 and changes no bit.
int ControllerSpec::flip(unsigned number, unsigned offset) {
  if (number >= kNumbers) return 0;
  autoToggles_.value.flip(offset + number);
  return autoToggles_.value[offset + number];
}

}  // namespace quarlo_model
