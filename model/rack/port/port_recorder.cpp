/*
 * Copies a port's audio or MIDI, pass by pass, into buffers of fixed size and sends each full one
 * in a command to the take recorder's domain. The buffers go round: nextBuffer() takes one from
 * free_, append() fills it as current_, send() gives it away and recycleBuffer() puts it back. A
 * take opens with a start command and ends with a stop command that carries the last, partly
 * filled buffer.
 */
#include "model/rack/port/port_recorder.h"

#include <algorithm>
#include <cmath>

#include "model/rack/module/port_meta.h"
#include "model/runtime/base/domain.h"
#include "model/runtime/events/midi_event.h"
#include "model/runtime/events/record_command.h"

namespace quarlo_model {

PortRecorder* PortRecorder::newPortRecorder(MemoryManager* mm, const PortMeta& port, const String* name,
                                            entityId owner) {
  PortRecorder* recorder = make(mm);
  recorder->portType_ = port.portType;
  recorder->portId_ = port.portId;
  recorder->numChannels_ = port.numChannels;
  recorder->name_ = String::newFromCString(mm, name->view());
  recorder->owner_ = owner;
  recorder->free_.reserve(kNumBuffers);
  return recorder;
}

void PortRecorder::fields(Fields& f) {
  f.own(name_);
  f.own(current_);
  for (auto& buffer : free_) f.own(buffer);
}

// The callers check numMade_ against kNumBuffers first. It counts the buffers that are travelling
// as well as the free ones.
void PortRecorder::makeBuffer() {
  ++numMade_;
  free_.push_back(portType_ == kAudioPort ? MediaBufferAudio::newBuffer(mm(), kBufferSize, numChannels_)
                                          : MediaBuffer::newBuffer(mm(), kMidiPort, 8, kBufferSize));
}

Ref<MediaBuffer> PortRecorder::nextBuffer() {
  if (free_.empty() && numMade_ < kNumBuffers) makeBuffer();
  if (free_.empty()) return {};
  Ref<MediaBuffer> buffer = std::move(free_.back());
  free_.pop_back();
  return buffer;
}

// The name and the path are cloned: what an event holds goes away with it.
void PortRecorder::send(Step step, Ref<MediaBuffer> buffer, const String* sessionPath, unsigned take, double beat) {
  // Rows follow the order of Step, columns are audio and MIDI: kStop on a MIDI port picks row 1,
  // column 1, kMidiRecordStop.
  constexpr unsigned kTypes[][2] = {
      {kAudioRecordStart, kMidiRecordStart}, {kAudioRecordStop, kMidiRecordStop}, {kAudioRecordData, kMidiRecordData}};
  RecordCommand* command = RecordCommand::newRecordCommand(
      mm(), owner_, quarlo_primitive::domainEntity(quarlo_base::kTakeRecorderDomain),
      kTypes[step][portType_ == kMidiPort], portId_, String::newFromCString(mm(), name_->view()), buffer);
  if (sessionPath) command->setSessionPath(String::newFromCString(mm(), sessionPath->view()));
  command->setTakeNumber(take);
  command->setBeatTime(beat);
  buffer = nullptr;
  if (Domain* domain = getDomain()) domain->sendCommand(command);
}

void PortRecorder::startRecording(const String* sessionPath, unsigned take, double beat) {
  if (!sessionPath || recording_) return;
  recording_ = true;
  songBeat_.reset();
  jumped_ = 0;
  current_ = nextBuffer();
  send(kStart, {}, sessionPath, take, beat);
}

void PortRecorder::stopRecording(double beat) {
  if (!std::exchange(recording_, false)) return;
  // jumped_ changes only in append(), which sets songBeat_ in the same round, so there is a value
  // to read here.
  if (jumped_ != 0) beat = *songBeat_ + jumped_;  // `beat` may be from before a jump of just now
  send(kStop, std::move(current_), nullptr, 0, beat);
  current_ = nullptr;
}

// Notes lie in a take as they were played, one after the other, also where the song jumps. A clock that follows another
// program runs ahead and back while it corrects itself: that is no jump.
unsigned PortRecorder::append(const MediaBuffer& source, const RenderContext& context, unsigned first,
                              const double* beats) {
  // The write index is read before the copy: what comes from source frame first + i is then found
  // at from + i.
  const unsigned from = current_->getWriteIndex(), count = current_->copyFrom(source, context, first);
  if (portType_ != kMidiPort || !beats) return count;
  constexpr double kLeastJump = 1 / 16.0;
  // Beats per control frame: at tempo 120 and 1 ms a frame, 120 / 60000 * 1 = 0.002. The first
  // frame of a take has no predecessor, so expected equals beat and no jump is seen.
  const double step = std::min(context.tempo / 60000 * context.msPerControlFrame, kLeastJump);
  for (unsigned i = 0; i < count; ++i) {
    const double beat = beats[first + i], expected = songBeat_.value_or(beat - step) + step;
    // When a loop goes from beat 8 back to 4, expected is 8 and jumped_ grows by 4, so an event at
    // beat 4.5 lies at 8.5 in the take. A jump forward lowers jumped_.
    if (context.songJumps && std::abs(beat - expected) > kLeastJump) jumped_ += expected - beat;
    songBeat_ = beat;
    for (MidiEvent* event = current_->midi()[from + i]; event; event = event->getNextEvent())
      event->setBeatTime(event->getBeatTime() + jumped_);
  }
  return count;
}

void PortRecorder::record(const MediaBuffer& source, const RenderContext& context, const double* beats) {
  if (numMade_ < kNumBuffers) makeBuffer();  // one a pass, so that arming a track costs nothing noticeable
  if (!recording_) return;
  if (!current_) current_ = nextBuffer();
  if (!current_) return error("Port.postRender, out of rec buffers!\n");
  const unsigned taken = append(source, context, 0, beats);
  if (!current_->isFull()) return;
  send(kData, std::move(current_), nullptr, 0, 0);
  current_ = nextBuffer();
  // With 4000 of 4096 frames filled and a part of 256, the first append() takes 96; the other 160
  // go into the next buffer.
  if (current_ && taken < source.getNumActiveElements()) append(source, context, taken, beats);
}

void PortRecorder::recycleBuffer(MediaBuffer* buffer) {
  buffer->zeroBufferData();
  free_.push_back(buffer);
}

}  // namespace quarlo_model
