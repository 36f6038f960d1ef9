// An LV2 plug-in with one output. The file "fault" beside it says how it misbehaves; without one it does not.
#include <dlfcn.h>
#include <lv2/core/lv2.h>
#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>

namespace {

std::string lineOf(const char* file) {
  Dl_info library{};
  dladdr(reinterpret_cast<const void*>(&lineOf), &library);
  std::string line;
  std::getline(std::ifstream(std::filesystem::path(library.dli_fname).replace_filename(file)), line);
  return line;
}

const std::string uri = lineOf("uri"), fault = lineOf("fault");
[[maybe_unused]] const bool loaded = fault != "abort on load" || (std::abort(), false);

struct Ports {
  float *out, *level;
};

LV2_Handle instantiate(const LV2_Descriptor*, double, const char*, const LV2_Feature* const*) {
  std::puts("Plug-ins print.");
  if (fault == "abort") std::abort();
  while (fault == "hang") pause();
  return fault == "null" ? nullptr : new Ports;
}

void connect(LV2_Handle handle, uint32_t port, void* buffer) {
  (port ? static_cast<Ports*>(handle)->level : static_cast<Ports*>(handle)->out) = static_cast<float*>(buffer);
}

void run(LV2_Handle handle, uint32_t frames) {
  if (fault == "abort in run") std::abort();
  const auto* ports = static_cast<Ports*>(handle);
  std::fill_n(ports->out, frames, fault == "no number" ? NAN : *ports->level);
}

}  // namespace

LV2_SYMBOL_EXPORT const LV2_Descriptor* lv2_descriptor(uint32_t index) {
  static const LV2_Descriptor descriptor{
      uri.c_str(), instantiate, connect, nullptr, run, nullptr, [](LV2_Handle h) { delete static_cast<Ports*>(h); },
      nullptr};
  return index ? nullptr : &descriptor;
}
