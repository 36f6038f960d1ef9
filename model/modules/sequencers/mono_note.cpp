/*
 * Keeps what depends on a parameter in step with it. The base note number is derived from octave,
 * note and semitone offset, and is worked out again whenever one of these is set or is stored in a
 * preset. A change to a step's value is carried over to the other selected steps, and two events
 * reset whole lanes.
 */
#include "model/modules/sequencers/mono_note.h"

namespace quarlo_module {

namespace {

bool movesBaseNote(unsigned id) {
  return id == kNsBasePitchNoteID || id == kNsBasePitchOctaveID || id == kNsSemitoneOffsetID;
}

// Reads from the preset it is given, which need not be the current one. Octave 5, note 2 and
// offset -1 give 60 + 2 - 1 = 61.
int baseNoteOf(const Preset& preset) {
  const auto read = [&](unsigned id) { return preset.getParamById(id, 0).asFloat(); };
  return music::toWhole(12 * read(kNsBasePitchOctaveID) + read(kNsBasePitchNoteID) + read(kNsSemitoneOffsetID));
}

}  // namespace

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
      // Passes on the difference and not the new value, so selected steps keep their distances: a
      // change from 3 to 5 asks for 2 more on each, with the sequence's own limits.
      return updateAllSelectedStepsFloat(id, index, newValue.asFloat() - oldValue.asFloat(), floatValue(kSeqMinValueID),
                                         floatValue(kSeqMaxValueID));
    case kSeqInvertID:
      // Only the change to 1 inverts; going back to 0 must not do it again.
      if (newValue.asInt() == 1) invertAllPitches();
      return;
  }
  if (movesBaseNote(id)) setIntParamById(kNsBaseNoteNumID, baseNoteOf(*currPreset()));
}

// Each preset plays the key that it now shows, in its own octave.
void MonoNote::paramWasStored(Preset& preset, unsigned id) {
  ModuleType::paramWasStored(preset, id);
  if (movesBaseNote(id)) preset.setParamById(kNsBaseNoteNumID, baseNoteOf(preset));
}

void MonoNote::handleEvent(Event* event) {
  switch (event->getEventType()) {
    case kSeqZeroPitches:
      return setAllStepValues(kSeqStepValueID, 0.f);
    case kSeqNormalizeTimbre:
      // The mode picks the lane to reset, so one outside the edit modes resets nothing.
      if (const int mode = intValue(kNsTimbreEditModeID); mode >= 0 && mode < kNumEditModes)
        setAllStepValues(timbreLane(), resetValueOf(timbreLane(), kStepLengthByTable));
      return;
  }
  ModuleType::handleEvent(event);
}

}  // namespace quarlo_module
