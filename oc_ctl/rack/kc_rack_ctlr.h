#pragma once
#include <memory>
#include <vector>

#include "oc_ctl/base/kc_controller.h"
#include "oc_ctl/rack/module_tree.h"
#include "oc_ctl/rack/undo_list.h"
#include "platform/ui/interface_file.h"

class KCAddModulationCtlr;
class KCConfigureIoCtlr;
class KCBrowserCtlr;
class KCGroupCtlr;
class KCImportStackCtlr;
class KCModuleCtlr;
class KCSessionCtlr;
class KCStackModestyCtlr;
class KCUndoHistoryCtlr;
namespace quarlo_event {
class ModelEditCommand;
class ModelEditedMessage;
}  // namespace quarlo_event
namespace quarlo_model {
class ParamMeta;
class ParamValueArray;
}  // namespace quarlo_model

// The rack of a project: the module library, a tab for each stack, the stack that is shown, and its presets. It keeps
// the list of the user's steps.
class KCRackCtlr : public KCController {
 public:
  // The stacks are those of a project, or the one of a plug-in's engine.
  KCRackCtlr(entityId owner, KCController* parent, const std::string& nibFile = "RackProto");
  ~KCRackCtlr() override;
  void init() override;

  ui::Ref<ui::View> boxView() { return file_.out<ui::View>("_rackView"); }
  entityId sessionEid() const { return parentSessionCtlr() ? modelEid() : entityId(); }
  KCSessionCtlr* parentSessionCtlr() const;  // null: the rack of a plug-in

  // Stacks
  KCGroupCtlr& createGroupCtlrForGroup(entityId group, const std::string& name, int index, int type,
                                       entityId groupIn = {}, entityId groupOut = {});
  KCGroupCtlr* groupAdded(const quarlo_event::ModelEditedMessage&);  // null: it was known
  void stackUiStateCame(const quarlo_event::ModelEditedMessage&);
  void groupDeleted(entityId group);
  void groupMoved(int from, int to);
  KCGroupCtlr* currGroupCtlr() const { return current_.get(); }
  KCGroupCtlr* groupCtlrForGroup(int groupId) const;  // null: there is none
  const std::vector<ui::Ref<KCGroupCtlr>>& groups() const { return groups_; }
  int indexOf(int groupId) const;  // -1: not here
  int numGroups() const { return int(groups_.size()); }
  int stackTabsStatus() const { return stackTabsStatus_; }  // of all stacks: 0 modules, 1 routing
  void setStackTabsStatus(int tab) { stackTabsStatus_ = tab; }
  void showGroupStackWithId(int groupId, bool notifyTabs);
  void showGroupAt(int index);
  void groupNameChanged(KCGroupCtlr&);
  void groupColorChanged(KCGroupCtlr&);
  int numGroupsOfType(int type) const;
  int numberForNewGroup(int type) const;  // an aux stack's is that of its bus
  int offsetForNewGroup(int type) const;  // -1: at the end
  void duplicateGroup();                  // the one that is shown, as the next
  void confirmDeleteGroup();
  void importStack();  // from the library
  void importStackWithPath(const std::string& path);
  void showStackModestyView(const std::string& stackName);  // a cover, until the import has ended
  void hideStackModestyView();
  bool stacksAreCovered() const;
  void handleEvent(quarlo_base::Event*) override;
  void editViewItem(KVView&) override;
  void updateForChangedModel();
  void willBeSavedToPath(const std::string& path);
  bool usesAudioSamples() const;
  void settingsListUpdatedForModule(const std::string& folder);
  ui::Ref<KCModuleCtlr> getModuleCtlrForModId(int moduleId) const;  // of any stack; null: there is none

  KCPresetDetailCtlr* presetDetailCtlr() override;
  KCGroupDetailCtlr* groupDetailCtlr() override;
  virtual void menuChosen(int command);  // a MenuCommand about the steps, or the stack that is shown

  // The keyboard as a musical one: whoever asked last has it. Without such a one, keys choose presets.
  void controllerWantsKeyboardFocus(KCController&) override;
  void controllerReleaseKeyboardFocus() override { keyboardFocus_.reset(); }
  bool playKey(const ui::Event&, bool isDown);  // false: it is no key for that
  void keysWereLost() override;

  // The library's browser shares the right column with the presets.
  KCBrowserCtlr& browserCtlr();  // made when it is first asked for
  void showBrowser(bool shown);
  void focusModuleCtlr(KCModuleCtlr&, BrowseMode, bool autoLoad);  // the browser loads into that editor

  // Modules. What goes into a stack takes the place of a hint that asks for its kind. Offset -1: where it belongs.
  void insertModuleWithRef(const std::string& refString, int offset, unsigned modFlags,
                           quarlo_base::ArrayList* extraEvents = nullptr);
  void insertModuleWithPath(const std::string& path, const std::string& refString, int offset,
                            unsigned modFlags) override;
  void setProtoTreeList(quarlo_base::ArrayList* catalogue);
  void performAddModulation();  // asks for target and modulator
  void addModulationTo(KCModuleCtlr&, const quarlo_model::ParamMeta&, int index);

  // The user's steps
  void registerUndoableCommand(const UndoableEdit&, const std::string& description) override;
  void undo();
  void redo();
  void flushUndoStack() { undoList_.flush(); }
  const UndoList& undoList() const { return undoList_; }
  void showUndoHistoryWindow();
  void closeUndoHistoryWindow();

  void viewChangedIntValue(int tag, int value) override;
  void groupTabMovedFrom(int from, int to, int tabs, int groupId) override;
  std::string getPasteboardDataForItemForTabsButton(int item, int tabs) override;
  void animate(int blinkPhase) override;

  // What the session says of its stacks' inputs (mode 0) and outputs
  void handleAudioMetering(const quarlo_model::ParamValueArray&, int mode);
  void handleMidiMetering(const quarlo_model::ParamValueArray&, int mode);

 protected:
  ui::InterfaceFile file_;

 private:
  void hideWhatIsCovered(bool hide);
  void setupModuleTree();
  void showDetail();
  void tellShownGroup();
  ui::Color unusedGroupColor() const;
  void sendEdit(quarlo_event::ModelEditCommand*, int offset, unsigned modFlags);
  void answerIoQuestion(quarlo_event::ModelEditCommand*);  // as the next two: kc_rack_ctlr_units.cpp
  void chooseIoConfigForCommand(quarlo_event::ModelEditCommand*);
  void sendIoAnswer(quarlo_event::ModelEditCommand*, unsigned flag, quarlo_base::Object* answer);
  void insertModulation(KCModuleCtlr& target, const quarlo_model::ParamMeta&, int oneBasedIndex);
  void send(const UndoList::Commands&);

  std::vector<ui::Ref<KCGroupCtlr>> groups_;
  ui::Ref<KCGroupCtlr> current_;
  int stackTabsStatus_ = 0;
  UndoList undoList_;
  ui::Ref<KCBrowserCtlr> browserCtlr_;
  ModuleTree moduleTree_;
  quarlo_base::Ref<quarlo_base::ArrayList> catalogue_;
  std::unique_ptr<KCAddModulationCtlr> addModulationCtlr_;
  std::unique_ptr<KCConfigureIoCtlr> configureIoCtlr_;
  std::unique_ptr<KCImportStackCtlr> importStackCtlr_;
  ui::Ref<KCStackModestyCtlr> modestyCtlr_;
  std::unique_ptr<KCUndoHistoryCtlr> undoHistoryCtlr_;
  std::unique_ptr<KCGroupDetailCtlr> groupDetailCtlr_;
  std::unique_ptr<KCPresetDetailCtlr> presetDetailCtlr_;
  std::weak_ptr<KCController> keyboardFocus_;
};
