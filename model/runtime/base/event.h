#pragma once
#include "model/runtime/base/class.h"
#include "model/runtime/primitive/entity_id.h"
#include "model/runtime/primitive/param_value.h"

namespace quarlo_base {

using quarlo_primitive::entityId;
using quarlo_primitive::ParamValue;

class String;

// Everything that one domain asks of another, or reports to it, travels as an event. What you put into an event you
// give away: clone it first, or drop your own reference.
class Event : public Class<Event, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("Evnt"), "Event", "Evnt"};
  void fields(Fields& f) override {
    f.segment();
    f.u32(eventType_);
    f.requiredSoFar();
  }
  uint32_t hash() const override { return eventHashFor(int(eventType_), 0, 0); }
  void print() const override { quarlo_base::print("%s[eventType: %u]\n", classInfo().name, eventType_); }

  unsigned getEventType() const { return eventType_; }
  void setEventType(unsigned type) { eventType_ = type; }
  virtual bool isCommand() const { return false; }
  virtual bool isMessage() const { return false; }
  virtual entityId getTargetEid() const { return {}; }

  // The key under which subscriptions are filed. Each event class chooses what stands for subType and index.
  static constexpr uint32_t eventHashFor(int eventType, int subType, int index) {
    return uint32_t(eventType) * 100000u + uint32_t(subType) * 1000u + uint32_t(index);
  }

  // For the one queue that holds the event on its way to another domain.
  Event* nextInQueue = nullptr;
  bool queued = false;

 protected:
  Event() = default;
  Event(const Event& other) : Class(other), eventType_(other.eventType_) {}  // a copy is in no queue
  friend Class;

  uint32_t eventType_ = 0;
};

// A request. Replies and undo refer to it by its refNum.
class Command : public Class<Command, Event> {
 public:
  static constexpr ClassInfo kClass{typeCode("cmd "), "Command", "Cmd"};
  static Command* newCmd(MemoryManager* mm, entityId source, entityId target, unsigned eventType, int64_t refNum) {
    Command* command = make(mm);
    command->address(source, target, eventType, refNum);
    return command;
  }
  void address(entityId source, entityId target, unsigned eventType, int64_t refNum = 0) {
    source_ = source;
    target_ = target;
    eventType_ = eventType;
    refNum_ = refNum;
  }
  void fields(Fields& f) override {
    Event::fields(f);
    f.segment();
    f.eid(source_);
    f.eid(target_);
    f.s64(refNum_);
    f.s64(undoRefNum_);
    f.requiredSoFar();
  }

  bool isCommand() const override { return true; }
  entityId getTargetEid() const override { return target_; }
  void setTargetEid(entityId e) { target_ = e; }
  entityId getSourceEid() const { return source_; }
  void setSourceEid(entityId e) { source_ = e; }
  int64_t getRefNum() const { return refNum_; }
  void setRefNum(int64_t n) { refNum_ = n; }
  int64_t getUndoRefNum() const { return undoRefNum_; }  // of the command that this one undoes
  void setUndoRefNum(int64_t n) { undoRefNum_ = n; }

  // Undoable commands name their step, keep the value that they replace, and make the command that reverts them.
  virtual String* getUndoDescription();
  virtual Command* getUndoCommand();
  virtual void setPrevValue(ParamValue);
  virtual void setPrevValue(Object*);

 protected:
  entityId source_, target_;
  int64_t refNum_ = 0, undoRefNum_ = 0;
};

// A report: the answer to a command (then with its refNum), or news for a subscriber, who each get a clone.
class Message : public Class<Message, Event> {
 public:
  static constexpr ClassInfo kClass{typeCode("msg "), "Message", "Msg"};
  static Message* newMsg(MemoryManager* mm, entityId source, entityId target, unsigned eventType, int64_t refNum) {
    Message* message = make(mm);
    message->address(source, target, eventType, refNum);
    return message;
  }
  void address(entityId source, entityId target, unsigned eventType, int64_t refNum = 0) {
    source_ = source;
    target_ = target;
    eventType_ = eventType;
    refNum_ = refNum;
  }
  void fields(Fields& f) override {
    Event::fields(f);
    f.segment();
    f.eid(source_);
    f.eid(target_);
    f.s64(refNum_);
    f.requiredSoFar();
  }
  Object* clone() override { return copy(); }

  bool isMessage() const override { return true; }
  entityId getTargetEid() const override { return target_; }
  void setTargetEid(entityId e) { target_ = e; }
  entityId getSourceEid() const { return source_; }
  void setSourceEid(entityId e) { source_ = e; }
  int64_t getRefNum() const { return refNum_; }
  void setRefNum(int64_t n) { refNum_ = n; }

 protected:
  entityId source_, target_;
  int64_t refNum_ = 0;
};

}  // namespace quarlo_base
