// Adding, deleting and moving zones and buffers; the zones' voices.
#include "model/modules/samplers/live/multi_sampler.h"
#include "platform/midi_bytes.h"

namespace quarlo_module {

using music::ListEdit;

// Adding --------------------------------------------------------------------------------------------------------------

ZoneInfo* MultiSampler::newZoneInfo(unsigned index) const {
  ZoneInfo* zone = ZoneInfo::make(mm());
  // The number counts from one, so the zone at index 0 gets the prefix and 1. It tells the place
  // at creation; moving or deleting zones does not renew it.
  zone->name = formatted("%s%u", zoneNamePrefix(), index + 1);
  zone->color = Color::newColor(mm(), 1, 0, 0, 1);
  return zone;
}

BufferInfo* MultiSampler::newBufferInfo(unsigned index) const {
  BufferInfo* buffer = BufferInfo::make(mm());
  buffer->name = formatted("B%u", index + 1);
  buffer->color = Color::newColor(mm(), 0, 0, 0, 0);
  buffer->setFiles(nullptr);
  buffer->lengthInSeconds = 0;
  buffer->numChannels = 2;
  // New buffers take the channels in turn. The modulo goes back to channel 0 once the index
  // reaches midi::kChannels, so the stored value stays in range.
  buffer->store(kSliceChannel, int(index % midi::kChannels));
  return buffer;
}

// A count of zero or less passes even with a full list. It is tested before the cast, which would
// turn a negative number into a huge one. With a limit of 8 and 7 zones, 1 more passes and 2 more
// are refused.
bool MultiSampler::hasRoomForZones(int more) {
  if (more <= 0 || numZones() + unsigned(more) <= maxZones()) return true;
  if (Domain* domain = getDomain())
    domain->userError("%s can hold at most %u zones.", getModuleMeta()->moduleTitle->getCString(), maxZones());
  return false;
}

BufferInfo* MultiSampler::setupNewBuffer() {
  // At the limit nothing is made or told, so callers must expect null.
  if (numBuffers() >= kMostRecords) return nullptr;
  BufferInfo* buffer = newBufferInfo(numBuffers());
  // Buffer serials and voice tickets come from one counter and so do not coincide. An index
  // changes when the list is edited; the serial stays with its record.
  buffer->serial = ++lastSerial_;
  buffer->store(kRecEnable, int(majorMode_ == kSamplerMajorMode || majorMode_ == kLooperMajorMode));
  buffer->store(kLooperMode, int(majorMode_ == kLooperMajorMode));
  buffer->store(kShowSlicePanel, int(majorMode_ == kSlicerMajorMode));
  buffers_->add(buffer);
  notifyProperty(kPropBufferAdded, integer(numBuffers() - 1));
  setBufferParamsChanged(numBuffers() - 1);
  return buffer;
}

// The buffer comes first: the type acts on it.
unsigned MultiSampler::setupNewZone(int type, unsigned buffer, float start, float end) {
  const unsigned index = numZones();
  ZoneInfo* zone = newZoneInfo(index);
  zone->store(kZoneBuffer, int(buffer));
  zones_->add(zone);
  setParamById(kZoneType, index, type);
  // The end is limited by the start that has just been limited, so the length cannot become
  // negative: 80 and 30 become 80 and 80 with length 0. Stored after the type was set, these
  // values stand whatever the type did.
  start = music::limitValue(start, 0, 100);
  end = music::limitValue(end, start, 100);
  for (const auto& [id, percent] :
       {std::pair(kSampleStart, start), {kLoopStart, start}, {kLoopEnd, end}, {kLoopLength, end - start}})
    zone->store(id, percent);
  rebuildVoicesForZone(index);
  setZoneParamsChanged(index);
  return index;
}

void MultiSampler::addNewZone(int type, unsigned buffer, float start, float end) {
  if (buffer >= numBuffers()) return;
  // The zone is set up while the arguments are evaluated, so listeners hear of it when its record
  // is already in the list.
  notifyProperty(kPropZoneAdded, integer(setupNewZone(type, buffer, start, end)), integer(unsigned(type)));
}

// Deleting and moving -------------------------------------------------------------------------------------------------

void MultiSampler::deleteZone(unsigned index, bool notify) {
  ZoneInfo* zone = getZoneInfo(index);
  if (!zone) return;
  if (zone->intValue(kZoneType) == kLoopZone) setParamById(kRecBeatSync, zone->buffer(), 0);
  // This must come before the removal: it detaches the voices from the record and voids an order
  // that is still under way.
  releaseVoices(*zone);
  zones_->removeItemAt(index);
  // Listeners learn of the removal first, because zonesWereEdited() then tells the values under
  // the new indexes.
  if (notify) notifyProperty(kPropZoneRemoved, integer(index));
  zonesWereEdited(ListEdit::removal(int(index)));
  updateEffectiveMuteForAllZones();  // it may have been the soloed one
}

// The last one stays: every zone has a buffer.
void MultiSampler::deleteBuffer(unsigned index) {
  BufferInfo* buffer = getBufferInfo(index);
  if (!buffer || numBuffers() == 1) return;
  deleteTemporaryFiles(*buffer);
  buffers_->removeItemAt(index);
  buffersWereEdited(ListEdit::removal(int(index)));
  notifyDispatcherOfSampleAllocationChange();
}

void MultiSampler::moveZone(unsigned from, int gap) {
  if (from >= numZones()) return;
  // The gap is not used as an index itself: ListEdit turns it into edit.to. The same edit moves
  // the record and renumbers what refers to it, so the two cannot disagree.
  const ListEdit edit = ListEdit::move(int(from), gap, int(numZones()));
  zones_->move(from, size_t(edit.to));
  zonesWereEdited(edit);
}

void MultiSampler::moveBuffer(unsigned from, int gap) {
  if (from >= numBuffers()) return;
  const ListEdit edit = ListEdit::move(int(from), gap, int(numBuffers()));
  buffers_->move(from, size_t(edit.to));
  buffersWereEdited(edit);
}

namespace {
// The current item stays the same; in place of a deleted one, its neighbour.
int currentAfter(ListEdit edit, int current, unsigned count) {
  if (current < 0) return current;
  // The count is that after the edit. If the last of three is current and gets deleted, 2 is
  // limited to 1; if the first is, 0 stays and means the next one. An emptied list gives -1, no
  // current item.
  return std::min(edit(current) == ListEdit::kGone ? current : edit(current), int(count) - 1);
}
}  // namespace

void MultiSampler::renumberAssignmentsOf(bool (*isOfList)(unsigned), ListEdit edit) {
  for (const ParamDecl& param : SamplerTables::kOfRecords)
    if (isOfList(param.id)) renumberAssignments(param.id, [edit](unsigned index) { return edit(int(index)); });
}

// All values are told again: notices that still wait have the old indexes.
void MultiSampler::zonesWereEdited(ListEdit edit) {
  currZone_ = currentAfter(edit, currZone_, numZones());
  updateRemotesForPropertyChange(kPropCurrZoneChanged, nullptr);
  renumberAssignmentsOf(isZoneParam, edit);
  for (unsigned i = 0; i < numZones(); ++i) {
    setZoneParamsChanged(i);
    // Each zone has two levels, at 2 * i and 2 * i + 1. They are blanked so that an index does not
    // go on showing the level of the zone that had it before.
    for (unsigned c = 0; c < 2; ++c) setFloatParamById(kZoneLevels, 2 * i + c, kNoLevel);
  }
}

// A new number changes no sound. The zones of a deleted buffer stop, and go to the first.
void MultiSampler::buffersWereEdited(ListEdit edit) {
  currBuffer_ = currentAfter(edit, currBuffer_, numBuffers());
  renumberAssignmentsOf(isBufferParam, edit);
  for (unsigned i = 0; i < numZones(); ++i) {
    ZoneInfo& zone = *getZoneInfo(i);
    const int buffer = edit(int(zone.buffer()));
    // If buffer 1 of three is deleted, a zone on buffer 2 now gets 1, and a zone on buffer 1 gets
    // 0 in place of kGone.
    showRecordParam(kZoneBuffer, i, std::max(buffer, 0));
    if (buffer != ListEdit::kGone) continue;
    showRecordParam(kLockToRecTap, i, 0);
    showRecordParam(kPlay, i, 0);
    // The mark keeps startLoopZones() from starting this zone by itself on a buffer it was not
    // made for.
    zone.isStopped = true;
    if (zone.voices) zone.voices->abortAll();
    updateSoundOfZone(i);
  }
  for (unsigned i = 0; i < numBuffers(); ++i) setBufferParamsChanged(i);
}

// Voices --------------------------------------------------------------------------------------------------------------

ZoneVoices* MultiSampler::newVoicesFor(ZoneInfo& zone) {
  // The ticket is how voicesArrived() knows its zone. A newer order overwrites it, so voices of an
  // earlier order find no taker.
  zone.orderedVoices = ++lastSerial_;
  return ZoneVoices::newOrder(
      mm(), {zone.effNumVoices(), zone.intValue(kSpeedPitchMode) != 0, preparedFor(), zone.orderedVoices});
}

// The old ones play until the new ones are here.
void MultiSampler::rebuildVoicesForZone(unsigned index) {
  ZoneInfo& zone = *getZoneInfo(index);
  if (!engineContext_) return;  // preProdSetup() is still to come
  const ZoneVoices::Order* built = zone.voices ? &zone.voices->getOrder() : nullptr;
  if (built && built->numVoices == zone.effNumVoices() &&
      built->pitchTimeMode == bool(zone.intValue(kSpeedPitchMode))) {
    // The present voices fit again. Clearing the ticket makes an order still under way void, or
    // its voices would replace them with the wrong number or mode.
    zone.orderedVoices = 0;
  } else {
    askDispatcher(kPrepareForModule, nullptr, newVoicesFor(zone));
  }
  showRecordParam(kZoneState, index, zone.voices ? kZoneIsUp : kZoneIsDown);
}

void MultiSampler::voicesArrived(ZoneVoices* voices) {
  if (!voices) return;
  for (unsigned i = 0; i < numZones(); ++i) {
    ZoneInfo& zone = *getZoneInfo(i);
    if (zone.orderedVoices != voices->getOrder().ticket) continue;
    // It has to run before the assignment: it hands back whatever zone.voices points to, which
    // would otherwise be the new voices.
    releaseVoices(zone);
    zone.voices = voices;
    // The sizes may have changed between the order and the arrival.
    if (voices->getOrder().sizes != preparedFor()) voices->reinitializeBuffers(engineContext_);
    showRecordParam(kZoneState, i, kZoneIsUp);
    applyZone(i);
    // The new voices have not had the trigger that set kPlay, so a playing zone would fall silent
    // here. It comes after applyZone(), when sound and mute are set.
    if (zone.intValue(kPlay) == 1) voices->trigger(true);
    return;
  }
  askDispatcher(kFreeNGSampleBuffer, nullptr, voices);  // its zone is gone, or wants others by now
}

void MultiSampler::releaseVoices(ZoneInfo& zone) {
  // Cleared even without voices, so that an order under way is cancelled too.
  zone.orderedVoices = 0;
  if (!zone.voices) return;
  zone.voices->detach();
  askDispatcher(kFreeNGSampleBuffer, nullptr, zone.voices);
  zone.voices = nullptr;
}

// All that a zone's graph must know: after every build, reset and load.
void MultiSampler::applyZone(unsigned index) {
  ZoneInfo& zone = *getZoneInfo(index);
  if (zone.voices) zone.voices->attach(&zone);
  updateSoundOfZone(index);
  updateEffectiveMuteForAllZones();
}

void MultiSampler::updateSoundOfZone(unsigned index) {
  const ZoneInfo& zone = *getZoneInfo(index);
  if (!zone.voices) return;
  BufferInfo& buffer = *getBufferInfo(zone.buffer());
  zone.voices->setSound({buffer.audio, sampleRateOf(buffer), zone.isLocked() ? looperOf(buffer).tap.get() : nullptr});
}

void MultiSampler::updateEffectiveMuteForAllZones() {
  bool anySoloed = false;
  // One solo silences all the other zones, so every zone must be asked before the first mute is
  // set. Solo wins over mute: a zone with both is heard.
  for (unsigned i = 0; i < numZones(); ++i) anySoloed |= getZoneInfo(i)->intValue(kZoneSolo) != 0;
  for (unsigned i = 0; i < numZones(); ++i)
    if (const ZoneInfo& zone = *getZoneInfo(i); zone.voices)
      zone.voices->setMute(!zone.intValue(kZoneSolo) && (anySoloed || zone.intValue(kZoneMute)));
}

void MultiSampler::updateBoundsQuantFraction(unsigned index) {
  const ZoneInfo& zone = *getZoneInfo(index);
  const BufferInfo& buffer = *getBufferInfo(zone.buffer());
  const auto* context = dynamic_cast<const RenderContext*>(engineContext_);
  const bool snaps = zone.intValue(kBoundsQuantMode) && context && buffer.frames();
  // One beat as a percentage of the buffer: at 120 beats per minute and 44100 Hz a beat has 22050
  // frames, which is 25 in a buffer of 88200. The -1 stands for no snapping, also with an empty
  // buffer, which would mean a division by zero.
  showRecordParam(kBoundsQuantFraction, index,
                  snaps ? float(sampleRateOf(buffer) * 60 / context->tempo / buffer.frames() * 100) : -1.f);
}

}  // namespace quarlo_module
