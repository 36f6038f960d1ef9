/*
 * Bends straight beat positions so that unevenly placed sixteenths land on even ones. build()
 * fills a table of step starts and slopes and must run again after a change of length or offsets.
 * find() searches that table, and grooveBeat() interpolates within the step found.
 */
#include "model/media/groove_map.h"

#include <cmath>

#include "model/music/units.h"

namespace music {

void GrooveMap::build(int lengthInBeats, std::span<const float> offsets) {
  length_ = limitIntValue(lengthInBeats, 1, 4);
  const int count = 4 * length_;
  steps_[0] = {};
  for (int i = 1; i <= count; ++i) {
    const bool moves = i < count && static_cast<size_t>(i) < offsets.size();
    const double offset = moves ? limitValue(offsets[i], -50, 50) * 0.01 : 0;
    steps_[i].start = 0.25 * (i + offset);
    // Two neighbours may meet; the empty step between them is never found, whatever its slope.
    steps_[i - 1].slope = 0.25 / (steps_[i].start - steps_[i - 1].start);
  }
}

GrooveMap::Place GrooveMap::find(double beat) const {
  const int whole = toWhole(beat);
  const int inPattern = whole % length_;
  const double position = inPattern + (beat - std::trunc(beat));
  const int last = 4 * length_ - 1;
  int step = 0;
  while (step < last && position >= steps_[step + 1].start) ++step;
  return {whole - inPattern, step, position};
}

int GrooveMap::stepAt(double beat) const { return find(beat).step; }

double GrooveMap::grooveBeat(double beat, double amountInPercent) const {
  const Place place = find(beat);
  const Step& step = steps_[place.step];
  // With offsets 0, 50, 0, 50 step 1 starts at 0.375 with slope 2, so beat 0.375 gives 0.25 and
  // beat 0.4375 gives 0.375.
  const double mapped = place.patternStart + place.step * 0.25 + (place.position - step.start) * step.slope;
  return beat + amountInPercent * 0.01 * (mapped - beat);
}

}  // namespace music
