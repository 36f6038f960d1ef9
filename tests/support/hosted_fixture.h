/*
 * Runs the whole program with units of the test's choice and an audio device that renders only
 * when told to. Edits travel as commands through send(), and runUntil() steps the program until
 * their result shows. To play a module, a test takes over an input with tap() or input(), fills
 * the buffer, renders with guardedRun() and reads output(); play(), note() and record() wrap these
 * steps. Breaches of the real-time rules are gathered in `faults`, but only from guarded passes.
 */
#pragma once
#include <thread>

#include "model/modules/hosted/generic_au_module.h"
#include "model/rack/document/document_events.h"
#include "model/runtime/events/offline_command.h"
#include "model/runtime/events/param_change.h"
#include "model/runtime/events/preset.h"
#include "model/runtime/events/transport_ids.h"
#include "support/application_fixture.h"
#include "support/realtime_guard.h"
#include "support/within.h"

// The program with a project and hosted units, at 48 kHz in blocks of 64 frames. A test reaches into the ports of a
// module to play it.
class HostedFixture : public ApplicationFixture {
 protected:
  using GenericAuModule = quarlo_module::GenericAuModule;
  using ModelEditCommand = quarlo_event::ModelEditCommand;
  using MidiEvent = quarlo_event::MidiEvent;
  using MakeUnits = std::function<std::unique_ptr<platform::HostedUnits>()>;
  static constexpr unsigned kFrames = 64;

  explicit HostedFixture(const MakeUnits& make)
      : ApplicationFixture([&](quarlo_model::Surroundings& around) { around.units = make(); }) {
    // The device renders through guard_, which passes each block on to the engine. It has to be in
    // place before the session is created and run.
    device = std::make_unique<platform::ManualAudio>(guard_, 2, 2, 48000);
    app->getDispatcher().setLogLevel(quarlo_base::kLogPanic);
    app->createSession("Song");
    run();
  }

  static quarlo_base::String* text(MemoryManager* mm, std::string_view s) {
    return quarlo_base::String::newFromCString(mm, s);
  }
  // Trials take their time. `eachPass` comes after each.
  bool runUntil(const std::function<bool()>& done, const std::function<void()>& eachPass = {}) {
    const auto pass = [&] {
      run(1);
      if (eachPass) eachPass();
    };
    // After success some more passes follow, so that what hangs on the new state can settle as
    // well. False means that the condition never came true in the steps allowed.
    if (!stepUntil(done, pass, 60, std::chrono::microseconds(500))) return false;
    run();
    return true;
  }

  quarlo_model::Group* stack(unsigned index = 1) { return session()->getGroup(index); }
  GenericAuModule* hostedIn(unsigned stackIndex = 1) {  // the last one; null: none
    // Counting down with the test before the decrement keeps the unsigned index from wrapping:
    // with no modules the loop does not begin. Modules of other kinds, such as an output at the
    // end, are passed over.
    for (unsigned i = stack(stackIndex)->getNumModules(); i-- > 0;)
      if (auto* module = dynamic_cast<GenericAuModule*>(stack(stackIndex)->getModule(i))) return module;
    return nullptr;
  }
  void askFor(const std::string& refString, uint32_t flags = 0, quarlo_base::Object* arg3 = nullptr) {
    send(createCommand(refString, kBeforeOutput, 1, flags, arg3));
  }
  GenericAuModule* add(const std::string& refString) {
    // The count has to be taken before asking, since growth is the only sign that the module has
    // come. If it does not come, the result is null; a test that expects a refusal uses askFor(),
    // which does not wait.
    const unsigned before = stack()->getNumModules();
    askFor(refString);
    return runUntil([&] { return stack()->getNumModules() > before; }) ? hostedIn() : nullptr;
  }
  void remove(quarlo_model::StandardModule* module) { send(deleteCommand(module)); }
  void duplicateStack() {
    const unsigned before = session()->getNumGroups();
    send([&](MemoryManager* mm) {
      return ModelEditCommand::newDuplicateGroupCmd(mm, ui(), session()->getEntityId(), stack()->getEntityId(), 0);
    });
    runUntil([&] { return session()->getNumGroups() > before; });
  }
  void save(const std::string& path) { send(saveCommand(path)); }
  void closeProject() { send(closeCommand()); }
  void reopen(const std::string& path) {
    closeProject();
    app->openSession(path);
    runUntil([&] { return session() != nullptr; });
  }

  void command(quarlo_base::Entity* target, unsigned type) {
    send([&](MemoryManager* mm) { return quarlo_base::Command::newCmd(mm, ui(), target->getEntityId(), type, 0); });
  }
  // This goes straight to the module and not through a command, so the value is set on return. The
  // engine must be the current domain for it.
  void setParam(quarlo_base::Entity* module, unsigned id, quarlo_base::ParamValue value) {
    const quarlo_base::DomainScope scope(app->getEngine());
    as<quarlo_model::StandardModule>(module)->setParamById(id, 0, value);
  }
  template <class Make>
  void setProperty(GenericAuModule* module, unsigned id, Make make) {  // and waits until the module plays again
    send([&](MemoryManager* mm) {
      // `make` gets the same memory manager as the command, so the value and the command that
      // carries it come from one place.
      return quarlo_event::PropertyCommand::newSetPropertyCmd(mm, ui(), module->getEntityId(), id, nullptr, make(mm));
    });
    runUntil([&] { return module->getState() == quarlo_model::kKmoInRenderLoop; });
  }
  void loadPresetFile(GenericAuModule* module, const std::string& path) {
    setProperty(module, GenericAuModule::kPropLoadUserPreset, [&](MemoryManager* mm) { return text(mm, path); });
  }
  void exportPreset(GenericAuModule* module, const std::string& path) {
    setProperty(module, GenericAuModule::kPropExportUserPreset, [&](MemoryManager* mm) {
      // An export has no name or number yet, so null and -1 stand there and only the path is
      // given.
      return quarlo_model::AuPresetMeta::newAuPresetMeta(mm, nullptr, -1, text(mm, path));
    });
  }
  void selectFactoryPreset(GenericAuModule* module, int number) {
    setProperty(module, GenericAuModule::kPropSelectFactoryPreset, [&](MemoryManager* mm) {
      // at() throws for a number outside the unit's list, a negative one too, as it becomes a huge
      // size_t. With the presets "Quiet" and "Loud", number 1 sends "Loud" together with 1.
      String* name = text(mm, module->unit()->facts().factoryPresets.at(size_t(number)));
      return quarlo_model::AuPresetMeta::newAuPresetMeta(mm, name, number, nullptr);
    });
  }
  std::string presetName(GenericAuModule* module) {
    const quarlo_base::DomainScope scope(app->getEngine());
    const auto* name = as<String>(module->getProperty(GenericAuModule::kPropPresetName, 0, nullptr));
    // A module without a preset name gives an empty string, so a test can compare without asking
    // for null.
    return name ? name->str() : "";
  }
  void copyStackPreset() {
    send([&](MemoryManager* mm) {
      return quarlo_event::PresetCommand::newDupPresetCmd(mm, ui(), stack()->getEntityId());
    });
  }
  void selectStackPreset(unsigned n) {
    const quarlo_base::DomainScope scope(app->getEngine());
    stack()->setPreset(n);
  }

  // The input's own buffer, which it hears from now on in the place of its connections.
  quarlo_model::MediaBuffer* tap(GenericAuModule* module, unsigned portParam) {
    const quarlo_base::DomainScope scope(app->getEngine());
    // The references are cleared first, and updateConnections() then acts on the empty list; only
    // after that does the port become an endpoint with a buffer of its own. Nothing here restores
    // the old connections.
    module->clearPortRefList(portParam);
    module->updateConnections(portParam);
    quarlo_model::Port* port = module->getPortByParamId(portParam);
    port->setIsInputEndpoint(true);
    return port->getOwnBuffer();
  }
  // The span looks into the port's buffer and copies nothing, so what a test writes there is what
  // the next pass hears. Buses have successive parameter ids: bus 1 is kAudioIn + 1.
  std::span<float> input(GenericAuModule* module, unsigned channel, unsigned bus = 0) {
    return {as<quarlo_model::MediaBufferAudio>(tap(module, GenericAuModule::kAudioIn + bus))->channel(channel),
            kFrames};
  }
  // The samples are copied, so the result stays the same when later passes overwrite the buffer.
  std::vector<float> output(GenericAuModule* module, unsigned channel, unsigned bus = 0) {  // of the last pass
    const auto* buffer = module->getPortByParamId(GenericAuModule::kAudioOut + bus)->getOwnBuffer();
    const float* samples = as<const quarlo_model::MediaBufferAudio>(buffer)->channel(channel);
    return {samples, samples + kFrames};
  }
  // One pass with that event.
  void play(GenericAuModule* module, unsigned slot, const std::function<MidiEvent*(MemoryManager*)>& make) {
    MidiEvent** slots = tap(module, GenericAuModule::kMidiIn)->midi();
    {
      // The scope covers only the making of the event and ends before the pass, in which the
      // dispatcher and the application also have their turn.
      const quarlo_base::DomainScope scope(app->getEngine());
      slots[slot] = make(app->getEngine().mm());  // the engine's pool holds it until the end of the pass
    }
    guardedRun(1);
    // The event does not outlive its pass, so a pointer left in the slot would lead the next pass
    // to a dead object.
    slots[slot] = nullptr;
  }
  void note(GenericAuModule* module, unsigned slot, unsigned channel, float number, float velocity) {
    play(module, slot, [=](MemoryManager* mm) { return MidiEvent::newNoteOnEvent(mm, channel, number, velocity); });
  }
  void guardedRun(unsigned passes) {
    for (unsigned i = 0; i < passes; ++i) {
      // The flag is up only while the device renders. The dispatcher and the application run on
      // this same thread right after it and may allocate or lock, which must not count as a fault.
      guard_.on = true;
      device->run(kFrames);
      guard_.on = false;
      app->getDispatcher().pass(0);
      app->pass();
    }
  }
  // Reading after each single pass is needed because the buffer holds just one block. Ten passes
  // give 640 samples.
  std::vector<float> record(GenericAuModule* module, unsigned passes, unsigned channel = 0) {
    std::vector<float> all;
    for (unsigned i = 0; i < passes; ++i) {
      guardedRun(1);
      std::ranges::copy(output(module, channel), std::back_inserter(all));
    }
    return all;
  }

  using String = quarlo_base::String;
  RealtimeFaults faults;  // of the passes that play and record

 private:
  struct Guard final : platform::AudioClient {
    explicit Guard(HostedFixture& test) : test(test) {}
    void render(const platform::AudioBlock& block) noexcept override {
      // The optional lets the real-time scope last until the end of render() when the flag is up,
      // and not exist at all otherwise, as in the passes of run().
      std::optional<RealtimeScope> scope;
      if (on) scope.emplace(test.faults);
      test.app->getEngine().render(block);
    }
    HostedFixture& test;
    bool on = false;
  } guard_{*this};
};
