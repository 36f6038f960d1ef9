#pragma once
#include <atomic>
#include <functional>
#include <memory>
#include <mutex>
#include <vector>

#include "model/runtime/base/connection.h"
#include "model/runtime/base/directory.h"
#include "model/runtime/base/entity.h"
#include "model/runtime/base/trace_event_id.h"

namespace quarlo_base {

class Logger;
class LogRing;
class NotificationManager;
class TraceLog;

enum DomainId : unsigned {
  kDispatcherDomain = 1,
  kEngineDomain = 2,
  kTakeRecorderDomain = 3,
  kSampleServiceDomain = 4,
  kMidiSchedulerDomain = 5,
  kUiDomain = 9,
  kFirstPluginRenderDomain = 20,
  kFirstPluginUiDomain = 60,
  kMaxDomains = 100
};

// The unit of concurrency: one thread role with its memory, its entities, its subscriptions and its pool. Domains work
// together only by sending events. A pass of a domain runs, on its own thread and inside a DomainScope:
// handleAllEvents(), its own work, finishPass(). Nothing in it waits for a lock.
// A domain belongs to whoever made it, not to reference counts, and may be made with a constructor.
class Domain : public Entity {
 public:
  static constexpr ClassInfo kClass{typeCode("dom "), "Domain", "Dom"};
  const ClassInfo& classInfo() const override { return kClass; }

  Domain(MemoryManager&, unsigned id);
  ~Domain() override;

  static Domain* current() { return currentMemory ? currentMemory->getDomain() : nullptr; }  // the calling thread's
  static bool isPluginRenderDomain(unsigned id) { return id >= kFirstPluginRenderDomain && id < kFirstPluginUiDomain; }
  static bool isPluginUIDomain(unsigned id) { return id >= kFirstPluginUiDomain && id < kMaxDomains; }

  unsigned getDomainId() const { return domainId_; }
  Directory& getDirectory() { return directory_; }
  NotificationManager& getNotificationManager() { return *notifications_; }
  LogLevel getLogLevel() const { return logLevel_.load(std::memory_order_relaxed); }
  void setLogLevel(LogLevel level) { logLevel_.store(level, std::memory_order_relaxed); }
  std::atomic<unsigned> domainState{0};  // the dispatcher's bookkeeping

  // Links: from the side that owns the link, on the start-up thread or the dispatcher's; they wait for running passes.
  void connectAsPrimaryToDomain(Domain* other, bool service, bool backdoor);
  void disconnectAsPrimaryFromDomain(Domain* other);  // events that are on their way are dropped
  void connectTo(Domain* other) { connectAsPrimaryToDomain(other, false, false); }
  void disconnectFrom(Domain* other) { disconnectAsPrimaryFromDomain(other); }
  void connectOneWayToDomain(unsigned id,
                             std::shared_ptr<QueuePair>);  // a peer outside this process; we are the primary
  DomainConnection* getConnection(unsigned domainId) const {
    return domainId < kMaxDomains ? connections_[domainId].load(std::memory_order_acquire) : nullptr;
  }
  unsigned getNumberOfConnections();
  void printConnections();
  std::mutex& getConnectionMutex() { return connectionMutex_; }  // who holds it keeps events from being handled

  // Sending. An event to this domain itself arrives at once, nested in the call; others leave at the end of the pass.
  void sendEvent(Event*, unsigned targetDomainId);
  virtual void sendCommand(Command* command) { sendEvent(command, command->getTargetEid().domain); }
  void sendMessage(Message* message) { sendEvent(message, message->getTargetEid().domain); }
  void sendBackdoorEvent(Event*, unsigned targetDomainId);
  void deliverLocalEvent(Event*);
  void setForceAllEventsToDispatcher(bool force) { forceAllEventsToDispatcher_ = force; }

  // The parts of a pass.
  void handleAllEvents();
  void finishPass() {
    doMemoryCleanupTasks();
    sendAllOutboundEvents();
  }
  void doMemoryCleanupTasks();   // empties the pool and takes blocks back
  void sendAllOutboundEvents();  // after that, when nothing else holds them; those of the backdoor too
  unsigned getNumEventsHandledLastCycle() const { return numEventsHandledLastCycle_; }
  void setMaxEventsPerSlice(unsigned n) { maxEventsPerSlice_ = n; }  // from one queue in one pass
  virtual bool eventHandlerLocked() { return false; }  // true: ordinary events wait, the backdoor stays open
  virtual bool handlingOfflineEvent() { return false; }
  void service();  // the dispatcher's thread: memory and log lines of this domain and of those that it serves
  virtual void idle() {}  // the thread of the domain that serves this one, each time that it does

  void autorelease(Object* object) {
    object->retain();
    getCurrMemoryManager()->pool(object);
  }
  void removeFromAutoRelease(Object* object) { getCurrMemoryManager()->unpool(object); }
  void clearAutoreleasePool();
  size_t autoreleasePoolSize() const { return getCurrMemoryManager()->poolSize(); }

  // For a domain that renders: what it logs waits in a ring for service(), and its thread is checked.
  void setRealtime();
  LogRing* logRing() const { return logRing_.get(); }

  void handleEvent(Event*) override;
  using EventHandler = std::function<void(Event*)>;
  void registerEventHandlerProc(EventHandler handler) { handler_ = std::move(handler); }  // takes the place of our own

  void removeEntity(Entity*);
  Entity* findEntity(entityId id) { return directory_.getEntity(id); }
  void setEntityScope(Entity*, int scope);  // it keeps its kind and number; -1: the default scope

  // Subscriptions: recorded here, and asked of the subject's domain when that is another (see NotificationManager).
  void subscribeToEvent(entityId subscriber, entityId subject, unsigned eventType, int subType = 0, int index = 0);
  void unSubscribeToEvent(entityId subscriber, entityId subject, unsigned eventType, int subType = 0, int index = 0);
  void subscribeToPropertyChange(entityId subscriber, entityId subject, unsigned propertyId);
  void unsubscribeToPropertyChange(entityId subscriber, entityId subject, unsigned propertyId);
  void subscribeToParamChange(entityId subscriber, entityId subject, unsigned paramId, unsigned index);
  size_t numSubscribersForPropertyChange(entityId subject, unsigned propertyId);
  void removeNotificationsForEntity(entityId);

  // Publishing: every subscriber gets a clone, but not the one that the message is addressed to.
  void notify(Message*);
  void notifyPropertyChanged(entityId subject, unsigned propertyId, Object* arg, Object* value, int index = 0);
  void notifyParamChanged(entityId subject, unsigned paramId, unsigned index, ParamValue value);

  // For the musician's eyes: the user interface shows them.
  [[gnu::format(printf, 2, 3)]] void userWarn(const char* format, ...);
  [[gnu::format(printf, 2, 3)]] void userError(const char* format, ...);

  // Logging in this domain's name, whatever its level (objects test that first), and passing lines to another domain.
  void log(unsigned level, const char* format, va_list arguments) { printLine(domainId_, level, format, arguments); }
  void setLogger(Logger*);
  void logBulk(const char* text);  // into the logger's file, if there is one
  [[gnu::format(printf, 3, 4)]] void sendLogMsgToUiDomain(unsigned level, const char* format,
                                                          ...);  // a plug-in's first
  void setLogForwardingDomainEid(entityId id) { logForwardingEid_ = id; }
  void flushLogBuffer();  // sends logMsgBuffer to that domain's logger, and empties it
  PoolText logMsgBuffer;

  // Measures a piece of code a hundred times, then logs the shortest, longest and mean time at the debug level.
  void resetTimer(unsigned source) { timing_ = {.source = source}; }
  void markStartTime();
  void markEndTime();

  // When this domain passed which points; its own thread. Until startTrace() a point costs one comparison.
  void startTrace();
  void stopTrace();
  void resetTrace();
  void dumpTrace();
  void trace(TraceEventId id, unsigned value = 0) {
    if (traceLog_.get()) recordTrace(id, value);
  }
  TraceLog* getTraceLog() const { return traceLog_.get(); }

  // The gains of a source between left (0) and right (1), whose squares add up to 1.
  static float equalPowerPanLeft(float pan);
  static float equalPowerPanRight(float pan);

 protected:
  virtual void domainHasBeenConnected(Domain*) {}
  virtual void domainWillBeDisconnected(Domain*) {}

 private:
  struct Timing {  // nanoseconds
    unsigned source = 0, count = 0;
    uint64_t start = 0, shortest = UINT64_MAX, longest = 0, sum = 0;
  };

  void store(unsigned id, std::unique_ptr<DomainConnection>);
  void endConnection(unsigned id);
  void dropUnsentEvents();
  template <class F>
  void forEachConnection(F f);
  void handleQueue(DomainConnection&);
  void handleBackdoorEvents(AtomicQueue&);
  bool handleSubscription(Event*);
  void cloneWhatOthersHold();
  unsigned getDomainIdForUserMsgs() const;
  void tellUser(unsigned level, const char* format, va_list);
  void sendLogText(unsigned eventType, entityId target, std::string_view);
  bool handleLogEvent(Event*);
  void recordTrace(TraceEventId, unsigned value);

  const unsigned domainId_;
  std::atomic<LogLevel> logLevel_{kLogInfo};
  Directory directory_;
  std::unique_ptr<NotificationManager> notifications_;
  std::unique_ptr<LogRing> logRing_;
  EventHandler handler_;
  Ref<Logger> logger_;
  Ref<TraceLog> traceLog_;
  entityId logForwardingEid_;
  Timing timing_;

  std::mutex connectionMutex_;  // held while events are handled and while links change; a pass only tries it
  std::atomic<DomainConnection*> connections_[kMaxDomains] = {};
  std::atomic<uint64_t> linked_[(kMaxDomains + 63) / 64] = {};     // a bit for each of them that is there
  std::vector<std::unique_ptr<DomainConnection>> allConnections_;  // ended ones too: a sender may still look at them
  Inbox<DomainConnection, &DomainConnection::nextEnded> justEnded_;  // for our own thread to empty
  std::vector<Domain*> serviceList_;

  bool forceAllEventsToDispatcher_ = false;
  bool handlingEvents_ = false;
  unsigned maxEventsPerSlice_ = 1000;
  unsigned numEventsHandledLastCycle_ = 0;
};

// Binds the calling thread to a domain for the length of a pass.
class DomainScope {
 public:
  explicit DomainScope(Domain& domain) : previous_(std::exchange(currentMemory, domain.getCurrMemoryManager())) {}
  ~DomainScope() { currentMemory = previous_; }
  DomainScope(const DomainScope&) = delete;

 private:
  MemoryManager* const previous_;
};

// Makes the objects of its length on the system's heap, for records that outlive every domain.
class HeapScope {
 public:
  HeapScope() : previous_(std::exchange(currentMemory, nullptr)) {}
  ~HeapScope() { currentMemory = previous_; }
  HeapScope(const HeapScope&) = delete;

 private:
  MemoryManager* const previous_;
};

}  // namespace quarlo_base
