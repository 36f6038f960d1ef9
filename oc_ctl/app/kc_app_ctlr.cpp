/*
 * Runs the program around at most one open project, with the navigator's window standing in while
 * there is none. init() has to come before start(), because start() may show the navigator that
 * init() makes. A project becomes the open one when kAddSession reaches sessionAdded, not when its
 * opening is asked for; until then its path waits in opening_ under the request's number. From
 * there animate() keeps the menu and the watch on the engine going, and menuChosen hands commands
 * to the program, the session, its rack or its transport. Without an Application, dispatcher_ is
 * null and the steps that need it are left out.
 */
#include "oc_ctl/app/kc_app_ctlr.h"

#include "model/media/files/file_header.h"
#include "model/music/units.h"
#include "model/rack/document/document_events.h"
#include "model/rack/document/group.h"
#include "model/runtime/events/dispatcher_ids.h"
#include "model/runtime/events/model_edit.h"
#include "model/runtime/events/offline_command.h"
#include "model/runtime/user_prefs.h"
#include "oc_ctl/app/installation.h"
#include "oc_ctl/app/kc_prefs_ctlr.h"
#include "oc_ctl/app/kc_session_ctlr.h"
#include "oc_ctl/app/main_menu.h"
#include "oc_ctl/app/project_navigator.h"
#include "oc_ctl/dialogs/modal_dialogs.h"
#include "oc_ctl/editors/hosted/unit_window.h"
#include "oc_ctl/patchbay/kc_patchbay_ctlr.h"
#include "oc_ctl/rack/kc_group_ctlr.h"
#include "oc_ctl/rack/kc_rack_ctlr.h"
#include "oc_ctl/remote/kc_remote_ctlr.h"
#include "oc_ctl/tracks/kc_tracks_ctlr.h"
#include "oc_ctl/transport/kc_transport_ctlr.h"
#include "platform/system.h"
#include "platform/ui/app.h"
#include "platform/ui/timer.h"

using namespace quarlo_model;

KCAppCtlr::KCAppCtlr(Application& application)
    : KCAppCtlr(application.getUi(), application.getDispatcher().getSettings(), &application) {}

// A null application means that the engine runs in another process; dispatcher_ is then null too,
// and has to be tested before each use.
KCAppCtlr::KCAppCtlr(quarlo_base::Domain& ui, platform::Settings settings, Application* application)
    : KCMainCtlr(ui, std::move(settings)),
      application_(application),
      dispatcher_(application ? &application->getDispatcher() : nullptr) {}

KCAppCtlr::~KCAppCtlr() {
  // The dispatcher is not owned here, so the factory set in init() is taken back before this
  // object goes.
  if (dispatcher_) dispatcher_->getUnitHelper().setWindowFactory({});
}

void KCAppCtlr::init() {
  KCMainCtlr::init();
  if (dispatcher_) dispatcher_->getUnitHelper().setWindowFactory(makeUnitWindow);
  readRecentProjects();
  navigator_ = std::make_unique<ProjectNavigator>();
  navigator_->newProject = [this] { newProject(); };
  navigator_->openProject = [this] { openProject(); };
  navigator_->openPath = [this](const std::string& path) { openProject(path); };
  // Closing the navigator ends the program only while no project is open; otherwise the session's
  // window is still there to work in.
  navigator_->closed = [this] {
    if (!session_) quit();
  };
}

// The order decides what opens: a path given by the caller wins, then a kept state to recover,
// then the user's startup setting. Exactly one of these is followed.
void KCAppCtlr::start(const std::string& path) {
  sendEvent(kProductVersion, nullptr, quarlo_base::Integer::newInteger(mm(), FileHeader::kProductVersion),
            dispatcherEid());
  sendEvent(kEnableCustomIoConfigs, nullptr, nullptr, dispatcherEid());  // side-chains, and further outputs
  getProperty(kModuleTree, dispatcherEid());
  askForPorts();
  if (!path.empty()) return openProject(path);
  if (offerRecovery("")) return;
  using quarlo_model::UserPrefs;
  const int action = int(settings().number("StartupAction").value_or(UserPrefs::kStartNavigator));
  // With "last project" but no path to open, the choice falls through: an empty list of recent
  // projects leads to a new project, any other to the navigator. "Navigator" with an empty list
  // also makes a new project, as there would be nothing to pick, while "idle" shows the navigator
  // even then.
  if (const auto paths = getRecentProjectPaths(); action == UserPrefs::kStartLastProject && !paths.empty())
    openProject(paths.front());
  else if (action == UserPrefs::kStartNewProject || (action != UserPrefs::kStartIdle && recentProjects().empty()))
    newProject();
  else
    showNavigator();  // the menu needs a window
}

std::string KCAppCtlr::engineProgram() const { return platform::processMark(); }

void KCAppCtlr::checkInstallation() {
  if (const std::string trouble = Installation(settings()).checkInstallation(); !trouble.empty())
    showInfoMessage(trouble, "Installation");
}

void KCAppCtlr::showNavigator() {
  // Read again at each showing, since the list holds only projects that still exist and files may
  // have gone in the meantime.
  readRecentProjects();
  navigator_->show(recentProjects());
  updateMenu();
}

// From the engine and the dispatcher ----------------------------------------------------------------------------------

void KCAppCtlr::handleDomainEvents() {
  // The helper's requests exist only where the dispatcher is in this process; they are handled
  // before the events of the same round.
  if (dispatcher_) dispatcher_->getUnitHelper().handleRequests();
  KCMainCtlr::handleDomainEvents();
}

void KCAppCtlr::handleEvent(Event* event) {
  if (const auto* command = dynamic_cast<const OfflineCommand*>(event)) {
    // Both types end a save: kOlSaveSessionDone reports success, kOlSaveSession coming back counts
    // as not saved. The command's value tells whether the engine has changes. Any other offline
    // command stops here and never reaches the base class.
    if (command->getEventType() == kOlSaveSession || command->getEventType() == kOlSaveSessionDone)
      saveFinished(command->getEventType() == kOlSaveSessionDone, intOf(command->getValue()));
    return;
  }
  if (event->getEventType() == kShutdownDone) return ended ? ended() : void();
  KCMainCtlr::handleEvent(event);
}

void KCAppCtlr::handleMessage(Message& message) {
  if (message.getEventType() == kAddSession) sessionAdded(message);
  if (message.getEventType() == kOpenSessionFailed) openFailed(message.getRefNum());
}

void KCAppCtlr::sessionAdded(const Message& message) {
  const auto& added = as<const ModelEditedMessage>(message);
  // The former project goes only now that the new one has arrived, so an opening that fails before
  // this point does not cost the user the open project.
  if (session_) closeNow();
  // Taking the entry out also ends the wait for this request. A request without an entry, such as
  // one for a project that has no file yet, leaves the path empty, and sessionRecordOK() then
  // answers false.
  const auto opened = opening_.extract(added.getRefNum());
  projectPath_ = opened ? opened.mapped() : "";
  if (!projectPath_.empty()) addRecentProjectPath(projectPath_);
  session_ = ui::make<KCSessionCtlr>(added.getItemEid(), textOf(added.getItemName()), this);
  protoTreesChanged();
  // The text that updateMenu builds holds at least two line breaks, so an empty one never matches
  // and the next call sets the menu on the new window.
  menuState_.clear();  // its window has no menu yet
  // The navigator hides only once the session's window is shown, so that there is no moment
  // without a window.
  session_->shown = [this] {
    openingEnded();
    navigator_->hide();
    updateMenu();
  };
  // The window may never close by itself: closeProject may have to ask about unsaved work first.
  // It is put off because it can destroy the very window whose callback is running here.
  session_->window().shouldClose = [this] {
    ui::App::later([this] { closeProject(); });
    return false;
  };
}

void KCAppCtlr::protoTreesChanged() {
  if (session_) session_->rackCtlr().setProtoTreeList(protoTreeList());
}

// Without a project nothing is watched or redrawn; showNavigator then sets the menu itself.
void KCAppCtlr::animate(int blinkPhase) {
  if (!session_) return;
  session_->animate(blinkPhase);
  updateMenu();
  watchEngine();
}

float KCAppCtlr::tempo() const { return session_ ? session_->transportCtlr().tempo() : music::kDefaultTempo; }

KCRemoteCtlr& KCAppCtlr::remoteCtlr() {
  if (remoteCtlr_) return *remoteCtlr_;
  // The lookups go through session_ at each call instead of holding a rack, so the controller made
  // once outlives a change of project. They answer null while no project is open.
  const KCRemoteCtlr::Rack rack{
      [this](int id) { return session_ ? session_->rackCtlr().groupCtlrForGroup(id) : nullptr; },
      [this](int id) { return session_ ? session_->rackCtlr().getModuleCtlrForModId(id).get() : nullptr; }};
  return *(remoteCtlr_ = ui::make<KCRemoteCtlr>(*this, rack));
}

// Menu ----------------------------------------------------------------------------------------------------------------

void KCAppCtlr::keysWereLost() {
  if (session_) session_->keysWereLost();
}

void KCAppCtlr::updateMenu() {
  MenuState state;
  state.recentProjects = recentProjects();
  state.hasProject = session_ != nullptr;
  if (session_) {
    state.undoTitle = session_->rackCtlr().undoList().undoTitle();
    state.redoTitle = session_->rackCtlr().undoList().redoTitle();
  }
  // This text stands for what the menu shows, so that the menu is rebuilt only on a change and not
  // on each tick. With "Undo Move", nothing to redo, an open project and the recent path "/a" it
  // is "Undo Move", two line breaks, "project", a line break and "/a". Whatever else should
  // refresh the menu has to go into it.
  std::string shown = state.undoTitle + "\n" + state.redoTitle + "\n" + (session_ ? "project" : "");
  for (const std::string& path : state.recentProjects) shown += "\n" + path;
  if (shown == menuState_) return;
  menuState_ = shown;
  state.offersControllerDisplay = settings().flag("EnableAudioPlugs").value_or(false);  // from the file: not each tick
  ui::Window& window = session_ ? session_->window() : navigator_->window();
  window.setMenuBar(mainMenu(state), [this](int command) { menuChosen(command); });
}

void KCAppCtlr::menuChosen(int command) {
  if (command >= kFirstRecentProject) {
    // A copy, so that the path handed to openProject stays valid if the list changes during the
    // opening. The index is checked because the list may have become shorter since the menu was
    // built.
    const std::vector<std::string> recent = recentProjects();
    const size_t index = size_t(command - kFirstRecentProject);
    return index < recent.size() ? openProject(recent[index]) : void();
  }
  // These commands work without a project. Those below need one, and the test between the two
  // switches protects the references to its rack and transport.
  switch (command) {
    case kNewProject:
      return newProject();
    case kOpenProject:
      return openProject();
    case kQuit:
      return quit();
    case kPreferences:
      return editPreferences();
    case kPatchbaySetup:
      return editPatchbay();
    case kControllerSetup:
      return editControllerSetup();
    case kControllerDisplay:
      return remoteCtlr().toggleHUD();
  }
  if (!session_) return;
  KCRackCtlr& rack = session_->rackCtlr();
  KCTransportCtlr& transport = session_->transportCtlr();
  switch (command) {
    case kSaveProject:
      return saveProject();
    case kSaveProjectAs:
      return saveProjectAs();
    case kCloseProject:  // its key is that of every window
      // Another window in front, such as an editor, takes the command for itself; the project
      // closes only if its own window is in front or none is.
      if (ui::Window* front = ui::Window::inFront(); front && front != &session_->window()) return front->close();
      return closeProject();
    case kNewStack:
      return session_->createNewGroup(kStandardStack);
    case kNewAuxStack:
      return session_->createNewGroup(kAuxStack);
    case kDuplicateStack:
      return rack.duplicateGroup();
    case kDeleteStack:
      return rack.confirmDeleteGroup();
    case kImportProjectStacks:
      return session_->importGroup();
    case kEnableAllTracks:
      return session_->tracksCtlr().enableAllTracks();
    case kDisableAllTracks:
      return session_->tracksCtlr().disableAllTracks();
    case kStartStop:
      return transport.toggleTransport();
    case kResetTransport:
      return transport.resetTransport();
    case kLocate:
      return session_->runLocateDialog();
    case kPanic:
      return transport.panic();
    case kSyncSetup:
      return transport.editSyncSetup();
    case kAutomation:
      return transport.showRtaReport();
    default:
      // Commands not known here belong to the rack, so a new one for the program needs its own
      // case above.
      return rack.menuChosen(command);
  }
}

void KCAppCtlr::editPatchbay() {
  if (!patchbayCtlr_) patchbayCtlr_ = ui::make<KCPatchbayCtlr>(*this);
  patchbayCtlr_->run();
}

void KCAppCtlr::editPreferences() {
  if (!prefsCtlr_)
    prefsCtlr_ = std::make_unique<KCPrefsCtlr>(*this, dispatcher_ ? &dispatcher_->getAudioDevices() : nullptr);
  prefsCtlr_->run();
}
