#pragma once
#include <cstddef>
#include <vector>

namespace music {

// A delay with feedback and a length that jumps.
class RingDelay {
 public:
  void resize(size_t frames) {  // allocates; the delay is then the whole buffer
    buffer_.assign(frames, 0.f);
    read_ = write_ = 0;
  }
  size_t size() const { return buffer_.size(); }

  void setLength(size_t frames) {
    if (buffer_.empty()) return;
    const size_t length = frames < 1 ? 1 : frames < size() ? frames : size();
    write_ = (read_ + length) % size();
  }

  // Answers the delayed sample; without a buffer, silence.
  float readWriteTap(float sample, float feedback) {
    if (buffer_.empty()) return 0;
    const float delayed = buffer_[read_];
    buffer_[write_] = feedback * delayed + sample;
    if (++read_ == size()) read_ = 0;
    if (++write_ == size()) write_ = 0;
    return delayed;
  }

 private:
  std::vector<float> buffer_;
  size_t read_ = 0, write_ = 0;
};

}  // namespace music
