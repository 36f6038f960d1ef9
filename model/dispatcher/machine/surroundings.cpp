// Apart from the dispatcher, which the plug-ins have too: whoever links this gets the formats of hosted units with it.
#include "model/dispatcher/dispatcher.h"

namespace quarlo_model {

Surroundings Surroundings::ofThisMachine(const char* midiClientName) {
  Surroundings around{{}, platform::MidiSystem::open(midiClientName), platform::listAudioDevices(), {}};
  if (around.hostsDevices()) around.mixedDevices = platform::MixedDevice::installed();
  around.units = platform::HostedUnits::ofThisMachine();
  return around;
}

}  // namespace quarlo_model
