// Sliders, knobs and number boxes, driven as a user would.
#include <gmock/gmock.h>

#include "support/mouse.h"
#include "support/record_canvas.h"
#include "support/report_log.h"
#include "views/kv_knob.h"
#include "views/kv_number_box.h"
#include "views/kv_slider.h"

using testing::ElementsAre;
using testing::IsEmpty;
using ui::make;
using ui::Rect;

namespace {

// Puts one widget in a window and logs what it reports under tag 1. The arrow reaches the widget's
// own methods, the dot those of this struct, which act through the mouse. The log is declared
// first so that it outlives the widget that was given its address.
template <class Widget>
struct Driven {
  explicit Driven(Rect frame) : view(make<Widget>(frame)), test(view) {
    view->setTag(1);
    view->setDelegate(&log);
  }
  Widget* operator->() { return view.get(); }
  void press(double x, double y, uint32_t mods = 0, int clicks = 1) { test.press(*view, {x, y}, mods, clicks); }
  void drag(double x, double y, uint32_t mods = 0) { test.drag(*view, {x, y}, mods); }

  ReportLog log;
  ui::Ref<Widget> view;
  ui::TestWindow test;
};

// Slider

TEST(KVSlider, TakesItsThumbAlongItsLongSide) {
  Driven<KVSlider> slider({0, 0, 100, 20});
  slider->setFloatValue(0.5);
  // The thumb takes 20 of the 100 pixels, leaving 80 of travel; half of that is 40.
  EXPECT_EQ(slider->getCurrThumbRect(), (Rect{40, 0, 20, 20}));
  slider.press(45, 10);  // on the thumb
  EXPECT_THAT(slider.log.take(), IsEmpty());
  slider.drag(55, 10, ui::Shift);
  slider.drag(63, 10);
  slider.test.release();
  // Each movement is added to the last value: 10 pixels with Shift count as 1, and 1 / 80 =
  // 0.0125; the next 8 without Shift add 0.1. Changing the modifier midway therefore causes no
  // jump.
  EXPECT_THAT(slider.log.take(), ElementsAre("1 = 0.5125f", "1 = 0.6125f"));
  slider.press(10, 10);  // beside it: its middle comes there
  EXPECT_THAT(slider.log.take(), ElementsAre("1 = 0f"));
  slider.test.release();
  slider.press(30, 10, ui::Option);
  slider.drag(50, 10, ui::Option);
  // Option asks the delegate for the default and leaves the value alone, and the movement that
  // follows isn't a drag.
  EXPECT_THAT(slider.log.take(), ElementsAre("1 default"));
  EXPECT_EQ(slider->floatValue(), 0);
  EXPECT_FLOAT_EQ(slider->prevFloatValue(), 0.6125f);
}

TEST(KVSlider, KeepsItsValueInBounds) {
  Driven<KVSlider> slider({0, 0, 20, 100});
  slider->setMode(KVView::Whole);
  slider->setMinValue(-3);
  slider->setMaxValue(3);
  slider->setFloatValue(-0.7f);
  // Whole numbers are cut toward zero, so -0.7 gives 0. With a quantum of 1, halves go away from
  // zero instead: 2.5 to 3 and -2.5 to -3.
  EXPECT_EQ(slider->intValue(), 0);
  slider->setQuantize(1);
  slider->setFloatValue(2.5);
  EXPECT_EQ(slider->floatValue(), 3);
  slider->setFloatValue(-2.5);
  EXPECT_EQ(slider->floatValue(), -3);
  slider.press(10, 95);
  EXPECT_THAT(slider.log.take(), ElementsAre("1 = 3"));
  slider->setMinValue(5);  // the bounds cross
  // When the minimum passes the maximum, the minimum wins and the value is moved at once.
  EXPECT_EQ(slider->floatValue(), 5);
}

TEST(KVSlider, SpringsBackWhenMomentary) {
  Driven<KVSlider> slider({0, 0, 100, 20});
  slider->setMomentary(true);
  slider->setMinValue(0.2f);
  slider.press(90, 10);
  slider.test.release();
  // The release goes back to the minimum, not to zero or to the value before the press.
  EXPECT_THAT(slider.log.take(), ElementsAre("1 = 1f", "1 = 0.2f"));
}

// Two cases where a position can't be turned into a value: a thumb that fills the track leaves no
// travel, and equal bounds leave no range. Neither may report or alter the value.
TEST(KVSlider, ReportsNothingWithoutTravel) {
  Driven<KVSlider> slider({0, 0, 100, 20});
  slider->setThumbRatio(1);
  slider.press(50, 10);
  slider.drag(80, 10);
  slider->setThumbRatio(0);
  slider->setMaxValue(0);
  slider.press(50, 10);
  slider.drag(80, 10);
  EXPECT_THAT(slider.log.take(), IsEmpty());
  EXPECT_EQ(slider->floatValue(), 0);
}

// Knob

TEST(KVKnob, PointsAtItsValue) {
  Driven<KVKnob> knob({0, 0, 30, 30});
  // The angle is 235 - 290 * value within the bounds 0 to 1, for example 235 - 72.5 = 162.5.
  for (const auto& [value, angle] : {std::pair(0.5f, 90.0f), {0.0f, 235.0f}, {1.0f, -55.0f}, {0.25f, 162.5f}}) {
    knob->setFloatValue(value);
    EXPECT_FLOAT_EQ(knob->currKnobAngle(), angle) << value;
  }
  knob->setFloatValue(1.5);
  // A value beyond the bounds is refused, not cut to the maximum as the slider does.
  EXPECT_EQ(knob->floatValue(), 0.25f);
  knob->setMaxValue(2);
  knob->setFloatValue(1.5);
  EXPECT_EQ(knob->floatValue(), 1.5f);
  knob->setMaxValue(1);  // keeps the value, points to the end
  EXPECT_FLOAT_EQ(knob->currKnobAngle(), -55);
  knob->setMaxValue(0);
  // With equal bounds there is no proportion to compute, and the knob points to its start.
  EXPECT_FLOAT_EQ(knob->currKnobAngle(), 235);
}

TEST(KVKnob, TurnsWithThePointersHeight) {
  Driven<KVKnob> knob({0, 0, 30, 30});
  knob->setFloatValue(0.2f);
  knob.press(10, 10);
  knob.drag(200, 60);
  knob.drag(0, 110, ui::Shift);
  knob->setFloatValue(0);  // an echo of the engine doesn't disturb the drag
  knob.drag(0, 115);
  knob.drag(0, -500);
  knob.test.release();
  // 100 pixels of height are the whole range and sideways movement doesn't count: 50 up adds 0.5,
  // with Shift 0.05. The drag goes on from its own 0.75 although the value was set to 0 meanwhile.
  // The release reports the last value once more, hence the second 0.
  EXPECT_THAT(knob.log.take(), ElementsAre("1 = 0.7f", "1 = 0.75f", "1 = 0.8f", "1 = 0f", "1 = 0f"));
  knob.press(10, 10, ui::Option);
  knob.drag(10, 20);
  EXPECT_THAT(knob.log.take(), ElementsAre("1 default"));
}

TEST(KVKnob, ForgetsADragThatEndedUnderControl) {
  Driven<KVKnob> knob({0, 0, 30, 30});
  knob.press(15, 5);
  knob.drag(15, 45);
  knob.test.release(ui::Control);
  knob.press(15, 5, ui::Option);  // for the default
  // Drops the lines of the first drag and the default, so that what remains can come from the
  // second release alone. A drag still remembered from before would report there.
  knob.log.take();
  knob.test.release();
  EXPECT_THAT(knob.log.take(), IsEmpty());
}

TEST(KVKnob, ReportsFactorsFromItsLevelScale) {
  Driven<KVKnob> knob({0, 0, 30, 30});
  knob->setValueMode(KVView::Level);
  knob->setMinValue(0);
  knob->setMaxValue(50);
  knob->setFloatValue(1);
  EXPECT_FLOAT_EQ(knob->floatValue(), 1);
  knob.press(10, 10);
  knob.drag(10, 30);
  // A factor of 10 is 20 dB above 1, so the 20 pixels count as one decibel each. Both the report
  // and prevFloatValue are factors, not decibels.
  EXPECT_THAT(knob.log.take(), ElementsAre("1 = 10f"));
  EXPECT_FLOAT_EQ(knob->prevFloatValue(), 1);
  knob->setFloatValue(0);
  EXPECT_EQ(knob->intValue(), 0) << "nothing at all is its lowest position";
}

TEST(KVKnob, FollowsItsFrame) {
  Driven<KVKnob> knob({0, 0, 30, 30});
  knob->setViewStyle(KVView::Flat);
  // Drawn once at the old size, so that a shape kept from this drawing would show up as 30 wide
  // below.
  ui::RecordCanvas::of(*knob.view);
  knob->setFrame({0, 0, 60, 60});
  EXPECT_EQ(ui::RecordCanvas::of(*knob.view).all("fillPath")[0].rect, (Rect{0, 0, 60, 60}));
}

// Number box

struct NumberBox : testing::Test {
  std::string shown() { return ui::RecordCanvas::of(*box.view).texts().at(0); }
  // Takes the keyboard again before the keys. For a box that has it already this must not end the
  // entry, since tests build one number over several calls.
  void type(std::u32string_view keys) {
    box.test.window->makeFirstResponder(box.view.get());
    box.test.type(keys);
  }
  Driven<KVNumberBox> box{{0, 0, 60, 16}};
};

TEST_F(NumberBox, ShowsWhatIsTyped) {
  box->setMode(KVView::Decimal);
  const std::u32string back(1, ui::Backspace);
  // The steps build on each other. A third decimal is ignored. Three deletions undo the four keys
  // of 1.25, as the point goes along with the last decimal. Escape brings back the held value, 0.
  const std::pair<std::u32string, const char*> steps[] = {
      {U"1.25", "1.25"}, {U"7", "1.25"}, {back, "1.20"},    {back, "1.00"}, {back, "0.00"}, {U"2.10", "2.10"},
      {back, "2.10"},    {U"5", "2.15"}, {U"\x1b", "0.00"}, {U"-", "-0.0"}, {U"3", "-3.00"}};
  for (const auto& [keys, text] : steps) {
    type(keys);
    EXPECT_EQ(shown(), text);
  }
  EXPECT_THAT(box.log.take(), IsEmpty());
  type(U"\r");
  EXPECT_THAT(box.log.take(), ElementsAre("1 = -3f"));
  box->setFloatValue(5);  // the sign was the typed number's own
  EXPECT_EQ(shown(), "5.00");
}

TEST_F(NumberBox, TakesTypedValuesIntoItsBounds) {
  type(U"200\r");
  type(U"-5");
  type(U"]");
  type(U"\t");
  type(U"[");
  type(U"12\x1b");
  type(U"99999999999999999999\r");
  // 200 is cut to 127. The bracket takes the typed -5 and adds one; the Tab has nothing to report,
  // and the other bracket goes back to -5. Escape drops the 12. Twenty digits must end at the
  // maximum without overflowing.
  EXPECT_THAT(box.log.take(), ElementsAre("1 = 127", "1 = -4", "1 = -5", "1 = 127"));
  type(U"7");
  // Losing the keyboard confirms an entry just as Return does.
  box.test.window->makeFirstResponder(nullptr);
  EXPECT_THAT(box.log.take(), ElementsAre("1 = 7"));
}

TEST_F(NumberBox, HandsTheKeyboardToTheNextBoxWithTab) {
  auto root = ui::make<ui::View>(ui::Rect{0, 0, 100, 100});
  std::vector<ui::Ref<KVNumberBox>> boxes;
  for (const double y : {70, 40}) root->addSubview(boxes.emplace_back(ui::make<KVNumberBox>(ui::Rect{0, y, 60, 18})));
  // The knob stands between the boxes in height, yet Tab has to pass over it.
  root->addSubview(ui::make<KVKnob>(ui::Rect{70, 55, 30, 30}));
  ui::TestWindow test(root);
  test.window->makeFirstResponder(boxes[0].get());
  test.type(U"3\t7\r");
  EXPECT_EQ(boxes[0]->intValue(), 3);
  EXPECT_EQ(boxes[1]->intValue(), 7);
}

TEST_F(NumberBox, TakesNoteNames) {
  box->setDisplayMode(KVNumberBox::NoteName);
  // What isn't typed comes from the present value: g in the octave of 60 is G3, and a lone 5 from
  // 61 becomes D5. The second b of bb is a flat, and a minus counts before or after the octave
  // digit.
  for (const auto& [from, keys, note] : {std::tuple(60, U"g", "G3"),
                                         {60, U"eb4", "Eb4"},
                                         {60, U"c-1", "C-1"},
                                         {60, U"bb", "Bb3"},
                                         {60, U"c2-", "C-2"},
                                         {61, U"5", "D5"}}) {
    box->setIntValue(from);
    type(keys);
    EXPECT_EQ(shown(), note);
    type(U"\x1b");
  }
  type(U"g\r");
  // The box still holds 61, whose octave starts at 60, and G is 7 above that.
  EXPECT_THAT(box.log.take(), ElementsAre("1 = 67"));
}

TEST_F(NumberBox, CountsPixels) {
  struct Case {
    int mode, display;
    float max;
    double dx, dy;
    uint32_t mods;
    const char* report;
  };
  const Case cases[] = {{1, 1, 127, 0, 10, 0, "1 = 12"},
                        {1, 1, 127, 0, 3, 0, nullptr},
                        {1, 1, 127, 20, -5, 0, "1 = 15"},
                        {2, 1, 1, 0, -1, 0, "1 = 0.99f"},
                        {2, 1, 100, 0, 1, 0, "1 = 11f"},
                        {2, 1, 100, 0, 1, ui::Shift, "1 = 10.1f"},
                        {2, 1, 100, 0, 1, ui::Shift | ui::Option, "1 = 10.01f"},
                        {1, 2, 127, 15, 20, 0, "1 = 24"}};
  for (const Case& c : cases) {
    // The cases share one box, so each sets everything anew, with the value after the bounds it
    // has to fit.
    box->setMinValue(0);
    box->setMaxValue(c.max);
    box->setMode(KVView::NumberMode(c.mode));
    box->setDisplayMode(KVNumberBox::DisplayMode(c.display));
    box->setFloatValue(c.max == 1 ? 1 : 10);
    box.press(10, 5);
    box.drag(10 + c.dx, 5 + c.dy, c.mods);
    // No report means an empty list; the inner choice keeps a null pointer from being made into a
    // string.
    const std::vector<std::string> expected(c.report ? 1 : 0, c.report ? c.report : "");
    EXPECT_EQ(box.log.take(), expected);
    box.test.release(c.mods);
    // Throws away what the release adds, or it would be counted in the next case.
    box.log.take();
  }
}

TEST_F(NumberBox, SwitchesToNoteNamesWhereAllowed) {
  box->setIntValue(60);
  box.press(10, 5, 0, 2);
  box.test.release();
  EXPECT_EQ(shown(), "60");
  box->setAllowNoteNameMode(true);
  box.press(10, 5, 0, 2);
  EXPECT_EQ(shown(), "C3");
}

}  // namespace
