#pragma once
#include <vector>

#include "model/media/osc/ip_port_addr.h"
#include "model/rack/device/midi_endpoint.h"
#include "model/remote/controller_spec.h"
#include "model/remote/pick_up.h"
#include "model/remote/remote_param_command.h"
#include "model/runtime/base/entity.h"
#include "model/runtime/events/remote_events.h"

namespace quarlo_event {
class OscEvent;
}

namespace quarlo_model {

using quarlo_base::Command;
using quarlo_base::entityId;
using quarlo_base::Message;
using quarlo_event::MidiEvent;
using quarlo_event::OscEvent;
using quarlo_event::RemoteParamCommand;

// The device's half of a running controller, in the dispatcher's domain: it has the ports, turns what the device sends
// into events for the managers in the engines, and sends the device what they want it to show. A plug-in's dispatch
// serves the managers of all instances; one of them has the focus.
//
// A family of controllers whose user assigns them overrides controlMoved(), others handleMidiEvent() or
// handleOscEvent().
class RemoteDispatch : public Class<RemoteDispatch, quarlo_base::Entity> {
 public:
  static constexpr ClassInfo kClass{typeCode("remd"), "RemoteDispatch", "RemoteDispatch"};
  void fields(Fields& f) override;

  // `inputs` and `outputs` hold MIDI endpoints by name, here and below.
  virtual void init(ControllerSpec*, bool multipleManagers, const HashMap* inputs, const HashMap* outputs);
  virtual void shutdown();  // gives everything back; its directory lets it go

  // Finds its ports, and runs when they are there. Again whenever devices come or go, or the set-up changes.
  void setupInputsAndOutputs(const HashMap* inputs, const HashMap* outputs);
  virtual void bound() {}              // after each time: for what depends on the channel
  virtual void refreshController() {}  // the device shows everything anew
  virtual void resetController() {}    // it shows nothing
  void setEnabled(bool enabled);       // its managers follow
  void disableSelfAndManagers() { setEnabled(false); }
  bool getEnabled() const { return enabled_; }

  ControllerSpec* getControllerSpec() const { return spec_; }
  String* getName() const { return spec_->name; }
  bool controllerSpecMatches(const ControllerSpec&) const;  // the same set-up, perhaps edited
  void prepareForNewControllerSpec();                       // gives up what depends on the old one
  virtual void setControllerSpec(ControllerSpec*);

  // Input ------------------------------------------------------------------------------------------------------------
  virtual bool wantsMidiEvent(const MidiEndpoint*, const MidiEvent&) const;
  virtual void handleMidiEvent(const MidiEndpoint*, MidiEvent* event);
  virtual void handleOscEvent(const IpPortAddr* sender, OscEvent*);
  bool isFull() const;  // then OSC events are dropped: anybody in the network may send them, faster than engines take
  void handleEvent(Event*) override;

  void render();  // once a pass: what has come goes to the managers

  // Output -----------------------------------------------------------------------------------------------------------
  virtual void queueMidiEvent(const MidiEvent*);
  void queueMidiEvents(const ArrayList*);
  void queueMidiSysEx(std::span<const uint8_t> message);  // also while it doesn't run
  void sendMidiOnString(int key);                         // the control's light goes on, if it has one
  void sendMidiOffString(int key);

  // Managers ---------------------------------------------------------------------------------------------------------
  void registerRemoteManager(entityId);
  void unRegisterRemoteManagerForDomain(unsigned domainId);
  virtual void newRemoteManagerRegistered(size_t index) {}
  virtual void remoteManagerUnRegistered() {}
  int indexOfRemoteManager(entityId) const;  // -1: not here
  size_t getNumRemoteManagers() const { return managers_.size(); }
  size_t getCurrManagerIndex() const { return currManagerIndex_; }
  void setCurrManagerByEid(entityId);
  void moveFocusTo(int index);  // if there is such a manager
  bool isPlugin() const { return multipleManagers_; }

  entityId refForCurrManager() const;  // none: no manager is there

  // There is one way to the managers: all that is sent reaches them in order, with the next render(). However much it
  // is, one event carries it. A dispatch that doesn't run drops it.
  static constexpr size_t kAllManagers = ~size_t(0);  // as an index: each gets a copy
  void sendMessageToRemoteManager(size_t index, Message* message) { queueControl(index, message); }
  void sendMessageToRemoteManager(size_t index, unsigned eventType, Object* arg = nullptr, Object* value = nullptr);
  void sendMessageToCurrManager(unsigned eventType) { sendMessageToRemoteManager(currManagerIndex_, eventType); }
  void sendMessageToAllRemoteManagers(Message* message) { queueControl(kAllManagers, message); }
  void sendCommandToRemoteManager(size_t index, Command* command) { queueControl(index, command); }
  void sendCommandToAllRemoteManagers(Command* command) { queueControl(kAllManagers, command); }
  void sendRemoteMidiMessage(size_t index, const MidiEvent&, unsigned eventType);  // for the manager to play it anew
  void forwardMidiToRemoteManager(size_t index, MidiEvent*);                       // to the module in focus

  // What a device asks of the manager in focus.
  void toggleTransport() { sendMessageToCurrManager(kRmToggleTransport); }
  void toggleMainRecord() { sendMessageToCurrManager(kRmToggleMainRecord); }
  void toggleRtaRecording() { sendMessageToCurrManager(kRmToggleRtaRecording); }
  void toggleRtaModulePlayback() { sendMessageToCurrManager(kRmToggleRtaModulePlayback); }
  void toggleRtaAllPlayback() { sendMessageToCurrManager(kRmToggleRtaAllPlayback); }
  void exitCurrPlaylistLoop() { sendMessageToCurrManager(kRmExitPlaylistLoop); }
  void undo() { sendMessageToCurrManager(kRmUndo); }
  void redo() { sendMessageToCurrManager(kRmRedo); }

 protected:
  enum RtaState { kRtaOff, kRtaWaiting, kRtaRecording };
  virtual void idle() {}                               // once a pass, before what is queued leaves
  virtual void controlMoved(int key, const Event&) {}  // that has a description
  virtual void uiSetCurrentGroupIndex(int index) {}    // the windows show another stack
  bool cameHere(const OscEvent&) const;                // to the port of this set-up
  static bool isRelease(const Event&);                 // of a button

  void queueOscEvent(OscEvent*);

  const MidiEndpoint* getMidiInputEndpoint() const { return input_; }
  const MidiEndpoint* getAltMidiInputEndpoint() const { return editInput_; }
  MidiOutputEndpoint* getMidiOutputEndpoint() const { return output_; }  // null: none is bound
  int getMidiOutChannel() const { return midiOutChannel_; }
  void setMidiOutChannel(int channel) { midiOutChannel_ = channel; }
  int getCurrGroupIndex() const { return currGroupIndex_; }  // in the project of the manager in focus; -1: none
  RtaState getRtaState() const { return rtaState_; }

  PickUp pickUp_;

 private:
  void queueControl(size_t manager, Event*);
  void sendControls();
  void flushControls();
  void deliver(size_t manager, Message*);
  void tell(size_t manager, Message*);
  void packOsc();
  void sendMidiString(const String*);
  bool runsOnOsc();
  void tellIndex(size_t index);

  Ref<ControllerSpec> spec_;
  bool enabled_ = false, multipleManagers_ = false;
  Ref<MidiEndpoint> input_, editInput_;
  Ref<MidiOutputEndpoint> output_;
  unsigned openOscPort_ = 0, takenOscPort_ = 0;  // the second: by another program, as the user knows
  int midiOutChannel_ = 0;

  std::vector<entityId> managers_;  // in order of registration
  size_t currManagerIndex_ = 0;
  int currGroupIndex_ = -1;
  RtaState rtaState_ = kRtaOff;

  Ref<ArrayList> controls_, oscEvents_;  // for the managers
  size_t controlsFor_ = kAllManagers;
  unsigned controlsOut_ = 0;  // events full of them that the managers have not taken yet
};

// For the factories of the set-ups.
template <class Half, class... Arguments>
Half* initialised(Half* half, Arguments... arguments) {
  half->init(arguments...);
  return half;
}

}  // namespace quarlo_model
