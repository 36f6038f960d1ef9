// One block of the host: events, transport, input, the stack, output.
#include "model/music/units.h"
#include "model/rack/port/engine_buses.h"
#include "model/rack/stack_io/group_in.h"
#include "model/rack/stack_io/group_out.h"
#include "model/runtime/base/notifications.h"
#include "model/runtime/events/clock_message.h"
#include "platform/host_time.h"
#include "platform/midi_bytes.h"
#include "plugins/core/au_engine.h"

namespace quarlo_model {

using namespace quarlo_event;
using namespace quarlo_plugin;
using quarlo_base::DomainScope;

namespace {
// What a port of the stack's input or output holds in this pass; null when the stack lacks that end.
MediaBuffer* bufferAtEnd(const StandardModule* end, PortType type, PortMode mode, const RenderContext& context) {
  const Port* port = end ? end->getPort(type, mode, kMainPort) : nullptr;
  if (!port) return nullptr;
  // Fits the buffer to the present pass, whose number of frames can differ from the last one's.
  port->getOwnBuffer()->adjustBuffers(context);
  return port->getOwnBuffer();
}

// From null: silence. What is not a number would stay in the host's filters, or in ours.
void copySound(const float* from, float* to, unsigned frames) {
  if (!from) return void(std::fill_n(to, frames, 0.f));
  std::transform(from, from + frames, to, [](float sample) { return music::finiteOrZero(sample); });
}

MidiEvent* newEventOf(MemoryManager* mm, const HostMidi& message) {
  MidiEvent* event = MidiEvent::newBlankEvent(mm);
  // Bytes that make no event give null, which both callers check.
  if (!event->fillFromMidiData(message.bytes)) return nullptr;
  event->setData2(event->getData2() + message.detune);
  return event;
}
}  // namespace

// Renders one host block as one or more passes. Events and overdue note-offs come first, then the
// transport is read once for the whole block, and each pass moves the clock, tells the modules of
// beats and bars, renders, and ends with endPass. The caller holds the engine's mutex.
void AuEngine::renderForPlugin(const HostBlock& block, HostMidiOutput& midiOut) {
  const DomainScope scope(*this);
  RenderContext& context = *getRenderContext();
  handleEvents();
  // The note-offs go to frame 0, ahead of whatever the stack plays in this block.
  if (hostNotesEnd_) endHostNotes(midiOut);
  if (hostMidi_.takeLost()) error("Out of AU MIDI Events!\n");
  hostMidi_.beginBlock([this](const HostMidi& message) { hearHostMidi(message); });

  const Transport::Block& now = transport_.beginBlock(block.position, schedulingOffsetSeconds_);
  const uint64_t hostNs = hostTimeOf(block, now.starts);
  for (Part part{0, 0}; part.first < block.frames; part.first += part.frames) {
    // With buffers of 512 frames, a block of 1200 becomes passes of 512, 512 and 176.
    part.frames = std::min(context.audioBufferLength, block.frames - part.first);
    const Transport::Pass pass = advanceClock(now, part, hostNs);
    // Starts, stops and jumps hold for the block as a whole, so they are handled once. They come
    // after advanceClock, which has put the new tempo and beat into the context.
    if (part.first == 0) followTransport(now);
    if (pass.beatTick >= 0) sendClockMessage(kClockNewBeat, context.passBeat, pass.beatTick);
    if (pass.barTick >= 0) sendClockMessage(kClockNewBar, context.passBeat, pass.barTick);
    renderPass(block, part, pass, midiOut);
    // Knobs that move before the next pass are recorded at a beat of this one, or of the last that had any.
    if (context.clockBuffer && !pass.controlFrames) context.clockBuffer->setNumActiveElements(1);
    // Moved on after the pass, so during rendering it names the pass's first frame.
    context.sampleTime += part.frames;
    endPass();
  }
  // A host whose song runs waits for no samples.
  if (playingGroup() && context.transportRunning) playingState_.store(currState_, std::memory_order_release);
}

// Time ----------------------------------------------------------------------------------------------------------------

// A host's time that is far from ours is of another clock.
uint64_t AuEngine::hostTimeOf(const HostBlock& block, bool starts) {
  constexpr uint64_t kSameClockNs = 1'000'000'000, kPatienceNs = 200'000'000;
  const uint64_t now = platform::hostTime();
  const double blockNs = block.frames * getRenderContext()->hostTicksPerAudioFrame;
  // This is the deadline that hostStands() reads. A block of 512 frames at 48 kHz lasts about 10.7
  // ms, so the host counts as standing some 210.7 ms after this call if no other block comes.
  nextBlockNs_.store(now + uint64_t(blockNs) + kPatienceNs, std::memory_order_relaxed);
  // The smaller is taken from the larger because the values are unsigned and a negative difference
  // would wrap. A host time 0.4 s from ours is used as it is; one 5 s away is replaced by the
  // estimate.
  if (block.hostNs && std::max(*block.hostNs, now) - std::min(*block.hostNs, now) < kSameClockNs) return *block.hostNs;
  return hostTime_.next(now, blockNs, starts);
}

// The context learns here what the master clock tells it in the program.
HostTransport::Pass AuEngine::advanceClock(const Transport::Block& now, Part part, uint64_t hostNs) {
  RenderContext& context = *getRenderContext();
  const Group* group = playingGroup();
  context.controlFrameOffset = 0;
  // Set to the full length for now, because the span handed to the transport below takes its size
  // from it.
  context.controlFrames = context.controlBufferLength;
  // Null when no stack plays or it has no clock port. The transport then gets an empty span and
  // still moves on.
  MediaBuffer* clock = group ? bufferAtEnd(group->getGroupInModule(), kClockPort, kInputPort, context) : nullptr;
  const Transport::Pass pass =
      transport_.advance(part.frames, clock ? std::span(clock->beats(), context.controlFrames) : std::span<double>());
  // A later pass begins later in host time: with 512 frames before it at 48 kHz, 10,666,666 ns are
  // added.
  beginPass(hostNs + uint64_t(part.first * context.hostTicksPerAudioFrame), part.frames, pass.controlFrames);

  context.setTransportRunning(now.playing);
  context.tempo = float(now.tempo);
  context.beatsPerBar = now.beatsPerBar;
  context.currentBeat = pass.beat;
  // When a beat begins in this pass, the beat of the last control frame is taken. With frames at
  // 3.98, 3.99, 4.00 and 4.01 that is 4.01, so the beat message carries a time that has reached
  // the new beat, where pass.beat could still lie before it.
  context.passBeat = clock && pass.beatTick >= 0 ? clock->beats()[pass.controlFrames - 1] : pass.beat;
  context.newBeatOffset = pass.beatTick;
  context.newBarOffset = pass.barTick;
  context.newBar = pass.barTick >= 0;
  context.rtaPlayCounter = 0;
  context.clockBuffer = clock;
  if (clock) {
    // Done a second time, as bufferAtEnd fitted it to the full length and beginPass has since been
    // given the real number of control frames.
    clock->adjustBuffers(context);
    // The groove bends the beats in the buffer last, so passBeat above keeps the straight time.
    if (const GrooveMapper* groove = group->getGrooveMapper()) groove->render(context, *clock);
  }
  return pass;
}

void AuEngine::followTransport(const Transport::Block& now) {
  Group* group = playingGroup();
  // Jump, stop, start, in this order: if the host jumps and starts in one block, the modules know
  // the new place before they run.
  if (now.locates && group) {
    debug("AuEngine: locate: %f\n", now.beat);
    sendClockMessage(kClockLocate, now.beat);  // for the modules that listen
    group->locate(now.beat);
  }
  if (now.stops) {
    if (group) group->allNotesOff();
    sendClockMessage(kClockStop, now.beat);
    getRenderContext()->endRta();
  }
  if (now.starts) sendClockMessage(kClockStart, now.beat);
}

void AuEngine::sendClockMessage(unsigned eventType, double beat, int controlFrame) {
  ClockMessage* message = ClockMessage::newMessage(mm(), getEntityId(), getEntityId(), eventType);
  message->setBeatTime(beat);
  message->setCvOffset(unsigned(controlFrame));
  // Handled on the spot rather than queued, so the modules have it before this pass is rendered.
  handleClockMessage(message);
}

void AuEngine::suspend() {
  const DomainScope scope(*this);
  // The dispatcher must be done with the stack before its notes are ended here.
  finishOfflineWork();
  RenderContext& context = *getRenderContext();
  if (Group* group = playingGroup()) group->allNotesOff();
  // The exchange lets the stop message go out once; suspending a second time sends none.
  if (std::exchange(context.transportRunning, false)) {
    sendClockMessage(kClockStop, context.currentBeat);
    context.endRta();
  }
  transport_.startAfresh();
  endAllNotes();
  // Makes hostStands() true at once, so the dispatcher takes over the engine's events without
  // waiting for the deadline to pass.
  nextBlockNs_ = 0;
  endPass();
}

// The stack -----------------------------------------------------------------------------------------------------------

void AuEngine::renderPass(const HostBlock& block, Part part, const Transport::Pass& pass, HostMidiOutput& midiOut) {
  RenderContext& context = *getRenderContext();
  const unsigned end = part.first + part.frames, tickFrame = part.first + pass.firstTickFrame;
  // The last pass has no upper limit, so messages stamped at or beyond the end of the block are
  // still taken in. With 1200 frames in three passes, the limits are 512, 1024 and none.
  hostMidi_.beginPass(tickFrame, context.controlRate, context.controlFrames, end < block.frames ? end : ~0u);
  sendReflectedEvents();
  // Reflected events and remotes come before the stack, so that what they change is heard in this
  // same pass.
  getRemotes().render(&context);
  if (context.transportRunning) context.renderRta();
  if (Group* group = playingGroup()) {
    readAudio(block, part);
    group->render(&context);
    writeMidi(tickFrame, pass.firstTickFrame, midiOut);
  }
  // Outside the condition on purpose: with no stack playing, it fills the host's buffers with
  // silence instead of leaving old contents in them.
  writeAudio(block, part);
  hostMidi_.endPass();
  checkRtaReportNeeded();
  checkParamChangedTimer();
}

void AuEngine::readAudio(const HostBlock& block, Part part) {
  // Needs a stack, which renderPass has checked.
  auto* audio =
      as<MediaBufferAudio>(bufferAtEnd(currGroup_->getGroupInModule(), kAudioPort, kInputPort, *getRenderContext()));
  if (!audio) return;
  for (unsigned c = 0; c < audio->getNumChannels(); ++c) {
    // A channel that the host doesn't supply is filled with silence: a stereo stack on a mono
    // input gets sound on the first channel and zeros on the second.
    const float* in = c < block.in.size() ? block.in[c] : nullptr;
    copySound(in ? in + part.first : nullptr, audio->channel(c), part.frames);
  }
}

void AuEngine::writeAudio(const HostBlock& block, Part part) {
  const Group* group = playingGroup();
  auto* audio = as<MediaBufferAudio>(
      bufferAtEnd(group ? group->getGroupOutModule() : nullptr, kAudioPort, kOutputPort, *getRenderContext()));
  for (unsigned c = 0; c < block.out.size(); ++c) {
    // The loop follows the host's channels, so those beyond the stack's own become silent. A null
    // pointer in the host's list is passed over.
    const float* sound = audio && c < audio->getNumChannels() ? audio->channel(c) : nullptr;
    if (block.out[c]) copySound(sound, block.out[c] + part.first, part.frames);
  }
}

// MIDI ----------------------------------------------------------------------------------------------------------------

// For learning, and for the parameters that have learned. Learning changes lists, which the dispatcher may be reading.
void AuEngine::hearHostMidi(const HostMidi& message) {
  constexpr uint8_t kHeard[] = {midi::kNoteOn, midi::kController, midi::kProgram};
  // Other kinds end here. The stack's own notes don't depend on this path; they come through
  // sendAuMidiEventsToGroupIn.
  MidiEvent* event = std::ranges::count(kHeard, midi::kindOf(message.bytes[0])) ? newEventOf(mm(), message) : nullptr;
  if (!event) return;
  // While the model is locked, the event is just announced, and no list is changed.
  getModelLock() ? getNotificationManager().notifyEventLocal(event, getEntityId()) : domainHandleMidiLearnEvent(event);
}

void AuEngine::sendAuMidiEventsToGroupIn(RenderContext* context, Port& midiOut) {
  // Takes the messages that fall into the present range of control frames and puts each into its
  // slot, which is what keeps their timing within the pass.
  hostMidi_.forEachIn(context->controlFrameOffset, context->controlFrames, [&](const HostMidi& message, unsigned slot) {
    if (MidiEvent* event = newEventOf(mm(), message)) midiOut.receive(event, slot);
  });
}

// The first control frame begins at `tickFrame` of the host's block, `framesBeforeTick` into the pass.
void AuEngine::writeMidi(unsigned tickFrame, unsigned framesBeforeTick, HostMidiOutput& midiOut) {
  constexpr size_t kLongestMessage = 2048;  // of system exclusive
  const RenderContext& context = *getRenderContext();
  const MediaBuffer* midi = bufferAtEnd(currGroup_->getGroupOutModule(), kMidiPort, kOutputPort, context);
  for (unsigned slot = 0; midi && slot < context.controlFrames; ++slot) {
    // One slot is controlRate frames long. Take a pass that starts at frame 512 with its first
    // tick 8 frames in, and a rate of 64: slot 3 lies 192 frames after the tick, so the host gets
    // frame 520 + 192 = 712.
    const unsigned later = slot * context.controlRate;
    for (const MidiEvent* event = midi->midi()[slot]; event; event = event->getNextEvent()) {
      uint8_t room[kLongestMessage];
      const std::span<const uint8_t> bytes(room, event->writeMidiToBuffer(room));
      if (bytes.empty()) continue;
      // Notes that are still on are remembered here, so endHostNotes can end them after the stack
      // has gone.
      hostNotes_.track(bytes);
      midiOut.add(tickFrame + later, bytes);
      // Here the frames count from the start of the pass, not of the block, because passHostTime
      // already includes the earlier passes: 8 + 192 = 200 frames in the example above.
      midiOutputs_.send(context.passHostTime + uint64_t((framesBeforeTick + later) * context.hostTicksPerAudioFrame),
                        bytes);
    }
  }
}

void AuEngine::setSecondaryMidiOutputByOffset(int offset) {
  debug("AuEngine.setSecondaryMidiOutputByOffset: %d\n", offset);
  midiOutputs_.choose(offset);
}

void AuEngine::endAllNotes() {
  midiOutputs_.endAllNotes();
  // The plug-in's own outputs are told at once, but the host takes MIDI within a block, so its
  // note-offs wait for the next one.
  hostNotesEnd_ = true;
}

void AuEngine::endHostNotes(HostMidiOutput& midiOut) {
  hostNotes_.endAll([&](std::span<const uint8_t> off) { midiOut.add(0, off); });
  // Cleared here as well for callers that don't wait for a block, or the next block would do it
  // again.
  hostNotesEnd_ = false;
}

// What the windows show -----------------------------------------------------------------------------------------------

void AuEngine::checkParamChangedTimer() {
  constexpr float kIntervalMs = 33, kShortestPassMs = 0.01f;
  // The lower limit keeps the timer moving when a pass has no length. With passes of 10.7 ms, the
  // fourth is the first to get past 33 ms.
  paramTimerMs_ += std::max(msOfPass(), kShortestPassMs);
  Group* group = playingGroup();
  // With no stack playing, the time goes on adding up, so a stack is reported in the first pass
  // after it begins to play.
  if (paramTimerMs_ < kIntervalMs || !group) return;
  paramTimerMs_ = 0;
  // The mirror is kept up to date with or without an editor; the notifications below are for open
  // windows.
  mirror_.reflectParamValues(*group);
  if (!uiOpen_) return;
  group->notifyChangedParams();
  notifyLevels(kSessionAudioInputLevels, &Group::addAudioInputMeteringToList);
  notifyLevels(kSessionAudioOutputLevels, &Group::addAudioOutputMeteringToList);
  notifyLevels(kSessionMidiInputLevels, &Group::addMidiInputMeteringInfoToList);
  // MIDI output levels are collected just when they have changed, unlike the other three.
  if (group->midiOutputMeteringChanged())
    notifyLevels(kSessionMidiOutputLevels, &Group::addMidiOutputMeteringInfoToList);
}

void AuEngine::notifyLevels(unsigned propertyId, void (Group::*collect)(ParamValueArray*)) {
  ParamValueArray* levels = ParamValueArray::newArray(mm(), 10);
  (currGroup_.get()->*collect)(levels);
  // A stack with nothing to report sends no message. The caller has made sure that there is a
  // stack.
  if (levels->size()) notifyPropertyChanged(getEntityId(), propertyId, nullptr, levels);
}

// Automation ----------------------------------------------------------------------------------------------------------

void AuEngine::toggleRtaRecording() {
  RenderContext& context = *getRenderContext();
  // A recording that is due to begin counts as on, so a second call before it starts calls it off.
  context.setRtaRecording(!context.rtaRecordsOrWill());
}

}  // namespace quarlo_model
