/*
 * Commands go into the list with a title and a gesture number, and those that share a number
 * become one step that is undone and redone as a whole. Undo hands back commands that restore the
 * earlier values, redo those that set the later ones.
 */
#include "oc_ctl/rack/undo_list.h"

#include "model/runtime/events/param_change.h"
#include "support/domain_fixture.h"

namespace {

using quarlo_event::ParamChangeCommand;
using quarlo_primitive::ParamValue;

class UndoListTest : public DomainFixture {
 protected:
  // The previous value is set by hand, as undo has nothing else to go back to.
  ParamChangeCommand* change(unsigned param, unsigned index, float from, float to) {
    auto* command = ParamChangeCommand::newSetParamCmd(mm(), {9}, {2, 0, 2, 7}, param, index, to, 1001);
    command->setPrevValue(ParamValue(from));
    return command;
  }
  static std::vector<float> values(const UndoList::Commands& commands) {
    std::vector<float> all;
    for (const auto& command : commands)
      all.push_back(ParamValue(as<const ParamChangeCommand>(command.get())->value).asFloat());
    return all;
  }
};

TEST_F(UndoListTest, AGestureIsAStep) {
  UndoList list;
  EXPECT_TRUE(list.undo().empty());
  for (float v = 0; v < 5; ++v) list.add({change(112, 0, v, v + 1)}, "Level", 1);  // a knob that turns
  for (unsigned step = 0; step < 8; ++step) list.add({change(21, step, 0, float(step))}, "Pitch", 2);
  // Within a step each parameter and index keeps its first previous value and its last new one:
  // index 3 went from 0 to 3 to 9, so undo gives 0 and redo 9.
  list.add({change(21, 3, 3, 9)}, "Pitch", 2);  // the line goes back over a step
  list.add({change(112, 0, 5, 2)}, "Level", 3);
  EXPECT_EQ(list.numSteps(), 3u);

  EXPECT_EQ(list.undoTitle(), "Level");
  EXPECT_EQ(values(list.undo()), std::vector<float>{5});
  EXPECT_EQ(values(list.undo()), std::vector<float>(8, 0));
  EXPECT_EQ(values(list.undo()), std::vector<float>{0});
  EXPECT_FALSE(list.canUndo());
  EXPECT_EQ(values(list.redo()), std::vector<float>{5});
  EXPECT_EQ(values(list.redo()), (std::vector<float>{0, 1, 2, 9, 4, 5, 6, 7}));

  list.add({change(58, 0, 0, 1)}, "Mute", 4);
  EXPECT_FALSE(list.canRedo()) << "what was undone is gone";
  list.flush();
  EXPECT_FALSE(list.canUndo());
}

TEST_F(UndoListTest, AModuleIsToldItsStepOnceAndOldStepsGo) {
  UndoList list;
  for (const int64_t number : {70, 70, 71}) {
    auto* step = quarlo_event::StandardCommand::newStandardCmd(mm(), {9}, {2, 0, 2, 7}, quarlo_event::kProxyRedo);
    step->setUndoRefNum(number);
    // The repeated 70 is kept once. Undo starts with the newest, 71, and redo with the oldest, 70.
    list.add({step}, "Level", 1);
  }
  const UndoList::Commands undone = list.undo();
  ASSERT_EQ(undone.size(), 2u);
  EXPECT_EQ(undone[0]->getEventType(), quarlo_event::kProxyUndo);
  EXPECT_EQ(undone[0]->getUndoRefNum(), 71);
  EXPECT_EQ(list.redo()[0]->getUndoRefNum(), 70);
  // Each has a gesture number of its own, so none merge and the oldest have to go.
  for (unsigned i = 0; i < UndoList::kMostSteps + 5; ++i) list.add({change(1, 0, 0, 1)}, "", 10 + i);
  EXPECT_EQ(list.numSteps(), UndoList::kMostSteps);
}

}  // namespace
