/*
 * Defines the commands that ask for a change to a stack's presets and the messages that tell what
 * came of it. Each named factory fixes the event type and passes on to newPresetCmd or
 * newPresetMsg, which fill in the fields. Which of the numbers count depends on the event type, so
 * a receiver has to look at that first.
 */
#pragma once
#include "model/runtime/base/string.h"
#include "model/runtime/events/standard.h"

namespace quarlo_event {

using quarlo_base::String;

// kDeletePreset serves both ways: as the type of the command and of the message
// newPresetDeletedMsg makes.
enum : unsigned {
  kSnapshotPreset = 1106,
  kSetPreset = 1107,
  kPresetChanged = 1108,  // message only
  kDeletePreset = 1114,
  kDupPreset = 1115,
};

// What the stack editor asks of a stack's presets. Moving one is a ModelEditCommand.
class PresetCommand : public Class<PresetCommand, Command> {
 public:
  static constexpr ClassInfo kClass{typeCode("pstc"), "PresetCommand", "PresetCmd"};
  // The two numbers have the same type and the one to delete comes first, so a swap compiles
  // without complaint. The named factories below avoid that.
  static PresetCommand* newPresetCmd(MemoryManager* mm, unsigned eventType, entityId source, entityId target,
                                     unsigned deleteNum = 0, unsigned selectNum = 0) {
    PresetCommand* command = make(mm);
    command->address(source, target, eventType);
    command->deleteNum = deleteNum;
    command->selectNum = selectNum;
    return command;
  }
  static PresetCommand* newSnapshotPresetCmd(MemoryManager* mm, entityId source, entityId target) {
    return newPresetCmd(mm, kSnapshotPreset, source, target);
  }
  static PresetCommand* newSetPresetCmd(MemoryManager* mm, entityId source, entityId target, unsigned preset) {
    // The preset goes in selectNum, and deleteNum is 0: asking for preset 3 gives 0 and 3.
    return newPresetCmd(mm, kSetPreset, source, target, 0, preset);
  }
  static PresetCommand* newDeletePresetCmd(MemoryManager* mm, entityId source, entityId target, unsigned preset) {
    // Here the preset goes in deleteNum and selectNum stays 0.
    return newPresetCmd(mm, kDeletePreset, source, target, preset);
  }
  static PresetCommand* newDupPresetCmd(MemoryManager* mm, entityId source, entityId target) {
    // Names no preset, as with a snapshot: both numbers stay 0.
    return newPresetCmd(mm, kDupPreset, source, target);
  }
  void fields(Fields& f) override {
    Command::fields(f);
    f.segment();
    f.u32(deleteNum);
    f.u32(selectNum);
    f.requiredSoFar();
  }

  uint32_t deleteNum = 0, selectNum = 0;
};

// What became of a stack's preset.
class PresetMessage : public Class<PresetMessage, Message> {
 public:
  static constexpr ClassInfo kClass{typeCode("prsm"), "PresetMessage", "PresetMsg"};
  static PresetMessage* newPresetMsg(MemoryManager* mm, unsigned eventType, entityId source, entityId target,
                                     unsigned presetNum, String* presetName, int presetId, unsigned extra1,
                                     unsigned extra2) {
    PresetMessage* message = make(mm);
    message->address(source, target, eventType);
    message->presetNum = presetNum;
    message->presetName = presetName;
    message->presetId = presetId;
    message->extra1 = extra1;
    message->extra2 = extra2;
    return message;
  }
  static PresetMessage* newPresetChangedMsg(MemoryManager* mm, entityId source, entityId target, unsigned presetNum,
                                            String* presetName, int presetId, unsigned extra1, unsigned extra2) {
    return newPresetMsg(mm, kPresetChanged, source, target, presetNum, presetName, presetId, extra1, extra2);
  }
  // Two presets are involved: with 3 deleted and 2 now current, deletedPresetNum is 3 and
  // presetNum is 2. The message has no name and the id -1, so a reader must expect a null
  // presetName.
  static PresetMessage* newPresetDeletedMsg(MemoryManager* mm, entityId source, entityId target,
                                            unsigned deletedPresetNum, unsigned presetNum) {
    PresetMessage* message = newPresetMsg(mm, kDeletePreset, source, target, presetNum, nullptr, -1, 0, 0);
    message->deletedPresetNum = deletedPresetNum;
    return message;
  }
  void fields(Fields& f) override {
    Message::fields(f);
    f.segment();
    f.u32(presetNum);
    f.u32(extra1);
    f.u32(extra2);
    f.u32(deletedPresetNum);
    f.ref(presetName);
    f.requiredSoFar();
    // The id and the detail come after the requiredSoFar mark, unlike the fields above.
    f.s32(presetId);
    f.ref(presetDetail_);
  }
  Object* clone() override {
    PresetMessage* clone = copy();
    // The copy doesn't keep the original's reference number.
    clone->refNum_ = 0;
    return clone;
  }

  void setPresetName(String* name) { presetName = name; }
  Object* getPresetDetail() const { return presetDetail_; }  // a PresetDetail, where the sender gives one
  void setPresetDetail(Object* detail) { presetDetail_ = detail; }

  uint32_t deletedPresetNum = 0;
  uint32_t presetNum = 0;  // after a delete: the current one
  uint32_t extra1 = 0, extra2 = 0;
  Ref<String> presetName;
  // -1 stands for no id, as in a delete message.
  int32_t presetId = -1;

 private:
  Ref<Object> presetDetail_;
};

}  // namespace quarlo_event
