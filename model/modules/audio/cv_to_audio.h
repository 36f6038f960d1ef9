#pragma once
#include "model/nodes/audio_channels.h"
#include "model/rack/module/module_type.h"

namespace quarlo_module {

using namespace quarlo_model;

// Two control signals as the sides of an audio signal, each value held for its control frame. Bypass silences it.
class CvToAudio final : public ModuleType<CvToAudio> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("cv2a"), "CvToAudio", "CvToAudio"}, "CV To Audio", "Qz05_CvToAudio"};
  enum Param : unsigned { kLeftIn = 83, kRightIn = 85, kAudioOut = 193 };
  static constexpr auto kParams =
      extend(StandardModule::kParams, {portParam(kLeftIn, "CV Input A", 0), portParam(kRightIn, "CV Input B", 1),
                                       portParam(kAudioOut, "Audio Out", 0)});
  static constexpr PortDecl kPorts[] = {{"CV In 1", kCvPort, kInputPort, 0, kLeftIn},
                                        {"CV In 2", kCvPort, kInputPort, 1, kRightIn},
                                        {"Audio Out", kAudioPort, kOutputPort, 0, kAudioOut, 2}};

  void render(RenderContext* context) override {
    MediaBufferAudio* out = audioOf(context, kAudioOut);
    if (bypassed()) return out->zeroBufferData();
    for (unsigned c = 0; c < out->getNumChannels(); ++c) {
      const float* cv = c == 0 ? cvOf(context, kLeftIn) : cvOf(context, kRightIn);
      float& held = held_[c > 0];
      quarlo_node::forEachControlFrame(*context, [&](unsigned i, unsigned first, unsigned frames) {
        if (context->controlFrames) held = music::finiteOrZero(cv[i]);
        std::fill_n(out->channel(c) + first, frames, held);
      });
    }
  }

 private:
  float held_[2] = {};  // also through a block that is too short to have a control frame
};

}  // namespace quarlo_module
