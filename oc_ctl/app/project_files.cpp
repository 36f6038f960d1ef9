// Projects are made, opened, saved and closed.
#include <algorithm>
#include <filesystem>

#include "model/media/files/kalei_file_utils.h"
#include "model/rack/document/document_events.h"
#include "model/rack/document/session.h"
#include "model/runtime/events/engine_ids.h"
#include "model/runtime/events/model_edit.h"
#include "model/runtime/events/offline_command.h"
#include "oc_ctl/app/auto_save_recovery.h"
#include "oc_ctl/app/kc_app_ctlr.h"
#include "oc_ctl/app/kc_session_ctlr.h"
#include "oc_ctl/app/project_navigator.h"
#include "oc_ctl/dialogs/modal_dialogs.h"
#include "oc_ctl/rack/kc_rack_ctlr.h"
#include "oc_ctl/remote/kc_remote_setup_ctlr.h"
#include "platform/files.h"
#include "platform/ui/app.h"
#include "platform/ui/file_dialogs.h"
#include "platform/ui/timer.h"

using namespace quarlo_model;

namespace {
constexpr const char *kRecentProjects = "RecentProjects", *kExtension = "kmp";
constexpr double kLongestShutdownSeconds = 3;

// Only a project file loses its ending. Another name is kept whole: stem would make "Song 1" of
// "Song 1.2".
std::string nameOf(const std::filesystem::path& path) {  // which may have points of its own
  return KaleiFileUtils::isKalProjectFile(path.string()) ? path.stem() : path.filename();
}
}  // namespace

// Opening -------------------------------------------------------------------------------------------------------------

void KCAppCtlr::newProject() {
  // The command is sent only once closeThen has dealt with the open project; after Cancel it isn't
  // sent at all.
  closeThen([this] {
    sendCommand(ModelEditCommand::newCreateSessionCmd(mm(), String::newFromCString(mm(), "Untitled Project"), eid(),
                                                      dispatcherEid(), 0));
  });
}

void KCAppCtlr::openProject() {
  const auto chosen = ui::openFiles("Open Project", {kExtension}, KaleiFileUtils::getBrowserPathForUserProjects());
  if (!chosen.empty()) openProject(chosen.front());
}

void KCAppCtlr::openProject(const std::string& path) {
  // A file that is gone can still be opened if an auto-save of it was kept, since offerRecovery
  // can then go on from that.
  if (!platform::factsOf(path).exists &&
      findAutoSave(path, engineProgram()).archive.empty()) {  // what is open stays so
    readRecentProjects();
    if (!session_) showNavigator();
    return showInfoMessage("The project " + path + " could not be found.", "Open Project");
  }
  closeThen([this, path] {
    if (!offerRecovery(path)) openNow(path, path);
  });
}

// Another file than that of the path takes its place, as changed: saving writes to the path.
void KCAppCtlr::openNow(const std::string& file, const std::string& path) {
  // The number ties the outcome to this path, so it is entered before the command leaves.
  const int64_t refNum = registerRefNum();
  opening_[refNum] = path;
  constexpr double kNoticedSeconds = 0.5;
  // Fires once. A project that opens within half a second shows no progress dialog.
  openingTimer_ = std::make_unique<ui::Timer>(
      kNoticedSeconds, false, [this, path] { runProgressDialog("Opening " + nameOf(path), "", "Open Project"); });
  auto* command =
      ModelEditCommand::newOpenSessionCmd(mm(), String::newFromCString(mm(), file), eid(), dispatcherEid(), refNum);
  // After a recovery the content comes from one file and the project belongs to another, so the
  // command carries both.
  if (file != path) command->setArg(String::newFromCString(mm(), path));
  sendCommand(command);
}

void KCAppCtlr::openingEnded() {
  // The timer goes first, or it could still bring up the dialog that is being closed here.
  openingTimer_ = nullptr;
  cancelModalAndHide();
}

// The dispatcher has told the user why.
void KCAppCtlr::openFailed(int64_t refNum) {
  opening_.erase(refNum);
  openingEnded();
  // The navigator comes back only if no project is open and no other is on its way.
  if (!session_ && opening_.empty() && !quitting_) showNavigator();
}

// What is neither taken nor refused is offered again the next time. Behind what is refused may lie the work of another
// program that crashed.
bool KCAppCtlr::offerRecovery(const std::string& path) {
  std::string refused;
  // Goes through the kept states one by one, until there is none or the one just refused turns up
  // again. Without that second test, a state that couldn't be put away would be asked about for
  // ever.
  for (AutoSave kept; kept = findAutoSave(path, engineProgram()), !kept.archive.empty() && kept.archive != refused;
       refused = kept.archive) {
    const std::string project = path.empty() ? "an unsaved project" : "\"" + nameOf(path) + "\"";
    const Confirmation answer =
        showConfirmMessage("The program ended unexpectedly. It kept a newer state of " + project + " from " +
                               kept.time + ". Do you want to go on from there?",
                           "Recover Project", "Recover", "Don't Recover");
    // Closing the question decides nothing: the state isn't refused, and the caller opens the file
    // as it is.
    if (answer == Confirmation::Closed) return false;
    if (answer == Confirmation::Ok) {
      if (const std::string file = recoverAutoSave(kept, engineProgram()); !file.empty())
        return openNow(file, path), true;
      showInfoMessage("The kept state could not be read.", "Recover Project");
    }
    // Reached by "Don't Recover" and by a state that couldn't be read; both make way for the one
    // behind.
    refuseAutoSave(kept);
  }
  return false;
}

std::vector<std::string> KCAppCtlr::getRecentProjectPaths() const { return settings().texts(kRecentProjects); }

void KCAppCtlr::readRecentProjects() {
  recentProjects_ = getRecentProjectPaths();
  // Only the copy in memory loses the missing files. The settings keep them, so a project on a
  // drive that is away for now returns to the list later.
  std::erase_if(recentProjects_, [](const std::string& path) { return !platform::factsOf(path).exists; });
}

void KCAppCtlr::addRecentProjectPath(const std::string& path) {
  auto paths = getRecentProjectPaths();
  // Taken out before it is put in front, so no path stands there twice: A, B, C becomes C, A, B
  // when C is opened.
  std::erase(paths, path);
  paths.insert(paths.begin(), path);
  settings().set(kRecentProjects, paths);
  readRecentProjects();
}

// Saving --------------------------------------------------------------------------------------------------------------

void KCAppCtlr::saveProject(const Done& done) {
  // A waiting save may have a new path from Save As, while projectPath_ changes only when that one
  // succeeds. The last in the queue therefore says where the next goes.
  const std::string path = saves_.empty() ? projectPath_ : saves_.back().path;
  path.empty() ? saveProjectAs(done) : saveTo(path, done);
}

void KCAppCtlr::saveProjectAs(const Done& done) {
  if (!session_) return;
  if (engineHangs_) return saveTo("", done);  // which tells why it can't
  if (!saveSubpanelCtlr_) saveSubpanelCtlr_ = std::make_unique<KCSaveSubpanelCtlr>();
  saveSubpanelCtlr_->setSaveToMediaFolder(session_->copiesAudioOnSave());
  const std::string path =
      ui::saveFile("Save Project", projectPath_.empty() ? "Untitled" : nameOf(projectPath_), kExtension,
                   KaleiFileUtils::getBrowserPathForUserProjects(), saveSubpanelCtlr_->saveSessionSubpanel());
  // Cancel counts as not saved, so a close that waits for this save doesn't go on.
  if (path.empty()) return done ? done(false) : void();
  session_->setIntProperty(kSessionCopyAudioOnSave, saveSubpanelCtlr_->saveToMediaFolder());
  // Read back from the engine, as copiesAudioOnSave_ is set only by the answer in propertyChanged.
  session_->getProperty(kSessionCopyAudioOnSave);
  saveTo(path, done);
}

// One after the other.
void KCAppCtlr::saveTo(const std::string& path, const Done& done) {
  if (engineHangs_) engineStandsStill();
  if (!session_ || engineHangs_) return done ? done(false) : void();
  saves_.push_back({path, done});
  // The front of the queue is the save that runs. If others are ahead, saveFinished starts this
  // one in its turn.
  if (saves_.size() == 1) beginSave();
}

void KCAppCtlr::beginSave() {
  if (!session_) return saves_.clear();
  const Save& save = saves_.front();
  // What was typed has to become an edit before saveBegins notes the count. The other way round it
  // would be in the file and still leave the project marked as changed.
  session_->endEditing();
  session_->rackCtlr().willBeSavedToPath(save.path);
  session_->saveBegins();
  sendCommand(OfflineCommand::newOfflineCmd(mm(), uiDomainEid(), engineEid(), engineEid(), kOlSaveSession,
                                            String::newFromCString(mm(), save.path), nullptr));
}

// Only what is on disk counts as saved, and the engine knows best whether that is all.
void KCAppCtlr::saveFinished(bool saved, bool engineHasChanges) {
  if (saves_.empty()) return;
  const Save save = std::move(saves_.front());
  // Taken off first, since beginSave below works on the front of the queue.
  saves_.pop_front();
  if (session_) {
    // A failed Save As leaves the project with its old path and name.
    if (saved) {
      projectPath_ = save.path;
      session_->setName(nameOf(save.path));
      addRecentProjectPath(save.path);
    }
    // A failed save is treated like changes the engine still holds, so the project stays marked.
    session_->saveEnded(engineHasChanges || !saved);
  }
  if (!saves_.empty()) beginSave();
  // The event that tells of it is still being handled.
  if (save.done) ui::App::later([done = save.done, saved] { done(saved); });
  // A close that came during the saves goes on when the last is done. It is tested again inside,
  // because engineStandsStill may have called it off meanwhile, and emptied before the call,
  // because closeThen may set it again.
  if (saves_.empty() && closesThen_)
    ui::App::later([this] {
      if (closesThen_) closeThen(std::exchange(closesThen_, {}));
    });
}

// Closing -------------------------------------------------------------------------------------------------------------

void KCAppCtlr::closeThen(const std::function<void()>& next) {
  if (!session_) return next();
  if (engineHangs_) return engineStandsStill();
  if (!saves_.empty()) {
    // Only the latest request is kept; saveFinished takes it up.
    closesThen_ = next;
    return;
  }
  // Typed text is entered before edited() is asked, or it could be lost without a question.
  session_->endEditing();
  session_->rackCtlr().willBeSavedToPath(projectPath_);  // what was typed in the modules, too
  if (!session_->edited()) {
    closeNow();
    return next();
  }
  if (!quitChangesCtlr_) quitChangesCtlr_ = std::make_unique<KCQuitChangesCtlr>();
  const std::string name = projectPath_.empty() ? "Untitled Project" : nameOf(projectPath_);
  switch (quitChangesCtlr_->runModalWithMessage("Save Changes to " + name + "?")) {
    case KCQuitChangesCtlr::Answer::Save:
      // Saving goes on after this returns. When it is done, closeThen starts over: it closes at
      // once if nothing was changed meanwhile, and asks again if something was. A failed or
      // cancelled save leaves the project open.
      return saveProject([this, next](bool saved) {
        if (saved && !closesThen_) closeThen(next);  // else it was closed once more meanwhile: one question is enough
      });
    case KCQuitChangesCtlr::Answer::Discard:
      closeNow(true);
      return next();
    case KCQuitChangesCtlr::Answer::Cancel:
      return;
  }
}

void KCAppCtlr::closeNow(bool discards) {
  // The size and the id are read while the session still exists; the line that clears session_ may
  // destroy it and its window.
  session_->saveWindowSize();
  const entityId session = session_->modelEid();
  session_ = nullptr;
  projectPath_.clear();
  if (!discards) return sendCommand(ModelEditCommand::newCloseSessionCmd(mm(), eid(), engineEid(), session, 0));
  sendCommand(OfflineCommand::newOfflineCmd(mm(), eid(), engineEid(), engineEid(), kOlCloseSession, nullptr,
                                            quarlo_base::EntityRef::newEntityRef(mm(), session)));
}

void KCAppCtlr::closeProject() {
  closeThen([this] { showNavigator(); });
}

void KCAppCtlr::quit() {
  // A remote setup that is open can hold up quitting: if checkSaveCurrSpec returns true, nothing
  // further happens.
  if (quitting_ || (remoteSetupCtlr() && remoteSetupCtlr()->visible() && remoteSetupCtlr()->checkSaveCurrSpec()))
    return;
  if (!engineHangs_) return closeThen([this] { end(); });
  // With a hanging engine there is no saving, so the user is asked only if the work could not be
  // kept.
  if (workIsKept_ || showConfirmMessage("Your changes since the last save would be lost.", "Quit", "Quit", "Cancel") ==
                         Confirmation::Ok)
    end();
}

void KCAppCtlr::end() {
  // A second call does nothing, so the shutdown is sent once and the timer isn't started again.
  if (std::exchange(quitting_, true)) return;
  if (remoteSetupCtlr() && remoteSetupCtlr()->visible()) remoteSetupCtlr()->stop();
  navigator_->hide();
  sendCommand(quarlo_base::Command::newCmd(mm(), eid(), engineEid(), isReWirePanel() ? kPanelShutdown : kShutdown, 0));
  const auto atTheLatest = [this] {
    if (ended) ended();
  };
  constexpr bool kAlsoWhileModal = true;  // after a signal a dialog may be open
  // The shutdown above is only requested. If the engine doesn't get there, ended is still called
  // after 3 seconds.
  endTimer_ = std::make_unique<ui::Timer>(kLongestShutdownSeconds, false, atTheLatest, kAlsoWhileModal);
}

// A plug-in that hangs ------------------------------------------------------------------------------------------------

// It costs the sound, and what the engine should do. A short standstill mends itself.
void KCAppCtlr::watchEngine() {
  constexpr double kPatienceSeconds = 10;
  const bool hangs = application_ && !quitting_ && application_->getEngine().secondsOfSilence() > kPatienceSeconds;
  // Reported once, on the step from running to hanging: nothing at 9 seconds of silence, a message
  // at 11, none at 12. When the engine answers again the flag falls back, and saving is possible
  // once more.
  if (!std::exchange(engineHangs_, hangs) && hangs) engineStandsStill();
}

void KCAppCtlr::engineStandsStill() {
  // A close that waits for a save is called off, as that save may never end.
  closesThen_ = nullptr;
  // Doesn't wait. No value means not finished in time, true that the work is kept, false that
  // keeping it failed. The first and the last both leave workIsKept_ false, so quit asks before it
  // ends. Each new attempt to save or close comes through here and tries again.
  const std::optional<bool> kept = application_->keepWork(std::chrono::milliseconds(0));
  workIsKept_ = kept.value_or(false);
  addUserMessage(quarlo_base::kLogError,
                 !kept ? "The sound has stopped, and your work could not be kept in time. Please wait a moment before "
                         "you save it or quit."
                 : workIsKept_
                     ? "The sound has stopped, and nothing can be saved: a plug-in may hang. Your work is kept. "
                       "Quit Kaleidorum and start it again. It will offer to go on from there."
                     : "The sound has stopped, and nothing can be saved: a plug-in may hang. Your last changes "
                       "could not be kept either. Is the disk full?");
}
