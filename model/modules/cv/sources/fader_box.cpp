/*
 * Moves eight faders towards their targets in time with the tempo and writes each to its own
 * control output, and to a MIDI controller if one is chosen. Controllers, presets and edits change
 * kCurr and kTarg; the glide in faders_ holds the position that is really played. Each render
 * makes the glide follow kTarg and then shows its last position as kCurr. The range of each fader
 * is a parameter too, so positions are pulled back inside when a bound moves or a preset changes.
 */
#include "model/modules/cv/sources/fader_box.h"

#include <cmath>

#include "model/modules/clock/clock_position.h"
#include "model/modules/midi/midi_numbers.h"
#include "model/music/units.h"
#include "model/runtime/events/midi_event.h"

namespace quarlo_module {

void FaderBox::initProductionData() {
  NamedItems::initProductionData();
  // Starts each glide at the stored position, so the first block goes on from there.
  for (unsigned fader = 0; fader < kFaders; ++fader) faders_[fader].glide.place(floatValue(kCurr, fader));
}

void FaderBox::paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) {
  NamedItems::paramWasSet(id, index, oldValue, newValue);
  // A negative index turns into a huge unsigned number, so the one test below drops it as well.
  const auto fader = unsigned(index);
  if (fader >= kFaders) return;
  // Setting the current value is a jump; setting the target leaves the glide to get there in
  // render.
  if (id == kCurr) faders_[fader].glide.place(newValue.asFloat());
  if (id != kMin && id != kMax) return;
  const float bound = newValue.asFloat();
  // Raising kMin to 0.5 with the fader at 0 and its target at 0.8 lifts the current value to 0.5
  // and leaves the target alone.
  for (const unsigned position : {kCurr, kTarg}) {
    const float value = getFloatParamById(position, fader);
    if (id == kMin ? value < bound : value > bound) setFloatParamById(position, fader, bound);
  }
}

void FaderBox::presetWasSet(unsigned n) {
  NamedItems::presetWasSet(n);
  for (unsigned fader = 0; fader < kFaders; ++fader) {
    // Comes before the restart, so that the glide sets off for a target inside the range.
    keepInRange(fader);
    faders_[fader].glide.setOffAgain();
  }
}

// The range holds for all presets, and may have shrunk while another one played.
void FaderBox::keepInRange(unsigned fader) {
  const float min = floatValue(kMin, fader), max = floatValue(kMax, fader);
  // The bounds are set separately and can cross; no value lies between them then, so the positions
  // stay.
  if (min > max) return;
  show(kCurr, fader, music::limitValue(floatValue(kCurr, fader), min, max));
  show(kTarg, fader, music::limitValue(floatValue(kTarg, fader), min, max));
}

// Controllers ---------------------------------------------------------------------------------------------------------

void FaderBox::getMinMaxValuesForParam(unsigned id, unsigned index, const ParamMeta* meta, float* min,
                                       float* max) const {
  // The table declares -1 to 1 for the positions, but their real limits are the two bounds of the
  // same fader.
  if (!isPosition(id, index)) return NamedItems::getMinMaxValuesForParam(id, index, meta, min, max);
  *min = floatValue(kMin, index);
  *max = floatValue(kMax, index);
}

void FaderBox::setFromController(unsigned id, unsigned fader, float share) {
  // A NaN compares false with both limits, so it is dropped before the clamp.
  if (std::isnan(share)) return;
  const float min = floatValue(kMin, fader);
  // With a range of -1 to 1, a share of 0.75 gives 0.5, which becomes 1 if the fader is quantized,
  // as std::round takes halves away from zero.
  const float value = min + (floatValue(kMax, fader) - min) * music::limitValue(share, 0, 1);
  setParamById(id, fader, intValue(kQuantize, fader) ? std::round(value) : value, {.origin = Origin::kController});
  setSessionChanged();
}

void FaderBox::handleMidiCcAssign(unsigned id, unsigned index, float value) {
  isPosition(id, index) ? setFromController(id, index, value) : NamedItems::handleMidiCcAssign(id, index, value);
}

void FaderBox::handleOscAssign(unsigned id, unsigned index, float value) {
  isPosition(id, index) ? setFromController(id, index, value) : NamedItems::handleOscAssign(id, index, value);
}

// Rendering -----------------------------------------------------------------------------------------------------------

void FaderBox::render(RenderContext* context) {
  for (unsigned fader = 0; fader < kFaders; ++fader) renderFader(context, fader);
}

void FaderBox::renderFader(RenderContext* context, unsigned n) {
  Fader& fader = faders_[n];
  // Faders 0 to 3 read glide time 0, and 4 to 7 read glide time 1.
  fader.glide.follow(floatValue(kTarg, n), floatValue(kGlideBeats, n / kFadersPerGlide),
                     music::beatsPerFrame(context->tempo, context->msPerControlFrame));
  const bool stands = bypassed(), whole = intValue(kQuantize, n);
  // Rounds only what goes out and is shown. The glide keeps its fractions, so slow movements still
  // add up.
  const auto shown = [whole](float value) { return whole ? std::round(value) : value; };
  const unsigned controller = dataByteOf(intValue(kController, n)), channel = channelField(intValue(kChannel, 0));
  const float min = floatValue(kMin, n), span = floatValue(kMax, n) - min;
  // Null skips all the MIDI work below, while the control signal is still written.
  MidiEvent** midi = controller && isConnected(kMidiOut) ? midiOf(context, kMidiOut) : nullptr;
  float* out = getMediaBuffer(context, kCvPort, kOutputPort, n)->cv();
  for (unsigned i = 0; i < context->controlFrames; ++i) {
    // A bypassed fader holds its position instead of falling to zero.
    const float value = stands ? fader.glide.position() : fader.glide.next();
    out[i] = shown(value);
    if (!midi) continue;
    const float share = music::limitValue((value - min) / span, 0, 1);
    const int byte = wireValueOf(share);
    // Stores the new byte and compares the old one in one step, so a message goes out only when
    // the controller's value changes, not at every control frame.
    if (std::exchange(fader.lastSent, byte) != byte)
      addMidiOutputEvent(midi, i, MidiEvent::newCcEvent(mm(), channel, controller, share));
  }
  show(kCurr, n, shown(fader.glide.position()));
}

}  // namespace quarlo_module
