/*
 * Controls the panel of one module in a stack: it loads header, body and optional detail part,
 * binds the controls to parameters, and passes the user's actions to the model as properties and
 * commands. init() has to build the views before setupBindings() connects them and asks for the
 * stored state. Answers come back through propertyChanged() and handleEvent(), which update the
 * panel or pass them on to the mapping and settings windows. Those windows are made when first
 * opened and belong to this object. Changes of visible height go to the stack, which lays out its
 * modules anew.
 */
#include "oc_ctl/editors/kc_module_ctlr.h"

#include <algorithm>
#include <cstring>

#include "model/media/files/file_utils.h"
#include "model/media/files/kalei_file_utils.h"
#include "model/modules/samplers/players/player_ids.h"
#include "model/modules/sequencers/note_sequencer.h"
#include "model/rack/document/browser_item.h"
#include "model/rack/document/document_events.h"
#include "model/rack/module/module_meta.h"
#include "model/rack/module/standard_module.h"
#include "model/runtime/base/array_list.h"
#include "model/runtime/base/entity.h"
#include "model/runtime/base/hash_map.h"
#include "model/runtime/base/string.h"
#include "model/runtime/events/model_edit.h"
#include "model/runtime/events/offline_command.h"
#include "oc_ctl/base/kc_main_ctlr.h"
#include "oc_ctl/dialogs/kc_export_module_ctlr.h"
#include "oc_ctl/editors/kc_mapping_ctlr.h"
#include "oc_ctl/editors/kc_module_preset_ctlr.h"
#include "oc_ctl/editors/module_presets.h"
#include "oc_ctl/editors/sequencers/kc_evolve_edit_ctlr.h"
#include "oc_ctl/rack/kc_group_ctlr.h"
#include "oc_ctl/rack/kc_rack_ctlr.h"
#include "oc_ctl/rack/kc_stack_ctlr.h"
#include "platform/ui/app.h"
#include "views/kv_button.h"
#include "views/kv_label.h"
#include "views/kv_menu_button.h"
#include "views/kv_midi_clip_well.h"
#include "views/kv_module_bg_view.h"
#include "views/kv_view_manager.h"
#include "views/palette.h"

using namespace quarlo_model;

namespace {

// Negative, to stay apart from the controls of the body: viewChangedIndexIntValueModFlags() takes
// only tags below zero for the header, and editViewItem() treats labels with positive tags as
// controls.
enum HeaderTag {
  MinimizeTag = -1,
  MenuTag = -2,
  NameTag = -3,
  TitleTag = -4,
  ShowDetailTag = -5,
  MoveTag = -6,
  PresetWellTag = -9
};
// These are the values moduleMenu() receives. Most belong to items of the standard menus and have
// to agree with the values there; Settings (15) and Export (16) are added in setupHeader().
enum ModuleMenuItem { Rename, Delete, CopyToAllPresets = 3, ResetAll = 11, Mappings = 14, Settings, Export };

}  // namespace

KCModuleCtlr::KCModuleCtlr(std::string moduleName, std::string title, std::string refString, entityId module,
                           std::string nibFile, KCStackCtlr* parent)
    : KCBindingCtlr(std::move(moduleName), module, parent, std::move(refString)),
      stack_(parent),
      title_(std::move(title)),
      nibFile_(std::move(nibFile)) {}

KCModuleCtlr::~KCModuleCtlr() {
  // The views have this object as their delegate, so the panel must not stay on screen after it.
  // Without init() there is no panel.
  if (panel_) panel_->removeFromSuperview();
}

ui::Color KCModuleCtlr::accentColor() const {
  const auto& accent = decl().accent;
  return ui::Color::hsb(accent.hue, accent.saturation, accent.brightness);
}

ui::Color KCModuleCtlr::bodyColor() const { return paletteColor(decl().bodyColor); }

// Modules with these four references are fixed parts of a group and get no header. header_ then
// stays null, which is why it is tested before each use of a header outlet.
bool KCModuleCtlr::hasHeader() const {
  static constexpr std::string_view kFixed[] = {"Qz05_PbayPortsIn", "Qz05_PbayPortsOut", "Qz05_GroupIn",
                                                "Qz05_GroupOut"};
  return std::ranges::find(kFixed, refString_) == std::end(kFixed);
}

// The base goes first, then the panel that takes the parts. An outlet can be asked for only after
// its file is loaded. The order of the subviews does not decide their place: layoutPanel() does
// that.
void KCModuleCtlr::init() {
  KCBindingCtlr::init();
  panel_ = ui::make<ui::View>();
  load(nibFile_);
  auto& body = out<KVModuleBgView>("_bodyView");
  body_ = body.ref<ui::View>();
  body.setDelegate(this);
  body.setBackgroundColor(bodyColor());
  panel_->addSubview(body_);
  // Only some modules declare a detail part; for the others detail_ stays null and counts as no
  // height.
  if (decl().detailFile) {
    detail_ = load(decl().detailFile).out<KVBox>("_detailView");
    as<KVBox>(*detail_).setBackgroundColor(bodyColor());
    panel_->addSubview(detail_);
  }
  if (has("_showDetailBtn")) {
    auto& button = out<KVButton>("_showDetailBtn");
    // The click comes back through headerChanged(), although this button sits outside the header.
    button.setTag(ShowDetailTag);
    button.setDelegate(this);
    button.setMainColor(bodyColor());
    button.setBackgroundColor(bodyColor());
    button.setDetail1Color(paletteColor("Gray9Clr"));
    button.setDetail2Color(paletteColor("Gray9Clr"));
    button.setOnIconType(Icon::DownArrow);
    button.setOffIconType(Icon::RightArrow);
  }
  if (!hasHeader()) return;

  setupHeader();
}

void KCModuleCtlr::setupHeader() {
  const auto header = load("ModuleHeaderProto").out<KVBox>("_headerView");
  const ui::Color background = paletteColor("k3ModStdHeader"), text = paletteColor("Gray9Clr");
  header->setBackgroundColor(background);
  header->setBorderColor(background);
  panel_->addSubview(header_ = header);
  // Gives a header view its tag, its delegate and the flat look. It returns the same view with its
  // own type, so the calls after it can go on with what only a button or label has.
  const auto own = [&](auto& view, int tag) -> auto& {
    view.setTag(tag);
    view.setDelegate(this);
    view.setViewStyle(KVView::Flat);
    view.setDrawBorder(false);
    view.setBackgroundColor(background);
    view.setDetail1Color(text);
    view.setDetail2Color(text);
    return view;
  };
  auto& minimize = own(out<KVButton>("_minimizeBtn"), MinimizeTag);
  minimize.setMainColor(background);
  // On means that the body is open, the opposite of the property kPropMinimized.
  minimize.setIntValue(1);
  minimize.setOnIconType(Icon::DownArrow);
  minimize.setOffIconType(Icon::RightArrow);
  const auto caption = [&](const char* outlet, int tag, const std::string& value, const char* font) {
    auto& label = own(out<KVLabel>(outlet), tag);
    label.setStringValue(value);
    label.setJustification(KVLabel::Left);
    label.setFontAttrKey(font);
    // Both captions have negative tags, so an edit ends in editViewItem(), which opens the dialog
    // for name and comment.
    label.setEditable(true);
  };
  caption("_moduleNameLbl", NameTag, moduleName_, "KGroupWhiteTitleFont");
  caption("_moduleTitleLbl", TitleTag, title_, "KVMedFont");
  auto& handle = own(out<KVLabel>("_moveHandle"), MoveTag);
  handle.setAllowsDragging(true);
  // The data for the drag come from getPasteboardDataForViewWithTag(), which answers only for
  // MoveTag.
  handle.setPasteboardDataType("KaleiModuleRef");
  handle.setToolTip("Drag the module to another place in the stack");

  // The standard items are copied into a menu of this module, so that the items added below do not
  // end up in the menu the manager hands out.
  const auto menu = std::make_shared<KVMenu>(0, ui::Size{150, 16});
  const auto standard =
      KVViewManager::instance().getMenu(supportsModuleSettings() ? "ModDetailWPresetsMenu" : "ModDetailMenu");
  for (int i = 0; i < standard->numItems(); ++i) menu->addItem(standard->itemAtIndex(i));
  auto& well = own(out<KVPresetWell>("_presetWell"), PresetWellTag);
  // The outlet is in the header file for every module, so it is hidden rather than left out where
  // settings are not supported.
  well.setHidden(!supportsModuleSettings());
  if (supportsModuleSettings()) {
    menu->addItemWithTitle("--");
    menu->addItemWithTitle("Module Settings", Settings);
    menu->addItemWithTitle("Export Module", Export);
    well.setState(KVMidiClipWell::Writable);
    well.setWritable(true);
    well.setAllowsDragging(true);
    well.setToolTip("Settings of the module: click to see those that are stored, drag files in and out");
  }
  auto& menuButton = own(out<KVMenuButton>("_detailMenu"), MenuTag);
  menuButton.setKVMenu(menu);
  menuButton.setMenuMode(KVMenuButton::Gear);
  // setup() binds the button to the bypass parameter; the calls after it then give it the look of
  // the header.
  setup(toggle("_bypassBtn", StandardModule::kBypass).icons(Icon::PowerOff, Icon::PowerOn));
  auto& bypass = out<KVButton>("_bypassBtn");
  bypass.setViewStyle(KVView::Flat);
  bypass.setDrawBorder(false);
  bypass.setBackgroundColor(background);
  bypass.setMainColor(background);
  bypass.setToolTip("Switch the module off and on");
  bypass.setHidden(!canBeBypassed());
}

bool KCModuleCtlr::canBeBypassed() const {
  // The parameter must exist as well: a module whose metas do not list it shows no button.
  return paramMetaForParamId(StandardModule::kBypass) && refString_ != "Qz05_GrvClk";  // without a clock nothing plays
}

void KCModuleCtlr::paramMetasChanged() {
  // The menu is cached with the old parameters. Once it is dropped, the next getParamMenu() builds
  // it from the new ones.
  paramMenu_ = nullptr;
  if (header_) out<KVButton>("_bypassBtn").setHidden(!canBeBypassed());
  setupParamDetailMenus();
  // Rows of an open mapping window follow the metas too and would otherwise name parameters that
  // are gone.
  forceReloadMappingData();
}

void KCModuleCtlr::close() {
  // The windows are hidden, not destroyed, and can be shown again. Those never opened are null.
  if (evolveEditCtlr_) evolveEditCtlr_->hide();
  if (moduleSettingsCtlr_) moduleSettingsCtlr_->hide();
  if (mappingCtlr_) mappingCtlr_->hide();
}

void KCModuleCtlr::createBindings() {
  for (const Control& control : controls()) setup(control);
  for (const Frame& frame : frames()) {
    auto& block = out<KVView>(frame.outlet);
    block.setViewStyle(KVView::InsetOutline);
    block.setBackgroundColor(accentColor());
    block.setCornerRadius(10);
    // The two ends are separate bits. A frame with both has four round corners; one with LeftEnd
    // alone is straight on the right, where a neighbour can join it.
    if (frame.round & LeftEnd) {
      block.setTopLeftCornerStyle(Corner::Rounded);
      block.setBottomLeftCornerStyle(Corner::Rounded);
    }
    if (frame.round & RightEnd) {
      block.setTopRightCornerStyle(Corner::Rounded);
      block.setBottomRightCornerStyle(Corner::Rounded);
    }
  }
}

void KCModuleCtlr::setupBindings() {
  // The bindings must exist before the views can be filled from them.
  createBindings();
  updateViewsFromBindings();
  // Subscribing comes before asking, so that no change can slip in between the answer and the
  // subscription.
  subscribeToPropertyChange(quarlo_model::kPropComment);
  getProperty(quarlo_model::kPropComment);  // whoever inserted the module may have set it before we heard of it
  subscribeToPropertyChange(kPropParamDetail);
  subscribeToPropertyChange(kPropMinimized);
  // The answer arrives in propertyChanged(), which builds the style tables from the map.
  getProperty(kPropStyleMaps);
  if (paramMetaForParamId(StandardModule::kBypass)) getParam(StandardModule::kBypass);
  if (header_) setAreaForSubviews(style::HeaderArea, *header_);
  setupParamDetailMenus();
}

// Place ---------------------------------------------------------------------------------------------------------------

double KCModuleCtlr::totalVisibleHeight() const {
  // The detail part counts only while the body is open too. With a header of 20, a body of 100 and
  // a detail part of 60 the height is 180, then 120 without the detail and 20 when minimized. The
  // conditions must match those in layoutPanel(), or the parts do not fill the panel.
  return (header_ ? header_->frame().h : 0) + (bodyVisible_ ? body_->frame().h : 0) +
         (detail_ && detailVisible_ && bodyVisible_ ? detail_->frame().h : 0);
}

void KCModuleCtlr::layoutPanel(double width) {
  // Coordinates grow upwards, so the parts are set from the top edge down. With heights of 20, 100
  // and 60, top starts at 180, and header, body and detail land at 160, 60 and 0. The calls of
  // place() must therefore keep the order seen on screen.
  double top = totalVisibleHeight();
  panel_->setFrameSize({width, top});
  const auto place = [&](const ui::Ref<ui::View>& part, bool visible) {
    if (!part) return;
    part->setHidden(!visible);
    // A hidden part takes no space, and the next one moves up into its place.
    if (!visible) return;
    top -= part->frame().h;
    part->setFrame({0, top, width, part->frame().h});
  };
  place(header_, true);
  place(body_, bodyVisible_);
  place(detail_, bodyVisible_ && detailVisible_);
}

// Sends no property itself, because propertyChanged() calls it as well and would answer each
// message with another. headerChanged() sends it when the user clicks. With triggerLayout false
// the caller has to see to the layout.
void KCModuleCtlr::setBodyVisible(bool visible, bool triggerLayout) {
  bodyVisible_ = visible;
  if (header_) out<KVButton>("_minimizeBtn").setIntValue(visible);
  if (triggerLayout && stack_) stack_->layoutModules(this);
}

void KCModuleCtlr::setDetailVisible(bool visible) {
  // Kept while the body is closed, so a detail part that was open returns with the body.
  detailVisible_ = visible;
  if (has("_showDetailBtn")) out<KVButton>("_showDetailBtn").setIntValue(visible);
  if (stack_) stack_->layoutModules(this);
}

// Header --------------------------------------------------------------------------------------------------------------

void KCModuleCtlr::viewChangedIndexIntValueModFlags(int tag, int index, int value, unsigned modFlags) {
  KCBindingCtlr::viewChangedIndexIntValueModFlags(tag, index, value, modFlags);
  // A click with a modifier key held does nothing in the header; the base class has already seen
  // it.
  if (tag < 0 && !modFlags) headerChanged(tag, value);
}

void KCModuleCtlr::headerChanged(int tag, int value) {
  switch (tag) {
    case MinimizeTag:
      // The panel changes at once, without waiting for the model. The property holds the opposite
      // value: a click that gives 1 opens the body and stores 0.
      setBodyVisible(value, true);
      return setIntProperty(kPropMinimized, !value);
    case ShowDetailTag:
      return setDetailVisible(value);
    case MenuTag:
      return moduleMenu(value);
    case PresetWellTag:
      return focusBrowser(BrowseMode::Modules, false);
  }
}

void KCModuleCtlr::moduleMenu(int item) {
  switch (item) {
    case Rename:
      return editModuleDetail();
    case Delete:
      // The group asks the user and does the deleting; without a stack or group the item has no
      // effect.
      if (stack_ && stack_->parentGroupCtlr()) stack_->parentGroupCtlr()->confirmDeleteModule(*this);
      return;
    case CopyToAllPresets:
      return sendOrder(quarlo_base::Command::newCmd(mm(), eid(), modelEid(), kCopyAllParamsToAllPresets, 0),
                       "Copy to All Presets");
    case ResetAll:
      return sendOrder(quarlo_base::Command::newCmd(mm(), eid(), modelEid(), kSetAllParamsToDefault, 0), "Reset");
    case Mappings:
      return editMidiOscMappings();
    case Settings:
      return showModuleSettings();
    case Export:
      return exportModule();
  }
}

std::string KCModuleCtlr::getPasteboardDataForViewWithTag(int tag) {
  if (tag != MoveTag) return {};
  const entityId module = modelEid();
  const uint32_t words[] = {module.domain, module.scope, module.type, module.id};
  // The string is built with its length, as the words may contain zero bytes. It holds 16 bytes:
  // domain, scope, type and id, four each, in the order a receiver has to read them.
  return {reinterpret_cast<const char*>(words), sizeof words};
}

void KCModuleCtlr::editViewItem(KVView& view) {
  // Labels with positive tags are edited in place by the base class. Anything else, such as the
  // captions of the header, opens the dialog.
  if (view.tag() > 0 && dynamic_cast<KVLabel*>(&view)) return KCBindingCtlr::editViewItem(view);
  editModuleDetail();
}

void KCModuleCtlr::editModuleDetail() {
  // The dialog gets the bare comment_, not the caption, in which title and comment are joined.
  mainCtlr()->editModuleDetail(moduleName_, comment_, title_, groupName(),
                               [this](const std::string& name, const std::string& comment) {
                                 setDocEdited(true);
                                 setTextProperty(quarlo_model::kPropComment, comment);
                                 setModuleComment(comment);
                                 // An empty name keeps the old one, whereas an empty comment has
                                 // already been stored and removes the former text.
                                 if (name.empty()) return;
                                 setTextProperty(quarlo_model::kPropName, name);
                                 moduleNameChanged(name);
                               });
}

const ui::Ref<KCEvolveEditCtlr>& KCModuleCtlr::evolveEditCtlr() {
  // The editor is bound to the same module and has this controller as parent. It is made once and
  // then reused, so editEvolveSettings() sets the title each time: group or module may have a new
  // name.
  if (!evolveEditCtlr_) evolveEditCtlr_ = ui::make<KCEvolveEditCtlr>(moduleName_, moduleEid(), this, refString_);
  return evolveEditCtlr_;
}

void KCModuleCtlr::editEvolveSettings() {
  evolveEditCtlr()->setTitle("Evolve Edit: " + groupName() + " : " + moduleName_);
  evolveEditCtlr()->show();
}

void KCModuleCtlr::moduleNameChanged(const std::string& name) {
  KCBindingCtlr::moduleNameChanged(name);
  if (header_) out<KVLabel>("_moduleNameLbl").setStringValue(name);
  // The stack has menus that depend on its modules, and they must follow the new name.
  if (stack_) stack_->moduleMenusChanged();
}

void KCModuleCtlr::setModuleComment(const std::string& comment) {
  comment_ = comment;
  // With the title "Mixer" and the comment "drums" the caption reads "Mixer   drums"; without a
  // comment it is the title alone.
  if (header_) out<KVLabel>("_moduleTitleLbl").setStringValue(comment.empty() ? title_ : title_ + "   " + comment);
}

// What is stored no longer is what the panel shows.
void KCModuleCtlr::setDocEdited(bool edited) {
  if (moduleSettingsCtlr_) moduleSettingsCtlr_->clearSelectedSetting();
  KCBindingCtlr::setDocEdited(edited);
}

void KCModuleCtlr::propertyChanged(PropertyChangedMessage& change) {
  // The mapping window gets its messages through this controller. Its properties are taken here
  // only while the window object exists and the value has the expected type; otherwise they go on
  // to the branches below and at last to the base class.
  if (mappingCtlr_ && change.propertyId == kOscPortsMenuChanged) return mappingCtlr_->updateRows();
  if (mappingCtlr_ && change.propertyId == kPropParamDetailMap)
    if (const auto* map = dynamic_cast<const HashMap*>(change.value.get()))
      return mappingCtlr_->setParamDetailMap(*map);
  if (mappingCtlr_ && change.propertyId == kPropParamDetail)
    if (const auto* detail = dynamic_cast<const ParamDetail*>(change.value.get()))
      return mappingCtlr_->updateParamDetail(*detail);
  if (change.propertyId == kPropMinimized)
    setBodyVisible(!intOf(change.value), true);
  else if (change.propertyId == quarlo_model::kPropComment)
    setModuleComment(textOf(change.value));
  else if (const auto* styles = dynamic_cast<const HashMap*>(change.value.get());
           styles && change.propertyId == kPropStyleMaps)
    setupStyleTablesFromHashMap(*styles);
  else
    KCBindingCtlr::propertyChanged(change);
}

// A module without a stack has an empty group name, no rack and a default session id, so callers
// must test the rack before they use it.
std::string KCModuleCtlr::groupName() const { return stack_ ? stack_->groupName() : std::string(); }

KCRackCtlr* KCModuleCtlr::parentRackCtlr() const { return stack_ ? stack_->parentRackCtlr() : nullptr; }

entityId KCModuleCtlr::sessionEid() const {
  const KCRackCtlr* rack = parentRackCtlr();
  return rack ? rack->sessionEid() : entityId();
}

// Mappings ------------------------------------------------------------------------------------------------------------

void KCModuleCtlr::editMidiOscMappings() {
  // The window keeps a reference to this module and is owned by it, so it cannot outlive what it
  // refers to.
  if (!mappingCtlr_) mappingCtlr_ = std::make_unique<KCMappingCtlr>(*this);
  mappingCtlr_->show();
}

void KCModuleCtlr::forceReloadMappingData() {
  // A window not made yet needs nothing, since show() lists the parameters itself.
  if (mappingCtlr_) mappingCtlr_->listParams();
}

int KCModuleCtlr::numIndexedItemsToDisplayForParamMeta(const ParamMeta& meta) const {
  // The mapping window makes this many rows for an indexed parameter, and numbers them only when
  // there is more than one.
  return int(meta.numIndexedItems);
}

// Stored settings -----------------------------------------------------------------------------------------------------

void KCModuleCtlr::showModuleSettings() {
  if (!moduleSettingsCtlr_) {
    moduleSettingsCtlr_ = std::make_unique<KCModulePresetCtlr>(moduleSettingsDirName());
    // The window passes paths without an extension. Its callbacks may hold this pointer because
    // the window belongs to this object.
    moduleSettingsCtlr_->loadModuleSettings = [this](const std::string& path) { loadModuleSettings(path + ".kmod"); };
    moduleSettingsCtlr_->exportModule = [this] { exportModule(); };
  }
  moduleSettingsCtlr_->setTitle("Settings: " + groupName() + " : " + moduleName_);
  moduleSettingsCtlr_->show();
}

void KCModuleCtlr::settingsListUpdatedForModule(const std::string& folder) {
  // Settings are stored by folder, so a file written for one module also concerns other modules
  // that use the same folder.
  if (moduleSettingsCtlr_ && folder == moduleSettingsDirName()) moduleSettingsCtlr_->updatePresetList();
}

void KCModuleCtlr::loadModuleSettings(const std::string& path) {
  // Calls the base class directly, because the override would clear the selection in the settings
  // window.
  KCBindingCtlr::setDocEdited(true);  // what was chosen in the window stays chosen
  auto* load = ModelEditCommand::newLoadModuleSettingsCmd(mm(), String::newFromCString(mm(), path), eid(),
                                                          mainCtlr()->dispatcherEid(), modelEid());
  // Without samples the load becomes one step that can be undone. With samples it gets no undo
  // number, and the steps before it are dropped as well, before the command is sent.
  if (!usesAudioSamples()) {
    load->setUndoRefNum(undoRefNumFor("Load Settings", modelEid()));
  } else if (KCRackCtlr* rack = parentRackCtlr()) {
    rack->flushUndoStack();  // no step brings samples back
  }
  sendCommand(load);
}

void KCModuleCtlr::exportModule() {
  auto& dialog = mainCtlr()->exportModuleCtlr();
  dialog.setExportPath(preferredExportPath());
  dialog.setFileExtension("." + preferredPresetFileExtension());
  dialog.setTitle("Export Module");
  dialog.setPrompt("Export Module:");
  // Nothing is exported when the dialog returns false.
  if (dialog.runExportModuleWithName(moduleName_)) startExportPresetToPath(dialog.fullPath());
}

// Only starts the export. The command runs offline and reports back to this object, so the file
// may not exist yet on return; handleEvent() learns how it ended.
void KCModuleCtlr::startExportPresetToPath(const std::string& path) {
  ArrayList* pathAndZip = ArrayList::newArray(mm(), 2);
  // The path has to come first, the number second.
  pathAndZip->add(String::newFromCString(mm(), path));
  pathAndZip->add(quarlo_base::Integer::newInteger(mm(), 0));
  sendOfflineCommand(kOlExportModule, quarlo_event::kOcfReturnToSender, pathAndZip,
                     quarlo_base::EntityRef::newEntityRef(mm(), modelEid()));
}

void KCModuleCtlr::handleEvent(quarlo_base::Event* event) {
  if (event->getEventType() == kOlExportModuleDone) {
    // The rack can pass the news to all its modules; without one, only this module's own list is
    // refreshed.
    if (KCRackCtlr* rack = parentRackCtlr()) return rack->settingsListUpdatedForModule(moduleSettingsDirName());
    settingsListUpdatedForModule(moduleSettingsDirName());
  } else if (event->getEventType() == kOlExportModule) {
    // The command itself coming back, instead of the done event, means failure. The message waits
    // until the event has been handled, and it captures the main controller rather than this one,
    // which may be gone by then.
    ui::App::later([main = mainCtlr()] { main->showInfoMessage("The module could not be stored.", "Export Module"); });
  } else {
    KCBindingCtlr::handleEvent(event);
  }
}

// A file of the module as it is now. It is written while the mouse moves.
std::vector<std::string> KCModuleCtlr::getDraggingPropertyListForView(KVView& view) {
  if (view.tag() != PresetWellTag) return {};
  // Group, module name and id go into the name, so that modules with equal names do not write to
  // the same file.
  std::filesystem::path path = FileUtils::getFullPathForTmpModulePreset(groupName(), moduleName_, unsigned(moduleId()));
  path.replace_extension(preferredPresetFileExtension());
  startExportPresetToPath(path);
  mainCtlr()->finishPass();
  return {path};
}

bool KCModuleCtlr::canLoadFile(const std::string& path) {
  return moduleCanLoadPresetFile(path, out<KVModuleBgView>("_bodyView"));
}

void KCModuleCtlr::viewChangedIndexDraggedFilesFromBrowser(int tag, int, const std::vector<std::string>& files, bool) {
  // Of several files only the first is loaded, since each load would replace the one before.
  if (tag == PresetWellTag && !files.empty()) loadModuleSettings(files.front());
}

// Files ---------------------------------------------------------------------------------------------------------------

bool KCModuleCtlr::moduleCanLoadPresetFile(const std::string& path, KVModuleBgView&) {
  // Settings support and the kind of file are tested first, because the next step reads the whole
  // module.
  if (!supportsModuleSettings() || !KaleiFileUtils::isKalModuleFile(path)) return false;
  const Ref<Module> stored = KaleiFileUtils::readModule(mm(), path, 0);
  const auto* module = dynamic_cast<StandardModule*>(stored.get());
  // The type decides, not the name: a file fits only if its module has the same reference string
  // as this one.
  const bool fits = module && textOf(module->getRefString()) == refString_;
  // The module was read just for this test and must leave the domain again. That happens after the
  // comparison, which still needs its reference string. A file that yields no module leaves
  // nothing to remove.
  if (stored) stored->removeFromDomain();
  return fits;
}

void KCModuleCtlr::loadPresetFile(const std::string& path, KVModuleBgView&) {
  focusBrowser(BrowseMode::Modules, false);
  loadModuleSettings(path);
}

void KCModuleCtlr::loadMidiFile(const std::string& path, KVModuleBgView&) {
  int errorCode = 0;
  ArrayList* events = KaleiFileUtils::readMidiFileAsEventList(mm(), path, errorCode);
  // Without a list of events nothing is sent, and the document is not marked as edited.
  if (!events) return;
  // The events travel as a property of a note sequencer, which takes them in on the model's side.
  sendOrder(PropertyCommand::newSetPropertyCmd(mm(), eid(), modelEid(), quarlo_module::NoteSequencer::kImportedEvents,
                                               nullptr, events),
            "Import MIDI File");
  setDocEdited(true);
}

// The browser ---------------------------------------------------------------------------------------------------------

bool KCModuleCtlr::canLoadItem(const KMBrowserItem& item, BrowseMode) {
  // The same test as for a dropped file, whatever the browse mode.
  return moduleCanLoadPresetFile(item.path(), out<KVModuleBgView>("_bodyView"));
}

void KCModuleCtlr::loadItem(const KMBrowserItem& item, BrowseMode) { loadModuleSettings(item.path()); }

void KCModuleCtlr::setFocused(bool focused) {
  // The state of the well shows which module the browser works for. Without a header there is no
  // well.
  if (header_) out<KVPresetWell>("_presetWell").setState(focused ? KVMidiClipWell::Fresh : KVMidiClipWell::Writable);
}

std::string KCModuleCtlr::preferredExportPath() const { return presetPathForModule(moduleSettingsDirName()); }

void KCModuleCtlr::focusBrowser(BrowseMode mode, bool autoLoad) {
  if (KCRackCtlr* rack = parentRackCtlr()) rack->focusModuleCtlr(*this, mode, autoLoad);
}

// Modulation ----------------------------------------------------------------------------------------------------------

std::string KCModuleCtlr::modTitle(int id, int firstId, std::span<const char* const> titles) {
  if (id == 0) return "None";
  // Zero stands for no modulation. With firstId 5 and three titles, 5 to 7 give a title, while 4
  // and 8 give an empty string. The lower bound is tested first because a negative difference
  // would turn into a huge size_t.
  return id >= firstId && size_t(id - firstId) < titles.size() ? titles[size_t(id - firstId)] : "";
}

std::string KCModuleCtlr::titleForModSrcId(int id) {
  // The order must follow the ids from kFromLfo upwards: kFromLfo + 4 is "Note Num". A title
  // inserted in the middle would shift all those after it.
  static constexpr const char* kTitles[] = {"LFO 1",      "LFO 2",      "Env 1",    "Env 2",    "Note Num", "Velocity",
                                            "Pitch Bend", "Aftertouch", "Ext CV 1", "Ext CV 2", "Ext CV 3", "Ext CV 4"};
  return modTitle(id, quarlo_module::PlayerIds::kFromLfo, kTitles);
}

std::string KCModuleCtlr::titleForModDestId(int id) {
  // These follow the ids from kToCutoff in the same way: kToCutoff + 6 is "Tuning".
  static constexpr const char* kTitles[] = {"Filter Cutoff", "Filter Resonance", "Filter Env Amt", "Sample Start",
                                            "Loop Start",    "Loop End",         "Tuning",         "Voice Pan",
                                            "Voice Level",   "Env1 Attack",      "Env1 Hold",      "Env1 Decay",
                                            "Env1 Sustain",  "Env1 Release",     "Env2 Attack",    "Env2 Hold",
                                            "Env2 Decay",    "Env2 Sustain",     "Env2 Release",   "X-Fade"};
  return modTitle(id, quarlo_module::PlayerIds::kToCutoff, kTitles);
}

ui::Ref<KVMenu> KCModuleCtlr::buildMenuFromAlgNames(const ArrayList& names) {
  auto menu = std::make_shared<KVMenu>(97, ui::Size{80, 15});
  // The value of an item is its position in the list, counted from zero.
  for (size_t i = 0; i < names.size(); ++i) menu->addItemWithTitle(textOf(names.get(i)), int(i));
  return menu;
}

// In sub-menus by group where there are few parameters, else in sub-menus of fifty.
ui::Ref<KVMenu> KCModuleCtlr::getParamMenu() {
  constexpr size_t kMostWithGroups = 50, kMostInFlatList = 100, kInSubMenu = 50;
  // Built once and kept until paramMetasChanged() drops it.
  if (paramMenu_) return paramMenu_;
  std::vector<const ParamMeta*> params = paramMetas();
  // Null is not cached, so a call made before the metas are known does not spoil later ones.
  if (params.empty()) return nullptr;
  // Filtered before counting: the limits apply to the assignable parameters alone.
  std::erase_if(params, [](const ParamMeta* param) { return !param->has(kPfAssignable); });
  paramMenu_ = std::make_shared<KVMenu>(0, ui::Size{120, 16});
  paramMenu_->addItemWithTitle("None", 0);
  // Up to 50 parameters are grouped if at least one names a group, and those without a group stay
  // at the top level. From 51 to 100 the list is flat, and above that it is cut into ranges.
  const bool grouped = params.size() <= kMostWithGroups &&
                       std::ranges::any_of(params, [](const ParamMeta* p) { return p->paramGroupName != nullptr; });
  const auto subMenu = [&](const std::string& title) {
    // Finds the sub-menu made for an earlier parameter of the same group or range. A plain item
    // with the same title has no sub-menu and is not mistaken for one.
    if (const auto there = paramMenu_->itemWithTitle(title); there && there->subMenu()) return there->subMenu();
    auto sub = std::make_shared<KVMenu>(0, ui::Size{120, 16});
    paramMenu_->addItemWithTitle(title, -1)->setSubMenu(sub);
    return sub;
  };
  for (size_t i = 0; i < params.size(); ++i) {
    ui::Ref<KVMenu> into = paramMenu_;
    if (grouped && params[i]->paramGroupName) {
      into = subMenu(textOf(params[i]->paramGroupName));
    } else if (!grouped && params.size() > kMostInFlatList) {
      // Integer division rounds down to the start of the range. Of 120 parameters, number 60 (i =
      // 59) has first = 50 and goes into "51 - 100"; the last range ends at the true count, "101 -
      // 120".
      const size_t first = i / kInSubMenu * kInSubMenu;
      into = subMenu(std::to_string(first + 1) + " - " + std::to_string(std::min(first + kInSubMenu, params.size())));
    }
    into->addItemWithTitle(textOf(params[i]->displayName), int(params[i]->paramId));
  }
  return paramMenu_;
}

void KCModuleCtlr::runAddModulationDialogFor(int paramId, int index) {
  const ParamMeta* meta = paramMetaForParamId(paramId);
  if (!meta) return error("ERR: KCBindingCtlr.runAddModulationDialogFor: %d, no param meta!\n", paramId);
  // The rack makes the connection, as the source of a modulation can be another module. Without a
  // rack nothing happens.
  if (KCRackCtlr* rack = parentRackCtlr()) rack->addModulationTo(*this, *meta, index);
}
