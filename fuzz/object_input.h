#pragma once
#include <cstdlib>

#include "model/library/class_register.h"
#include "model/runtime/base/domain.h"
#include "model/runtime/base/object_stream.h"
#include "model/runtime/base/values.h"

inline bool entitiesWereRead = false;  // the directory remembers the ids that were taken

// A domain whose streams know every class that files may hold.
class ObjectInput {
 public:
  ObjectInput() : domain_(memory_, quarlo_base::kUiDomain) {
    quarlo_model::registerClasses();
    domain_.setLogLevel(quarlo_base::kLogPanic);
    const quarlo_base::DomainScope scope(domain_);
    for (int pass = 0; pass < 2; ++pass) {  // the domain's two pools get their room
      quarlo_base::Integer::newInteger(&memory_, 1);
      domain_.finishPass();
    }
    live_ = memory_.numLiveBlocks();
  }

  // Leaves the domain as it was: an object that nobody lets go is a fault.
  template <class Read>
  void run(Read read) {
    quarlo_base::DomainScope scope(domain_);
    read(&memory_);
    domain_.finishPass();
    domain_.finishPass();
    const size_t live = memory_.numLiveBlocks();
    if ((live > live_ && !entitiesWereRead) || memory_.memoryCheck()) std::abort();
    live_ = live;
    entitiesWereRead = false;
  }

 private:
  quarlo_base::MemoryManager memory_;
  quarlo_base::Domain domain_;
  size_t live_ = 0;
};

// Where a stream refuses an object, that may have been an entity.
inline void noteEnd(const quarlo_base::ObjectInputStream& stream) {
  if (stream.getError() == quarlo_base::kBadSegment || stream.getError() == quarlo_base::kRecordTooShort)
    entitiesWereRead = true;
}

inline void readAllFrom(quarlo_base::ObjectInputStream& stream) {
  stream.readMagicNumber();
  while (quarlo_base::Object* object = stream.readObject()) {
    for (quarlo_base::Object* o : {object, object->clone()}) {
      auto* entity = dynamic_cast<quarlo_base::Entity*>(o);
      if (!entity) continue;
      entity->removeFromDomain();
      entitiesWereRead = true;
    }
  }
  noteEnd(stream);
}
