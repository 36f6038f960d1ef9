/*
 * Turns record commands into audio and MIDI files. A start opens a file and enters a take under a
 * key made from the command. Data commands find the take by the same key, and their buffers are
 * written and sent back to the source. A stop writes its own buffer, if it has one, closes the
 * file and drops the take. So the commands of one take must agree in source, name and kind. Events
 * are handled in pass(), and once more in the destructor.
 */
#include "model/dispatcher/take_recorder.h"

#include <cerrno>

#include "model/engine/app_engine.h"
#include "model/media/media_buffer.h"
#include "model/rack/document/kalei_file.h"
#include "model/runtime/events/record_command.h"

namespace quarlo_model {

using namespace quarlo_event;
using quarlo_base::DomainScope;

namespace {
// Relies on the order of the event numbers: those for audio lie below kMidiRecordStart, those for
// MIDI from there on.
bool isMidi(const RecordCommand* command) { return command->getEventType() >= kMidiRecordStart; }
const KaleiFile* projectOf(MemoryManager* mm, const RecordCommand* command) {
  return KaleiFile::newFile(mm, command->getSessionPath() ? command->getSessionPath()->view() : "");
}
}  // namespace

// The rate from the preferences serves until kEngineContextChanged brings the engine's own.
TakeRecorder::TakeRecorder(MemoryManager& memory, const UserPrefs& prefs)
    : KaleiDomain(memory, quarlo_base::kTakeRecorderDomain), sampleRate_(prefs.audioSampleRate) {
  // Entered before the preferences are cloned, so that the copy is made in this domain and not in
  // the caller's.
  const DomainScope scope(*this);
  setUserPrefs(cloneOf(&prefs));
}

// Waiting events go first, since they may hold the last buffers or a stop. Takes that are still
// open then had no stop, so there is no end beat to give and 0 is passed. The files are let go
// while the scope still holds.
TakeRecorder::~TakeRecorder() {
  const DomainScope scope(*this);
  handleAllEvents();
  for (auto& [key, take] : takes_) close(take, 0);
  takes_.clear();
}

void TakeRecorder::pass() {
  const DomainScope scope(*this);
  handleAllEvents();
  finishPass();
  getCurrMemoryManager()->service();
}

// The record cases count on their event types coming with a RecordCommand. The two others check
// both the message and its value, and do nothing if either is of another class.
void TakeRecorder::handleEvent(Event* event) {
  auto* command = dynamic_cast<RecordCommand*>(event);
  auto* message = dynamic_cast<StandardMessage*>(event);
  switch (event->getEventType()) {
    case kAudioRecordStart:
      return startAudioRecording(command);
    case kMidiRecordStart:
      return startMidiRecording(command);
    case kAudioRecordData:
    case kMidiRecordData:
      return recordBuffer(command);
    case kAudioRecordStop:
    case kMidiRecordStop:
      return stopRecording(command);
    case kPrefsUpdated:
      if (auto* prefs = message ? dynamic_cast<UserPrefs*>(message->getValue()) : nullptr) setUserPrefs(prefs);
      return;
    case kEngineContextChanged:
      // Counts for files made from now on: an open one was created with the rate of its time.
      if (const auto* context = message ? dynamic_cast<EngineContext*>(message->getValue()) : nullptr)
        sampleRate_ = context->sampleRate;
      return;
    default:
      KaleiDomain::handleEvent(event);
  }
}

// The take number is left out, so data and stops are matched without it. The command must have a
// name.
TakeRecorder::TakeKey TakeRecorder::keyOf(const RecordCommand* command) {
  const entityId owner = command->getSourceEid();
  return {isMidi(command), owner.scope, owner.type, owner.id, command->getRecName()->str()};
}

// False means that the user has been told, so callers just return. Exactly one gigabyte, 2 to the
// power of 30 bytes, is still enough.
bool TakeRecorder::checkDiskFreeSpace(const RecordCommand* command, const char* complaint) {
  constexpr uint64_t kGigabyte = 1073741824;
  if (projectOf(mm(), command)->freeDiskSpaceInBytes() >= kGigabyte) return true;
  userError("%s", complaint);
  return false;
}

void TakeRecorder::couldNotMake(const char* kind, const std::string& path, int code) {
  error("Dispatcher.startRecording, error creating file: %d path: %s\n", code, path.c_str());
  userError("Kaleidorum could not make the %s file: %s, the error code was: %d\n", kind, path.c_str(), code);
}

// The take is entered only when its file exists. After a failed start the buffers that follow find
// no take, but still go back to their port. Project and number are kept for writeAudio, which may
// need a further file.
void TakeRecorder::startAudioRecording(RecordCommand* command) {
  if (!checkDiskFreeSpace(command, "Free disk space is < 1GB, cannot record audio!\n")) return;
  const std::string project = textOf(command->getSessionPath());
  if (const auto file = newAudioFile(project, *command->getRecName(), command->getTakeNumber()))
    takes_[keyOf(command)] = {file, {}, project, command->getTakeNumber()};
}

// Null: the user knows why.
Ref<KAudioFile> TakeRecorder::newAudioFile(const std::string& projectPath, const String& recName, unsigned take) {
  const UserPrefs& prefs = *getUserPrefs();
  const KaleiFile* project = KaleiFile::newFile(mm(), projectPath);
  const auto type = KAudioFileType(prefs.audioRecordFormat);
  const std::string folder = project->basicGetAudioRecordingPath(),
                    name = project->getAudioRecFileName(recName.view(), take, type);  // makes the folder, if it can
  KAudioFile* file = KAudioFile::newAudioFile(mm(), String::newFromCString(mm(), folder));
  int failure = file->createNew(String::newFromCString(mm(), folder), String::newFromCString(mm(), name), type, 2,
                                unsigned(prefs.audioRecordDepth), sampleRate_);
  // Runs only if createNew returned 0, so the code that is reported belongs to the first step that
  // failed.
  if (!failure) failure = file->setFormat();
  if (!failure) return file;
  couldNotMake("audio", folder + "/" + name, failure);
  return {};
}

// What a file has no room for, after some hours, goes on in the next one, without a gap.
int TakeRecorder::writeAudio(Take& take, const String& recName, const MediaBufferAudio& audio) {
  // The files have two channels. With a mono buffer the right one is channel 0 again.
  const unsigned frames = audio.getWriteIndex(), right = audio.getNumChannels() > 1 ? 1 : 0;
  // Counts by the file's position before and after, so what a failed write still got into the file
  // is not written twice. If 200 of 512 frames fit, done becomes 200, and the next call writes the
  // other 312 from there.
  const auto writeFrom = [&](unsigned& done) {
    int64_t before = 0, after = 0;
    take.audio->getCurrFrame(before);
    const float* channels[2] = {audio.channel(0) + done, audio.channel(right) + done};
    const int failure = take.audio->write(frames - done, channels);
    take.audio->getCurrFrame(after);
    done += unsigned(after - before);
    return failure;
  };
  unsigned done = 0;
  const int failure = writeFrom(done);
  // Only a full file leads to a new one. Once the take has failed, no more files are begun for it.
  if (failure != EFBIG || take.failed) return failure;
  // Made before the old file is closed: if it can't be made, the take keeps the file it has.
  const Ref<KAudioFile> next = newAudioFile(take.project, recName, take.number);
  if (!next) return failure;
  take.audio->close();
  take.audio = next;
  // This result replaces the EFBIG, so a change of files that works is not reported as an error.
  return writeFrom(done);
}

// The beat time of the command is where the file starts. The take gets no project, as only audio
// goes on in a further file.
void TakeRecorder::startMidiRecording(RecordCommand* command) {
  if (!checkDiskFreeSpace(command, "Free disk space is < 1GB, cannot record midi!\n")) return;
  const std::string path =
      projectOf(mm(), command)->getMidiRecPathName(command->getRecName()->view(), command->getTakeNumber());
  KMidiFile* file = KMidiFile::newMidiFile(mm(), String::newFromCString(mm(), path), KMidiFile::kTicksPerBeat,
                                           command->getBeatTime());
  if (const int failure = file->openForWrite()) return couldNotMake("midi", path, failure);
  takes_[keyOf(command)] = {{}, file, {}};
}

// The buffer goes back whatever becomes of its content: its port has no others. By the backdoor, since the engine hears
// nothing else while a project is being saved.
void TakeRecorder::recordBuffer(RecordCommand* command) {
  // The command gives the buffer up here, and the Ref holds it until the answer does. A stop may
  // come without one, and then there is nothing to write or return.
  const Ref<Object> taken = command->takeMediaBuffer();
  auto* buffer = dynamic_cast<MediaBuffer*>(taken.get());
  if (!buffer) return;
  const auto found = takes_.find(keyOf(command));
  if (found == takes_.end()) {
    error("Dispatcher.stopRecording, missing rec file: %s\n", command->getRecName()->getCString());
  } else {
    Take& take = found->second;
    int failure = 0;
    if (const auto* audio = dynamic_cast<MediaBufferAudio*>(buffer); audio && take.audio) {
      failure = writeAudio(take, *command->getRecName(), *audio);
    } else if (take.midi) {
      failure = take.midi->write(*buffer);
    }
    // The first failure of a take is reported and marks it. Later buffers are still tried, but
    // their failures stay silent.
    if (failure && !std::exchange(take.failed, true)) {
      error("Dispatcher.recBuffer, write error: %d\n", failure);
      userError("Kaleidorum could not save %s file: %s, the error code was: %d\n", take.midi ? "a midi" : "an audio",
                command->getRecName()->getCString(), failure);
    }
  }
  auto* back = RecordCommand::newRecordCommand(mm(), getEntityId(), command->getSourceEid(),
                                               isMidi(command) ? kMidiRecordBufferBack : kAudioRecordBufferBack,
                                               command->getPortId(), cloneOf(command->getRecName()), buffer);
  sendBackdoorEvent(back, command->getSourceEid().domain);
}

// The stop's own buffer has to be written before the file is closed.
void TakeRecorder::stopRecording(RecordCommand* command) {
  recordBuffer(command);
  const auto found = takes_.find(keyOf(command));
  if (found == takes_.end()) return;
  close(found->second, command->getBeatTime());
  takes_.erase(found);
}

// The end beat matters to MIDI alone. A failure is logged, but not shown to the user.
void TakeRecorder::close(Take& take, double endBeat) {
  const int failure = take.audio ? take.audio->close() : take.midi ? take.midi->updateTrackSizeAndClose(endBeat) : 0;
  if (failure) error("Dispatcher.recBuffer, write error: %d\n", failure);
}

}  // namespace quarlo_model
