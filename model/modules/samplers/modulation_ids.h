#pragma once

namespace quarlo_module {

// What the modulation slots of a sample's voices can connect. Each module offers some of them.
struct ModulationIds {
  enum ModSource : int {
    kNoSource = 0,
    kFromLfo = 1001,
    kFromAmpEnvelope = 1003,
    kFromSecondEnvelope = 1004,
    kFromFilterEnvelope = kFromSecondEnvelope,
    kFromNoteNumber = 1005,
    kFromVelocity = 1006,
    kFromPitchBend = 1007,
    kFromAftertouch = 1008,
  };
  enum ModDestination : int {
    kNoDestination = 0,
    kToCutoff = 5001,
    kToSampleStart = 5004,
    kToTuning = 5007,
    kToCrossFade = 5020,
    kToLoopLength = 5021,
  };
};

}  // namespace quarlo_module
