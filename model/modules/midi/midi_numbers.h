#pragma once
#include <cmath>

#include "model/music/units.h"

namespace quarlo_module {

inline constexpr int kHighestDataByte = 127, kAllNotesOffController = 123;
inline constexpr float kReleaseVelocity = 0.5f;

inline unsigned channelField(int fromOne) { return unsigned(music::limitIntValue(fromOne, 1, 16) - 1); }
inline unsigned dataByteOf(int number) { return unsigned(music::limitIntValue(number, 0, kHighestDataByte)); }
inline int wireValueOf(float share) { return int(std::round(music::limitValue(share, 0, 1) * kHighestDataByte)); }

}  // namespace quarlo_module
