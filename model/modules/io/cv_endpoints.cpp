/*
 * Copies two control channels from input to output frame by frame, or writes zeros while the
 * module is bypassed or the channel is muted. preProdSetup must run before render, which reads the
 * mutes through the offsets found there.
 */
#include "model/modules/io/cv_endpoints.h"

#include <algorithm>

namespace quarlo_module {

void CvEndpointModule::preProdSetup(EngineContext* context) {
  StandardModule::preProdSetup(context);
  const ModuleMeta& meta = *getModuleMeta();
  muteOffsets_ = {unsigned(meta.getOffsetForParamId(kMute1)), unsigned(meta.getOffsetForParamId(kMute2))};
}

void CvEndpointModule::render(RenderContext* context) {
  for (unsigned k = 0; k < muteOffsets_.size(); ++k) {
    float* out = getMediaBuffer(context, kCvPort, kOutputPort, k)->cv();
    if (bypassed() || getIntParamByOffset(muteOffsets_[k])) {
      std::fill_n(out, context->controlFrames, 0.f);
      setFloatParamById(kActivity, k, 0);
    } else if (isPortConnected(kCvPort, kInputPort, k) && context->controlFrames) {
      const float* in = getMediaBuffer(context, kCvPort, kInputPort, k)->cv();
      std::copy_n(in, context->controlFrames, out);
      setFloatParamById(kActivity, k, in[0]);
    }
  }
}

}  // namespace quarlo_module
