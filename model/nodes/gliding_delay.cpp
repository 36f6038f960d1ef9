#include "model/nodes/gliding_delay.h"

#include <algorithm>
#include <cmath>

namespace music {

void GlidingDelay::setSlew(float slew) {
  slew_ = slew;
  slewCoefficient_ = std::exp2(-0.000451963f / static_cast<float>(slew * 20.0 + 0.001));  // log2(1000) / 22050
}

void GlidingDelay::reset(unsigned lineFrames) {
  heads_ = {0, length_ >= lineFrames ? 0 : length_};
  speed_ = 1;
}

// How far the read head moves for one frame: small differences are closed at once, larger ones by gliding.
float GlidingDelay::audioStep(float tooLong) {
  const float c = slewCoefficient_;
  if (tooLong >= 4) return speed_ = c * speed_ + 2 * (1 - c);
  if (tooLong <= -0.25f) return speed_ = std::min(c * speed_ + 0.25f * (1 - c), 0.25f);
  return 1 + tooLong;
}

float GlidingDelay::cvStep(float tooLong) { return 1 + std::clamp(tooLong, -0.5f, 1.f); }

template <bool IsAudio>
GlidingDelay::Heads GlidingDelay::renderChannel(const float* in, float* out, float* line, unsigned lineFrames,
                                                size_t frames) {
  const auto size = static_cast<float>(lineFrames), wanted = static_cast<float>(std::clamp(length_, 1u, lineFrames));
  // The line may have been exchanged for a shorter one.
  float read = heads_.read < size ? heads_.read : 0;
  unsigned write = heads_.write < lineFrames ? heads_.write : 0;
  for (size_t i = 0; i < frames; ++i) {
    const float x = in[i];
    const auto at = static_cast<unsigned>(read);
    const float here = line[at], next = line[at + 1 < lineFrames ? at + 1 : 0];
    const float delayed = here + (next - here) * (read - static_cast<float>(at));
    const float back = feedback_ * delayed;
    // The cubic term of a sine keeps the feedback from running away.
    line[write] = IsAudio ? inputLevel_ * x + back - back * back * 0.166667f * back : back + x;
    out[i] = static_cast<float>(delayed * mix_ + x * (1.0 - mix_));

    const auto head = static_cast<float>(write);
    const float distance = read < head ? head - read : size - read + head;
    read += IsAudio ? audioStep(distance - wanted) : cvStep(distance - wanted);
    if (read >= size) read = read - size < size ? read - size : 0;
    if (++write == lineFrames) write = 0;
  }
  return {read, write};
}

void GlidingDelay::render(std::span<const float* const> in, std::span<float* const> out, std::span<float* const> line,
                          unsigned lineFrames, size_t frames) {
  const size_t channels = std::min({in.size(), out.size(), line.size()});
  if (channels == 0 || lineFrames == 0) return;
  Heads reached = heads_;
  for (size_t c = 0; c < channels; ++c) reached = renderChannel<true>(in[c], out[c], line[c], lineFrames, frames);
  heads_ = reached;
}

void GlidingDelay::renderCv(const float* in, float* out, float* line, unsigned lineFrames, size_t frames) {
  if (lineFrames > 0) heads_ = renderChannel<false>(in, out, line, lineFrames, frames);
}

}  // namespace music
