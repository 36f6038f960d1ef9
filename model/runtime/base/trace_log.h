#pragma once
#include <vector>

#include "model/runtime/base/string.h"
#include "model/runtime/base/trace_event_id.h"

namespace quarlo_base {

struct TraceItem {
  uint64_t hostTime = 0;
  unsigned value = 0;
  TraceEventId id = kTraceNothing;
  unsigned extra = 0;

  // Seconds, milliseconds and microseconds since the start, the value, the point's short name: "  0.  2.500  7  DS".
  String* description(MemoryManager*, uint64_t startHostTime) const;
};

// When one domain passed which points. Recording takes no memory; the log stops by itself when it is full.
class TraceLog : public Class<TraceLog, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("tlog"), "TraceLog", "TraceLog"};
  enum State : unsigned { kIdle = 0, kRecording = 1, kStopped = 2 };
  static TraceLog* newLog(MemoryManager*, RetainType, unsigned capacity);  // keeps one item less than that

  State getState() const { return state_; }
  void setState(uint64_t hostTime, State);
  void trace(uint64_t hostTime, unsigned value, TraceEventId, unsigned extra);
  void copyAllFrom(const TraceLog*);  // as if they were traced now
  void clear() { size_ = 0; }

  size_t size() const { return size_; }
  const TraceItem* get(size_t i) const { return i < size_ ? &items_[i] : nullptr; }
  TraceItem getValue(size_t i) const { return items_.at(i); }
  void setValue(size_t i, TraceItem item) { items_.at(i) = item; }

  bool isAlreadySorted() const;
  void sort();  // by time: for a log that holds those of several domains
  void printReport() const;

  uint64_t traceStartTS = 0, traceEndTS = 0;
  bool collapseRenders = false;  // for whoever shows the report

 private:
  std::vector<TraceItem, PoolAllocator<TraceItem>> items_;
  size_t size_ = 0;
  State state_ = kIdle;
};

}  // namespace quarlo_base
