#include "model/modules/io/cv_endpoints.h"

#include <algorithm>

namespace quarlo_module {

void CvEndpointModule::fields(Fields& f) {
  StandardModule::fields(f);
  f.segment();
}

void CvEndpointModule::render(RenderContext* context) {
  for (unsigned k = 0; k < 2; ++k) {
    float* out = getMediaBuffer(context, kCvPort, kOutputPort, k)->cv();
    if (bypassed() || getIntParamById(k ? kMute2 : kMute1)) {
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
