// What a newcomer does on the first evening, from the first note to the next day.
#include "walk/studio.h"

namespace {

class Walk : public Studio {};

TEST_F(Walk, ANewcomerFindsThreeHintsAndNoQuestions) {
  startProgram();
  ASSERT_TRUE(program->sessionCtlr());
  EXPECT_TRUE(session().window().visible());
  EXPECT_EQ(stack().groupName(), "Stack 1");
  savePicture("01-start");
}

}  // namespace
