#pragma once
#include <unordered_map>

#include "model/runtime/base/class.h"

namespace quarlo_base {

enum StreamError : unsigned {
  kStreamOk = 0,
  kRecordTooLarge = 1002,  // the object is not in the stream
  kRecordTooShort = 2001,  // it lacks data that every version has
  kBadSegment = 2002,      // damaged data
  kUnknownClass = 2003,    // reading ended at an object that this build can't make
};

// Writes object graphs: first what an object refers to, then its own record. Each object gets a number, its refnum, by
// which later records refer to it. Streams are used by one thread, never by one that renders; they don't touch the
// counts of what they write.
class ObjectOutputStream : public Fields {
 public:
  ObjectOutputStream* output() final { return this; }

  virtual void writeMagicNumber(uint32_t code) = 0;

  uint32_t writeObject(Object*);  // its refnum; 0 for null and for what could not be written
  void reset();                   // forgets all refnums

  void setError(unsigned error) { error_ = error; }
  unsigned getError() const { return error_; }

 protected:
  virtual bool writeRecord(Object*, uint32_t refnum) = 0;
  uint32_t getRefNumForObject(const Object*);
  void object(Object*& o) override;
  void held(Object*&) override {}  // travels with its holder, isn't in files

 private:
  class SubObjectWriter;
  std::unordered_map<const Object*, uint32_t> refnums_;
  unsigned error_ = 0;
};

// Reads what an ObjectOutputStream wrote. Counts, sizes and references are checked: damaged data gives an error or a
// smaller graph, never more memory than its own measure.
class ObjectInputStream : public Fields {
 public:
  explicit ObjectInputStream(MemoryManager* mm) : mm_(mm) {}
  ObjectInputStream* input() final { return this; }

  virtual uint32_t readMagicNumber() = 0;

  Object* readObject();  // autoreleased; null at the end and after an error
  Object* lookupObject(uint32_t refnum);
  virtual Object* readAllObjectsFor(uint32_t typeCode) = 0;  // the object that the file is about, or null
  template <class T>
  T* readAllFor() {
    return dynamic_cast<T*>(readAllObjectsFor(T::kClass.typeCode));
  }
  void reset() { objects_.clear(); }

  // The scope that entities take when they are read.
  void setDefaultScope(unsigned scope) { defaultScope_ = scope; }
  unsigned getDefaultScope() const { return defaultScope_; }

  // From the file's header; who reads records without one sets it first.
  void setBuildNumber(float build) { buildNumber_ = build; }
  float getBuildNumber() const { return buildNumber_; }

  void setError(unsigned error) { error_ = error; }
  unsigned getError() const { return error_; }
  // Something that was written can't be had: what was read is smaller than what was saved.
  bool isIncomplete() const { return isIncomplete_ || error_; }

 protected:
  void setIncomplete() { isIncomplete_ = true; }
  struct Header {
    uint32_t typeCode = 0, refnum = 0;
  };
  virtual bool beginRecord(Header&) = 0;  // false: nothing more to read
  virtual void endRecord() = 0;
  void object(Object*& o) override;
  void held(Object*&) override {}

 private:
  MemoryManager* const mm_;
  // The graph below an object. Its size is that of a clone, where nothing is shared.
  struct Extent {
    unsigned depth = 0;
    uint64_t size = 0;
  };
  struct Known {
    Ref<Object> object;
    Extent extent;
  };
  bool isSane(const Extent&) const;  // else only damaged files hold it, and it would exhaust the stack or the memory

  std::unordered_map<uint32_t, Known> objects_;
  Extent below_;  // what the current object refers to
  unsigned defaultScope_ = 0, error_ = 0;
  float buildNumber_ = 0;
  bool isIncomplete_ = false;
};

}  // namespace quarlo_base
