/*
 * Checks two pieces of rack logic without starting the program: where a dragged module may land
 * between the panels of a stack, and the short texts that describe a preset in a list. The slot
 * cases are plain geometry; the text cases change one preset step by step, so later expectations
 * build on fields set earlier.
 */
#include <gtest/gtest.h>

#include "model/runtime/base/string.h"
#include "oc_ctl/rack/preset_texts.h"
#include "oc_ctl/rack/stack_slots.h"
#include "support/domain_fixture.h"

namespace {

TEST(StackSlots, LieBetweenPanelsAndBelowThem) {
  const PanelPlace panels[] = {{1, 0, 100}, {2, 100, 200}, {4, 300, 60}};  // 3 has no panel
  const struct {
    double y;
    int offset;
    double top, height;
  } kCases[] = {{10, 1, 0, 20},    {60, 2, 90, 20},   {120, 2, 90, 20},   {250, 3, 290, 20},
                {310, 4, 290, 20}, {350, 5, 350, 20}, {400, 5, 360, 240}, {599, 5, 360, 240}};
  // The upper half of a panel gives its own offset, the lower half the next one: 250 lies low in
  // panel 2 and gives 3, while 310 lies high in panel 4 and gives 4.
  for (const auto& c : kCases) {
    const DropSlot slot = dropSlotAt(c.y, panels, 600);
    EXPECT_EQ(slot.offset, c.offset) << c.y;
    EXPECT_EQ(slot.top, c.top) << c.y;
    EXPECT_EQ(slot.height, c.height) << c.y;
  }
  EXPECT_EQ(dropSlotAt(10, std::span(panels).first(1), 600).offset, 1) << "never before the stack's input";
  // Offset 0 is the input itself, so even its upper half has to give 1.
  const PanelPlace input[] = {{0, 0, 100}};
  EXPECT_EQ(dropSlotAt(10, input, 600).offset, 1);
  EXPECT_EQ(dropSlotAt(10, {}, 600).height, 600);
}

class PresetTexts : public DomainFixture {};
TEST_F(PresetTexts, AreShort) {
  quarlo_model::PresetDetail* preset =
      quarlo_model::PresetDetail::newDetail(mm(), quarlo_base::String::newFromCString(mm(), "Verse"), 1);
  const auto label = [&](int column) { return presetLabel(*preset, column); };
  EXPECT_EQ(label(0), "Verse");
  // The stored rating is one more than the number of stars, so 5 shows four; 0, 1 and the
  // out-of-range 6 show nothing.
  for (const auto& [rating, text] : {std::pair{0, ""}, {1, ""}, {2, "*"}, {5, "****"}, {6, ""}}) {
    preset->rating = rating;
    EXPECT_EQ(label(1), text) << rating;
  }
  EXPECT_EQ(label(2), "");
  EXPECT_EQ(label(3), "");
  preset->keyAssn = 'q';
  EXPECT_EQ(label(3), "'q'");
  preset->midiAssnNum = 60;
  for (const auto& [type, text] : {std::pair{0, ""}, {1, "C3, c1"}, {2, "p60, c1"}, {3, "c60, c1"}}) {
    preset->midiAssnType = type;
    EXPECT_EQ(label(4), text) << type;
  }
  preset->playCount = 0;
  EXPECT_EQ(label(5), "-");
  for (const auto& [beats, text] : {std::pair{99, "99 bts"}, {100, "100b"}}) {
    preset->lengthInBeats = beats;
    EXPECT_EQ(label(6), text);
  }
  EXPECT_EQ(label(7), "");
}

}  // namespace
