#pragma once
#include <cstdio>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "model/runtime/base/object_stream.h"
#include "platform/files.h"

namespace quarlo_base {

// The format of all documents: a line with the magic code, then a line for each object. Fields end with a comma; a lone
// caret opens the part of one class level:  "film",1,1,0,^,300,40000,0,207.000000,
// The same bytes whatever the locale.
class TextFileObjectOutputStream : public ObjectOutputStream {
 public:
  // The file appears at `path`, or takes the place of the old one, when close() has succeeded.
  explicit TextFileObjectOutputStream(const std::string& path);
  ~TextFileObjectOutputStream() override;

  int getErrno() const { return errno_; }  // of the first thing that failed, the opening included; 0: all well
  int close();                             // the same, once all is on the disk
  void writeMagicNumber(uint32_t code) override;

  using Fields::f32, Fields::f64, Fields::s32, Fields::u32, Fields::text;
  void segment() override { line_ += "^,"; }
  void emptySegment() override { segment(); }
  void code(uint32_t&) override;
  void u32(uint32_t& v) override { number(currentValue(v)); }
  void s32(int32_t& v) override { number(currentValue(v)); }
  void u64(uint64_t& v) override { number(currentValue(v)); }
  void s64(int64_t& v) override { number(currentValue(v)); }
  void f32(float& v) override;
  void f64(double& v) override;
  void eid(entityId&) override;
  void text(PoolText&) override;
  uint32_t count(size_t size, size_t) override;

 private:
  bool writeRecord(Object*, uint32_t refnum) override;
  void anyValue(ParamValue&) override;
  void writeLine();
  template <class T>
  void number(T v, char end = ',');
  template <class T>
  void fixed(T v, int decimals);

  platform::FileReplacement replacement_;
  std::FILE* file_;
  int errno_ = 0;
  std::string line_;
};

class TextFileObjectInputStream : public ObjectInputStream {
 public:
  TextFileObjectInputStream(MemoryManager*, const std::string& path);
  static std::unique_ptr<TextFileObjectInputStream> newStreamWithBuffer(MemoryManager*, std::string text);

  int getErrno() const { return errno_; }
  uint32_t readMagicNumber() override;                    // 0: there is no such line
  Object* readAllObjectsFor(uint32_t typeCode) override;  // the last object, when it is of that type

  using Fields::f32, Fields::f64, Fields::s32, Fields::u32, Fields::text;
  void segment() override;
  void emptySegment() override;
  bool more() override { return at_ < fields_.size() && !isMarker(at_); }
  void code(uint32_t&) override;
  void u32(uint32_t& v) override;
  void s32(int32_t& v) override;
  void u64(uint64_t& v) override;
  void s64(int64_t& v) override;
  void f32(float& v) override;
  void f64(double& v) override;
  void eid(entityId&) override;
  void text(PoolText&) override;
  uint32_t count(size_t, size_t) override;

 private:
  struct Field {
    std::string_view text;
    bool quoted = false;
    bool marked = false;  // a colon stands before its quotes: it has two more escapes
  };
  explicit TextFileObjectInputStream(MemoryManager* mm) : ObjectInputStream(mm) {}
  bool beginRecord(Header&) override;
  void endRecord() override {}
  void anyValue(ParamValue&) override;
  bool nextLine(std::string_view&);
  void split(std::string_view line);
  bool isMarker(size_t i) const { return !fields_[i].quoted && fields_[i].text == "^"; }
  template <class T>
  void number(T& v);

  std::string content_;
  size_t nextLine_ = 0;
  int errno_ = 0;
  std::vector<Field> fields_;  // of the current line
  size_t at_ = 0;
};

}  // namespace quarlo_base
