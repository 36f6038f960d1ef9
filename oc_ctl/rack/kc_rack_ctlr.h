#pragma once
#include <memory>
#include <vector>

#include "oc_ctl/base/kc_controller.h"
#include "oc_ctl/rack/module_tree.h"
#include "oc_ctl/rack/undo_list.h"
#include "platform/ui/interface_file.h"

class KCAddModulationCtlr;
class KCGroupCtlr;
class KCModuleCtlr;
namespace quarlo_event {
class ModelEditCommand;
}
namespace quarlo_model {
class ParamMeta;
}

// The rack of a project: the module library, a tab for each stack, the stack that is shown, and its presets. It keeps
// the list of the user's steps.
class KCRackCtlr : public KCController {
 public:
  KCRackCtlr(entityId session, KCController* parent);
  ~KCRackCtlr() override;
  void init() override;

  ui::Ref<ui::View> boxView() { return file_.out<ui::View>("_rackView"); }
  entityId sessionEid() const { return modelEid(); }

  // Stacks
  KCGroupCtlr& createGroupCtlrForGroup(entityId group, const std::string& name, int index, int type);
  void groupDeleted(entityId group);
  void groupMoved(int from, int to);
  KCGroupCtlr* currGroupCtlr() const { return current_.get(); }
  KCGroupCtlr* groupCtlrForGroup(int groupId) const;  // null: there is none
  int numGroups() const { return int(groups_.size()); }
  void showGroupStackWithId(int groupId, bool notifyTabs);
  void showGroupAt(int index);
  void groupNameChanged(KCGroupCtlr&);
  void groupColorChanged(KCGroupCtlr&);
  void updateForChangedModel();
  void saveUiState();

  // Modules. What goes into a stack takes the place of a hint that asks for its kind.
  void insertModuleWithRef(const std::string& refString, int offset, unsigned modFlags,
                           quarlo_base::ArrayList* extraEvents = nullptr);
  void insertModuleWithPath(const std::string& path, const std::string& refString, int offset,
                            unsigned modFlags) override;
  void setProtoTreeList(quarlo_base::ArrayList* catalogue);
  void performAddModulation();  // asks for target and modulator
  void addModulationTo(KCModuleCtlr&, const quarlo_model::ParamMeta&, int index);

  // The user's steps
  void registerUndoableCommand(quarlo_base::Command*, const std::string& description) override;
  void undo();
  void redo();
  void flushUndoStack() { undoList_.flush(); }
  const UndoList& undoList() const { return undoList_; }

  void viewChangedIntValue(int tag, int value) override;
  void groupTabMovedFrom(int from, int to, int tabs, int groupId) override;
  std::string getPasteboardDataForItemForTabsButton(int item, int tabs) override;
  void animate(int blinkPhase) override;

 private:
  void setupModuleTree();
  int offsetForNewModule(const std::string& refString, int offset);
  void sendEdit(quarlo_event::ModelEditCommand*, const std::string& refString, int offset, unsigned modFlags);
  void insertModulation(KCModuleCtlr& target, const quarlo_model::ParamMeta&, int oneBasedIndex);
  void send(const UndoList::Commands&);
  int indexOf(int groupId) const;  // -1: not here

  ui::InterfaceFile file_;
  std::vector<ui::Ref<KCGroupCtlr>> groups_;
  ui::Ref<KCGroupCtlr> current_;
  UndoList undoList_;
  ModuleTree moduleTree_;
  quarlo_base::Ref<quarlo_base::ArrayList> catalogue_;
  std::unique_ptr<KCAddModulationCtlr> addModulationCtlr_;
};
