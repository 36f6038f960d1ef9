#include "oc_ctl/base/kc_binding_ctlr.h"

#include "model/rack/module/module_meta.h"
#include "model/rack/module/standard_module.h"
#include "model/runtime/base/domain.h"
#include "model/runtime/base/string.h"
#include "model/runtime/events/standard.h"
#include "model/runtime/primitive/param_value_array.h"
#include "oc_ctl/base/kc_main_ctlr.h"
#include "oc_ctl/base/port_menus.h"
#include "views/decorations.h"
#include "views/kv_audio_meter.h"
#include "views/kv_button.h"
#include "views/kv_knob.h"
#include "views/kv_label.h"
#include "views/kv_list_view.h"
#include "views/kv_menu_button.h"
#include "views/kv_multi_button.h"
#include "views/kv_number_box.h"
#include "views/kv_row.h"
#include "views/kv_slider.h"
#include "views/kv_view_manager.h"
#include "views/palette.h"
#include "views/resources.h"

using namespace quarlo_model;
using quarlo_base::Ref;
using quarlo_primitive::PortRef;

KCBindingCtlr::KCBindingCtlr(std::string moduleName, entityId module, KCController* parent, std::string refString)
    : KCController(parent), moduleName_(std::move(moduleName)), refString_(std::move(refString)) {
  setModelEid(module);
}

KCBindingCtlr::~KCBindingCtlr() { stopListening(); }

void KCBindingCtlr::init() {
  if (!mainCtlr()) return;
  mainCtlr()->setupController(*this, modelEid().scope);
  refNum_ = mainCtlr()->registerRefNum();
}

// Outlets -------------------------------------------------------------------------------------------------------------

ui::InterfaceFile& KCBindingCtlr::load(const std::string& fileName) {
  files_.push_back(ui::InterfaceFile::load(resourcePath("views/" + fileName + ".view")));
  for (const std::string& mistake : files_.back().mistakes()) warn("%s\n", mistake.c_str());
  return files_.back();
}

ui::Ref<ui::View> KCBindingCtlr::find(const std::string& outlet) const {
  for (const auto& file : files_)
    if (const auto view = file.find(outlet)) return view;
  return nullptr;
}

bool KCBindingCtlr::has(const std::string& outlet) const { return find(outlet) != nullptr; }

int KCBindingCtlr::tagOf(const std::string& outlet) {
  const auto view = std::dynamic_pointer_cast<KVView>(find(outlet));
  return view ? view->tag() : 0;
}

// Set-up --------------------------------------------------------------------------------------------------------------

namespace {

constexpr const char* kOnColor = "KaleiBrightBlueClr";  // of what is switched on; amber stands for values

std::vector<std::string> split(std::string_view text) {
  std::vector<std::string> parts;
  while (!text.empty()) {
    const size_t end = std::min(text.find('|'), text.size());
    parts.emplace_back(text.substr(0, end));
    text.remove_prefix(std::min(end + 1, text.size()));
  }
  return parts;
}

template <class Spec>
Spec* rangeSpec(MemoryManager* mm, const Control& control) {
  return Spec::newSpec(mm, unsigned(control.mode), control.min, control.max);
}

}  // namespace

ui::Color KCBindingCtlr::accentColor() const { return bodyColor(); }
ui::Color KCBindingCtlr::bodyColor() const { return paletteColor("k3ModStdBg"); }

quarlo_model::ViewSpec* KCBindingCtlr::specFor(const Control& control, KVView* view) {
  switch (control.kind) {
    case Control::Label:
      return LabelSpec::newSpec(mm());
    case Control::Button: {
      auto* spec = ButtonSpec::newSpec(mm());
      spec->label = control.text;
      spec->mode = unsigned(control.mode);
      return spec;
    }
    case Control::MultiButton: {
      auto* spec = MultiButtonSpec::newSpec(mm());
      spec->labels = split(control.text);
      if (auto* buttons = dynamic_cast<KVMultiButton*>(view)) {
        buttons->removeAllItems();
        for (const std::string& text : spec->labels) buttons->addItem(text);
      }
      return spec;
    }
    case Control::Menu: {
      auto* spec = MenuSpec::newSpec(mm());
      if (control.text) spec->menuKey = control.text;
      return spec;
    }
    case Control::Knob:
      return rangeSpec<KnobSpec>(mm(), control);
    case Control::Slider:
      return rangeSpec<SliderSpec>(mm(), control);
    case Control::NumberBox: {
      auto* spec = rangeSpec<NumberBoxSpec>(mm(), control);
      spec->readonly = control.readonly;
      return spec;
    }
    case Control::PortMenu:
      return MenuSpec::newSpec(mm());
    case Control::Meter:
      return MeterSpec::newSpec(mm());
    case Control::Block:
      break;
  }
  return nullptr;
}

int KCBindingCtlr::setup(const Control& control) {
  const int tag = takeTag();
  const auto view = std::dynamic_pointer_cast<KVView>(find(control.outlet));
  if (!view) warn("%s: no control %s\n", moduleName_.c_str(), control.outlet);
  if (view) {
    view->setTag(tag);
    view->setTagIndex(control.target.index);
    view->setDelegate(this);
    style(*view, control);
  }
  ViewSpec* spec = specFor(control, view.get());
  const Target& target = control.target;
  if (control.kind == Control::PortMenu) {
    auto* binding =
        PortRefBinding::newBinding(mm(), eid(), tag, modelEid(), control.ports.type, control.ports.mode, target.id);
    binding->setViewSpec(spec);
    addBinding(binding);
    subscribeToPropertyChange(KCMainCtlr::kPortMenusChanged, mainCtlr()->uiDomainEid());
  } else if (target.kind == Target::Param) {
    bindParam(tag, target.id, target.index, spec);
  } else if (target.kind != Target::None) {
    Binding* binding = nullptr;
    if (target.kind == Target::Property)
      binding = PropertyBinding::newBinding(mm(), eid(), tag, modelEid(), target.id, target.index);
    else
      binding = EventBinding::newBinding(mm(), eid(), tag, modelEid(), target.id);
    binding->setViewSpec(spec);
    addBinding(binding);
  }
  if (!control.box) return tag;
  Control box = control;
  box.kind = Control::NumberBox;
  box.outlet = control.box;
  box.box = nullptr;
  setup(box);
  return tag;
}

void KCBindingCtlr::style(KVView& view, const Control& control) {
  if (control.tint != Tint::None) view.setBackgroundColor(control.tint == Tint::Accent ? accentColor() : bodyColor());
  if (!control.border) view.setDrawBorder(false);
  if (control.toolTip) view.setToolTip(control.toolTip);
  if (control.icon[0] != Icon::None) {
    view.setDetail1Color(paletteColor("Gray9Clr"));  // on, and off
    view.setDetail2Color(paletteColor("Gray9Clr"));
  }
  if (auto* label = dynamic_cast<KVLabel*>(&view)) {
    label->setStringValue(control.text);
    label->setJustification(int(control.justification));
    if (label->frame().h < 15) {  // a caption: its text needs all of the height
      label->setViewStyle(KVView::Flat);
      label->setDrawBorder(false);
    }
  } else if (auto* button = dynamic_cast<KVButton*>(&view)) {
    button->setMainColor(paletteColor(kOnColor));
    if (control.icon[0] != Icon::None) button->setOnIconType(control.icon[0]);
    if (control.icon[1] != Icon::None) button->setOffIconType(control.icon[1]);
  } else if (auto* buttons = dynamic_cast<KVMultiButton*>(&view)) {
    buttons->setMainColor(paletteColor(kOnColor));
    for (const Icon icon : control.icon)
      if (icon != Icon::None) buttons->addIconType(icon);
  } else if (auto* box = dynamic_cast<KVNumberBox*>(&view)) {
    box->setPrecision(control.decimals);
  } else if (auto* menu = dynamic_cast<KVMenuButton*>(&view); menu && control.kind == Control::PortMenu) {
    menu->setKVMenu(mainCtlr()->portMenus().menuFor(control.ports.type, control.ports.mode, control.ports.withBuses));
    menu->selectItemWithTag(0);
  } else if (auto* meter = dynamic_cast<KVAudioMeter*>(&view)) {
    meter->setTagIndex(0);
    meter->setMinValue(control.min);
    meter->setMaxValue(control.max);
    meter->recalcLayout();
  }
}

// Bindings ------------------------------------------------------------------------------------------------------------

void KCBindingCtlr::addBinding(Binding* binding) {
  byTag_[binding->getTag()] = binding;
  switch (binding->getType()) {
    case Binding::kParam:
      byParam_[static_cast<ParamBinding*>(binding)->getParamId()].push_back(binding);
      break;
    case Binding::kPortRef:
      byParam_[static_cast<PortRefBinding*>(binding)->getParamId()].push_back(binding);
      break;
    case Binding::kProperty:
      byProperty_[static_cast<PropertyBinding*>(binding)->getPropertyId()].push_back(binding);
      break;
    default:
      break;
  }
}

ParamBinding* KCBindingCtlr::bindParam(int tag, unsigned paramId, int index, ViewSpec* spec) {
  auto* binding = ParamBinding::newBinding(mm(), eid(), tag, modelEid(), paramId, index);
  binding->setViewSpec(spec);
  addBinding(binding);
  return binding;
}

quarlo_model::Binding* KCBindingCtlr::bindingForTag(int tag) const {
  const auto found = byTag_.find(tag);
  return found == byTag_.end() ? nullptr : found->second.get();
}

const std::vector<Ref<Binding>>& KCBindingCtlr::bindingListForParamId(unsigned paramId) const {
  static const std::vector<Ref<Binding>> none;
  const auto found = byParam_.find(paramId);
  return found == byParam_.end() ? none : found->second;
}

void KCBindingCtlr::updateViewsFromBindings() {
  for (const auto& view : topViews()) {
    if (!view) continue;
    view->setNextResponder(shared_from_this());
    updateSubViewsFromBindings(*view);
  }
  subscribeToPropertyChange(kPropParamMetaList);
  subscribeToPropertyChange(quarlo_model::kPropName);
  subscribeToChangedParamsProp();
}

void KCBindingCtlr::subscribeToChangedParamsProp() { subscribeToPropertyChange(kPropChangedParams); }

void KCBindingCtlr::updateSubViewsFromBindings(ui::View& parent) {
  for (const auto& inside : parent.subviews()) {
    if (const auto view = std::dynamic_pointer_cast<KVView>(inside)) updateViewFromBinding(view);
    if (!std::dynamic_pointer_cast<KVListView>(inside)) updateSubViewsFromBindings(*inside);
  }
}

void KCBindingCtlr::updateViewFromBinding(const ui::Ref<KVView>& view) {
  if (view->tag() < 1) return;
  view->setDelegate(this);
  Binding* binding = bindingForTag(view->tag());
  if (binding && binding->getViewSpec()) apply(*binding->getViewSpec(), view);
}

void KCBindingCtlr::apply(ViewSpec& spec, const ui::Ref<KVView>& view) {
  spec.setView(view);
  const auto* range = dynamic_cast<const RangeSpec*>(&spec);
  switch (spec.getSpecKind()) {
    case ViewSpec::kButton:
      if (auto* button = dynamic_cast<KVButton*>(view.get())) {
        button->setLabel(spec.label);
        button->setMode(KVButton::Mode(static_cast<const ButtonSpec&>(spec).mode));
      } else {
        view->error("ERR: ModuleCtlr, invalid view class for view spec\n");
      }
      break;
    case ViewSpec::kKnob:
      if (auto* knob = dynamic_cast<KVKnob*>(view.get())) {
        knob->setMinValue(range->minValue);
        knob->setMaxValue(range->maxValue);
      }
      break;
    case ViewSpec::kSlider:
      if (auto* slider = dynamic_cast<KVSlider*>(view.get())) {
        slider->setMode(KVView::NumberMode(range->mode));
        slider->setMinValue(range->minValue);
        slider->setMaxValue(range->maxValue);
      }
      break;
    case ViewSpec::kNumberBox:
      if (auto* box = dynamic_cast<KVNumberBox*>(view.get())) {
        box->setMode(KVView::NumberMode(range->mode));
        box->setMinValue(range->minValue);
        box->setMaxValue(range->maxValue);
        box->setReadonly(spec.readonly);
      }
      break;
    case ViewSpec::kPortView:
      view->setContextualMenu(KVViewManager::instance().getMenu("PortViewMenu"));
      break;
    case ViewSpec::kMenu: {
      const auto& key = static_cast<const MenuSpec&>(spec).menuKey;
      auto* button = dynamic_cast<KVMenuButton*>(view.get());
      if (!button || key.empty()) break;
      button->setKVMenu(KVViewManager::instance().getMenu(key));
      button->selectItemWithTag(0);
      break;
    }
    default:
      break;
  }
}

// From the controls ---------------------------------------------------------------------------------------------------

void KCBindingCtlr::viewChangedIndexIntValueModFlags(int tag, int index, int value, unsigned modFlags) {
  changed(tag, index, value, modFlags);
}

void KCBindingCtlr::viewChangedIndexFloatValueModFlags(int tag, int index, float value, unsigned modFlags) {
  changed(tag, index, value, modFlags);
}

void KCBindingCtlr::changed(int tag, int index, ParamValue value, unsigned modFlags) {
  setDocEdited(true);
  const Ref<Binding> binding = tag < 1 || modFlags ? nullptr : bindingForTag(tag);
  if (!binding) return;
  if (binding->getType() == Binding::kParam) {
    const auto* param = static_cast<const ParamBinding*>(binding.get());
    updateParamId(int(param->getParamId()), int(param->indexFor(unsigned(index))), value, tag);
  }
  ParamChangeCommand* command =
      value.tag == ParamValue::kFloat
          ? binding->floatValueChanged(unsigned(index), value.asFloat(), refNum_, currPresetNum())
          : binding->intValueChanged(unsigned(index), value.asInt(), refNum_, currPresetNum());
  if (command) registerUndo(command, binding->getViewSpec(), index);
}

void KCBindingCtlr::registerUndo(ParamChangeCommand* command, const ViewSpec* spec, int index) {
  const auto view = std::static_pointer_cast<KVView>(spec ? spec->getView() : nullptr);
  if (!view || !(view->undoFlags() & KVView::Undoable)) return;
  if (const auto* button = dynamic_cast<const KVButton*>(view.get()); button && button->mode() == KVButton::Momentary)
    return;  // an order
  const bool row = dynamic_cast<const KVRow*>(view.get());
  if (view->undoFlags() & KVView::PrevIsFloat)
    command->setPrevValue(ParamValue(row ? view->prevFloatValueAtIndex(index) : view->prevFloatValue()));
  else
    command->setPrevValue(ParamValue(row ? view->prevIntValueAtIndex(index) : view->prevIntValue()));
  const ParamMeta* meta = paramMetaForParamId(int(command->paramId));
  registerUndoableCommand(command, getParamDescriptionPrefix() + " : " + (meta ? textOf(meta->displayName) : ""));
}

void KCBindingCtlr::setDefaultValueForViewIndex(int tag, int index) {
  Binding* binding = bindingForTag(tag);
  if (!binding || binding->getType() != Binding::kParam) return;
  setDocEdited(true);
  static_cast<ParamBinding*>(binding)->setDefaultValue(unsigned(index));
}

// A menu shows one connection: another choice takes its place.
void KCBindingCtlr::viewChangedIndexObjectValueSelectionTypeModFlags(int tag, int, const ObjectValue& value, int,
                                                                     unsigned modFlags) {
  const Ref<Binding> binding = tag < 1 || modFlags ? nullptr : bindingForTag(tag);
  const auto port = value.as<KMPortRef>();
  if (!binding || binding->getType() != Binding::kPortRef || !port) return;
  auto& ports = static_cast<PortRefBinding&>(*binding);
  for (const PortRef old : std::vector(connectionsOf(ports.getParamId())))
    if (old.moduleId < 0 && namesPort(old) && old != port->ref) disconnectPort(ports, old);
  if (namesPort(port->ref)) connectPort(ports, port->ref);
}

// The contextual menu of a parameter's controls
namespace {
enum ParamMenuItem { LearnMidi, UnlearnMidi, LearnOsc, UnlearnOsc, AddModulation = 5, CopyToAllPresets };
}

void KCBindingCtlr::setupParamDetailMenus() {
  auto& manager = KVViewManager::instance();
  const auto forParams = manager.getMenu("ParamDetailMenu"), forEvents = manager.getMenu("EventParamDetailMenu");
  for (const auto& [tag, binding] : byTag_) {
    const auto view =
        std::static_pointer_cast<KVView>(binding->getViewSpec() ? binding->getViewSpec()->getView() : nullptr);
    if (!view || view->contextualMenu()) continue;
    if (binding->getType() == Binding::kEvent) view->setContextualMenu(forEvents);
    if (binding->getType() != Binding::kParam) continue;
    const ParamMeta* meta = paramMetaForParamId(int(static_cast<ParamBinding*>(binding.get())->getParamId()));
    if (meta && meta->has(kPfAssignable)) view->setContextualMenu(forParams);
  }
}

void KCBindingCtlr::learn(unsigned eventType, unsigned id, unsigned index) {
  setDocEdited(true);
  sendCommand(PropertyCommand::newLearnCmd(mm(), eventType, eid(), modelEid(), id, int(index)));
}

void KCBindingCtlr::viewChangedIndexContextualMenuKeyMenuItemTag(int tag, int index, const std::string&, int item) {
  const Binding* binding = bindingForTag(tag);
  if (!binding) return;
  if (binding->getType() == Binding::kEvent) {
    const unsigned type = static_cast<const EventBinding*>(binding)->getEventType();
    if (item == LearnMidi) learn(kMidiLearnForEvent, type);
    if (item == UnlearnMidi) learn(kMidiUnlearnForEvent, type);
    return;
  }
  if (binding->getType() != Binding::kParam) return;
  const auto* param = static_cast<const ParamBinding*>(binding);
  const unsigned id = param->getParamId(), itemIndex = param->indexFor(unsigned(std::max(index, 0)));
  switch (item) {
    case LearnMidi:
      return learn(kMidiLearnForParam, id, itemIndex);
    case UnlearnMidi:
      return learn(kMidiUnlearnForParam, id, itemIndex);
    case LearnOsc:
      return learn(kOscLearnForParam, id, itemIndex);
    case UnlearnOsc:
      return learn(kOscUnlearnForParam, id, itemIndex);
    case AddModulation:
      return runAddModulationDialogFor(int(id), int(itemIndex));
    case CopyToAllPresets:
      setDocEdited(true);
      return sendCommand(
          ParamChangeCommand::newParamChangeCmd(mm(), kCopyParamToAllPresets, eid(), modelEid(), id, itemIndex, 0, 0));
  }
}

// From the model ------------------------------------------------------------------------------------------------------

void KCBindingCtlr::handleEvent(quarlo_base::Event* event) {
  auto* change = dynamic_cast<ParamChangedMessage*>(event);
  if (!change) return KCController::handleEvent(event);
  if (change->getRefNum() != refNum_)
    updateParamId(int(change->paramId), int(change->index), ParamValue(change->value), 0);
}

void KCBindingCtlr::propertyChanged(PropertyChangedMessage& change) {
  switch (change.propertyId) {
    case kPropChangedParams: {
      const auto* batch = dynamic_cast<const ParamValueArray*>(change.value.get());
      for (unsigned i = 0; batch && i + 3 < batch->size(); i += 4) {
        if (batch->get(i + 3).asInt() != refNum_)
          updateParamId(batch->get(i).asInt(), batch->get(i + 1).asInt(), batch->get(i + 2), 0);
      }
      return;
    }
    case quarlo_model::kPropName:
      return moduleNameChanged(textOf(change.value));
    case KCMainCtlr::kPortMenusChanged:  // what is connected may have its item only now
      for (const auto& [paramId, refs] : connections_) connectionsChanged(paramId);
      return;
    default:
      return checkBindingsForProperty(change);
  }
}

void KCBindingCtlr::checkBindingsForProperty(const PropertyChangedMessage& change) {
  const auto found = byProperty_.find(change.propertyId);
  if (found == byProperty_.end() || !change.value) return;
  const int index = intOf(change.arg, change.getIndex());
  for (const auto& binding : found->second) {
    const int wanted = static_cast<const PropertyBinding*>(binding.get())->getPropertyIndex();
    if (wanted >= 0 && wanted != index) continue;
    const bool real = dynamic_cast<const quarlo_base::Float*>(change.value.get());
    show(*binding, index, real ? ParamValue(floatOf(change.value)) : ParamValue(intOf(change.value)));
  }
}

void KCBindingCtlr::show(const Binding& binding, int index, ParamValue value) {
  const auto view =
      std::static_pointer_cast<KVView>(binding.getViewSpec() ? binding.getViewSpec()->getView() : nullptr);
  if (!view) return;
  if (value.tag == ParamValue::kFloat)
    view->setFloatValueIndexForTag(value.floatValue, index, binding.getTag());
  else
    view->setIntValueIndexForTag(value.asInt(), index, binding.getTag());
}

void KCBindingCtlr::updateParamId(int id, int index, ParamValue value, int ignoreTag) {
  constexpr int kBypass = 109;
  const ParamMeta* meta = paramMetaForParamId(id);
  if (!meta) {
    if (id != kBypass)
      error("ERR BindingCtlr: (mod: %s, self: %p)  no paramMeta for paramId: %d\n", moduleName_.c_str(),
            static_cast<void*>(this), id);
    return;
  }
  if (meta->type == kPortRefListParam) return updateConnection(unsigned(id), index, value);
  value = meta->type == kFloatParam ? ParamValue(value.asFloat()) : ParamValue(value.asInt());
  for (const auto& binding : bindingListForParamId(unsigned(id))) {
    if (binding->getType() != Binding::kParam || binding->getTag() == ignoreTag) continue;
    const int wanted = static_cast<const ParamBinding*>(binding.get())->getParamIndex();
    if (wanted == index || wanted == -1) show(*binding, index, value);
  }
}

// Connections ---------------------------------------------------------------------------------------------------------

const std::vector<PortRef>& KCBindingCtlr::connectionsOf(unsigned paramId) const {
  static const std::vector<PortRef> none;
  const auto found = connections_.find(paramId);
  return found == connections_.end() ? none : found->second;
}

void KCBindingCtlr::updateConnection(unsigned paramId, int index, ParamValue value) {
  constexpr int kMostConnections = 1000;
  const auto isShown = [](const Ref<Binding>& binding) { return binding->getType() == Binding::kPortRef; };
  if (std::ranges::none_of(bindingListForParamId(paramId), isShown) || index > kMostConnections) return;
  auto& refs = connections_[paramId];
  if (index < 0) {  // the list is another one; places that it no longer has are answered empty
    for (unsigned i = 0; i < refs.size(); ++i) getParam(paramId, i);
    return getPortRef(paramId);
  }
  if (size_t(index) >= refs.size()) refs.resize(size_t(index) + 1);
  const PortRef before = std::exchange(refs[size_t(index)], value.asPortRef());
  if (before != refs[size_t(index)]) connectionsChanged(paramId);
}

void KCBindingCtlr::getPortRef(unsigned paramId) {
  sendCommand(ParamChangeCommand::newParamChangeCmd(mm(), kGetPortRef, eid(), modelEid(), paramId, 0, 0, 0));
}

void KCBindingCtlr::connectionsChanged(unsigned paramId) {
  for (const auto& binding : bindingListForParamId(paramId)) {
    const ViewSpec* spec = binding->getType() == Binding::kPortRef ? binding->getViewSpec() : nullptr;
    const auto view = std::static_pointer_cast<KVView>(spec ? spec->getView() : nullptr);
    if (!view) continue;
    const auto& refs = connectionsOf(paramId);
    const auto outside = std::ranges::find_if(refs, [](PortRef ref) { return ref.moduleId < 0 && namesPort(ref); });
    view->setObjectValueIndexForTag(std::make_shared<KMPortRef>(outside == refs.end() ? PortRef() : *outside), 0,
                                    binding->getTag());
  }
}

void KCBindingCtlr::changeConnection(PortRefBinding& binding, unsigned selection, PortRef ref) {
  setDocEdited(true);
  const int64_t undoRefNum = mainCtlr()->registerRefNum();
  const Ref<quarlo_base::Object> step = binding.paramValueChanged(selection, ref, refNum_, undoRefNum);
  if (!step) return;
  auto& refs = connections_[binding.getParamId()];  // shown at once; the module's own list follows
  const auto place = std::ranges::find(refs, selection == PortRefBinding::kRemove ? ref : PortRef());
  if (place != refs.end())
    *place = selection == PortRefBinding::kRemove ? PortRef() : ref;
  else if (selection == PortRefBinding::kAdd)
    refs.push_back(ref);
  connectionsChanged(binding.getParamId());
  auto* again = quarlo_event::StandardCommand::newStandardCmd(mm(), eid(), modelEid(), quarlo_event::kProxyRedo);
  again->setUndoRefNum(undoRefNum);
  registerUndoableCommand(again, getParamDescriptionPrefix() + " : " + textOf(step));
}

// What a port with room for one connection lets go is a step of its own, or undo would lose it.
void KCBindingCtlr::makeRoomFor(PortRefBinding& binding, PortRef ref) {
  const ParamMeta* meta = paramMetaForParamId(int(binding.getParamId()));
  if (meta && meta->has(kPfSingleConnection))
    for (const PortRef old : std::vector(connectionsOf(binding.getParamId())))
      if (namesPort(old) && old != ref) disconnectPort(binding, old);
}

void KCBindingCtlr::connectPort(PortRefBinding& binding, PortRef ref) {
  makeRoomFor(binding, ref);
  changeConnection(binding, PortRefBinding::kAdd, ref);
}

void KCBindingCtlr::disconnectPort(PortRefBinding& binding, PortRef ref) {
  changeConnection(binding, PortRefBinding::kRemove, ref);
}

// Parameters ----------------------------------------------------------------------------------------------------------

const ParamMeta* KCBindingCtlr::paramMetaForParamId(int id) const {
  const ModuleMeta* meta = mainCtlr()->getModuleMeta(refString_);
  return meta ? meta->getParamMetaForParamId(unsigned(id)) : nullptr;
}

void KCBindingCtlr::getMinMaxValuesForParamId(int id, int, float& min, float& max) {
  const ParamMeta* meta = paramMetaForParamId(id);
  if (!meta || meta->type == kPortRefListParam) return;
  min = meta->getMinValueAsFloat();
  max = meta->getMaxValueAsFloat();
}

bool KCBindingCtlr::isSequencedParam(int id) {
  return id == 21 || id == 22 || id == 202 || id == 203 || (id >= 232 && id <= 242) || (id >= 310 && id <= 313) ||
         (id >= 359 && id <= 366);
}

int KCBindingCtlr::getNumIndexedValuesForParamId(int id) const {
  constexpr int kMaxSteps = 128;
  if (isSequencedParam(id)) return kMaxSteps;
  const ParamMeta* meta = paramMetaForParamId(id);
  return meta ? int(meta->numIndexedItems) : 0;
}
