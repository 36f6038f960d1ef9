#pragma once
#include "model/remote/mapped_ctlr_spec.h"

namespace quarlo_model {

// Any MIDI device: sixteen knobs and sixteen buttons that the user assigns. What they send reaches every engine as if
// it had come there, for parameters to learn.
class GenericCtlrSpec : public MappedCtlrSpec<GenericCtlrSpec> {
 public:
  static constexpr ClassInfo kClass{typeCode("gncs"), "GenericCtlrSpec", "GenericCtlrSpec"};
  enum Key { kKnob = 1, kButton = 18, kLastKey = 34 };
  static constexpr ControlRow kControls[] = {{kKnob, kButton - 1, "Global Knob %d\n", 16},
                                             {kButton, kLastKey, "Global Button %d\n", 16}};

  RemoteDispatch* createRemoteDispatch(bool multipleManagers, const HashMap* inputs, const HashMap* outputs) override;
  RemoteManager* createRemoteManager(bool multipleManagers) override;
  ControllerIo io() const override { return {.nav = ControllerIo::kMidi, .output = false, .channel = isMidi()}; }
  int controlTypeForKey(int) const override { return kAnyControl; }
};

}  // namespace quarlo_model
