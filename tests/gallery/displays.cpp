/*
 * Draws the views that show signals and values: meters, pads, envelopes, waves, keyboards and
 * decorations. No audio runs; each view gets fixed numbers or a computed curve in its callback, so
 * the picture comes out the same each time. Many views hold several values and tell them apart by
 * tags, so the callbacks first hand out the tags and then set values through them. In those
 * setters the value comes before the tag.
 */
#include <cmath>

#include "gallery/sheet.h"
#include "views/decorations.h"
#include "views/kv_audio_meter.h"
#include "views/kv_audio_waveform.h"
#include "views/kv_cloud.h"
#include "views/kv_cv_meter.h"
#include "views/kv_envelope.h"
#include "views/kv_fader_pad.h"
#include "views/kv_keyboard.h"
#include "views/kv_led.h"
#include "views/kv_midi_clip_well.h"
#include "views/kv_midi_meter.h"
#include "views/kv_vert_keyboard.h"
#include "views/kv_waveform.h"
#include "views/kv_xy_pad.h"
#include "views/palette.h"
#include "views/sampler/kv_audio_waveform2.h"

Sheet displaySheet() {
  Sheet sheet("displays");
  sheet.row("Meters");
  for (const float level : {-80.0f, -40.0f, -12.0f, -3.0f, 3.0f})
    sheet.add<KVMeter>({18, 90}, std::to_string(int(level)) + " dB", [&](KVMeter& meter) {
      // The second value lies 6 below the first, so the two bars differ: a level of -12 gives -12
      // and -18.
      meter.setFloatValueIndexForTag(level, 0, 0);
      meter.setFloatValueIndexForTag(level - 6, 1, 0);
    });
  sheet.add<KVMeter>({140, 10}, "lying", [](KVMeter& meter) { meter.setFloatValueIndexForTag(-2, 0, 0); });
  for (const float value : {-0.7f, 0.0f, 0.4f})
    sheet.add<KVCvMeter>({80, 10}, "CV", [&](KVCvMeter& meter) { meter.setFloatValue(value); });
  // Shared by the lying and the upright meter, so the two show the same events and differ in shape
  // alone.
  const auto midi = [](KVMidiMeter& meter) {
    meter.setProgEventChannel(3, 1);
    meter.setCtlTypeNumberValueChannel(0, 74, 0.5f, 9);
    meter.setNoteNumVelocityChannel(60, 0.8f, 4);
  };
  sheet.add<KVMidiMeter>({100, 18}, "MIDI", midi);
  sheet.add<KVMidiMeter>({12, 80}, "upright", midi);
  sheet.add<KVLed>({12, 12}, "off");
  sheet.add<KVLed>({12, 12}, "on", [](KVLed& led) { led.setIntValue(1); });
  for (const int state : {0, 2, 3})
    sheet.add<KVMidiClipWell>({30, 18}, "well", [&](KVMidiClipWell& well) { well.setState(state); });

  sheet.row("Pads");
  sheet.add<KVXyPad>({110, 110}, "XY", [](KVXyPad& pad) {
    pad.setTag(1);
    pad.setCurrYTag(2);
    pad.setTargXTag(3);
    pad.setTargYTag(4);
    // The first element names the pair type and the braced ones after it take that type, which the
    // loop could not deduce from them.
    for (const auto& [tag, value] : {std::pair(1, 0.3f), {2, 0.4f}, {3, 0.8f}, {4, 0.7f}})
      pad.setFloatValueForTag(value, tag);
  });
  for (const float value : {0.0f, 0.6f, 1.0f})
    sheet.add<KVFaderPad>({30, 110}, "fader", [&](KVFaderPad& pad) {
      pad.setTag(1);
      pad.setTargValueTag(2);
      // Tag 1 gets 0.8 of what tag 2, the target, gets: for 0.6 it is 0.48. At 0 the two coincide.
      pad.setFloatValueForTag(value * 0.8f, 1);
      pad.setFloatValueForTag(value, 2);
    });
  sheet.add<KVCloud>({200, 110}, "cloud");

  sheet.row("Envelope");
  for (const int mode : {0, 1})
    sheet.add<KVEnvelope>({300, 90}, mode ? "AHD" : "AHDSR, in its decay", [&](KVEnvelope& envelope) {
      // Each value gets its own number plus one as its tag, so the calls below reach a value by
      // adding one to its name. Changing the offset here means changing it in each of them.
      for (int value = 0; value < KVEnvelope::NumValues; ++value)
        envelope.setTagForValue(KVEnvelope::Value(value), value + 1);
      envelope.setFloatValueForTag(mode, KVEnvelope::Mode + 1);
      envelope.setFloatValueForTag(0.4f, KVEnvelope::CurrTime + 1);
      envelope.setFloatValueForTag(0.6f, KVEnvelope::CurrValue + 1);
      // Mode 0 is put in stage 3, the decay that its caption speaks of; mode 1 stays in stage 0.
      envelope.setFloatValueForTag(mode ? 0 : 3, KVEnvelope::CurrStage + 1);
    });

  sheet.row("Waves");
  sheet.add<KVWaveform>({160, 60}, "scope", [](KVWaveform& scope) {
    // A hundred points at 0.2 radians each cover 20 radians, a little over three periods.
    for (int i = 0; i < 100; ++i) scope.addDataPoint(float(std::sin(i * 0.2)));
  });
  sheet.add<KVAudioWaveform>({300, 60}, "sample with markers", [](KVAudioWaveform& wave) {
    std::vector<float> pairs;
    // Each turn pushes the lower end of a column, then its upper end. The lower one reaches 0.8 as
    // far, so the wave is visibly lopsided. The envelope falls to about 0.37 of its start after
    // 200 columns.
    for (int i = 0; i < 600; ++i) {
      const float size = float(std::exp(-i / 200.0) * std::abs(std::sin(i * 0.31)) * 0.9);
      pairs.push_back(-size * 0.8f);
      pairs.push_back(size);
    }
    // The length counts floats and not pairs: 600 columns make 1200.
    wave.setAudioSamples(pairs.data(), int(pairs.size()));
    wave.setSampleStartTag(1);
    wave.setLoopStartTag(2);
    wave.setLoopEndTag(3);
    // The value stands first: this sets 2 for tag 1, the sample start. The loop then runs from 30
    // to 70.
    wave.setFloatValueForTag(2, 1);
    wave.setFloatValueForTag(30, 2);
    wave.setFloatValueForTag(70, 3);
  });
  sheet.add<KVAudioWaveform2>({400, 90}, "pushed columns, markers, a voice", [](KVAudioWaveform2& wave) {
    std::vector<float> ends;
    // Two entries make a column, so 700 make 350. The integer division i / 2 gives both the same
    // sine, and the sign turns the even one over: entries 10 and 11 both use sin(1.5), once
    // negative and once positive.
    for (int i = 0; i < 700; ++i)
      ends.push_back(float(std::exp(-i / 300.0) * std::sin(i / 2 * 0.3)) * (i % 2 ? 1 : -1));
    wave.updateAudioSamples(ends, 0, true);
    wave.setSampleLoopMarkersVisible(true);
    wave.setValue(KVAudioView::SampleStart, 2);
    wave.setValue(KVAudioView::LoopStart, 30);
    wave.setValue(KVAudioView::LoopEnd, 70);
    wave.setPlaybackTap(0, 45);
    wave.setLabelAt(KVAudioWaveform2::UpperRight, "1.20s Mono");
  });

  sheet.row("Keyboard");
  sheet.add<KVKeyboard>({500, 50}, "C and E flat", [](KVKeyboard& keyboard) {
    keyboard.setMode(KVKeyboard::Poly);
    // An offset counts semitones: 27 - 24 = 3, a minor third, which is E flat above C.
    keyboard.addKeyOffset(24);
    keyboard.addKeyOffset(27);
  });
  sheet.add<KVKeyboard>({200, 40}, "two octaves", [](KVKeyboard& keyboard) {
    keyboard.setNumOctaves(2);
    keyboard.setShowKeyLabels(false);
  });
  sheet.add<KVVertKeyboard>({40, 200}, "upright");

  sheet.row("Decoration");
  const Corners round{Corner::Rounded, Corner::Rounded, Corner::Rounded, Corner::Rounded};
  sheet.add<KVBlock>({90, 50}, "block", [&](KVBlock& block) {
    block.setCorners(round);
    block.setCornerRadius(10);
    // The hue is a fraction of the colour circle: 17 / 18 is 340 degrees.
    block.setBackgroundColor(ui::Color::hsb(17 / 18.0, 0.2, 0.45));
  });
  sheet.add<KVNeonBlock>({90, 50}, "chosen", [&](KVNeonBlock& block) {
    block.setBackgroundColor(paletteColor("SamplerBg1"));
    block.setDrawNeon(true);
  });
  sheet.add<KVBevel>({90, 2}, "bevel");
  sheet.add<KVGradient>({90, 16}, "gradient");
  for (const double height : {20, 50})
    sheet.add<KVOverlay>({200, height}, "drop target", [](KVOverlay& overlay) { overlay.setLabel("Add Module"); });
  return sheet;
}
