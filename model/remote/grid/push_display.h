#pragma once
#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// What a display of four lines of 68 characters shows in each mode, and the message that writes a line.
namespace quarlo_model::push_display {

using Screen = std::array<std::string, 4>;

struct Stack {
  std::string name;  // empty: the column has none
  float value = 0;
};
using Stacks = std::array<Stack, 8>;

Screen welcome();
Screen rackNavigation(const Stacks&);
Screen rackEdit(std::string_view stack, std::string_view module, std::optional<std::string_view> page, int section);
Screen stacks(std::string_view title, const Stacks&);

std::array<uint8_t, 77> lineMessage(unsigned line, std::string_view text);

}  // namespace quarlo_model::push_display
