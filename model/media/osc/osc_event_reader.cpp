/*
 * Walks through a datagram and turns one message at a time into an event. After setBuffer,
 * parseStream reads the first message, going into a bundle if there is one;
 * moveToNextBundleElement then steps to the next element for another parseStream. The reads share
 * index_, end_ and ok_, and once ok_ is false the bundle is over.
 */
#include "model/media/osc/osc_event_reader.h"

#include <algorithm>

#include "model/runtime/events/midi_event.h"
#include "model/runtime/primitive/param_value_array.h"

namespace quarlo_event {

using quarlo_model::ParamValueArray;

namespace {
constexpr size_t kMostLogged = 64;  // of a sender's text
}

// Resets all reading state. The span is only a view, so the bytes must outlive the parsing.
void OscEventReader::setBuffer(std::span<const uint8_t> datagram) {
  *this = {};
  data_ = datagram;
  end_ = datagram.size();
}

uint32_t OscEventReader::readUInt32() {
  // The first test keeps the subtraction from wrapping round. A failed read leaves index_ where it
  // was.
  if (end_ < index_ || end_ - index_ < 4) {
    ok_ = false;
    return 0;
  }
  const uint8_t* p = &data_[index_];
  index_ += 4;
  return uint32_t(p[0]) << 24 | uint32_t(p[1]) << 16 | uint32_t(p[2]) << 8 | p[3];
}

uint64_t OscEventReader::readUInt64() {
  // The high half is read in its own statement because the operands of | have no fixed order.
  const uint64_t high = readUInt32();
  return high << 32 | readUInt32();
}

std::string_view OscEventReader::readString() {
  const auto from = data_.begin() + ptrdiff_t(std::min(index_, end_)), to = data_.begin() + ptrdiff_t(end_);
  const auto nul = std::find(from, to, 0);
  // A text ends with at least one zero and fills whole groups of four: length 3 takes 4 bytes,
  // length 4 takes 8.
  const size_t length = size_t(nul - from), padded = (length / 4 + 1) * 4;
  if (nul == to || padded > size_t(to - from)) {
    ok_ = false;
    return {};
  }
  index_ += padded;
  return {reinterpret_cast<const char*>(&*from), length};
}

bool OscEventReader::isReadableNumberArrayTypeString(std::string_view types) {
  return types.starts_with(',') && types.find_first_not_of("fis", 1) == types.npos;
}
bool OscEventReader::isNumberArrayTypeString(std::string_view types) {
  return types.starts_with(',') && types.find_first_not_of("fi", 1) == types.npos;
}

bool OscEventReader::beginElement() {
  // The size field lies outside the previous element, so the limit goes back to the whole datagram
  // before it is read.
  end_ = data_.size();
  elementSize_ = int32_t(readUInt32());
  elementStart_ = index_;
  if (!ok_ || elementSize_ < 4 || size_t(elementSize_) > end_ - index_) return ok_ = false;
  end_ = index_ + size_t(elementSize_);
  return true;
}

bool OscEventReader::moveToNextBundleElement() {
  if (!inBundle_ || !ok_) return false;
  // Jumps by the stated size, whatever was read of the element. After the last element of an inner
  // bundle, this lands on the next one of the outer bundle.
  index_ = elementStart_ + size_t(elementSize_);
  return index_ < data_.size() && beginElement();
}

OscEvent* OscEventReader::parseStream(MemoryManager* mm, int& error) {
  if (data_.empty()) {
    error = kEmpty;
    return nullptr;
  }
  // An element may itself be a bundle, hence the loop. In a plain bundle the text takes 8 bytes,
  // the time 8 and the size 4, so the first message begins at byte 20.
  while (index_ < end_ && data_[index_] == '#') {
    readString();  // "#bundle"
    readUInt64();  // when it is meant for: everything plays at once
    inBundle_ = true;
    if (!ok_ || !beginElement()) return nullptr;
  }
  if (index_ >= end_ || data_[index_] != '/') {
    error = kNoOsc;
    return nullptr;
  }
  String* address = String::newFromCString(mm, readString());
  const std::string_view types = readString();
  if (!ok_ || types == ",") return nullptr;

  OscEvent* event = nullptr;
  if (types == ",f") {
    event = OscEvent::newOscEvent(mm, address, readFloat32());
  } else if (types == ",d") {
    event = OscEvent::newOscEvent(mm, address, float(readFloat64()));
  } else if (types == ",ff") {
    // Arguments of a call have no fixed order of evaluation, so the first number is read
    // beforehand.
    const float first = readFloat32();
    event = OscEvent::newOscEvent(mm, address, first, readFloat32());
  } else if (types == ",m") {
    const uint32_t word = readUInt32();  // port, status, data, data
    // The port byte is dropped: 0x00903C64 becomes 90 3C 64.
    const uint8_t message[] = {uint8_t(word >> 16), uint8_t(word >> 8), uint8_t(word)};
    MidiEvent* midi = MidiEvent::newBlankEvent(mm);
    midi->fillFromMidiData(message);
    event = OscEvent::newOscEvent(mm, address, midi);
  } else if (isReadableNumberArrayTypeString(types)) {
    ParamValueArray* values = ParamValueArray::newArray(mm, types.size() - 1);
    for (const char type : types.substr(1)) {
      if (type == 's') {
        // The text is read only to reach the next argument and adds no value, so ",fsi" gives two.
        readString();
      } else {
        values->add(type == 'f' ? readFloat32() : float(int32_t(readUInt32())));
      }
    }
    event = OscEvent::newOscEvent(mm, address, values);
  } else {
    // The text comes from the sender, so it is cut short and unprintable characters become '?'
    // before it is logged.
    std::string shown(types.substr(0, kMostLogged));
    std::ranges::replace_if(
        shown, [](char c) { return c < ' ' || c > '~'; }, '?');
    address->error("OscEventReader UNEXPECTED TYPE STR: %s\n", shown.c_str());
  }
  // If the arguments ran out, the event was built from zeros and is dropped.
  return ok_ ? event : nullptr;
}

}  // namespace quarlo_event
