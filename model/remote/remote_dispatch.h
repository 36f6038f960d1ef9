#pragma once
#include <vector>

#include "model/media/osc/ip_port_addr.h"
#include "model/rack/device/midi_endpoint.h"
#include "model/remote/controller_spec.h"
#include "model/remote/pick_up.h"
#include "model/runtime/events/remote_events.h"
#include "model/remote/remote_param_command.h"
#include "model/runtime/base/entity.h"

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
  void handleEvent(Event*) override;

  virtual void render();  // once a pass: what has come goes to the managers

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

  void sendMessageToRemoteManager(size_t index, Message*);
  void sendMessageToRemoteManager(size_t index, unsigned eventType, Object* arg = nullptr, Object* value = nullptr);
  void sendMessageToCurrManager(unsigned eventType) { sendMessageToRemoteManager(currManagerIndex_, eventType); }
  void sendMessageToAllRemoteManagers(Message*);  // each gets a copy
  void forwardMidiToRemoteManager(size_t index, MidiEvent*);

 protected:
  virtual void controlMoved(int key, const Event&) {}  // that has a description
  virtual void uiSetCurrentGroupIndex(int index) {}    // the windows show another stack
  bool cameHere(const OscEvent&) const;                // to the port of this set-up
  static bool isRelease(const Event&);                 // of a button

  // What controls do reaches the managers with the next render(), in order: however much it is, one event carries it.
  static constexpr size_t kAllManagers = ~size_t(0);
  void queueControl(size_t manager, Event* control);
  void queueControl(size_t manager, unsigned eventType, const MidiEvent&);  // for the manager to play it anew
  void queueOscEvent(OscEvent*);

  const MidiEndpoint* getMidiInputEndpoint() const { return input_; }
  const MidiEndpoint* getAltMidiInputEndpoint() const { return editInput_; }
  int getMidiOutChannel() const { return midiOutChannel_; }
  void setMidiOutChannel(int channel) { midiOutChannel_ = channel; }
  int getCurrGroupIndex() const { return currGroupIndex_; }  // in the project of the manager in focus; -1: none
  unsigned getRtaState() const { return rtaState_; }         // 0 off, 1 waits to record, 2 records

  PickUp pickUp_;

 private:
  void sendControls();
  void packOsc();
  void sendMidiString(const String*);
  bool runsOnOsc();
  void tellIndex(size_t index);

  Ref<ControllerSpec> spec_;
  bool enabled_ = false, multipleManagers_ = false;
  Ref<MidiEndpoint> input_, editInput_;
  Ref<MidiOutputEndpoint> output_;
  unsigned openOscPort_ = 0;
  int midiOutChannel_ = 0;

  std::vector<entityId> managers_;  // in order of registration
  size_t currManagerIndex_ = 0;
  int currGroupIndex_ = -1;
  unsigned rtaState_ = 0;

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
