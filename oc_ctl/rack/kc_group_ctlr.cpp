#include "oc_ctl/rack/kc_group_ctlr.h"

#include "model/base/array_list.h"
#include "model/base/domain.h"
#include "model/base/hash_map.h"
#include "model/document/document_events.h"
#include "model/events/model_edit.h"
#include "model/events/preset.h"
#include "model/remote/remote_events.h"
#include "oc_ctl/base/kc_main_ctlr.h"
#include "oc_ctl/dialogs/modal_dialogs.h"
#include "oc_ctl/editors/kc_module_ctlr.h"
#include "oc_ctl/rack/kc_group_preset_ctlr.h"
#include "oc_ctl/rack/kc_rack_ctlr.h"
#include "oc_ctl/rack/kc_stack_ctlr.h"
#include "platform/ui/box.h"
#include "platform/ui/file_dialogs.h"
#include "views/kv_box.h"
#include "views/kv_button.h"
#include "views/palette.h"
#include "views/view_images.h"

using namespace quarlo_model;
using quarlo_base::Color;

namespace {
enum Tag { ExpandAllTag = -101, CollapseAllTag = -102 };
constexpr int kScrollPlaceKey = 3;  // among the stack's user interface properties
constexpr unsigned kUiStateProperty = 4018;
}  // namespace

KCGroupCtlr::KCGroupCtlr(std::string groupName, entityId group, int type, KCRackCtlr* parent)
    : KCBindingCtlr(std::move(groupName), group, parent, "Qz05_GroupOut"),
      rack_(parent),
      groupType_(type),
      groupColor_(paletteColor("KaleiLightBlueClr")) {}

KCGroupCtlr::~KCGroupCtlr() {
  if (const auto view = bodyView()) view->removeFromSuperview();
}

void KCGroupCtlr::init() {
  KCBindingCtlr::init();
  load("GroupProto");
  const ui::Color background = paletteColor("k3StackBg");
  out<KVBox>("_subView").setBackgroundColor(background);
  const auto setupButton = [&](const char* outlet, int tag, int image) {
    if (!has(outlet)) return;
    auto& button = out<KVButton>(outlet);
    button.setTag(tag);
    button.setDelegate(this);
    button.setMode(1);
    button.setBackgroundColor(background);
    button.setOnImageId(image);
    button.setOffImageId(image);
  };
  setupButton("_expandAllBtn", ExpandAllTag, imageNamed("ExpandAll"));
  setupButton("_collapseAllBtn", CollapseAllTag, imageNamed("CollapseAll"));
  bodyView()->setNextResponder(shared_from_this());

  stackCtlr_ = ui::make<KCStackCtlr>(groupName(), modelEid(), this);
  out<ui::Box>("_stackBox").setContentView(stackCtlr_->stackBox());
  groupPresetCtlr_ = ui::make<KCGroupPresetCtlr>(this);
  if (!modelEid().domain) return;  // not linked

  for (const unsigned property :
       {unsigned(kGroupPresetDetail), unsigned(kGroupPresetDuplicated), unsigned(kGroupCurrPreset),
        unsigned(quarlo_model::kPropName), unsigned(quarlo_model::kPropColor), unsigned(kGroupRemoteNavigated),
        unsigned(kGroupArrangeMode), unsigned(kGroupPlaylistExitLoop), unsigned(kGroupPresetAutoAssign),
        unsigned(kGroupPresetAssignType), unsigned(kGroupPresetAssignBase), unsigned(kGroupPresetAssignChannel),
        unsigned(kGroupPlaylistTotal), unsigned(kGroupPresetDetailList)})
    subscribeToPropertyChange(property);
  subscribeToEvent(kModelUpdateDone, modelEid());
  subscribeToEvent(kDeletePreset, modelEid());
  subscribeToEvent(kRmUndo, modelEid());
  subscribeToEvent(kRmRedo, modelEid());
}

void KCGroupCtlr::setDocEdited(bool edited) {
  setGroupEdited();
  KCBindingCtlr::setDocEdited(edited);
}

void KCGroupCtlr::setGroupColor(ui::Color color) {
  groupColor_ = color;
  rack_->groupColorChanged(*this);
}

void KCGroupCtlr::viewChangedIntValue(int tag, int value) {
  setDocEdited(true);
  if (value != 1) return;
  if (tag == ExpandAllTag) stackCtlr_->expandAll();
  if (tag == CollapseAllTag) stackCtlr_->collapseAll();
}

void KCGroupCtlr::animate(int blinkPhase) { stackCtlr_->animate(blinkPhase); }

void KCGroupCtlr::updateLayout() { stackCtlr_->updateLayout(true); }

// From the engine -----------------------------------------------------------------------------------------------------

void KCGroupCtlr::handleEvent(Event* event) {
  switch (event->getEventType()) {
    case kModelUpdateDone:
      return stackCtlr_->setNeedsLayout();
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
  const int value = intOf(change.value);
  switch (change.propertyId) {
    case kGroupPresetDetailList:
      return setPresetList(dynamic_cast<ArrayList*>(change.value.get()));
    case kGroupCurrPreset:
      return tellPanels(value, true);
    case kGroupPresetDetail:
      if (auto* detail = dynamic_cast<PresetDetail*>(change.value.get()))
        putPreset(static_cast<PresetDetail*>(detail->clone()), intOf(change.arg), false);
      return;
    case kGroupPresetDuplicated:
      if (const auto* detail = dynamic_cast<const PresetDetail*>(change.value.get()))
        presetDuplicated(*detail, intOf(change.arg));
      return;
    case kGroupPresetAssignType:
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
    case kGroupRemoteNavigated:
      return rack_->showGroupStackWithId(groupId(), true);
    case kGroupPlaylistTotal:
      return groupPresetCtlr_->setPlaylistTotal(value);
    case kGroupPlaylistExitLoop:
      return groupPresetCtlr_->setExitLoop(value);
    case kGroupArrangeMode:
      return groupPresetCtlr_->setArrangeMode(value);
    case quarlo_model::kPropName:
      KCBindingCtlr::propertyChanged(change);
      stackCtlr_->setGroupName(groupName());
      return rack_->groupNameChanged(*this);
    case quarlo_model::kPropColor:
      if (const auto* color = dynamic_cast<const Color*>(change.value.get()))
        return setGroupColor({color->red, color->green, color->blue, color->alpha});
      return setProperty(quarlo_model::kPropColor, nullptr,
                         Color::newColor(mm(), groupColor_.r, groupColor_.g, groupColor_.b, groupColor_.a));
    default:
      KCBindingCtlr::propertyChanged(change);
  }
}

// Modules -------------------------------------------------------------------------------------------------------------

void KCGroupCtlr::importModule() {
  const auto files = ui::openFiles("Choose A Module File (.kmod) to Import", {"kmod"});
  if (files.empty()) return;
  setDocEdited(true);
  sendCommand(ModelEditCommand::newImportModuleCmd(mm(), String::newFromCString(mm(), files.front()), eid(),
                                                   mainCtlr()->dispatcherEid(), modelEid(), 0));
}

void KCGroupCtlr::confirmDeleteModule(KCModuleCtlr& editor) {
  confirmController()->runModalWithMessage(
      "Delete Module \"" + editor.moduleName() + "\"?\n(This operation cannot be undone.)", "Delete Module",
      KCConfirmationCtlr::OkAndCancel, [this, module = editor.moduleEid()] {
        rack_->flushUndoStack();
        deleteModule(module);
      });
}

void KCGroupCtlr::deleteModule(entityId module) {
  stackCtlr_->moduleWillBeDeleted(module);
  setDocEdited(true);
  sendCommand(ModelEditCommand::newDeleteModuleCmd(mm(), eid(), modelEid(), module, 0));
}

void KCGroupCtlr::moveModuleWithEid(entityId module, int from, int to) {
  setDocEdited(true);
  if (to <= 0 || to > stackCtlr_->numModules()) return warn("KCGroupCtlr: illegal move index: %d\n", to);
  auto* command = ModelEditCommand::newMoveModuleCmd(mm(), eid(), modelEid(), module, 0);
  command->setIndex(from);
  command->setIndex2(to);
  sendCommand(command);
}

// Place in the column -------------------------------------------------------------------------------------------------

void KCGroupCtlr::saveUiState() {
  setProperty(kUiStateProperty, Integer::newInteger(mm(), kScrollPlaceKey),
              quarlo_base::Float::newFloat(mm(), stackCtlr_->currScrollY()));
}

void KCGroupCtlr::updateUiStateFromProps(const Object* props) {
  const auto* map = dynamic_cast<const HashMap*>(props);
  const Object* place = map ? map->get(kScrollPlaceKey) : nullptr;
  stackCtlr_->scrollToYFraction(floatOf(place, 1));
}
