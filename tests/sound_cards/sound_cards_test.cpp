// The program among the kernel's own drivers, on the machine of tools/sound_machine. Other programs sit at the far end
// of each cable. What arrives there is judged, never when.
#include <gmock/gmock.h>

#include <cmath>
#include <cstdio>
#include <mutex>

#include "model/dispatcher/application.h"
#include "model/modules/audio/sine_osc.h"
#include "model/rack/document/master_clock.h"
#include "model/rack/stack_io/group_out.h"
#include "model/runtime/events/model_edit.h"
#include "model/runtime/events/param_change.h"
#include "platform/files.h"
#include "support/jack_listener.h"
#include "support/jack_server.h"
#include "support/scratch_folder.h"
#include "support/test_files.h"
#include "support/within.h"

namespace quarlo_model {
namespace {

using Bytes = std::vector<uint8_t>;

constexpr double kPatience = 40;  // seconds
// What is played into device 0 of the loop-back card can be recorded from its device 1, which
// recordedHertz does.
constexpr const char *kMidiCard = "hw:VirMIDI,0", *kLoopback = "hw:Loopback,0";
// Note-on for channel 1 and key 60. The velocity is left out, so any will match.
constexpr std::string_view kNoteOn = "\x90\x3c";  // of a new sequencer

bool shell(const std::string& command) { return std::system(command.c_str()) == 0; }

// An instrument at the card's first port, that keeps what it is sent.
class Instrument {
 public:
  // The shell prints its process id and then becomes amidi through exec, which keeps the id. So
  // id_ is that of amidi itself and the destructor can stop it. Reading the id also waits until
  // the shell has started.
  Instrument() : process_(popen(("echo $$; exec amidi -p " + std::string(kMidiCard) + " -r " + file_).c_str(), "r")) {
    EXPECT_EQ(std::fscanf(process_, "%d", &id_), 1);
  }
  ~Instrument() {
    // amidi receives until it is stopped, and pclose waits for its end, so the signal must come
    // first.
    kill(id_, SIGTERM);
    pclose(process_);
  }
  bool got(std::string_view bytes) const { return contentOf(file_).find(bytes) != std::string::npos; }

 private:
  // These are initialized in this order: the command that opens process_ needs file_, which needs
  // the folder.
  const ScratchFolder folder_;
  const std::string file_ = folder_ / "received";
  FILE* const process_;
  int id_ = 0;
};

// The card's first port. The name has the card's number, which stays as long as the others do.
bool isMidiCard(std::string_view name) { return name.find("VirMIDI") != name.npos && name.ends_with("-0"); }

// A missing card gives an empty description, whose address isKnown below reads as false.
platform::MidiPortDesc midiCardAmong(const std::vector<platform::MidiPortDesc>& ports) {
  const auto found = std::ranges::find_if(ports, isMidiCard, &platform::MidiPortDesc::name);
  return found == ports.end() ? platform::MidiPortDesc{} : *found;
}

TEST(MidiCard, NotesAndSystemExclusiveGoOutAndComeIn) {
  const auto midi = platform::MidiSystem::open("Kaleidorum");
  Bytes dump{0xf0, 0x7d};
  // The mask keeps the data bytes below 0x80, because a higher byte would be a status and break
  // off the message. With its start, id and end the dump has 603 bytes.
  for (int i = 0; i < 600; ++i) dump.push_back(uint8_t(i & 127));  // the sequencer cuts it in pieces
  dump.push_back(0xf7);
  const Bytes note{0x90, 60, 100};

  // The first to open a port is not the last to close it.
  auto first = midi->openOutput(midiCardAmong(midi->destinations()).address);
  const auto out = midi->openOutput(midiCardAmong(midi->destinations()).address);
  ASSERT_TRUE(first && out);
  // Both handles were opened on the same port; out has to keep working after the first is gone.
  first = nullptr;
  {
    const Instrument instrument;
    for (const Bytes& message : {note, dump})
      EXPECT_TRUE(within(kPatience, [&] {
        out->post(0, message);  // again and again: it may not listen yet
        return instrument.got(std::string(message.begin(), message.end()));
      })) << message.size();
  }

  // The callback has no captures and gets this through its context pointer. The mutex guards the
  // list between the callback and the check at the end. It is declared before the input, so it
  // outlives it.
  struct Heard {
    std::mutex mutex;
    std::vector<Bytes> messages;
  } heard;
  const auto input = midi->openInput(
      [](void* context, uint32_t, uint64_t, std::span<const uint8_t> message) {
        const std::lock_guard lock(static_cast<Heard*>(context)->mutex);
        static_cast<Heard*>(context)->messages.emplace_back(message.begin(), message.end());
      },
      &heard);
  input->connect(midiCardAmong(midi->sources()).address, 1);
  const ScratchFolder folder;
  // Both messages go out as one run of bytes, and the input has to deliver exactly two again, with
  // the long dump in one piece.
  platform::writeFile(folder / "played", std::string(note.begin(), note.end()) + std::string(dump.begin(), dump.end()));
  ASSERT_TRUE(shell("amidi -p " + std::string(kMidiCard) + " -s " + folder / "played"));
  EXPECT_TRUE(within(kPatience, [&] {
    const std::lock_guard lock(heard.mutex);
    return heard.messages == std::vector<Bytes>{note, dump};
  }));
}

// The whole program, playing: a sequencer to one MIDI device, and a tone of 220 Hz.
class SoundCards : public testing::Test {
 protected:
  SoundCards() { settings.set({{"EnableExtras", true}, {"AudioBufferSize", 2048}}); }

  // Builds the project by hand and starts the program only at the end. A test that plays twice
  // sets app to null in between; otherwise the old program would still be alive while the new one
  // is made.
  void play(bool (*isMidiDevice)(std::string_view) = isMidiCard) {
    app = std::make_unique<Application>(Surroundings::ofThisMachine("Kaleidorum"));
    app->getUi().registerEventHandlerProc([](Event*) {});
    app->createSession("Song");
    runByHand();
    Group* stack = app->getEngine().getSession(0)->getGroup(1);
    // Each module is put in at index 1, so the sequencer, added last, pushes the oscillator to
    // index 2, where the next line finds it.
    for (const char* type : {"Qz05_SineOsc", "Qz05_MonoNote"}) add(*stack, type);
    StandardModule *mix = stack->getGroupOutModule(), *tone = stack->getModule(2);
    connect(*tone, kAudioPort, *mix->getPort(kAudioPort, kInputPort, 0));
    // The list can have empty places. Every MIDI input whose name passes the test is connected.
    for (const Ref<Port>& port : app->getEngine().getPatchbay()->ports().list(kMidiPort, kInputPort))
      if (port && isMidiDevice(port->nameText())) connect(*mix, kMidiPort, *port);
    {
      // These edits go straight to the engine's objects instead of through a command, so they are
      // made in its domain and before start().
      const DomainScope scope(app->getEngine());
      tone->setFloatParamById(quarlo_module::SineOsc::kFrequency, 220);
      startMasterClock(*mix);
    }
    app->start();
  }
  // The facts are copied between two passes of the dispatcher. The lambda writes to a local
  // variable, so this counts on the call returning only after it has run.
  platform::StreamFacts audio() {
    platform::StreamFacts facts;
    app->getDispatcher().callBetweenPasses([&] { facts = app->getAudioFacts(); });
    return facts;
  }
  bool soon(const std::function<bool()>& what) {
    // Each try gives the application a pass before it looks, since nobody else drives that part
    // while the test waits.
    return within(kPatience, [&] { return app->pass(), what(); });
  }
  bool playsOn(uint32_t device) {
    return soon([&] { return audio().device == device; });
  }

  // What a moment at the loop-back card's other end holds. A slow machine drops blocks: the usual period counts.
  static double recordedHertz(unsigned rate) {
    const ScratchFolder folder;
    // 16384 frames hold about 82 periods of 220 Hz at 44100 and about 37 at 96000, both well above
    // the 20 asked for below.
    shell("arecord -q -D hw:Loopback,1 -t raw -f FLOAT_LE -c 32 -s 16384 -r " + std::to_string(rate) + " " +
          folder / "raw");
    const std::string bytes = contentOf(folder / "raw");
    const auto* samples = reinterpret_cast<const float*>(bytes.data());
    constexpr size_t kChannels = 32;
    std::vector<double> periods;
    double last = 0;
    // Only the first of the 32 interleaved channels is looked at. Counting starts at 1 because
    // each frame is compared with the one before.
    for (size_t frame = 1; frame < bytes.size() / sizeof(float) / kChannels; ++frame) {
      const double before = samples[(frame - 1) * kChannels], now = samples[frame * kChannels];
      if (before >= 0 || now <= 0) continue;
      // The crossing is placed between two frames on a straight line: with -1 at frame 9 and 3 at
      // frame 10 it is 10 - 3/4 = 9.25. Whole frames would be too coarse for the tolerance of half
      // a hertz.
      const double crossing = double(frame) - now / (now - before);
      // The first entry is the distance from the start of the recording and no real period; the
      // median makes it harmless.
      periods.push_back(crossing - std::exchange(last, crossing));
    }
    std::ranges::sort(periods);
    // Too few crossings, as in silence or a failed recording, give 0, which toneIsRecorded
    // refuses. At 48000 a median of 218.18 frames gives 220.
    return periods.size() < 20 ? 0 : rate / periods[periods.size() / 2];
  }
  bool toneIsRecorded(unsigned rate) {
    return soon([&] { return std::abs(recordedHertz(rate) - 220) < 0.5; });
  }

  const platform::Settings settings;
  std::unique_ptr<Application> app;

 private:
  // Stands in for the sound card until start(): each round runs the engine for 64 frames, then the
  // dispatcher, then the application, so that a command and its effects can pass between them.
  void runByHand() {
    platform::ManualAudio device(app->getEngine(), 0, 2, app->getAudioFacts().rate);
    for (int i = 0; i < 16; ++i) {
      device.run(64);
      app->getDispatcher().pass(0);
      app->pass();
    }
  }
  // The command is made in the memory of the user interface and sent within its scope, which
  // closes before the other domains run.
  void send(const std::function<Command*(MemoryManager*, entityId window)>& make) {
    {
      Domain& ui = app->getUi();
      const DomainScope scope(ui);
      ui.sendCommand(make(ui.mm(), ui.getEntityId()));
      ui.finishPass();
    }
    runByHand();
  }
  void add(const Group& stack, const char* type) {
    send([&](MemoryManager* mm, entityId window) {
      auto* command = ModelEditCommand::newCreateModuleCmd(mm, String::newFromCString(mm, type), window,
                                                           app->getDispatcher().getEntityId(), stack.getEntityId(), 0);
      command->setIndex(1);
      return command;
    });
  }
  void connect(const StandardModule& module, PortType type, const Port& input) {
    // A connection is made from the output's side: the command names the parameter of the output
    // port and carries the reference of the input.
    const unsigned output = module.getPort(type, kOutputPort, 0)->getPortMeta()->paramId;
    send([&](MemoryManager* mm, entityId window) {
      return ParamChangeCommand::newParamChangeCmd(mm, kAddPortRef, window, module.getEntityId(), output, 0,
                                                   input.getPortRef(), 0);
    });
  }
};

TEST_F(SoundCards, WhatTheEnginePlaysIsRecordedAtTheRateOfThePreferences) {
  settings.set("AudioOutputDevice", kLoopback);
  for (const unsigned rate : {44100u, 96000u}) {
    settings.set("AudioSampleRate", rate);
    play();
    EXPECT_EQ(audio().rate, rate);
    EXPECT_TRUE(toneIsRecorded(rate)) << rate;
    // The program lets go of the card before the next rate is tried.
    app = nullptr;
  }
  // The preference still says 96000 here, so 48000 shows that it is ignored.
  settings.set("IgnoreAudioPrefs", true);
  play();
  EXPECT_EQ(audio().rate, 48000);  // the card's own
}

TEST_F(SoundCards, AMidiCardThatWasUnpluggedPlaysOnWhenItIsBack) {
  settings.set("AudioOutputDevice", "Offline");
  play();
  // Each call starts a new instrument with an empty file, so notes from before the card was
  // unplugged cannot count. It is also gone again before the next shell command.
  const auto plays = [&] {
    const Instrument instrument;
    return soon([&] { return instrument.got(kNoteOn); });
  };
  const auto isKnown = [&] {
    bool known = false;
    app->getDispatcher().callBetweenPasses(
        [&] { known = midiCardAmong(app->getDispatcher().getMidi().getSystem().destinations()).address; });
    return known;
  };
  EXPECT_TRUE(plays());
  ASSERT_TRUE(shell("unplug virmidi"));
  // The program must have noticed the loss before the card returns, or the test would not show
  // that it recovers.
  EXPECT_TRUE(soon([&] { return !isKnown(); }));
  ASSERT_TRUE(shell("plug virmidi"));
  EXPECT_TRUE(plays());
}

TEST_F(SoundCards, ACardIsFoundByItsNameWhereverItIsPluggedIn) {
  // Gives 0 for a name that is not listed.
  const auto idOf = [](std::string_view name) {
    const auto devices = platform::listAudioDevices();
    const auto found = std::ranges::find(devices, name, &platform::AudioDeviceDesc::name);
    return found == devices.end() ? 0 : found->id;
  };
  const uint32_t loopback = idOf(kLoopback);
  settings.set("AudioOutputDevice", kLoopback);
  play();
  EXPECT_EQ(audio().device, loopback);

  ASSERT_TRUE(shell("unplug aloop"));
  EXPECT_TRUE(playsOn(platform::kOfflineDevice)) << "not on the card that has moved up";
  // The dummy card leaves and returns before the loop-back card does, so the cards can end up in
  // another order. The id must still be the one taken at the start.
  ASSERT_TRUE(shell("unplug dummy && plug dummy && plug aloop"));
  EXPECT_TRUE(playsOn(loopback));
  EXPECT_TRUE(toneIsRecorded(48000));
}

TEST_F(SoundCards, SoundAndMidiReturnToAServerThatHadDied) {
  auto server = std::make_unique<JackServer>(2048);
  auto listener = std::make_unique<JackListener>();
  // Connects anew at each try, because the program's port may not be there yet.
  const auto hearsSoundAndNotes = [&] {
    listener->listenTo("Kaleidorum:out 1");
    return listener->peak() > 0.1f && !listener->notes().empty();
  };
  // The listener is made before this call, since its port must exist when the MIDI inputs are
  // searched.
  play([](std::string_view name) { return name == "listener synth"; });
  EXPECT_TRUE(soon(hearsSoundAndNotes));

  listener = nullptr;  // it shares the library with us, which would free it
  server->kill();
  EXPECT_TRUE(playsOn(platform::kOfflineDevice)) << "the cards stay free for the server";
  // The old server object goes first; a plain assignment would create the new one beside it.
  server = nullptr;
  server = std::make_unique<JackServer>(2048);
  ASSERT_TRUE(playsOn(platform::kJackDevice));
  listener = std::make_unique<JackListener>();
  EXPECT_TRUE(soon(hearsSoundAndNotes));
  // app belongs to the fixture and would outlive the local server and listener, so it is ended
  // here while both still exist.
  app = nullptr;
}

}  // namespace
}  // namespace quarlo_model
