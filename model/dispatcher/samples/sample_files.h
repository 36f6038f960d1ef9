#pragma once
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "model/media/recordings/media_buffer_audio_ng.h"

namespace quarlo_model {

class SampleService;

// The sound files of modules with samples. What fails is told to the user here.
class SampleFiles {
 public:
  explicit SampleFiles(SampleService& service) : service_(service) {}

  // Temporary files for undo and those that the user keeps have a folder each, of a limited size. At the limit that
  // kind is switched off, until there are fewer files or the user sets another limit.
  bool saves(bool undo) const;
  // The path of the new file; "": there is none. Those for undo, and those of a loop, keep every bit.
  std::string writeMSampBufferToFile(int buffer, int start, int end, const MediaBufferAudio&, bool undo, bool isLoop,
                                     double sampleRate);

  struct Request {
    std::vector<std::string> paths;
    std::string project;                         // that "./" stands for
    bool recordable = false;                     // a MediaBufferAudioNg
    unsigned minimumLength = 0;                  // frames
    const MediaBufferAudio* appendTo = nullptr;  // its audio comes first
  };
  struct Zone {
    float start, end;  // percent
  };
  // One after the other into a new buffer; null: there is none. Zones: where each file lies.
  MediaBufferAudio* readAudioFilesForMSamp(const Request&, float& sampleRate, std::vector<Zone>& zones);

  // Null where the memory for samples would not do.
  MediaBufferAudio* newBuffer(uint64_t frames, unsigned channels, bool recordable);
  MediaBufferAudio* copyBufferSegment(const MediaBufferAudio&, float startPercent, float endPercent);

 private:
  struct Refusal {
    double limit, used;  // megabytes
  };
  double limitInMegabytes(bool undo) const;
  // Once, until such a file could be written: a loop tries it with every layer, and its player has no hand for dialogs.
  void complain(bool undo, const std::string& text);

  SampleService& service_;
  std::optional<Refusal> refusals_[2];
  std::string complaints_[2];
  std::set<std::string> given_;  // paths of recordings: undo may go by them after the user has emptied the folder
  bool hasTidied_ = false;
};

}  // namespace quarlo_model
