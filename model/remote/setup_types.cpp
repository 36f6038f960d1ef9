#include "model/remote/setup_types.h"

#include <algorithm>

#include "model/remote/generic_ctlr_spec.h"
#include "model/remote/osc_ctlr_spec.h"

namespace quarlo_model {

static ControllerSpec* genericMidi(MemoryManager* mm) {
  return GenericCtlrSpec::newCtlrSpec(mm, quarlo_event::kControlChange);
}
static ControllerSpec* genericOsc(MemoryManager* mm) { return OscCtlrSpec::newCtlrSpec(mm); }

std::span<const SetupType> setupTypes() {
  static constexpr SetupType kTypes[] = {
      {11, "Generic OSC Controller", "Generic_OSC", genericOsc, true},
      {21, "Generic MIDI", "Generic_MIDI", genericMidi},
  };
  return kTypes;
}

ControllerSpec* newControllerSpec(MemoryManager* mm, unsigned type) {
  const auto all = setupTypes();
  const auto found = std::ranges::find(all, type, &SetupType::type);
  if (found == all.end()) return nullptr;
  ControllerSpec* spec = found->make(mm);
  spec->setupType = type;
  return spec;
}

}  // namespace quarlo_model
