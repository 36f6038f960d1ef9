/*
 * Turns events into bytes by way of `track_` and writes them to a stdio stream at once.
 * `track_.bytes` is just a staging area that each flush empties, while the track's length, last
 * tick and sounding notes live on in `track_` from event to event. `openForWrite` comes first,
 * because the header must precede the events and the length is later patched at a fixed place in
 * it. `endTrackForNow` closes the track provisionally, and `updateTrackSizeAndClose` does so for
 * good.
 */
#include "model/media/files/k_midi_file.h"

#include <cerrno>

#include "model/media/media_buffer.h"
#include "model/media/midi/clip.h"
#include "model/runtime/events/midi_event.h"

namespace quarlo_model {

KMidiFile* KMidiFile::newMidiFile(MemoryManager* mm, String* path, unsigned ticksPerQuarter, double originBeat) {
  KMidiFile* file = make(mm);
  file->pathName_ = path;
  file->track_ = MidiTrackBytes(ticksPerQuarter, originBeat);
  return file;
}

int KMidiFile::openForWrite() {
  stream_.reset(pathName_ ? std::fopen(pathName_->getCString(), "w+") : nullptr);
  debug("KMidiFile.open, file: %p errno: %d\n", static_cast<void*>(stream_.get()), stream_ ? 0 : errno);
  if (!stream_) return 1;
  track_.addHeader();
  flush();
  return 0;
}

// The bytes are dropped even when no stream is open, so they don't pile up in memory.
void KMidiFile::flush() {
  if (stream_) std::fwrite(track_.bytes.data(), 1, track_.bytes.size(), stream_.get());
  track_.bytes.clear();
}

unsigned KMidiFile::writeMidiEvent(MidiEvent* event, double beat) {
  uint8_t bytes[1024];
  const unsigned count = event->writeMidiToBuffer(bytes, true);
  // Strings of MIDI bytes need a length in the file, which `addRaw` writes; a channel message has
  // none.
  if (event->getEventType() == kMidiString) {
    track_.addRaw(beat, {bytes, count});
  } else {
    track_.addMessage(beat, {bytes, count});
  }
  flush();
  return count;
}

int KMidiFile::write(const MediaBuffer& buffer) {
  for (unsigned i = 0; i < buffer.getNumActiveElements(); ++i) {
    if (MidiEvent* chain = buffer.midi()[i]) write(chain);
  }
  return stream_ && std::ferror(stream_.get()) ? 1 : 0;
}

int KMidiFile::write(MidiEvent* chain) {
  for (MidiEvent* event = chain; event; event = event->getNextEvent()) writeMidiEvent(event, event->getBeatTime());
  endTrackForNow();
  return stream_ && std::ferror(stream_.get()) ? 1 : 0;
}

// An item is a single event or a list of events, which then share its beat. The end of the track
// isn't written here, so the file is whole only after a later `write` or
// `updateTrackSizeAndClose`.
void KMidiFile::writeClip(const MidiClip& clip) {
  double beat = 0;
  for (size_t i = 0; Object* item = clip.read(i, beat); ++i) {
    if (auto* event = dynamic_cast<MidiEvent*>(item)) writeMidiEvent(event, beat);
    const auto* chord = dynamic_cast<const ArrayList*>(item);
    for (size_t k = 0; chord && k < chord->size(); ++k) {
      if (auto* event = chord->get<MidiEvent>(k)) writeMidiEvent(event, beat);
    }
  }
}

// Writes the end of the track and its length, then goes back: the next event takes the place of the end.
void KMidiFile::endTrackForNow() {
  if (!stream_) return;
  // The end goes into a copy, so that `track_` doesn't count its 4 bytes and the next event can
  // follow. The earlier bytes are flushed by now, so the copy holds nothing but the end.
  MidiTrackBytes whole = track_;
  whole.addEnd();
  const uint32_t length = whole.length();
  // Most significant byte first, as MIDI files want it: a length of 300 becomes 0, 0, 1, 44.
  const uint8_t size[] = {uint8_t(length >> 24), uint8_t(length >> 16), uint8_t(length >> 8), uint8_t(length)};
  std::FILE* file = stream_.get();
  std::fwrite(whole.bytes.data(), 1, whole.bytes.size(), file);
  std::fseek(file, MidiTrackBytes::kLengthOffset, SEEK_SET);
  std::fwrite(size, 1, sizeof size, file);
  std::fflush(file);
  std::fseek(file, -long(MidiTrackBytes::kEndSize), SEEK_END);
}

int KMidiFile::updateTrackSizeAndClose(double endBeat) {
  if (!stream_) return 1;
  // Notes that still sound are ended first, and flushed before the end of the track is written, or
  // they would be missing from the file.
  track_.addNoteOffs(endBeat);
  flush();
  endTrackForNow();
  const bool failed = std::ferror(stream_.get());  // fclose doesn't report what an earlier write lost
  return close() || failed ? 1 : 0;
}

// `release` gives up the pointer before `fclose`, so the deleter can't close it again. A second
// call finds no stream and answers 0, which lets `deInit` call this at any time.
int KMidiFile::close() { return stream_ ? std::fclose(stream_.release()) : 0; }

}  // namespace quarlo_model
