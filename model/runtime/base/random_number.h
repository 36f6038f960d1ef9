#pragma once
#include "model/runtime/base/class.h"

namespace quarlo_base {

// A seedable generator: 48 bits, linear. Read from a file it starts again at its seed.
class RandomNumber : public Class<RandomNumber, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("rand"), "RandomNumber", "RandomNumber"};
  static RandomNumber* newRandomNumber(MemoryManager* mm) { return make(mm); }
  void fields(Fields& f) override {
    f.segment();
    f.u64(seed_);
    f.requiredSoFar();
    if (f.reading()) setSeed(unsigned(seed_));
  }
  Object* clone() override { return copy(); }

  void setSeed(unsigned seed) {
    seed_ = seed;
    state_ = seed;
  }
  unsigned getSeed() const { return unsigned(seed_); }

  float getRandomValue() {  // from 0 up to, not including, 1
    state_ = (state_ * 0x5DEECE66Du + 0xB) & 0xFFFFFFFFFFFFu;
    const float value = float(double(state_) / 281474976710656.0);
    return value < 1.f ? value : 0x1.fffffep-1f;
  }

 private:
  uint64_t seed_ = 0;
  uint64_t state_ = 0;
};

}  // namespace quarlo_base
