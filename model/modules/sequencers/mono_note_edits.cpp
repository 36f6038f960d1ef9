// The lanes that a mono-note sequencer adds, in edits, evolution and on controllers.
#include "model/modules/sequencers/mono_note.h"
#include "model/rack/module/module_stack.h"

namespace quarlo_module {

namespace {
constexpr unsigned kShiftedLanes[] = {kNsVelocityID, kMnAftertouchID, kMnCc1ID, kMnCc2ID, kMnCc3ID, kMnPitchGlideID};
constexpr unsigned kCopiedLanes[] = {kMnPitchGlideID, kMnCc1ID, kMnCc2ID, kMnCc3ID, kMnAftertouchID};
constexpr int kIntervalSteps[] = {1, 2, 3, 4, 5, 6, 7, 12};  // of transformations 1002 to 1009
}  // namespace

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
  for (unsigned lane : kCopiedLanes) copyLane(lane, from, to);
}
void MonoNote::cacheValuesForShift(int step) {
  ModuleType::cacheValuesForShift(step);
  for (unsigned lane : kShiftedLanes) cacheLane(lane, step);
}
void MonoNote::shiftStepToStep(int from, int to) {
  ModuleType::shiftStepToStep(from, to);
  for (unsigned lane : kShiftedLanes) copyLane(lane, from, to);
}
void MonoNote::zeroOutStep(int step) {
  for (unsigned lane : {kMnPitchGlideID, kMnAftertouchID}) setStep(lane, step, 0.f);
  ModuleType::zeroOutStep(step);
}

// Evolution -----------------------------------------------------------------------------------------------------------

void MonoNote::performTransformation(int number, ParamValueArray* args) {
  if (number == 1001) return swapTwoRandomSteps(kSeqStepValueID);
  if (number < 1002 || number > 1010) return ModuleType::performTransformation(number, args);
  const int mode = getIntParamById(kSeqRangeID);
  const float range = mode == 1 ? 24 : mode == 2 ? 48 : 12;
  const int amount = number < 1010 ? kIntervalSteps[number - 1002] : args ? args->get(0).asInt() : 0;
  moveIndexedFloatValue(kSeqStepValueID, getARandomStep(), float(amount), -range, range);
}

void MonoNote::addSupportedEvoTransformations(ParamValueArray* supported) {
  for (int number = 1001; number <= 1009; ++number) supported->add(number);
  ModuleType::addSupportedEvoTransformations(supported);
}

void MonoNote::setupDefaultEvolveSettings() {
  constexpr int kDefaults[][3] = {{0, 1001, 50}, {0, 1002, 10}, {0, 1008, 10}, {1, 2001, 25}, {1, 2002, 25},
                                  {1, 2003, 25}, {2, 3001, 25}, {2, 3002, 25}, {2, 3003, 25}};
  for (const auto& [dimension, transformation, probability] : kDefaults)
    addEvolveSetting(dimension, transformation, probability);
}

// Controllers ---------------------------------------------------------------------------------------------------------

void MonoNote::handleMidiCcAssign(unsigned id, unsigned index, float value) {
  if (id != kSeqStepValueID) return ModuleType::handleMidiCcAssign(id, index, value);
  const float min = getFloatParamById(kSeqMinValueID), max = getFloatParamById(kSeqMaxValueID);
  setParamById(id, index, std::round(min + (max - min) * music::limitValue(value, 0, 1)),
               {.refNum = 0, .fromController = true});
  if (getGroup()) getGroup()->setSessionChanged();
}

void MonoNote::handleOscAssign(unsigned id, unsigned index, float value) {
  if (id != kSeqStepValueID) return ModuleType::handleOscAssign(id, index, value);
  const float min = getFloatParamById(kSeqMinValueID), max = getFloatParamById(kSeqMaxValueID);
  setParamById(id, index, min + (max - min) * music::limitValue(value, 0, 1), {.refNum = 0, .fromController = true});
}

void MonoNote::getMinMaxValuesForParam(unsigned id, unsigned index, const ParamMeta* meta, float* min,
                                       float* max) const {
  ModuleType::getMinMaxValuesForParam(id, index, meta, min, max);
  if (id == kSeqStepValueID) {
    *min = getFloatParamById(kSeqMinValueID);
    *max = getFloatParamById(kSeqMaxValueID);
  } else if (id == kSeqStartStepID || id == kSeqEndStepID) {
    *max = float(seqSize());
  }
}

}  // namespace quarlo_module
