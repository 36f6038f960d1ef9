/*
 * Turns control signals into controller, NRPN and pitch wheel messages without flooding the MIDI
 * output. CcGen and NrpnGen share renderInputs, which scales each input, limits the rate and drops
 * repeats; each passes in its resolution and a function that makes the event. A clock start sets a
 * flag in handleEvent, and the next active pass then sends the current values whether or not they
 * changed. PitchBender has its own loop with a different timing rule and no forced message.
 */
#include "model/modules/midi/controller_gens.h"

#include <algorithm>

#include "model/runtime/base/domain.h"
#include "model/runtime/events/transport_ids.h"
#include "platform/midi_bytes.h"

namespace quarlo_module {

void ControllerGen::initProductionData() {
  StandardModule::initProductionData();
  subscribeToEngineEvents({kClockStart});
}

void ControllerGen::handleEvent(Event* event) {
  // A clock start is consumed here; other events go on to the base class.
  if (event->getEventType() != kClockStart) return StandardModule::handleEvent(event);
  sendOnStart_ = true;
}

template <class Type, class Make>
void ControllerGen::renderInputs(Type& self, RenderContext* context, Resolution resolution, Make eventFor) {
  if (self.bypassed() || !context->controlFrames) return;
  ControllerGen& gen = self;
  // Cleared once before the loop, so both inputs see the same start. It comes after the bypass
  // test, so a start during bypass is kept for the first pass after it.
  const bool starts = std::exchange(gen.sendOnStart_, false);
  const float interval = sendIntervalMs(self.intValue(kDataRate));
  for (unsigned n = 0; n < kInputs; ++n) {
    if (self.intValue(kMute, n) || self.getTimelineMute() || !self.isPortConnected(kCvPort, kInputPort, n)) continue;
    const float* in = self.getMediaBuffer(context, kCvPort, kInputPort, n)->cv();
    // The range is brought to the 0 to 1 scale of the events. For CcGen a parameter of 127 becomes
    // 1.
    const float low = self.floatValue(kLow, n) * resolution.perUnit,
                high = self.floatValue(kHigh, n) * resolution.perUnit;
    const auto valueFor = [&, mode = self.intValue(kScaleMode, n)](float x) {
      // The signal is already in MIDI units here, and the range only limits it: 64 becomes about
      // 0.504 and is kept if it lies between low and high.
      if (mode == kAsMidiValue) return music::limitValue(x / midi::kHighestDataByte, low, high);
      const float share = mode == kFromMinusOne ? x * 0.5f + 0.5f : x;
      // The share moves from low to high: 0.5 between 20 and 100 gives 60, in parameter units. A
      // low above the high turns the direction round. Without keepsInRange a share of 1.5 on 0 to
      // 64 reaches 96, and the limit to 1 comes only below.
      return (resolution.keepsInRange ? music::limitValue(share, 0, 1) : share) * (high - low) + low;
    };
    Voice& voice = gen.voices_[n];
    for (unsigned i = 0; i < context->controlFrames; ++i) {
      // The forced message ignores the timer, but only at the first frame of the pass.
      if (const bool forced = starts && i == 0; forced || voice.rateTimer >= interval) {
        const float value = music::limitValue(valueFor(in[i]), 0, 1);
        // The continue also skips the timer step, so the timer stays due. After a quiet time a
        // change is thus sent at the very frame where it appears, not at the end of another
        // interval.
        if (!forced && resolution.stepOf(value) == resolution.stepOf(voice.lastValue)) continue;
        addMidiEvent(self.midiOf(context, kMidiOut)[i], eventFor(n, channelField(self.intValue(kChannel, n)), value));
        // The time restarts only when something is sent, and this frame is then counted in it.
        voice = {0, value};
      }
      voice.rateTimer += float(context->msPerControlFrame);
    }
  }
}

void CcGen::render(RenderContext* context) {
  renderInputs(*this, context, {1.f / midi::kHighestDataByte, false, wireValueOf},
               [this](unsigned n, unsigned channel, float value) {
                 return MidiEvent::newCcEvent(mm(), channel, dataByteOf(intValue(kController, n)), value);
               });
}

void NrpnGen::render(RenderContext* context) {
  // Steps are cut down to whole numbers, so two values that differ by less than one wide step can
  // count as the same message.
  const Resolution resolution{1.f / (midi::kHighestDataByte * midi::kHighestDataByte), true,
                              [](float value) { return int(value * midi::kHighestWideValue); }};
  renderInputs(*this, context, resolution, [this](unsigned n, unsigned channel, float value) {
    return MidiEvent::newNrpnEvent(mm(), channel, dataByteOf(intValue(kMsb, n)), dataByteOf(intValue(kLsb, n)), value);
  });
}

void PitchBender::autoConnect() {
  autoConnectPort(kCvIn, kCvPort, kPlainSignal, kOutputPort);
  autoConnectPort(kMidiOut, kMidiPort, kPlainSignal, kInputPort);
}

void PitchBender::render(RenderContext* context) {
  constexpr double kSteps = 4096;  // from the middle to full bend
  // The timer stands still meanwhile, and lastStep_ keeps the last bend sent.
  if (bypassed() || intValue(kMute) || getTimelineMute()) return;
  const float* in = cvOf(context, kCvIn);
  // The lower limit of 1 keeps the division by range below from dividing by zero. The scale is in
  // semitones: a signal of 1 with scale 1 and range 12 bends by 12.
  const float range = float(std::max(intValue(kBendRange), 1)), scale = floatValue(kScale) * range;
  const float interval = sendIntervalMs(intValue(kDataRate));
  for (unsigned i = 0; i < context->controlFrames; ++i) {
    if (rateTimer_ < 1) {
      const float semitones = music::limitValue(in[i] * scale + floatValue(kBase), -range, range);
      // With range 12, 6 semitones become 0.5, which is step 2048. Without auto scaling the
      // semitones themselves are passed on.
      const float amount = intValue(kAutoScale) ? semitones / range : semitones;
      // The exchange stores the new step in either case, and an event follows only if it differs.
      // It starts at 0, so a wheel in the middle sends nothing at first.
      if (const int step = music::toWhole(amount * kSteps); std::exchange(lastStep_, step) != step)
        addMidiEvent(midiOf(context, kMidiOut)[i],
                     MidiEvent::newPitchWheelEvent(mm(), channelField(intValue(kChannel)), amount));
    }
    rateTimer_ += float(context->msPerControlFrame);
    // The interval runs on whether or not anything was sent, unlike the timer of renderInputs. At
    // 0.5 ms a frame and 50 ms, the first two of every 100 frames are looked at.
    if (rateTimer_ >= interval) rateTimer_ = 0;
  }
}

}  // namespace quarlo_module
