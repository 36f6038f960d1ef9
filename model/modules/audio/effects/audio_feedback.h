#pragma once
#include "model/modules/audio/effects/audio_effect.h"

namespace quarlo_module {

// Mixes into the sound what comes back from further down the chain, through a clipper that keeps the loop from running
// away. Its gains begin at 0, so it fades in.
class AudioFeedback final : public ModuleType<AudioFeedback> {
 public:
  static constexpr ModuleDecl kClass{
      {typeCode("afbk"), "AudioFeedback", "AudioFeedbackAssist"}, "Audio Feedback Assist", "Qz05_AudioFbk"};
  enum Param : unsigned {
    kInputLevel = 367,
    kOutputLevel = 112,
    kFeedbackLevel = 350,
    kInputMute = 279,
    kOutputMute = 58,
    kFeedbackMute = 41,
    kAudioIn = 192,
    kFeedbackIn = 349,
    kAudioOut = 193,
  };
  static constexpr float kSilence = -50;  // the lowest level, in decibels
  static constexpr auto kParams =
      extend(StandardModule::kParams,
             {floatParam(kInputLevel, "Input Level", kPfAssignable, kSilence, 12, 0),
              floatParam(kOutputLevel, "Out Level", kPfAssignable, kSilence, 0, 0),
              floatParam(kFeedbackLevel, "Fbk Level", kPfAssignable, -100, 100, 0),
              intParam(kInputMute, "Input Mute", kPfAssignable, 0, 1, 0),
              intParam(kOutputMute, "Output Mute", kPfAssignable, 0, 1, 0),
              intParam(kFeedbackMute, "Fbk Mute", kPfAssignable, 0, 1, 0), portParam(kAudioIn, "Audio Thru", 0),
              portParam(kFeedbackIn, "Audio Fbk In", 1), portParam(kAudioOut, "Audio Out", 0)});
  static constexpr PortDecl kPorts[] = {
      AudioEffect::kPorts[0], {"Audio Fbk In", kAudioPort, kInputPort, 1, kFeedbackIn, 2}, AudioEffect::kPorts[1]};

  std::optional<InsertPorts> insertPorts() const override { return InsertPorts{kAudioIn, kAudioOut}; }
  void render(RenderContext*) override;

 private:
  float inputGain_ = 0, outputGain_ = 0;
};

}  // namespace quarlo_module
