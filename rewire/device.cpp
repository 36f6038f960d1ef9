/*
 * Runs the engine inside a ReWire host for a panel that connects through a channel. idle() watches
 * that channel, builds the Domains at the first connection and then moves events between panel and
 * dispatcher, while driveAudio() renders into the host's buffers and hands back MIDI and transport
 * requests. The two meet in three atomics, published_, panel_ and notesEnd_, and at the engine's
 * mutex, which the audio side only tries to take. Domains outlive a lost panel and serve the next
 * one, so audio needs both a published pointer and kConnected.
 */
#include "rewire/device.h"

#include <algorithm>

#include "model/media/files/kalei_file_utils.h"
#include "model/rack/port/engine_buses.h"
#include "model/runtime/events/clock_message.h"
#include "platform/host_time.h"
#include "platform/midi_bytes.h"

namespace rewire {

using namespace quarlo_model;
using quarlo_base::DomainScope;

namespace {
constexpr unsigned kRealtimePipe = 1, kPipeBytes[] = {65536, 8192};
constexpr uint32_t kReWireDeviceId = AudioDeviceInfoForReWire::kDeviceId;

// Bit 37, for example, is bit 5 of word 1.
bool isIn(const uint32_t* set, unsigned bit) { return set[bit / 32] >> (bit % 32) & 1; }

// The result holds the addresses of the buses, so they must outlive the core that gets it; Domains
// declares them before core for that.
Surroundings surroundings(const RwAudioInfo& audio, std::array<HostMidiOut, kDeviceBuses>& buses) {
  Surroundings around{{}, platform::MidiSystem::open("Kaleidorum4RW"), {}};
  around.audioDevices = {
      {kReWireDeviceId, AudioDeviceInfoForReWire::kDeviceName, 0, kDeviceChannels, {unsigned(audio.sampleRate)}}};
  for (HostMidiOut& bus : buses) around.hostMidi.push_back(&bus);
  around.units = platform::HostedUnits::ofThisMachine();
  return around;
}
}  // namespace

// The domains ---------------------------------------------------------------------------------------------------------

Device::Domains::Domains(platform::PanelChannel& channel, const RwAudioInfo& audio)
    : core(kReWireDeviceProduct, surroundings(audio, buses)), scheduler(schedulerMemory) {
  Dispatcher& dispatcher = core.dispatcher;
  const UserPrefs& prefs = *dispatcher.getUserPrefs();
  const unsigned frames = unsigned(audio.maxBufferSize);
  scheduler.setAuHostAudioSettings(audio.sampleRate, frames, core.engine.getRenderContext()->controlRate);
  scheduler.setSchedulingDevice(prefs.schedulingDeviceId);
  scheduler.setTimerRuns(prefs.enableMidiScheduling);
  core.connect({kReWireDeviceId, 0, kDeviceChannels, frames, double(audio.sampleRate)}, nullptr, &scheduler);
  {
    const DomainScope scope(core.engine);
    core.engine.setForwardMidi(prefs.enableMidiScheduling);
  }
  dispatcher.startSampleThread();
  core.engine.setRunsWhenIdle(true);
  core.engine.domainState = kDomainRuns;

  panel.emplace(channel, dispatcher);
}

// The timer stops before the core lets go of the scheduler, and the panel link goes while the
// dispatcher it refers to still exists.
Device::Domains::~Domains() {
  scheduler.setTimerRuns(false);
  core.disconnect();
  panel.reset();
}

// The device ----------------------------------------------------------------------------------------------------------

Device::Device(const RwAudioInfo& audio) : log_(KaleiFileUtils::getRWDLogfileBaseDir()), audio_(audio) {
  audio_.maxBufferSize = std::clamp(audio.maxBufferSize, 1, int(kLongestBlock));
  // Channel c starts at c * kLongestBlock, so no part that is rendered may be longer than that.
  unserved_.resize(size_t{kDeviceChannels} * kLongestBlock);
  channel_ = platform::PanelChannel::create(EventPipe::kSignature, kPipeBytes);
  if (!channel_) quarlo_base::print("*KD ERR: pipe creation failed!\n");
}

Device::~Device() {
  published_ = nullptr;  // the host calls no more
  // The panel link in Domains refers to the channel, so Domains must go first.
  domains_ = nullptr;
  channel_ = nullptr;
  quarlo_base::MemoryManager::serviceRetired();
}

bool Device::quitPanel() {
  constexpr uint8_t kQuit[] = {EventPipe::kQuitRequest};
  return !isPanelConnected() || channel_->send(EventPipe::kPipe, kQuit);
}

void Device::setAudioInfo(const RwAudioInfo& audio) {
  constexpr int kLongestPass = 4096;
  // Kept even when there are no Domains yet, because idle() builds them from audio_ later.
  audio_ = {audio.sampleRate, std::clamp(audio.maxBufferSize, 1, kLongestPass)};
  if (!domains_) return;
  AppEngine& engine = domains_->core.engine;
  // While this is held, driveAudio() fails to get the lock and its block stays silent.
  const std::lock_guard lock(engine.getMutex());
  const DomainScope scope(engine);
  engine.adaptToDevice(audio_.sampleRate, unsigned(audio_.maxBufferSize));
}

void Device::idle() {
  if (!channel_) return;
  if (channel_->state() != platform::ChannelState::connected) {
    if (panel_ == kConnected) {
      quarlo_base::print("PANEL SHUTDOWN!\n");
      panel_ = kGone;
      // Set after panel_: a block that sees this flag also sees that the panel is gone, unless
      // another has connected since, so it ends the notes without rendering new ones.
      notesEnd_ = true;
    }
    return;
  }
  if (panel_ != kConnected) {
    quarlo_base::print(domains_ ? "PANEL RE-STARTED!\n" : "K3: PANEL STARTED!\n");
    if (!domains_) domains_ = std::make_unique<Domains>(*channel_, audio_);
    domains_->panel->welcome();
    panel_ = kConnected;
    // Published last, so the audio thread's acquire load finds Domains complete and the panel
    // already welcomed. For a later panel the pointer is unchanged, and it is panel_ that lets
    // audio run again.
    published_.store(domains_.get(), std::memory_order_release);
  }
  // What the panel said is taken in before the pass and the results are sent after it, so an
  // answer can leave within the same idle call.
  domains_->panel->receive();
  domains_->core.dispatcher.pass(0);
  domains_->core.dispatcher.getUnitHelper().handleRequests();
  domains_->core.recorder.pass();
  domains_->panel->send();
}

// Audio ---------------------------------------------------------------------------------------------------------------

void Device::driveAudio(const RwAudioInput& input, RwAudioOutput& output) {
  // Cleared before anything can return, so a block that is cut short reports no events and no
  // served channels.
  output.eventCount = 0;
  std::fill_n(output.servedChannels, RW_CHANNELS / 32, 0u);
  uint8_t request[16];  // of the panel's transport; the host hears of it from the engine
  while (channel_ && channel_->read(kRealtimePipe, request)) {
  }
  // Has to come before the check of panel_, which returns when the panel is gone and would leave
  // the notes sounding.
  if (notesEnd_.exchange(false)) endNotes(output);
  Domains* domains = published_.load(std::memory_order_acquire);
  if (!domains || panel_ != kConnected) return;
  for (unsigned c = 0; c < kDeviceChannels; ++c) {
    if (!isIn(input.servedChannels, c) || !input.channels[c]) continue;
    // The channel counts as served even if the lock below isn't free, so it must hold silence by
    // then and not what the buffer had before.
    std::fill_n(input.channels[c], input.frames, 0.f);
    output.servedChannels[c / 32] |= 1u << (c % 32);
  }
  const std::unique_lock lock(domains->core.engine.getMutex(), std::try_to_lock);
  if (!lock) return;  // it is being set up
  // With a longest of 512, a block of 1200 frames is rendered as 512, 512 and 176.
  const unsigned longest = std::min(kLongestBlock, domains->core.engine.getRenderContext()->audioBufferLength);
  for (unsigned first = 0; first < input.frames; first += longest)
    renderPart(*domains, input, output, first, std::min(longest, input.frames - first));

  if (output.eventCount >= output.eventCapacity) return;  // what the panel asks waits for the next block
  const auto add = [&](uint16_t type) { output.events[output.eventCount++] = {type}; };
  // At most one request goes out with a block. Returning at once leaves the others untaken, so
  // they can go with later blocks.
  if (domains->core.engine.takeHostRequest(quarlo_event::kClockRunOn)) return add(RW_PLAY_REQUEST);
  if (domains->core.engine.takeHostRequest(quarlo_event::kClockRunOff)) return add(RW_STOP_REQUEST);
  if (domains->core.engine.takeHostRequest(kClockHostReset)) add(RW_REPOSITION_REQUEST);
}

void Device::renderPart(Domains& domains, const RwAudioInput& input, RwAudioOutput& output, unsigned first,
                        unsigned frames) {
  AppEngine& engine = domains.core.engine;
  const RenderContext& context = *engine.getRenderContext();
  // The host gives thousandths of a beat per minute: 120000 becomes 120.
  const float tempo = float(input.tempo) * 0.001f;
  // Later parts of a playing block move on by their offset: at 120 and 44100 Hz, a first of 22050
  // adds one beat. A position below zero counts as zero.
  const double beat = double(std::max<int64_t>(0, input.position)) / RW_TICKS_PER_BEAT +
                      (input.playing ? first * tempo / (60 * context.sampleRate) : 0);
  float* channels[kDeviceChannels];
  // Channels that aren't served don't move on with first: nobody listens to them, so each part may
  // overwrite the last.
  for (unsigned c = 0; c < kDeviceChannels; ++c)
    channels[c] = isIn(output.servedChannels, c) ? input.channels[c] + first : &unserved_[size_t{c} * kLongestBlock];
  engine.renderForHost({int64_t(beat * RW_TICKS_PER_BEAT), beat, tempo, input.playing != 0}, channels, frames,
                       platform::hostTime());

  // The sample is relative to the part; it is held within the part, then moved by first to count
  // from the start of the host's block.
  const auto add = [&](unsigned bus, unsigned sample, std::span<const uint8_t> bytes) {
    const unsigned kind = midi::kindOf(bytes[0]);
    if (kind >= midi::kNoteOff && kind != midi::kChannelPressure && kind != midi::kSystem)
      sendMidi(output, bus, first + std::min(sample, frames - 1), bytes);
  };
  const DomainScope scope(engine);
  for (unsigned bus = 0; bus < kDeviceBuses; ++bus) {
    domains.buses[bus].takeAll([&](uint64_t due, std::span<const uint8_t> bytes) {
      // What was due before the pass began gets 0 instead of wrapping round. With 100 ticks to a
      // frame, 250 ticks late is 2.5 and rounds to frame 3.
      const uint64_t late = due - std::min(due, context.passHostTime);
      add(bus, unsigned(double(late) / context.hostTicksPerAudioFrame + 0.5), bytes);
    });
    Port* port = engine.getPatchbay()->getPort(kMidiPort, kInputPort, kFirstBusPort + bus);
    if (!port || !port->isConnected()) continue;
    MidiEvent** slots = port->getMediaBuffer(engine.getRenderContext())->midi();
    // A slot covers controlRate samples, and its events are placed at the first: slot 3 at a rate
    // of 64 gives sample 192.
    for (unsigned slot = 0; slot < context.controlFrames; ++slot) {
      for (const MidiEvent* event = slots[slot]; event; event = event->getNextEvent()) {
        // Zeroed because sendMidi() reads three bytes even when the event wrote two.
        uint8_t bytes[16] = {};
        const unsigned size = event->writeMidiToBuffer(bytes);
        if (size == 2 || size == 3) add(bus, slot * context.controlRate, bytes);
      }
    }
  }
}

// A bus has one channel.
bool Device::sendMidi(RwAudioOutput& output, unsigned bus, unsigned sample, std::span<const uint8_t> bytes) {
  // Refused before it is tracked, so notes_ knows only what the host was given.
  if (output.eventCount == output.eventCapacity) return false;
  const std::array message{uint8_t(midi::kindOf(bytes[0])), bytes[1], bytes[2]};
  notes_[bus].track(message);
  output.events[output.eventCount++] = {RW_MIDI_EVENT, uint16_t(bus), 0, message[0], message[1], message[2], sample};
  return true;
}

// Those for which the host has no room end with its next block.
void Device::endNotes(RwAudioOutput& output) {
  for (unsigned bus = 0; bus < kDeviceBuses; ++bus) {
    // Walks a copy, since sendMidi() changes notes_[bus] as it tracks each note-off. One that
    // finds no room stays in notes_ for the next try.
    music::SentNotes(notes_[bus]).endAll([&](std::span<const uint8_t> off) {
      if (!sendMidi(output, bus, 0, off)) notesEnd_ = true;
    });
  }
}

}  // namespace rewire
