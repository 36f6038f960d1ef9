#include "model/modules/sequencers/mono_note.h"

namespace quarlo_module {

void MonoNote::fields(Fields& f) {
  ModuleType::fields(f);
  f.segment();
}

void MonoNote::autoConnect() {
  autoConnectPort(kSeqClockInPortID, kClockPort, 0, kOutputPort);
  autoConnectPort(kNsMidiInPortID, kMidiPort, 0, kOutputPort);
  autoConnectPort(kNsMidiOutPortID, kMidiPort, 0, kInputPort);
}

void MonoNote::paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) {
  ModuleType::paramWasSet(id, index, oldValue, newValue);
  switch (id) {
    case kSeqStepValueID:
      return updateAllSelectedSteps(id, index, newValue.asFloat() - oldValue.asFloat(),
                                    getFloatParamById(kSeqMinValueID), getFloatParamById(kSeqMaxValueID));
    case kSeqInvertID:
      if (newValue.asInt() == 1) invertAllPitches();
      return;
    case kNsBasePitchNoteID:
    case kNsBasePitchOctaveID:
    case kNsSemitoneOffsetID:
      return setIntParamById(kNsBaseNoteNumID, getIntParamById(kNsBasePitchOctaveID) * 12 +
                                                   getIntParamById(kNsBasePitchNoteID) +
                                                   getIntParamById(kNsSemitoneOffsetID));
  }
}

void MonoNote::handleEvent(Event* event) {
  switch (event->getEventType()) {
    case kClearIntervals:
      return setAllStepValues(kSeqStepValueID, 0.f);
    case kResetTimbreLane:
      if (const int mode = getIntParamById(kNsTimbreEditModeID); mode >= 0 && mode <= 7)
        setAllStepValues(timbreLane(), resetValueOf(timbreLane(), 0));
      return;
  }
  ModuleType::handleEvent(event);
}

}  // namespace quarlo_module
