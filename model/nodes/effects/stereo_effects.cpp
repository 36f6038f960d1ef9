#include "model/nodes/effects/stereo_effects.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <numbers>

namespace quarlo_node {

namespace {
constexpr float kNepersPerDecibel = std::numbers::ln10_v<float> / 20;
constexpr double kWidestSwaySeconds = 0.0005;

// What feeds back must neither keep a NaN for ever nor decay into the slow subnormal numbers.
float fitForFeedback(float sample) { return std::isfinite(sample) && std::fabs(sample) > 1e-20f ? sample : 0; }
float blendOf(float first, float second, float share) { return first * (1 - share) + second * share; }
}  // namespace

void SampleHistory::resize(double frames) {
  samples_.assign(std::bit_ceil(unsigned(frames) + 4), 0);
  mask_ = unsigned(samples_.size()) - 1;
}

void SampleHistory::clear() { std::ranges::fill(samples_, 0.f); }

void DynamicsProcessor::set(const Settings& settings) {
  settings_ = settings;
  attack_ = 1 - std::exp(-1 / (settings.attack * rate_));
  release_ = 1 - std::exp(-1 / (settings.release * rate_));
}

float DynamicsProcessor::outputLevel(float level) const {
  const Settings& s = settings_;
  if (level < s.expansionThreshold) level = s.expansionThreshold + (level - s.expansionThreshold) * s.expansionRatio;
  if (level > s.threshold) level = s.threshold + s.headroom * (1 - std::exp((s.threshold - level) / s.headroom));
  return level + s.gain;
}

StereoFrame DynamicsProcessor::process(StereoFrame in) {
  constexpr float kSilence = 1e-9f;
  const float peak = std::max({std::fabs(fitForFeedback(in[0])), std::fabs(fitForFeedback(in[1])), kSilence});
  level_ += (peak - level_) * (peak > level_ ? attack_ : release_);
  const float decibels = std::log(float(level_)) / kNepersPerDecibel;
  const float gain = std::exp((outputLevel(decibels) - decibels) * kNepersPerDecibel);
  return {in[0] * gain, in[1] * gain};
}

void PitchShifter::prepare(double rate) {
  overlap_ = int(0.005 * rate);
  seek_ = int(0.010 * rate);
  jump_ = int(0.020 * rate);
  for (SampleHistory& side : past_) side.resize(0.1 * rate);
  reset();
}

void PitchShifter::set(const Settings& settings) {
  mix_ = settings.mixPercent / 100;
  drift_ = 1 - std::exp2(settings.cents / 1200.0);
}

void PitchShifter::reset() {
  for (SampleHistory& side : past_) side.clear();
  lag_ = 2 * overlap_;
  fading_ = 0;
}

float PitchShifter::likeness(unsigned age, unsigned otherAge) const {
  constexpr int kStride = 4;
  float product = 0, energy = 1e-12f;
  for (const SampleHistory& side : past_)
    for (int i = 0; i < overlap_; i += kStride) {
      const float other = side.at(otherAge + i);
      product += side.at(age + i) * other;
      energy += other * other;
    }
  return product / std::sqrt(energy);
}

// Jumps by at least so many frames and at most the seeking range more: a coarse search, then a fine one.
void PitchShifter::splice(int jump) {
  constexpr int kCoarse = 4;
  const int age = int(lag_), first = jump > 0 ? jump : jump - seek_, last = first + seek_;
  float bestLikeness = -INFINITY;
  const auto search = [&](int from, int to, int step) {
    for (int candidate = std::max(from, first); candidate <= std::min(to, last); candidate += step)
      if (const float value = likeness(age, age + candidate); value > bestLikeness)
        bestLikeness = value, jump = candidate;
  };
  search(first, last, kCoarse);
  search(jump - kCoarse, jump + kCoarse, 1);
  oldLag_ = lag_;
  lag_ += jump;
  fading_ = overlap_;
}

StereoFrame PitchShifter::process(StereoFrame in) {
  const int shortestLag = overlap_ + 2;  // an octave up, the old place gains a frame in each frame of the fade
  if (!fading_ && lag_ < shortestLag) splice(jump_);
  if (!fading_ && lag_ > shortestLag + jump_ + seek_ + overlap_) splice(-jump_);
  StereoFrame out;
  for (unsigned side = 0; side < 2; ++side) {
    past_[side].push(fitForFeedback(in[side]));
    float wet = past_[side].between(lag_);
    if (fading_) wet = blendOf(wet, past_[side].between(oldLag_), float(fading_) / float(overlap_));
    out[side] = blendOf(in[side], wet, mix_);
  }
  lag_ += drift_;
  if (fading_) oldLag_ += drift_, --fading_;
  return out;
}

void RoomReverb::Network::prepare(double rate) {
  constexpr double kDiffuserSeconds[kDiffusers] = {0.00477, 0.00359, 0.00931, 0.01273};
  for (SampleHistory& line : lines_) line.resize((kLargestSize + 2 * kWidestSwaySeconds) * rate + 2 * kLines);
  for (unsigned i = 0; i < kDiffusers; ++i) {
    diffuserLengths_[i] = unsigned(kDiffuserSeconds[i] * rate);
    diffusers_[i].resize(diffuserLengths_[i]);
  }
}

void RoomReverb::Network::set(const Room& room, double rate) {
  // Uneven, so that the lines share no resonances.
  constexpr float kShortening[kLines] = {0, 0.131f, 0.293f, 0.409f, 0.577f, 0.691f, 0.863f, 1};
  constexpr float kDecibelsPerSize = -3.5f;  // a room rings about 17 times its size
  for (unsigned i = 0; i < kLines; ++i) {
    const float share = 1 - kShortening[i] * blendOf(0.1f, 0.8f, room.delayRange);
    lengths_[i] = float(room.size * share * rate) + float(i);
    gains_[i] = std::exp(kDecibelsPerSize * share * kNepersPerDecibel);
  }
  diffusion_ = 0.75f * room.density;
  const double cutoff = 1500 * std::exp2(3.5 * room.brightness);
  openness_ = float(1 - std::exp(-2 * std::numbers::pi * cutoff / rate));
}

void RoomReverb::Network::reset() {
  for (SampleHistory& line : lines_) line.clear();
  for (SampleHistory& diffuser : diffusers_) diffuser.clear();
  std::ranges::fill(damped_, 0.f);
}

StereoFrame RoomReverb::Network::process(StereoFrame in, float sway) {
  for (unsigned i = 0; i < kDiffusers; ++i) {  // two all-passes a side
    float& sample = in[i % 2];
    const float delayed = diffusers_[i].at(diffuserLengths_[i]);
    const float fed = fitForFeedback(sample + diffusion_ * delayed);
    diffusers_[i].push(fed);
    sample = delayed - diffusion_ * fed;
  }
  StereoFrame out = in;
  float sum = 0;
  for (unsigned i = 0; i < kLines; ++i) {
    const float delayed = lines_[i].between(lengths_[i] + (i % 3 ? 0 : sway));
    damped_[i] = fitForFeedback(damped_[i] + openness_ * (delayed * gains_[i] - damped_[i]));
    sum += damped_[i];
    out[i % 2] += i & 2 ? -damped_[i] : damped_[i];
  }
  // A reflection and a rotation: the lines are mixed and no energy is gained.
  for (unsigned i = 0; i < kLines; ++i) lines_[i].push(in[i % 2] + damped_[(i + 1) % kLines] - sum * 2 / kLines);
  constexpr float kLevel = 0.4f;
  return {out[0] * kLevel, out[1] * kLevel};
}

void RoomReverb::prepare(double rate) {
  constexpr double kLongestDelays = 0.14;
  rate_ = rate;
  for (SampleHistory& side : past_) side.resize(kLongestDelays * rate);
  small_.prepare(rate);
  large_.prepare(rate);
  reset();
}

void RoomReverb::set(const Settings& s) {
  mix_ = s.mixPercent / 100;
  largeShare_ = s.largePercent / 100;
  smallAge_ = unsigned(s.preDelay * rate_);
  largeAge_ = smallAge_ + unsigned(s.largeDelay * rate_);
  small_.set(s.small, rate_);
  large_.set(s.large, rate_);
  phaseStep_ = s.modulationRate / rate_;
  swayFrames_ = float(s.modulationDepth * kWidestSwaySeconds * rate_);
  setFilter(s);
}

void RoomReverb::setFilter(const Settings& s) {
  const double angle = 2 * std::numbers::pi * std::min(s.filterFrequency / rate_, 0.49);
  const double alpha = std::sin(angle) * std::sinh(std::numbers::ln2 / 2 * s.filterBandwidth);
  const double root = std::exp(s.filterGain * kNepersPerDecibel / 2), a0 = 1 + alpha / root;
  b0_ = (1 + alpha * root) / a0;
  b1_ = -2 * std::cos(angle) / a0;
  b2_ = (1 - alpha * root) / a0;
  a2_ = (1 - alpha / root) / a0;
}

float RoomReverb::filtered(unsigned side, float sample) {
  double* state = filterState_[side];
  const double out = b0_ * sample + state[0];
  state[0] = b1_ * (sample - out) + state[1];
  state[1] = b2_ * sample - a2_ * out;
  if (!fitForFeedback(float(std::fabs(state[0]) + std::fabs(state[1])))) state[0] = state[1] = 0;
  return float(out);
}

void RoomReverb::reset() {
  for (SampleHistory& side : past_) side.clear();
  small_.reset();
  large_.reset();
  for (auto& state : filterState_) state[0] = state[1] = 0;
  phase_ = 0;
}

StereoFrame RoomReverb::process(StereoFrame in) {
  for (unsigned side = 0; side < 2; ++side) past_[side].push(fitForFeedback(in[side]));
  if ((phase_ += phaseStep_) >= 1) phase_ -= 1;
  const float sway = swayFrames_ * (1 + std::sin(float(2 * std::numbers::pi * phase_)));
  const StereoFrame small = small_.process({past_[0].at(smallAge_), past_[1].at(smallAge_)}, sway);
  const StereoFrame large = large_.process({past_[0].at(largeAge_), past_[1].at(largeAge_)}, sway);
  for (unsigned side = 0; side < 2; ++side)
    in[side] = blendOf(in[side], filtered(side, blendOf(small[side], large[side], largeShare_)), mix_);
  return in;
}

}  // namespace quarlo_node
