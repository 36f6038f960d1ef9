#pragma once
#include "model/modules/samplers/modulation_ids.h"

namespace quarlo_module {

// The parameters that sample synth, drum kit, audio sampler and recorder have in common; each declares those that it
// has. Times are in decibels of a second, volumes in millimetres of a fader, places in percent of the sample.
struct PlayerIds : ModulationIds {
  enum Param : unsigned {
    kTune = 441,
    kBaseNote = 469,
    kSampleStart = 428,
    kLoopStart = 429,
    kLoopEnd = 430,
    kAttack = 266,
    kHoldTime = 269,
    kDecay = 267,
    kSustain = 268,
    kRelease = 270,
    kEnv2Attack = 531,
    kEnv2HoldTime = 534,
    kEnv2Decay = 532,
    kEnv2Sustain = 533,
    kEnv2Release = 535,
    kCutoff = 434,
    kCutoffAdjust = 555,
    kResonance = 435,
    kFilterMode = 554,
    kVolume = 437,
    kPan = 209,
    kVelocitySense = 440,
    kCrossFade = 453,
    kNumVoices = 454,  // only stored: there are always eight
    kLoopMode = 411,
    kRunState = 150,
    kAutoStart = 455,
    kConstLoopPitch = 456,
    kLfoWaveform = 124,
    kLfoUnit = 126,
    kLfoFrequency = 127,
    kModSource = 558,  // a ModSource, though that lies beyond the declared range; as the next
    kModDestination = 559,
    kModAmount = 560,
    kMidiIn = 191,
    kAudioOut = 193,
  };
};

}  // namespace quarlo_module
