// Where a buffer's audio comes from, and where it is kept: undo files, and files of the project.
#include <cerrno>

#include "model/media/files/kalei_file_utils.h"
#include "model/media/recordings/live_samples.h"
#include "model/media/recordings/recording_file.h"
#include "model/modules/samplers/live/multi_sampler.h"
#include "model/rack/document/kalei_file.h"
#include "model/runtime/events/file_message.h"
#include "model/runtime/kalei_domain.h"
#include "platform/settings.h"
#include "platform/system.h"

namespace quarlo_module {

using namespace quarlo_event;

namespace {
constexpr double kBytesInMegabyte = 1 << 20;

double megabytesOf(const MediaBufferAudio* audio) {
  return audio ? double(audio->getRawNumElements()) * audio->getNumChannels() * sizeof(float) / kBytesInMegabyte : 0;
}

// Among the project's samples. A plug-in doesn't know where its host's project lies: all share a folder of the library,
// in which a name is never given again, as some state may still hold it.
RecordingFile fileForRecording(MemoryManager* mm, const String* projectPath, const std::string& name) {
  if (projectPath) {
    const KaleiFile* project = KaleiFile::newFile(mm, projectPath->view());
    return {.folder = project->getAudioSamplesPath(), .name = project->getAudioSampleFileName(name)};
  }
  const std::string folder = KaleiFileUtils::getPathnameForPluginRecordings();
  const std::string dated = platform::localTime("%Y-%m-%d-%H%M%S") + "-" + name;
  return {.folder = folder, .name = KaleiFile::getUniqueFileName(folder, dated)};
}
}  // namespace

std::optional<unsigned> MultiSampler::findBuffer(int serial) const {
  for (unsigned i = 0; i < numBuffers(); ++i)
    if (getBufferInfo(i)->serial == serial) return i;
  return {};
}

// Requests ------------------------------------------------------------------------------------------------------------

void MultiSampler::createSampleBuffersForBuffer(unsigned index) {
  constexpr double kLongestRecordable = 1 << 27;  // frames; the sample memory has no more
  const BufferInfo& buffer = *getBufferInfo(index);
  if (buffer.audio) return notifyDispatcherOfSampleAllocationChange();
  if (buffer.bufferType == BufferInfo::kBlank)
    return createBlankAudioBuffer(index, buffer.lengthInSeconds, std::clamp(buffer.numChannels, 1u, 2u));
  if (buffer.bufferType != BufferInfo::kFromFiles) return;
  if (!buffer.fileNameList)
    return error("MSamp.createSampleBuffersForBuffer, bi: %u buffType: %u NO FILE LIST!\n", index, buffer.bufferType);
  const double room = buffer.isRecordable() ? buffer.lengthInSeconds * sampleRateOf(buffer) : 0;
  haveAudioFileRead(index, kStoredBuffer, cloneOf(buffer.fileNameList),
                    room > 0 && room < kLongestRecordable ? unsigned(room) : 0);
}

// The copy of a module sees the samples of the original, which records on.
void MultiSampler::takeOwnCopyOfAudio(BufferInfo& buffer) {
  const Ref<MediaBufferAudioNg> seen = std::exchange(buffer.audio, nullptr);
  const unsigned room = seen->getRawNumElements(), channels = seen->getNumChannels();
  MediaBufferAudioNg* own = MediaBufferAudioNg::newBuffer(mm(), room, channels);
  if (own->getRawNumElements() >= room) {
    for (unsigned c = 0; c < channels; ++c) copyLiveSamples(seen->channel(c), room, own->channel(c));
    own->setNumActiveElements(buffer.framesToSave);
    if (buffer.mayMultiply()) own->multiply = MediaBufferAudio::newBuffer(mm(), room / kMultiplyShare, channels, true);
    buffer.audio = own;
  }
  loadTape(buffer);
}

void MultiSampler::createBlankAudioBuffer(unsigned index, double seconds, unsigned channels) {
  const BufferInfo* buffer = getBufferInfo(index);
  if (!buffer || !engineContext_) return;
  const double frames = std::floor(engineContext_->sampleRate * seconds);
  if (!(frames >= 1)) return;
  const int share = buffer->mayMultiply() ? kMultiplyShare : 0;
  const double megabytes = frames * channels * sizeof(float) / kBytesInMegabyte * (share ? 1 + 1.0 / share : 1);
  const float available = engineContext_->availableSampleMemMB;
  if (frames > INT32_MAX || (available > 0 && available < megabytes)) {
    return getDomain()->userError(
        "Velmora cannot allocate a %d second buffer as it would exceed the allowable maximum sample RAM (%d MB)",
        music::toWhole(seconds), int(engineContext_->totalSampleMemMB));
  }
  askDispatcher(kAllocNGSampleBuffer, numbers({buffer->serial, int(frames), int(channels), float(seconds), share}),
                nullptr);
}

void MultiSampler::haveAudioFileRead(unsigned index, int action, ArrayList* paths, unsigned frames, bool isUndo) {
  const BufferInfo* buffer = getBufferInfo(index);
  if (!buffer || !paths) return;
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

void MultiSampler::reallocLoopMultiplyBuffer(unsigned index) {
  const BufferInfo* buffer = getBufferInfo(index);
  if (!buffer || !buffer->audio || !buffer->intValue(kAllocMultBuffer) || !buffer->intValue(kMultBufferFraction))
    return;
  askDispatcher(kAllocLoopMultiplyBuffer,
                numbers({buffer->serial, int(buffer->audio->getRawNumElements()), int(buffer->audio->getNumChannels()),
                         0.f, kMultiplyShare}),
                nullptr);
}

void MultiSampler::forwardWaveformRequest(Event* event) {
  const Payload request(event);
  auto* list = dynamic_cast<ArrayList*>(request.arg);
  const auto* where = list ? list->get<ParamValueArray>(kWaveNumbers) : nullptr;
  const BufferInfo* buffer = where ? getBufferInfo(unsigned(where->get(kSegmentBuffer).asInt())) : nullptr;
  if (!buffer || !buffer->audio) return;
  list->set(kWaveAudio, buffer->audio->clone());
  askDispatcher(event->getEventType(), list, request.value, request.sender);

  // While the dispatcher reads the model the request outlives this pass, and must share nothing with what travels on.
  const auto letGo = [](auto* carrier) {
    if (!carrier) return;
    carrier->setArg(nullptr);
    carrier->setValue(nullptr);
  };
  letGo(dynamic_cast<StandardMessage*>(event));
  letGo(dynamic_cast<StandardCommand*>(event));
}

void MultiSampler::notifyDispatcherOfSampleAllocationChange() {
  double megabytes = 0;
  for (unsigned i = 0; i < numBuffers(); ++i)
    if (const MediaBufferAudioNg* audio = getBufferInfo(i)->audio)
      megabytes += megabytesOf(audio) + megabytesOf(audio->multiply);
  askDispatcher(kUsedSampleRamMB, nullptr, Float::newFloat(mm(), float(megabytes)));
}

// Answers -------------------------------------------------------------------------------------------------------------

// `isSaved`: its record says all that is needed to make it again.
void MultiSampler::makeNewAudioBufferActive(unsigned index, MediaBufferAudioNg* audio, bool isSaved) {
  BufferInfo& buffer = *getBufferInfo(index);
  buffer.audio = audio;
  buffer.numChannels = audio->getNumChannels();
  buffer.framesToSave = buffer.frames();
  loadTape(buffer);
  if (buffer.looper) followHead(index);
  buffer.savedEdits = buffer.edits;
  if (!isSaved) ++buffer.edits;
  forEachZoneOf(index, [this](unsigned zone, ZoneInfo&) {
    updateSoundOfZone(zone);
    updateBoundsQuantFraction(zone);
  });
  setCleared(index, false);
  notifyWaveformChanged(index, 0, buffer.frames());
  updateBufferLabels(index);
  updateSliceTempo(index);
  notifyDispatcherOfSampleAllocationChange();
}

// What was being recorded into the old audio still gets its file.
void MultiSampler::endRecording(unsigned index) {
  if (!getBufferInfo(index)->looper || !headOf(index)) return;
  headOf(index)->stop();
  followHead(index);
}

void MultiSampler::blankAudioArrived(const Payload& answer) {
  const auto* request = dynamic_cast<ParamValueArray*>(answer.arg);
  auto* audio = dynamic_cast<MediaBufferAudioNg*>(answer.value);
  const std::optional<unsigned> index = request ? findBuffer(request->get(kBlankBuffer).asInt()) : std::nullopt;
  if (!index || !audio) return;
  endRecording(*index);
  BufferInfo& buffer = *getBufferInfo(*index);
  buffer.fileName = nullptr;
  buffer.setFiles(nullptr);
  buffer.lengthInSeconds = request->get(kBlankSeconds).asFloat();
  buffer.origSampleRate = float(preparedFor().sampleRate);
  makeNewAudioBufferActive(*index, audio, true);
}

void MultiSampler::audioFilesArrived(const Payload& answer) {
  const auto* arguments = dynamic_cast<ArrayList*>(answer.arg);
  const auto* request = arguments ? arguments->get<ParamValueArray>(kReadNumbers) : nullptr;
  ArrayList* paths = arguments ? arguments->get<ArrayList>(kReadPaths) : nullptr;
  auto* audio = dynamic_cast<MediaBufferAudioNg*>(answer.value);
  const std::optional<unsigned> index = request ? findBuffer(request->get(kReadBuffer).asInt()) : std::nullopt;
  if (!index || !paths || !audio) return;
  if (request->get(kReadIsUndo).asInt()) return undoAudioArrived(*index, audio, paths);

  endRecording(*index);
  refusesZonesOfFiles_ = false;
  BufferInfo& buffer = *getBufferInfo(*index);
  const int action = request->get(kReadAction).asInt();
  const bool appends = buffer.audio && (action == kAppendToBuffer || action == kAppendToBufferWithZones);
  const float rate = request->get(kReadSampleRate).asFloat();  // that the files would come back with
  const bool isSaved = !appends || (buffer.fileNameList && !buffer.isUnsaved() && rate == sampleRateOf(buffer));
  if (!appends) buffer.origSampleRate = rate;
  if (!request->get(kReadLeastFrames).asInt())
    buffer.lengthInSeconds = audio->getNumActiveElements() / sampleRateOf(buffer);
  if (action != kStoredBuffer) {
    ArrayList* files = appends && buffer.fileNameList ? buffer.fileNameList->shallowCopy() : ArrayList::newArray(mm());
    files->addAll(paths);
    buffer.setFiles(files);
    setSessionChanged();
  }
  makeNewAudioBufferActive(*index, audio, isSaved);
}

// The buffer keeps its rate and its room. Only a recording that the user keeps can be its file.
//
// The foot may have been quicker than the disk: a take that has begun since goes on undisturbed, and any other mode
// goes on in the audio that has come.
void MultiSampler::undoAudioArrived(unsigned index, MediaBufferAudioNg* audio, ArrayList* paths) {
  BufferInfo& buffer = *getBufferInfo(index);
  const Looper::UndoFile* wanted = buffer.looper ? buffer.looper->undoList.currentPath() : nullptr;
  const String* path = paths->get<String>(0);
  if (!wanted || !path || path->view() != std::string_view(wanted->path)) return;  // the list has moved on since
  if (buffer.looper->head.takes()) return;
  const auto* pressed = std::ranges::find_if(kModeButtons, [&](unsigned id) { return buffer.intValue(id); });
  const bool isKept = !wanted->isTemporary;
  buffer.setFiles(isKept ? paths : nullptr);
  setSessionChanged();
  makeNewAudioBufferActive(index, audio, isKept && sampleRateOf(buffer) == preparedFor().sampleRate);
  if (pressed != std::end(kModeButtons)) pressLoopButton(*pressed, index, true);
}

void MultiSampler::segmentArrived(const Payload& answer) {
  constexpr unsigned kRateOfSource = 2;
  const auto* request = dynamic_cast<ParamValueArray*>(answer.arg);
  auto* audio = dynamic_cast<MediaBufferAudioNg*>(answer.value);
  BufferInfo* buffer = request && audio && hasRoomForZones(1) ? setupNewBuffer() : nullptr;
  if (!buffer) return;
  buffer->origSampleRate = request->get(kRateOfSource).asFloat();
  buffer->lengthInSeconds = audio->getNumActiveElements() / sampleRateOf(*buffer);
  makeNewAudioBufferActive(numBuffers() - 1, audio, false);
  addNewZone(kFreeZone, numBuffers() - 1, 0, 100);
}

// Undo files ----------------------------------------------------------------------------------------------------------

void MultiSampler::checkAutoSaveBufferToFile(unsigned index) {
  BufferInfo& buffer = *getBufferInfo(index);
  const bool isKept = buffer.intValue(kAutoSave);
  if (!isKept && !buffer.isLoop()) return;
  const music::RecordHead::Layer& layer = buffer.looper->head.lastLayer();
  MediaBufferAudioNg* snapshot = buffer.audio->snapshot(layer.mark);
  snapshot->setNumActiveElements(layer.end);
  askDispatcher(kAutoSaveRecordingToFile,
                numbers({int(index), int(layer.first), int(layer.end), int(!isKept),
                         int(layer.runsOn ? music::RecordHead::kFadeFrames : 0), buffer.serial,
                         int(buffer.looper->undoList.reserve()), int(buffer.isLoop())}),
                snapshot);
  followUndoList(index);
}

void MultiSampler::recordingWasSaved(const Payload& answer) {
  const auto* request = dynamic_cast<ParamValueArray*>(answer.arg);
  const auto* path = dynamic_cast<String*>(answer.value);
  if (!request) return;
  const std::optional<unsigned> index = findBuffer(request->get(kSaveSerial).asInt());
  Looper* looper = index ? getBufferInfo(*index)->looper.get() : nullptr;
  const auto ticket = uint32_t(request->get(kSaveTicket).asInt());
  const bool isTemporary = request->get(kSaveIsTemporary).asInt();
  if (!path) {
    if (looper) looper->undoList.notWritten(ticket);
  } else if (!looper || !looper->undoList.written(ticket, {quarlo_base::PoolText(path->view()), isTemporary})) {
    if (isTemporary) deleteTemporaryFile(path->view());
  }
  if (looper) followUndoList(*index);
}

// Has the state read that an undo or a redo waits for, as soon as its file is there.
void MultiSampler::followUndoList(unsigned index) {
  const BufferInfo& buffer = *getBufferInfo(index);
  auto& list = buffer.looper->undoList;
  if (const auto file = list.takePathToLoad(); file && buffer.audio) {
    ArrayList* paths = ArrayList::newArray(mm(), 1);
    paths->add(text(file->path));
    haveAudioFileRead(index, kNewBuffer, paths, buffer.audio->getRawNumElements(), true);
  }
  ArrayList* counts = ArrayList::newArray(mm(), 2);
  counts->add(integer(list.position()));
  counts->add(integer(list.size()));
  announce(kPropCanUndo, index, integer(list.canUndo()));
  announce(kPropCanRedo, index, integer(list.canRedo()));
  announce(kPropUndoCounts, index, counts);
}

void MultiSampler::deleteTemporaryFile(std::string_view path) {
  ArrayList* paths = ArrayList::newArray(mm(), 1);
  paths->add(text(path));
  askDispatcher(kDeleteTmpFiles, nullptr, paths);
}

void MultiSampler::deleteTemporaryFiles(BufferInfo& buffer) {
  if (buffer.midiClipPath) deleteTemporaryFile(buffer.midiClipPath->view());
  buffer.midiClipPath = nullptr;
  if (!buffer.looper) return;
  for (const auto& entry : buffer.looper->undoList.entries())
    if (entry.path && entry.path->isTemporary) deleteTemporaryFile(entry.path->path);
  buffer.looper->undoList.clear();
}

// The project: on the dispatcher's thread, while the engine plays on and handles no events ----------------------------

void MultiSampler::manageAudioFilePaths(const ManagePath& manage) {
  for (unsigned i = 0; i < numBuffers(); ++i) {
    ArrayList* files = getBufferInfo(i)->fileNameList;
    for (size_t n = 0; files && n < files->size(); ++n)
      if (String* path = files->get<String>(n), *kept = manage(path); kept != path) files->set(n, kept);
  }
}

// Audio that no file has yet gets one. Not for an auto-save: it comes unasked, and the pedals would wait for the disk.
void MultiSampler::saveWithBuffers(FileMessage& message) {
  const auto* domain = dynamic_cast<const KaleiDomain*>(Domain::current());
  const bool saves =
      !message.isAutosave() && (!domain || domain->getSettings().number("saveBuffersOnSaveProject").value_or(1) != 0);
  std::vector<std::pair<ArrayList*, std::string>> written;
  for (unsigned i = 0; saves && i < numBuffers(); ++i) {
    BufferInfo& buffer = *getBufferInfo(i);
    if (!buffer.isUnsaved()) continue;
    const uint32_t edits = quarlo_base::currentValue(buffer.edits);
    RecordingFile file = fileForRecording(mm(), message.getPathName(), buffer.name ? buffer.name->str() : "");
    file.sampleRate = sampleRateOf(buffer);
    const unsigned frames = std::min(quarlo_base::currentValue(buffer.framesToSave), buffer.audio->getRawNumElements());
    if (const int failure = file.folder.empty() ? EACCES : file.write(*buffer.audio, 0, frames)) {
      message.setFailure(failure);
      continue;
    }
    buffer.isBeingExported = message.isExport();
    if (buffer.isBeingExported) {
      buffer.filesBeforeExport = buffer.fileNameList;
    } else {
      buffer.savedEdits = edits;
    }
    buffer.setFiles(ArrayList::newArray(mm(), 1));
    buffer.fileNameList->add(text(file.path()));
    if (message.getPathName()) written.emplace_back(buffer.fileNameList, "./" + file.name);
  }
  StandardModule::handleEvent(&message);  // from here on "./" is the new place
  for (const auto& [files, path] : written) files->set(0, text(path));
}

void MultiSampler::endExport() {
  for (unsigned i = 0; i < numBuffers(); ++i) {
    BufferInfo& buffer = *getBufferInfo(i);
    if (std::exchange(buffer.isBeingExported, false)) buffer.setFiles(buffer.filesBeforeExport);
    buffer.filesBeforeExport = nullptr;
  }
}

}  // namespace quarlo_module
