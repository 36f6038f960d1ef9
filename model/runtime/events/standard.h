#pragma once
#include "model/runtime/base/event.h"

namespace quarlo_event {

using quarlo_base::Class;
using quarlo_base::ClassInfo;
using quarlo_base::Command;
using quarlo_base::entityId;
using quarlo_base::Fields;
using quarlo_base::MemoryManager;
using quarlo_base::Message;
using quarlo_base::Object;
using quarlo_base::ParamValue;
using quarlo_base::Ref;
using quarlo_base::typeCode;

enum : unsigned {
  kLogLine = 100,      // + level, 101 to 108: a line of another domain's log
  kUserWarning = 106,  // to the user interface
  kUserError = 107,
  kLogText = 109,
  kProxyUndo = 1043,  // runs the undo of the command kept under the undoRefNum
  kProxyRedo = 1044,
  kProxyEdit = 1045,   // runs the command that is its value: what that overwrites can be undone by the undoRefNum
  kKeyPressed = 9008,  // the value is an Integer with the key code
  kRemoveNotificationsForEntity = 8514,
};

// Most traffic needs no class of its own: an event type and two objects say it all.
class StandardCommand : public Class<StandardCommand, Command> {
 public:
  static constexpr ClassInfo kClass{typeCode("stdc"), "StandardCommand", "PropCmd"};
  static StandardCommand* newStandardCmd(MemoryManager* mm, entityId source, entityId target, unsigned eventType,
                                         Object* arg = nullptr, Object* value = nullptr) {
    StandardCommand* command = make(mm);
    command->address(source, target, eventType);
    command->arg_ = arg;
    command->value_ = value;
    return command;
  }
  void fields(Fields& f) override {
    Command::fields(f);
    f.segment();
    f.ref(arg_);
    f.ref(value_);
    f.requiredSoFar();
  }
  Object* clone() override {
    StandardCommand* clone = copy();
    clone->refNum_ = 0;
    return clone;
  }
  Command* getUndoCommand() override;

  Object* getArg() const { return arg_; }
  void setArg(Object* arg) { arg_ = arg; }
  Object* getValue() const { return value_; }
  void setValue(Object* value) { value_ = value; }

 protected:
  Ref<Object> arg_, value_;
};

class StandardMessage : public Class<StandardMessage, Message> {
 public:
  static constexpr ClassInfo kClass{typeCode("stdm"), "StandardMessage", "StandardMsg"};
  static StandardMessage* newStandardMsg(MemoryManager* mm, unsigned eventType, entityId source, entityId target,
                                         Object* arg = nullptr, Object* value = nullptr) {
    StandardMessage* message = make(mm);
    message->address(source, target, eventType);
    message->arg_ = arg;
    message->value_ = value;
    return message;
  }
  void fields(Fields& f) override {
    Message::fields(f);
    f.segment();
    f.ref(arg_);
    f.ref(value_);
    f.requiredSoFar();
  }
  Object* clone() override {
    StandardMessage* clone = copy();
    clone->refNum_ = 0;
    return clone;
  }
  uint32_t hash() const override;  // tells key presses apart

  Object* getArg() const { return arg_; }
  void setArg(Object* arg) { arg_ = arg; }
  Object* getValue() const { return value_; }
  void setValue(Object* value) { value_ = value; }

 private:
  Ref<Object> arg_, value_;
};

}  // namespace quarlo_event
