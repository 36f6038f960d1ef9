// What modules with samples ask for.
#include "model/dispatcher/dispatcher.h"
#include "model/engine/app_engine.h"
#include "model/media/recordings/sample_events.h"
#include "model/media/recordings/slice_analysis.h"
#include "model/media/recordings/waveform.h"
#include "model/runtime/primitive/param_value_array.h"
#include "platform/files.h"
#include "platform/folders.h"

namespace quarlo_model {

using namespace quarlo_event;

namespace {

// The numbers of a request are its argument, or the first thing in a list that is.
const ParamValueArray* numbersOf(const StandardMessage* message) {
  // Anything else gives null, which intAt and floatAt turn into 0.
  const auto* list = dynamic_cast<ArrayList*>(message->getArg());
  return dynamic_cast<ParamValueArray*>(list ? list->get(0) : message->getArg());
}
// A request without numbers reads as all zeros, so handlers can't tell a missing number from a 0
// that was sent.
int intAt(const StandardMessage* message, size_t index) {
  const ParamValueArray* numbers = numbersOf(message);
  return numbers ? numbers->get(index).asInt() : 0;
}
float floatAt(const StandardMessage* message, size_t index) {
  const ParamValueArray* numbers = numbersOf(message);
  return numbers ? numbers->get(index).asFloat() : 0;
}

// A window's request can come straight from there: each plug-in has an engine beside its user interface.
double sampleRateFor(const Dispatcher& dispatcher, unsigned domain) {
  // An engine's domain stands for itself, a plug-in's user interface is moved to its engine, and
  // others use the app's engine. With engines from 20 and interfaces from 60, domain 63 becomes 63
  // - 60 + 20 = 23.
  const unsigned engine = Domain::isPluginRenderDomain(domain) ? domain
                          : Domain::isPluginUIDomain(domain)
                              ? domain - quarlo_base::kFirstPluginUiDomain + quarlo_base::kFirstPluginRenderDomain
                              : unsigned(quarlo_base::kEngineDomain);
  const EngineContext* context = dispatcher.getEngineContext(engine);
  // Without a context for that engine, the rate from the user's preferences has to do.
  return context ? context->sampleRate : double(dispatcher.getUserPrefs()->audioSampleRate);
}

// The request itself becomes the answer: only its value is replaced, so the numbers in its
// argument go back with it.
void answer(Dispatcher& dispatcher, StandardMessage* message, unsigned type, Object* value) {
  message->setValue(value);
  dispatcher.reply(message, type);
}

// Waveforms -----------------------------------------------------------------------------------------------------------

template <class Draw>
void drawWaveform(Dispatcher& dispatcher, StandardMessage* message, unsigned answer, Draw draw) {
  // The samples are the list's second entry, and the waveform to fill is the message's value. When
  // draw returns false there is no answer.
  auto* list = dynamic_cast<ArrayList*>(message->getArg());
  if (!list || !draw(list->get<MediaBufferAudio>(1), dynamic_cast<MediaBuffer*>(message->getValue()))) return;
  // The samples are taken out of the list, so the answer carries the waveform without them.
  list->set(1, nullptr);
  dispatcher.reply(message, answer);
}

void getAudioWaveSegment(Dispatcher& dispatcher, StandardMessage* message) {
  // These indexes count within the number array at the list's first place, not within the list,
  // whose place 1 holds the samples.
  drawWaveform(dispatcher, message, kAudioWaveSegment, [&](const MediaBufferAudio* audio, MediaBuffer* waveform) {
    return getWaveformSegment(audio, waveform, intAt(message, 1), intAt(message, 2), intAt(message, 3));
  });
}

// Works like the segment request, with number 5 as a further input; number 4 isn't read.
void getAudioWaveUpdate(Dispatcher& dispatcher, StandardMessage* message) {
  drawWaveform(dispatcher, message, kAudioWaveUpdate, [&](const MediaBufferAudio* audio, MediaBuffer* waveform) {
    return getWaveformUpdate(audio, waveform, intAt(message, 1), intAt(message, 2), intAt(message, 3),
                             intAt(message, 5));
  });
}

// Files ---------------------------------------------------------------------------------------------------------------

void autoSaveRecordingToFile(Dispatcher& dispatcher, StandardMessage* message) {
  SampleFiles& files = dispatcher.getSampleFiles();
  const auto* audio = dynamic_cast<MediaBufferAudio*>(message->getValue());
  // Number 3 tells whether this is an undo recording, and saves() decides whether that sort is
  // written at all.
  const bool undo = intAt(message, 3);
  if (!audio || !files.saves(undo)) return;
  const std::string path =
      files.writeMSampBufferToFile(intAt(message, 0), intAt(message, 1), intAt(message, 2), *audio, undo,
                                   sampleRateFor(dispatcher, message->getSourceEid().domain));
  // An empty path means that no file was written, and then the module gets no answer. Otherwise
  // the path replaces the samples as the value.
  if (!path.empty()) answer(dispatcher, message, kRecordingWasSaved, String::newFromCString(dispatcher.mm(), path));
}

// What lets a loop be multiplied while it plays. Its length is a fraction of the buffer's.
MediaBufferAudio* newMultiplyBuffer(Dispatcher& dispatcher, int frames, int channels, int fraction) {
  // Fractions from 2 to 32 count; a missing one reads as 0 and so gives no buffer. The division
  // drops the remainder: 48000 frames by 4 give 12000, and 1000 by 3 give 333.
  if (frames <= 0 || fraction < 2 || fraction > 32) return nullptr;
  return dispatcher.getSampleFiles().newBuffer(unsigned(frames / fraction), unsigned(channels), false);
}

void addMultiplyBuffer(Dispatcher& dispatcher, MediaBufferAudio* audio, int frames, int channels, int fraction) {
  // Only a MediaBufferAudioNg has this field; other buffers are left alone. A null from
  // newMultiplyBuffer is stored too and replaces what was there.
  if (auto* buffer = dynamic_cast<MediaBufferAudioNg*>(audio))
    buffer->multiply = newMultiplyBuffer(dispatcher, frames, channels, fraction);
}

// The argument is a list: the numbers, the paths and, if given, the project. Without the first two
// the request is dropped. A successful read sends the buffer first and then, for two of the
// actions, a message for each zone.
void readAudioFile(Dispatcher& dispatcher, StandardMessage* message) {
  const auto* list = dynamic_cast<ArrayList*>(message->getArg());
  auto* numbers = list ? list->get<ParamValueArray>(0) : nullptr;
  const auto* paths = list ? list->get<ArrayList>(1) : nullptr;
  if (!numbers || !paths) return;
  const int action = intAt(message, 3), minimumLength = intAt(message, 4);
  SampleFiles::Request request;
  // Entries that aren't strings are skipped, and the other paths keep their order.
  for (size_t i = 0; i < paths->size(); ++i)
    if (const auto* path = paths->get<String>(i)) request.paths.push_back(path->str());
  if (const auto* project = list->get<String>(2)) request.project = project->str();
  request.recordable = intAt(message, 1);
  // A negative length becomes 0 here; cast directly, it would turn into a huge unsigned number.
  request.minimumLength = unsigned(std::max(minimumLength, 0));
  // The buffer in the message matters only to the two appending actions; for others it is ignored.
  if (action == kAppendToBuffer || action == kAppendToBufferWithZones)
    request.appendTo = dynamic_cast<MediaBufferAudio*>(message->getValue());

  float sampleRate = 0;
  std::vector<SampleFiles::Zone> zones;
  // The sample rate and the zones are results, filled in by this call.
  MediaBufferAudio* audio = dispatcher.getSampleFiles().readAudioFilesForMSamp(request, sampleRate, zones);
  if (!audio) return;
  // The multiply buffer is sized by the requested minimum length, not by the audio that was read,
  // and has two channels. A minimum length of 0 therefore gives none.
  addMultiplyBuffer(dispatcher, audio, minimumLength, 2, intAt(message, 6));
  // The array is still part of the message's argument, so the rate goes back to the module in
  // place 0 of the answer.
  numbers->set(0, sampleRate);
  const int buffer = intAt(message, 2);
  // The module and the buffer number are read while the message is still the request; answer()
  // hands it on, and the loop below needs both.
  const entityId module = message->getSourceEid();
  answer(dispatcher, message, kReadAudioFile, audio);
  if (action != kNewBufferAndZones && action != kAppendToBufferWithZones) return;
  // Each zone goes out as start, end and buffer number, after the answer that brings the audio
  // these refer to.
  for (const auto& [start, end] : zones) {
    auto* zone = ParamValueArray::newArray(dispatcher.mm(), 3);
    for (const ParamValue value : {ParamValue(start), ParamValue(end), ParamValue(buffer)}) zone->add(value);
    dispatcher.sendMessage(
        StandardMessage::newStandardMsg(dispatcher.mm(), kAddSampleZone, dispatcher.getEntityId(), module, zone));
  }
}

// Deletes only files that isTemporary() accepts; others stay and are reported. One failure doesn't
// stop the rest, and a value that isn't a list leaves nothing to do.
void deleteTmpFiles(Dispatcher& dispatcher, StandardMessage* message) {
  const auto* paths = dynamic_cast<ArrayList*>(message->getValue());
  for (size_t i = 0; paths && i < paths->size(); ++i) {
    const auto* path = paths->get<String>(i);
    if (!path) continue;
    if (!platform::isTemporary(path->str())) {
      dispatcher.error("Dispatcher.deleteTmpFiles, non-tmp file: %s\n", path->getCString());
    } else if (const std::error_code failure = platform::removeFile(path->str())) {
      dispatcher.error("Dispatcher.deleteTmpFiles, err deleting file: %s err: %d\n", path->getCString(),
                       failure.value());
    }
  }
}

// Buffers -------------------------------------------------------------------------------------------------------------

void copyBufferSegment(Dispatcher& dispatcher, StandardMessage* message) {
  const auto* audio = dynamic_cast<MediaBufferAudio*>(message->getValue());
  if (!audio) return;
  // When no segment can be made the module hears nothing; its request is simply not answered.
  if (auto* segment = dispatcher.getSampleFiles().copyBufferSegment(*audio, floatAt(message, 0), floatAt(message, 1)))
    answer(dispatcher, message, kBufferSegmentCopied, segment);
}

// Negative frames count as 0. The multiply buffer, sized from the same frames and channels, is
// attached before the answer, so the module receives both together.
void allocNGSampleBuffer(Dispatcher& dispatcher, StandardMessage* message) {
  const int frames = intAt(message, 1), channels = intAt(message, 2);
  auto* buffer = dispatcher.getSampleFiles().newBuffer(unsigned(std::max(frames, 0)), unsigned(channels), true);
  if (!buffer) return;
  addMultiplyBuffer(dispatcher, buffer, frames, channels, intAt(message, 4));
  answer(dispatcher, message, kAllocNGSampleBuffer, buffer);
}

// This answers even when there is no buffer: a fraction outside 2 to 32 sends a null value.
void allocLoopMultiplyBuffer(Dispatcher& dispatcher, StandardMessage* message) {
  answer(dispatcher, message, kNewLoopMultiplyBuffer,
         newMultiplyBuffer(dispatcher, intAt(message, 1), intAt(message, 2), intAt(message, 4)));
}

// Slices --------------------------------------------------------------------------------------------------------------

void runSliceAnalysis(Dispatcher& dispatcher, StandardMessage* message) {
  const int buffer = intAt(message, 0), count = intAt(message, 2);
  const auto* audio = dynamic_cast<MediaBufferAudio*>(message->getValue());
  std::vector<float> slices;
  // A grid needs only the count, so it works without audio; finding slices by analysis does not.
  if (intAt(message, 1)) {
    slices = runSliceAnalysisGrid(count);
  } else if (audio) {
    const double rate = sampleRateFor(dispatcher, message->getSourceEid().domain);
    // Number 4 is in milliseconds and becomes frames: 50 at a rate of 48000 gives 2400.
    const int minLength = quarlo_primitive::clampToInt(0.001 * double(floatAt(message, 4)) * rate);
    slices = runSliceAnalysisAuto(audio, rate, floatAt(message, 3), unsigned(count), unsigned(std::max(minLength, 0)));
  } else {
    return dispatcher.error("MultiSampler.sliceSample2, buff: %d NO AUDIO\n", buffer);
  }
  MemoryManager* mm = dispatcher.mm();
  // If no slices were found, the list is empty but is still sent.
  auto* list = ArrayList::newArray(mm, slices.size());
  for (const float start : slices) list->add(quarlo_base::Float::newFloat(mm, start));
  auto* numbers = ParamValueArray::newArray(mm, 2);
  numbers->add(buffer);
  numbers->add(0);  // a new analysis; 1 says that the module had one
  // The result is a new message and not a reply, so its argument holds just the buffer number and
  // the flag.
  dispatcher.sendMessage(StandardMessage::newStandardMsg(mm, kSliceAnalysis, dispatcher.getEntityId(),
                                                         message->getSourceEid(), numbers, list));
}

// Memory --------------------------------------------------------------------------------------------------------------

void updateSampleRamReport(Dispatcher& dispatcher) {
  // The total is shared, so a change in one module alters what is left for the rest, and all
  // engines are told.
  MemoryManager* mm = dispatcher.mm();
  const float available = dispatcher.getSampleMemory().getAvailableSampleMemMB();
  dispatcher.sendMessageToAllEngines(StandardMessage::newStandardMsg(
      mm, kAvailableSampleRam, dispatcher.getEntityId(), {}, nullptr, quarlo_base::Float::newFloat(mm, available)));
}

// The figure replaces the module's earlier one, so repeated reports don't add up.
void updateSampleRamReportForModule(Dispatcher& dispatcher, StandardMessage* message) {
  const auto* megabytes = dynamic_cast<quarlo_base::Float*>(message->getValue());
  if (!megabytes) return;
  dispatcher.getSampleMemory().set(message->getSourceEid(), megabytes->getFloatValue());
  updateSampleRamReport(dispatcher);
}

// A module that never reported a size has no entry to remove; the report goes out all the same.
void removeModuleFromSampleRamReport(Dispatcher& dispatcher, Message* message) {
  dispatcher.getSampleMemory().remove(message->getSourceEid());
  updateSampleRamReport(dispatcher);
}

void freeNGSampleBuffer(Dispatcher& dispatcher, StandardMessage* message) {
  // This drops the message's own hold on the buffer. The counted megabytes don't change here, but
  // with the module's next kUsedSampleRamMB or kSampleRamGone.
  message->setValue(nullptr);
  updateSampleRamReport(dispatcher);
}

}  // namespace

// kReadAudioFile and kAllocNGSampleBuffer name both the request and its answer; the other answers
// have types of their own.
std::span<const Route> sampleRoutes() {
  static constexpr Route kRoutes[] = {
      route<StandardMessage, getAudioWaveSegment>(kGetAudioWaveSegment),
      route<StandardMessage, getAudioWaveUpdate>(kGetAudioWaveUpdate),
      route<StandardMessage, autoSaveRecordingToFile>(kAutoSaveRecordingToFile),
      route<StandardMessage, readAudioFile>(kReadAudioFile),
      route<StandardMessage, copyBufferSegment>(kCopyBufferSegment),
      route<StandardMessage, allocNGSampleBuffer>(kAllocNGSampleBuffer),
      route<StandardMessage, freeNGSampleBuffer>(kFreeNGSampleBuffer),
      route<StandardMessage, allocLoopMultiplyBuffer>(kAllocLoopMultiplyBuffer),
      route<StandardMessage, runSliceAnalysis>(kRunSliceAnalysis),
      route<StandardMessage, updateSampleRamReportForModule>(kUsedSampleRamMB),
      route<Message, removeModuleFromSampleRamReport>(kSampleRamGone),
      route<StandardMessage, deleteTmpFiles>(kDeleteTmpFiles),
  };
  return kRoutes;
}

}  // namespace quarlo_model
