// Each page of the live sampler, from a pad to a value and back.
#include "model/modules/samplers/live/multi_sampler.h"
#include "model/runtime/primitive/param_value_groups.h"
#include "support/grid_fixture.h"

namespace quarlo_module {
namespace {

// Drives the live sampler through its pad pages and compares parameters with the colours shown.
// The constructor loads the module and gives it a blank buffer; commands, zone changes and direct
// parameter writes then set up a case, and taps on the pads change it. Commands travel as messages
// to the engine and need a wait before their result can be read. Positions are percentages, spread
// over the pads of a page in reading order.
class SamplerPages : public GridFixture, protected SamplerIds {
 protected:
  // The values are the scene button numbers. The first two buttons each serve two pages, and a
  // repeated press swaps them.
  enum Scene { kBoundsOrFocus, kPlayOrSelect, kFilter, kPlayback };
  static constexpr const char* kDark = "........ ........ ........ ........ ........ ........ ........ ........";

  SamplerPages() : sampler(as<MultiSampler>(edit("Qz05_LiveSampler"))) {
    command(kMakeBlankBuffer, [](MemoryManager* mm) { return Float::newFloat(mm, 5); });
  }
  // The argument is a function because the object has to be made with the memory manager that send
  // provides.
  void command(unsigned type, const std::function<Object*(MemoryManager*)>& arg) {
    send([&](MemoryManager* mm) {
      return quarlo_event::StandardCommand::newStandardCmd(mm, ui(), sampler.getEntityId(), type, arg(mm),
                                                           Integer::newInteger(mm, 0));
    });
    wait(70);
  }
  void command(unsigned type, int index) {
    command(type, [=](MemoryManager* mm) { return Integer::newInteger(mm, index); });
  }
  void addZone(int type = kFreeZone) {
    command(kAddZone, [=](MemoryManager* mm) { return quarlo_model::ParamValueTriple::newPair(mm, 0.f, 100.f, type); });
  }
  void makeCurrent(int zone) {
    inEngine([&] { sampler.setCurrentZone(zone); });
    wait(70);
  }
  float get(unsigned id, unsigned zone = 0) { return sampler.getFloatParamById(id, zone); }

  MultiSampler& sampler;
};

TEST_F(SamplerPages, SceneButtonsRememberTheirPage) {
  // Button 0 shows R, and shows R again after a visit to button 2; only a second press in a row
  // turns it to G. Button 5 has one page, so pressing it twice changes nothing.
  const std::pair<int, const char*> presses[] = {{0, "R......."}, {2, "..G....."}, {0, "R......."}, {0, "G......."},
                                                 {1, ".G......"}, {1, ".R......"}, {0, "G......."}, {1, ".R......"},
                                                 {5, ".....G.."}, {5, ".....G.."}};
  for (const auto& [scene, lights] : presses) {
    pads->scene(scene);
    EXPECT_EQ(pads->scenes(), lights);
  }
  pads->tap(0, 0);
  EXPECT_EQ(pads->picture(), kDark);
}

TEST_F(SamplerPages, Bounds) {
  set(sampler, kSampleStart, 0, 50.f);
  EXPECT_EQ(pads->picture(), "gggggggg gggggggg Aggggggg gggggggg rrArrrrr rrrrrrrr rrrrrrrr ........");
  // The top four rows are 32 steps of the sample: pad 8 is 8/32, or 25 percent.
  pads->tap(1, 0);
  pads->tap(5, 0);
  EXPECT_EQ(pads->picture(), "gggggggg Aggggggg gggggggg gggggggg rrrrrrrr Arrrrrrr rrrrrrrr ........");
  EXPECT_EQ(get(kSampleStart), 25);
  EXPECT_EQ(get(kLoopLengthNote), 24);
  const float length = get(kLoopLength);
  pads->tap(6, 0);
  // From 24 to -24 is 48 semitones, four octaves, so the loop gets 2^4 = 16 times as long.
  EXPECT_EQ(get(kLoopLengthNote), -24);
  EXPECT_NEAR(get(kLoopLength) / length, 16, 0.01) << "four octaves lower";

  set(sampler, kBoundsMode, 0, kFreeBounds);
  pads->tap(4, 0);
  EXPECT_EQ(get(kLoopLengthNote), -24);
  // A start outside the zoom, or right at its end, lights no pad. 62.5 is halfway from 50 to 75,
  // pad 16, found at 18 because the string has a space after each row. The empty zoom 30 to 30
  // counts as the whole sample: 25 percent is pad 8, found at 9.
  const struct {
    float zoomStart, zoomEnd, start;
    size_t pad;  // in the picture
  } views[] = {{50, 75, 25, std::string::npos}, {0, 100, 100, std::string::npos}, {50, 75, 62.5f, 18}, {30, 30, 25, 9}};
  for (const auto& view : views) {
    set(sampler, kZoneZoomStart, 0, view.zoomStart);
    set(sampler, kZoneZoomEnd, 0, view.zoomEnd);
    set(sampler, kSampleStart, 0, view.start);
    EXPECT_EQ(pads->picture().find('A'), view.pad) << &view - views;
  }
}

TEST_F(SamplerPages, LengthsInPartsOfTheZoom) {
  quarlo_model::GridSurface* grid = app->getEngine().getRemotes().get(0)->asGrid();
  set(sampler, kSampleStart, 0, 75.f);
  // A pad is worth 100/24 percent in mode 7, 100/48 in mode 6 and 100/96 in mode 5. The third pad
  // in mode 7 thus gives 12.5. The last one would give 100, but a start at 75 leaves only 25,
  // which is six pads.
  const struct {
    int mode;
    music::GridPad pad;
    float length;
    const char* shown;
  } cases[] = {{7, {4, 2}, 12.5f, "rrArrr.................."},
               {7, {6, 7}, 25, "rrrrrA.................."},
               {6, {4, 5}, 12.5f, "rrrrrArrrrrr............"},
               {5, {5, 3}, 12.5f, "rrrrrrrrrrrArrrrrrrrrrrr"}};
  for (const auto& c : cases) {
    set(sampler, kGridLengthMode, 0, c.mode);
    auto colors = music::filledWith<music::GridColors>(music::kPadOff);
    inEngine([&] {
      sampler.gr_HandleGridButton_LenModeSubDiv1(grid, c.pad);
      sampler.gr_UpdateFullGrid_LenModeSubDiv(grid, colors);
    });
    std::string shown;
    // Skips the four rows of start positions; the next 24 colours are the three rows of lengths.
    for (const unsigned color : std::span(colors).subspan(32, 24))
      shown += color == music::kAmberFull ? 'A' : color == music::kRedLow ? 'r' : '.';
    EXPECT_NEAR(get(kLoopLength), c.length, 1e-4) << &c - cases;
    EXPECT_EQ(shown, c.shown) << &c - cases;
  }
}

TEST_F(SamplerPages, Focus) {
  pads->scene(kBoundsOrFocus);
  EXPECT_EQ(pads->picture(), "aaaaaaaa aaaaaaaa aaaaaaaa aaaaaaaa aaaaaaaa aaaaaaaa aaaaaaaa aaaaaaaa");
  const auto values = [&] {
    return std::vector{get(kZoneZoomStart), get(kZoneZoomEnd), get(kSampleStart), get(kLoopLength)};
  };
  // All 64 pads span the sample here, so pad 16 is 25 percent. The window was 100 wide and is cut
  // off at the end of the sample.
  pads->press(2, 0);
  EXPECT_EQ(values(), (std::vector<float>{25, 100, 25, 75}));
  // A second pad while the first is held sets the other end: pad 40 is 62.5. Start and loop length
  // stay as they were.
  pads->tap(5, 0);
  pads->release(2, 0);
  EXPECT_EQ(values(), (std::vector<float>{25, 62.5, 25, 75}));
  EXPECT_EQ(pads->picture(), "........ ........ aaaaaaaa aaaaaaaa aaaaaaaa a....... ........ ........");

  // The first press moves the window, 37.5 wide, to 50 and sets start and length with it. The
  // second pad, at 37.5, becomes the lower end, so the two ends are put in order.
  pads->press(4, 0);  // from right to left
  pads->tap(3, 0);
  pads->release(4, 0);
  EXPECT_EQ(values(), (std::vector<float>{37.5, 50, 50, 37.5}));
  // A lone tap keeps the width of the window: 50 - 37.5 = 12.5, now from 0.
  pads->tap(0, 0);
  EXPECT_EQ(values(), (std::vector<float>{0, 12.5, 0, 12.5}));
}

TEST_F(SamplerPages, LoopsAndSlicesShowTheirLetter) {
  addZone(kLoopZone);
  addZone(kSliceZone);
  makeCurrent(1);
  // On a loop zone the pads show a letter instead of positions, and a tap leaves the start at 0.
  pads->tap(1, 0);
  EXPECT_EQ(pads->picture(), "........ ........ ...a.... ...a.... ...a.... ...aaa.. ........ ........");
  EXPECT_EQ(get(kSampleStart, 1), 0);
  pads->scene(kBoundsOrFocus);
  makeCurrent(2);
  EXPECT_EQ(pads->picture(), "........ ...ggg.. ...g.... ...ggg.. .....g.. ...ggg.. ........ ........");
}

TEST_F(SamplerPages, PlayAndSelect) {
  pads->scene(kPlayOrSelect);
  addZone();
  addZone();
  // Zone 1 keeps its latch, so a tap leaves it playing, while zones 0 and 2 sound only as long as
  // their pad is held.
  for (unsigned zone : {0, 2}) set(sampler, kLatch, zone, 0);
  pads->tap(0, 1);
  pads->tap(0, 3);
  pads->press(0, 0);
  wait(70);
  EXPECT_EQ(pads->row(0), "GGg.....");
  pads->release(0, 0);
  EXPECT_EQ(sampler.currentZone(), 1);
  pads->tap(0, 1);
  EXPECT_EQ(pads->row(0), "ggg.....");

  pads->press(0, 2);
  EXPECT_EQ(get(SamplerIds::kPlay, 2), 1);
  pads->scene(kPlayOrSelect);
  EXPECT_EQ(get(SamplerIds::kPlay, 2), 0) << "leaving the page lets go";
  pads->release(0, 2);
  EXPECT_EQ(pads->row(0), "aaR.....");
  pads->tap(0, 0);
  // No zone lies under this pad, so the selection stays on zone 0.
  pads->tap(7, 7);
  EXPECT_EQ(pads->row(0), "Raa.....");
  for (const char* row : {"Ra......", "R.......", "........"}) {
    command(kDeleteZone, 0);
    EXPECT_EQ(pads->row(0), row);
  }
  for (int scene : {kBoundsOrFocus, kBoundsOrFocus, kFilter, kPlayback}) {  // without any zone
    pads->scene(scene);
    pads->tap(2, 0);
  }
  EXPECT_EQ(pads->row(3), "....R...");
}

TEST_F(SamplerPages, Filter) {
  pads->scene(kFilter);
  EXPECT_EQ(pads->picture(), "Gggg.... aaaaaaaa aaaaaaaR Yrrrrrrr ........ ........ Yggggggg gggggggg");
  // The taps at row 0, column 4 and row 4, column 0 hit dark pads and must change nothing.
  // Crossfade has 16 pads over two rows: the fourth gives 3/15 = 0.2.
  for (const auto& [row, column] : {std::pair(0, 2), {0, 4}, {1, 5}, {3, 7}, {4, 0}, {6, 3}}) pads->tap(row, column);
  EXPECT_EQ(pads->picture(), "ggYg.... aaaaaRaa aaaaaaaa rrrrrrrY ........ ........ gggYgggg gggggggg");
  EXPECT_EQ((std::vector{get(kFilterMode), get(kFilterCutoff), get(kFilterResonance), get(kCrossFade)}),
            (std::vector<float>{2, 49, 1, 0.2f}));
  set(sampler, kFilterCutoff, 0, 0.f);  // as a pedal may
  EXPECT_EQ(pads->row(1), "Raaaaaaa");
}

TEST_F(SamplerPages, Playback) {
  pads->scene(kPlayback);
  command(kAddBuffer, 0);
  EXPECT_EQ(pads->picture(), "Rr...... ........ gARr.... ....R... .gg.ggg. Raaaaaaa .gg.ggg. aaaaaaaa");
  // The lower rows are two octaves of keys: row 7 starts at -12, row 5 at 0. The dark pad at row
  // 4, column 3 leaves the 12 from the tap before. In the same way column 2 of row 0 has no buffer
  // behind it and changes nothing.
  const struct {
    int row, column;
    unsigned id;
    float value;
  } taps[] = {{7, 0, kIntervalOffset, -12}, {5, 7, kIntervalOffset, 12}, {4, 3, kIntervalOffset, 12},
              {6, 1, kIntervalOffset, -11}, {3, 0, kOctaveOffset, -4},   {2, 1, kDirection, 1},
              {2, 2, kLoopMode, 0},         {2, 3, kPalindrome, 1},      {0, 2, kZoneBuffer, 0},
              {0, 1, kZoneBuffer, 1}};
  for (const auto& tap : taps) {
    // With -11 still set, four octaves down would make -48 - 11 = -59; the key at +1 brings it to
    // -47.
    if (tap.id == kOctaveOffset) pads->tap(4, 1);  // the sum must stay within four octaves
    pads->tap(tap.row, tap.column);
    EXPECT_EQ(get(tap.id), tap.value) << &tap - taps;
  }
  EXPECT_EQ(pads->picture(), "rR...... ........ garR.... R....... .Rg.ggg. aaaaaaaa .gg.ggg. aaaaaaaa");
  // Twenty buffers by now, but only the 16 pads of rows 0 and 1 show them; row 2 must keep its own
  // colours.
  for (int i = 0; i < 18; ++i) command(kAddBuffer, 0);
  EXPECT_EQ(pads->row(1) + pads->row(2), "rrrrrrrrgarR....");
}

TEST_F(SamplerPages, AKitHasNone) {
  addModule("Qz05_SampleKit");
  pads->button(PadDevice::Nav);
  EXPECT_EQ(pads->column(0), "a.......");
}

}  // namespace
}  // namespace quarlo_module
