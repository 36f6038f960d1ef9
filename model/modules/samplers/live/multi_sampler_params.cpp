// The parameters of zones and buffers, and what a change of any parameter does.
#include "model/modules/samplers/live/multi_sampler.h"
#include "model/modules/samplers/live/zone_tuning.h"
#include "platform/midi_bytes.h"

namespace quarlo_module {

namespace {

// Reads and writes the parameters of zones and buffers, and carries out what a new value entails.
// A set stores the value in its record, announces it and then may run the set hook, so the
// handlers below find the new value in the record and are handed the old one. They correct
// dependent values with showRecordParam, which starts no further hook, or with setParamById where
// the other parameter's own consequences are wanted too. Ids that belong to neither kind of record
// go to StandardModule. currZone_ and currBuffer_ choose the target for the controllers'
// parameters.
constexpr float kUntransposedTap = 60;

// What a window is told of a record, in this order: it sets up a zone's panel by the first two.
struct AnnouncedParams : SamplerIds {
  // All ids in one list must be of one kind, as olh_gatherOtherChangedParams takes the count of
  // items from the first. An id left out, such as kScrub or kZoneState, is not told when a whole
  // record is announced.
  static constexpr unsigned kOfZone[] = {kZoneBuffer,
                                         kZoneType,
                                         kPlay,
                                         kLatch,
                                         kCoarseTune,
                                         kZoneOutput,
                                         kLockToRecTap,
                                         kIntervalOffset,
                                         kOctaveOffset,
                                         kDetune,
                                         kSpeed,
                                         kSpeedPitchMode,
                                         kTrackPitch,
                                         kBaseNote,
                                         kSampleStart,
                                         kLoopStart,
                                         kLoopEnd,
                                         kLoopLength,
                                         kEnv1Attack,
                                         kEnv1HoldTime,
                                         kEnv1Decay,
                                         kEnv1Sustain,
                                         kEnv1Release,
                                         kFilterCutoff,
                                         kFilterEnvAmount,
                                         kFilterResonance,
                                         kFilterMode,
                                         kMidiChannel,
                                         kMinNote,
                                         kMaxNote,
                                         kMinVelocity,
                                         kMaxVelocity,
                                         kLinkSampleStart,
                                         kLinkLoopEnd,
                                         kEnv2Attack,
                                         kEnv2HoldTime,
                                         kEnv2Decay,
                                         kEnv2Sustain,
                                         kEnv2Release,
                                         kLfoWaveform,
                                         kLfoUnit,
                                         kLfoFrequency,
                                         kModSource1,
                                         kModSource2,
                                         kModDestination1,
                                         kModDestination2,
                                         kModAmount1,
                                         kModAmount2,
                                         kBendRangeUp,
                                         kBendRangeDown,
                                         kZoneVolume,
                                         kZonePan,
                                         kZoneMute,
                                         kZoneSolo,
                                         kBoundsMode,
                                         kVelocitySense,
                                         kCrossFade,
                                         kLoopMode,
                                         kDirection,
                                         kPalindrome,
                                         kConstLoopPitch,
                                         kScrubTime,
                                         kBoundsQuantMode,
                                         kBoundsQuantFraction,
                                         kLinkToTransport,
                                         kZoneNumVoices,
                                         kMidiInputMode,
                                         kZoneMuteGroup,
                                         kZoneZoomStart,
                                         kZoneZoomEnd,
                                         kLoopLengthNote,
                                         kGridLengthMode,
                                         kStartOnLastEnd,
                                         kResetOnNewLoop,
                                         kPlayOnRecStop};
  // Clear, undo and redo are left out: bufferParamWasSet puts them back to 0 as soon as they are
  // pressed, so they have no lasting value to tell.
  static constexpr unsigned kOfBuffer[] = {kRecOn,          kOverdub,         kInputLevel,         kFeedback,
                                           kBufferInput,    kAllocMultBuffer, kMultBufferFraction, kMultQuantize,
                                           kRecEnable,      kDuckingAmount,   kLooperMode,         kRecStyle,
                                           kSliceMode,      kSliceWithTail,   kNumSlices,          kSliceSensitivity,
                                           kSliceMinLength, kRecThreshold,    kSliceAssignMode,    kAutoSave,
                                           kSliceBeats,     kSliceStartNote,  kSliceChannel,       kRecTapTuning,
                                           kRecTapSpeed,    kRecTapDirection, kZoomStart,          kZoomEnd,
                                           kShowSlicePanel, kRecBeatSync,     kMultiply,           kReplace};
};

// The controllers' parameters that stand for one of the current buffer or zone.
struct CurrentItemParam : SamplerIds {
  struct Row {
    // The target alone decides whether the current zone or the current buffer is meant.
    unsigned id, target;
    bool toggles;  // at every set, so that a momentary pedal records while it is held; else it passes its value on
  };
  static constexpr Row kRows[] = {
      {kCurrBufferRec, kRecOn, true},
      {kCurrBufferOverdub, kOverdub, true},
      {kCurrBufferMultiply, kMultiply, true},
      {kCurrBufferReplace, kReplace, true},
      {kCurrBufferUndo, kLoopUndo, false},
      {kCurrBufferRedo, kLoopRedo, false},
      {kCurrBufferFeedback, kFeedback, false},
      {kCurrBufferInputLevel, kInputLevel, false},
      {kCurrZonePlay, kPlay, true},
      {kCurrZoneLoop, kLoopMode, true},
      {kCurrZoneReverse, kDirection, true},
      {kCurrZoneCutoff, kFilterCutoff, false},
      {kCurrZoneResonance, kFilterResonance, false},
      {kCurrZoneXFade, kCrossFade, false},
  };
};

}  // namespace

// Addressing ----------------------------------------------------------------------------------------------------------

SamplerRecord* MultiSampler::recordFor(unsigned id, unsigned index) const {
  // Whatever is no zone parameter is looked up among the buffers, so callers sort out the module's
  // own ids first. The result can be null for an index without a record.
  return isZoneParam(id) ? as<SamplerRecord>(getZoneInfo(index)) : getBufferInfo(index);
}

ParamValue MultiSampler::getParamById(unsigned id, unsigned index) const {
  if (!isZoneParam(id) && !isBufferParam(id)) return StandardModule::getParamById(id, index);
  if (const SamplerRecord* record = recordFor(id, index)) return record->get(id);
  // The caller gets an empty value, so a wrong index is reported but stops nothing.
  error("MSamp.get%sParm, invalid index! pid: %u zi: %d\n", isZoneParam(id) ? "Zone" : "Buffer", id, int(index));
  return {};
}

unsigned MultiSampler::numParamItems(unsigned id) const {
  return isZoneParam(id) ? numZones() : isBufferParam(id) ? numBuffers() : StandardModule::numParamItems(id);
}

// The order matters: the old value is read before the store, and the hook runs last, when record
// and listeners have the new one. The hook needs both options.notify and the parameter's
// kPfNotify.
void MultiSampler::setParamById(unsigned id, unsigned index, ParamValue value, SetOptions options) {
  if (!isZoneParam(id) && !isBufferParam(id)) return StandardModule::setParamById(id, index, value, options);
  const ParamMeta* meta = getModuleMeta()->getParamMetaForParamId(id);
  if (!meta) return;
  const ParamValue old = getParamById(id, index);
  SamplerRecord* record = recordFor(id, index);
  // Without a record the value is still announced as it came, but nothing is stored and no hook
  // runs.
  if (!record) return setParamChanged(id, int(index), value, options.refNum);
  if (value.tag != ParamValue::kFloat) value = value.asInt();                        // a record holds numbers only
  if (id == kPlay && options.origin == Origin::kController && value == old) return;  // it moves on, but is no new press
  record->store(id, value);
  setParamChanged(id, int(index), value, options.refNum);
  if (options.notify && meta->has(kPfNotify)) runSetHook(id, index, old, value, options.origin);
}

// Stores and announces without the hook, which keeps parameters that depend on each other from
// setting each other in circles: coarse tune shows the speed here, while a speed set by
// setParamById would set coarse tune again. An unchanged value is not announced. The index must be
// valid, since the record is not checked.
void MultiSampler::showRecordParam(unsigned id, unsigned index, ParamValue value) {
  SamplerRecord& record = *recordFor(id, index);
  if (record.get(id) == value) return;
  record.store(id, value);
  setParamChanged(id, int(index), value, 0);
}

// Announcements -------------------------------------------------------------------------------------------------------

void MultiSampler::setZoneParamsChanged(unsigned index) {
  if (const ZoneInfo* zone = getZoneInfo(index))
    for (unsigned id : AnnouncedParams::kOfZone) setParamChanged(id, int(index), zone->get(id), 0);
}

void MultiSampler::setBufferParamsChanged(unsigned index) {
  if (const BufferInfo* buffer = getBufferInfo(index))
    for (unsigned id : AnnouncedParams::kOfBuffer) setParamChanged(id, int(index), buffer->get(id), 0);
}

// Zones go first, then buffers, then the module's own parameters.
void MultiSampler::setAllParamsChanged() {
  for (unsigned i = 0; i < numZones(); ++i) setZoneParamsChanged(i);
  for (unsigned i = 0; i < numBuffers(); ++i) setBufferParamsChanged(i);
  StandardModule::setAllParamsChanged();
}

// Record parameters are passed over here, because olh_gatherOtherChangedParams adds them for all
// indices.
void MultiSampler::olh_setIndexedParamChanged(ParamValueArray* batch, unsigned id) {
  if (!isZoneParam(id) && !isBufferParam(id)) StandardModule::olh_setIndexedParamChanged(batch, id);
}

// The first id of a list stands for the rest when the items are counted. As i stays below that
// count, the record is used without a null check.
void MultiSampler::olh_gatherOtherChangedParams(Domain*, ParamValueArray* batch) {
  for (const std::span<const unsigned> ids :
       {std::span<const unsigned>(AnnouncedParams::kOfZone), std::span<const unsigned>(AnnouncedParams::kOfBuffer)})
    for (unsigned i = 0; i < numParamItems(ids[0]); ++i)
      for (unsigned id : ids) olh_setParamChanged(batch, id, int(i), recordFor(id, i)->currentValueOf(id));
}

// Announces the whole set of flags, and only if it changed. With flags 5, switching on flag 2
// gives 7 and a notice; switching it on again gives 7 and none. The property has to fit the kind
// of record passed.
void MultiSampler::setEnableFlag(SamplerRecord& record, unsigned propertyId, unsigned index, unsigned flag, bool on) {
  const unsigned flags = on ? record.enableFlags | flag : record.enableFlags & ~flag;
  if (std::exchange(record.enableFlags, flags) != flags) announce(propertyId, index, integer(flags));
}

// Changes -------------------------------------------------------------------------------------------------------------

void MultiSampler::paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) {
  if (isZoneParam(id)) return zoneParamWasSet(id, unsigned(index), oldValue);
  if (isBufferParam(id)) return bufferParamWasSet(id, unsigned(index), oldValue);
  moduleParamWasSet(id, newValue);
}

void MultiSampler::moduleParamWasSet(unsigned id, ParamValue value) {
  // Wraps around at both ends: with four items, a step up from 3 gives 0 and a step down from 0
  // gives 3.
  const auto stepped = [](int current, int step, unsigned count) {
    const int next = current + step;
    return next < 0 ? int(count) - 1 : next < int(count) ? next : 0;
  };
  // An empty newValue means toggle. If the current index has no record, nothing happens.
  const auto setForCurrent = [&](unsigned target, std::optional<ParamValue> newValue) {
    const auto index = unsigned(isZoneParam(target) ? currZone_ : currBuffer_);
    if (recordFor(target, index)) newValue ? setParamById(target, index, *newValue) : toggleParam(target, index);
  };
  // Controllers send only the stroke: left at 1, these would miss the next one.
  constexpr unsigned kMomentary[] = {kCurrBufferUndo, kCurrBufferRedo, kPrevBuffer, kNextBuffer, kPrevZone, kNextZone};
  // This resets the stored parameter without its hook. The argument value is a copy and still
  // holds the stroke, which the code below needs.
  if (std::ranges::count(kMomentary, id)) setParamById(id, 0, 0, {.notify = false});
  // For a toggling row the value sent is ignored, so a pedal's 1 and the 0 at its release each
  // flip the target once.
  for (const CurrentItemParam::Row& row : CurrentItemParam::kRows)
    if (row.id == id) return setForCurrent(row.target, row.toggles ? std::nullopt : std::optional(value));

  switch (id) {
    // The number in kGlobalParam counts within the chosen type, so another type starts again at
    // its first entry.
    case kGlobalParamType:
      return setIntParamById(kGlobalParam, 0);
    case kGlobalParam:
      // A result of 0 stands for no parameter, and then nothing is announced. Otherwise all zones'
      // present values are sent, and none is changed.
      if (const unsigned shown = globalZoneParam(unsigned(intValue(kGlobalParamType)), unsigned(value.asInt())))
        for (unsigned i = 0; i < numZones(); ++i) setParamChanged(shown, int(i), getParamById(shown, i), 0);
      return;
    case kPrevBuffer:
    case kNextBuffer:
      // Just the 1 of a stroke steps; a release that sends 0 leaves the current buffer as it is.
      if (value.asInt() == 1) setCurrentBuffer(stepped(currBuffer_, id == kNextBuffer ? 1 : -1, numBuffers()));
      return;
    case kPrevZone:
    case kNextZone:
      if (value.asInt() == 1) setCurrentZone(stepped(currZone_, id == kNextZone ? 1 : -1, numZones()));
      return;
    // This and the next two act at every set, whatever the value is.
    case kCurrBufferClear:
      return clearLoopForCurrBuffer();
    case kCurrBufferMuteAll:
      return toggleMuteOfBuffer(unsigned(currBuffer_));
    case kCurrZoneHalfSpeed:
      return toggleCurrZoneHalfSpeed();
    case kCurrZoneSpeed: {
      constexpr float kSemitones = 24;
      // Maps the controller's range evenly onto -24 to 24 semitones: 0 gives -24 and 127 gives 24.
      // No whole value hits 0 exactly, as 64 gives about 0.19.
      return setForCurrent(kCoarseTune, (value.asFloat() / midi::kHighestDataByte * 2 - 1) * kSemitones);
    }
  }
}

// The field changes before the two notices, so that whoever asks back on hearing them finds the
// new zone.
void MultiSampler::setCurrentZone(int zone) {
  currZone_ = zone;
  notifyProperty(kPropCurrZoneChanged, integer(unsigned(zone)));
  updateRemotesForPropertyChange(kPropCurrZoneChanged, nullptr);
}

// Takes the current zone along: each zone of the buffer is made current in turn, and the last one
// visited stays. A buffer without zones leaves the current zone where it was.
void MultiSampler::setCurrentBuffer(int buffer) {
  currBuffer_ = buffer;
  notifyProperty(kPropCurrBufferChanged, integer(unsigned(buffer)));
  updateRemotesForPropertyChange(kPropCurrBufferChanged, nullptr);
  forEachZoneOf(unsigned(buffer), [this](unsigned zone, ZoneInfo&) { setCurrentZone(int(zone)); });
}

// All go the same way, so that a second press brings all back.
void MultiSampler::toggleMuteOfBuffer(unsigned buffer) {
  // Needs a pass of its own, before any zone is changed. If one of three zones is muted, the first
  // press finds sounding ones and mutes all three; the second finds none and brings back all
  // three.
  bool anySounds = false;
  forEachZoneOf(buffer, [&](unsigned, ZoneInfo& zone) { anySounds |= !zone.intValue(kZoneMute); });
  forEachZoneOf(buffer, [&](unsigned zone, ZoneInfo&) { setParamById(kZoneMute, zone, int(anySounds)); });
}

// One press goes an octave down, the next one up again, with halfSpeedState remembering which is
// due. The octave is set with its hook, so coarse tune and speed follow.
void MultiSampler::toggleCurrZoneHalfSpeed() {
  constexpr int kFarthestOctave = 3;
  ZoneInfo* zone = getZoneInfo(unsigned(currZone_));
  if (!zone) return;
  const int step = zone->halfSpeedState ? 1 : -1, octave = zone->limitedInt(kOctaveOffset) + step;
  // Multiplying by the step tests both directions at once: from octave -3 a step down gives -4 *
  // -1 = 4, which is too far. Returning before the state flips keeps the next press going the same
  // way.
  if (octave * step > kFarthestOctave) return;
  zone->halfSpeedState = !zone->halfSpeedState;
  setParamById(kOctaveOffset, unsigned(currZone_), octave);
}

// Zones ---------------------------------------------------------------------------------------------------------------

void MultiSampler::zoneParamWasSet(unsigned id, unsigned index, ParamValue oldValue) {
  ZoneInfo& zone = *getZoneInfo(index);
  const auto setForBuffer = [&](unsigned target) { setParamById(target, zone.buffer(), zone.get(id)); };
  // Cases that return have dealt with the voices themselves or need nothing from them. Those that
  // break, and ids without a case, end at the last line, which hands the id to the voices.
  switch (id) {
    case kZoneType:
      return zoneTypeWasSet(index, oldValue.asInt());
    case kZoneBuffer:
      // A buffer that does not exist is refused by putting the old one back, without a hook. With
      // two buffers, index 2 is the first to be refused.
      if (zone.buffer() >= numBuffers()) return showRecordParam(id, index, oldValue);
      // Just one zone may be locked to a buffer's tap, so a locked zone that moves to a buffer
      // whose tap is taken loses its lock.
      if (zone.isLocked() && isTapTakenFrom(index)) setParamById(kLockToRecTap, index, 0, {.refNum = 0});
      updateBoundsQuantFraction(index);
      return updateSoundOfZone(index);
    case kPlay:
      // The flag and the preparation come before the trigger, so that both are done when the
      // voices start.
      zone.isStopped = !zone.intValue(id);
      if (zone.intValue(id) == 1) noteWillStart(index);
      if (zone.voices) zone.voices->trigger(zone.intValue(id) == 1);
      return;
    case kCoarseTune:
      return coarseTuneWasSet(index);
    case kIntervalOffset:
    case kOctaveOffset:
    case kDetune: {
      // One tuning can be split in several ways: an octave less 5 semitones is the same as 7
      // semitones. The flag tells coarseTuneWasSet to keep the split the user made. It holds just
      // for this call, as the hook runs inside it.
      const music::ZoneTuning parts{zone.intValue(kOctaveOffset), zone.intValue(kIntervalOffset),
                                    zone.get(kDetune).asFloat()};
      tuningFromParts_ = true;
      setParamById(kCoarseTune, index, parts.semitones());
      tuningFromParts_ = false;
      return;
    }
    case kSpeed:
      // While speed and pitch are separate, a new speed concerns the voices alone. Otherwise it is
      // turned into a tuning, and coarseTuneWasSet then shows the speed that belongs to it.
      if (zone.intValue(kSpeedPitchMode)) break;
      return setParamById(kCoarseTune, index, music::semitonesForSpeed(zone.limitedValue(id)));
    case kSpeedPitchMode:
      // Sets the same tuning again for the sake of its hook, because the limits depend on this
      // mode: a tuning of 36 is cut to 24 when stretching is switched on.
      setParamById(kCoarseTune, index, zone.get(kCoarseTune));
      return rebuildVoicesForZone(index);
    case kZoneNumVoices:
      return rebuildVoicesForZone(index);
    case kBoundsMode:
    case kSampleStart:
    case kLoopStart:
    case kLoopEnd:
    case kLoopLength:
      boundWasSet(id, index);
      break;
    case kLoopLengthNote:  // the pads go below note 0, for loops of seconds
      // Without audio there is no length to work out, and the loop stays as it is. The length is
      // set with its hook, so that boundWasSet can still shorten it to fit behind the start.
      if (const auto length = calcLengthNeededForSemitone(index, zone.get(id).asFloat()))
        setParamById(kLoopLength, index, music::limitValue(*length, 0, 100));
      return;
    case kScrub: {
      // The percentage runs from the earlier of the two starts to the loop's end. With starts at
      // 20 and 40 and the end at 80, a scrub of 25 lands at 35.
      const music::ClipBounds bounds = zone.bounds();
      const float from = std::min(bounds.sampleStart, bounds.loopStart);
      if (zone.voices) zone.voices->scrub(std::lerp(from, bounds.loopEnd, zone.limitedValue(id) / 100));
      return;
    }
    // A solo changes what is heard of the other zones too, so all are worked out anew.
    case kZoneMute:
    case kZoneSolo:
      return updateEffectiveMuteForAllZones();
    case kDirection:
      if (zone.isLocked()) setForBuffer(kRecTapDirection);
      break;
    case kLockToRecTap:
      return lockWasSet(index, oldValue.asInt());
    case kBoundsQuantMode:
      // An unlocked zone quantizes its own bounds. A locked one hands the mode to its buffer
      // instead, provided that holds a loop.
      if (!zone.isLocked()) return updateBoundsQuantFraction(index);
      if (getBufferInfo(zone.buffer())->isLoop()) setForBuffer(kRecBeatSync);
      return;
  }
  if (zone.voices) zone.voices->apply(id);
}

// Handles a type that is already stored. Leaving the loop type gives up beat sync and the lock;
// becoming a loop zone starts from default values. A change between two other types just makes
// sure that there is no lock.
void MultiSampler::zoneTypeWasSet(unsigned index, int oldType) {
  ZoneInfo& zone = *getZoneInfo(index);
  const unsigned buffer = zone.buffer();
  if (zone.intValue(kZoneType) != kLoopZone) {
    if (oldType == kLoopZone) setParamById(kRecBeatSync, buffer, 0);
    setParamById(kLockToRecTap, index, 0);
  } else if (oldType != kLoopZone) {
    // The voices stop before their zone's values are replaced underneath them.
    if (zone.voices) zone.voices->abortAll();
    zone.setDefaultValuesForAllParams();
    zone.isStopped = false;
    // The defaults have overwritten buffer and type as well, so both are put back, the buffer from
    // the copy taken above. These stores are silent; setZoneParamsChanged announces the lot
    // afterwards.
    zone.store(kZoneBuffer, int(buffer));
    zone.store(kZoneType, kLoopZone);
    zone.store(kZoneState, kZoneIsUp);
    zone.store(kMidiInputMode, kMidiOff);
    zone.store(kZoneNumVoices, 1);
    // Set with its hook, which may refuse the lock if another zone has the tap. That is why
    // isLocked is asked again below.
    setParamById(kLockToRecTap, index, 1);
    rebuildVoicesForZone(index);
    applyZone(index);
    setZoneParamsChanged(index);
    if (zone.isLocked() && getBufferInfo(buffer)->isLoop())
      setParamById(kRecBeatSync, buffer, zone.get(kBoundsQuantMode));
  }
  updateBoundsQuantFraction(index);
}

// Brings the tuning into its range and then makes speed, voices, the buffer's tap and the three
// tuning parts agree with it. The allowed range is 48 semitones either way, or 24 if the zone
// stretches or is locked.
void MultiSampler::coarseTuneWasSet(unsigned index) {
  constexpr float kWidest = 48, kWidestStretched = 24;
  ZoneInfo& zone = *getZoneInfo(index);
  const bool stretches = zone.intValue(kSpeedPitchMode);
  const float limit = stretches || zone.isLocked() ? kWidestStretched : kWidest;
  // Values that are not finite are replaced first, since a NaN compares false with both limits and
  // could slip through.
  const float asked = zone.get(kCoarseTune).asFloat(),
              tune = music::limitValue(music::finiteOrZero(asked), -limit, limit);
  showRecordParam(kCoarseTune, index, tune);
  if (!stretches) showRecordParam(kSpeed, index, music::speedForSemitones(tune));
  if (zone.voices) zone.voices->apply(kCoarseTune);
  // The tap counts from 60: a tuning of -12 is sent as 48, and bufferParamWasSet takes the 60 off
  // again to get the speed.
  if (zone.isLocked()) setParamById(kRecTapTuning, zone.buffer(), kUntransposedTap + tune);
  // Parts that gave an allowed tuning stay as they were set. If the sum was cut, say from 36 to 24
  // in a locked zone, they are worked out again so that they match what is heard.
  if (tuningFromParts_ && tune == asked) return;
  const auto parts = music::ZoneTuning::of(tune);
  showRecordParam(kIntervalOffset, index, parts.interval);
  showRecordParam(kOctaveOffset, index, parts.octave);
  showRecordParam(kDetune, index, parts.cents);
}

// Neither start lies behind the loop's end, and the loop's length fits into the buffer.
void MultiSampler::boundWasSet(unsigned id, unsigned index) {
  ZoneInfo& zone = *getZoneInfo(index);
  const bool byLength = zone.intValue(kBoundsMode) == kStartAndLength;
  const float start = zone.limitedValue(kSampleStart), end = zone.limitedValue(kLoopEnd);
  if (id == kBoundsMode) {
    for (unsigned link : {kLinkSampleStart, kLinkLoopEnd}) zone.store(link, int(byLength));
    // Goes through the hook, so that a loop start which now lies behind the end moves the end as
    // well.
    if (byLength) setParamById(kLoopStart, index, start);
  } else if (id == kLoopEnd) {
    // The end wins over the starts: with the end set to 30, a loop start at 50 moves to 30, while
    // a sample start at 10 stays.
    for (unsigned before : {kLoopStart, kSampleStart})
      if (zone.limitedValue(before) > end) showRecordParam(before, index, end);
  } else if (id != kLoopLength && zone.limitedValue(id) > end) {
    // Here the start wins: set to 70 with the end at 60, it takes the end along to 70.
    showRecordParam(kLoopEnd, index, zone.limitedValue(id));
  }
  // Positions and lengths are percentages of the buffer. From a start of 80, a length of 30 is cut
  // to 20. A moved start matters here only in the mode that goes by start and length.
  if ((id == kLoopLength || (id == kSampleStart && byLength)) && start + zone.limitedValue(kLoopLength) > 100)
    showRecordParam(kLoopLength, index, 100 - start);
}

// Leaves out the zone itself, so that a zone which is already locked does not count as its own
// rival.
bool MultiSampler::isTapTakenFrom(unsigned index) const {
  for (unsigned i = 0; i < numZones(); ++i)
    if (i != index && getZoneInfo(i)->isLocked() && getZoneInfo(i)->buffer() == getZoneInfo(index)->buffer())
      return true;
  return false;
}

void MultiSampler::lockWasSet(unsigned index, bool wasLocked) {
  ZoneInfo& zone = *getZoneInfo(index);
  // The zone that has the tap keeps it. The refused lock is taken back without a hook, and the
  // comparison below then finds no change and leaves voices and tuning alone.
  if (zone.isLocked() && isTapTakenFrom(index)) showRecordParam(kLockToRecTap, index, 0);
  if (zone.isLocked() == wasLocked) return;
  if (zone.voices) zone.voices->abortAll();
  if (zone.isLocked()) {
    showRecordParam(kZoneNumVoices, index, 1);
    // The mode has to be cleared before the tuning is set, because coarseTuneWasSet derives the
    // speed only when the zone does not stretch. Setting the tuning with its hook also brings the
    // buffer's tap to 60.
    showRecordParam(kSpeedPitchMode, index, 0);
    setParamById(kCoarseTune, index, 0.f);
    rebuildVoicesForZone(index);
  }
  updateSoundOfZone(index);
}

// Gives the length of one period of the note in percent of the buffer. At 48000 frames a second,
// 100 Hz takes 480 frames, which is 1 percent of a buffer of 48000. Low notes can give more than
// 100, so the caller limits the result.
std::optional<float> MultiSampler::calcLengthNeededForSemitone(unsigned index, float note) const {
  const ZoneInfo* zone = getZoneInfo(index);
  const BufferInfo* buffer = zone ? getBufferInfo(zone->buffer()) : nullptr;
  // An empty buffer would mean a division by zero.
  if (!buffer || !buffer->frames()) return {};
  return float(sampleRateOf(*buffer) / music::noteNumToFreq(note) * 100 / buffer->frames());
}

// Buffers -------------------------------------------------------------------------------------------------------------

void MultiSampler::bufferParamWasSet(unsigned id, unsigned index, ParamValue oldValue) {
  BufferInfo& buffer = *getBufferInfo(index);
  const bool on = buffer.intValue(id);
  switch (id) {
    case kRecOn:  // a second press stops
      return pressLoopButton(id, index, on && !oldValue.asInt());
    // Unlike kRecOn, these pass on the value as it is, so setting 1 twice counts as pressed both
    // times.
    case kOverdub:
    case kReplace:
    case kMultiply:
      return pressLoopButton(id, index, on);
    case kLoopClear:
    case kLoopUndo:
    case kLoopRedo:
      // A 0 does nothing here, so letting go of a button does not repeat its action.
      if (on) id == kLoopClear ? clearLoop(index) : id == kLoopUndo ? loopUndo(index) : loopRedo(index);
      return showRecordParam(id, index, 0);  // also a controller that never sends a 0 can press it again
    case kRecEnable:
      // Both need recording enabled and go off with it, each with its own hook. Enabling it again
      // does not bring them back.
      for (unsigned needsIt : {kLooperMode, kAutoSave})
        if (!on && buffer.intValue(needsIt)) setParamById(needsIt, index, 0);
      return;
    case kLooperMode:  // only a loop has an undo
      return followHistory(index);
    case kFeedback:  // from now on the loop changes in every lap
      // refreshWaveform draws from this mark on. Left where it was, the mark would make the next
      // redraw cover a stretch the head has not changed.
      if (buffer.looper && oldValue.asFloat() == 100) buffer.looper->waveUpdateStart = buffer.looper->head.index();
      return;
    case kSliceBeats:
      // The tempo is updated first, then the clip.
      updateSliceTempo(index);
      [[fallthrough]];
    case kSliceAssignMode:
    case kSliceStartNote:
    case kSliceChannel:
      return updateMidiClip(index);
    case kRecTapTuning:
      // A tuning of 72 is 12 semitones above the untransposed 60, which doubles the speed.
      buffer.store(kRecTapSpeed, music::speedForSemitones(buffer.limitedValue(id) - kUntransposedTap));
      [[fallthrough]];
    case kRecTapDirection:
      // Multiply is available just while the tap runs forwards, which is direction 0.
      return setEnableFlag(buffer, kPropBufferEnableFlags, index, kMultiplyEnabled, !buffer.intValue(kRecTapDirection));
  }
}

}  // namespace quarlo_module
