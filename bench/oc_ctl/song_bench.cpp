// A tick of the mixer and of the tracks, on a software surface. 3 ms are the limit at 30 frames a second.
#include <benchmark/benchmark.h>

#include "oc_ctl/tracks/kv_timeline.h"
#include "oc_ctl/tracks/tracks_views.h"
#include "platform/ui/app.h"
#include "platform/ui/interface_file.h"
#include "platform/ui/window.h"
#include "support/offscreen.h"
#include "views/kv_audio_meter.h"
#include "views/kv_view_classes.h"
#include "views/resources.h"

namespace {

// Used by both benchmarks: 16 strips in the mixer and 16 lines in the tracks.
constexpr int kStacks = 16;

ui::Ref<ui::Window> windowWith(const ui::Ref<ui::View>& content, ui::Size size) {
  auto window = ui::Window::open(size, "Song");
  window->setContentView(content);
  window->show();
  // Pumping once here keeps the first showing of the window out of the timed loops. The caller
  // holds on to the returned reference for as long as it measures.
  ui::App::pump();
  return window;
}

void startWindows() {
  // Both benchmarks call this, but the view classes are added only once, and before any interface
  // file is loaded.
  if (ui::App::running()) return;
  startWindowsOffscreen();
  addKVViewClasses();
}

void mixerMeters(benchmark::State& state) {
  constexpr ui::Size kStrip{112, 716};
  startWindows();
  // Wide enough for the strips side by side: 16 * 112 = 1792, with the last one starting at 1680.
  const auto row = ui::make<ui::View>(ui::Rect{0, 0, kStrip.w * kStacks, kStrip.h});
  std::vector<ui::Ref<KVAudioMeter>> meters;
  for (int i = 0; i < kStacks; ++i) {
    auto strip = ui::InterfaceFile::load(resourcePath("views/GroupMixChannelProto.view"));
    auto input = ui::InterfaceFile::load(resourcePath("views/GroupInputMixProto.view"));
    strip.out<ui::Box>("_inputMixBox")->setContentView(input.views().front());
    strip.views().front()->setFrame({kStrip.w * i, 0, kStrip.w, kStrip.h});
    row->addSubview(strip.views().front());
    // Three meters for each strip, 48 in all. The references stay here for the timed loop, while
    // the loaded interface files go at the end of each turn.
    meters.insert(meters.end(), {strip.out<KVAudioMeter>("_levelMeter"), strip.out<KVAudioMeter>("_audioOutMeter"),
                                 input.out<KVAudioMeter>("_audioInMeter")});
  }
  const auto window = windowWith(row, row->frame().size());
  int tick = 0;
  for (auto _ : state) {
    // The values go -15, -30, 0 and round again, so no tick sets the level that a meter already
    // shows, which it could otherwise skip.
    const float decibels = -15.f * float(++tick % 3);
    for (const auto& meter : meters)
      for (const int channel : {0, 1}) meter->setFloatValueIndexForTag(decibels, channel, 0);
    // The setters above only change values; pumping inside the loop brings the drawing into the
    // time.
    ui::App::pump();
  }
}
BENCHMARK(mixerMeters)->Unit(benchmark::kMillisecond);

// Plays both roles that a timeline asks for, the owner of the tracks and the single track, and
// ignores every edit. One object serves all the lines, so it has to outlive them.
struct NobodyEdits final : KVTimeline::Tracks, KVTimeline::Track {
  void clearSelectionsExcept(const KVTimeline*) override {}
  void ctlrContinueSelectionByDrag(timeline::Span, ui::Rect, const KVTimeline*) override {}
  void ctlrEndSelectionByDrag() override {}
  void ctlrDeleteSelectedClips() override {}
  void ctlrCloneSelectedClips() override {}
  void ctlrInsertClonedClips() override {}
  void ctlrMoveSelectedClipsBy(int, timeline::DragMode) override {}
  bool enableArrangement() const override { return true; }
  double currBeat() const override { return 0; }
  void insertPresetClip(timeline::Span) override {}
  void ctlrDeleteClip(const timeline::Clip&) override {}
  void ctlrClipMoved(const timeline::Clip&, timeline::Span) override {}
  void editPresetWithId(int) override {}
  ui::Ref<KVMenu> contextualMenuForTimeline() override { return nullptr; }
  bool isRecording() const override { return false; }
};

// A step of the wiper should cost a fifth of drawing all that is in sight, at most.
void tracks(benchmark::State& state) {
  constexpr int kClips = 200, kVisibleWidth = 1050;
  startWindows();
  NobodyEdits nobody;
  const timeline::Scale closest{timeline::pixelsPerBeatAt(0)};
  const auto ground = ui::make<KVTracksBgView>(ui::Color::white(0.2));
  ground->setFrameSize({closest.width(), KVTimeline::kHeight * kStacks});
  for (int i = 0; i < kStacks; ++i) {
    const auto line = ui::make<KVTimeline>(nobody, nobody);
    line->setPixelsPerBeat(closest.pixelsPerBeat);
    line->setFrameOrigin({0, KVTimeline::kHeight * i});
    // The clips lie end to end, four beats each: 0 to 4, 4 to 8, and so on to 796 to 800 for the
    // last. Many of them lie outside the visible part.
    for (int clip = 0; clip < kClips; ++clip) line->addClip({clip + 1, 1, {4.0 * clip, 4.0 * clip + 4}}, "Verse");
    ground->addRow(line);
  }
  const auto scrolled = ui::make<ui::ScrollView>();
  scrolled->setDocumentView(ground);
  const auto window = windowWith(scrolled, {kVisibleWidth, 686});
  int x = 0;
  for (auto _ : state) {
    // With "all" at 1 the whole ground is marked for drawing in each tick; at 0 only what the
    // wiper's step itself marks. The two results give the ratio named above.
    if (state.range(0)) ground->setNeedsDisplay();
    // The position runs from 1 to 999 and then from 0 again, so it stays inside the visible 1050
    // without scrolling.
    ground->showWiperAt(++x % (kVisibleWidth - 50));
    ui::App::pump();
  }
}
BENCHMARK(tracks)->ArgName("all")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

}  // namespace
