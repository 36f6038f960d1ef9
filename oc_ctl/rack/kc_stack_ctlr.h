#pragma once
#include <string>
#include <vector>

#include "oc_ctl/base/kc_controller.h"
#include "platform/ui/interface_file.h"
#include "views/kv_menu.h"

class KCGroupCtlr;
class KCModuleCtlr;
class KCRackCtlr;
class KCStackIoCtlr;
class KVModuleScrollView;
namespace quarlo_event {
class ModelEditedMessage;
}
struct MidiReading;

// The column of a stack's module panels. It makes an editor for each module that the engine reports, and shows where a
// dragged module would go.
class KCStackCtlr : public KCController {
 public:
  KCStackCtlr(std::string groupName, entityId group, KCController* parent, const std::string& nibFile = "StackProto");
  ~KCStackCtlr() override;
  void init() override;

  KCGroupCtlr* parentGroupCtlr() const { return group_; }  // null: a stack by itself
  KCRackCtlr* parentRackCtlr() const;
  const std::string& groupName() const;
  void setGroupColor(ui::Color);
  int currPresetNum() const;
  ui::Ref<ui::View> stackBox() { return file_.out<ui::View>("_stackBox"); }

  // Modules, in the stack's order. A module whose editor isn't known has its place but no panel. So has one that the
  // musician deletes, until the engine has done it: the places that it tells meanwhile are counted with that one.
  int numModules() const { return int(modules_.size()); }
  ui::Ref<KCModuleCtlr> getModuleCtlrForModId(int moduleId) const;  // null: not here, as all that search
  ui::Ref<KCModuleCtlr> getModuleCtlrForRefString(const std::string& refString) const;
  int positionOf(entityId module) const;  // -1: not here
  int moduleIdAt(int position) const;     // 0: behind the last one, or before all
  int getNumModsWithSimilarRefString(const std::string& refString) const;
  void moduleWillBeDeleted(entityId module);  // its panel goes
  void willBeSavedToPath(const std::string& path);
  bool usesAudioSamples() const;
  void settingsListUpdatedForModule(const std::string& folder);

  // Layout. Panels stand one below the other from the top.
  void setNeedsLayout() { needsLayout_ = true; }
  virtual void updateLayout(bool force = false);
  void layoutModules(KCModuleCtlr* changed);
  void expandAll() { setAllVisible(true); }
  void collapseAll() { setAllVisible(false); }
  void scrollToTop();
  float currScrollY() const;
  void scrollToYFraction(float fraction);
  void animate(int blinkPhase) override;

  // Levels and MIDI of the stack's input (mode 0) and output
  void meterAudioForMode(int mode, float decibels, int channel);
  void meterMidiForMode(int mode, const MidiReading&);

  // Menus of the stack's modules, tagged with their ids. Editors get the one with "None" whenever it changes.
  ui::Ref<KVMenu> addModModuleMenu() const { return moduleMenu(false); }
  ui::Ref<KVMenu> localModNameMenu() const { return moduleMenu(true); }
  void moduleMenusChanged() { menusChanged_ = true; }

  void handleEvent(quarlo_base::Event*) override;

  // Drops
  ui::Rect dragTargetRectForPoint(ui::Point fromTop, int dragType, const std::string& moduleRef) override;
  void insertModuleWithRef(const std::string& moduleRef, int offset, unsigned modFlags) override;
  void insertModuleWithPath(const std::string& path, const std::string& moduleRef, int offset,
                            unsigned modFlags) override;
  void moveModuleWithEid(entityId module, int offset) override;
  void scrollWheelTag(const ui::Event&, int tag) override;

 protected:
  struct Entry {
    entityId module;
    std::string refString;
    ui::Ref<KCModuleCtlr> editor;  // null: no panel
  };
  virtual ui::Ref<KCModuleCtlr> makePanel(const quarlo_event::ModelEditedMessage& added);
  const std::vector<Entry>& modules() const { return modules_; }
  const ui::Ref<ui::View>& column() const { return column_; }
  KVModuleScrollView& scrollView();
  ui::InterfaceFile& file() { return file_; }

 private:
  static bool inColumn(const Entry&);
  void moduleAdded(quarlo_base::Event*);
  void layoutEnd(const ui::Ref<KCStackIoCtlr>&);
  void setAllVisible(bool);
  ui::Ref<KVMenu> moduleMenu(bool withNone) const;
  void notifyGroupModListMenuUpdated();

  const std::string groupName_;  // of a stack by itself
  KCGroupCtlr* const group_;
  ui::InterfaceFile file_;
  ui::Ref<ui::View> column_;
  std::vector<Entry> modules_;
  ui::Ref<KCStackIoCtlr> top_, mix_;  // the panels of the stack's input and output, once they are there
  std::weak_ptr<KCModuleCtlr> scrollTo_;
  float scrollFraction_ = -1;  // to restore once there is something to scroll
  double heightLaidOutFor_ = 0;
  bool needsLayout_ = true, menusChanged_ = true;
};
