#include "model/runtime/base/object.h"

#include "model/runtime/base/class.h"
#include "model/runtime/base/domain.h"
#include "model/runtime/base/fields.h"

namespace quarlo_base {

// An offline handler works on the engine's objects by design. The windows of a plug-in never share one with anybody.
MemoryManager* Object::managerAwayFromHome() const {
  if (!currentMemory || !currMemMgr_) return currentMemory ? currentMemory : currMemMgr_;
  const unsigned ours = currMemMgr_->getDomainId(), thread = currentMemory->getDomainId();
  if (Domain::isPluginUIDomain(ours) != Domain::isPluginUIDomain(thread)) {
    panic("Object.MM() UI WRONG DOM ours: %u thread: %u\n", ours, thread);
  } else if (Domain::isPluginUIDomain(ours)) {
    debug("Object.MM() UI DOM MISMATCH ours: %u thread: %u\n", ours, thread);
  }
  return currentMemory;
}

Object* Object::autorelease() {
  if (MemoryManager* pool = getMemoryManager()) {
    retain();
    pool->pool(this);
  } else {
    panic("Object.autorelease, no domain to hold it: %s\n", TypeCodeText(getTypeCode()).text);
  }
  return this;
}

namespace {
// Long chains of objects end one after the other, not inside each other: the stack of an audio thread is small.
constexpr int kMaxNested = 64;
struct Ending {
  int nested = 0;
  Object* postponed = nullptr;
};
[[gnu::tls_model("initial-exec")]] constinit thread_local Ending ending;
}  // namespace

inline void Object::destroy() {
  MemoryManager* home = homeMemMgr_;
  const size_t size = size_t(block_ & ~kHasDeInit) * 16;
  if (block_ & kHasDeInit) deInit();
  this->~Object();
  if (home) {
    home->free(size, this);
  } else {
    std::free(static_cast<void*>(this));
  }
}

void Object::lastRelease() {
  if (refCount_ <= 0) {
    error("Object.release, refCount is zero! this: %p, tc: %s\n", static_cast<void*>(this),
          TypeCodeText(getTypeCode()).text);
    return;
  }
  refCount_ = 0;
  MemoryManager* here = currentMemory;
  if (here && here->currentHold() && here->currentHold() != bornInHold_ && homeMemMgr_) {
    lastVisitor_ = reinterpret_cast<uintptr_t>(here->keepUntilEndOfHold(this));
    return;
  }
  Ending& state = ending;
  if (state.nested == kMaxNested) {
    lastVisitor_ = reinterpret_cast<uintptr_t>(std::exchange(state.postponed, this));
    return;
  }
  ++state.nested;
  destroy();
  while (state.nested == 1 && state.postponed) {
    Object* next = state.postponed;
    state.postponed = reinterpret_cast<Object*>(next->lastVisitor_);
    next->destroy();
  }
  --state.nested;
}

void Object::endKept(Object* object) {
  while (object) {
    Object* next = reinterpret_cast<Object*>(object->lastVisitor_);
    object->refCount_ = 1;
    object->release();
    object = next;
  }
}

Object* Object::clone() {
  error("Clone not supported for this object!\n%s\n", TypeCodeText(getTypeCode()).text);
  return nullptr;
}

int Object::compareTo(const Object*) const {
  warn("Object.compareTo, not implemented!\n%s\n", TypeCodeText(getTypeCode()).text);
  return 0;
}

void Object::print() const { quarlo_base::print("%s[]", classInfo().name); }

unsigned Object::getDomainId() const {
  Domain* domain = getDomain();
  return domain ? domain->getDomainId() : 0;
}

void Object::setDomain(Domain* domain) {
  if (homeMemMgr_) currMemMgr_ = currentMemory ? currentMemory : domain->getCurrMemoryManager();
}

void Object::setDomainForAll(Domain* domain) {
  const auto enter = [domain](Object* o) { o->setDomain(domain); };
  Walk::over(this, enter, /*isArrival=*/true);
}

void Object::unsetDomainForAll(Domain* domain) {
  Walk::over(this, [domain](Object* o) { o->unsetDomain(domain); });
}

bool Object::checkDomainForAll(unsigned domainId) {
  bool allThere = true;
  const auto check = [&](Object* o) {
    if (o->getDomainId() == domainId) return;
    allThere = false;
    quarlo_base::print("ERROR! CheckDomainProc, dom id mismatch, obj: %p dom: %u home dom: %u tc: %s\n",
                       static_cast<void*>(o), o->getDomainId(), o->getHomeDomainId(),
                       TypeCodeText(o->getTypeCode()).text);
  };
  Walk::over(this, check, /*isArrival=*/true);
  return allThere;
}

bool Object::logs(LogLevel level) const {
  Domain* domain = getDomain();
  return !domain || domain->getLogLevel() <= level;
}

#define LOG_CALL(name, level)                           \
  void Object::name(const char* format, ...) const {    \
    if (!logs(level)) return;                           \
    va_list arguments;                                  \
    va_start(arguments, format);                        \
    printLine(getDomainId(), level, format, arguments); \
    va_end(arguments);                                  \
  }
LOG_CALL(debug, kLogDebug)
LOG_CALL(info, kLogInfo)
LOG_CALL(warn, kLogWarn)
LOG_CALL(error, kLogError)
LOG_CALL(panic, kLogPanic)
#undef LOG_CALL

void Object::debugTS(const char* format, ...) const {
  if (!logs(kLogDebug)) return;
  printTime();
  va_list arguments;
  va_start(arguments, format);
  printLine(getDomainId(), kLogDebug, format, arguments);
  va_end(arguments);
}

int Object::checkErr(int status, const char* format, ...) const {
  if (status == 0) return 0;
  va_list arguments;
  va_start(arguments, format);
  printLine(getDomainId(), kLogError, format, arguments);
  va_end(arguments);
  quarlo_base::print("ERR (CHK) %d \n", status);
  return status;
}

}  // namespace quarlo_base
