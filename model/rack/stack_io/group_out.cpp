/*
 * Renders the end of a stack: MIDI, CV and clock pass through, while audio goes through the track
 * delay, then fader and pan, then out to the aux sends. Parameter, preset and solo changes only
 * move targetVolume_ by way of recalcVolume(), and the next blocks ramp currVolume_ towards it.
 * preProdSetup() has to make the clip and the delay buffers before render() uses them. Each block
 * also feeds the clip of the current preset pass, which goes to the stack when the pass ends.
 * Export takes two steps: prepForOfflineEvent() attaches the clip to the event, then
 * handleOfflineEvent() writes the file.
 */
#include "model/rack/stack_io/group_out.h"

#include <algorithm>
#include <cmath>

#include "model/media/files/k_midi_file.h"
#include "model/music/gain.h"
#include "model/rack/module/module_stack.h"
#include "model/rack/port/engine_buses.h"
#include "model/runtime/events/standard.h"
#include "platform/files.h"

namespace quarlo_module {

namespace {
constexpr unsigned kClipRoom = 128;  // events
// Sizes the delay line. The kTrackDelay parameter spans only -500 to 500 ms, but the length in
// samples arrives separately through setTrackDelayInSamp().
constexpr double kMaxTrackDelayMs = 2000;

// These properties live in the stack, so getProperty() and setProperty() pass them on to it.
bool isStackProperty(unsigned id) {
  return id == kGroupBypass || id == kGroupAudioRecEnable || id == kGroupMidiRecEnable;
}
}  // namespace

void GroupOut::fields(Fields& f) {
  ModuleType::fields(f);
  f.segment();
  f.s32(auMidiOutputId_, 0);
  f.u32(exportedFromPlugin_, 0);
  f.own(midiClip_);
  f.own(audioClip_);
  f.own(delayLine_);
  f.own(delayed_);
}

// Only the two plain values are copied here; clips and delay buffers stay with their own module.
void GroupOut::copyFrom(Object* source) {
  ModuleType::copyFrom(source);
  auMidiOutputId_ = as<GroupOut>(source)->auMidiOutputId_;
  exportedFromPlugin_ = as<GroupOut>(source)->exportedFromPlugin_;
}

// Moves a level stored in decibels over to the fader. A stored 0 means there is nothing to
// convert, and clearing the old value in every preset keeps the next load from overwriting the
// fader again.
void GroupOut::fileWasLoaded() {
  ModuleType::fileWasLoaded();
  if (!getModuleMeta()->getParamMetaForParamId(kDbVolume)) return;
  const float dB = getFloatParamById(kDbVolume);
  if (dB == 0) return;
  setFloatParamById(kVolume, music::dBToFaderMM(dB));
  for (unsigned n = 0; n < numPresets(); ++n) setParamByIdForPreset(kDbVolume, 0, n, 0.f);  // the fader has it now
}

void GroupOut::preProdSetup(EngineContext* context) {
  ModuleType::preProdSetup(context);
  midiClip_ = MidiClip::newMidiClip(mm(), kClipRoom);
  presetBoundaryOffset_ = kNoBoundary;
  trackDelay_.setLength(1);
  // Matches no ordinary length, so the first setTrackDelayInSamp() takes effect whatever it asks
  // for.
  trackDelaySamples_ = ~0u;
  makeDelayLine(*context);
  portOf(kAudioOut)->setEnableMetering(true);
}

void GroupOut::reinitializeBuffers(EngineContext* context) {
  ModuleType::reinitializeBuffers(context);
  makeDelayLine(*context);
}

// The line is replaced only when its size changes, so a reinitialization at the same rate keeps
// it. At 0.03125 ms per frame it needs 2000 / 0.03125 = 64000 frames. The block buffer delayed_ is
// made anew each time, since the block length may have changed.
void GroupOut::makeDelayLine(const EngineContext& context) {
  const auto lineFrames = unsigned(std::ceil(kMaxTrackDelayMs / context.msPerAudioFrame));
  if (!delayLine_ || delayLine_->getRawNumElements() != lineFrames) {
    delayLine_ = MediaBufferAudio::newBuffer(mm(), lineFrames, 2);
    delayLine_->zeroBufferData();  // so that its pages are there before it renders
    trackDelay_.reset(lineFrames);
  }
  delayed_ = MediaBufferAudio::newBuffer(mm(), context.audioBufferLength, 2);
}

// Tells the stack the stored delay at the start; later changes reach it through paramWasSet().
void GroupOut::initProductionData() {
  ModuleType::initProductionData();
  if (getGroup() && getModuleMeta()->getParamMetaForParamId(kTrackDelay))
    getGroup()->setUserTrackDelayOffsetMs(getFloatParamById(kTrackDelay));
}

void GroupOut::setTrackDelayInSamp(unsigned samples) {
  // The line is tested first, so a length that comes before the line exists is not remembered, and
  // the same length still takes effect when it is sent again later.
  if (!delayLine_ || std::exchange(trackDelaySamples_, samples) == samples) return;  // what is in the line plays on
  trackDelay_.setLength(samples);
  float* const line[] = {delayLine_->channel(0), delayLine_->channel(1)};
  trackDelay_.reset(line, delayLine_->getRawNumElements());
}

void GroupOut::autoConnect() {
  autoConnectToPatchbayPort(kMidiOut, kMidiPort, kInputPort, kMainPort);
  autoConnectToPatchbayPort(kAudioOut, kAudioPort, kInputPort, kMainMixPort);
  autoConnectToPatchbayPort(kClockOut, kClockPort, kInputPort, kFirstBusPort);
  for (unsigned k = 0; k < kNumAux; ++k)
    autoConnectToPatchbayPort(kAuxOut1 + k, kAudioPort, kInputPort, kFirstBusPort + k);
  for (unsigned k = 0; k < kNumCv; ++k) autoConnectToPatchbayPort(kCvOut1 + k, kCvPort, kInputPort, kFirstBusPort + k);
}

// A stack from the plug-in has no wires to a session: the first time it is asked, it wants them.
bool GroupOut::forceAutoconnect() {
  if (!exportedFromPlugin_) return getNeedsAutoconnect();
  // Cleared on the first call, so later calls go by getNeedsAutoconnect() alone.
  exportedFromPlugin_ = 0;
  return true;
}

// Pan and aux level need no recalculation here because rendering reads them afresh in each block.
// Mute and volume change targetVolume_ first and then fall through to notify the stack as well.
void GroupOut::paramWasSet(unsigned id, int, ParamValue, ParamValue newValue) {
  if (!getGroup()) return;
  switch (id) {
    case kSolo:
      // Mute wins over solo in isAudible(), so a soloed stack would stay silent if its mute were
      // left on.
      if (newValue.asInt() && getIntParamById(kMute)) setIntParamById(kMute, 0);
      getGroup()->updateSoloStatus();
      return recalcVolume();
    case kMute:
    case kVolume:
      recalcVolume();
      [[fallthrough]];
    case kPan:
    case kAuxLevel:
      return getGroup()->notifyGroupMixParamChanged(id);
    case kAudioMute:
      return recalcVolume();
    case kTrackDelay:
      return getGroup()->setUserTrackDelayOffsetMs(newValue.asFloat());
    case kPresetSyncMode:
      return getGroup()->setIntProperty(kGroupPresetSyncMode, newValue.asInt());
    case kArrangeMode:
      return getGroup()->arrangeModeChanged(newValue.asInt());
    case kNextPreset:
      return getGroup()->setIntProperty(kGroupNextPreset, newValue.asInt());
    default:
      return;
  }
}

// The new preset may bring other mute, solo and fader values, and targetVolume_ is derived from
// them.
void GroupOut::presetWasSet(unsigned n) {
  ModuleType::presetWasSet(n);
  recalcVolume();
}

void GroupOut::setTimelineMute(bool mute) {
  ModuleType::setTimelineMute(mute);
  recalcVolume();
}

// Mute comes first: with kMute and kSolo both 1 the result is false. While a solo is active in the
// session, an unmuted stack is heard if it is soloed, exempt from solo, or has no group.
bool GroupOut::isAudible() const {
  if (intValue(kMute)) return false;
  return !sessionSoloActive_ || intValue(kSolo) || !getGroup() || getGroup()->getIsSoloExempt();
}

// Sets the goal only; applyFader() makes the move, so a mute fades instead of cutting. kAudioMute
// counts here and not in isAudible(), which also decides about MIDI.
void GroupOut::recalcVolume() {
  if (!getGroup()) return;
  const bool passes = isAudible() && !intValue(kAudioMute);
  targetVolume_ = passes ? music::faderMMToRatio(floatValue(kVolume)) : 0;
}

// Rendering ----------------------------------------------------------------------------------------------------------

void GroupOut::render(RenderContext* context) {
  if (isConnected(kMidiOut))
    sendMidi(context, isAudible() && !intValue(kMidiMute),
             getGroup() ? getGroup()->getSessionStandardClockData(context) : nullptr);
  renderClips(context);
  for (unsigned k = 0; k < kNumCv; ++k) {
    if (isPortConnected(kCvPort, kInputPort, k) && isPortConnected(kCvPort, kOutputPort, k))
      std::copy_n(getMediaBuffer(context, kCvPort, kInputPort, k)->cv(), context->controlFrames,
                  getMediaBuffer(context, kCvPort, kOutputPort, k)->cv());
  }
  std::copy_n(beatsOf(context, kClockIn), context->controlFrames, beatsOf(context, kClockOut));
  renderAudio(context);
}

// Events are cloned because the input list is still needed: renderClips() reads it afterwards, and
// a new beat time must not show up there. All events of control frame i get the same time,
// beats[i]. When nothing may pass, the port's notes are ended instead and the meter sees no
// events.
void GroupOut::sendMidi(RenderContext* context, bool pass, const double* beats) {
  if (!pass) return portOf(kMidiOut)->endNotes(0);
  MidiEvent *const *in = midiOf(context, kMidiIn), **out = midiOf(context, kMidiOut);
  for (unsigned i = 0; i < context->controlFrames; ++i) {
    for (MidiEvent* event = in[i]; event; event = event->getNextEvent()) {
      midiTracker_.track(event);
      auto* clone = cloneOf(event);
      if (beats) clone->setBeatTime(beats[i]);
      addMidiOutputEvent(out, i, clone);
    }
  }
}

// Every channel starts from the same currVolume_, which is stored only after the loop; storing it
// inside would start the second channel where the first one ended. A mono input feeds both
// outputs: with `channels` at 1, output channels 0 and 1 both read input channel 0.
void GroupOut::applyFader(const MediaBufferAudio& in, unsigned channels, MediaBufferAudio& out, float pan,
                          music::GainRamp ramp) {
  const music::Balance balance = music::balanceForPan(pan);
  const size_t frames = std::min(in.getNumActiveElements(), out.getNumActiveElements());
  float reached = currVolume_;
  for (unsigned c = 0; c < out.getNumChannels(); ++c)
    reached = music::applyVolumeAndPan(in.channel(c < channels ? c : 0), out.channel(c), frames, currVolume_,
                                       targetVolume_, currPan_[c ? 1 : 0], balance.ofChannel(c), ramp);
  currVolume_ = reached;
}

// Writes only as many channels of delayed_ as the input has, two at most. The second pointer of a
// mono buffer repeats the first and just fills the array.
void GroupOut::delay(const MediaBufferAudio& in, const RenderContext& context) {
  delayed_->adjustBuffers(context);
  const auto channels = [](const MediaBufferAudio& b) {
    return std::array<float*, 2>{b.channel(0), b.channel(b.getNumChannels() > 1 ? 1 : 0)};
  };
  const unsigned numChannels = std::min(in.getNumChannels(), 2u);
  const std::array<float*, 2> from = channels(in), to = channels(*delayed_), line = channels(*delayLine_);
  trackDelay_.render({from.data(), numChannels}, {to.data(), numChannels}, {line.data(), numChannels},
                     delayLine_->getRawNumElements(), context.audioFrames);
}

void GroupOut::renderAudio(RenderContext* context) {
  MediaBufferAudio& out = *audioOf(context, kAudioOut);
  if (!isConnected(kAudioIn)) {
    out.zeroBufferData();
    for (unsigned k = 0; k < kNumAux; ++k) silenceAux(context, k);
    return;
  }
  const MediaBufferAudio& in = *audioOf(context, kAudioIn);
  // A length of 1, as preProdSetup() sets it, counts as no delay.
  const bool isDelayed = trackDelay_.getLength() >= 2;
  if (isDelayed) delay(in, *context);
  const MediaBufferAudio& signal = isDelayed ? *delayed_ : in;
  // The channel count is that of the input, even for the delayed signal: after a mono input, the
  // second channel of delayed_ holds nothing of this block. The fader must run before the sends,
  // since post-fader sends read its output.
  applyFader(signal, in.getNumChannels(), out, getFloatParamByOffset(kGoAudioPanOF), music::kSmoothRamp);
  renderAux(context, signal, in.getNumChannels(), out);
}

void GroupOut::renderAux(RenderContext* context, const MediaBufferAudio& dry, unsigned dryChannels,
                         const MediaBufferAudio& wet) {
  for (unsigned k = 0; k < kNumAux; ++k) {
    // Audio output 0 is the main out, so send k sits at port k + 1.
    const Port* port = getPort(kAudioPort, kOutputPort, k + 1);
    if (!port->isConnected()) continue;
    const float target = getIndexedFloatParamByOffset(kGoAuxLevelOF, k), level = currAuxLevels_[k];
    if (target == 0 && level == 0) {
      silenceAux(context, k);
      continue;
    }
    auxActive_[k] = true;
    const bool postFader = getIndexedIntParamByOffset(kGoAuxPrePostOF, k);
    const bool settled = music::gainIsSettled(level, target);
    MediaBufferAudio& out = *getAudioBuffer(context, kOutputPort, k + 1);
    float reached = level;
    for (unsigned c = 0; c < out.getNumChannels(); ++c) {
      const float* in = postFader ? wet.channel(c) : dry.channel(c < dryChannels ? c : 0);
      // Each channel ramps from `level`, the value at the start of the block; a settled gain
      // starts at the target and stays flat.
      reached = music::applyGain(in, out.channel(c), out.getNumActiveElements(), settled ? target : level, target);
    }
    currAuxLevels_[k] = reached;
    port->getConnectedPort(0)->mergeAgain();  // whoever reads the bus after this stack hears this block
  }
}

// A part of a pass clears only its own frames: the rest would sound again with every pass.
void GroupOut::silenceAux(RenderContext* context, unsigned k) {
  if (!auxActive_[k]) return;
  MediaBufferAudio& out = *getAudioBuffer(context, kOutputPort, k + 1);
  out.zeroBufferData();
  // With 128 of 512 frames active the flag stays set, so the next part clears its share too. A
  // pass over the whole buffer ends the clearing.
  auxActive_[k] = out.getNumActiveElements() < out.getRawNumElements();
}

void GroupOut::zeroOutputBuffers(RenderContext* context) {
  for (unsigned i = 0; i < getNumPorts(kAudioPort, kOutputPort); ++i)
    getMediaBuffer(context, kAudioPort, kOutputPort, i)->zeroBufferData();
  // Ends sounding notes, which would otherwise hang while the stack is bypassed.
  sendMidi(context, false, nullptr);
}

void GroupOut::renderClips(RenderContext* context) {
  // Taken before the early returns, so that a boundary from a block that records nothing cannot
  // act later.
  const int boundary = std::exchange(presetBoundaryOffset_, int(kNoBoundary));
  if (!getGroup() || getGroup()->getType() == kClockStack || !midiClip_ || !context->clockBuffer) return;
  const MediaBuffer& midi = *bufferOf(context, kMidiIn);
  context->clockBuffer->adjustBuffers(*context);
  const double* clock = context->clockBuffer->beats();
  const unsigned frames = context->controlFrames;
  // Highest index into `clock` that is still inside the whole buffer. With 64 elements in parts of
  // 16, the first part gets 63, so clock[16], the first beat of the next part, can be read; the
  // last part, at offset 48, gets 15 and index 16 is held at 15.
  const unsigned lastBeat = context->clockBuffer->getRawNumElements() - context->controlFrameOffset - 1;
  // From a control frame on, which may be the first of the next part.
  const auto record = [&](double startBeat, unsigned from) {
    midiClip_->clear();
    midiClip_->setGlobalStartBeat(float(startBeat));
    midiClip_->setClipState(kClipRecording);
    midiClip_->copyFrom(midi, from, frames, *context);
  };

  // A pass cut short by a stop is dropped, not handed to the stack.
  if (context->transportChanged && !context->transportRunning) return midiClip_->clear();
  if (!isConnected(kMidiIn) || !context->transportRunning || !frames) return;
  // A start at beat 0.0005 counts as the start of the song, and the clip then begins at 0.
  const bool songStarts = context->transportChanged && clock[0] > 0 && clock[0] < 0.001;

  if (boundary <= kChangedAtOnce) {
    // The unfinished pass is not handed over, and with the clip idle the next blocks add nothing
    // to it.
    midiClip_->setClipState(kClipIdle);
  } else if (boundary == kStartAtBar) {
    midiClip_->clear();
    if (const int bar = context->newBarOffset; bar >= 0) {
      record(clock[std::min(unsigned(bar), lastBeat)], unsigned(bar));
    } else if (!context->isLastPart) {
      presetBoundaryOffset_ = kStartAtBar;  // it may begin in the next
    }
  } else if (boundary == kNoBoundary && songStarts) {
    record(0, 0);
  } else if (const bool recording = midiClip_->getClipState() == kClipRecording; boundary == kNoBoundary) {
    if (recording) midiClip_->copyFrom(midi, 0, frames, *context);
  } else {
    // The boundary splits the block. With 32 frames and a boundary of 20, frames 0 to 19 finish
    // the old clip and 20 to 31 open the next. A boundary at or past the end gives this whole part
    // to the old clip and starts the next one empty.
    const unsigned end = std::min(unsigned(boundary), frames);
    if (recording) {
      midiClip_->copyFrom(midi, 0, end, *context);
      midiClip_ = getGroup()->swapMidiClip(midiClip_);
      // Recording goes on right below and needs a clip even if the stack had none to give back.
      if (!midiClip_) midiClip_ = MidiClip::newMidiClip(mm(), kClipRoom);
    }
    record(clock[std::min(end, lastBeat)], end);
  }
}

// Files and properties -----------------------------------------------------------------------------------------------

bool GroupOut::prepForOfflineEvent(Event* event) {
  if (event->getEventType() != kExportMidi) return true;
  auto* command = dynamic_cast<StandardCommand*>(event);
  auto* arguments = command ? dynamic_cast<ArrayList*>(command->getArg()) : nullptr;
  MidiClip* clip = getGroup() ? getGroup()->extractMidiClipForPreset() : nullptr;
  if (!getGroup()) error("GroupOut.prepForOfflineEvent: no MIDI clip!\n");
  if (!arguments || !clip) return false;
  // Goes to the end of the list, where handleOfflineEvent() looks for it with getLast().
  arguments->add(clip);
  return true;
}

bool GroupOut::handleOfflineEvent(Event* event, Domain* offlineDomain) {
  if (event->getEventType() != kExportMidi) return ModuleType::handleOfflineEvent(event, offlineDomain);
  const auto* arguments = dynamic_cast<ArrayList*>(as<StandardCommand>(event)->getArg());
  // The path comes first and the clip last, so fewer than two arguments means one of them is
  // missing.
  if (!arguments || arguments->size() < 2) return false;
  if (!olh_exportMidi(offlineDomain, arguments->get<String>(0), dynamic_cast<MidiClip*>(arguments->getLast())))
    return false;
  // Only a finished export changes the type; after a failure the event keeps kExportMidi.
  event->setEventType(kMidiExported);
  return true;
}

bool GroupOut::olh_exportMidi(Domain* domain, String* path, const MidiClip* clip) {
  if (!path || !clip) return false;
  platform::FileReplacement target(path->str());  // a full disk must not cost the file that was there
  MemoryManager* mm = domain->getMemoryManager();
  KMidiFile* file = KMidiFile::newMidiFile(mm, String::newFromCString(mm, target.path()), KMidiFile::kTicksPerBeat, 0);
  if (const int failure = file->openForWrite()) {
    domain->error("GroupOut.olh_exportMidi, error creating file: %d path: %s\n", failure, path->getCString());
    return false;
  }
  file->writeClip(*clip);
  // Zero means success for both calls. If closing fails, commit() is not reached and the earlier
  // file stays in place.
  return file->updateTrackSizeAndClose(clip->getLengthInBeats()) == 0 && !target.commit();
}

void GroupOut::adjustForPbayPortsRemoval() {
  StandardModule::adjustForPbayPortsRemoval(kMidiOut);
  StandardModule::adjustForPbayPortsRemoval(kAudioOut);
}

void GroupOut::addAudioLevelChangesToList(ParamValueArray* list, int paramId) {
  portOf(kAudioOut)->collectMeterValues(list, paramId);
}

Object* GroupOut::getProperty(unsigned propertyId, int index, Object* arg) {
  return getGroup() && isStackProperty(propertyId) ? getGroup()->getProperty(propertyId, index, arg)
                                                   : ModuleType::getProperty(propertyId, index, arg);
}

void GroupOut::setProperty(unsigned propertyId, int index, Object* value, Object* arg) {
  if (getGroup() && isStackProperty(propertyId)) {
    getGroup()->setProperty(propertyId, index, value, arg);
    notifyProperty(propertyId, value, arg);
  } else if (propertyId == kGroupSoloState) {
    // A value that is no Integer leaves the flag as it was.
    if (const Integer* active = Integer::cast(value)) sessionSoloActive_ = active->getIntValue();
    recalcVolume();
  } else {
    ModuleType::setProperty(propertyId, index, value, arg);
  }
}

}  // namespace quarlo_module
