// Meters, pads, the keyboard and the envelope.
#include <gmock/gmock.h>

#include "support/mouse.h"
#include "support/record_canvas.h"
#include "support/report_log.h"
#include "views/kv_audio_meter.h"
#include "views/kv_audio_waveform.h"
#include "views/kv_envelope.h"
#include "views/kv_keyboard.h"
#include "views/kv_midi_meter.h"
#include "views/kv_xy_pad.h"

using testing::ElementsAre;
using testing::IsEmpty;
using ui::make;
using ui::Rect;

namespace {

// The ninety units of height hold thirty lights. A level of -90 lights none and 20 lights all,
// drawn from the lowest up, so the position in the list tells the color: 20 is still the main
// color, 21 is the first yellow and 29 is red.
TEST(KVAudioMeter, LightsGreenYellowRed) {
  auto meter = make<KVMeter>(Rect{0, 0, 10, 90});
  meter->setNumChannels(1);
  // Returns the fills for one level without the first. The erase relies on that first fill being
  // there even when no light is on, since erasing from an empty list is undefined.
  const auto lights = [&](float level) {
    meter->recalcLayout();
    meter->setFloatValueIndexForTag(level, 0, 0);
    auto calls = ui::RecordCanvas::of(*meter).all("fill");
    calls.erase(calls.begin());  // the channel's ground
    return calls;
  };
  EXPECT_THAT(lights(-90), IsEmpty());
  const auto all = lights(20);
  // An assertion, because the lines below index up to 29 and must not run on a shorter list.
  ASSERT_EQ(all.size(), 30u);
  EXPECT_EQ(all[20].color, meter->mainColor());
  EXPECT_EQ(all[21].color, (ui::Color{1, 1, 0}));  // -6 dB
  EXPECT_EQ(all[29].color, (ui::Color{1, 0, 0}));
  auto narrow = make<KVAudioMeter>(Rect{0, 0, 20, 90});
  narrow->setNumChannels(3);
  narrow->recalcLayout();
  EXPECT_EQ(narrow->meterRectForChannel(1), (Rect{4, 0, 2, 90}));
  // Index 5 lies past the three channels. The call only has to return; nothing is expected of it.
  narrow->setFloatValueIndexForTag(1, 5, 0);  // no such channel
}

// Compares the number of drawing calls before any reading with the number after quiet, loud,
// quiet. A light or peak mark held over from the loud reading would add calls.
TEST(KVAudioMeter, GoesOutAfterOneLoudReading) {
  auto meter = make<KVMeter>(Rect{0, 0, 10, 90});
  const size_t unlit = ui::RecordCanvas::of(*meter).calls.size();
  for (const float level : {-90.f, 0.f, -90.f}) meter->setFloatValue(level);
  EXPECT_EQ(ui::RecordCanvas::of(*meter).calls.size(), unlit);
}

// Channel 0 is shown as 1 and velocity 1.0 as 127. The note on channel 16 must leave the text
// alone. After fading, a text is still drawn but is empty, which is why one "" is expected and not
// an empty list.
TEST(KVMidiMeter, FadesOut) {
  auto meter = make<KVMidiMeter>(Rect{0, 0, 100, 18});
  meter->setNoteNumVelocityChannel(60, 1, 0);
  meter->setNoteNumVelocityChannel(60, 1, 16);  // no such channel
  EXPECT_THAT(ui::RecordCanvas::of(*meter).texts(), ElementsAre("1: C3 127"));
  for (int tick = 0; tick < 100; ++tick) meter->animate();
  EXPECT_THAT(ui::RecordCanvas::of(*meter).texts(), ElementsAre(""));
}

TEST(KVXyPad, SetsTargetsAndShowsCurrentValues) {
  auto pad = make<KVXyPad>(Rect{0, 0, 114, 114});
  ReportLog log;
  pad->setDelegate(&log);
  pad->setTag(1);
  pad->setCurrYTag(2);
  pad->setTargXTag(3);
  pad->setTargYTag(4);
  ui::TestWindow test(pad);
  // The middle is 57, and 32 lies 25 below it and gives -0.5, so 50 units reach a full 1. The drag
  // goes far outside and is held at 1 and -1.
  test.press(*pad, {57, 32});
  test.drag(*pad, {500, -10});
  EXPECT_THAT(log.take(), ElementsAre("3 = 0f", "4 = -0.5f", "3 = 1f", "4 = -1f"));
  // Dragging reports the targets only; the current point moves when a value arrives for its own
  // tag, here 2 for y.
  EXPECT_EQ(pad->currPoint(), (ui::Point{0, 0}));
  pad->setFloatValueForTag(0.5f, 2);
  EXPECT_EQ(pad->currPoint(), (ui::Point{0, 0.5}));
}

struct Keyboard : testing::Test {
  Keyboard() {
    keyboard->setTag(1);
    keyboard->setDelegate(&log);
    keyboard->setNumOctaves(1);
    // The body runs after all members are built, so the log exists when it becomes the delegate.
    // One octave shows eight white keys, 160 / 20, numbered 0 to 12 with the black ones.
    keyboard->recalcLayout();
  }
  ui::Ref<KVKeyboard> keyboard = make<KVKeyboard>(Rect{0, 0, 160, 50});  // 20 a white key
  ReportLog log;
  ui::TestWindow test{keyboard};
};

// At x 20, where two white keys meet, a high point finds the black key 1, while {22, 5} is low
// enough for the white key 2. 155 falls in the eighth white key and 165 is outside.
TEST_F(Keyboard, FindsBlackKeysAboveWhiteOnes) {
  EXPECT_EQ(keyboard->keyAt({20, 40}), 1);
  EXPECT_EQ(keyboard->keyAt({22, 5}), 2);
  EXPECT_EQ(keyboard->keyAt({155, 5}), 12);
  EXPECT_EQ(keyboard->keyAt({165, 5}), -1);
}

// The number in brackets is the voice and -1 means key up. With one voice the old note ends before
// the next begins. In Poly with hold, letting go of the mouse reports nothing, the second key
// takes voice 1, and pressing a held key again frees its voice.
TEST_F(Keyboard, PlaysOneNoteOrMany) {
  test.press(*keyboard, {5, 5});
  test.drag(*keyboard, {25, 5});
  test.release();
  EXPECT_THAT(log.take(), ElementsAre("1[0] = 0", "1[0] = -1", "1[0] = 2", "1[0] = -1"));
  test.press(*keyboard, {5, 5});
  test.release(ui::Control);
  EXPECT_THAT(log.take(), ElementsAre("1[0] = 0", "1[0] = -1")) << "whatever keys are down by then";
  keyboard->setMode(KVKeyboard::Poly);
  keyboard->setHold(1);
  test.click(*keyboard, {5, 5});
  test.click(*keyboard, {25, 5});
  test.click(*keyboard, {5, 5});  // held keys go up at the second press
  EXPECT_THAT(log.take(), ElementsAre("1[0] = 0", "1[1] = 2", "1[0] = -1"));
}

TEST(KVEnvelope, IsShapedByItsCorners) {
  auto envelope = make<KVEnvelope>(Rect{0, 0, 312, 112});
  ReportLog log;
  envelope->setDelegate(&log);
  // Tags are the values plus one, so the reports for 4 and 6 below belong to the values 3 and 5.
  for (int value = 0; value < KVEnvelope::NumValues; ++value)
    envelope->setTagForValue(KVEnvelope::Value(value), value + 1);
  ui::TestWindow test(envelope);
  const auto corners = ui::RecordCanvas::of(*envelope).all("fillPath");
  // The corner is taken from the drawing, so the test need not know where the default shape puts
  // it.
  const Rect decay = corners[3].rect;  // after the area, attack and hold
  test.press(*envelope, {decay.midX(), decay.midY()});
  test.drag(*envelope, {decay.midX(), 31});
  const auto reports = log.take();
  ASSERT_EQ(reports.size(), 2u);
  EXPECT_EQ(reports[0], "4 = 0.5f");  // the time stays
  EXPECT_EQ(reports[1], "6 = 0.25f");
  test.release();
  test.press(*envelope, {300, 100});  // beside all corners
  test.drag(*envelope, {200, 50});
  EXPECT_THAT(log.take(), IsEmpty());
}

// The delegate decides by the path's ending, so the same drag is refused for a.txt and accepted
// for a.wav. The "Browser" entry, though empty, makes the report say where the file came from. At
// the end, x 52 is the middle of the 104 wide view and is reported as 50.
TEST(KVAudioWaveform, TakesFilesThatItsControllerCanLoad) {
  struct Loader : ReportLog {
    bool canLoadFile(const std::string& path) override { return path.ends_with(".wav"); }
  } log;
  auto wave = make<KVAudioWaveform>(Rect{0, 0, 104, 50});
  wave->setTag(1);
  wave->setLoopEndTag(4);
  wave->setDelegate(&log);
  ui::TestWindow test(wave);
  ui::Pasteboard board;
  board.files = {"a.txt"};
  EXPECT_EQ(test.dragOver(*wave, {50, 20}, board), ui::DragOp::None);
  board.files = {"a.wav"};
  board.data.emplace_back("Browser", "");
  EXPECT_EQ(test.dragOver(*wave, {50, 20}, board), ui::DragOp::Copy);
  EXPECT_TRUE(test.drop(*wave, {50, 20}, board));
  test.press(*wave, {101, 20});  // the loop's end
  test.drag(*wave, {52, 20});
  EXPECT_THAT(log.take(), ElementsAre("1[0] files a.wav from browser", "touched", "4 = 50f"));
}

}  // namespace
