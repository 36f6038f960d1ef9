#include "model/remote/setup_types.h"

#include <algorithm>

#include "model/remote/generic_ctlr_spec.h"
#include "model/remote/knob_controller_spec.h"
#include "model/remote/mixer_ctlr_spec.h"
#include "model/remote/osc_ctlr_spec.h"
#include "model/remote/perf_ctlr_spec.h"
#include "model/remote/transport_ctlr_spec.h"
#include "model/runtime/events/osc_event.h"

namespace quarlo_model {

using quarlo_event::kControlChange;
using quarlo_event::kOscEvent;

namespace {
template <class Spec, auto... arguments>
ControllerSpec* spec(MemoryManager* mm) {
  return Spec::newCtlrSpec(mm, arguments...);
}
}  // namespace

std::span<const SetupType> setupTypes() {
  static constexpr SetupType kTypes[] = {
      {20, "Performance Controller", "Performance_Ctlr", spec<PerfCtlrSpec, kControlChange>},
      {21, "Generic MIDI", "Generic_MIDI", spec<GenericCtlrSpec, kControlChange>},
      {16, "MIDI Mix (8 CH per Bank)", "Mix_8_MIDI", spec<MixerCtlrSpec, kControlChange, 8>},
      {9, "MIDI Transport", "Transport_MIDI", spec<TransportCtlrSpec, kControlChange>},
      {11, "Generic OSC Controller", "Generic_OSC", spec<OscCtlrSpec>, true},
      {13, "OSC Transport", "Transport_OSC", spec<TransportCtlrSpec, kOscEvent>, true},
      {17, "OSC Mix (8 CH Per Bank) ", "Mix_8_OSC", spec<MixerCtlrSpec, kOscEvent, 8>, true},
      {3, "Monome 64 + OSC Navigation", "Monome_64_OSC_Nav", nullptr, false, false},
      {4, "Monome 64 + MIDI Navigation", "Monome_64_MIDI_Nav", nullptr, false, false},
      {5, "MIDI: 8 Faders/Knobs, 8 Buttons", "MIDI_8Knobs&Btns", spec<KnobControllerSpec, true, kControlChange>, false,
       false},
      {6, "OSC: 8 Faders/Knobs, 8 Buttons", "OSC_8Knobs&Btns", spec<KnobControllerSpec, true, kOscEvent>, false, false},
      {7, "MIDI Faders,Knobs,Buttons + OSC Navigation", "MIDI_8Knobs&Btns_OSC_Nav", nullptr, false, false},
      {14, "MIDI Mix (4 CH per Bank)", "Mix_4_MIDI", spec<MixerCtlrSpec, kControlChange, 4>, false, false},
      {15, "OSC Mix (4 CH Per Bank) ", "Mix_4_OSC", spec<MixerCtlrSpec, kOscEvent, 4>, true, false},
  };
  return kTypes;
}

ControllerSpec* newControllerSpec(MemoryManager* mm, unsigned type) {
  const auto all = setupTypes();
  const auto found = std::ranges::find(all, type, &SetupType::type);
  if (found == all.end() || !found->make) return nullptr;
  ControllerSpec* spec = found->make(mm);
  spec->setupType = type;
  return spec;
}

}  // namespace quarlo_model
