/*
 * Lets pedals play a looping sampler. The dispatcher turns a device's message into a key and a
 * value and sends them to the manager in focus, which sets the matching parameter of its current
 * sampler. The key for the next module takes another way: the manager searches the session, makes
 * what it finds current and reports back, upon which the dispatcher moves its focus to that
 * manager. The manager also searches by itself while it has no sampler. Both halves rely on the
 * same table of pedals, one for toggling and the other for applying values.
 */
#include "model/remote/foot_ctlr_spec.h"

#include <algorithm>

#include "model/modules/samplers/live/multi_sampler.h"
#include "model/remote/remote_dispatch.h"
#include "model/remote/remote_manager.h"

namespace quarlo_model {

using namespace quarlo_event;
using quarlo_base::Float;
using quarlo_base::Integer;
using quarlo_module::MultiSampler;

namespace {

// Ties a key to the sampler's parameter and to the way its value is used. Keys that set no
// parameter have no row: kClear is dealt with in press(), kNextModule in controlMoved().
struct Pedal {
  enum Kind {
    kSwitch,   // each message turns it over, so that a momentary pedal records while it is held
    kTrigger,  // acts when it goes down
    kLevel,
  };
  VelmoraFootCtlrSpec::Key key;
  Kind kind;
  MultiSampler::Param param;
};
constexpr Pedal kPedals[] = {
    {VelmoraFootCtlrSpec::kNextBuffer, Pedal::kTrigger, MultiSampler::kNextBuffer},
    {VelmoraFootCtlrSpec::kRecord, Pedal::kSwitch, MultiSampler::kCurrBufferRec},
    {VelmoraFootCtlrSpec::kOverdub, Pedal::kSwitch, MultiSampler::kCurrBufferOverdub},
    {VelmoraFootCtlrSpec::kMultiply, Pedal::kSwitch, MultiSampler::kCurrBufferMultiply},
    {VelmoraFootCtlrSpec::kReplace, Pedal::kSwitch, MultiSampler::kCurrBufferReplace},
    {VelmoraFootCtlrSpec::kUndo, Pedal::kTrigger, MultiSampler::kCurrBufferUndo},
    {VelmoraFootCtlrSpec::kRedo, Pedal::kTrigger, MultiSampler::kCurrBufferRedo},
    {VelmoraFootCtlrSpec::kHalfSpeed, Pedal::kSwitch, MultiSampler::kCurrZoneHalfSpeed},
    {VelmoraFootCtlrSpec::kReverse, Pedal::kSwitch, MultiSampler::kCurrZoneReverse},
    {VelmoraFootCtlrSpec::kFeedback, Pedal::kLevel, MultiSampler::kCurrBufferFeedback},
    {VelmoraFootCtlrSpec::kInputLevel, Pedal::kLevel, MultiSampler::kCurrBufferInputLevel},
    {VelmoraFootCtlrSpec::kCutoff, Pedal::kLevel, MultiSampler::kCurrZoneCutoff},
};
const Pedal* pedalFor(int key) {  // null: it sets no parameter
  const auto pedal = std::ranges::find(kPedals, key, &Pedal::key);
  return pedal == std::end(kPedals) ? nullptr : pedal;
}

}  // namespace

// The set-up ----------------------------------------------------------------------------------------------------------

VelmoraFootCtlrSpec* VelmoraFootCtlrSpec::newCtlrSpec(MemoryManager* mm, unsigned eventType) {
  // For an event type other than control change or OSC, genDefaultMapping adds nothing and the
  // set-up starts without descriptions.
  VelmoraFootCtlrSpec* spec = make(mm);
  spec->defaultEventType_ = int(eventType);
  spec->genDefaultMapping(eventType);
  return spec;
}

void VelmoraFootCtlrSpec::fields(Fields& f) {
  ControllerSpec::fields(f);
  f.segment();
  f.s32(firstSetupValue_);
  f.s32(secondSetupValue_);
  f.s32(controlsOnPage_);
  f.s32(defaultEventType_);
}

// Called for presses only, as valueForEvent has already answered releases and control changes.
// Triggers and keys without a row give 1 and leave the toggles alone. The others alternate:
// program 5 sent twice gives 1, then 0. The state belongs to the number sent, not to the key, so
// two keys with the same number share it.
float VelmoraFootCtlrSpec::pressValue(const Event& event, int key) {
  const Pedal* pedal = pedalFor(key);
  if (!pedal || pedal->kind == Pedal::kTrigger) return 1;
  const auto number = unsigned(as<const MidiEvent>(event).getCcNum());
  return float(event.getEventType() == kProgramChange ? nextValueForProg(number) : nextValueForNoteOn(number));
}

// The device's half ---------------------------------------------------------------------------------------------------

class VfRemoteDispatch final : public Class<VfRemoteDispatch, RemoteDispatch> {
 public:
  static constexpr ClassInfo kClass{typeCode("vfrd"), "VfRemoteDispatch", "VfRemoteDispatch"};

  // Of several plug-ins, the pedals go to the one that has found a sampler last.
  void handleEvent(Event* event) override {
    // The source of the report is the manager that found a sampler.
    const auto* found = event->getEventType() == kRmNextSampler ? StandardMessage::cast(event) : nullptr;
    found ? moveFocusTo(indexOfRemoteManager(found->getSourceEid())) : RemoteDispatch::handleEvent(event);
  }

 protected:
  void controlMoved(int key, const Event& event) override {
    using enum VelmoraFootCtlrSpec::Key;
    // If the same message is also filed under keys from kRecord to kCutoff, the lowest of them
    // takes over. That raises key to at least kRecord, which ends the loop.
    for (int other = kRecord; key < kRecord && other <= kCutoff; ++other)  // what plays the loop goes first
      if (getControllerSpec()->metaMatch(other, event)) key = other;
    // The release is ignored, or one push of the pedal would move on by two samplers.
    if (key == kNextModule) return isRelease(event) ? void() : findNextMSampModule();
    const float value = getControllerSpec()->valueForEvent(event, key);
    // The key goes as an Integer and the value as a Float; handleRemoteCommand drops a message
    // with other types.
    sendMessageToRemoteManager(getCurrManagerIndex(), kRmFootKey, Integer::newInteger(mm(), key),
                               Float::newFloat(mm(), value));
  }

 private:
  void findNextMSampModule() {
    if (isPlugin() && !refForCurrManager()) return error("VfRemoteDispatch.findNextMSampModule, NO CURR MGR REF!!\n");
    sendMessageToCurrManager(kRmNextSampler);
  }
};

// The model's half ----------------------------------------------------------------------------------------------------

// Whenever it has no sampler and one may have come, it looks for it by itself: the device may be away just then.
class VfRemoteManager final : public Class<VfRemoteManager, RemoteManager> {
 public:
  static constexpr ClassInfo kClass{typeCode("vfrm"), "VfRemoteManager", "VfRemoteManager"};

  void handleEvent(Event* event) override {
    switch (event->getEventType()) {
      case kRmFootKey:
        return handleRemoteCommand(StandardMessage::cast(event));
      case kRmNextSampler:
        return findAndSetNextMSampModule();
      case kRmStackActive:  // the feet stay on their loop while the hands are elsewhere
        return;
      case kRmRegistered: {
        // Has to be read before the base class handles the registration. A sampler found while no
        // dispatcher was known had nobody to hear of it, so it is reported now.
        const bool wasUnheard = !getRemoteDispatchEid();
        RemoteManager::handleEvent(event);
        if (wasUnheard && getCurrModule()) reportSampler();
        return;
      }
      default:
        RemoteManager::handleEvent(event);
    }
  }
  void addGroup(Group* group) override {
    // The base class takes in the group first, so that the search can find it.
    RemoteManager::addGroup(group);
    findSamplerIfNeeded();
  }
  // A sampler in focus stays there; a reset only fills an empty place.
  void resetNavigation() override { findSamplerIfNeeded(); }
  bool isFootCtlr() const override { return true; }

 protected:
  void handleGroupAdded(entityId) override { findSamplerIfNeeded(); }
  void handleGroupRemoved(entityId) override { findSamplerIfNeeded(); }
  void handleModuleAdded(entityId) override { findSamplerIfNeeded(); }
  void handleModuleRemoved(entityId) override { findSamplerIfNeeded(); }

 private:
  void handleRemoteCommand(const StandardMessage* message) {
    const auto* key = message ? dynamic_cast<Integer*>(message->getArg()) : nullptr;
    const auto* value = message ? dynamic_cast<Float*>(message->getValue()) : nullptr;
    auto* sampler = as<MultiSampler>(getCurrModule());
    if (!sampler || !key || !value) return;
    // The clamp holds the value to 0 to 1, the range that the switch and level cases below expect.
    press(*sampler, key->getIntValue(), std::clamp(value->getFloatValue(), 0.f, 1.f));
    sampler->setSessionChanged();
  }

  static void press(MultiSampler& sampler, int key, float value) {
    if (key == VelmoraFootCtlrSpec::kClear) return sampler.clearLoopForCurrBuffer();
    const Pedal* pedal = pedalFor(key);
    if (!pedal) return;
    switch (pedal->kind) {
      case Pedal::kSwitch:
        // The cast cuts off the fraction: 0.99 is still 0, and only a full 1 switches on.
        return sampler.setIntParamById(pedal->param, int(value));
      case Pedal::kTrigger:
        // A value of 0, as a release sends, leaves the parameter untouched.
        return value > 0 ? sampler.setIntParamById(pedal->param, 1) : void();
      case Pedal::kLevel:
        // The position from 0 to 1 is stretched to the parameter's own range.
        return sampler.setFloatParamById(pedal->param, sampler.scale0to1ValueToParam(value, pedal->param, 0));
    }
  }

  void findSamplerIfNeeded() {
    if (!getCurrModule()) findAndSetNextMSampModule();
  }

  // When nothing is found, the focus stays as it was and no report goes out. When the search comes
  // round to the same sampler, it is reported all the same.
  void findAndSetNextMSampModule() {
    const std::optional<Found> next = findNextMSampModuleInSession();
    if (!next) return;
    setCurrGroup(next->stack, next->stackIndex);
    setCurrModule(next->sampler);
    reportSampler();
  }

  // Right round: the stack in focus comes twice, first behind the sampler in focus and last from its top. A plug-in has
  // that stack alone.
  struct Found {
    Group* stack;
    int stackIndex;
    StandardModule* sampler;
  };
  std::optional<Found> findNextMSampModuleInSession() const {
    Session* session = getSession();
    // Without a session the current stack is the only one to search, and without that there is
    // none.
    const size_t stacks = session ? session->getNumGroups() : getCurrGroup() ? 1 : 0;
    // A current stack that the session doesn't know has a negative index, so the search starts at
    // the first one.
    const auto first = size_t(session && getCurrGroup() ? std::max(session->indexForGroup(getCurrGroup()), 0) : 0);
    // Runs one step more than there are stacks: with 3 stacks and the focus in stack 1 it visits
    // 1, 2, 0 and 1 again. The test of stacks also keeps the modulo below from dividing by zero.
    for (size_t step = 0; stacks && step <= stacks; ++step) {
      const size_t index = (first + step) % stacks;
      Group* stack = session ? session->getGroup(index) : getCurrGroup();
      if (StandardModule* sampler = findNextMSampModuleInGroup(*stack, step == 0 ? getCurrModule() : nullptr))
        return Found{stack, int(index), sampler};
    }
    return {};
  }

  // By type code: a kit is a sampler too, but records nothing.
  static StandardModule* findNextMSampModuleInGroup(const Group& stack, const StandardModule* behind) {
    // Skips up to and including `behind`, then returns the first sampler. With samplers A and C
    // around another module B, A leads to C, and C leads to null, so the caller goes on to the
    // next stack. The match is tested before `behind` is cleared, or the module in focus would
    // find itself.
    for (size_t i = 0; i < stack.getNumModules(); ++i) {
      StandardModule* module = stack.getModule(i);
      if (!behind && module->getTypeCode() == MultiSampler::kClass.typeCode) return module;
      if (module == behind) behind = nullptr;
    }
    return nullptr;
  }

  // One event type serves both ways: from the dispatcher it asks for the next sampler, from here
  // it says that one is in focus.
  void reportSampler() { notifyDispatch(kRmNextSampler); }
};

RemoteDispatch* VelmoraFootCtlrSpec::createRemoteDispatch(bool multipleManagers, const HashMap* inputs,
                                                          const HashMap* outputs) {
  return initialised(VfRemoteDispatch::make(mm()), this, multipleManagers, inputs, outputs);
}
RemoteManager* VelmoraFootCtlrSpec::createRemoteManager(bool multipleManagers) {
  return initialised(VfRemoteManager::make(mm()), this, multipleManagers);
}

}  // namespace quarlo_model
