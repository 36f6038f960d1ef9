/*
 * Turns a stereo sound into one signal on all its channels, in place and without any node: process
 * does the arithmetic itself. It mixes both sides into the first channel by a pair of shares, then
 * copies that channel to the others.
 */
#pragma once
#include "model/modules/audio/effects/audio_effect.h"
#include "model/music/units.h"
#include "model/nodes/audio_channels.h"

namespace quarlo_module {

// One signal on both sides: half of one side, of their sum, or of their difference.
class MonoExtract final : public ModuleType<MonoExtract, AudioEffect> {
 public:
  static constexpr ModuleDecl kClass{
      {typeCode("monx"), "MonoExtract", "MonoExtraction"}, "Mono Extraction", "Qz05_MonoEx"};
  enum Param : unsigned { kExtractMode = 368 };
  enum Mode : int { kLeft, kRight, kSum, kRightMinusLeft, kLeftMinusRight };
  static constexpr auto kParams = extend(
      StandardModule::kParams, {intParam(kExtractMode, "Extract Mode", kPfAssignable, kLeft, kLeftMinusRight, kSum),
                                portParam(kAudioIn, "Audio Thru", 0), portParam(kAudioOut, "Audio Out", 0)});

 protected:
  void addNodes(EngineContext*) override {}
  void process(RenderContext* context, MediaBufferAudio& sound) override {
    // The rows stand in the order of Mode, so a new mode needs its row at the same place. With 0.2
    // on the left and 0.6 on the right, kRightMinusLeft gives 0.5 * (-0.2 + 0.6) = 0.2.
    static constexpr float kShares[][2] = {{1, 0}, {0, 1}, {1, 1}, {-1, 1}, {1, -1}};  // of each side, by mode
    const auto [ofLeft, ofRight] = kShares[int(limitedValue(kExtractMode))];
    float* left = sound.channel(0);
    const float* right = quarlo_node::channelOrLast(sound, 1);
    // Both sides of a frame are read before the left one is overwritten, so this holds even if
    // both pointers name the same channel.
    for (unsigned i = 0; i < context->audioFrames; ++i) left[i] = 0.5f * (ofLeft * left[i] + ofRight * right[i]);
    for (unsigned c = 1; c < sound.getNumChannels(); ++c) std::copy_n(left, context->audioFrames, sound.channel(c));
  }
};

}  // namespace quarlo_module
