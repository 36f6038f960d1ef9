/*
 * Holds the table of controller set-up kinds and makes a spec from a kind's number. Each row joins
 * the number to its names, a factory and the conditions under which it is offered.
 * newControllerSpec() finds the row, calls its factory and writes the number into the new spec.
 */
#include "model/remote/setup_types.h"

#include <algorithm>

#include "model/remote/foot_ctlr_spec.h"
#include "model/remote/generic_ctlr_spec.h"
#include "model/remote/grid/grid_controller_spec.h"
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
// Turns a spec class and its fixed arguments into a plain function that fits SetupType::make. For
// example, spec<MixerCtlrSpec, kControlChange, 8> calls MixerCtlrSpec::newCtlrSpec(mm,
// kControlChange, 8).
template <class Spec, auto... arguments>
ControllerSpec* spec(MemoryManager* mm) {
  return Spec::newCtlrSpec(mm, arguments...);
}
}  // namespace

std::span<const SetupType> setupTypes() {
  // Static, because the returned span only points at the rows and must outlive the call. Columns
  // are filled by position, so a new SetupType member belongs at the end. A row that stops after
  // its factory needs no OSC port, is offered and depends on no preference; the foot controller's
  // row spells out the first two only to reach its preference.
  static constexpr SetupType kTypes[] = {
      {kPerfSetup, "Performance Controller", "Performance_Ctlr", spec<PerfCtlrSpec, kControlChange>},
      {kGenericMidiSetup, "Generic MIDI", "Generic_MIDI", spec<GenericCtlrSpec, kControlChange>},
      {kClassicGridSetup, "Launchpad", "Launchpad", spec<GridControllerSpec>},
      {kLpad2Setup, "Launchpad MK2", "Launchpad_MK2", spec<Lpad2ControllerSpec>},
      {kLpadProSetup, "Launchpad PRO", "Launchpad_PRO", spec<LpadProControllerSpec>},
      {kLpadPro3Setup, "Launchpad PRO 3", "Launchpad_PRO3", spec<LpadPro3ControllerSpec>},
      {kLpadMini3Setup, "Launchpad Mini 3", "Launchpad_Mini3", spec<LpadMini3ControllerSpec>},
      {kLpadXSetup, "Launchpad X", "Launchpad_X", spec<LpadXControllerSpec>},
      {kMidiMix8Setup, "MIDI Mix (8 CH per Bank)", "Mix_8_MIDI", spec<MixerCtlrSpec, kControlChange, 8>},
      {kMidiTransportSetup, "MIDI Transport", "Transport_MIDI", spec<TransportCtlrSpec, kControlChange>},
      {kPushSetup, "Ableton Push", "Ableton_Push", spec<PushControllerSpec>},
      {kRgbGridSetup, "Livid Ohm RGB", "Ohm_RGB", spec<OhmControllerSpec>},
      {kGenericOscSetup, "Generic OSC Controller", "Generic_OSC", spec<OscCtlrSpec>, true},
      {kOscTransportSetup, "OSC Transport", "Transport_OSC", spec<TransportCtlrSpec, kOscEvent>, true},
      {kOscMix8Setup, "OSC Mix (8 CH Per Bank) ", "Mix_8_OSC", spec<MixerCtlrSpec, kOscEvent, 8>, true},
      {kFootSetup, "Velmora Footcontroller", "Velmora_FC", spec<VelmoraFootCtlrSpec, kControlChange>, false, true,
       "EnableVelmora"},
      {kOscGridOscNavSetup, "Monome 64 + OSC Navigation", "Monome_64_OSC_Nav", nullptr, false, false},
      {kOscGridMidiNavSetup, "Monome 64 + MIDI Navigation", "Monome_64_MIDI_Nav", nullptr, false, false},
      {kMidiKnobsSetup, "MIDI: 8 Faders/Knobs, 8 Buttons", "MIDI_8Knobs&Btns",
       spec<KnobControllerSpec, true, kControlChange>, false, false},
      {kOscKnobsSetup, "OSC: 8 Faders/Knobs, 8 Buttons", "OSC_8Knobs&Btns", spec<KnobControllerSpec, true, kOscEvent>,
       false, false},
      {kMidiKnobsOscNavSetup, "MIDI Faders,Knobs,Buttons + OSC Navigation", "MIDI_8Knobs&Btns_OSC_Nav", nullptr, false,
       false},
      {kUnnamedSetup, "", "", nullptr, false, false},
      {kMidiMix4Setup, "MIDI Mix (4 CH per Bank)", "Mix_4_MIDI", spec<MixerCtlrSpec, kControlChange, 4>, false, false},
      {kOscMix4Setup, "OSC Mix (4 CH Per Bank) ", "Mix_4_OSC", spec<MixerCtlrSpec, kOscEvent, 4>, true, false},
  };
  return kTypes;
}

ControllerSpec* newControllerSpec(MemoryManager* mm, unsigned type) {
  const auto all = setupTypes();
  // The search goes by number and not by position, so moving a row changes the order of the list
  // but not what a stored number means. Numbers must be unique, since the first match wins.
  const auto found = std::ranges::find(all, type, &SetupType::type);
  // Two cases give null: a number with no row, and a row without a factory, such as
  // kOscGridOscNavSetup. Callers can't tell them apart.
  if (found == all.end() || !found->make) return nullptr;
  ControllerSpec* spec = found->make(mm);
  // The factory isn't told the number, and one class can serve several kinds: MixerCtlrSpec stands
  // in four rows. So the kind is recorded here.
  spec->setupType = type;
  return spec;
}

}  // namespace quarlo_model
