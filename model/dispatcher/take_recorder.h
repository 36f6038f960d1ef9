#pragma once
#include <map>
#include <tuple>

#include "model/media/files/k_audio_file.h"
#include "model/media/files/k_midi_file.h"
#include "model/runtime/kalei_domain.h"

namespace quarlo_event {
class RecordCommand;
}

namespace quarlo_model {

using quarlo_event::RecordCommand;

// Writes what is recorded, while it is played. A port has room for two seconds, and other work with files takes longer:
// so this is a domain of its own, on its own thread, and opening or saving a project never leaves a hole in a take.
class TakeRecorder final : public KaleiDomain {
 public:
  static constexpr ClassInfo kClass{typeCode("trec"), "TakeRecorder", "TakeRecorder"};
  const ClassInfo& classInfo() const override { return kClass; }
  explicit TakeRecorder(MemoryManager&, const UserPrefs&);
  ~TakeRecorder() override;  // open takes are finished: what was played is in the file

  void pass();
  void handleEvent(Event*) override;

 private:
  struct Take {
    Ref<KAudioFile> audio;
    Ref<KMidiFile> midi;
    std::string project;
    unsigned number = 0;
    bool failed = false;  // the user was told
  };
  // A stack's audio and MIDI have one name, and so may two stacks.
  using TakeKey = std::tuple<bool, unsigned, unsigned, unsigned, std::string>;
  static TakeKey keyOf(const RecordCommand*);
  void startAudioRecording(RecordCommand*);
  void startMidiRecording(RecordCommand*);
  Ref<KAudioFile> newAudioFile(const std::string& project, const String& recName, unsigned take);
  int writeAudio(Take&, const String& recName, const MediaBufferAudio&);
  void recordBuffer(RecordCommand*);
  void stopRecording(RecordCommand*);
  void close(Take&, double endBeat);
  bool checkDiskFreeSpace(const RecordCommand*, const char* complaint);
  void couldNotMake(const char* kind, const std::string& path, int error);

  std::map<TakeKey, Take> takes_;
  double sampleRate_;
};

}  // namespace quarlo_model
