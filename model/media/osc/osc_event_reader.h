#pragma once
#include <span>
#include <string_view>

#include "model/runtime/events/osc_event.h"

namespace quarlo_event {

// Takes the OSC messages out of one datagram, those of a bundle one by one. Whatever the bytes are, no read leaves
// them, and every bundle comes to an end.
class OscEventReader {
 public:
  enum Error { kNone = 0, kEmpty = 1, kNoOsc = 2 };  // kNoOsc: neither a message nor a bundle begins here

  void setBuffer(std::span<const uint8_t> datagram);
  OscEvent* parseStream(MemoryManager*, int& error);  // null: no event, or none that can be used
  bool moveToNextBundleElement();                     // false: that was all
  bool getIsBundle() const { return inBundle_; }
  int getBundleSize() const { return elementSize_; }
  size_t getCurrIndex() const { return index_; }

  static bool isReadableNumberArrayTypeString(std::string_view types);  // ",fis": numbers, and texts to skip
  static bool isNumberArrayTypeString(std::string_view types);          // ",fi"

 private:
  // Past the end they answer 0 or an empty text, and ok_ becomes false.
  uint32_t readUInt32();
  uint64_t readUInt64();
  float readFloat32() { return __builtin_bit_cast(float, readUInt32()); }
  double readFloat64() { return __builtin_bit_cast(double, readUInt64()); }
  std::string_view readString();
  bool beginElement();

  std::span<const uint8_t> data_;
  size_t end_ = 0;  // of the current bundle element, or of the datagram
  size_t index_ = 0;
  bool ok_ = true;
  bool inBundle_ = false;
  size_t elementStart_ = 0;
  int32_t elementSize_ = -1;
};

}  // namespace quarlo_event
