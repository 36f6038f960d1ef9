#pragma once
#include "model/events/standard.h"

namespace quarlo_event {
class MidiEvent;
class OscEvent;
}  // namespace quarlo_event

namespace quarlo_model {

class Dispatcher;
class MidiEndpoint;

// The controller setup asks what the next movement of a controller sends. One request answers once; a new one takes its
// place.
class ControllerLearn {
 public:
  void setRcsMidiLearnCmd(quarlo_event::StandardMessage* request) { midi_ = request; }
  void setRcsOscLearnCmd(quarlo_event::StandardMessage* request) { osc_ = request; }
  quarlo_base::entityId openDialog;        // of the setup; none: it is closed
  void stop() { midi_ = osc_ = nullptr; }  // the setup was closed: the controllers work again

  // True: learning takes what arrives, whether or not it is the answer.
  bool handleMidiLearn(Dispatcher&, const MidiEndpoint& source, quarlo_event::MidiEvent*);
  bool handleOscLearn(Dispatcher&, quarlo_event::OscEvent*);

 private:
  void answer(Dispatcher&, quarlo_base::Ref<quarlo_event::StandardMessage>&, quarlo_base::Object* event);

  quarlo_base::Ref<quarlo_event::StandardMessage> midi_, osc_;  // their arguments: ..., ..., device or port, channel
};

}  // namespace quarlo_model
