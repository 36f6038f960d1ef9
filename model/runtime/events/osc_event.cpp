/*
 * Builds OSC events and works out once, on creation, whether the address asks something of the
 * system itself. The newOscEvent overloads all end in newEvent, which stores the address and
 * numbers, has them parsed, then adds the caller's own argument behind those the address gave. The
 * setters don't parse again, so a later change of address or number leaves the subtype and
 * arguments as they were. writeToBuffer and print turn an event into text.
 */
#include "model/runtime/events/osc_event.h"

#include <cstdio>

#include "model/runtime/base/values.h"
#include "model/runtime/events/midi_event.h"
#include "model/runtime/primitive/param_value_array.h"

namespace quarlo_event {

using quarlo_base::Float;
using quarlo_base::Integer;

OscEvent* OscEvent::newEvent(MemoryManager* mm, String* address, float value1, float value2, ArgFormat format,
                             Object* argument) {
  OscEvent* event = make(mm);
  event->eventType_ = kOscEvent;
  event->address_ = address;
  event->number1_ = value1;
  event->number2_ = value2;
  // Needs address_ and number1_ in place, as it reads both.
  event->parseAddressComponents();
  // Set after the parse, so the caller's format replaces the kFromAddress that a recognised
  // address leaves.
  event->argFormat_ = format;
  if (argument) event->addArgument(argument);
  return event;
}

OscEvent* OscEvent::newOscEvent(MemoryManager* mm, const char* address, float value) {
  return newOscEvent(mm, String::newFromCString(mm, address), value);
}
OscEvent* OscEvent::newOscEvent(MemoryManager* mm, const char* address, const char* text) {
  // With 0 as the first number the address is never parsed as a control, so the text is argument
  // 0. The MIDI and value list overloads work the same way.
  return newEvent(mm, String::newFromCString(mm, address), 0, 0, kText, String::newFromCString(mm, text));
}
OscEvent* OscEvent::newOscEvent(MemoryManager* mm, String* address, float value) {
  return newEvent(mm, address, value, 0, kOneNumber, nullptr);
}
OscEvent* OscEvent::newOscEvent(MemoryManager* mm, String* address, float value1, float value2) {
  return newEvent(mm, address, value1, value2, kTwoNumbers, nullptr);
}
OscEvent* OscEvent::newOscEvent(MemoryManager* mm, String* address, MidiEvent* event) {
  return newEvent(mm, address, 0, 0, kMidi, event);
}
OscEvent* OscEvent::newOscEvent(MemoryManager* mm, String* address, quarlo_model::ParamValueArray* values) {
  return newEvent(mm, address, 0, 0, kNumbers, values);
}

void OscEvent::fields(Fields& f) {
  Event::fields(f);
  f.segment();
  f.ref(address_);
  f.f32(number1_);
  f.f32(number2_);
  f.ref(arguments_);
  f.u32(portNum_);
  f.u32(subType_);
  f.requiredSoFar();
}

void OscEvent::writeToBuffer(std::span<char> buffer) const {
  const char* address = address_ ? address_->getCString() : "";
  // Without a list getArgument gives null, the cast stays null, and the number is written instead.
  if (const auto* text = dynamic_cast<const String*>(getArgument(0))) {
    std::snprintf(buffer.data(), buffer.size(), "%s %s", address, text->getCString());
  } else {
    std::snprintf(buffer.data(), buffer.size(), "%s %f", address, double(number1_));
  }
}

void OscEvent::addArgument(Object* argument) {
  // The list is made on first use, so an event that carries only numbers has none.
  if (!arguments_) arguments_ = ArrayList::newArray(mm());
  arguments_->add(argument);
}

void OscEvent::parseAddressComponents() {
  subType_ = kNoControl;
  // Written as a negation so that NaN is turned away too, along with 0 and negative numbers.
  if (!address_ || !(number1_ > 0)) return;
  const bool param = address_->view().starts_with("/Quarlo/SetParam");
  if (!param && !address_->view().starts_with("/Quarlo/SetPreset")) return;
  // Holds until the parse succeeds: each early return below leaves this subtype, with no arguments
  // added.
  subType_ = kNotUnderstood;
  debug("OscEvent.parseAddr PARSE FOR: %s: %s %f\n", param ? "SetParam" : "SetPreset", address_->getCString(),
        double(number1_));

  // "/Quarlo/SetParam/Synth/12/0" gives five parts: Synth at 2, the id 12 at 3, the index 0 at 4.
  const ArrayList* parts = address_->tokenize("/");
  const auto part = [&](size_t index) { return parts->get<String>(index); };
  const auto numberAt = [&](size_t index) { return part(index) ? part(index)->toInteger() : nullptr; };
  String* name = part(2);
  Integer* number = numberAt(3);
  if (param) {
    Integer* index = numberAt(4);
    // With five parts the event's number is the value. With six, as in ".../12/0/0.75", the value
    // is 0.75 from the address and the number only marks the press. Any other count gives null and
    // is refused below.
    Float* value = parts->size() == 5   ? Float::newFloat(mm(), number1_)
                   : parts->size() == 6 ? part(5)->toFloat()
                                        : nullptr;
    if (!number || !index || !value) return;
    subType_ = kSetParameter;
    // Readers find these by position, so the order must stay. The casts give the list one element
    // type.
    for (Object* argument : {static_cast<Object*>(name), static_cast<Object*>(number), static_cast<Object*>(index),
                             static_cast<Object*>(value)})
      addArgument(argument);
    debug("OscEvent.parseAddr GOT SET PARAM: %s %d %d %f\n", name->getCString(), number->getIntValue(),
          index->getIntValue(), double(value->getFloatValue()));
  } else {
    if (parts->size() != 4 || !number) return;
    subType_ = kSelectPreset;
    addArgument(name);
    addArgument(number);
    debug("OscEvent.parseAddr GOT SET PRESET: %s %d\n", name->getCString(), number->getIntValue());
  }
  argFormat_ = kFromAddress;
}

void OscEvent::print() const {
  const char* address = address_ ? address_->getCString() : "";
  // Null for other formats, and also when argument 0 is no MidiEvent; then only the address is
  // printed.
  const auto* midi = argFormat_ == kMidi ? dynamic_cast<const MidiEvent*>(getArgument(0)) : nullptr;
  if (argFormat_ == kOneNumber) {
    quarlo_base::print("OscEvent %s %f\n", address, double(number1_));
  } else if (argFormat_ == kTwoNumbers) {
    quarlo_base::print("OscEvent %s %f %f\n", address, double(number1_), double(number2_));
  } else if (midi) {
    quarlo_base::print("OscEvent %s MIDI: %u %f %f\n", address, midi->getData1(), double(midi->getData2()),
                       double(midi->getData3()));
  } else {
    quarlo_base::print("OscEvent %s\n", address);
  }
}

}  // namespace quarlo_event
