/*
 * Builds arpeggio patterns and gives the fraction of a step that a segment takes, from the divide
 * count or from the notes.
 */
#include "model/modules/sequencers/gate_pattern.h"

#include <cmath>

namespace quarlo_model {

GatePattern GatePattern::newArpPattern(int type, unsigned numNotes, float length) {
  GatePattern pattern;
  pattern.type_ = type;
  pattern.numNotes_ = numNotes;
  if (numNotes > 0) pattern.fraction_ = std::fabs(length / static_cast<float>(2 * numNotes));
  return pattern;
}

double GatePattern::timeForStep(unsigned segment, unsigned divide) const {
  if (numNotes_ == 0) {
    // On and off segments get the same fraction, as the caller scales them by different times.
    return divide >= 1 && divide <= kMaxDivide && segment < 2 * divide ? 1.f / static_cast<float>(divide) : 0;
  }
  const unsigned size = firstPatternSize();
  if (segment >= size) return 0;
  // With 4 notes and length 0.5 a segment takes 0.0625, and the remainder 1 - 7 * 0.0625 = 0.5625.
  const unsigned remainder = type_ == kStrum || type_ == kBrokenChord ? size - 2 : size - 1;
  return segment == remainder ? 1 - static_cast<float>(size - 1) * fraction_ : fraction_;
}

}  // namespace quarlo_model
