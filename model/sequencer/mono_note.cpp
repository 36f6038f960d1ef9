/*
 * Reacts to parameter changes and events with edits that run over whole lanes of steps, and
 * derives parameter 54 from three others. Parameter changes reach the base type first, whereas
 * events go there only when no case here has taken them.
 */
#include "model/sequencer/mono_note.h"

namespace quarlo_module {

void MonoNote::fields(Fields& f) {
  ModuleType::fields(f);
  f.emptySegment();
}

void MonoNote::autoConnect() {
  autoConnectPort(28, kClockPort, 0, kOutputPort);
  autoConnectPort(191, kMidiPort, 0, kOutputPort);
  autoConnectPort(188, kMidiPort, 0, kInputPort);
}

void MonoNote::paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) {
  ModuleType::paramWasSet(id, index, oldValue, newValue);
  switch (id) {
    case 21:
      return updateAllSelectedSteps(id, index, newValue.asFloat() - oldValue.asFloat(), getFloatParamById(24),
                                    getFloatParamById(25));
    case 29:
      if (newValue.asInt() == 1) invertAllPitches();
      return;
    case 36:
    case 37:
    case 711:
      // With 37 at 2, 36 at 3 and 711 at 1, parameter 54 becomes 2 * 12 + 3 + 1 = 28. The sum is
      // made anew from all three, whichever of them changed.
      return setIntParamById(54, getIntParamById(37) * 12 + getIntParamById(36) + getIntParamById(711));
  }
}

void MonoNote::handleEvent(Event* event) {
  const int timbreMode = getIntParamById(231);
  switch (event->getEventType()) {
    case kClearIntervals:
      return setAllStepValues(21, 0.f);
    case kResetTimbreLane:
      if (timbreMode >= 0 && timbreMode <= 7) setAllStepValues(timbreLane(), resetValueOf(timbreLane(), 0));
      return;
  }
  ModuleType::handleEvent(event);
}

}  // namespace quarlo_module
