#pragma once
#include <bitset>

#include "model/remote/controls.h"
#include "model/remote/event_meta.h"
#include "model/runtime/base/array_list.h"
#include "model/runtime/base/hash_map.h"
#include "model/runtime/primitive/param_value_array.h"
#include "platform/midi_bytes.h"

namespace quarlo_model {

using quarlo_base::ArrayList;
using quarlo_base::HashMap;
using quarlo_base::String;
using quarlo_event::Event;
using quarlo_event::EventMeta;

class RemoteDispatch;
class RemoteManager;

// A member that copies don't take over: they start with a new one.
template <class T>
struct NotCopied {
  NotCopied() = default;
  NotCopied(const NotCopied&) {}
  NotCopied& operator=(const NotCopied&) { return *this; }
  T value{};
};

// The kinds of set-ups, as their files number them.
enum SetupKind : unsigned {
  kClassicGridSetup = 1,
  kRgbGridSetup = 2,
  kOscGridOscNavSetup = 3,
  kOscGridMidiNavSetup = 4,
  kMidiKnobsSetup = 5,
  kOscKnobsSetup = 6,
  kMidiKnobsOscNavSetup = 7,
  kFootSetup = 8,
  kMidiTransportSetup = 9,
  kPushSetup = 10,
  kGenericOscSetup = 11,
  kUnnamedSetup = 12,
  kOscTransportSetup = 13,
  kMidiMix4Setup = 14,
  kOscMix4Setup = 15,
  kMidiMix8Setup = 16,
  kOscMix8Setup = 17,
  kLpad2Setup = 18,
  kLpadProSetup = 19,
  kPerfSetup = 20,
  kGenericMidiSetup = 21,
  kLpadPro3Setup = 22,
  kLpadMini3Setup = 23,
  kLpadXSetup = 24,
};

// The set-up of one hardware or OSC controller, as the user stored it: what it is, where it is connected, and which
// message comes from which of its controls. From a copy each domain makes its half of the running controller: the
// dispatcher a RemoteDispatch, which has the device, and every engine a RemoteManager, which acts on the model.
class ControllerSpec : public Class<ControllerSpec, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("ctls"), "ControllerSpec", "CtlrSpec"};
  void fields(Fields&) override;
  void wasRead() override;
  Object* clone() override { return copy(); }

  // The controller's halves, whole and registered as entities; null where there is none.
  virtual RemoteDispatch* createRemoteDispatch(bool multipleManagers, const HashMap* inputs, const HashMap* outputs) {
    return nullptr;
  }
  virtual RemoteManager* createRemoteManager(bool multipleManagers) { return nullptr; }
  virtual void setupForRemoteControl() {}  // on the copy that is going to run, once

  virtual std::span<const ControlRow> controls() const { return {}; }
  virtual ControllerIo io() const;
  virtual String* descriptionForKey(int key) const;
  virtual int controlTypeForKey(int key) const { return kPlainControl; }

  String* getMidiInputName(size_t i) const { return midiInputNames_->get<String>(i); }  // 0: to play, 1: to edit
  String* getMidiOutputName(size_t i) const { return midiOutputNames_->get<String>(i); }
  void setMidiInputName(size_t i, const String* name) { midiInputNames_->set(i, copyOf(name)); }
  void setMidiOutputName(size_t i, const String* name) { midiOutputNames_->set(i, copyOf(name)); }
  unsigned getMidiChannel(size_t i) const { return unsigned(midiChannels_->get(i).asInt()); }  // 1 to 16; 0: any
  void setMidiChannel(size_t i, int channel) { midiChannels_->set(i, channel); }
  unsigned getMidiNavChannel() const { return getMidiChannel(0); }
  unsigned getMidiEditChannel() const { return getMidiChannel(midiChannels_->size() > 1 ? 1 : 0); }

  ParamValueArray* getEventKeys() const;  // of the controls that have a description
  EventMeta* getEventMeta(int key) const { return key < 0 ? nullptr : eventMetas_->get<EventMeta>(size_t(key)); }
  void setEventMeta(int key, EventMeta* meta) { eventMetas_->set(size_t(key), meta); }
  void setupMidiParamDefault(int key);  // still to be learned
  void setupOscParamDefault(int key, std::string_view address = "");
  bool metaMatch(int key, const Event&) const;
  EventMeta* findMatchingEvent(const Event&, int& key) const;  // the first; null, and the key stays: none

  // What a control sent, as a number: a position, 1 or 0 for a switch.
  float valueForEvent(const Event&, int key);
  float valueForEvent(const Event&, int key, bool& autoScale);  // the flag stays for a key without a description
  // Devices whose buttons only send a program or a note: each press switches between 1 and 0.
  int nextValueForProg(unsigned program) { return flip(program, 0); }
  int nextValueForNoteOn(unsigned note) { return flip(note, kNumbers); }
  void resetAutoToggles() { autoToggles_.value.reset(); }

  Ref<String> name;  // managers find their dispatch by it
  Ref<String> uuid;  // tells one set-up from another, whatever their names
  Ref<String> filePath;
  uint32_t setupType = 0;
  uint32_t enabled = 0;
  uint32_t oscPortNum = 0;  // 0: none
  static constexpr unsigned kFirstOscPort = 1025;
  NotCopied<bool> modified;  // in the editor, since it was saved

 protected:
  void initSelf() override;
  virtual float pressValue(const Event&, int key) { return 0; }  // of a note or a program
  // The descriptions that a new set-up has. `eventType`: of a controller or of OSC, else none.
  void genDefaultMapping(unsigned eventType, int controlsOnPage = 0);

 private:
  static constexpr unsigned kNumbers = midi::kDataValues;
  String* copyOf(const String* text) const { return text ? String::newFromCString(mm(), text->view()) : nullptr; }
  int flip(unsigned number, unsigned offset);

  Ref<ArrayList> midiInputNames_, midiOutputNames_;
  Ref<ParamValueArray> midiChannels_;
  Ref<ArrayList> eventMetas_;  // by key, with holes
  NotCopied<std::bitset<2 * kNumbers>> autoToggles_;
};

}  // namespace quarlo_model
