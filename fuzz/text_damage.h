/*
 * Makes one, two, four or eight changes to the lines of a text and joins them again for libFuzzer
 * to try. LLVMFuzzerCustomMutator() builds a TextDamage from the input and writes what damaged()
 * returns back over it. For each change someLine() picks a record, and change() splits it at its
 * commas, alters the fields and puts the line back, so later changes see earlier ones. The mutator
 * is defined here and is not inline, so only one source file of a target may include this header.
 */
#pragma once
// For targets that read text files. Most changes of single bytes only make a file unreadable, so four times out of five
// libFuzzer is made to change what the records say instead.
#ifdef __clang__
#include <algorithm>
#include <string>
#include <vector>

#include "dice.h"

class TextDamage {
 public:
  TextDamage(std::string_view text, unsigned seed) : dice_(seed) {
    for (size_t at = 0, end; at < text.size(); at = end + 1) {
      end = std::min(text.find('\n', at), text.size());
      lines_.emplace_back(text.substr(at, end - at));
    }
  }

  // Empty lines are left out, which is how a record that change() has cleared disappears.
  std::string damaged() {
    for (size_t changes = size_t(1) << dice_.below(4); changes; --changes) change(someLine());
    std::string text;
    for (const std::string& line : lines_)
      if (!line.empty()) (text += line) += '\n';
    return text;
  }

 private:
  using Fields = std::vector<std::string>;
  static constexpr size_t kRefNum = 1, kFirstField = 5;  // after the class, the record's number and its version
  static constexpr std::string_view kEmptyList = "^,^,0,";

  // A field ends at its comma, so what follows the last comma is not kept: "a,b,c" gives a and b.
  static Fields fieldsOf(std::string_view line) {
    Fields fields;
    for (size_t end; (end = line.find(',')) != line.npos; line.remove_prefix(end + 1))
      fields.emplace_back(line.substr(0, end));
    return fields;
  }
  static std::string lineOf(const Fields& fields) {
    std::string line;
    for (const std::string& field : fields) (line += field) += ',';
    return line;
  }
  static bool isNumberValue(const std::string& field) { return field.starts_with("0:") || field.starts_with("1:"); }

  // Most records are empty lists, and most of the others lists of values.
  size_t someLine() {
    // Half of the calls accept only lines that are not lists of values. The others also take such
    // a list if it has entries, or one time in 16 if it is empty. After 30 tries the last line
    // drawn is returned, whatever it is.
    const bool wantsOther = dice_.oneIn(2);
    size_t at = 0;
    for (unsigned tries = 0; tries < 30; ++tries) {
      const std::string& line = lines_[at = dice_.below(lines_.size())];
      if (line.starts_with("\"str ") && !dice_.oneIn(8)) continue;
      if (!line.starts_with("\"pva ") || (!wantsOther && (!line.ends_with(kEmptyList) || dice_.oneIn(16)))) break;
    }
    return at;
  }

  std::string small() { return std::to_string(dice_.below(2 << dice_.below(8))); }
  std::string number() {
    static constexpr const char* kEdges[] = {"-1",    "0",   "1",        "128",  "1000000", "2147483647", "-2147483648",
                                             "65535", "nan", "0.000001", "-inf", "1e30",    "4294967295", "-100",
                                             "1000",  "inf", "0.5",      "-0.5", "-1e30",   "16777216"};
    return dice_.oneIn(2) ? dice_.oneOf(kEdges) : small();
  }
  std::string recordBefore(size_t at) {
    // The reach of 4 to 2048 lines is cut to at, or the draw could pass the first line; the line
    // itself can be drawn too.
    const size_t reach = std::min(at, size_t(4) << dice_.below(10));
    const Fields fields = fieldsOf(lines_[at - dice_.below(reach + 1)]);
    return fields.size() > kRefNum ? fields[kRefNum] : "0";
  }
  std::string anyValue(size_t at) {
    const auto below = [&](size_t limit) { return std::to_string(dice_.below(limit)); };
    switch (dice_.below(5)) {
      case 0:
        return "0:" + number();
      case 1:
        return "1:" + number();
      case 2:
        return "3:" + recordBefore(at);
      default:  // a cable
        return "2:" + below(6) + ":" + below(2) + ":" + (dice_.oneIn(2) ? "0" : small()) + ":" + below(16);
    }
  }

  void changeOneNumber(std::string& field) {
    // In "2:3:0:0:5" a draw of 2 finds the colon at 3, so the 0 between it and the next colon is
    // replaced. A draw of 8 finds none, and npos + 1 wraps to 0, the start of the field.
    size_t from = field.find(':', dice_.below(field.size())) + 1;  // 0 without one
    if (isNumberValue(field)) from = 2;
    field.replace(from, field.find(':', from) - from, number());
  }
  void changeManyValues(Fields& fields) {
    const size_t spread = size_t(1) << dice_.below(5);
    const std::string same = dice_.oneIn(3) ? number() : "";
    for (std::string& field : fields)
      if (isNumberValue(field) && dice_.oneIn(spread)) field.replace(2, field.npos, same.empty() ? number() : same);
  }

  void change(size_t at) {
    Fields fields = fieldsOf(lines_[at]);
    if (fields.size() <= kFirstField) return;
    const size_t place = kFirstField + dice_.below(fields.size() - kFirstField);
    // Refers into fields, so it must not be used once a case has cleared or lengthened them.
    std::string& field = fields[place];
    switch (dice_.below(20)) {
      case 0:  // it is lost
        fields.clear();
        break;
      case 1:
        fields.resize(place);
        break;
      case 2:  // another's class
        fields[0] = lines_[someLine()].substr(0, fields[0].size());
        break;
      case 3:  // another's field
        if (const Fields other = fieldsOf(lines_[someLine()]); !other.empty())
          field = other[std::min(place, other.size() - 1)];
        break;
      case 4:
      case 5:
        field = recordBefore(at);
        break;
      case 6:
        field = anyValue(at);
        break;
      case 7:
      case 8:  // a list of another length
        // A list has "^" in its first field and its count in the next; a record without them is
        // treated as in the default case.
        if (fields[kFirstField] == "^" && fields.size() > kFirstField + 1) {
          for (size_t more = 1 + dice_.below(4); more; --more)
            fields.push_back(fields[0] == "\"pva \"" ? anyValue(at) : recordBefore(at));
          fields[kFirstField + 1] = "1000";  // as many as there are
          break;
        }
        [[fallthrough]];
      default:
        if (std::ranges::any_of(fields, isNumberValue) && !dice_.oneIn(3)) {
          changeManyValues(fields);
        } else if (field != "^" && !field.starts_with('"')) {
          changeOneNumber(field);
        }
    }
    lines_[at] = lineOf(fields);
  }

  Dice dice_;
  std::vector<std::string> lines_;
};

extern "C" size_t LLVMFuzzerMutate(uint8_t* data, size_t size, size_t maxSize);

extern "C" size_t LLVMFuzzerCustomMutator(uint8_t* data, size_t size, size_t maxSize, unsigned seed) {
  if (size == 0 || seed % 5 == 0) return LLVMFuzzerMutate(data, size, maxSize);
  // TextDamage copies the lines, so the result can be written over the input; what exceeds maxSize
  // is cut off.
  const std::string text = TextDamage({reinterpret_cast<const char*>(data), size}, seed).damaged();
  return size_t(std::copy_n(text.begin(), std::min(text.size(), maxSize), data) - data);
}
#endif
