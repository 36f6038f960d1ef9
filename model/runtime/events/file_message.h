#pragma once
#include "model/runtime/base/string.h"
#include "model/runtime/events/standard.h"

namespace quarlo_event {

using quarlo_base::String;

enum : unsigned { kFileWillBeSaved = 1016, kFileWasSaved = 1017, kFileWasLoaded = 1018 };

// Which hosted units may be asked for their state. While the engine stands still, perhaps in one of them, whoever asks
// that one hangs as well.
enum class AskUnits { kAll, kAllButTheRendering, kNone };

// Tells a project, a stack or a module what happens to its file, so that audio files and hosted units can follow. It is
// handed straight to the entity, which passes it down to its children.
class FileMessage : public Class<FileMessage, Message> {
 public:
  static constexpr ClassInfo kClass{typeCode("film"), "FileMessage", "PresetMsg"};
  static FileMessage* newFileMsg(MemoryManager* mm, unsigned eventType, entityId source, entityId target) {
    FileMessage* message = make(mm);
    message->address(source, target, eventType);
    return message;
  }
  void fields(Fields& f) override {
    Message::fields(f);
    f.segment();
    f.ref(kaleiFile_);
    f.requiredSoFar();
    if (f.reading()) return;  // paths are for the process that uses the file
    f.ref(pathName_);
    f.ref(prevPathName_);
  }
  Object* clone() override {
    FileMessage* clone = newFileMsg(mm(), eventType_, source_, target_);
    clone->kaleiFile_ = cloneOf(kaleiFile_);
    return clone;
  }

  Object* getKaleiFile() const { return kaleiFile_; }  // a KaleiFile
  void setKaleiFile(Object* file) { kaleiFile_ = file; }
  bool getCopyAudioFiles() const { return copyAudioFiles_; }  // next to the saved file
  void setCopyAudioFiles(bool copy) { copyAudioFiles_ = copy; }
  String* getPathName() const { return pathName_; }  // null: a plug-in's state, or a project that has no file yet
  void setPathName(String* path) { pathName_ = path; }
  String* getPrevPathName() const { return prevPathName_; }  // of the project, before "save as"
  void setPrevPathName(String* path) { prevPathName_ = path; }
  // After a crash: where the kept project was unpacked, with what else its archive held. It takes the place of the one
  // that getKaleiFile() names. Null: the project was opened as usual.
  Object* getRecoveredFile() const { return recoveredFile_; }  // a KaleiFile
  void setRecoveredFile(Object* file) { recoveredFile_ = file; }
  // What modules write into the media folder of the message's KaleiFile goes into the auto-save's archive.
  bool isAutosave() const { return autosave_; }
  void setAutosave(bool autosave) { autosave_ = autosave; }
  AskUnits getAskUnits() const { return askUnits_; }
  void setAskUnits(AskUnits which) { askUnits_ = which; }
  bool isExport() const { return export_; }  // a copy is written for elsewhere
  void setExport(bool isExport) { export_ = isExport; }
  // The system's error, from a module that could not write what belongs to the file: then that is not saved either.
  int getFailure() const { return failure_; }
  void setFailure(int failure) { failure_ = failure; }
  // What a module has changed in itself for kFileWillBeSaved, it changes back when kFileWasSaved comes: the open
  // project goes on with its own files.
  bool isUndone() const { return export_ || failure_; }
  // What belongs to the file and could not be had: the user hears of it once, however much it is.
  void addMissing(std::string_view name) {
    if (!numMissing_++) firstMissing_ = name;
  }
  std::string getMissing() const {  // "": nothing
    if (!numMissing_) return "";
    return firstMissing_ + (numMissing_ > 1 ? " and " + std::to_string(numMissing_ - 1) + " more" : "");
  }

 private:
  Ref<Object> kaleiFile_, recoveredFile_;
  Ref<String> pathName_, prevPathName_;
  bool copyAudioFiles_ = false, autosave_ = false, export_ = false;
  AskUnits askUnits_ = AskUnits::kAll;
  int failure_ = 0;
  std::string firstMissing_;
  unsigned numMissing_ = 0;
};

}  // namespace quarlo_event
