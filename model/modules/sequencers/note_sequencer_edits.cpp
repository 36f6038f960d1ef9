// Edits of the note lanes, and what evolution does to them.
#include <algorithm>

#include "model/modules/sequencers/note_sequencer.h"

namespace quarlo_module {

namespace {
// cacheValuesForShift() and shiftStepToStep() both walk this list, so a lane added here is cached
// and moved alike.
constexpr unsigned kShiftedLanes[] = {kNsGateLenID,    kNsGrooveID,     kNsStepLenID,     kNsDivideID,
                                      kNsStepRepeatID, kNsRandomJumpID, kNsProbabilityID, kNsMuteStepID};
// A copied step takes its velocity along as well, a lane that the list for shifts does not hold.
constexpr unsigned kCopiedLanes[] = {kNsGateLenID,    kNsGrooveID,     kNsStepLenID,     kNsDivideID,  kNsVelocityID,
                                     kNsStepRepeatID, kNsRandomJumpID, kNsProbabilityID, kNsMuteStepID};
}  // namespace

// Steps outside the active zone keep their mutes, here and in invertAllMutes().
void NoteSequencer::muteAllSteps(bool mute) {
  activeZone().forEach([&](int step) { setStep(kNsMuteStepID, step, int(mute)); });
}
void NoteSequencer::invertAllMutes() {
  // Whatever is not 0 counts as muted and becomes 0, so the lane holds just 0 and 1 in the zone
  // afterwards.
  activeZone().forEach([&](int step) { setStep(kNsMuteStepID, step, int(intValue(kNsMuteStepID, step) == 0)); });
}

void NoteSequencer::cacheValuesForShift(int step) {
  Sequencer::cacheValuesForShift(step);
  for (unsigned lane : kShiftedLanes) cacheLane(lane, step);
}
void NoteSequencer::shiftStepToStep(int from, int to) {
  Sequencer::shiftStepToStep(from, to);
  for (unsigned lane : kShiftedLanes) copyLane(lane, from, to);
}
void NoteSequencer::copySeqStep(int from, int to) {
  Sequencer::copySeqStep(from, to);
  for (unsigned lane : kCopiedLanes) copyLane(lane, from, to);
}

// Gate lengths have a draw of their own; the other lanes go to the base, and performParamCell()
// reaches both by this one call.
void NoteSequencer::randomizeParam(unsigned id, unsigned index, RandomNumber* generator) {
  id == kNsGateLenID ? randomizeGate(id, index, generator) : Sequencer::randomizeParam(id, index, generator);
}

void NoteSequencer::randomizeBitmap(unsigned lane, unsigned step, RandomNumber* generator) {
  const auto draw = [generator] { return generator->getRandomValue(); };
  // The lane's int passes as an unsigned word, so its top bit is a bit like the others and not a
  // sign.
  setIntParamById(lane, step, int(music::randomizedWord(uint32_t(getIntParamById(lane, step)), draw)));
}

// Evolution -----------------------------------------------------------------------------------------------------------

void NoteSequencer::addSupportedEvoTransformations(ParamValueArray* supported) {
  // performTransformation() handles more than these six: ties, accents and the cell
  // transformations are not announced here.
  for (int number : {kEvoSwapGates, kEvoMoveGateABit, kEvoMoveGateSome, kEvoSwapVelocities, kEvoMoveVelocityABit,
                     kEvoMoveVelocitySome})
    supported->add(number);
}

void NoteSequencer::addEvolveSettings(std::initializer_list<EvolveSetting> settings) {
  for (const EvolveSetting& s : settings) addEvolveSetting(s.dimension, s.transformation, s.percent);
}

void NoteSequencer::addGateAndVelocityEvolveSettings() {
  // Gates evolve on dimension 1 and velocities on dimension 2, each with three entries of 25, or
  // 75 in all.
  addEvolveSettings({{1, kEvoSwapGates, 25},
                     {1, kEvoMoveGateABit, 25},
                     {1, kEvoMoveGateSome, 25},
                     {2, kEvoSwapVelocities, 25},
                     {2, kEvoMoveVelocityABit, 25},
                     {2, kEvoMoveVelocitySome, 25}});
}

// Cells are built over several calls that share the generated cell length: one transformation
// draws it, and filling or repeating a cell reads it back. A number without a case here goes on to
// the base.
void NoteSequencer::performTransformation(int number, ParamValueArray* args) {
  using music::CellParity;
  // Without arguments this answers a default value, so cases that use it need no null check of
  // their own.
  const auto arg = [args](unsigned i) { return args ? args->get(i) : ParamValue(); };
  const auto drawCellLength = [&](CellParity parity) {
    const music::StepZone zone = activeZone();
    // The limit is one less than the zone, so that a step is left for the cell to be repeated
    // into: 15 in a zone of 16.
    setGenCellLength(music::cellLength(arg(0).asInt(), arg(1).asInt(), zone.count() - 1, parity, random()));
  };
  switch (number) {
    case kEvoSwapGates:
      return swapTwoRandomSteps(kNsGateLenID);
    case kEvoMoveGateABit:
      return moveIndexedFloatValue(kNsGateLenID, getARandomStep(), 0.1f, 0.1f, 0.9f);
    case kEvoMoveGateSome:
      return moveIndexedFloatValue(kNsGateLenID, getARandomStep(), 0.3f, 0.3f, 0.9f);
    case kEvoTieStep:
      // 1 is the top of the gate lane, a gate as long as its step.
      return setStep(kNsGateLenID, getARandomStep(), 1.f);
    case kEvoSwapVelocities:
      return swapTwoRandomSteps(kNsVelocityID);
    case kEvoMoveVelocityABit:
      return moveIndexedFloatValue(kNsVelocityID, getARandomStep(), 0.1f, 0.1f, 0.9f);
    case kEvoMoveVelocitySome:
      return moveIndexedFloatValue(kNsVelocityID, getARandomStep(), 0.3f, 0.3f, 0.9f);
    case kEvoAccentStep:
      return setStep(kNsVelocityID, getARandomStep(), 1.f);
    case kEvoFillCell:
      return performParamCell(unsigned(arg(0).asInt()), getGenCellLength(), arg(1).asFloat());
    case kEvoAnyCellLength:
      return drawCellLength(CellParity::any);
    case kEvoOddCellLength:
      return drawCellLength(CellParity::odd);
    case kEvoEvenCellLength:
      return drawCellLength(CellParity::even);
    case kEvoRepeatCell:
      return copyStepsToLength(unsigned(arg(0).asInt()), getGenCellLength());
    case kEvoRepeatCellPieces:
      // The callee takes a reference, so null arguments end here and nothing is copied.
      if (args) copyStepsToLengthRandomRepeat(*args, getGenCellLength());
      return;
  }
  Sequencer::performTransformation(number, args);
}

// The cell is the beginning of the zone, which then repeats it.
void NoteSequencer::performParamCell(unsigned lane, int cellLength, float) {
  // No generator means no change, not a cell of default values.
  if (!randomNumberGenerator_) return;
  const music::StepZone zone = activeZone();
  // A cell longer than the zone fills the zone once, and a length of 0 or less changes nothing.
  for (int i = 0; i < std::min(cellLength, zone.count()); ++i)
    randomizeParam(lane, unsigned(zone.at(i)), randomNumberGenerator_);
}

// The density of 0 has no effect in the performParamCell() above, which ignores it; it counts only
// for a type that overrides that method.
void NoteSequencer::buildCellTypeA(int length) { performParamCell(kNsVelocityID, length, 0); }

void NoteSequencer::buildCellTypeB(int length) {
  buildCellTypeA(length);
  // The cast drops the fraction before 1 is added, so a draw of 0.6 gives int(2.4) + 1 = 3 and a
  // draw of 0 gives 1.
  for (int step = 0; step < std::min(length, seqSize()); ++step)
    setStep(kNsStepLenID, step, float(int(random() * 4) + 1));
}

void NoteSequencer::copyStepsToLength(unsigned lane, int cellLength) {
  // A cell below one step has nothing to repeat, so the lane is left as it is and the error is
  // reported.
  if (cellLength < 1) return error("NoteSeq.copyStepsToLength EffLen is 0!, len: %d\n", cellLength);
  music::repeatCell(activeZone(), cellLength, [&](int from, int to) { copyLane(lane, from, to); });
}

void NoteSequencer::copyStepsToLengthRandomRepeat(const ParamValueArray& lanes, int cellLength) {
  // The pieces are drawn once for all lanes, so the values of one step travel together. A call for
  // each lane would draw different pieces and pull the steps apart.
  music::repeatCellPieces(
      activeZone(), cellLength, [this] { return random(); },
      [&](int from, int to) {
        for (const ParamValue& lane : lanes) copyLane(unsigned(lane.asInt()), from, to);
      });
}

// The result is a neutral step, not one of zeros: divide, repeat and probability are factors or
// counts whose plain value is 1, and the velocity returns to the middle of its range.
void NoteSequencer::zeroOutStep(int step) {
  for (unsigned lane : {kNsGateLenID, kNsGrooveID, kNsRandomJumpID}) setStep(lane, step, 0.f);
  for (unsigned lane : {kNsDivideID, kNsStepRepeatID, kNsProbabilityID}) setStep(lane, step, 1.f);
  setStep(kNsStepLenID, step, float(music::kWholeStepByTable));
  setStep(kNsVelocityID, step, 0.5f);
  for (unsigned lane : {kSeqStepSkipValueID, kNsMuteStepID}) setStep(lane, step, 0);
}

}  // namespace quarlo_module
