/*
 * Declares a player of one sample whose whole behaviour is set by a parameter table. The table
 * gives the names, ranges and defaults; the base class does the playing, and the overrides here
 * step in where this synth differs: modulation, pitch bend, linked loop bounds and the messages
 * about a file. The modulation parameters are arrays with one element for a slot, whereas the
 * others hold a single value.
 */
#pragma once
#include "model/media/recordings/waveform_segment.h"
#include "model/modules/samplers/players/sample_player.h"

namespace quarlo_module {

// The sample synth: one sound file over the keyboard. The engine has one of its own, in no stack, for previews.
class AudioPlayer final : public ModuleType<AudioPlayer, SingleSamplePlayer> {
 public:
  static constexpr ModuleDecl kClass{
      {typeCode("audp"), "AudioPlayer", "SampSynth"}, "Sample Synth", "Qz05_AudioPlayer"};
  // Ids that this synth adds to those it shares with the other players. They are read in
  // boundsLinks and bendPitch.
  enum : unsigned { kLinkLoopStart = 556, kLinkLoopEnd = 557, kBendRangeUp = 561, kBendRangeDown = 562 };
  // Taken from the instrument, so that the length of the modulation parameters and the loop in
  // apply follow the number of slots it has.
  static constexpr unsigned kSlots = SampleInstrument::kModSlots;
  // The bounds are percentages of the sample, and by default the loop spans all of it. Modulation
  // sources and destinations are declared from 0 to 100, while the ids in ModulationIds start at
  // 1001 apart from the 0 for none; a limit to the declared range would lose them, so apply reads
  // them with intValue and limits just the amount.
  static constexpr auto kParams = extend(
      StandardModule::kParams, {floatParam(kTune, "Tune", kPfControl, -60, 60, 0),
                                intParam(kBaseNote, "Base Note Number", kPfControl, 0, 127, 60).internal("Base Note"),
                                floatParam(kSampleStart, "Sample Start (%)", kPfControl, 0, 100, 0),
                                floatParam(kLoopStart, "Loop Start (%)", kPfControl, 0, 100, 0),
                                floatParam(kLoopEnd, "Loop End (%)", kPfControl, 0, 100, 100),
                                floatParam(kAttack, "Attack", kPfControl, -40, 10, -20),
                                floatParam(kHoldTime, "Hold Time", kPfControl, -40, 10, -20),
                                floatParam(kDecay, "Decay", kPfControl, -40, 10, -20),
                                floatParam(kSustain, "Sustain", kPfControl, 0, 1, 1),
                                floatParam(kRelease, "Release", kPfControl, -40, 10, -20),
                                floatParam(kEnv2Attack, "Env2 Attack", kPfControl, -40, 10, -20),
                                floatParam(kEnv2HoldTime, "Env2 Hold Time", kPfControl, -40, 10, -20),
                                floatParam(kEnv2Decay, "Env2Decay", kPfControl, -40, 10, -20),
                                floatParam(kEnv2Sustain, "Env2 Sustain", kPfControl, 0, 1, 1),
                                floatParam(kEnv2Release, "Env2Release", kPfControl, -40, 10, -20),
                                floatParam(kCutoff, "Cutoff", kPfControl, 0, 120, 120),
                                floatParam(kCutoffAdjust, "Filter Env Amt", kPfControl, -60, 60, 0),
                                floatParam(kResonance, "Resonance", kPfControl, 0, 1, 0),
                                intParam(kFilterMode, "Mode", kPfControl, 0, 3, 1),
                                floatParam(kVolume, "Volume", kPfControl, 0, 120, 100),
                                floatParam(kPan, "Pan", kPfControl, -1, 1, 0),
                                floatParam(kVelocitySense, "Velocity Sensitivity", kPfControl, 0, 1, 0.5f),
                                floatParam(kCrossFade, "Cross Fade", kPfControl, 0, 1, 0),
                                intParam(kNumVoices, "Num Voices", kPfControl, 1, 16, 8),
                                intParam(kLoopMode, "Loop Mode", kPfControl, 0, 1, 1),
                                intParam(kRunState, "Play/Stop", kPfControl | kPfAllPresets | kPfRunState, 0, 1, 0),
                                intParam(kAutoStart, "AutoStart", kPfControl, 0, 1, 0),
                                intParam(kConstLoopPitch, "ConstLoopPitch", kPfControl, 0, 1, 0),
                                intParam(kLinkLoopStart, "Link Sample Start & Loop Start", kPfControl, 0, 1, 1),
                                intParam(kLinkLoopEnd, "Link Loop Start & Loop End", kPfControl, 0, 1, 1),
                                intParam(kLfoWaveform, "LFO Waveform", kPfNotify, 0, 4, 3),
                                intParam(kLfoUnit, "LFO Unit", kPfNotify, 0, 3, 2),
                                floatParam(kLfoFrequency, "LFO Freq/Period", kPfControl, 0.01f, 100, 16),
                                intParam(kModSource, "Modulation Src", kPfNotify, 0, 100, 0, kSlots),
                                intParam(kModDestination, "Modulation Dest", kPfNotify, 0, 100, 0, kSlots),
                                floatParam(kModAmount, "Modulation Amount", kPfControl, -1, 1, 0, kSlots),
                                intParam(kBendRangeUp, "Bend Range Up", 0, 0, 24, 12),
                                intParam(kBendRangeDown, "Bend Range Down", 0, 0, 24, 12),
                                portParam(kMidiIn, "MIDI Src Port", 0),
                                portParam(kAudioOut, "Audio Out", 0)});

  void fields(Fields&) override;
  Object* getProperty(unsigned id, int index, Object* arg) override;

 protected:
  // Handles the three modulation parameters itself and leaves the rest to the base class.
  void apply(unsigned paramId, unsigned part) override;
  // Both links are on by default. By the rules in bounds_rules.h, moving the sample start from 0
  // to 10 then takes a loop start of 20 to 30 and a loop end of 90 to 100. With both links off,
  // the loop stays at 20 and 90, because the new sample start hasn't reached it.
  music::BoundsLinks boundsLinks() const override {
    return {intValue(kLinkLoopStart) == 1, intValue(kLinkLoopEnd) == 1};
  }
  // Takes an amount whose sign is the direction and whose size is the share of that direction's
  // range.
  void bendPitch(float amount) override;
  // Order matters here: the voices are silenced before the base class deals with the change, and
  // the base note is played after it.
  void sampleWasChanged(unsigned part) override;
  void tellOfUnreadableSample(Domain&, const char* path, int failure) override;

 private:
  // Null if the sample gives no outline. Otherwise the answer repeats the start, widths and zoom
  // level of the request, so it can be matched to what was asked.
  WaveformSegment* getAudioWaveform(const WaveformSegment&) const;
  // Builds a new map at each call, with the property ids as its keys.
  HashMap* getCurrAudioFileProperties() const;
};

}  // namespace quarlo_module
