#pragma once
// For targets that read text files. Most changes of single bytes only make a file unreadable, so two times out of three
// libFuzzer is made to put other numbers into a few fields instead.
#ifdef __clang__
#include <algorithm>
#include <cctype>
#include <cstdint>
#include <random>
#include <string>

extern "C" size_t LLVMFuzzerMutate(uint8_t* data, size_t size, size_t maxSize);

extern "C" size_t LLVMFuzzerCustomMutator(uint8_t* data, size_t size, size_t maxSize, unsigned seed) {
  static constexpr const char* kEdges[] = {"-1",          "0",          "1",   "128",      "1000000", "2147483647",
                                           "-2147483648", "4294967295", "nan", "0.000001", "-inf",    "1e30"};
  std::minstd_rand random(seed);
  if (size == 0 || random() % 3 == 0) return LLVMFuzzerMutate(data, size, maxSize);
  std::string text(data, data + size);
  for (unsigned changes = 1u << random() % 5; changes; --changes) {
    const size_t before = text.find_first_of(",:", random() % text.size());
    const size_t end = before == text.npos ? before : text.find_first_not_of("-.0123456789", before + 1);
    if (end == text.npos || end == before + 1 || text[end] != ',') continue;
    text.replace(before + 1, end - before - 1,
                 random() % 2 ? kEdges[random() % std::size(kEdges)] : std::to_string(random() % (2 << random() % 8)));
  }
  return size_t(std::copy_n(text.begin(), std::min(text.size(), maxSize), data) - data);
}
#endif
