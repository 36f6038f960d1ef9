/*
 * Passes the clock, MIDI and audio that a stack gets from the session on to its output ports in
 * each pass, with a clock offset and mutes applied on the way. Control values aren't copied in
 * render(): preProdSetup() pairs their ports once, and the outputs read through. Beside the
 * rendering, autoConnect() wires the inputs to the patchbay's buses, and some properties are
 * answered by the stack's group instead of this module.
 */
#include "model/rack/stack_io/group_in.h"

#include <algorithm>
#include <cmath>

#include "model/music/smoothed_gain.h"
#include "model/rack/module/module_stack.h"
#include "model/rack/port/bus_port.h"
#include "model/rack/port/engine_buses.h"

namespace quarlo_module {

void GroupIn::preProdSetup(EngineContext* context) {
  StandardModule::preProdSetup(context);
  for (unsigned i = 0; i < getNumPorts(kCvPort, kInputPort); ++i) {  // each output reads through to its input
    auto* in = as<BusPort>(getPort(kCvPort, kInputPort, i));
    auto* out = as<BusPort>(getPort(kCvPort, kOutputPort, i));
    in->setSiblingPort(out);
    out->setSiblingPort(in);
  }
  // The levels that addAudioLevelChangesToList() collects are those of the input, so the audio
  // mute doesn't lower them.
  portOf(kAudioIn)->setEnableMetering(true);
}

void GroupIn::autoConnect() {
  if (!getGroup() || getGroup()->getIndexInSession() <= 0) return;
  autoConnectToPatchbayPort(kClockIn, kClockPort, kOutputPort, kFirstBusPort);
  // Only an auxiliary stack gets its audio from a bus by itself. When getFreeAuxBus() answers
  // kNumAuxBuses or more, the audio input is left alone.
  if (getGroup()->getType() == kAuxStack)
    if (const unsigned bus = getGroup()->getFreeAuxBus(); bus < kNumAuxBuses)
      autoConnectToPatchbayPort(kAudioIn, kAudioPort, kOutputPort, kFirstBusPort + bus);
  for (unsigned i = 0; i < kNumCv; ++i) autoConnectToPatchbayPort(kCvIn1 + i, kCvPort, kOutputPort, kFirstBusPort + i);
}

bool GroupIn::hears(PortRef audio) const {
  const ParamValueArray* sources = getPortRefList(kAudioIn);
  return sources && std::any_of(sources->begin(), sources->end(),
                                [audio](const ParamValue& source) { return source.asPortRef() == audio; });
}

// True when no clock source names a port, even if the list has entries, or when the module asks
// for it anyway.
bool GroupIn::forceAutoconnect() {
  const ParamValueArray* clocks = getPortRefList(kClockIn);
  const bool hasClock = clocks && std::any_of(clocks->begin(), clocks->end(),
                                              [](const ParamValue& v) { return namesPort(v.asPortRef()); });
  return !hasClock || getNeedsAutoconnect();
}

// One setting in two units.
void GroupIn::paramWasSet(unsigned id, int, ParamValue, ParamValue newValue) {
  // Setting one parameter sets the other, which would come back here; settingClockOffset_ ends
  // that after one step. With buffers of 480 frames at 48 kHz, msPerBuffer is 10: 2 buffers become
  // 20 ms, and 25 ms become 2.5 buffers.
  const EngineContext* context = getEngineContext();
  if ((id != kClockOffsetBuffers && id != kClockOffsetMs) || settingClockOffset_ || !context) return;
  settingClockOffset_ = true;
  const double msPerBuffer = context->audioBufferLength * context->msPerAudioFrame;
  if (id == kClockOffsetBuffers) {
    setFloatParamById(kClockOffsetMs, float(newValue.asFloat() * msPerBuffer));
  } else if (msPerBuffer > 0) {
    setFloatParamById(kClockOffsetBuffers, float(newValue.asFloat() / msPerBuffer));
  }
  settingClockOffset_ = false;
}

// Only whole frames count, cut towards zero. At tempo 120, 2 buffers of 480 frames at 48 kHz are
// 960 frames or 0.02 s, so the lead is 0.04 beats. A negative setting makes the stack's clock lag.
double GroupIn::getClockOffset(const RenderContext& context) const {
  const float buffers = getFloatParamByOffset(kGiClockOffsetInBuffersOF);
  return context.tempo / 60 * std::trunc(buffers * float(context.audioBufferLength)) / context.sampleRate;
}

// Presets follow the MIDI input also while it is muted for the modules.
void GroupIn::copyMidi(RenderContext* context) {
  const bool passes = !getIntParamByOffset(kGiMidiMuteOF);
  // Notes that got through before the mute would otherwise sound on, as their ends are no longer
  // passed.
  if (!passes) portOf(kMidiOut)->endNotes(0);
  // An input without a cable is still read while it has lost notes, because their ends arrive
  // through its buffer.
  if (const Port& source = *portOf(kMidiIn); !source.isConnected() && !source.hasLostNotes()) return;
  MidiEvent *const *in = midiOf(context, kMidiIn), **out = midiOf(context, kMidiOut);
  for (unsigned i = 0; i < context->controlFrames; ++i) {
    for (MidiEvent* event = in[i]; event; event = event->getNextEvent()) {
      if (getGroup()) getGroup()->handleMidiEvent(event);
      midiTracker_.track(event);
      // The event is linked into the list of the input's buffer, so the output gets a clone with a
      // link of its own.
      if (passes && isConnected(kMidiOut)) addMidiOutputEvent(out, i, cloneOf(event));
    }
  }
}

void GroupIn::render(RenderContext* context) {
  copyMidi(context);

  const double* clockIn = beatsOf(context, kClockIn);
  double* clockOut = beatsOf(context, kClockOut);
  const double lead = getClockOffset(*context);
  for (unsigned i = 0; i < context->controlFrames; ++i) clockOut[i] = clockIn[i] + lead;

  // Muting copies with a target gain of 0 instead of skipping the copy, so the sound fades out and
  // audioGain_ keeps up.
  copyAudio(context, getIntParamByOffset(kGiAudioMuteOF) ? 0 : 1);
}

void GroupIn::copyAudio(RenderContext* context, float gain) {
  const MediaBufferAudio* in = audioOf(context, kAudioIn);
  MediaBufferAudio* out = audioOf(context, kAudioOut);
  const size_t frames = std::min(in->getNumActiveElements(), out->getNumActiveElements());
  float reached = audioGain_;
  // Each channel starts from the same audioGain_, which is stored only after the loop. Stored
  // inside it, the second channel would start where the first one's ramp ended.
  for (unsigned c = 0; c < std::min(in->getNumChannels(), out->getNumChannels()); ++c)
    reached = music::applyGain(in->channel(c), out->channel(c), frames, audioGain_, gain);
  audioGain_ = music::gainIsSettled(reached, gain) ? gain : reached;
}

void GroupIn::adjustForPbayPortsRemoval() {
  StandardModule::adjustForPbayPortsRemoval(kMidiIn);
  StandardModule::adjustForPbayPortsRemoval(kAudioIn);
}

void GroupIn::addAudioLevelChangesToList(ParamValueArray* list, int paramId) {
  portOf(kAudioIn)->collectMeterValues(list, paramId);
}

Object* GroupIn::getProperty(unsigned propertyId, int index, Object* arg) {
  if (getGroup() && propertyId == kGroupArrangeMode) return Integer::newInteger(mm(), getGroup()->getArrangeMode());
  if (getGroup() && propertyId == kGroupBypass) return getGroup()->getProperty(propertyId, index, arg);
  return ModuleType::getProperty(propertyId, index, arg);
}

void GroupIn::setProperty(unsigned propertyId, int index, Object* value, Object* arg) {
  if (getGroup() && propertyId == kGroupArrangeMode) {
    if (const Integer* mode = Integer::cast(value)) getGroup()->setArrangeMode(mode->getIntValue());
  } else if (getGroup() && propertyId == kGroupBypass) {
    getGroup()->setProperty(propertyId, index, value, arg);
    // The group holds the value and ModuleType's setter isn't called, so the change is announced
    // from here.
    notifyProperty(propertyId, value, arg);
  } else {
    ModuleType::setProperty(propertyId, index, value, arg);
  }
}

}  // namespace quarlo_module
