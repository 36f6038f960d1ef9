/*
 * Records timed points into storage sized in advance, then sorts and prints them. Only a recording
 * log takes items, and copying from another log goes through the same check. Times are printed
 * relative to the moment the recording began.
 */
#include "model/runtime/base/trace_log.h"

#include <algorithm>
#include <cstdio>

namespace quarlo_base {

String* TraceItem::description(MemoryManager* mm, uint64_t startHostTime) const {
  constexpr const char* kNames[] = {"0",      "RS",      "RD",    "DS",    "DD",     "DI",      "DdI",
                                    "E-OffC", "E-OffCD", "E-RO",  "E-ROD", "D-OffC", "D-OffCD", "PSS",
                                    "PSSD",   "PrRS",    "PrRSD", "PRS",   "PRSD"};
  // Host times count nanoseconds: a difference of 2500000 gives 2500 microseconds, printed as 0, 2
  // and 500. The seconds start again at 0 after 999.
  const uint64_t micros = (hostTime - startHostTime) / 1000;
  char text[64];
  std::snprintf(text, sizeof text, "%3d.%3d.%3d  %u  %s", int(micros / 1000000 % 1000), int(micros / 1000 % 1000),
                int(micros % 1000), value, id < std::size(kNames) ? kNames[id] : "");
  return String::newFromCString(mm, text);
}

TraceLog* TraceLog::newLog(MemoryManager* mm, RetainType retain, unsigned capacity) {
  TraceLog* log = make(mm, retain);
  // All items are made here, so trace() never has to allocate.
  log->items_.resize(capacity);
  return log;
}

void TraceLog::setState(uint64_t hostTime, State state) {
  state_ = state;
  // Starting doesn't empty the log; clear() does that.
  if (state == kRecording) traceStartTS = hostTime;
  if (state == kStopped) traceEndTS = hostTime;
}

void TraceLog::trace(uint64_t hostTime, unsigned value, TraceEventId id, unsigned extra) {
  if (state_ != kRecording) return;
  // With capacity 4 the fourth item isn't stored but stops the log, and its time becomes the end.
  if (size_ + 1 >= items_.size()) return setState(hostTime, kStopped);
  items_[size_++] = {hostTime, value, id, extra};
}

// This log must be recording, and may fill up and stop partway.
void TraceLog::copyAllFrom(const TraceLog* other) {
  for (const TraceItem& item : std::span(other->items_).first(other->size_))
    trace(item.hostTime, item.value, item.id, item.extra);
}

bool TraceLog::isAlreadySorted() const {
  return std::ranges::is_sorted(std::span(items_).first(size_), {}, &TraceItem::hostTime);
}

void TraceLog::sort() {
  // The sort isn't stable: skipping it keeps items with equal times in order when the log is
  // sorted already.
  if (!isAlreadySorted()) std::ranges::sort(std::span(items_).first(size_), {}, &TraceItem::hostTime);
}

void TraceLog::printReport() const {
  quarlo_base::print("TRACE LOG (%zu items)\n", size_);
  for (size_t i = 0; i < size_; ++i)
    quarlo_base::print("%s\n", items_[i].description(mm(), traceStartTS)->getCString());
  quarlo_base::print("TRACE LOG DONE\n");
}

}  // namespace quarlo_base
