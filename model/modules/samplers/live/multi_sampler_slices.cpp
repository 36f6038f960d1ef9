// Cutting a buffer into slices: a zone for each, and a MIDI clip that plays them in their order.
#include "model/modules/samplers/live/multi_sampler.h"
#include "model/modules/samplers/looper/slice_keys.h"
#include "model/music/gain.h"
#include "model/rack/module/module_stack.h"
#include "platform/midi_bytes.h"

namespace quarlo_module {

namespace {

using SliceStarts = std::vector<float, PoolAllocator<float>>;

SliceStarts sliceStartsIn(const ArrayList& list) {
  SliceStarts starts;
  for (size_t i = 0; i < list.size(); ++i)
    if (const auto* start = list.get<Float>(i)) starts.push_back(music::limitValue(start->getFloatValue(), 0, 100));
  std::ranges::sort(starts);
  return starts;
}

float endOfSlice(std::span<const float> starts, size_t slice) {
  return slice + 1 < starts.size() ? starts[slice + 1] : 100;
}

music::SliceKeys keysOfSliceIn(const BufferInfo& buffer, unsigned slice) {
  return music::keysOfSlice(
      int(slice), {music::SliceAssignMode(buffer.intValue(SamplerIds::kSliceAssignMode)),
                   buffer.limitedInt(SamplerIds::kSliceStartNote), buffer.limitedInt(SamplerIds::kSliceChannel)});
}

}  // namespace

// The answer goes straight to who asked.
void MultiSampler::runSliceAnalysis(unsigned index, entityId requester) {
  // Caps only what the search for transients may find. In other modes the buffer's own kNumSlices
  // is the count.
  constexpr int kMostTransients = 64;
  const BufferInfo* buffer = getBufferInfo(index);
  if (!buffer || !buffer->audio) return;
  const int mode = buffer->intValue(kSliceMode);
  const int count = mode == kSliceByTransients ? kMostTransients : buffer->limitedInt(kNumSlices);
  // More sensitivity gives a lower threshold: 0 gives 0.9, the initial 50 gives 0.7, and 100 gives
  // 0.5.
  const auto threshold = float(0.9 - 0.004 * buffer->limitedValue(kSliceSensitivity));
  askDispatcher(kRunSliceAnalysis, numbers({int(index), mode, count, threshold, buffer->limitedValue(kSliceMinLength)}),
                buffer->audio->clone(), requester);
}

// Sends the saved slices to the requester alone, without a new analysis. A missing buffer also
// goes to runSliceAnalysis, which returns at once for it.
void MultiSampler::reloadSliceAnalysis(unsigned index, entityId requester) {
  constexpr int kWasSaved = 1;
  const BufferInfo* buffer = getBufferInfo(index);
  if (!buffer || !buffer->sliceInfoList) return runSliceAnalysis(index, requester);
  getDomain()->sendMessage(StandardMessage::newStandardMsg(mm(), kSliceAnalysis, getEntityId(), requester,
                                                           numbers({int(index), kWasSaved}),
                                                           buffer->sliceInfoList->clone()));
}

// Zones come first: if they do not fit, the clip is not written either, so it cannot hold notes
// for slices that got no zone.
void MultiSampler::editSlices(unsigned buffer, const ArrayList* slices) {
  if (!slices || buffer >= numBuffers()) return;
  const SliceStarts starts = sliceStartsIn(*slices);
  if (applySliceEdits(buffer, starts)) writeMidiClip(buffer, starts);
}

// The buffer's slice zones are used again, in their order.
bool MultiSampler::applySliceEdits(unsigned buffer, std::span<const float> starts) {
  // An empty list leaves the zones alone but counts as success, so editSlices still has a clip
  // written, one without notes.
  if (starts.empty()) return true;
  std::vector<unsigned, PoolAllocator<unsigned>> zones;
  forEachZoneOf(buffer, [&](unsigned i, ZoneInfo& zone) {
    if (zone.intValue(kZoneType) == kSliceZone) zones.push_back(i);
  });
  // Checked before anything is changed, so a refusal leaves the old slices whole. Eight slices
  // over five old zones need room for 3; five over eight give -3.
  if (!hasRoomForZones(int(starts.size()) - int(zones.size()))) {
    announce(kPropSlicesChanged, buffer, integer(0));
    return false;
  }
  for (unsigned slice = 0; slice < starts.size(); ++slice) {
    const float start = starts[slice], end = endOfSlice(starts, slice);
    // With five old zones, slices 0 to 4 take them over and slice 5 gets the first new one.
    const unsigned zone = slice < zones.size() ? zones[slice] : setupNewZone(kFreeZone, buffer, start, end);
    setupSliceZone(buffer, zone, slice, start, end);
    // Told only after setupSliceZone has filled the zone in. The name below is announced for
    // reused zones too, as they may have had another.
    if (slice >= zones.size()) notifyProperty(kPropZoneAdded, integer(zone));
    announce(kPropZoneName, zone, getZoneInfo(zone)->name->clone());
  }
  // Surplus zones go from the back, so that a deletion which moves later zones down cannot spoil
  // the indexes still waiting in the list.
  for (; zones.size() > starts.size(); zones.pop_back()) deleteZone(zones.back(), true);
  return true;
}

// The buffer and the zone must both exist, as neither pointer is tested. What the list below does
// not name, such as kFilterMode, is not reset here for a reused zone.
void MultiSampler::setupSliceZone(unsigned index, unsigned zone, unsigned slice, float start, float end) {
  constexpr float kShortestStage = -38, kLongestStage = 10;
  const BufferInfo& buffer = *getBufferInfo(index);
  const bool withTail = buffer.intValue(kSliceWithTail);
  const music::SliceKeys keys = keysOfSliceIn(buffer, slice);
  // For a slice from 25 to 50 without a tail, the loop starts at 25 with length 25 and loop mode
  // is off. With a tail, playing still starts at 25, but the loop spans 0 to 100 and loop mode is
  // on.
  const std::pair<unsigned, ParamValue> settings[] = {
      {kZoneType, kSliceZone},
      {kPlay, 0},
      {kLatch, 0},
      {kCoarseTune, 0.f},
      {kBaseNote, midi::kMiddleC},
      {kSampleStart, start},
      {kBoundsMode, withTail ? kFreeBounds : kStartAndLength},
      {kLoopStart, withTail ? 0.f : start},
      {withTail ? kLoopEnd : kLoopLength, withTail ? 100.f : end - start},
      {kLoopMode, int(withTail)},
      {kConstLoopPitch, 0},
      {kCrossFade, 0.01f},
      {kVelocitySense, 0.5f},
      {kEnv1Attack, kShortestStage},
      {kEnv1HoldTime, kShortestStage},
      {kEnv1Decay, kShortestStage},
      {kEnv1Sustain, 1.f},
      {kEnv1Release, kLongestStage},
      {kScrubTime, 256.f},
      {kFilterCutoff, 120.f},
      {kFilterResonance, 0.f},
      {kMidiChannel, keys.channel},
      {kMinNote, keys.lowNote},
      {kMaxNote, keys.highNote},
      {kTrackPitch, int(keys.tracksPitch)},
      {kMinVelocity, 0.f},
      {kMaxVelocity, 1.f},
      {kZoneVolume, music::kUnityFader},
      {kZonePan, 0.f},
      {kZoneMute, 0},
  };
  for (const auto& [id, value] : settings) setParamById(id, zone, value);
  getZoneInfo(zone)->name = formatted("S%u", slice + 1);
}

// A zone that has become free is no longer collected by applySliceEdits, so the next edit neither
// overwrites nor deletes it.
void MultiSampler::checkFlipSliceZoneToFree(unsigned index) {
  const ZoneInfo* zone = getZoneInfo(index);
  if (!zone || zone->intValue(kZoneType) != kSliceZone) return;
  showRecordParam(kZoneType, index, kFreeZone);
  announce(kPropSlicesChanged, zone->buffer(), integer(0));
}

// At which the whole buffer lasts as many beats as it says.
void MultiSampler::updateSliceTempo(unsigned index) {
  const BufferInfo& buffer = *getBufferInfo(index);
  // An empty buffer has no tempo, and its length is the divisor below.
  if (!buffer.frames()) return;
  // Four beats in 96000 frames at 48000 Hz give 4 * 60 * 48000 / 96000 = 120.
  const double tempo = buffer.limitedInt(kSliceBeats) * 60 * sampleRateOf(buffer) / buffer.frames();
  announce(kPropSliceTempo, index, Float::newFloat(mm(), float(tempo)));
}

void MultiSampler::updateMidiClip(unsigned index) {
  if (const ArrayList* slices = getBufferInfo(index)->sliceInfoList) writeMidiClip(index, sliceStartsIn(*slices));
}

void MultiSampler::writeMidiClip(unsigned index, std::span<const float> starts) {
  const BufferInfo& buffer = *getBufferInfo(index);
  const int beats = buffer.limitedInt(kSliceBeats);
  // With 4 beats, a slice that starts at 25 percent starts on beat 1.
  const auto beatAt = [beats](float percent) { return percent * float(beats) / 100; };
  ParamValueArray* notes = numbers({});
  // Each note takes four numbers in a row: channel, note, first beat and last beat. Slices without
  // a clip note are left out, so a note's place does not tell its slice.
  for (unsigned slice = 0; slice < starts.size(); ++slice) {
    const music::SliceKeys keys = keysOfSliceIn(buffer, slice);
    if (!keys.clipNote) continue;
    for (const ParamValue number : std::initializer_list<ParamValue>{
             keys.clipChannel(), *keys.clipNote, beatAt(starts[slice]), beatAt(endOfSlice(starts, slice))})
      notes->add(number);
  }
  ArrayList* arguments = ArrayList::newArray(mm());
  // The serial goes along because the index may belong to another buffer by the time the answer
  // comes; midiClipWasWritten finds the buffer by serial.
  arguments->set(kClipNumbers, numbers({int(index), beats, buffer.serial}));
  arguments->set(kClipStackName, text(getGroup() ? getGroup()->nameText() : ""));
  arguments->set(kClipModuleName, text(nameText()));
  if (buffer.midiClipPath) arguments->set(kClipPath, buffer.midiClipPath->clone());
  askDispatcher(kWriteSliceClip, arguments, notes);
}

// Two requests in a row may each have made a file: the later one counts.
void MultiSampler::midiClipWasWritten(const Payload& answer) {
  const auto* arguments = dynamic_cast<ArrayList*>(answer.arg);
  const auto* request = arguments ? arguments->get<ParamValueArray>(kClipNumbers) : nullptr;
  auto* path = dynamic_cast<String*>(answer.value);
  // An answer without a path leaves the buffer's present clip in place.
  if (!request || !path) return;
  const std::optional<unsigned> index = findBuffer(request->get(kClipSerial).asInt());
  // The buffer has gone in the meantime, so no record would refer to the new file.
  if (!index) return deleteTemporaryFile(path->view());
  BufferInfo& buffer = *getBufferInfo(*index);
  // If the path is the same, the file was written over, and deleting it would lose the new clip.
  if (buffer.midiClipPath && !buffer.midiClipPath->equals(path)) deleteTemporaryFile(buffer.midiClipPath->view());
  buffer.midiClipPath = path;
  announce(kPropMidiClipPath, *index, path->clone());
}

}  // namespace quarlo_module
