/*
 * Turns MIDI events into nine control signals, each of which holds its value until an event
 * changes it. render walks through the control frames and gives the events of the chosen channel
 * to take, which updates values_. The held values are written out up to a frame before its events
 * are taken, so a change begins exactly at its event. The lights follow once per pass.
 */
#include "model/modules/midi/midi_to_ctl.h"

#include <algorithm>

#include "model/music/units.h"
#include "model/runtime/base/domain.h"
#include "model/runtime/events/midi_event.h"
#include "model/runtime/events/transport_ids.h"

namespace quarlo_module {

void MidiToCtl::initProductionData() {
  ModuleType::initProductionData();
  subscribeToEngineEvents({kMidiPanic});
}

void MidiToCtl::handleEvent(Event* event) {
  const unsigned type = event->getEventType();
  type == kMidiPanic || type == kClockToStart || type == kClockReset ? closeGate() : ModuleType::handleEvent(event);
}

float MidiToCtl::ccValueForEvent(const MidiEvent& event, float current, int mode) {
  constexpr float kStep = 0.01f;
  const float value = event.getControlValue();
  if (mode != kRelative && mode != kRelativeInverted) return value;
  // From a held 0.30, a message of 0.51 leads to 0.31 in the relative mode and to 0.29 in the
  // inverted one.
  const bool up = mode == kRelative ? value >= 0.5f : value <= 0.5f;
  return music::limitValue(current + (up ? kStep : -kStep), 0, 1);
}

void MidiToCtl::take(const MidiEvent& event) {
  constexpr float kFlashMs = 100;
  const auto set = [&](unsigned output, float value) {
    values_[output] = value;
    litMs_[output] = kFlashMs;
  };
  if (event.isNoteOnEquivalent()) {
    values_[kNote] = event.getNoteNum();
    values_[kVelocity] = event.getVelocity();
    down_.noteOn(&event);
  } else if (event.isNoteOffEquivalent()) {
    // The note number stays, so a sound that is still fading keeps its pitch.
    values_[kVelocity] = 0;
    down_.noteOff(&event);
  } else if (event.getEventType() == kPitchWheel) {
    set(kBend, event.getBendAmount());
  } else if (event.getEventType() == kChannelPressure) {
    set(kPressure, event.getPressure());
  } else if (event.getEventType() == kControlChange) {
    anyCcLitMs_ = kFlashMs;
    // The first controller with this number takes the message, and later ones set to the same
    // number get nothing. Returning early skips the gate, which a controller does not change.
    for (unsigned n = 0; n < kControllers; ++n)
      if (intValue(kCcNumber, n) == event.getCcNum())
        return set(kFirstCc + n, ccValueForEvent(event, values_[kFirstCc + n], intValue(kCcMode, n)));
  }
  // Two notes down give a gate of 2; after one is lifted it is 1 and still open.
  values_[kGate] = float(down_.size());
}

void MidiToCtl::closeGate() {
  // The count has to go with the gate, or the next note would bring the forgotten ones back into
  // it.
  down_.clear();
  values_[kGate] = values_[kVelocity] = 0;
}

// From what is, so a light that a file or a preset has kept lit goes dark.
void MidiToCtl::showLights(float elapsedMs) {
  // Looks at the time left before taking this pass off it, so even a pass longer than the flash
  // shows it. With 100 ms to go and passes of 30 ms, the light is on for four passes.
  const auto lit = [elapsedMs](float& ms) { return float(std::exchange(ms, std::max(ms - elapsedMs, 0.f)) > 0); };
  show(kNoteLed, float(values_[kGate] > 0));
  show(kBendLed, lit(litMs_[kBend]));
  show(kPressureLed, lit(litMs_[kPressure]));
  show(kAnyCcLed, lit(anyCcLitMs_));
  for (unsigned n = 0; n < kControllers; ++n) show(kCcLed, n, lit(litMs_[kFirstCc + n]));
}

void MidiToCtl::render(RenderContext* context) {
  // Note offs on the old channel would no longer be taken, so its notes could hold the gate open.
  // The exchange stands first in order to store the new channel even when the gate is closed.
  if (std::exchange(channel_, intValue(kChannel)) != intValue(kChannel) && values_[kGate] > 0) closeGate();
  MidiEvent** in = midiOf(context, kMidiIn);
  unsigned written = 0;
  const auto holdUntil = [&](unsigned frame) {
    for (unsigned output = 0; output < kOutputs; ++output)
      std::fill_n(getMediaBuffer(context, kCvPort, kOutputPort, output)->cv() + written, frame - written,
                  values_[output]);
    written = frame;
  };
  for (unsigned i = 0; i < context->controlFrames; ++i) {
    // With events at frames 10 and 20 of 32, the old values fill 0 to 9, the next ones 10 to 19,
    // and the call after the loop fills 20 to 31.
    if (in[i]) holdUntil(i);
    for (const MidiEvent* event = in[i]; event; event = event->getNextEvent())
      if (channel_ < 0 || event->getChannel() == unsigned(channel_)) take(*event);
  }
  holdUntil(context->controlFrames);
  showLights(float(context->controlFrames * context->msPerControlFrame));
}

}  // namespace quarlo_module
