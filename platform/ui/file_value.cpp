/*
 * Turns the text of one value into a number, flag, choice or set of edges, or throws a
 * BadFileValue whose `wanted` completes a message such as "is not a whole number". The number
 * readers share readAll, and flagIn rests on choiceIn.
 */
#include "platform/ui/file_value.h"

#include <algorithm>
#include <charconv>
#include <cmath>

namespace ui {

template <class Number>
static Number readAll(std::string_view text, const char* wanted) {
  Number number{};
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  // Text after the number, as in "12px", leaves `end` short; from_chars also accepts "inf" and
  // "nan", which isfinite turns away.
  if (error != std::errc() || end != text.data() + text.size() || !std::isfinite(number)) throw BadFileValue{wanted};
  return number;
}

int wholeIn(std::string_view value) { return readAll<int>(value, "a whole number"); }

int wholeIn(std::string_view value, int least, int most) {
  const int number = wholeIn(value);
  if (number < least || number > most)
    throw BadFileValue{"a number from " + std::to_string(least) + " to " + std::to_string(most)};
  return number;
}

double numberIn(std::string_view value) { return readAll<double>(value, "a number"); }

// "yes" is choice 0 and so true; text other than these two throws.
bool flagIn(std::string_view value) { return choiceIn(value, {"yes", "no"}) == 0; }

int choiceIn(std::string_view value, std::initializer_list<std::string_view> choices) {
  const auto found = std::ranges::find(choices, value);
  if (found != choices.end()) return int(found - choices.begin());
  std::string all;
  for (const std::string_view choice : choices) all.append(all.empty() ? "" : " or ").append(choice);
  throw BadFileValue{all};
}

// The answer points into the caller's text and lasts no longer than that.
std::string_view edgesIn(std::string_view value) {
  if (value == "none") return {};
  if (value.find_first_not_of("lrtb") != value.npos) throw BadFileValue{"some of the edges lrtb"};
  return value;
}

}  // namespace ui
