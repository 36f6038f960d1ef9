#pragma once
#include <chrono>
#include <functional>
#include <thread>

// Waits for what another thread or program does. False: it didn't in that time.
inline bool within(double seconds, const std::function<bool()>& what) {
  const auto end = std::chrono::steady_clock::now() + std::chrono::duration<double>(seconds);
  while (std::chrono::steady_clock::now() < end) {
    if (what()) return true;
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  return false;
}
