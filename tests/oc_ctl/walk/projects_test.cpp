// Work is never lost: by closing, by a full disk, by a crash.
#include <filesystem>
#include <fstream>

#include "model/media/files/file_header.h"
#include "oc_ctl/app/main_menu.h"
#include "oc_ctl/support/studio.h"
#include "platform/files.h"
#include "platform/ui/text_field.h"
#include "support/test_files.h"
#include "views/kv_knob.h"
#include "views/kv_list_item.h"
#include "views/kv_slider_row2.h"

namespace {

// Walks the program through the life of a project file: closing, saving, opening, importing and
// starting again after a crash. The answer to a dialog is queued first and the action that opens
// the dialog follows, so the order of those lines matters. One number, the first step of the pitch
// row, is written by draw and read back by pitch, and so tells which state of a project is open.
// crashLater ends the program with the project still open, and the next startProgram shows what
// was kept.
class Projects : public Studio {
 protected:
  // Reports the change as the row itself would, for index 0 and without modifier flags. The pass
  // and settle then carry the edit through before a test looks at the result.
  void draw(float pitch) {
    auto* sequencer = editor("Qz05_MonoNote");
    sequencer->viewChangedIndexFloatValueModFlags(sequencer->tagOf("_pitchRow"), 0, pitch, 0);
    program->finishPass();
    settle();
  }
  float pitch() { return editor("Qz05_MonoNote")->out<KVSliderRow2>("_pitchRow").stepValueAt(0); }
  // Until the engine has kept a copy of what changed; then the power fails.
  void crashLater() {
    // A little over five minutes of sound. At a rate of 48000, say, 301 * 48000 / 512 gives 28218
    // passes.
    constexpr int kBigPass = 512, kSeconds = 301;
    for (int i = 0; i < int(kSeconds * kSampleRate / kBigPass); ++i) {
      device->run(kBigPass);
      // The dispatcher gets a turn at pass 0, 500, 1000 and so on. 500 passes are 256000 frames, a
      // little over five seconds at 48000.
      if (i % 500 == 0) application->getDispatcher().pass(0);
    }
    settle();
    // The project is not closed first, so no question is asked, and an edit that was not saved
    // lives on only in the copy.
    endProgram();
  }
};

TEST_F(Projects, ClosingAsksAndOnlyWhatIsOnDiskCountsAsSaved) {
  startProgram();
  addModule("Qz05_MonoNote");
  // Adding a module is enough to count as an edit, without any saving before it.
  EXPECT_TRUE(session().edited());

  hand.pressInDialog("Cancel");
  program->closeProject();
  ASSERT_TRUE(program->sessionCtlr());

  hand.pressInDialog("Save");
  // The folder "missing" is not there, so the file cannot be written although a name was given.
  hand.nameFileInDialog(folder.path() + "/missing/Song.kmp");
  program->closeProject();
  // Queued after closeProject, because the message comes only once the save has been tried, while
  // the test settles.
  hand.pressInDialog("Ok");  // what went wrong
  settle();
  settle();
  ASSERT_TRUE(program->sessionCtlr()) << "nothing was saved";
  EXPECT_TRUE(session().edited());

  const std::string song = folder.path() + "/Song.kmp";
  hand.pressInDialog("Save");
  hand.nameFileInDialog(song);
  program->closeProject();
  settle();
  settle();
  EXPECT_FALSE(program->sessionCtlr());
  EXPECT_TRUE(platform::factsOf(song).exists);
  // The name that failed is not remembered: only the file that was really written is in the list.
  EXPECT_EQ(program->recentProjects(), std::vector<std::string>{song});
}

// Three kinds of unreadable file are opened in three ways, nine rounds in all. Each round ends by
// opening the good project, so the next one starts from a known state.
TEST_F(Projects, SlowOneThatCannotBeReadLeavesAMessageAndAWindow) {
  const std::string good = folder.path() + "/Good.kmp", bad = folder.path() + "/Bad.kmp";
  startProgram();
  addModule("Qz05_MonoNote");
  draw(5);
  saveProjectAs(good);
  const std::string whole = contentOf(good);
  std::string newer = whole;
  using quarlo_model::FileHeader;
  // Three characters are overwritten in place, so the text keeps its length. Were a version number
  // not found, replace would throw instead of leaving an unchanged file to be tested.
  for (const int version : {int(FileHeader::kProjectVersion), int(FileHeader::kBuildVersion)})
    newer.replace(newer.find(std::to_string(version)), 3, "999");

  // Half a file, a file from a newer program, and an empty text, which stands for a file that is
  // gone.
  const std::pair<std::string, const char*> kFiles[] = {
      {whole.substr(0, whole.size() / 2), "error reading"}, {newer, "newer version"}, {"", "could not be found"}};
  enum Way { FromMenu, FromRecentList, AtStart };
  for (const auto& [content, expected] : kFiles) {
    for (const Way way : {FromMenu, FromRecentList, AtStart}) {
      SCOPED_TRACE(std::string(expected) + ", way " + std::to_string(way));
      // From the menu the bad file is not listed beforehand, so it can be seen that failing to
      // open it does not add it. At the start it must be the first entry, since that is the one
      // opened.
      const std::vector<std::string> recent = way == FromMenu ? std::vector{good} : std::vector{bad, good};
      program->settings().set("StartupAction", 2);
      program->settings().set("RecentProjects", recent);
      platform::writeFile(bad, content);
      if (way == FromRecentList) {  // the menu lists it while it is still there
        endProgram();
        startProgram(good);
      }
      // Removed only now, so that the menu made in the restart above still has its entry.
      if (content.empty()) platform::removeFile(bad);

      std::string message;
      // Waits for the message and keeps its first text. It refers to the local message, so the
      // dialog has to come before the round ends, in run below at the latest.
      hand.inNextDialog([&](ui::Window& dialog) {
        message = allIn<ui::TextView>(*dialog.contentView()).at(0)->text();
        hand.pressButton(dialog, "Ok");
      });
      if (way == FromMenu) program->openProject(bad);
      // The start with the good project put that one first, so the bad one is the second entry.
      if (way == FromRecentList) program->menuChosen(kFirstRecentProject + 1);
      if (way == AtStart) {
        endProgram();
        startProgram();
      }
      run(0.3);
      EXPECT_NE(message.find(expected), std::string::npos) << message;
      EXPECT_EQ(message.find("later version"), std::string::npos) << "said twice: " << message;
      // One window is left whichever way was taken, so the user is never without one to go on
      // from.
      ASSERT_EQ(Hand::windows().size(), 1u);
      EXPECT_EQ(program->settings().texts("RecentProjects").front(), way == AtStart ? bad : good);

      // The window that is left must still obey its keys: Ctrl+O asks for a file and gets the good
      // one, whose pitch is 5.
      hand.nameFileInDialog(good);
      hand.key(*Hand::windows().front(), "Ctrl+O");
      run(0.4);
      ASSERT_TRUE(program->sessionCtlr());
      EXPECT_EQ(program->projectPath(), good);
      EXPECT_EQ(pitch(), 5);
    }
  }
}

TEST_F(Projects, OneWhoseStacksCannotBeImportedSaysSo) {
  const std::string bad = folder.path() + "/Bad.kmp";
  // Not a damaged project but no project at all. The message must be the same kind as for a broken
  // one.
  platform::writeFile(bad, "Dear diary");
  startProgram();
  hand.nameFileInDialog(bad);
  program->menuChosen(kImportProjectStacks);
  std::string message;
  hand.inNextDialog([&](ui::Window& dialog) {
    message = allIn<ui::TextView>(*dialog.contentView()).at(0)->text();
    hand.pressButton(dialog, "Ok");
  });
  run(0.3);
  EXPECT_NE(message.find("error reading"), std::string::npos) << message;
}

TEST_F(Projects, NothingOpensAtTheStartForWhoAsksForNothing) {
  // Written before startProgram, as the setting is needed while the program starts.
  platform::Settings(folder.path() + "/settings").set("StartupAction", 0);
  startProgram();
  EXPECT_FALSE(program->sessionCtlr());
  EXPECT_TRUE(hand.window("Kaleidorum"));
}

TEST_F(Projects, EachNewOneHasTheMenu) {
  startProgram();
  for (int i = 0; i < 2; ++i) {
    const quarlo_base::entityId before = session().modelEid();
    // The key goes to the window of the current session, which in the second round is the new one.
    // So a new window without a working menu would fail there.
    hand.key(session().window(), "Ctrl+N");
    settle();
    settle();
    ASSERT_TRUE(program->sessionCtlr());
    EXPECT_NE(session().modelEid(), before);
  }
}

TEST_F(Projects, OpensOnceWhereItWasLeft) {
  startProgram();
  addModule("Qz05_MonoNote");
  for (int i = 0; i < 3; ++i) addModule("Qz05_Lfo");
  // The scroll position is set before saving, because the test expects to find it again in the
  // opened project.
  stack().stackCtlr().scrollToTop();
  saveProjectAs(folder.path() + "/Song.kmp");
  const auto before = session().modelEid();
  program->closeProject();
  settle();

  const auto* project = findIn<KVListItem>(*hand.window("Kaleidorum")->contentView(), 0);
  ASSERT_TRUE(project);
  hand.doubleClick(*project);
  for (int i = 0; i < 3; ++i) settle();
  ASSERT_TRUE(program->sessionCtlr());
  // The scope grows by one for a project that is opened. Opening it twice for one double click
  // would make it before.scope + 2.
  EXPECT_EQ(session().modelEid().scope, before.scope + 1);
  EXPECT_EQ(stack().stackCtlr().currScrollY(), 1);
  // A forced layout must not move the stack away from the position that was restored.
  session().rackCtlr().currGroupCtlr()->stackCtlr().updateLayout(true);
  EXPECT_EQ(stack().stackCtlr().currScrollY(), 1);
}

TEST_F(Projects, AnEditWhileSavingIsNotSaved) {
  startProgram();
  addModule("Qz05_MonoNote");
  const std::string song = folder.path() + "/Song.kmp";
  saveProjectAs(song);
  EXPECT_FALSE(session().edited());
  draw(3);
  program->saveProject();
  // Marked as edited after the save was asked for and before it has run. When the save is done it
  // must not clear this newer mark.
  session().setDocEdited(true);
  program->finishPass();
  settle();
  EXPECT_TRUE(session().edited());
  // With no edit in between, the same steps do clear the mark.
  program->saveProject();
  program->finishPass();
  settle();
  EXPECT_FALSE(session().edited());
}

TEST_F(Projects, ACrashLeavesACopyThatTakesTheProjectsPlace) {
  const std::string song = folder.path() + "/Song.kmp";
  startProgram();
  addModule("Qz05_MonoNote");
  saveProjectAs(song);
  // The file is dated back an hour, so the copy the engine keeps afterwards is the newer of the
  // two.
  std::filesystem::last_write_time(song, std::filesystem::file_time_type::clock::now() - std::chrono::hours(1));
  draw(5);
  crashLater();

  // The question comes while the program starts, so its answer has to be waiting before
  // startProgram.
  hand.pressInDialog("Recover");
  startProgram(song);
  ASSERT_TRUE(program->sessionCtlr());
  EXPECT_EQ(pitch(), 5);
  EXPECT_TRUE(session().edited()) << "it is not in the project's file yet";
  EXPECT_EQ(program->projectPath(), song);
  // Saving brings the recovered 5 into the project's file. After that the copy has nothing to add,
  // and the next start must open without asking.
  program->saveProject();
  program->finishPass();
  settle();
  EXPECT_FALSE(session().edited());
  endProgram();
  startProgram(song);  // without a question
  EXPECT_EQ(pitch(), 5);

  std::filesystem::last_write_time(song, std::filesystem::file_time_type::clock::now() - std::chrono::hours(1));
  draw(7);
  crashLater();
  // The refused copy holds 7 while the file still holds 5, so pitch tells which of the two was
  // opened.
  hand.pressInDialog("Don't Recover");
  startProgram(song);
  EXPECT_EQ(pitch(), 5);
  endProgram();
  startProgram(song);  // never asked again
  EXPECT_EQ(pitch(), 5);
}

TEST_F(Projects, AProjectWithoutANameIsKeptToo) {
  startProgram();
  addModule("Qz05_MonoNote");
  draw(4);
  crashLater();
  hand.pressInDialog("Recover");
  // No path is given: work that never had a file is offered at a plain start.
  startProgram();
  ASSERT_TRUE(program->sessionCtlr());
  EXPECT_EQ(pitch(), 4);
  EXPECT_TRUE(program->projectPath().empty());
  // Discarding the project must discard its copy as well, or the next start would bring the module
  // back.
  hand.pressInDialog("Don't Save");
  program->closeProject();
  settle();
  endProgram();
  startProgram();  // never offered again
  EXPECT_FALSE(editor("Qz05_MonoNote"));
}

}  // namespace
