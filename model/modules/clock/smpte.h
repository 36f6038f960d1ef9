#pragma once
#include <cstdint>

// Time code: how frames are counted and named. Formats are numbered as clocks store them: 0 24, 1 25, 2 30 drop frame,
// 3 30, 4 29.97, 5 29.97 drop frame.
namespace music {

inline constexpr int kDefaultSmpteFormat = 3;

struct TimeCode {
  int hours, minutes, seconds, frames;
  bool operator==(const TimeCode&) const = default;
};

double smpteFramesPerSecond(int format);  // drop frame always means 29.97: its labels stay with the clock on the wall
int smpteRateBits(int format);            // as time code messages carry it
int smpteFormatOfRateBits(int bits);

int64_t frameOfTimeCode(const TimeCode& code, int format);
TimeCode timeCodeOfFrame(int64_t frame, int format);  // within one day

}  // namespace music
