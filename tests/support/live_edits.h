/*
 * Builds a running application in its constructor and then lets a test change it while it plays.
 * send() makes a command in the UI's domain, hands it over and runs twelve passes, so that without
 * a dispatcher thread the edit has had its turns before the call returns. run() drives the audio
 * device, which calls render() back, and then gives the dispatcher and the application their turn.
 * After startDispatcherThread() the dispatcher keeps its own pace, and a test waits for an effect
 * with playUntil().
 */
#pragma once
#include <functional>
#include <optional>

#include "model/dispatcher/application.h"
#include "model/media/files/midi_file_reader.h"
#include "model/modules/clock/groove_clock.h"
#include "model/modules/sequencers/note_sequencer.h"
#include "model/runtime/events/model_edit.h"
#include "model/runtime/events/offline_command.h"
#include "model/runtime/events/preset.h"
#include "model/runtime/events/property.h"
#include "support/scratch_folder.h"
#include "support/within.h"

// The whole program but its windows while it plays a stack of four sequencers with 32 presets, and what a musician does
// to it on stage. Driven by hand, in blocks of 64 frames.
class LiveEdits final : private platform::AudioClient {
 public:
  using MemoryManager = quarlo_base::MemoryManager;
  using ModelEditCommand = quarlo_event::ModelEditCommand;
  static constexpr unsigned kSequencers = 4, kPresets = 32, kStacks = 16;

  LiveEdits() {
    // There is no window to take the events that come back to the UI, so they end here.
    app_.getUi().registerEventHandlerProc([](quarlo_base::Event*) {});
    app_.createSession("Song");
    run();
    // The modules and the preset copies are made while run() still passes the dispatcher itself.
    // The loop over the presets needs that: it counts anew after each copy, and would send too
    // many if they landed late.
    for (unsigned i = 0; i < kSequencers; ++i) addModule();
    while (stack()->getNumPresets() < kPresets) copyPreset();
    send([&](MemoryManager* mm) {
      return quarlo_base::Command::newCmd(mm, ui(), session()->getMasterClock()->getEntityId(),
                                          quarlo_event::kClockStart, 0);
    });
    // 200 blocks of 64 frames are 12800 frames, about 267 ms of music at 48000 Hz.
    run(200);
  }

  // It has to call pass itself, or the block isn't rendered. It runs inside render(), which is
  // noexcept, so an exception that leaves it ends the process.
  std::function<void(const std::function<void()>& pass)> watch;  // runs each pass of the engine, if there is one

  // From here on the dispatcher works beside the engine, as in the program: an edit is done some time after its call.
  void startDispatcherThread() {
    // Once this is set, run() leaves the dispatcher alone, so that just one thread passes it.
    dispatcherThread_.emplace(std::chrono::milliseconds(1), [this] { app_.getDispatcher().pass(0); });
  }
  bool playUntil(const std::function<bool()>& done) {
    const auto pass = [this] { run(1); };
    return stepUntil(done, pass, 30, std::chrono::microseconds(200));
  }

  quarlo_model::Session* session() { return app_.getEngine().getSession(0); }
  // Group 0 isn't counted as a stack, which is why fillProject() goes on to 17 groups for its 16
  // stacks.
  quarlo_model::Group* stack() { return session()->getGroup(1); }

  // These work on the first module after the stack's input.
  void addModule() { addModule("Qz05_MonoNote"); }
  void addEffect() { addModule("Qz05_MidiFilter"); }
  // The new module takes index 1, and so it is what first() finds in the calls that follow.
  void addModule(const char* refString) {
    send([&](MemoryManager* mm) {
      auto* command = ModelEditCommand::newCreateModuleCmd(
          mm, text(mm, refString), ui(), app_.getDispatcher().getEntityId(), stack()->getEntityId(), 0);
      command->setIndex(1);
      auto* presets = quarlo_base::ArrayList::newArray(mm);
      // The order matters, as the list has no names: the number of presets, then the current one.
      // Both are read when the command is made.
      for (const unsigned n : {stack()->getNumPresets(), stack()->getCurrPresetNum()})
        presets->add(quarlo_base::Integer::newInteger(mm, int(n)));
      command->setArg2(presets);
      return command;
    });
  }
  void moveModule() {
    send([&](MemoryManager* mm) {
      auto* command = ModelEditCommand::newMoveModuleCmd(mm, ui(), stack()->getEntityId(), first(), 0);
      command->setIndex(1);
      command->setIndex2(3);
      return command;
    });
  }
  void deleteModule() {
    send([&](MemoryManager* mm) {
      return ModelEditCommand::newDeleteModuleCmd(mm, ui(), stack()->getEntityId(), first(), 0);
    });
  }
  // The header is read before the track, in the order of the file. The property belongs to
  // NoteSequencer, so the first module has to be one: call this before an effect or a chord module
  // is put in front.
  void importMidi() {
    send([&](MemoryManager* mm) {
      const std::string file = midiFile();
      auto* reader = quarlo_model::MidiFileReader::newReader(mm, file.data(), file.size());
      reader->readMidiHeader();
      reader->readMidiTrack();
      return quarlo_event::PropertyCommand::newSetPropertyCmd(
          mm, ui(), first(), quarlo_module::NoteSequencer::kImportedEvents, nullptr, reader->getEvents()->clone());
    });
  }

  // The longest pattern, and the order that overwrites most of it.
  void addChords() {
    // This has to land before module 1 is fetched below, or another module would get the chord
    // settings. So it belongs before startDispatcherThread().
    addModule("Qz05_ChordSeq");
    // The parameters are set on the model directly, not by commands, and that needs the stack's
    // own domain as the current one.
    const quarlo_base::DomainScope scope(*stack()->getDomain());
    quarlo_model::StandardModule& chords = *stack()->getModule(1);
    chords.setIntParamById(quarlo_module::kSeqSizeID, 128);
    // Steps count from 0, so the last of 128 is 127.
    chords.setIntParamById(quarlo_module::kSeqEndStepID, 127);
    for (unsigned step = 0; step < 128; ++step)
      for (const quarlo_model::ParamMeta* lane : chords.getModuleMeta()->paramMetas())
        if (lane->perStep && lane->has(quarlo_model::kPfRandomize))
          chords.randomizeParam(lane->paramId, step, chords.getRandomNumberGenerator());
  }
  void shiftChords() {
    // A new number for each shift. undoShift() sends the same number again, and so refers to the
    // latest shift.
    ++undoStep_;
    sendForUndo(quarlo_event::kProxyEdit, quarlo_module::kSeqShiftRight);
  }
  void addAndShiftChords() {
    addChords();
    shiftChords();
  }
  void undoShift() { sendForUndo(quarlo_event::kProxyUndo); }

  void copyPreset() { sendPresetCommand(quarlo_event::kDupPreset); }
  // Presets count from 0: with 32 of them the last is number 31.
  void deleteLastPreset() { sendPresetCommand(quarlo_event::kDeletePreset, stack()->getNumPresets() - 1); }
  void duplicateStack() {
    send([&](MemoryManager* mm) {
      return ModelEditCommand::newDuplicateGroupCmd(mm, ui(), session()->getEntityId(), stack()->getEntityId(), 0);
    });
  }
  void deleteLastStack() {
    send([&](MemoryManager* mm) {
      const auto last = session()->getGroup(session()->getNumGroups() - 1)->getEntityId();
      return ModelEditCommand::newDeleteGroupCmd(mm, ui(), session()->getEntityId(), last, 0);
    });
  }

  void saveProject() {
    send([&](MemoryManager* mm) {
      return quarlo_event::OfflineCommand::newOfflineCmd(mm, ui(), app_.getEngine().getEntityId(), {},
                                                         quarlo_event::kOlSaveSession,
                                                         text(mm, (folder_ / "Song.kmp").c_str()), nullptr);
    });
  }
  void closeProject() {
    send([&](MemoryManager* mm) {
      return ModelEditCommand::newCloseSessionCmd(mm, ui(), app_.getEngine().getEntityId(), session()->getEntityId(),
                                                  0);
    });
  }
  void openProject() {
    // The application is asked directly here, without send(), so the passes that follow the
    // request have to be run explicitly.
    app_.openSession(folder_ / "Song.kmp");
    run(200);
  }
  void fillProject() {  // and save it, once
    // A project that is full already is neither extended nor saved again. The loop below counts
    // groups after each duplicate, so it too needs the edits to land before send() returns.
    if (session()->getNumGroups() > kStacks) return;
    while (session()->getNumGroups() <= kStacks) duplicateStack();
    saveProject();
  }
  void fillAndCloseProject() {
    fillProject();
    closeProject();
  }

 private:
  // Static, and given the folder, because it runs while app_ is still being made. The card has the
  // same channels and rate as device_.
  static quarlo_model::Surroundings surroundings(const ScratchFolder& folder) {
    auto midi = std::make_unique<platform::LocalMidi>();
    midi->addDestination("Synth");
    return {platform::Settings(folder / "settings"), std::move(midi), {{1, "Card", 2, 2, {48000}}}};
  }
  // A hundred sixteenths.
  static std::string midiFile() {
    using namespace std::string_literals;
    // Each note is eight bytes: a wait, note on, a wait of 12 ticks, note off. At 96 ticks a beat
    // a sixteenth is 24 ticks: 12 sounding and 12 silent. The pitches go up by 7 within an octave:
    // 60, 67, 62, 69.
    std::string track;
    for (char i = 0; i < 100; ++i) {
      const char note = char(60 + i * 7 % 12);
      track += {i ? '\x0c' : '\0', '\x90', note, '\x40', '\x0c', '\x80', note, '\x40'};
    }
    track += "\0\xff\x2f\0"s;
    // The s suffix keeps the zero bytes that would end a plain C string. The track has 100 * 8 + 4
    // = 804 bytes, written as 3 and 36 (3 * 256 + 36). The two upper bytes of the length are fixed
    // at zero, so a track must stay below 65536 bytes.
    return "MThd\0\0\0\6\0\0\0\1\0\x60MTrk\0\0"s + char(track.size() >> 8) + char(track.size()) + track;
  }
  static quarlo_base::String* text(MemoryManager* mm, const char* s) {
    return quarlo_base::String::newFromCString(mm, s);
  }
  quarlo_primitive::entityId ui() { return app_.getUi().getEntityId(); }
  quarlo_primitive::entityId first() { return stack()->getModule(1)->getEntityId(); }

  void render(const platform::AudioBlock& block) noexcept override {
    const std::function<void()> pass = [&] { app_.getEngine().render(block); };
    watch ? watch(pass) : pass();
  }
  // The engine comes first, then the dispatcher, then the application. Several rounds let a
  // command and its consequences travel between them.
  void run(unsigned passes = 12) {
    for (unsigned i = 0; i < passes; ++i) {
      device_.run(64);
      if (!dispatcherThread_) app_.getDispatcher().pass(0);
      app_.pass();
    }
  }
  template <class Make>
  void send(Make make) {  // as a window does
    {
      // The inner block ends the UI's domain scope before run() lets the others work.
      const quarlo_base::DomainScope scope(app_.getUi());
      app_.getUi().sendCommand(make(app_.getUi().mm()));
      app_.getUi().finishPass();
    }
    run();
  }
  // An order of 0 means that there is no inner command, as for an undo. The undo number goes on
  // the outer command.
  void sendForUndo(unsigned type, unsigned order = 0) {
    send([&](MemoryManager* mm) {
      auto* command = quarlo_event::StandardCommand::newStandardCmd(
          mm, ui(), first(), type, nullptr,
          order ? quarlo_base::Command::newCmd(mm, ui(), first(), order, 0) : nullptr);
      command->setUndoRefNum(undoStep_);
      return command;
    });
  }
  void sendPresetCommand(unsigned type, unsigned deleteNum = 0) {
    send([&](MemoryManager* mm) {
      auto* command = quarlo_event::PresetCommand::make(mm);
      command->address(ui(), stack()->getEntityId(), type);
      command->deleteNum = deleteNum;
      return command;
    });
  }

  int64_t undoStep_ = 0;
  ScratchFolder folder_;
  quarlo_model::Application app_{surroundings(folder_)};
  platform::ManualAudio device_{*this, 2, 2, 48000};
  // Declared last, so that it is destroyed first: its function uses app_. In the same way app_
  // comes after folder_, which it needs for its settings.
  std::optional<quarlo_model::PassThread> dispatcherThread_;
};
