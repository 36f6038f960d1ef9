/*
 * Drives the sampler editor with simulated pointer, keyboard, MIDI and file drops, then compares
 * what the editor shows with what the audio module holds. A test starts the program on a fresh
 * module, acts through named outlets, and lets finish() carry the change between editor and engine
 * before it checks. Parameter values are read from the module itself, while labels, columns and
 * menus are read from the views, so a change lost on either side shows up. Several tests also save
 * and reopen the project or load stored settings, after which panels have to be looked up again.
 * The last test replaces the script with seeded random gestures and checks for agreement at the
 * end.
 */
#include <filesystem>
#include <fstream>
#include <random>

#include "model/modules/clock/groove_clock.h"
#include "oc_ctl/dialogs/sampler_dialogs.h"
#include "oc_ctl/editors/samplers/wave_facets.h"
#include "oc_ctl/samplers/sampler_studio.h"
#include "platform/ui/color_well.h"
#include "platform/ui/qt/qt_drag.h"
#include "support/played_wave.h"
#include "support/stored_setup.h"
#include "views/kv_midi_clip_well.h"
#include "views/kv_number_box.h"
#include "views/kv_slider.h"
#include "views/kv_slider_row2.h"
#include "views/sampler/kv_audio_waveform2.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Adds to the studio what these tests share: making zones, Option-clicks, exporting settings, and
// a sweep over a panel's bindings that looks for values landing in the wrong zone or buffer.
class SamplerEditor : public SamplerStudio {
 protected:
  // The clicks go out back to back with a single finish() after them, so the zones are in place
  // when this returns. A new module already has Z1, hence addZones(3) leaves four.
  void addZones(int count) {
    for (int i = 0; i < count; ++i) click(sampler(), "addZoneBtn");
    finish();
  }
  // Presses just inside the corner with Option held, for controls that react differently to a
  // plain click.
  void optionClick(KCBindingCtlr& panel, const std::string& outlet) {
    hand.press(inSight(panel, outlet), {5, 5}, ui::Option);
    hand.release();
  }
  // The export is merely started here. Two rounds of finish() run before the path is returned, so
  // that the file can be loaded by the caller.
  std::string storeSettings(const std::string& name) {
    sampler().startExportPresetToPath(folder / name);
    finish();
    finish();
    return folder / name;
  }
  // Moves every bound control of the panel once, and expects the module to follow in that record and in no other.
  void expectControlsReach(KCSamplerPanelCtlr& panel, int zoneIndex, int bufferIndex) {
    // Pass -1 as zoneIndex or bufferIndex to leave out parameters of that kind. A buffer panel can
    // also carry controls of the current zone, which is why both indices exist.
    for (const auto& [tag, binding] : panel.bindings()) {
      const unsigned id = as<const quarlo_model::ParamBinding>(*binding).getParamId();
      // The record that this control must address: the zone's index for a zone parameter,
      // otherwise the buffer's.
      const int own = isZoneParam(id) ? zoneIndex : bufferIndex;
      // These are checked for their index but not moved: changing a zone's type or buffer, or
      // pressing a looper button, would alter more than one value and spoil the comparison.
      const bool order = id == kZoneType || id == kZoneBuffer || std::ranges::count(panel.looperButtonParams(), id);
      if (own < 0 || (!isZoneParam(id) && !isBufferParam(id))) continue;
      EXPECT_EQ(as<const quarlo_model::ParamBinding>(*binding).getParamIndex(), own) << id;
      if (order || id == kRecLocation) continue;
      // Reads this parameter from the engine for every zone or every buffer, so that a write to a
      // neighbour is seen as well.
      const auto values = [&] {
        std::vector<float> all;
        for (int i = 0; i < (isZoneParam(id) ? sampler().numZones() : sampler().numBuffers()); ++i)
          all.push_back(engine(id, i));
        return all;
      };
      // Taken before the first move. From here on just the entry at own may change.
      std::vector<float> expected = values();
      const quarlo_model::ParamMeta& meta = *panel.paramMetaForParamId(int(id));
      // A negative minimum is raised to 0, so the sweep stays at zero or above.
      const float least = std::max(meta.getMinValueAsFloat(), 0.f), before = expected[size_t(own)];
      // Picks a value that differs from the present one. With a range of 0 to 127 and 100 set, it
      // moves to 1; with 1 set, it moves to 0. A switch from 0 to 1 goes to 1 when off and to 0
      // when on. kSpeed goes to 2 instead of to its least value.
      const float moved =
          before == least + 1 ? (id == kSpeed ? 2 : least) : std::min(least + 1, meta.getMaxValueAsFloat());
      // The second round puts the old value back, so the next control starts from the state that
      // this one found.
      for (const float value : {moved, before}) {
        meta.type == quarlo_model::kFloatParam ? panel.viewChangedFloatValue(tag, value)
                                               : panel.viewChangedIntValue(tag, int(value));
        // A few device blocks let the engine take up the change before its values are read.
        program->finishPass();
        for (int pass = 0; pass < 4; ++pass) device->run(kFrames);
        // Updating one slot and comparing the whole vector proves both that the right record
        // followed and that the others stood still.
        expected[size_t(own)] = value;
        EXPECT_THAT(values(), testing::Pointwise(testing::FloatNear(1e-3f), expected)) << id;
      }
      run(0.01);
    }
  }
};

// Follows a file from drop to drawing, selection, new zone, sound, zoom and scrub. Later steps use
// the zone and zoom that earlier ones leave behind.
TEST_F(SamplerEditor, ShowsAFileAndMakesAZoneOfASelection) {
  start();
  savePicture("sampler-new");
  EXPECT_THAT(zoneNames(), ElementsAre("Z1"));
  drop(0, {squareFile()});
  // The large view and the overview both show the whole file at this point, so the same
  // expectation holds for both.
  for (KVAudioView* view : std::initializer_list<KVAudioView*>{&waveOf(0), &buffer(0).audioOverview()}) {
    const auto& columns = drawn(*view);
    // The file is four seconds long and only its second second sounds, so signal belongs between
    // one and two quarters of the width.
    const double quarter = double(columns.size()) / 4;
    for (size_t i = 0; i < columns.size(); ++i) {
      const double middle = double(i) + 0.5;
      // Columns at the two edges may mix silence and signal and are skipped. With 400 columns the
      // edges lie at 100 and 200, which leaves out columns 99, 100, 199 and 200.
      if (std::abs(middle - quarter) <= 1 || std::abs(middle - 2 * quarter) <= 1) continue;
      const float level = middle > quarter && middle < 2 * quarter ? 0.5f : 0;
      EXPECT_NEAR(columns[i].high - columns[i].low, 2 * level, level ? 0.51 : 0) << i;  // a column may see one half
      // Even a column that sees one half of the wave must reach 0.5 on that side.
      EXPECT_NEAR(std::max(columns[i].high, -columns[i].low), level, 0.001) << i;
    }
  }
  EXPECT_THAT(waveOf(0).labelAt(Wave::UpperLeft), testing::EndsWith("/a.wav"));

  // Dragged backwards from 50 % to 25 %, so the selection has to be put in order before it becomes
  // a start of 25 and a length of 25.
  drag(waveOf(0), at(waveOf(0), 50), at(waveOf(0), 25) - at(waveOf(0), 50));
  savePicture("sampler-file");
  hand.chooseInContextualMenu(waveOf(0), "New Zone From Selection");
  finish();
  ASSERT_THAT(zoneNames(), ElementsAre("Z1", "Z2"));
  EXPECT_NEAR(engine(kSampleStart, 1), 25, 0.15);
  EXPECT_NEAR(engine(kLoopLength, 1), 25, 0.15);
  // Silence first, so that the sound measured next can only come from the press.
  EXPECT_EQ(peakHeard(), 0);
  // The button stays down until the release below, because both the sound and the label are
  // checked while the zone plays.
  hand.press(inSight(zone(1), "playBtn"), {5, 5});
  EXPECT_GT(peakHeard(), 0.1);
  EXPECT_EQ(waveOf(0).labelAt(Wave::LowerCenter), "Curr Zone: Z2");
  hand.release();

  // An Option drag zooms. The large view and the overview must end with the same range.
  drag(waveOf(0), {100, 20}, {0, 50}, ui::Option);
  EXPECT_EQ(waveOf(0).zoomRange(), (wave::ZoomRange{24.75, 75.25}));
  EXPECT_EQ(buffer(0).audioOverview().zoomRange(), waveOf(0).zoomRange());
  // 37.5 % of the file lies halfway through a zone that starts at 25 % and is 25 % long, so the
  // scrub position is 50 % of the zone and not 37.5.
  hand.press(waveOf(0), at(waveOf(0), 37.5), ui::Shift);
  hand.release();
  EXPECT_NEAR(engine(kScrub, 1), 50, 1);

  click(sampler(), "expandAllZonesBtn");
  for (int tab = 0; tab < 5; ++tab) {
    clickSegment(zone(0), "synthPanelTabs", tab);
    savePicture("sampler-tab" + std::to_string(tab));
  }
  EXPECT_FALSE(zone(1).find("synthPrefBox")->hiddenOrInHidden());
}

TEST_F(SamplerEditor, SlowMakesALooperWhoseZoneRecordsIntoItsOwnBuffer) {
  start();
  drop(0, {squareFile()});
  // Kept to show later that recording into the second buffer has not touched the first.
  const std::vector<float> file = audioOf(0);
  click(sampler(), "addBufferBtn");
  // B1 is no looper yet, so a zone that plays it cannot become a loop zone. The menu must fall
  // back to the type still in force.
  EXPECT_THAT(answering("Ok", [&] { choose(zone(0), "zoneTypeMenu", "Loop"); }), HasSubstr("Zone Type Error"));
  EXPECT_EQ(zone(0).out<KVMenuButton>("zoneTypeMenu").selectedItemTitle(), "Free");
  choose(buffer(1), "actionMenu", "Buffer Settings");
  savePicture("sampler-settings");
  click(buffer(1), "hidePrefsBtn");
  // From here B2 can take a loop zone. The zone is moved to B2 first and changed to Loop
  // afterwards, since the other order is refused as above.
  makeLooper(1);
  choose(zone(0), "buffNumMenu", "B2");
  choose(zone(0), "zoneTypeMenu", "Loop");
  click(zone(0), "showSampleChBtn");
  choose(zone(0), "boundsQuantizeMenu", "Beat");
  EXPECT_EQ(waveOf(1).labelAt(Wave::LowerLeft), "LOOPER MODE, BEAT SYNC");
  // The opposite way is closed too: a loop zone may not move to a plain buffer, neither by menu
  // nor by Option-click, and the engine's value stays at 1.
  EXPECT_THAT(answering("Ok", [&] { choose(zone(0), "buffNumMenu", "B1"); }), HasSubstr("Zone Assignment Error"));
  EXPECT_THAT(answering("Ok", [&] { optionClick(zone(0), "buffNumMenu"); }), HasSubstr("Zone Assignment Error"));
  EXPECT_EQ(engine(kZoneBuffer), 1);

  hand.key(session().window(), "Space");
  click(zone(0), "recBtn");
  EXPECT_TRUE(buffer(1).out<KVButton>("recBtn").intValue());
  run(1.8);  // with the click's own rests, four beats
  click(zone(0), "recBtn");
  run(1);
  // The beat sync rounds the take to whole beats: four beats in 2.00 s make 0.5 s each, or 120 a
  // minute.
  EXPECT_EQ(waveOf(1).labelAt(Wave::UpperRight), "2.00s /5.02s Stereo");
  EXPECT_EQ(audioOf(0), file);
  // Four presses switch overdubbing on, off, on and off. Together with the first take that makes
  // three states, so one undo shows "2 of 3" and leaves something to redo.
  for (int press = 0; press < 4; ++press) {
    click(zone(0), "overdubBtn");
    run(0.8);
  }
  click(zone(0), "undoBtn");
  finish();
  EXPECT_EQ(waveOf(1).labelAt(Wave::UpperCenter), "UNDO: 2 of 3");
  EXPECT_TRUE(zone(0).out<KVButton>("redoBtn").enabled());
  savePicture("sampler-looper");

  // The clear can be taken back from the zone's undo button, and both drawings must return with
  // the audio. Next the same buffer is cleared and restored through parameters that address the
  // current buffer.
  click(buffer(1), "clearBtn");
  finish();
  EXPECT_FALSE(waveOf(1).showsWaveform());
  click(zone(0), "undoBtn");
  EXPECT_TRUE(waveOf(1).showsWaveform() && buffer(1).audioOverview().showsWaveform());
  set(kCurrBufferClear, 0, 1);  // a pedal's
  EXPECT_FALSE(waveOf(1).showsWaveform());
  set(kCurrBufferRedo, 0, 1);
  EXPECT_TRUE(waveOf(1).showsWaveform());
  // Undo by keyboard is separate from the looper's own. Stepping back this often must not start a
  // recording again, nor take the zone out of loop mode or off its buffer.
  for (int again = 0; again < 4; ++again) hand.key(session().window(), "Ctrl+Z");
  finish();
  EXPECT_EQ(engine(kRecOn, 1) + engine(kOverdub, 1), 0);
  EXPECT_EQ(engine(kZoneType), kLoopZone) << "the loop would fall silent";
  EXPECT_EQ(engine(kZoneBuffer), 1);
  EXPECT_EQ(engine(kRecEnable, 1), 1);

  click(zone(0), "multiplyBtn");
  EXPECT_EQ(engine(kMultiply, 1), 1) << "the looper mode has brought the memory for it";

  // The outlets of a zone panel depend on its type: a free zone has a play button where the loop
  // zone had its recording controls.
  choose(zone(0), "zoneTypeMenu", "Free");
  EXPECT_TRUE(zone(0).has("playBtn"));
}

// Records a steady click into a long silent buffer and checks that the drawings, updated bit by
// bit while recording, equal ones built afresh from the same audio.
TEST_F(SamplerEditor, SlowDrawsEveryClickThatIsOverdubbed) {
  constexpr size_t kEvery = 4800, kLength = 60 * size_t(kSampleRate);
  start();
  std::vector<float> oneClick(kEvery);
  // A click is four samples in 4800, so a drawing that skipped frames would miss some.
  std::fill_n(oneClick.begin() + 1000, 4, 0.9f);
  drop(0, {soundFile("click.wav", oneClick, kSampleRate)});
  set(kZoneOutput, 0, 1);
  set(kPlay, 0, 1);
  click(sampler(), "addBufferBtn");
  drop(1, {soundFile("silence.wav", std::vector<float>(kLength), kSampleRate)});
  makeLooper(1);
  // The first zone was sent to output 1, counted from zero, which the menu calls "Out 2". The
  // second buffer therefore records the click as it plays.
  choose(buffer(1), "bufferAudioInMenu", "Out 2");
  set(kZoomStart, 1, 4.6f);  // 131,072 frames are 4.95 %
  set(kZoomEnd, 1, 5.3f);
  set(kRecLocation, 1, 0.f);
  // The picture must exist before recording starts. Its serial is kept to show afterwards that the
  // same one was updated and not replaced.
  drawn(waveOf(1));
  const int picture = buffer(1).waveCache().serial();
  click(buffer(1), "overdubBtn");
  for (int tick = 0; tick < 40; ++tick) settle();
  savePicture("sampler-overdub");

  // While it still records: both have what the module had a moment ago.
  const auto expectFresh = [&](size_t overviewColumns) {
    // The reference is built from the module's present audio, and then both views are painted once
    // more, since the columns are read after painting.
    PlayedWave fresh(audioOf(1));
    ui::RecordCanvas::of(waveOf(1));
    ui::RecordCanvas::of(buffer(1).audioOverview());
    const auto &large = waveOf(1).columns(), &small = buffer(1).audioOverview().columns();
    EXPECT_EQ(large, fresh.columns(waveOf(1).zoomRange(), large.size()));
    std::vector<WaveCache::Extremes> whole(small.size());
    fresh.cache->fillOverview(whole);
    // While recording goes on, just the leading part of the overview is compared; SIZE_MAX is cut
    // down to the number of columns and so compares all of them.
    EXPECT_TRUE(
        std::equal(small.begin(), small.begin() + long(std::min(overviewColumns, small.size())), whole.begin()));
    int clicks = 0;
    // Counts rising edges, so a click that spreads over two columns counts once. The zoom covers
    // 0.7 % of the buffer, about 18,500 frames by the figure given above, and at one click in 4800
    // frames that holds three or four.
    for (size_t i = 1; i < large.size(); ++i) clicks += large[i].high > 0.1 && large[i - 1].high <= 0.1;
    EXPECT_THAT(clicks, testing::AnyOf(3, 4));
  };
  EXPECT_EQ(buffer(1).waveCache().serial(), picture);
  // One seventeenth is about 5.9 % of the width, just past the zoomed range that ends at 5.3 %.
  expectFresh(buffer(1).audioOverview().columns().size() / 17);
  click(buffer(1), "overdubBtn");
  drawn(waveOf(1));
  expectFresh(SIZE_MAX);
}

// Cuts a buffer into slices, turns them into zones, exports a MIDI clip, and checks that all this
// survives reopening.
TEST_F(SamplerEditor, SlowSlicesABuffer) {
  start();
  drop(0, {squareFile()});
  click(buffer(0), "sliceModeBtn");
  savePicture("sampler-slices-auto");
  choose(buffer(0), "sliceModeMenuBtn", "Grid");
  // Four slices of a four-second file last a second each, which as beats gives 60 a minute.
  choose(buffer(0), "numSlicesMenuBtn", "4");
  EXPECT_EQ(buffer(0).out<KVLabel>("calcTempoLbl").stringValue(), "BPM: 60.00");
  set(kZoomStart, 0, 25.f);
  set(kZoomEnd, 0, 75.f);
  // Adds a fifth slice by hand. The starts are now 0, 25, 37.5, 50 and 75, so S3, which is zone 3
  // after Z1, begins at 37.5.
  hand.doubleClick(waveOf(0), at(waveOf(0), 37.5));
  savePicture("sampler-slices");
  click(buffer(0), "sliceBtn");
  finish();
  ASSERT_THAT(zoneNames(), ElementsAre("Z1", "S1", "S2", "S3", "S4", "S5"));
  EXPECT_TRUE(buffer(0).find("sliceBtn")->hidden());
  EXPECT_NEAR(engine(kSampleStart, 3), 37.5, 0.1);

  // 30 % lies in S2, between 25 and 37.5. Holding Shift there selects zone 2 and plays it until
  // the release.
  hand.press(waveOf(0), at(waveOf(0), 30), ui::Shift);
  EXPECT_EQ(sampler().currentZoneIndex(), 2);
  EXPECT_EQ(engine(kPlay, 2), 1);
  savePicture("sampler-sliced");
  hand.release();
  EXPECT_EQ(engine(kPlay, 2), 0);

  // Replaces the platform's drag with a hook that notes the first file offered. The hook refers to
  // a local variable, so it has to be removed before this returns.
  const auto draggedClip = [&] {
    std::string clip;
    ui::dragForTests = [&](const ui::Pasteboard& data, ui::View&) {
      clip = data.files.at(0);
      return ui::DragOp::Copy;
    };
    drag(inSight(buffer(0), "midiClipWell"), {5, 5}, {0, 12});
    ui::dragForTests = nullptr;
    return clip;
  };
  const std::string clip = draggedClip();
  ASSERT_TRUE(std::filesystem::exists(clip));
  // Keeps a copy of the clip only when a folder for pictures has been given.
  if (!pictures().empty())
    std::filesystem::copy_file(clip, pictures() + "/slices.mid", std::filesystem::copy_options::overwrite_existing);

  // The clip is dragged again after reopening, which shows that it can still be produced from the
  // stored slices.
  saveAndReopen();
  EXPECT_TRUE(std::filesystem::exists(draggedClip()));
  ASSERT_EQ(sampler().numZones(), 6);
  const ui::View& fader = inSight(zone(5), "volumeSlider");
  // Pulls the fader of the last zone down and uses its neighbour as the control: that one must
  // stay at 100.
  drag(fader, {9, fader.bounds().h * 0.88}, {0, -40});
  EXPECT_LT(engine(kZoneVolume, 5), 90);
  EXPECT_EQ(engine(kZoneVolume, 4), 100);

  // Sixteen slices beside Z1 would need seventeen zones. The request is refused and the button
  // stays, so the user can choose fewer.
  choose(buffer(0), "numSlicesMenuBtn", "16");
  EXPECT_THAT(answering("Ok", [&] { click(buffer(0), "sliceBtn"); }), HasSubstr("at most 16 zones"));
  EXPECT_FALSE(buffer(0).find("sliceBtn")->hidden());
  click(buffer(0), "hideSlicePrefsBtn");
  click(buffer(0), "sliceModeBtn");
  // Closing the slice settings and entering slice mode again shows the five slices that were
  // really made, not the sixteen that were refused.
  EXPECT_EQ(buffer(0).slices()->size(), 5);
}

// Deleting from the middle shifts the indices behind it. Every panel, menu and key range must
// follow its record to the new index.
TEST_F(SamplerEditor, SlowKeepsEveryControlOnItsOwnRecordAfterADelete) {
  start();
  addZones(3);
  for (int i = 0; i < 2; ++i) click(sampler(), "addBufferBtn");
  // Gives every zone something to be known by: notes 36, 38, 40 and 42, and buffers 0, 1, 2 and 2.
  // After Z2 has gone the lowest notes must read 36, 40, 42.
  for (int i = 0; i < 4; ++i) {
    set(kMinNote, i, 36 + 2 * i);
    set(kMaxNote, i, 36 + 2 * i);
    set(kZoneBuffer, i, std::min(i, 2));
  }
  click(zone(2), "muteBtn");
  // A click on the name makes the zone current, and the delete button acts on the current one.
  click(zone(1), "nameLbl");
  EXPECT_THAT(answering("OK", [&] { click(sampler(), "deleteZoneBtn"); }), HasSubstr("Delete Zone \"Z2\"?"));
  click(buffer(1), "nameLbl");
  EXPECT_THAT(answering("OK", [&] { click(sampler(), "deleteBufferBtn"); }), HasSubstr("Delete Buffer \"B2\"?"));

  ASSERT_THAT(zoneNames(), ElementsAre("Z1", "Z3", "Z4"));
  const auto& keymap = sampler().out<KVKeymap>("keymap");
  EXPECT_THAT((std::array{keymap.rangeForZone(0).minNoteNum, keymap.rangeForZone(1).minNoteNum,
                          keymap.rangeForZone(2).minNoteNum}),
              ElementsAre(36, 40, 42));
  EXPECT_EQ(sampler().out<KVSliderRow2>("globalsRow").numCols(), 3);
  // With B2 deleted the menu offers two buffers, and Z4 must still name B3 although that buffer's
  // index has dropped from 2 to 1.
  EXPECT_EQ(zone(2).out<KVMenuButton>("buffNumMenu").numItems(), 2);
  EXPECT_EQ(zone(2).out<KVMenuButton>("buffNumMenu").selectedItemTitle(), "B3");
  // Z3 was muted at index 2 and now sits at 1. An undo after the deletes must not write the old
  // mute value to some record by its former index.
  hand.key(session().window(), "Ctrl+Z");
  EXPECT_THAT((std::array{engine(kZoneMute, 0), engine(kZoneMute, 1), engine(kZoneMute, 2)}), ElementsAre(0, 1, 0));

  click(zone(2), "nameLbl");
  EXPECT_EQ(waveOf(1).labelAt(Wave::LowerCenter), "Curr Zone: Z4");
  // Z4 is current and plays this buffer, so the panel's zone controls must reach zone 2. The first
  // buffer is swept without zone controls.
  expectControlsReach(buffer(1), 2, 1);
  expectControlsReach(buffer(0), -1, 0);
  for (int i = 0; i < 3; ++i) expectControlsReach(zone(i), i, -1);
}

// Moves a zone on the keymap, limits its velocity, and then sets one parameter for all zones in
// the globals row.
TEST_F(SamplerEditor, SlowMapsKeysAndSetsOneParameterOfAllZones) {
  start();
  drop(0, {squareFile()});
  addZones(1);
  for (const auto& [id, value] : {std::pair(kMinNote, 60), {kMaxNote, 72}}) set(id, 0, value);
  for (const auto& [id, value] : {std::pair(kMinNote, 24), {kMaxNote, 47}}) set(id, 1, value);
  set(kSampleStart, 0, 26.f);
  set(kTrackPitch, 0, 0);
  // Lets the MIDI sent by play() reach the module. The zone start of 26 % set above lies inside
  // the sounding second, so a note is heard at once.
  hand.choose(editor("Qz05_GroupIn")->out<ui::View>("_midiInMenu"), "Keys");
  clickSegment(sampler(), "zonesGlobalsMBtn", 2);
  auto& keymap = sampler().out<KVKeymap>("keymap");
  keymap.scrollToVisible({200, 0, 600, 10});
  savePicture("sampler-keymap");
  // Dragged far past the right end. The range of 60 to 72 keeps its width of 12 and stops with its
  // top at 127, hence 115.
  drag(keymap, {660, 100}, {700, 0});
  EXPECT_EQ(engine(kMinNote), 115);
  EXPECT_EQ(engine(kMaxNote), 127);
  EXPECT_EQ(sampler().out<KVNumberBox>("kmMinNoteNumNumBox").intValue(), 115);
  // Pulls the upper edge down to 63 of 127, which is 0.49606.
  drag(keymap, {1200, 265}, {0, -128});
  EXPECT_NEAR(engine(kMaxVelocity), 0.49606, 1e-5);
  // Note 0x73 is 115, the lowest key of the moved zone. Velocity 0x40 is 64, just above the limit
  // of 63, and stays silent; 0x3E is 62 and sounds.
  play({0x90, 0x73, 0x40});
  EXPECT_EQ(peakHeard(), 0);
  play({0x80, 0x73, 0});
  play({0x90, 0x73, 0x3E});
  EXPECT_GT(peakHeard(), 0.01);
  play({0x80, 0x73, 0});

  clickSegment(sampler(), "zonesGlobalsMBtn", 1);
  clickSegment(sampler(), "globalParamTypesMBtn", 1);
  // Looked up at each use, because reopening the project below replaces the editor and its views.
  const auto row = [this]() -> ui::View& { return inSight(sampler(), "globalsRow"); };
  hand.click(row(), {100, 200});
  // The row is a set of sliders, yet a whole-number parameter must reach the module as an integer.
  EXPECT_EQ(module().getParamById(kIntervalOffset, 0).tag, quarlo_primitive::ParamValue::kInteger);
  clickSegment(sampler(), "globalParamTypesMBtn", 3);
  saveAndReopen();
  // With two zones, three quarters of the width is the middle of the second column. The first zone
  // keeps its cutoff, and the second keeps its volume.
  hand.click(row(), {row().bounds().w * 0.75, 100});
  EXPECT_LT(engine(kFilterCutoff, 1), 60);
  EXPECT_EQ(engine(kFilterCutoff, 0), 127);
  EXPECT_EQ(engine(kZoneVolume, 1), 100);
  savePicture("sampler-globals");

  stack().dupPreset();
  finish();
  // The change to the cutoff must still be undoable after the preset has been duplicated.
  hand.key(session().window(), "Ctrl+Z");
  EXPECT_EQ(engine(kFilterCutoff, 1), 127);
}

// Moving one bound can push others along. A single undo has to bring back the whole set, and a
// redo has to push them again.
TEST_F(SamplerEditor, SlowUndoBringsBackTheBoundsThatOneHasPushed) {
  start();
  drop(0, {squareFile()});
  click(zone(0), "showSampleChBtn");
  const auto bounds = [this] {
    return std::array{engine(kBoundsMode), engine(kSampleStart), engine(kLoopStart), engine(kLoopEnd),
                      engine(kLoopLength)};
  };
  const auto press = [this](const std::string& keys) {
    hand.key(session().window(), keys);
    finish();
  };
  // Runs the change, then one undo and one redo, comparing the complete bounds each time. The last
  // undo leaves the state as it was found, so the cases do not build on one another. The first
  // check makes sure that the change did something.
  const auto expectUndone = [&](const char* what, const std::function<void()>& change) {
    const auto before = bounds();
    change();
    finish();
    const auto after = bounds();
    EXPECT_NE(after, before) << what;
    press("Ctrl+Z");
    EXPECT_EQ(bounds(), before) << what;
    press("Ctrl+Shift+Z");
    EXPECT_EQ(bounds(), after) << what;
    press("Ctrl+Z");
  };
  expectUndone("marker", [&] {
    // Takes hold close to the left edge, where the start marker is.
    const ui::Point from = at(waveOf(0), 0.2f);
    hand.press(waveOf(0), from);
    // The engine hears of both stops, at 70 and at 50 %, while the button is down. Still the whole
    // drag must count as one step.
    for (const float percent : {70.f, 50.f}) {
      hand.moveTo(waveOf(0), at(waveOf(0), percent));
      finish();
    }
    hand.release();
  });
  // Free bounds with room between them, so that the typed values below must cross a neighbour.
  for (const auto& [id, value] :
       {std::pair(kBoundsMode, float(kFreeBounds)), {kSampleStart, 10}, {kLoopStart, 20}, {kLoopEnd, 60}})
    set(id, 0, value);
  // With start 10, loop start 20 and loop end 60, a start of 90 passes both others, a loop start
  // of 80 passes the end, and a loop end of 5 falls before both.
  for (const auto& [box, typed] : {std::pair("startNumBox", "90"), {"loopStartNumBox", "80"}, {"loopEndNumBox", "5"}})
    expectUndone(box, [&] {
      click(zone(0), box);
      // Types the number key by key, as the box would receive it, and confirms with Return.
      for (const char key : std::string(typed)) press({key});
      press("Return");
    });
  clickSegment(zone(0), "synthPanelTabs", 4);
  expectUndone("mode", [&] { choose(zone(0), "boundsModeMenu", "LL"); });
}

// Loads settings with fewer records and then with more, since the editor has to drop panels in one
// case and make them in the other.
TEST_F(SamplerEditor, SlowFollowsSettingsThatAreLoaded) {
  start();
  // Stored before anything is changed: one zone and one blank buffer.
  const std::string plain = storeSettings("plain.kmod");
  drop(0, {squareFile()});
  click(sampler(), "addBufferBtn");
  makeLooper(1);
  addZones(2);
  set(kZoneBuffer, 0, 1);
  set(kZoneType, 0, int(kLoopZone));
  const std::string looper = storeSettings("looper.kmod");

  sampler().loadModuleSettings(plain);
  finish();
  finish();
  EXPECT_THAT(zoneNames(), ElementsAre("Z1"));
  EXPECT_EQ(zone(0).out<KVMenuButton>("buffNumMenu").numItems(), 1);
  EXPECT_TRUE(zone(0).has("playBtn"));
  EXPECT_THAT(drawn(waveOf(0)), testing::Each(WaveCache::Extremes{}));
  // The two labels are joined because the text must be in one of them and the other must be empty.
  EXPECT_EQ(waveOf(0).labelAt(Wave::UpperLeft) + waveOf(0).labelAt(Wave::UpperRight), "Blank Buffer");
  // Leaves a step in the undo history just before the next load. The undo at the end must not cost
  // the three loaded zones.
  click(zone(0), "muteBtn");

  sampler().loadModuleSettings(looper);
  finish();
  finish();
  EXPECT_THAT(zoneNames(), ElementsAre("Z1", "Z2", "Z3"));
  EXPECT_EQ(zone(0).out<KVMenuButton>("buffNumMenu").selectedItemTitle(), "B2");
  EXPECT_TRUE(zone(0).has("recBtn"));
  EXPECT_THAT(drawn(waveOf(0)), testing::Contains(WaveCache::Extremes{-0.5f, 0.5f}));
  hand.key(session().window(), "Ctrl+Z");
  EXPECT_EQ(sampler().numZones(), 3);
}

// Gives a buffer slices, a looper history and a disabled button, then loads settings stored
// earlier. What belonged to the replaced buffer must not linger.
TEST_F(SamplerEditor, SlowKeepsNothingOfABufferThatLoadedSettingsReplace) {
  start();
  drop(0, {squareFile()});
  click(buffer(0), "sliceModeBtn");
  choose(buffer(0), "sliceModeMenuBtn", "Grid");
  choose(buffer(0), "numSlicesMenuBtn", "4");
  // Of the grid at 0, 25, 50 and 75, the click at 60 % picks the slice that starts at 50.
  // Backspace removes it, which leaves 0, 25 and 75.
  hand.click(waveOf(0), at(waveOf(0), 60));
  hand.key(session().window(), "Backspace");
  click(buffer(0), "sliceBtn");
  const std::string sliced = storeSettings("sliced.kmod");

  drop(0, {soundFile("other.wav", std::vector<float>(20000, 0.3f), kSampleRate)});
  click(buffer(0), "hideSlicePrefsBtn");
  makeLooper(0);
  // The first press starts a recording and the second ends it.
  for (int press = 0; press < 2; ++press) {
    click(buffer(0), "recBtn");
    run(0.4);
  }
  for (const int backwards : {0, 1}) set(kRecTapDirection, 0, backwards);
  click(buffer(0), "sliceModeBtn");
  // Makes sure that there is something to be cleared, because otherwise the checks after the load
  // would prove nothing.
  ASSERT_NE(waveOf(0).labelAt(Wave::UpperCenter), "");
  ASSERT_FALSE(buffer(0).out<KVButton>("multiplyBtn").enabled());

  sampler().loadModuleSettings(sliced);
  finish();
  finish();
  EXPECT_EQ(waveOf(0).labelAt(Wave::UpperCenter), "");
  EXPECT_TRUE(buffer(0).out<KVButton>("multiplyBtn").enabled());
  ASSERT_TRUE(buffer(0).slices());
  // The stored slices are back, and the slice button is hidden since they had been made into zones
  // before the export.
  EXPECT_THAT(buffer(0).slices()->starts(), ElementsAre(0, 25, 75));
  EXPECT_TRUE(buffer(0).find("sliceBtn")->hidden());
}

TEST_F(SamplerEditor, SlowLeavesOtherZonesAndHandSetSlicesAlone) {
  start();
  click(sampler(), "addBufferBtn");
  drop(1, {squareFile()});
  // These gestures are made on the second buffer while the current zone plays the first, so they
  // must not reach that zone.
  drag(waveOf(1), at(waveOf(1), 25), {100, 0}, ui::Shift);
  drag(waveOf(1), at(waveOf(1), 25), {100, 0});
  hand.chooseInContextualMenu(waveOf(1), "Set Bounds For Curr Zone");
  finish();
  EXPECT_EQ(engine(kScrub) + engine(kSampleStart), 0) << "the current zone plays another buffer";

  click(buffer(1), "sliceModeBtn");
  // A slice set by hand must outlive a repeat of the buffer's values, which could otherwise look
  // like a new file that needs slicing afresh.
  hand.doubleClick(waveOf(1), at(waveOf(1), 80));
  const std::vector<float> handSet = buffer(1).slices()->starts();
  buffer(1).askForValues();  // its name is told again
  finish();
  EXPECT_EQ(buffer(1).slices()->starts(), handSet);

  click(buffer(1), "sliceBtn");
  // Zone 1 was made from the first slice, so choosing it marks slice 0. Zone 0 plays another
  // buffer, for which -1 means that no slice is marked.
  click(zone(1), "nameLbl");
  EXPECT_EQ(waveOf(1).selectedSlice(), 0);
  click(zone(0), "nameLbl");
  EXPECT_EQ(waveOf(1).selectedSlice(), -1);
  choose(buffer(1), "actionMenu", "Buffer Settings");
  choose(buffer(1), "noteAssignModeMenuBtn", "Major Scale");
  // New note assignments make the zones out of date, so slicing is offered again.
  EXPECT_FALSE(buffer(1).find("sliceBtn")->hidden());
}

// Sets options that have no sound of their own and checks that menus and panels show them after a
// reload.
TEST_F(SamplerEditor, SlowShowsItsSettingsAfterReopening) {
  start();
  for (const unsigned id : {kStartOnLastEnd, kResetOnNewLoop, kPlayOnRecStop, kShowZoneEditor}) set(id, 0, 1);
  set(kGlobalParamType, 0, 3);
  set(kGlobalParam, 0, 2);
  saveAndReopen();
  EXPECT_EQ(sampler().out<KVMultiButton>("globalParamsMBtn").intValue(), 2);
  for (const char* outlet : {"playStartOnEndMenuBtn", "resetOnNewLoopMenuBtn", "playOnRecStopMenuBtn"})
    EXPECT_EQ(zone(0).out<KVMenuButton>(outlet).selectedItemTag(), 1) << outlet;
  EXPECT_FALSE(zone(0).find("sampleView")->hidden());
}

// Needs no running program: the marker facets are applied straight to a view, and each of the
// three must find its parameter's tag under its own index.
TEST(MarkerWaveformRow, GivesEachMarkerItsTag) {
  const auto view = ui::make<KVAudioWaveform2>();
  for (const Facet& marker : waveform2<1, 2, 3>("wave").facets) marker.setTag(*view, int(marker.paramId));
  EXPECT_THAT((std::array{view->getTagAtIndex(1), view->getTagAtIndex(2), view->getTagAtIndex(3)}),
              ElementsAre(1, 2, 3));
}

// Switches between the major modes, including a refused switch, and checks which groups of
// controls a buffer shows in each case.
TEST_F(SamplerEditor, SlowSwitchesItsMajorMode) {
  start();
  const auto switchTo = [this](const std::string& mode) {
    return answering("Ok", [&] { choose(sampler(), "globalPrefsMenuBtn", "Switch to " + mode + " Mode"); });
  };
  switchTo("Custom");
  // Refused while the buffer is not set up as a looper. The mode stays as it was and the next
  // switch starts from there.
  EXPECT_THAT(switchTo("Looper"), HasSubstr("Error: Major Mode Switch"));
  switchTo("Sampler");
  EXPECT_EQ(engine(kAllocMultBuffer), 0);
  EXPECT_FALSE(buffer(0).find("recGroup")->hidden());
  EXPECT_TRUE(buffer(0).find("looperGroup")->hidden());
  savePicture("sampler-mode");
  switchTo("Custom");
  makeLooper(0);
  EXPECT_EQ(engine(kAllocMultBuffer), 1);
  click(buffer(0), "sliceModeBtn");
  set(kRecEnable, 0, 1);
  // The looper setting decides here: even with recording enabled the plain recording group stays
  // hidden.
  EXPECT_TRUE(buffer(0).find("recGroup")->hidden());
  saveAndReopen();
  EXPECT_EQ(sampler().majorMode(), kCustomMajorMode);
  EXPECT_TRUE(buffer(0).slicePrefsVisible());
}

TEST_F(SamplerEditor, HasItsDialogs) {
  start();
  // At 90 beats a minute, 16 beats last 16 * 60 / 90 = 10.67 s, the length that the new buffer's
  // dialog has to offer.
  session().transportCtlr().setParam(90.f, quarlo_module::GrooveClock::kTempo);
  finish();
  // Must be called before the action that opens the dialog. The action and picture name are copied
  // into the handler because it runs after this has returned.
  const auto inDialog = [this](const std::string& picture, std::function<void(ui::View&)> act) {
    hand.inNextDialog([=, this](ui::Window& window) {
      act(*window.contentView());
      savePicture(window, picture);
      hand.pressButton(window, "OK");
    });
  };
  inDialog("sampler-new-buffer", [](ui::View& dialog) {
    EXPECT_THAT(ui::RecordCanvas::of(dialog).texts(), testing::IsSupersetOf({"16.00", "10.67"}));
  });
  choose(buffer(0), "actionMenu", "New Audio Buffer");
  finish();
  EXPECT_NEAR(double(audioOf(0).size()) / kSampleRate, 10.67, 0.1);

  inDialog("sampler-item", [](ui::View& dialog) {
    firstIn<ui::TextField>(dialog, [](auto& field) { return field.text() == "Z1"; })->setText("Kick");
    allIn<ui::ColorWell>(dialog).at(0)->setColor({0, 1, 0});
  });
  hand.doubleClick(inSight(zone(0), "nameLbl"));
  inDialog("sampler-preferences", [](ui::View& dialog) { allIn<KVMenuButton>(dialog).at(0)->selectItemWithTag(1024); });
  choose(sampler(), "globalPrefsMenuBtn", "Velmora Preferences");
  EXPECT_EQ(program->settings().number("maxTmpDirAudioSamplesMB"), 1024);
  EXPECT_EQ(program->settings().number("saveBuffersOnSaveProject"), 1);
  saveAndReopen();
  EXPECT_EQ(zone(0).name(), "Kick");
  EXPECT_EQ(zone(0).color(), (ui::Color{0, 1, 0}));
}

// Gives the editor input that it must withstand: a reversed zoom range, files without sound, a
// folder, too many files, and a view too narrow to draw in.
TEST_F(SamplerEditor, StandsBadDropsAndRanges) {
  start();
  set(kZoomStart, 0, 80.f);
  set(kZoomEnd, 0, 20.f);
  EXPECT_THAT(drawn(waveOf(0)), testing::Each(WaveCache::Extremes{}));
  click(sampler(), "addBufferBtn");
  std::ofstream(folder / "notes.txt") << "no sound";
  const size_t frames = audioOf(1).size();
  // Neither a text file nor a folder may change the buffer's length or its label.
  for (const std::string& path : {folder / "notes.txt", folder.path()}) drop(1, {path});
  EXPECT_EQ(audioOf(1).size(), frames);
  EXPECT_EQ(waveOf(1).labelAt(Wave::UpperLeft), "Blank Buffer");

  // More files than there can be zones. Any dialog on the way gets its first answer, and
  // afterwards editor and module must agree on the number of zones.
  const std::vector<std::string> forty(40, soundFile("short.wav", std::vector<float>(500, 0.3f), kSampleRate));
  const auto answers = hand.answerByChance([](size_t) { return 0; });
  drop(0, forty, Wave::ReplaceWithZones);
  run(0.5);
  EXPECT_EQ(sampler().numZones(), int(module().numZones()));
  EXPECT_EQ(sampler().zoneListView().numberOfListItems(), int(kMaxZones));
  // Eight pixels leave no room for columns, and the drawing must come out empty.
  waveOf(0).setFrameSize({8, 90});
  EXPECT_TRUE(drawn(waveOf(0)).empty());
  savePicture("sampler-full");
}

TEST_F(SamplerEditor, ShowsWhatAPedalChoosesAndDoesNotSendItBack) {
  start();
  for (int i = 0; i < 2; ++i) click(sampler(), "addBufferBtn");
  const auto nextBuffer = [this] {
    // A press and its release. The passes that follow move the engine on without the longer wait
    // of finish().
    for (const int value : {1, 0}) sampler().setParam(value, kNextBuffer);
    program->finishPass();
    for (int pass = 0; pass < 4; ++pass) device->run(kFrames);
  };
  nextBuffer();
  // The editor hears of the first step before the second is made. Were it to send that choice
  // back, the module would return to buffer 1 and not stay at 2.
  program->handleDomainEvents();
  nextBuffer();
  finish();
  EXPECT_EQ(module().currentBuffer(), 2);
  EXPECT_EQ(sampler().currentBufferIndex(), 2);

  set(kNextZone, 0, 1);  // which plays the first buffer
  EXPECT_EQ(module().currentBuffer(), 2);
  EXPECT_EQ(sampler().currentBufferIndex(), 2) << "the row that is lit is the one that the pedal records into";
  // A click in the editor is the user's own choice, so this one must reach the module.
  click(buffer(0), "nameLbl");
  EXPECT_EQ(module().currentBuffer(), 0);
}

TEST_F(SamplerEditor, SlowKitGrowsFoldsAndDeletesItsParts) {
  start(kSampleKit);
  // In the kit a zone and its buffer form one part, so adding buffers adds zones too.
  for (int i = 0; i < 2; ++i) click(sampler(), "addBufferBtn");
  finish();
  ASSERT_THAT(zoneNames(), ElementsAre("Part 1", "Part 2", "Part 3"));
  const std::string file = squareFile();
  // Even when asked to make zones, a drop on a part replaces its sound and the number of parts
  // stays at three.
  for (int part = 0; part < 2; ++part) drop(part, {file}, Wave::ReplaceWithZones);
  EXPECT_EQ(sampler().numZones(), 3);
  EXPECT_EQ(sampler().bodyView()->frame().h, 440);
  for (int tab = 5; tab >= 0; --tab) {
    clickSegment(zone(0), "synthPanelTabs", tab);
    savePicture("kit-tab" + std::to_string(tab));
  }
  click(sampler(), "collapseAllBuffersBtn");
  EXPECT_EQ(sampler().bodyView()->frame().h, 152);
  savePicture("kit-folded");
  click(zone(2), "minimizeBtn");
  // Two folded parts of 34, the open one of 145 and a margin of 5 make 218.
  EXPECT_EQ(sampler().bodyView()->frame().h, 34 + 34 + 145 + 5);
  savePicture("kit-one-open");

  click(zone(0), "nameLbl");
  answering("Cancel", [&] { click(sampler(), "deleteBufferBtn"); });
  EXPECT_EQ(sampler().numZones(), 3);
  // The cancelled attempt left three parts. This one removes Part 1, and since the list moves up,
  // zone 0 is then Part 2, which goes next.
  EXPECT_THAT(answering("OK", [&] { click(sampler(), "deleteBufferBtn"); }), HasSubstr("Delete Part \"Part 1\"?"));
  answering("OK", [&] { choose(zone(0), "skActionMenu", "Delete Part"); });
  ASSERT_THAT(zoneNames(), ElementsAre("Part 3"));
  // One zone and one buffer remain, so both halves of a part were deleted. The last part cannot be
  // removed.
  EXPECT_EQ(module().numZones() + module().numBuffers(), 2u);
  EXPECT_THAT(answering("Ok", [&] { choose(zone(0), "skActionMenu", "Delete Part"); }), HasSubstr("last Buffer"));

  drop(0, {file});
  EXPECT_EQ(audioOf(0).size(), 192000u);
  drag(waveOf(0), at(waveOf(0), 0), at(waveOf(0), 25) - at(waveOf(0), 0));
  EXPECT_NEAR(engine(kSampleStart), 25, 0.4);
  // A part's panel holds controls of both kinds, so both are swept, each at index 0.
  expectControlsReach(zone(0), 0, 0);
}

// A child at the sampler, while a foot chooses buffers and records.
class RestlessAtTheSampler : protected StoredSetup,
                             public SamplerStudio,
                             public testing::WithParamInterface<const char*> {};

// Makes 300 random gestures while MIDI messages choose buffers and record, then checks that panels
// and module agree in number and in values.
TEST_P(RestlessAtTheSampler, SlowLeavesOnePanelForEachRecordThatShowsItsValues) {
  start(GetParam());
  click(sampler(), "addBufferBtn");
  drop(0, {squareFile()});
  const auto nextPedal = [this] {
    for (const int value : {127, 0}) play({0xB0, kKnob, uint8_t(value)});
  };
  const auto recordPedal = [this] { play({0x90, kKey, 127}); };
  // Puts a parameter into learn mode; the next MIDI message is then bound to it. The matching
  // pedal call therefore has to follow directly.
  const auto learn = [this](unsigned id) {
    sampler().sendCommand(quarlo_event::PropertyCommand::newLearnCmd(sampler().mm(), quarlo_event::kMidiLearnForParam,
                                                                     sampler().eid(), sampler().moduleEid(), id));
    finish();
  };
  // The kit runs without pedals, so this preparation and the pedal steps in the loop are left out
  // for it.
  if (!sampler().isSampleKit()) {
    makeLooper(1);
    learn(kNextBuffer);
    nextPedal();
    learn(kCurrBufferRec);
    recordPedal();
    // With two buffers, at most two presses bring the looper to the front. The record pedal must
    // then change its state, or the pedal steps below would test nothing.
    for (int tries = 0; tries < 2 && module().currentBuffer() != 1; ++tries) nextPedal();
    const float recording = engine(kRecOn, 1);
    recordPedal();
    ASSERT_NE(engine(kRecOn, 1), recording);
  }
  // A fixed seed repeats the same choices on each run.
  std::mt19937 lots(7);
  // Yields 0 for an empty range, where a plain remainder would divide by zero.
  const auto upTo = [&](size_t count) { return lots() % std::max<size_t>(count, 1); };
  const auto answers = hand.answerByChance(upTo);
  for (int step = 0; step < 300; ++step) {
    // Collected anew at each step, since the gesture before may have added, removed or hidden
    // panels. Only tagged views that can be seen are kept.
    auto views = allIn<KVView>(*sampler().bodyView());
    std::erase_if(views,
                  [](KVView* view) { return !view->tag() || view->hiddenOrInHidden() || view->visibleRect().empty(); });
    // Holds a reference, because the press itself may delete the panel to which the view belongs.
    const auto view = views[upTo(views.size())]->ref<KVView>();
    const ui::Rect seen = view->visibleRect();
    const ui::Point place{seen.x + double(upTo(size_t(seen.w))), seen.y + double(upTo(size_t(seen.h)))};
    // The array names two of its six entries and the rest are zero, so on average one press in
    // three carries a modifier.
    hand.press(*view, place, std::array<uint32_t, 6>{ui::Shift, ui::Option}[upTo(6)]);
    // Moves by -100 to 99 in both directions, unless the press has removed the view from its
    // window or it is a label or clip well, whose drag would start something else.
    if (view->window() && !dynamic_cast<KVLabel*>(view.get()) && !dynamic_cast<KVMidiClipWell*>(view.get()))
      hand.moveTo(*view, place + ui::Point{double(upTo(200)) - 100, double(upTo(200)) - 100});
    hand.release();
    // Steps 0, 14, 28 and so on press the record pedal, and 7, 21, 35 the one for the next buffer.
    if (step % 7 == 0 && !sampler().isSampleKit()) step % 2 ? nextPedal() : recordPedal();
  }
  run(1);
  ASSERT_EQ(sampler().numZones(), int(module().numZones()));
  ASSERT_EQ(sampler().numBuffers(), int(module().numBuffers()));
  EXPECT_EQ(sampler().currentBufferIndex(), module().currentBuffer());
  const auto expectAgreement = [this](KCSamplerPanelCtlr& panel, bool (*isOwn)(unsigned), int index) {
    // Compares the value that a panel last heard with the engine's. isOwn limits this to the
    // parameters of the panel's kind.
    for (const auto& [tag, binding] : panel.bindings())
      if (const unsigned id = as<const quarlo_model::ParamBinding>(*binding).getParamId();
          isOwn(id) && id != kRecLocation && id != kScrub)
        EXPECT_EQ(panel.knownValue(id, index).asFloat(), engine(id, index)) << id << " of " << index;
  };
  for (int i = 0; i < sampler().numZones(); ++i) expectAgreement(zone(i), isZoneParam, i);
  for (int i = 0; i < sampler().numBuffers(); ++i) expectAgreement(buffer(i), isBufferParam, i);
}

// Skipping the first five characters names the two runs LiveSampler and SampleKit.
INSTANTIATE_TEST_SUITE_P(Both, RestlessAtTheSampler, testing::Values("Qz05_LiveSampler", "Qz05_SampleKit"),
                         [](const auto& info) { return std::string(info.param + 5); });

}  // namespace
