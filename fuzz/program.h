/*
 * Runs the application on a single thread for fuzz targets: commands go in as from its window,
 * MIDI as from a device, and audio blocks are driven by hand. Nothing moves by itself; run() gives
 * the engine, the dispatcher and the window their turns, and asWindow() and send() end with it. A
 * target takes the shared program, makes a project if none is open, adds modules, plays, edits and
 * closes the project, which checks the memory. Faults show as aborts: sound that is not finite,
 * connections that fail, or a project that will not close.
 */
#pragma once
#include <cmath>
#include <cstdlib>
#include <optional>

#include "dice.h"
#include "model/dispatcher/application.h"
#include "model/modules/clock/groove_clock.h"
#include "model/music/units.h"
#include "model/rack/stack_io/group_in.h"
#include "model/runtime/events/model_edit.h"
#include "model/runtime/events/offline_command.h"
#include "model/runtime/events/preset.h"
#include "own_home.h"
#include "platform/files.h"
#include "platform/sound_file.h"
#include "platform/units/machine/fluid_bank_synth.h"
#include "support/fake_units.h"

namespace quarlo_model {

// The real sound-bank synth. The others are fakes, since a plug-in's trial takes as long as ten inputs.
class SomeUnits final : public platform::HostedUnits {
 public:
  // Only the fakes are listed. Calls that carry an id are sorted by formatOf(), where any id but
  // the bank synth's goes to the fakes.
  std::vector<platform::UnitDesc> installedUnits(platform::UnitKind kind) override {
    return fakes_.installedUnits(kind);
  }
  std::optional<platform::UnitBuses> busesOf(const platform::UnitId& id) override { return formatOf(id).busesOf(id); }
  std::shared_ptr<platform::Unit> open(const platform::UnitId& id, const platform::UnitTerms& terms) override {
    return formatOf(id).open(id, terms);
  }

 private:
  HostedUnits& formatOf(const platform::UnitId& id) { return id == platform::BankSynth::kId ? *banks_ : fakes_; }

  const std::unique_ptr<HostedUnits> banks_ = platform::FluidBankSynth::newFormat();
  FakeUnits fakes_{{FakeUnits::unit(platform::kInstrumentUnit, "lead", "Test", "Test: Lead"),
                    FakeUnits::unit(platform::kEffectUnit, "gain", "Test", "Test: Gain"),
                    FakeUnits::unit(platform::kInstrumentUnit, "dls ", "appl", "Test: Banks"),
                    FakeUnits::unit(platform::kMusicEffectUnit, "SWdc", "ExSl", "Test: Voltages")}};
};

// The whole program but its windows, with a MIDI device and a few hosted units. Its domains all run on this thread.
class Program {
 public:
  using GroupIn = quarlo_module::GroupIn;
  using ModelEditCommand = quarlo_event::ModelEditCommand;
  static constexpr const char* kDevice = "Keys";
  static constexpr const char* kSamples = "Song.media/AudioSamples";  // of Song.kmp and Song.kmod
  // Except for Qz05_DlsSynth, the last two parts of each name are those of a unit in `fakes_`, as
  // in lead and Test; change them together.
  static constexpr const char* kHostedUnits[] = {"aumu_lead_Test", "aufx_gain_Test", "Qz05_DlsSynth", "aumf_SWdc_ExSl"};

  // A program serves many inputs; then its end is tried too.
  static Program& forNextInput() {
    constexpr unsigned kInputsForEach = 500;
    static std::optional<Program>& program = *new std::optional<Program>;  // the last one outlives the process's tables
    static unsigned count = 0;
    // emplace() destroys the old program before it makes the new one, so inputs 500, 1000 and so
    // on also try the shutdown.
    if (count++ % kInputsForEach == 0) program.emplace();
    return *program;
  }

  static std::string pathOf(const std::string& name) { return ownHome() / name; }
  // Each input overwrites the last file of that name, so nothing piles up in the home folder.
  static std::string fileWith(const std::string& name, const uint8_t* data, size_t size) {
    if (platform::writeFile(pathOf(name), {reinterpret_cast<const char*>(data), size})) std::abort();
    return pathOf(name);
  }
  static std::string soundFile() {
    const std::string folder = pathOf(kSamples), path = folder + "/Saw.aiff";
    // Later programs find the file that the first one wrote.
    if (platform::factsOf(path).exists) return path;
    platform::makeFolders(folder);
    std::vector<float> saw(4800);
    // A period of 100 samples from -0.5 to 0.49, which is 480 Hz at 48000; the file lasts a tenth
    // of a second.
    for (size_t i = 0; i < saw.size(); ++i) saw[i] = float(i % 100) / 100 - 0.5f;
    const float* channels[] = {saw.data()};
    int status = 0;
    platform::SoundFile::create(path, platform::SoundContainer::aiff, 1, platform::SoundFile::kFloatBits, kRate, status)
        ->write(channels, unsigned(saw.size()));
    return path;
  }

  Program() : app(surroundings()), device_(app.getEngine(), 2, 2, kRate) {
    app.getUi().registerEventHandlerProc([](quarlo_base::Event*) {});
    // A steady level on the first input, so that what listens to the sound card gets more than
    // silence.
    std::ranges::fill(device_.input(0), 0.25f);
    soundFile();
    run();
  }

  // The engine goes first, then those that take up what it sent. The default is 48 frames in all,
  // one millisecond: enough passes to carry messages to and fro, with little sound to compute. The
  // last sample of both channels is looked at in every pass.
  void run(unsigned passes = 6, unsigned frames = 8) {
    for (unsigned i = 0; i < passes; ++i) {
      device_.run(frames);
      app.getDispatcher().pass(0);
      app.getTakeRecorder().pass();
      app.pass();
      if (!std::isfinite(device_.output(0).back()) || !std::isfinite(device_.output(1).back())) std::abort();
    }
  }
  // The work is done in the window's domain and its pass finished there. The inner block closes
  // the scope before run(), in which the other domains work.
  template <class Work>
  void asWindow(Work work) {
    {
      const quarlo_base::DomainScope scope(app.getUi());
      work(app.getUi());
      app.getUi().finishPass();
    }
    run();
  }
  template <class Make>
  void send(Make make) {
    asWindow([&](Domain& window) { window.sendCommand(make(window.mm())); });
  }
  // Touches the engine's objects directly, without a command. No run() follows, so the caller has
  // to let the program run before effects can be heard.
  template <class Work>
  void inEngine(Work work) {
    const quarlo_base::DomainScope scope(app.getEngine());
    work();
  }
  // Only hands the message to the MIDI source; the caller sees to the run() after it.
  void receive(std::array<uint8_t, 3> message) { midi_->play(source_, message); }
  void forgetWhatWasSent() { midi_->sent(destination_); }

  Session* session() { return app.getEngine().getSession(0); }
  // Needs an open project, since session() is null without one.
  Group* stack() { return session()->getGroup(1); }
  entityId ui() { return app.getUi().getEntityId(); }
  entityId dispatcher() { return app.getDispatcher().getEntityId(); }
  entityId engine() { return app.getEngine().getEntityId(); }

  // Its stack hears the MIDI device and the sound card.
  void createProject() {
    app.createSession("Song");
    // The session is not there when createSession() returns; it takes some passes to come.
    run();
    if (!session()) std::abort();
    inEngine([&] {
      // Module 0 of the stack is its input. If it were of another class, the cast to a reference
      // would throw.
      auto& input = dynamic_cast<GroupIn&>(*stack()->getModule(0));
      input.autoConnectToPatchbayPort(GroupIn::kMidiIn, kMidiPort, kOutputPort, 0);
      input.autoConnectToPatchbayPort(GroupIn::kAudioIn, kAudioPort, kOutputPort, 0);
      for (const unsigned port : {GroupIn::kMidiIn, GroupIn::kAudioIn})
        if (!input.getPortByParamId(port)->isConnected()) std::abort();
    });
  }
  // Behind the stack's input. Null: it has not come.
  template <class Make>
  StandardModule* addModuleBy(Make make) {
    // The command puts the new module at index 1. Counting before and after tells whether it came:
    // the module found at 1 could just as well be an older one.
    const size_t before = stack()->getNumModules();
    send([&](MemoryManager* mm) {
      ModelEditCommand* command = make(mm, stack()->getEntityId());
      command->setIndex(1);
      return command;
    });
    return stack()->getNumModules() > before ? as<StandardModule>(stack()->getModule(1)) : nullptr;
  }
  StandardModule* addModule(const char* refString) {
    return addModuleBy([&](MemoryManager* mm, entityId stack) {
      return ModelEditCommand::newCreateModuleCmd(mm, String::newFromCString(mm, refString), ui(), dispatcher(), stack,
                                                  0);
    });
  }
  void saveProject(const std::string& path) {
    send([&](MemoryManager* mm) {
      return quarlo_event::OfflineCommand::newOfflineCmd(mm, ui(), engine(), {}, quarlo_event::kOlSaveSession,
                                                         String::newFromCString(mm, path), nullptr);
    });
  }
  // Needs an open project. send() already runs six passes; a session that still stands gets a
  // hundred more, and then counts as stuck. The memory is checked last, when the project's objects
  // should be gone.
  void closeProject() {
    send([&](MemoryManager* mm) {
      return ModelEditCommand::newCloseSessionCmd(mm, ui(), engine(), session()->getEntityId(), 0);
    });
    if (session()) run(100);
    if (session()) std::abort();
    forgetWhatWasSent();
    if (app.getEngine().mm()->memoryCheck() || app.getDispatcher().mm()->memoryCheck()) std::abort();
  }

  // With the clock running: notes from the device, and the first two presets. Mostly for a little more than a
  // sixteenth, now and then for a bar at the highest tempo.
  void play(Dice& dice) {
    using quarlo_module::GrooveClock;
    constexpr unsigned kBlocks[] = {512, 512, 509, 256};
    const bool wholeBar = dice.oneIn(5);
    // Each of the two presets gets `passes` and then half as many: 12 passes in the short case, or
    // 6144 frames of 512-frame blocks, 0.13 seconds. The long case has 54, or 0.58 seconds, while
    // four beats at tempo 500 take 0.48.
    const unsigned passes = wholeBar ? 18 : 4, frames = dice.oneOf(kBlocks);
    setClock(GrooveClock::kRunState, 1);
    // The preset is queued only after the notes, so the second round of notes meets preset 1, and
    // preset 0 is the one left at the end.
    for (const unsigned preset : {1, 0}) {
      // The third note may be one of the first two, which then is struck twice.
      const uint8_t notes[] = {36, 60, uint8_t(dice.below(128))};
      if (wholeBar) setClock(GrooveClock::kTempo, 500.f);
      for (const uint8_t note : notes) receive({0x90, note, 100});
      receive({0xB0, uint8_t(dice.oneIn(2) ? 1 : dice.below(128)), 100});
      receive({0xE0, 0, uint8_t(dice.below(128))});
      run(passes, frames);
      for (const uint8_t note : notes) receive({0x80, note, 0});
      inEngine([&] {
        // getGroup() returns null behind the last group, which ends the loop.
        for (unsigned i = 0; Group* each = session()->getGroup(i); ++i) each->queueSetPreset(preset, 0);
      });
      run(passes / 2, frames);
    }
    // The clock is left running half of the time, so that a later edit meets both cases.
    setClock(GrooveClock::kRunState, dice.oneIn(2));
    run(2);
  }

  // What a musician does with a project, whatever it holds.
  void edit(Dice& dice) {
    // With no groups the dice give 0, and the null that comes back ends the edit.
    Group* group = session()->getGroup(dice.below(session()->getNumGroups()));
    if (!group) return;
    const entityId stack = group->getEntityId();
    // Cases 4 and 5 share the knobs, which makes them twice as likely; 7 to 9 change nothing.
    switch (dice.below(10)) {
      case 0:
        return send([&](MemoryManager* mm) {
          return ModelEditCommand::newDuplicateGroupCmd(mm, ui(), session()->getEntityId(), stack, 0);
        });
      case 1:
        return send([&](MemoryManager* mm) { return quarlo_event::PresetCommand::newDupPresetCmd(mm, ui(), stack); });
      case 2:
        return send([&](MemoryManager* mm) {
          return quarlo_event::PresetCommand::newDeletePresetCmd(mm, ui(), stack, group->getNumPresets() - 1);
        });
      case 3:
        return send([&](MemoryManager* mm) {
          return quarlo_event::OfflineCommand::newOfflineCmd(mm, ui(), engine(), {}, quarlo_event::kOlGenRtaReport,
                                                             quarlo_base::EntityRef::newEntityRef(mm, ui()), nullptr);
        });
      case 4:
      case 5:
        return turnKnobs(*group, dice);
      case 6:
        if (group->getNumModules() > 2) {
          // Leaves out the first and the last module: of five, only 1 to 3 can be deleted.
          const entityId module = group->getModule(1 + dice.below(group->getNumModules() - 2))->getEntityId();
          send([&](MemoryManager* mm) { return ModelEditCommand::newDeleteModuleCmd(mm, ui(), stack, module, 0); });
        }
    }
  }

 private:
  static constexpr unsigned kRate = 48000;

  void turnKnobs(const Group& group, Dice& dice) {
    constexpr unsigned kRounds = 3, kKnobsInRound = 8, kSteps = 4;
    // Without modules there is nothing to choose from, and getModule() would be asked for one that
    // does not exist.
    for (unsigned round = 0; round < kRounds && group.getNumModules(); ++round) {
      inEngine([&] {
        for (unsigned i = 0; i < kKnobsInRound; ++i) {
          StandardModule& module = *group.getModule(dice.below(group.getNumModules()));
          const ArrayList& params = *module.getModuleMeta()->getParamMetaList();
          const auto* param = params.get<ParamMeta>(dice.below(params.size()));
          if (!param || !param->has(kPfAssignable) || (param->type != kFloatParam && param->type != kIntParam))
            continue;
          // Five even steps with both ends: a range of 0 to 10 gives 0, 2.5, 5, 7.5 or 10.
          // Whole-number parameters get the value rounded.
          const float value = std::lerp(param->getMinValueAsFloat(), param->getMaxValueAsFloat(),
                                        float(dice.below(kSteps + 1)) / kSteps);
          module.setParamById(param->paramId, 0, param->type == kIntParam ? ParamValue(music::toWhole(value)) : value);
        }
      });
      // Velocity 0, 100, 0 over the three rounds, so the note is released again in the last one.
      receive({0x90, 60, uint8_t(round % 2 * 100)});
      run(2, 512);
    }
  }
  // Does nothing in a project without a master clock.
  void setClock(unsigned param, ParamValue value) {
    inEngine([&] {
      if (StandardModule* clock = session()->getMasterClock()) clock->setParamById(param, 0, value);
    });
  }

  // Called while `app` is being initialized, so it may only use members that stand before it. The
  // plain pointer to the MIDI is taken before its ownership moves on.
  Surroundings surroundings() {
    auto midi = std::make_unique<platform::LocalMidi>();
    midi_ = midi.get();
    source_ = midi->addSource(kDevice);
    destination_ = midi->addDestination(kDevice);
    platform::Settings settings(pathOf("settings"));
    // The name must be that of the card given to Surroundings below.
    settings.set("AudioInputDevice", std::string("Card"));
    for (const LibraryCategory& category : libraryCategories())
      for (const LibraryEntry& entry : category.entries)
        if (entry.setting) settings.set(entry.setting, true);
    Surroundings around{settings, std::move(midi), {{1, "Card", 2, 2, {kRate}}}};
    around.units = std::make_unique<SomeUnits>();
    return around;
  }

  platform::LocalMidi* midi_;  // these three are set while `app` is made
  uint32_t source_, destination_;

 public:
  Application app;

 private:
  // Stands after `app` because it is made from its engine, and so it is also destroyed first.
  platform::ManualAudio device_;
};

}  // namespace quarlo_model
