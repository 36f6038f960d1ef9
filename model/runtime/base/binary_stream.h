#pragma once
#include <cstring>
#include <span>
#include <vector>

#include "model/runtime/base/object_stream.h"

namespace quarlo_base {

// Little-endian records without gaps: plug-in state, and the events between the device and the application.
//   record   type code, size of all, refnum, version (16 bytes), then a segment for each class level
//   segment  kSegmentId, size of all (8 bytes), then the level's fields
inline constexpr uint32_t kSegmentId = 1010101010;
inline constexpr uint32_t kSegmentMarkerSize = 8;
inline constexpr uint32_t kRecordHeaderSize = 16;

class BinaryObjectOutputStream : public ObjectOutputStream {
 public:
  explicit BinaryObjectOutputStream(size_t maxSize = SIZE_MAX) : maxSize_(maxSize) {}

  void writeMagicNumber(uint32_t code) override;
  std::span<const uint8_t> bytes() const { return {buffer_.data(), size_}; }
  void reset() {
    ObjectOutputStream::reset();
    size_ = 0;
  }

  using Fields::f32, Fields::f64, Fields::s32, Fields::u32, Fields::text;
  void segment() override;
  void emptySegment() override { segment(); }
  void u16(uint16_t& v) override { put(currentValue(v)); }
  void s16(int16_t& v) override { put(currentValue(v)); }
  void u32(uint32_t& v) override { put(currentValue(v)); }
  void s32(int32_t& v) override { put(currentValue(v)); }
  void u64(uint64_t& v) override { put(currentValue(v)); }
  void s64(int64_t& v) override { put(currentValue(v)); }
  void f32(float& v) override { put(currentValue(v)); }
  void f64(double& v) override { put(currentValue(v)); }
  void eid(entityId&) override;
  void text(PoolText&) override;
  uint32_t count(size_t size, size_t) override;

 private:
  bool writeRecord(Object*, uint32_t refnum) override;
  void anyValue(ParamValue&) override;
  void endSegment();
  template <class T>
  void put(T v) {
    std::memcpy(add(sizeof v), &v, sizeof v);
  }
  uint8_t* add(size_t size) {
    size_ += size;
    if (size_ > buffer_.size()) buffer_.resize(2 * size_ + 1000);
    return &buffer_[size_ - size];
  }
  void patch(size_t at, uint32_t v);

  const size_t maxSize_;
  std::vector<uint8_t> buffer_;  // with room to grow
  size_t size_ = 0;
  size_t segmentStart_ = 0;  // 0: none is open
};

class BinaryObjectInputStream : public ObjectInputStream {
 public:
  BinaryObjectInputStream(MemoryManager* mm, std::span<const uint8_t> bytes) : ObjectInputStream(mm), bytes_(bytes) {}

  uint32_t readMagicNumber() override;
  Object* readAllObjectsFor(uint32_t typeCode) override;  // the first of that type

  using Fields::f32, Fields::f64, Fields::s32, Fields::u32, Fields::text;
  void segment() override;
  void emptySegment() override;
  bool more() override { return at_ < segmentEnd_; }
  void requiredSoFar() override;
  void u16(uint16_t& v) override { get(v); }
  void s16(int16_t& v) override { get(v); }
  void u32(uint32_t& v) override { get(v); }
  void s32(int32_t& v) override { get(v); }
  void u64(uint64_t& v) override { get(v); }
  void s64(int64_t& v) override { get(v); }
  void f32(float& v) override { get(v); }
  void f64(double& v) override { get(v); }
  void eid(entityId&) override;
  void text(PoolText&) override;
  uint32_t count(size_t, size_t bytesEach) override;

 private:
  bool beginRecord(Header&) override;
  void endRecord() override;
  void anyValue(ParamValue&) override;
  template <class T>
  bool get(T& v);
  uint32_t peek(size_t at) const;
  uint32_t fitting(uint32_t items, size_t bytesEach);  // as many of them as the level has room for

  const std::span<const uint8_t> bytes_;
  size_t at_ = 0, recordStart_ = 0, recordEnd_ = 0, segmentEnd_ = 0;
  size_t missing_ = 0;  // bytes that the class asked of this level, and it did not have
};

}  // namespace quarlo_base
