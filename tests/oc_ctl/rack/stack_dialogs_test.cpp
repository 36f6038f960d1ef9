// What a musician does with a stack as a whole: its presets, its ways in and out, the library.
#include <filesystem>

#include "model/media/files/kalei_file_utils.h"
#include "model/rack/document/preset_detail.h"
#include "model/rack/stack_io/group_out.h"
#include "oc_ctl/app/main_menu.h"
#include "oc_ctl/rack/stack_library.h"
#include "oc_ctl/support/studio.h"
#include "platform/ui/buttons.h"
#include "platform/ui/color_well.h"
#include "platform/ui/qt/qt_drag.h"
#include "platform/ui/text_field.h"
#include "views/kv_button.h"
#include "views/kv_item_picker.h"
#include "views/kv_label.h"
#include "views/kv_list_view.h"
#include "views/kv_menu_button.h"
#include "views/kv_midi_clip_well.h"
#include "views/kv_multi_button.h"
#include "views/kv_number_box.h"
#include "views/kv_slider.h"
#include "views/kv_tabs_button.h"

using namespace quarlo_model;

namespace {

// Every test starts with the program running and two groups in the rack. Dialogs are answered by
// handlers that have to be registered before the call that opens them, which is why the code reads
// backwards: first what is done in the dialog, then what opens it.
class StackDialogs : public Studio {
 protected:
  StackDialogs() { startProgram(); }

  // Looked up afresh at each call, so that no reference is kept across steps that may change the
  // session.
  Group& group() { return *application->getEngine().getSession(0)->getGroup(unsigned(groupIndex)); }
  const PresetDetail& preset(size_t n) { return *group().getPresetDetail(n); }
  // Registers what happens in the next dialog: act fills it in, a picture is saved if a folder for
  // pictures is set and a name is given, and then the button with this title is pressed. The
  // actions mostly capture the test's locals by reference, so the dialog has to come up before
  // those go out of scope. If no button has the title, none is pressed.
  void inDialog(const std::string& picture, std::function<void(ui::View&)> act, const char* button = "OK") {
    hand.inNextDialog([=, this](ui::Window& window) {
      act(*window.contentView());
      // Lets the effects of act be handled before the picture is taken and the button pressed.
      ui::App::pump();
      if (!pictures().empty() && !picture.empty()) window.picture()->save(pictures() + "/" + picture + ".png");
      for (auto* push : allIn<ui::PushButton>(*window.contentView()))
        if (push->title() == button) return push->press();
    });
  }
  static void type(ui::TextControl& field, const std::string& text) { field.typed(text); }
  // A missing tag is recorded as a failure but does not end the test, so some view has to be
  // returned all the same; what follows then works on the wrong control, and the first failure is
  // the one to read.
  static KVView& tagged(ui::View& panel, int tag) {
    for (KVView* view : allIn<KVView>(panel))
      if (view->tag() == tag) return *view;
    ADD_FAILURE() << "no control with tag " << tag;
    return *allIn<KVView>(panel).front();
  }
  // Fields that cannot be edited are left out, so the indices used by the tests count only those a
  // user can type into: in the preset dialog 0 is the name and 1 the key.
  static std::vector<ui::TextField*> fields(ui::View& panel) {  // that can be typed into, from the top
    std::vector<ui::TextField*> found;
    for (ui::TextField* field : allIn<ui::TextField>(panel))
      if (field->editable()) found.push_back(field);
    return found;
  }
  // The group at index 0 is the clock's; the tests work on the one after it.
  int groupIndex = 1;
};

TEST_F(StackDialogs, ADialogEditsThePresetItWasOpenedFor) {
  auto& panel = stack().groupPresetCtlr();
  hand.click(panel.out<ui::View>("_dupPresetBtn"));
  ASSERT_EQ(stack().numPresets(), 2);
  const std::string second = textOf(preset(1).name);
  auto& picker = panel.picker();
  // A point 15 below the top edge of the first row. The copy was made from this row, so the double
  // click below opens the dialog for preset 0 and not for its copy.
  const ui::Point first{100, picker.itemRect(0).y + 15};
  inDialog("preset-detail", [&](ui::View& dialog) {
    // The line break must not become part of the name, which is expected to be just "Intro"
    // afterwards.
    type(*fields(dialog)[0], "Intro\n");
    type(*fields(dialog)[1], "xq");
    EXPECT_EQ(fields(dialog)[1]->text(), "q") << "one letter";
    type(*fields(dialog)[1], "q7");
    EXPECT_EQ(fields(dialog)[1]->text(), "q") << "letters only";
    tagged(dialog, -5).setIntValue(8);
    auto& rating = as<KVMenuButton>(tagged(dialog, -1));
    rating.selectItemWithTitle("***");
    allIn<ui::ColorWell>(dialog)[0]->setColor({1, 0, 0});
    // An update for preset 1 arrives while the dialog for preset 0 is open. If the dialog followed
    // it, OK would write the values into the wrong preset; the check that the second name is
    // unchanged guards against that.
    stack().groupPresetCtlr().presetDetailUpdatedForGroup(1, true);  // the playlist went on meanwhile
  });
  hand.doubleClick(picker, first);
  settle();
  EXPECT_EQ(textOf(preset(0).name), "Intro");
  EXPECT_EQ(preset(0).lengthInBeats, 8);
  // 8 beats and the other preset's 4 make 12, which is three bars of four and no beat left over.
  EXPECT_EQ(panel.out<KVLabel>("_playCountLbl").stringValue(), "(3:0)") << "with the four beats of the other";
  // Three stars are stored as 4, one more than are shown.
  EXPECT_EQ(preset(0).rating, 4);
  EXPECT_EQ(preset(0).keyAssn, 'q');
  ASSERT_TRUE(preset(0).color);
  EXPECT_EQ(preset(0).color->red, 1);
  EXPECT_EQ(textOf(preset(1).name), second);
  EXPECT_EQ(stack().labelForItem(0, 0, 0), "Intro");

  // Its key chooses it.
  stack().setPreset(1);
  // The change of preset takes effect only while the program runs. After the key below there is no
  // such run, so the test asks for the next preset there and not for the current one.
  run(2.5);
  ASSERT_EQ(group().getCurrPresetNum(), 1u);
  hand.key(session().window(), "q");
  EXPECT_EQ(group().getNextPresetNum(), 0u);
}

TEST_F(StackDialogs, ATypedNumberBelongsToThePresetItWasTypedFor) {
  auto& range = addModule("Qz05_Lfo").out<KVNumberBox>("_maxValueNumBox");
  stack().dupPreset();
  // The copy becomes the current preset only after this pass; without it the number would be typed
  // for the first one.
  program->finishPass();
  settle();
  ASSERT_EQ(group().getCurrPresetNum(), 1u);
  const float before = range.floatValue();
  hand.click(range);
  // No Enter follows, so the number is still being typed when the click on the first row asks for
  // another preset. It has to be kept for preset 1: preset 0 must show the old value, and going
  // back must show the new one.
  hand.key(session().window(), "7");
  auto& picker = stack().groupPresetCtlr().picker();
  hand.click(picker, {100, picker.itemRect(0).y + 15});
  run(2.5);
  ASSERT_EQ(group().getCurrPresetNum(), 0u);
  EXPECT_EQ(range.floatValue(), before);
  stack().setPreset(1);
  run(2.5);
  EXPECT_NE(range.floatValue(), before);
}

TEST_F(StackDialogs, ThePlaylistIsPartOfTheProject) {
  const std::function<void()> kEdits[] = {
      [&] { stack().pickerPlayCountChanged(3, 0, 0); }, [&] { stack().pickerLoopCountChanged(2, 0, 0); },
      [&] { stack().pickerFlagsChanged(kLoopStart, 0, 0); }, [&] { stack().setPresetSyncMode(1); }};
  // The counter is read anew around each edit, so an edit that is not counted cannot hide behind
  // one that is.
  for (const auto& edit : kEdits) {
    const uint64_t before = session().numEdits();
    edit();
    EXPECT_GT(session().numEdits(), before) << "closing asks";
  }
}

TEST_F(StackDialogs, APresetLearnsItsNote) {
  auto& input = *editor("Qz05_GroupIn");
  hand.choose(input.out<ui::View>("_midiInMenu"), "Keys");
  settle();
  hand.inNextDialog([&](ui::Window& window) {
    ui::View& dialog = *window.contentView();
    for (auto* button : allIn<ui::PushButton>(dialog))
      if (button->title() == "Learn") hand.click(*button);
    // A note-on: the low four bits of 0x92 hold the channel, counted from 0, so 2 is stored and
    // "c3" is shown. Note 62 is two semitones above 60, which is written C3, hence "D3". The last
    // byte is the velocity.
    const uint8_t note[] = {0x92, 62, 100};
    midi->play(keys, note);
    settle();
    // Bounded to ten rounds, so that a note that is never learnt ends in a failed expectation
    // below and not in an endless loop.
    for (int i = 0; i < 10 && tagged(dialog, -3).stringValueForIntValue(0) != ""; ++i) {
      program->handleDomainEvents();  // as the dialog's own timer does
      if (as<KVMenuButton>(tagged(dialog, -3)).selectedItemTag() == kPresetOnNote) break;
    }
    EXPECT_EQ(as<KVMenuButton>(tagged(dialog, -3)).selectedItemTitle(), "Note");
    if (!pictures().empty()) window.picture()->save(pictures() + "/preset-learned.png");
    for (auto* button : allIn<ui::PushButton>(dialog))
      if (button->title() == "OK") return button->press();
  });
  stack().editCurrPreset();
  settle();
  EXPECT_EQ(preset(0).midiAssnType, kPresetOnNote);
  EXPECT_EQ(preset(0).midiAssnNum, 62);
  EXPECT_EQ(preset(0).midiAssnChannel, 2);
  EXPECT_EQ(stack().labelForItem(0, 4, 0), "D3, c3");
}

TEST_F(StackDialogs, APresetWhoseDialogIsCancelledLearnsNothing) {
  hand.choose(editor("Qz05_GroupIn")->out<ui::View>("_midiInMenu"), "Keys");
  settle();
  inDialog(
      "", [&](ui::View& dialog) { hand.pressButton(*dialog.window(), "Learn"); }, "Cancel");
  // The dialog is opened and cancelled here, before the note is played. A request to learn that
  // outlived the dialog would catch that note and set the type.
  stack().editCurrPreset();
  settle();
  const uint8_t note[] = {0x92, 62, 100};
  midi->play(keys, note);
  settle();
  EXPECT_EQ(preset(0).midiAssnType, 0);
}

TEST_F(StackDialogs, AStackIsRenamedAndNumbersItsPresets) {
  stack().dupPreset();
  program->finishPass();
  settle();
  inDialog("stack-detail", [&](ui::View& dialog) {
    type(*fields(dialog)[0], "Bass");
    // The numbering is switched on and its type chosen before the number box is looked at, since
    // the box has to be visible by then and show note names.
    hand.choose(tagged(dialog, -203), "On");
    hand.choose(tagged(dialog, -200), "Note");
    auto& number = as<KVNumberBox>(tagged(dialog, -201));
    EXPECT_FALSE(number.hidden());
    EXPECT_EQ(number.displayMode(), KVNumberBox::NoteName);
    // The first preset gets 36 and each one after it the next number, so preset 1 gets 37. With 60
    // written as C3, 36 is C1 and 37 is Db1.
    number.setIntValue(36);
  });
  auto* tabs = allIn<KVTabsButton>(*rack().boxView())[0];
  hand.doubleClick(*tabs, {60, 12});
  EXPECT_EQ(group().nameText(), std::string("Bass"));
  EXPECT_EQ(preset(1).midiAssnNum, 37);
  EXPECT_EQ(stack().labelForItem(1, 4, 0), "Db1, c1");
  savePicture("presets-numbered");
  // While the stack numbers its presets, a single preset cannot choose its own assignment, so that
  // control is hidden. It is back once the numbering has been switched off below.
  inDialog("preset-auto", [&](ui::View& dialog) { EXPECT_TRUE(tagged(dialog, -3).hidden()); });
  stack().editPreset(1);
  inDialog("", [&](ui::View& dialog) {
    // The empty name is refused, but the other change made in the same dialog still has to be
    // taken.
    type(*fields(dialog)[0], "");
    hand.choose(tagged(dialog, -203), "Off");
  });
  stack().editGroupDetail();
  EXPECT_EQ(stack().groupName(), "Bass") << "a stack has a name";
  inDialog(
      "", [&](ui::View& dialog) { EXPECT_FALSE(tagged(dialog, -3).hidden()) << "free again"; }, "Cancel");
  stack().editPreset(1);
}

TEST_F(StackDialogs, AStackGoesToTheLibraryAndComesBack) {
  inDialog("stack-export", [&](ui::View& dialog) {
    type(*fields(dialog)[0], "Groove");
    hand.click(tagged(dialog, -2));
    EXPECT_EQ(dialog.window()->firstResponder(), fields(dialog)[1]) << "the new category can be typed at once";
    // The quotation marks are dropped from the category, as the lookups below show. Those in the
    // description are kept in another form, each written as ^p.
    type(*fields(dialog)[1], "\"Sequencing\"");
    type(*allIn<ui::TextView>(dialog)[0], "A \"dark\" one");
  });
  stack().exportGroup();
  settle();
  settle();
  auto& library = program->stackLibrary();
  library.reloadIfNeeded();
  ASSERT_EQ(library.stackInfoListForCategory("Sequencing").size(), 1u);
  EXPECT_EQ(library.stackInfoListForCategory("Sequencing")[0].title, "Groove");
  // No author was typed, so a substitute is stored.
  EXPECT_EQ(library.stackInfoListForCategory("Sequencing")[0].author, "unknown");
  EXPECT_EQ(library.stackInfoListForCategory("Sequencing")[0].description, "A ^pdark^p one");

  // From here the number of groups tells the story: two at the start, three with the new stack,
  // four with the imported one, and three again once that one is deleted.
  inDialog("stack-new", [&](ui::View& dialog) { type(*fields(dialog)[0], "Lead"); });
  session().createNewGroup(kStandardStack);
  settle();
  settle();
  EXPECT_EQ(stack().groupName(), "Lead");
  EXPECT_EQ(rack().numGroups(), 3);

  // Nothing is chosen in the dialog, so OK takes what it proposes, which has to be the stack
  // exported above.
  inDialog("stack-import", [](ui::View&) {});
  rack().importStack();
  settle();
  settle();
  EXPECT_EQ(rack().numGroups(), 4);
  EXPECT_EQ(stack().groupName(), "Groove");

  // Deleting asks first, so the answer has to be waiting before the call.
  hand.pressInDialog("OK");
  rack().confirmDeleteGroup();
  settle();
  EXPECT_EQ(rack().numGroups(), 3);
}

TEST_F(StackDialogs, AStackWithoutACategoryComesBackToo) {
  inDialog("", [&](ui::View& dialog) {
    // The characters that do not suit a file name are dropped while typing, so the field already
    // shows the name under which the stack will be saved.
    type(*fields(dialog)[0], "A/B?");
    EXPECT_EQ(fields(dialog)[0]->text(), "AB");
  });
  stack().exportGroup();
  run(0.2);
  // The path is needed twice: the message has to name exactly this file, and the file is removed
  // at the end so that it does not turn up in the library of a later run.
  const std::string path = KaleiFileUtils::libraryExportPathForStack("", "AB");
  inDialog("", [&](ui::View& dialog) {
    hand.click(*firstIn<KVListItem>(dialog, [](auto& row) { return row.title() == "None"; }));
  });
  rack().importStack();
  run(0.2);
  EXPECT_EQ(rack().numGroups(), 3);
  EXPECT_EQ(session().transportCtlr().out<KVLabel>("_messageLabel").stringValue(), "Importing Stack: " + path);
  std::filesystem::remove(path);
}

TEST_F(StackDialogs, TheCoverGoesAwayWhenAnImportFails) {
  rack().importStackWithPath("/no/such/stack");
  EXPECT_TRUE(rack().stacksAreCovered());
  // The cover is checked before the message is answered. The answer is registered only now because
  // the message is dealt with during the run below, after which the cover has to be gone.
  hand.pressInDialog("Ok");
  run(0.2);
  EXPECT_FALSE(rack().stacksAreCovered());
  EXPECT_EQ(rack().numGroups(), 2);
}

TEST_F(StackDialogs, ANewStackWithoutANameGetsTheProposedOne) {
  // Emptying the field is not the same as cancelling: the stack is still made, under the name that
  // was proposed.
  inDialog("", [&](ui::View& dialog) { type(*fields(dialog)[0], ""); });
  session().createNewGroup(kStandardStack);
  run(0.2);
  EXPECT_EQ(stack().groupName(), "Stack 2");
  hand.key(session().window(), "Ctrl+R");
  EXPECT_EQ(rack().stackTabsStatus(), 1);
}

TEST_F(StackDialogs, StacksOfAnotherProject) {
  const std::string song = folder.path() + "/Song.kmp";
  saveProjectAs(song);
  // Two dialogs follow one another, first the one for the file and then the list of stacks found
  // in it, so both answers are registered in that order before the import begins.
  const auto importStack = [&](double fromTop) {
    hand.nameFileInDialog(song);
    hand.inNextDialog([=, this](ui::Window& window) {
      if (!pictures().empty()) window.picture()->save(pictures() + "/stacks-of-project.png");
      auto* list = allIn<ui::ScrollView>(*window.contentView())[0]->documentView().get();
      // The list measures y from its lower edge, so a distance from the top has to be turned
      // round: 10 hits the first row, the clock, and 30 the second, Stack 1.
      hand.click(*list, {20, list->frame().h - fromTop});
      for (auto* button : allIn<ui::PushButton>(*window.contentView()))
        if (button->title() == "OK") return button->press();
    });
    session().importGroup();
    for (int i = 0; i < 5; ++i) settle();
  };
  importStack(30);
  EXPECT_EQ(rack().numGroups(), 3);
  EXPECT_EQ(stack().groupName(), "Stack 1");

  // Another clock is a stack like any other.
  importStack(10);
  ASSERT_EQ(rack().numGroups(), 4);
  EXPECT_EQ(stack().groupName(), "Clock");
  hand.pressInDialog("OK");
  rack().confirmDeleteGroup();
  settle();
  EXPECT_EQ(rack().numGroups(), 3);
}

TEST_F(StackDialogs, AnExportWarnsOfTheStackThatItWouldReplace) {
  // Finds the button that confirms by ruling out Cancel, because its title is the very thing that
  // changes.
  const auto button = [](ui::View& dialog) {
    return firstIn<ui::PushButton>(dialog, [](auto& push) { return push.title() != "Cancel"; })->title();
  };
  const auto tempo = [](ui::View& dialog) { return allIn<KVNumberBox>(dialog).front()->floatValue(); };
  inDialog("", [&](ui::View& dialog) { EXPECT_EQ(button(dialog), "OK"); });
  stack().exportGroup();
  settle();
  const std::string file = KaleiFileUtils::getBrowserPathForUserStacks() + "/Stack 1.kstk";
  ASSERT_TRUE(std::filesystem::exists(file));

  // Changed after the export, so the 90 in the next dialog can only come from the session as it is
  // now and not from the file written before.
  session().transportCtlr().out<KVNumberBox>("_bpmNumBox").setActiveValue(90);
  settle();
  inDialog(
      "export-over",
      [&](ui::View& dialog) {
        EXPECT_EQ(tempo(dialog), 90);
        EXPECT_EQ(button(dialog), "Overwrite");
        // The name is compared with the existing files at each change and not just when the dialog
        // opens: another name gives OK again, and the old one brings the warning back.
        type(*fields(dialog)[0], "Other");
        EXPECT_EQ(button(dialog), "OK");
        type(*fields(dialog)[0], "Stack 1");
        EXPECT_EQ(button(dialog), "Overwrite");
      },
      "Cancel");
  stack().exportGroup();
}

TEST_F(StackDialogs, TheOutputHasFaderSendsAndTheLastClip) {
  auto& output = *editor("Qz05_GroupOut");
  auto& module = *group().getGroupOutModule();
  EXPECT_EQ(output.out<KVLabel>("_aux8Lbl").textColor(), output.out<KVLabel>("_auxLbl").textColor());
  hand.click(output.out<ui::View>("_muteBtn"));
  EXPECT_EQ(module.getIntParamById(quarlo_module::GroupOut::kMute), 1);
  hand.click(output.out<ui::View>("_soloBtn"));
  EXPECT_EQ(output.out<KVButton>("_muteBtn").intValue(), 0) << "solo lifts the mute";
  auto& volume = output.out<KVSlider>("_volumeSlider");
  hand.click(volume, {volume.frame().w / 2, 8});
  EXPECT_NEAR(module.getFloatParamById(quarlo_module::GroupOut::kVolume), 55, 8);

  inDialog("aux-sends", [&](ui::View& dialog) {
    // The third control belongs to the send with index 2, the one read from the module after the
    // dialog. The click near its left edge switches it from 1 to 0.
    auto* third = allIn<KVMultiButton>(dialog)[2];
    EXPECT_EQ(third->intValue(), 1);
    hand.click(*third, {5, 9});
  });
  hand.choose(output.out<ui::View>("_detailMenu"), "Advanced Settings");
  EXPECT_EQ(module.getIntParamById(quarlo_module::GroupOut::kAuxPrePost, 2), 0);

  // Recordings go beside the project's file.
  hand.pressInDialog("Ok");
  hand.click(output.out<ui::View>("_midiRecBtn"));
  EXPECT_EQ(output.out<KVButton>("_midiRecBtn").intValue(), 0);
  saveProjectAs(folder.path() + "/Song.kmp");
  hand.click(output.out<ui::View>("_midiRecBtn"));
  EXPECT_EQ(output.out<KVButton>("_midiRecBtn").intValue(), 1);
  EXPECT_EQ(intOf(quarlo_base::Ref(group().getProperty(kGroupMidiRecEnable, 0, nullptr)).get()), 1);

  // What it played during the preset is a file, ready to be dragged out.
  addModule("Qz05_MonoNote");
  hand.key(session().window(), "Space");
  run(4.5);
  hand.key(session().window(), "Space");
  auto& well = output.out<KVMidiClipWell>("_midiClipWell");
  EXPECT_EQ(well.state(), KVMidiClipWell::Fresh);
  std::uintmax_t dropped = 0;
  // Stands in for the platform's drag, which would otherwise wait for a real mouse. It notes the
  // size of the dragged file, and only if there is exactly one, so that zero or several files
  // leave dropped at 0.
  ui::dragForTests = [&](const ui::Pasteboard& data, ui::View&) {
    run(0.2);  // the program goes on while the mouse moves
    if (data.files.size() == 1) dropped = std::filesystem::file_size(data.files[0]);
    return ui::DragOp::Copy;
  };
  hand.press(well, Hand::middle(well));
  // Pressing alone starts no drag; the pointer has to move a little first.
  hand.moveTo(well, Hand::middle(well) + ui::Point{0, 8});
  hand.release();
  // The function refers to locals of this test and must not outlive them.
  ui::dragForTests = nullptr;
  EXPECT_GT(dropped, 80u);
  stack().dupPreset();
  program->finishPass();
  settle();
  EXPECT_EQ(well.state(), KVMidiClipWell::Empty) << "the copy has not played yet";

  // The stack is switched off and grey.
  auto& input = *editor("Qz05_GroupIn");
  hand.click(input.out<ui::View>("_groupOnOffBtn"));
  settle();
  EXPECT_FLOAT_EQ(stack().groupColor().r, stack().groupColor().b);
  savePicture("stack-off");
}

TEST_F(StackDialogs, PanelsStayAsTheyWereClosedOrOpenedTogether) {
  addModule("Qz05_Lfo");
  // Both states are tried, so a panel that merely came up in its default state after loading would
  // fail one of them.
  for (const bool open : {false, true}) {
    hand.click(stack().out<ui::View>(open ? "_expandAllBtn" : "_collapseAllBtn"));
    saveAndOpen(open ? "Open" : "Closed");
    // Asked for again after loading, because the editor belongs to the project that has just been
    // opened.
    EXPECT_EQ(editor("Qz05_Lfo")->bodyVisible(), open);
  }
}

TEST_F(StackDialogs, AudioEndpointsWearTheirStacksColour) {
  const auto wear = [this](ui::Color color) {
    for (const char* type : {"Qz05_AudioIn", "Qz05_AudioOut"})
      for (const char* outlet : {"muteBtn", "volumeSlider"})
        EXPECT_EQ(editor(type)->out<KVView>(outlet).mainColor(), color) << type << " " << outlet;
  };
  addModule("Qz05_AudioIn");
  hand.click(addModule("Qz05_AudioOut").out<ui::View>("muteBtn"));
  settle();
  // A copy, since the stack's colour changes below and has to be compared with the old one.
  const ui::Color own = stack().groupColor();
  wear(own);
  savePicture("audio-endpoints");
  hand.click(editor("Qz05_GroupIn")->out<ui::View>("_groupOnOffBtn"));
  settle();
  // Had the colour stayed the same, the second look at the controls would prove nothing.
  ASSERT_NE(stack().groupColor(), own);
  wear(stack().groupColor());
}

}  // namespace
