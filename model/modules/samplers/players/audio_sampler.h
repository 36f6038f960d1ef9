/*
 * Holds a single-sample player with a shorter parameter table and a recorder that produces
 * silence. The player leaves its sound to the shared base class and changes how the base note
 * reaches the instrument, how the waveform is drawn and how an unreadable file is reported. The
 * recorder has no instrument at all: it declares parameters and ports, connects them, drops
 * commands that name an audio file and clears its output.
 */
#pragma once
#include "model/modules/samplers/players/sample_player.h"

// Two types that older projects hold. The library doesn't offer them.
namespace quarlo_module {

// The sample synth without filter and modulation.
class AudioSampler final : public ModuleType<AudioSampler, SingleSamplePlayer> {
 public:
  static constexpr ModuleDecl kClass{
      {typeCode("asmp"), "AudioSampler", "AudioSample"}, "Audio Sample", "Qz05_AudioSampler"};
  // This type has an id of its own for the base note, because here it is a float parameter,
  // whereas AudioPlayer declares kBaseNote as an integer.
  enum : unsigned { kFullBaseNote = 59 };
  // The defaults are not all those of AudioPlayer: the cross fade starts at 0.1 instead of 0.
  // There are no link parameters either, so the table offers no way to tie the loop bounds
  // together.
  static constexpr auto kParams =
      extend(StandardModule::kParams,
             {floatParam(kTune, "Tune", kPfControl, -60, 60, 0),
              floatParam(kFullBaseNote, "Base Note Number", kPfControl, 0, 127, 60).internal("Base Note"),
              floatParam(kSampleStart, "Sample Start (%)", kPfControl, 0, 100, 0),
              floatParam(kLoopStart, "Loop Start (%)", kPfControl, 0, 100, 0),
              floatParam(kLoopEnd, "Loop End (%)", kPfControl, 0, 100, 100),
              floatParam(kAttack, "Attack", kPfControl, -40, 10, -20),
              floatParam(kHoldTime, "Hold Time", kPfControl, -40, 10, -20),
              floatParam(kDecay, "Decay", kPfControl, -40, 10, -20),
              floatParam(kSustain, "Sustain", kPfControl, 0, 1, 1),
              floatParam(kRelease, "Release", kPfControl, -40, 10, -20),
              floatParam(kVolume, "Volume", kPfControl, 0, 120, 100),
              floatParam(kPan, "Pan", kPfControl, -1, 1, 0),
              floatParam(kVelocitySense, "Velocity Sensitivity", kPfControl, 0, 1, 0.5f),
              floatParam(kCrossFade, "Cross Fade", kPfControl, 0, 1, 0.1f),
              intParam(kNumVoices, "Num Voices", kPfControl, 1, 16, 8),
              intParam(kLoopMode, "Loop Mode", kPfControl, 0, 1, 1),
              intParam(kRunState, "Play/Stop", kPfControl | kPfRunState, 0, 1, 0),
              intParam(kAutoStart, "AutoStart", kPfControl, 0, 1, 0),
              intParam(kConstLoopPitch, "ConstLoopPitch", kPfControl, 0, 1, 0),
              portParam(kMidiIn, "MIDI Src Port", 0),
              portParam(kAudioOut, "Audio Out", 0)});

  // Unlike AudioPlayer, this one adds no sample rate after the path. The two lists differ and
  // can't be exchanged.
  void fields(Fields& f) override {
    ModuleType::fields(f);
    f.segment();
    f.ref(currentPath_);
  }
  Object* getProperty(unsigned id, int index, Object* arg) override {
    // The outline is that of part 0, whatever index says, as there is just one sample. It is
    // rounded in another way than the outlines of AudioPlayer and DrumKit, which ask for
    // kShareAndOneMore.
    if (id == quarlo_event::kPropAudioWaveform) return newOutline(0, arg, WholeSample::kShareRoundedDown);
    return ModuleType::getProperty(id, index, arg);
  }

 protected:
  void apply(unsigned paramId, unsigned part) override {
    // The instrument knows the base note by the shared id, so the value is passed on under
    // kBaseNote. A fraction such as 60.5 is kept, since nothing here converts it to an integer.
    paramId == kFullBaseNote ? instrument_.set(kBaseNote, limitedValue(kFullBaseNote))
                             : ModuleType::apply(paramId, part);
  }
  // Writes to the log alone; the user gets no warning through the domain, as they do from
  // AudioPlayer.
  void tellOfUnreadableSample(Domain&, const char* path, int failure) override {
    error("AudioSampler, error opening file: %s\n", path);
    error("AudioSampler.setProperty, audio file error: %d\n", failure);
  }
};

// It keeps its values and its cables, and is silent: takes are recorded by stacks.
class AudioRecorder final : public ModuleType<AudioRecorder>, public PlayerIds {
 public:
  static constexpr ModuleDecl kClass{
      {typeCode("arec"), "AudioRecorder", "AudioRecorder"}, "Audio Recorder", "Qz05_AudioRecorder"};
  // The input's id serves both as a parameter and in the port table, and the two entries have to
  // agree.
  enum : unsigned { kAudioIn = 192 };
  // No method of this class reads the loop, volume or play values. They are declared so that a
  // project's values have a place to stay.
  static constexpr auto kParams =
      extend(StandardModule::kParams,
             {floatParam(kLoopStart, "Loop Start (%)", kPfControl, 0, 100, 0),
              floatParam(kLoopEnd, "Loop End (%)", kPfControl, 0, 100, 100),
              floatParam(kVolume, "Volume", kPfControl, 0, 120, 100), floatParam(kPan, "Pan", kPfControl, -1, 1, 0),
              floatParam(kCrossFade, "Cross Fade", kPfControl, 0, 1, 0.1f),
              intParam(kLoopMode, "Loop Mode", kPfControl, 0, 1, 1),
              intParam(kRunState, "Play/Stop", kPfControl | kPfRunState, 0, 1, 0),
              intParam(kAutoStart, "AutoStart", kPfControl, 0, 1, 0), portParam(kAudioIn, "Audio In", 0),
              portParam(kAudioOut, "Audio Out", 0)});
  static constexpr PortDecl kPorts[] = {{"Audio In", kAudioPort, kInputPort, 0, kAudioIn, 2},
                                        {"Audio Out", kAudioPort, kOutputPort, 0, kAudioOut, 2}};

  // The last argument is the direction of the other end: the input looks for an output to connect
  // to, and the output for an input.
  void autoConnect() override {
    autoConnectPort(kAudioIn, kAudioPort, kPlainSignal, kOutputPort);
    autoConnectPort(kAudioOut, kAudioPort, kPlainSignal, kInputPort);
  }
  void handleEvent(Event* event) override {  // not even the echo of a file
    const auto* command = dynamic_cast<quarlo_event::PropertyCommand*>(event);
    // An event that isn't a property command makes the cast null and goes on to the base class, as
    // do commands for other properties.
    if (!command || command->propertyId != quarlo_event::kPropAudioFile) ModuleType::handleEvent(event);
  }
  // The output is cleared at each render, so that whatever the buffer held before isn't passed on
  // as sound.
  void render(RenderContext* context) override { audioOf(context, kAudioOut)->zeroBufferData(); }
};

}  // namespace quarlo_module
