#pragma once
#include <string>
#include <string_view>

#include "model/runtime/base/class.h"

namespace quarlo_base {

class ArrayList;
class Integer;
class Float;

// Text as an object: UTF-8 bytes that never change. What "changes" one answers a new, autoreleased one.
class String : public Class<String, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("str "), "String", "Str"};
  static String* newFromCString(MemoryManager* mm, std::string_view text) {
    return newFromCString(mm, kAutoreleased, text);
  }
  static String* newFromCString(MemoryManager* mm, RetainType, std::string_view text);
  static String* newFromOSType(MemoryManager*, uint32_t code);
  static String* cast(Object*);  // a StringBuffer is one too
  // The printable form of a four-character code. Stored documents hold it, so it never changes.
  static std::string OSTypeToStr(uint32_t code);

  void fields(Fields& f) override {
    f.segment();
    f.text(text_);
    f.requiredSoFar();
  }
  Object* clone() override { return newFromCString(mm(), view()); }
  bool equals(const Object*) const override;
  bool equals(std::string_view text) const { return view() == text; }
  uint32_t hash() const override { return hashOf(view()); }
  int compareTo(const Object*) const override;
  void print() const override;

  const char* getCString() const { return text_.c_str(); }
  size_t getLength() const { return text_.size(); }
  std::string_view view() const { return {text_.data(), text_.size()}; }
  std::string str() const { return std::string(view()); }

  bool hasChar(int c) const { return c == 0 || view().find(char(c)) != std::string_view::npos; }
  int indexOf(std::string_view text, size_t from = 0) const { return int(view().find(text, from)); }  // -1: not there
  int lastIndexOf(std::string_view text) const;  // of matches that don't overlap, from the left
  String* substring(size_t start, size_t end = std::string_view::npos) const;  // up to, not including, end
  String* replace(std::string_view from, std::string_view to) const;
  ArrayList* tokenize(std::string_view separator) const;  // empty pieces are left out; "" gives one empty String

  Integer* toInteger() const;  // of the number that the text begins with; null when there is none
  Float* toFloat() const;

  static uint32_t hashOf(std::string_view);

 protected:
  PoolText text_;
};

// Empty for anything but a String.
inline std::string textOf(const Object* object) {
  const auto* text = dynamic_cast<const String*>(object);
  return text ? text->str() : std::string();
}

// Text that grows.
class StringBuffer : public Class<StringBuffer, String> {
 public:
  static constexpr ClassInfo kClass{typeCode("strb"), "StringBuffer", "StrBuff"};
  static StringBuffer* newBuffer(MemoryManager* mm, size_t capacity) {
    StringBuffer* buffer = make(mm);
    buffer->text_.reserve(capacity);
    return buffer;
  }
  void fields(Fields& f) override {
    String::fields(f);
    f.segment();
  }
  void append(std::string_view text) { text_.append(text); }
  void append(const String* text) { text_.append(text->view()); }
  void append(int number) { text_.append(std::to_string(number)); }
  String* toString() const { return newFromCString(mm(), view()); }
};

}  // namespace quarlo_base
