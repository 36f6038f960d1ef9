#pragma once
#include <memory>
#include <vector>

#include "oc_ctl/base/kc_controller.h"
#include "platform/ui/interface_file.h"
#include "platform/ui/pasteboard.h"

class BrowserTree;
class KCFilePreviewCtlr;
class KCRackCtlr;

// The library's browser, beside the rack: module presets, stacks, sounds, MIDI files and the user's folders, each in a
// tree, and a preview of what is selected. An editor can have its focus: then it loads what is chosen.
class KCBrowserCtlr final : public KCController {
 public:
  using Item = quarlo_model::KMBrowserItem;

  explicit KCBrowserCtlr(KCRackCtlr&);
  ~KCBrowserCtlr() override;
  void init() override;
  ui::Ref<ui::View> bodyView() const override { return file_.find("browserView"); }

  // Among the modules an editor brings its own presets, among the sounds it is only the one to load them.
  void setBrowseMode(BrowseMode, KCController* focusOn);
  BrowseMode browseMode() const { return browseMode_; }
  void setAutoLoad(bool);
  ui::Ref<KCController> focusedCtlr() const { return focusedCtlr_.lock(); }
  BrowserTree& shownTree() const { return *shown_; }
  void buildAuTrees();  // anew, from the hosted units that the main controller knows
  void moveModulePresetToLibrary(const std::string& path);

  void animate(int blinkPhase) override;
  void viewChangedIntValue(int tag, int value) override;

  // From the trees
  void selectionChanged(BrowserTree&);
  void openItem(const Item&);
  bool writeItem(const Item&, bool isModulePreset, ui::Pasteboard&);
  std::string droppedPreset(const ui::Pasteboard&) const;  // empty: nothing that could be filed
  bool acceptDrop(const ui::Pasteboard&);

 private:
  BrowserTree& treeOf(BrowseMode mode) const { return *trees_[size_t(mode)]; }
  BrowserTree& focusedTree() const { return *trees_.back(); }
  void setupRootDirs();
  void buildAuTreeFromChildList(const quarlo_base::ArrayList* nodes, Item& root);
  void addAuPresetFolders(Item& unit, const std::string& plugin, const std::string& manuf);
  void focusOn(KCController*);
  bool showPresetsOf(const KCController&);  // false: it has none
  void loadIfPossible(const Item&);
  void previewItem(const Item*);

  KCRackCtlr& rack_;
  ui::InterfaceFile file_;
  std::vector<std::unique_ptr<BrowserTree>> trees_;  // by mode; then that of the focused editor
  BrowserTree* shown_ = nullptr;
  Item *auSynthRoot_ = nullptr, *auFxRoot_ = nullptr;  // a plug-in has neither
  struct {
    ui::Ref<KCFilePreviewCtlr> basic, audio, stack, module, file;
  } previews_;
  BrowseMode browseMode_ = BrowseMode::Modules;
  std::weak_ptr<KCController> focusedCtlr_;
  bool hasFocus_ = false, presetFolderFailed_ = false;
};
