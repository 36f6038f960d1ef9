/*
 * Describes a controller with ten transport controls by one static table, and creates the matching
 * dispatch and manager. The base class template is given this class as its argument.
 */
#pragma once
#include "model/remote/mapped_ctlr_spec.h"

namespace quarlo_model {

// The buttons of a tape machine.
class TransportCtlrSpec : public MappedCtlrSpec<TransportCtlrSpec> {
 public:
  static constexpr ClassInfo kClass{typeCode("trcs"), "TransportCtlrSpec", "TransCtlrSpec"};
  // Counts from 1, so kGroove is 10. The same numbers fill the table and travel as keys to the
  // manager; a name put in the middle shifts all later ones.
  enum Key { kStop = 1, kPlay, kRecord, kRtaRecord, kRewind, kLoop, kExitLoop, kPanic, kExternalSync, kGroove };
  // Rows that end after the label take ControlRow's defaults for the rest.
  static constexpr ControlRow kControls[] = {
      {kStop, kStop, "Stop", 1, 1},
      {kPlay, kPlay, "Play", 1, 1},
      {kRecord, kRecord, "Record", 1, 1},
      {kRtaRecord, kRtaRecord, "RTA Rec", 1, 1},
      {kRewind, kRewind, "Rewind", 1, 1},
      {kLoop, kLoop, "Loop"},
      {kExitLoop, kExitLoop, "Exit Loop"},
      {kPanic, kPanic, "Panic", 1, 1},
      {kExternalSync, kExternalSync, "External Sync"},
      {kGroove, kGroove, "Groove", 1, 1},
  };

  RemoteDispatch* createRemoteDispatch(bool multipleManagers, const HashMap* inputs, const HashMap* outputs) override;
  RemoteManager* createRemoteManager(bool multipleManagers) override;

 protected:
  float pressValue(const Event& event, int key) override;  // a note: as hard as it was hit
};

}  // namespace quarlo_model
