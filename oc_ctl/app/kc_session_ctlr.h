#pragma once
#include <functional>
#include <memory>

#include "oc_ctl/base/kc_controller.h"
#include "platform/ui/interface_file.h"
#include "platform/ui/window.h"

class KCAddGroupCtlr;
class KCAppCtlr;
class KCGroupImportCtlr;
class KCLocateController;
class KCMixerCtlr;
class KCRackCtlr;
class KCTracksCtlr;
class KCTransportCtlr;

// A project and its window: the transport above; the rack, the tracks or the mixer below. It counts the user's edits,
// and tells the engine of the first one, since that is what auto-saving looks at.
class KCSessionCtlr : public KCController {
 public:
  KCSessionCtlr(entityId session, std::string name, KCController* parent);
  ~KCSessionCtlr() override;
  void init() override;

  KCRackCtlr& rackCtlr() const { return *rackCtlr_; }
  KCTransportCtlr& transportCtlr() const { return *transportCtlr_; }
  KCTracksCtlr& tracksCtlr() const { return *tracksCtlr_; }
  KCMixerCtlr& mixerCtlr() const { return *mixerCtlr_; }
  ui::Window& window() const { return *window_; }
  std::string name() const override { return name_; }
  void setName(std::string name);
  void setMessage(const std::string& text);  // in the transport bar, for some seconds
  std::function<void()> shown;               // once, when the window opens

  // The panels that aren't shown go on listening.
  enum class Panel { Rack, Timeline, Mixer };
  void navigateToView(Panel);
  Panel currentPanel() const { return currentPanel_; }
  bool mainRecEnabled() const;

  // Stacks
  void createNewGroup(int type);
  void importGroup();  // stacks of another project
  KCPresetDetailCtlr* presetDetailCtlr() override;
  KCGroupDetailCtlr* groupDetailCtlr() override;

  // Edits
  void setDocEdited(bool edited) override;
  void registerUndoableCommand(const UndoableEdit&, const std::string& description) override;  // the rack keeps them
  bool edited() const { return edited_; }
  uint64_t numEdits() const { return numEdits_; }
  bool copiesAudioOnSave() const { return copiesAudioOnSave_; }
  void saveBegins() { numEditsAtSave_ = numEdits_; }
  void saveEnded(bool engineHasChanges);  // whether the engine knows of something that is not in the file

  void handleEvent(quarlo_base::Event*) override;
  void propertyChanged(quarlo_event::PropertyChangedMessage&) override;
  void keyDown(const ui::Event&) override;
  void keyUp(const ui::Event&) override;
  void keysWereLost() override;
  void animate(int blinkPhase) override;
  void runLocateDialog();
  void saveWindowSize();
  void endEditing() { window_->makeFirstResponder(nullptr); }  // what was typed and not yet entered counts

 private:
  void groupAdded(const quarlo_base::Event&);
  void groupDeleted(entityId group);
  void groupMoved(int from, int to);
  void show();
  void runImportStacksCtlr(std::vector<std::string> groupNames, const std::string& pathName);

  std::string name_;
  ui::InterfaceFile file_;
  ui::Ref<ui::Window> window_;
  ui::Ref<KCRackCtlr> rackCtlr_;
  ui::Ref<KCTracksCtlr> tracksCtlr_;  // after the rack: tracks and strips point to its stacks
  ui::Ref<KCMixerCtlr> mixerCtlr_;
  Panel currentPanel_ = Panel::Rack;
  ui::Ref<KCTransportCtlr> transportCtlr_;
  std::unique_ptr<KCLocateController> locateCtlr_;
  std::unique_ptr<KCAddGroupCtlr> addGroupCtlr_;
  std::unique_ptr<KCGroupImportCtlr> groupImportCtlr_;
  int messageTicks_ = 0;  // for which it still stands
  bool edited_ = false, copiesAudioOnSave_ = false;
  uint64_t numEdits_ = 0, numEditsAtSave_ = 0;
};
