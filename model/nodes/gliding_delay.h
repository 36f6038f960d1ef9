#pragma once
#include <cstddef>
#include <span>

namespace music {

// A delay whose length changes while it runs: the read head glides to its new distance, heard as a short pitch sweep.
// The delay line belongs to the caller.
class GlidingDelay {
 public:
  void setMix(float mix) { mix_ = mix; }  // 1: the delayed signal only
  void setInputLevel(float level) { inputLevel_ = level; }
  void setFeedback(float feedback) { feedback_ = feedback; }
  void setSlew(float slew);                              // 0 to 10
  void setLength(unsigned frames) { length_ = frames; }  // at most that of the line

  float getMix() const { return mix_; }
  float getInputLevel() const { return inputLevel_; }
  float getFeedback() const { return feedback_; }
  float getSlew() const { return slew_; }
  unsigned getLength() const { return length_; }
  float readSpeed() const { return speed_; }

  // Places the heads at once. With the line, its old sound is gone too; without, the next `length` frames still play
  // it.
  void reset(unsigned lineFrames);
  void reset(std::span<float* const> line, unsigned lineFrames);

  // As many channels as all three have. `in` may be `out`.
  void render(std::span<const float* const> in, std::span<float* const> out, std::span<float* const> line,
              unsigned lineFrames, size_t frames);
  // One control signal: without input level and saturation, and with a glide of its own.
  void renderCv(const float* in, float* out, float* line, unsigned lineFrames, size_t frames);
  float readWriteTap(float sample, float* line, unsigned lineFrames);  // one step, without glide, level and mix

 private:
  template <bool IsAudio>
  void run(std::span<const float* const> in, std::span<float* const> out, std::span<float* const> line,
           unsigned lineFrames, size_t frames);
  template <bool IsAudio>
  void runSteady(const float* in, float* out, float* line, size_t frames) const;
  template <bool IsAudio>
  float toWrite(float input, float delayed) const;
  float audioStep(bool tooLong);

  float mix_ = 1, inputLevel_ = 1, feedback_ = 0;
  float slew_ = 5, slewCoefficient_ = 0.99999684f;
  unsigned length_ = 1000;
  double read_ = 0;  // one pair of heads for all channels; a float could not creep at the far end of a long line
  unsigned write_ = 0;
  float speed_ = 1;
};

}  // namespace music
