// Apart from the engine, which the plug-ins have too: its timer may be a sound card.
#include "model/engine/midi_scheduler.h"

#include <algorithm>

#include "model/rack/device/midi_direct_port.h"
#include "model/runtime/base/values.h"
#include "model/runtime/events/dispatcher_ids.h"
#include "platform/host_time.h"

namespace quarlo_model {

using namespace quarlo_event;
using quarlo_base::DomainScope;
using quarlo_base::Integer;

namespace {
// The callers count slots by the first port's buffer alone, so a slot has to exist in the buffers
// of all chained ports too. Both endpoints of a port get the same list of events, and an empty
// slot calls nothing.
template <class Send>
void forEachOutput(const MidiScheduleCommand& pass, unsigned slot, Send send) {
  for (const MidiScheduleCommand* port = &pass; port; port = port->otherPort)
    for (MidiOutputEndpoint* output : {port->endpoint1.get(), port->endpoint2.get()})
      if (const MidiEvent* events = port->buffer->midi()[slot]; events && output) send(*output, events);
}
}  // namespace

MidiScheduler::~MidiScheduler() {
  // The timer goes first, because its thread calls render, which walks sources_.
  timer_ = nullptr;
  const DomainScope scope(*this);
  sources_.clear();
}

void MidiScheduler::setAuHostAudioSettings(double sampleRate, unsigned bufferSize, unsigned controlRate) {
  const std::lock_guard lock(mutex_);
  sampleRate_ = sampleRate;
  bufferSize_ = bufferSize;
  // At least one frame per control frame: with zero, schedule would give all slots of a command
  // the same due time.
  controlRate_ = std::max(1u, controlRate);
}

void MidiScheduler::domainHasBeenConnected(Domain* domain) {
  const DomainScope scope(*this);
  const std::lock_guard lock(mutex_);
  sources_.push_back({domain->getDomainId()});
}

void MidiScheduler::domainWillBeDisconnected(Domain* domain) {
  const DomainScope scope(*this);
  const std::lock_guard lock(mutex_);
  // Commands that still wait for this domain go with its entry; they are neither sent nor given
  // back.
  std::erase_if(sources_, [&](const Source& source) { return source.domainId == domain->getDomainId(); });
}

void MidiScheduler::render(const platform::AudioBlock& block) noexcept {
  for (float* channel : block.out) std::fill_n(channel, block.frames, 0.f);
  // The stream serves only as a clock. Its frames are converted to the engine's rate: 480 frames
  // at 48000 Hz count as 441 when sampleRate_ is 44100.
  runScheduler(block.time.hostNs, block.frames * sampleRate_ / block.time.sampleRate);
}

void MidiScheduler::runScheduler(uint64_t hostNs, double frames) {
  // The audio thread must not wait, so a run that finds the mutex taken is skipped whole and the
  // cursor doesn't see its frames.
  const std::unique_lock lock(mutex_, std::try_to_lock);
  if (!lock) return;
  const DomainScope scope(*this);
  lastRunNs_ = platform::hostTime();
  // Events come before scheduling, so that a pass which has just arrived can still play in this
  // run.
  handleAllEvents();
  const ScheduleCursor::Run run = cursor_.next(frames, controlRate_);
  for (Source& source : sources_) schedule(source, run, hostNs);
  finishPass();
}

// A device that is missing, or goes, gives way to the computer's clock.
void MidiScheduler::superviseTimer() {
  // Read once, so that the comparison, timerDevice_ and the device that is opened agree even if
  // the setting changes meanwhile.
  const uint32_t device = device_;
  const bool lost = timer_ && timer_->lost();
  if (lost || !timerRuns_ || device != timerDevice_) timer_ = nullptr;
  if (timer_ || !timerRuns_) return;
  // Remembered even when the offline clock stands in, so a lost device is not tried again on each
  // call, only after a change of device or a stop and start.
  timerDevice_ = device;
  timer_ = platform::AudioStream::open({device && !lost ? device : platform::kOfflineDevice, false, true, kTimerFrames},
                                       *this);
  timer_->start();
}

void MidiScheduler::setProperty(unsigned id, int index, Object* value, Object* arg) {
  const auto* device = dynamic_cast<Integer*>(value);
  if (id != kSchedulerDevice || !device) return KaleiDomain::setProperty(id, index, value, arg);
  info("MST, set scheduler dev id: %d (curr: %u)\n", device->getIntValue(), getSchedulingDevice());
  setSchedulingDevice(device->getIntValue());
}

void MidiScheduler::idle() {
  constexpr uint64_t kStandstillNs = 400'000'000;
  superviseTimer();
  // Read before the clock: another pass may begin meanwhile.
  const uint64_t lastRun = lastRunNs_;
  // The times are unsigned: a lastRun later than the clock would wrap to a huge difference and
  // look like a standstill.
  if (platform::hostTime() - lastRun <= kStandstillNs) return;
  const std::unique_lock lock(mutex_, std::try_to_lock);
  if (!lock) return;
  const DomainScope scope(*this);
  // With no runs coming, messages such as kStartMidiScheduler get through here. Queued MIDI stays
  // where it is, since schedule is not called.
  handleAllEvents();
  finishPass();
}

// Frames that are missing when an engine is late are not made up.
void MidiScheduler::schedule(Source& source, ScheduleCursor::Run run, uint64_t hostNs) {
  const double nsPerFrame = platform::kHostTicksPerSecond / sampleRate_;
  // One engine buffer after the run's own time, which leaves room for uneven calls: with 512
  // frames at 48000 Hz and no offset, the first slot is due 10.67 ms after hostNs.
  double due = double(hostNs) + (bufferSize_ + run.offset) * nsPerFrame;
  for (unsigned left = run.controlFrames; left && !source.queue.empty();) {
    const Ref<MidiScheduleCommand> command = source.queue.front();
    const unsigned available = command->buffer ? command->buffer->getNumActiveElements() : 0;
    // The inner minimum keeps the subtraction from wrapping below zero. With 4 control frames left
    // and a command of 8 slots at start 6, count is 2; the command is given back and the next one
    // fills the other 2. A command without a buffer counts 0 and goes back at once, without moving
    // the due time.
    const unsigned count = std::min(left, available - std::min(available, source.start));
    send(*command, source.start, count, due);
    due += count * controlRate_ * nsPerFrame;
    left -= count;
    source.start += count;
    // The end of what has been sent so far; abandon gives its note ends this time, so that they
    // don't precede notes already sent.
    source.lastDueNs = uint64_t(due);
    if (source.start < available) return;
    giveBackFirst(source);
  }
}

// By the backdoor: an engine hears nothing else while its project is being saved.
void MidiScheduler::giveBackFirst(Source& source) {
  // This reference keeps the command alive once pop_front has dropped the queue's own.
  const Ref<MidiScheduleCommand> command = source.queue.front();
  source.queue.pop_front();
  source.start = 0;
  command->setTargetEid(command->getSourceEid());
  sendBackdoorEvent(command, source.domainId);
}

void MidiScheduler::send(MidiScheduleCommand& command, unsigned first, unsigned count, double dueNs) const {
  // A slot lasts one control frame: 64 frames at 48000 Hz make 1.33 ms.
  const double nsPerSlot = controlRate_ * platform::kHostTicksPerSecond / sampleRate_;
  for (unsigned slot = first; slot < first + count; ++slot, dueNs += nsPerSlot)
    forEachOutput(command, slot, [dueNs](MidiOutputEndpoint& output, const MidiEvent* events) {
      output.addMidiEvents(events, uint64_t(dueNs));
    });
}

// The engine sends by itself from now on. What still waits here would come after that, so only what ends notes is sent.
void MidiScheduler::abandon(Source& source) {
  // Note-offs and the release of the sustain pedal pass, as a note could hang without either.
  // Everything else is dropped, note-ons included, and what passes gets the same due time.
  const auto sendEnds = [due = source.lastDueNs](MidiOutputEndpoint& output, const MidiEvent* event) {
    for (; event; event = event->getNextEvent()) {
      uint8_t bytes[3];
      const bool noteOff = event->isNoteOffEquivalent();
      if (!noteOff && event->getEventType() != kControlChange) continue;
      if (event->writeMidiToBuffer(bytes) != sizeof bytes) continue;
      if (noteOff || (bytes[1] == MidiDirectPort::kSustainPedal && bytes[2] == 0)) output.addMidiMsg(due, bytes);
    }
  };
  // giveBackFirst resets start to 0, so only the first command begins midway, after the slots that
  // schedule has already sent.
  for (; !source.queue.empty(); giveBackFirst(source)) {
    const MidiScheduleCommand& command = *source.queue.front();
    const unsigned slots = command.buffer ? command.buffer->getNumActiveElements() : 0;
    for (unsigned slot = source.start; slot < slots; ++slot) forEachOutput(command, slot, sendEnds);
  }
}

void MidiScheduler::handleEvent(Event* event) {
  if (auto* command = dynamic_cast<MidiScheduleCommand*>(event)) {
    const unsigned domainId = command->getSourceEid().domain;
    // Queues are kept by the sender's domain, so a command from a domain that isn't connected is
    // reported and not queued.
    const auto source = std::ranges::find(sources_, domainId, &Source::domainId);
    if (source == sources_.end()) return error("Scheduler.queueMidiForDomain, no Queue for domain: %u\n", domainId);
    return source->queue.push_back(command);
  }
  auto* message = dynamic_cast<StandardMessage*>(event);
  switch (event->getEventType()) {
    case kStartMidiScheduler:
      return setTimerRuns(true);
    case kStopMidiScheduler:
      for (Source& source : sources_) abandon(source);
      return setTimerRuns(false);
    case kResetMidiScheduling:  // what waits is still sent: the note-offs of the stop are among it
      return;
    case kMidiSchedulerSettings: {
      const auto* frames = message ? dynamic_cast<Integer*>(message->getArg()) : nullptr;
      const auto* rate = message ? dynamic_cast<Integer*>(message->getValue()) : nullptr;
      // Buffer size and rate change together or not at all, since due times are computed from
      // both.
      if (frames && rate) {  // this run holds the mutex
        bufferSize_ = unsigned(frames->getIntValue());
        sampleRate_ = rate->getIntValue();
      }
      return;
    }
    default:
      KaleiDomain::handleEvent(event);
  }
}

}  // namespace quarlo_model
