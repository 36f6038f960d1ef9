/*
 * Lights up channels as MIDI events come in and names the latest event in text. The event setters
 * all end in show, which sets lights and text; animate, called once a tick, fades the lights and
 * clears the text after a while. It asks for a redraw just while something changes, so an idle
 * meter costs no drawing.
 */
#include "views/kv_midi_meter.h"

#include <algorithm>
#include <cmath>

#include "model/runtime/notes.h"
#include "platform/midi_bytes.h"
#include "views/fitted_text.h"
#include "views/fonts.h"
#include "views/palette.h"

using ui::Rect;

namespace {

// A light at 1 goes out on the 17th tick, one at 0.3 on the 11th.
constexpr float kFade = 0.82f, kDark = 0.04f;  // a tick; below this a light is out
constexpr int kTextTicks = 60, kAllChannels = -1;
constexpr ui::Color kNoteColor{0.25f, 0.9f, 0.4f}, kControlColor{0.5f, 0.7f, 1}, kProgramColor{1, 0.75f, 0.2f};

// Scales 0 to 1 to the range of a MIDI data byte, not to 100: 0.5 gives 64.
int percent(float value) { return int(std::lround(std::clamp(value, 0.0f, 1.0f) * midi::kHighestDataByte)); }

}  // namespace

KVMidiMeter::KVMidiMeter(Rect frame) : KVView(frame) {
  _viewStyle = Flat;
  _bgColor = paletteColor("Gray1Clr");
  _fontAttrs = namedFont("NarrowFont2");
}

void KVMidiMeter::show(int channel, ui::Color color, float level, std::string text) {
  // At least 0.3, so that a very soft note can still be seen.
  const Light light{color, std::clamp(level, 0.3f, 1.0f)};
  if (channel == kAllChannels) {
    _lights.fill(light);
    _lastEvent = std::move(text);
  } else if (channel >= 0 && channel < int(_lights.size())) {
    _lights[channel] = light;
    // Channels count from 0 here and from 1 in the text. Other numbers outside the lights are
    // ignored and don't prolong the old text.
    _lastEvent = std::to_string(channel + 1) + ": " + std::move(text);
  } else {
    return;
  }
  _idleTicks = 0;
  setNeedsDisplay();
}

void KVMidiMeter::setNoteNumVelocityChannel(int noteNum, float velocity, int channel) {
  // Velocity 0 means a note's end in MIDI and lights nothing.
  if (velocity > 0)
    show(channel, kNoteColor, velocity,
         quarlo_model::K2NoteNameFromNum(noteNum) + " " + std::to_string(percent(velocity)));
}

void KVMidiMeter::setNoteModifierValueChannel(int, float value, int channel) {
  show(channel, kControlColor, 0.6f, "Mod " + std::to_string(percent(value)));
}

void KVMidiMeter::setProgEventChannel(int program, int channel) {
  show(channel, kProgramColor, 1, "Prog " + std::to_string(program));
}

void KVMidiMeter::setCtlTypeNumberValueChannel(int, int number, float value, int channel) {
  show(channel, kControlColor, 0.6f, "CC" + std::to_string(number) + " " + std::to_string(percent(value)));
}

void KVMidiMeter::setIntValue(int activity) {
  // Three bytes and a flag in bit 24: 0x014064 holds velocity 100, modifier 64 and controller 1.
  // Each part that is set replaces lights and text for all channels, so the last one stays
  // visible, here "CC 1".
  const int velocity = activity & 0xff, modifier = activity >> 8 & 0xff, controller = activity >> 16 & 0xff;
  if (velocity) show(kAllChannels, kNoteColor, float(velocity) / 127, "Note " + std::to_string(velocity));
  if (modifier) show(kAllChannels, kControlColor, 0.6f, "Mod " + std::to_string(modifier));
  if (controller) show(kAllChannels, kControlColor, 0.6f, "CC " + std::to_string(controller));
  if (activity >> 24 & 1) show(kAllChannels, kProgramColor, 1, "Prog");
}

void KVMidiMeter::animate() {
  bool changed = false;
  for (Light& light : _lights) {
    if (light.level == 0) continue;
    // Set to exactly 0 below the limit; multiplying alone would keep the light changing and the
    // view redrawing for far longer.
    light.level = light.level * kFade < kDark ? 0 : light.level * kFade;
    changed = true;
  }
  // Counts while there is text; show starts the count again with each event.
  if (!_lastEvent.empty() && ++_idleTicks == kTextTicks) {
    _lastEvent.clear();
    changed = true;
  }
  if (changed) setNeedsDisplay();
}

void KVMidiMeter::drawRect(ui::Canvas& canvas, Rect) {
  const Rect area = bounds();
  drawBackground(canvas, area);
  const bool hasText = area.h >= 15 && area.w >= 50, upright = area.h > area.w;
  const double length = (upright ? area.h : area.w) - 2, pitch = length / _lights.size();
  for (size_t i = 0; i < _lights.size(); ++i) {
    // Rounding both ends down keeps a gap of 1 between lights while sizes vary a little: 16 lights
    // on a width of 100 have a pitch of 6.125, so the first is 5 wide and the eighth 6.
    const double from = 1 + std::floor(i * pitch),
                 size = std::max(1.0, std::floor((i + 1) * pitch) - std::floor(i * pitch) - 1);
    const ui::Color color = ui::Color::white(1, 0.08).blended(_lights[i].level, _lights[i].color);
    // In a wide meter with text the lights shrink to a strip 2 high, leaving the rest to the text.
    canvas.fill(upright ? Rect{1, from, area.w - 2, size} : Rect{from, 1, size, hasText ? 2 : area.h - 2}, color);
  }
  if (hasText) {
    const FittedText text = fitText(_lastEvent, _fontAttrs, area.w - 6);
    drawString(canvas, text.text, {3, 2 + (area.h - 2 - ui::textSize(text.text, text.font).h) / 2}, text.font);
  }
  drawBorder(canvas, area);
}
