/*
 * Turns button and knob events into actions on the session's master clock. The dispatch reduces
 * each event to a key and a value and sends them as one kRmTransportKey message; the manager
 * unpacks that message and acts on it in press(). Other events go on to the base manager. The two
 * classes share no state, so the message is their whole contract.
 */
#include "model/remote/transport_ctlr_spec.h"

#include <algorithm>

#include "model/modules/clock/groove_clock.h"
#include "model/remote/remote_dispatch.h"
#include "model/remote/remote_manager.h"

namespace quarlo_model {

using namespace quarlo_event;
using quarlo_base::Float;
using quarlo_base::Integer;
using TransportKey = TransportCtlrSpec::Key;

// Only a note-on gives its velocity; other events keep the base class's value.
float TransportCtlrSpec::pressValue(const Event& event, int key) {
  const bool note = event.getEventType() == kNoteOn;
  return note ? as<const MidiEvent>(event).getVelocity() : MappedCtlrSpec::pressValue(event, key);
}

class TrRemoteDispatch final : public Class<TrRemoteDispatch, RemoteDispatch> {
 public:
  static constexpr ClassInfo kClass{typeCode("trrd"), "TrRemoteDispatch", "TrRemoteDispatch"};

  void controlMoved(int key, const Event& event) override {
    const float value = getControllerSpec()->valueForEvent(event, key);
    // The key travels as the argument and the number as the value. handleEvent() below reads them
    // back by those places and types, so both ends must change together.
    sendMessageToRemoteManager(getCurrManagerIndex(), StandardMessage::newStandardMsg(mm(), kRmTransportKey, {}, {},
                                                                                      Integer::newInteger(mm(), key),
                                                                                      Float::newFloat(mm(), value)));
  }
};

class TrRemoteManager final : public Class<TrRemoteManager, RemoteManager> {
 public:
  static constexpr ClassInfo kClass{typeCode("trrm"), "TrRemoteManager", "TrRemoteManager"};

  void handleEvent(Event* event) override {
    const auto* message = event->getEventType() == kRmTransportKey ? dynamic_cast<StandardMessage*>(event) : nullptr;
    // An event of another type, or one that is no StandardMessage, goes to the base class. A
    // transport message that lacks its key or number is dropped below.
    if (!message) return RemoteManager::handleEvent(event);
    const auto* key = dynamic_cast<Integer*>(message->getArg());
    const auto* value = dynamic_cast<Float*>(message->getValue());
    if (key && value) press(key->getIntValue(), value->getFloatValue());
  }

 protected:
  bool wantsModelNews() const override { return false; }

 private:
  void press(int key, float value) {
    using quarlo_module::GrooveClock;
    const bool pressed = value > 0;
    StandardModule* clock = getSession() ? getSession()->getMasterClock() : nullptr;
    // Groove comes before the pressed test matters, because 0 is a valid knob position and not a
    // release. A value of 0.25 gives 25 percent, and 1.7 is clamped to 100. Without a session
    // clock the engine's own amount is set instead.
    if (key == TransportKey::kGroove) {
      const float percent = std::clamp(value, 0.f, 1.f) * 100;
      if (!clock) return setGrooveAmount(percent);
      clock->setFloatParamById(GrooveClock::kGrooveAmount, percent);
      return clock->setSessionChanged();
    }
    // Placed ahead of the clock test, so it works without a session clock too. The release of this
    // key has no case below and does nothing.
    if (key == TransportKey::kRtaRecord && pressed) return toggleRtaRecording();
    if (!clock) return;
    switch (key) {
      case TransportKey::kStop:
      case TransportKey::kPlay:
        // Only the press counts. The comparison gives 1 for play and 0 for stop, so pressing play
        // twice keeps the clock running.
        if (pressed) clock->setIntParamById(GrooveClock::kRunState, key == TransportKey::kPlay);
        return;
      case TransportKey::kRecord:
        // Follows the button instead of toggling: a press writes 1 and a release writes 0.
        return clock->setIntParamById(GrooveClock::kRecord, pressed);
      case TransportKey::kRewind:
        // resetTransport() asks for the sync status itself, so rewind has no effect while the
        // clock follows another machine.
        if (pressed) resetTransport();
        return;
      case TransportKey::kPanic:
        return panic();
    }
  }
};

RemoteDispatch* TransportCtlrSpec::createRemoteDispatch(bool multipleManagers, const HashMap* inputs,
                                                        const HashMap* outputs) {
  return initialised(TrRemoteDispatch::make(mm()), this, multipleManagers, inputs, outputs);
}
RemoteManager* TransportCtlrSpec::createRemoteManager(bool multipleManagers) {
  return initialised(TrRemoteManager::make(mm()), this, multipleManagers);
}

}  // namespace quarlo_model
