/*
 * Connects one stack of the rack to the engine: it shows the modules and routing columns, passes
 * on what the user changes and takes in what the engine reports. User edits mark the document
 * edited and go out as properties or commands; news comes back through handleEvent and
 * propertyChanged, which stores plain numbers without sending them again. init has to run first,
 * since it creates the columns and the preset controller that other methods use without a null
 * check. The choice of tab is kept in the rack, not here.
 */
#include "oc_ctl/rack/kc_group_ctlr.h"

#include "model/media/files/kalei_file_utils.h"
#include "model/rack/document/document_events.h"
#include "model/runtime/base/array_list.h"
#include "model/runtime/base/domain.h"
#include "model/runtime/base/hash_map.h"
#include "model/runtime/events/model_edit.h"
#include "model/runtime/events/offline_command.h"
#include "model/runtime/events/preset.h"
#include "model/runtime/events/remote_events.h"
#include "oc_ctl/app/kc_session_ctlr.h"
#include "oc_ctl/base/kc_main_ctlr.h"
#include "oc_ctl/dialogs/modal_dialogs.h"
#include "oc_ctl/editors/kc_module_ctlr.h"
#include "oc_ctl/mixer/kc_group_mix_channel_ctlr.h"
#include "oc_ctl/rack/kc_export_stack_ctlr.h"
#include "oc_ctl/rack/kc_group_preset_ctlr.h"
#include "oc_ctl/rack/kc_rack_ctlr.h"
#include "oc_ctl/rack/kc_stack_ctlr.h"
#include "oc_ctl/rack/stack_library.h"
#include "oc_ctl/routing/kc_routing_ctlr.h"
#include "oc_ctl/tracks/kc_group_track_ctlr.h"
#include "platform/ui/box.h"
#include "platform/ui/file_dialogs.h"
#include "platform/ui/window.h"
#include "views/kv_box.h"
#include "views/kv_button.h"
#include "views/kv_tabs_button.h"
#include "views/palette.h"
#include "views/view_images.h"

using namespace quarlo_model;
using quarlo_base::Color;

namespace {
// viewChangedIntValue tells the controls apart by these.
enum Tag { StackTabsTag = -100, ExpandAllTag = -101, CollapseAllTag = -102 };
// saveUiState writes under this key and updateUiStateFromProps reads it, so another number would
// lose the places already saved.
constexpr int kScrollPlaceKey = 3;  // among the stack's user interface properties
}  // namespace

KCGroupCtlr::KCGroupCtlr(std::string groupName, entityId group, int type, KCRackCtlr* parent, entityId groupIn,
                         entityId groupOut)
    : KCBindingCtlr(std::move(groupName), group, parent, "Qz05_GroupOut"),
      rack_(parent),
      groupType_(type),
      groupInEid_(groupIn),
      groupOutEid_(groupOut),
      groupColor_(paletteColor("KaleiLightBlueClr")) {}

KCGroupCtlr::~KCGroupCtlr() {
  if (const auto view = bodyView()) view->removeFromSuperview();
}

// Separate from the constructor because shared_from_this needs an owning shared pointer, which
// does not exist yet during construction. The prototype must be loaded before an outlet is used,
// and the module column made before the stack box gets its content.
void KCGroupCtlr::init() {
  KCBindingCtlr::init();
  load("GroupProto");
  const ui::Color background = paletteColor("k3StackBg");
  out<KVBox>("_subView").setBackgroundColor(background);
  const auto setupButton = [&](const char* outlet, int tag, int image) {
    // A prototype without one of these buttons is accepted, and the button is skipped.
    if (!has(outlet)) return;
    auto& button = out<KVButton>(outlet);
    button.setTag(tag);
    button.setDelegate(this);
    button.setMode(KVButton::Momentary);
    button.setBackgroundColor(background);
    button.setOnImageId(image);
    button.setOffImageId(image);
  };
  setupButton("_expandAllBtn", ExpandAllTag, imageNamed("ExpandAll"));
  setupButton("_collapseAllBtn", CollapseAllTag, imageNamed("CollapseAll"));
  bodyView()->setNextResponder(shared_from_this());

  stackCtlr_ = ui::make<KCStackCtlr>(groupName(), modelEid(), this);
  routingCtlr_ = ui::make<KCRoutingCtlr>(groupName(), modelEid(), this);
  out<ui::Box>("_stackBox").setContentView(stackCtlr_->stackBox());
  auto& tabs = out<KVTabsButton>("_stackTabsBtn");
  tabs.addItem("Modules");
  tabs.addItem("Routing");
  tabs.setTag(StackTabsTag);
  tabs.setDelegate(this);
  tabs.setMainColor(paletteColor("KaleiLightBlueClr"));
  tabs.setBackgroundColor(background);
  tabs.setBorderColor(background);
  groupPresetCtlr_ = ui::make<KCGroupPresetCtlr>(this);
  if (!modelEid().domain) return;  // not linked

  // Each property in this list has a case of its own in propertyChanged; a new one needs an entry
  // in both places.
  for (const unsigned property :
       {unsigned(kGroupPresetDetail), unsigned(kGroupPresetDuplicated), unsigned(kGroupCurrPreset),
        unsigned(quarlo_model::kPropName), unsigned(quarlo_model::kPropColor), unsigned(quarlo_model::kPropComment),
        unsigned(quarlo_model::kPropAuthor), unsigned(kGroupResetOnPresetChange), unsigned(kGroupRemoteNavigated),
        unsigned(kGroupArrangeMode), unsigned(kGroupPlaylistExitLoop), unsigned(kGroupPresetAutoAssign),
        unsigned(kGroupPresetAssignType), unsigned(kGroupPresetAssignBase), unsigned(kGroupPresetAssignChannel),
        unsigned(kGroupPlaylistTotal), unsigned(kGroupPresetDetailList), unsigned(kGroupModuleAdded)})
    subscribeToPropertyChange(property);
  subscribeToEvent(kModelUpdateDone, modelEid());
  subscribeToEvent(kDeletePreset, modelEid());
  subscribeToEvent(kRmUndo, modelEid());
  subscribeToEvent(kRmRedo, modelEid());
  getProperty(kGroupCurrPreset);  // the stack plays already, and may have gone on before it knew of us
}

void KCGroupCtlr::setDocEdited(bool edited) {
  setGroupEdited();
  KCBindingCtlr::setDocEdited(edited);
}

// Spreads the colour through the views but does not write it to the model, because propertyChanged
// calls this for colours that come from there; updateGroupName does the writing. groupColor_ is
// set first, so that the rack finds the new value when it is told. The strip and the track are
// held weakly and may be absent.
void KCGroupCtlr::setGroupColor(ui::Color color) {
  groupColor_ = color;
  if (const auto strip = mixChannelCtlr_.lock()) strip->setGroupColor(color);
  if (const auto track = trackCtlr_.lock()) track->setGroupColor(color);
  groupPresetCtlr_->setGroupColor(color);
  stackCtlr_->setGroupColor(color);
  rack_->groupColorChanged(*this);
}

void KCGroupCtlr::viewChangedIntValue(int tag, int value) {
  setDocEdited(true);
  if (tag == StackTabsTag) return showStackTab(value != 0);
  // The expand and collapse buttons act on 1 alone, so a report of 0 does nothing more.
  if (value != 1) return;
  // The hidden column is changed too, so the modules look the same after a switch of tabs.
  for (const auto& stack : {stackCtlr_, routingCtlr_}) {
    if (tag == ExpandAllTag) stack->expandAll();
    if (tag == CollapseAllTag) stack->collapseAll();
  }
}

// The member has the base type, which lets the loops name both columns in one braced list; init
// stores a KCRoutingCtlr there, so the cast holds.
KCRoutingCtlr& KCGroupCtlr::routingCtlr() const { return as<KCRoutingCtlr>(*routingCtlr_); }

KCStackCtlr& KCGroupCtlr::shownStackCtlr() const { return rack_->stackTabsStatus() ? *routingCtlr_ : *stackCtlr_; }

// The rack's status has to be set first, because shownStackCtlr picks the column by it. Setting
// the button matters as well: updateLayout compares it with the rack and would come back here for
// as long as the two differ.
void KCGroupCtlr::showStackTab(int tab) {
  rack_->setStackTabsStatus(tab);
  out<KVTabsButton>("_stackTabsBtn").setIntValue(tab);
  KCStackCtlr& shown = shownStackCtlr();
  out<ui::Box>("_stackBox").setContentView(shown.stackBox());
  shown.updateLayout(true);
  shown.scrollToTop();
  if (tab) routingCtlr().setDrawAllCables(true);
}

void KCGroupCtlr::tabNavigation() {
  takeFirstResponder();
  // The negation turns 0 into 1 and any other status into 0.
  showStackTab(!rack_->stackTabsStatus());
}

void KCGroupCtlr::takeFirstResponder() {
  auto& tabs = out<KVTabsButton>("_stackTabsBtn");
  if (ui::Window* window = tabs.window()) window->makeFirstResponder(&tabs);
}

void KCGroupCtlr::scrollStackToTop() { shownStackCtlr().scrollToTop(); }

void KCGroupCtlr::meterAudioForMode(int mode, float decibels, int channel) {
  stackCtlr_->meterAudioForMode(mode, decibels, channel);
}

void KCGroupCtlr::meterMidiForMode(int mode, const MidiReading& midi) {
  stackCtlr_->meterMidiForMode(mode, midi);
  if (const auto strip = mixChannelCtlr_.lock()) strip->meterMidiForMode(mode, midi);
}

void KCGroupCtlr::animate(int blinkPhase) {
  groupPresetCtlr_->animate(blinkPhase);
  stackCtlr_->animate(blinkPhase);
  // With the modules tab shown both are the same object, and the test keeps it from being animated
  // twice in one phase.
  if (&shownStackCtlr() != stackCtlr_.get()) shownStackCtlr().animate(blinkPhase);
}

// The rack's choice of the tab holds for all its stacks.
void KCGroupCtlr::updateLayout() {
  // The button holds the tab this stack showed last. If it says 0 and the rack says 1,
  // showStackTab(1) brings them together and does the layout itself, hence the return.
  if (out<KVTabsButton>("_stackTabsBtn").intValue() != rack_->stackTabsStatus())
    return showStackTab(rack_->stackTabsStatus());
  shownStackCtlr().updateLayout(true);
}

// From the engine -----------------------------------------------------------------------------------------------------

void KCGroupCtlr::handleEvent(Event* event) {
  // A preset message that is not of the expected class fails its cast and is dropped without a
  // change. Types with no case here go to the base class.
  switch (event->getEventType()) {
    case kModelUpdateDone:
      for (const auto& stack : {stackCtlr_, routingCtlr_}) stack->setNeedsLayout();
      return;
    case kPresetChanged:
      return presetSnapped(*event);
    case kDeletePreset:
      if (const auto* deleted = dynamic_cast<const PresetMessage*>(event))
        presetDeleted(int(deleted->deletedPresetNum), int(deleted->presetNum));
      return;
    case kMovePreset:
      if (const auto* moved = dynamic_cast<const ModelEditedMessage*>(event); moved && moved->getArgs())
        presetMoved(intOf(moved->getArgs()->get(0)), intOf(moved->getArgs()->get(1)));
      return;
    case kRmUndo:
      return rack_->undo();
    case kRmRedo:
      return rack_->redo();
    case kMoveModule:  // the column has heard of it
      return;
    default:
      KCBindingCtlr::handleEvent(event);
  }
}

void KCGroupCtlr::propertyChanged(PropertyChangedMessage& change) {
  // Serves the integer cases; the others read change.value as their own type.
  const int value = intOf(change.value);
  switch (change.propertyId) {
    case kGroupPresetDetailList:
      return setPresetList(dynamic_cast<ArrayList*>(change.value.get()));
    case kGroupCurrPreset:
      return updatePresetNumber(value);
    case kGroupPresetDetail:
    case kGroupPresetDuplicated:
      if (auto* detail = dynamic_cast<PresetDetail*>(change.value.get()))
        putPreset(cloneOf(detail), intOf(change.arg), change.propertyId == kGroupPresetDuplicated);
      return;
    case kGroupPresetAssignType:
      // The assignment values are stored directly and not through updateNumber, which would mark
      // the document edited and send the value out again.
      autoAssign_.type = value;
      return;
    case kGroupPresetAssignBase:
      autoAssign_.number = value;
      return;
    case kGroupPresetAssignChannel:
      autoAssign_.channel = value;
      return;
    case kGroupPresetAutoAssign:
      autoAssign_.on = value;
      return;
    case kGroupModuleAdded:
      return setDocEdited(true);  // again: the project may have been saved while it opened
    case kGroupRemoteNavigated:
      return editGroupStack();
    case kGroupPlaylistTotal:
      return groupPresetCtlr_->setPlaylistTotal(value);
    case kGroupPlaylistExitLoop:
      return groupPresetCtlr_->setExitLoop(value);
    case kGroupArrangeMode:
      return groupPresetCtlr_->setArrangeMode(value);
    case kGroupResetOnPresetChange:
      resetOnPresetChange_ = value;
      return;
    case quarlo_model::kPropComment:
      comment_ = textOf(change.value);
      return;
    case quarlo_model::kPropAuthor:
      author_ = textOf(change.value);
      return;
    case quarlo_model::kPropName:
      // The base class handles the name before the rack is told, the same order as in
      // updateGroupName.
      KCBindingCtlr::propertyChanged(change);
      return rack_->groupNameChanged(*this);
    case quarlo_model::kPropColor:
      if (const auto* color = dynamic_cast<const Color*>(change.value.get())) return setGroupColor(colorOf(*color));
      // The property came without a colour, so the model is given the one in use here, which at
      // first is the default from the constructor.
      return setColorProperty(quarlo_model::kPropColor, groupColor_);
    default:
      KCBindingCtlr::propertyChanged(change);
  }
}

// The stack itself ----------------------------------------------------------------------------------------------------

void KCGroupCtlr::editGroupStack() {
  if (KCSessionCtlr* session = rack_->parentSessionCtlr()) session->navigateToView(KCSessionCtlr::Panel::Rack);
  rack_->showGroupStackWithId(groupId(), true);
}

void KCGroupCtlr::editGroupDetail() {
  // The dialog works on a copy, and nothing reaches the stack unless it returns true.
  if (StackEdit stack = stackSettings(); groupDetailCtlr()->editGroupDetail(stack)) updateStackSettings(stack);
}

StackEdit KCGroupCtlr::stackSettings() const {
  StackEdit stack{groupName(), groupColor_, resetOnPresetChange_, autoAssign_};
  // A stored type of 0 becomes 1, the tag of the Note entry, so that the dialog's menu has
  // something to select. After OK this 1 differs from the stored 0 and is sent as a change, even
  // if the user touched nothing.
  stack.presets.type = std::max(stack.presets.type, 1);  // a stack that never had one
  return stack;
}

void KCGroupCtlr::updateStackSettings(const StackEdit& stack) {
  updateGroupName(stack.name, stack.color);
  updateNumber(resetOnPresetChange_, stack.resetOnPresetChange, kGroupResetOnPresetChange);
  updateNumber(autoAssign_.on, stack.presets.on, kGroupPresetAutoAssign);
  updateNumber(autoAssign_.type, stack.presets.type, kGroupPresetAssignType);
  updateNumber(autoAssign_.number, stack.presets.number, kGroupPresetAssignBase);
  updateNumber(autoAssign_.channel, stack.presets.channel, kGroupPresetAssignChannel);
  // Comes last, when autoAssign_ holds all the new values.
  autoRenumberPresetControllerAssignments();
}

// Takes the member by reference, so the property passed along must be the one that belongs to it.
// std::exchange stores the new value and returns the old: going from 0 to 1 returns 0 and sends 1,
// while 1 to 1 returns 1 and ends here, without an edit mark.
void KCGroupCtlr::updateNumber(int& stored, int value, unsigned propertyId) {
  if (std::exchange(stored, value) == value) return;
  setDocEdited(true);
  setIntProperty(propertyId, value);
}

void KCGroupCtlr::updateGroupName(const std::string& name, ui::Color color) {
  // Name and colour are handled apart, so an empty or unchanged name does not hold back a new
  // colour.
  if (!name.empty() && name != groupName()) {  // its tab would hardly be seen
    setDocEdited(true);
    moduleNameChanged(name);
    rack_->groupNameChanged(*this);
    setTextProperty(quarlo_model::kPropName, name);
  }
  if (color == groupColor_) return;
  setDocEdited(true);
  setGroupColor(color);
  setColorProperty(quarlo_model::kPropColor, color);
}

void KCGroupCtlr::exportGroup() {
  auto& library = mainCtlr()->stackLibrary();
  // Made at the first export and kept for later ones; runExportOf puts in the proposed values each
  // time.
  if (!exportStackCtlr_) exportStackCtlr_ = std::make_unique<KCExportStackCtlr>(library);
  auto& dialog = *exportStackCtlr_;
  // The stack's own author comes first, then the user name from the settings. If both are empty
  // the field starts blank, and the dialog returns None for it unless something is typed.
  const std::string author = author_.empty() ? mainCtlr()->settings().text("UserName").value_or("") : author_;
  // Cancel leaves before the name or a property is touched.
  if (!dialog.runExportOf({groupName(), author, comment_, mainCtlr()->tempo()})) return;
  const std::string category = dialog.category();
  // Passing the current colour means that only the name can change here. The dialog gives Unnamed
  // for a blank field, so the name is not empty.
  updateGroupName(dialog.stackName(), groupColor_);
  setTextProperty(kPropCategory, category);
  setTextProperty(quarlo_model::kPropAuthor, dialog.author());
  setTextProperty(quarlo_model::kPropComment, dialog.description());
  setFloatProperty(kPropOrigBpm, dialog.origBpm());
  ArrayList* tags = ArrayList::newArray(mm(), 4);
  for (const std::string& tag : dialog.tags()) tags->add(String::newFromCString(mm(), tag));
  setProperty(kPropTags, nullptr, tags);
  setDocEdited(true);
  if (category != StackLibrary::kNoCategory) library.addUserCategoryIfNeeded(category);
  // The command carries just the path, the description and the stack's entity. The other entries
  // reach the model as the properties set above, so those go out first.
  exportGroupWithName(dialog.stackName(), category, dialog.description());
}

void KCGroupCtlr::exportGroupWithName(const std::string& name, const std::string& category,
                                      const std::string& description) {
  // The order counts: the path is at 0 and the description at 1.
  ArrayList* file = ArrayList::newArray(mm(), 2);
  file->add(String::newFromCString(mm(), StackLibrary::exportPathForStack(name, category)));
  file->add(String::newFromCString(mm(), description));
  sendOfflineCommand(kOlExportGroup, 0, file, quarlo_base::EntityRef::newEntityRef(mm(), modelEid()));
  // Marks the library's list as out of date; the export dialog calls reloadIfNeeded before it
  // lists the categories.
  mainCtlr()->stackLibrary().setNeedReload();
}

// Modules -------------------------------------------------------------------------------------------------------------

void KCGroupCtlr::importModule() {
  const auto files =
      ui::openFiles("Choose A Module File (.kmod) to Import", {"kmod"}, KaleiFileUtils::getBrowserPathForUserModules());
  // An empty list means that no file was chosen, and the document stays unmarked. Otherwise the
  // first file alone is imported.
  if (files.empty()) return;
  setDocEdited(true);
  sendCommand(ModelEditCommand::newImportModuleCmd(mm(), String::newFromCString(mm(), files.front()), eid(),
                                                   mainCtlr()->dispatcherEid(), modelEid(), 0));
}

// An indispensable module gets a message with OK only, and no deletion follows. A module without a
// panel in the column counts as deletable.
void KCGroupCtlr::confirmDeleteModule(KCModuleCtlr& editor) {
  if (const auto panel = stackCtlr_->getModuleCtlrForModId(editor.moduleId()); panel && panel->isIndispensable()) {
    confirmController()->runModalWithMessage("You cannot delete the master clock!", "Delete Module : Error",
                                             KCConfirmationCtlr::OnlyOk);
    return;
  }
  confirmController()->runModalWithMessage(
      "Delete Module \"" + editor.moduleName() + "\"?\n(This operation cannot be undone.)", "Delete Module",
      KCConfirmationCtlr::OkAndCancel, [this, module = editor.moduleEid()] {
        // The deletion cannot be undone, so the undo steps are dropped before it.
        rack_->flushUndoStack();
        deleteModule(module);
      });
}

// Asks nothing and does not test for an indispensable module; confirmDeleteModule does both. The
// columns are told before the command goes out, so they can let go of the module beforehand.
void KCGroupCtlr::deleteModule(entityId module) {
  for (const auto& stack : {stackCtlr_, routingCtlr_}) stack->moduleWillBeDeleted(module);
  setDocEdited(true);
  sendCommand(ModelEditCommand::newDeleteModuleCmd(mm(), eid(), modelEid(), module, 0));
}

void KCGroupCtlr::moveModuleWithEid(entityId module, int from, int to) {
  setDocEdited(true);
  // Place 0 is refused as a target, so no module can be moved to the head of the column. With 5
  // modules, 1 to 5 pass, while 0 and 6 end in a warning and no command.
  if (to <= 0 || to > stackCtlr_->numModules()) return warn("KCGroupCtlr: illegal move index: %d\n", to);
  auto* command = ModelEditCommand::newMoveModuleCmd(mm(), eid(), modelEid(), module, 0);
  command->setIndex(from);
  command->setIndex2(to);
  sendCommand(command);
}

// Place in the column -------------------------------------------------------------------------------------------------

void KCGroupCtlr::saveUiState() {
  // The key goes in as the property's argument and the scroll position as its value.
  setProperty(kPropUiState, Integer::newInteger(mm(), kScrollPlaceKey),
              quarlo_base::Float::newFloat(mm(), stackCtlr_->currScrollY()));
}

void KCGroupCtlr::updateUiStateFromProps(const Object* props) {
  const auto* map = dynamic_cast<const HashMap*>(props);
  const Object* place = map ? map->get(kScrollPlaceKey) : nullptr;
  // Without a map or an entry for the key, the fallback of 1 is used.
  stackCtlr_->scrollToYFraction(floatOf(place, 1));
}
