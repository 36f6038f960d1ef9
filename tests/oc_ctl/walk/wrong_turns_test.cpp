// One step beside the recipe: what a newcomer does next.
#include "model/modules/cv/dual_lfo.h"
#include "model/modules/sequencers/param_ids.h"
#include "model/rack/stack_io/group_in.h"
#include "oc_ctl/editors/kv_mapping_list_item.h"
#include "oc_ctl/song/song_fixture.h"
#include "platform/ui/outline_view.h"
#include "platform/ui/text_field.h"
#include "support/stored_setup.h"
#include "views/kv_fader_pad.h"
#include "views/kv_knob.h"
#include "views/kv_label.h"
#include "views/kv_menu_button.h"
#include "views/kv_module_scroll_view.h"
#include "views/kv_number_box.h"
#include "views/kv_slider_row2.h"
#include "views/kv_xy_pad.h"

namespace {

// Modules are added as a newcomer would, by double click or drag from the library. Whether they
// are connected is then read from the engine's stack, not from what the panels show.
class WrongTurns : public Song {
 protected:
  ui::OutlineView& library() { return *allIn<ui::OutlineView>(*session().window().contentView()).at(0); }
  // In the library, as it opens: "Note Sequencer" and its types.
  void addFromLibrary(int row) {
    // Rows are 20 high and y counts from the bottom, so this hits the middle of a row: in a
    // library 400 high, row 1 is at 370 and row 4 at 310. Row numbers count what is unfolded at
    // the moment.
    auto& library = this->library();
    hand.doubleClick(library, {60, library.frame().h - 20 * row - 10});
    did();
  }
  KVModuleScrollView& column() { return *allIn<KVModuleScrollView>(*stack().stackCtlr().stackBox()).at(0); }
  // The place is in the column's own coordinates; a point taken from a panel has to be converted
  // first.
  void drop(int row, ui::Point place) {
    hand.drop(library(), {60, library().frame().h - 20 * row - 10}, column(), place);
    did();
  }
  void closeSlots() {
    // The slot is looked up again after each deletion, until none is left. did() lets one deletion
    // take effect before the next search.
    while (KCModuleCtlr* slot = editor("Qz05_Placeholder")) {
      stack().deleteModule(slot->moduleEid());
      did();
    }
  }
  // The module must be in the shown stack, since the result of editor() is used without a check.
  // Smaller numbers stand higher in the column.
  int placeOf(const char* type) { return stack().stackCtlr().positionOf(editor(type)->moduleEid()); }
  bool plays(const char* sequencer, const char* instrument) {
    const auto module = [&](const char* type) {
      return engineStack().getModuleByModId(unsigned(editor(type)->moduleId()));
    };
    // Only the first MIDI input of the instrument counts. Both modules must exist, so tests assert
    // the editor first where an addition could fail.
    const auto* in = module(instrument)->getPort(quarlo_primitive::kMidiPort, quarlo_primitive::kInputPort, 0);
    return module(sequencer)->getPortByParamId(quarlo_module::kNsMidiOutPortID)->isConnectedTo(in);
  }
  KVNumberBox& tempo() { return session().transportCtlr().out<KVNumberBox>("_bpmNumBox"); }
  // Types the digits without Return and leaves the value pending. What the test does next has to
  // bring it into effect.
  void typeTempo(const char* digits) {
    hand.click(tempo());
    for (; *digits; ++digits) hand.key(session().window(), std::string(1, *digits));
    ASSERT_TRUE(tempo().hasPendingValue());
  }
  float tempoOfEngine() {
    // The typed value needs this time to arrive. The tempo is then read from the transport and not
    // from the number box, which could show digits that nobody has taken over.
    settle();
    return session().transportCtlr().tempo();
  }
};

TEST_F(WrongTurns, AnotherSequencerPlaysTheInstrumentThatIsThere) {
  addFromLibrary(1);
  ASSERT_TRUE(editor("Qz05_MonoNote"));
  addModule("Qz05_AudioPlayer");
  addModule("Qz05_AudioDelay");
  // The player and the delay stay behind without a sequencer; the next one has to find its place
  // directly above the player and connect to it.
  stack().deleteModule(editor("Qz05_MonoNote")->moduleEid());
  did();
  addFromLibrary(4);
  ASSERT_TRUE(editor("Qz05_ChordSeq"));
  EXPECT_EQ(placeOf("Qz05_ChordSeq") + 1, placeOf("Qz05_AudioPlayer"));
  EXPECT_TRUE(plays("Qz05_ChordSeq", "Qz05_AudioPlayer"));
}

TEST_F(WrongTurns, ASequencerWithoutASlotPlaysTheInstrumentThatFillsItsOwn) {
  addFromLibrary(1);
  stack().deleteModule(editor("Qz05_MonoNote")->moduleEid());
  did();
  // The second sequencer arrives while there is no instrument yet, so the connection can only be
  // made when the player is added.
  addFromLibrary(4);
  addModule("Qz05_AudioPlayer");
  EXPECT_TRUE(plays("Qz05_ChordSeq", "Qz05_AudioPlayer"));
}

TEST_F(WrongTurns, AnotherInstrumentIsHeardThroughTheEffectsThatAreThere) {
  addModule("Qz05_AudioPlayer");
  addModule("Qz05_AudioDelay");
  stack().deleteModule(editor("Qz05_AudioPlayer")->moduleEid());
  did();
  // Unfolding this group changes which row is which: row 5 is now the drum kit.
  library().setExpandedNames({"Audio Synths"});
  addFromLibrary(5);
  ASSERT_TRUE(editor("Qz05_DrumKit"));
  // The new instrument has to stand right above the delay that the old one left behind, and feed
  // it.
  EXPECT_EQ(placeOf("Qz05_DrumKit") + 1, placeOf("Qz05_AudioDelay"));
  const auto audio = [&](const char* type, quarlo_primitive::PortMode mode) {
    return engineStack()
        .getModuleByModId(unsigned(editor(type)->moduleId()))
        ->getPort(quarlo_primitive::kAudioPort, mode, 0);
  };
  EXPECT_TRUE(audio("Qz05_DrumKit", quarlo_primitive::kOutputPort)
                  ->isConnectedTo(audio("Qz05_AudioDelay", quarlo_primitive::kInputPort)));
}

TEST_F(WrongTurns, AnInstrumentGoesBelowItsSequencerAlsoUnderAnEffect) {
  // With no slots left, the place must follow from the modules that are there.
  closeSlots();
  addModule("Qz05_AudioDelay");
  addFromLibrary(1);
  library().setExpandedNames({"Audio Synths"});
  addFromLibrary(5);
  // The delay was there first and stays on top. The instrument must join the sequencer below it
  // instead of going above the effect.
  EXPECT_LT(placeOf("Qz05_AudioDelay"), placeOf("Qz05_MonoNote"));
  EXPECT_TRUE(plays("Qz05_MonoNote", "Qz05_DrumKit"));
}

TEST_F(WrongTurns, AnInstrumentThatIsDroppedBelowAnEffectStaysThere) {
  closeSlots();
  addModule("Qz05_AudioDelay");
  library().setExpandedNames({"Audio Synths"});
  // This point lies near the bottom of the column, below the delay. A drop states the place, so
  // the instrument is not moved above the effect.
  drop(5, {300, 10});
  ASSERT_TRUE(editor("Qz05_DrumKit"));
  EXPECT_EQ(placeOf("Qz05_DrumKit"), placeOf("Qz05_AudioDelay") + 1);
}

TEST_F(WrongTurns, ASequencerThatIsDroppedBelowAnInstrumentPlaysIt) {
  for (const char* type : {"Qz05_MonoNote", "Qz05_AudioPlayer"}) addModule(type);
  stack().stackCtlr().collapseAll();
  const auto& instrument = *editor("Qz05_AudioPlayer")->panel();  // below it waits the hint that asks for an effect
  // Two units above the lower edge of the player's panel, so the drop still meets the panel and
  // not what waits beneath it.
  drop(2, instrument.convert({300, 2}, column()));
  ASSERT_TRUE(editor("Qz05_PolyNote"));
  EXPECT_TRUE(plays("Qz05_PolyNote", "Qz05_AudioPlayer"));
  // Dropped at the very bottom, with another sequencer already playing the instrument, this one
  // must be connected as well.
  drop(4, {300, 10});
  ASSERT_TRUE(editor("Qz05_ChordSeq"));
  EXPECT_TRUE(plays("Qz05_ChordSeq", "Qz05_AudioPlayer"));
}

TEST_F(WrongTurns, ATypedTempoCountsWhateverComesNext) {
  KCModuleCtlr& sequencer = addModule("Qz05_MonoNote");
  typeTempo("60");
  // The click goes to a step of the sequencer, outside the number box, and has to take over the
  // pending 60.
  hand.click(sequencer.out<KVSliderRow2>("_pitchRow"), {20, 20});
  EXPECT_EQ(tempoOfEngine(), 60) << "a step";
  typeTempo("200");
  // Space must do two things here: take over the 200 and start the transport. Neither may swallow
  // the other.
  hand.key(session().window(), "Space");
  EXPECT_EQ(tempoOfEngine(), 200) << "the start";
  EXPECT_TRUE(session().transportCtlr().running());
  typeTempo("90");
  hand.key(session().window(), "Ctrl+R");
  EXPECT_EQ(tempoOfEngine(), 90) << "the menu";
}

TEST_F(WrongTurns, ACommentEndsWithAClickElsewhere) {
  KCModuleCtlr& comment = addModule("Qz05_CommentMod");
  KCModuleCtlr& sequencer = addModule("Qz05_MonoNote");
  // The window is made tall enough for both panels, so that the click below can reach the
  // sequencer.
  session().window().setSize({1280, 1050});
  settle();
  hand.click(comment.out<KVView>("editBtn"));
  ASSERT_TRUE(comment.out<ui::TextView>("textView").isEditing());
  hand.click(sequencer.out<KVSliderRow2>("_pitchRow"), {20, 20});
  // While the comment was still being edited, Space would go into its text. The running transport
  // shows that the click ended the editing.
  hand.key(session().window(), "Space");
  EXPECT_TRUE(session().transportCtlr().running());
}

TEST_F(WrongTurns, EachAuxStackHearsABusOfItsOwn) {
  std::string proposed;
  const auto add = [&] {
    // The handler has to be in place before the command opens the dialog. It notes the proposed
    // name and then accepts it unchanged.
    hand.inNextDialog([&](ui::Window& window) {
      proposed = firstIn<ui::TextField>(*window.contentView(), [](auto& field) { return field.editable(); })->text();
      hand.pressButton(window, "OK");
    });
    command(kNewAuxStack);
    run(0.3);
  };
  const auto bus = [&](size_t place) {
    const auto* sources = engineStack(place).getGroupInModule()->getPortRefList(GroupIn::kAudioIn);
    // Gives the port of the first source only, and 0 where the stack hears nothing.
    return sources && sources->size() ? sources->get(0).asPortRef().portId : 0;
  };
  add();
  add();
  EXPECT_EQ(proposed, "Aux 2");
  // Two stacks were there from the start, so the new ones stand at places 2 and 3.
  ASSERT_EQ(rack().numGroups(), 4);
  EXPECT_EQ(bus(2), 100);
  EXPECT_EQ(bus(3), 101);
  // The answer to the question that deleting asks, arranged ahead of the command.
  hand.pressInDialog("OK");
  // The command deletes the stack that is shown, here the first Aux stack with bus 100.
  rack().showGroupAt(2);
  command(kDeleteStack);
  run(0.3);
  ASSERT_EQ(rack().numGroups(), 3);
  // The name and the bus that became free are given out again. Aux 2 has moved up to place 2 and
  // must keep its bus 101, while the new stack at place 3 gets 100.
  add();
  EXPECT_EQ(proposed, "Aux 1");
  EXPECT_EQ(bus(2), 101);
  EXPECT_EQ(bus(3), 100);
}

TEST_F(WrongTurns, NamesOfPadsFadersAndButtonsAreShownAgain) {
  struct Named {
    const char *type, *label;
  };
  constexpr Named kNamed[] = {{"Qz05_TripleXY", "_voice2Label"},
                              {"Qz05_FaderBox", "_fader8Label"},
                              {"Qz05_ButtonBox", "_fader8Label"},
                              {"Qz05_AudioMixer", "channelLabel3"},
                              {"Qz05_DrumSeq", "_track2Label"}};
  // The label is looked up by type each time, as reopening and changing the stack both put other
  // panels in place.
  const auto text = [&](const Named& one) { return editor(one.type)->out<KVLabel>(one.label).stringValue(); };
  for (const Named& one : kNamed) addModule(one.type).out<KVLabel>(one.label).setLabel("Wind", true);
  did();
  saveAndReopen();
  for (const Named& one : kNamed) EXPECT_EQ(text(one), "Wind") << one.type;
  command(kDuplicateStack);
  run(0.5);
  // The copy stands at place 2 and must be shown, or editor() would find the labels of the
  // original again.
  rack().showGroupAt(2);
  settle();
  for (const Named& one : kNamed) EXPECT_EQ(text(one), "Wind") << one.type << ", in the copy";
}

TEST_F(WrongTurns, LearningWithoutASetupSaysWhatItLacks) {
  KCModuleCtlr& lfo = addModule("Qz05_Lfo");
  for (const char* item : {"Learn MIDI CC", "Learn Osc"}) {
    // Set anew for each item, so the dialog of the first can't hide that the second stayed silent.
    bool told = false;
    hand.inNextDialog([&](ui::Window& window) {
      told = true;
      hand.pressButton(window, "Ok");
    });
    hand.chooseInContextualMenu(lfo.out<KVKnob>("_levelAKnob"), item);
    settle();
    EXPECT_TRUE(told) << item;
  }
}

TEST_F(WrongTurns, TheKeysOfThePanelInFrontAreItsOwn) {
  addModule("Qz05_Lfo").editMidiOscMappings();
  ui::Window* window = hand.window("MIDI/OSC Mappings for Stack 1 LFO");
  ASSERT_TRUE(window);
  hand.key(*window, "Ctrl+W");
  // The shortcut closes the window that has the keys. The session behind it must stay open.
  EXPECT_FALSE(window->visible());
  EXPECT_TRUE(program->sessionCtlr());
}

// The order of the bases matters: StoredSetup is constructed first, so its setup is there before
// the program starts, and it is destroyed last.
class LearnedByHand : protected StoredSetup, public WrongTurns {};

TEST_F(LearnedByHand, AControllerNumberThatIsTypedMovesTheParameter) {
  KCModuleCtlr& lfo = addModule("Qz05_Lfo");
  lfo.editMidiOscMappings();
  settle();
  ui::Window& window = *hand.window("MIDI/OSC Mappings for Stack 1 LFO");
  auto& row = *firstIn<KVMappingListItem>(*window.contentView(),
                                          [](auto& item) { return item.paramId == quarlo_module::DualLfo::kLevel; });
  // The type is chosen before the number, as the number means something only for a chosen type of
  // message.
  hand.choose(*findIn<KVMenuButton>(row, KVMappingListItem::MidiType), "MIDI CC");
  hand.click(*findIn<KVNumberBox>(row, KVMappingListItem::MidiNumber));
  // The typed 21 has to be the number that kKnob stands for, since the message below is sent with
  // kKnob. Return ends the entry.
  for (const char* key : {"2", "1", "Return"}) hand.key(window, key);
  play({0xB0, kKnob, 32});
  // A controller value of 32 out of 127 puts the knob at about 0.252.
  EXPECT_NEAR(lfo.out<KVKnob>("_levelAKnob").floatValue(), 32 / 127.f, 0.01f);
}

TEST_F(LearnedByHand, APadAndAFaderLearnWhatTheHandMoves) {
  const auto learn = [&](const KVView& view) {
    hand.chooseInContextualMenu(view, "Learn MIDI CC");
    // The two messages sweep the controller over its whole range and leave it at the top, so a
    // learned target ends at its maximum.
    play({0xB0, kKnob, 0});
    play({0xB0, kKnob, 127});
    run(0.5);
  };
  KCModuleCtlr& faders = addModule("Qz05_FaderBox");
  const float before = faders.out<KVNumberBox>("_targ2NumBox").floatValue();
  learn(faders.out<KVFaderPad>("_cc2FaderPad"));
  EXPECT_NE(faders.out<KVNumberBox>("_targ2NumBox").floatValue(), before);
  // Both parts learn the same controller number. Without the fader box, only the pad is left to
  // answer it.
  stack().deleteModule(faders.moduleEid());
  did();
  KCModuleCtlr& pads = addModule("Qz05_TripleXY");
  learn(pads.out<KVXyPad>("_xy3Pad"));
  EXPECT_EQ(pads.out<KVNumberBox>("_targX3NumBox").floatValue(), 1);
}

}  // namespace
