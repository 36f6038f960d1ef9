#pragma once
#include <array>
#include <deque>
#include <vector>

#include "model/music/glide.h"
#include "platform/time_pitch.h"

// The signal processing of the reverb, the pitch shifter and the dynamics processor. Only making one allocates:
// prepare() follows a new rate on the render thread. Settings must lie within the ranges of the modules' parameters.
namespace quarlo_node {

using StereoFrame = std::array<float, 2>;
inline constexpr double kHighestEffectRate = 192000;  // above it, the first prepare() allocates

// The recent past of a signal.
class SampleHistory {
 public:
  void resize(double frames);  // keeps the memory that it has
  void clear();
  void push(float sample) { samples_[++newest_ & mask_] = sample; }
  float at(unsigned age) const { return samples_[(newest_ - age) & mask_]; }
  float between(double age) const {
    const auto whole = unsigned(age);
    return at(whole) + float(age - whole) * (at(whole + 1) - at(whole));
  }

 private:
  std::vector<float> samples_;
  unsigned newest_ = 0, mask_ = 0;
};

// A compressor and an expander. The louder channel decides one gain for both.
class DynamicsProcessor {
 public:
  struct Settings {  // decibels and seconds
    float threshold, headroom, expansionRatio, expansionThreshold, attack, release, gain;
    bool operator==(const Settings&) const = default;
  };
  void prepare(double rate) { rate_ = rate; }
  void set(const Settings&);
  StereoFrame process(StereoFrame);

 private:
  float outputLevel(float decibels) const;

  Settings settings_{};
  double rate_ = 0, attack_ = 0, release_ = 0, level_ = 0;
  music::Glide gain_;
};

// Changes the pitch and keeps the speed. The shifted sound lags by a fixed time below 50 ms; the dry one does not.
class PitchShifter final : private platform::TimePitch::Source {
 public:
  struct Settings {
    float mixPercent, cents;
    bool operator==(const Settings&) const = default;
  };
  PitchShifter();
  void prepare(double rate);
  void set(const Settings&);
  StereoFrame process(StereoFrame);

 private:
  void forget();
  void pull(float* left, float* right, unsigned frames) override;

  std::deque<platform::TimePitch> shifters_;  // one for each class of rates, since none can change its own
  platform::TimePitch* shifter_ = nullptr;
  SampleHistory past_[2];
  unsigned unread_ = 0;  // frames of the past
  double rate_ = 0;
  music::Glide mix_;
};

// A small and a large feedback delay network behind a pre-delay, and a peak filter on their mix.
class RoomReverb {
 public:
  struct Room {
    float size, density, brightness, delayRange;
    bool operator==(const Room&) const = default;
  };
  struct Settings {  // times in seconds, the bandwidth in octaves, the gain in decibels
    float mixPercent, largePercent, preDelay, largeDelay;
    Room small, large;
    float modulationRate, modulationDepth, filterFrequency, filterBandwidth, filterGain;
    bool operator==(const Settings&) const = default;
  };
  static constexpr float kLargestSize = 0.15f;
  RoomReverb() { prepare(kHighestEffectRate); }
  void prepare(double rate);
  void set(const Settings&);
  void reset();  // ends what rings
  StereoFrame process(StereoFrame);

 private:
  class Network {
   public:
    void prepare(double rate);
    void set(const Room&, double rate);
    void reset();
    StereoFrame process(StereoFrame, float sway);

   private:
    static constexpr unsigned kLines = 8, kDiffusers = 4;
    SampleHistory lines_[kLines], diffusers_[kDiffusers];
    float lengths_[kLines] = {}, gains_[kLines] = {}, damped_[kLines] = {};
    unsigned diffuserLengths_[kDiffusers] = {};
    float diffusion_ = 0, openness_ = 0;
  };
  void setFilter(const Settings&);
  float filtered(unsigned side, float sample, float bandGain);

  SampleHistory past_[2];
  Network small_, large_;
  double rate_ = 0, phase_ = 0, phaseStep_ = 0;
  double filterStep_ = 0, filterScale_ = 1, filterState_[2][2] = {};
  unsigned smallAge_ = 0, largeAge_ = 0;
  float swayFrames_ = 0;
  music::Glide mix_, largeShare_, bandGain_;
};

}  // namespace quarlo_node
