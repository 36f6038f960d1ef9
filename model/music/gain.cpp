/*
 * Converts between decibels, gain ratios and fader millimetres. The fader law is made of straight
 * pieces in percent of travel, measured from the top; dBToFaderMM and faderMMtoDB use the same
 * pieces in opposite directions, so a change to one has to be made in the other.
 */
#include "model/music/gain.h"

#include <cmath>

namespace music {
namespace {

constexpr float kLog2Of10 = 3.321928f;
constexpr double kMillimetresPerPercent = 1.315789;

// How far the fader stands from its top, in percent of the travel.
float percentFromTop(double dB) {
  double percent = 100;
  if (dB >= 10) {
    percent = 0;
  } else if (dB > -10) {
    // Neighbouring pieces meet at their limits: -10 dB gives 48 by this line and by the next. 0 dB
    // gives 24, which becomes 100 mm.
    percent = -2.4 * dB + 24;
  } else if (dB > -40) {
    percent = -1.2 * dB + 36;
  } else if (dB > -60) {
    percent = -0.6 * dB + 60;
  } else if (dB > -200) {
    percent = -0.02857142857142857 * dB + 94.28571428571429;
  }
  return static_cast<float>(percent);
}

}  // namespace

float dBToFaderMM(float dB) {
  return static_cast<float>(static_cast<double>(100.f - percentFromTop(dB)) * kMillimetresPerPercent);
}

float faderMMtoDB(float mm) {
  // 0.76 is the inverse of kMillimetresPerPercent.
  const float percent = static_cast<float>(mm * -0.76 + 100);
  if (percent <= 0) return 10;
  if (percent < 48) return percent * -0.41666666f + 10;
  if (percent < 84) return percent * -0.8333333f + 30;
  if (percent < 96) return percent * -1.6666666f + 100;
  if (percent < 100) return percent * -35 + 3300;
  return -200;
}

// Uses 10^x = 2^(x * log2(10)): 20 dB gives 10. The fader's lowest value, -200 dB, gives a tiny
// ratio, not 0.
float logParamToRatio(float dB) { return std::exp2(static_cast<float>(dB * 0.05) * kLog2Of10); }
float ratioToLog(float ratio) { return 20.f * std::log10(ratio); }
float logPowerParamToRatio(float dB) { return std::exp2(static_cast<float>(dB * 0.1) * kLog2Of10); }
float ratioToPowerLog(float ratio) { return 10.f * std::log10(ratio); }

}  // namespace music
