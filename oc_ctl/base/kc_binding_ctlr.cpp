/*
 * Carries values both ways between a panel's controls and the module they belong to. A control's
 * tag leads through byTag_ to its binding, while byParam_ and byProperty_ lead from a model id
 * back to the bindings that show it. A user's change comes in through changed(), which sends it on
 * as a command and, where possible, registers an undo step. Reports from the module arrive in
 * handleEvent and propertyChanged; parameter numbers are noted in knownValues_ before they are
 * shown. init() must come before all this, since it gets the refNum_ by which the controller knows
 * the echo of its own changes.
 */
#include "oc_ctl/base/kc_binding_ctlr.h"

#include <chrono>

#include "model/modules/hosted/panel/panel_spec.h"
#include "model/modules/sequencers/param_ids.h"
#include "model/rack/module/module_meta.h"
#include "model/rack/module/standard_module.h"
#include "model/runtime/base/domain.h"
#include "model/runtime/base/string.h"
#include "model/runtime/events/dispatcher_ids.h"
#include "model/runtime/events/standard.h"
#include "model/runtime/primitive/boxes.h"
#include "model/runtime/primitive/param_value_array.h"
#include "oc_ctl/base/kc_main_ctlr.h"
#include "oc_ctl/base/port_menus.h"
#include "oc_ctl/dialogs/kc_nameit_controller.h"
#include "platform/ui/app.h"
#include "views/kv_button.h"
#include "views/kv_label.h"
#include "views/kv_row.h"
#include "views/kv_view_manager.h"
#include "views/resources.h"

using namespace quarlo_model;
using quarlo_base::Ref;
using quarlo_primitive::PortRef;

namespace {

using quarlo_primitive::ParamValue;

// Null when the binding has no spec or the spec has no view, as after a control missing from the
// interface file.
ui::Ref<KVView> boundView(const Binding& binding) {
  return std::static_pointer_cast<KVView>(binding.getViewSpec() ? binding.getViewSpec()->getView() : nullptr);
}

// The index is that of the value, not of the binding: a view bound to every index has to know
// which of its elements changed.
void showBoundValue(const Binding& binding, int index, ParamValue value) {
  const auto view = boundView(binding);
  if (!view) return;
  if (value.tag == ParamValue::kFloat)
    view->setFloatValueIndexForTag(value.floatValue, index, binding.getTag());
  else
    view->setIntValueIndexForTag(value.asInt(), index, binding.getTag());
}

// A port goes to the view as an object, and a text only to a label; other views ignore a text.
// Anything else is read as a number, whole unless the object is a Float.
void showBoundObject(const Binding& binding, int index, const Object* value) {
  const auto view = boundView(binding);
  if (!view) return;
  if (const auto* port = dynamic_cast<const PortRefObject*>(value)) {
    view->setObjectValueIndexForTag(std::make_shared<KMPortRef>(port->getPortRef()), index, binding.getTag());
  } else if (dynamic_cast<const String*>(value)) {
    if (auto* label = dynamic_cast<KVLabel*>(view.get())) label->setStringValue(textOf(value));
  } else {
    showBoundValue(binding, index,
                   dynamic_cast<const Float*>(value) ? ParamValue(floatOf(value)) : ParamValue(intOf(value)));
  }
}

}  // namespace

KCBindingCtlr::KCBindingCtlr(std::string moduleName, entityId module, KCController* parent, std::string refString)
    : KCController(parent), moduleName_(std::move(moduleName)), refString_(std::move(refString)) {
  setModelEid(module);
}

// Listening ends here, while the members that the handlers use still exist.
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

// The files are searched in turn and the first view with that name wins, so the same outlet name
// in a second file is hidden.
ui::Ref<ui::View> KCBindingCtlr::find(const std::string& outlet) const {
  for (const auto& file : files_)
    if (const auto view = file.find(outlet)) return view;
  return nullptr;
}

bool KCBindingCtlr::has(const std::string& outlet) const { return find(outlet) != nullptr; }

// 0 stands for no such control. No binding is looked for under a tag below 1, so changed() does
// nothing further with it.
int KCBindingCtlr::tagOf(const std::string& outlet) {
  const auto view = std::dynamic_pointer_cast<KVView>(find(outlet));
  return view ? view->tag() : 0;
}

// Bindings ------------------------------------------------------------------------------------------------------------

void KCBindingCtlr::addBinding(Binding* binding) {
  byTag_[binding->getTag()] = binding;
  // Files the binding by what it shows, so that a report finds it. Events only go out and have no
  // value to show, so byTag_ is enough for them.
  switch (binding->getType()) {
    case Binding::kParam:
      byParam_[as<ParamBinding>(binding)->getParamId()].push_back(binding);
      break;
    case Binding::kPortRef:
      byParam_[as<PortRefBinding>(binding)->getParamId()].push_back(binding);
      break;
    case Binding::kProperty:
      byProperty_[as<PropertyBinding>(binding)->getPropertyId()].push_back(binding);
      break;
    case Binding::kEvent:
    case Binding::kMultiEvent:
      break;
    default:
      error("ERR: KCBindingCtlr unknown binding type: %d\n", int(binding->getType()));
  }
}

// Binds to this controller's own module, whereas bind() takes the model from its caller. setupOne
// uses it for further channels and facets.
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

// The shared empty list allows a reference to be returned without adding an entry for an unknown
// parameter.
const std::vector<Ref<Binding>>& KCBindingCtlr::bindingListForParamId(unsigned paramId) const {
  static const std::vector<Ref<Binding>> none;
  const auto found = byParam_.find(paramId);
  return found == byParam_.end() ? none : found->second;
}

// indexFor gets the parameter and its present index and returns the new one: adding 16 turns
// element 3 into 19. The walk over byTag_ stays valid because setBindingParam changes only
// byParam_ and the binding itself.
void KCBindingCtlr::updateIndexesForAllBindings(const std::function<int(unsigned, int)>& indexFor) {
  for (const auto& [tag, binding] : byTag_) {
    if (binding->getType() != Binding::kParam) continue;
    const auto& param = as<const ParamBinding>(*binding);
    setBindingParam(tag, param.getParamId(), indexFor(param.getParamId(), param.getParamIndex()));
  }
}

// Points the control at another element. A property's new value has to be asked for here,
// setBindingParam asks for a parameter's, and an event only sends the new index as its argument
// from now on.
void KCBindingCtlr::setBindingIndex(int tag, int index) {
  Binding* binding = bindingForTag(tag);
  if (auto* param = dynamic_cast<ParamBinding*>(binding)) {
    setBindingParam(tag, param->getParamId(), index);
  } else if (auto* property = dynamic_cast<PropertyBinding*>(binding)) {
    property->setPropertyIndex(index);
    auto* question = PropertyCommand::newGetPropertyCmd(mm(), eid(), property->getModelEid(), property->getPropertyId(),
                                                        Integer::newInteger(mm(), index));
    question->setIndex(index);
    sendCommand(question);
  } else if (auto* sender = dynamic_cast<EventBinding*>(binding)) {
    sender->setArg(Integer::newInteger(mm(), index));
  }
}

void KCBindingCtlr::setBindingParam(int tag, unsigned paramId, int index) {
  auto* binding = dynamic_cast<ParamBinding*>(bindingForTag(tag));
  // Nothing is asked of the module when neither the parameter nor the index changes.
  if (!binding || (binding->getParamId() == paramId && binding->getParamIndex() == index)) return;
  if (binding->getParamId() != paramId) {
    // The lists must agree with the id in the binding, or reports would go to the wrong controls.
    // It is taken out under the old id before that is overwritten; byTag_ keeps it alive
    // meanwhile.
    std::erase_if(byParam_[binding->getParamId()], [&](const Ref<Binding>& filed) { return filed.get() == binding; });
    binding->setParamId(paramId);
    byParam_[paramId].push_back(binding);
  }
  binding->setParamIndex(index);
  const auto view = boundView(*binding);
  // Only the binding under the view's main tag may move the view's index, or that of a second
  // channel would overwrite it. A view whose own tag is unbound takes the index from its other
  // bindings.
  if (view && (view->tag() == tag || unboundTags_.contains(view->tag()))) view->setTagIndex(index);
  // kEveryIndex names no single element, so there is none to ask for.
  if (index != kEveryIndex) getParam(paramId, unsigned(index));
}

// Shows again what the module has reported, without asking it. An element is shown only where
// indexFor gives it back unchanged, which means that the binding covers it.
void KCBindingCtlr::showKnownValues(int tag) {
  const auto* binding = dynamic_cast<const ParamBinding*>(bindingForTag(tag));
  if (!binding) return;
  const unsigned id = binding->getParamId();
  // The map is sorted by parameter and then by index, so the elements of one parameter lie
  // together and the loop can stop at the next id.
  for (auto known = knownValues_.lower_bound({id, 0}); known != knownValues_.end() && known->first.first == id; ++known)
    if (const int index = known->first.second; binding->indexFor(unsigned(index)) == unsigned(index))
      showBoundValue(*binding, index, known->second);
}

// Joins the views to the bindings and starts the flow of values, so the bindings should be in
// place by then. shared_from_this needs a controller that is already held by a shared pointer,
// which rules out a call from the constructor.
void KCBindingCtlr::updateViewsFromBindings() {
  for (const auto& view : topViews()) {
    if (!view) continue;
    view->setNextResponder(shared_from_this());
    updateSubViewsFromBindings(*view);
  }
  subscribeToPropertyChange(kPropParamMetaList);
  subscribeToPropertyChange(quarlo_model::kPropName);
  subscribeToChangedParamsProp();
  // The descriptions are asked for only if none is known yet. The answers come to propertyChanged,
  // first for the type of module and then for this module's own parameters.
  if (refString_.empty() || !modelEid() || !paramMetas().empty()) return;
  getProperty(kModuleMeta, mainCtlr()->dispatcherEid(), String::newFromCString(mm(), refString_));
  getProperty(kPropParamMetaList);
}

void KCBindingCtlr::subscribeToChangedParamsProp() { subscribeToPropertyChange(kPropChangedParams); }

// From the controls ---------------------------------------------------------------------------------------------------

void KCBindingCtlr::viewChangedIndexIntValueModFlags(int tag, int index, int value, unsigned modFlags) {
  changed(tag, index, value, modFlags);
}

void KCBindingCtlr::viewChangedIndexFloatValueModFlags(int tag, int index, float value, unsigned modFlags) {
  changed(tag, index, value, modFlags);
}

// Sends a user's change to the code for its kind of binding. With a modifier key, or a tag below
// 1, nothing is sent.
void KCBindingCtlr::changed(int tag, int index, ParamValue value, unsigned modFlags) {
  setDocEdited(true);
  // The Ref keeps the binding alive for the whole call, even if something that the change sets off
  // takes it out of byTag_.
  const Ref<Binding> binding = tag < 1 || modFlags ? nullptr : bindingForTag(tag);
  if (!binding) return;
  if (auto* param = dynamic_cast<ParamBinding*>(binding.get())) return paramEdited(*param, index, value);
  if (auto* property = dynamic_cast<PropertyBinding*>(binding.get())) return propertyEdited(*property, index, value);
  // An event with a step name is an order that can be undone, and goes out when the button is
  // pressed. The release, with the value 0, and events without a name take the plain way below.
  if (auto* event = dynamic_cast<EventBinding*>(binding.get()); event && value.asInt() == 1 && event->getViewSpec())
    if (const std::string& step = event->getViewSpec()->step; !step.empty())
      return sendOrder(event->newCommand(), step);
  binding->intValueChanged(unsigned(index), value.asInt(), refNum_);
}

// Tells if a change of this control may become an undo step at all. Starting and stopping is left
// out, as are momentary buttons, which hold no state to go back to.
bool KCBindingCtlr::isUndoable(const Binding& binding) const {
  const auto view = boundView(binding);
  if (!view || !binding.getViewSpec()->undoable) return false;
  const auto* param = dynamic_cast<const ParamBinding*>(&binding);
  const ParamMeta* meta = param ? paramMetaForParamId(int(param->getParamId())) : nullptr;
  if (meta && meta->isRunState()) return false;
  const auto* button = dynamic_cast<const KVButton*>(view.get());
  return !button || button->mode() != KVButton::Momentary;  // an order
}

// What the control showed before the user's change; none where it doesn't know, or a change is not to be undone.
std::optional<ParamValue> KCBindingCtlr::valueToUndoTo(const Binding& binding, int item) const {
  const auto view = boundView(binding);
  // isUndoable has to be tested first: it is false without a view, and the view is used right
  // after it.
  if (!isUndoable(binding) || !(view->undoFlags() & KVView::Undoable)) return {};
  // A row holds a previous value for each of its items, other controls only one.
  const bool row = dynamic_cast<const KVRow*>(view.get());
  if (view->undoFlags() & KVView::PrevIsFloat)
    return ParamValue(row ? view->prevFloatValueAtIndex(item) : view->prevFloatValue());
  return ParamValue(row ? view->prevIntValueAtIndex(item) : view->prevIntValue());
}

int64_t KCBindingCtlr::undoRefNumFor(const std::string& step, entityId module) {
  // All changes within one gesture share a number, so a knob's whole drag becomes one undo step.
  // Only the first change of the gesture registers it.
  if (gesture_ != ui::App::gesture() || !undoRefNum_) {
    using namespace std::chrono;
    // The module may outlive this panel, and even its process: no number comes again.
    static int64_t last = 0;
    // If the last number was 500 and the clock, having been set back, says 400, the next one is
    // 501.
    undoRefNum_ = last =
        std::max(last + 1, int64_t(duration_cast<microseconds>(system_clock::now().time_since_epoch()).count()));
    gesture_ = ui::App::gesture();
  }
  // The step holds no values, only the number by which the module is to find the edit again.
  auto* again = quarlo_event::StandardCommand::newStandardCmd(mm(), eid(), module, quarlo_event::kProxyRedo);
  again->setUndoRefNum(undoRefNum_);
  registerUndoableCommand({again}, getParamDescriptionPrefix() + " : " + step);
  return undoRefNum_;
}

std::string KCBindingCtlr::stepNameOf(const ParamBinding& binding) const {
  if (binding.getViewSpec() && !binding.getViewSpec()->step.empty()) return binding.getViewSpec()->step;
  const ParamMeta* meta = paramMetaForParamId(int(binding.getParamId()));
  return meta ? textOf(meta->displayName) : "";
}

// Returns 0 when the change isn't to be undone by number; paramEdited may then register a step
// with the old value instead. This holds for parameters without a description and for those kept
// out of presets.
int64_t KCBindingCtlr::undoRefNumFor(const ParamBinding& binding, bool isOn) {
  const ParamMeta* meta = paramMetaForParamId(int(binding.getParamId()));
  if (!meta || meta->has(kPfNoPreset)) return 0;
  // A step name in the spec marks a button that gives an order. Its press opens a step even where
  // isUndoable would refuse a momentary button.
  const bool isOrder = binding.getViewSpec() && !binding.getViewSpec()->step.empty();
  // The release belongs to the press: within the same gesture it takes the same number and
  // registers nothing new.
  if (isOrder && !isOn) return gesture_ == ui::App::gesture() ? undoRefNum_ : 0;  // the button is let go
  return isOrder || isUndoable(binding) ? undoRefNumFor(stepNameOf(binding), binding.getModelEid()) : 0;
}

// Wraps the order in a proxy edit for the same module, with an undo number that ties it to the
// step registered by undoRefNumFor.
void KCBindingCtlr::sendOrder(quarlo_base::Command* order, const std::string& step) {
  const entityId module = order->getTargetEid();
  auto* edit =
      quarlo_event::StandardCommand::newStandardCmd(mm(), eid(), module, quarlo_event::kProxyEdit, nullptr, order);
  edit->setUndoRefNum(undoRefNumFor(step, module));
  sendCommand(edit);
}

// Shows a user's change on the other controls of the parameter, sends it, and registers its undo
// step. There are two kinds of step, of which at most one is used: by number, where undoRefNumFor
// gives one, or else by the value from before.
void KCBindingCtlr::paramEdited(ParamBinding& binding, int item, ParamValue value) {
  const unsigned id = binding.getParamId();
  // The item is the place within the control, the index the element of the parameter.
  const int index = int(binding.indexFor(unsigned(item)));
  const int64_t undoRefNum = undoRefNumFor(binding, value.asFloat() != 0);
  std::optional<ParamValue> before = undoRefNum ? std::nullopt : valueToUndoTo(binding, item);
  // The module's word counts for more: a control shows only what lies in its range, or in its menu.
  if (const auto known = knownValues_.find({id, index});
      !undoRefNum && isUndoable(binding) && known != knownValues_.end())
    before = known->second;
  // This overwrites the known value, so the one from before must have been read by now. The
  // control's own tag is left out because it already shows the change.
  paramReported(int(id), index, value, binding.getTag());
  ParamChangeCommand* command = value.tag == ParamValue::kFloat
                                    ? binding.floatValueChanged(unsigned(item), value.asFloat(), refNum_, undoRefNum)
                                    : binding.intValueChanged(unsigned(item), value.asInt(), refNum_, undoRefNum);
  if (!before) return;
  command->setPrevValue(*before);
  registerUndoableCommand({command}, getParamDescriptionPrefix() + " : " + stepNameOf(binding));
}

// A property has no undo number, so its step holds two commands, one with the new value and one
// with the old.
void KCBindingCtlr::propertyEdited(PropertyBinding& binding, int item, ParamValue value) {
  sendCommand(binding.newCommand(unsigned(item), value));
  // Other controls follow only if they show the same element of the same entity. The edited one is
  // passed over.
  for (const auto& other : byProperty_[binding.getPropertyId()])  // not every property is echoed
    if (other.get() != &binding && other->getModelEid() == binding.getModelEid() &&
        as<const PropertyBinding>(*other).getPropertyIndex() == binding.getPropertyIndex())
      showBoundValue(*other, std::max(binding.getPropertyIndex(), item), value);
  const std::optional<ParamValue> before = valueToUndoTo(binding, item);
  if (!before) return;
  // Brought to the type of the new value, so that undo and redo send the same kind: a previous
  // whole 1 becomes 1.0 beside a new 0.5.
  const ParamValue alike =
      value.tag == ParamValue::kFloat ? ParamValue(before->asFloat()) : ParamValue(before->asInt());
  const std::string& caption = binding.getViewSpec()->label;
  registerUndoableCommand({binding.newCommand(unsigned(item), value), binding.newCommand(unsigned(item), alike)},
                          getParamDescriptionPrefix() + (caption.empty() ? "" : " : " + caption));
}

void KCBindingCtlr::editViewItem(KVView& view) {
  if (auto* label = dynamic_cast<KVLabel*>(&view)) mainCtlr()->nameitCtlr().runModalWithLabel(*label);
}

// A label's text goes out as a whole, at index 0. Labels not bound to a property are ignored, and
// then the document doesn't count as edited.
void KCBindingCtlr::labelHasNewName(KVLabel& label) {
  auto* binding = dynamic_cast<PropertyBinding*>(bindingForTag(label.tag()));
  if (!binding) return;
  setDocEdited(true);
  binding->objectValueChanged(0, String::newFromCString(mm(), label.stringValue()), refNum_);
}

// Works for parameters only, and picks the kind of undo step as paramEdited does. Passing true
// treats the reset of an order's control like a press.
void KCBindingCtlr::setDefaultValueForViewIndex(int tag, int index) {
  Binding* binding = bindingForTag(tag);
  if (!binding || binding->getType() != Binding::kParam) return;
  setDocEdited(true);
  auto& param = *as<ParamBinding>(binding);
  const unsigned id = param.getParamId(), item = param.indexFor(unsigned(index));
  const int64_t undoRefNum = undoRefNumFor(param, true);
  quarlo_base::Command* command = param.setDefaultValue(unsigned(index), undoRefNum);
  // Without a number, undo needs the value from before the reset. If the module has never reported
  // one, the default is set but no step is registered.
  if (const auto known = knownValues_.find({id, int(item)});
      !undoRefNum && isUndoable(param) && known != knownValues_.end())
    registerUndoableCommand(
        {command, ParamChangeCommand::newSetParamCmd(mm(), eid(), modelEid(), id, item, known->second, 0)},
        getParamDescriptionPrefix() + " : " + stepNameOf(param));
}

// A menu shows one connection: another choice takes its place.
void KCBindingCtlr::viewChangedIndexObjectValueSelectionTypeModFlags(int tag, int, const ObjectValue& value, int,
                                                                     unsigned modFlags) {
  const Ref<Binding> binding = tag < 1 || modFlags ? nullptr : bindingForTag(tag);
  const auto port = value.as<KMPortRef>();
  if (!binding || !port) return;
  // A property holds a single port, so the new one simply replaces it, without the steps for
  // connections below.
  if (binding->getType() == Binding::kProperty) {
    setDocEdited(true);
    return binding->objectValueChanged(0, PortRefObject::newPortRefObject(mm(), port->ref), refNum_);
  }
  if (binding->getType() != Binding::kPortRef) return;
  auto& ports = as<PortRefBinding>(*binding);
  // Only ports with a negative moduleId are cut, the same kind that connectionsChanged shows in
  // the menu; cables to other modules stay. Choosing the port that is already connected cuts
  // nothing.
  for (const PortRef old : std::vector(connectionsOf(ports.getParamId())))
    if (old.moduleId < 0 && namesPort(old) && old != port->ref) disconnectPort(ports, old);
  // An empty choice ends here, with the old connection cut and no new one made.
  if (namesPort(port->ref)) connectPort(ports, port->ref);
}

// The contextual menu of a parameter's controls
namespace {
// These are the item numbers that viewChangedIndexContextualMenuKeyMenuItemTag receives, so they
// must match the menus that setupParamDetailMenus hands out. 4 is not used.
enum ParamMenuItem { LearnMidi, UnlearnMidi, LearnOsc, UnlearnOsc, AddModulation = 5, CopyToAllPresets };
}

// It acts on one parameter. Views without that, such as a sample's waveform, get none, nor do buttons that send events.
void KCBindingCtlr::setupParamDetailMenus() {
  const auto forParams = KVViewManager::instance().getMenu("ParamDetailMenu"),
             forActions = KVViewManager::instance().getMenu("EventParamDetailMenu");
  for (const auto& [tag, binding] : byTag_) {
    const auto view = boundView(*binding);
    // A view that already has a contextual menu keeps it, so a second call changes nothing there.
    if (!view || view->contextualMenu() || binding->getType() != Binding::kParam) continue;
    // A view with several bindings names the one that its menu is for; the others are passed over.
    if (tag != view->paramTagForCtxMenu()) continue;
    const ParamMeta* meta = paramMetaForParamId(int(as<ParamBinding>(binding.get())->getParamId()));
    // The flags come from the parameter's description, so controls whose description hasn't
    // arrived yet get no menu from this call.
    if (meta && meta->has(kPfAssignable)) view->setContextualMenu(meta->has(kPfAction) ? forActions : forParams);
  }
}

void KCBindingCtlr::learn(unsigned eventType, unsigned id, unsigned index) {
  setDocEdited(true);
  sendCommand(PropertyCommand::newLearnCmd(mm(), eventType, eid(), modelEid(), id, int(index)));
}

void KCBindingCtlr::viewChangedIndexContextualMenuKeyMenuItemTag(int tag, int index, const std::string&, int item) {
  const Binding* binding = bindingForTag(tag);
  if (!binding || binding->getType() != Binding::kParam) return;
  const auto* param = as<const ParamBinding>(binding);
  // An index below 0 is taken as the first element: -1 becomes 0.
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
      // Presets don't hold such a parameter, so there is nothing to copy. It returns before the
      // document is marked as edited.
      if (const ParamMeta* meta = paramMetaForParamId(int(id)); meta && meta->has(kPfNoPreset)) return;
      setDocEdited(true);
      // Sent as an order, so that the copying to every preset is undone in one step.
      return sendOrder(
          ParamChangeCommand::newParamChangeCmd(mm(), kCopyParamToAllPresets, eid(), modelEid(), id, itemIndex, 0, 0),
          "Copy to All Presets");
  }
}

// From the model ------------------------------------------------------------------------------------------------------

void KCBindingCtlr::handleEvent(quarlo_base::Event* event) {
  auto* change = dynamic_cast<ParamChangedMessage*>(event);
  if (!change) return KCController::handleEvent(event);
  // A change with our own number was already shown by paramEdited; showing the echo could set a
  // control back while it is still being dragged.
  if (change->getRefNum() != refNum_)
    paramReported(int(change->paramId), int(change->index), ParamValue(change->value), 0);
}

void KCBindingCtlr::propertyChanged(PropertyChangedMessage& change) {
  switch (change.propertyId) {
    case kPropChangedParams: {
      const auto* batch = dynamic_cast<const ParamValueArray*>(change.value.get());
      // The batch is flat, with kSize values for each change. The bound lets only whole records
      // through: if kSize were 4, ten values would give two records and the last two would be left
      // alone. A value of another type gives a null batch and no turn at all.
      for (unsigned i = 0; batch && i + ChangedParam::kSize - 1 < batch->size(); i += ChangedParam::kSize) {
        // Each record has its own sender, so a batch may hold both our echoes and the changes of
        // others.
        if (batch->get(i + ChangedParam::kRefNum).asInt() != refNum_)
          paramReported(batch->get(i + ChangedParam::kId).asInt(), batch->get(i + ChangedParam::kIndex).asInt(),
                        batch->get(i + ChangedParam::kValue), 0);
      }
      return;
    }
    case quarlo_model::kPropName:
      return moduleNameChanged(textOf(change.value));
    case kPropParamMetaList:
      return addParamMetas(dynamic_cast<const ArrayList*>(change.value.get()));
    case kModuleMeta:
      if (const auto* meta = dynamic_cast<const ModuleMeta*>(change.value.get()))
        addParamMetas(meta->getParamMetaList());
      return;
    case kPortMenusChanged:  // what is connected may have its item only now
      // connectionsChanged only reads the lists, so the map can be walked meanwhile.
      for (const auto& [paramId, refs] : connections_) connectionsChanged(paramId);
      return;
    default:
      return checkBindingsForProperty(change);
  }
}

// Shows a property's value on the controls bound to it. The source is compared only if the
// bindings belong to more than one entity; with a single one the property id and the index decide.
void KCBindingCtlr::checkBindingsForProperty(const PropertyChangedMessage& change) {
  const auto found = byProperty_.find(change.propertyId);
  // A change without a value leaves the controls as they are.
  if (found == byProperty_.end() || !change.value) return;
  // The index is taken from the argument if it has one, else from the message.
  const int index = intOf(change.arg, change.getIndex());
  const auto& bound = found->second;
  const bool ofOneEntity = std::ranges::all_of(
      bound, [&](const Ref<Binding>& binding) { return binding->getModelEid() == bound.front()->getModelEid(); });
  for (const auto& binding : bound) {
    const int wanted = as<const PropertyBinding>(*binding).getPropertyIndex();
    if ((wanted == kEveryIndex || wanted == index) && (ofOneEntity || binding->getModelEid() == change.getSourceEid()))
      showBoundObject(*binding, index, change.value);
  }
}

// Notes the value before it is shown, so that showKnownValues can bring it back later, even if no
// control shows it now. Ports are not noted here; connections_ holds those.
void KCBindingCtlr::paramReported(int id, int index, ParamValue value, int ignoreTag) {
  if (value.tag == ParamValue::kFloat || value.tag == ParamValue::kInteger) knownValues_[{unsigned(id), index}] = value;
  updateParamId(id, index, value, ignoreTag);
}

// A value not yet reported reads as 0, which can't be told from a reported 0.
ParamValue KCBindingCtlr::knownValue(unsigned paramId, int index) const {
  const auto known = knownValues_.find({paramId, index});
  return known == knownValues_.end() ? ParamValue(0) : known->second;
}

// Shows a value on each control bound to that element or to every one, except the control under
// ignoreTag. Since bound tags start at 1, an ignoreTag of 0 leaves out none.
void KCBindingCtlr::updateParamId(int id, int index, ParamValue value, int ignoreTag) {
  const ParamMeta* meta = paramMetaForParamId(id);
  if (!meta) {
    // The bypass and custom parameters may come without a description and are passed over quietly.
    // For others it is logged, and nothing is shown.
    if (id != StandardModule::kBypass && !isCustomParam(unsigned(id)))
      error("ERR BindingCtlr: (mod: %s, self: %p)  no paramMeta for paramId: %d\n", moduleName_.c_str(),
            static_cast<void*>(this), id);
    return;
  }
  if (meta->type == kPortRefListParam) return updateConnection(unsigned(id), index, value);
  // The description decides the type, not the sender, so that showBoundValue calls the right
  // setter: a whole 1 for a float parameter is shown as 1.0.
  value = meta->type == kFloatParam ? ParamValue(value.asFloat()) : ParamValue(value.asInt());
  for (const auto& binding : bindingListForParamId(unsigned(id))) {
    if (binding->getType() != Binding::kParam || binding->getTag() == ignoreTag) continue;
    const int wanted = as<const ParamBinding>(binding.get())->getParamIndex();
    if (wanted == index || wanted == kEveryIndex) showBoundValue(*binding, index, value);
  }
}

// Connections ---------------------------------------------------------------------------------------------------------

const std::vector<PortRef>& KCBindingCtlr::connectionsOf(unsigned paramId) const {
  static const std::vector<PortRef> none;
  const auto found = connections_.find(paramId);
  return found == connections_.end() ? none : found->second;
}

// Keeps a copy of the parameter's list of ports, which the module reports one place at a time.
void KCBindingCtlr::updateConnection(unsigned paramId, int index, ParamValue value) {
  // Limits how far a reported index can make the list grow: 1000 is still taken, 1001 is dropped.
  constexpr int kMostConnections = 1000;
  const auto isShown = [](const Ref<Binding>& binding) { return binding->getType() == Binding::kPortRef; };
  // Lists that no port menu shows are not kept.
  if (std::ranges::none_of(bindingListForParamId(paramId), isShown) || index > kMostConnections) return;
  auto& refs = connections_[paramId];
  if (index < 0) {  // the list is another one; places that it no longer has are answered empty
    for (unsigned i = 0; i < refs.size(); ++i) getParam(paramId, i);
    return getPortRef(paramId);
  }
  // Places may arrive in any order. A first report for index 2 makes three places, of which 0 and
  // 1 stay empty until theirs come.
  if (size_t(index) >= refs.size()) refs.resize(size_t(index) + 1);
  const PortRef before = std::exchange(refs[size_t(index)], value.asPortRef());
  // The views are told only of a real change. A report that confirms what changeConnection has
  // already put there does nothing more.
  if (before != refs[size_t(index)]) connectionsChanged(paramId);
}

void KCBindingCtlr::getPortRef(unsigned paramId) {
  sendCommand(ParamChangeCommand::newParamChangeCmd(mm(), kGetPortRef, eid(), modelEid(), paramId, 0, 0, 0));
}

// A port menu can show one port, so it gets the first in the list with a negative moduleId.
// Without one it gets an empty port, which clears the choice.
void KCBindingCtlr::connectionsChanged(unsigned paramId) {
  for (const auto& binding : bindingListForParamId(paramId)) {
    const auto view = binding->getType() == Binding::kPortRef ? boundView(*binding) : nullptr;
    if (!view) continue;
    const auto& refs = connectionsOf(paramId);
    const auto outside = std::ranges::find_if(refs, [](PortRef ref) { return ref.moduleId < 0 && namesPort(ref); });
    view->setObjectValueIndexForTag(std::make_shared<KMPortRef>(outside == refs.end() ? PortRef() : *outside), 0,
                                    binding->getTag());
  }
}

void KCBindingCtlr::changeConnection(PortRefBinding& binding, unsigned selection, PortRef ref) {
  setDocEdited(true);
  // A new number for each connection, not the one of the gesture, so that cutting an old cable and
  // plugging in a new one are two steps.
  const int64_t undoRefNum = mainCtlr()->registerRefNum();
  const Ref<quarlo_base::Object> step = binding.paramValueChanged(selection, ref, refNum_, undoRefNum);
  // Null means that the binding made no change, so there is nothing to show or undo. Otherwise the
  // result is the name of the step.
  if (!step) return;
  // Shown at once, in the place that the module's own list will have it: the last empty one.
  auto& refs = connections_[binding.getParamId()];
  // Searches from the end. To add C to A, empty, B, empty gives A, empty, B, C; to remove A leaves
  // its place empty, so the others keep their index. With no empty place, an added port goes to
  // the end.
  const auto place = std::find_if(refs.rbegin(), refs.rend(), [&](PortRef there) {
    return selection == PortRefBinding::kRemove ? there == ref : !namesPort(there);
  });
  if (place != refs.rend())
    *place = selection == PortRefBinding::kRemove ? PortRef() : ref;
  else if (selection == PortRefBinding::kAdd)
    refs.push_back(ref);
  connectionsChanged(binding.getParamId());
  auto* again = quarlo_event::StandardCommand::newStandardCmd(mm(), eid(), modelEid(), quarlo_event::kProxyRedo);
  again->setUndoRefNum(undoRefNum);
  registerUndoableCommand({again}, getParamDescriptionPrefix() + " : " + textOf(step));
}

// What a port with room for one connection lets go is a step of its own, or undo would lose it.
void KCBindingCtlr::makeRoomFor(PortRefBinding& binding, PortRef ref) {
  // Cuts every named port but ref, and only where the description allows a single connection. The
  // loop walks a copy, because disconnectPort writes to the list itself.
  const ParamMeta* meta = paramMetaForParamId(int(binding.getParamId()));
  if (meta && meta->has(kPfSingleConnection))
    for (const PortRef old : std::vector(connectionsOf(binding.getParamId())))
      if (namesPort(old) && old != ref) disconnectPort(binding, old);
}

void KCBindingCtlr::connectPort(PortRefBinding& binding, PortRef ref) {
  if (std::ranges::count(connectionsOf(binding.getParamId()), ref)) return;  // undo would cut the cable
  // This comes first so that the new port finds the place just emptied: for a single connection, A
  // becomes empty and then B, instead of the list growing to two.
  makeRoomFor(binding, ref);
  changeConnection(binding, PortRefBinding::kAdd, ref);
}

void KCBindingCtlr::disconnectPort(PortRefBinding& binding, PortRef ref) {
  changeConnection(binding, PortRefBinding::kRemove, ref);
}

// Parameters ----------------------------------------------------------------------------------------------------------

// Long lists come in blocks. A description that comes again takes the place of the old one.
void KCBindingCtlr::addParamMetas(const ArrayList* list) {
  if (!list) return;
  for (const auto& item : *list) {
    auto* meta = dynamic_cast<ParamMeta*>(item.get());
    if (!meta) continue;
    // ownParamPlaces_ leads from the parameter to its place in ownParamMetas_, so a description
    // that comes again keeps its place and the order stays that of first arrival.
    const auto [place, isNew] = ownParamPlaces_.try_emplace(meta->paramId, ownParamMetas_.size());
    if (isNew) ownParamMetas_.emplace_back();
    // A clone, so that it doesn't depend on the list in the message.
    ownParamMetas_[place->second] = cloneOf(meta);
  }
  paramMetasChanged();
}

// Joins the descriptions of the module's type with its own, which win where both have one. If the
// type has 1, 2 and 3 and the module 2 and 9, the result is 1, 3, 2, 9.
std::vector<const ParamMeta*> KCBindingCtlr::paramMetas() const {
  std::vector<const ParamMeta*> all;
  if (const ModuleMeta* type = mainCtlr()->getModuleMeta(refString_))
    for (const auto& item : *type->paramMetaList)
      if (const auto* meta = as<const ParamMeta>(item.get()); !ownParamPlaces_.contains(meta->paramId))
        all.push_back(meta);
  for (const auto& meta : ownParamMetas_) all.push_back(meta.get());
  return all;
}

// Looks among the module's own descriptions first, then in those of its type; null if neither has
// it. One of its own may be replaced by the next addParamMetas, so the pointer shouldn't be kept.
const ParamMeta* KCBindingCtlr::paramMetaForParamId(int id) const {
  if (const auto own = ownParamPlaces_.find(unsigned(id)); own != ownParamPlaces_.end())
    return ownParamMetas_[own->second].get();
  const ModuleMeta* meta = mainCtlr()->getModuleMeta(refString_);
  return meta ? meta->getParamMetaForParamId(unsigned(id)) : nullptr;
}

// Leaves min and max untouched when there is no description or the parameter is a list of ports.
// setup() counts on that to notice a missing range.
void KCBindingCtlr::getMinMaxValuesForParamId(int id, int, float& min, float& max) {
  const ParamMeta* meta = paramMetaForParamId(id);
  if (!meta || meta->type == kPortRefListParam) return;
  min = meta->getMinValueAsFloat();
  max = meta->getMaxValueAsFloat();
}

bool KCBindingCtlr::isSequencedParam(int id) {
  using namespace quarlo_module;
  constexpr unsigned kNumDrumRows = 8;
  // Each pair is the first and last id of a run, both included; eight drum rows end at the first
  // id + 7. This relies on the order of the ids, so one added inside a run counts as sequenced
  // too.
  static constexpr std::pair<unsigned, unsigned> kRuns[] = {{kSeqStepValueID, kSeqStepSkipValueID},
                                                            {kSeqStepMuteID, kSeqStepSelectID},
                                                            {kMnAftertouchID, kNsMuteStepID},
                                                            {kPnPitchBitmap1ID, kPnPitchBitmap4ID},
                                                            {kDsStepValues1ID, kDsStepValues1ID + kNumDrumRows - 1}};
  return std::ranges::any_of(kRuns,
                             [id](const auto& run) { return unsigned(id) >= run.first && unsigned(id) <= run.second; });
}

// A sequenced parameter has 128 values whatever its description says. One that is neither
// sequenced nor described has 0.
int KCBindingCtlr::getNumIndexedValuesForParamId(int id) const {
  constexpr int kMaxSteps = 128;
  if (isSequencedParam(id)) return kMaxSteps;
  const ParamMeta* meta = paramMetaForParamId(id);
  return meta ? int(meta->numIndexedItems) : 0;
}
