/*
 * Runs a sampler module's life cycle, event handling and audio rendering over two lists, zones and
 * buffers, in which each zone names its buffer by index. Stored or copied lists pass through
 * takeRecordsOf, which clones and repairs them before they become the module's own; voices and
 * audio are attached later and may be null until then. An event is offered to the transport,
 * editor and dispatcher handlers in turn, and slow work goes out through askDispatcher and comes
 * back as a later event. In each block, render routes notes to the voices, runs the record heads,
 * clears the outputs, mixes the zones, then applies gain, bypass fade and meters.
 */
#include "model/modules/samplers/live/multi_sampler.h"

#include <cstdarg>
#include <cstdio>

#include "model/music/gain.h"
#include "model/runtime/events/file_message.h"
#include "model/runtime/events/param_change.h"
#include "model/runtime/events/transport_ids.h"
#include "model/runtime/primitive/param_value_groups.h"
#include "platform/vector.h"

namespace quarlo_module {

using namespace quarlo_event;

// Helpers -------------------------------------------------------------------------------------------------------------

MultiSampler::Payload::Payload(Event* event) {
  // An event of neither kind leaves arg and value null. The handlers see that as a missing
  // argument, since their casts then give null and indexIn gives its fallback.
  if (const auto* message = dynamic_cast<StandardMessage*>(event)) {
    arg = message->getArg(), value = message->getValue(), sender = message->getSourceEid();
  } else if (const auto* command = dynamic_cast<StandardCommand*>(event)) {
    arg = command->getArg(), value = command->getValue(), sender = command->getSourceEid();
  }
}

// A missing index becomes ~0u by default, and a negative one turns into a very large number, so
// both lie beyond the end of any list instead of hitting record 0 by accident. Callers that want
// the first record as fallback pass 0.
unsigned MultiSampler::indexIn(const Object* object, unsigned otherwise) {
  return unsigned(integerOr(object, int(otherwise)));
}

String* MultiSampler::formatted(const char* format, ...) const {
  char characters[64];
  va_list arguments;
  va_start(arguments, format);
  // The text is cut at 63 characters, as the last place goes to the terminating zero.
  std::vsnprintf(characters, sizeof characters, format, arguments);
  va_end(arguments);
  return text(characters);
}

ParamValueArray* MultiSampler::numbers(std::initializer_list<ParamValue> values) const {
  ParamValueArray* array = ParamValueArray::newArray(mm(), values.size());
  for (const ParamValue& value : values) array->add(value);
  return array;
}

// The request carries this module's id as sender unless a requester is given. Nothing is returned
// here: results come later as events, so the lists may have changed by the time an answer is
// handled.
void MultiSampler::askDispatcher(unsigned type, Object* arg, Object* value, std::optional<entityId> requester) {
  // When the program ends, the dispatcher has gone before the projects, and has cleared up by itself.
  if (Domain* domain = getDomain(); domain && domain->getConnection(quarlo_base::kDispatcherDomain))
    domain->sendMessage(StandardMessage::newStandardMsg(mm(), type, requester.value_or(getEntityId()),
                                                        domainEntity(quarlo_base::kDispatcherDomain), arg, value));
}

double MultiSampler::sampleRateOf(const BufferInfo& buffer) const {
  constexpr float kHighestRate = 768000;
  const float rate = quarlo_base::currentValue(buffer.origSampleRate);  // a save asks too
  // A rate that is zero, negative, NaN or above the limit gives way to the engine's rate, as both
  // comparisons fail for NaN too. So 44100 is kept and 0 is replaced.
  return rate >= 1 && rate <= kHighestRate ? rate : preparedFor().sampleRate;
}

// Life ----------------------------------------------------------------------------------------------------------------

ModuleMeta* MultiSampler::createModuleMeta() {
  ModuleMeta* meta = ModuleType::createModuleMeta();
  const HeapScope heap;
  meta->shortName = String::newFromCString(nullptr, kClass.title);
  return meta;
}

void MultiSampler::initSelf() {
  StandardModule::initSelf();
  // Null lists with a count of 1 make one new zone and one new buffer, so the module starts with
  // both lists filled.
  takeRecordsOf(nullptr, 1, nullptr, 1);
}

void MultiSampler::fields(Fields& f) {
  constexpr float kHueOfOlderFiles = 20;
  StandardModule::fields(f);
  f.segment();
  Ref<Object> reserved;
  // Counts are taken from the lists only for writing. For reading they start at 1 and are replaced
  // by what the file holds. The order of the calls below is the layout of the stored data, so it
  // has to stay as it is, with the unused reference in its place.
  uint32_t buffers = f.reading() ? 1 : numBuffers(), zones = f.reading() ? 1 : numZones();
  f.ref(reserved);
  f.u32(buffers);
  f.u32(zones);
  f.ref(zones_);
  f.ref(buffers_);
  f.f32(nextBufferHue_, kHueOfOlderFiles);
  f.u32(majorMode_, kCustomMajorMode);
  // The lists just read serve as the source and are then replaced by checked copies. That works
  // because takeRecordsOf assigns the members only after it has read everything.
  if (f.reading()) takeRecordsOf(zones_, zones, buffers_, buffers);
}

void MultiSampler::copyFrom(Object* object) {
  StandardModule::copyFrom(object);
  const auto* source = as<const MultiSampler>(object);
  takeRecordsOf(source->zones_, source->numZones(), source->buffers_, source->numBuffers());
  majorMode_ = source->majorMode_;
  nextBufferHue_ = source->nextBufferHue_;
}

// Copies, at rest. A damaged file may count anything, list anything, and one record twice.
void MultiSampler::takeRecordsOf(const ArrayList* zones, unsigned zoneCount, const ArrayList* buffers,
                                 unsigned bufferCount) {
  // The smallest of the stated count, the list's real size and kMostRecords wins, but never less
  // than 1. A count of 500 over a list of 3 gives 3; a null list gives 1, for which a new record
  // is made.
  const auto held = [](const ArrayList* list, unsigned count) {
    return std::max(std::min({count, list ? unsigned(list->size()) : 0, kMostRecords}), 1u);
  };
  ArrayList *ownZones = ArrayList::newArray(mm()), *ownBuffers = ArrayList::newArray(mm());
  for (unsigned i = 0; i < held(buffers, bufferCount); ++i) {
    BufferInfo* stored = buffers ? buffers->get<BufferInfo>(i) : nullptr;
    // Cloning each entry also separates a record that is listed twice: it becomes two records that
    // can be changed independently.
    auto* buffer = stored ? cloneOf(stored) : newBufferInfo(i);
    // Serials go on counting from earlier lists instead of restarting, so an answer asked for on
    // behalf of a replaced buffer does not match a new one that has the same index.
    buffer->serial = ++lastSerial_;
    ownBuffers->add(buffer);
  }
  for (unsigned i = 0; i < held(zones, zoneCount); ++i) {
    ZoneInfo* stored = zones ? zones->get<ZoneInfo>(i) : nullptr;
    auto* zone = stored ? cloneOf(stored) : newZoneInfo(i);
    // The buffers have to be complete by now, because this check needs their final number. With 2
    // buffers, a zone that names buffer 5 is sent to buffer 0.
    if (zone->buffer() >= ownBuffers->size()) zone->store(kZoneBuffer, 0);
    ownZones->add(zone);
  }
  zones_ = ownZones;
  buffers_ = ownBuffers;
  // This has to follow the assignments above, as numZones and getZoneInfo read the members. Going
  // from the last zone down, an unlock is already stored when the zones before it are checked.
  for (unsigned i = numZones(); i-- > 0;)
    if (isTapTakenFrom(i)) getZoneInfo(i)->store(kLockToRecTap, 0);
  // Index 0 is valid in both lists, since neither is ever left empty here.
  currZone_ = currBuffer_ = 0;
}

void MultiSampler::preProdSetup(EngineContext* context) {
  StandardModule::preProdSetup(context);
  for (unsigned n = 0; n < kAudioPorts; ++n)
    for (unsigned first : {kFirstInput, kFirstOutput})
      if (Port* port = getPortByParamId(first + n)) port->setEnableMetering(true);
  // Levels lie in pairs, two channels for each port or zone, so zone 3 has items 6 and 7. Zone
  // levels are reset up to the highest number of zones, not just for those that exist now.
  for (unsigned id : {kInputLevels, kOutputLevels, kZoneLevels})
    for (unsigned i = 0; i < 2 * (id == kZoneLevels ? std::max(numZones(), maxZones()) : kAudioPorts); ++i)
      rawSetParamForAllPresets(id, i, kNoLevel);

  for (unsigned i = 0; i < numBuffers(); ++i) {
    BufferInfo& buffer = *getBufferInfo(i);
    if (buffer.audio) takeOwnCopyOfAudio(buffer);
    if (buffer.isLoop()) looperOf(buffer);
  }
  for (unsigned i = 0; i < numZones(); ++i) {
    ZoneInfo& zone = *getZoneInfo(i);
    // A zone may have been stored while it played. It starts at rest here, since its new voices
    // have nothing triggered.
    zone.store(kPlay, 0);
    zone.store(kZoneState, kZoneIsUp);
    zone.voices = newVoicesFor(zone);
    zone.voices->prepare();
    zone.orderedVoices = 0;
    applyZone(i);
  }
}

void MultiSampler::autoConnect() {
  autoConnectPort(kMidiIn, kMidiPort, kPlainSignal, kOutputPort);
  // An input port may be absent, so it is looked up before it is connected.
  if (getPortByParamId(kFirstInput)) autoConnectPort(kFirstInput, kAudioPort, kPlainSignal, kOutputPort);
  autoConnectPort(kFirstOutput, kAudioPort, kPlainSignal, kInputPort);
}

// Only here has the module the address that answers can come to.
void MultiSampler::initProductionData() {
  StandardModule::initProductionData();
  subscribeToEngineEvents({kMidiPanic, kClockStart, kClockStop});
  for (unsigned i = 0; i < numBuffers(); ++i) createSampleBuffersForBuffer(i);
}

// The records stay in their lists and only lose what they hold. Code that runs afterwards
// therefore has to cope with null voices, looper and audio.
void MultiSampler::releaseRecords() {
  for (unsigned i = 0; i < numZones(); ++i) releaseVoices(*getZoneInfo(i));
  for (unsigned i = 0; i < numBuffers(); ++i) {
    BufferInfo& buffer = *getBufferInfo(i);
    deleteTemporaryFiles(buffer);
    buffer.releaseButtons();
    buffer.looper = nullptr;
    buffer.audio = nullptr;
  }
}

void MultiSampler::deInitProductionData() {
  // The order matters: the audio is let go before the dispatcher is told that it is gone, and the
  // base class shuts down last, after the request has been sent.
  releaseRecords();
  askDispatcher(kSampleRamGone, nullptr, nullptr);
  StandardModule::deInitProductionData();
}

void MultiSampler::reinitializeBuffers(EngineContext* context) {
  StandardModule::reinitializeBuffers(context);
  for (unsigned i = 0; i < numBuffers(); ++i)
    if (Looper* looper = getBufferInfo(i)->looper) looper->tap = MediaBufferAudio::newAudioBuffer(mm(), context, 2);
  for (unsigned i = 0; i < numZones(); ++i) {
    if (ZoneVoices* voices = getZoneInfo(i)->voices) voices->reinitializeBuffers(context);
    updateSoundOfZone(i);
  }
}

void MultiSampler::loadPropertiesFromModule(StandardModule* module) {
  StandardModule::loadPropertiesFromModule(module);
  const auto* source = as<const MultiSampler>(module);
  // The old counts are read and the old records released before takeRecordsOf replaces the lists,
  // because both steps work on the current ones.
  const unsigned oldZones = numZones(), oldBuffers = numBuffers();
  releaseRecords();
  takeRecordsOf(source->zones_, source->numZones(), source->buffers_, source->numBuffers());
  majorMode_ = source->majorMode_;
  nextBufferHue_ = source->nextBufferHue_;
  for (unsigned i = 0; i < numBuffers(); ++i) getBufferInfo(i)->audio = nullptr;  // it would be the other's
  // Paths copied from the other module are translated by that module first; a null path stays
  // null. The buffers are set up after this, so that they see the translated paths.
  manageAudioFilePaths([&](String* path) { return path ? text(source->audioFileFor(path)) : nullptr; });
  for (unsigned i = 0; i < numBuffers(); ++i) createSampleBuffersForBuffer(i);
  for (unsigned i = 0; i < numZones(); ++i) rebuildVoicesForZone(i);
  notifyDispatcherOfSampleAllocationChange();
  announceNewRecords(oldZones, oldBuffers);
}

// Events --------------------------------------------------------------------------------------------------------------

void MultiSampler::handleEvent(Event* event) {
  const unsigned type = event->getEventType();
  // A save request is handled entirely by saveWithBuffers and does not reach the base class from
  // here. The notice that the file was saved goes the other way round: the base class sees it
  // first, then fileWasSaved.
  if (auto* message = type == kFileWillBeSaved ? dynamic_cast<FileMessage*>(event) : nullptr)
    return saveWithBuffers(*message);
  if (handleTransportEvent(type) || handleEditorCommand(event) || handleDispatcherAnswer(event)) return;
  StandardModule::handleEvent(event);
  if (const auto* message = type == kFileWasSaved ? dynamic_cast<FileMessage*>(event) : nullptr) fileWasSaved(*message);
}

bool MultiSampler::handleTransportEvent(unsigned type) {
  if (type != kMidiPanic && type != kClockStart && type != kClockStop) return false;
  for (unsigned i = 0; i < numZones(); ++i) {
    ZoneInfo& zone = *getZoneInfo(i);
    if (type != kMidiPanic) {
      BufferInfo& buffer = *getBufferInfo(zone.buffer());
      // Start and stop both forget which zones lost to a later one of their mute group.
      zone.isOutdone = false;
      const bool starts = type == kClockStart, joins = starts && zone.isLocked();
      // This comes before the link check below, so a fresh loop waits for the song even if its
      // zone isn't linked to the transport.
      if (starts && buffer.isFresh) buffer.awaitsSong = buffer.isLoop();
      if (!zone.intValue(kLinkToTransport)) continue;
      // On a start, a linked zone locked to a loop waits for the song instead of being set to
      // play. If it is locked to a buffer that is no loop, it is started only when it isn't
      // playing yet. Other linked zones are set to 1 at a start, and on a stop every linked zone
      // is set to 0.
      if (joins && buffer.isLoop())
        buffer.awaitsSong = true;  // also one that plays: of a mute group the last one goes on
      else if (!joins || !zone.intValue(kPlay))
        setParamById(kPlay, i, int(starts));
    } else if (zone.voices) {
      zone.voices->abortAll();
    }
  }
  return true;
}

bool MultiSampler::handleEditorCommand(Event* event) {
  constexpr double kNewBufferSeconds = 5;
  const Payload sent(event);
  // Without a triple, the stretch runs from 0 to 100 and the zone is a free one.
  const auto stretch = [&] {
    const auto* triple = dynamic_cast<ParamValueTriple*>(sent.arg);
    return triple ? std::array<ParamValue, 3>{triple->value1, triple->value2, triple->value3}
                  : std::array<ParamValue, 3>{0.f, 100.f, kFreeZone};
  };
  switch (event->getEventType()) {
    case kGetAudioWaveSegment:
    case kGetAudioWaveUpdate:
      forwardWaveformRequest(event);
      break;
    case kAddZone: {
      const auto [start, end, type] = stretch();
      if (hasRoomForZones(1)) addNewZone(type.asInt(), indexIn(sent.value, 0), start.asFloat(), end.asFloat());
      break;
    }
    case kAddZoneAndBuffer:
      // Room for the zone is checked before any copying is asked for. The dispatcher gets a clone
      // of the audio with the two bounds and the rate, and the work goes on in segmentArrived.
      if (const BufferInfo* source = getBufferInfo(indexIn(sent.value, 0));
          source && source->audio && hasRoomForZones(1))
        askDispatcher(kCopyBufferSegment, numbers({stretch()[0], stretch()[1], float(sampleRateOf(*source))}),
                      source->audio->clone());
      break;
    case kAddBuffer:
      // A new buffer is the last in the list, hence numBuffers() - 1 in the two calls below. If
      // there is no room for one, neither is made.
      if (!setupNewBuffer()) break;
      createBlankAudioBuffer(numBuffers() - 1, kNewBufferSeconds, 2);
      updateBufferLabels(numBuffers() - 1);
      break;
    case kMakeBlankBuffer:
      if (const auto* seconds = dynamic_cast<Float*>(sent.arg))
        createBlankAudioBuffer(indexIn(sent.value), seconds->getFloatValue(), 2);
      break;
    case kDeleteZone:
      deleteZone(indexIn(sent.arg), false);
      break;
    case kDeleteBuffer:
      deleteBuffer(indexIn(sent.arg));
      break;
    case kMoveZone:
      // The second value is a gap between items, not a final index. As ListEdit::move counts, item
      // 1 put into gap 3 ends up at index 2, because its own removal shifts the rest down.
      moveZone(indexIn(sent.arg), int(indexIn(sent.value, 0)));
      break;
    case kMoveBuffer:
      moveBuffer(indexIn(sent.arg), int(indexIn(sent.value, 0)));
      break;
    case kReallocMultiplyBuffer:
      reallocLoopMultiplyBuffer(indexIn(sent.value));
      break;
    case kRunSliceAnalysis:
      runSliceAnalysis(indexIn(sent.arg), sent.sender);
      break;
    case kReloadSliceAnalysis:
      reloadSliceAnalysis(indexIn(sent.arg), sent.sender);
      break;
    case kSaveSliceAnalysis:
      if (BufferInfo* buffer = getBufferInfo(indexIn(sent.arg)))
        buffer->sliceInfoList = dynamic_cast<ArrayList*>(cloneOf(sent.value));
      break;
    case kApplySliceEdits:
      editSlices(indexIn(sent.arg), dynamic_cast<ArrayList*>(sent.value));
      break;
    case kAnnounceBuffer:
      setBufferParamsChanged(indexIn(sent.value));
      break;
    case kAnnounceZone:
      setZoneParamsChanged(indexIn(sent.value));
      break;
    default:
      // An unknown type is left for handleDispatcherAnswer and then the base class.
      return false;
  }
  return true;
}

bool MultiSampler::handleDispatcherAnswer(Event* event) {
  const Payload answer(event);
  switch (event->getEventType()) {
    case kReadAudioFile:
      audioFilesArrived(answer);
      break;
    case kAddSampleZone: {  // one for each file; the user hears once that there are too many
      const auto* file = dynamic_cast<ParamValueArray*>(answer.arg);
      // The answer names its buffer by serial, as the index may have changed while the file was
      // being read. If the buffer is gone, the answer is dropped.
      const std::optional<unsigned> buffer = file ? findBuffer(file->get(kStretchBuffer).asInt()) : std::nullopt;
      if (!buffer || refusesZonesOfFiles_) break;
      // The first refusal is remembered and ends the checks for the files that follow. With room
      // for 2 of 5 files, the third sets the flag and the last two stop at the test above.
      refusesZonesOfFiles_ = !hasRoomForZones(1);
      if (!refusesZonesOfFiles_)
        addNewZone(kFreeZone, *buffer, file->get(kStretchStart).asFloat(), file->get(kStretchEnd).asFloat());
      break;
    }
    case kAllocNGSampleBuffer:
      blankAudioArrived(answer);
      break;
    case kBufferSegmentCopied:
      segmentArrived(answer);
      break;
    case kNewLoopMultiplyBuffer:
      multiplyBufferArrived(answer);
      break;
    case kRecordingWasSaved:
      recordingWasSaved(answer);
      break;
    case kPrepareForModule:
      voicesArrived(dynamic_cast<ZoneVoices*>(answer.value));
      break;
    case kWriteSliceClip:
      midiClipWasWritten(answer);
      break;
    default:
      return false;
  }
  return true;
}

// Rendering -----------------------------------------------------------------------------------------------------------

// It cuts the other zones of its mute group.
void MultiSampler::noteWillStart(unsigned starting, unsigned slot) {
  if (const unsigned buffer = getZoneInfo(starting)->buffer(); !getBufferInfo(buffer)->audio)
    error("MultiSampler.prepareNote, no buffer at index: %u buff: %u\n", starting, buffer);
  const int group = getZoneInfo(starting)->intValue(kZoneMuteGroup);
  // As an unsigned number a negative group is very large, so this one comparison turns away both
  // negative groups and those beyond the last. Such a zone cuts no others.
  if (unsigned(group) >= kMuteGroups) return;
  getZoneInfo(starting)->isOutdone = false;
  for (unsigned i = 0; i < numZones(); ++i) {
    ZoneInfo& zone = *getZoneInfo(i);
    if (i == starting || zone.intValue(kZoneMuteGroup) != group) continue;
    if (zone.voices) zone.voices->abortAll(slot);
    zone.isStopped = true;
    // Only zones before the starting one are marked, and a mark set earlier stays. If zone 2
    // starts, zones 0 and 1 of its group become outdone, while zone 3 is merely stopped.
    zone.isOutdone |= i < starting;
    // The voices have been dealt with above, so the value is only shown; setParamById would act on
    // it.
    showRecordParam(kPlay, i, 0);
  }
}

void MultiSampler::routeNote(const MidiEvent& event, unsigned slot) {
  const float note = event.getNoteNum(), velocity = event.getVelocity();
  const auto channel = int(event.getChannel()), key = music::toWhole(note);
  for (unsigned i = 0; i < numZones(); ++i) {
    const ZoneInfo& zone = *getZoneInfo(i);
    // A note-off goes to every zone with voices, whatever its mode, channel or ranges. These may
    // have been changed since the note began, and filtering here could leave it sounding.
    if (event.isNoteOffEquivalent()) {
      if (zone.voices) zone.voices->noteOff(event.getChannel(), note, slot);
      continue;
    }
    // A negative channel accepts all channels. The key is rounded for the range test only, while
    // tuning and voices get the note with its fraction. Velocity is capped at 1 for the upper
    // limit, so 1.2 still passes a maximum of 1.
    const int mode = zone.intValue(kMidiInputMode), wanted = zone.intValue(kMidiChannel);
    if (mode == kMidiOff || (wanted >= 0 && wanted != channel) || key < zone.intValue(kMinNote) ||
        key > zone.intValue(kMaxNote) || velocity < zone.limitedValue(kMinVelocity) ||
        std::min(velocity, 1.f) > zone.limitedValue(kMaxVelocity))
      continue;
    if (mode != kMidiPlays) {
      // In this mode the note transposes the zone instead of playing it: note 64 over a base note
      // of 60 sets the tuning to 4.
      setParamById(kCoarseTune, i, note - zone.limitedValue(kBaseNote));
    } else if (zone.voices) {
      // This precedes noteOn so that the rest of the mute group is cut at the same slot in which
      // the new note begins.
      noteWillStart(i, slot);
      zone.voices->noteOn(event.getChannel(), note, velocity, slot);
    }
  }
}

void MultiSampler::renderZones(RenderContext* context) {
  constexpr float kLowestLevel = -100, kLeastChange = 0.01f;
  for (unsigned i = 0; i < numZones(); ++i) {
    const ZoneInfo& zone = *getZoneInfo(i);
    if (!zone.voices) continue;
    const auto output = unsigned(zone.intValue(kZoneOutput));
    // Voices are added to what the output holds, which is why render clears the outputs first. An
    // output number out of range, negative ones included, falls back to the first port.
    zone.voices->addTo(*getAudioBuffer(context, kOutputPort, output < kAudioPorts ? output : 0), context);
    // A zone whose voices have ended by themselves still has its play button on; this turns it off
    // without acting on it.
    if (zone.intValue(kPlay) && !zone.voices->isTriggered()) showRecordParam(kPlay, i, 0);
    for (unsigned c = 0; c < 2; ++c) {
      const float level = music::ratioToLog(zone.voices->level(c));
      // Changes of 0.01 or less are not stored, which spares needless updates. A level below
      // kLowestLevel is skipped too, so the last stored value stays.
      if (level >= kLowestLevel && std::abs(level - getFloatParamById(kZoneLevels, 2 * i + c)) > kLeastChange)
        setFloatParamById(kZoneLevels, 2 * i + c, level);
    }
  }
}

void MultiSampler::applyMasterGain(MediaBufferAudio& out, unsigned frames) {
  constexpr float kCloseEnough = 0.0001f, kGlide = 0.1f;
  const float target = intValue(kMainMute) ? 0 : music::faderMMToRatio(limitedValue(kMasterVolume));
  const bool glides = std::abs(target - masterGain_) >= kCloseEnough;
  const float from = std::exchange(masterGain_, target);
  for (unsigned c = 0; c < out.getNumChannels(); ++c) {
    float* samples = out.channel(c);
    if (glides) {
      // Every channel starts from the same gain, so all follow the same curve, and the value after
      // the last frame carries over to the next block. Each frame covers a tenth of what remains:
      // from 0 to 1 it goes 0.1, 0.19, 0.271. Once the rest is below kCloseEnough, the target is
      // applied directly.
      masterGain_ = from;
      for (unsigned i = 0; i < frames; ++i) samples[i] *= masterGain_ += (target - masterGain_) * kGlide;
    } else {
      platform::scale(samples, samples, target, frames);
    }
  }
}

void MultiSampler::fadeTowards(float openness, RenderContext* context) {
  constexpr float kStep = 1.f / 96;
  const float from = openness_;
  // When the fade is complete the loop is skipped and the samples stay untouched. That is right
  // for 1, and render has already returned by then if it is 0.
  for (unsigned n = 0; from != openness && n < kAudioPorts; ++n) {
    MediaBufferAudio& out = *getAudioBuffer(context, kOutputPort, n);
    for (unsigned c = 0; c < out.getNumChannels(); ++c) {
      // Each channel of each output repeats the same ramp from the block's start. A full fade
      // takes about 96 frames, so a block of 32 covers a third of it; the clamp keeps it from
      // overshooting.
      openness_ = from;
      for (float& sample : out.frames(c).first(context->audioFrames))
        sample *= openness_ = std::clamp(openness, openness_ - kStep, openness_ + kStep);
    }
  }
}

void MultiSampler::checkMeters() {
  for (const auto& [mode, levels] : {std::pair(kInputPort, kInputLevels), {kOutputPort, kOutputLevels}})
    for (unsigned n = 0; n < getNumPorts(kAudioPort, mode); ++n)
      getPort(kAudioPort, mode, n)->checkMeterValues(this, levels, 2 * n);
}

void MultiSampler::render(RenderContext* context) {
  const auto clearOutputs = [&] {
    for (unsigned n = 0; n < kAudioPorts; ++n) getAudioBuffer(context, kOutputPort, n)->zeroBufferData();
  };
  const bool plays = !bypassed();
  // Bypass takes this way out only once the fade has reached 0. Until then the zones go on
  // sounding, and note-offs still count while new notes are ignored. After it, the record heads
  // don't run either.
  if (!plays && openness_ == 0) {  // their note-offs are not heard now; a loop goes on afterwards
    for (unsigned i = 0; i < numZones(); ++i)
      if (ZoneVoices* voices = getZoneInfo(i)->voices) voices->forceMidiNotesOff();
    return clearOutputs();
  }
  MidiEvent* const* slots = midiOf(context, kMidiIn);
  for (unsigned slot = 0; slot < context->controlFrames; ++slot)
    for (const MidiEvent* event = slots[slot]; event; event = event->getNextEvent())
      if ((plays && event->isNoteOnEquivalent()) || event->isNoteOffEquivalent()) routeNote(*event, slot);

  for (unsigned i = 0; i < numBuffers(); ++i) renderRecordHead(i, context);  // which may listen to the last outputs
  clearOutputs();
  renderZones(context);
  // The master volume applies to the first output alone, whereas the bypass fade covers them all.
  // The meters come last, so that they follow both.
  applyMasterGain(*audioOf(context, kFirstOutput), context->audioFrames);
  fadeTowards(plays, context);
  checkMeters();
}

}  // namespace quarlo_module
