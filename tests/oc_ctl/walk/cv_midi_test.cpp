// The modules for control signals and MIDI, played through their panels.
#include <gmock/gmock.h>

#include "model/modules/cv/processors/signal_shapers.h"
#include "model/modules/midi/note_gen.h"
#include "oc_ctl/app/main_menu.h"
#include "oc_ctl/support/studio.h"
#include "platform/ui/text_field.h"
#include "support/stored_setup.h"
#include "support/udp_peer.h"
#include "support/within.h"
#include "views/kv_button.h"
#include "views/kv_knob.h"
#include "views/kv_label.h"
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
  // Returns the notes sent since the last call, so each expectation lists new ones alone. Status
  // bytes below 0xA0 are note off (0x80 to 0x8F) and note on (0x90 to 0x9F); controllers and clock
  // are dropped. settle() comes first to let pending notes go out.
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
  // The button hasn't been clicked yet, so the letter must not play.
  hand.key(session().window(), "A");
  EXPECT_THAT(notes(), ElementsAre());
  hand.click(button);
  hand.key(session().window(), "A");
  EXPECT_THAT(notes(), ElementsAre(Bytes{0x90, 0x3C, 0x5F}, Bytes{0x80, 0x3C, 0x5F}));
  // hand.key() presses and releases, which gives both notes at once. This event goes down and
  // never up, so the note stays on until something else ends it.
  ui::Event down;
  down.keys = U"a";
  session().window().keyPressed(down);
  EXPECT_THAT(notes(), ElementsAre(Bytes{0x90, 0x3C, 0x5F}));
  const ui::ModalScope menu;  // it has the keyboard when the letter goes up, and the windows' timers rest
  EXPECT_THAT(notes(), ElementsAre(Bytes{0x80, 0x3C, 0x5F}));
}

TEST_F(CvAndMidiPanels, AKeyOpensAndClosesAGateWhicheverModuleIsAddedFirst) {
  using namespace quarlo_primitive;
  const char *const cv = "Qz05_MidiToCtl", *const generator = "Qz05_NoteGen";
  hand.choose(editor("Qz05_GroupIn")->out<KVMenuButton>("_midiInMenu"), "Keys");
  // Runs once with each order of adding, because the gate has to work whether its source stands
  // before or behind the generator.
  for (const auto& order : {std::pair{cv, generator}, {generator, cv}}) {
    for (const char* type : {order.first, order.second}) addModule(type);
    // The reference carries the id of the module, which is new in each round, so it can be made
    // only after both modules are there.
    const PortRef gate{kCvPort, kOutputPort, 1, int16_t(editor(cv)->moduleId())};
    program->sendCommand(quarlo_event::ParamChangeCommand::newParamChangeCmd(
        program->mm(), quarlo_event::kAddPortRef, program->eid(), editor(generator)->moduleEid(),
        quarlo_module::NoteGen::kGateIn, 0, gate, 0));
    settle();
    // The key comes in with velocity 100, which is 0x64, but 0x5F is expected. That tells the
    // generator's note from the key itself being passed through.
    play({0x90, 60, 100});
    EXPECT_THAT(notes(), ElementsAre(Bytes{0x90, 0x3C, 0x5F})) << order.first << " first";
    play({0x80, 60, 0});
    EXPECT_THAT(notes(), ElementsAre(Bytes{0x80, 0x3C, 0x5F})) << order.first << " first";
    // Both modules go before the next round; otherwise editor() could find one of the old ones by
    // its type.
    for (const char* type : {cv, generator}) stack().deleteModule(editor(type)->moduleEid());
    settle();
  }
}

// The letters of a chord go up in the steps of those that came later.
TEST_F(CvAndMidiPanels, UndoPlaysNoKeyAgain) {
  hand.click(addModule("Qz05_Keyboard").out<KVButton>("focusBtn"));
  const auto press = [&](char32_t letter, bool down) {
    ui::Event event;
    event.keys = std::u32string(1, letter);
    down ? session().window().keyPressed(event) : session().window().keyReleased(event);
    settle();
  };
  // Both letters go down before either goes up, which makes four notes. The range over the literal
  // includes its closing zero, which is skipped.
  for (const bool down : {true, false})
    for (const char32_t letter : U"ad")
      if (letter) press(letter, down);
  EXPECT_EQ(notes().size(), 4u);
  // The steps that are undone include those in which a letter was still down. Undo may bring back
  // their state but must not send a note for it.
  for (int i = 0; i < 3; ++i) {
    hand.key(session().window(), "Ctrl+Z");
    EXPECT_THAT(notes(), ElementsAre()) << i;
  }
}

TEST_F(CvAndMidiPanels, ASequencedEnvelopeStandsBetweenItsTriggerAndItsTarget) {
  const auto knob = [&]() -> KVKnob& { return editor("Qz05_MonoNote")->out<KVKnob>("_gateAdjKnob"); };
  addModule("Qz05_MonoNote");
  // Set up before the menu item is chosen, since the dialog has to be answered while that choice
  // is still under way.
  hand.inNextDialog([&](ui::Window& window) {
    EXPECT_TRUE(findIn<KVMenuButton>(*window.contentView(), -100)->selectItemWithTitle("Envelope (sequence trigger)"));
    hand.pressInDialog("OK");
  });
  hand.chooseInContextualMenu(knob(), "Add Modulation ...");
  settle();
  // Gives -1 for a module that isn't there. The test can't pass by that: if all three were
  // missing, the envelope's -1 would be compared with -2.
  const auto placeOf = [&](const char* type) {
    const auto panel = stack().stackCtlr().getModuleCtlrForRefString(type);
    return panel ? stack().stackCtlr().positionOf(panel->moduleEid()) : -1;
  };
  const int target = placeOf("Qz05_MonoNote");
  // With the target at place 3, the envelope belongs at 2 and the sequencer at 1, so that the
  // trigger comes before the envelope and the envelope before the knob.
  EXPECT_EQ(placeOf("Qz05_Envelope"), target - 1);
  EXPECT_EQ(placeOf("Qz05_GateSeq"), target - 2);
}

TEST_F(CvAndMidiPanels, AnAddedEnvelopeTurnsItsKnobAlsoAfterReopening) {
  // A function and not a reference, because saveAndOpen() replaces the panel and its knob.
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
  // Below 1.5 before the trigger and at 2 after it, so the knob is really moved by the envelope
  // and didn't just keep a value from the file.
  EXPECT_LT(knob().floatValue(), 1.5f);
  hand.click(editor("Qz05_Envelope")->out<KVButton>("_triggerBtn"));
  run(0.6);
  EXPECT_FLOAT_EQ(knob().floatValue(), 2) << "the envelope holds at its top";
}

TEST_F(CvAndMidiPanels, ACommentThatIsStillBeingTypedIsSaved) {
  const std::string text = "A \"dark\" one\nin two lines";
  KCModuleCtlr& comment = addModule("Qz05_CommentMod");
  hand.click(comment.out<KVButton>("editBtn"));
  // The text is set while the comment is open for editing, and nothing ends the editing before the
  // save. The quotes and the line break must also come through the file.
  comment.out<ui::TextView>("textView").setText(text);
  saveAndOpen();
  EXPECT_EQ(editor("Qz05_CommentMod")->out<ui::TextView>("textView").text(), text);
}

TEST_F(CvAndMidiPanels, AProjectThatHoldsAnInfiniteResultOpensAgain) {
  constexpr int kReciprocal = 3;
  const auto operation = [&]() -> KVMenuButton& { return editor("Qz05_UnaryOp")->out<KVMenuButton>("opMenu"); };
  KCModuleCtlr& unary = addModule("Qz05_UnaryOp");
  addModule("Qz05_ScaleOffset");
  // Setting the value changes just the menu; the call after it tells the panel, as a choice by
  // hand would.
  operation().setIntValue(kReciprocal);
  unary.viewChangedIndexIntValueModFlags(operation().tag(), 0, kReciprocal, 0);
  settle();
  ASSERT_GT(unary.out<KVNumberBox>("outputNumBox").floatValue(), 1e6f);
  saveAndOpen();
  ASSERT_TRUE(editor("Qz05_UnaryOp") && editor("Qz05_ScaleOffset"));
  // The second module is there to show that the modules after the infinite value are read as well,
  // with their own values intact.
  EXPECT_EQ(operation().intValue(), kReciprocal);
  EXPECT_EQ(editor("Qz05_ScaleOffset")->out<KVNumberBox>("_scaleNumBox").floatValue(), 1);
}

TEST_F(CvAndMidiPanels, APadLearnsAMessageOfAnotherProgram) {
  const unsigned port = UdpPeer::freePort();
  {
    using namespace quarlo_model;
    ControllerSpec* tablet = newControllerSpec(program->mm(), kGenericOscSetup);
    tablet->name = tablet->uuid = String::newFromCString(program->mm(), "Tablet");
    tablet->oscPortNum = port;
    // The setup is stored as a file and the program started anew, so that it finds the tablet and
    // listens at its port.
    KaleiFileUtils::saveControllerSpecFile(tablet);
  }
  endProgram();
  startProgram();
  KCModuleCtlr& pads = addModule("Qz05_TripleXY");
  auto &x = pads.out<KVNumberBox>("_targX2NumBox"), &y = pads.out<KVNumberBox>("_targY2NumBox");
  hand.chooseInContextualMenu(x, "Learn Osc");
  const std::string send = "oscsend 127.0.0.1 " + std::to_string(port) + " /pad ff 0.75 0.25";
  // UDP doesn't tell whether a message arrived, so it is sent again on each try until the box
  // shows it. The 0 to 1 of the message becomes -1 to 1 in the pad: 0.75 gives 0.5 and 0.25 gives
  // -0.5.
  EXPECT_TRUE(within(20, [&] {
    EXPECT_EQ(std::system(send.c_str()), 0);
    settle();
    return x.floatValue() == 0.5f;
  }));
  // Only x was told to learn; y takes the second number of the same message.
  EXPECT_EQ(y.floatValue(), -0.5f);
}

TEST_F(CvAndMidiPanels, NamesAndCommentsAreInTheCopyOfAStack) {
  const auto name = [&](const char* type, const char* text) {
    editor(type)->setProperty(quarlo_event::kPropItemName, quarlo_base::Integer::newInteger(program->mm(), 1),
                              quarlo_base::String::newFromCString(program->mm(), text));
  };
  const char* types[] = {"Qz05_TripleXY", "Qz05_FaderBox", "Qz05_ButtonBox", "Qz05_CommentMod"};
  for (const char* type : types) addModule(type), name(type, "A ^pdark^p\none");
  program->finishPass();
  settle();
  rack().duplicateGroup();
  program->finishPass();
  run(0.5);
  // Held to the end of the test, as the loop below reads objects that belong to the engine.
  const quarlo_base::DomainScope scope(application->getEngine());
  auto* project = application->getEngine().getSession(0);
  ASSERT_EQ(project->getNumGroups(), 3u);
  for (const char* type : types) {
    // The copy has its modules in the same order as the original, so the place of a panel also
    // finds the module in group 2.
    const auto place = unsigned(stack().stackCtlr().positionOf(editor(type)->moduleEid()));
    const quarlo_base::Ref<quarlo_base::Object> text = project->getGroup(2)->getModule(place)->getProperty(
        quarlo_event::kPropItemName, 0, quarlo_base::Integer::newInteger(application->getEngine().mm(), 1));
    ASSERT_TRUE(text) << type;
    EXPECT_EQ(dynamic_cast<quarlo_base::String&>(*text).view(), "A ^pdark^p\none") << type;
  }
}

// Files round the coefficient to 1, at which nothing would move.
TEST_F(CvAndMidiPanels, TheLongestSlewIsTheSameAfterReopening) {
  using quarlo_module::SignalProc;
  const auto set = [&](unsigned id, float value) {
    editor("Qz05_SigProc")->setParam(value, id, 0);
    program->finishPass();
    settle();
  };
  // Steps the offset to 1 and reads the first value of the output soon after, while the slew is
  // still near its start. A slew that stood still would show here as no movement.
  const auto outputSoonAfterAStep = [&] {
    set(SignalProc::kOffset, 1);
    auto& engine = application->getEngine();
    auto* module = engine.getSession(0)->getGroup(1)->getModuleByModId(unsigned(editor("Qz05_SigProc")->moduleId()));
    const quarlo_base::DomainScope rendering(engine);
    return as<SignalProc>(module)->cvOf(engine.getRenderContext(), SignalProc::kCvOut)[0];
  };
  addModule("Qz05_SigProc");
  set(SignalProc::kSlew, 100);
  const float before = outputSoonAfterAStep();
  EXPECT_NEAR(before, 0.07, 0.01);
  set(SignalProc::kOffset, 0);
  // The offset went back to 0 before saving, so the second step is as large as the first and the
  // two readings can be compared.
  saveAndOpen();
  run(1);
  EXPECT_NEAR(outputSoonAfterAStep(), before, 0.002);
}

}  // namespace
