#pragma once
#include "model/runtime/base/string.h"
#include "model/runtime/events/standard.h"

namespace quarlo_event {

using quarlo_base::String;

enum : unsigned {  // to the take recorder, except where it sends an emptied buffer back
  kAudioRecordStart = 8005,
  kAudioRecordStop = 8006,
  kAudioRecordData = 8007,
  kAudioRecordBufferBack = 8008,
  kMidiRecordStart = 8010,
  kMidiRecordStop = 8011,
  kMidiRecordData = 8012,
  kMidiRecordBufferBack = 8013,
};

// One step of a recording, from a port on the render thread to the domain that writes the take to the disk.
class RecordCommand : public Class<RecordCommand, Command> {
 public:
  static constexpr ClassInfo kClass{typeCode("rccm"), "RecordCommand", "RecCmd"};
  static RecordCommand* newRecordCommand(MemoryManager* mm, entityId source, entityId target, unsigned eventType,
                                         unsigned portId, String* recName, Object* mediaBuffer) {
    RecordCommand* command = make(mm);
    command->address(source, target, eventType);
    command->portId_ = portId;
    command->recName_ = recName;
    command->mediaBuffer_ = mediaBuffer;
    return command;
  }
  void fields(Fields& f) override {
    Command::fields(f);
    f.segment();
    f.u32(portId_);
    f.ref(recName_);
    f.ref(sessionPath_);
    f.ref(mediaBuffer_);
    f.u32(takeNumber_);
    f.requiredSoFar();
  }
  Command* getUndoCommand() override { return nullptr; }

  unsigned getPortId() const { return portId_; }
  String* getRecName() const { return recName_; }
  void setRecName(String* name) { recName_ = name; }
  String* getSessionPath() const { return sessionPath_; }
  void setSessionPath(String* path) { sessionPath_ = path; }
  Object* getMediaBuffer() const { return mediaBuffer_; }  // a MediaBuffer with the data of one render pass
  void setMediaBuffer(Object* buffer) { mediaBuffer_ = buffer; }
  // For whoever passes it on: nobody else may hold it then, and the command itself can live on for a while.
  Ref<Object> takeMediaBuffer() { return std::move(mediaBuffer_); }
  double getBeatTime() const { return beatTime_; }  // where the recording started or stopped
  void setBeatTime(double beats) { beatTime_ = beats; }
  unsigned getTakeNumber() const { return takeNumber_; }
  void setTakeNumber(unsigned number) { takeNumber_ = number; }

 private:
  uint32_t portId_ = 0, takeNumber_ = 0;
  Ref<String> recName_, sessionPath_;
  Ref<Object> mediaBuffer_;
  double beatTime_ = 0;
};

}  // namespace quarlo_event
