#pragma once
#include <cstdint>
#include <type_traits>
#include <vector>

#include "model/runtime/base/held_value.h"
#include "model/runtime/base/object.h"
#include "model/runtime/primitive/entity_id.h"

namespace quarlo_base {

// What a stream begins with.
inline constexpr uint32_t kMagicCodeText = typeCode("kpt1");     // projects, stacks, modules
inline constexpr uint32_t kMagicCodeBinary = typeCode("kpb1");   // reserved
inline constexpr uint32_t kMagicCodeBinary2 = typeCode("kpb2");  // plug-in state
inline constexpr uint32_t kMagicCodeBinary4 = typeCode("kpb4");  // plug-in state: read, never written

class String;
class ObjectInputStream;
class ObjectOutputStream;

// A field as it is right now. Rendering may change it while it is written: either value is right, and none is half.
template <class T>
[[gnu::noinline, gnu::no_sanitize("thread")]] T currentValue(const T& field) {
  T copy;
  __builtin_memcpy(static_cast<void*>(&copy), &field, sizeof copy);
  return copy;
}

// Passed through an object's data by Object::fields. The streams write or read it, the walkers below look only at the
// objects held. The order in `fields` is the order in files.
class Fields {
 public:
  using entityId = quarlo_primitive::entityId;
  using ParamValue = quarlo_primitive::ParamValue;

  virtual ~Fields() = default;

  virtual ObjectInputStream* input() { return nullptr; }    // set while an object is being read
  virtual ObjectOutputStream* output() { return nullptr; }  // set while it is being written
  bool reading() { return input(); }
  bool streaming() { return input() || output(); }  // false: only objects matter, long runs of numbers can be left out
  // Lists of plain numbers work without a domain, and there are very many: the walk of an arrival may pass them by.
  bool isArrival() const { return isArrival_; }

  uint32_t getMagicCode() const { return magicCode_; }  // of the stream; 0 when it has none

  // Opens the part of one class level, with or without data. What a newer writer added to the one before is skipped.
  virtual void segment() {}
  // The level without data that some writers put before that of a list, a map or a buffer, and others don't. The reader
  // has to guess, so such a level can never get a field.
  virtual void emptySegment() {}
  virtual bool more() { return true; }  // false: the level being read has no more data (an older file)
  // The fields of this level up to here have been in every version: a binary record that lacks one is damaged.
  virtual void requiredSoFar() {}

  // A field that is missing in the file keeps its value, so that initialisers serve as defaults.
  virtual void u16(uint16_t& v) { as32(v); }  // narrow in binary streams only
  virtual void s16(int16_t& v) { as32(v); }
  virtual void code(uint32_t& v) { u32(v); }  // four characters, which a text file shows as such
  virtual void u32(uint32_t&) {}
  virtual void s32(int32_t&) {}
  virtual void u64(uint64_t&) {}
  virtual void s64(int64_t&) {}
  virtual void f32(float&) {}
  virtual void f64(double&) {}
  virtual void eid(entityId&) {}
  void value(ParamValue& v) {  // a number or a port; one that may be an object is a HeldValue
    anyValue(v);
    if (v.tag == ParamValue::kObject && reading()) v = ParamValue();
  }
  void value(HeldValue& v) {
    ParamValue any = v;
    anyValue(any);
    if (any.object != v.object || !(any == v)) v = any;  // counts stay untouched otherwise
  }
  virtual void text(PoolText&) {}
  void text(Ref<String>&);  // the characters themselves, not a reference to a String object

  // Where the value of an older file differs from that of a new object.
  void u32(uint32_t& v, uint32_t whenMissing) { more() ? u32(v) : void(v = whenMissing); }
  void s32(int32_t& v, int32_t whenMissing) { more() ? s32(v) : void(v = whenMissing); }
  void f32(float& v, float whenMissing) { more() ? f32(v) : void(v = whenMissing); }
  void f64(double& v, double whenMissing) { more() ? f64(v) : void(v = whenMissing); }

  // Smaller types and enums, which take 32 bits in files.
  template <class T>
  void as32(T& v) {
    if constexpr (std::is_same_v<T, bool> || std::is_unsigned_v<T>) {
      uint32_t wide = currentValue(v);
      u32(wide);
      if (reading()) v = T(wide);  // what is written may belong to another thread
    } else {
      int32_t wide = int32_t(currentValue(v));
      s32(wide);
      if (reading()) v = T(wide);
    }
  }

  // The length of a list that follows. Read from a file, it is no more than the rest of the level can hold.
  virtual uint32_t count(size_t size, size_t bytesEach) { return uint32_t(size); }

  // An object that is held and streamed. Read from a file, one of another class is left out.
  template <class T>
  void ref(Ref<T>& r) {
    Object* o = r;
    object(o);
    replace(r, o);
  }
  // An object that travels with its holder but is not in files.
  template <class T>
  void own(Ref<T>& r) {
    if (onlyWhatFilesHold_ || streaming()) return;  // not even a look: rendering may exchange it meanwhile
    Object* o = r;
    held(o);
    replace(r, o);
  }

 protected:
  virtual void object(Object*& o) { held(o); }
  virtual void held(Object*& o) {}
  virtual void anyValue(ParamValue& v) {
    if (v.tag == ParamValue::kObject) held(v.object);
  }

  uint32_t magicCode_ = 0;
  bool onlyWhatFilesHold_ = false, isArrival_ = false;

 private:
  template <class T>
  static void replace(Ref<T>& r, Object* o) {
    if (o == r.get()) return;
    if constexpr (std::is_same_v<T, Object>) {
      r = o;
    } else {
      r = dynamic_cast<T*>(o);
    }
  }
};

// Visits an object and all that it refers to, each once, in no particular order.
class Walk : public Fields {
 public:
  template <class Visit>
  static void over(Object* root, Visit visit, bool isArrival = false) {
    Walk walk;
    walk.isArrival_ = isArrival;
    walk.held(root);
    while (Object* o = walk.next()) {
      visit(o);  // first, since it may drop or look up what follows
      o->fields(walk);
    }
  }

 private:
  Walk();
  void held(Object*& o) override {
    if (!o || !o->markVisited(number_)) return;
    if (numFew_ < std::size(few_)) {
      few_[numFew_++] = o;
    } else {
      more_.push_back(o);
    }
  }
  Object* next() {
    if (more_.empty()) return numFew_ ? few_[--numFew_] : nullptr;
    Object* o = more_.back();
    more_.pop_back();
    return o;
  }

  const uint64_t number_;
  Object* few_[16];  // enough for most events
  size_t numFew_ = 0;
  std::vector<Object*, PoolAllocator<Object*>> more_;
};

// Clones what an object holds, then puts the clones into its copy, in the same order.
class CloneHeld : public Fields {
 public:
  void fill(Object* copy) {
    filling_ = true;
    copy->fields(*this);
  }

 private:
  void held(Object*& o) override {
    if (filling_) {
      o = next_ < clones_.size() ? clones_[next_++] : nullptr;
    } else {
      clones_.push_back(o ? o->clone() : nullptr);
    }
  }

  bool filling_ = false;
  size_t next_ = 0;
  std::vector<Object*, PoolAllocator<Object*>> clones_;
};

}  // namespace quarlo_base
