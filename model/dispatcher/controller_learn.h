#pragma once
#include "model/runtime/events/standard.h"

namespace quarlo_event {
class MidiEvent;
class OscEvent;
}  // namespace quarlo_event

namespace quarlo_model {

class Dispatcher;
class MidiEndpoint;

// The controller setup asks what the next movement of a controller sends. One request answers once; a new one takes its
// place, and one without an argument ends the waiting.
class ControllerLearn {
 public:
  void setRcsMidiLearnCmd(quarlo_event::StandardMessage* request) { midi_ = request->getArg() ? request : nullptr; }
  void setRcsOscLearnCmd(Dispatcher&, quarlo_event::StandardMessage* request);
  quarlo_base::entityId openDialog;  // of the setup; none: it is closed
  void stop(Dispatcher&);            // the setup was closed: the controllers work again

  const quarlo_base::String* getMidiDevice() const;  // that it waits for; null: none

  // True: learning takes what arrives, whether or not it is the answer.
  bool handleMidiLearn(Dispatcher&, const MidiEndpoint& source, quarlo_event::MidiEvent*);
  bool handleOscLearn(Dispatcher&, quarlo_event::OscEvent*);

 private:
  void answer(Dispatcher&, quarlo_base::Ref<quarlo_event::StandardMessage>&, quarlo_base::Object* event);

  void listenAt(Dispatcher&, unsigned oscPort);
  unsigned oscPort_ = 0;                                        // opened for a set-up that doesn't run yet; 0: none
  quarlo_base::Ref<quarlo_event::StandardMessage> midi_, osc_;  // their arguments: ..., ..., device or port, channel
};

}  // namespace quarlo_model
