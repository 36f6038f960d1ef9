/*
 * Checks the fixed names, numbers and fallbacks that the skin's lookups must give: colours, fonts,
 * menu tags, meter places, icon paths and styles. Most tests ask a single question per line and
 * share nothing between lines. The style test is different: it builds up one table step by step,
 * so its expectations hold only in the order written.
 */
#include "views/kv_view_manager.h"

#include <gmock/gmock.h>

#include "support/record_canvas.h"

using ui::Color;

namespace {

TEST(Palette, NamesColoursAndShowsWrongNamesInRed) {
  EXPECT_EQ(numPaletteColors(), 91);
  // An unknown name gives pure red instead of an error, so a misspelt colour shows on screen.
  EXPECT_EQ(paletteColor("no such colour"), (Color{1, 0, 0}));
  EXPECT_EQ(paletteColor("DarkTextColor"), paletteColor("Gray1Clr"));
  EXPECT_NEAR(paletteColor("k4NavBg").brightness(), 0.18, 1e-6);
  EXPECT_GT(tripletGutterColor(59).r, tripletGutterColor(60).r);
  EXPECT_EQ(tripletGutterColor(60), tripletGutterColor(61));
  EXPECT_EQ(quartalGutterColor(3), quartalGutterColor(8));
}

TEST(Fonts, FallBackToTheStandardFont) {
  EXPECT_EQ(numNamedFonts(), 28);
  // Comparing addresses demands the very same font object, not merely an equal one.
  EXPECT_EQ(&namedFont("no such font"), &namedFont("KStandardFont"));
}

TEST(StandardMenus, CarryTheTagsThatControllersRead) {
  struct Case {
    const char* key;
    int index;
    const char* title;
    int tag;
  };
  // Tags need not follow the index: "1,16" stands at 7 but carries 3, and the last two
  // DelayLengthUnit entries carry each other's index.
  const Case cases[] = {{"ClockDiv", 18, "4 x W", 18},
                        {"HardSync", 32, "32 Bts", 32},
                        {"SeqLen", 0, "Auto", 0},
                        {"SeqLen", 1, "1 Step", 1},
                        {"SeqLen", 2, "2 Steps", 2},
                        {"SeqScale", 7, "1,16", 3},
                        {"SeqScale", 11, "Custom", 999},
                        {"M24to24", 0, "+24", 24},
                        {"M24to24", 48, "-24", -24},
                        {"pitchOct", 0, "8", 10},
                        {"pitchOct", 10, "-2", 0},
                        {"EvolvePeriod", 9, "Every Bar", 100},
                        {"EvolvePeriod", 24, "Every 16 Bars", 115},
                        {"DelayLengthUnit", 19, "Milliseconds", 20},
                        {"DelayLengthUnit", 20, "TenthMillis", 19},
                        {"PlayLoop", 32, "inf", -1},
                        {"ChannelOmni", 0, "Omni", -1},
                        {"ChannelOmni", 16, "16", 15},
                        {"MultiSampInMenu", 8, "Out 1", 8},
                        {"ModDetailMenu", 4, "--", 6},
                        {"GrvRangeMode", 0, " [0, 1]", 0},
                        {"1to8i", 7, "8", 7}};
  for (const Case& c : cases) {
    const auto menu = KVViewManager::instance().getMenu(c.key);
    // ASSERT leaves the whole test at the first missing menu or item, before the lines below would
    // dereference null.
    ASSERT_TRUE(menu && menu->itemAtIndex(c.index)) << c.key;
    EXPECT_EQ(menu->itemAtIndex(c.index)->title(), c.title) << c.key;
    EXPECT_EQ(menu->tagAtIndex(c.index), c.tag) << c.key;
  }
  EXPECT_EQ(KVViewManager::instance().getMenu("EvolveAction"), nullptr);
}

TEST(MeterScale, TurnsDecibelsIntoPlaces) {
  // Both ends are clamped: -80 and -100 give 0, and 3 gives 1 just as -0.1 does.
  const std::pair<float, float> cases[] = {{-100, 0},     {-80, 0},      {-60, 0.0301f}, {-40, 0.1001f}, {-20, 0.3188f},
                                           {-6, 0.7155f}, {-1, 0.9549f}, {-0.1f, 1},     {3, 1}};
  for (const auto& [level, place] : cases) EXPECT_NEAR(meterValueAt(level), place, 5e-5) << level;
  // NaN compares false with every number, so it needs a check of its own.
  EXPECT_EQ(meterValueAt(std::nanf("")), 0);
}

TEST(VectorIcons, StandWhereTheyAreAsked) {
  ui::RecordCanvas canvas;
  drawIcon(canvas, Icon::RightArrow, {20, 5});
  drawIcon(canvas, Icon::PowerOff, {0, 0}, Color{1, 0, 0});
  // No picture belongs to number 12, so three requests leave two recorded calls.
  drawIcon(canvas, Icon(12), {0, 0});
  ASSERT_EQ(canvas.calls.size(), 2u);
  // The origin {20, 5} is added to the path's own point {11, 8}, which gives {31, 13}.
  EXPECT_EQ(canvas.calls[0].path.segments()[2].to, (ui::Point{31, 13}));
  EXPECT_EQ(canvas.calls[1].color, paletteColor("Gray00Clr"));
}

TEST(StyleTable, AsksItsOwnEntriesThenTheDefaultScopeThenItsParent) {
  const auto root = KVStyleTable::makeRoot();
  auto table = std::make_shared<KVStyleTable>();
  table->setParent(root);
  const Color red{1, 0, 0}, blue{0, 0, 1};
  constexpr int kButton = 2, kKnob = 6;
  // The table is still empty, so this answer comes from the parent.
  EXPECT_EQ(table->colorForStyle(style::MainColor, kButton, style::BodyArea), paletteColor("SelClr"));
  table->setAttribute(red, style::MainColor, kButton, style::BodyArea);
  EXPECT_EQ(table->colorForStyle(style::MainColor, kButton, style::BodyArea), red);
  // An entry counts for its own area only; the header still gets the parent's colour.
  EXPECT_EQ(table->colorForStyle(style::MainColor, kButton, style::HeaderArea), paletteColor("SelClr"));
  // Scope 0 is the default scope, which answers for kKnob before the parent is asked.
  table->setAttribute(blue, style::MainColor, 0, style::BodyArea);
  EXPECT_EQ(table->colorForStyle(style::MainColor, kKnob, style::BodyArea), blue);
  // With false as the last argument the fallbacks are off, so the blue found just above is not
  // returned.
  EXPECT_EQ(table->getAttributeForStyle(style::MainColor, kKnob, style::BodyArea, false), std::nullopt);
  EXPECT_EQ(table->numberForStyle(style::BgStyle, kKnob, style::HeaderArea), 0);
  EXPECT_EQ(table->numberForStyle(style::CornerRadius, kKnob, style::HeaderArea), 5);
  const auto copy = table->clone();
  // Clearing the entry in the copy must leave the original's red in place.
  copy->clearAttributeForStyle(style::MainColor, kButton, style::BodyArea);
  EXPECT_EQ(table->colorForStyle(style::MainColor, kButton, style::BodyArea), red);
  // 20108 and 20109 lie on either side of the border between colour keys and other keys.
  EXPECT_TRUE(KVStyleTable::styleKeyIsColor(20108));
  EXPECT_FALSE(KVStyleTable::styleKeyIsColor(20109));
  EXPECT_EQ(style::titleForScope(20), "Fader Pad");
  EXPECT_EQ(style::titleForScope(21), "");
  EXPECT_EQ(style::titleForEnumKey(style::CornerRadius), "Corner Radius");
}

}  // namespace
