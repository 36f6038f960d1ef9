#pragma once
#include "model/modules/audio/switches/switch_module.h"

namespace quarlo_module {

// One of several stereo inputs. A fade runs to its end; then the next one goes to whatever is chosen by that time.
class AudioSwitch final : public ModuleType<AudioSwitch, SwitchModule> {
 public:
  static constexpr ModuleDecl kClass{
      {typeCode("ausw"), "AudioSwitch", "AudioSwitch"}, "Audio Switch", "Qz05_AudioSwitch"};
  enum : unsigned { kCrossfadeMs = 553, kFirstInput = 1000, kAudioOut = 1064 };
  static constexpr unsigned kFlags = kPfAssignable | kPfNotify | kPfOneBased;
  static constexpr auto kParams = extend(
      amend(SwitchModule::kParams, {intParam(kSwitchMode, "Switch Mode", 0, 0, 2, music::SwitchSelector::kManual),
                                    intParam(kSwitchValue, "Switch Value", kFlags, 0, kMostPorts - 1, 0)}),
      {floatParam(kCrossfadeMs, "Crossfade Rate", kFlags, 0, 100, 30)});

  static ModuleMeta* createModuleMeta(unsigned size) { return describe(kClass, kParams, {kInputs, kOutput}, size); }
  void fields(Fields& f) override {
    ModuleType::fields(f);
    sizeField(f);
  }
  std::optional<InsertPorts> insertPorts() const override { return InsertPorts{kFirstInput, kAudioOut}; }
  void render(RenderContext*) override;

 private:
  static constexpr Ports kInputs{{"Audio In", kAudioPort, kInputPort, 0, kFirstInput, 2}, nullptr};
  static constexpr Ports kOutput{{"Audio Out", kAudioPort, kOutputPort, 0, kAudioOut, 2}, "CV Out"};

  void fade(const MediaBufferAudio& from, const MediaBufferAudio& to, MediaBufferAudio& out, unsigned first,
            unsigned frames, float step);

  unsigned playing_ = 0, fadingFrom_ = 0;
  float position_ = 1;  // of the fade to the input that plays; 1: it is over
  bool hasPlayed_ = false;
};

}  // namespace quarlo_module
