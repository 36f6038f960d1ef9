#pragma once
#include "model/runtime/events/engine_ids.h"
#include "model/runtime/kalei_domain.h"

namespace quarlo_event {
class MidiEvent;
class OscEvent;
}  // namespace quarlo_event

namespace quarlo_model {

class MediaBuffer;
class MidiOutputEndpoint;

// An engine as the modules and controllers in it see it.
class EngineDomain : public KaleiDomain {
 public:
  using KaleiDomain::KaleiDomain;

  virtual quarlo_base::entityId getDispatcherEid() const = 0;

  // Assign what a controller sends to the parameter that waits for it, and tell those who listen. MIDI comes here from
  // the remote controllers, OSC from the dispatcher.
  virtual void domainHandleMidiLearnEvent(quarlo_event::MidiEvent*) = 0;
  virtual void handleOscEvent(quarlo_event::OscEvent*) = 0;

  virtual bool getForwardMidiToScheduler() const { return false; }
  virtual void forwardMidi(const MediaBuffer& midi, MidiOutputEndpoint*, MidiOutputEndpoint* second = nullptr) {}
};

}  // namespace quarlo_model
