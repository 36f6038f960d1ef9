// What holds for every dialog and window beside the project's own.
#include <QApplication>
#include <QColorDialog>
#include <QFileDialog>
#include <QLineEdit>

#include "model/media/files/kalei_file_utils.h"
#include "oc_ctl/app/main_menu.h"
#include "oc_ctl/dialogs/sampler_dialogs.h"
#include "oc_ctl/editors/sequencers/kc_evolve_edit_ctlr.h"
#include "oc_ctl/support/studio.h"
#include "oc_ctl/transport/kc_transport_ctlr.h"
#include "platform/files.h"
#include "platform/ui/color_well.h"
#include "platform/ui/timer.h"
#include "views/kv_multi_button.h"
#include "views/kv_number_box.h"

namespace {

class Dialogs : public Studio {
 protected:
  Dialogs() {
    startProgram();
    addModule("Qz05_MonoNote");
  }
  KCModuleCtlr& sequencer() { return *editor("Qz05_MonoNote"); }
};

TEST_F(Dialogs, KeysAreForTheOneInFront) {
  const int preset = stack().currPresetNum();
  const uint64_t edits = session().numEdits();
  // The click comes first so that a control inside has been used before Space and Return arrive.
  // Space must not start the project, and Return must still close the dialog.
  hand.inNextDialog([&](ui::Window& window) {
    hand.click(*findIn<KVMultiButton>(*window.contentView(), 3), {5, 9});
    hand.key(window, "Space");
    hand.key(window, "Return");
  });
  // choose() doesn't return while the dialog is open. If Return failed to close it, this ends the
  // modal loop after 5 seconds, so the test fails instead of hanging.
  const ui::Timer hangs(
      5, false,
      [] {
        ADD_FAILURE() << "Return closes it, whatever was clicked before";
        ui::Window::stopModal(0);
      },
      true);
  hand.choose(editor("Qz05_GroupOut")->out<ui::View>("_detailMenu"), "Advanced Settings");
  EXPECT_FALSE(session().transportCtlr().running()) << "the project behind it hears nothing";
  EXPECT_EQ(stack().currPresetNum(), preset);
  // The click inside did reach the settings, so the keys weren't just lost with everything else.
  EXPECT_GT(session().numEdits(), edits);
}

TEST_F(Dialogs, ThoseThatStayOpenAreClosedByTheirButtonAndWithTheProject) {
  const auto choose = [&](const char* title) {
    hand.choose(sequencer().out<ui::View>("_detailMenu"), title);
    settle();
  };
  // Used twice: the first round closes each window by its button, the second leaves them open for
  // the new project to close.
  const auto openAll = [&] {
    choose("Edit MIDI/OSC Mappings");
    choose("Module Settings");
    sequencer().editEvolveSettings();
    program->menuChosen(kSyncSetup);
    program->menuChosen(kAutomation);
  };
  const char* titles[] = {"MIDI/OSC Mappings for Stack 1 MonoNote", "Settings: Stack 1 : MonoNote",
                          "Evolve Edit: Stack 1 : MonoNote", "Sync Setup", "Real-Time Automation"};
  openAll();
  for (const char* title : titles) {
    ui::Window* window = hand.window(title);
    ASSERT_TRUE(window) << title;
    // Unlike in a modal dialog, Space in these windows still starts and stops the project. The
    // second press stops it again, so that each window begins with it at rest.
    hand.key(*window, "Space");
    EXPECT_TRUE(session().transportCtlr().running()) << title;
    hand.key(*window, "Space");
    hand.pressButton(*window, "Close");
    EXPECT_FALSE(window->visible()) << title;
  }
  openAll();
  hand.pressInDialog("Don't Save");
  program->newProject();
  settle();
  for (const char* title : titles) EXPECT_FALSE(hand.window(title)) << title;
}

TEST_F(Dialogs, OfColoursGivesTheOldOneBackWithCancelAlone) {
  constexpr ui::Color kRed{1, 0, 0}, kGreen{0, 1, 0};
  const auto well = ui::make<ui::ColorWell>(ui::Rect{0, 0, 40, 20});
  // Begins at red each time and gives the colour that is left once the dialog is gone. With
  // nullptr the dialog isn't ended by its own buttons, and closeColorPanel() has to close it.
  const auto chooseGreen = [&](void (QDialog::*end)()) {
    well->setColor(kRed);
    well->mouseDown({});
    for (QWidget* widget : QApplication::topLevelWidgets())
      if (auto* dialog = qobject_cast<QColorDialog*>(widget); dialog && dialog->isVisible()) {
        dialog->setCurrentColor(Qt::green);
        // The well follows while the dialog is still open. Cancel therefore has to put the old
        // colour back, and isn't just a matter of not taking the new one.
        EXPECT_EQ(well->color(), kGreen);
        if (end) (dialog->*end)();
      }
    ui::closeColorPanel();
    ui::App::pump();
    return well->color();
  };
  EXPECT_EQ(chooseGreen(&QDialog::reject), kRed);
  EXPECT_EQ(chooseGreen(&QDialog::accept), kGreen);
  EXPECT_EQ(chooseGreen(nullptr), kGreen) << "the dialog that it belongs to was closed";
}

TEST_F(Dialogs, OfFilesOpenWhereTheyAreKeptOrWereLastChosen) {
  const std::string song = folder / "Elsewhere/Loop.flac";
  ASSERT_TRUE(platform::makeFolders(folder / "Elsewhere"));
  std::ofstream(song) << "a sound";
  const auto openedIn = [&](const std::function<void()>& choose, bool chooses = false) {
    std::string place;
    // choose() blocks in the file dialog, so a repeating timer answers it from within. Once place
    // is filled, further ticks do nothing.
    const ui::Timer answers(
        0.05, true,
        [&] {
          auto* dialog = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
          if (!dialog || !place.empty()) return;
          place = dialog->directory().path().toStdString();
          if (chooses) dialog->findChild<QLineEdit*>("fileNameEdit")->setText(QString::fromStdString(song));
          // Queued, so the dialog ends after the timer's function has returned.
          QMetaObject::invokeMethod(dialog, chooses ? "accept" : "reject", Qt::QueuedConnection);
        },
        true);
    choose();
    return place;
  };
  using Files = quarlo_model::KaleiFileUtils;
  EXPECT_EQ(openedIn([&] { session().importGroup(); }), Files::getBrowserPathForUserProjects());
  EXPECT_EQ(openedIn([&] { stack().importModule(); }), Files::getBrowserPathForUserModules());
  // The order matters: this opens in the usual folder and accepts a file elsewhere. The next call
  // must then open in that file's folder.
  EXPECT_EQ(openedIn([&] { EXPECT_EQ(chooseSamples(), std::vector{song}); }, true),
            Files::getBrowserPathForUserAudio());
  EXPECT_EQ(openedIn([] { chooseSamples(); }), folder / "Elsewhere") << "for the next part of a kit";
}

TEST_F(Dialogs, OpenInFrontOfAllOthers) {
  // The sync window is chosen again at the end, when it is already open. The dialog must come up
  // in front of the windows left open here.
  for (const int window : {kSyncSetup, kAutomation, kSyncSetup}) {
    program->menuChosen(window);
    settle();
  }
  bool seen = false;
  hand.inNextDialog([&](ui::Window& dialog) {
    seen = true;
    hand.pressButton(dialog, "Cancel");
  });
  program->menuChosen(kLocate);
  EXPECT_TRUE(seen);
}

TEST_F(Dialogs, WhatIsTypedInAWindowGoesWithItsModule) {
  sequencer().editEvolveSettings();
  settle();
  ui::Window& window = *hand.window("Evolve Edit: Stack 1 : MonoNote");
  auto* chance = findIn<KVNumberBox>(*window.contentView(), 17);
  ASSERT_TRUE(chance);
  hand.click(*chance);
  hand.key(window, "7");
  ASSERT_TRUE(chance->hasPendingValue());
  // Counted after the typing, while the number is still pending. Deleting the module is one edit;
  // a second would mean that the number was still applied to it.
  const uint64_t edits = session().numEdits();
  stack().deleteModule(sequencer().moduleEid());
  EXPECT_EQ(session().numEdits(), edits + 1) << "the number changes nothing more";
}

TEST_F(Dialogs, OnlyWithOkDoTypedNumbersCount) {
  // Returns the number that the dialog opened with, read before 5 is typed. The three calls trace
  // it: 1 at first, 1 again after Cancel, and 5 once OK was pressed.
  const auto locate = [&](const char* button) {
    int shown = 0;
    hand.inNextDialog([&, button](ui::Window& window) {
      auto* box = findIn<KVNumberBox>(*window.contentView(), 0);
      shown = box->intValue();
      hand.key(window, "5");
      hand.pressButton(window, button);
    });
    program->menuChosen(kLocate);
    settle();
    return shown;
  };
  EXPECT_EQ(locate("Cancel"), 1);
  EXPECT_EQ(locate("OK"), 1) << "cancelled: forgotten";
  EXPECT_EQ(locate("Cancel"), 5);
}

TEST_F(Dialogs, ATypedNumberIsSavedWithoutReturn) {
  const std::string song = folder.path() + "/Song.kmp";
  saveProjectAs(song);
  ASSERT_FALSE(session().edited());
  auto& tempo = session().transportCtlr().out<KVNumberBox>("_bpmNumBox");
  hand.click(tempo);
  // No Return follows, so the 90 is still pending in the box when the project is closed.
  for (const char* key : {"9", "0"}) hand.key(session().window(), key);
  ASSERT_TRUE(tempo.hasPendingValue());
  hand.pressInDialog("Save");
  program->closeProject();
  settle();
  settle();
  // The project must really be gone, so that the 90 below can come only from the file.
  ASSERT_FALSE(program->sessionCtlr());
  program->openProject(song);
  settle();
  EXPECT_EQ(session().transportCtlr().tempo(), 90);
}

}  // namespace
