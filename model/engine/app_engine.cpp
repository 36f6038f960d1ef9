/*
 * Renders all open sessions, block by block, for an audio device or for a mixing host. Either kind
 * of pass clears the output, takes waiting events, aims the patchbay's endpoints at the block's
 * channels, renders the sessions one after another and replaces what is not a number. The render
 * context carries what the steps share, such as buffer length, sample rate, tempo and clock
 * buffer, so their order matters. The constructor fills it from the preferences, and
 * setupForRendering must make endpoints and buses before the first pass. Auto-saves and meter
 * reports are timed by the length of the passes.
 */
#include "model/engine/app_engine.h"

#include "model/music/units.h"
#include "model/rack/device/audio_device_info_for_rewire.h"
#include "model/rack/document/master_clock.h"
#include "model/rack/module/standard_module.h"
#include "model/rack/port/engine_buses.h"
#include "model/runtime/events/clock_message.h"
#include "model/runtime/events/offline_command.h"
#include "model/runtime/events/property.h"
#include "platform/host_time.h"

namespace quarlo_model {

using namespace quarlo_event;
using quarlo_base::DomainScope;
using quarlo_base::Float;
using quarlo_base::Integer;

namespace {
// What is not a number would stay in the filters of whoever gets our sound: a sound server's, or a host's.
void keepOnlyNumbers(std::span<float* const> channels, unsigned frames) {
  for (float* channel : channels) std::transform(channel, channel + frames, channel, music::finiteOrZero);
}
}  // namespace

AppEngine::AppEngine(MemoryManager& memory, const UserPrefs& prefs, const platform::Settings& settings)
    : Engine(memory, quarlo_base::kEngineDomain, domainEntity(quarlo_base::kDispatcherDomain)),
      load_(platform::hostTime()) {
  const DomainScope scope(*this);
  setUiDomainEid(domainEntity(quarlo_base::kUiDomain));
  // The engine works on its own clone, whatever the caller does with the original. No session is
  // open yet, so the loop over the clocks does nothing here.
  updateFromPrefs(cloneOf(&prefs));
  RenderContext& context = *getRenderContext();
  // At least 1, since the check below and each pass divide by it. A buffer of 500 frames at a rate
  // of 64 leaves a remainder of 52 and gets the warning, but is used all the same.
  context.controlRate = unsigned(std::max(1, prefs.controlRate));
  if (unsigned(prefs.audioBufferSize) % context.controlRate)
    warn("AppEngine.setPrefs, audio buff size: %d is not integer divisble by ctl rate: %u\n", prefs.audioBufferSize,
         context.controlRate);
  context.midiSampleOffset = unsigned(prefs.midiAudioSampleOffset);
  context.syncSource = this;
  context.reflectLearnedParams = prefs.reflectLearnedCc != 0;
  context.rtaQuantizeMode = unsigned(settings.number("RtaQuantizeMode").value_or(kRtaOnBeat));
  context.rtaAutoRecordLength = unsigned(settings.number("RtaAutoRecordLength").value_or(kDefaultRtaBeats));
  updateRenderContext(prefs.audioSampleRate, unsigned(prefs.audioBufferSize));
  // Adding a session needs no reallocation until a fifth is open at the same time.
  sessions_.reserve(4);
}

AppEngine::~AppEngine() {
  const DomainScope scope(*this);
  // The input ends before the sessions, buses and endpoint maps are taken down, so no MIDI comes
  // in meanwhile.
  midiInput_ = nullptr;
  closeAllSessions();
  shutdownAudioPreviewModule();
  patchbaySpec_ = nullptr;
  midiInputs_ = midiOutputs_ = nullptr;
}

// Only reaches the clocks of sessions already open; addSession passes the same preference to those
// that come later.
void AppEngine::updateFromPrefs(UserPrefs* prefs) {
  setUserPrefs(prefs);
  for (const Ref<Session>& session : sessions_)
    if (MasterClock* clock = masterClock(*session)) clock->setResetOnStop(prefs->resetOnStop != 0);
}

void AppEngine::setupForRendering(const PatchbaySpec* spec, const platform::StreamFacts& device) {
  const DomainScope scope(*this);
  RenderContext* context = getRenderContext();
  // From the start: a project may be loaded before the host asks for its first block.
  if (device.device == AudioDeviceInfoForReWire::kDeviceId) renderInsideHost();
  // Rate and length have to be in the context first: the buffers and the two master buses below
  // are made from it.
  updateRenderContext(device.rate, device.frames);
  getPatchbay()->reinitializeBuffers(context);

  patchbaySpec_ = cloneOf(spec);
  // One endpoint for each channel of the device, before the ports are set up. The passes re-aim
  // these elements but never resize the vectors.
  audioInputs_.resize(device.inputs);
  audioOutputs_.resize(device.outputs);
  setupPatchbayDirectPorts();
  main_.setup(*getPatchbay(), context, kMainMixPort, "Main", getUserPrefs()->audioMainOutId);
  alt_.setup(*getPatchbay(), context, kAltMixPort, "Alt", getUserPrefs()->audioAltOutId);
  setupAudioPreviewModule({kAudioPort, kInputPort, kMainMixPort, quarlo_primitive::kEnginePatchbay});

  getRemotes().readControllerSpecs(false);
  getCurrMemoryManager()->prepare();
  clearAutoreleasePool();
  setRealtime();
  info("AppEngine.setupForRendering DONE\n");
}

// Sets two fields and nothing else, so renderForHost can repeat it for each block. On kShutdown,
// rewireMode also decides whether the MIDI sources are disconnected.
void AppEngine::renderInsideHost() {
  constexpr int kRtaTracksInsideHost = 6;
  getRenderContext()->rewireMode = true;
  getRenderContext()->maxRtaTracksAllowed = kRtaTracksInsideHost;
}

void AppEngine::shutdown() {
  const DomainScope scope(*this);
  Engine::shutdown();
  clearAutoreleasePool();
}

// A pass --------------------------------------------------------------------------------------------------------------

void AppEngine::render(const platform::AudioBlock& block) noexcept {
  const DomainScope scope(*this);
  trace(kTraceRenderStart);
  // A channel that no endpoint writes to, because the block has more of them than the device
  // announced, stays silent instead of playing old memory.
  for (float* channel : block.out) std::fill_n(channel, block.frames, 0.f);
  RenderContext& context = *getRenderContext();
  // A shorter block fits the buffers as they are. With a length of 512, a block of 256 frames
  // passes and one of 1024 adapts, as does any change of rate.
  if (block.frames > context.audioBufferLength || block.time.sampleRate != context.sampleRate)
    adaptToDevice(block.time.sampleRate, block.frames);

  // Taken after adaptToDevice, so that making new buffers does not count as render load.
  const uint64_t begin = platform::hostTime();
  // Whole control steps only: at a control rate of 64, 256 frames make 4, 100 make 1 and 32 make
  // none.
  beginPass(block.time.hostNs, block.frames, block.frames / context.controlRate);
  handleEvents();
  readDevices(block.in, block.out, block.frames);
  renderSessions();
  renderMixedDevices();
  renderAudioPreviewModule();
  getPatchbay()->postRender(&context);
  keepOnlyNumbers(block.out, block.frames);
  checkParamChangedTimer();
  checkRtaReportNeeded();
  // Moves on only now, so that during the pass it stands for the block's first frame.
  context.sampleTime += block.frames;
  finishPass();
  if (const auto load = load_.add(begin, platform::hostTime()))
    notifyPropertyChanged(getEntityId(), kEngineRenderLoad, nullptr, Float::newFloat(mm(), *load));
  trace(kTraceRenderDone);
}

// Does not adapt to the block as render does: rate and longest block must have been set between
// passes. The preview, the mixed devices and the load figure are left out here.
void AppEngine::renderForHost(const HostPosition& host, std::span<float* const> out, unsigned frames, uint64_t now) {
  const DomainScope scope(*this);
  for (float* channel : out) std::fill_n(channel, frames, 0.f);
  RenderContext& context = *getRenderContext();
  renderInsideHost();
  // True in the first playing block after the host stood. hostPlayed_ is not touched while the
  // tick is negative, so a start without a position still counts as one when the position comes.
  const bool starts = host.playing && !hostPlayed_;
  beginHostPass(hostTime_.next(now, context.hostTicksPerAudioFrame * frames, starts), frames);
  handleEvents();
  if (host.tick >= 0) {
    syncAllMasterClocks(host);
    // Only after the clocks are synced, as they compare with the state of the pass before. Set
    // earlier, it would hide each start and stop.
    hostPlayed_ = host.playing;
    readDevices({}, out, frames);
    renderSessions();
    getPatchbay()->postRender(&context);
    keepOnlyNumbers(out, frames);
    sendForwardedMidi();
    checkParamChangedTimer();
    checkRtaReportNeeded();
  }
  context.sampleTime += frames;
  finishPass();
}

// Rare, and heard as a click: all buffers are made again.
void AppEngine::adaptToDevice(double sampleRate, unsigned frames) {
  const unsigned length = getRenderContext()->audioBufferLength;
  info("K3 Eng BUFF/SR CHANGE sample rate: %f frames: %u old buffSize: %u\n", sampleRate, frames, length);
  // The length grows but never shrinks: if it is 512, a block of 256 at a new rate keeps 512.
  updateRenderContext(sampleRate, frames > length ? bufferSizeForRequestedSize(frames) : length);
  reinitializeBuffers();
  for (const Ref<Session>& session : sessions_) session->reinitializeBuffers(getRenderContext());
}

void AppEngine::handleEvents() {
  introduce();
  takeEvents();
  checkAutoSaveTimer();
  // Looked up anew in each pass and after the events, which may have closed the first session and
  // its clock with it.
  StandardModule* clock = sessions_.empty() ? nullptr : sessions_[0]->getMasterClock();
  getRenderContext()->clockBuffer =
      clock ? clock->getMediaBuffer(getRenderContext(), kClockPort, kOutputPort, kMainPort) : nullptr;
}

// Every endpoint is aimed anew: a stream that took the place of another may have fewer channels.
void AppEngine::readDevices(std::span<const float* const> in, std::span<float* const> out, unsigned frames) {
  // Endpoints beyond the block's channels get null: of two inputs, a block with one channel leaves
  // the second without data. renderForHost brings no inputs, so there all are null.
  for (size_t c = 0; c < audioInputs_.size(); ++c)
    audioInputs_[c] = {c < in.size() ? const_cast<float*>(in[c]) : nullptr, frames};  // ports of inputs only read
  for (size_t c = 0; c < audioOutputs_.size(); ++c) audioOutputs_[c] = {c < out.size() ? out[c] : nullptr, frames};
  getPatchbay()->preRender(getRenderContext());
  if (getRenderContext()->controlFrames) readMidiQueue();  // else there is no slot to put it in: it waits
  sendReflectedEvents();
}

void AppEngine::renderSessions() {
  RenderContext& context = *getRenderContext();
  getRemotes().render(&context);
  for (const Ref<Session>& session : sessions_) {
    const MasterClock* clock = masterClock(*session);
    // The sessions share one context, so each gets its own transport, tempo and beat before it
    // renders. Flags and offsets are reset too, or a bar line found by one session would show up
    // in the next.
    context.setTransportRunning(clock && clock->isRunning());
    context.tempo = session->getMasterClockBPM();
    context.currentBeat = clock ? clock->getCurrBeat() : 0;
    context.beatsPerBar = unsigned(session->getMasterClockBeatsPerBar());
    context.newBar = context.songJumps = false;
    context.newBarOffset = context.newBeatOffset = -1;
    context.rtaPlayCounter = 0;
    session->preRender(&context);
    session->render(&context);
    session->postRender(&context);
  }
}

// Those that no module has asked for in this pass: they follow the transport all the same.
void AppEngine::renderMixedDevices() {
  // The transport values are those of the session rendered last, or of an earlier pass if none is
  // open.
  const RenderContext& context = *getRenderContext();
  for (const auto& device : mixedDevices_)
    if (device->isOpen())
      device->render(context.renderCount, context.audioFrames,
                     {context.transportRunning, context.currentBeat, context.tempo});
}

void AppEngine::syncAllMasterClocks(const HostPosition& host) {
  // Compares this block with the one before. A host that stands, plays for two blocks and stops
  // gives kClockHostStands, kClockStart, kClockHostRuns and kClockStop.
  const unsigned event = host.playing ? (hostPlayed_ ? unsigned(kClockHostRuns) : unsigned(kClockStart))
                                      : (hostPlayed_ ? unsigned(kClockStop) : unsigned(kClockHostStands));
  for (const Ref<Session>& session : sessions_) {
    if (MasterClock* clock = masterClock(*session)) {
      clock->setTempoAndBeat(host.tempo, host.beat, getRenderContext(), event);
    } else {
      error("AppEngine.syncAllMasterClocksToReWire, no master clock for session!\n");
    }
  }
}

// Null if the session has no clock or one of another class. Callers test for it; renderSessions
// then takes the transport as stopped at beat 0.
MasterClock* AppEngine::masterClock(const Session& session) const {
  return dynamic_cast<MasterClock*>(session.getMasterClock());
}

// Timers --------------------------------------------------------------------------------------------------------------

// Once due, it stays due until a save goes out.
void AppEngine::checkAutoSaveTimer() {
  constexpr float kIntervalMs = 300000;
  autoSaveMs_ += msOfPass();
  // A request by keepWork needs neither the interval nor the preferences, but while events are
  // locked it stays Asked and is tried again in the next pass. If nothing has changed, it counts
  // as kept at once.
  if (keeping_ == Keeping::Asked && !eventHandlerLocked()) {
    const bool needed = !sessions_.empty() && sessions_[0]->getChanged();
    keeping_ = needed ? Keeping::Saving : Keeping::Nothing;
    if (needed) return autoSave();
  }
  if (autoSaveMs_ >= kIntervalMs && autoSaveIsDue(getRenderContext()->transportRunning)) autoSave();
}

// The timer passes the state of the transport. kPanelWasLost passes false, so that
// kSaveWhileStanding allows a save even while it plays.
bool AppEngine::autoSaveIsDue(bool plays) {
  const int mode = getUserPrefs()->autoSaveMode;
  const bool allowed = mode == UserPrefs::kSaveWhenDue || (mode == UserPrefs::kSaveWhileStanding && !plays);
  return allowed && !sessions_.empty() && !eventHandlerLocked() && sessions_[0]->getChanged();
}

// Takes the first session unchecked: its callers have made sure that there is one. The answer
// comes back to finishOfflineCommand, which ends Keeping::Saving.
void AppEngine::autoSave() {
  info("AppEngine: DO AUTO SAVE\n");
  sendCommand(OfflineCommand::newOfflineCmd(mm(), getEntityId(), getEntityId(), getEntityId(), kOlAutoSaveSession,
                                            nullptr,
                                            quarlo_base::EntityRef::newEntityRef(mm(), sessions_[0]->getEntityId())));
  autoSaveMs_ = 0;
}

void AppEngine::checkParamChangedTimer() {
  constexpr float kIntervalMs = 33;
  metersMs_ += msOfPass();
  if (metersMs_ < kIntervalMs) return;
  // What exceeds the interval is dropped, not carried over: passes of 10 ms report at every
  // fourth, after 40 ms.
  metersMs_ = 0;
  ParamValueArray* levels = ParamValueArray::newArray(mm(), 12);
  main_.collectMeterValues(levels, 0);
  alt_.collectMeterValues(levels, 1);
  if (levels->size()) notifyPropertyChanged(getEntityId(), kMasterMeters, nullptr, levels);
}

}  // namespace quarlo_model
