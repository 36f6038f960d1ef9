#include "model/runtime/base/object_stream.h"

#include <algorithm>

#include "model/runtime/base/entity.h"

namespace quarlo_base {

class ObjectOutputStream::SubObjectWriter : public Fields {
 public:
  explicit SubObjectWriter(ObjectOutputStream& out) : out_(out) { onlyWhatFilesHold_ = true; }

 private:
  void object(Object*& o) override { out_.writeObject(o); }
  void anyValue(ParamValue& v) override {
    if (v.tag == ParamValue::kObject) out_.writeObject(v.object);
  }
  ObjectOutputStream& out_;
};

uint32_t ObjectOutputStream::writeObject(Object* o) {
  if (!o) return 0;
  const auto [entry, isNew] = refnums_.try_emplace(o, uint32_t(refnums_.size() + 1));
  const uint32_t refnum = entry->second;
  if (!isNew) return refnum;
  SubObjectWriter subObjects(*this);
  o->subObjects(subObjects);
  return writeRecord(o, refnum) ? refnum : 0;
}

void ObjectOutputStream::reset() {
  refnums_.clear();
  error_ = 0;
}

uint32_t ObjectOutputStream::getRefNumForObject(const Object* o) {
  if (!o) return 0;
  const auto found = refnums_.find(o);
  if (found != refnums_.end()) return found->second;
  logLine(kLogError, "OOS: no ref num for ptr: %p\n", static_cast<const void*>(o));
  return 0;
}

void ObjectOutputStream::object(Object*& o) {
  uint32_t refnum = getRefNumForObject(o);
  u32(refnum);
}

Object* ObjectInputStream::readObject() {
  Header header;
  if (error_ || !beginRecord(header)) return nullptr;
  const ObjectMeta* meta = getObjectMeta(header.typeCode);
  if (!meta) {
    error_ = kUnknownClass;
    return nullptr;
  }
  below_ = {};
  Object* object = meta->create(mm_);
  object->fields(*this);
  endRecord();
  const Extent extent{below_.depth + 1, below_.size + 1};
  if (!isSane(extent)) {
    logLine(kLogError, "OIS: objects within objects, %u deep, %llu in all\n", extent.depth,
            (unsigned long long)extent.size);
    error_ = kBadSegment;
  }
  if (error_) {
    // Reading has registered it. Its lists are unchecked, so it must not go through them.
    if (auto* entity = dynamic_cast<Entity*>(object)) entity->Entity::removeFromDomain();
    return nullptr;
  }
  object->wasRead();
  objects_.insert_or_assign(header.refnum, Known{object, extent});
  return object;
}

void ObjectInputStream::object(Object*& o) {
  const bool isThere = more();
  uint32_t refnum = 0;
  u32(refnum);
  if (isThere) o = lookupObject(refnum);
}

bool ObjectInputStream::isSane(const Extent& extent) const {
  constexpr int kDeepest = 1000, kSizeOfAny = 100000, kSizePerObject = 1000;
  return extent.depth <= kDeepest && extent.size <= kSizeOfAny + kSizePerObject * objects_.size();
}

Object* ObjectInputStream::lookupObject(uint32_t refnum) {
  if (refnum == 0) return nullptr;
  const auto found = objects_.find(refnum);
  if (found != objects_.end()) {
    below_.depth = std::max(below_.depth, found->second.extent.depth);
    below_.size += found->second.extent.size;
    return found->second.object;
  }
  logLine(kLogError, "OIS: no value for refnum: %u\n", refnum);
  isIncomplete_ = true;
  return nullptr;
}

}  // namespace quarlo_base
