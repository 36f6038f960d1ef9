#pragma once
#include <cstdlib>

#include "model/base/domain.h"
#include "model/base/object_stream.h"
#include "model/base/values.h"
#include "model/library/class_register.h"

// A domain whose streams know every class that files may hold.
class ObjectInput {
 public:
  ObjectInput() : domain_(memory_, quarlo_base::kUiDomain) {
    quarlo_model::registerClasses();
    domain_.setLogLevel(quarlo_base::kLogPanic);
    run([](quarlo_base::MemoryManager* mm) { quarlo_base::Integer::newInteger(mm, 1); });
  }

  // Leaves the domain as it was: an object that nobody lets go is a fault.
  template <class Read>
  void run(Read read) {
    quarlo_base::DomainScope scope(domain_);
    read(&memory_);
    domain_.finishPass();
    domain_.finishPass();
    const size_t live = memory_.numLiveBlocks(), entities = domain_.getDirectory().size();
    if (live > live_ && entities == entities_ && live_) std::abort();
    live_ = live;
    entities_ = entities;
  }

 private:
  quarlo_base::MemoryManager memory_;
  quarlo_base::Domain domain_;
  size_t live_ = 0, entities_ = 0;
};

inline void readAllFrom(quarlo_base::ObjectInputStream& stream) {
  stream.readMagicNumber();
  while (quarlo_base::Object* object = stream.readObject()) {
    for (quarlo_base::Object* o : {object, object->clone()}) {
      if (auto* entity = dynamic_cast<quarlo_base::Entity*>(o)) entity->removeFromDomain();
    }
  }
}
