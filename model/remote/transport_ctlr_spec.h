#pragma once
#include "model/remote/mapped_ctlr_spec.h"

namespace quarlo_model {

// The buttons of a tape machine.
class TransportCtlrSpec : public MappedCtlrSpec<TransportCtlrSpec> {
 public:
  static constexpr ClassInfo kClass{typeCode("trcs"), "TransportCtlrSpec", "TransCtlrSpec"};
  enum Key { kStop = 1, kPlay = 2, kRecord = 3, kRtaRecord = 4, kRewind = 5, kPanic = 8, kGroove = 10 };
  static constexpr ControlRow kControls[] = {
      {kStop, kStop, "Stop", 1, 1},
      {kPlay, kPlay, "Play", 1, 1},
      {kRecord, kRecord, "Record", 1, 1},
      {kRtaRecord, kRtaRecord, "RTA Rec", 1, 1},
      {kRewind, kRewind, "Rewind", 1, 1},
      {6, 6, "Loop"},
      {7, 7, "Exit Loop"},
      {kPanic, kPanic, "Panic", 1, 1},
      {9, 9, "External Sync"},
      {kGroove, kGroove, "Groove", 1, 1},
  };

  RemoteDispatch* createRemoteDispatch(bool multipleManagers, const HashMap* inputs, const HashMap* outputs) override;
  RemoteManager* createRemoteManager(bool multipleManagers) override;

 protected:
  float pressValue(const Event& event, int key) override;  // a note: as hard as it was hit
};

}  // namespace quarlo_model
