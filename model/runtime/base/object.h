#pragma once
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <new>

#include "model/runtime/base/log.h"
#include "model/runtime/base/memory_manager.h"
#include "model/runtime/base/ref.h"
#include "model/runtime/base/type_code.h"
#include "platform/as.h"

namespace quarlo_base {

class Domain;
class Fields;

enum RetainType {
  kRetained = 0,      // the creator holds the one reference
  kAutoreleased = 1,  // the pool of the calling thread's domain holds it until the end of the pass
};

// What a class says of itself. Objects are told apart by the record's address, streams by the code.
struct ClassInfo {
  uint32_t typeCode;
  const char* name;
  const char* shortName;
};

// The root of every runtime, event and model class. An object comes from the pools of a domain, is counted without
// locks, and is used by one thread at a time: it changes threads only inside an event (see Domain).
// Concrete classes derive through Class<Self, Base> (class.h), which makes their objects.
class Object {
 public:
  static constexpr ClassInfo kClass{typeCode("obj "), "Object", "Object"};
  virtual const ClassInfo& classInfo() const { return kClass; }
  uint32_t getTypeCode() const { return classInfo().typeCode; }

  // Names the object's data once, base class first. Streaming, hand-over and cloning follow from it.
  virtual void fields(Fields&) {}
  virtual void subObjects(Fields& f) { fields(f); }  // the order in which a stream writes what the object refers to
  virtual void wasRead() {}                          // once all fields have come from a stream
  size_t totalStreamingSizeInBytes();  // in a binary stream, with all that it refers to; costs as much as writing it

  virtual Object* clone();  // autoreleased; null where a class has no copies
  virtual bool equals(const Object* other) const { return this == other; }
  virtual uint32_t hash() const { return uint32_t(reinterpret_cast<uintptr_t>(this)); }
  virtual int compareTo(const Object* other) const;
  virtual void print() const;

  void retain() { ++refCount_; }
  void release() {
    if (refCount_ > 1) {
      --refCount_;
    } else {
      lastRelease();
    }
  }
  Object* autorelease();
  int refCount() const { return refCount_; }

  static void endKept(Object* chain);  // those kept after their last release (see MemoryManager::hold)

  // The manager for whatever this object makes: that of the calling thread's domain, else the object's own.
  MemoryManager* getMemoryManager() const { return currentMemory == currMemMgr_ ? currMemMgr_ : managerAwayFromHome(); }
  MemoryManager* mm() const { return getMemoryManager(); }
  MemoryManager* getCurrMemoryManager() const { return currMemMgr_; }
  Domain* getDomain() const { return currMemMgr_ ? currMemMgr_->getDomain() : nullptr; }
  unsigned getDomainId() const;  // 0 without a domain, as in transit
  unsigned getHomeDomainId() const { return homeMemMgr_ ? homeMemMgr_->getDomainId() : 0; }  // where it was made

  // An object enters a domain, or leaves it for the way to another. Entities and modules do more than this.
  virtual void setDomain(Domain* domain);
  virtual void unsetDomain(Domain*) { currMemMgr_ = nullptr; }
  // The same for the object and all that it refers to.
  void setDomainForAll(Domain*);
  void unsetDomainForAll(Domain*);
  bool checkDomainForAll(unsigned domainId);  // reports each object that lives elsewhere; false if there was one

  // printf formats, written when the domain's level allows. Test logs() before working out costly arguments.
  bool logs(LogLevel) const;
  [[gnu::format(printf, 2, 3)]] void debug(const char* format, ...) const;
  [[gnu::format(printf, 2, 3)]] void debugTS(const char* format, ...) const;  // after a line with the exact time
  [[gnu::format(printf, 2, 3)]] void info(const char* format, ...) const;
  [[gnu::format(printf, 2, 3)]] void warn(const char* format, ...) const;
  [[gnu::format(printf, 2, 3)]] void error(const char* format, ...) const;
  [[gnu::format(printf, 2, 3)]] void panic(const char* format, ...) const;
  [[gnu::format(printf, 3, 4)]] int checkErr(int status, const char* format, ...) const;  // logs unless 0, returns it

  // Enters a walk over a graph (see Walk): false when this walk was here before.
  bool markVisited(uint64_t walk) {
    if (lastVisitor_ == walk) return false;
    lastVisitor_ = walk;
    return true;
  }

 protected:
  Object() = default;
  Object(const Object&) {}  // a copy has a life of its own: count and managers don't come along
  Object& operator=(const Object&) { return *this; }
  virtual ~Object() = default;

  virtual void initSelf() {}  // after construction: for classes that make containers or register themselves
  virtual void deInit() {}    // before destruction: for classes that close or unregister something
  static void* newBlock(MemoryManager* home, size_t size) {
    void* block = home ? home->allocUnfilled(size) : std::malloc(size);
    if (!block) throw std::bad_alloc();
    return block;
  }
  void bind(MemoryManager* home, size_t size, bool hasDeInit) {
    currMemMgr_ = homeMemMgr_ = home;
    block_ = uint16_t(MemoryManager::getKeySizeForMemSize(size) | (hasDeInit ? kHasDeInit : 0));
    bornInHold_ = currentMemory ? currentMemory->currentHold() : 0;
    refCount_ = 1;
  }
  void callInitSelf() { initSelf(); }
  void setMemoryManager(MemoryManager* manager) { currMemMgr_ = manager; }  // for domains, which live outside any pool

 private:
  MemoryManager* managerAwayFromHome() const;
  void lastRelease();
  void destroy();

  int32_t refCount_ = 0;
  static constexpr uint16_t kHasDeInit = 0x8000;
  uint16_t block_ = 0;  // its size in units of 16 bytes, and kHasDeInit
  uint16_t bornInHold_ = 0;
  MemoryManager* currMemMgr_ = nullptr;  // of the domain where the object lives; null in transit
  MemoryManager* homeMemMgr_ = nullptr;  // where its block goes back to; null: the system's heap
  uint64_t lastVisitor_ = 0;  // after the last release: the next in a chain of objects that wait for their end
};

}  // namespace quarlo_base
