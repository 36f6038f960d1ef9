/*
 * Carries one control movement as a command: three words, a value and flags, all filled in by one
 * factory call. The previous value is separate and stays at its default until setPrevValue() is
 * called.
 */
#pragma once
#include "model/runtime/base/held_value.h"
#include "model/runtime/events/standard.h"

namespace quarlo_event {

// A movement of a control, decoded by its dispatch, on its way to the managers. What the three words say depends on the
// event type.
class RemoteParamCommand : public Class<RemoteParamCommand, Command> {
 public:
  static constexpr ClassInfo kClass{typeCode("rmpc"), "RemoteParamCommand", "ParamChgCmd"};
  static RemoteParamCommand* newSetParamCmd(MemoryManager* mm, unsigned eventType, entityId source, entityId target,
                                            uint32_t firstWord, uint32_t secondWord, uint32_t thirdWord,
                                            ParamValue value, uint32_t flags = 0) {
    RemoteParamCommand* command = make(mm);
    command->address(source, target, eventType);
    command->firstWord = firstWord;
    command->secondWord = secondWord;
    command->thirdWord = thirdWord;
    command->value = value;
    command->flags = flags;
    return command;
  }
  // The order of these calls is the layout, with the base class first; moving one changes how
  // stored commands are read.
  void fields(Fields& f) override {
    Command::fields(f);
    f.segment();
    f.u32(firstWord);
    f.u32(secondWord);
    f.u32(thirdWord);
    f.value(value);
    f.value(prevValue_);
    f.u32(flags);
  }
  Object* clone() override {
    RemoteParamCommand* clone = copy();
    // The copy takes over every member, so the reference number must be cleared or two commands
    // would share it.
    clone->refNum_ = 0;
    return clone;
  }

  using Command::setPrevValue;
  // The using line keeps Command's other overloads visible, which this override would otherwise
  // hide.
  void setPrevValue(ParamValue value) override { prevValue_ = value; }
  ParamValue getPrevValue() const { return prevValue_; }

  uint32_t firstWord = 0, secondWord = 0, thirdWord = 0, flags = 0;
  quarlo_base::HeldValue value;

 private:
  quarlo_base::HeldValue prevValue_;
};

}  // namespace quarlo_event
