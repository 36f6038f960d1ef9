// The waveforms and the key map under the mouse.
#include <gmock/gmock.h>

#include "support/mouse.h"
#include "support/record_canvas.h"
#include "support/report_log.h"
#include "views/sampler/kv_audio_overview.h"
#include "views/sampler/kv_audio_wave_view.h"
#include "views/sampler/kv_audio_waveform2.h"
#include "views/sampler/kv_keymap.h"
#include "views/sampler/sampler_list_items.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using ui::Rect;

// Stands in for the owner of the slices. The view's edits change a real list, and slices() hands
// out that same list, so the view meets its own changes on the next event. Calls that a test
// compares by text are logged; viewTouched and selectSlice leave no line.
struct WaveLog : ReportLog, AudioWaveDelegate {
  SliceList list{{0, 50}};
  void viewTouched(KVView&) override {}
  bool canLoadFile(const std::string& path) override { return path.ends_with(".wav"); }
  void selectionChanged(KVAudioView&) override { add("selected"); }
  const SliceList* slices() const override { return &list; }
  void insertSliceForLoc(wave::Full at) override { list.insert(at); }
  void moveSlice(int slice, wave::Full to) override { list.move(slice, to); }
  void sortSlices() override { list.sort(); }
  void deleteSlice(int slice) override { list.remove(slice); }
  void selectSlice(int) override {}
  void playSlice(int slice, bool pressed) override { add("play %d %d", slice, pressed); }
  void scrubPlayToLoc(wave::Full at) override { add("scrub %g", at.percent); }
  void zoomTo(wave::ZoomRange range) override { add("zoom %g %g", range.start, range.end); }
};

// 400 columns, from x = 5 on. The tag of a value is its number and 1.
template <class View>
struct WaveOnStage {
  WaveLog log;
  const ui::Ref<View> view = ui::make<View>(Rect{0, 0, 410, 100});
  ui::TestWindow test{view};

  WaveOnStage() {
    view->setDelegate(&log);
    for (int value = 0; value < KVAudioView::NumValues; ++value) view->setTagFor(KVAudioView::Value(value), value + 1);
  }
  // Sets the start first, so the two values may be out of order or crossed for a moment.
  void zoom(float start, float end) {
    view->setValue(KVAudioView::ZoomStart, start);
    view->setValue(KVAudioView::ZoomEnd, end);
  }
  // The positions are columns; 5 is added to get view coordinates. The modifiers go with the
  // movement and not with the press. Taking the log empties it, so each call returns the reports
  // since the last take.
  std::vector<std::string> drag(double from, double to, uint32_t mods = 0) {
    test.press(*view, {5 + from, 50});
    test.drag(*view, {5 + to, 50}, mods);
    test.release();
    return log.take();
  }
};

// A drag widens or narrows the range about its middle: 40 to 60 becomes 20 to 80. Zooming in stops
// at a width of 1, zooming out at the whole 0 to 100. held() puts swapped ends in order and cuts
// 180 down to 100.
TEST(ZoomRange, FollowsADrag) {
  using wave::ZoomRange;
  EXPECT_EQ(ZoomRange().dragged(150), (ZoomRange{49.5, 50.5}));
  EXPECT_EQ((ZoomRange{40, 60}.dragged(-50)), (ZoomRange{20, 80}));
  EXPECT_EQ((ZoomRange{10, 30}.dragged(-100)), ZoomRange());
  EXPECT_EQ(ZoomRange::held(180, 20), (ZoomRange{20, 100}));
}

// The same drag from column 0 selects while the loop markers are hidden and moves a marker once
// they show. 100 of 400 columns are 25 percent. With Shift the movement counts a tenth: 40 columns
// are 10 percent, so 25 becomes 26.
TEST(KVAudioWaveView, DragsTheMarkersThatItDraws) {
  WaveOnStage<KVAudioWaveView> stage;
  EXPECT_THAT(stage.drag(0, 100), ElementsAre("selected"));
  stage.view->setSampleLoopMarkersVisible(true);
  EXPECT_THAT(stage.drag(0, 100), ElementsAre("3 = 25f"));
  EXPECT_THAT(stage.drag(100, 140, ui::Shift), ElementsAre("3 = 26f"));
  EXPECT_THAT(stage.drag(400, 0), ElementsAre("10 = 0f"));  // a length
  stage.view->setValue(KVAudioView::BoundsQuant, 40);
  // The marker stands at 26 percent, column 104. With quantizing on it can still reach the very
  // end.
  EXPECT_THAT(stage.drag(104, 900), ElementsAre("3 = 100f"));
  stage.view->setValue(KVAudioView::ZoneLockedToRec, 1);
  EXPECT_THAT(stage.drag(400, 200), ElementsAre("selected"));
}

TEST(KVAudioWaveView, CountsInPercentOfTheBufferWhenZoomed) {
  WaveOnStage<KVAudioWaveView> stage;
  // The ends are given in reverse; the view still shows 25 to 75, where 400 columns are 50
  // percent.
  stage.zoom(75, 25);
  stage.drag(200, -900);
  // Column 200 is 50 percent. Pulled far to the left, the selection runs on to the start of the
  // buffer and doesn't stop at 25, the edge of what is visible.
  EXPECT_EQ(stage.view->selectionStart(), 0);
  EXPECT_EQ(stage.view->selectionEnd(), 50);
  EXPECT_THAT(stage.drag(200, 200), IsEmpty());
  stage.test.click(*stage.view, {105, 50}, ui::Shift);
  stage.test.press(*stage.view, {105, 20}, ui::Option);
  stage.test.drag(*stage.view, {105, -80}, ui::Option);
  // x = 105 is column 100, and 25 + 100 / 8 = 37.5. The Option drag goes 100 down and asks for the
  // full range; the view passes both on as requests to its delegate.
  EXPECT_THAT(stage.log.take(), ElementsAre("scrub 37.5", "zoom 0 100"));
}

TEST(KVAudioWaveView, EditsSlices) {
  WaveOnStage<KVAudioWaveView> stage;
  stage.view->setEditMode(KVAudioWaveView::Slices);
  stage.zoom(25, 75);
  stage.test.click(*stage.view, {105, 50}, ui::Command);
  stage.test.click(*stage.view, {305, 50}, 0, 2);
  stage.test.click(*stage.view, {305, 50}, 0, 2);  // there is one already
  // The double click is at column 300, 25 + 300 / 8 = 62.5. Repeating it must not add a second
  // slice at that place.
  EXPECT_THAT(stage.log.list.starts(), ElementsAre(0, 37.5, 50, 62.5));
  stage.drag(100, 900);
  // The slice from 37.5 stops at 75, the right edge of the zoomed window, and the list is in order
  // again after it passed two others.
  EXPECT_THAT(stage.log.list.starts(), ElementsAre(0, 50, 62.5, 75));
  stage.test.click(*stage.view, {250, 50}, ui::Shift);
  EXPECT_THAT(stage.log.take(), ElementsAre("play 1 1", "play 1 0"));
  stage.test.type(U"\x7f\x7f");
  // The first delete takes the slice at 50, the one just played. The second key must not go on to
  // remove its neighbour.
  EXPECT_THAT(stage.log.list.starts(), ElementsAre(0, 62.5, 75));
}

TEST(KVAudioWaveView, TellsWhereSoundFilesWereDropped) {
  WaveOnStage<KVAudioWaveView> stage;
  ui::Pasteboard sound, text;
  sound.files = {"a.wav"};
  text.files = {"a.txt", "a.wav"};
  // Asks as a real drag would: a file is dropped just when the view accepted it while hovering.
  const auto drop = [&](ui::Point at, const ui::Pasteboard& data) {
    if (stage.test.dragOver(*stage.view, at, data) != ui::DragOp::None) stage.test.drop(*stage.view, at, data);
  };
  for (const ui::Point at : {ui::Point{50, 80}, {50, 20}, {350, 80}, {350, 20}}) drop(at, sound);
  drop({50, 80}, text);
  stage.view->setAllowNewZonesOnDrop(false);
  drop({350, 20}, sound);
  // The index adds 2 for the right part of the view and 1 for the lower part. The mixed list is
  // refused although it holds a.wav. The last drop is at the lower right, but without new zones it
  // counts as 2 and not 3.
  EXPECT_THAT(stage.log.take(), ElementsAre("0[0] files a.wav", "0[1] files a.wav", "0[2] files a.wav",
                                            "0[3] files a.wav", "0[2] files a.wav"));
}

TEST(KVAudioOverview, KeepsItsWindowInsideAndInOrder) {
  WaveOnStage<KVAudioOverview> stage;
  stage.zoom(25, 50);
  // The press is inside the window, so both ends move together. Without Shift it stops at 75 to
  // 100 and keeps its width of 25.
  EXPECT_THAT(stage.drag(150, 190, ui::Shift), ElementsAre("1 = 26f", "2 = 51f"));
  EXPECT_THAT(stage.drag(150, 900), ElementsAre("1 = 75f", "2 = 100f"));
  // Column 297 is close enough to the start at column 300 to take that edge. It halts one column,
  // 0.25 percent, before the other edge, so the window can't become empty or turn over.
  EXPECT_THAT(stage.drag(297, 900), ElementsAre("1 = 99.75f"));
  stage.zoom(25, 50);
  EXPECT_THAT(stage.drag(201, -900), ElementsAre("2 = 25.25f"));
}

TEST(KVAudioWaveform2, KeepsWhatWasPushedBeforeItWasDrawn) {
  WaveOnStage<KVAudioWaveform2> stage;
  const std::vector<float> values(800, 0.5f);
  stage.view->updateAudioSamples(values, 0, true);
  // Samples for 1 and -1 must be dropped: one that got through would show as a column of 1.
  for (const int refused : {1, -1}) stage.view->updateAudioSamples(std::vector<float>(800, 1), refused, true);
  stage.view->setFrame({0, 0, 410, 120});
  ui::RecordCanvas::of(*stage.view);
  EXPECT_THAT(stage.view->columns(), testing::Each(WaveCache::Extremes{0.5f, 0.5f}));
  stage.view->setSampleLoopMarkersVisible(true);
  EXPECT_THAT(stage.drag(400, -50), ElementsAre("5 = 0f"));
}

TEST(KeyRange, KeepsItsSizeWhenMovedAndItsOrderWhenStretched) {
  constexpr KeyRange kZone{60, 72, 0.25f, 0.75f};
  // Held at key 127 and velocity 1, the zone still spans 12 keys and half the velocities.
  EXPECT_EQ(kZone.dragged(KeyRange::Move, 500, 500), (KeyRange{115, 127, 0.5f, 1}));
  EXPECT_EQ(kZone.dragged(KeyRange::Move, -500, -500), (KeyRange{0, 12, 0, 0.5f}));
  EXPECT_EQ(kZone.dragged(KeyRange::LeftEdge, 50, 9), (KeyRange{72, 72, 0.25f, 0.75f}));
  // A stretched edge stops 0.05 short of the opposite velocity, while keys may meet, as in 72 to
  // 72.
  EXPECT_FLOAT_EQ(kZone.dragged(KeyRange::TopEdge, 0, -500).maxVel, 0.3f);
  EXPECT_FLOAT_EQ(kZone.dragged(KeyRange::BottomEdge, 0, 500).minVel, 0.7f);
}

TEST(KVKeymap, PassesOverZonesThatAreNotInIt) {
  struct Zones : ReportLog, KeymapDelegate {
    int numZonesForKeymap() const override { return 8; }
    bool keymapIsActiveForZone(int zone) const override { return zone == 2 || zone == 6; }
    std::string nameForZone(int) const override { return "Z"; }
    ui::Color colorForZone(int) const override { return {}; }
    void newCurrentZone(int zone) override { add("zone %d", zone); }
  } zones;
  const auto map = ui::make<KVKeymap>(Rect{0, 0, 1280, 100});
  map->setDelegate(&zones);
  map->setCurrZone(3, false);
  ui::RecordCanvas::of(*map);
  EXPECT_THAT(zones.take(), IsEmpty());
  map->leaveInactiveZone();
  map->leaveInactiveZone();
  map->nextKeymapZone();
  map->prevKeymapZone();
  // From 3 the search goes up to 6; leaving again does nothing, since 6 is active. Next wraps past
  // 7 to 2, and previous wraps back to 6.
  EXPECT_THAT(zones.take(), ElementsAre("zone 6", "zone 2", "zone 6"));
}

TEST(KVZoneListItem, PutsItsOpenSectionsSideBySide) {
  const auto box = [](double width) { return ui::make<ui::View>(Rect{0, 0, width, 320}); };
  const auto item = ui::make<KVZoneListItem>(Rect{0, 0, 80, 320});
  const auto mod = box(50);
  item->setMixView(box(80), {box(170), nullptr, mod});
  EXPECT_EQ(item->preferredWidth(), 80);
  item->setSectionVisible(KVZoneListItem::Mod, true);
  EXPECT_EQ(mod->frame().x, 80);
  item->setSectionVisible(KVZoneListItem::Sample, true);
  // Sections stand in the order of the list, not of opening: Sample, opened later, pushes Mod from
  // 80 to 80 + 170. A null section is allowed.
  EXPECT_EQ(mod->frame().x, 250);
  EXPECT_EQ(item->preferredWidth(), 300);
}

}  // namespace
