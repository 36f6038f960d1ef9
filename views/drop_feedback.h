#pragma once
#include <cstdint>
#include <cstring>
#include <string>

#include "views/decorations.h"

// The overlay that a drop target shows while a drag hovers over it.
class DropFeedback {
 public:
  void show(ui::View& over, ui::Rect, std::string label = {});
  void hide();

 private:
  ui::Ref<KVOverlay> overlay_;
};

// Data of a private drag type: N 32-bit numbers. Any program can offer any name, so the size has to fit.
template <size_t N>
bool readNumbers(const std::string* data, int32_t (&numbers)[N]) {
  if (!data || data->size() != sizeof numbers) return false;
  std::memcpy(numbers, data->data(), sizeof numbers);
  return true;
}
