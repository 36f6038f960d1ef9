/*
 * Carries MIDI from a freely assigned device into the engines and back. The dispatch wraps what a
 * control sends in a message to all managers, each manager rebuilds a MIDI event from it for the
 * learning code of its own engine, and reflected events are queued for output again.
 */
#include "model/remote/generic_ctlr_spec.h"

#include "model/remote/remote_dispatch.h"
#include "model/remote/remote_manager.h"
#include "platform/midi_bytes.h"

namespace quarlo_model {

using namespace quarlo_event;

class GenericRemoteDispatch final : public Class<GenericRemoteDispatch, RemoteDispatch> {
 public:
  static constexpr ClassInfo kClass{typeCode("gcfd"), "GenericRemoteDispatch", "GenericRemoteDispatch"};

  void controlMoved(int key, const Event& event) override {
    const auto* midi = dynamic_cast<const MidiEvent*>(&event);
    // Program changes and keys outside 1 to 34 stop here. The managers get the rest under
    // kRmGenericControl, the one type that their handleEvent unpacks.
    if (midi && midi->getEventType() != kProgramChange && key >= 1 && key <= GenericCtlrSpec::kLastKey)
      sendRemoteMidiMessage(kAllManagers, *midi, kRmGenericControl);
  }
};

class GenericRemoteManager final : public Class<GenericRemoteManager, RemoteManager> {
 public:
  static constexpr ClassInfo kClass{typeCode("prfm"), "GenericRemoteManager", "GenericRemoteManager"};

  void handleEvent(Event* event) override {
    const auto* command =
        event->getEventType() == kRmGenericControl ? dynamic_cast<RemoteParamCommand*>(event) : nullptr;
    // An event of another type, or one with this type that isn't a RemoteParamCommand, is left to
    // the base class.
    if (!command) return RemoteManager::handleEvent(event);
    const unsigned type = command->firstWord;
    // The words go back in the order in which newMidiEvent takes them, with the type first.
    if (type == kNoteOn || type == kControlChange)  // the end of a note has no parameter
      engine().domainHandleMidiLearnEvent(MidiEvent::newMidiEvent(mm(), type, command->secondWord,
                                                                  float(command->thirdWord), command->value.asFloat()));
  }
  bool teaches(unsigned learnType) const override { return learnType == kMidiLearnForParam; }
  bool wantsMidiReflectionEvents() const override { return true; }
  void handleMidiReflectionEvent(MidiEvent* event) override {
    // The channels above those of MIDI are learned from performance controllers.
    if (event->getChannelExt() < midi::kChannels) queueMidiOutput(cloneOf(event));
  }
};

RemoteDispatch* GenericCtlrSpec::createRemoteDispatch(bool multipleManagers, const HashMap* inputs,
                                                      const HashMap* outputs) {
  return initialised(GenericRemoteDispatch::make(mm()), this, multipleManagers, inputs, outputs);
}
RemoteManager* GenericCtlrSpec::createRemoteManager(bool multipleManagers) {
  return initialised(GenericRemoteManager::make(mm()), this, multipleManagers);
}

}  // namespace quarlo_model
