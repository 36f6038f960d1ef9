#pragma once
#include <cstdio>
#include <memory>

#include "model/media/files/midi_file_bytes.h"
#include "model/runtime/base/namespaces.h"
#include "model/runtime/base/string.h"

namespace quarlo_event {
class MidiEvent;
}

namespace quarlo_model {

class MediaBuffer;
class MidiClip;

// Writes a standard MIDI file of one track while its events arrive. The file is whole after each `write`, so a
// take survives whatever ends the program. Not for the render thread.
class KMidiFile : public Class<KMidiFile, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("midf"), "KMidiFile", "KMidiFile"};
  static constexpr unsigned kTicksPerBeat = 960;  // of the files that are written here
  // `originBeat`: what is beat 0 in the file.

  static KMidiFile* newMidiFile(MemoryManager* mm, String* path, unsigned ticksPerQuarter, double originBeat);

  void setPathName(String* path) { pathName_ = path; }  // for the next openForWrite()
  int openForWrite();                                // 0, or 1 when the file can't be made
  unsigned writeMidiEvent(MidiEvent*, double beat);  // answers its number of MIDI bytes
  int write(const MediaBuffer&);  // all events of a MIDI buffer, at their own beats; 1 once something is lost
  int write(MidiEvent* chain);
  void writeClip(const MidiClip&);
  int updateTrackSizeAndClose(double endBeat);  // 0, or 1 when something could not be written
  int close();

 protected:
  void deInit() override { close(); }

 private:
  struct CloseFile {
    void operator()(std::FILE* file) const { std::fclose(file); }
  };
  void flush();
  void endTrackForNow();

  Ref<String> pathName_;
  std::unique_ptr<std::FILE, CloseFile> stream_;
  MidiTrackBytes track_{kTicksPerBeat};
};

}  // namespace quarlo_model
