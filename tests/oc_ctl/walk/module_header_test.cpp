// What the header of every module offers, against the real engine.
#include "model/modules/clock/groove_clock.h"
#include "model/modules/cv/dual_lfo.h"
#include "model/rack/module/param_detail.h"
#include "model/runtime/events/dispatcher_ids.h"
#include "oc_ctl/editors/kv_mapping_list_item.h"
#include "oc_ctl/routing/kc_routing_ctlr.h"
#include "oc_ctl/support/studio.h"
#include "platform/ui/text_field.h"
#include "support/stored_setup.h"
#include "views/kv_button.h"
#include "views/kv_item_picker.h"
#include "views/kv_knob.h"
#include "views/kv_list_view.h"
#include "views/kv_menu_button.h"
#include "views/kv_number_box.h"

namespace {

// Starts each test with a running program and an LFO in Stack 1. StoredSetup is the first base, so
// it is built before Studio and outlives it.
class ModuleHeader : protected StoredSetup, public Studio {
 protected:
  ModuleHeader() {
    startProgram();
    panel = &addModule("Qz05_Lfo");
  }
  // The model behind the panel, looked up by its place in the stack at each call. Importing or
  // deleting modules can shift places, so the position is not kept.
  quarlo_model::StandardModule& module() {
    auto* stackModel = application->getEngine().getSession(0)->getGroup(1);
    return *stackModel->getModule(unsigned(stack().stackCtlr().positionOf(panel->moduleEid())));
  }
  void inDetailMenu(const std::string& title) { hand.choose(panel->out<ui::View>("_detailMenu"), title); }
  KCModuleCtlr* panel = nullptr;
};

TEST_F(ModuleHeader, AKnobIsLearnedSeenChangedAndLetGo) {
  constexpr unsigned kLevel = 112;
  auto& level = panel->out<KVKnob>("_levelAKnob");
  hand.chooseInContextualMenu(level, "Learn MIDI CC");
  // Controller 21 on the first channel: the first message is there to be learned, the second to be
  // followed. 32 / 127 is about 0.252, within the tolerance.
  play({0xB0, 21, 64});
  play({0xB0, 21, 32});
  EXPECT_NEAR(level.floatValue(), 32 / 127.f, 0.01f);

  inDetailMenu("Edit MIDI/OSC Mappings");
  settle();
  ui::Window* window = hand.window("MIDI/OSC Mappings for Stack 1 LFO");
  ASSERT_TRUE(window);
  KVMappingListItem* row =
      firstIn<KVMappingListItem>(*window->contentView(), [](auto& item) { return item.paramId == kLevel; });
  ASSERT_TRUE(row);
  auto& number = *findIn<KVNumberBox>(*row, KVMappingListItem::MidiNumber);
  auto& type = *findIn<KVMenuButton>(*row, KVMappingListItem::MidiType);
  EXPECT_EQ(type.selectedItemTitle(), "MIDI CC");
  EXPECT_EQ(type.numItems(), 2) << "a note can only be learned";
  EXPECT_EQ(number.intValue(), 21);
  savePicture(*window, "mappings");

  // Learning again from the row replaces the assignment: the note takes the place of controller 21
  // in the menu and in the module.
  hand.click(*findIn<KVButton>(*row, KVMappingListItem::MidiLearn));
  play({0x90, 60, 100});
  EXPECT_EQ(type.selectedItemTitle(), "MIDI Note");
  EXPECT_EQ(module().getParamDetailById(kLevel, 0, false)->midiAssnNum, 60);
  // Read after the note, which may have moved the knob itself. From here on controller 21 must
  // change nothing.
  const float before = level.floatValue();
  play({0xB0, 21, 127});
  EXPECT_EQ(level.floatValue(), before) << "the controller has let go";

  // With the type at None the note just learned must not reach the knob either, and the module
  // must have dropped the assignment.
  hand.choose(type, "None");
  play({0x90, 60, 100});
  EXPECT_EQ(level.floatValue(), before);
  EXPECT_EQ(module().getParamDetailById(kLevel, 0, false)->midiAssnType, quarlo_model::kNoAssignment);
}

TEST_F(ModuleHeader, ARowAsksForAnAddressOnlyWhileOscIsOn) {
  inDetailMenu("Edit MIDI/OSC Mappings");
  settle();
  auto& row = *allIn<KVMappingListItem>(*hand.window("MIDI/OSC Mappings for Stack 1 LFO")->contentView()).at(0);
  auto& osc = *findIn<KVMenuButton>(row, KVMappingListItem::OscOn);
  // A row asks when one of its direct subviews is a text field that is not hidden.
  const auto asks = [&] {
    return std::ranges::any_of(
        row.subviews(), [](const auto& view) { return dynamic_cast<ui::TextField*>(view.get()) && !view->hidden(); });
  };
  EXPECT_FALSE(asks());
  hand.choose(osc, "On");
  EXPECT_TRUE(asks());
  // An unrelated change makes the module report its mapping again. The row must not take the
  // missing address for OSC being off and close the field.
  hand.choose(*findIn<KVMenuButton>(row, KVMappingListItem::MidiType), "MIDI CC");
  settle();
  EXPECT_TRUE(asks()) << "the module's answer has no address yet";
  EXPECT_EQ(osc.selectedItemTitle(), "On");
  hand.choose(osc, "Off");
  settle();
  EXPECT_FALSE(asks());
}

TEST_F(ModuleHeader, ARowFindsItsOscPortOnceThatIsListed) {
  constexpr unsigned kPort = 2600;
  const unsigned level = quarlo_module::DualLfo::kLevel;
  // The mapping is stored before the window opens, with a port that the program has not announced
  // yet.
  auto* detail =
      quarlo_model::ParamDetail::newDetail(program->mm(), level, 0, panel->paramMetaForParamId(int(level))->offset);
  detail->oscAssignAddr = quarlo_base::String::newFromCString(program->mm(), "/level");
  detail->oscPortNum = kPort;
  panel->setProperty(quarlo_event::kPropParamDetail, nullptr, detail);
  inDetailMenu("Edit MIDI/OSC Mappings");
  settle();

  auto* ports = quarlo_base::ArrayList::newArray(program->mm());
  // The stored port is second in the list, so a row that simply took the first entry would show
  // 2599 and fail.
  for (const unsigned port : {kPort - 1, kPort}) ports->add(quarlo_base::Integer::newInteger(program->mm(), int(port)));
  program->propertyChanged(*quarlo_event::PropertyChangedMessage::newMsg(
      program->mm(), {}, {}, quarlo_event::kActiveOscPorts, nullptr, ports));
  settle();
  auto* row = firstIn<KVMappingListItem>(*hand.window("MIDI/OSC Mappings for Stack 1 LFO")->contentView(),
                                         [&](auto& item) { return item.paramId == level; });
  EXPECT_EQ(findIn<KVMenuButton>(*row, KVMappingListItem::OscPort)->selectedItemTitle(), "2600");
}

TEST_F(ModuleHeader, AnAddressIsStoredWithThePortThatItsRowShows) {
  inDetailMenu("Edit MIDI/OSC Mappings");
  settle();
  // The ports arrive while the window is open. No port was chosen for this row, so it shows the
  // first one, 2599.
  auto* ports = quarlo_base::ArrayList::newArray(program->mm());
  for (const int port : {2599, 2600}) ports->add(quarlo_base::Integer::newInteger(program->mm(), port));
  program->propertyChanged(*quarlo_event::PropertyChangedMessage::newMsg(
      program->mm(), {}, {}, quarlo_event::kActiveOscPorts, nullptr, ports));
  settle();
  auto& row = *allIn<KVMappingListItem>(*hand.window("MIDI/OSC Mappings for Stack 1 LFO")->contentView()).at(0);
  hand.choose(*findIn<KVMenuButton>(row, KVMappingListItem::OscOn), "On");
  // The result is not needed. The request itself brings the mappings back to the row, which must
  // keep its open address field.
  panel->getProperty(quarlo_event::kPropParamDetailMap);  // the window was left and entered again
  settle();
  auto& address = *firstIn<ui::TextField>(row, [](auto&) { return true; });
  address.setText("/level");
  // Setting the text from code does not commit it; action() does what the field does when the
  // musician has finished typing.
  address.action();
  settle();
  // Read from the module and not from the row, to see that the port went along with the address
  // although no one picked it.
  const auto* detail = module().getParamDetailById(row.paramId, row.index, false);
  ASSERT_TRUE(detail);
  EXPECT_EQ(detail->oscPortNum, 2599u);
}

TEST_F(ModuleHeader, AButtonThatSendsAnEventHasNothingToLearn) {
  KCModuleCtlr& sequencer = addModule("Qz05_MonoNote");
  // Counts the buttons that were checked, so that the loop cannot pass by skipping everything.
  int buttons = 0;
  for (const auto& [tag, binding] : sequencer.bindings()) {
    // Not every binding belongs to a button, and those that set a parameter may well be learned;
    // both are skipped.
    const auto* button = findIn<KVButton>(*sequencer.panel(), tag);
    if (!button || binding->getType() != quarlo_model::Binding::kEvent) continue;
    ++buttons;
    EXPECT_FALSE(button->contextualMenu()) << button->label();
  }
  EXPECT_GT(buttons, 0);
}

TEST_F(ModuleHeader, TheMasterClockStays) {
  // The clock is in the first group, not in the musician's stack, and is looked for in both
  // columns: tab 0 is the stack, tab 1 the routing.
  rack().showGroupAt(0);
  for (const int tab : {0, 1}) {
    stack().showStackTab(tab);
    settle();
    const KCStackCtlr& column = tab ? stack().routingCtlr() : stack().stackCtlr();
    // The answer is prepared first, because the dialog opens inside the choice of the menu item.
    hand.pressInDialog("OK");
    hand.choose(column.getModuleCtlrForRefString("Qz05_GrvClk")->out<ui::View>("_detailMenu"), "Delete Module");
    settle();
    EXPECT_TRUE(application->getEngine().getSession(0)->getMasterClock()) << "nothing would ever play again";
  }
}

TEST_F(ModuleHeader, SettingsAreStoredUnderANameAndLoadedAgain) {
  auto& level = panel->out<KVKnob>("_levelAKnob");
  // Sets the level in the model and not at the knob, then settles so that the knob has followed
  // before it is read.
  const auto levelIs = [&](float value) {
    module().setParamById(quarlo_module::DualLfo::kLevel, 0, quarlo_primitive::ParamValue(value), {});
    settle();
  };
  levelIs(0.25f);
  hand.inNextDialog([&](ui::Window& dialog) {
    auto* name = firstIn<ui::TextField>(*dialog.contentView(), [](auto& field) { return field.editable(); });
    // The slash cannot stay in the name: the picker later lists it as "Softer".
    name->setText("Soft/er");
    name->textChanged();
    savePicture(dialog, "export-module");
    hand.pressButton(dialog, "Export");
  });
  inDetailMenu("Export Module");
  run(0.3);
  // Moves the level away from the stored 0.25, so that loading has something to bring back.
  levelIs(0.75f);
  EXPECT_FLOAT_EQ(level.floatValue(), 0.75f);

  panel->showModuleSettings();
  ui::Window* window = hand.window("Settings: Stack 1 : LFO");
  ASSERT_TRUE(window);
  auto* picker = allIn<KVItemPicker>(*window->contentView()).at(0);
  ASSERT_EQ(picker->numItems(), 1);
  EXPECT_EQ(picker->delegate()->labelForItem(0, 0, 0), "Softer");
  hand.click(*picker, {40, picker->frame().h - 8});
  run(0.3);
  EXPECT_FLOAT_EQ(level.floatValue(), 0.25f);
  EXPECT_EQ(picker->selectedItem(), 0);
  savePicture(*window, "module-settings");
  levelIs(0.5f);
  // A drag at the knob is an edit by the musician, and it has to clear the picker's selection,
  // from 0 to -1.
  hand.press(level, Hand::middle(level));
  hand.moveTo(level, Hand::middle(level) + ui::Point{0, 9});
  hand.release();
  EXPECT_EQ(picker->selectedItem(), -1) << "no longer what is stored";

  // Out of one module's well, into another one.
  addModule("Qz05_Lfo");
  ui::Ref<KCModuleCtlr> other;
  // The new module's id is not known here, so the eight ids after the panel's are tried until one
  // has an editor.
  for (int id = panel->moduleId() + 1; !other && id < panel->moduleId() + 9; ++id)
    other = stack().stackCtlr().getModuleCtlrForModId(id);
  ASSERT_TRUE(other);
  // The level as the drag left it, which is not the stored 0.25. The other module has to receive
  // the current settings.
  const float dragged = level.floatValue();
  const auto& from = panel->out<ui::View>("_presetWell");
  const auto& to = other->out<ui::View>("_presetWell");
  hand.drop(from, Hand::middle(from), to, Hand::middle(to));
  run(0.3);
  EXPECT_FLOAT_EQ(other->out<KVKnob>("_levelAKnob").floatValue(), dragged);
}

TEST_F(ModuleHeader, AStoredSequencerIsImportedToWhereItIsHeard) {
  const std::string file = folder / "Riff.kmod";
  KCModuleCtlr& sequencer = addModule("Qz05_MonoNote");
  // The file has to be written before the module goes, hence the settle. After the deletion the
  // sequencer reference is dead.
  sequencer.startExportPresetToPath(file);
  settle();
  stack().deleteModule(sequencer.moduleEid());
  const entityId instrument = addModule("Qz05_DrumKit").moduleEid();
  // The name is given in advance, since importModule() asks for the file while it runs.
  hand.nameFileInDialog(file);
  stack().importModule();
  run(0.3);
  ASSERT_TRUE(editor("Qz05_MonoNote"));
  // The drum kit was there first, yet the sequencer has to be put before it, since notes run down
  // the stack to the instrument.
  EXPECT_LT(stack().stackCtlr().positionOf(editor("Qz05_MonoNote")->moduleEid()),
            stack().stackCtlr().positionOf(instrument));
}

TEST_F(ModuleHeader, ItsWindowsTakeTheProjectsKeys) {
  auto& level = panel->out<KVKnob>("_levelAKnob");
  const float before = level.floatValue();
  // Makes one edit that can be undone; the undo is then sent to the settings window instead of the
  // main one.
  hand.press(level, Hand::middle(level));
  hand.moveTo(level, {15, -20});
  hand.release();
  EXPECT_NE(level.floatValue(), before);
  panel->showModuleSettings();
  ui::Window* window = hand.window("Settings: Stack 1 : LFO");
  ASSERT_TRUE(window);
  hand.key(*window, "Ctrl+Z");
  settle();
  EXPECT_FLOAT_EQ(level.floatValue(), before);
  // Space has to start the master clock from this window as well.
  hand.key(*window, "Space");
  EXPECT_EQ(
      application->getEngine().getSession(0)->getMasterClock()->getIntParamById(quarlo_module::GrooveClock::kRunState),
      1);
}

TEST_F(ModuleHeader, WindowsOfAModuleGoWithIt) {
  addModule("Qz05_MonoNote").editMidiOscMappings();
  const std::string title = "MIDI/OSC Mappings for Stack 1 MonoNote";
  EXPECT_TRUE(hand.window(title));
  editor("Qz05_MonoNote")->showModuleSettings();
  EXPECT_TRUE(hand.window("Settings: Stack 1 : MonoNote"));
  // The editor is looked up again at each use and no reference is kept, because the deletion
  // destroys it.
  stack().deleteModule(editor("Qz05_MonoNote")->moduleEid());
  // The deletion is carried through to the windows in a pass of the program, so they are looked
  // for after it.
  program->finishPass();
  settle();
  EXPECT_FALSE(hand.window(title));
  EXPECT_FALSE(hand.window("Settings: Stack 1 : MonoNote"));
}

}  // namespace
