// What modules with samples ask for.
#include "model/dispatcher/dispatcher.h"
#include "model/dispatcher/samples/sample_service.h"
#include "model/media/files/file_utils.h"
#include "model/media/files/k_midi_file.h"
#include "model/media/recordings/preparable.h"
#include "model/media/recordings/sample_events.h"
#include "model/media/recordings/slice_analysis.h"
#include "model/media/recordings/waveform.h"
#include "model/media/recordings/whole_sample.h"
#include "model/runtime/events/engine_ids.h"
#include "model/runtime/events/midi_event.h"
#include "model/runtime/primitive/param_value_array.h"
#include "platform/files.h"
#include "platform/folders.h"

namespace quarlo_model {

using namespace quarlo_event;

namespace {

// The numbers of a request are its argument, or the first thing in a list that is.
const ParamValueArray* numbersOf(const StandardMessage* message) {
  // Both casts give null for a missing argument or one of another kind, so a message without
  // numbers is no error here.
  const auto* list = dynamic_cast<ArrayList*>(message->getArg());
  return dynamic_cast<ParamValueArray*>(list ? list->get(0) : message->getArg());
}
// The 0 for missing numbers makes absent flags read as off and absent counts as none.
int intAt(const StandardMessage* message, size_t index) {
  const ParamValueArray* numbers = numbersOf(message);
  return numbers ? numbers->get(index).asInt() : 0;
}
float floatAt(const StandardMessage* message, size_t index) {
  const ParamValueArray* numbers = numbersOf(message);
  return numbers ? numbers->get(index).asFloat() : 0;
}

// The message that asked becomes the answer. Its argument stays as it is, including numbers
// changed on the way, while its value is replaced.
void answer(SampleService& service, StandardMessage* message, unsigned type, Object* value) {
  message->setValue(value);
  service.reply(message, type);
}

// Waveforms -----------------------------------------------------------------------------------------------------------

template <class Draw>
void drawWaveform(SampleService& service, StandardMessage* message, unsigned answer, Draw draw) {
  auto* list = dynamic_cast<ArrayList*>(message->getArg());
  // No answer is sent when the list is missing or draw returns false. The buffer to draw into came
  // as the message's value and goes back in the same place.
  if (!list || !draw(list->get<MediaBufferAudio>(kWaveAudio), dynamic_cast<MediaBuffer*>(message->getValue()))) return;
  // The audio is taken out of the list first, so the answer does not carry it back.
  list->set(kWaveAudio, nullptr);
  service.reply(message, answer);
}

void getAudioWaveSegment(SampleService& service, StandardMessage* message) {
  drawWaveform(service, message, kAudioWaveSegment, [&](const MediaBufferAudio* audio, MediaBuffer* waveform) {
    return getWaveformSegment(audio, waveform, intAt(message, kSegmentIndex), intAt(message, kSegmentZoom),
                              intAt(message, kSegmentPairs));
  });
}

// Takes the same way as a segment, but names its part by first frame and number of frames.
void getAudioWaveUpdate(SampleService& service, StandardMessage* message) {
  drawWaveform(service, message, kAudioWaveUpdate, [&](const MediaBufferAudio* audio, MediaBuffer* waveform) {
    return getWaveformUpdate(audio, waveform, intAt(message, kUpdateFirstFrame), intAt(message, kUpdateFrames),
                             intAt(message, kUpdateZoom), intAt(message, kUpdateFloats));
  });
}

// Files ---------------------------------------------------------------------------------------------------------------

void fadeOutEnd(MediaBufferAudio& audio, unsigned frames) {
  // With 4 frames to fade, the last samples are multiplied by 0.75, 0.5, 0.25 and 0. Audio of only
  // 2 frames gets 0.25 and 0. With 0 frames the loop does not run, so nothing is divided by zero.
  const unsigned length = audio.getNumActiveElements();
  for (unsigned c = 0; c < audio.getNumChannels(); ++c)
    for (unsigned back = 0; back < std::min(frames, length); ++back)
      audio.channel(c)[length - 1 - back] *= float(back) / float(frames);
}

// isTemporary goes in as the wish and comes out as what was tried last: a loop that could not be
// kept as a recording turns it to true. An empty path means that nothing was written.
std::string writeRecording(SampleService& service, const StandardMessage* message, bool& isTemporary) {
  SampleFiles& files = service.getSampleFiles();
  auto* audio = dynamic_cast<MediaBufferAudio*>(message->getValue());
  const bool isLoop = intAt(message, kSaveIsLoop);
  if (!audio) return "";
  if (!dynamic_cast<MediaBufferAudioNg*>(audio))  // else the module still plays it
    fadeOutEnd(*audio, unsigned(intAt(message, kSaveFadeFrames)));
  const double rate = floatAt(message, kSaveSampleRate);
  const auto write = [&]() -> std::string {
    // While this kind is switched off, the attempt ends here and the user is not told again.
    if (!files.saves(isTemporary)) return "";
    return files.writeMSampBufferToFile(intAt(message, kSaveBuffer), intAt(message, kSaveFirstFrame),
                                        intAt(message, kSaveEndFrame), *audio, isTemporary, isLoop,
                                        rate > 0 ? rate : service.getSampleRate());
  };
  // The lambda holds isTemporary by reference, so the second call below writes to the other
  // folder.
  std::string path = write();
  // The exchange comes last in the condition: the flag changes only for a loop without a path. If
  // it was already true, there is no second attempt.
  if (path.empty() && isLoop && !std::exchange(isTemporary, true)) path = write();  // undo needs it all the same
  return path;
}

void autoSaveRecordingToFile(SampleService& service, StandardMessage* message) {
  bool isTemporary = intAt(message, kSaveIsTemporary);
  if (const std::string path = writeRecording(service, message, isTemporary); !path.empty()) {
    // Only temporary files are lent to the module and removed with it. Recordings belong to the
    // user and stay.
    if (isTemporary) service.lendTemporaryFile(path);
    // The flag is written back because writeRecording may have changed it, and the module must
    // know which kind of file it got.
    if (auto* numbers = dynamic_cast<ParamValueArray*>(message->getArg()))
      numbers->set(kSaveIsTemporary, int(isTemporary));
    answer(service, message, kRecordingWasSaved, String::newFromCString(service.mm(), path));
  } else if (intAt(message, kSaveTicket)) {
    // A request with a ticket is answered even in failure, with null. Without a ticket, failure
    // brings no answer.
    answer(service, message, kRecordingWasSaved, nullptr);
  }
}

// What lets a loop be multiplied while it plays. Its length is a fraction of the buffer's.
MediaBufferAudio* newMultiplyBuffer(SampleService& service, int frames, int channels, int fraction) {
  constexpr int kLeastFraction = 2, kMostFraction = 32;
  // 48000 frames with a fraction of 4 give 12000. Fewer frames than the fraction give 0, which
  // newBuffer refuses; so does it a negative channel count, which the cast turns into a huge one.
  if (frames <= 0 || fraction < kLeastFraction || fraction > kMostFraction) return nullptr;
  return service.getSampleFiles().newBuffer(unsigned(frames / fraction), unsigned(channels), false);
}

void addMultiplyBuffer(SampleService& service, MediaBufferAudio* audio, int frames, int channels, int fraction) {
  // Other kinds of buffer are left alone. A fraction out of range leaves multiply null, while the
  // buffer itself stays usable.
  if (auto* buffer = dynamic_cast<MediaBufferAudioNg*>(audio))
    buffer->multiply = newMultiplyBuffer(service, frames, channels, fraction);
}

// Turns the message into a Request, has the files read into one buffer, sends that back in the
// same message, and then sends a message for each zone if the action asks for them.
void readAudioFile(SampleService& service, StandardMessage* message) {
  auto* list = dynamic_cast<ArrayList*>(message->getArg());
  auto* numbers = list ? list->get<ParamValueArray>(kReadNumbers) : nullptr;
  const auto* paths = list ? list->get<ArrayList>(kReadPaths) : nullptr;
  if (!numbers || !paths) return;
  const int action = intAt(message, kReadAction), minimumLength = intAt(message, kReadLeastFrames);
  SampleFiles::Request request;
  // Entries that are not strings are passed over and do not count as missing files later.
  for (size_t i = 0; i < paths->size(); ++i)
    if (const auto* path = paths->get<String>(i)) request.paths.push_back(path->str());
  if (const auto* project = list->get<String>(kReadProject)) request.project = project->str();
  request.recordable = intAt(message, kReadForSampler);
  request.minimumLength = unsigned(std::max(minimumLength, 0));
  // For other actions the message's value is ignored and the new buffer starts with the first
  // file.
  if (action == kAppendToBuffer || action == kAppendToBufferWithZones)
    request.appendTo = dynamic_cast<MediaBufferAudio*>(message->getValue());

  float sampleRate = 0;
  std::vector<SampleFiles::Zone> zones;
  MediaBufferAudio* audio = service.getSampleFiles().readAudioFilesForMSamp(request, sampleRate, zones);
  if (!audio) {
    // A sampler gets null as its answer; other requesters get none.
    if (request.recordable) answer(service, message, kReadAudioFile, nullptr);
    return;
  }
  // Each file that was read has one zone, so 5 paths with 3 zones mean 2 missing files. The number
  // is left untouched when none is missing.
  if (zones.size() < request.paths.size()) numbers->set(kReadMissingFiles, int(request.paths.size() - zones.size()));
  // The multiply buffer is measured by the longer of the two lengths: a minimum of 96000 frames
  // with 48000 read and a fraction of 8 gives 12000. It has two channels even if the audio is
  // mono.
  addMultiplyBuffer(service, audio, std::max(minimumLength, int(audio->getNumActiveElements())), 2,
                    intAt(message, kReadMultiplyFraction));
  numbers->set(kReadSampleRate, sampleRate);
  // The peak table goes back in the list beside the audio, only for buffers that are not for
  // recording.
  if (!request.recordable) list->set(kReadPeaks, WholeSample::newPeakTable(service.mm(), *audio));
  // Read before the answer sends the message off, as the zones below need it.
  const int buffer = intAt(message, kReadBuffer);
  // The audio is sent ahead of its zones, which refer to it by the buffer's number.
  answer(service, message, kReadAudioFile, audio);
  if (action != kNewBufferAndZones && action != kAppendToBufferWithZones) return;
  for (const auto& [start, end] : zones) {
    // Start and end in percent, then the buffer's number.
    auto* zone = ParamValueArray::newArray(service.mm(), 3);
    for (const ParamValue value : {ParamValue(start), ParamValue(end), ParamValue(buffer)}) zone->add(value);
    service.tellRequester(kAddSampleZone, zone, nullptr);
  }
}

void deleteTmpFiles(SampleService& service, StandardMessage* message) {
  const auto* paths = dynamic_cast<ArrayList*>(message->getValue());
  // A missing list makes the condition false at once, so there is nothing to do.
  for (size_t i = 0; paths && i < paths->size(); ++i) {
    const auto* path = paths->get<String>(i);
    if (!path) continue;
    // Forgotten first, so that neither the end of the module nor the last pass removes it a second
    // time.
    service.forgetTemporaryFile(path->str());
    // Only files in temporary places are deleted on request. Any other path is reported and the
    // file stays.
    if (!platform::isTemporary(path->str())) {
      service.error("Dispatcher.deleteTmpFiles, non-tmp file: %s\n", path->getCString());
    } else if (const std::error_code failure = platform::removeFile(path->str())) {
      service.error("Dispatcher.deleteTmpFiles, err deleting file: %s err: %d\n", path->getCString(), failure.value());
    }
  }
}

// Buffers -------------------------------------------------------------------------------------------------------------

void copyBufferSegment(SampleService& service, StandardMessage* message) {
  const auto* audio = dynamic_cast<MediaBufferAudio*>(message->getValue());
  if (!audio) return;
  // When the range is empty or memory is short, SampleFiles logs it and the module gets no answer.
  if (auto* segment = service.getSampleFiles().copyBufferSegment(*audio, floatAt(message, kStretchStart),
                                                                 floatAt(message, kStretchEnd)))
    answer(service, message, kBufferSegmentCopied, segment);
}

void allocNGSampleBuffer(SampleService& service, StandardMessage* message) {
  const int frames = intAt(message, kBlankFrames), channels = intAt(message, kBlankChannels);
  // A negative number of frames becomes 0, which newBuffer refuses; cast directly, it would turn
  // into billions.
  auto* buffer = service.getSampleFiles().newBuffer(unsigned(std::max(frames, 0)), unsigned(channels), true);
  if (!buffer) return;
  addMultiplyBuffer(service, buffer, frames, channels, intAt(message, kBlankMultiplyFraction));
  answer(service, message, kAllocNGSampleBuffer, buffer);
}

void allocLoopMultiplyBuffer(SampleService& service, StandardMessage* message) {
  // Unlike the request for a blank buffer, this is answered in every case, with null where there
  // is no buffer.
  answer(service, message, kNewLoopMultiplyBuffer,
         newMultiplyBuffer(service, intAt(message, kBlankFrames), intAt(message, kBlankChannels),
                           intAt(message, kBlankMultiplyFraction)));
}

// Slices --------------------------------------------------------------------------------------------------------------

void runSliceAnalysis(SampleService& service, StandardMessage* message) {
  const int buffer = intAt(message, kSlicingBuffer), count = intAt(message, kSlicingCount);
  const auto* audio = dynamic_cast<MediaBufferAudio*>(message->getValue());
  std::vector<float> slices;
  // The grid needs only the number of slices, so it works without audio.
  if (intAt(message, kSlicingByGrid)) {
    slices = runSliceAnalysisGrid(count);
  } else if (audio) {
    const double rate = service.getSampleRate();
    // From milliseconds to frames: 50 ms at a rate of 48000 are 2400. A negative length becomes 0
    // below.
    const int minLength = quarlo_primitive::clampToInt(0.001 * double(floatAt(message, kSlicingLeastMs)) * rate);
    slices = runSliceAnalysisAuto(audio, rate, floatAt(message, kSlicingThreshold), unsigned(count),
                                  unsigned(std::max(minLength, 0)));
  } else {
    return service.error("MultiSampler.sliceSample2, buff: %d NO AUDIO\n", buffer);
  }
  MemoryManager* mm = service.mm();
  auto* list = ArrayList::newArray(mm, slices.size());
  for (const float start : slices) list->add(quarlo_base::Float::newFloat(mm, start));
  auto* numbers = ParamValueArray::newArray(mm, 2);
  numbers->add(buffer);
  numbers->add(0);  // a new analysis; 1 says that the module had one
  // The result goes out as a message of its own, so the audio in the request does not travel back
  // with it.
  service.tellRequester(kSliceAnalysis, numbers, list);
}

void writeSliceClip(SampleService& service, StandardMessage* message) {
  constexpr unsigned kTicksPerQuarter = 960;
  constexpr float kVelocity = 0.7f;
  const auto* arguments = dynamic_cast<ArrayList*>(message->getArg());
  const auto* notes = dynamic_cast<ParamValueArray*>(message->getValue());
  if (!arguments || !notes) return;
  // The strings are read from the argument's list, the notes from the message's value.
  const auto text = [&](ClipArgument which) { return textOf(arguments->get(which)); };
  std::string path = text(kClipPath);
  // A path in the request wins; otherwise one is made from the names of stack and module and the
  // buffer's number.
  if (path.empty())
    path = FileUtils::getFullPathForTmpMidiClip(text(kClipStackName), text(kClipModuleName),
                                                unsigned(intAt(message, kClipBuffer)));
  if (path.empty()) return;
  MemoryManager* mm = service.mm();
  KMidiFile* file = KMidiFile::newMidiFile(mm, String::newFromCString(mm, path), kTicksPerQuarter, 0);
  if (const int failure = file->openForWrite()) return service.error("err opening midi file: %d\n", failure);
  // Lent as soon as the file exists, before any note is written: if closing it fails, it is still
  // removed along with the module's other files.
  service.lendTemporaryFile(path);
  // Notes lie one after the other in a flat array. An incomplete group at its end is left out, as
  // the whole group must fit before it is read.
  for (size_t i = 0; i + kNumbersInClipNote <= notes->size(); i += kNumbersInClipNote) {
    const auto channel = unsigned(notes->get(i + kClipNoteChannel).asInt());
    const float note = notes->get(i + kClipNoteKey).asFloat();
    file->writeMidiEvent(MidiEvent::newNoteOnEvent(mm, channel, note, kVelocity),
                         notes->get(i + kClipNoteStart).asFloat());
    file->writeMidiEvent(MidiEvent::newNoteOffEvent(mm, channel, note, kVelocity),
                         notes->get(i + kClipNoteEnd).asFloat());
  }
  // Zero means success, and only then does the module learn the path.
  if (!file->updateTrackSizeAndClose(intAt(message, kClipBeats)))
    answer(service, message, kWriteSliceClip, String::newFromCString(mm, path));
}

// Memory --------------------------------------------------------------------------------------------------------------

void updateSampleRamReport(SampleService& service) {
  MemoryManager* mm = service.mm();
  const float available = service.getSampleMemory().getAvailableSampleMemMB();
  const entityId dispatcher = domainEntity(kDispatcherDomain);
  // Sent from the dispatcher to itself: its route for this event, reportSampleRam, passes the
  // figure on to all engines.
  service.sendMessage(StandardMessage::newStandardMsg(mm, kAvailableSampleRam, dispatcher, dispatcher, nullptr,
                                                      Float::newFloat(mm, available)));
}

void updateSampleRamReportForModule(SampleService& service, StandardMessage* message) {
  const auto* megabytes = dynamic_cast<quarlo_base::Float*>(message->getValue());
  if (!megabytes) return;
  // The sender is the key, so a new report replaces the module's former figure instead of adding
  // to it.
  service.getSampleMemory().set(message->getSourceEid(), megabytes->getFloatValue());
  updateSampleRamReport(service);
}

void removeModuleFromSampleRamReport(SampleService& service, StandardMessage* message) {
  service.getSampleMemory().remove(message->getSourceEid());
  // The module's temporary files go with it, as nobody is left to ask for their deletion.
  service.removeTemporaryFilesOfRequester();
  updateSampleRamReport(service);
}

// The work is done within this call, and the same object goes back as the message's value to say
// that it is ready.
void prepareForModule(SampleService& service, StandardMessage* message) {
  auto* work = dynamic_cast<Preparable*>(message->getValue());
  if (!work) return;
  work->prepare();
  service.reply(message, kPrepareForModule);
}

void freeNGSampleBuffer(SampleService& service, StandardMessage* message) {
  // Only the message's hold on the buffer is dropped. The figures change when the module reports
  // its use, so this may send the same number as before.
  message->setValue(nullptr);
  updateSampleRamReport(service);
}

// The dispatcher's share ----------------------------------------------------------------------------------------------

// A snapshot is copied here: the service may be reading a long file, and the side-track forgets after seconds.
void passToSampleService(Dispatcher& dispatcher, StandardMessage* message) {
  const auto* snapshot = dynamic_cast<const MediaBufferAudioNg*>(message->getValue());
  // Values of other kinds, and a snapshot that gives no copy, go on unchanged.
  if (MediaBufferAudio* copy = snapshot ? snapshot->newCopyOfSnapshot() : nullptr) message->setValue(copy);
  // Only the target changes. The source remains the module, and the service sends its answers
  // there.
  message->setTargetEid(domainEntity(kSampleServiceDomain));
  dispatcher.sendMessage(message);
}

void reportSampleRam(Dispatcher& dispatcher, StandardMessage* message) { dispatcher.sendMessageToAllEngines(message); }

}  // namespace

// The one table of event types and their functions. handleEvent looks functions up in it and
// sampleRoutes makes a route from each entry, so a new service needs only a line here.
std::span<const SampleService::Service> SampleService::services() {
  static constexpr Service kServices[] = {
      {kGetAudioWaveSegment, getAudioWaveSegment},
      {kGetAudioWaveUpdate, getAudioWaveUpdate},
      {kAutoSaveRecordingToFile, autoSaveRecordingToFile},
      {kReadAudioFile, readAudioFile},
      {kCopyBufferSegment, copyBufferSegment},
      {kAllocNGSampleBuffer, allocNGSampleBuffer},
      {kFreeNGSampleBuffer, freeNGSampleBuffer},
      {kAllocLoopMultiplyBuffer, allocLoopMultiplyBuffer},
      {kRunSliceAnalysis, runSliceAnalysis},
      {kUsedSampleRamMB, updateSampleRamReportForModule},
      {kSampleRamGone, removeModuleFromSampleRamReport},
      {kDeleteTmpFiles, deleteTmpFiles},
      {kPrepareForModule, prepareForModule},
      {kWriteSliceClip, writeSliceClip},
  };
  return kServices;
}

std::span<const Route> sampleRoutes() {
  // Built at the first call and kept from then on, so the span that is returned stays valid.
  static const std::vector<Route> routes = [] {
    // This one runs the other way, from the service out to the engines, and so is not in the
    // table.
    std::vector<Route> all{route<StandardMessage, reportSampleRam>(kAvailableSampleRam)};
    for (const SampleService::Service& service : SampleService::services())
      all.push_back(route<StandardMessage, passToSampleService>(service.eventType));
    return all;
  }();
  return routes;
}

}  // namespace quarlo_model
