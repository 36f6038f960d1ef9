#pragma once
#include "model/remote/controller_spec.h"
#include "model/runtime/events/midi_event.h"

namespace quarlo_model {

// A device of whatever make: the user assigns its controls one by one, all by MIDI or all by OSC. A family is a table
// of controls, kControls, and the two halves that carry them out.
template <class Family>
class MappedCtlrSpec : public Class<Family, ControllerSpec> {
 public:
  static constexpr float kOtherState = -1;
  static Family* newCtlrSpec(MemoryManager* mm, unsigned eventType, int controlsOnPage = 0) {
    Family* spec = Family::make(mm);
    spec->defaultEventType_ = eventType;
    spec->genDefaultMapping(eventType, controlsOnPage);
    return spec;
  }
  void fields(Fields& f) override {
    ControllerSpec::fields(f);
    f.segment();
    f.u32(defaultEventType_);
  }
  Object* clone() override { return this->copy(); }
  std::span<const ControlRow> controls() const override { return Family::kControls; }
  ControllerIo io() const override {
    return {.nav = isMidi() ? ControllerIo::kMidi : ControllerIo::kOsc, .output = false, .channel = isMidi()};
  }

 protected:
  bool isMidi() const { return defaultEventType_ == quarlo_event::kControlChange; }
  // Devices without an off of their own: a program switches on and off in turn, a note asks for the other state.
  float pressValue(const Event& event, int) override {
    const unsigned type = event.getEventType();
    if (type == quarlo_event::kNoteOn) return kOtherState;
    const auto& midi = as<const quarlo_event::MidiEvent>(event);
    return type == quarlo_event::kProgramChange ? float(this->nextValueForProg(unsigned(midi.getProgNum()))) : 0;
  }

 private:
  uint32_t defaultEventType_ = 0;  // kControlChange or kOscEvent
};

}  // namespace quarlo_model
