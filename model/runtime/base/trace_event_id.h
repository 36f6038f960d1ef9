#pragma once

namespace quarlo_base {

// The points of a pass that a domain can mark in its TraceLog: each start, then its end.
enum TraceEventId : unsigned {
  kTraceNothing = 0,
  kTraceRenderStart = 1,
  kTraceRenderDone = 2,
  kTraceDispatchStart = 3,
  kTraceDispatchDone = 4,
  kTraceFinishOfflineStart = 7,
  kTraceFinishOfflineDone = 8,
  kTraceEngineServiceStart = 9,
  kTraceEngineServiceDone = 10,
  kTraceOfflineHandlerStart = 11,  // the value is the engine's domain id
  kTraceOfflineHandlerDone = 12,
};

}  // namespace quarlo_base
