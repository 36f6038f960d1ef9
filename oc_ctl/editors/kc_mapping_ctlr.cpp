/*
 * Keeps the MIDI and OSC mappings of one module in a map keyed by parameter id and index, and
 * shows them in a sorted list with a row for each assignable parameter or step. Details come in
 * from the module, whole or one at a time, and are copied into the map before the rows show them.
 * A change in a row goes the other way: the stored detail is found or made, altered, and a copy of
 * it is sent to the module. Learning is only requested here.
 */
#include "oc_ctl/editors/kc_mapping_ctlr.h"

#include <algorithm>

#include "model/rack/module/module_meta.h"
#include "model/rack/module/standard_module.h"
#include "model/runtime/base/hash_map.h"
#include "oc_ctl/base/kc_main_ctlr.h"
#include "oc_ctl/editors/kc_module_ctlr.h"
#include "oc_ctl/editors/kv_mapping_list_item.h"
#include "views/kv_box.h"
#include "views/kv_list_view.h"
#include "views/palette.h"

using namespace quarlo_model;

KCMappingCtlr::KCMappingCtlr(KCModuleCtlr& module) : KCDialog("MappingProto", "dialogPanel"), module_(module) {
  out<KVBox>("bgBox")->setBackgroundColor(paletteColor("k4NavBg2"));
  const auto list = out<KVListView>("mappingListView");
  list->setSelectionDrawStyle(KVListItem::Unmarked);
  list->setDelegate(this);
  // The subscription is made in the module's name, so the message reaches its propertyChanged(),
  // which calls updateRows().
  module_.subscribeToPropertyChange(kOscPortsMenuChanged, module_.mainCtlr()->uiDomainEid());
  // Stored settings, loaded meanwhile, bring their own.
  panel_->panel()->didBecomeKey = [this] { module_.getProperty(kPropParamDetailMap); };
}

void KCMappingCtlr::listParams() {
  params_.clear();
  for (const ParamMeta* param : module_.paramMetas()) {
    if (!param->has(kPfAssignable)) continue;
    // An indexed parameter gets a row for each step the module displays: with 16 steps, indexes 0
    // to 15.
    const int numItems = param->isIndexed() ? module_.numIndexedItemsToDisplayForParamMeta(*param) : 1;
    for (int i = 0; i < numItems; ++i) params_.push_back({textOf(param->displayName), param->paramId, unsigned(i)});
  }
  // Param compares by name, then id, then index, so the steps of a parameter stay in number order
  // under their common name.
  std::ranges::sort(params_);
  out<KVListView>("mappingListView")->reload();
}

void KCMappingCtlr::show() {
  setTitle("MIDI/OSC Mappings for " + module_.groupName() + " " + module_.moduleName());
  module_.mainCtlr()->updateOscPortsMenu();
  module_.getProperty(kPropParamDetailMap);
  listParams();
  KCDialog::show();
}

ui::Ref<KVListItem> KCMappingCtlr::listItemForRow(int row, KVListView& list) {
  const Param& param = params_[size_t(row)];
  const auto item = ui::make<KVMappingListItem>(ui::Rect{0, 0, list.bounds().w, 32}, param.id, param.index);
  item->layout();
  const ParamMeta* meta = module_.paramMetaForParamId(int(param.id));
  // Numbers count from one for the user: index 2 of "Level" becomes "Level : 3". With a single
  // step on display the name stands alone.
  item->setTitle(meta && meta->isIndexed() && module_.numIndexedItemsToDisplayForParamMeta(*meta) > 1
                     ? param.name + " : " + std::to_string(param.index + 1)
                     : param.name);
  item->setOscPortsMenu(module_.mainCtlr()->oscPortsMenu());
  item->showDetail(known(param.id, param.index));
  return item;
}

// Details -------------------------------------------------------------------------------------------------------------

const ParamDetail* KCMappingCtlr::known(unsigned id, unsigned index) const {
  // Looks without operator[], which would add an entry. The result is null for an unknown key and
  // also for an entry that paramDetailFor() left empty.
  const auto found = details_.find({id, index});
  return found == details_.end() ? nullptr : found->second.get();
}

void KCMappingCtlr::keep(const ParamDetail& detail) { details_[{detail.paramId, detail.index}] = cloneOf(&detail); }

void KCMappingCtlr::setParamDetailMap(const HashMap& map) {
  details_.clear();
  // The keys are ignored, since each detail carries its own id and index. A value is either one
  // detail or a list of them.
  map.forEach([this](Object*, Object* value) {
    if (const auto* detail = dynamic_cast<const ParamDetail*>(value)) keep(*detail);
    if (const auto* list = dynamic_cast<const ArrayList*>(value))
      for (const auto& item : *list)
        if (const auto* detail = dynamic_cast<const ParamDetail*>(item.get())) keep(*detail);
  });
  updateRows();
}

void KCMappingCtlr::updateRows() {
  const auto list = out<KVListView>("mappingListView");
  for (int i = 0; i < list->numberOfListItems(); ++i) {
    auto& row = as<KVMappingListItem>(*list->listItemAtIndex(i));
    row.showDetail(known(row.paramId, row.index));
  }
}

void KCMappingCtlr::updateParamDetail(const ParamDetail& detail) {
  keep(detail);
  const auto list = out<KVListView>("mappingListView");
  for (int i = 0; i < list->numberOfListItems(); ++i) {
    auto& row = as<KVMappingListItem>(*list->listItemAtIndex(i));
    if (row.paramId == detail.paramId && row.index == detail.index) row.showDetail(&detail);
  }
}

ParamDetail* KCMappingCtlr::paramDetailFor(const KVMappingListItem& row) {
  // This leaves an empty entry when the parameter has no meta; the caller then gets null and must
  // stop.
  auto& detail = details_[{row.paramId, row.index}];
  const ParamMeta* meta = module_.paramMetaForParamId(int(row.paramId));
  if (!detail && meta) {
    detail = ParamDetail::newDetail(module_.mm(), row.paramId, row.index, meta->offset);
    detail->midiAssnChannel = 0;  // the first: the rows have no field for it
  }
  if (!detail) module_.error("KCMappingCtlr, view changed, no param detail for param: %u\n", row.paramId);
  return detail;
}

void KCMappingCtlr::send(const ParamDetail& detail) {
  // The message gets its own clone, so later edits of the stored detail do not reach into what was
  // sent.
  module_.setProperty(kPropParamDetail, nullptr, const_cast<ParamDetail&>(detail).clone());
}

// From the rows -------------------------------------------------------------------------------------------------------

void KCMappingCtlr::viewChangedIntValueListItem(int tag, int value, KVListItem& item) {
  auto& row = as<KVMappingListItem>(item);
  ParamDetail* detail = paramDetailFor(row);
  if (!detail) return;
  module_.setDocEdited(true);
  switch (tag) {
    case KVMappingListItem::MidiType:
      detail->midiAssnType = value;
      break;
    case KVMappingListItem::MidiNumber:
      detail->midiAssnNum = value;
      break;
    case KVMappingListItem::MidiLearn:
      // Learning returns before send(): the detail has not changed yet.
      if (value) module_.learn(quarlo_event::kMidiLearnForParam, row.paramId, row.index);
      return;
    case KVMappingListItem::OscLearn:
      if (value) module_.learn(quarlo_event::kOscLearnForParam, row.paramId, row.index);
      return;
    case KVMappingListItem::OscOn:
      // Switching on only notes the port. The detail is sent once an address is entered.
      if (value) {  // it begins with the address
        detail->oscPortNum = unsigned(row.setDefaultOscPort());
        return;
      }
      detail->oscAssignAddr = nullptr;
      break;
    case KVMappingListItem::OscPort:
      // Zero is no port, and the one chosen before is kept.
      if (!value) return;
      detail->oscPortNum = unsigned(value);
      break;
    default:
      return;
  }
  send(*detail);
}

void KCMappingCtlr::viewChangedListItemObjectValue(int tag, KVListItem& item, const ObjectValue& value) {
  const auto& row = as<const KVMappingListItem>(item);
  // The tag is tested first, so other fields do not create a detail.
  ParamDetail* detail = tag == KVMappingListItem::OscAddress ? paramDetailFor(row) : nullptr;
  if (!detail || !value.text()) return;
  module_.setDocEdited(true);
  if (!detail->oscPortNum) detail->oscPortNum = unsigned(row.oscPort());  // the module knows of none without an address
  // An empty text takes the address away, as switching OSC off does.
  detail->oscAssignAddr = value.text()->empty() ? nullptr : String::newFromCString(module_.mm(), *value.text());
  send(*detail);
}
