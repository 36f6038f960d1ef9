/*
 * Declares a kit whose parts are told apart by one number. That number is the element of the
 * part's parameters, the index of its instrument in parts_ and, with 1 added, the index of its
 * output port, port 0 being the main output. The base class reaches the instruments through
 * numSamples and instrument, while render and apply use the array directly. Whoever changes the
 * number of parts has to keep all of these in step.
 */
#pragma once
#include "model/modules/samplers/players/sample_player.h"

namespace quarlo_module {

// Eight parts, each a sample on its own range of notes, whose lowest plays it at its own pitch. Each part has an output
// of its own, and is in the main one unless it is muted there.
class DrumKit final : public ModuleType<DrumKit, SamplePlayer> {
 public:
  static constexpr ModuleDecl kClass =
      ModuleDecl{{typeCode("dkit"), "DrumKit", "DrumKit"}, "Drum Kit", "Qz05_DrumKit", "DrumKit3"}.editedBy("DrumKit");
  // The parameters and instruments follow this number, but the outputs are written out one by one
  // in kParams and kPorts and have to be changed by hand.
  static constexpr unsigned kParts = 8;
  enum : unsigned {
    kPartVolume = 436,
    kMinNote = 404,
    kMaxNote = 405,
    kPartMute = 381,  // in the main output
    kPartOn = 443,
    kChoke = 444,  // a note of this part cuts the one before it
    // The second modulation slot needs ids of its own: the element index of these parameters
    // already tells the part, so it can't tell the slot as it does in AudioPlayer.
    kModSource2 = 563,
    kModDestination2 = 564,
    kModAmount2 = 565,
    // The first of eight ids in a row, 445 to 452, one for each part's output. None of them may be
    // given to another parameter.
    kFirstPartOut = 445,
    // The main volume takes the id that an instrument uses for its own volume, which is why the
    // volume of a part is kPartVolume and is translated in apply.
    kMainVolume = kVolume,
  };
  enum Property : unsigned { kPropRefreshPart = 1043 };  // asked for, it announces the part's values
  // Parameters that end in kParts have a value for each part; the main volume has just one. By
  // default the note ranges are 0 to 127, so one key plays every part that has a sample until the
  // ranges are narrowed. Loops are off by default, and the attack is at the bottom of its range
  // and the release at the top, unlike in AudioPlayer, where both start at -20.
  static constexpr auto kParams = extend(
      StandardModule::kParams, {floatParam(kTune, "Tune", kPfControl, -60, 60, 0, kParts),
                                floatParam(kSampleStart, "Sample Start (%)", kPfControl, 0, 100, 0, kParts),
                                floatParam(kLoopStart, "Loop Start (%)", kPfControl, 0, 100, 0, kParts),
                                floatParam(kLoopEnd, "Loop End (%)", kPfControl, 0, 100, 100, kParts),
                                floatParam(kAttack, "Attack", kPfControl, -40, 10, -40, kParts),
                                floatParam(kHoldTime, "Hold Time", kPfControl, -40, 10, -20, kParts),
                                floatParam(kDecay, "Decay", kPfControl, -40, 10, -20, kParts),
                                floatParam(kSustain, "Sustain", kPfControl, 0, 1, 1, kParts),
                                floatParam(kRelease, "Release", kPfControl, -40, 10, 10, kParts),
                                floatParam(kPan, "Pan", kPfControl, -1, 1, 0, kParts),
                                floatParam(kPartVolume, "Volume", kPfControl, 0, 120, 100, kParts),
                                intParam(kMinNote, "MinNoteNum", kPfNotify, 0, 127, 0, kParts),
                                intParam(kMaxNote, "MaxNoteNum", kPfNotify, 0, 127, 127, kParts),
                                floatParam(kVelocitySense, "Velocity Sensitivity", kPfControl, 0, 1, 0.5f, kParts),
                                floatParam(kCrossFade, "Cross Fade", kPfControl, 0, 1, 0, kParts),
                                intParam(kLoopMode, "Loop Mode", kPfControl, 0, 1, 0, kParts),
                                intParam(kConstLoopPitch, "ConstLoopPitch", kPfControl, 0, 1, 1, kParts),
                                intParam(kPartMute, "Part Mute", kPfControl, 0, 1, 0, kParts),
                                intParam(kPartOn, "Part On/Off", kPfControl, 0, 1, 1, kParts),
                                intParam(kChoke, "Choke", kPfControl, 0, 1, 0, kParts),
                                intParam(kRunState, "Play", kPfControl | kPfRunState, 0, 1, 0, kParts),
                                floatParam(kEnv2Attack, "Env2 Attack", kPfControl, -40, 10, -20, kParts),
                                floatParam(kEnv2HoldTime, "Env2 Hold Time", kPfControl, -40, 10, -20, kParts),
                                floatParam(kEnv2Decay, "Env2Decay", kPfControl, -40, 10, -20, kParts),
                                floatParam(kEnv2Sustain, "Env2 Sustain", kPfControl, 0, 1, 1, kParts),
                                floatParam(kEnv2Release, "Env2Release", kPfControl, -40, 10, -20, kParts),
                                floatParam(kCutoff, "Cutoff", kPfControl, 0, 120, 120, kParts),
                                floatParam(kCutoffAdjust, "Filter Env Amt", kPfControl, -60, 60, 0, kParts),
                                floatParam(kResonance, "Resonance", kPfControl, 0, 1, 0, kParts),
                                intParam(kFilterMode, "Filter Mode", kPfControl, 0, 3, 0, kParts),
                                intParam(kLfoWaveform, "LFO Waveform", kPfNotify, 0, 4, 3, kParts),
                                intParam(kLfoUnit, "LFO Unit", kPfNotify, 0, 3, 2, kParts),
                                floatParam(kLfoFrequency, "LFO Freq/Period", kPfControl, 0.01f, 100, 16, kParts),
                                intParam(kModSource, "Modulation Src 1", kPfNotify, 0, 100, 0, kParts),
                                intParam(kModDestination, "Modulation Dest 1", kPfNotify, 0, 100, 0, kParts),
                                floatParam(kModAmount, "Modulation Amount 1", kPfControl, -1, 1, 0, kParts),
                                intParam(kModSource2, "Modulation Src 2", kPfNotify, 0, 100, 0, kParts),
                                intParam(kModDestination2, "Modulation Dest 2", kPfNotify, 0, 100, 0, kParts),
                                floatParam(kModAmount2, "Modulation Amount 2", kPfControl, -1, 1, 0, kParts),
                                portParam(kMidiIn, "MIDI Src Port", 0),
                                portParam(kAudioOut, "Main Out", 0),
                                portParam(kFirstPartOut, "Out 1", 1),
                                portParam(kFirstPartOut + 1, "Out 2", 2),
                                portParam(kFirstPartOut + 2, "Out 3", 3),
                                portParam(kFirstPartOut + 3, "Out 4", 4),
                                portParam(kFirstPartOut + 4, "Out 5", 5),
                                portParam(kFirstPartOut + 5, "Out 6", 6),
                                portParam(kFirstPartOut + 6, "Out 7", 7),
                                portParam(kFirstPartOut + 7, "Out 8", 8),
                                floatParam(kMainVolume, "Main Volume", kPfControl, 0, 110, 100)});
  // The number after the direction is the port's index, which render uses when it asks for the
  // buffer of part + 1. Part 0 thus plays into "Out 1" and part 7 into "Out 8". Ids and indices
  // must match those of the port parameters above.
  static constexpr PortDecl kPorts[] = {{"MIDI In", kMidiPort, kInputPort, 0, kMidiIn},
                                        {"Main Out", kAudioPort, kOutputPort, 0, kAudioOut, 2},
                                        {"Out 1", kAudioPort, kOutputPort, 1, kFirstPartOut, 2},
                                        {"Out 2", kAudioPort, kOutputPort, 2, kFirstPartOut + 1, 2},
                                        {"Out 3", kAudioPort, kOutputPort, 3, kFirstPartOut + 2, 2},
                                        {"Out 4", kAudioPort, kOutputPort, 4, kFirstPartOut + 3, 2},
                                        {"Out 5", kAudioPort, kOutputPort, 5, kFirstPartOut + 4, 2},
                                        {"Out 6", kAudioPort, kOutputPort, 6, kFirstPartOut + 5, 2},
                                        {"Out 7", kAudioPort, kOutputPort, 7, kFirstPartOut + 6, 2},
                                        {"Out 8", kAudioPort, kOutputPort, 8, kFirstPartOut + 7, 2}};

  void fields(Fields&) override;
  void subObjects(Fields&) override;
  void loadPropertiesFromModule(StandardModule*) override;
  Object* getProperty(unsigned id, int index, Object* arg) override;
  void render(RenderContext*) override;
  // Puts out the lamps of parts that have gone silent before the base class announces the changes,
  // so that both happen in the same call.
  void notifyChangedParams() override;

 protected:
  void addNodes(EngineContext*) override;
  unsigned numSamples() const override { return kParts; }
  // The index isn't checked, so part has to be below kParts.
  SampleInstrument& instrument(unsigned part) override { return parts_[part]; }
  // Picks the instrument by part before it looks at the parameter, so part must be a valid index
  // even for values of the whole kit, such as the main volume.
  void apply(unsigned paramId, unsigned part) override;
  void tellOfUnreadableSample(Domain&, const char* path, int failure) override;

 private:
  // Marks the part's values as changed without altering them: each is read and handed back as it
  // is.
  void refreshPart(unsigned part);
  // Changes the Play parameter to show what the part is doing, and does nothing if it already
  // shows that.
  void showPlaying(unsigned part, bool plays);

  // With choke on, a part holds a pointer to the pool of its neighbour, so the pools have to stay
  // where they are while the kit is in use.
  SampleInstrument parts_[kParts];
  // The gain that the main output reached at the end of the last block, from which the next one
  // glides to the fader's value. In silence it jumps straight to that value, so a later hit
  // doesn't begin with an old glide.
  float mainGain_ = 1;
  unsigned notices_ = 0;  // since the lamps were looked after
};

}  // namespace quarlo_module
