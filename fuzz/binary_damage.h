#pragma once
// For targets that read binary streams. Every other time libFuzzer is made to leave the records and their segments as
// they are, and to put other numbers into the fields.
#ifdef __clang__
#include <bit>
#include <cmath>

#include "dice.h"
#include "model/runtime/base/binary_stream.h"

// The places of all words that are neither a record's header nor a segment's marker. Empty lists are left out.
inline std::vector<size_t> fieldWordsIn(const uint8_t* data, size_t size) {
  using namespace quarlo_base;
  constexpr size_t kWord = sizeof(uint32_t), kEmptyList = kRecordHeaderSize + 2 * kSegmentMarkerSize + kWord;
  const auto wordAt = [&](size_t at) {
    uint32_t word;
    std::memcpy(&word, data + at, kWord);
    return word;
  };
  std::vector<size_t> places;
  for (size_t record = kWord, length; record + kRecordHeaderSize <= size; record += length) {
    length = wordAt(record + kWord);
    if (length < kRecordHeaderSize || length > size - record) break;
    if (length == kEmptyList) continue;
    for (size_t at = record + kRecordHeaderSize; at + kWord <= record + length; at += kWord)
      wordAt(at) == kSegmentId ? void(at += kWord) : places.push_back(at);
  }
  return places;
}

extern "C" size_t LLVMFuzzerMutate(uint8_t* data, size_t size, size_t maxSize);

extern "C" size_t LLVMFuzzerCustomMutator(uint8_t* data, size_t size, size_t maxSize, unsigned seed) {
  static constexpr int32_t kWholes[] = {-1, -100, 128, 1000, 65535, 1000000, INT32_MAX, INT32_MIN};
  static constexpr float kReals[] = {-1, 0.5f, 1, 100, 1e-6f, 1e6f, 1e30f, -1e30f, INFINITY, -INFINITY, NAN};
  Dice dice(seed);
  const std::vector<size_t> places = dice.oneIn(2) ? fieldWordsIn(data, size) : std::vector<size_t>();
  if (places.empty()) return LLVMFuzzerMutate(data, size, maxSize);
  for (size_t changes = size_t(1) << dice.below(7); changes; --changes) {
    const int32_t word = dice.oneIn(3)   ? dice.oneOf(kWholes)
                         : dice.oneIn(2) ? std::bit_cast<int32_t>(dice.oneOf(kReals))
                                         : int32_t(dice.below(2 << dice.below(8)));
    std::memcpy(data + dice.oneOf(places), &word, sizeof word);
  }
  return size;
}
#endif
