#pragma once
#include <deque>
#include <map>

#include "model/dispatcher/application.h"
#include "oc_ctl/base/kc_main_ctlr.h"

class KCPatchbayCtlr;
class KCPrefsCtlr;
class KCQuitChangesCtlr;
class KCRemoteCtlr;
class KCSaveSubpanelCtlr;
class KCSessionCtlr;
class ProjectNavigator;

// The program: one project at a time, from its opening to its end, and the main menu.
class KCAppCtlr : public KCMainCtlr {
 public:
  explicit KCAppCtlr(quarlo_model::Application&);
  ~KCAppCtlr() override;
  void init() override;

  // Opens the project of that path; without one what the user wants to start with.
  virtual void start(const std::string& path = {});
  void checkInstallation();     // of the plug-ins and the device
  std::function<void()> ended;  // the engine has let go of everything: the program may end

  KCSessionCtlr* sessionCtlr() const { return session_.get(); }  // null: no project is open
  void menuChosen(int command);
  KCRemoteCtlr& remoteCtlr();  // made at the first call

  // Projects: project_files.cpp. Where work would be lost they ask first.
  void newProject();
  void openProject();  // asks which
  void openProject(const std::string& path);
  void closeProject();
  void quit();
  void end();  // at once, without a question
  using Done = std::function<void(bool saved)>;
  void saveProject(const Done& done = {});
  void saveProjectAs(const Done& done = {});
  const std::vector<std::string>& recentProjects() const { return recentProjects_; }
  std::string projectPath() const override { return projectPath_; }

  void handleDomainEvents() override;
  void handleEvent(quarlo_base::Event*) override;
  void handleMessage(quarlo_base::Message&) override;
  void animate(int blinkPhase) override;
  void keysWereLost() override;
  float tempo() const override;
  bool sessionRecordOK() const override { return session_ && !projectPath_.empty(); }

 protected:
  KCAppCtlr(quarlo_base::Domain& ui, platform::Settings, quarlo_model::Application*);  // null: in another process
  bool isQuitting() const { return quitting_; }
  virtual std::string engineProgram() const;  // the process that plays and auto-saves, by its platform::processMark()

 private:
  void protoTreesChanged() override;
  void sessionAdded(const quarlo_base::Message&);
  void updateMenu();
  void showNavigator();
  void editPreferences();
  void editPatchbay();

  void watchEngine();
  void engineStandsStill();
  void closeThen(const std::function<void()>& next);
  void closeNow(bool discards = false);  // true: what was auto-saved of it is not wanted either
  void openNow(const std::string& file, const std::string& path);
  void openingEnded();
  void openFailed(int64_t refNum);
  bool offerRecovery(const std::string& path);  // true: the kept state opens in the project's place
  void saveTo(const std::string& path, const Done&);
  void beginSave();
  void saveFinished(bool saved, bool engineHasChanges);
  void addRecentProjectPath(const std::string& path);
  std::vector<std::string> getRecentProjectPaths() const;
  void readRecentProjects();

  ui::Ref<KCSessionCtlr> session_;
  std::unique_ptr<ProjectNavigator> navigator_;
  quarlo_model::Application* const application_;
  quarlo_model::Dispatcher* const dispatcher_;  // for its list of audio devices, and its helper
  std::unique_ptr<KCPrefsCtlr> prefsCtlr_;
  ui::Ref<KCPatchbayCtlr> patchbayCtlr_;
  ui::Ref<KCRemoteCtlr> remoteCtlr_;
  std::unique_ptr<KCQuitChangesCtlr> quitChangesCtlr_;
  std::unique_ptr<KCSaveSubpanelCtlr> saveSubpanelCtlr_;
  std::string projectPath_;
  std::map<int64_t, std::string> opening_;   // the paths of projects that are being read, by their request's number
  std::vector<std::string> recentProjects_;  // those that still exist, the last one first
  struct Save {
    std::string path;
    Done done;
  };
  std::deque<Save> saves_;            // the first one is on its way
  std::function<void()> closesThen_;  // the user closes the project, as soon as they are through
  std::string menuState_;
  std::unique_ptr<ui::Timer> endTimer_, openingTimer_;
  bool quitting_ = false;
  bool engineHangs_ = false, workIsKept_ = false;
};
