#include "model/remote/controller_spec.h"

#include <algorithm>

#include "model/events/midi_event.h"
#include "model/events/osc_event.h"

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

void ControllerSpec::wasRead() {
  if (!midiInputNames_) midiInputNames_ = ArrayList::newArray(mm(), 2);
  if (!midiOutputNames_) midiOutputNames_ = ArrayList::newArray(mm(), 2);
  if (!midiChannels_) midiChannels_ = ParamValueArray::newArray(mm(), 2);
  if (!eventMetas_) eventMetas_ = ArrayList::newArray(mm(), 64);
  for (size_t i = 0; i < midiChannels_->size(); ++i)
    if (const int channel = midiChannels_->get(i).asInt(); channel < 0 || channel > 16) midiChannels_->set(i, 0);
}

ControllerIo ControllerSpec::io() const {
  ControllerIo io;
  const auto is = [this](std::initializer_list<unsigned> types) {
    return std::find(types.begin(), types.end(), setupType) != types.end();
  };
  if (is({3, 4, 7})) io.mode = 2;
  if (is({1, 2, 4, 5, 8, 10, 18, 19, 22, 23, 24})) io.nav = ControllerIo::kMidi;
  if (is({3, 6, 7})) io.nav = ControllerIo::kOsc;
  if (is({2, 10})) io.edit = ControllerIo::kMidi;
  if (is({3, 4, 7})) io.edit = ControllerIo::kOsc;
  return io;
}

String* ControllerSpec::descriptionForKey(int key) const {
  return String::newFromCString(mm(), labelFor(controls(), key, controls().empty() ? "???" : "????"));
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
void ControllerSpec::setupOscParamDefault(int key) { setEventMeta(key, OscEventMeta::newOscEventMeta(mm(), "")); }

void ControllerSpec::genDefaultMapping() {
  for (const ControlRow& row : controls())
    for (int i = 0; i < row.midi; ++i) setupMidiParamDefault(row.first + i);
}

bool ControllerSpec::metaMatch(int key, const Event& event) const {
  const EventMeta* meta = getEventMeta(key);
  return meta && meta->matches(event);
}

EventMeta* ControllerSpec::findMatchingEvent(const Event& event, int& key) const {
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
  if (const auto* osc = dynamic_cast<const OscEvent*>(&event)) return osc->getNumericArgument1();
  const auto* midi = dynamic_cast<const MidiEvent*>(&event);
  if (!midi || event.getEventType() == kNoteOff) return 0;
  return event.getEventType() == kControlChange ? midi->getData3() : pressValue(event, key);
}

int ControllerSpec::flip(unsigned number, unsigned offset) {
  if (number >= kNumbers) return 0;
  autoToggles_.value.flip(offset + number);
  return autoToggles_.value[offset + number];
}

}  // namespace quarlo_model
