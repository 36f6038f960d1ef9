// Whatever fails, and whenever the power goes: what was said to be saved is there, the newest auto-save is offered, and
// closing asks whenever something is unsaved.
#include <signal.h>
#include <sys/resource.h>

#include <filesystem>
#include <optional>
#include <random>

#include "model/modules/sequencers/param_ids.h"
#include "oc_ctl/support/studio.h"
#include "platform/files.h"
#include "platform/folders.h"
#include "platform/system.h"
#include "platform/ui/buttons.h"
#include "platform/ui/text_field.h"
#include "support/test_seed.h"

namespace {

// Saves, auto-saves, edits and crashes in many orders, and checks that a project comes back with
// the right number. That number is one step of a sequencer, which edit changes through the window,
// editFromController changes in the engine, and number reads from the engine. A dialog is answered
// with what the member answer holds when it opens, and its title goes into asked, so a test sets
// the answer first and looks at the titles later. crashAndStart leaves the project open as the
// program ends, so the next start has to offer what was auto-saved.
class Saving : public Studio {
 protected:
  Saving() { answerDialogs(); }
  ~Saving() override { platform::removeFile(kUnsaved); }

  // The one number that counts in these projects: a step of a sequencer.
  float number() {
    quarlo_model::StandardModule* module = sequencer();
    // -1 says that there is no project or no sequencer in it. The tests do not write this value
    // themselves.
    return module ? module->getFloatParamById(kPitch) : -1;
  }
  quarlo_model::StandardModule* sequencer() {
    quarlo_model::Session* project = application->getEngine().getSession(0);
    for (unsigned i = 0; project && i < project->getGroup(1)->getNumModules(); ++i)
      if (auto* module = project->getGroup(1)->getModule(i); module->getRefString()->equals("Qz05_MonoNote"))
        return module;
    return nullptr;
  }
  void begin() {
    startProgram();
    addModule("Qz05_MonoNote");
  }
  void edit(float number) {
    auto* steps = editor("Qz05_MonoNote");
    steps->viewChangedIndexFloatValueModFlags(steps->tagOf("_pitchRow"), 0, number, 0);
    program->finishPass();
    settle();
  }
  void editFromController(float number) {
    {
      // The engine's data is changed inside its own domain. The braces end this scope before
      // settle lets the program run on.
      const quarlo_base::DomainScope inside(application->getEngine());
      sequencer()->setFloatParamById(kPitch, number);
      // The parameter is set past the window, so the project has to be told that it changed.
      application->getEngine().getSession(0)->setChangedWithNotify();
    }
    settle();
  }
  void autoSave() {
    application->getEngine().keepWork();
    settle();
  }
  void save() {
    program->saveProject();
    program->finishPass();
    settle();
  }
  void crashAndStart(const std::string& project = {}) {
    endProgram();
    startProgram(project);
    // A project may take several rounds to open. The limit is for starts that open none.
    for (int i = 0; i < 10 && !program->sessionCtlr(); ++i) settle();
  }

  // Every dialog gets the wanted answer if it has that button, else "Ok". "": its frame is closed.
  void answerDialogs() {
    // The callback may outlive the test, and this weak pointer tells it so before it touches any
    // member.
    hand.inNextDialog([this, alive = std::weak_ptr(alive)](ui::Window& dialog) {
      if (alive.expired()) return;
      asked.push_back(dialog.title());
      if (answer.empty()) {
        dialog.close();
      } else if (answer == "Escape") {
        hand.key(dialog, answer);
      } else {
        const auto buttons = allIn<ui::PushButton>(*dialog.contentView());
        const bool has = std::ranges::any_of(buttons, [this](auto& button) { return button->title() == answer; });
        hand.pressButton(dialog, has ? answer : "Ok");
      }
      // A callback serves one dialog only, so the next is registered here, through the main
      // thread's queue instead of from within this dialog.
      ui::App::onMainThread([this] { answerDialogs(); });
    });
  }
  bool wasAsked(const std::string& title) {
    const bool was = std::ranges::count(asked, title) > 0;
    // Forgets all titles, not just this one, so each question is about what came since the last.
    asked.clear();
    return was;
  }

  const std::string kUnsaved = platform::musicFolder() + "/Quarlo/Support Files/Auto Save/";
  const std::shared_ptr<int> alive = std::make_shared<int>();
  static constexpr unsigned kPitch = quarlo_module::kSeqStepValueID;
  std::string answer = "Recover";
  std::vector<std::string> asked;
};

constexpr const char* kRecover = "Recover Project";

TEST_F(Saving, PointsInANameAreNoExtension) {
  begin();
  saveProjectAs(folder / "My song v1.2");
  // The number differs between the two saves, so the project is really edited in between.
  edit(5);
  saveProjectAs(folder / "My song v1.3.kmp");
  for (const char* name : {"My song v1.2", "My song v1.3"}) {
    // ".2" is part of the name, so ".kmp" is added to it instead of taking its place. The second
    // name has its extension already and must not get another.
    EXPECT_TRUE(platform::factsOf(folder / (std::string(name) + ".kmp")).exists);
    EXPECT_TRUE(platform::factsOf(folder / (std::string(name) + ".media")).folder);
  }
  EXPECT_EQ(session().window().title(), "My song v1.3");
  edit(7);
  autoSave();
  crashAndStart(folder / "My song v1.3.kmp");
  EXPECT_EQ(number(), 7);
}

TEST_F(Saving, QuotesAreLeftOutOfAName) {
  begin();
  saveProjectAs(folder / "The \"last\" song");
  EXPECT_EQ(program->projectPath(), folder / "The last song.kmp");
}

TEST_F(Saving, EachSaveThatIsAskedForIsDone) {
  begin();
  saveProjectAs(folder / "A.kmp");
  edit(5);
  // Two saves and a close are asked for before any of them has run. Each must be carried out in
  // turn, with the close last.
  program->saveProject();
  hand.nameFileInDialog(folder / "B.kmp");
  program->saveProjectAs();
  program->closeProject();
  program->finishPass();
  for (int i = 0; i < 4; ++i) settle();
  EXPECT_FALSE(program->sessionCtlr());
  EXPECT_TRUE(asked.empty()) << "all was saved by then";
  for (const char* name : {"A.kmp", "B.kmp"}) {
    // Both files must hold the 5: the first save may not be dropped in favour of the second.
    crashAndStart(folder / name);
    EXPECT_EQ(number(), 5) << name;
  }
}

// Its answer may be on the way while a dialog is open, say.
TEST_F(Saving, AnAutoSaveIsNotTakenForTheSaveThatFollows) {
  const std::string song = folder / "Song.kmp";
  begin();
  saveProjectAs(song);
  edit(5);
  // Not settled but moved on by hand, so the copy is made while word of it may still be waiting.
  application->getEngine().keepWork();
  for (int i = 0; i < 20; ++i) {
    device->run(kFrames);
    application->getDispatcher().pass(0);
  }
  EXPECT_TRUE(application->getEngine().hasKeptWork());
  save();
  // Had the save taken the auto-save's answer for its own, the mark or the later auto-save of 7
  // would be wrong.
  EXPECT_FALSE(session().edited());
  edit(7);
  autoSave();
  crashAndStart(song);
  EXPECT_EQ(number(), 7);
}

// On a slow disk, say, as the terminal is closed.
TEST_F(Saving, AnEditDuringASaveIsKept) {
  const std::string song = folder / "Song.kmp";
  begin();
  saveProjectAs(song);
  edit(5);
  program->saveProject();
  program->finishPass();
  // The engine has had its pass, but the file is still to be written. The 7 drawn now is too late
  // for the save, so it must count as unsaved and be auto-saved.
  device->run(kFrames);  // the dispatcher has not begun
  auto* steps = editor("Qz05_MonoNote");
  steps->viewChangedIndexFloatValueModFlags(steps->tagOf("_pitchRow"), 0, 7, 0);
  program->finishPass();
  autoSave();
  crashAndStart(song);
  EXPECT_EQ(number(), 7);
}

TEST_F(Saving, ARecoveredProjectIsAsLoudAsItWas) {
  begin();
  edit(5);
  // Both faders get a level of their own, so that a default after the restart would be noticed.
  for (const unsigned fader : {quarlo_event::kMainVolume, quarlo_event::kAltVolume})
    program->setProperty(fader, nullptr, quarlo_base::Float::newFloat(program->mm(), 70), program->engineEid());
  program->finishPass();
  settle();
  autoSave();
  crashAndStart();
  EXPECT_EQ(number(), 5);
  for (const unsigned fader : {quarlo_event::kMainVolume, quarlo_event::kAltVolume})
    EXPECT_EQ(floatOf(application->getEngine().getProperty(fader, 0, nullptr)), 70);
}

TEST_F(Saving, ClosingAsksForACommentThatIsStillBeingTyped) {
  begin();
  KCModuleCtlr& comment = addModule("Qz05_CommentMod");
  saveProjectAs(folder / "Song.kmp");
  hand.click(comment.out<ui::View>("editBtn"));
  // The text is only in the view while it is being edited. Closing has to see it there, as the
  // project was saved just before.
  comment.out<ui::TextView>("textView").setText("Louder");
  answer = "Cancel";
  program->closeProject();
  settle();
  EXPECT_TRUE(wasAsked("Save Changes"));
}

TEST_F(Saving, ClosingTwiceOnASlowDiskAsksOnceForWhatWasEditedMeanwhile) {
  begin();
  saveProjectAs(folder / "Song.kmp");
  edit(5);
  answer = "Save";
  program->closeProject();
  // An edit falls between two requests to close. The first save cannot contain it, so one question
  // must follow, and Cancel must then keep the project open.
  session().setDocEdited(true);
  program->closeProject();
  answer = "Cancel";
  asked.clear();
  for (int i = 0; i < 4; ++i) settle();
  EXPECT_EQ(asked, std::vector<std::string>{"Save Changes"});
  EXPECT_TRUE(program->sessionCtlr());
}

TEST_F(Saving, AProjectThatCouldNotBeSavedElsewhereStaysWhereItWas) {
  const std::string song = folder / "Song.kmp";
  begin();
  saveProjectAs(song);
  saveProjectAs(folder / "missing/Copy.kmp");
  // The project was unedited before. After the failed save it must not pass for saved, though its
  // path remains the old one.
  EXPECT_TRUE(session().edited()) << "the engine and the window agree";
  EXPECT_EQ(program->projectPath(), song);
  edit(5);
  autoSave();
  crashAndStart(song);
  EXPECT_EQ(number(), 5);
}

TEST_F(Saving, WhatIsSavedUnderANewNameIsNotOfferedForTheOldOne) {
  begin();
  saveProjectAs(folder / "Song.kmp");
  // This is what Song.kmp holds. The 5 is auto-saved for Song.kmp, but then stored in Later.kmp,
  // so the old project must open with its old number and without a question.
  const float before = number();
  edit(5);
  autoSave();
  saveProjectAs(folder / "Later.kmp");
  crashAndStart(folder / "Song.kmp");
  EXPECT_FALSE(wasAsked(kRecover));
  EXPECT_EQ(number(), before);
}

TEST_F(Saving, WorkStaysOnOfferUntilItIsRefused) {
  const std::string song = folder / "Song.kmp";
  begin();
  saveProjectAs(song);
  edit(5);
  autoSave();
  // Closing the dialog or pressing Escape decides nothing, so the offer returns at the next start.
  // "Don't Recover" ends it: in the last round no question comes, and the 5 is gone.
  for (const char* reply : {"", "Escape", "Don't Recover", "Recover"}) {
    answer = reply;
    crashAndStart(song);
    EXPECT_EQ(wasAsked(kRecover), answer != "Recover") << reply;
    EXPECT_NE(number(), 5);
  }
}

TEST_F(Saving, AnotherProgramsWorkIsLeftAlone) {
  begin();
  edit(5);
  autoSave();
  // The name of an auto-save holds a mark of the process that wrote it. Here it is changed to that
  // of the parent process, which is still running, so the work belongs to someone else.
  const std::string mine = platform::processMark(), others = platform::processMark(getppid());
  for (const std::string& name : platform::entriesOf(kUnsaved))
    if (const size_t at = name.find(mine); at != std::string::npos)
      std::filesystem::rename(kUnsaved + name, kUnsaved + std::string(name).replace(at, mine.size(), others));
  crashAndStart();
  EXPECT_FALSE(wasAsked(kRecover));
}

TEST_F(Saving, WhatIsDiscardedWhileItIsAutoSavedIsNotOffered) {
  begin();
  saveProjectAs(folder / "Song.kmp");
  edit(5);
  application->getEngine().keepWork();
  // The auto-save has begun but is not written yet when the project is discarded. It must not turn
  // up afterwards.
  device->run(kFrames);  // the dispatcher has not begun
  answer = "Don't Save";
  program->closeProject();
  program->finishPass();
  settle();
  EXPECT_TRUE(wasAsked("Save Changes"));
  crashAndStart(folder / "Song.kmp");
  EXPECT_FALSE(wasAsked(kRecover));
}

// The looper has come to the end of a loop, say.
TEST_F(Saving, WhatTheEngineChangesMeanwhileIsNotSaved) {
  begin();
  edit(5);
  hand.nameFileInDialog(folder / "Song.kmp");
  program->saveProjectAs();
  program->finishPass();
  // Stops as soon as the file is there, before the window has settled the matter. The engine's
  // change to 6 then falls between the writing and the answer.
  for (int i = 0; i < 100 && !platform::factsOf(folder / "Song.kmp").exists; ++i) {
    device->run(kFrames);
    application->getDispatcher().pass(0);
  }
  editFromController(6);
  EXPECT_EQ(program->projectPath(), folder / "Song.kmp");
  // The save did succeed, so the path is new, but the 6 is not in the file.
  EXPECT_TRUE(session().edited());
}

// Another evening each time: SEED=2 and so on.
TEST_F(Saving, SlowNothingIsLostInAnyOrder) {
  std::mt19937 random{testSeed()};
  const auto upTo = [&](size_t count) { return random() % count; };
  const auto fullDisk = [](bool full) {  // no file grows beyond a page
    // Writing past the limit raises this signal, which would end the program. Ignored, it leaves
    // the write to fail with an error, as on a full disk.
    signal(SIGXFSZ, SIG_IGN);
    rlimit limit{};
    getrlimit(RLIMIT_FSIZE, &limit);
    // Only the soft limit is lowered. The hard one stays, so the limit can be raised again
    // afterwards.
    limit.rlim_cur = full ? 4096 : limit.rlim_max;
    setrlimit(RLIMIT_FSIZE, &limit);
  };
  std::map<std::string, float> saved;  // by path
  std::optional<float> kept;           // the newest auto-save of what is open
  std::string path, steps;
  float next = 1;
  // changed means that closing has to ask, mayAsk that it is allowed to. After a failed save of an
  // unchanged project either behaviour is accepted.
  bool changed = true, mayAsk = true;

  const auto followSave = [&](const std::string& target) {
    // The program's own word decides: the save counts only if the path is the wanted one and
    // nothing is left unsaved. Then the file holds the present number, and older auto-saves are
    // void.
    if (program->projectPath() != target || session().edited()) {
      mayAsk = true;
      return;
    }
    path = target;
    saved[path] = number();
    changed = mayAsk = false;
    kept.reset();
  };
  begin();
  for (int step = 0; step < 40 && !HasFailure(); ++step) {
    const size_t what = upTo(10);
    // The steps so far are shown with a failure, so the order that led to it can be read off.
    steps += std::to_string(what) + " ";
    SCOPED_TRACE("steps " + steps + "in " + path);
    const bool full = upTo(4) == 0;
    asked.clear();
    switch (what) {
      case 0:
      case 1:
      case 2:
        // 0 changes the number in the engine, 1 and 2 through the window.
        what ? edit(next) : editFromController(next);
        // Runs from 1 to 20 and begins again, so neighbouring edits always differ.
        next = next < 20 ? next + 1 : 1;
        changed = true;
        break;
      case 3:
      case 4:
        fullDisk(full);
        // A project without a path asks for one. Earlier saves may have failed, so this can happen
        // more than once.
        if (path.empty()) hand.nameFileInDialog(folder / "First.kmp");
        save();
        settle();
        fullDisk(false);
        followSave(path.empty() ? folder / "First.kmp" : path);
        break;
      case 5: {
        // One time in three the folder does not exist, and the save must fail even with room on
        // the disk.
        const std::string name = upTo(3) ? "Song v1." + std::to_string(step) : "missing/Song";
        fullDisk(full);
        saveProjectAs(folder / name);
        settle();
        fullDisk(false);
        followSave(folder / (name + ".kmp"));
        break;
      }
      case 6:
      case 7: {
        // Read before the auto-save: an unchanged project needs none, and the newest copy stays
        // the one expected.
        const bool needed = application->getEngine().getSession(0)->getChanged();
        fullDisk(full);
        autoSave();
        settle();
        fullDisk(false);
        // On a full disk the former auto-save must survive, so kept is left as it was.
        if (needed && !full) kept = number();
        break;
      }
      case 8: {
        const bool refuses = upTo(3) == 0;
        answer = refuses ? "Don't Recover" : "Recover";
        crashAndStart(path);
        // The question must come exactly when there is an auto-save, not more often.
        EXPECT_EQ(wasAsked(kRecover), kept.has_value());
        // Neither a file nor recovered work: the start gives a project that may lack the
        // sequencer, so one is added and counts as unsaved.
        if (path.empty() && !(kept && !refuses)) {
          if (!sequencer()) addModule("Qz05_MonoNote");
          changed = mayAsk = true;
        } else {
          // With 5 saved and 7 auto-saved, recovering gives 7 and refusing gives 5. Without an
          // auto-save it is 5 as well.
          EXPECT_EQ(number(), kept && !refuses ? *kept : saved[path]);
          changed = mayAsk = kept && !refuses;
        }
        // Only a refusal ends the offer. Recovered work is still unsaved, so another crash must
        // offer it again.
        if (refuses) kept.reset();
        answer = "Recover";
        break;
      }
      case 9: {
        answer = "Cancel";
        program->closeProject();
        settle();
        const bool wasClosed = !program->sessionCtlr();
        // With unsaved changes Cancel must have kept the project open. Without them it has to be
        // closed, unless a question was allowed.
        EXPECT_TRUE(changed ? !wasClosed : wasClosed || mayAsk);
        answer = "Recover";
        if (wasClosed) {
          // A proper close leaves nothing to recover. The project is then opened again from its
          // file, so the walk can go on.
          kept.reset();
          crashAndStart(path);
          EXPECT_EQ(number(), saved[path]);
        }
        break;
      }
    }
  }
  fullDisk(false);
}

}  // namespace
