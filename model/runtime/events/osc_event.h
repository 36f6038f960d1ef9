#pragma once
#include "model/runtime/base/array_list.h"
#include "model/runtime/base/string.h"
#include "model/runtime/events/standard.h"

namespace quarlo_model {
class ParamValueArray;
}

namespace quarlo_event {

using quarlo_base::ArrayList;
using quarlo_base::String;
class MidiEvent;

constexpr unsigned kOscEvent = 4500;

// One OSC message: an address, and up to two numbers or a list of objects. Addresses of two forms control the system
// itself, when their first number is above 0: a press, not a release.
//   /Quarlo/SetParam/NAME/ID/INDEX          arguments: name, id, index, value (the first number)
//   /Quarlo/SetParam/NAME/ID/INDEX/VALUE
//   /Quarlo/SetPreset/NAME/NUMBER           arguments: name, number
class OscEvent : public quarlo_base::Class<OscEvent, quarlo_base::Event> {
 public:
  static constexpr ClassInfo kClass{typeCode("osce"), "OscEvent", "OscEvent"};
  enum ArgFormat : unsigned {
    kOneNumber = 1,
    kText = 2,  // and below: in the list of arguments, after what the address gave
    kTwoNumbers = 3,
    kNumbers = 4,  // a ParamValueArray
    kMidi = 5,     // a MidiEvent
    kFromAddress = 99,
  };
  enum SubType : unsigned { kNoControl = 0, kSetParameter = 1, kSelectPreset = 3, kNotUnderstood = 99 };

  static OscEvent* newOscEvent(MemoryManager*, const char* address, float value);
  static OscEvent* newOscEvent(MemoryManager*, const char* address, const char* text);
  static OscEvent* newOscEvent(MemoryManager*, String* address, float value);
  static OscEvent* newOscEvent(MemoryManager*, String* address, float value1, float value2);
  static OscEvent* newOscEvent(MemoryManager*, String* address, MidiEvent*);
  static OscEvent* newOscEvent(MemoryManager*, String* address, quarlo_model::ParamValueArray* values);

  void fields(Fields&) override;
  Object* clone() override { return copy(); }
  uint32_t hash() const override { return eventHashFor(int(eventType_), 0, address_ ? int(address_->hash()) : 0); }
  void print() const override;

  String* getAddress() const { return address_; }
  void setAddress(String* address) { address_ = address; }
  float getNumericArgument1() const { return number1_; }
  void setNumericArgument1(float v) { number1_ = v; }
  float getNumericArgument2() const { return number2_; }
  void setNumericArgument2(float v) { number2_ = v; }
  unsigned getNumArguments() const { return arguments_ ? unsigned(arguments_->size()) : 0; }
  Object* getArgument(unsigned index) const { return arguments_ ? arguments_->get(index) : nullptr; }
  void setArguments(ArrayList* arguments) { arguments_ = arguments; }
  void addArgument(Object*);
  unsigned getArgFormat() const { return argFormat_; }
  void setArgFormat(unsigned format) { argFormat_ = format; }
  unsigned getPortNum() const { return portNum_; }  // the UDP port it came from, or goes to
  void setPortNum(unsigned port) { portNum_ = port; }
  unsigned getSubType() const { return subType_; }  // what the address asks of the system
  void setSubType(unsigned type) { subType_ = type; }

  // The address and the first argument, a text or else the first number; cut to the buffer with its zero.
  void writeToBuffer(std::span<char>) const;

 private:
  static OscEvent* newEvent(MemoryManager*, String* address, float value1, float value2, ArgFormat, Object* argument);
  void parseAddressComponents();

  Ref<String> address_;
  uint32_t argFormat_ = 0;
  float number1_ = 0, number2_ = 0;
  Ref<ArrayList> arguments_;
  uint32_t portNum_ = 0;
  uint32_t subType_ = kNoControl;
};

}  // namespace quarlo_event
