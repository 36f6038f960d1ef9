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

std::string nameOf(const std::string& path) { return std::filesystem::path(path).stem(); }
}  // namespace

// Opening -------------------------------------------------------------------------------------------------------------

void KCAppCtlr::newProject() {
  closeThen([this] {
    sendCommand(ModelEditCommand::newCreateSessionCmd(mm(), String::newFromCString(mm(), "Untitled Project"), eid(),
                                                      dispatcherEid(), 0));
  });
}

void KCAppCtlr::openProject() {
  const auto chosen =
      ui::openFiles("Open Project", {kExtension}, false, KaleiFileUtils::getBrowserPathForUserProjects());
  if (!chosen.empty()) openProject(chosen.front());
}

void KCAppCtlr::openProject(const std::string& path) {
  if (!platform::factsOf(path).exists && findAutoSave(path).archive.empty()) {  // what is open stays so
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
  const int64_t refNum = registerRefNum();
  opening_[refNum] = path;
  auto* command =
      ModelEditCommand::newOpenSessionCmd(mm(), String::newFromCString(mm(), file), eid(), dispatcherEid(), refNum);
  if (file != path) command->setArg(String::newFromCString(mm(), path));
  sendCommand(command);
}

// The dispatcher has told the user why.
void KCAppCtlr::openFailed(int64_t refNum) {
  opening_.erase(refNum);
  if (!session_ && opening_.empty() && !quitting_) showNavigator();
}

bool KCAppCtlr::offerRecovery(const std::string& path) {
  const AutoSave kept = findAutoSave(path);
  if (kept.archive.empty()) return false;
  const std::string project = path.empty() ? "an unsaved project" : "\"" + nameOf(path) + "\"";
  const bool wanted = showConfirmMessage("The program ended unexpectedly. It kept a newer state of " + project +
                                             " from " + kept.time + ". Do you want to go on from there?",
                                         "Recover Project", "Recover", "Don't Recover") == Confirmation::Ok;
  const std::string file = wanted ? unpackAutoSave(kept) : "";
  if (wanted && file.empty()) showInfoMessage("The kept state could not be read.", "Recover Project");
  if (file.empty()) {
    dismissAutoSaves(path);
    return false;
  }
  openNow(file, path);
  return true;
}

std::vector<std::string> KCAppCtlr::getRecentProjectPaths() const { return settings().texts(kRecentProjects); }

void KCAppCtlr::readRecentProjects() {
  recentProjects_ = getRecentProjectPaths();
  std::erase_if(recentProjects_, [](const std::string& path) { return !platform::factsOf(path).exists; });
}

void KCAppCtlr::addRecentProjectPath(const std::string& path) {
  auto paths = getRecentProjectPaths();
  std::erase(paths, path);
  paths.insert(paths.begin(), path);
  settings().set(kRecentProjects, paths);
  readRecentProjects();
}

// Saving --------------------------------------------------------------------------------------------------------------

void KCAppCtlr::saveProject(const Done& done) {
  projectPath_.empty() ? saveProjectAs(done) : saveTo(projectPath_, done);
}

void KCAppCtlr::saveProjectAs(const Done& done) {
  if (!session_) return;
  if (!saveSubpanelCtlr_) saveSubpanelCtlr_ = std::make_unique<KCSaveSubpanelCtlr>();
  const std::string path =
      ui::saveFile("Save Project", projectPath_.empty() ? "Untitled" : nameOf(projectPath_), kExtension,
                   KaleiFileUtils::getBrowserPathForUserProjects(), saveSubpanelCtlr_->saveSessionSubpanel());
  if (path.empty()) return done ? done(false) : void();
  session_->setIntProperty(kSessionCopyAudioOnSave, saveSubpanelCtlr_->saveToMediaFolder());
  saveTo(path, done);
}

void KCAppCtlr::saveTo(const std::string& path, const Done& done) {
  if (!session_ || save_) return done ? done(false) : void();
  session_->endEditing();
  session_->rackCtlr().willBeSavedToPath(path);
  save_ = Save{path, session_->numEdits(), done};
  sendCommand(OfflineCommand::newOfflineCmd(mm(), uiDomainEid(), engineEid(), engineEid(), kOlSaveSession,
                                            String::newFromCString(mm(), path), nullptr));
}

// Only what is on disk counts as saved.
void KCAppCtlr::saveFinished(bool saved) {
  if (!save_) return;
  const Save save = std::exchange(save_, {}).value();
  if (saved && session_) {
    if (projectPath_.empty()) dismissAutoSaves("");
    projectPath_ = save.path;
    session_->setName(nameOf(save.path));
    session_->wasSaved(save.numEdits);
    addRecentProjectPath(save.path);
  }
  // The event that tells of it is still being handled.
  if (save.done) ui::App::later([done = save.done, saved] { done(saved); });
}

// Closing -------------------------------------------------------------------------------------------------------------

void KCAppCtlr::closeThen(const std::function<void()>& next) {
  if (!session_) return next();
  session_->endEditing();
  if (!session_->edited()) {
    closeNow();
    return next();
  }
  if (!quitChangesCtlr_) quitChangesCtlr_ = std::make_unique<KCQuitChangesCtlr>();
  const std::string name = projectPath_.empty() ? "Untitled Project" : nameOf(projectPath_);
  switch (quitChangesCtlr_->runModalWithMessage("Save Changes to " + name + "?")) {
    case KCQuitChangesCtlr::Answer::Save:
      return saveProject([this, next](bool saved) {
        if (!saved || !session_) return;
        closeNow();
        next();
      });
    case KCQuitChangesCtlr::Answer::Discard:
      dismissAutoSaves(projectPath_);
      closeNow();
      return next();
    case KCQuitChangesCtlr::Answer::Cancel:
      return;
  }
}

void KCAppCtlr::closeNow() {
  session_->saveWindowSize();
  const entityId session = session_->modelEid();
  session_ = nullptr;
  projectPath_.clear();
  sendCommand(ModelEditCommand::newCloseSessionCmd(mm(), eid(), engineEid(), session, 0));
}

void KCAppCtlr::closeProject() {
  closeThen([this] { showNavigator(); });
}

void KCAppCtlr::quit() {
  KCRemoteSetupCtlr* controllers = remoteSetupCtlr() && remoteSetupCtlr()->visible() ? remoteSetupCtlr() : nullptr;
  if (quitting_ || (controllers && controllers->checkSaveCurrSpec())) return;
  closeThen([this, controllers] {
    quitting_ = true;
    if (controllers) controllers->stop();
    navigator_->hide();
    sendCommand(
        quarlo_base::Command::newCmd(mm(), eid(), engineEid(), isReWirePanel() ? kPanelShutdown : kShutdown, 0));
    endTimer_ = std::make_unique<ui::Timer>(kLongestShutdownSeconds, false, [this] {
      if (ended) ended();
    });
  });
}
