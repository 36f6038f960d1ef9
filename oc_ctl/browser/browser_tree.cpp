/*
 * Feeds one outline from a tree of browser items, and keeps it up to date with the disk. The
 * outline asks for children as it needs them; listing a watched folder also sets the watcher on
 * it. Changes that the watcher reports are picked up by tick(), which limits how often the tree is
 * listed anew. Selections, double clicks and drags are passed on to the browser's controller,
 * which decides what they do.
 */
#include "oc_ctl/browser/browser_tree.h"

#include "model/media/files/file_utils.h"
#include "oc_ctl/base/kc_main_ctlr.h"
#include "oc_ctl/browser/kc_browser_ctlr.h"
#include "oc_ctl/browser/kv_browser_cell.h"
#include "views/palette.h"

using ui::OutlineItem;

BrowserTree::BrowserTree(KCBrowserCtlr& browser, const Kind& kind)
    : browser_(browser), kind_(kind), root_(kind.title), outline_(ui::make<ui::OutlineView>()) {
  root_.setDelegate(this);
  outline_->registerForDraggedTypes({std::string(ui::Pasteboard::kFiles)});
}

BrowserTree::~BrowserTree() {
  saveOpenFolders();
  // The outline is shared and may outlive this tree, which it must then no longer call.
  outline_->setSource(nullptr);
}

const ui::Ref<ui::ScrollView>& BrowserTree::view() {
  if (scrollView_) return scrollView_;
  scrollView_ = ui::make<ui::ScrollView>();
  scrollView_->setScrollers(false, true);
  scrollView_->setBackgroundColor(paletteColor("k4NavBg"));
  scrollView_->setDocumentView(outline_);
  // The names go in before the source does, so that they are there when the outline first asks for
  // items. They are read back as the outline holds them, and a tree whose folders were not touched
  // writes no setting.
  if (kind_.autosaveName) outline_->setExpandedNames(browser_.mainCtlr()->settings().texts(kind_.autosaveName));
  savedOpenFolders_ = outline_->expandedNames();
  outline_->setSource(this);
  return scrollView_;
}

void BrowserTree::saveOpenFolders() {
  if (!kind_.autosaveName || outline_->expandedNames() == savedOpenFolders_) return;
  savedOpenFolders_ = outline_->expandedNames();
  browser_.mainCtlr()->settings().set(kind_.autosaveName, savedOpenFolders_);
}

// Changes on the disk -------------------------------------------------------------------------------------------------

void BrowserTree::reload() {
  reloadRequested_ = false;
  root_.flush();
  outline_->reload();
}

void BrowserTree::requestReload() {
  constexpr double kSecondsBetweenReloads = 1;
  reloadRequested_ = true;
  // The request stays noted in the flag until the wait is over. With 30 ticks a second, the first
  // request reloads at once and sets the count to 30; ten more within that second cause a single
  // reload, at the tick that brings the count to 0.
  if (ticksUntilReload_ > 0) return;
  ticksUntilReload_ = int(kSecondsBetweenReloads / KCMainCtlr::kTickSeconds);
  reload();
}

void BrowserTree::tick() {
  if (ticksUntilReload_ > 0) --ticksUntilReload_;
  // The watcher is asked even during the wait; what it reports then lives on in reloadRequested_.
  if (watcher_.takeChanged() || reloadRequested_) requestReload();
}

// What the outline shows ----------------------------------------------------------------------------------------------

BrowserTree::Item& BrowserTree::itemOf(const OutlineItem& item) {
  // The outline names the top by a null item, since root_ is a plain member and has no shared
  // pointer to hand out.
  return item ? *static_cast<Item*>(item.get()) : root_;
}

std::shared_ptr<BrowserTree::Item> BrowserTree::selectedItem() const {
  return std::static_pointer_cast<Item>(outline_->selectedItem());
}

int BrowserTree::numberOfChildren(const OutlineItem& item) {
  Item& folder = itemOf(item);
  if (kind_.watched) watcher_.watch(folder.path());  // before it is listed, so that nothing falls between
  return int(folder.numChildren());
}

OutlineItem BrowserTree::child(int index, const OutlineItem& item) {
  Item* found = itemOf(item).childAtIndex(size_t(index));
  return found ? found->shared_from_this() : nullptr;
}

void BrowserTree::drawItem(const OutlineItem& item, ui::Canvas& canvas, ui::Rect cell, bool selected) {
  KVBrowserCell(itemOf(item), selected).drawInteriorWithFrame(canvas, cell);
}

bool BrowserTree::browserItemShouldAddChildItemForPath(Item&, const std::string& path, bool isDir) {
  return browser::shows(kind_.filter, path, isDir) &&
         (kind_.filter != browser::Filter::ModulePresets || browser_.mainCtlr()->allowModulePresetFileInBrowser(path));
}

std::string BrowserTree::browserItemAlternateNameForPath(Item&, const std::string& path, bool isDir) {
  return kind_.hidesExtensions && !isDir ? quarlo_model::FileUtils::getFileNameNoExt(path) : "";
}

// What the user does --------------------------------------------------------------------------------------------------

void BrowserTree::selectionChanged() { browser_.selectionChanged(*this); }

void BrowserTree::doubleClicked(const OutlineItem& clicked) {
  const OutlineItem item = clicked;  // the outline's own may change
  // Folders open and close; the rest goes to the controller.
  if (isExpandable(item)) return outline_->setExpanded(item, !outline_->isExpanded(item));
  browser_.openItem(itemOf(item));
}

bool BrowserTree::writeItem(const OutlineItem& item, ui::Pasteboard& data) {
  return browser_.writeItem(itemOf(item), kind_.filter == browser::Filter::ModulePresets, data);
}

ui::DragOp BrowserTree::validateDrop(const OutlineItem&, const ui::DragInfo& drag) {
  // The item under the mouse plays no part: what counts is the dragged data and the controller's
  // mode.
  return browser_.droppedPreset(drag.data).empty() ? ui::DragOp::None : ui::DragOp::Copy;
}

bool BrowserTree::acceptDrop(const OutlineItem&, const ui::DragInfo& drag) { return browser_.acceptDrop(drag.data); }
