/*
 * Lays out text for a display of four lines of 68 characters and wraps each line in a system
 * exclusive message. The screen functions build lines from segments of fixed width and may return
 * them shorter or longer than the display. lineMessage then brings each to its exact length, so it
 * is the one place where the length must hold. All text passes through sevenBit on its way out,
 * and nothing is kept between calls.
 */
#include "model/remote/grid/push_display.h"

#include <algorithm>
#include <cstdio>

#include "platform/midi_bytes.h"
#include "platform/utf8.h"

namespace quarlo_model::push_display {
namespace {

// Four segments of 16, each with a space after it, fill the line: 4 * 17 = 68. Two half segments
// with one space between them also take 17.
constexpr size_t kLineLength = 68, kSegment = 16, kHalfSegment = 8;

// A byte from 0x80 up would end the message: each character that has some becomes one '?'.
std::string sevenBit(std::string_view text) {
  std::string plain;
  for (const unsigned char byte : text)
    if (!platform::continuesCharacter(byte)) plain += byte < 0x80 ? char(byte) : '?';
  return plain;
}

// Only ever lengthens: a text wider than the width comes back whole, and a caller that needs a
// limit has to cut it.
std::string padded(std::string_view text, size_t width) {
  std::string plain = sevenBit(text);
  plain.resize(std::max(plain.size(), width), ' ');
  return plain;
}

// Long texts push those after them to the right.
std::string inSegments(std::initializer_list<std::string_view> texts) {
  std::string line;
  for (const std::string_view text : texts) line += padded(text, kSegment) + ' ';
  return line;
}

// Here each text is cut to 8, so columns stay in place whatever the names. The space follows the
// first of each pair, which puts the columns at 0, 9, 17, 26 and so on up to 60.
std::string inHalfSegments(const Stacks& stacks, std::string (*textOf)(const Stack&)) {
  std::string line;
  for (size_t i = 0; i < stacks.size(); ++i)
    line += padded(textOf(stacks[i]), kHalfSegment).substr(0, kHalfSegment) + (i % 2 ? "" : " ");
  return line;
}

std::string valueText(const Stack& stack) {
  char text[kHalfSegment + 1] = "";
  // The format gives 2 + 5 + 1 = 8 characters, so 0.75 becomes "   0.75 ". A longer number is cut
  // by the buffer's size. A column without a name stays blank, whatever its value.
  if (!stack.name.empty() && std::snprintf(text, sizeof text, "  %5.2f ", stack.value) < 0) return "";
  return text;
}

}  // namespace

Screen welcome() {
  const char* frame = "Quarlo                                                        Quarlo";
  return {frame, "Quarlo                 Welcome to Kaleidorum                  Quarlo",
          "Quarlo                     On the Ableton Push                Quarlo", frame};
}

Screen rackNavigation(const Stacks& s) {
  return {"Quarlo               **  RACK NAVIGATION **               Kaleidorum", "",
          inSegments({s[0].name, s[1].name, s[2].name, s[3].name}),
          inSegments({s[4].name, s[5].name, s[6].name, s[7].name})};
}

Screen rackEdit(std::string_view stack, std::string_view module, std::optional<std::string_view> page, int section) {
  // Sections count from 0 but are shown as steps from 1: section 1 reads "9 - 16". A negative
  // section shows none.
  const std::string steps =
      section < 0 ? "" : std::to_string(section * 8 + 1) + " - " + std::to_string(section * 8 + 8);
  return {"Quarlo                     ** RACKEDIT **                 Kaleidorum",
          inSegments({"STACK", "MODULE", page ? "PAGE" : "", page && section >= 0 ? "SECTION" : ""}),
          inSegments({stack, module, page.value_or(""), steps}), ""};
}

Screen stacks(std::string_view title, const Stacks& all) {
  return {inSegments({"Quarlo"}) + padded(title, 2 * kSegment + 1) + "       Kaleidorum", "",
          inHalfSegments(all, [](const Stack& stack) { return stack.name; }), inHalfSegments(all, valueText)};
}

std::array<uint8_t, 77> lineMessage(unsigned line, std::string_view text) {
  constexpr size_t kHeader = 8;
  std::array<uint8_t, 77> message{midi::kSysEx, 0x47, 0x7F, 0x15, uint8_t(0x18 + line), 0x00, 0x45, 0x00};
  // Padding first guarantees that there are 68 characters to copy; the count cuts off what is
  // longer. With 8 bytes before and the end byte after, that makes the 77.
  std::copy_n(padded(text, kLineLength).begin(), kLineLength, message.begin() + kHeader);
  message.back() = midi::kSysExEnd;
  return message;
}

}  // namespace quarlo_model::push_display
