/*
 * Lets a mixing surface play on the outputs of the stacks, eight at a time, and on the main
 * outputs. The dispatch turns a key into a target, adds the bank to find the stack, and sends one
 * command with stack, parameter, element and value. The manager looks up the stack and carries the
 * command out on its output module, on the stack itself or on the main outputs. Bank and held solo
 * buttons are known to the dispatch alone, so the manager receives stack numbers that are already
 * complete.
 */
#include "model/remote/mixer_ctlr_spec.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "model/rack/module/grid_surface.h"
#include "model/rack/stack_io/group_out.h"
#include "model/remote/remote_dispatch.h"
#include "model/remote/remote_manager.h"
#include "model/runtime/events/engine_ids.h"
#include "platform/midi_bytes.h"

namespace quarlo_model {

using namespace quarlo_event;
using quarlo_base::Integer;
using quarlo_module::GroupOut;

namespace {
constexpr unsigned kStacksInBank = 8;                       // also where the device has controls for four
constexpr float kHighestPosition = midi::kHighestDataByte;  // of the main outputs' knobs

// The first five are the output module's own parameter ids, and set() hands them to it unchanged.
// The others only travel between dispatch and manager and must differ from these five and from
// each other.
enum MixerParam : unsigned {  // parameters of a stack's output, and numbers for all else that a control does
  kMute = GroupOut::kMute,
  kSolo = GroupOut::kSolo,
  kPan = GroupOut::kPan,
  kAuxLevel = GroupOut::kAuxLevel,
  kVolume = GroupOut::kVolume,
  kMainVolumeKnob = 695,
  kAltVolumeKnob = 751,
  kMainMuteButton = 752,
  kAltMuteButton = 753,
  kMainRecButton = 754,
  kAltRecButton = 755,
  kAudioRec = 756,
  kExitLoop = 758,
  kPrevPreset = 763,
  kNextPreset = 764,
};

// What a run of keys does. The place of a key within its run becomes the place of the stack within
// the bank.
struct Target {
  int key;  // the first of its run
  MixerParam param;
  unsigned element = 0;
  bool isPosition = false;  // of a fader or knob that stays where it is when the bank changes
};
constexpr Target kTargets[] = {
    {MixerCtlrSpec::kMainVolumeKey, kMainVolumeKnob},
    {MixerCtlrSpec::kAltVolumeKey, kAltVolumeKnob},
    {MixerCtlrSpec::kMainMuteKey, kMainMuteButton},
    {MixerCtlrSpec::kAltMuteKey, kAltMuteButton},
    {MixerCtlrSpec::kMainRecKey, kMainRecButton},
    {MixerCtlrSpec::kAltRecKey, kAltRecButton},
    {MixerCtlrSpec::kVolumeKey, kVolume, 0, true},
    {MixerCtlrSpec::kPanKey, kPan, 0, true},
    {MixerCtlrSpec::kMuteKey, kMute},
    {MixerCtlrSpec::kSoloKey, kSolo},
    {MixerCtlrSpec::kAux1Key, kAuxLevel, 0, true},
    {MixerCtlrSpec::kAux2Key, kAuxLevel, 1, true},
    {MixerCtlrSpec::kAudioRecKey, kAudioRec, 1},
    {MixerCtlrSpec::kExitLoopKey, kExitLoop, 1},
    {MixerCtlrSpec::kPrevPresetKey, kPrevPreset, 1},
    {MixerCtlrSpec::kNextPresetKey, kNextPreset, 1},
};
// The row leads from any key to the first of its run: 103 lies in the row from 100, which is the
// volume. A key without a row searches for 0, which no target has. kMidiRecKey and kSpareKey have
// rows but no target, so they end as null too.
const Target* targetFor(int key) {  // null: the control does nothing
  const ControlRow* row = rowFor(MixerCtlrSpec::kControls, key);
  const auto target = std::ranges::find(kTargets, row ? row->first : 0, &Target::key);
  return target == std::end(kTargets) ? nullptr : target;
}
}  // namespace

class MixerRemoteDispatch final : public Class<MixerRemoteDispatch, RemoteDispatch> {
 public:
  static constexpr ClassInfo kClass{typeCode("mxrd"), "MixerRemoteDispatch", "MixerRemoteDispatch"};

  void controlMoved(int key, const Event& event) override {
    // Bank keys are taken out first, as they have no target. Only the press counts, or one push
    // would act twice.
    if (key >= MixerCtlrSpec::kSetBank && key <= MixerCtlrSpec::kNextBank) {
      if (!isRelease(event)) bankPressed(key);
      return;
    }
    const Target* target = targetFor(key);
    if (!target) return;
    const float value = getControllerSpec()->valueForEvent(event, key);
    // A MIDI fader is ignored until pickUp_ calls it live for this bank. OSC values pass straight
    // through.
    if (target->isPosition && dynamic_cast<const MidiEvent*>(&event) && !pickUp_.isLive(key, bank_, value)) return;
    const int bank = target->key == MixerCtlrSpec::kSoloKey ? bankOfPress(key, isRelease(event)) : bank_;
    // The stack is counted over all banks: in bank 2 the key 103 is place 3, so 2 * 8 + 3 = 19.
    sendCommandToRemoteManager(getCurrManagerIndex(), RemoteParamCommand::newSetParamCmd(
                                                          mm(), kRmMixerParam, getEntityId(), {},
                                                          unsigned(bank) * kStacksInBank + unsigned(key - target->key),
                                                          target->param, target->element, value));
  }

 private:
  // A solo that lasts while its button is held ends on the stack where it began.
  int bankOfPress(int key, bool released) {
    // If solo is pressed in bank 0 at place 2 and let go in bank 1, the release still goes to
    // stack 2, not to 10. Taking the entry out keeps the map to buttons that are down; a release
    // without a press uses the current bank.
    if (!released) return heldIn_[key] = bank_;
    const auto held = heldIn_.extract(key);
    return held ? held.mapped() : bank_;
  }

  void bankPressed(int key) {
    if (key == MixerCtlrSpec::kPrevBank) {
      bank_ = std::max(bank_ - 1, 0);
    } else if (key == MixerCtlrSpec::kNextBank) {
      bank_ = std::min(bank_ + 1, MixerCtlrSpec::kBanks - 1);
    } else {
      // Keys 50 to 53 become banks 0 to 3.
      setMixerBank(key - MixerCtlrSpec::kSetBank);
    }
  }

  // The faders now stand for other stacks, whose volumes must not jump to where they are.
  void setMixerBank(int bank) {
    // This has to come before bank_ changes, since release is told the bank that is being left.
    // Choosing the same bank again releases nothing, but the message below is sent all the same.
    for (const Target& target : kTargets)
      if (target.isPosition && bank != bank_)
        pickUp_.release(target.key, target.key + MixerCtlrSpec::kChannels - 1, bank_);
    bank_ = bank;
    sendMessageToAllRemoteManagers(
        StandardMessage::newStandardMsg(mm(), kRmMixerBank, {}, {}, nullptr, Integer::newInteger(mm(), bank)));
  }

  int bank_ = 0;
  std::map<int, int> heldIn_;  // the bank of each press
};

class MixerRemoteManager final : public Class<MixerRemoteManager, RemoteManager> {
 public:
  static constexpr ClassInfo kClass{typeCode("mxrm"), "MixerRemoteManager", "MixerRemoteManager"};

  void handleEvent(Event* event) override {
    // The manager needs only the fact that a bank was chosen, to put the session in mixer mode. It
    // does not read the number, because later commands already contain the bank.
    if (event->getEventType() == kRmMixerBank) {
      if (getSession()) getSession()->setRemoteCtlrMode(int(GridMode::kMixer));
    } else if (const auto* command = dynamic_cast<RemoteParamCommand*>(event)) {
      // A command for a stack that does not exist is dropped.
      if (Group* stack = getGroup(command->firstWord, 1))  // the first has the clock
        set(*stack, MixerParam(command->secondWord), command->thirdWord, command->value.asFloat());
    } else {
      RemoteManager::handleEvent(event);
    }
  }

 protected:
  bool wantsModelNews() const override { return false; }

 private:
  // kOtherState flips what is there; any other value sets the state outright, on from 0.5. So -1
  // turns on to off, while 0.7 leaves it on.
  static bool stateFor(float value, bool current) {
    return value == MixerCtlrSpec::kOtherState ? !current : value >= 0.5f;
  }
  void toggle(Entity& entity, unsigned propertyId, float value) {
    // A property that is absent or no Integer counts as off, so the first flip switches it on.
    const auto* current = dynamic_cast<Integer*>(entity.getProperty(propertyId, 0, nullptr));
    const bool on = stateFor(value, current && current->getIntValue());
    entity.setProperty(propertyId, 0, Integer::newInteger(mm(), on), nullptr);
  }

  void set(Group& stack, MixerParam param, unsigned element, float value) {
    StandardModule* out = stack.getGroupOutModule();
    // Without an output module the command ends here, even one for the main outputs or a preset.
    if (!out) return;
    if (param == kPrevPreset || param == kNextPreset) {
      // kOtherState is -1, so the absolute value lets it count as a press like 1, while a release
      // with 0 steps nothing.
      if (std::abs(value) > 0.5f) stepPreset(stack, param == kNextPreset ? 1 : -1);
      return;
    }
    stack.setSessionChanged();
    // For the faders and knobs. The buttons below test the raw value, in which the -1 is still to
    // be seen.
    const float position = std::clamp(value, 0.f, 1.f);
    const bool otherState = value == MixerCtlrSpec::kOtherState;  // the main outputs' buttons know nothing else
    switch (param) {
      case kMainVolumeKnob:
        // The position becomes a whole MIDI step: 0.5 * 127 = 63.5 gives 63.
        return handleMixerMainVolumeKnob(std::trunc(position * kHighestPosition), false);
      case kAltVolumeKnob:
        return handleMixerAltVolumeKnob(std::trunc(position * kHighestPosition), false);
      case kMainMuteButton:
        return otherState ? toggleMixerMainMute() : void();
      case kAltMuteButton:
        return otherState ? toggleMixerAltMute() : void();
      case kMainRecButton:
        return otherState ? toggleMixerMainRecEnable() : void();
      case kAltRecButton:
        return otherState ? toggleMixerAltRecEnable() : void();
      case kVolume:
      case kPan:
      case kAuxLevel:
        // The position is spread over the parameter's own range: from -1 to 1, a position of 0.75
        // sets 0.5. Without a description of the parameter there is no range, and nothing is set.
        if (const ParamMeta* meta = out->getModuleMeta()->getParamMetaForParamId(param))
          out->setFloatParamById(param, element,
                                 std::lerp(meta->getMinValueAsFloat(), meta->getMaxValueAsFloat(), position));
        return;
      case kMute:
      case kSolo:
        return out->setIntParamById(param, element, stateFor(value, out->getIntParamById(param) != 0));
      case kAudioRec:
        return toggle(*out, kGroupAudioRecEnable, value);
      case kExitLoop:
        return toggle(stack, kGroupPlaylistExitLoop, value);
      default:
        return;
    }
  }
};

RemoteDispatch* MixerCtlrSpec::createRemoteDispatch(bool multipleManagers, const HashMap* inputs,
                                                    const HashMap* outputs) {
  return initialised(MixerRemoteDispatch::make(mm()), this, multipleManagers, inputs, outputs);
}
RemoteManager* MixerCtlrSpec::createRemoteManager(bool multipleManagers) {
  return initialised(MixerRemoteManager::make(mm()), this, multipleManagers);
}

}  // namespace quarlo_model
