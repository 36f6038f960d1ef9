/*
 * Runs a delay line with one read head and one write head for all channels. While the heads are as
 * far apart as the length asks, run() lets runSteady() work through whole stretches; otherwise it
 * moves the read head faster or slower, frame by frame, until they are. Each frame reads the line
 * before it writes, since both heads may stand on the same frame.
 */
#include "model/nodes/gliding_delay.h"

#include <algorithm>
#include <cmath>

namespace music {

constexpr float kSineTop = 1.4142135f;

// The coefficient is the share of the speed's gap to its goal that one frame leaves: a thousandth
// remains after (slew * 20 + 0.001) * 22050 frames. The 0.001 keeps a slew of 0 from dividing by
// zero.
void GlidingDelay::setSlew(float slew) {
  slew_ = slew;
  slewCoefficient_ = std::exp2(-0.000451963f / static_cast<float>(slew * 20.0 + 0.001));  // log2(1000) / 22050
}

void GlidingDelay::reset(unsigned lineFrames) {
  read_ = 0;
  // Heads on the same frame count as a full line apart, so a length of the whole line starts at 0.
  write_ = length_ >= lineFrames ? 0 : length_;
  speed_ = 1;
}

void GlidingDelay::reset(std::span<float* const> line, unsigned lineFrames) {
  reset(lineFrames);
  for (float* channel : line) std::fill_n(channel, std::min(length_, lineFrames), 0.f);
}

// How far the read head moves for one frame while it is far from its place. Small differences are closed at once.
float GlidingDelay::audioStep(bool tooLong) {
  const float c = slewCoefficient_;
  return speed_ = tooLong ? c * speed_ + 2 * (1 - c) : std::min(c * speed_ + 0.25f * (1 - c), 0.25f);
}

template <bool IsAudio>
float GlidingDelay::toWrite(float input, float delayed) const {
  if (!IsAudio) return feedback_ * delayed + input;
  // The first terms of a sine keep the feedback from running away; beyond its top the curve would turn and grow.
  const float back = std::clamp(feedback_ * delayed, -kSineTop, kSineTop);
  // At its top the curve gives 1.4142 - 2.8284 / 6 = 0.943, the most that the feedback can add.
  return inputLevel_ * input + back - back * back * 0.166667f * back;
}

// The distance is right and the heads stand on whole frames, clear of the line's end.
template <bool IsAudio>
void GlidingDelay::runSteady(const float* in, float* out, float* line, size_t frames) const {
  const float* read = line + size_t(read_);
  float* write = line + write_;
  for (size_t i = 0; i < frames; ++i) {
    const float x = in[i], delayed = read[i];
    write[i] = toWrite<IsAudio>(x, delayed);
    out[i] = static_cast<float>(delayed * mix_ + x * (1.0 - mix_));
  }
}

template <bool IsAudio>
void GlidingDelay::run(std::span<const float* const> in, std::span<float* const> out, std::span<float* const> line,
                       unsigned lineFrames, size_t frames) {
  const size_t channels = std::min({in.size(), out.size(), line.size()});
  const double wanted = std::clamp(length_, 1u, lineFrames);
  if (read_ >= lineFrames) read_ = 0;  // the line may have been exchanged for a shorter one
  if (write_ >= lineFrames) write_ = 0;
  for (size_t i = 0; i < frames;) {
    const double distance = read_ < write_ ? write_ - read_ : lineFrames - read_ + write_;
    const auto at = static_cast<unsigned>(read_);
    if (distance == wanted && read_ == at) {
      // Ends with the block or where the first head meets the line's end, so at least one frame is
      // done.
      const size_t count = std::min<size_t>(frames - i, lineFrames - std::max(at, write_));
      for (size_t c = 0; c < channels; ++c) runSteady<IsAudio>(in[c] + i, out[c] + i, line[c], count);
      read_ += double(count);
      write_ += unsigned(count);
      i += count;
    } else {
      const unsigned next = at + 1 < lineFrames ? at + 1 : 0;
      const auto part = static_cast<float>(read_ - at);
      for (size_t c = 0; c < channels; ++c) {
        const float x = in[c][i], here = line[c][at];
        const float delayed = here + (line[c][next] - here) * part;
        line[c][write_] = toWrite<IsAudio>(x, delayed);
        out[c][i] = static_cast<float>(delayed * mix_ + x * (1.0 - mix_));
      }
      const double tooLong = distance - wanted;
      const bool closes = IsAudio ? tooLong > -0.25 && tooLong < 4 : tooLong > -0.5 && tooLong < 1;
      // The write head moves by 1, so a read step of 1 + tooLong lands on the wanted distance:
      // when it is 3 frames too long, the step is 4. That also puts the read head on a whole
      // frame, where the steady path takes over.
      read_ += closes ? 1 + tooLong : IsAudio ? audioStep(tooLong > 0) : tooLong > 0 ? 2 : 0.5;
      ++write_;
      ++i;
    }
    if (read_ >= lineFrames) read_ = std::fmod(read_, lineFrames);
    if (write_ >= lineFrames) write_ -= lineFrames;
  }
}

void GlidingDelay::render(std::span<const float* const> in, std::span<float* const> out, std::span<float* const> line,
                          unsigned lineFrames, size_t frames) {
  if (lineFrames > 0) run<true>(in, out, line, lineFrames, frames);
}

void GlidingDelay::renderCv(const float* in, float* out, float* line, unsigned lineFrames, size_t frames) {
  if (lineFrames > 0) run<false>({&in, 1}, {&out, 1}, {&line, 1}, lineFrames, frames);
}

// Both heads move by one, so their distance stays as it was and a new length has no effect here.
// The line must have at least one frame.
float GlidingDelay::readWriteTap(float sample, float* line, unsigned lineFrames) {
  if (read_ >= lineFrames) read_ = 0;
  if (write_ >= lineFrames) write_ = 0;
  const float delayed = line[size_t(read_++)];
  line[write_++] = sample + feedback_ * delayed;
  return delayed;
}

}  // namespace music
