#pragma once
#include <algorithm>
#include <optional>

namespace quarlo_model {

// Reads a beat clock frame by frame: tells new beats, and runs a timer that is measured in beats.
class ClockWatcher {
 public:
  void readClock(double beat) {
    endsPreroll_ = inPreroll_ && beat >= start_;
    inPreroll_ = beat < start_;
    if (inPreroll_) return;
    start_ = 0;
    if (endsPreroll_) fired_ = true;
    previous_ = previous_ == kNone ? beat : current_;
    current_ = beat;
    if (length_ == 0) return;
    if (const double passed = beat - previous_; passed > -kMostBack) value_ += passed;
    if (value_ < length_) return;
    fired_ = true;
    if (autoReset_) value_ -= length_;
  }

  // False for the first reading: there is nothing to compare it with.
  bool isNewBeat() const { return previous_ > kNone && whole(current_) != whole(previous_); }
  // Beats since the last one, if that was at most so many readings ago.
  std::optional<double> sinceBeat(unsigned readings) const {
    const double beats = current_ - double(whole(current_));
    return isNewBeat() || beats < readings * (current_ - previous_) ? std::optional(beats) : std::nullopt;
  }
  bool isInPreroll() const { return inPreroll_; }
  bool endsPreroll() const { return endsPreroll_; }  // with this reading, which has no other to be compared with
  double getCurrBeat() const { return current_; }
  long long getCurrBeatInt() const { return whole(current_); }
  double getPrevBeat() const { return previous_; }

  void setTimer(double length) { place(length, 0, false); }  // a length of 0 means no timer
  void setTimerFired(double length) {
    length_ = length;
    value_ = 0;
    fired_ = true;
  }
  void setTimerFiredFlag(bool fired) { fired_ = fired; }
  void resetTimer(bool fired = false) { place(length_, 0, fired); }
  // What the old timer ran too long counts for the new one.
  void resetTimerNewTime(double length) {
    const double overshoot = value_ - length_;
    fired_ = false;
    value_ = overshoot > 0 ? overshoot : 0;
    length_ = length;
  }
  void advanceTimer(double beats) {
    value_ = (fired_ ? std::max(value_, length_) : value_) + beats;
    fired_ |= value_ >= length_;
  }
  // All until then is preroll.
  void waitFor(double beat) {
    start_ = beat;
    previous_ = kNone;
    inPreroll_ = true;
  }
  void locate(float beat, float timerLength, float timerValue, bool fired) {
    place(timerLength, timerValue, fired);
    current_ = beat;
    inPreroll_ = false;
  }

  double getTimerValue() const { return value_; }
  double getTimerLength() const { return length_; }
  double getTimeRemaining() const { return length_ - value_; }
  bool getTimerFired() const { return !inPreroll_ && fired_; }
  void setAutoReset(bool on) { autoReset_ = on; }
  bool getAutoReset() const { return autoReset_; }

 private:
  static constexpr double kNone = -999;
  static constexpr double kMostBack = 2;  // beats; a clock that jumps further has begun anew, and the timer runs on
  static long long whole(double beat) { return beat < 9e18 ? static_cast<long long>(beat) : 0; }
  void place(double length, double value, bool fired) {
    previous_ = kNone;
    start_ = 0;
    length_ = length;
    value_ = value;
    fired_ = fired;
  }

  double previous_ = kNone, current_ = 0, start_ = 0;
  double length_ = 0, value_ = 0;
  bool autoReset_ = false, fired_ = false, inPreroll_ = false, endsPreroll_ = false;
};

}  // namespace quarlo_model
