// Recording. The record head alone has the state: buttons give it orders, and followHead() does all that comes of
// them, whether at once or in a later pass.
#include "model/modules/samplers/live/multi_sampler.h"
#include "model/music/gain.h"

namespace quarlo_module {

using music::RecordHead;

namespace {

RecordHead::Tape tapeOf(const MediaBufferAudioNg* audio) {
  RecordHead::Tape tape;
  if (!audio) return tape;
  tape.channels = std::min(audio->getNumChannels(), RecordHead::kMaxChannels);
  // The capacity is the whole room of the buffer, not the active length, since a take may grow
  // beyond the present loop.
  tape.capacity = audio->getRawNumElements();
  tape.sidetrack = audio->getSidetrack();
  const MediaBufferAudio* multiply = audio->multiply;
  // A multiply buffer with fewer channels than the tape is passed over. Its capacity then stays
  // unset, and the loop below leaves its pointers alone.
  if (multiply && multiply->getNumChannels() >= tape.channels) tape.multiplyCapacity = multiply->getRawNumElements();
  for (unsigned c = 0; c < tape.channels; ++c) {
    tape.main[c] = audio->channel(c);
    if (tape.multiplyCapacity) tape.multiply[c] = multiply->channel(c);
  }
  return tape;
}

double framesInBeat(double sampleRate, const RenderContext& context) { return sampleRate * 60 / context.tempo; }

}  // namespace

Looper& MultiSampler::looperOf(BufferInfo& buffer) {
  // The looper is made at first use. It must be in the buffer before loadTape() is called, which
  // does nothing without one.
  if (!buffer.looper) {
    buffer.looper = Looper::make(mm());
    buffer.looper->tap = MediaBufferAudio::newBuffer(mm(), preparedFor().audioBufferLength, 2);
    loadTape(buffer);
  }
  return *buffer.looper;
}

void MultiSampler::loadTape(BufferInfo& buffer) {
  if (!buffer.looper) return;
  buffer.looper->head.setTape(tapeOf(buffer.audio), buffer.frames());
  // Otherwise followHead() would take the change of tape for the end of a take and start zones.
  buffer.looper->seen.taking = false;
}

// Null means no such buffer or one without frames, so callers check before they give an order.
// Each call also copies the current parameters into the head, which has no other way here to learn
// of a change.
RecordHead* MultiSampler::headOf(unsigned index) {
  BufferInfo* buffer = getBufferInfo(index);
  if (!buffer || !buffer->frames()) return nullptr;
  RecordHead& head = looperOf(*buffer).head;
  // Feedback goes from percent to a ratio, and rate is buffer frames per output frame: a 24000 Hz
  // buffer in a 48000 Hz engine gives 0.5.
  head.settings = {.loop = buffer->isLoop(),
                   .beatSync = buffer->intValue(kRecBeatSync) != 0,
                   .backwards = buffer->intValue(kRecTapDirection) != 0,
                   .feedback = buffer->limitedValue(kFeedback) / 100,
                   .inputLevel = music::faderMMToRatio(buffer->limitedValue(kInputLevel)),
                   .speed = buffer->limitedValue(kRecTapSpeed),
                   .rate = sampleRateOf(*buffer) / preparedFor().sampleRate};
  return &head;
}

// Orders --------------------------------------------------------------------------------------------------------------

void MultiSampler::pressLoopButton(unsigned id, unsigned index, bool on) {
  using State = RecordHead::State;
  const RecordHead* before = headOf(index);
  if (!before) {
    if (on) error("MultiSampler.startRecording, null buff: %u\n", index);
    // With no head there is no followHead() to put the button right, so it is set back here.
    return showRecordParam(id, index, 0);
  }
  // Pressing record during a take or a multiply is no new start and resets nothing. Overdub and
  // replace do not reset anything either.
  const bool starts = id == kRecOn ? !before->takes() && before->state() != State::Multiply : id == kMultiply;
  if (on && starts) prepForRecording(index, id == kRecOn);

  // Fetched again because prepForRecording() may have changed direction and tuning, and headOf()
  // is what brings them to the head.
  RecordHead& head = *headOf(index);
  // The state must be kept before the head writes. If it records already, that was done when the
  // layer began.
  if (on && !head.records()) keepState(index);
  if (id == kRecOn) {
    on ? head.startRecording() : head.stopRecording();
  } else if (id == kMultiply) {
    if (!on) requestMultiplyStop(index);
    if (on && !head.startMultiply()) error("MSamp.startMultiply, NO MULT BUFFER!!\n");
  } else if (on) {
    // Letting go of a button ends only its own state: releasing overdub while replace runs changes
    // nothing.
    id == kOverdub ? head.startOverdub() : head.startReplace();
  } else if (head.state() == (id == kOverdub ? State::Overdub : State::Replace)) {
    head.stop();
  }
  if (on) getBufferInfo(index)->looper->waveUpdateStart = head.index();
  followHead(index);
  // The head was cleared before and still is, so followHead() saw no change and announced nothing.
  if (!on && head.isCleared())
    announce(kPropCleared, index, integer(1));  // the windows took the button for a recording
}

// A multiply runs forwards, and a new take also at the plain speed.
void MultiSampler::prepForRecording(unsigned index, bool resetsSpeed) {
  constexpr float kPlainTuning = 60;
  const auto reset = [this](unsigned id, unsigned item, ParamValue value) {
    // Values that are right already are not set again, which spares their side effects and
    // notices.
    if (getFloatParamById(id, item) != value.asFloat()) setParamById(id, item, value, {.refNum = 0});
  };
  reset(kRecTapDirection, index, 0);
  if (resetsSpeed) reset(kRecTapTuning, index, kPlainTuning);
  forEachZoneOf(index, [&](unsigned i, ZoneInfo& zone) {
    if (zone.intValue(kZoneType) != kLoopZone) return;
    reset(kDirection, i, 0);
    if (!resetsSpeed) return;
    reset(kCoarseTune, i, 0.f);
    zone.halfSpeedState = false;
  });
}

void MultiSampler::requestMultiplyStop(unsigned index) {
  // There is no null check: the caller must have made sure that the buffer has a head, as
  // pressLoopButton() does.
  RecordHead& head = *headOf(index);
  if (head.state() != RecordHead::State::Multiply) return error("MSamp.requestMultiplyStop, multiply state is off!\n");
  const auto* context = dynamic_cast<const RenderContext*>(engineContext_);
  const BufferInfo& buffer = *getBufferInfo(index);
  head.stopMultiply(RecordHead::Quantize(buffer.limitedInt(kMultQuantize)),
                    context ? framesInBeat(sampleRateOf(buffer), *context) : 0, context ? context->beatsPerBar : 0);
  // The 0 says that the multiply is still running to its end; followMultiply() sends 1 when the
  // count has dropped to zero.
  if (head.multiplyIsEnding()) announce(kPropMultiplyEnded, index, integer(0));
}

// A layer that runs is finished first, so that undo brings all back.
void MultiSampler::clearLoop(unsigned index) {
  if (currBuffer_ < 0) return;
  RecordHead* head = headOf(index);
  if (head) {
    head->stop();
    // Zones are not started for the finished layer, since its loop is about to be cleared.
    followHead(index, false);
    keepState(index);
  }
  forEachZoneOf(index, [this](unsigned i, ZoneInfo& zone) {
    if (zone.intValue(kPlay)) {
      setParamById(kPlay, i, 0);
      // startLoopZones() passes over zones marked as stopped, so the mark must be off for an undo
      // to make them play again.
      zone.isStopped = false;  // only until the loop comes back
    }
    resetZoneOnNewLoop(i);
  });
  if (!head) return;
  BufferInfo& buffer = *getBufferInfo(index);
  head->clear();
  buffer.history.stay();
  buffer.history.change(false);
  setSessionChanged();
  followHead(index);
  followHistory(index);
}

// In the middle of a layer it is that layer which is undone, and it gets no place in the list.
void MultiSampler::loopUndo(unsigned index) {
  RecordHead* head = headOf(index);
  if (!head) return;
  BufferInfo& buffer = *getBufferInfo(index);
  // Both must be read before stop(), which changes the state they describe.
  const bool wasIdle = head->state() == RecordHead::State::Idle, recorded = head->records();
  head->stop();
  if (wasIdle && head->isCleared()) {
    head->unclear();
    buffer.history.change(false);
    setSessionChanged();
    // Called directly, because bringing a loop back neither ends a take nor finishes a layer, and
    // followHead() starts zones only for those.
    startLoopZones(index);
  } else if (wasIdle && buffer.isLoop() && buffer.history.canUndo()) {
    keepState(index);
    buffer.history.undo();
  } else if (recorded && buffer.isLoop() && buffer.history.canRevert()) {
    // If stop() raised the count from 4 to 5, seen.layers is set to 5 as well. followHead() then
    // finds nothing new and does not call layerWasFinished() for the layer being undone.
    buffer.looper->seen.layers = head->finishedLayers();
    buffer.history.revert();
  }
  followHead(index);
  followHistory(index);
}

void MultiSampler::loopRedo(unsigned index) {
  RecordHead* head = headOf(index);
  if (!head) return;
  BufferInfo& buffer = *getBufferInfo(index);
  head->stop();
  // A running layer is settled first, and canRedo() is asked afterwards, about the state that this
  // leaves.
  followHead(index);
  if (!buffer.isLoop() || !buffer.history.canRedo()) return;
  keepState(index);
  buffer.history.redo();
  followHistory(index);
}

void MultiSampler::multiplyBufferArrived(const Payload& answer) {
  const auto* request = dynamic_cast<ParamValueArray*>(answer.arg);
  auto* multiply = dynamic_cast<MediaBufferAudio*>(answer.value);
  // The list may have been edited since the request, so the buffer is looked up again by the
  // number the request carries, not by an index remembered from then.
  const std::optional<unsigned> index = request ? findBuffer(request->get(kBlankBuffer).asInt()) : std::nullopt;
  RecordHead* head = index && multiply ? headOf(*index) : nullptr;
  if (!head) return;
  MediaBufferAudioNg* audio = getBufferInfo(*index)->audio;
  // The old buffer is held until the function returns, so it outlives the moment when the head
  // still points into it.
  const Ref<MediaBufferAudio> old = std::exchange(audio->multiply, multiply);
  head->setMultiplyTape(tapeOf(audio));
  followHead(*index);
  notifyDispatcherOfSampleAllocationChange();
}

// The pass ------------------------------------------------------------------------------------------------------------

void MultiSampler::renderRecordHead(unsigned index, RenderContext* context) {
  BufferInfo& buffer = *getBufferInfo(index);
  RecordHead* head = buffer.looper || buffer.isLoop() ? headOf(index) : nullptr;
  // Asked only after headOf(), which may just have made the looper. A buffer that is no loop and
  // has none is left without.
  if (!buffer.looper) return;
  MediaBufferAudio& tap = *buffer.looper->tap;
  tap.setNumActiveElements(context->audioFrames);
  // The tap is cleared and not merely left, or locked zones would repeat the last pass.
  if (!head || (!buffer.isLoop() && head->state() == RecordHead::State::Idle)) return tap.zeroBufferData();

  RecordHead::Pass pass{.tap = {tap.channel(0), tap.channel(1)},
                        .frames = context->audioFrames,
                        .beat = {},
                        .framesPerBeat = framesInBeat(context->sampleRate, *context),
                        .clockRuns = context->transportRunning};
  // The offset counts control periods: 3 at a control rate of 64 is frame 192. A negative one
  // means no beat in this pass, and pass.beat stays empty.
  if (context->newBeatOffset >= 0) pass.beat = unsigned(context->newBeatOffset) * context->controlRate;
  const auto choice = unsigned(buffer.intValue(kBufferInput));
  // The choices run through the input ports and then the output ports: with four of each, 5 is
  // output port 1. A choice without an existing port leaves the input unset.
  const PortMode side = choice < kAudioPorts ? kInputPort : kOutputPort;
  if (choice < 2 * kAudioPorts && choice % kAudioPorts < getNumPorts(kAudioPort, side)) {
    const MediaBufferAudio& input = *getAudioBuffer(context, side, choice % kAudioPorts);
    for (unsigned c = 0; c < RecordHead::kMaxChannels; ++c) pass.input[c] = quarlo_node::channelOrLast(input, c);
  }

  // time holds where the next pass should begin. After a pass of 256 frames at 1000 it is 1256; if
  // the next one comes at 1768, the head skips 512 frames.
  if (buffer.looper->time) head->skip(int64_t(context->sampleTime - *buffer.looper->time));  // the module was off
  buffer.looper->time = context->sampleTime + context->audioFrames;
  if (buffer.awaitsSong && context->transportRunning) joinSong(index, *context);
  buffer.audio->prevRecIndex = head->index();
  // Asked before and after process(), so that the pass in which writing starts and the one in
  // which it stops both count as changes.
  const bool wrote = head->writes();  // perhaps for the last time
  head->process(pass);
  if (buffer.audio->getNumChannels() == 1) std::copy_n(tap.channel(0), pass.frames, tap.channel(1));
  if (wrote || head->writes()) buffer.history.change(head->records());
  followHead(index);
  showRecordParam(kRecLocation, index, float(double(head->index()) * 100 / buffer.frames()));
}

// What comes of it ----------------------------------------------------------------------------------------------------

void MultiSampler::followHead(unsigned index, bool startsZones) {
  BufferInfo& buffer = *getBufferInfo(index);
  Looper& looper = *buffer.looper;
  const RecordHead& head = looper.head;
  buffer.audio->recording = head.records();
  buffer.audio->recIndex = head.index();
  // Only complete rounds count: index 2500 in a loop of 1000 gives 2000. The max() avoids a modulo
  // by zero when there is no loop yet.
  const unsigned wholeLoops = head.index() - head.index() % std::max(head.length(), 1u);  // of a multiply
  buffer.framesToSave =
      head.takesLoop() ? std::max(head.index(), RecordHead::kShortestTake) : std::max(wholeLoops, head.length());
  // The layers are compared but not yet marked as seen, since followLength() below needs the same
  // difference.
  if (looper.seen.layers != head.finishedLayers() && head.lastLayer().isTake)
    setRate(buffer, preparedFor().sampleRate);  // of a file that it may have had, a new loop keeps nothing but the room
  if (std::exchange(buffer.isCleared, head.isCleared()) != head.isCleared())
    announce(kPropCleared, index, integer(buffer.isCleared));
  showLoopButtons(index);
  followLength(index);
  followMultiply(index);

  // takesBegun() is a count, so a take that began and ended between two calls is still noticed: it
  // counts as both began and ended.
  const bool began = std::exchange(looper.seen.takes, head.takesBegun()) != head.takesBegun();
  const bool ended = (std::exchange(looper.seen.taking, head.takes()) || began) && !head.takes();
  if (began) {
    looper.waveUpdateStart = buffer.isLoop() ? 0 : head.index();
    buffer.isFresh = false;
  }
  const bool finished = std::exchange(looper.seen.layers, head.finishedLayers()) != head.finishedLayers();
  startsZones &= buffer.isLoop() && (ended || finished) && !head.isCleared();
  if (buffer.isLoop() && (began || startsZones)) {
    forEachZoneOf(index, [&](unsigned i, ZoneInfo& zone) {
      if (began && zone.intValue(kZoneType) == kLoopZone && zone.intValue(kPlay)) setParamById(kPlay, i, 0);
      if (began) resetZoneOnNewLoop(i);
      if (startsZones && ended && zone.intValue(kPlayOnRecStop) && !zone.intValue(kPlay)) setParamById(kPlay, i, 1);
      if (began || ended) zone.isStopped = false;  // whatever was before, a new loop is heard
    });
  }
  // It follows the loop above, which has taken back the stopped marks that would hold these zones
  // back.
  if (startsZones) startLoopZones(index);
  if (finished) {
    if (const auto* context = dynamic_cast<const RenderContext*>(engineContext_); context && context->transportRunning)
      buffer.topBeat =
          std::round(context->passBeat - head.framesSinceTop() / framesInBeat(context->sampleRate, *context));
    setSessionChanged();
    layerWasFinished(index);
  } else if (ended) {  // a slip of the foot: it waits again for an undo that the take would have made void
    buffer.history.takeWasDropped();
    followHistory(index);
  }
}

// Their panels have no button for it. So a loop is heard whenever it has just been made or brought back, unless it was
// stopped on purpose.
void MultiSampler::startLoopZones(unsigned index) {
  for (unsigned i = numZones(); i-- > 0;) {  // of a mute group the last one, which stops the others
    const ZoneInfo& zone = *getZoneInfo(i);
    if (zone.buffer() == index && !zone.isStopped && zone.intValue(kZoneType) == kLoopZone && !zone.intValue(kPlay))
      setParamById(kPlay, i, 1);
  }
}

// One that was opened or copied begins at its top, and one that was recorded to the beat where it lay then. The others
// go on: those that are heard already, that get a new layer, or that were recorded by ear to one another.
void MultiSampler::joinSong(unsigned index, const RenderContext& context) {
  BufferInfo& buffer = *getBufferInfo(index);
  RecordHead& head = buffer.looper->head;
  // awaitsSong is still set here, so the next pass tries again until the take is over or the loop
  // is back.
  if (head.takes() || head.state() == RecordHead::State::StartQueued || head.isCleared()) return;
  buffer.awaitsSong = false;
  const bool begins = std::exchange(buffer.isFresh, false), isSynced = buffer.intValue(kRecBeatSync);
  bool isHeard = false;
  forEachZoneOf(index, [&](unsigned, ZoneInfo& zone) {
    if (!zone.isLocked() && !begins) return;  // the song itself has started those
    isHeard |= zone.isLocked() && zone.intValue(kPlay);
    if (zone.intValue(kLinkToTransport)) zone.isStopped = zone.isOutdone;  // of a mute group the last one plays
  });
  if (isHeard) return;
  if (head.state() == RecordHead::State::Idle && (begins || isSynced)) {
    // With the top at beat 16 and the song at 18.5, a synced loop starts 2.5 beats in, 60000
    // frames at 24000 per beat. An unsynced one starts at 0.
    const double beats = isSynced ? KEGetBeatAndTempo(context).beat - buffer.topBeat : 0;
    head.rewind();
    head.skip(int64_t(beats * framesInBeat(context.sampleRate, context)));
  }
  startLoopZones(index);
}

void MultiSampler::setRate(BufferInfo& buffer, double rate) {
  if (sampleRateOf(buffer) == rate) return;
  // The number of frames is kept: 10 seconds at 44100 Hz become 9.1875 at 48000. The old rate is
  // needed here, so it is replaced afterwards.
  buffer.lengthInSeconds *= sampleRateOf(buffer) / rate;
  buffer.origSampleRate = float(rate);
}

// A button that waits for its end is dark already.
void MultiSampler::showLoopButtons(unsigned index) {
  using State = RecordHead::State;
  const RecordHead& head = getBufferInfo(index)->looper->head;
  const State state = head.state();
  showRecordParam(kRecOn, index, int(state == State::StartQueued || state == State::Recording));
  showRecordParam(kOverdub, index, int(state == State::Overdub));
  showRecordParam(kReplace, index, int(state == State::Replace));
  showRecordParam(kMultiply, index, int(state == State::Multiply && !head.multiplyIsEnding()));
}

// While a loop grows, the whole buffer is shown, and the voices play on in the old length.
void MultiSampler::followLength(unsigned index) {
  BufferInfo& buffer = *getBufferInfo(index);
  const RecordHead& head = buffer.looper->head;
  const unsigned length = head.grows() ? buffer.audio->getRawNumElements() : head.length();
  // An equal length is not enough to stop: an overdub changes the sound without the length, and
  // the waveform must still be told.
  if (length == buffer.frames() && buffer.looper->seen.layers == head.finishedLayers()) return;
  buffer.audio->setNumActiveElements(length);
  notifyWaveformChanged(index, 0, length);
  if (head.grows()) return;
  updateBufferLengthLabel(index);
  forEachZoneOf(index, [this](unsigned zone, ZoneInfo&) {
    updateSoundOfZone(zone);
    updateBoundsQuantFraction(zone);
  });
}

void MultiSampler::followMultiply(unsigned index) {
  Looper& looper = *getBufferInfo(index)->looper;
  const unsigned count = looper.head.multiplyCount();
  if (std::exchange(looper.seen.multiplyCount, count) == count) return;
  if (!count) announce(kPropMultiplyEnded, index, integer(1));
  announce(kPropMultiplyCount, index, integer(count));
  forEachZoneOf(index, [&](unsigned i, ZoneInfo& zone) {
    // While a multiply counts, locked zones cannot change direction; zones that are not locked
    // keep theirs enabled throughout.
    setEnableFlag(zone, kPropZoneEnableFlags, i, kDirectionEnabled, !count || !zone.isLocked());
  });
}

void MultiSampler::resetZoneOnNewLoop(unsigned index) {
  constexpr float kOpenLowPass = 127;
  const ZoneInfo& zone = *getZoneInfo(index);
  const int what = zone.intValue(kResetOnNewLoop);
  const auto set = [&](unsigned id, ParamValue value) { setParamById(id, index, value, {.refNum = 0}); };
  if (what == kResetPitch || what == kResetMain) {
    set(kCoarseTune, 0.f);
    set(kSpeed, 1.f);
  }
  if (what == kResetFilter || what == kResetMain) {
    // The mode is read before it may be reset. A high-pass is open at 0 and a low-pass at the top;
    // other modes are open at neither end, so they go back to mode 0.
    const int mode = zone.intValue(kFilterMode);
    set(kFilterResonance, 0.f);
    set(kFilterCutoff, mode == music::Ladder::kHighPass ? 0.f : kOpenLowPass);
    if (mode != music::Ladder::kHighPass && mode != music::Ladder::kLowPass) set(kFilterMode, 0);
  }
  if (what == kResetMain) {
    set(kCrossFade, 0.f);
    set(kZonePan, 0.f);
    set(kZoneVolume, music::kUnityFader);
  }
}

}  // namespace quarlo_module
