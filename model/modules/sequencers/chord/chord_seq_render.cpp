// The chord of a step, at once or note by note on the pulses of its gate.
#include "model/modules/sequencers/chord/chord_seq.h"

namespace quarlo_module {

void ChordSeq::render(RenderContext* context) {
  gateGenerator_.setTempo(context->tempo);
  ModuleType::render(context);
}

float ChordSeq::adjustedNote(int step, int index) const {
  constexpr unsigned kChsChordAdjustedNote1OF = offsetOf(kParams, kAdjustedNote1);
  return getIndexedFloatParamByOffset(kChsChordAdjustedNote1OF + unsigned(index), unsigned(step));
}

// Made as the step starts, so it is always that of the chord and the preset that play.
int ChordSeq::updateGatePatternForStep(int step, int divide) {
  const int mode = intValue(kArpMode), size = chordSize(step);
  const float spread = music::limitValue(floatValue(kArpStepValue, step), -1, 1);
  const bool isBroken = mode > kGateDivide && spread != 0 && size > 0;
  gateGenerator_.setGatePattern(isBroken ? GatePattern::newArpPattern(mode, unsigned(size), spread)
                                         : GatePattern::newDefaultPattern());
  // A broken triad has 3 pulses and an arpeggio mode with a spread of 0 has 1, for the chord then
  // falls together; otherwise the step's own divide counts.
  return isBroken ? size : mode > kGateDivide ? 1 : divide;
}

void ChordSeq::resetGateGenerator(double stepTime, double gateTime, int divide, float gateLength, double elapsed) {
  // The argument also puts the pattern in place, before the base class restarts the generator with
  // its pulse count.
  ModuleType::resetGateGenerator(stepTime, gateTime, updateGatePatternForStep(currStep(), divide), gateLength, elapsed);
}

void ChordSeq::renderNoteEvents(RenderContext*, NoteFrame f, MidiEvent** out, NoteList& sounding) {
  if (!f.noteOn && !f.noteOff && !f.isNewStep) return;
  const int mode = intValue(kArpMode);
  const bool addsUp = mode == kStrum || mode == kBrokenChord;
  // A step that the editor listens to is heard whole.
  const unsigned segments = &sounding == &soundingNotes_ ? gateGenerator_.getGatePattern().firstPatternSize() : 0;
  const unsigned segment = gateGenerator_.getCurrStepIndex();

  const bool isTied = f.gate > 0 && f.legato && gateGenerator_.getPrevGateStepValue() >= 1;
  // Between tied steps the gate stays open and gives no edge, so the change of chord is brought
  // about here.
  if (f.isNewStep && isTied) f.noteOn = f.noteOff = true;
  // Notes that add up ring on past their own pulses, and end with the last segment or the next
  // step.
  if (addsUp) f.noteOff = f.isNewStep || (f.noteOff && segment + 1 >= segments);
  if (!f.noteOn && !f.noteOff) return;

  music::WantedChord wanted(f.channel, f.velocity);
  const int size = f.noteOn ? chordSize(f.step) : 0;
  if (segments && size) {
    const int pulse = std::min(int(segment / 2), size - 1);
    // Two segments make a pulse, so segment 4 is pulse 2. Negative values start at the top: a
    // triad then plays its notes 2, 1, 0.
    wanted.add(f.pitch + adjustedNote(f.step, floatValue(kArpStepValue, f.step) < 0 ? size - 1 - pulse : pulse));
  } else {
    for (int i = 0; i < size; ++i) wanted.add(f.pitch + adjustedNote(f.step, i));
  }

  const auto send = noteSender(out, f.frame);
  // On a mere note-off nothing is wanted, so what sounds is let go. Without one, notes that add up
  // join those already sounding.
  if (!addsUp || f.noteOff) return music::changeChord(sounding, wanted.notes(), f.legato && !addsUp, send);
  for (const SoundingNote& note : wanted.notes()) music::addToChord(sounding, note, send);
}

}  // namespace quarlo_module
