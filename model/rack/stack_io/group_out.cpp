#include "model/rack/stack_io/group_out.h"

#include <algorithm>
#include <cmath>

#include "model/media/files/k_midi_file.h"
#include "model/music/gain.h"
#include "model/rack/module/module_stack.h"
#include "model/runtime/events/standard.h"
#include "platform/files.h"

namespace quarlo_module {

namespace {
enum : unsigned { kExportMidi = 1514, kMidiExported = 1515 };
constexpr unsigned kDbVolumeParam = 214, kFaderParam = 437, kMuteParam = 58, kSoloParam = 113;
constexpr unsigned kTrackDelayParam = 708, kMidiMuteParam = 334, kAudioMuteParam = 335;
constexpr double kMaxTrackDelayMs = 2000;

bool isStackProperty(unsigned id) { return id == kGroupBypass || id == kGroupAudioRecEnable || id == kGroupMidiRecEnable; }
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

void GroupOut::copyFrom(Object* source) {
  ModuleType::copyFrom(source);
  auMidiOutputId_ = static_cast<GroupOut*>(source)->auMidiOutputId_;
  exportedFromPlugin_ = static_cast<GroupOut*>(source)->exportedFromPlugin_;
}

void GroupOut::fileWasLoaded() {
  ModuleType::fileWasLoaded();
  if (!getModuleMeta()->getParamMetaForParamId(kDbVolumeParam)) return;
  const float dB = getFloatParamById(kDbVolumeParam);
  if (dB == 0) return;
  setFloatParamById(kFaderParam, music::dBToFaderMM(dB));
  for (unsigned n = 0; n < numPresets(); ++n) setParamByIdForPreset(kDbVolumeParam, 0, n, 0.f);  // the fader has it now
}

void GroupOut::preProdSetup(EngineContext* context) {
  ModuleType::preProdSetup(context);
  midiClip_ = MidiClip::newMidiClip(mm(), 128);
  presetBoundaryOffset_ = kNoBoundary;
  trackDelay_.setLength(1);
  makeDelayLine(*context);
  getPort(kAudioPort, kOutputPort, 0)->setEnableMetering(true);
}

void GroupOut::reinitializeBuffers(EngineContext* context) {
  ModuleType::reinitializeBuffers(context);
  makeDelayLine(*context);
}

void GroupOut::makeDelayLine(const EngineContext& context) {
  const auto lineFrames = unsigned(std::ceil(kMaxTrackDelayMs / context.msPerAudioFrame));
  if (!delayLine_ || delayLine_->getRawNumElements() != lineFrames) {
    delayLine_ = MediaBufferAudio::newBuffer(mm(), lineFrames, 2);
    trackDelay_.reset(lineFrames);
  }
  delayed_ = MediaBufferAudio::newBuffer(mm(), context.audioBufferLength, 2);
}

void GroupOut::initProductionData() {
  ModuleType::initProductionData();
  if (getGroup() && getModuleMeta()->getParamMetaForParamId(kTrackDelayParam))
    getGroup()->setUserTrackDelayOffsetMs(getFloatParamById(kTrackDelayParam));
}

void GroupOut::setTrackDelayInSamp(unsigned samples) {
  if (!delayLine_) return;
  trackDelay_.setLength(samples);
  float* const line[] = {delayLine_->channel(0), delayLine_->channel(1)};
  trackDelay_.reset(line, delayLine_->getRawNumElements());
}

void GroupOut::autoConnect() {
  autoConnectToPatchbayPort(188, kMidiPort, kInputPort, 0);
  autoConnectToPatchbayPort(193, kAudioPort, kInputPort, 200);  // the main bus
  autoConnectToPatchbayPort(336, kClockPort, kInputPort, 100);
  for (unsigned k = 0; k < kNumAux; ++k) autoConnectToPatchbayPort(8500 + k, kAudioPort, kInputPort, 100 + k);
  for (unsigned k = 0; k < 3; ++k) autoConnectToPatchbayPort(351 + k, kCvPort, kInputPort, 100 + k);
}

// A stack from the plug-in has no wires to a session: the first time it is asked, it wants them.
bool GroupOut::forceAutoconnect() {
  if (!exportedFromPlugin_) return getNeedsAutoconnect();
  exportedFromPlugin_ = 0;
  return true;
}

void GroupOut::paramWasSet(unsigned id, int, ParamValue, ParamValue newValue) {
  if (!getGroup()) return;
  switch (id) {
    case 188:  // the old cable is still there
      return leaveNotes();
    case kSoloParam:
      if (getIntParamById(kMuteParam)) setIntParamById(kMuteParam, 0);
      getGroup()->updateSoloStatus();
      return recalcVolume();
    case kMuteParam:
    case kFaderParam:
      recalcVolume();
      [[fallthrough]];
    case 209:
    case 228:
      return getGroup()->notifyGroupMixParamChanged(id);
    case kAudioMuteParam:
      return recalcVolume();
    case kTrackDelayParam:
      return getGroup()->setUserTrackDelayOffsetMs(newValue.asFloat());
    case 249:
      return getGroup()->setIntProperty(kGroupPresetSyncMode, newValue.asInt());
    case 250:
      return getGroup()->arrangeModeChanged(newValue.asInt());
    case 251:
      return getGroup()->setIntProperty(kGroupNextPreset, newValue.asInt());
    default:
      return;
  }
}

void GroupOut::presetWasSet(unsigned n) {
  ModuleType::presetWasSet(n);
  recalcVolume();
}

void GroupOut::setTimelineMute(bool mute) {
  ModuleType::setTimelineMute(mute);
  recalcVolume();
}

bool GroupOut::isAudible() const {
  if (getIntParamById(kMuteParam)) return false;
  return !sessionSoloActive_ || getIntParamById(kSoloParam) || !getGroup() || getGroup()->getIsSoloExempt();
}

void GroupOut::recalcVolume() {
  if (!getGroup()) return;
  const bool passes = isAudible() && !getIntParamById(kAudioMuteParam);
  targetVolume_ = passes ? music::faderMMToRatio(getFloatParamById(kFaderParam)) : 0;
}

// Rendering ----------------------------------------------------------------------------------------------------------

void GroupOut::render(RenderContext* context) {
  if (isPortConnected(kMidiPort, kOutputPort, 0))
    sendMidi(context, isAudible() && !getIntParamById(kMidiMuteParam),
             getGroup() ? getGroup()->getSessionStandardClockData(context) : nullptr);
  renderClips(context);
  for (unsigned k = 0; k < 3; ++k) {
    if (isPortConnected(kCvPort, kInputPort, k) && isPortConnected(kCvPort, kOutputPort, k))
      std::copy_n(getMediaBuffer(context, kCvPort, kInputPort, k)->cv(), context->controlFrames,
                  getMediaBuffer(context, kCvPort, kOutputPort, k)->cv());
  }
  std::copy_n(getMediaBuffer(context, kClockPort, kInputPort, 0)->beats(), context->controlFrames,
              getMediaBuffer(context, kClockPort, kOutputPort, 0)->beats());
  renderAudio(context);
}

void GroupOut::sendMidi(RenderContext* context, bool pass, const double* beats) {
  const Port& source = *getPort(kMidiPort, kInputPort, 0);
  MidiEvent** out = getMediaBuffer(context, kMidiPort, kOutputPort, 0)->midi();
  if (!pass || (!source.isConnected() && !source.hasLastEvents())) {
    if (context->controlFrames) noteTracker_.allNotesOff(out, 0);
    return;
  }
  MidiEvent** in = getMediaBuffer(context, kMidiPort, kInputPort, 0)->midi();
  for (unsigned i = 0; i < context->controlFrames; ++i) {
    for (MidiEvent* event = in[i]; event; event = event->getNextEvent()) {
      noteTracker_.track(event);
      midiTracker_.track(event);
      auto* clone = static_cast<MidiEvent*>(event->clone());
      if (beats) clone->setBeatTime(beats[i]);
      addMidiOutputEvent(out, i, clone);
    }
  }
}

void GroupOut::leaveNotes() {
  for (const auto& note : noteTracker_)
    getPort(kMidiPort, kOutputPort, 0)
        ->sendLastEvent(MidiEvent::newNoteOffEvent(mm(), note.channel, note.noteNum, 0.5f));
  noteTracker_.clear();
}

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

void GroupOut::renderAudio(RenderContext* context) {
  MediaBufferAudio& out = *getAudioBuffer(context, kOutputPort, 0);
  if (!isPortConnected(kAudioPort, kInputPort, 0)) {
    out.zeroBufferData();
    for (unsigned k = 0; k < kNumAux; ++k) silenceAux(context, k);
    return;
  }
  const MediaBufferAudio& in = *getAudioBuffer(context, kInputPort, 0);
  delayed_->adjustBuffers(*context);
  const auto channels = [](const MediaBufferAudio& b) {
    return std::array<float*, 2>{b.channel(0), b.channel(b.getNumChannels() > 1 ? 1 : 0)};
  };
  const unsigned numChannels = std::min(in.getNumChannels(), 2u);
  const std::array<float*, 2> from = channels(in), to = channels(*delayed_), line = channels(*delayLine_);
  trackDelay_.render({from.data(), numChannels}, {to.data(), numChannels}, {line.data(), numChannels},
                     delayLine_->getRawNumElements(), context->audioFrames);
  const MediaBufferAudio& signal = trackDelay_.getLength() >= 2 ? *delayed_ : in;
  applyFader(signal, in.getNumChannels(), out, getFloatParamByOffset(kGoAudioPanOF), music::kSmoothRamp);
  renderAux(context, signal, in.getNumChannels(), out);
}

void GroupOut::renderAux(RenderContext* context, const MediaBufferAudio& dry, unsigned dryChannels,
                         const MediaBufferAudio& wet) {
  for (unsigned k = 0; k < kNumAux; ++k) {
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
      reached = music::applyGain(in, out.channel(c), out.getNumActiveElements(), settled ? target : level, target);
    }
    currAuxLevels_[k] = reached;
    port->getConnectedPort(0)->mergeAgain();  // whoever reads the bus after this stack hears this block
  }
}

void GroupOut::silenceAux(RenderContext* context, unsigned k) {
  if (std::exchange(auxActive_[k], false)) getAudioBuffer(context, kOutputPort, k + 1)->zeroBufferData();
}

void GroupOut::zeroOutputBuffers(RenderContext* context) {
  for (unsigned i = 0; i < getNumPorts(kAudioPort, kOutputPort); ++i)
    getMediaBuffer(context, kAudioPort, kOutputPort, i)->zeroBufferData();
  sendMidi(context, false, nullptr);
}

void GroupOut::renderClips(RenderContext* context) {
  const int boundary = std::exchange(presetBoundaryOffset_, int(kNoBoundary));
  if (!getGroup() || getGroup()->getType() == kClockStack || !midiClip_ || !context->clockBuffer) return;
  const MediaBuffer& midi = *getMediaBuffer(context, kMidiPort, kInputPort, 0);
  context->clockBuffer->adjustBuffers(*context);
  const double* clock = context->clockBuffer->beats();
  const unsigned frames = context->controlFrames;
  const unsigned lastBeat = context->clockBuffer->getRawNumElements() - context->controlFrameOffset - 1;
  // From a control frame on, which may be the first of the next part.
  const auto record = [&](double startBeat, unsigned from) {
    midiClip_->clear();
    midiClip_->setGlobalStartBeat(float(startBeat));
    midiClip_->setClipState(kClipRecording);
    midiClip_->copyFrom(midi, from, frames, *context);
  };

  if (context->transportChanged && !context->transportRunning) return midiClip_->clear();
  if (!isPortConnected(kMidiPort, kInputPort, 0) || !context->transportRunning || !frames) return;
  const bool songStarts = context->transportChanged && clock[0] > 0 && clock[0] < 0.001;

  if (boundary <= kChangedAtOnce) {
    midiClip_->setClipState(kClipIdle);
  } else if (boundary == kStartAtBar) {
    midiClip_->clear();
    const int bar = context->newBarOffset - int(context->controlFrameOffset);
    if (bar >= 0) record(clock[std::min(unsigned(bar), lastBeat)], unsigned(bar));
  } else if (boundary == kNoBoundary && songStarts) {
    record(0, 0);
  } else if (const bool recording = midiClip_->getClipState() == kClipRecording; boundary == kNoBoundary) {
    if (recording) midiClip_->copyFrom(midi, 0, frames, *context);
  } else {
    const unsigned end = std::min(unsigned(boundary), frames);
    if (recording) {
      midiClip_->copyFrom(midi, 0, end, *context);
      midiClip_ = getGroup()->swapMidiClip(midiClip_);
      if (!midiClip_) midiClip_ = MidiClip::newMidiClip(mm(), 128);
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
  arguments->add(clip);
  return true;
}

bool GroupOut::handleOfflineEvent(Event* event, Domain* offlineDomain) {
  if (event->getEventType() != kExportMidi) return ModuleType::handleOfflineEvent(event, offlineDomain);
  const auto* arguments = dynamic_cast<ArrayList*>(static_cast<StandardCommand*>(event)->getArg());
  if (!arguments || arguments->size() < 2) return false;
  if (!olh_exportMidi(offlineDomain, arguments->get<String>(0), dynamic_cast<MidiClip*>(arguments->getLast())))
    return false;
  event->setEventType(kMidiExported);
  return true;
}

bool GroupOut::olh_exportMidi(Domain* domain, String* path, const MidiClip* clip) {
  if (!path || !clip) return false;
  platform::FileReplacement target(path->str());  // a full disk must not cost the file that was there
  MemoryManager* mm = domain->getMemoryManager();
  KMidiFile* file = KMidiFile::newMidiFile(mm, String::newFromCString(mm, target.path()), 960, 0);
  if (const int failure = file->openForWrite()) {
    domain->error("GroupOut.olh_exportMidi, error creating file: %d path: %s\n", failure, path->getCString());
    return false;
  }
  file->writeClip(*clip);
  return file->updateTrackSizeAndClose(clip->getLengthInBeats()) == 0 && !target.commit();
}

void GroupOut::adjustForPbayPortsRemoval() {
  StandardModule::adjustForPbayPortsRemoval(188);
  StandardModule::adjustForPbayPortsRemoval(193);
}

void GroupOut::addAudioLevelChangesToList(ParamValueArray* list, int paramId) {
  getPort(kAudioPort, kOutputPort, 0)->collectMeterValues(list, paramId);
}

Object* GroupOut::getProperty(unsigned propertyId, Object* arg) {
  return getGroup() && isStackProperty(propertyId) ? getGroup()->getProperty(propertyId, arg)
                                                   : ModuleType::getProperty(propertyId, arg);
}

void GroupOut::setProperty(unsigned propertyId, Object* value, Object* arg) {
  if (getGroup() && isStackProperty(propertyId)) {
    getGroup()->setProperty(propertyId, value, arg);
    notifyProperty(propertyId, value, arg);
  } else if (propertyId == kGroupSoloState) {
    if (const Integer* active = Integer::cast(value)) sessionSoloActive_ = active->getIntValue();
    recalcVolume();
  } else {
    ModuleType::setProperty(propertyId, value, arg);
  }
}

}  // namespace quarlo_module
