// Where a buffer's audio comes from, and where it is kept: undo files, and files of the project.
#include <cerrno>

#include "model/media/files/kalei_file_utils.h"
#include "model/media/recordings/live_samples.h"
#include "model/media/recordings/recording_file.h"
#include "model/modules/samplers/live/multi_sampler.h"
#include "model/rack/document/kalei_file.h"
#include "model/runtime/events/file_message.h"
#include "model/runtime/kalei_domain.h"
#include "platform/files.h"
#include "platform/settings.h"
#include "platform/system.h"

namespace quarlo_module {

using namespace quarlo_event;

namespace {
// A double, so that the quotients below keep their fraction.
constexpr double kBytesInMegabyte = 1 << 20;

// Counts the room of the audio, not just its active part, and 0 for null. The product is a double
// from its first factor on, so large buffers don't overflow: 48000 frames in 2 channels are 384000
// bytes, about 0.37 MB.
double megabytesOf(const MediaBufferAudio* audio) {
  return audio ? double(audio->getRawNumElements()) * audio->getNumChannels() * sizeof(float) / kBytesInMegabyte : 0;
}

// Among the project's samples. A plug-in doesn't know where its host's project lies: all share a folder of the library,
// in which a name is never given again, as some state may still hold it.
RecordingFile fileForRecording(const FileMessage& message, const std::string& name, const std::string& lost) {
  // The path name of the message decides: without one there is no project to ask, and the folder
  // of the library is used.
  if (message.getPathName()) {
    const auto* project = as<KaleiFile>(message.getKaleiFile());
    return {.folder = project->getAudioSamplesPath(), .name = project->getAudioSampleFileName(name, lost)};
  }
  const std::string folder = KaleiFileUtils::getPathnameForPluginRecordings();
  // The time only goes down to the second, so two recordings may still get the same dated name.
  // Hence the search for a unique one in that folder.
  const std::string dated = platform::localTime("%Y-%m-%d-%H%M%S") + "-" + name;
  return {.folder = folder, .name = KaleiFile::getUniqueFileName(folder, dated)};
}
}  // namespace

// Requests carry the serial, since an index may have passed to another buffer by the time the
// answer comes. An answer whose serial isn't found is dropped by its handler.
std::optional<unsigned> MultiSampler::findBuffer(int serial) const {
  for (unsigned i = 0; i < numBuffers(); ++i)
    if (getBufferInfo(i)->serial == serial) return i;
  return {};
}

// The flag is set when stored files are asked for and cleared by the answer, also by one without
// audio. A buffer that waits for blank audio doesn't count here.
bool MultiSampler::awaitsSamples() const {
  for (unsigned i = 0; i < numBuffers(); ++i)
    if (getBufferInfo(i)->awaitsFiles) return true;
  return false;
}

// Requests ------------------------------------------------------------------------------------------------------------

void MultiSampler::createSampleBuffersForBuffer(unsigned index) {
  constexpr double kLongestRecordable = 1 << 27;  // frames; the sample memory has no more
  BufferInfo& buffer = *getBufferInfo(index);
  // The audio is already here, so only the sum of the memory has to be told again.
  if (buffer.audio) return notifyDispatcherOfSampleAllocationChange();
  if (buffer.bufferType == BufferInfo::kBlank)
    return createBlankAudioBuffer(index, buffer.lengthInSeconds, std::clamp(buffer.numChannels, 1u, 2u));
  if (buffer.bufferType != BufferInfo::kFromFiles) return;
  if (!buffer.fileNameList)
    return error("MSamp.createSampleBuffersForBuffer, bi: %u buffType: %u NO FILE LIST!\n", index, buffer.bufferType);
  // Set before the request goes out. audioFilesArrived clears it, whether or not the files could
  // be read.
  buffer.awaitsFiles = true;
  // A recordable buffer needs its full length even if its files are shorter: 10 seconds at 48000
  // Hz ask for 480000 frames. Zero asks for no least length, and also replaces a length that is
  // negative, not a number, or too long for the memory.
  const double room = buffer.isRecordable() ? buffer.lengthInSeconds * sampleRateOf(buffer) : 0;
  // The request gets a clone of the list, so that it doesn't share the one that the buffer goes on
  // using.
  haveAudioFileRead(index, kStoredBuffer, cloneOf(buffer.fileNameList),
                    room > 0 && room < kLongestRecordable ? unsigned(room) : 0);
}

// The copy of a module sees the samples of the original, which records on.
void MultiSampler::takeOwnCopyOfAudio(BufferInfo& buffer) {
  // The buffer must have audio when this is called. The local reference keeps the shared audio
  // alive during the copy, while the buffer itself has none until its own is complete.
  const Ref<MediaBufferAudioNg> seen = std::exchange(buffer.audio, nullptr);
  const unsigned room = seen->getRawNumElements(), channels = seen->getNumChannels();
  MediaBufferAudioNg* own = MediaBufferAudioNg::newBuffer(mm(), room, channels);
  // The new audio may have less room than was asked for. Nothing is copied then, and the buffer
  // stays without audio rather than with a part of it.
  if (own->getRawNumElements() >= room) {
    for (unsigned c = 0; c < channels; ++c) copyLiveSamples(seen->channel(c), room, own->channel(c));
    // The length comes from this buffer's own count of frames to save, not from the shared audio,
    // which may still be growing.
    own->setNumActiveElements(buffer.framesToSave);
    if (buffer.mayMultiply()) own->multiply = MediaBufferAudio::newBuffer(mm(), room / kMultiplyShare, channels, true);
    buffer.audio = own;
  }
  // Also done when the copy failed, so that the tape follows the buffer in either case.
  loadTape(buffer);
}

// Only asks for the memory. The audio comes later, through blankAudioArrived, which finds the
// buffer by its serial and reads the length and keepsFiles back from the same numbers.
void MultiSampler::createBlankAudioBuffer(unsigned index, double seconds, unsigned channels, bool keepsFiles) {
  const BufferInfo* buffer = getBufferInfo(index);
  if (!buffer || !engineContext_) return;
  const double frames = std::floor(engineContext_->sampleRate * seconds);
  // Written as a negation so that a length that is not a number is refused too, as well as one of
  // less than a frame.
  if (!(frames >= 1)) return;
  const int share = buffer->mayMultiply() ? kMultiplyShare : 0;
  // The multiply buffer takes one part in `share` on top. Ten seconds of stereo at 48000 Hz are
  // 3840000 bytes, about 3.66 MB; a share of 4 would add a quarter and make it 4.58 MB.
  const double megabytes = frames * channels * sizeof(float) / kBytesInMegabyte * (share ? 1 + 1.0 / share : 1);
  const float available = engineContext_->availableSampleMemMB;
  // The frames travel as an int, which sets the first limit. An available memory of 0 or less is
  // taken as unknown and doesn't stop the request.
  if (frames > INT32_MAX || (available > 0 && available < megabytes)) {
    return getDomain()->userError(
        "Velmora cannot allocate a %d second buffer as it would exceed the allowable maximum sample RAM (%d MB)",
        music::toWhole(seconds), int(engineContext_->totalSampleMemMB));
  }
  askDispatcher(kAllocNGSampleBuffer,
                numbers({buffer->serial, int(frames), int(channels), float(seconds), share, int(keepsFiles)}), nullptr);
}

// Common way for stored files, added files and undo states. The answer repeats these numbers, and
// audioFilesArrived uses them to tell the cases apart. Without a buffer or a list nothing is
// asked.
void MultiSampler::haveAudioFileRead(unsigned index, int action, ArrayList* paths, unsigned frames, bool isUndo) {
  const BufferInfo* buffer = getBufferInfo(index);
  if (!buffer || !paths) return;
  // Only these two actions hand over the present audio, to which the files are joined. For the
  // others the new audio replaces it.
  const bool appends = action == kAppendToBuffer || action == kAppendToBufferWithZones;
  haveAudioFilesRead(paths,
                     {.buffer = buffer->serial,
                      .loadAction = action,
                      .numFrames = int(frames),
                      .isUndo = isUndo,
                      .multiplyFraction = buffer->mayMultiply() ? kMultiplyShare : 0,
                      .forSampler = true},
                     appends ? buffer->audio.get() : nullptr);
}

// Needs audio, as the size of the multiply buffer follows from the room and channels of the main
// one. The two settings only decide whether to ask at all.
void MultiSampler::reallocLoopMultiplyBuffer(unsigned index) {
  const BufferInfo* buffer = getBufferInfo(index);
  if (!buffer || !buffer->audio || !buffer->intValue(kAllocMultBuffer) || !buffer->intValue(kMultBufferFraction))
    return;
  // The numbers stand in the same order as for a blank buffer. No length in seconds is needed
  // here, so its place holds 0.
  askDispatcher(kAllocLoopMultiplyBuffer,
                numbers({buffer->serial, int(buffer->audio->getRawNumElements()), int(buffer->audio->getNumChannels()),
                         0.f, kMultiplyShare}),
                nullptr);
}

// The request names a buffer by index. One without such a buffer, or whose buffer has no audio,
// ends here and is not passed on.
void MultiSampler::forwardWaveformRequest(Event* event) {
  const Payload request(event);
  auto* list = dynamic_cast<ArrayList*>(request.arg);
  const auto* where = list ? list->get<ParamValueArray>(kWaveNumbers) : nullptr;
  const BufferInfo* buffer = where ? getBufferInfo(unsigned(where->get(kSegmentBuffer).asInt())) : nullptr;
  if (!buffer || !buffer->audio) return;
  // The list is completed with the audio here, since the dispatcher is to draw the waveform
  // without asking the module for it.
  list->set(kWaveAudio, buffer->audio->clone());
  askDispatcher(event->getEventType(), list, request.value, request.sender);

  // While the dispatcher reads the model the request outlives this pass, and must share nothing with what travels on.
  const auto letGo = [](auto* carrier) {
    if (!carrier) return;
    carrier->setArg(nullptr);
    carrier->setValue(nullptr);
  };
  // The event is one of these two kinds or neither. A cast that doesn't fit gives null, which
  // letGo ignores. This has to follow askDispatcher, which still needs the argument and the value.
  letGo(dynamic_cast<StandardMessage*>(event));
  letGo(dynamic_cast<StandardCommand*>(event));
}

// Adds up all buffers anew instead of tracking differences, so a missed change can't leave a
// lasting error in the sum. Multiply buffers count as well.
void MultiSampler::notifyDispatcherOfSampleAllocationChange() {
  double megabytes = 0;
  for (unsigned i = 0; i < numBuffers(); ++i)
    if (const MediaBufferAudioNg* audio = getBufferInfo(i)->audio)
      megabytes += megabytesOf(audio) + megabytesOf(audio->multiply);
  askDispatcher(kUsedSampleRamMB, nullptr, Float::newFloat(mm(), float(megabytes)));
}

// Answers -------------------------------------------------------------------------------------------------------------

void MultiSampler::makeNewAudioBufferActive(unsigned index, MediaBufferAudioNg* audio) {
  // Shared last step of all ways in which audio arrives. The rate, the files and the history must
  // be set before, as the labels, the tempo and the undo state are told from here.
  BufferInfo& buffer = *getBufferInfo(index);
  buffer.audio = audio;
  buffer.numChannels = audio->getNumChannels();
  // Comes after the exchange, so that it counts the new audio. A later save writes this many
  // frames.
  buffer.framesToSave = buffer.frames();
  loadTape(buffer);
  if (buffer.looper) followHead(index);
  // The zones still refer to the sound of the old audio, and their bounds were worked out for its
  // length, so both are renewed.
  forEachZoneOf(index, [this](unsigned zone, ZoneInfo&) {
    updateSoundOfZone(zone);
    updateBoundsQuantFraction(zone);
  });
  notifyWaveformChanged(index, 0, buffer.frames());
  updateBufferLabels(index);
  updateSliceTempo(index);
  if (buffer.looper) followHistory(index);
  // Comes last, when the old audio no longer counts and the new one does.
  notifyDispatcherOfSampleAllocationChange();
}

// What was being recorded into the old audio still gets its file.
void MultiSampler::endRecording(unsigned index) {
  // To be called while the old audio is still in the buffer, as both callers do before they put in
  // the new one.
  if (!getBufferInfo(index)->looper || !headOf(index)) return;
  headOf(index)->stop();
  followHead(index);
}

void MultiSampler::blankAudioArrived(const Payload& answer) {
  const auto* request = dynamic_cast<ParamValueArray*>(answer.arg);
  auto* audio = dynamic_cast<MediaBufferAudioNg*>(answer.value);
  // The buffer may have been removed while the memory was being allocated. The audio is then let
  // go.
  const std::optional<unsigned> index = request ? findBuffer(request->get(kBlankBuffer).asInt()) : std::nullopt;
  if (!index || !audio) return;
  endRecording(*index);
  BufferInfo& buffer = *getBufferInfo(*index);
  // Set when the files of a project could not be read: the blank audio stands in for them and
  // their names stay. Otherwise the buffer is really new and forgets its name and files.
  buffer.lacksFiles = request->get(kBlankKeepsFiles).asInt();
  if (!buffer.lacksFiles) {
    buffer.fileName = nullptr;
    buffer.setFiles(nullptr);
  }
  buffer.lengthInSeconds = request->get(kBlankSeconds).asFloat();
  // Blank audio has no rate of its own and takes that of the engine, by which its frames were
  // counted.
  buffer.origSampleRate = float(preparedFor().sampleRate);
  buffer.history.replace(BufferInfo::History::Source::Nothing);
  makeNewAudioBufferActive(*index, audio);
}

void MultiSampler::audioFilesArrived(const Payload& answer) {
  const auto* arguments = dynamic_cast<ArrayList*>(answer.arg);
  const auto* request = arguments ? arguments->get<ParamValueArray>(kReadNumbers) : nullptr;
  ArrayList* paths = arguments ? arguments->get<ArrayList>(kReadPaths) : nullptr;
  auto* audio = dynamic_cast<MediaBufferAudioNg*>(answer.value);
  const std::optional<unsigned> index = request ? findBuffer(request->get(kReadBuffer).asInt()) : std::nullopt;
  if (!index || !paths) return;
  const float rate = request->get(kReadSampleRate).asFloat();  // that of the files
  // Undo states branch off before awaitsFiles is cleared, so that they don't end the wait for the
  // stored files of the same buffer.
  if (request->get(kReadIsUndo).asInt()) return undoAudioArrived(*index, audio, rate, paths->get<String>(0));
  BufferInfo& buffer = *getBufferInfo(*index);
  buffer.awaitsFiles = false;
  const int action = request->get(kReadAction).asInt();
  if (!audio) {  // the project keeps the names of its files, and the musician can record
    // Only for stored files that failed, and only while the buffer is empty. A failed attempt to
    // load or append other files leaves what is there untouched.
    if (action == kStoredBuffer && buffer.isRecordable() && !buffer.audio)
      createBlankAudioBuffer(*index, buffer.lengthInSeconds, std::clamp(buffer.numChannels, 1u, 2u), true);
    return;
  }

  endRecording(*index);
  refusesZonesOfFiles_ = false;
  // If the audio has gone since an append was asked for, the answer counts as a replacement.
  const bool appends = buffer.audio && (action == kAppendToBuffer || action == kAppendToBufferWithZones);
  // Joined audio still equals its list of files only if the old part came unchanged from files and
  // both parts have one rate. Otherwise the buffer counts as unsaved and gets a file of its own.
  const bool isSaved = !appends || (buffer.fileNameList && !buffer.isUnsaved() && rate == sampleRateOf(buffer));
  if (!appends) buffer.origSampleRate = rate;
  if (!appends && action != kStoredBuffer) buffer.topBeat = 0;
  // With a least length, the buffer keeps the seconds it was set to, as more can be recorded into
  // it. Otherwise the audio decides: 96000 frames at 48000 Hz make 2 seconds.
  if (!request->get(kReadLeastFrames).asInt())
    buffer.lengthInSeconds = audio->getNumActiveElements() / sampleRateOf(buffer);
  if (action != kStoredBuffer) {
    // The old list is copied before it grows, as others may hold it, such as a save that can still
    // go back to it.
    ArrayList* files = appends && buffer.fileNameList ? buffer.fileNameList->shallowCopy() : ArrayList::newArray(mm());
    files->addAll(paths);
    buffer.setFiles(files);
    setSessionChanged();
  }
  if (appends) {  // stretches are in percent, also those of the zones that are here
    // The buffer still has its old audio here, so this is old length over new. If 3 seconds grow
    // to 4, the share is 0.75, and a loop end of 100 percent becomes 75, the same place in the
    // sound.
    const float share = float(double(buffer.frames()) / audio->getNumActiveElements());
    forEachZoneOf(*index, [&](unsigned i, ZoneInfo& zone) {
      const music::ClipBounds bounds = zone.bounds();
      const bool playsAll = bounds.sampleStart == 0 && bounds.loopEnd == 100;
      // A zone over the whole buffer keeps 0 to 100 and so takes in the new end, unless the files
      // came with zones to play it. Locked zones keep their percentages.
      if (zone.isLocked() || (playsAll && action == kAppendToBuffer)) return;  // nobody else would play the new end
      for (unsigned id : {kSampleStart, kLoopStart, kLoopEnd, kLoopLength})
        showRecordParam(id, i, zone.limitedValue(id) * share);
      if (zone.voices) zone.voices->apply(kSampleStart);
    });
  }
  buffer.lacksFiles = request->get(kReadMissingFiles).asInt();
  buffer.history.replace(isSaved ? BufferInfo::History::Source::Files : BufferInfo::History::Source::Elsewhere);
  makeNewAudioBufferActive(*index, audio);
}

// The buffer keeps its room. The foot may have been quicker than the disk: a take that has begun since goes on
// undisturbed, and any other mode goes on in the audio that has come.
void MultiSampler::undoAudioArrived(unsigned index, MediaBufferAudioNg* audio, float rate, const String* path) {
  BufferInfo& buffer = *getBufferInfo(index);
  const BufferInfo::StateFile* wanted = buffer.history.wantedFile();
  // The answer is matched by path, since another undo or redo may have been asked for while this
  // file was being read.
  if (!wanted || !path || path->view() != std::string_view(wanted->path)) return;  // something else is wanted by now
  if (!audio) {
    buffer.history.stay();
    return followHistory(index);
  }
  // The audio is dropped, and the history is told to ask for the file again.
  if (buffer.looper->head.takes()) return buffer.history.askAgain();
  // Looked up before the audio is exchanged, and pressed again at the very end, when the new audio
  // and the loop zones are in place.
  const auto* pressed = std::ranges::find_if(kModeButtons, [&](unsigned id) { return buffer.intValue(id); });
  setRate(buffer, rate);
  setSessionChanged();
  // Before the new audio is made active, as that also announces the position in the history, which
  // must be the new one by then.
  buffer.history.arrived();
  makeNewAudioBufferActive(index, audio);
  startLoopZones(index);
  if (pressed != std::end(kModeButtons)) pressLoopButton(*pressed, index, true);
}

void MultiSampler::segmentArrived(const Payload& answer) {
  constexpr unsigned kRateOfSource = 2;
  const auto* request = dynamic_cast<ParamValueArray*>(answer.arg);
  auto* audio = dynamic_cast<MediaBufferAudioNg*>(answer.value);
  // The conditions are checked from left to right, so a new buffer is only set up once there is
  // audio for it and room for its zone.
  BufferInfo* buffer = request && audio && hasRoomForZones(1) ? setupNewBuffer() : nullptr;
  if (!buffer) return;
  // The rate comes before the length, which is worked out from the rate of the buffer.
  buffer->origSampleRate = request->get(kRateOfSource).asFloat();
  buffer->lengthInSeconds = audio->getNumActiveElements() / sampleRateOf(*buffer);
  buffer->history.replace(BufferInfo::History::Source::Elsewhere);
  // The new buffer is the last one. It gets a free zone over its whole length, from 0 to 100
  // percent.
  makeNewAudioBufferActive(numBuffers() - 1, audio);
  addNewZone(kFreeZone, numBuffers() - 1, 0, 100);
}

// The files of recordings ---------------------------------------------------------------------------------------------

void MultiSampler::layerWasFinished(unsigned index) {
  BufferInfo& buffer = *getBufferInfo(index);
  const music::RecordHead::Layer& layer = buffer.looper->head.lastLayer();
  const bool isKept = buffer.intValue(kAutoSave);
  if (buffer.isLoop()) {
    // A finished layer of a loop gets an entry in the history, and the number of that entry
    // travels with the write. So recordingWasSaved can tell which state the file holds. Auto-save
    // only decides whether the file is temporary.
    buffer.history.change(true);
    writeRecording(index, layer, isKept, buffer.history.addEntry());
    if (layer.mark != buffer.audio->getSidetrack().mark()) buffer.history.change(false);  // worn since
    return;
  }
  // Audio that is no loop has no states to go back to. It counts as unsaved and is only written
  // with auto-save on, with 0 for no entry.
  buffer.history.replace(BufferInfo::History::Source::Elsewhere);
  if (isKept) writeRecording(index, layer, true, 0);
}

// What no undo could bring back once it is recorded over, such as a loop that came from a file.
void MultiSampler::keepState(unsigned index) {
  BufferInfo& buffer = *getBufferInfo(index);
  if (!buffer.isLoop() || buffer.isCleared) return;
  // The history decides whether the present state still needs a file, and gives 0 if not. The file
  // is temporary and covers the buffer from its start.
  if (const auto state = buffer.history.keep())
    writeRecording(index, {.end = buffer.frames(), .mark = buffer.audio->getSidetrack().mark()}, false, state);
}

void MultiSampler::writeRecording(unsigned index, const music::RecordHead::Layer& layer, bool isKept, uint32_t state) {
  const BufferInfo& buffer = *getBufferInfo(index);
  // The snapshot is taken at the mark of the layer, so that what is recorded after it doesn't get
  // into the file.
  MediaBufferAudioNg* snapshot = buffer.audio->snapshot(layer.mark);
  snapshot->setNumActiveElements(layer.end);
  askDispatcher(kAutoSaveRecordingToFile,
                numbers({int(index), int(layer.first), int(layer.end), int(!isKept),
                         int(layer.runsOn ? music::RecordHead::kFadeFrames : 0), buffer.serial, int(state),
                         int(buffer.isLoop()), float(sampleRateOf(buffer))}),
                snapshot);
  followHistory(index);
}

void MultiSampler::recordingWasSaved(const Payload& answer) {
  const auto* request = dynamic_cast<ParamValueArray*>(answer.arg);
  const auto* path = dynamic_cast<String*>(answer.value);
  if (!request) return;
  const std::optional<unsigned> index = findBuffer(request->get(kSaveSerial).asInt());
  BufferInfo::History* history = index ? &getBufferInfo(*index)->history : nullptr;
  const auto state = uint32_t(request->get(kSaveTicket).asInt());
  const bool isTemporary = request->get(kSaveIsTemporary).asInt();
  if (path) {
    // The file counts as useless until a history takes it. If the buffer has gone, it stays so and
    // is deleted, but only if temporary: a recording that was to be kept remains on disk.
    std::optional<BufferInfo::StateFile> useless{{quarlo_base::PoolText(path->view()), isTemporary}};
    if (history) useless = history->written(state, std::move(*useless));
    if (useless && useless->isTemporary) deleteTemporaryFile(useless->path);
  } else if (history) {
    history->notWritten(state);
  }
  // The file that came may be the one that an undo is waiting for, so the history is followed
  // again.
  if (history) followHistory(*index);
}

// Has the state read that an undo or a redo waits for, as soon as its file is there.
void MultiSampler::followHistory(unsigned index) {
  BufferInfo& buffer = *getBufferInfo(index);
  // Without audio nothing is read, but the undo state is still announced below.
  if (const BufferInfo::StateFile* file = buffer.audio ? buffer.history.takeFileToRead() : nullptr) {
    ArrayList* paths = ArrayList::newArray(mm(), 1);
    paths->add(text(file->path));
    // Asks for the room of the present audio, so that a short state doesn't leave the loop with
    // less space to record.
    haveAudioFileRead(index, kNewBuffer, paths, buffer.audio->getRawNumElements(), true);
  }
  ArrayList* counts = ArrayList::newArray(mm(), 2);
  counts->add(integer(buffer.history.position()));
  counts->add(integer(buffer.history.size()));
  announce(kPropCanUndo, index, integer(buffer.canUndo()));
  announce(kPropCanRedo, index, integer(buffer.canRedo()));
  announce(kPropUndoCounts, index, counts);
}

void MultiSampler::deleteTemporaryFile(std::string_view path) {
  ArrayList* paths = ArrayList::newArray(mm(), 1);
  paths->add(text(path));
  askDispatcher(kDeleteTmpFiles, nullptr, paths);
}

// Files that were to be kept stay on disk. The history is cleared last, as its entries hold the
// paths.
void MultiSampler::deleteTemporaryFiles(BufferInfo& buffer) {
  if (buffer.midiClipPath) deleteTemporaryFile(buffer.midiClipPath->view());
  buffer.midiClipPath = nullptr;
  for (const auto& entry : buffer.history.entries())
    if (entry.file && entry.file->isTemporary) deleteTemporaryFile(entry.file->path);
  buffer.history.clear();
}

// The project: on the dispatcher's thread, while the engine plays on and handles no events ----------------------------

void MultiSampler::manageAudioFilePaths(const ManagePath& manage) {
  for (unsigned i = 0; i < numBuffers(); ++i) {
    ArrayList* files = getBufferInfo(i)->fileNameList;
    // An entry is only replaced if the callback returns another object, so untouched lists aren't
    // written to.
    for (size_t n = 0; files && n < files->size(); ++n)
      if (String* path = files->get<String>(n), *kept = manage(path); kept != path) files->set(n, kept);
  }
}

// One missing file is enough. A buffer already marked as lacking its files gives false: its audio
// isn't what those files held, and must not be written in their place.
bool MultiSampler::hasLostItsFiles(const BufferInfo& buffer) const {
  const ArrayList* files = buffer.lacksFiles ? nullptr : buffer.fileNameList.get();
  for (size_t i = 0; files && i < files->size(); ++i)
    if (const auto* path = files->get<String>(i); path && !platform::factsOf(audioFileFor(path)).exists) return true;
  return false;
}

// Audio that no file has yet gets one, also where its file has gone, as with a stick that was pulled out. Not for an
// auto-save: it comes unasked, and the pedals would wait for the disk.
void MultiSampler::saveWithBuffers(FileMessage& message) {
  const auto* domain = dynamic_cast<const KaleiDomain*>(Domain::current());
  // The setting counts as on if it is absent or if the domain is of another kind. An auto-save
  // writes no audio whatever it says.
  const bool saves =
      !message.isAutosave() && (!domain || domain->getSettings().number("saveBuffersOnSaveProject").value_or(1) != 0);
  std::vector<std::pair<ArrayList*, std::string>> written;
  for (unsigned i = 0; saves && i < numBuffers(); ++i) {
    BufferInfo& buffer = *getBufferInfo(i);
    // Marks left by an earlier save are removed, so that fileWasSaved only undoes what this one
    // did.
    buffer.isBeingSaved = false;
    const bool isCleared = quarlo_base::currentValue(buffer.isCleared);
    // Unsaved buffers go on, also cleared ones, which end up without files. A saved buffer only
    // goes on if it isn't cleared and one of its files has gone.
    if (!buffer.audio || (!buffer.isUnsaved() && (isCleared || !hasLostItsFiles(buffer)))) continue;
    // Read before the samples are written: what is recorded meanwhile belongs to a later state and
    // doesn't count as saved.
    const auto state = buffer.history.now();
    ArrayList* files = nullptr;
    if (!isCleared) {
      // What only lacks its file may have that name again, which the next recording would get otherwise. Not what came
      // from another project, where the same name is another file, nor what was joined from several.
      const bool isOfProject = textOf(getPathName()) == textOf(message.getPrevPathName());
      const ArrayList* before = isOfProject && !buffer.isUnsaved() ? buffer.fileNameList.get() : nullptr;
      const std::string lost = before && before->size() == 1 ? textOf(before->get<String>(0)) : "";
      RecordingFile file = fileForRecording(message, textOf(buffer.name), lost);
      file.sampleRate = sampleRateOf(buffer);
      // The engine may change the count meanwhile, so it is read once and limited to the room of
      // the audio.
      const unsigned frames =
          std::min(quarlo_base::currentValue(buffer.framesToSave), buffer.audio->getRawNumElements());
      // No folder counts as a denied access. A failure is reported in the message and the loop
      // goes on, so the other buffers are still written, while this one keeps its files and its
      // history.
      if (const int failure = file.folder.empty() ? EACCES : file.write(*buffer.audio, 0, frames)) {
        message.setFailure(failure);
        continue;
      }
      files = ArrayList::newArray(mm(), 1);
      files->add(text(file.path()));
      if (message.getPathName()) written.emplace_back(files, "./" + file.name);
    }
    buffer.isBeingSaved = true;
    // Kept until fileWasSaved, which puts the list back if the project itself could not be
    // written.
    buffer.filesBeforeSave = buffer.fileNameList;
    // An export leaves the buffer's own project as it was, so the history must not count as saved
    // there.
    if (!message.isExport()) {
      buffer.history.wasSaved(state);
      buffer.lacksFiles = false;
    }
    buffer.setFiles(files);
  }
  StandardModule::handleEvent(&message);  // from here on "./" is the new place
  // Until now the lists held full paths, as "./" would have meant the old place.
  for (const auto& [files, path] : written) files->set(0, text(path));
}

// If the project could not be saved, neither were its loops, whatever files they have got: the next save writes them.
void MultiSampler::fileWasSaved(const FileMessage& message) {
  for (unsigned i = 0; i < numBuffers(); ++i) {
    BufferInfo& buffer = *getBufferInfo(i);
    // Taken out before the test, so that the old list is let go after a successful save too.
    const Ref<ArrayList> before = std::exchange(buffer.filesBeforeSave, nullptr);
    if (!std::exchange(buffer.isBeingSaved, false) || !message.isUndone()) continue;
    buffer.setFiles(before);
    // With 0 no state counts as saved, which makes the buffer unsaved again.
    if (!message.isExport()) buffer.history.wasSaved(0);
  }
}

}  // namespace quarlo_module
