// The modules for control signals and MIDI, played through their panels.
#include <gmock/gmock.h>

#include "oc_ctl/support/studio.h"
#include "platform/ui/text_field.h"
#include "views/kv_button.h"
#include "views/kv_knob.h"
#include "views/kv_menu_button.h"
#include "views/kv_number_box.h"

namespace {

using Bytes = std::vector<uint8_t>;
using testing::ElementsAre;

class CvAndMidiPanels : public Studio {
 protected:
  CvAndMidiPanels() {
    startProgram();
    session().window().setSize({1280, 1050});
  }
  void saveAndOpen() {
    const std::string song = folder.path() + "/Song.kmp";
    hand.nameFileInDialog(song);
    program->saveProjectAs();
    settle();
    endProgram();
    startProgram(song);
    settle();
  }
  std::vector<Bytes> notes() {
    settle();
    std::vector<Bytes> heard;
    for (const auto& [hostNs, bytes] : midi->sent(midi->destinations()[0].address))
      if (bytes[0] < 0xA0) heard.emplace_back(bytes.begin(), bytes.end());
    return heard;
  }
};

TEST_F(CvAndMidiPanels, LettersPlayTheKeyboardOnceItHasTheKeys) {
  auto& button = addModule("Qz05_Keyboard").out<KVButton>("focusBtn");
  EXPECT_EQ(button.label(), "K-Keys");
  hand.key(session().window(), "A");
  EXPECT_THAT(notes(), ElementsAre());
  hand.click(button);
  hand.key(session().window(), "A");
  EXPECT_THAT(notes(), ElementsAre(Bytes{0x90, 0x3C, 0x5F}, Bytes{0x80, 0x3C, 0x5F}));
}

TEST_F(CvAndMidiPanels, ASequencedEnvelopeStandsBetweenItsTriggerAndItsTarget) {
  const auto knob = [&]() -> KVKnob& { return editor("Qz05_MonoNote")->out<KVKnob>("_gateAdjKnob"); };
  addModule("Qz05_MonoNote");
  hand.inNextDialog([&](ui::Window& window) {
    EXPECT_TRUE(findIn<KVMenuButton>(*window.contentView(), -100)->selectItemWithTitle("Envelope (sequence trigger)"));
    hand.pressInDialog("OK");
  });
  hand.chooseInContextualMenu(knob(), "Add Modulation ...");
  settle();
  const auto placeOf = [&](const char* type) {
    const auto panel = stack().stackCtlr().getModuleCtlrForRefString(type);
    return panel ? stack().stackCtlr().positionOf(panel->moduleEid()) : -1;
  };
  const int target = placeOf("Qz05_MonoNote");
  EXPECT_EQ(placeOf("Qz05_Envelope"), target - 1);
  EXPECT_EQ(placeOf("Qz05_GateSeq"), target - 2);
}

TEST_F(CvAndMidiPanels, AnAddedEnvelopeTurnsItsKnobAlsoAfterReopening) {
  const auto knob = [&]() -> KVKnob& { return editor("Qz05_MonoNote")->out<KVKnob>("_gateAdjKnob"); };
  addModule("Qz05_MonoNote");
  hand.inNextDialog([&](ui::Window& window) {
    EXPECT_TRUE(findIn<KVMenuButton>(*window.contentView(), -100)->selectItemWithTag(3));
    hand.pressInDialog("OK");
  });
  hand.chooseInContextualMenu(knob(), "Add Modulation ...");
  settle();
  saveAndOpen();
  ASSERT_TRUE(editor("Qz05_Envelope"));
  EXPECT_LT(knob().floatValue(), 1.5f);
  hand.click(editor("Qz05_Envelope")->out<KVButton>("_triggerBtn"));
  run(0.6);
  EXPECT_FLOAT_EQ(knob().floatValue(), 2) << "the envelope holds at its top";
}

TEST_F(CvAndMidiPanels, ACommentThatIsStillBeingTypedIsSaved) {
  const std::string text = "A \"dark\" one\nin two lines";
  KCModuleCtlr& comment = addModule("Qz05_CommentMod");
  hand.click(comment.out<KVButton>("editBtn"));
  comment.out<ui::TextView>("textView").setText(text);
  saveAndOpen();
  EXPECT_EQ(editor("Qz05_CommentMod")->out<ui::TextView>("textView").text(), text);
}

TEST_F(CvAndMidiPanels, AProjectThatHoldsAnInfiniteResultOpensAgain) {
  constexpr int kReciprocal = 3;
  const auto operation = [&]() -> KVMenuButton& { return editor("Qz05_UnaryOp")->out<KVMenuButton>("opMenu"); };
  KCModuleCtlr& unary = addModule("Qz05_UnaryOp");
  addModule("Qz05_ScaleOffset");
  operation().setIntValue(kReciprocal);
  unary.viewChangedIndexIntValueModFlags(operation().tag(), 0, kReciprocal, 0);
  settle();
  ASSERT_GT(unary.out<KVNumberBox>("outputNumBox").floatValue(), 1e6f);
  saveAndOpen();
  ASSERT_TRUE(editor("Qz05_UnaryOp") && editor("Qz05_ScaleOffset"));
  EXPECT_EQ(operation().intValue(), kReciprocal);
  EXPECT_EQ(editor("Qz05_ScaleOffset")->out<KVNumberBox>("_scaleNumBox").floatValue(), 1);
}

}  // namespace
