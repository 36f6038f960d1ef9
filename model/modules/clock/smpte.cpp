/*
 * Turns time code labels into running frame counts and back, with the rate and the label rule of
 * each format taken from one table.
 */
#include "model/modules/clock/smpte.h"

#include <iterator>

namespace music {
namespace {

struct Format {
  int framesPerSecond, rateBits;
  bool drops;  // two labels at each minute, but not at each tenth
  double rate;
};
constexpr double kNtsc = 30000.0 / 1001;
constexpr Format kFormats[] = {{24, 0, false, 24}, {25, 1, false, 25},    {30, 2, true, kNtsc},
                               {30, 3, false, 30}, {30, 3, false, kNtsc}, {30, 2, true, kNtsc}};
constexpr int kPerMinute = 30 * 60 - 2, kPerTenMinutes = 10 * kPerMinute + 2;

const Format& formatOf(int format) {
  return kFormats[format >= 0 && format < int(std::size(kFormats)) ? format : kDefaultSmpteFormat];
}

}  // namespace

double smpteFramesPerSecond(int format) { return formatOf(format).rate; }
int smpteRateBits(int format) { return formatOf(format).rateBits; }
// Needs no search, because in the first four rows rateBits equals the index.
int smpteFormatOfRateBits(int bits) { return bits & 3; }

int64_t frameOfTimeCode(const TimeCode& code, int format) {
  const int64_t minutes = code.hours * 60 + code.minutes;
  const int64_t labels = (minutes * 60 + code.seconds) * formatOf(format).framesPerSecond + code.frames;
  // 00:01:00:02 is label 1802; less the 2 skipped, it is frame 1800.
  return formatOf(format).drops ? labels - 2 * (minutes - minutes / 10) : labels;
}

TimeCode timeCodeOfFrame(int64_t frame, int format) {
  const Format& f = formatOf(format);
  if (frame < 0) frame = 0;
  if (f.drops) {
    const int64_t tens = frame / kPerTenMinutes, rest = frame % kPerTenMinutes;
    // Puts the skipped labels back: 18 for ten minutes, then 2 for each minute after the first,
    // which is two frames longer. Frame 1800 gives (1800 - 2) / 1798 = 1, so label 1802.
    frame += 18 * tens + (rest > 1 ? 2 * ((rest - 2) / kPerMinute) : 0);
  }
  const int64_t seconds = frame / f.framesPerSecond;
  return {static_cast<int>(seconds / 3600 % 24), static_cast<int>(seconds / 60 % 60), static_cast<int>(seconds % 60),
          static_cast<int>(frame % f.framesPerSecond)};
}

}  // namespace music
