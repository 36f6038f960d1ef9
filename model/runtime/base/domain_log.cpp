// What a domain has to say: to the user, to other domains' logs, and about its own time.
#include <algorithm>
#include <cstdio>
#include <cstring>

#include "model/runtime/base/domain.h"
#include "model/runtime/base/logger.h"
#include "model/runtime/base/namespaces.h"
#include "model/runtime/base/trace_log.h"
#include "model/runtime/events/standard.h"
#include "platform/host_time.h"

namespace quarlo_base {

namespace {
// Bounds both the format that tellUser() will pass on and, with one more byte for the terminating
// null, the buffer of sendLogMsgToUiDomain().
constexpr size_t kLongestLogMessage = 511;
constexpr unsigned kNumTimings = 100;
constexpr unsigned kTraceCapacity = 2048;  // fits the largest block that a render thread has ready

// Packs loose arguments into the va_list that Domain::log() wants. Callers hand over finished text
// as the argument of "%s", so a percent sign inside it is not read as a format again.
[[gnu::format(printf, 3, 4)]] void logIn(Domain& domain, unsigned level, const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  domain.log(level, format, arguments);
  va_end(arguments);
}
}  // namespace

void Domain::sendLogText(unsigned eventType, entityId target, std::string_view text) {
  sendMessage(quarlo_event::StandardMessage::newStandardMsg(mm(), eventType, getEntityId(), target, nullptr,
                                                            String::newFromCString(mm(), text)));
}

// Messages for the user -----------------------------------------------------------------------------------------------

unsigned Domain::getDomainIdForUserMsgs() const {
  // The first match wins: a UI domain names itself, then comes the main UI, then the plug-in UI
  // that our log lines are forwarded to, and last the lowest-numbered plug-in UI that is
  // connected. 0 means that nobody can show the message.
  if (domainId_ == kUiDomain || isPluginUIDomain(domainId_)) return domainId_;
  if (forceAllEventsToDispatcher_ || getConnection(kUiDomain)) return kUiDomain;
  if (const unsigned served = logForwardingEid_.domain; isPluginUIDomain(served) && getConnection(served))
    return served;
  for (unsigned id = kFirstPluginUiDomain; id < kMaxDomains; ++id)
    if (getConnection(id)) return id;
  return 0;
}

void Domain::tellUser(unsigned level, const char* format, va_list arguments) {
  char text[4096];
  std::vsnprintf(text, sizeof text, format, arguments);
  // Logged before a target is looked for, so the line is in our own log even when no user
  // interface can be reached.
  logIn(*this, level, "%s", text);
  if (std::strlen(format) > kLongestLogMessage) return;
  const unsigned ui = getDomainIdForUserMsgs();
  // Must stay a plain error(): userError() would come back here, find no target again and never
  // end.
  if (!ui) return error("Domain.userError, USR ERR FAILURE! no ui dom id found\n");
  // The level travels inside the event type, and handleLogEvent() subtracts kLogLine to get it
  // back.
  sendLogText(quarlo_event::kLogLine + level, domainEntity(ui), text);
}

void Domain::userWarn(const char* format, ...) {
  if (getLogLevel() > kLogWarn) return;
  va_list arguments;
  va_start(arguments, format);
  tellUser(kLogUserWarn, format, arguments);
  va_end(arguments);
}

void Domain::userError(const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  tellUser(kLogUserError, format, arguments);
  va_end(arguments);
}

// Lines from one domain to another ------------------------------------------------------------------------------------

void Domain::setLogger(Logger* logger) { logger_ = logger; }

void Domain::logBulk(const char* text) {
  if (logger_) logger_->logBulk(text);
}

// Unlike tellUser(), this looks for no other target and writes nothing to our own log; text beyond
// 511 characters is cut off.
void Domain::sendLogMsgToUiDomain(unsigned level, const char* format, ...) {
  char text[kLongestLogMessage + 1];
  va_list arguments;
  va_start(arguments, format);
  std::vsnprintf(text, sizeof text, format, arguments);
  va_end(arguments);
  sendLogText(quarlo_event::kLogLine + level, domainEntity(kFirstPluginUiDomain), text);
}

void Domain::flushLogBuffer() {
  // The buffer is emptied before the send, because an event to our own domain is handled inside
  // the call, and lines added meanwhile then start a new buffer.
  const PoolText text = std::exchange(logMsgBuffer, {});
  sendLogText(quarlo_event::kLogText, logForwardingEid_, {text.data(), text.size()});
}

bool Domain::handleLogEvent(Event* event) {
  const unsigned type = event->getEventType();
  // The lower bound is exclusive, so a level of 0 would not be recognised as a log line; levels
  // must also keep kLogLine + level below kLogText.
  if (type <= quarlo_event::kLogLine || type > quarlo_event::kLogText) return false;
  const auto* message = quarlo_event::StandardMessage::cast(event);
  if (const auto* text = message ? dynamic_cast<String*>(message->getValue()) : nullptr) {
    type == quarlo_event::kLogText ? logBulk(text->getCString())
                                   : logIn(*this, type - quarlo_event::kLogLine, "%s", text->getCString());
  }
  // An event of these types counts as handled even when it carries no String.
  return true;
}

// The timing test -----------------------------------------------------------------------------------------------------

void Domain::markStartTime() { timing_.start = platform::hostTime(); }

void Domain::markEndTime() {
  if (timing_.count > kNumTimings) return;
  // Calls 1 to 100 find counts 0 to 99 and are measured. Call 101 only reports and leaves the
  // count at 101, so later calls return at once until resetTimer().
  if (timing_.count++ == kNumTimings) {
    return debug(">>>TIME TEST END, source: %u numTimes: %u minMicros: %lu maxMicros: %lu avgMicrs: %lu\n",
                 timing_.source, kNumTimings, timing_.shortest / 1000, timing_.longest / 1000,
                 timing_.sum / 1000 / kNumTimings);
  }
  const uint64_t time = platform::hostTime() - timing_.start;
  timing_.shortest = std::min(timing_.shortest, time);
  timing_.longest = std::max(timing_.longest, time);
  timing_.sum += time;
  debug(">>>TIME TEST, deltaNanos: %lu micros: %lu\n", time, time / 1000);
}

// Tracing -------------------------------------------------------------------------------------------------------------

void Domain::startTrace() {
  // The log is made once and reused; a second start clears what the first one recorded.
  if (!traceLog_) traceLog_ = TraceLog::newLog(mm(), kAutoreleased, kTraceCapacity);
  traceLog_->clear();
  traceLog_->setState(platform::hostTime(), TraceLog::kRecording);
}

void Domain::stopTrace() {
  // The log stays, so dumpTrace() can still print it. Only resetTrace() brings trace() back to its
  // single comparison.
  if (traceLog_) traceLog_->setState(platform::hostTime(), TraceLog::kStopped);
}

void Domain::resetTrace() { traceLog_ = nullptr; }

void Domain::dumpTrace() {
  if (traceLog_) traceLog_->printReport();
}

void Domain::recordTrace(TraceEventId id, unsigned value) {
  // No null test here, since trace() has made it; call this only through there.
  traceLog_->trace(platform::hostTime(), value, id, domainId_);
}

}  // namespace quarlo_base
