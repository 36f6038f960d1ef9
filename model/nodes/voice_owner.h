#pragma once

namespace quarlo_event {
class MidiEvent;
}

namespace quarlo_node {

class SynthNode;

// A module as its voices see it. All three are called while it renders.
class VoiceOwner {
 public:
  // Before the voice gets the event: the module gives it the sound and the values for this note.
  virtual void prepareSynthNodeNoteOn(SynthNode*, quarlo_event::MidiEvent*) {}
  virtual void prepareSynthNodeNoteOff(SynthNode*, quarlo_event::MidiEvent*) {}
  virtual void synthNodeDone(SynthNode*) {}  // it has faded out and is free again

 protected:
  ~VoiceOwner() = default;
};

}  // namespace quarlo_node
