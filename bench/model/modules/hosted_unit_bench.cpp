// The module around a plug-in is to cost at most 2 us more than the plug-in alone, in blocks of 256 frames.
#include <benchmark/benchmark.h>

#include "model/dispatcher/application.h"
#include "model/modules/hosted/generic_au_module.h"
#include "model/runtime/events/model_edit.h"
#include "platform/units/lv2/lv2_catalogue.h"
#include "platform/units/lv2/lv2_world.h"
#include "support/scratch_folder.h"

namespace quarlo_model {
namespace {

constexpr const char* kAmplifierBundle = "/usr/lib/lv2/eg-amp.lv2";
constexpr unsigned kAmplifierFrames = 256;

// The yardstick for amplifierInItsModule(): the same plug-in and block size, called through lilv
// with nothing around it.
void amplifierAlone(benchmark::State& state) {
  platform::Lv2World world;
  world.loadBundle(kAmplifierBundle);
  const LilvPlugin* plugin = world.plugin("http://lv2plug.in/plugins/eg-amp");
  if (!plugin) return state.SkipWithError("lv2-examples is not installed");
  LilvInstance* instance = lilv_plugin_instantiate(plugin, 48000, nullptr);
  float gain = 0, in[kAmplifierFrames] = {}, out[kAmplifierFrames];
  uint32_t port = 0;
  // Ports are connected by number in the order of this list: 0 is the gain, 1 the input, 2 the
  // output.
  for (float* buffer : {&gain, in, out}) lilv_instance_connect_port(instance, port++, buffer);
  for (auto _ : state) lilv_instance_run(instance, kAmplifierFrames);
  lilv_instance_free(instance);
}
BENCHMARK(amplifierAlone);

void amplifierInItsModule(benchmark::State& state) {
  const ScratchFolder folder;
  // The catalogue gets a folder that holds just this bundle, so other installed plug-ins stay out
  // of the run.
  std::filesystem::create_directory_symlink(kAmplifierBundle, folder / "eg-amp.lv2");
  auto setup = platform::Lv2Catalogue::Setup::ofThisMachine();
  setup.folders = {folder.path()};
  setup.cacheFile = "";
  Surroundings around{
      platform::Settings(folder / "settings"), std::make_unique<platform::LocalMidi>(), {{1, "Card", 2, 2, {48000}}}};
  around.units = std::make_unique<platform::Lv2Catalogue>(setup);
  Application app(std::move(around));
  app.getUi().registerEventHandlerProc([](Event*) {});
  platform::ManualAudio device(app.getEngine(), 2, 2, 48000);
  // Plays all the threads in turn: engine, dispatcher, windows. The sleep after each round leaves
  // time for work that goes on elsewhere.
  const auto run = [&](int passes) {
    for (; passes > 0; --passes, std::this_thread::sleep_for(std::chrono::milliseconds(1))) {
      device.run(kAmplifierFrames);
      app.getDispatcher().pass(0);
      app.pass();
    }
  };
  app.createSession("Song");
  run(10);
  const Group* stack = app.getEngine().getSession(0)->getGroup(1);
  {
    // This scope is for objects made in the window's memory, and closes before the passes run. The
    // engine's scope is opened only for the timed loop.
    const quarlo_base::DomainScope scope(app.getUi());
    auto* command = quarlo_event::ModelEditCommand::newCreateModuleCmd(
        app.getUi().mm(), String::newFromCString(app.getUi().mm(), "aufx_vssx_pj2f"), app.getUi().getEntityId(),
        app.getDispatcher().getEntityId(), stack->getEntityId(), 0);
    command->setIndex(1);
    app.getUi().sendCommand(command);
  }
  // At least a second, as each pass sleeps for a millisecond. Whether the unit has opened by then
  // is checked below.
  run(1000);
  auto* module = dynamic_cast<quarlo_module::GenericAuModule*>(stack->getModule(1));
  if (!module || !module->unit()) return state.SkipWithError("the plug-in has not opened");
  const quarlo_base::DomainScope scope(app.getEngine());
  // Calls the module directly, with the context that the last pass left, so the rest of the engine
  // isn't timed. The counter shows the block size: only at 256 frames can the result be compared
  // with amplifierAlone().
  for (auto _ : state) module->render(app.getEngine().getRenderContext());
  state.counters["frames"] = app.getEngine().getRenderContext()->audioFrames;
}
BENCHMARK(amplifierInItsModule);

}  // namespace
}  // namespace quarlo_model
