// What a host gives a plug-in as its state: it is read, played, and written again.
#include <sanitizer/lsan_interface.h>

#include <cstdlib>

#include "binary_damage.h"
#include "model/dispatcher/engine_links.h"
#include "model/library/class_register.h"
#include "model/runtime/events/model_edit.h"
#include "own_home.h"
#include "plugins/core/au_engine.h"

using namespace quarlo_model;
using namespace quarlo_plugin;
using quarlo_base::DomainScope;

namespace {

// An instance whose domains all run on this thread.
class Plugin : HostMidiOutput {
 public:
  Plugin() {
    // play() asks for the state to be written again; the bytes themselves are dropped.
    engine_.onStateWritten = [](std::span<const uint8_t>) {};
    engine_.setupForRendering({48000, kFrames});
    links_.emplace(dispatcher_, engine_, EngineLinks::Peers{&ui_});
  }
  // The passes let messages that are still under way arrive before the engine shuts down.
  ~Plugin() {
    for (int i = 0; i < 4; ++i) pass();
    engine_.shutdown();
  }

  // Sends the state as a load command from the window to the dispatcher, with the engine as
  // parent, then asks the engine for its state. The twelve passes give all three domains time to
  // deal with both before the memory is checked.
  void play(std::string_view state) {
    {
      // The scope must close before pass(), where the other domains have their turn.
      const DomainScope scope(ui_);
      auto* command = ModelEditCommand::newEditCmd(ui_.mm(), quarlo_event::kLoadKalStackFromByteArray,
                                                   ui_.getEntityId(), dispatcher_.getEntityId());
      command->setParentEid(engine_.getEntityId());
      command->setArg(String::newFromCString(ui_.mm(), state));
      ui_.sendCommand(command);
      ui_.finishPass();
    }
    engine_.requestState();
    for (int i = 0; i < 12; ++i) pass();
    if (engineMemory_.memoryCheck() || dispatcherMemory_.memoryCheck()) std::abort();
  }

 private:
  static constexpr unsigned kFrames = 64;
  // The engine's MIDI comes out here; its place must lie inside the block, 0 to 63.
  void add(unsigned frame, std::span<const uint8_t>) override {
    if (frame >= kFrames) std::abort();
  }
  void pass() {
    dispatcher_.pass(0);
    float sound[2][kFrames] = {};
    float* channels[] = {sound[0], sound[1]};
    // Odd passes strike note 60, even ones release it with velocity 0.
    engine_.getHostMidi().add({9, {0x90, 60, uint8_t(++passes_ % 2 * 100)}});
    // The beat climbs from 0 to 7.5 in halves and jumps back, and every fifth pass stands still,
    // so loops and stops of the host are met too.
    engine_.renderForPlugin({kFrames, {}, channels, {.beat = passes_ % 16 * 0.5, .playing = passes_ % 5 > 0}}, *this);
    const DomainScope scope(ui_);
    ui_.handleAllEvents();
    ui_.finishPass();
  }
  // A function of its own, because the dispatcher's scope must be open while this member is being
  // initialized.
  PluginMidiOutputs newOutputs() {
    const DomainScope scope(dispatcher_);
    return {dispatcher_.getMidi(), dispatcher_.mm(), false};
  }

  const platform::Settings settings_{""};
  // The memories stand before the domains that use them and are therefore destroyed after them.
  // The outputs stand between the dispatcher they come from and the engine that takes them.
  MemoryManager dispatcherMemory_, engineMemory_, uiMemory_;
  Dispatcher dispatcher_{
      dispatcherMemory_, kVstProduct | kPluginProduct, {settings_, std::make_unique<platform::LocalMidi>(), {}}};
  PluginMidiOutputs outputs_ = newOutputs();
  Domain ui_{uiMemory_, quarlo_base::kFirstPluginUiDomain};
  AuEngine engine_{
      engineMemory_, quarlo_base::kFirstPluginRenderDomain, ui_.getEntityId(), kAuMidiEffectBuild, settings_, outputs_};
  std::optional<EngineLinks> links_;
  unsigned passes_ = 0;
};

}  // namespace

// Leaks are looked for between two instances: at the exit the last one still lives, and what it holds can seem lost.
extern "C" [[gnu::visibility("default")]] const char* __lsan_default_options() { return "leak_check_at_exit=0"; }

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  constexpr unsigned kStatesForEach = 500;  // its end is tried too
  static const bool registered = (ownHome(), registerClasses(true), true);
  static std::optional<Plugin>& plugin = *new std::optional<Plugin>;  // the last one outlives the process's tables
  static unsigned count = 0;
  // Inputs 0, 500, 1000 and so on get a new instance. The old one must be gone before the leak
  // check, and the new one may only come after it.
  if (registered && count++ % kStatesForEach == 0) {
    plugin.reset();
    if (__lsan_do_recoverable_leak_check()) std::abort();
    plugin.emplace();
  }
  plugin->play({reinterpret_cast<const char*>(data), size});
  return 0;
}
