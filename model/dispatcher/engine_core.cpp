/*
 * Builds the dispatcher, the recorder and the engine, and joins them for playing. The dispatcher
 * has to exist first, since the other two take their preferences from it. connect() gives the
 * engine its MIDI, devices and patchbay before the links are made, and disconnect() lets the
 * recorder run once more before they go.
 */
#include "model/dispatcher/engine_core.h"

#include "model/library/class_register.h"

namespace quarlo_model {

namespace {
// Called while the dispatcher's arguments are evaluated, so the classes are registered before its
// constructor starts.
Surroundings&& afterBootstrapping(Surroundings&& surroundings) {
  surroundings.status("Bootstrapping");
  registerClasses();
  return std::move(surroundings);
}
}  // namespace

EngineCore::EngineCore(unsigned productFlags, Surroundings&& surroundings)
    : dispatcher(dispatcherMemory_, productFlags, afterBootstrapping(std::move(surroundings))),
      recorder(recorderMemory_, *dispatcher.getUserPrefs()),
      engine(engineMemory_, *dispatcher.getUserPrefs(), dispatcher.getSettings()) {}

void EngineCore::connect(const platform::StreamFacts& audio, Domain* ui, Domain* midiScheduler) {
  const quarlo_base::DomainScope scope(dispatcher);
  MidiEnvironment& midi = dispatcher.getMidi();
  engine.setMidiEndpointMaps(midi.getMidiInputEndpointMap(), midi.getMidiOutputEndpointMap());
  engine.setupMidi(midi.getSystem());
  engine.setMixedDevices(dispatcher.getMixedDevices());
  engine.setupForRendering(dispatcher.getMasterPatchbaySpec(), audio);
  links_.emplace(dispatcher, engine, EngineLinks::Peers{ui, &recorder, midiScheduler});
  dispatcher.finishPass();
}

void EngineCore::disconnect() {
  recorder.pass();  // the end of a take may still be on its way
  links_.reset();
}

}  // namespace quarlo_model
