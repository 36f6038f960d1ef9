/*
 * Connects a performance surface, and a keyboard beside it, to the managers. The surface's keys
 * fall into zones by number: modes, stacks and actions are pressed and lit here, while knobs and
 * buttons from kStackKnob on are passed along as MIDI. The dispatch remembers which mode is lit,
 * and a manager can change that light by reporting its mode. Because the code compares keys with <
 * and >=, the order of PerfCtlrSpec::Key is part of its logic.
 */
#include "model/remote/perf_ctlr_spec.h"

#include "model/remote/perf_remote_manager.h"
#include "model/remote/remote_dispatch.h"

namespace quarlo_model {

using namespace quarlo_event;
using quarlo_base::Integer;
using PerfKey = PerfCtlrSpec::Key;

class PerfRemoteDispatch final : public Class<PerfRemoteDispatch, RemoteDispatch> {
 public:
  static constexpr ClassInfo kClass{typeCode("prfd"), "PerfRemoteDispatch", "PerfRemoteDispatch"};

  void handleMidiEvent(const MidiEndpoint* endpoint, MidiEvent* event) override {
    const unsigned type = event->getEventType();
    // The two tests are independent: if one endpoint serves as both surface and keyboard, its
    // events go both ways.
    if (endpoint == getMidiInputEndpoint()) RemoteDispatch::handleMidiEvent(endpoint, event);
    if (endpoint == getAltMidiInputEndpoint() &&
        (type == kNoteOn || type == kNoteOff || type == kPitchWheel || type == kControlChange))
      sendRemoteMidiMessage(getCurrManagerIndex(), *event, kRmPerfKeyboard);
  }

  void handleEvent(Event* event) override {
    if (event->getEventType() != kRmPerfMode) return RemoteDispatch::handleEvent(event);
    const auto* message = dynamic_cast<StandardMessage*>(event);
    // Only the light follows. Sending the key as well would return the mode to the manager that
    // has just reported it.
    if (const auto* mode = message ? dynamic_cast<Integer*>(message->getValue()) : nullptr) light(mode->getIntValue());
  }

  // The surface plays on without its keyboard, whose keys nobody will hear go up.
  void bound() override {
    const int keyboard = getAltMidiInputEndpoint() ? getAltMidiInputEndpoint()->uniqueId : 0;
    // The new id is stored whatever happens, and the message goes out only if there was a keyboard
    // before and it is another one now. The first binding is therefore silent.
    if (const int before = std::exchange(keyboard_, keyboard); before && before != keyboard)
      sendMessageToCurrManager(kRmFocusLost);
  }

  // The light is that of the plug-in in focus. Each of them keeps its mode.
  void newRemoteManagerRegistered(size_t index) override {
    allMidiStringsOff();
    // A newcomer in focus starts without a mode. If it is not in focus, the lit mode is switched
    // on again after the general darkness.
    if (index == getCurrManagerIndex()) litMode_ = PerfKey::kModeOff;
    if (litMode_ != PerfKey::kModeOff) sendMidiOnString(litMode_);
  }
  void remoteManagerUnRegistered() override {
    if (getNumRemoteManagers()) sendMessageToCurrManager(kRmFocusTaken);
  }

 protected:
  void uiSetCurrentGroupIndex(int index) override {
    if (isPlugin()) error("PerfRemoteDispatch::uiSetCurrentGroupIndex: %d NIY!!\n", index);
  }

  void controlMoved(int key, const Event& event) override {
    const auto* midi = dynamic_cast<const MidiEvent*>(&event);
    if (!midi) return;
    // Knobs come before the test for a release, since their MIDI event is passed on whole,
    // whatever its value.
    if (key >= PerfKey::kStackKnob) {
      if (key < PerfKey::kStackButton) sendRemoteMidiMessage(getCurrManagerIndex(), *midi, kRmPerfStackKnob);
      // Global controls reach all managers, those of a stack only the one in focus.
      if (key >= PerfKey::kGlobalKnob && key <= PerfKey::kLastGlobalButton)
        sendRemoteMidiMessage(kAllManagers, *midi, kRmPerfGlobalKnob);
    } else if (isRelease(event)) {
      release(key);
    } else {
      press(key);
    }
  }

 private:
  void allMidiStringsOff() {
    using enum PerfCtlrSpec::Key;
    for (const int key : {kModeOff, kModeRealtimeRec, kModeStepRec, kModeTranspose, kModeThru, kPrevStack, kNextStack,
                          kClear, kErase, kInvert, kMute, kPrevPreset, kNextPreset, kDupPreset, kRevertPreset})
      sendMidiOffString(key);
  }

  void press(int key) {
    // Modes light themselves in pressMode. Keys between kModeOps and kPrevStack do nothing.
    if (key <= PerfKey::kModeOps) return pressMode(key);
    if (key < PerfKey::kPrevStack) return;
    if (key == PerfKey::kMute) {
      // Mute changes its light at each press and release() leaves it alone; the other keys here
      // light up at once.
      muted_ = !muted_;
      muted_ ? sendMidiOnString(key) : sendMidiOffString(key);
    } else {
      sendMidiOnString(key);
    }
    // From kClear on a key is an action for the manager in focus. What remains below are the stack
    // keys.
    if (key >= PerfKey::kClear) return sendKey(key, true);
    if (key == PerfKey::kNextStack && isPlugin()) return focusNextPlugin();
    if (isPlugin()) return;
    // Outside a plug-in the first manager changes stacks. For a stack button the number counts
    // from 0: kStack + 2 sends 2.
    sendMessageToRemoteManager(
        0, StandardMessage::newStandardMsg(mm(),
                                           key == PerfKey::kPrevStack   ? kRmPerfPrevStack
                                           : key == PerfKey::kNextStack ? kRmPerfNextStack
                                                                        : kRmPerfStack,
                                           {}, {}, nullptr, Integer::newInteger(mm(), key - PerfKey::kStack)));
  }

  void release(int key) {
    // Mute and the stack buttons keep their light when let go.
    if (key < PerfKey::kPrevStack || key == PerfKey::kMute || (key >= PerfKey::kStack && key <= PerfKey::kLastStack))
      return;
    sendMidiOffString(key);
    // Erase alone is also reported when it goes up, so the manager can tell how long it is held.
    if (key == PerfKey::kErase) sendKey(key, false);
  }

  // One of them is on. Pressed again, it goes off.
  void pressMode(int key) {
    if (key == litMode_) key = PerfKey::kModeOff;
    light(key);
    sendKey(key, true);
  }

  void light(int mode) {
    // After this test the old light goes off before litMode_ is overwritten, as it is the only
    // record of which one is on.
    if (mode == litMode_) return;
    sendMidiOffString(litMode_);
    sendMidiOnString(mode);
    litMode_ = mode;
  }

  void sendKey(int key, bool pressed) {
    // The key travels as the parameter and the press as its value, 1 or 0.
    sendCommandToRemoteManager(
        getCurrManagerIndex(),
        RemoteParamCommand::newSetParamCmd(mm(), kRmPerfKey, getEntityId(), {}, 0, unsigned(key), 0, int(pressed)));
  }

  void focusNextPlugin() {
    if (getNumRemoteManagers() < 2) return;
    // This must come before the focus moves, because sendKey addresses the manager in focus and
    // the mode to end is that of the plug-in being left.
    if (litMode_ != PerfKey::kModeOff) sendKey(PerfKey::kModeOff, true);
    light(PerfKey::kModeOff);
    // After the last comes the first: with three managers, 2 leads to 3 % 3 = 0.
    moveFocusTo(int((getCurrManagerIndex() + 1) % getNumRemoteManagers()));
  }

  int litMode_ = PerfKey::kModeOff;
  int keyboard_ = 0;  // its endpoint's id; 0: none
  bool muted_ = false;
};

RemoteDispatch* PerfCtlrSpec::createRemoteDispatch(bool multipleManagers, const HashMap* inputs,
                                                   const HashMap* outputs) {
  return initialised(PerfRemoteDispatch::make(mm()), this, multipleManagers, inputs, outputs);
}
RemoteManager* PerfCtlrSpec::createRemoteManager(bool multipleManagers) {
  return initialised(PerfRemoteManager::make(mm()), this, multipleManagers);
}

}  // namespace quarlo_model
