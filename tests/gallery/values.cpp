/*
 * Builds one sheet of knobs, sliders and number boxes in fixed states, first skinned and then flat
 * for each kind of control. Every block starts a row and hands the sheet a size, a caption and a
 * closure that puts the new view in its state. The closures refer to loop variables and to
 * parameters of the local helpers, so they have to run before add returns to a step that ends
 * those.
 */
#include "gallery/sheet.h"
#include "views/kv_knob.h"
#include "views/kv_number_box.h"
#include "views/kv_slider.h"

Sheet valueSheet() {
  Sheet sheet("values");
  for (const auto style : {KVView::Skinned, KVView::Flat}) {
    // The tests on style need Flat to be the enumerator that converts to false; the captions, the
    // backgrounds and the sizes below hang on it.
    sheet.row(style ? "Knob" : "Knob, flat");
    for (const double width : {22, 25, 30, 35, 40, 46})
      sheet.add<KVKnob>({width, width}, std::to_string(int(width)), [&](KVKnob& knob) {
        knob.setViewStyle(style);
        if (!style) knob.setBackgroundColor(ui::Color::white(0.28));
        knob.setFloatValue(0.7f);
      });
    // The caption is the first five characters of six printed decimals: 0.001f prints as 0.001000
    // and is cut to 0.001.
    for (const float value : {0.0f, 0.001f, 0.5f, 1.0f})
      sheet.add<KVKnob>({35, 35}, std::to_string(value).substr(0, 5), [&](KVKnob& knob) {
        knob.setViewStyle(style);
        if (!style) knob.setBackgroundColor(ui::Color::white(0.28));
        knob.setFloatValue(value);
      });
    for (const float value : {0.1f, 0.5f, 0.8f})
      sheet.add<KVKnob>({35, 35}, "from top", [&](KVKnob& knob) {
        knob.setViewStyle(style);
        if (!style) knob.setBackgroundColor(ui::Color::white(0.28));
        knob.setIndicatorMode(KVKnob::FromTop);
        knob.setFloatValue(value);
      });
  }
  for (const auto style : {KVView::Skinned, KVView::Flat}) {
    sheet.row(style ? "Slider" : "Slider, flat");
    const auto slider = [&](ui::Size size, float value, float ratio, const char* caption, bool enabled = true) {
      sheet.add<KVSlider>(size, caption, [&](KVSlider& slider) {
        slider.setViewStyle(style);
        slider.setThumbRatio(ratio);
        slider.setFloatValue(value);
        slider.setRoundedThumb(true);
        slider.setEnabled(enabled);
      });
    };
    slider({140, 16}, 0, 0, "0");
    slider({140, 16}, 0.5, 0.3f, "thumb a third");
    slider({140, 16}, 1, 0, "1");
    slider({140, 16}, 0, 1, "nothing to scroll");
    slider({140, 16}, 0.5, 0, "disabled", false);
    // No direction is passed for the tall sliders; they ask for it by their size alone.
    slider({16, 90}, 0, 0, "0");
    slider({16, 90}, 0.5, 0.4f, "0.5");
    slider({16, 90}, 1, 0, "1");
  }
  for (const auto style : {KVView::Skinned, KVView::Flat}) {
    sheet.row(style ? "Number box" : "Number box, flat");
    const auto box = [&](const char* caption, const std::function<void(KVNumberBox&)>& prepare) {
      sheet.add<KVNumberBox>({50, style ? 18.0 : 15.0}, caption, [&](KVNumberBox& box) {
        box.setViewStyle(style);
        box.setValueYOffset(style ? 3 : 1);
        // Runs last, so that a case can override the style and offset set above.
        prepare(box);
      });
    };
    box("whole", [](KVNumberBox& box) { box.setIntValue(64); });
    box("decimals", [](KVNumberBox& box) {
      box.setMode(KVView::Decimal);
      box.setFloatValue(-0.25);
    });
    box("long", [](KVNumberBox& box) {
      box.setMode(KVView::Decimal);
      box.setPrecision(4);
      // The nearest float is about -1234.56775, so its four decimals are -1234.5677 and not the
      // digits written here.
      box.setFloatValue(-1234.5678f);
    });
    box("note", [](KVNumberBox& box) {
      box.setDisplayMode(KVNumberBox::NoteName);
      // One semitone above middle C, so the name needs an accidental.
      box.setIntValue(61);
    });
    box("focused", [](KVNumberBox& box) {
      box.setIntValue(64);
      box.becomeFirstResponder();
    });
    box("typing", [](KVNumberBox& box) {
      box.becomeFirstResponder();
      ui::Event typed;
      // Both digits come in one event, and no key that would end the entry follows.
      typed.keys = U"12";
      box.keyDown(typed);
    });
    box("disabled", [](KVNumberBox& box) {
      box.setIntValue(64);
      box.setEnabled(false);
    });
  }
  return sheet;
}
