/*
 * Runs the library browser: six trees of which one is shown, a preview of the selected item, and
 * the editor whose presets are browsed. setBrowseMode() is the hub: it picks the tree, moves the
 * focus to or from an editor and clears the preview. A selection in the shown tree updates the
 * preview and, with auto-load on, loads the item into the focused editor. The editor is held
 * weakly, and animate() falls back to the Modules tree once it has gone. Dropped module files take
 * another way, through the export dialog to a command.
 */
#include "oc_ctl/browser/kc_browser_ctlr.h"

#include "model/library/module_library.h"
#include "model/media/files/file_utils.h"
#include "model/media/files/kalei_file_utils.h"
#include "model/runtime/base/hash_map.h"
#include "model/runtime/events/model_edit.h"
#include "oc_ctl/base/kc_main_ctlr.h"
#include "oc_ctl/browser/browser_tree.h"
#include "oc_ctl/browser/preview_ctlrs.h"
#include "oc_ctl/dialogs/kc_export_module_ctlr.h"
#include "oc_ctl/editors/kc_module_ctlr.h"
#include "oc_ctl/rack/kc_rack_ctlr.h"
#include "platform/files.h"
#include "platform/folders.h"
#include "platform/ui/app.h"
#include "platform/ui/box.h"
#include "views/kv_button.h"
#include "views/kv_label.h"
#include "views/resources.h"

using namespace quarlo_model;
using browser::Filter;

namespace {

// In the order of BrowseMode; the last is the focused editor's.
constexpr BrowserTree::Kind kBrowserTrees[] = {
    {"Modules", "ModulesBrowserMain", Filter::ModulePresets, true, true},
    {"Stacks", "StacksBrowserMain", Filter::Stacks, true, true},
    {"Audio", "AudioBrowserMain", Filter::Everything, false, true},
    {"MIDI", "MidiBrowserMain", Filter::Everything, false, true},
    {"Files", "FilesBrowserMain", Filter::Everything, false, false},
    {"Focused", nullptr, Filter::ModulePresets, false, true},
};
// Indexed by BrowseMode like the trees. The focused editor's tree has no button, so there is one
// fewer.
constexpr const char* kModeButtons[] = {"modulesBtn", "stacksBtn", "audioBtn", "midiBtn", "filesBtn"};
// The five buttons thus get -100 to -104, and viewChangedIntValue() turns -102 back into index 2,
// the audio tree.
constexpr int kFirstModeTag = -100;              // the others follow downwards
constexpr const char* kFromBrowser = "Browser";  // a type that marks our own drags

// An empty path adds nothing, so callers can pass on the result of a lookup that found no folder.
void addBrowserFolder(KMBrowserItem& parent, const std::string& path, const std::string& name = "") {
  if (!path.empty()) adopt(parent, std::make_shared<KMFileBrowserItem>(path, name));
}

}  // namespace

KCBrowserCtlr::KCBrowserCtlr(KCRackCtlr& rack)
    : KCController(&rack), rack_(rack), file_(ui::InterfaceFile::load(resourcePath("views/BrowserProto.view"))) {}

KCBrowserCtlr::~KCBrowserCtlr() { bodyView()->removeFromSuperview(); }

// The order matters: the trees must exist before their roots are filled, and the trees and
// previews before the first setBrowseMode(), which uses both. It cannot move into the constructor,
// where shared_from_this() does not work yet.
void KCBrowserCtlr::init() {
  mainCtlr()->setupController(*this);
  bodyView()->setNextResponder(shared_from_this());
  for (const BrowserTree::Kind& kind : kBrowserTrees) trees_.push_back(std::make_unique<BrowserTree>(*this, kind));
  setupRootDirs();
  previews_ = {ui::make<KCBasicPreviewCtlr>(this), ui::make<KCPreviewAudioCtlr>(this),
               ui::make<KCPreviewStackCtlr>(this), ui::make<KCPreviewModuleCtlr>(this),
               ui::make<KCPreviewFileCtlr>(this)};
  int tag = kFirstModeTag;
  for (const char* outlet : kModeButtons) {
    file_.out<KVButton>(outlet)->setTag(tag--);
    file_.out<KVButton>(outlet)->setDelegate(this);
  }
  file_.out<KVButton>("autoLoadBtn")->setCorners(Corners::all(Corner::Rounded));
  file_.out<KVButton>("autoLoadBtn")->setCornerRadius(7);
  buildAuTrees();
  setBrowseMode(BrowseMode::Modules, nullptr);
}

// The trees -----------------------------------------------------------------------------------------------------------

void KCBrowserCtlr::setupRootDirs() {
  Item& modules = treeOf(BrowseMode::Modules).root();
  addBrowserFolder(modules, KaleiFileUtils::getBrowserPathForFactoryModules(), "Factory Modules");
  // In a plug-in the two roots are not set up, and buildAuTrees() takes that as its sign to do
  // nothing.
  if (!mainCtlr()->isPlugin()) {
    auSynthRoot_ = &adopt(modules, std::make_shared<Item>("AU Synths"));
    auFxRoot_ = &adopt(modules, std::make_shared<Item>("AU Fx"));
  }
  addBrowserFolder(modules, KaleiFileUtils::getBrowserPathForUserModules(), "User Modules");
  Item& stacks = treeOf(BrowseMode::Stacks).root();
  addBrowserFolder(stacks, KaleiFileUtils::getBrowserPathForFactoryStacks(), "Factory Stacks");
  addBrowserFolder(stacks, KaleiFileUtils::getBrowserPathForUserStacks(), "User Stacks");
  Item& audio = treeOf(BrowseMode::Audio).root();
  addBrowserFolder(audio, KaleiFileUtils::getBrowserPathForFactoryAudio(), "Factory Audio");
  addBrowserFolder(audio, KaleiFileUtils::getBrowserPathForUserAudio(), "User Audio");
  // With a single folder to show, the root stands for it, and its contents appear at the top
  // without a folder around them.
  treeOf(BrowseMode::Midi)
      .root()
      .setRootItem(std::make_shared<KMFileBrowserItem>(KaleiFileUtils::getBrowserPathForMidi()));
  Item& files = treeOf(BrowseMode::Files).root();
  addBrowserFolder(files, KaleiFileUtils::getBrowserPathForFavorites());
  addBrowserFolder(files, KaleiFileUtils::getMusicPath());
  addBrowserFolder(files, platform::homeFolder(), "Home");
}

// Fills both folders of hosted units afresh from the main controller's advanced tree. The old
// children are removed first, so a repeated call does not double them. Before the dispatcher has
// answered the lists are null, and the folders stay empty.
void KCBrowserCtlr::buildAuTrees() {
  if (!auSynthRoot_) return;
  for (const auto& [root, group] :
       {std::pair(auSynthRoot_, proto_tree::kSynthGroup), std::pair(auFxRoot_, proto_tree::kEffectGroup)}) {
    root->removeAllChildren();
    buildAuTreeFromChildList(mainCtlr()->getProtoTreeChildList(group), *root);
  }
  treeOf(BrowseMode::Modules).reload();
}

// Folders recurse with the newly adopted item as their root; other nodes become types with their
// preset folders below. Nodes that are no map are skipped.
void KCBrowserCtlr::buildAuTreeFromChildList(const ArrayList* nodes, Item& root) {
  for (size_t i = 0; nodes && i < nodes->size(); ++i) {
    const auto* node = nodes->get<HashMap>(i);
    if (!node) continue;
    const auto text = [node](int key) { return textOf(node->get(key)); };
    if (intOf(node->get(ModuleLibrary::kNodeIsFolder))) {
      buildAuTreeFromChildList(node->get<ArrayList>(ModuleLibrary::kNodeChildren),
                               adopt(root, std::make_shared<Item>(text(ModuleLibrary::kNodeName))));
      continue;
    }
    Item& unit = adopt(
        root, std::make_shared<KMRefBrowserItem>(text(ModuleLibrary::kNodeRefString), text(ModuleLibrary::kNodeName)));
    addAuPresetFolders(unit, text(ModuleLibrary::kNodePluginName), text(ModuleLibrary::kNodeManufName));
  }
}

// Without both names there is no folder to look for. The computer's presets show up only if their
// folder has something in it, while the user's folder is made when missing, so that it can be
// listed even when empty.
void KCBrowserCtlr::addAuPresetFolders(Item& unit, const std::string& plugin, const std::string& manuf) {
  if (plugin.empty() || manuf.empty()) return;
  addBrowserFolder(unit, browser::getAuPresetDirForPlugin(plugin, manuf, browser::PresetDomain::Computer).path,
                   "Presets");
  const browser::PresetDir own = browser::getAuPresetDirForPlugin(plugin, manuf, browser::PresetDomain::User);
  addBrowserFolder(unit, own.path, "User Presets");
  if (!own.inTheWay.empty()) warn(" %s is not a directory\n", own.inTheWay.c_str());
  // The exchange runs only on a failure: the first one finds false and goes on to the message,
  // later ones find true and return.
  if (own.failure.empty() || std::exchange(presetFolderFailed_, true)) return;  // not once for each unit
  // The message waits until the trees are built. The weak reference is locked for the length of
  // the call, since the browser may have gone by then.
  ui::App::later([self = weak_from_this(), this, failure = own.failure] {
    if (const auto alive = self.lock())
      mainCtlr()->showInfoMessage(" There was an internal error: " + failure, "Error");
  });
}

void KCBrowserCtlr::animate(int) {
  // An expired pointer looks the same as one that was never set, so hasFocus_ tells a lost editor
  // from no editor. The switch clears the flag, and so happens once.
  if (hasFocus_ && focusedCtlr_.expired()) setBrowseMode(BrowseMode::Modules, nullptr);  // its module has gone
  for (const auto& tree : trees_) tree->tick();
  previews_.audio->animate(0);
}

// Mode and focus ------------------------------------------------------------------------------------------------------

void KCBrowserCtlr::setBrowseMode(BrowseMode mode, KCController* editor) {
  // If this editor's presets are on show already, they are not built again, which would drop the
  // selection.
  const bool showsItsPresets = shown_ == &focusedTree() && editor && editor == focusedCtlr().get();
  // An editor without presets to show loses its claim, and the plain Modules tree appears instead.
  // In Audio mode an editor keeps the focus without having a tree of its own; the other modes have
  // no use for one.
  if (mode == BrowseMode::Modules && editor && !showsItsPresets && !showPresetsOf(*editor)) editor = nullptr;
  if (mode != BrowseMode::Modules && mode != BrowseMode::Audio) editor = nullptr;
  browseMode_ = mode;
  shown_ = mode == BrowseMode::Modules && editor ? &focusedTree() : &treeOf(mode);
  file_.out<ui::Box>("treeBox")->setContentView(shown_->view());
  for (size_t i = 0; i < std::size(kModeButtons); ++i)
    file_.out<KVButton>(kModeButtons[i])->setIntValue(i == size_t(mode));
  // The title is the mode's, so the focused editor's tree goes under "Modules" too.
  file_.out<KVLabel>("browseTypeLbl")->setStringValue(treeOf(mode).kind().title);
  focusOn(editor);
  // The selection of the tree shown before no longer counts.
  previewItem(nullptr);
}

// An editor names a folder, or the type of its hosted unit.
bool KCBrowserCtlr::showPresetsOf(const KCController& editor) {
  // A leading slash marks a folder; other text is looked up as a type in the Modules tree. On
  // false the focused tree has been left as it was.
  const auto [path, createIfMissing] = editor.preferredBrowserPath();
  Item::Ptr presets;
  if (path.starts_with('/')) {
    if (createIfMissing) platform::makeFolders(path);
    if (platform::factsOf(path).folder) presets = std::make_shared<KMFileBrowserItem>(path);
  } else if (Item* unit = path.empty() ? nullptr : treeOf(BrowseMode::Modules).root().searchChildrenForPath(path)) {
    // A copy, because an item has one parent and the original must stay in the Modules tree.
    // copy() hands down the old delegate and setRootItem() changes that of the top item alone, so
    // the children are given the focused tree's here. Its rules differ: it keeps the extensions in
    // file names.
    presets = unit->copy();
    for (size_t i = 0; i < presets->numChildren(); ++i)
      presets->childAtIndex(i)->setDelegate(focusedTree().root().delegate());
  }
  if (!presets) return false;
  // Done while the old root is still in place, as the selection belongs to it.
  focusedTree().outline().select(nullptr);
  focusedTree().root().setRootItem(presets);
  focusedTree().reload();
  return true;
}

void KCBrowserCtlr::focusOn(KCController* editor) {
  // The editor before is told first, so that if the same one gets the focus again it ends up
  // focused.
  if (const auto before = focusedCtlr()) before->setFocused(false);
  hasFocus_ = editor;
  focusedCtlr_ = editor ? editor->ref<KCController>() : nullptr;
  for (const char* outlet : {"focusLbl", "focusModLbl", "autoLoadBtn"}) file_.out<ui::View>(outlet)->setHidden(!editor);
  if (!editor) return;
  file_.out<KVLabel>("focusModLbl")->setStringValue(editor->name());
  editor->setFocused(true);
}

void KCBrowserCtlr::setAutoLoad(bool loads) { file_.out<KVButton>("autoLoadBtn")->setIntValue(loads); }

void KCBrowserCtlr::viewChangedIntValue(int tag, int) {
  // Tags above -100 give a negative difference, which becomes a huge size_t and fails the same
  // test as those below -104.
  if (const auto mode = size_t(kFirstModeTag - tag); mode < std::size(kModeButtons))
    setBrowseMode(BrowseMode(mode), nullptr);
}

// Items ---------------------------------------------------------------------------------------------------------------

void KCBrowserCtlr::selectionChanged(BrowserTree& tree) {
  // Trees that are not shown can change their selection too, as when showPresetsOf() clears the
  // focused one.
  if (&tree != shown_) return;
  const Item::Ptr item = tree.selectedItem();
  previewItem(item.get());
  if (item && file_.out<KVButton>("autoLoadBtn")->intValue()) loadIfPossible(*item);
}

// In Stacks mode a stack file is imported into the rack and other items do nothing. Elsewhere the
// item goes to the focused editor, with or without auto-load.
void KCBrowserCtlr::openItem(const Item& item) {
  if (browseMode_ != BrowseMode::Stacks) return loadIfPossible(item);
  if (KaleiFileUtils::isKalStackFile(item.path())) rack_.importStackWithPath(item.path());
}

// Into no editor whose panel is not there to be seen.
void KCBrowserCtlr::loadIfPossible(const Item& item) {
  const auto editor = std::dynamic_pointer_cast<KCModuleCtlr>(focusedCtlr());
  if (editor && editor->panel()->window() && editor->canLoadItem(item, browseMode_))
    editor->loadItem(item, browseMode_);
}

// The first test that fits wins. A null item has an empty path and so ends at the basic preview
// before it could be dereferenced; items with children are caught before their path is judged as a
// file's.
void KCBrowserCtlr::previewItem(const Item* item) {
  const std::string path = item ? item->path() : "";
  KCFilePreviewCtlr& preview = path.empty()                            ? *previews_.basic
                               : item->hasChildren()                   ? *previews_.file
                               : KaleiFileUtils::isKalStackFile(path)  ? *previews_.stack
                               : KaleiFileUtils::isKalModuleFile(path) ? *previews_.module
                               : FileUtils::isAudioFile(path)          ? *previews_.audio
                                                                       : *previews_.file;
  preview.setPath(path);
  preview.update();
  file_.out<ui::Box>("previewBox")->setContentView(preview.bodyView());
}

// Drags ---------------------------------------------------------------------------------------------------------------

bool KCBrowserCtlr::writeItem(const Item& item, bool isModulePreset, ui::Pasteboard& data) {
  const std::string path = item.path();
  if (const auto* type = dynamic_cast<const KMRefBrowserItem*>(&item))
    data.data.emplace_back("KaleiModuleProto", type->refStr());
  else if (path.empty())
    return false;
  data.data.emplace_back(kFromBrowser, "");
  if (path.empty()) return true;
  data.files = {path};
  if (!isModulePreset) return true;
  data.lists.emplace_back("KaleiModulePreset", data.files);
  // The type is read from the file itself, so this form is there for module files that could be
  // read, and missing for other presets.
  if (const auto module = KaleiFileUtils::isKalModuleFile(path) ? lookIntoModuleFile(mm(), path) : std::nullopt)
    data.lists.emplace_back("KaleiModulePresetRef", std::vector{module->refString});
  return true;
}

// Gives the path of a module file that may be dropped here, or an empty string. It must come from
// outside the browser while in Modules mode, and the first of several files alone is looked at.
std::string KCBrowserCtlr::droppedPreset(const ui::Pasteboard& data) const {
  const bool fits = browseMode_ == BrowseMode::Modules && !data.has(kFromBrowser) && !data.files.empty() &&
                    KaleiFileUtils::isKalModuleFile(data.files.front());
  return fits ? data.files.front() : "";
}

bool KCBrowserCtlr::acceptDrop(const ui::Pasteboard& data) {
  const std::string path = droppedPreset(data);
  // A drop also needs a focused editor, whose folder and extension the export will use.
  if (path.empty() || !focusedCtlr()) return false;
  ui::App::later([self = weak_from_this(), this, path] {  // the drag ends before the dialog opens
    if (const auto alive = self.lock()) moveModulePresetToLibrary(path);
  });
  return true;
}

// Asks where a dropped preset should go and sends a command for it; no file is written here. The
// focus is looked up again because it may have changed since the drop was accepted.
void KCBrowserCtlr::moveModulePresetToLibrary(const std::string& path) {
  const auto editor = std::dynamic_pointer_cast<KCModuleCtlr>(focusedCtlr());
  if (!editor) return;
  const std::string folder = editor->preferredExportPath(), extension = editor->preferredPresetFileExtension();
  KCExportModuleCtlr& dialog = mainCtlr()->exportModuleCtlr();
  dialog.setExportPath(folder);
  // The dialog takes the extension with its dot, uniqueify() below without it.
  dialog.setFileExtension("." + extension);
  dialog.setTitle("Export Module");
  dialog.setPrompt("Export Module:");
  const std::string name = FileUtils::uniqueify(folder, filenameSafeStringFor(editor->moduleName()), extension);
  // A cancelled dialog sends nothing.
  if (!dialog.runExportModuleWithName(name)) return;
  auto* command = ModelEditCommand::newExportModuleCmd(mm(), String::newFromCString(mm(), dialog.fullPath()),
                                                       editor->eid(), mainCtlr()->dispatcherEid());
  // The command was made with the path chosen in the dialog; the dropped file's own path goes
  // along as its argument.
  command->setArg(String::newFromCString(mm(), path));
  sendCommand(command);
}
