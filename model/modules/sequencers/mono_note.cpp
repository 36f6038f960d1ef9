#include "model/modules/sequencers/mono_note.h"

namespace quarlo_module {

void MonoNote::fields(Fields& f) {
  ModuleType::fields(f);
  f.segment();
}

void MonoNote::addAuParamsToMap(ArrayList* list) {
  for (unsigned id : {kSeqResetID, kSeqStartStepID, kSeqEndStepID, kSeqDirectionID, kSeqClockDivModeID,
                      kSeqClockDivNmrID, kSeqClockDivDnrID, kSeqClockDivSpeedID, kSeqHardSyncID, kNsMainMuteID,
                      kNsBasePitchNoteID, kNsBasePitchOctaveID, kSeqRandomizeID, kSeqShiftLeftID, kSeqShiftRightID,
                      kSeqInvertID, kNsGateAdjustID, kNsVelocityAdjustID, kMnQuantizeModeID})
    addKaleidorumParamToAuParamMap(id, 0, list);
}

void MonoNote::paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) {
  ModuleType::paramWasSet(id, index, oldValue, newValue);
  switch (id) {
    case kSeqStepValueID:
      return updateAllSelectedStepsFloat(id, index, newValue.asFloat() - oldValue.asFloat(), floatValue(kSeqMinValueID),
                                         floatValue(kSeqMaxValueID));
    case kSeqInvertID:
      if (newValue.asInt() == 1) invertAllPitches();
      return;
    case kNsBasePitchNoteID:
    case kNsBasePitchOctaveID:
    case kNsSemitoneOffsetID:
      return setIntParamById(kNsBaseNoteNumID, intValue(kNsBasePitchOctaveID) * 12 + intValue(kNsBasePitchNoteID) +
                                                   intValue(kNsSemitoneOffsetID));
  }
}

void MonoNote::handleEvent(Event* event) {
  switch (event->getEventType()) {
    case kSeqZeroPitches:
      return setAllStepValues(kSeqStepValueID, 0.f);
    case kSeqNormalizeTimbre:
      if (const int mode = intValue(kNsTimbreEditModeID); mode >= 0 && mode <= 7)
        setAllStepValues(timbreLane(), resetValueOf(timbreLane(), 0));
      return;
  }
  ModuleType::handleEvent(event);
}

}  // namespace quarlo_module
