/*
 * Wraps numbers, a colour and a bare pointer as objects, each made by a static factory that takes
 * the memory manager. The three number classes share one pattern: fields() carries the value to or
 * from a stream, clone() goes back through the factory, and equals() and compareTo() accept only
 * the very same class. A null or foreign object is never equal, yet compares as 0, so compareTo()
 * gives no order among mixed classes.
 */
#pragma once
#include "model/runtime/base/class.h"

namespace quarlo_base {

// Numbers and colours as objects: keys and values of the collections, property values, arguments of events.
class Integer : public Class<Integer, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("int "), "Integer", "Int"};
  static Integer* newInteger(MemoryManager* mm, int value) { return newInteger(mm, kAutoreleased, value); }
  // The shorter overload makes an autoreleased object; here the caller chooses how it is retained.
  static Integer* newInteger(MemoryManager* mm, RetainType retain, int value) {
    Integer* integer = make(mm, retain);
    integer->value_ = value;
    return integer;
  }
  void fields(Fields& f) override {
    f.segment();
    f.s32(value_);
    f.requiredSoFar();
  }
  Object* clone() override { return newInteger(mm(), value_); }
  bool equals(const Object* other) const override { return isInteger(other) && valueOf(other) == value_; }
  uint32_t hash() const override { return uint32_t(value_); }
  int compareTo(const Object* other) const override {
    // Compared rather than subtracted, since a difference of two distant values could overflow. 3
    // against 5 gives -1.
    return !isInteger(other) || valueOf(other) == value_ ? 0 : value_ < valueOf(other) ? -1 : 1;
  }
  void print() const override { quarlo_base::print("Integer[%d]", value_); }

  int getIntValue() const { return value_; }
  // hash() and compareTo() follow the value, so it must not change while the object is a key in a
  // collection.
  void setIntValue(int value) { value_ = value; }

 private:
  // Must hold before valueOf() is called, which takes an Integer for granted. An object of a
  // subclass would not pass.
  static bool isInteger(const Object* o) { return o && &o->classInfo() == &kClass; }
  static int valueOf(const Object* o) { return as<const Integer>(o)->value_; }
  int32_t value_ = 0;
};

// The number of an Integer. An argument of an event may be anything, or missing.
inline int integerOr(const Object* object, int otherwise) {
  // Null and objects of other classes both fail the cast: with a Float and `otherwise` 7 the
  // answer is 7.
  const auto* integer = dynamic_cast<const Integer*>(object);
  return integer ? integer->getIntValue() : otherwise;
}

class Float : public Class<Float, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("flot"), "Float", "Float"};
  static Float* newFloat(MemoryManager* mm, float value) {
    Float* number = make(mm);
    number->value_ = value;
    return number;
  }
  void fields(Fields& f) override {
    f.segment();
    f.f32(value_);
    f.requiredSoFar();
  }
  Object* clone() override { return newFloat(mm(), value_); }
  bool equals(const Object* other) const override;  // a value that is not a number equals every Float
  // Counts in thousandths, so 1.5 gives 1500; the clamp is there because a plain cast of a float
  // too large for an int is undefined.
  uint32_t hash() const override { return uint32_t(quarlo_primitive::clampToInt(value_ * 1000.f)); }
  int compareTo(const Object* other) const override;
  void print() const override { quarlo_base::print("Float[%f]", double(value_)); }

  float getFloatValue() const { return value_; }
  void setFloatValue(float value) { value_ = value; }

 private:
  float value_ = 0;
};

class Long : public Class<Long, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("long"), "Long", "Long"};
  static Long* newLong(MemoryManager* mm, int64_t value) {
    Long* number = make(mm);
    number->value_ = value;
    return number;
  }
  void fields(Fields& f) override {
    f.segment();
    f.s64(value_);
    f.requiredSoFar();
  }
  Object* clone() override { return newLong(mm(), value_); }
  bool equals(const Object* other) const override {
    return other && &other->classInfo() == &kClass && as<const Long>(other)->value_ == value_;
  }
  // Keeps the low 32 bits: 1 and 4294967297 hash alike, and equals(), which compares all 64, tells
  // them apart.
  uint32_t hash() const override { return uint32_t(value_); }
  int compareTo(const Object* other) const override;
  void print() const override { quarlo_base::print("Long[%ld]", long(value_)); }

  int64_t getLongValue() const { return value_; }
  void setLongValue(int64_t value) { value_ = value; }

 private:
  int64_t value_ = 0;
};

// Components from 0 to 1; opaque white at first.
class Color : public Class<Color, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("clr "), "Color", "Clr"};
  static Color* newColor(MemoryManager* mm, float red = 1, float green = 1, float blue = 1, float alpha = 1) {
    Color* color = make(mm);
    color->red = red;
    color->green = green;
    color->blue = blue;
    color->alpha = alpha;
    return color;
  }
  void fields(Fields& f) override {
    f.segment();
    // The same calls read and write, so the order of the components is part of the stream's
    // format.
    f.f32(red);
    f.f32(green);
    f.f32(blue);
    f.f32(alpha);
    f.requiredSoFar();
  }
  Object* clone() override { return copy(); }
  void print() const override;

  float red = 1, green = 1, blue = 1, alpha = 1;
};

// An object that it neither counts nor frees, on its way through events of one process. Never streamed.
class PointerWrapper : public Class<PointerWrapper, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("ptrw"), "PointerWrapper", "PointerWrapper"};
  static PointerWrapper* newWrapper(MemoryManager* mm, Object* pointer) {
    PointerWrapper* wrapper = make(mm);
    // Whoever sends the wrapper must keep the object alive until the receiver is done with it.
    wrapper->pointer_ = pointer;
    return wrapper;
  }
  Object* getPointer() const { return pointer_; }
  void setPointer(Object* pointer) { pointer_ = pointer; }
  uint64_t getLength() const { return length_; }
  void setLength(uint64_t length) { length_ = length; }

 private:
  Object* pointer_ = nullptr;
  uint64_t length_ = 0;
};

}  // namespace quarlo_base
