/*
 * Carries out OSC messages that name a module or a stack and say what to set there. The dispatch
 * keeps only events that came in at its own port and queues them; the manager takes them singly or
 * as a list and sorts them by subtype. Modules are found by name through a map that lasts for one
 * pass and is dropped at the start of render. Messages with absent or wrongly typed arguments,
 * unknown names or numbers out of range have no effect.
 */
#include "model/remote/osc_ctlr_spec.h"

#include <algorithm>

#include "model/remote/remote_dispatch.h"
#include "model/remote/remote_manager.h"
#include "model/runtime/events/engine_ids.h"
#include "model/runtime/events/osc_event.h"

namespace quarlo_model {

using namespace quarlo_event;
using quarlo_base::EntityRef;
using quarlo_base::Float;
using quarlo_base::Integer;

class OscRemoteDispatch final : public Class<OscRemoteDispatch, RemoteDispatch> {
 public:
  static constexpr ClassInfo kClass{typeCode("osrd"), "OscRemoteDispatch", "OscRemoteDispatch"};

  void handleOscEvent(const IpPortAddr*, OscEvent* event) override {
    if (cameHere(*event)) queueOscEvent(event);
  }
};

// It follows no stack: names are looked up as they come.
class OscRemoteManager final : public Class<OscRemoteManager, RemoteManager> {
 public:
  static constexpr ClassInfo kClass{typeCode("osrm"), "OscRemoteManager", "OscRemoteManager"};
  void fields(Fields& f) override {
    RemoteManager::fields(f);
    f.own(found_);
  }

  void handleEvent(Event* event) override {
    const unsigned type = event->getEventType();
    // Both types may carry one event or a list of them. All else, also an event of these types
    // that is no StandardMessage, goes to the base class.
    auto* message = type == kOscInput || type == kRmOscEvents ? dynamic_cast<StandardMessage*>(event) : nullptr;
    if (!message) return RemoteManager::handleEvent(event);
    if (auto* one = dynamic_cast<OscEvent*>(message->getValue())) return handleOscEvent(one);
    const auto* list = dynamic_cast<ArrayList*>(message->getValue());
    // A value that is neither an event nor a list ends here quietly, and so does an entry in the
    // list of another class.
    for (size_t i = 0; list && i < list->size(); ++i)
      if (auto* one = list->get<OscEvent>(i)) handleOscEvent(one);
  }

  void render(RenderContext* context) override {
    // Names can change and modules come and go between passes, so no answer may outlive one, least
    // of all the answer that nobody has the name.
    found_ = nullptr;
    RemoteManager::render(context);
  }

  bool teaches(unsigned learnType) const override { return learnType == kOscLearnForParam; }

 protected:
  bool wantsModelNews() const override { return false; }

 private:
  void handleOscEvent(OscEvent* event) {
    switch (event->getSubType()) {
      case OscEvent::kNoControl:
        // Addresses that are not of the system's own form go on to the engine.
        return engine().handleOscEvent(event);
      case OscEvent::kSetParameter:
        return handleOscSetParam(*event);
      case OscEvent::kSelectPreset:
        return handleOscSetPreset(*event);
      default:
        return;
    }
  }

  template <class T>
  static T* argument(const OscEvent& event, unsigned index) {
    // The type must match exactly what is asked for: an Integer where a Float is expected gives
    // null, and the caller drops the message.
    return dynamic_cast<T*>(event.getArgument(index));
  }

  // In a large project this takes long, most of all for a name that nobody has: once a pass for each.
  StandardModule* findModule(const String* name) {
    if (!found_) found_ = HashMap::newHashMap(mm());
    if (const auto* found = found_->get<EntityRef>(name))
      return dynamic_cast<StandardModule*>(getDomain()->findEntity(found->getEntityId()));
    StandardModule* module = getSession()     ? getSession()->getModuleWithName(name)
                             : getCurrGroup() ? getCurrGroup()->getModuleWithName(name)
                                              : nullptr;
    // For a name that nobody has, the manager's own id is stored. It is no StandardModule, so the
    // cast above turns it into null and the search is not repeated. The key is a new string,
    // independent of the event's.
    found_->put(String::newFromCString(mm(), name->view()),
                EntityRef::newEntityRef(mm(), module ? module->getEntityId() : getEntityId()));
    return module;
  }

  void handleOscSetParam(const OscEvent& event) {
    const auto* name = argument<String>(event, 0);
    const auto *id = argument<Integer>(event, 1), *index = argument<Integer>(event, 2);
    const auto* number = argument<Float>(event, 3);
    if (!name || !id || !index || !number) return;
    StandardModule* module = findModule(name);
    const ParamMeta* meta =
        module ? module->getModuleMeta()->getParamMetaForParamId(unsigned(id->getIntValue())) : nullptr;
    // Only float and integer parameters pass, which relies on kIntParam being the last of these in
    // the order of types.
    if (!meta || meta->type > kIntParam) return;
    const unsigned item = unsigned(index->getIntValue());
    // A negative index becomes a huge unsigned number and fails here too. The 1 lets item 0
    // through for a parameter that has no items.
    if (item >= std::max({1u, meta->numIndexedItems, module->numParamItems(meta->paramId)})) return;
    // The order of arguments matters: with NaN every comparison is false, so std::max returns its
    // first argument and the parameter gets its minimum, never NaN.
    const float value =
        std::min(std::max(meta->getMinValueAsFloat(), number->getFloatValue()), meta->getMaxValueAsFloat());
    module->setParamById(
        meta->paramId, item,
        meta->type == kFloatParam ? ParamValue(value) : ParamValue(quarlo_primitive::clampToInt(value)),
        {.origin = Origin::kHand});
  }

  void handleOscSetPreset(const OscEvent& event) {
    const auto* name = argument<String>(event, 0);
    const auto* number = argument<Integer>(event, 1);  // from 1
    // Tested before 1 is subtracted below, where 0 would wrap round to the largest unsigned
    // number.
    if (!name || !number || number->getIntValue() < 1) return;
    Group* group = getSession() ? getSession()->getGroupWithName(name) : getCurrGroup();
    // Without a session the current group is taken whatever it is called, so the name has to be
    // compared here.
    if (!group || !group->name || !group->name->equals(name)) return;
    const unsigned preset = unsigned(number->getIntValue()) - 1;
    // The sender's 1 is preset 0. The preset that is already current is not queued again.
    if (preset >= group->getNumPresets() || preset == group->getCurrPresetNum()) return;
    group->queueNextPresetNum(preset);
    group->setSessionChanged();
  }

  Ref<HashMap> found_;  // in this pass, by the names that were asked for
};

RemoteDispatch* OscCtlrSpec::createRemoteDispatch(bool multipleManagers, const HashMap* inputs,
                                                  const HashMap* outputs) {
  return initialised(OscRemoteDispatch::make(mm()), this, multipleManagers, inputs, outputs);
}
RemoteManager* OscCtlrSpec::createRemoteManager(bool multipleManagers) {
  return initialised(OscRemoteManager::make(mm()), this, multipleManagers);
}

}  // namespace quarlo_model
