// Arranging and recording on the real engine.
#include <random>

#include "oc_ctl/song/song_fixture.h"
#include "oc_ctl/tracks/kv_timeline_ruler.h"
#include "views/kv_menu_button.h"
#include "views/kv_number_box.h"

namespace {

using timeline::Span;
using Spans = std::vector<Span>;

// Checks how clips get onto the timeline, by hand and by recording, and how they are played. The
// tests on Tracks run the whole program: add() and the hand make clips, and spans() returns them
// after comparing the controller's list with the engine's. The tests on RecordedTrack run the
// recorder alone, against a track that holds back new clips until answered() is called, so late
// answers can be tried. Positions are in beats, and recorded spans begin and end on whole ones.
class Tracks : public Song {
 protected:
  Tracks() {
    stack().dupPreset();
    did();
    stack().setPresetSyncMode(0);
    stack().setPreset(0);
    session().navigateToView(Panel::Timeline);
    did();
  }
  KVTimeline& line(size_t place = 1) { return *track(place).timelineView(); }
  // The clip starts at the bar that holds the beat: a click at beat 9 gives a clip from 8 to 12.
  // The newest clip is expected last in the view's list.
  void add(int preset, double beat, size_t place = 1) {
    const auto& detail = *rack().groups()[place]->presetDetailAtIndex(preset);
    hand.chooseInContextualMenu(line(place), "Add: " + textOf(detail.name) + " (4 beats)",
                                {line().scale().xOf(beat) + 1, 30});
    did();
    ASSERT_FALSE(line(place).clips().empty());
    EXPECT_EQ(line(place).clips().back()->presetId(), detail.presetId);
  }
  // What the track shows, by start. The engine has the same.
  Spans spans(size_t place = 1) {
    std::vector<timeline::Clip> shown = track(place).clips(), stored;
    {
      const quarlo_base::DomainScope engine(application->getEngine());
      const auto* clips =
          as<quarlo_base::ArrayList>(engineStack(place).getProperty(quarlo_event::kGroupPresetClips, 0, {}));
      for (size_t i = 0; i < clips->size(); ++i) {
        const auto& clip = *clips->get<quarlo_event::TrackEditedMessage>(i);
        stored.push_back({clip.clipId, clip.presetId, {clip.startBeat, clip.endBeat}});
      }
    }
    // The id decides between clips with the same start, so both lists get one definite order.
    for (auto* list : {&shown, &stored})
      std::ranges::sort(*list, {}, [](const auto& clip) { return std::pair(clip.span.start, clip.id); });
    EXPECT_EQ(shown, stored);
    EXPECT_EQ(shown.size(), line(place).clips().size());
    Spans all;
    for (const auto& clip : shown) all.push_back(clip.span);
    return all;
  }
  // Gives up after 2000 steps, which are a minute, so a clock that stands still can't hang the
  // test. At 120 beats a minute a step is 0.06 beats, so the wiper stops just past the wanted one.
  void playUntil(double beat) {
    for (int i = 0; i < 2000 && tracks().currBeat() < beat; ++i) run(0.03);
  }
  void pressRec() { hand.click(session().transportCtlr().out<ui::View>("_recBtn")); }
};

TEST_F(Tracks, ClipsAreAddedSavedAndGoWithTheirPreset) {
  add(0, 1);
  add(1, 9);
  EXPECT_EQ(track().out<KVMenuButton>("_arrangeModeMenu").selectedItemTitle(), "TRK");
  EXPECT_EQ(line().clipWithId(1)->frame(), (ui::Rect{10, 3, 48, 20}));
  // A beat is 12 pixels wide and the first lies at 10, so beat 8 is at 10 + 96 = 106, and 4 beats
  // are 48 wide.
  EXPECT_EQ(line().clipWithId(3)->frame(), (ui::Rect{106, 3, 48, 20}));
  savePicture("tracks");
  saveAndReopen();
  EXPECT_EQ(spans(), (Spans{{0, 4}, {8, 12}}));
  stack().setPreset(1);
  hand.pressInDialog("OK");
  stack().confirmDeletePreset();
  did();
  EXPECT_EQ(spans(), (Spans{{0, 4}}));
}

TEST_F(Tracks, SlowOnlyClipsAreHeardAndNotOneThatIsDeletedUnderTheWiper) {
  const uint32_t organ = midi->addDestination("Organ");
  run(0.3);
  session().navigateToView(Panel::Mixer);
  hand.choose(strip().out<ui::View>("_midiOutputMenu"), "Organ");
  addModule("Qz05_MonoNote");
  session().navigateToView(Panel::Timeline);
  add(0, 0);
  add(1, 8);
  add(0, 16);
  command(kStartStop);
  playUntil(16.3);
  // Clip 5 began at 16 and its first note has been played. Deleting it must end that note and keep
  // 17 to 19 silent.
  line().clipWithId(5)->setSelected(true);
  tracks().ctlrDeleteSelectedClips();
  playUntil(21);
  std::vector<long> beats;
  int sounding = 0;
  const auto sent = midi->sent(organ);
  for (const auto& message : sent) {
    // At 120 beats a minute a beat is half a second.
    constexpr double kNsPerBeat = 5e8;
    if (message.bytes[0] == 0x90) beats.push_back(std::lround(double(message.hostNs - sent[0].hostNs) / kNsPerBeat));
    sounding += (message.bytes[0] == 0x90) - (message.bytes[0] == 0x80);
  }
  EXPECT_EQ(beats, (std::vector<long>{0, 1, 2, 3, 8, 9, 10, 11, 16}));
  EXPECT_EQ(sounding, 0);
}

TEST_F(Tracks, ARegionAsksForItsPreset) {
  ui::Event event;
  event.mods = ui::Command;
  event.at = line().toWindow(ui::Point{line().scale().xOf(2), 30});
  line().mouseDown(event);
  event.at.x += 6 * line().scale().pixelsPerBeat;
  line().mouseDragged(event);
  hand.inNextDialog([this](ui::Window& window) {
    savePicture(window, "clip-preset");
    hand.pressButton(window, "OK");
  });
  line().mouseUp(event);
  did();
  EXPECT_EQ(spans(), (Spans{{2, 8}}));
}

TEST_F(Tracks, SlowWhateverTheHandDoesTheViewsAreTheSong) {
  for (const double beat : {0, 8, 12}) add(0, beat);
  command(kDuplicateStack);
  command(kStartStop);
  hand.rest = {};
  // The fixed seed gives the same gestures in each run, so a failure can be repeated.
  std::mt19937 random(1);
  for (int gesture = 0; gesture < 120; ++gesture) {
    const uint32_t mods[] = {0, 0, ui::Option, ui::Shift, ui::Option | ui::Shift};
    const ui::Point at{double(random() % 260), double(random() % 30)};
    KVTimeline& touched = line(1 + random() % 2);
    tracks().bodyScrollView().scrollTo({0, 0});
    hand.press(touched, at, mods[random() % std::size(mods)]);
    for (int i = 0; i < 3; ++i)
      hand.moveTo(touched, at + ui::Point{double(random() % 160) - 80, double(random() % 80) - 40});
    hand.release();
    if (random() % 12 == 0 && line(1).clips().size() > 4) tracks().ctlrDeleteSelectedClips();
    if (random() % 2) continue;  // the next one begins before the engine has answered
    did();
    run(0.3);
    spans(1);
    spans(2);
  }
}

TEST_F(Tracks, ClipsAreMovedClonedAndDeletedOnAllTracks) {
  add(0, 0);
  command(kDuplicateStack);
  hand.rest = {};
  hand.press(line(), {30, 10});
  // Fifty pixels at 12 a beat are 4.17 beats, so the clip goes from 0 to 4.
  for (int x = 31; x <= 80; ++x) hand.moveTo(line(), {double(x), 10});
  hand.release();
  did();
  EXPECT_EQ(spans(), (Spans{{4, 8}}));

  hand.press(line(), {12, 35});  // a rubber band down into the next track
  hand.moveTo(line(), {130, -20});
  hand.release();
  hand.press(line(), {80, 10}, ui::Option);
  // One pixel more than 8 beats, since a beat's exact width does not count as a beat yet.
  hand.moveTo(line(), {80 + 8 * 12 + 1, 10});
  hand.release();
  tracks().ctlrDeleteSelectedClips();  // not before the engine has named them
  did();
  EXPECT_EQ(spans(1), (Spans{{4, 8}, {12, 16}}));
  EXPECT_EQ(spans(2), (Spans{{0, 4}, {8, 12}}));
  // By now the clones have their ids and are what is selected, so they go and the originals stay.
  hand.key(session().window(), "Delete");
  did();
  EXPECT_EQ(spans(1), (Spans{{4, 8}}));
  EXPECT_EQ(spans(2), (Spans{{0, 4}}));
}

TEST_F(Tracks, SlowPresetsAreRecordedUntilRecIsSwitchedOff) {
  add(0, 24);
  hand.choose(track().out<ui::View>("_arrangeModeMenu"), "REC");
  pressRec();
  command(kStartStop);
  playUntil(9.6);
  // The change at 9.6 is recorded from the nearest beat, 10. Rec goes off at 15, yet the second
  // clip ends at 18, because a take grows by whole preset lengths of 4 beats: to 14, then to 18.
  stack().setPreset(1);
  playUntil(15);
  pressRec();
  playUntil(30);
  EXPECT_EQ(spans(), (Spans{{0, 10}, {10, 18}, {24, 28}}));
}

TEST_F(Tracks, SlowAStopEndsTheRecordingAndAllTracksAreSwitchedAtOnce) {
  auto& mode = track().out<KVMenuButton>("_arrangeModeMenu");
  hand.choose(mode, "REC");
  pressRec();
  command(kStartStop);
  playUntil(9.6);
  stack().setPreset(1);
  playUntil(15);
  command(kStartStop);
  EXPECT_EQ(spans(), (Spans{{0, 10}, {10, 18}}));
  command(kEnableAllTracks);
  EXPECT_EQ(mode.selectedItemTitle(), "TRK");
  EXPECT_EQ(track(0).out<KVMenuButton>("_arrangeModeMenu").selectedItemTitle(), "OFF") << "the clock's";
  command(kDisableAllTracks);
  EXPECT_EQ(mode.selectedItemTitle(), "OFF");
}

TEST_F(Tracks, TheThumbLocatesToAWholeBeat) {
  tracks().setTimelineZoomLevel(6);
  KVTimelineRuler& ruler = tracks().ruler();
  hand.press(ruler, {10, 10});
  // Beat 13.5 falls back to 13. Three bars of 4 beats lie before it and both numbers count from 1,
  // which gives bar 4, beat 2.
  hand.moveTo(ruler, {ruler.scale().xOf(13.5), 10});
  EXPECT_EQ(ruler.positionText(), "4:2");
  hand.release();
  settle();
  EXPECT_EQ(tracks().currBeat(), 13);
  EXPECT_EQ(session().transportCtlr().out<KVNumberBox>("_barValueNumBox").intValue(), 4);
  EXPECT_EQ(session().transportCtlr().out<KVNumberBox>("_beatValueNumBox").intValue(), 2);
}

// The recorder by itself, with an engine that answers when it is told to
class RecordedTrack : public testing::Test, public PresetRecorder::Track {
 protected:
  std::vector<timeline::Clip> clips() const override { return known; }
  int playingPresetId() const override { return preset; }
  int lengthOfPreset(int) const override { return 4; }
  void insertRecorded(int presetId, Span span) override { asked.push_back({++lastId, presetId, span}); }
  void moveRecorded(int id, Span span) override { std::ranges::find(known, id, &timeline::Clip::id)->span = span; }
  void deleteRecorded(int id) override {
    std::erase_if(known, [id](const auto& clip) { return clip.id == id; });
  }
  // The list is emptied before the answers go out, so whatever the recorder asks for meanwhile
  // waits for the next call. A clip is put into known before inserted() tells of it, so the
  // recorder can move or delete it at once.
  Spans answered() {
    for (const auto& clip : std::exchange(asked, {})) {
      known.push_back(clip);
      recorder.inserted(clip);
    }
    Spans all;
    for (const auto& clip : known) all.push_back(clip.span);
    return all;
  }
  std::vector<timeline::Clip> known, asked;
  int preset = 1, lastId = 0;
  PresetRecorder recorder{*this};
};

TEST_F(RecordedTrack, AMuteEndsTheTakeEvenAtItsEnd) {
  recorder.setRecording(true, 0);
  answered();
  recorder.advance(7.6);
  // 7.6 rounds to 8, the end that the take has anyway, and it must not grow while muted. Later
  // 11.2 rounds to 11, where that take began, so it is deleted.
  recorder.setMuted(true, 7.6);
  recorder.advance(10);
  recorder.setMuted(false, 11);
  EXPECT_EQ(answered(), (Spans{{0, 8}, {11, 15}}));
  recorder.setMuted(true, 11.2);  // nothing is left of this one
  EXPECT_EQ(answered(), (Spans{{0, 8}}));
}

TEST_F(RecordedTrack, ALocateLeavesWhatLiesBetween) {
  known.push_back({100, 2, {20, 24}});
  recorder.setRecording(true, 0);
  recorder.located(40);
  recorder.advance(45);
  EXPECT_EQ(answered(), (Spans{{20, 24}, {0, 4}, {40, 48}}));
}

TEST_F(RecordedTrack, AJumpBackIntoTheTakeKeepsWhatWasRecorded) {
  recorder.setRecording(true, 0);
  recorder.advance(15);
  answered();
  // The new take lies inside the old one, which stays whole.
  recorder.located(4);
  recorder.advance(6);
  EXPECT_EQ(answered(), (Spans{{0, 16}, {4, 8}}));
}

TEST_F(RecordedTrack, ATakeReplacesOnlyWhatIsPlayedAgain) {
  recorder.setRecording(true, 0);
  answered();
  recorder.advance(15);
  // The new take cuts off the old one's front, so 0 to 16 becomes 4 to 16. At beat 5 it has grown
  // to 8, and the old one gives way again.
  recorder.located(0);  // a loop comes round
  EXPECT_EQ(answered(), (Spans{{4, 16}, {0, 4}}));
  recorder.advance(5);
  EXPECT_EQ(answered(), (Spans{{8, 16}, {0, 8}}));
  recorder.located(14);
  EXPECT_EQ(answered(), (Spans{{8, 14}, {0, 8}, {14, 18}}));
  // At beat 19 the take grows from 18 to 22 and covers this clip fully, so the clip goes.
  known.push_back({100, 2, {19, 21}});
  recorder.advance(19);
  EXPECT_EQ(answered(), (Spans{{8, 14}, {0, 8}, {14, 22}}));
}

TEST_F(RecordedTrack, ChangesMayComeFasterThanTheAnswers) {
  recorder.setRecording(true, 0);
  // No answer comes between the changes. The first, at 0.2, rounds to 0, so nothing is left for
  // preset 1 and the first clip has preset 2.
  for (const double beat : {0.2, 2.0}) {
    ++preset;
    recorder.presetChanged(beat);
  }
  EXPECT_EQ(answered(), (Spans{{0, 2}, {2, 6}}));
  EXPECT_EQ(known[0].presetId, 2);
}

TEST(TimelineRules, GridAndDrags) {
  using timeline::DragMode;
  const timeline::Scale widest{timeline::pixelsPerBeatAt(timeline::kMaxZoomLevel)};
  EXPECT_EQ(widest.beatsPerMinorDiv(), 32);
  EXPECT_EQ(widest.beatsPerMajorDiv(), 128);
  EXPECT_EQ(widest.barStartAt(timeline::kLeftMargin), 0);
  timeline::BeatDrag drag;
  // Twelve pixels at 12 a beat are not yet a beat; 6 more, added to those, make one.
  EXPECT_EQ(drag.beatsFor(12, 12), 0);
  EXPECT_EQ(drag.beatsFor(6, 12), 1);
  const Span clip{1, 5};
  // With its end at 3 the clip keeps 2 beats; at 2 it would keep 1, which is refused. The last two
  // drags would start it at -1, before the song.
  EXPECT_EQ(clip.draggedBy(-2, DragMode::End), (Span{1, 3}));
  EXPECT_FALSE(clip.draggedBy(-3, DragMode::End));
  EXPECT_FALSE(clip.draggedBy(-2, DragMode::Move));
  EXPECT_FALSE(clip.draggedBy(-2, DragMode::Start));
}

}  // namespace
