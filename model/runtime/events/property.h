#pragma once
#include "model/runtime/events/standard.h"

namespace quarlo_event {

enum : unsigned {
  kPropertyChanged = 3001,
  kSubscribeToProperty = 3002,
  kGetProperty = 3003,
  kSetProperty = 3004,
  // Learning, and forgetting, what a parameter, an event or a preset answers to.
  kMidiLearnForParam = 3005,
  kMidiUnlearnForParam = 3006,
  kMidiLearnForEvent = 3007,
  kMidiUnlearnForEvent = 3008,
  kMidiLearnForPreset = 3009,
  kOscLearnForParam = 3011,
  kOscUnlearnForParam = 3012,
};

// Asks for a numbered property of an entity, or sets it. `arg` names an element of the property where it has several.
class PropertyCommand : public Class<PropertyCommand, Command> {
 public:
  static constexpr ClassInfo kClass{typeCode("proc"), "PropertyCommand", "PropCmd"};
  static PropertyCommand* newPropertyCmd(MemoryManager* mm, unsigned eventType, entityId source, entityId target,
                                         unsigned propertyId, Object* arg = nullptr, Object* value = nullptr) {
    PropertyCommand* command = make(mm);
    command->address(source, target, eventType);
    command->propertyId = propertyId;
    command->arg_ = arg;
    command->value_ = value;
    return command;
  }
  static PropertyCommand* newGetPropertyCmd(MemoryManager* mm, entityId source, entityId target, unsigned propertyId,
                                            Object* arg = nullptr) {
    return newPropertyCmd(mm, kGetProperty, source, target, propertyId, arg);
  }
  static PropertyCommand* newSetPropertyCmd(MemoryManager* mm, entityId source, entityId target, unsigned propertyId,
                                            Object* arg, Object* value) {
    return newPropertyCmd(mm, kSetProperty, source, target, propertyId, arg, value);
  }
  // One of the learn and unlearn commands: `id` is that of the parameter or event, or the preset's number.
  static PropertyCommand* newLearnCmd(MemoryManager* mm, unsigned eventType, entityId source, entityId target,
                                      unsigned id, int index = 0);

  void fields(Fields& f) override {
    Command::fields(f);
    f.segment();
    f.u32(propertyId);
    f.ref(arg_);
    f.ref(value_);
    f.s32(index_);
    f.requiredSoFar();
  }

  Object* getArg() const { return arg_; }
  void setArg(Object* arg) { arg_ = arg; }
  Object* getValue() const { return value_; }
  void setValue(Object* value) { value_ = value; }
  int getIndex() const { return index_; }
  void setIndex(int index) { index_ = index; }

  uint32_t propertyId = 0;

 private:
  int32_t index_ = 0;
  Ref<Object> arg_, value_;
};

// A property's value: the answer to a get, and the news for subscribers.
class PropertyChangedMessage : public Class<PropertyChangedMessage, Message> {
 public:
  static constexpr ClassInfo kClass{typeCode("pcm "), "PropertyChangedMessage", "ParamChgCmd"};
  static PropertyChangedMessage* newMsg(MemoryManager* mm, entityId source, entityId target, unsigned propertyId,
                                        Object* arg, Object* value) {
    PropertyChangedMessage* message = make(mm);
    message->address(source, target, kPropertyChanged);
    message->propertyId = propertyId;
    message->arg = arg;
    message->value = value;
    return message;
  }
  void fields(Fields& f) override {
    Message::fields(f);
    f.segment();
    f.u32(propertyId);
    f.ref(value);
    f.ref(arg);
    f.s32(index_);
    f.requiredSoFar();
  }
  Object* clone() override {
    PropertyChangedMessage* clone = copy();
    clone->refNum_ = 0;
    return clone;
  }
  uint32_t hash() const override { return eventHashFor(int(eventType_), int(propertyId), 0); }

  int getIndex() const { return index_; }
  void setIndex(int index) { index_ = index; }

  uint32_t propertyId = 0;
  Ref<Object> arg, value;

 private:
  int32_t index_ = 0;
};

}  // namespace quarlo_event
