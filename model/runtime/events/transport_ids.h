#pragma once

// What the transport is asked, and what it tells.
namespace quarlo_event {

enum TransportEvent : unsigned {
  kClockStart = 7001,
  kClockStop = 7002,
  kClockToStart = 7003,  // to a clock
  kClockNewBeat = 7004,
  kClockNewBar = 7005,
  kClockLocate = 7006,
  kMidiPanic = 7007,
  kClockReset = 7008,
  kClockHostRuns = 7009,
  kClockHostStands = 7010,
  kClockStopAtPass = 7012,  // to a clock: it stops at the start of its next pass
  kClockRunOn = 7013,
  kClockRunOff = 7014,
  kClockHostReset = 7015,
  kTransportRecordStarted = 7021,
  kTransportRecordEnded = 7022,
  kClockLocateToBar = 7100,     // to a clock, a Float counted from 1
  kClockLocateToBeat = 7101,    // a Float
};

}  // namespace quarlo_event
