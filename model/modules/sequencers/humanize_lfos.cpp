/*
 * Adds five oscillators into one buffer for each block, which at() then reads by control frame.
 * resize must come first, since a frame beyond its size is neither rendered nor read.
 */
#include "model/modules/sequencers/humanize_lfos.h"

#include <algorithm>

#include "model/media/render_context.h"

namespace quarlo_model {

HumanizeLfos::HumanizeLfos() {
  // The cycles last 4 beats divided by 1, 3, 5, 7 and 11, so that apart from the first none is a
  // multiple of another.
  constexpr struct {
    float phase, beats;
  } kCycles[] = {{90, 4}, {0, 1.3333334f}, {20, 0.8f}, {45, 0.5714286f}, {150, 0.36363637f}};
  for (size_t i = 0; i < lfos_.size(); ++i) {
    lfos_[i].setBaseUnit(music::kBeats);
    lfos_[i].setFrequency(kCycles[i].beats);
    lfos_[i].setRandomizeFreq(0.1f);
    lfos_[i].setInitialPhase(kCycles[i].phase);
  }
}

void HumanizeLfos::resize(unsigned controlFrames) {
  sum_.assign(controlFrames, 0);
  one_.assign(controlFrames, 0);
}

void HumanizeLfos::render(const RenderContext& context, RandomNumber& random) {
  const size_t frames = std::min<size_t>(context.controlFrames, sum_.size());
  const music::LfoTime time{float(context.msPerControlFrame), context.tempo, float(context.beatsPerBar)};
  const auto draw = [&] { return random.getRandomValue(); };
  std::fill_n(sum_.begin(), frames, 0.f);
  for (music::LfoOscillator& lfo : lfos_) {
    lfo.render(one_.data(), frames, time, draw, draw);
    // A fifth of each keeps the sum of five within the range of one.
    for (size_t i = 0; i < frames; ++i) sum_[i] += 0.2f * one_[i];
  }
  rendered_ = true;
}

}  // namespace quarlo_model
