#pragma once
#include "model/music/units.h"
#include "platform/audio.h"

namespace music {

// The beat position by the sample count of the device, so that no block size makes it drift. Render thread only.
class BeatClock {
 public:
  using BlockTime = platform::BlockTime;

  // Holds while stopped, and over the moment when a new stream counts its samples from 0.
  double beatAt(const BlockTime& time) {
    if (running_ && time.sample > sample_) {
      beat_ += static_cast<double>(time.sample - sample_) / rate_ * tempo_ / 60;
    }
    sample_ = time.sample;
    rate_ = time.sampleRate;
    return beat_;
  }

  void setTempo(double tempo, const BlockTime& time) {
    beatAt(time);
    tempo_ = tempo;
  }
  void setBeat(double beat, const BlockTime& time) {
    sample_ = time.sample;
    rate_ = time.sampleRate;
    beat_ = beat;
  }
  void start(const BlockTime& time) {
    beatAt(time);
    running_ = true;
  }
  void stop(const BlockTime& time) {
    beatAt(time);
    running_ = false;
  }
  bool isRunning() const { return running_; }

 private:
  uint64_t sample_ = 0;
  double rate_ = kDefaultSampleRate;  // at which the samples from there on have passed
  double beat_ = 0, tempo_ = kDefaultTempo;
  bool running_ = false;
};

}  // namespace music
