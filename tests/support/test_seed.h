#pragma once
#include <cstdlib>

// Tests that throw dice throw the same ones each time, so that a change fails for its own faults only. To hunt with
// others: SEED=$RANDOM ./test -R Damaged
inline unsigned testSeed() {
  const char* chosen = std::getenv("SEED");
  return chosen ? unsigned(std::atoll(chosen)) : 1;
}
