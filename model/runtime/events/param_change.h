/*
 * Defines the command that acts on a module's parameter and the message that reports a parameter's
 * value. The command's factories all go through newParamChangeCmd, which fills in the address,
 * event type, parameter, index and value; the event type decides which of these mean something.
 * For a set to be undone, the old value must be stored with setPrevValue before getUndoCommand is
 * called, because the undo command is built from it. The message carries the same parameter, index
 * and value, under the type kParamChanged.
 */
#pragma once
#include "model/runtime/base/held_value.h"
#include "model/runtime/events/standard.h"

namespace quarlo_event {

// getUndoCommand handles kSetParam, kAddPortRef and kRemovePortRef itself and leaves the others to
// the base class. A new type that changes something needs a case there if it is to be undone here.
enum : unsigned {
  kSetParam = 2001,
  kSubscribeToParam = 2002,
  kParamChanged = 2003,
  kAddPortRef = 2004,
  kRemovePortRef = 2005,
  kGetParam = 2006,
  kGetPortRef = 2007,
  kCopyParamToAllPresets = 2009,
  kCopyAllParamsToAllPresets = 2010,
  kClearPortRef = 2011,
  kCopyRoutingsToAllPresets = 2013,
  kCopyAllWithRoutings = 2014,
  kSetDefaultValue = 2015,
  kSetAllParamsToDefault = 2016,
  // Automation tracks of a module; the first two name a parameter and its index.
  kDeleteRtaTrack = 7018,
  kToggleRtaTrack = 7019,
  kToggleAllRtaTracks = 7026,
};

// Reads or writes one parameter of a module. `index` is the element where a parameter has several values.
class ParamChangeCommand : public Class<ParamChangeCommand, Command> {
 public:
  static constexpr ClassInfo kClass{typeCode("pccm"), "ParamChangeCommand", "ParamChgCmd"};
  // Leaves prevValue_ and presetNum_ at their defaults; a caller that needs them sets them
  // afterwards.
  static ParamChangeCommand* newParamChangeCmd(MemoryManager* mm, unsigned eventType, entityId source, entityId target,
                                               unsigned paramId, unsigned index, ParamValue value, int64_t refNum) {
    ParamChangeCommand* command = make(mm);
    command->address(source, target, eventType, refNum);
    command->paramId = paramId;
    command->index = index;
    command->value = value;
    return command;
  }
  static ParamChangeCommand* newSetParamCmd(MemoryManager* mm, entityId source, entityId target, unsigned paramId,
                                            unsigned index, ParamValue value, int64_t refNum) {
    return newParamChangeCmd(mm, kSetParam, source, target, paramId, index, value, refNum);
  }
  static ParamChangeCommand* newGetParamCmd(MemoryManager* mm, entityId source, entityId target, unsigned paramId,
                                            unsigned index, int64_t refNum) {
    // The 0 only fills the value's place: a get asks for a value and brings none.
    return newParamChangeCmd(mm, kGetParam, source, target, paramId, index, 0, refNum);
  }
  static ParamChangeCommand* newAddPortRefCmd(MemoryManager* mm, entityId source, entityId target, unsigned paramId,
                                              ParamValue port, int64_t refNum = 0) {
    // The port travels in the value, and the index is fixed at 0. Removing and clearing use the
    // same layout.
    return newParamChangeCmd(mm, kAddPortRef, source, target, paramId, 0, port, refNum);
  }
  static ParamChangeCommand* newRemovePortRefCmd(MemoryManager* mm, entityId source, entityId target, unsigned paramId,
                                                 ParamValue port, int64_t refNum = 0) {
    return newParamChangeCmd(mm, kRemovePortRef, source, target, paramId, 0, port, refNum);
  }
  static ParamChangeCommand* newClearPortRefCmd(MemoryManager* mm, entityId source, entityId target, unsigned paramId,
                                                ParamValue port, int64_t refNum = 0) {
    return newParamChangeCmd(mm, kClearPortRef, source, target, paramId, 0, port, refNum);
  }
  static ParamChangeCommand* newGetPortRefCmd(MemoryManager* mm, entityId source, entityId target, unsigned paramId,
                                              int64_t refNum = 0) {
    // Neither index nor value is used by this request, so both are 0.
    return newParamChangeCmd(mm, kGetPortRef, source, target, paramId, 0, 0, refNum);
  }
  static ParamChangeCommand* newCopyParamToAllPresetsCmd(MemoryManager* mm, entityId source, entityId target,
                                                         unsigned paramId, unsigned index, int64_t refNum = 0) {
    // Names the parameter and its element but no value. newSetDefaultValueCmd does the same.
    return newParamChangeCmd(mm, kCopyParamToAllPresets, source, target, paramId, index, 0, refNum);
  }
  static ParamChangeCommand* newSetDefaultValueCmd(MemoryManager* mm, entityId source, entityId target,
                                                   unsigned paramId, unsigned index, int64_t refNum = 0) {
    return newParamChangeCmd(mm, kSetDefaultValue, source, target, paramId, index, 0, refNum);
  }

  void fields(Fields& f) override {
    Command::fields(f);
    f.segment();
    f.u32(paramId);
    f.u32(index);
    f.value(value);
    f.value(prevValue_);
    f.requiredSoFar();
    // Comes after the requiredSoFar mark, unlike the fields above it, so keep it below that call.
    f.s32(presetNum_);
  }
  Object* clone() override;
  quarlo_base::String* getUndoDescription() override;
  Command* getUndoCommand() override;

  using Command::setPrevValue;
  // The using line above keeps the base class's other overloads visible, which this override would
  // otherwise hide.
  void setPrevValue(ParamValue v) override { prevValue_ = v; }
  ParamValue getPrevValue() const { return prevValue_; }
  int getPresetNum() const { return presetNum_; }
  void setPresetNum(int number) { presetNum_ = number; }

  // Public and plain, so they can be changed after creation; clone and the undo command read them
  // as they are at that moment.
  uint32_t paramId = 0, index = 0;
  quarlo_base::HeldValue value;

 private:
  quarlo_base::HeldValue prevValue_;  // for the undo command
  int32_t presetNum_ = -1;            // -1: the current preset
};

// One parameter's value: news for subscribers, and the answer to a get.
class ParamChangedMessage : public Class<ParamChangedMessage, Message> {
 public:
  static constexpr ClassInfo kClass{typeCode("prcm"), "ParamChangedMessage", "PrmChgMsg"};
  // Takes no reference number, unlike the command factories.
  static ParamChangedMessage* newMsg(MemoryManager* mm, entityId source, entityId target, unsigned paramId,
                                     unsigned index, ParamValue value) {
    ParamChangedMessage* message = make(mm);
    message->address(source, target, kParamChanged);
    message->paramId = paramId;
    message->index = index;
    message->value = value;
    return message;
  }
  void fields(Fields& f) override {
    Message::fields(f);
    f.segment();
    f.u32(paramId);
    f.u32(index);
    f.value(value);
    f.requiredSoFar();
  }
  Object* clone() override {
    ParamChangedMessage* clone = copy();
    // A copy doesn't keep the reference number of the message it was made from.
    clone->refNum_ = 0;
    return clone;
  }
  // The value is left out, so two messages for parameter 12, index 0, hash alike whether they
  // carry 0.25 or 0.75. The index is in, so elements of one parameter differ in what is hashed.
  uint32_t hash() const override { return eventHashFor(int(eventType_), int(paramId), int(index)); }

  uint32_t paramId = 0, index = 0;
  quarlo_base::HeldValue value;
};

}  // namespace quarlo_event
