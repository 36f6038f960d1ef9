// How a clock follows another program or device, and leads others.
#include "model/media/engine_domain.h"
#include "model/modules/clock/groove_clock.h"
#include "model/modules/clock/smpte.h"
#include "model/modules/clock/sync_source.h"
#include "model/music/units.h"
#include "model/rack/device/midi_direct_port.h"
#include "model/runtime/base/domain.h"
#include "model/runtime/events/standard.h"
#include "model/runtime/user_prefs.h"

namespace quarlo_module {

using namespace quarlo_event;

namespace {

// What new projects take over from the last one, under the parameters' names.
struct Remembered {
  // Where the clock keeps this setting: a list of port references for the ports, an integer for
  // the others.
  unsigned paramId;
  const char* key;
  // Taken when the settings hold no number under the key; for a port, -1 means none.
  int fallback;
};
// The rows run parallel to rememberedSettings_. restoreSyncSettings() takes the first kNumPorts
// rows for ports and the others for plain integers, so the ports have to stay together at the
// front.
constexpr Remembered kRemembered[] = {{GrooveClock::kSyncIn, "MidiSyncIn", -1},
                                      {GrooveClock::kSyncOut1, "MidiSyncOut1", -1},
                                      {GrooveClock::kSyncOut2, "MidiSyncOut2", -1},
                                      {GrooveClock::kSyncOut3, "MidiSyncOut3", -1},
                                      {GrooveClock::kSyncOut4, "MidiSyncOut4", -1},
                                      {GrooveClock::kSyncModeIn, "SyncModeIn", 0},
                                      {GrooveClock::kSyncModeOut1, "SyncModeOut1", 0},
                                      {GrooveClock::kSyncModeOut2, "SyncModeOut2", 0},
                                      {GrooveClock::kSmpteFormat, "SmpteFormat", music::kDefaultSmpteFormat}};
constexpr unsigned kNumPorts = 5;  // the first of them

}  // namespace

// Following -----------------------------------------------------------------------------------------------------------

void GrooveClock::pollExternalSync(RenderContext& context) {
  // Time code is turned into beats with this tempo, so it must be set before poll() works out
  // where to locate.
  follower_->setTempo(getCurrentTempo());
  const music::SyncNotice notice = follower_->poll(blockTime());
  // Locating comes first, so that a start in the same block begins at the new place. Stopping
  // comes last: both flags are set only if the stop arrived after the start.
  if (notice.located) locate(notice.beat);
  if (notice.started) start();
  if (notice.stopped) {
    stop();
    context.setTransportRunning(false);
  }
  // Time code has no tempo to adopt. For MIDI clock, differences up to 0.01 are passed over, so
  // that small jitter in the measured tempo doesn't call tempoChanged() block after block.
  if (intValue(kSyncModeIn) != kMidiClockMode || !running_) return;
  if (const double tempo = follower_->tempo(); std::fabs(floatValue(kTempo) - tempo) > 0.01) {
    store(kTempo, float(tempo));
    tempoChanged();
  }
}

void GrooveClock::updateSyncReception() {
  const int mode = intValue(kSyncModeIn);
  // Any other mode ends reception, even with sync enabled.
  const bool follows = intValue(kSyncEnable) && (mode == kMidiClockMode || mode == kTimeCodeMode);
  follows ? setupMidiSyncReception() : disableMidiSyncReception();
}

void GrooveClock::setupMidiSyncReception() {
  debug(">>>GrooveClk.setup midi sync receive\n");
  // Each early return in here leaves the present follower as it was, so a caller that replaces a
  // connection has to disable reception first.
  if (!getIsMasterClock() || !engineContext_ || !engineContext_->syncSource)
    return info("GrvClk.setupMidiSyncRcv, no CA Clock available\n");
  const Port* in = portOf(kSyncIn);
  if (!in || !in->isConnected()) return info("GrvClk.setupMidiSyncRcv, no conn ports!\n");
  // Of several connected ports, the last one is followed.
  const auto* port = dynamic_cast<MidiDirectPort*>(in->getConnectedPort(in->getNumConnectedPorts() - 1));
  if (!port) return info("GrvClk.setupMidiSyncRcv, no midi direct port\n");
  const MidiEndpoint* source = port->getMidiInputEndpoint();
  if (!source) return info("GrvClk.setupMidiSyncRcv, no midi endpoint\n");
  const bool isMidiClock = intValue(kSyncModeIn) == kMidiClockMode;
  setExternalSync(isMidiClock ? music::SyncKind::midiClock : music::SyncKind::timeCode, source);
}

void GrooveClock::disableMidiSyncReception() {
  debug("GrooveClock.disableMidiSyncReception\n");
  setExternalSync(music::SyncKind::none, nullptr);
}

void GrooveClock::setExternalSync(music::SyncKind kind, const MidiEndpoint* source) {
  constexpr float kSlowest = 1, kFastest = 500, kUsual = music::kDefaultTempo;
  // A null source is passed on as well, to end the listening, but only if this clock was
  // following. One that wasn't leaves the engine's follower alone.
  if (SyncSource* engine = engineContext_ ? engineContext_->syncSource : nullptr; engine && (follower_ || source)) {
    music::SyncFollower& follower = engine->followSync(source);
    follower.follow(kind, intValue(kSmpteFormat));
    follower_ = source ? &follower : nullptr;
    moved_ = true;  // the other clock takes over here
  }
  setIntParamById(kExtSyncStatus, int(kind));
  if (source || !getIsMasterClock()) return;
  // Nobody else sets the tempo from here on, so a master needs a usable one of its own: 600
  // becomes kDefaultTempo, 130 stays.
  if (const float tempo = getCurrentTempo(); tempo < kSlowest || tempo > kFastest) setFloatParamById(kTempo, kUsual);
}

void GrooveClock::connectionsWereChanged(unsigned paramId) {
  ModuleType::connectionsWereChanged(paramId);
  if (paramId != kSyncIn) return;
  // Setting up may give up early, for example when nothing is connected any more. Without this the
  // clock would go on following the former device.
  disableMidiSyncReception();
  updateSyncReception();
}

// Leading -------------------------------------------------------------------------------------------------------------

// The outputs come in pairs, and each pair has its mode.
void GrooveClock::startSyncTransmission() {
  using music::SyncSender;
  if (!isMaster_ || hostLeads_) return;
  const int modes[] = {intValue(kSyncModeOut1), intValue(kSyncModeOut2)};
  for (unsigned pair = 0; pair < senders_.size(); ++pair) {
    platform::MidiOut* outputs[SyncSender::kMaxOutputs];
    size_t count = 0;
    for (unsigned i = 0; i < SyncSender::kMaxOutputs; ++i) {
      // With two outputs to a pair, pair 1 begins at port 2. Ports without an open output are left
      // out and later ones move up, so the first count entries have no gaps.
      const Port* out = getPort(kMidiPort, kOutputPort, unsigned(pair * SyncSender::kMaxOutputs + i));
      const auto* port = out ? dynamic_cast<MidiDirectPort*>(out->getConnectedPort(0)) : nullptr;
      const MidiOutputEndpoint* endpoint = port ? port->getMidiOutputEndpoint() : nullptr;
      if (endpoint && endpoint->getOut()) outputs[count++] = endpoint->getOut();
    }
    if (count || !pair) info("GC startSyncTrans, numSyncDests: %zu mode: %d\n", count, modes[pair]);
    // A pair without outputs is started too: that replaces the ones it had, and its block() then
    // returns at once.
    senders_[pair].start(modes[pair] == kMidiClockMode ? music::SyncKind::midiClock : music::SyncKind::timeCode,
                         intValue(kSmpteFormat), {outputs, count}, currBeat_, getCurrentTempo());
  }
}

void GrooveClock::stopSyncTransmission() {
  for (music::SyncSender& sender : senders_) sender.stop(blockTime().hostNs);
}

// Settings that new projects take over --------------------------------------------------------------------------------

// On the dispatcher's thread, while the module is prepared: the one that renders reads no files.
void GrooveClock::readSyncSettings() {
  const auto* domain = dynamic_cast<const KaleiDomain*>(getDomain());
  const platform::Settings settings = domain ? domain->getSettings() : platform::Settings();
  for (unsigned i = 0; i < kNumRemembered; ++i)
    rememberedSettings_[i] = clampToInt(settings.number(kRemembered[i].key).value_or(kRemembered[i].fallback));
}

void GrooveClock::restoreSyncSettings() {
  // While this is set, rememberSetting() returns early, so restored values aren't sent off to be
  // stored again.
  restoring_ = true;
  for (unsigned i = 0; i < kNumRemembered; ++i) {
    const unsigned id = kRemembered[i].paramId;
    const int value = rememberedSettings_[i];
    if (i >= kNumPorts) {
      setIntParamById(id, value);
      continue;
    }
    clearPortRefList(id);
    if (value >= 0) {
      // The sync input listens to a port that gives MIDI out, and the sync outputs feed ports that
      // take it in, hence the opposite modes.
      const PortMode mode = id == kSyncIn ? kOutputPort : kInputPort;
      addPortRefParam(id, PortRef{kMidiPort, mode, int16_t(value), kEnginePatchbay});
    }
    // Needed for a negative value too, as the list has just been emptied.
    updateConnections(id);
  }
  restoring_ = false;
}

void GrooveClock::rememberSetting(unsigned paramId, int value) {
  Domain* domain = getDomain();
  if (!isMaster_ || restoring_ || !intValue(kSetAsDefault) || !domain || !engineContext_->engine) return;
  for (unsigned i = 0; i < kNumRemembered; ++i) {
    if (kRemembered[i].paramId != paramId || rememberedSettings_[i] == value) continue;
    const char* key = kRemembered[i].key;
    info("GrooveClock.updateDefaultParam, paramId: %u key: %s value: %d\n", paramId, key, value);
    // Updated before the message is handled, so that the same value coming again is skipped above.
    rememberedSettings_[i] = value;
    domain->sendMessage(
        StandardMessage::newStandardMsg(mm(), kStoreSetting, getEntityId(), engineContext_->engine->getDispatcherEid(),
                                        String::newFromCString(mm(), key), Integer::newInteger(mm(), value)));
  }
}

void GrooveClock::rememberPort(unsigned paramId) {
  const ParamValueArray* refs = getPortRefList(paramId);
  if (!refs) return;
  const PortRef first = refs->get(0).asPortRef();
  // Only the first reference counts. -1 makes restoreSyncSettings() leave the list empty.
  rememberSetting(paramId, namesPort(first) ? first.portId : -1);
}

}  // namespace quarlo_module
