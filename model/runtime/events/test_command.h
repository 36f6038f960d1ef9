#pragma once
#include "model/runtime/events/standard.h"

namespace quarlo_event {

// The least that a command can be: one number. To a stream it is a plain Command.
class TestCommand : public Class<TestCommand, Command> {
 public:
  static constexpr ClassInfo kClass{Command::kClass.typeCode, "TestCommand", "TestCommand"};
  static TestCommand* newTestCommand(MemoryManager* mm, unsigned value) {
    TestCommand* command = make(mm);
    command->value = value;
    return command;
  }
  Command* getUndoCommand() override { return nullptr; }
  void print() const override { quarlo_base::print("TestCommand[%u]\n", value); }

  unsigned value = 0;
};

}  // namespace quarlo_event
