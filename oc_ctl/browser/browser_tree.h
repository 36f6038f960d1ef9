#pragma once
#include "oc_ctl/browser/browser_items.h"
#include "oc_ctl/browser/browser_rules.h"
#include "platform/folder_watcher.h"
#include "platform/ui/outline_view.h"
#include "platform/ui/scroll_view.h"

class KCBrowserCtlr;

// One tree of the library's browser with its outline. A folder is listed when it is opened, and again when something in
// it has changed.
class BrowserTree final : private ui::OutlineSource, private quarlo_model::KMBrowserItemDelegate {
 public:
  using Item = quarlo_model::KMBrowserItem;
  struct Kind {
    const char* title;
    const char* autosaveName;  // of the setting that keeps the open folders; null: none
    browser::Filter filter;
    bool hidesExtensions, watched;
  };

  BrowserTree(KCBrowserCtlr&, const Kind&);
  ~BrowserTree() override;
  const Kind& kind() const { return kind_; }
  KMRootBrowserItem& root() { return root_; }
  ui::OutlineView& outline() const { return *outline_; }
  const ui::Ref<ui::ScrollView>& view();  // lists the top when it is first asked for
  std::shared_ptr<Item> selectedItem() const;

  void reload();
  void requestReload();  // at once, and however often it is asked for, once more after a second
  void tick();

 private:
  Item& itemOf(const ui::OutlineItem&);
  void saveOpenFolders();

  int numberOfChildren(const ui::OutlineItem&) override;
  ui::OutlineItem child(int index, const ui::OutlineItem&) override;
  bool isExpandable(const ui::OutlineItem& item) override { return itemOf(item).hasChildren(); }
  std::string persistentName(const ui::OutlineItem& item) override { return itemOf(item).outlinePath(); }
  void didCollapse(const ui::OutlineItem& item) override { itemOf(item).flush(); }
  void drawItem(const ui::OutlineItem&, ui::Canvas&, ui::Rect cell, bool selected) override;
  void selectionChanged() override;
  void doubleClicked(const ui::OutlineItem&) override;
  bool writeItem(const ui::OutlineItem&, ui::Pasteboard&) override;
  ui::DragOp validateDrop(const ui::OutlineItem&, const ui::DragInfo&) override;
  bool acceptDrop(const ui::OutlineItem&, const ui::DragInfo&) override;

  bool browserItemShouldAddChildItemForPath(Item& parent, const std::string& path, bool isDir) override;
  std::string browserItemAlternateNameForPath(Item& parent, const std::string& path, bool isDir) override;

  KCBrowserCtlr& browser_;
  const Kind& kind_;
  KMRootBrowserItem root_;
  ui::Ref<ui::OutlineView> outline_;
  ui::Ref<ui::ScrollView> scrollView_;
  platform::FolderWatcher watcher_;
  std::vector<std::string> savedOpenFolders_;
  int ticksUntilReload_ = 0;  // after one; 0: the next may come at once
  bool reloadRequested_ = false;
};
