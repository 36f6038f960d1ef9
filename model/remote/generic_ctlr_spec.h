#pragma once
#include "model/events/midi_event.h"
#include "model/remote/controller_spec.h"

namespace quarlo_model {

// Any MIDI device: sixteen knobs and sixteen buttons that the user assigns. What they send reaches every engine as if
// it had come there, for parameters to learn.
class GenericCtlrSpec : public Class<GenericCtlrSpec, ControllerSpec> {
 public:
  static constexpr ClassInfo kClass{typeCode("gncs"), "GenericCtlrSpec", "GenericCtlrSpec"};
  static constexpr ControlRow kControls[] = {{1, 17, "Global Knob %d\n", 16}, {18, 34, "Global Button %d\n", 16}};
  static constexpr int kLastKey = 34;
  static GenericCtlrSpec* newCtlrSpec(MemoryManager* mm, unsigned defaultEventType) {
    GenericCtlrSpec* spec = make(mm);
    spec->defaultEventType_ = defaultEventType;
    if (defaultEventType == quarlo_event::kControlChange) spec->genDefaultMapping();
    return spec;
  }
  void fields(Fields& f) override {
    ControllerSpec::fields(f);
    f.segment();
    f.u32(defaultEventType_);
  }
  Object* clone() override { return copy(); }

  RemoteDispatch* createRemoteDispatch(bool multipleManagers, const HashMap* inputs, const HashMap* outputs) override;
  RemoteManager* createRemoteManager(bool multipleManagers) override;
  std::span<const ControlRow> controls() const override { return kControls; }
  ControllerIo io() const override {
    return {.nav = ControllerIo::kMidi, .output = false, .channel = defaultEventType_ == quarlo_event::kControlChange};
  }
  int controlTypeForKey(int) const override { return 3; }

 protected:
  float pressValue(const Event& event, int) override {
    if (event.getEventType() == quarlo_event::kNoteOn) return -1;
    const auto& program = static_cast<const quarlo_event::MidiEvent&>(event);
    return float(event.getEventType() == quarlo_event::kProgramChange ? nextValueForProg(unsigned(program.getProgNum()))
                                                                      : 0);
  }

 private:
  uint32_t defaultEventType_ = 0;  // kControlChange or kOscEvent
};

}  // namespace quarlo_model
