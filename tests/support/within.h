#pragma once
#include <chrono>
#include <functional>
#include <thread>

// Takes steps, with a pause after each for other threads, until something is done. False: it wasn't in that time.
inline bool stepUntil(const std::function<bool()>& done, const std::function<void()>& step, double seconds,
                      std::chrono::microseconds pause = {}) {
  const auto end = std::chrono::steady_clock::now() + std::chrono::duration<double>(seconds);
  for (; !done(); std::this_thread::sleep_for(pause)) {
    if (std::chrono::steady_clock::now() > end) return false;
    step();
  }
  return true;
}

// Waits for what another thread or program does.
inline bool within(double seconds, const std::function<bool()>& what) {
  const auto nothing = [] {};
  return stepUntil(what, nothing, seconds, std::chrono::milliseconds(1));
}
