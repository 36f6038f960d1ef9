#pragma once
#include "model/base/array_list.h"
#include "model/base/entity.h"
#include "model/base/namespaces.h"

namespace quarlo_model {

// What the engine tells of its transport, beside the events of clock_message.h.
enum : unsigned { kClockNewBeat = 7004, kTransportRecordStarted = 7021, kTransportRecordEnded = 7022 };

// Work on projects, stacks and modules for the dispatcher (see OfflineCommand), and what becomes of it.
enum : unsigned {
  kOlSaveSession = 1501,
  kOlSaveSessionDone = 1504,
  kOlExportModule = 1505,
  kOlExportModuleDone = 1506,
  kOlExportGroup = 1507,
  kOlGroupAddNewModule = 1508,
  kOlSessionAddNewGroup = 1509,
  kOlSetupSessionForRender = 1510,
  kOlSetupGroupForRender = 1511,
  kOlBuildAllUiUpdateMessages = 1512,
  kOlGenRtaReport = 1513,
  kOlCloseSession = 1516,
  kOlAutoSaveSession = 1517,
};

enum : unsigned {
  kModelUpdateDone = 1036,  // an entity was changed, and has told the windows all about it
  kStackAdded = 1118,       // the messages about a stack are complete
  kTracksStopped = 6504,    // the arrangement was switched on or off
  kRtaReport = 9018,        // the value lists the automation tracks
};

void notifyModelUpdateDone(Domain*, entityId);
void olh_sendRtaReport(Domain* offlineDomain, entityId source, entityId requester, ArrayList* rows);

// Whether another thread reads this thread's objects right now (see MemoryManager::hold): lists and references must
// stay as they are.
bool modelIsHeld();

}  // namespace quarlo_model
