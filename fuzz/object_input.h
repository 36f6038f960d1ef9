#pragma once
#include "model/base/domain.h"
#include "model/base/object_stream.h"
#include "model/library/class_register.h"

// A domain whose streams know every class that files may hold.
class ObjectInput {
 public:
  ObjectInput() : domain_(memory_, quarlo_base::kUiDomain) {
    quarlo_model::registerClasses();
    domain_.setLogLevel(quarlo_base::kLogPanic);
  }

  // Reads every object, copies it, and leaves the domain as it was.
  template <class Read>
  void run(Read read) {
    quarlo_base::DomainScope scope(domain_);
    read(&memory_);
    domain_.finishPass();
    domain_.finishPass();
  }

 private:
  quarlo_base::MemoryManager memory_;
  quarlo_base::Domain domain_;
};

inline void readAllFrom(quarlo_base::ObjectInputStream& stream) {
  stream.readMagicNumber();
  while (quarlo_base::Object* object = stream.readObject()) object->clone();
}
