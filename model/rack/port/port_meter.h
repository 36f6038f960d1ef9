#pragma once
#include "model/media/render_context.h"
#include "model/music/envelope_follower.h"

namespace quarlo_model {

// The level of an audio port's first two channels, and what was last told of it.
class PortMeter {
 public:
  static constexpr unsigned kChannels = 2;
  static constexpr float kAttackMs = 1, kReleaseMs = 4;
  static constexpr float kQuietestDb = -100, kSmallestChangeDb = 0.01f, kNothingToldDb = -200;

  void follow(const MediaBufferAudio& audio, const RenderContext& context) {
    const float attack = music::followerCoefficient(kAttackMs, context.sampleRate),
                release = music::followerCoefficient(kReleaseMs, context.sampleRate);
    for (unsigned c = 0; c < kChannels && c < audio.getNumChannels(); ++c) {
      const auto frames = audio.frames(c);
      for (size_t i = 0; i < frames.size(); i += context.controlRate) {
        float level;
        followers_[c].follow(&frames[i], &level, 1, attack, release);
        if (i == 0) levels_[c] = level;
      }
    }
  }

  float level(unsigned channel) const { return levels_[channel < kChannels ? channel : kChannels - 1]; }
  // True when the level in decibels is worth telling: audible, and not the one told last.
  bool changed(unsigned channel, float dB) {
    float& reported = reported_[channel < kChannels ? channel : kChannels - 1];
    if (!(dB >= kQuietestDb) || !(std::fabs(dB - reported) > kSmallestChangeDb)) return false;
    reported = dB;
    return true;
  }

 private:
  music::EnvelopeFollower followers_[kChannels];
  float levels_[kChannels] = {};
  float reported_[kChannels] = {kNothingToldDb, kNothingToldDb};
};

}  // namespace quarlo_model
