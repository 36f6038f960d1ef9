/*
 * Shared ground for tests that play the sampler's editor against the real module. One group of
 * helpers looks up panels, views and the engine's module by index, another acts as the hand that
 * clicks, drags and drops, and a third makes sound files or measures sound. Lookups are made at
 * each call instead of being stored, so they stay right when panels are replaced. start() has to
 * come first, and helpers that change something mostly run the program for a moment before they
 * return.
 */
#pragma once
#include <gmock/gmock.h>

#include "model/modules/samplers/live/multi_sampler.h"
#include "oc_ctl/editors/samplers/live/kc_sample_kit_ctlr.h"
#include "oc_ctl/support/studio.h"
#include "platform/sound_file.h"
#include "platform/ui/text_field.h"
#include "support/record_canvas.h"
#include "support/sound_probes.h"
#include "support/test_files.h"
#include "views/kv_button.h"
#include "views/kv_label.h"
#include "views/kv_list_view.h"
#include "views/kv_menu_button.h"
#include "views/kv_multi_button.h"

// A sampler's editor on the real module, under a musician's hand.
class SamplerStudio : public Studio, public quarlo_module::SamplerIds {
 protected:
  static constexpr const char *kSampler = "Qz05_LiveSampler", *kSampleKit = "Qz05_SampleKit";
  using Wave = KVAudioWaveView;

  // The type is remembered first, because sampler() finds its editor by that name later on.
  void start(const char* refString = kSampler) {
    type = refString;
    startProgram();
    session().window().setSize({1280, 900});
    addModule(type);
    run(0.3);
  }
  // The path is read before the program ends, since it belongs to that program. References to
  // panels and views taken earlier must not be used afterwards.
  void saveAndReopen() {
    saveProjectAs(folder / "Song");
    const std::string path = program->projectPath();
    endProgram();
    startProgram(path);
    session().window().setSize({1280, 900});
    run(0.5);
  }

  KCMultiSamplerCtlr& sampler() { return as<KCMultiSamplerCtlr>(*editor(type)); }
  KCBufferCtlr& buffer(int index) { return *sampler().ctlrForBufferNum(index); }
  KCZoneCtlr& zone(int index) { return *sampler().ctlrForZoneNum(index); }
  Wave& waveOf(int index) { return buffer(index).audioWaveView(); }
  // Goes through the engine and not the editor, so tests can compare what is shown with what is
  // really set.
  quarlo_module::MultiSampler& module() {
    auto* group = application->getEngine().getSession(0)->getGroup(1);
    return as<quarlo_module::MultiSampler>(*group->getModuleByModId(unsigned(sampler().moduleId())));
  }
  float engine(unsigned id, int index = 0) { return module().getFloatParamById(id, unsigned(index)); }
  // Sends the value by way of the editor and waits, so the engine can be read straight after.
  void set(unsigned id, int index, quarlo_primitive::ParamValue value) {
    sampler().setParam(value, id, unsigned(index));
    finish();
  }
  void finish() {
    program->finishPass();
    run(0.2);
  }
  // Returns a copy of the first channel, which stays as it was while recording changes the buffer.
  std::vector<float> audioOf(int index) {
    const auto frames = module().getBufferInfo(unsigned(index))->audio->frames(0);
    return {frames.begin(), frames.end()};
  }
  std::vector<std::string> zoneNames() {
    std::vector<std::string> names;
    for (int i = 0; i < sampler().numZones(); ++i) names.push_back(zone(i).name());
    return names;
  }

  // The hand. What it presses must be in sight.
  ui::View& inSight(KCBindingCtlr& panel, const std::string& outlet) {
    ui::View& view = panel.out<ui::View>(outlet);
    EXPECT_FALSE(view.hiddenOrInHidden()) << outlet;
    // Works outwards through nested scroll views: first the view is brought into its scroll view,
    // then that one into the next.
    for (ui::View* inner = &view; inner && inner->enclosingScrollView(); inner = inner->enclosingScrollView())
      inner->scrollToVisible(inner->bounds());
    return view;
  }
  void click(KCBindingCtlr& panel, const std::string& outlet) { hand.click(inSight(panel, outlet)); }
  void choose(KCBindingCtlr& panel, const std::string& outlet, const std::string& title) {
    hand.choose(inSight(panel, outlet), title);
    run(0.2);
  }
  void clickSegment(KCBindingCtlr& panel, const std::string& outlet, int segment) {
    const auto& buttons = as<KVMultiButton>(inSight(panel, outlet));
    const ui::Size size = buttons.bounds().size();
    // The middle of the segment: the third of five lies at 2.5 / 5, half the width. In a tall
    // control the segments count down from the high end, so the first of four is at 0.875 of the
    // height.
    const double share = (segment + 0.5) / buttons.numItems();
    hand.click(buttons,
               size.w > size.h ? ui::Point{share * size.w, size.h / 2} : ui::Point{size.w / 2, (1 - share) * size.h});
  }
  void drag(const ui::View& view, ui::Point from, ui::Point by, uint32_t mods = 0) {
    hand.press(view, from, mods);
    hand.moveTo(view, from + by);
    hand.release();
  }
  // Uses the view's own axis, so a percentage means the same place in the file at any zoom.
  static ui::Point at(const Wave& view, float percent) {
    return {view.axis().pixelOf({percent}).x, view.bounds().midY()};
  }
  void drop(int index, const std::vector<std::string>& files, Wave::DropType where = Wave::Replace) {
    const ui::View& view = inSight(buffer(index), "audioWaveView");
    ui::Pasteboard data;
    data.files = files;
    // The place within the view selects the kind of drop: values from Append on lie in the right
    // half, and odd values at a quarter of the height.
    const ui::Point place{view.bounds().w * (where >= Wave::Append ? 0.75 : 0.25),
                          view.bounds().h * (where % 2 ? 0.25 : 0.75)};
    const ui::DragInfo info{data, view.toWindow(place), nullptr};
    // Drops only if the window accepts the drag, as the platform would.
    if (view.window()->dragMoved(info) != ui::DragOp::None) view.window()->dropped(info);
    finish();
    finish();
  }
  void makeLooper(int index) {
    choose(buffer(index), "actionMenu", "Buffer Settings");
    choose(buffer(index), "recEnableMenuBtn", "Yes");
    choose(buffer(index), "recStyleMenuBtn", "Yes");
    click(buffer(index), "hidePrefsBtn");
  }
  // Runs it, presses that button in the dialog that it leads to, and answers what the dialog said.
  std::string answering(const std::string& button, const std::function<void()>& action) {
    std::string said;
    // Registered before the action, which may open the dialog at once. The text has to be gathered
    // before the button closes the window.
    hand.inNextDialog([&](ui::Window& window) {
      said = window.title() + ":";
      for (const std::string& text : ui::RecordCanvas::of(*window.contentView()).texts()) said += " " + text;
      hand.pressButton(window, button);
    });
    action();
    finish();
    finish();
    return said;
  }

  std::string soundFile(const std::string& name, const std::vector<float>& samples, double rate) {
    return writeSoundFile(folder / name, samples, rate);
  }
  // Four seconds, of which the second is a square of 100 Hz at half of full scale.
  std::string squareFile() {
    std::vector<float> samples(4 * 48000);
    // The sign changes every 240 frames, so a period is 480 frames, which is 100 Hz at 48,000.
    for (size_t i = 48000; i < 96000; ++i) samples[i] = i / 240 % 2 ? -0.5f : 0.5f;
    return soundFile("a.wav", samples, 48000);
  }
  float peakHeard(double seconds = 0.1) {
    float peak = 0;
    // Moves the engine on by about the given time, so what is measured is the sound from now on,
    // on the first output.
    for (int pass = 0; pass < seconds * kSampleRate / kFrames; ++pass) {
      device->run(kFrames);
      for (const float sample : device->output(0)) peak = std::max(peak, std::abs(sample));
    }
    return peak;
  }
  const std::vector<WaveCache::Extremes>& drawn(KVAudioView& view) {  // once what it asks for has arrived
    ui::RecordCanvas::of(view);
    finish();
    ui::RecordCanvas::of(view);
    return view.columns();
  }

  const char* type = kSampler;
};
