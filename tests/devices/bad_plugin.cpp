// An LV2 plug-in with one output. The file "fault" beside it says how it misbehaves; without one it does not.
#include <dlfcn.h>
#include <lv2/buf-size/buf-size.h>
#include <lv2/core/lv2.h>
#include <lv2/options/options.h>
#include <lv2/urid/urid.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <thread>

namespace {

// dladdr() tells which library file this function was loaded from, so the files are looked up
// beside the plug-in and not in the working folder of the host.
std::string pathOf(const char* file) {
  Dl_info library{};
  dladdr(reinterpret_cast<const void*>(&pathOf), &library);
  return std::filesystem::path(library.dli_fname).replace_filename(file);
}
// A missing file gives an empty line, as the stream does not open and getline() stores nothing. An
// empty fault matches none of the cases below.
std::string lineOf(const char* file) {
  std::string line;
  std::getline(std::ifstream(pathOf(file)), line);
  return line;
}

// These are set in the order of their declaration while the library loads, so `fault` is known
// before `loaded` tests it.
const std::string uri = lineOf("uri"), fault = lineOf("fault"), now = pathOf("now");
[[maybe_unused]] const bool loaded = fault != "abort on load" || (std::abort(), false);

struct Ports {
  float *out, *level;
  uint32_t longestBlock = 0;
  std::atomic<bool> isAtWork = false;
  // The flag goes up before the thread starts, so end() sees it even when called at once. The
  // thread is detached and writes through `this`, so the Ports must outlive it.
  void work() {  // on a thread of its own
    const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(200);
    isAtWork = true;
    std::thread([this, end] {
      while (std::chrono::steady_clock::now() < end) continue;
      isAtWork = false;
    }).detach();
  }
};

uint32_t longestBlockIn(const LV2_Feature* const* features) {
  const auto dataOf = [features](const char* uri) {
    for (auto each = features; *each; ++each)
      if (!std::strcmp((*each)->URI, uri)) return (*each)->data;
    return static_cast<void*>(nullptr);
  };
  // The key of an option is a number that the host gives to a URI, so the URI has to be mapped
  // before the search.
  const auto* map = static_cast<const LV2_URID_Map*>(dataOf(LV2_URID__map));
  const auto* option = static_cast<const LV2_Options_Option*>(dataOf(LV2_OPTIONS__options));
  while (option->key != map->map(map->handle, LV2_BUF_SIZE__maxBlockLength)) ++option;
  return *static_cast<const uint32_t*>(option->value);
}

LV2_Handle instantiate(const LV2_Descriptor*, double, const char*, const LV2_Feature* const* features) {
  std::puts("Plug-ins print.");
  if (fault == "abort") std::abort();
  while (fault == "hang") pause();
  if (fault == "null") return nullptr;
  auto* ports = new Ports{nullptr, nullptr, longestBlockIn(features)};
  if (fault == "works on") ports->work();
  return ports;
}

void end(LV2_Handle handle) {
  auto* ports = static_cast<Ports*>(handle);
  if (fault == "abort at its end" || ports->isAtWork) std::abort();
  delete ports;
}

void connect(LV2_Handle handle, uint32_t port, void* buffer) {
  (port ? static_cast<Ports*>(handle)->level : static_cast<Ports*>(handle)->out) = static_cast<float*>(buffer);
}

void run(LV2_Handle handle, uint32_t frames) {
  if (fault == "abort in run") std::abort();
  while (fault == "hang in run" && access(now.c_str(), F_OK) == 0) usleep(1000);  // while there is a file "now"
  const auto* ports = static_cast<Ports*>(handle);
  // With a longest block of 512 and a call for 64 frames, this writes 448 samples more than the
  // host asked for.
  if (fault == "always a whole block") frames = ports->longestBlock;
  std::fill_n(ports->out, frames, fault == "no number" ? NAN : *ports->level);
}

}  // namespace

// Null for an index above 0 tells the host that there are no more plug-ins. The descriptor points
// into `uri`, a constant that stays as long as the library.
LV2_SYMBOL_EXPORT const LV2_Descriptor* lv2_descriptor(uint32_t index) {
  static const LV2_Descriptor descriptor{uri.c_str(), instantiate, connect, nullptr, run, nullptr, end, nullptr};
  return index ? nullptr : &descriptor;
}
