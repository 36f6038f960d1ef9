#pragma once
#include <bitset>
#include <utility>

namespace quarlo_model {

// MIDI has no receipts. When a way out has had a mishap (a full queue, a cycle that the sound server gave up), any
// message of that moment may be lost, or heard twice. A second end does a note no harm, so the notes of that moment are
// ended once more, as soon as the way has calmed down and they are no longer held.
template <size_t kKeys>
class DoubtfulNotes {
 public:
  using Keys = std::bitset<kKeys>;

  void touch(size_t key) { recent_[key] = true; }  // it has begun or ended

  Keys touched() const { return earlier_ | recent_; }  // lately

  bool isTimeToLook(double passMs) {
    sinceLookMs_ += passMs;
    return sinceLookMs_ >= kLookMs;
  }
  // Answers the keys to end now. News of a mishap comes late, so it reaches back to the look before the last.
  Keys look(unsigned mishaps, const Keys& held) {
    sinceLookMs_ = 0;
    const Keys lately = touched();
    earlier_ = std::exchange(recent_, {});
    if (std::exchange(mishaps_, mishaps) == mishaps) return std::exchange(doubtful_, doubtful_ & held) & ~held;
    doubtful_ |= lately;
    return {};
  }

 private:
  static constexpr double kLookMs = 100;
  Keys recent_, earlier_, doubtful_;
  unsigned mishaps_ = 0;
  double sinceLookMs_ = 0;
};

}  // namespace quarlo_model
