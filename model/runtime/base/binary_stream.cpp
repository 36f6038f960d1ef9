/*
 * Turns objects into flat records of bytes and back by driving an object's own fields() method.
 * The writer appends values to a growing buffer and fills in the sizes of records and segments
 * once their ends are known. The reader stays within two bounds, the end of the current segment
 * and that of the record; a plain field that doesn't fit is counted in missing_ and keeps the
 * value it had. So older and newer writers may differ at the end of a level, and a class calls
 * requiredSoFar() where a shortage must fail the record.
 */
#include "model/runtime/base/binary_stream.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace quarlo_base {

// Values are copied as they lie in memory, so a big-endian machine would write another format.
static_assert(std::endian::native == std::endian::little);

size_t Object::totalStreamingSizeInBytes() {
  BinaryObjectOutputStream out;
  out.writeObject(this);
  return out.bytes().size();
}

void BinaryObjectOutputStream::writeMagicNumber(uint32_t code) {
  magicCode_ = code;
  put(code);
}

// Takes an offset, not a pointer, since add() may have moved the buffer in the meantime.
void BinaryObjectOutputStream::patch(size_t at, uint32_t v) { std::memcpy(&buffer_[at], &v, sizeof v); }

bool BinaryObjectOutputStream::writeRecord(Object* o, uint32_t refnum) {
  const size_t start = size_;
  put(o->getTypeCode());
  // Holds the place of the size, patched in below: a single level with one u32 makes 16 + 8 + 4 =
  // 28.
  put(uint32_t(0));
  put(refnum);
  put(uint32_t(1));
  segmentStart_ = 0;
  o->fields(*this);
  endSegment();
  // maxSize_ limits the whole stream, not this record alone. A record that goes over it is taken
  // back by resetting size_, so bytes() ends with the record before.
  if (size_ > maxSize_ || size_ - start > UINT32_MAX) {
    logLine(kLogError, "BOOS: object to large for buffer!, size: %zu buffLen: %zu tc: %s\n", size_ - start, maxSize_,
            TypeCodeText(o->getTypeCode()).text);
    size_ = start;
    setError(kRecordTooLarge);
    return false;
  }
  patch(start + 4, uint32_t(size_ - start));
  return true;
}

void BinaryObjectOutputStream::segment() {
  endSegment();
  segmentStart_ = size_;
  put(kSegmentId);
  put(uint32_t(0));
}

void BinaryObjectOutputStream::endSegment() {
  // 0 can stand for "none open" because a record header comes before any segment. The size
  // includes the marker.
  if (segmentStart_) patch(segmentStart_ + 4, uint32_t(size_ - segmentStart_));
  segmentStart_ = 0;
}

void BinaryObjectOutputStream::eid(entityId& e) {
  put(e.domain);
  put(e.scope);
  put(e.type);
  put(e.id);
}

void BinaryObjectOutputStream::anyValue(ParamValue& field) {
  // Four bytes of tag and eight of value whatever the kind, which is what the reader expects.
  const ParamValue v = currentValue(field);
  put(uint32_t(v.tag));
  if (v.tag == ParamValue::kPortRef) {
    put(uint16_t(v.portType));
    put(uint16_t(v.portMode));
    put(v.portId);
    put(v.moduleId);
  } else {
    put(v.tag == ParamValue::kObject ? getRefNumForObject(v.object) : uint32_t(v.intValue));
    put(uint32_t(0));
  }
}

void BinaryObjectOutputStream::text(PoolText& t) {
  // The size written is the padded one, with room for at least one zero, by which the reader finds
  // the end.
  const size_t size = MemoryManager::blockSizeForObjectSize(t.size() + 1);
  put(uint32_t(size));
  uint8_t* start = add(size);
  std::memcpy(start, t.data(), t.size());
  std::memset(start + t.size(), 0, size - t.size());
}

uint32_t BinaryObjectOutputStream::count(size_t size, size_t) {
  put(uint32_t(size));
  return uint32_t(size);
}

uint32_t BinaryObjectInputStream::readMagicNumber() {
  if (bytes_.size() - at_ < 4) return magicCode_ = 0;
  magicCode_ = peek(at_);
  at_ += 4;
  return magicCode_;
}

Object* BinaryObjectInputStream::readAllObjectsFor(uint32_t typeCode) {
  while (Object* o = readObject())
    if (o->getTypeCode() == typeCode) return o;
  return nullptr;
}

uint32_t BinaryObjectInputStream::peek(size_t at) const {
  uint32_t v;
  // Copied because the offset may not be aligned. The caller has checked that four bytes are
  // there.
  std::memcpy(&v, &bytes_[at], sizeof v);
  return v;
}

bool BinaryObjectInputStream::beginRecord(Header& header) {
  if (bytes_.size() - at_ < kRecordHeaderSize) return false;  // a host may have added a few zero bytes
  const uint32_t size = peek(at_ + 4);
  header = {peek(at_), peek(at_ + 8)};
  // Counts as the end of the stream, so no error is set.
  if (size == 0 || header.refnum == 0) return false;
  if (size < kRecordHeaderSize || size > bytes_.size() - at_) {
    logLine(kLogError, "BOIS: record of %u bytes at %zu of %zu\n", size, at_, bytes_.size());
    setError(kBadSegment);
    return false;
  }
  recordStart_ = at_;
  recordEnd_ = at_ + size;
  // The segment is still empty here: fields read before the first segment() get nothing.
  segmentEnd_ = at_ += kRecordHeaderSize;
  return true;
}

void BinaryObjectInputStream::endRecord() {
  if (at_ < recordEnd_ && !getError()) {
    logLine(kLogWarn, "BOIS: *** currIndex less than prev + size, curr: %zu prev: %zu size: %zu\n", at_, recordStart_,
            recordEnd_ - recordStart_);
  }
  at_ = recordEnd_;  // past what a newer writer added
}

void BinaryObjectInputStream::requiredSoFar() {
  // segment() clears missing_, so a class has to ask before it opens its next level.
  if (!missing_ || getError()) return;
  const size_t size = recordEnd_ - recordStart_;
  logLine(kLogError, "BOIS: *** currIndex greater than prev + size, curr: %zu prev: %zu size: %zu\n", at_ + missing_,
          recordStart_, size);
  constexpr size_t kLongestDump = 256;
  dumpMemory(&bytes_[recordStart_], std::min(size, kLongestDump));
  setError(kRecordTooShort);
}

void BinaryObjectInputStream::segment() {
  missing_ = 0;
  // Skips what a newer writer put at the end of the level before.
  at_ = segmentEnd_;
  if (recordEnd_ - at_ < kSegmentMarkerSize) return;  // an older writer: the level has no data
  const uint32_t size = peek(at_ + 4);
  if (peek(at_) != kSegmentId || size < kSegmentMarkerSize || size > recordEnd_ - at_) {
    logLine(kLogError, "BOIS readSegmentMarker, invalid segment ID: %u\n", peek(at_));
    setError(kBadSegment);
    // Leaves nothing to read, so fields of the levels that follow keep their values.
    at_ = segmentEnd_ = recordEnd_;
    return;
  }
  segmentEnd_ = at_ + size;
  at_ += kSegmentMarkerSize;
}

void BinaryObjectInputStream::emptySegment() {
  // A marker with a larger size belongs to a level that has fields, and is left for the next
  // segment().
  if (recordEnd_ - segmentEnd_ >= kSegmentMarkerSize && peek(segmentEnd_ + 4) == kSegmentMarkerSize) segment();
}

template <class T>
bool BinaryObjectInputStream::get(T& v) {
  if (segmentEnd_ - at_ < sizeof v) {
    // With 2 bytes left, a uint32_t adds 2 to missing_ and uses up both, so that a smaller field
    // after it isn't read out of the remains.
    missing_ += sizeof v - (segmentEnd_ - at_);
    at_ = segmentEnd_;
    return false;
  }
  std::memcpy(&v, &bytes_[at_], sizeof v);
  at_ += sizeof v;
  return true;
}

void BinaryObjectInputStream::eid(entityId& e) { get(e.domain) && get(e.scope) && get(e.type) && get(e.id); }

void BinaryObjectInputStream::anyValue(ParamValue& v) {
  uint32_t tag = 0;
  if (!get(tag)) return;
  v = ParamValue();
  uint64_t rest = 0;
  if (tag > ParamValue::kObject) {
    logLine(kLogError, "BOIS: unknown paramValue type: %u index: %zu\n", tag, at_);
    // Makes requiredSoFar() fail the record.
    missing_ += sizeof rest;
    return;
  }
  if (!get(rest)) return;
  const auto part = [rest](int i) { return uint16_t(rest >> (16 * i)); };
  switch (tag) {
    case ParamValue::kFloat:
      v = std::bit_cast<float>(uint32_t(rest));
      break;
    case ParamValue::kInteger:
      v = int32_t(uint32_t(rest));
      break;
    case ParamValue::kPortRef:
      // There two bytes share the second 16 bits: 0x0201 gives 1 and 2.
      v = getBuildNumber() < 100  // an older layout
              ? quarlo_primitive::PortRef{uint8_t(part(1)), uint8_t(part(1) >> 8), int16_t(part(2)), int16_t(part(3))}
              : quarlo_primitive::PortRef{part(0), part(1), int16_t(part(2)), int16_t(part(3))};
      break;
    default:
      v = ParamValue(lookupObject(uint32_t(rest)));
  }
}

void BinaryObjectInputStream::text(PoolText& t) {
  uint32_t size = 0;
  if (!get(size)) return;
  size = fitting(size, 1);
  const char* start = reinterpret_cast<const char*>(bytes_.data() + at_);
  t.assign(start, strnlen(start, size));
  // By the padded size, not the length of the text.
  at_ += size;
}

uint32_t BinaryObjectInputStream::count(size_t, size_t bytesEach) {
  uint32_t n = 0;
  get(n);
  return fitting(n, bytesEach);
}

uint32_t BinaryObjectInputStream::fitting(uint32_t items, size_t bytesEach) {
  // Cuts a count before anyone loops over it: 10 items of 4 bytes with 20 bytes left give 5, and
  // 20 go to missing_. bytesEach must not be 0.
  const auto fit = uint32_t(std::min<size_t>(items, (segmentEnd_ - at_) / bytesEach));
  missing_ += (items - fit) * bytesEach;
  return fit;
}

}  // namespace quarlo_base
