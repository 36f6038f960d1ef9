#pragma once
#include <array>
#include <vector>

// The signal processing of the reverb, the pitch shifter and the dynamics processor. Only prepare() allocates. Settings
// must lie within the ranges of the modules' parameters.
namespace quarlo_node {

using StereoFrame = std::array<float, 2>;

// The recent past of a signal.
class SampleHistory {
 public:
  void resize(double frames);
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
  void reset() { level_ = 0; }
  StereoFrame process(StereoFrame);

 private:
  float outputLevel(float decibels) const;

  Settings settings_{};
  double rate_ = 0, attack_ = 0, release_ = 0, level_ = 0;
};

// Reads the input's past at another speed. Before the reading place reaches the present or lags 50 ms, it fades over to
// a place where the wave looks the same.
class PitchShifter {
 public:
  struct Settings {
    float mixPercent, cents;
    bool operator==(const Settings&) const = default;
  };
  void prepare(double rate);
  void set(const Settings&);
  void reset();
  StereoFrame process(StereoFrame);

 private:
  void splice(int jump);
  float likeness(unsigned age, unsigned otherAge) const;

  SampleHistory past_[2];
  int overlap_ = 0, seek_ = 0, jump_ = 0, fading_ = 0;  // frames
  double lag_ = 0, oldLag_ = 0, drift_ = 0;
  float mix_ = 0;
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
  void prepare(double rate);
  void set(const Settings&);
  void reset();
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
  float filtered(unsigned side, float sample);

  SampleHistory past_[2];
  Network small_, large_;
  double rate_ = 0, phase_ = 0, phaseStep_ = 0;
  double b0_ = 1, b1_ = 0, b2_ = 0, a2_ = 0, filterState_[2][2] = {};  // a1 equals b1
  unsigned smallAge_ = 0, largeAge_ = 0;
  float mix_ = 0, largeShare_ = 0, swayFrames_ = 0;
};

}  // namespace quarlo_node
