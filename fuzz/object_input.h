#pragma once
#include "model/base/array_list.h"
#include "model/base/domain.h"
#include "model/base/hash_map.h"
#include "model/base/object_stream.h"
#include "model/base/string.h"
#include "model/base/values.h"
#include "model/document/rta_event_track.h"
#include "model/files/stack_info.h"
#include "model/primitive/param_value_groups.h"

// A domain whose streams know a class of each shape: text, numbers, lists, maps, values, references.
class ObjectInput {
 public:
  ObjectInput() : domain_(memory_, quarlo_base::kUiDomain) {
    using namespace quarlo_base;
    using namespace quarlo_model;
    static const ObjectMeta metas[] = {
        String::newMeta(),         Integer::newMeta(),          Float::newMeta(),     Long::newMeta(),
        Color::newMeta(),          ArrayList::newMeta(),        HashMap::newMeta(),   ParamValueArray::newMeta(),
        ParamValuePair::newMeta(), ParamValueTriple::newMeta(), StackInfo::newMeta(), RtaEventTrack::newMeta(),
        EntityRef::newMeta(),      Command::newMeta(),          Message::newMeta(),
    };
    addObjectMetas(metas);
    domain_.setLogLevel(kLogPanic);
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
