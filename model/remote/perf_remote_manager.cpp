/*
 * Turns the events of the controller into edits of the sequencer in focus. Keys, knobs and
 * keyboard events come in through handleEvent and act on the current group and module of the base
 * class, so the focus decides what they reach. The focus moves by key, by a selection in the
 * windows, or when groups and modules come and go. The mode belongs to the module in focus: code
 * that leaves a module which still exists must switch the mode off first, because the mode is also
 * a parameter of that sequencer.
 */
#include "model/remote/perf_remote_manager.h"

#include <algorithm>
#include <utility>

#include "model/modules/sequencers/note_sequencer.h"
#include "model/modules/sequencers/param_ids.h"
#include "model/remote/perf_ctlr_spec.h"
#include "model/runtime/events/midi_event.h"
#include "platform/midi_bytes.h"

namespace quarlo_model {

using namespace quarlo_event;
using namespace quarlo_module;
using quarlo_base::Integer;
using PerfKey = PerfCtlrSpec::Key;

// Both casts give null for an event of another class, and each case tests the one it needs, so an
// event without the expected content is dropped.
void PerfRemoteManager::handleEvent(Event* event) {
  const auto* control = dynamic_cast<Control*>(event);
  const auto* message = dynamic_cast<StandardMessage*>(event);
  const auto* number = message ? dynamic_cast<Integer*>(message->getValue()) : nullptr;
  switch (event->getEventType()) {
    case kRmPerfKey:
      if (control) pressKey(int(control->secondWord), control->value.asInt() != 0);
      return;
    case kRmPerfStackKnob:
    case kRmPerfGlobalKnob:
      if (control) moveKnob(*control, event->getEventType() == kRmPerfStackKnob);
      return;
    case kRmPerfKeyboard:
      if (control) playKeyboard(*control);
      return;
    case kRmDisabled:
    case kRmFocusLost:
      // Losing the focus or the device ends what is held but leaves mode_ alone. That is why
      // kRmFocusTaken only has to report the mode again.
      letGo();
      return RemoteManager::handleEvent(event);
    case kRmFocusTaken:
      return notifyMode();
    case kRmPerfPrevStack:
    case kRmPerfNextStack:
      return nextOrPrevStack(event->getEventType() == kRmPerfNextStack ? 1 : -1);
    case kRmPerfStack:
      if (number) setStack(number->getIntValue());
      return;
    case kRmStackSelected:
      if (number && !isPlugin()) uiSetCurrentGroupIndex(number->getIntValue());
      return;
    default:
      RemoteManager::handleEvent(event);
  }
}

// Focus ---------------------------------------------------------------------------------------------------------------

void PerfRemoteManager::resetNavigation() {
  RemoteManager::resetNavigation();
  nextOrPrevStack(1);
}

void PerfRemoteManager::addGroup(Group* group) {
  RemoteManager::addGroup(group);
  nextOrPrevStack(1);
}

// A mode ends with its module, also one that is deleted or whose project is closed: the keyboard must not go on to
// record into whatever has the focus next.
void PerfRemoteManager::setCurrModule(StandardModule* module) {
  // letGo works on the current module, so it must run before the base class replaces it. Setting
  // the same module again keeps the mode.
  if (module != getCurrModule()) {
    letGo();
    // mode_ changes first because notifyMode sends it. The mode parameter of the old sequencer
    // isn't written here, since that module may be gone: callers that leave a living one use
    // setCurrentMode before they come here.
    if (std::exchange(mode_, PerfKey::kModeOff) != PerfKey::kModeOff) notifyMode();
  }
  RemoteManager::setCurrModule(module);
}

void PerfRemoteManager::handleGroupAdded(entityId) {
  // A new stack takes the focus only when no other has it.
  if (!getCurrGroup()) nextOrPrevStack(1);
}
void PerfRemoteManager::handleGroupRemoved(entityId) {
  // The mode goes off while its module is still the current one. Then the focus is emptied, so
  // that the search starts from index -1 and tries stack 0 first.
  if (mode_ != PerfKey::kModeOff) setCurrentMode(PerfKey::kModeOff, true);
  focusOn(nullptr, 0);
  nextOrPrevStack(1);
}
void PerfRemoteManager::handleModuleAdded(entityId) {
  // A stack can have the focus with nothing to play, as after setStack. Its new module is then
  // taken if the keyboard can play it.
  if (getCurrModule()) return;
  getCurrGroup() ? setCurrModule(playableModuleOf(getCurrGroup())) : nextOrPrevStack(1);
}

// The first module that a keyboard can control wins. A null group skips the loop and gives null
// too, so callers need no check of their own.
StandardModule* PerfRemoteManager::playableModuleOf(const Group* group) {
  for (unsigned i = 0; group && i < group->getNumModules(); ++i)
    if (StandardModule* module = group->getModule(i); module->isKeyboardControllable()) return module;
  return nullptr;
}

int PerfRemoteManager::currIndex() const {
  return getSession() && getCurrGroup() ? getSession()->indexForGroup(getCurrGroup()) : -1;
}

// Goes round the stacks until one has something to play. With four stacks and the focus on 2,
// forwards tries 3, 0 and 1, and backwards 1, 0 and 3. A plug-in stays in its own group and only
// looks for the module there.
void PerfRemoteManager::nextOrPrevStack(int direction) {
  if (isPlugin()) {
    if (StandardModule* module = playableModuleOf(getCurrGroup())) setCurrModule(module);
    return;
  }
  const int stacks = getSession() ? int(getSession()->getNumGroups()) : 0, from = currIndex();
  int index = from;
  for (int tried = 0; tried < stacks; ++tried) {
    // Without a focus the index is -1. Forwards that gives 0; backwards std::max makes it 0 first,
    // so that four stacks give 3, the last, where -1 would have given 2.
    index = direction > 0 ? (index + 1) % stacks : (std::max(index, 0) + stacks - 1) % stacks;
    // Round again without finding another: focus and mode stay as they were.
    if (index == from) return;
    Group* group = getSession()->getGroup(size_t(index));
    StandardModule* module = playableModuleOf(group);
    if (!module) continue;
    // This has to precede the change of focus, or the parameter would be reset in the new module
    // instead of the old one.
    if (mode_ != PerfKey::kModeOff) setCurrentMode(PerfKey::kModeOff, true);
    setCurrGroup(group, index);
    setCurrModule(module);
    return notifyGroupUI();
  }
}

void PerfRemoteManager::setStack(int place) {
  if (!getSession()) return;
  if (mode_ != PerfKey::kModeOff) setCurrentMode(PerfKey::kModeOff, true);
  // Places count from 0 behind the first stack, so place 0 is the group at index 1.
  const int index = place + 1;
  Group* group = getSession()->getGroup(size_t(index));
  if (!group) return;
  focusOn(group, index);
  if (isPlugin()) notifyDispatchCurrGroupIndex(index);
  group->remoteCtlrNavToStack();  // also to one that has nothing to play
}

void PerfRemoteManager::uiSetCurrentGroupIndex(int index) {
  if (!getSession()) return;
  // A negative index is caught before the cast to size_t, which would make a huge number of it.
  Group* group = index >= 0 ? getSession()->getGroup(size_t(index)) : nullptr;
  if (group && group == getCurrGroup()) return;  // the windows have followed the controller
  if (mode_ != PerfKey::kModeOff) setCurrentMode(PerfKey::kModeOff, true);
  if (!group) return warn("PerfRemoteManager.uiSetCurrentGroupIndex: %d NONE FOUND!\n", index);
  focusOn(group, index);
}

void PerfRemoteManager::focusOn(Group* group, int index) {
  setCurrGroup(group, index);
  setCurrModule(playableModuleOf(group));
}

// Without a module nothing changes, not even mode_. What is held is let go before the sequencer
// gets its new mode. A key press passes notify as false, as the choice came from the controller
// itself; changes that follow from the focus pass true.
void PerfRemoteManager::setCurrentMode(int mode, bool notify) {
  if (!getCurrModule()) return;
  letGo();
  mode_ = mode;
  getCurrModule()->setIntParamById(kSeqMidiInputModeID, mode - PerfKey::kModeOff);
  if (notify) notifyMode();
}

// The dispatch gets the key, such as 3 for step recording, and not the 2 that the sequencer's
// parameter holds.
void PerfRemoteManager::notifyMode() { notifyDispatch(kRmPerfMode, nullptr, Integer::newInteger(mm(), mode_)); }

// Keys ----------------------------------------------------------------------------------------------------------------

namespace {
void edit(Sequencer& sequencer, int key, bool pressed) {
  // Sets the parameter and takes it back at once, so it stands at 0 again for the next press.
  const auto pulse = [&](unsigned id) {
    sequencer.setIntParamById(id, 1);
    sequencer.setIntParamById(id, 0);
  };
  switch (key) {
    case PerfKey::kClear:
      return pulse(kSeqClearSeqID);
    case PerfKey::kErase:
      // Erase needs both edges of the key: the sub-mode goes on with the press and off with the
      // release.
      return sequencer.setPerfCtlrSubMode(pressed);
    case PerfKey::kMute:
      return sequencer.setIntParamById(kNsMainMuteID, sequencer.getIntParamById(kNsMainMuteID) == 0);
    case PerfKey::kInvert:
      return sequencer.setIntParamById(kSeqInvertID, 1);
    case PerfKey::kDouble:
      return pulse(kSeqDoubleSeqID);
    case PerfKey::kShiftLeft:
      return pulse(kSeqShiftLeftID);
    case PerfKey::kShiftRight:
      return pulse(kSeqShiftRightID);
    case PerfKey::kGenerate:
      return pulse(kSeqGenerateNowID);
    case PerfKey::kEvolveX:
      return pulse(kNsEvolveXID);
    case PerfKey::kEvolveY:
      return pulse(kNsEvolveYID);
    case PerfKey::kEvolveZ:
      return pulse(kNsEvolveZID);
  }
}
}  // namespace

void PerfRemoteManager::pressKey(int key, bool pressed) {
  auto* sequencer = dynamic_cast<Sequencer*>(getCurrModule());
  if (!sequencer) return;
  switch (key) {
    case PerfKey::kModeOff:
    case PerfKey::kModeRealtimeRec:
    case PerfKey::kModeStepRec:
    case PerfKey::kModeTranspose:
    case PerfKey::kModeThru:
      return setCurrentMode(key, false);
    case PerfKey::kPrevPreset:
    case PerfKey::kNextPreset:
      if (getCurrGroup()) stepPreset(*getCurrGroup(), key == PerfKey::kNextPreset ? 1 : -1);
      return;
    case PerfKey::kDupPreset:
      if (getCurrGroup()) getCurrGroup()->dupPresetAndNotify();
      return;
  }
  edit(*sequencer, key, pressed);
  sequencer->setSessionChanged();
}

// The keyboard --------------------------------------------------------------------------------------------------------

void PerfRemoteManager::playKeyboard(const Control& control) {
  auto* sequencer = dynamic_cast<Sequencer*>(getCurrModule());
  if (!sequencer) return;
  constexpr int kMostSemitones = 24;
  const unsigned type = control.firstWord;
  const bool note = type == kNoteOn || type == kNoteOff;
  // Puts the MIDI event together again from the words that sendRemoteMidiMessage of RemoteDispatch
  // packed: type, channel, number and value.
  MidiEvent* event =
      MidiEvent::newMidiEvent(mm(), type, control.secondWord, float(control.thirdWord), control.value.asFloat());
  // Both recording modes take notes only, while Thru passes on whatever comes. In kModeOff no case
  // matches and the event is dropped.
  switch (mode_) {
    case PerfKey::kModeRealtimeRec:
      if (note) sequencer->addRealtimeRecEvent(event);
      return;
    case PerfKey::kModeStepRec:
      if (note) sequencer->addPerfCtlrEvent(event);
      return;
    case PerfKey::kModeTranspose:
      // Releases are ignored, so the offset stays after the key is let go. Four semitones above
      // middle C give 4; three octaves above give 36, which is held to 24.
      if (!event->isNoteOnEquivalent()) return;
      sequencer->setIntParamById(kNsSemitoneOffsetID,
                                 std::clamp(int(control.thirdWord) - midi::kMiddleC, -kMostSemitones, kMostSemitones));
      return sequencer->setSessionChanged();
    case PerfKey::kModeThru:
      return sequencer->addPerfCtlrEvent(event);
  }
}

// What is held now may be let go in another mode, on another stack, or never: its device or the focus has gone.
void PerfRemoteManager::letGo() {
  if (auto* sequencer = dynamic_cast<Sequencer*>(getCurrModule())) sequencer->perfCtlrLetsGo();
}

// Knobs ---------------------------------------------------------------------------------------------------------------

void PerfRemoteManager::moveKnob(const Control& control, bool ofStack) {
  // Knobs reach their parameters as MIDI events on a channel of their own. The channel of a stack
  // knob includes the stack's id, so the same knob can be told apart from stack to stack.
  // Note-offs and other types are ignored.
  const Group* stack = getCurrGroup();
  const unsigned type = control.firstWord, number = control.thirdWord;
  if (!stack || (type != kNoteOn && type != kControlChange)) return;
  const unsigned place = stack->getSession() ? stack->getGroupId() : 1;  // a plug-in's has another id after each load
  const unsigned channel = ofStack ? kStackKnobChannels + place : kGlobalKnobChannel;
  const float value = control.value.asFloat();
  engine().domainHandleMidiLearnEvent(MidiEvent::newMidiEvent(mm(), type, channel, float(number), value));
}

}  // namespace quarlo_model
