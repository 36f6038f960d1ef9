/*
 * Makes each listed view class by name at several sizes, then draws it and runs the mouse over it.
 * Drawing is checked through the recorded rectangles, while the mouse part has no expectation of
 * its own and passes if nothing breaks. The registration has to come before the first lookup by
 * name.
 */
#include "platform/ui/view_classes.h"

#include <gtest/gtest.h>

#include "support/mouse.h"
#include "support/record_canvas.h"
#include "views/kv_view_classes.h"

namespace {

// What an interface file can ask for has to stand a place without room, too.
TEST(ViewClasses, AreDrawnAndTakeTheMouseAtAnySize) {
  addKVViewClasses();
  // A class that can be asked for by name has to be added here by hand to be covered; the test
  // doesn't walk through the registry.
  for (const char* name : {"KVAudioMeter",
                           "KVAudioOverview",
                           "KVAudioWaveView",
                           "KVAudioWaveform",
                           "KVAudioWaveform2",
                           "KVKeymap",
                           "KVMSampBox",
                           "KVBevel",
                           "KVBlock",
                           "KVBox",
                           "KVButton",
                           "KVChordRow",
                           "KVCloud",
                           "KVCvMeter",
                           "KVEnvelope",
                           "KVFaderPad",
                           "KVGateRow2",
                           "KVGeneralScrollView",
                           "KVGradient",
                           "KVHorizListView",
                           "KVItemPicker",
                           "KVKeyboard",
                           "KVKnob",
                           "KVLabel",
                           "KVLed",
                           "KVListView",
                           "KVMatrixRow",
                           "KVMenuButton",
                           "KVMeter",
                           "KVMidiClipWell",
                           "KVMidiMeter",
                           "KVModuleBgView",
                           "KVModuleScrollView",
                           "KVModuleStackView",
                           "KVMultiButton",
                           "KVNeonBlock",
                           "KVNoteView",
                           "KVNumberBox",
                           "KVOverlay",
                           "KVPortBox",
                           "KVPresetWell",
                           "KVScroller",
                           "KVSlider",
                           "KVSliderRow2",
                           "KVStepLabelRow",
                           "KVTabsButton",
                           "KVTimingScale",
                           "KVView",
                           "KVWaveform",
                           "KVXyPad"}) {
    const ui::ViewClass* known = ui::viewClass(name);
    // Stops the test here, because the next line reads through the pointer.
    ASSERT_TRUE(known) << name;
    // Starts with the size that the class itself names. The others have no area, are narrower than
    // a usual border in one direction, or are very wide and flat, where a division by the
    // remaining room can go wrong.
    for (const ui::Size size : {known->size, ui::Size{0, 0}, ui::Size{1, 3}, ui::Size{3, 1}, ui::Size{2000, 5}}) {
      SCOPED_TRACE(testing::Message() << name << " " << size.w << " x " << size.h);
      auto root = ui::make<ui::View>(ui::Rect{0, 0, 2000, 1700});
      auto view = known->make({0, 0, size.w, size.h});
      root->addSubview(view);
      EXPECT_EQ(view->frame().size(), size);
      // One infinite or undefined part spoils the sum, so a single test covers the four numbers.
      for (const auto& call : ui::RecordCanvas::of(*root).calls)
        EXPECT_TRUE(std::isfinite(call.rect.x + call.rect.y + call.rect.w + call.rect.h)) << call.line();
      ui::TestWindow test(root);
      // Starts in the middle, goes to the far corner and then outside on the other side, so a drag
      // must cope with positions beyond both ends.
      test.press(*view, {size.w / 2, size.h / 2});
      test.drag(*view, {size.w, size.h});
      test.drag(*view, {-5, -5});
      test.release();
      test.wheel(*view, {size.w / 2, size.h / 2}, 1);
    }
  }
}

}  // namespace
