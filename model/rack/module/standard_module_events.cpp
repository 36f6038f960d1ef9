// Commands that a module answers, and the news that it sends.
#include <algorithm>
#include <atomic>

#include "model/rack/module/module_stack.h"
#include "model/rack/module/standard_module.h"
#include "model/runtime/base/domain.h"
#include "model/runtime/events/file_message.h"
#include "model/runtime/events/midi_event.h"
#include "model/runtime/events/model_edit.h"
#include "model/runtime/events/osc_event.h"
#include "model/runtime/events/param_change.h"
#include "model/runtime/events/property.h"

namespace quarlo_model {

namespace {
constexpr unsigned kPrintConnections = 1707;  // to the log, for whoever looks for a fault
// Counted in changes, not in values: a full message holds 4 * 1000 = 4000 values.
constexpr size_t kMaxChangesInMessage = 1000;
constexpr size_t kValuesInChange = 4;  // parameter, index, value, reference number
}  // namespace

// Does nothing while the module has no domain, so it has to be called once it belongs to one.
void StandardModule::subscribeToEngineEvents(std::initializer_list<unsigned> types) {
  if (Domain* domain = getDomain())
    for (unsigned type : types) domain->subscribeToEvent(getEntityId(), domain->getEntityId(), type);
}

// The switch deals with event types that need a particular method. What it doesn't list falls
// through to the two casts at the end, which sort parameter commands from property commands by
// class; any other event is ignored.
void StandardModule::handleEvent(Event* event) {
  switch (event->getEventType()) {
    case kNoteOn:
      return handleMidiNoteEvent(as<MidiEvent>(event));
    case kControlChange:
      return handleMidiCcEvent(as<MidiEvent>(event));
    case kOscEvent:
      return handleOscEvent(as<OscEvent>(event));
    case kFileWasLoaded:
      // Runs before the message is passed on, so handleFileMessage meets a module that has already
      // done its work after loading. It runs even if the event turns out not to be a FileMessage.
      fileWasLoaded();
      [[fallthrough]];
    case kFileWillBeSaved:
    case kFileWasSaved:
      if (auto* message = dynamic_cast<FileMessage*>(event)) handleFileMessage(*message);
      return;
    case kLoadModuleSettings:
      if (auto* command = ModelEditCommand::cast(event))
        changeInStep(command->getUndoRefNum(),
                     [&] { loadModuleSettings(dynamic_cast<StandardModule*>(command->getEntity())); });
      return;
    case kDeleteRtaTrack:
    case kToggleRtaTrack: {
      auto* message = StandardMessage::cast(event);
      auto* id = message ? dynamic_cast<Integer*>(message->getArg()) : nullptr;
      auto* index = message ? dynamic_cast<Integer*>(message->getValue()) : nullptr;
      // The argument names the parameter and the value its item. Both must be Integers, or the
      // command is dropped.
      if (!id || !index) return;
      return event->getEventType() == kDeleteRtaTrack
                 ? deleteRtaParamTrack(unsigned(id->getIntValue()), unsigned(index->getIntValue()))
                 : toggleRtaPlaybackForTrack(unsigned(id->getIntValue()), unsigned(index->getIntValue()));
    }
    case kToggleAllRtaTracks:
      return toggleRtaPlaybackForAllTracks();
    case kCopyAllParamsToAllPresets:
      return copyAllParamValuesToAllPresets(false);
    case kCopyAllWithRoutings:
      return copyAllParamValuesToAllPresets(true);
    case kCopyRoutingsToAllPresets:
      return copyAllRoutingsToAllPresets();
    case kSetAllParamsToDefault:
      return setAllParamsToDefault();
    case kPrintConnections:
      return printConnections();
    case kProxyEdit:
      if (auto* proxy = dynamic_cast<StandardCommand*>(event))
        if (const Ref<Event> edit = dynamic_cast<Event*>(proxy->getValue()))
          obeyInStep(proxy->getUndoRefNum(), [&] { handleEvent(edit); });
      return;
    case kProxyUndo:
    case kProxyRedo:
      return handleProxyCommand(as<Command>(event));
  }
  if (auto* command = dynamic_cast<ParamChangeCommand*>(event)) return handleParamCommand(command);
  if (auto* command = dynamic_cast<PropertyCommand*>(event)) return handlePropertyCommand(command);
}

void StandardModule::handleParamCommand(ParamChangeCommand* command) {
  const unsigned id = command->paramId, index = command->index;
  // Replies go back to the sender of the command. The item is passed separately because
  // kGetPortRef sends one reply per reference, each with its own index.
  const auto answer = [&](unsigned i, ParamValue value) {
    if (Domain* domain = getDomain())
      domain->sendMessage(ParamChangedMessage::newMsg(mm(), getEntityId(), command->getSourceEid(), id, i, value));
  };
  switch (command->getEventType()) {
    case kGetParam:
      return answer(index, getParamById(id, index));
    case kSetParam: {
      const int preset = command->getPresetNum();
      // A negative preset number means the current one. With preset 2 current, -1 and 2 take the
      // path below, with its undo step, while 5 is written straight into preset 5. A static module
      // takes the path below whatever the number.
      if (preset >= 0 && unsigned(preset) != currPresetNum_ && !moduleIsStatic())
        return setParamByIdForPreset(id, index, unsigned(preset), command->value);
      return changeInStep(command->getUndoRefNum(), [&] {
        setParamById(id, index, command->value, {.origin = Origin::kHand, .refNum = command->getRefNum()});
      });
    }
    case kSetDefaultValue:
      return changeInStep(command->getUndoRefNum(), [&] { setDefaultValueForParam(id, index); });
    case kCopyParamToAllPresets:
      return copyParamValueToAllPreset(id, index);
    case kGetPortRef:
      // A parameter without a list, or with an empty one, gets no reply at all.
      if (const ParamValueArray* refs = getPortRefList(id))
        for (unsigned i = 0; i < refs->size(); ++i) answer(i, refs->get(i));
      return;
    case kAddPortRef:
    case kRemovePortRef:
    case kClearPortRef: {
      updateAutoRoutedFlagOnParamChange(id);
      const PortRef ref = command->value.asPortRef();
      if (command->getEventType() == kAddPortRef) addPortRefParam(id, ref);
      // A reference to module 0 removes nothing, though the connections are still updated and the
      // command is kept.
      if (command->getEventType() == kRemovePortRef && ref.moduleId != 0) removePortRefParam(id, ref);
      if (command->getEventType() == kClearPortRef) clearPortRefList(id);
      updateConnections(id);
      // Adding and removing are kept as commands, so that handleProxyCommand can run them or their
      // undo later. Clearing is not kept here.
      if (command->getEventType() != kClearPortRef) addUndoableCommand(command->getUndoRefNum(), command);
      return;
    }
  }
}

void StandardModule::handlePropertyCommand(PropertyCommand* command) {
  Domain* domain = getDomain();
  const int index = command->getIndex();
  // Learn and unlearn commands carry the parameter id in propertyId and the item in the argument;
  // without an argument it is item 0.
  const auto itemIndex = [&] {  // of the parameter that a learn command names
    return unsigned(integerOr(command->getArg(), 0));
  };
  switch (command->getEventType()) {
    case kGetProperty: {
      Object* value = getProperty(command->propertyId, index, command->getArg());
      // A property without a value gets no reply, so the sender can't count on one.
      if (!value || !domain) return;
      auto* answer = PropertyChangedMessage::newMsg(mm(), getEntityId(), command->getSourceEid(), command->propertyId,
                                                    command->getArg(), value);
      answer->setIndex(index);
      return domain->sendMessage(answer);
    }
    case kSetProperty:
      setProperty(command->propertyId, index, command->getValue(), command->getArg());
      // Subscribers hear of the change whatever setProperty made of it. A negative index, which
      // setProperty receives as it is, is announced as 0.
      if (domain)
        domain->notifyPropertyChanged(getEntityId(), command->propertyId, command->getArg(), command->getValue(),
                                      std::max(0, index));
      return;
    case kMidiLearnForParam:
    case kOscLearnForParam:
    case kMidiUnlearnForParam:
    case kOscUnlearnForParam:
      // The handler sees the command before an unlearn below changes the detail. Learning depends
      // on it: without a handler the two learn commands have no effect here, while the unlearn
      // commands still do their work.
      if (engineContext_ && engineContext_->learnHandler) engineContext_->learnHandler(command);
      if (command->getEventType() == kMidiUnlearnForParam) unlearnMidiAssignForParam(command->propertyId, itemIndex());
      if (command->getEventType() == kOscUnlearnForParam) unlearnOscAssignForParam(command->propertyId, itemIndex());
      return;
  }
}

// Runs the undo, or once more the command itself, that was kept under the number.
void StandardModule::handleProxyCommand(Command* proxy) {
  // If putBack answers true, the number has been dealt with and no kept command is run.
  if (putBack(proxy->getUndoRefNum())) return;
  // The Ref keeps the original alive while the undo runs. handleParamCommand keeps the port
  // reference commands that it handles, and an undo among them could push the original out.
  const Ref<Command> original = undoableCommandForRefNum(proxy->getUndoRefNum());
  if (!original)
    return error("StandardModule.handleProxyCommand NO ORIGINAL, ref: %ld\n", long(proxy->getUndoRefNum()));
  // Undo runs the counterpart of the command, redo the command itself. A command without a
  // counterpart is passed over silently.
  const Ref<Command> command = proxy->getEventType() == kProxyUndo ? original->getUndoCommand() : original.get();
  if (!command) return;
  handleEvent(command);
  addUndoableCommand(proxy->getUndoRefNum(), original);  // the undo may have taken its place
  // The handled command need not have reported the new values, so the items of the parameter are
  // reported again.
  if (auto* change = dynamic_cast<ParamChangeCommand*>(command.get())) setIndexedParamChanged(change->paramId);
}

void StandardModule::setIndexedParamChanged(unsigned id, unsigned count) {
  const unsigned items = currPreset_->getNumItems(id);
  // A parameter whose array exists but is empty is in order and simply reports nothing; the error
  // is for one that has no array in the current preset.
  if (!items && !currPreset_->getParamValueArrayById(id))
    return error("StdMod.setIndexedParamChanged, mod: %s paramId: %u no pva for paramId\n", nameText(), id);
  for (unsigned i = 0; i < std::min(count, items); ++i) setParamChanged(id, int(i), getParamById(id, i), 0);
}

void StandardModule::setAllParamsChanged() {
  for (const ParamMeta* meta : getModuleMeta()->paramMetas()) {
    // Parameters that are kept out of presets are skipped too, unlike in
    // olh_getAllParamsChangedMsg, which leaves out just the quiet ones.
    if (meta->flags & (kPfQuiet | kPfNoPreset)) continue;
    if (meta->isIndexed()) {
      setIndexedParamChanged(meta->paramId);
    } else {
      setParamChanged(meta->paramId, 0, getParamById(meta->paramId), 0);
    }
  }
}

void StandardModule::notifyChangedParams() {
  // Cleared before the work begins, so a change that raises the flag during it is still seen by
  // the next call.
  std::atomic_ref(presetChanged_).store(false, std::memory_order_relaxed);
  Domain* domain = getDomain();
  // Without a subscriber the changes are kept, not dropped: changedParams_ is cleared at the very
  // end only. Remotes and controllers wait as well, since their updates come after this test.
  if (changedParams_.isEmpty() || !domain ||
      !domain->numSubscribersForPropertyChange(getEntityId(), kPropChangedParams))
    return;
  updateRemotesForChangedParams();
  if (engineContext_) reflectChangedParams();
  ParamValueArray* batch = nullptr;
  for (const auto& change : changedParams_) {
    if (!batch)
      batch = ParamValueArray::newArray(mm(), kValuesInChange * std::min(changedParams_.size(), kMaxChangesInMessage));
    olh_setParamChanged(batch, change.paramId, change.index, change.value, change.refNum);
    // A full batch is sent at once: 2500 changes go out as 1000, 1000 and 500. The exchange
    // empties the pointer, so the next change starts a new array and the one already sent is not
    // written to again. After exactly 1000 changes nothing is left over, and no empty message
    // follows.
    if (batch->size() < kValuesInChange * kMaxChangesInMessage) continue;
    notifyProperty(kPropChangedParams, std::exchange(batch, nullptr));
  }
  if (batch) notifyProperty(kPropChangedParams, batch);
  changedParams_.clear();
}

// Controllers and OSC peers that move a parameter learn its new value.
void StandardModule::reflectChangedParams() {
  // The caller must have checked engineContext_, which is used here without a test.
  for (const auto& change : changedParams_) {
    // A negative index would turn into a huge one in the cast below and be logged as illegal.
    // Looking in the map first passes quickly over parameters that have no detail.
    if (change.index < 0 || !paramDetailMap_->get(int(change.paramId))) continue;
    const ParamDetail* detail = getParamDetailById(change.paramId, unsigned(change.index), false);
    if (!detail) continue;
    const float value = getCCValueForParamValue(change.paramId, change.index, change.value);
    // Controllers are answered only while reflectLearnedParams is on, and a note assignment is not
    // answered. An OSC address, below, doesn't depend on that switch.
    if (detail->midiAssnType == kControllerAssignment && engineContext_->reflectLearnedParams) {
      engineContext_->addMidiReflectionEvent(
          MidiEvent::newCcEvent(mm(), unsigned(detail->midiAssnChannel), unsigned(detail->midiAssnNum), value));
    }
    if (detail->oscAssignAddr) {
      OscEvent* event = OscEvent::newOscEvent(mm(), cloneOf(detail->oscAssignAddr), value);
      event->setPortNum(detail->oscPortNum);
      engineContext_->addOscReflectionEvent(event);
    }
  }
}

// Messages that the dispatcher builds for a window while the engine holds the model still: read, don't retain.

void StandardModule::olh_setParamChanged(ParamValueArray* batch, unsigned id, int index, ParamValue value,
                                         int64_t refNum) {
  // The four values stand in the order that kValuesInChange names. notifyChangedParams finds the
  // end of a full message by the size of the array, so a fifth value here would need that constant
  // raised as well.
  batch->add(int(id));
  batch->add(index);
  batch->add(value);
  batch->add(int(refNum));
}

void StandardModule::olh_setIndexedParamChanged(ParamValueArray* batch, unsigned id) {
  // A parameter without items in the current preset adds nothing, and unlike
  // setIndexedParamChanged this logs no error.
  for (unsigned i = 0; i < currPreset_->getNumItems(id); ++i)
    olh_setParamChanged(batch, id, int(i), getParamById(id, i));
}

PropertyChangedMessage* StandardModule::olh_getAllParamsChangedMsg(Domain* domain) {
  // The array and the message come from the memory manager of the domain passed in, not from the
  // module's own. The size allows one change per parameter and is just a start: an indexed one
  // with 16 items takes 64 values by itself.
  ParamValueArray* all = ParamValueArray::newArray(domain->getMemoryManager(),
                                                   kValuesInChange * getModuleMeta()->getParamMetaList()->size());
  for (const ParamMeta* meta : getModuleMeta()->paramMetas()) {
    if (meta->has(kPfQuiet)) continue;
    if (meta->isIndexed()) {
      olh_setIndexedParamChanged(all, meta->paramId);
    } else {
      olh_setParamChanged(all, meta->paramId, 0, getParamById(meta->paramId));
    }
  }
  olh_gatherOtherChangedParams(domain, all);
  // The module stands as both source and target. A caller that means the message for one window
  // sets the target afterwards, as olh_addAllPropertiesForUi does.
  return PropertyChangedMessage::newMsg(domain->getMemoryManager(), getEntityId(), getEntityId(), kPropChangedParams,
                                        nullptr, all);
}

void StandardModule::olh_addAllPropertiesForUi(Domain* domain, entityId ui, ArrayList* messages) {
  const auto add = [&](unsigned propertyId, Object* value) {
    messages->add(olh_makePropertyChangedMsg(domain, ui, propertyId, nullptr, value));
  };
  // Name and comment are sent only if they are set, and as clones, so the message doesn't share
  // them with the module.
  if (name) add(kPropName, name->clone());
  if (comment) add(kPropComment, comment->clone());
  add(kPropAutoEvolveEnabled, Integer::newInteger(domain->getMemoryManager(), int(autoEvolveEnabled_)));
  PropertyChangedMessage* params = olh_getAllParamsChangedMsg(domain);
  params->setTargetEid(ui);
  messages->add(params);
}

void StandardModule::olh_buildAllUiUpdateMessages(Domain* domain, entityId ui, ArrayList* messages) {
  MemoryManager* mm = domain->getMemoryManager();
  // For a module in a stack, the message that it was added comes first in the list, ahead of the
  // properties and values that refer to it. Without a stack just the latter are sent.
  if (const ModuleStack* stack = getGroup()) {
    const ModuleMeta* meta = getModuleMeta();
    // Entries are told apart by position. Six are put in for each module and the two for routing
    // come last, so the first six keep their places when those are absent; eight is the most there
    // can be.
    ArrayList* details = ArrayList::newArray(mm, 8);
    details->add(cloneOf(meta->interfaceBuilderFilename));
    details->add(cloneOf(meta->controllerClassName));
    details->add(cloneOf(meta->refString));
    details->add(Integer::newInteger(mm, stack->getIndexForModule(this)));
    details->add(Integer::newInteger(mm, int(minimized_)));
    details->add(meta->portMetaList->clone());
    if (meta->routingCtlrClassName) details->add(cloneOf(meta->routingCtlrClassName));
    if (meta->routingIBFilename) details->add(cloneOf(meta->routingIBFilename));
    auto* message = ModelEditedMessage::newMsg(mm, kModuleAdded, 0, stack->getEntityId(), ui, getEntityId(),
                                               cloneOf(name), details);
    message->setItemTitle(cloneOf(meta->moduleTitle));
    messages->add(message);
  }
  olh_addAllPropertiesForUi(domain, ui, messages);
}

}  // namespace quarlo_model
