// The lanes that a mono-note sequencer adds, in edits, evolution and on controllers.
#include "model/modules/sequencers/mono_note.h"
#include "model/modules/sequencers/note_step.h"
#include "model/rack/module/module_stack.h"

namespace quarlo_module {

namespace {
// cacheValuesForShift and shiftStepToStep walk this same list, so the lanes saved before a shift
// are the ones the shift moves. Velocity is in it but not in the copy list below.
constexpr unsigned kShiftedMonoLanes[] = {kNsVelocityID, kMnAftertouchID, kMnCc1ID,
                                          kMnCc2ID,      kMnCc3ID,        kMnPitchGlideID};
constexpr unsigned kCopiedMonoLanes[] = {kMnPitchGlideID, kMnCc1ID, kMnCc2ID, kMnCc3ID, kMnAftertouchID};
}  // namespace

// Velocity, glide and controller lanes keep their values. While steps are being erased,
// renderFrame calls this on each new step before it reads the gate.
void MonoNote::clearStep(int step) {
  setStep(kSeqStepValueID, step, 0.f);
  setStep(kNsGateLenID, step, 0.f);
}

void MonoNote::clearSequence() {
  setAllStepValues(kSeqStepValueID, 0.f);
  setAllStepValues(kNsGateLenID, 0.f);
}

void MonoNote::copySeqStep(int from, int to) {
  ModuleType::copySeqStep(from, to);
  for (unsigned lane : kCopiedMonoLanes) copyLane(lane, from, to);
}
void MonoNote::cacheValuesForShift(int step) {
  ModuleType::cacheValuesForShift(step);
  for (unsigned lane : kShiftedMonoLanes) cacheLane(lane, step);
}
void MonoNote::shiftStepToStep(int from, int to) {
  ModuleType::shiftStepToStep(from, to);
  for (unsigned lane : kShiftedMonoLanes) copyLane(lane, from, to);
}
void MonoNote::zeroOutStep(int step) {
  // The three Cc lanes are left alone at this level.
  for (unsigned lane : {kMnPitchGlideID, kMnAftertouchID}) setStep(lane, step, 0.f);
  ModuleType::zeroOutStep(step);
}

// Evolution -----------------------------------------------------------------------------------------------------------

void MonoNote::performTransformation(int number, ParamValueArray* args) {
  if (number == kEvoSwapPitches) return swapTwoRandomSteps(kSeqStepValueID);
  // A number other than kEvoMovePitchBy for which semitonesMovedBy gives 0 is no pitch move, so it
  // goes to the base class.
  if (number != kEvoMovePitchBy && !semitonesMovedBy(number)) return ModuleType::performTransformation(number, args);
  const int mode = intValue(kSeqRangeID);
  // A range mode above kFourOctaves falls back to one octave. Just the max is used, so the limits
  // lie evenly around 0.
  const float range = music::rangeForScaleMode(mode <= music::kFourOctaves ? mode : music::kOneOctave).max;
  // args matters for kEvoMovePitchBy alone, and may be null.
  const int amount = number == kEvoMovePitchBy && args ? args->get(0).asInt() : semitonesMovedBy(number);
  moveIndexedFloatValue(kSeqStepValueID, getARandomStep(), float(amount), -range, range);
}

void MonoNote::addSupportedEvoTransformations(ParamValueArray* supported) {
  // The numbers between these two must stay consecutive and be pitch transformations, since each
  // one is offered.
  for (int number = kEvoSwapPitches; number <= kEvoMovePitchByOctave; ++number) supported->add(number);
  ModuleType::addSupportedEvoTransformations(supported);
}

void MonoNote::setupDefaultEvolveSettings() {
  addEvolveSettings({{0, kEvoSwapPitches, 50}, {0, kEvoMovePitchBy1, 10}, {0, kEvoMovePitchBy7, 10}});
  addGateAndVelocityEvolveSettings();
}

// Controllers ---------------------------------------------------------------------------------------------------------

void MonoNote::handleMidiCcAssign(unsigned id, unsigned index, float value) {
  if (id != kSeqStepValueID) return ModuleType::handleMidiCcAssign(id, index, value);
  const float min = floatValue(kSeqMinValueID), max = floatValue(kSeqMaxValueID);
  // The value is held to 0 to 1, spread over the range and rounded to a whole number: with a range
  // of -12 to 12, 0.3 gives -4.8 and stores -5.
  setParamById(id, index, std::round(min + (max - min) * music::limitValue(value, 0, 1)),
               {.origin = Origin::kController});
  if (getGroup()) getGroup()->setSessionChanged();
}

void MonoNote::handleOscAssign(unsigned id, unsigned index, float value) {
  if (id != kSeqStepValueID) return ModuleType::handleOscAssign(id, index, value);
  setFromRange(id, index, value, floatValue(kSeqMinValueID), floatValue(kSeqMaxValueID));
}

void MonoNote::getMinMaxValuesForParam(unsigned id, unsigned index, const ParamMeta* meta, float* min,
                                       float* max) const {
  // The base class fills both limits first. For the start and end step its min stays and the max
  // alone is replaced.
  ModuleType::getMinMaxValuesForParam(id, index, meta, min, max);
  if (id == kSeqStepValueID) {
    *min = floatValue(kSeqMinValueID);
    *max = floatValue(kSeqMaxValueID);
  } else if (id == kSeqStartStepID || id == kSeqEndStepID) {
    *max = float(seqSize());
  }
}

}  // namespace quarlo_module
