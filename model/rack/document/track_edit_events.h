#pragma once
#include "model/runtime/events/standard.h"

namespace quarlo_event {

enum : unsigned {
  kInsertPresetClip = 6500,  // as a message: a clip that exists or was inserted
  kDeleteClip = 6501,
  kMoveClip = 6502,
  kClipIdAssigned = 6503,  // message only: what became of a clip that its sender had given a negative id
};

// What the tracks window asks of a stack's timeline. A clip's id is that of its block.
class TrackEditCommand : public Class<TrackEditCommand, Command> {
 public:
  static constexpr ClassInfo kClass{typeCode("tedc"), "TrackEditCommand", "TECmd"};
  static TrackEditCommand* newCmd(MemoryManager* mm, unsigned eventType, entityId source, entityId target, int clipId,
                                  int presetId = 0, double startBeat = 0, double endBeat = 0) {
    TrackEditCommand* command = make(mm);
    command->address(source, target, eventType);
    command->clipId = clipId;
    command->presetId = presetId;
    command->startBeat = startBeat;
    command->endBeat = endBeat;
    return command;
  }
  static TrackEditCommand* newInsertPresetClipCmd(MemoryManager* mm, entityId source, entityId target, int clipId,
                                                  int presetId, double startBeat, double endBeat) {
    return newCmd(mm, kInsertPresetClip, source, target, clipId, presetId, startBeat, endBeat);
  }
  static TrackEditCommand* newMoveClipCmd(MemoryManager* mm, entityId source, entityId target, int clipId,
                                          double startBeat, double endBeat) {
    return newCmd(mm, kMoveClip, source, target, clipId, 0, startBeat, endBeat);
  }
  static TrackEditCommand* newDeleteClipCmd(MemoryManager* mm, entityId source, entityId target, int clipId) {
    return newCmd(mm, kDeleteClip, source, target, clipId);
  }
  void fields(Fields& f) override {
    Command::fields(f);
    f.segment();
    f.s32(clipId);
    f.s32(presetId);
    f.f64(startBeat);
    f.f64(endBeat);
    f.u32(chaseFlag);
    f.requiredSoFar();
  }

  int32_t clipId = 0, presetId = 0;
  double startBeat = 0, endBeat = 0;
  uint32_t chaseFlag = 0;  // the edit is heard at once
};

class TrackEditedMessage : public Class<TrackEditedMessage, Message> {
 public:
  static constexpr ClassInfo kClass{typeCode("TEdM"), "TrackEditedMessage", "TEMsg"};
  static TrackEditedMessage* newMsg(MemoryManager* mm, unsigned eventType, int64_t refNum, entityId source,
                                    entityId target, int clipId, int presetId, double startBeat, double endBeat) {
    TrackEditedMessage* message = make(mm);
    message->address(source, target, eventType, refNum);
    message->clipId = clipId;
    message->presetId = presetId;
    message->startBeat = startBeat;
    message->endBeat = endBeat;
    return message;
  }
  void fields(Fields& f) override {
    Message::fields(f);
    f.segment();
    f.s32(clipId);
    f.s32(presetId);
    f.f64(startBeat);
    f.f64(endBeat);
    f.requiredSoFar();
  }
  Object* clone() override { return copy(); }
  void print() const override { quarlo_base::print("TrackEditedMessage[eventType: %u]\n", eventType_); }

  int32_t clipId = 0, presetId = 0;  // of kClipIdAssigned: the new id, the sender's id
  double startBeat = 0, endBeat = 0;
};

}  // namespace quarlo_event
