/*
 * Answers each note-on with a varied note, the note itself, both or neither. beginPart seeds the
 * generator before the events of a part are handled, and noteOn then draws from it in a fixed
 * order, so the same seed and the same notes give the same result.
 */
#include "model/modules/midi/inserts/note_processor.h"

#include "platform/midi_bytes.h"

namespace quarlo_module {

void NoteProcessor::fields(Fields& f) {
  ModuleType::fields(f);
  f.segment();
  f.own(chance_);
}

void NoteProcessor::preProdSetup(EngineContext* context) {
  ModuleType::preProdSetup(context);
  chance_ = RandomNumber::newRandomNumber(mm());
  // The new generator has not been given the seed yet; an empty seed_ makes the next beginPart do
  // it.
  seed_.reset();
}

// Typing the same seed again begins anew too.
void NoteProcessor::paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) {
  ModuleType::paramWasSet(id, index, oldValue, newValue);
  if (id == kSeed) seed_.reset();
}

void NoteProcessor::beginPart() {
  // An empty seed_ equals no number, so this also seeds after a reset with the value unchanged.
  if (std::exchange(seed_, intValue(kSeed)) != intValue(kSeed)) chance_->setSeed(unsigned(*seed_));
}

void NoteProcessor::noteOn(const MidiEvent& event, Answer& answer) {
  const bool keepsInput = !intValue(kMuteInput);
  // A refused note uses one draw and an accepted one three, even with both random amounts at 0.
  // Adding, dropping or reordering a draw changes what every later note gets.
  if (chance_->getRandomValue() < float(intValue(kProbability)) / 100) {
    const float centre = float(intValue(kPitchCenter)), spread = floatValue(kPitchRandom);
    const float pitch = music::limitValue(chance_->getRandomValue() * 2 * spread - spread +
                                              (event.getNoteNum() - centre) * floatValue(kPitchScale) +
                                              floatValue(kPitchOffset) + centre,
                                          0, midi::kHighestNote);
    const float middle = floatValue(kVelocityCenter);
    const float velocity =
        music::limitValue(chance_->getRandomValue() * floatValue(kVelocityRandom) + floatValue(kVelocityOffset) +
                              middle + (event.getVelocity() - middle) * floatValue(kVelocityScale),
                          0, 1);
    const bool unchanged =
        int(pitch) == music::toWhole(event.getNoteNum()) && wireValueOf(velocity) == wireValueOf(event.getVelocity());
    if (velocity > 0 && !(keepsInput && unchanged)) answer.play(event.getChannel(), pitch, velocity);
  }
  if (keepsInput) answer.play(event.getNoteNum());
}

}  // namespace quarlo_module
