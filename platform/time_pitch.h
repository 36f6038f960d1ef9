#pragma once
#include <array>
#include <memory>
#include <span>

namespace soundtouch {
class SoundTouch;
}

namespace platform {

// Plays a stereo source at a speed and a pitch that do not depend on each other: SoundTouch changes the tempo by
// speed / pitch, and a cubic resampler behind it reads faster by the pitch. Only making and destroying one touches the
// heap, and takes some milliseconds; all else is for the render thread.
class TimePitch {
 public:
  static constexpr double kSlowest = 1. / 32, kFastest = 32;  // speeds
  static constexpr double kLowest = 1. / 4, kHighest = 4;     // pitches, as ratios of frequencies
  static constexpr double kLowestLive = 0.5, kHighestLive = 2;

  enum class Use {
    Recording,  // Long pieces, which sound best, so it reads 0.1 s and more ahead. A new pitch is heard at once.
    Live,       // Short pieces, at speed 1. A new pitch waits for the next piece, so that the lag never drifts.
  };

  class Source {
   public:
    // The next frames. Beyond its end a source gives silence.
    virtual void pull(float* left, float* right, unsigned frames) = 0;

   protected:
    ~Source() = default;
  };

  explicit TimePitch(double sampleRate, Use = Use::Recording);
  ~TimePitch();

  void setSpeed(double speed);  // both are limited to their ranges
  void setPitch(double ratio);
  // Forgets what was pulled. The next frame that is rendered is the next that the source gives: a note is never late.
  void clear();
  // Overwrites the frames, and pulls as much as that takes.
  void render(Source&, float* left, float* right, unsigned frames);

  // How many frames of the source have been heard since clear(), and how many more than that have been pulled.
  double framesHeard() const { return heard_; }
  double framesAhead() const { return pulled_ - heard_; }
  // Use::Live: framesAhead() stays below this, which is less than 45 ms.
  unsigned liveLag() const;

 private:
  using Frame = std::array<float, 2>;
  static constexpr unsigned kMostAtOnce = 256;

  void warmUp();
  void makePiece(Source&);
  void advance(Source&);

  std::unique_ptr<soundtouch::SoundTouch> stretcher_;
  double sampleRate_;
  Use use_;
  double speed_ = 1, pitch_ = 1;
  double tempo_ = 1, step_ = 1;  // what the piece that is being read was made with, and how fast it is read
  double pulled_ = 0, heard_ = 0;

  std::array<Frame, kMostAtOnce> stretched_{};
  std::span<const Frame> unread_;
  std::array<Frame, 4> window_{};  // the output lies between the middle two
  double phase_ = 0;
};

}  // namespace platform
