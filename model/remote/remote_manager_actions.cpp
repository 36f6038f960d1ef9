// What every controller can do with a project and with the mix.
#include <algorithm>

#include "model/modules/clock/groove_clock.h"
#include "model/music/gain.h"
#include "model/music/grid_pads.h"
#include "model/remote/remote_manager.h"
#include "model/runtime/events/clock_message.h"
#include "model/runtime/events/engine_ids.h"
#include "model/runtime/events/param_change.h"

namespace quarlo_model {

using namespace quarlo_event;
using quarlo_base::Float;
using quarlo_base::Integer;
using quarlo_module::GrooveClock;

namespace {
// Null for no clock as well as for one that is not a MasterClock, because dynamic_cast passes null
// through; callers need just one test.
const MasterClock* runnerOf(const StandardModule* clock) { return dynamic_cast<const MasterClock*>(clock); }
}  // namespace

// Start, stop, rewind and MIDI panic all leave through here, as a command with the clock as its
// target and this manager as its source. With no clock nothing is sent.
void RemoteManager::commandClock(unsigned eventType) {
  if (StandardModule* clock = masterClock())
    getDomain()->sendCommand(Command::newCmd(mm(), getEntityId(), clock->getEntityId(), eventType, 0));
}

// A missing clock reads as stopped, so toggleRtaRecording() below will try to start one.
bool RemoteManager::transportRunning() const {
  const MasterClock* clock = runnerOf(masterClock());
  return clock && clock->isRunning();
}

// While the clock follows another machine, that one leads.
void RemoteManager::toggleTransport() {
  // Both tests must hold before a command goes out: a clock exists and its sync status says that
  // it leads. Start or stop is then chosen from the running state at this moment.
  if (const StandardModule* clock = masterClock();
      clock && clock->getIntParamById(GrooveClock::kExtSyncStatus) == GrooveClock::kLeads)
    commandClock(transportRunning() ? kClockStop : kClockStart);
}

// The same condition as in toggleTransport(), but the running state plays no part: the clock is
// sent to its start whether it runs or stands.
void RemoteManager::resetTransport() {
  if (const StandardModule* clock = masterClock();
      clock && clock->getIntParamById(GrooveClock::kExtSyncStatus) == GrooveClock::kLeads)
    commandClock(kClockToStart);
}

// Unlike the transport commands this does not ask who leads, so it also goes out while the clock
// follows. With no clock just the log line remains.
void RemoteManager::panic() {
  info("RmtMgr MIDI panic\n");
  commandClock(kMidiPanic);
}

void RemoteManager::toggleMainRecord() {
  // Writes the parameter on the clock directly instead of sending a command. 0 becomes 1, and any
  // other value becomes 0.
  if (StandardModule* clock = masterClock())
    clock->setIntParamById(GrooveClock::kRecord, clock->getIntParamById(GrooveClock::kRecord) == 0);
}

void RemoteManager::toggleRtaRecording() {
  // toggleTransport() can only start here, since it is called just when nothing runs. If the clock
  // is missing or follows another machine, it stays as it is and the message below is still sent.
  if (!transportRunning()) toggleTransport();
  const entityId engineEid = getDomain()->getEntityId();
  getDomain()->sendMessage(StandardMessage::newStandardMsg(mm(), kToggleRtaRecording, getEntityId(), engineEid));
}

void RemoteManager::toggleModuleRtaPlayback() {
  if (currModule_)
    getDomain()->sendMessage(
        StandardMessage::newStandardMsg(mm(), kToggleAllRtaTracks, getEntityId(), currModule_->getEntityId()));
}

void RemoteManager::exitCurrPlaylistLoop() {
  if (currGroup_) currGroup_->setProperty(kGroupPlaylistExitLoop, 0, Integer::newInteger(mm(), 1), nullptr);
}

// The group is the one that holds the current module, not currGroup_. Without a module, a session
// or a parent that is a Group, the event is dropped.
void RemoteManager::performForGroup(unsigned eventType) {
  auto* group = currModule_ ? dynamic_cast<Group*>(currModule_->getGroup()) : nullptr;
  if (session_ && group) group->performEventForRemoteCtlr(eventType);
}

// Takes 0 to 100, not a fraction: the transport manager turns a knob at 0.5 into 50 before it
// calls this. The command is addressed to the engine's own entity.
void RemoteManager::setGrooveAmount(float percent) {
  const entityId engineEid = getDomain()->getEntityId();
  getDomain()->sendCommand(PropertyCommand::newSetPropertyCmd(mm(), getEntityId(), engineEid, kGroupGrooveAmount,
                                                              nullptr, Float::newFloat(mm(), percent)));
}

void RemoteManager::stepPreset(Group& stack, int step) {
  // Signed arithmetic is needed here: preset 0 with step -1 must give -1 and be refused, where
  // unsigned numbers would wrap. The ends do not join either: with 4 presets, 3 + 1 = 4 is refused
  // and nothing is queued.
  const int preset = int(stack.getCurrPresetNum()) + step;
  if (preset < 0 || preset >= int(stack.getNumPresets())) return;
  stack.queueNextPresetNum(unsigned(preset));
  stack.setSessionChanged();
}

// The mix -------------------------------------------------------------------------------------------------------------

void RemoteManager::setEngineProperty(unsigned propertyId, Object* value) {
  // Shared by the volumes, mutes and record switches of the mix. The value is set first and then
  // read back for the notice, so listeners get what the engine now holds and not what was passed
  // in. The session is marked as changed last.
  quarlo_base::Domain* domain = getDomain();
  domain->setProperty(propertyId, 0, value, nullptr);
  domain->notifyPropertyChanged(domain->getEntityId(), propertyId, nullptr,
                                domain->getProperty(propertyId, 0, nullptr));
  if (session_) session_->setChangedWithNotify();
}

// A knob's position from 0 to 127, or the steps of one without ends: up below 65, else down.
void RemoteManager::handleMixerVolumeProperty(float value, bool relative, unsigned propertyId) {
  constexpr float kStep = 0.5f;
  constexpr float kPerPosition = 0.8661417f;  // the fader's top in 127 steps
  // This stops both kinds of knob, not just the relative kind: with no session, or a property that
  // holds no Float, even an absolute position is ignored.
  const auto* current = session_ ? dynamic_cast<Float*>(getDomain()->getProperty(propertyId, 0, nullptr)) : nullptr;
  if (!current) return;
  const float step = value < music::kFirstStepDown ? kStep : -kStep;
  // A relative 3 at volume 20 gives 20.5, and a relative 70 gives 19.5; the clamp holds repeated
  // steps at the ends. An absolute 64 gives about 55.4 whatever the volume was; that branch has no
  // clamp and relies on value being within 0 to 127.
  const float volume =
      relative ? std::clamp(current->getFloatValue() + step, 0.f, music::kFaderTop) : value * kPerPosition;
  setEngineProperty(propertyId, Float::newFloat(mm(), volume));
}

void RemoteManager::handleMixerMainVolumeKnob(float value, bool relative) {
  handleMixerVolumeProperty(value, relative, kMainVolume);
}
void RemoteManager::handleMixerAltVolumeKnob(float value, bool relative) {
  handleMixerVolumeProperty(value, relative, kAltVolume);
}
void RemoteManager::toggleMixerMainMute() { toggleIntProperty(kMainMute); }
void RemoteManager::toggleMixerAltMute() { toggleIntProperty(kAltMute); }
void RemoteManager::toggleMixerMainRecEnable() { toggleIntProperty(kMainRecEnable); }
void RemoteManager::toggleMixerAltRecEnable() { toggleIntProperty(kAltRecEnable); }

// A property that is missing or not an Integer counts as 0, so its first toggle writes 1. From
// there 1 gives 0, and 0 gives 1.
void RemoteManager::toggleIntProperty(unsigned propertyId) {
  const auto* current = dynamic_cast<Integer*>(getDomain()->getProperty(propertyId, 0, nullptr));
  setEngineProperty(propertyId, Integer::newInteger(mm(), !current || current->getIntValue() == 0));
}

}  // namespace quarlo_model
