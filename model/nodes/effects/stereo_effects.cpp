/*
 * Computes, one stereo frame at a time, a compressor with expander, a pitch shifter and a reverb
 * made of two feedback delay networks. Each is used in the same order: prepare() fixes the rate,
 * set() turns settings into coefficients for that rate, then process() runs once a frame. Since
 * set() works with the stored rate, it has to follow prepare() again when the rate changes. Delays
 * are read from ring buffers by age, and input passes fitForFeedback() before it is stored.
 */
#include "model/nodes/effects/stereo_effects.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <numbers>

namespace quarlo_node {

namespace {
// exp(decibels * this) is the amplitude factor and log(factor) / this the decibels: 20 dB give
// exp(2.303) = 10.
constexpr float kNepersPerDecibel = std::numbers::ln10_v<float> / 20;
constexpr double kWidestSwaySeconds = 0.0005;
constexpr double kShifterRates[] = {24000, 48000, 96000, kHighestEffectRate};

// What feeds back must neither keep a NaN for ever nor decay into the slow subnormal numbers.
float fitForFeedback(float sample) { return std::isfinite(sample) && std::fabs(sample) > 1e-20f ? sample : 0; }
float blendOf(float first, float second, float share) { return first * (1 - share) + second * share; }

// A mix or a gain that jumps is heard as a click.
void glide(music::Glide& value, double target, double rate) {
  constexpr float kSeconds = 0.005f;
  value.follow(float(target), kSeconds, 1 / rate);
}
}  // namespace

// A power of two lets a mask wrap the index, even when the unsigned counter overflows: 100 frames
// give 104, rounded up to 128, mask 127. The extra frames leave room for the neighbour that
// between() reads.
void SampleHistory::resize(double frames) {
  samples_.assign(std::bit_ceil(unsigned(frames) + 4), 0);
  mask_ = unsigned(samples_.size()) - 1;
}

void SampleHistory::clear() { std::ranges::fill(samples_, 0.f); }

void DynamicsProcessor::set(const Settings& settings) {
  settings_ = settings;
  // The share of the remaining distance covered in one frame: 0.01 s at 48 kHz is 480 frames, so 1
  // - exp(-1 / 480) = 0.0021. A time of 0 gives 1, which follows at once.
  attack_ = 1 - std::exp(-1 / (settings.attack * rate_));
  release_ = 1 - std::exp(-1 / (settings.release * rate_));
  glide(gain_, settings.gain, rate_);
}

float DynamicsProcessor::outputLevel(float level) const {
  const Settings& s = settings_;
  // Below the threshold the distance to it is multiplied: threshold -40, ratio 2, level -50 gives
  // -60.
  if (level < s.expansionThreshold) level = s.expansionThreshold + (level - s.expansionThreshold) * s.expansionRatio;
  // The curve starts with slope 1, so there is no corner, and stays within threshold + headroom:
  // with -20 and 10, a level of -10 becomes -20 + 10 * (1 - exp(-1)) = -13.7.
  if (level > s.threshold) level = s.threshold + s.headroom * (1 - std::exp((s.threshold - level) / s.headroom));
  return level;
}

StereoFrame DynamicsProcessor::process(StereoFrame in) {
  constexpr float kSilence = 1e-9f;
  // The floor of -180 dB keeps the logarithm finite in silence.
  const float peak = std::max({std::fabs(fitForFeedback(in[0])), std::fabs(fitForFeedback(in[1])), kSilence});
  level_ += (peak - level_) * (peak > level_ ? attack_ : release_);
  const float decibels = std::log(float(level_)) / kNepersPerDecibel;
  const float gain = std::exp((outputLevel(decibels) + gain_.next() - decibels) * kNepersPerDecibel);
  return {in[0] * gain, in[1] * gain};
}

PitchShifter::PitchShifter() {
  for (const double rate : kShifterRates) shifters_.emplace_back(rate, platform::TimePitch::Use::Live);
  prepare(kHighestEffectRate);
}

void PitchShifter::prepare(double rate) {
  constexpr double kNearEnough = 0.9;  // 44.1 kHz goes with 48
  rate_ = rate;
  // Goes down to the first class of which the rate reaches 90 %: 88200 takes 96000, while 32000
  // misses 43200 and takes 24000.
  size_t place = shifters_.size() - 1;
  while (place > 0 && rate < kNearEnough * kShifterRates[place]) --place;
  shifter_ = &shifters_[place];
  for (SampleHistory& side : past_) side.resize(2 * shifter_->liveLag());
  forget();
}

void PitchShifter::set(const Settings& settings) {
  glide(mix_, settings.mixPercent / 100, rate_);
  // Only the chosen shifter learns the pitch, so one newly picked by prepare() needs another
  // set(). 1200 cents give a ratio of 2.
  shifter_->setPitch(std::exp2(settings.cents / 1200.0));
}

void PitchShifter::forget() {
  for (SampleHistory& side : past_) side.clear();
  shifter_->clear();
  // The cleared frames count as unread: a reserve from which the shifter can pull before enough
  // input has come.
  unread_ = shifter_->liveLag();
}

void PitchShifter::pull(float* left, float* right, unsigned frames) {
  for (unsigned i = 0; i < frames; ++i) {
    // Lowered first, because the newest frame has age 0: 3 unread frames are read at ages 2, 1 and
    // 0. With none left, the newest is repeated.
    if (unread_ > 0) --unread_;
    left[i] = past_[0].at(unread_);
    right[i] = past_[1].at(unread_);
  }
}

StereoFrame PitchShifter::process(StereoFrame in) {
  for (unsigned side = 0; side < 2; ++side) past_[side].push(fitForFeedback(in[side]));
  // render() fetches its input through pull(), so the new frame must be stored and counted before
  // it.
  ++unread_;
  StereoFrame wet;
  shifter_->render(*this, &wet[0], &wet[1], 1);
  const float mix = mix_.next();
  return {blendOf(in[0], wet[0], mix), blendOf(in[1], wet[1], mix)};
}

void RoomReverb::Network::prepare(double rate) {
  constexpr double kDiffuserSeconds[kDiffusers] = {0.00477, 0.00359, 0.00931, 0.01273};
  // Room for the longest line, the full swing of the sway and the index that set() adds: at 48 kHz
  // 7248 + 16 frames.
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
    // The loss goes with the length, so that the lines fade equally fast: a full line loses 3.5 dB
    // a pass, one of half the length 1.75 dB.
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
  // The pre-delay and the large room's delay must fit in here together, since too old an age would
  // wrap round to newer samples.
  for (SampleHistory& side : past_) side.resize(kLongestDelays * rate);
  small_.prepare(rate);
  large_.prepare(rate);
  reset();
}

void RoomReverb::set(const Settings& s) {
  glide(mix_, s.mixPercent / 100, rate_);
  glide(largeShare_, s.largePercent / 100, rate_);
  smallAge_ = unsigned(std::lround(s.preDelay * rate_));
  largeAge_ = smallAge_ + unsigned(std::lround(s.largeDelay * rate_));
  small_.set(s.small, rate_);
  large_.set(s.large, rate_);
  phaseStep_ = s.modulationRate / rate_;
  swayFrames_ = float(s.modulationDepth * kWidestSwaySeconds * rate_);
  setFilter(s);
}

// A state-variable filter: its state means the same at every frequency, so a jump of that gives no burst.
void RoomReverb::setFilter(const Settings& s) {
  // At the peak the band is the input divided by damping, so adding damping * (root * root - 1)
  // times the band gives a gain of root * root. 0 dB gives root 1 and changes nothing.
  const double root = std::exp(s.filterGain * kNepersPerDecibel / 2);
  const double damping = 2 * std::sinh(std::numbers::ln2 / 2 * s.filterBandwidth) / root;
  // The tangent grows without bound towards half the rate, hence the limit.
  filterStep_ = std::tan(std::numbers::pi * std::min(s.filterFrequency / rate_, 0.49));
  filterScale_ = 1 / (1 + filterStep_ * (filterStep_ + damping));
  glide(bandGain_, damping * (root * root - 1), rate_);
}

float RoomReverb::filtered(unsigned side, float sample, float bandGain) {
  auto& [bandState, lowState] = filterState_[side];
  const double band = filterScale_ * (bandState + filterStep_ * (sample - lowState));
  bandState = 2 * band - bandState;
  lowState += 2 * filterStep_ * band;
  // Both magnitudes are tested together, so that one state crossing zero does not wipe the other.
  if (!fitForFeedback(float(std::fabs(bandState) + std::fabs(lowState)))) bandState = lowState = 0;
  return float(sample + bandGain * band);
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
  // Swings from 0 to 2 * swayFrames_, so the sway only lengthens a line.
  const float sway = swayFrames_ * (1 + std::sin(float(2 * std::numbers::pi * phase_)));
  const StereoFrame small = small_.process({past_[0].at(smallAge_), past_[1].at(smallAge_)}, sway);
  const StereoFrame large = large_.process({past_[0].at(largeAge_), past_[1].at(largeAge_)}, sway);
  // Each glide advances once a frame, outside the loop, so that both sides get the same values.
  const float mix = mix_.next(), largeShare = largeShare_.next(), bandGain = bandGain_.next();
  for (unsigned side = 0; side < 2; ++side)
    in[side] = blendOf(in[side], filtered(side, blendOf(small[side], large[side], largeShare), bandGain), mix);
  return in;
}

}  // namespace quarlo_node
