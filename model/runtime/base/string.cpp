/*
 * Compares, hashes, searches, cuts and converts text objects, and streams them as members of other
 * objects. What derives a text from another leaves the source as it is and makes a new String with
 * the source's memory manager. Numbers are parsed by one shared helper, which reports failure so
 * that the caller can answer null.
 */
#include "model/runtime/base/string.h"

#include <charconv>
#include <cstdio>

#include "model/runtime/base/array_list.h"
#include "model/runtime/base/values.h"

namespace quarlo_base {

String* String::newFromCString(MemoryManager* mm, RetainType retain, std::string_view text) {
  String* string = make(mm, retain);
  string->text_ = text;
  return string;
}

String* String::newFromOSType(MemoryManager* mm, uint32_t code) { return newFromCString(mm, OSTypeToStr(code)); }

String* String::cast(Object* object) {
  if (auto* string = dynamic_cast<String*>(object); string || !object) return string;
  quarlo_base::print("String: illegal cast!\n");
  return nullptr;
}

// A null string is written as an empty text and so comes back as an empty String, not as null.
// When the record has no more values, the member keeps what it had.
void Fields::text(Ref<String>& string) {
  if (!streaming()) return own(string);
  if (reading() && !more()) return;
  PoolText characters;
  if (string) characters = string->view();
  text(characters);
  if (reading()) string = String::newFromCString(currentMemory, characters);
}

bool String::equals(const Object* other) const {
  const auto* string = dynamic_cast<const String*>(other);
  return string && string->view() == view();
}

// Also 0 for an object that isn't a String, so 0 alone doesn't mean that equals() holds.
int String::compareTo(const Object* other) const {
  const auto* string = dynamic_cast<const String*>(other);
  return string ? view().compare(string->view()) : 0;
}

void String::print() const { quarlo_base::print("%s[%s]", classInfo().name, getCString()); }

// Bytes from 0x80 up count as negative numbers: the order of a map's keys in files follows from it.
uint32_t String::hashOf(std::string_view text) {
  uint32_t h = 0;
  for (char c : text) {
    h = (h << 4) + uint32_t(int32_t(static_cast<signed char>(c)));
    // Bits 28 to 31 are folded into bits 4 to 7, which keeps h below 2^28 before the next shift.
    if (const uint32_t g = h & 0xF0000000u) h = (h & 0x0FFFFFFFu) ^ (g >> 24);
  }
  return h;
}

int String::lastIndexOf(std::string_view text) const {
  int last = -1;
  // The step is at least 1, or an empty text would be found at the same place forever. "aa" in
  // "aaa" gives 0: after that match the search goes on at 2.
  for (int at = indexOf(text); at >= 0; at = indexOf(text, size_t(at) + std::max<size_t>(1, text.size()))) last = at;
  return last;
}

String* String::substring(size_t start, size_t end) const {
  start = std::min(start, getLength());
  // An end before the start gives an empty text; one past the length is cut off by substr().
  return newFromCString(mm(), view().substr(start, end < start ? 0 : end - start));
}

String* String::replace(std::string_view from, std::string_view to) const {
  StringBuffer* out = StringBuffer::newBuffer(mm(), getLength() + 16);
  size_t done = 0;
  // An empty `from` would match everywhere without advancing, so it replaces nothing.
  for (size_t at; !from.empty() && (at = view().find(from, done)) != std::string_view::npos; done = at + from.size()) {
    out->append(view().substr(done, at - done));
    out->append(to);
  }
  out->append(view().substr(done));
  return out->toString();
}

ArrayList* String::tokenize(std::string_view separator) const {
  ArrayList* pieces = ArrayList::newArray(mm(), 8);
  size_t start = 0;
  // ",a,,b," split at "," gives "a" and "b"; a text without the separator comes back whole.
  for (size_t at; !separator.empty() && (at = view().find(separator, start)) != std::string_view::npos;) {
    if (start < at) pieces->add(substring(start, at));
    start = at + separator.size();
    if (start >= getLength()) return pieces;
  }
  pieces->add(substring(start));
  return pieces;
}

namespace {
template <class T>
bool readNumber(std::string_view text, T& value) {
  const size_t start = text.find_first_not_of(" \t\n\v\f\r");
  if (start == std::string_view::npos) return false;
  text.remove_prefix(start);
  // from_chars() takes no plus sign, so "+5" is read as "5". "+-5" keeps its plus and fails.
  if (text.size() > 1 && text[0] == '+' && text[1] != '-') text.remove_prefix(1);
  // Trailing text is ignored: "12px" gives 12. A number out of range is an error, and so gives
  // null.
  return std::from_chars(text.data(), text.data() + text.size(), value).ec == std::errc();
}
}  // namespace

Integer* String::toInteger() const {
  int value;
  return readNumber(view(), value) ? Integer::newInteger(mm(), value) : nullptr;
}

Float* String::toFloat() const {
  float value;
  return readNumber(view(), value) ? Float::newFloat(mm(), value) : nullptr;
}

std::string String::OSTypeToStr(uint32_t code) {
  std::string text;
  // The highest byte comes first. Bytes from 0x80 up all give the same text, so the code can't
  // always be recovered from it.
  for (int shift = 24; shift >= 0; shift -= 8) {
    const unsigned byte = (code >> shift) & 0xFF;
    if (byte >= 0x80) {
      text += "\\xff";
    } else if (byte < 0x20 || byte > 0x7E || byte == '\\') {
      char escaped[8];
      std::snprintf(escaped, sizeof escaped, "\\x%02x", byte);
      text += escaped;
    } else {
      text += char(byte);
    }
  }
  return text;
}

}  // namespace quarlo_base
