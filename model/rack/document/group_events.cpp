// What a stack answers.
#include "model/rack/document/group.h"
#include "model/rack/document/session.h"
#include "model/rack/document/track_edit_events.h"
#include "model/rack/module/module_meta.h"
#include "model/rack/stack_io/group_out.h"
#include "model/rack/stack_io/placeholder.h"
#include "model/runtime/base/domain.h"
#include "model/runtime/events/clock_message.h"
#include "model/runtime/events/file_message.h"
#include "model/runtime/events/midi_event.h"
#include "model/runtime/events/model_edit.h"
#include "model/runtime/events/offline_command.h"
#include "model/runtime/events/preset.h"
#include "model/runtime/events/property.h"
#include "model/runtime/events/record_command.h"

namespace quarlo_model {

using namespace quarlo_event;
using quarlo_module::Placeholder;

// Leads each event to its handler and leaves unknown types to ModuleStack. Preset, model edit and
// clip commands are cast first, and one of another class is dropped.
void Group::handleEvent(Event* event) {
  switch (event->getEventType()) {
    case kClockNewBeat:
      if (auto* message = ClockMessage::cast(event)) timing_.beatBegan(message->getCvOffset());
      return;
    case kClockNewBar:
      return timing_.barBegan();
    case kClockStart:
    case kClockStop:
    case kClockReset:
    case kClockLocate:
    case kTransportRecordStarted:
    case kTransportRecordEnded:
      return handleClockEvent(event);
    case kTimelineNoPreset:
    case kTimelineSetPreset:
    case kTimelineSamePreset:
      return handleTimelineCommand(as<StandardCommand>(event));
    case kStackAdded:  // the project's modules look for their targets anew
      if (auto* message = StandardMessage::cast(event); message && getDomain()) getDomain()->notify(message);
      return;
    case kTracksStopped:
      // The timeline goes back to its start, and a cue that still waits is dropped so that it
      // cannot take effect after the stop. A mute that the timeline had set is lifted.
      presetTimeline_->reset();
      pending_.cue = {};
      return setTimelineMute(false);
    case kNoteOn:
    case kControlChange:
    case kProgramChange:
      if (auto* midiEvent = dynamic_cast<MidiEvent*>(event)) handleMidiEvent(midiEvent);
      return;
    case kKeyPressed: {
      auto* message = StandardMessage::cast(event);
      if (auto* key = message ? dynamic_cast<Integer*>(message->getValue()) : nullptr)
        handleKeyEvent(key->getIntValue());
      return;
    }
    case kMidiLearnForPreset: {  // of a preset that there isn't: no more
      // The command's propertyId holds a preset number here, not a property.
      auto* command = PropertyCommand::cast(event);
      return setMidiLearnCmd(command && getPresetDetail(command->propertyId) ? command : nullptr);
    }
    case kPropertyChanged: {  // of the session
      // Solo is the only session property that is passed on, and only to the output.
      auto* message = PropertyChangedMessage::cast(event);
      if (message && message->propertyId == kGroupSoloState && groupOut_)
        groupOut_->setProperty(kGroupSoloState, 0, message->value, nullptr);
      return;
    }
    case kFileWillBeSaved:
    case kFileWasSaved:
    case kFileWasLoaded:
      return sendEventToAllModules(event);
    case kSnapshotPreset:
    case kSetPreset:
    case kDeletePreset:
    case kDupPreset:
      if (auto* command = PresetCommand::cast(event)) handlePresetCommand(command);
      return;
    case kAddEntity:
    case kDeleteModule:
    case kMoveModule:
    case kMovePreset:
      if (auto* command = ModelEditCommand::cast(event)) handleModelEditCommand(command);
      return;
    case kInsertPresetClip:
    case kDeleteClip:
    case kMoveClip:
      if (auto* command = TrackEditCommand::cast(event)) handleTrackEditCommand(command);
      return;
    case kOlGroupAddNewModule:
      // The command that addNewModule() sent to the dispatcher, on its way back.
      if (auto* command = OfflineCommand::cast(event)) startModule(command);
      return;
    case kOlSetupGroupForRender:
      startRendering();
      return notifyModelUpdateDone(getDomain(), domainEntity(getDomainId()));
    case kAudioRecordBufferBack:
    case kMidiRecordBufferBack:
      return recycleRecordBuffer(RecordCommand::cast(event));
    case kExportStack:
    case kMidiPanic:  // the modules hear it themselves
      // Caught here so that they do not reach the base class.
      return;
    default:
      ModuleStack::handleEvent(event);
  }
}

// The transport -------------------------------------------------------------------------------------------------------

bool Group::isTransportRunning() const { return engineContext_ && as<RenderContext>(engineContext_)->transportRunning; }

// Start, stop, recording and reset are finished inside the switch; only a locate goes on behind
// it.
void Group::handleClockEvent(Event* event) {
  switch (event->getEventType()) {
    case kClockStart:
      timing_.restart();
      // A playlist that stands at its beginning brings the preset of its entry, unless that one is
      // already the next. In the middle of the playlist the current preset stays.
      if (arrangeMode_ == kPlaylistMode && playlist_.getTime() <= 0 && nextPresetNum_ != playlist_.getIndex())
        setIntProperty(kGroupCurrPreset, int(playlist_.getIndex()));
      // A start checks the recording just as a stop does, only with true in place of false.
      [[fallthrough]];
    case kClockStop:
      return checkStartOrStopRecording(event->getEventType() == kClockStart);
    case kTransportRecordStarted:
    case kTransportRecordEnded:
      return checkStartOrStopRecording(isTransportRunning());
    case kClockReset:
      // Modules that are not in the render loop, such as one that is still being added, are passed
      // over.
      sendEventToAllModules(event, true);
      presetTimeline_->reset();
      timing_.songReset();
      return playlist_.reset();
  }
  auto* message = ClockMessage::cast(event);
  if (!message) return;
  const PresetDetail* preset = getPresetDetail(currPresetNum_);
  const bool clipIsWhole = preset && timing_.endsPreset(preset->lengthInBeats);  // the song loops with its preset
  // A jump breaks off the clip that is being recorded, except where it falls on the end of the
  // preset and the clip is complete. If the current preset has no detail, the clip counts as
  // incomplete.
  if (groupOut_ && !clipIsWhole) groupOut_->cancelClipRecording();
  if (message->getCvOffset() > 0 && !hasMasterClock()) {  // inside the pass, which the clock's own stack is through
    // With an offset of 64, for example, the jump is noted for frame 64 of the pass; at offset 0,
    // or in the stack with the master clock, it happens at once. There is room for one jump, so a
    // later one replaces it. The timeline's cue uses the same frame field, and whichever comes
    // last sets it.
    pending_.frame = int(message->getCvOffset());
    pending_.locateBeat = message->getBeatTime();
    return;
  }
  locateTo(message);
}

// The timeline runs ahead of the pass: what it says waits for its control frame.
void Group::handleTimelineCommand(StandardCommand* command) {
  using Cue = PendingChange::Cue;
  // Without an arrangement the timeline has no say, and a cue that already waits stays as it is.
  if (!getArrangementEnabled()) return;
  const auto* presetId = dynamic_cast<Integer*>(command->getValue());
  if (command->getEventType() == kTimelineNoPreset) {
    pending_.cue = {Cue::kMute};
  } else if (command->getEventType() == kTimelineSetPreset && presetId) {
    // The cue keeps the preset's id, not its number, which can change when presets are moved or
    // deleted.
    pending_.cue = {Cue::kPlay, presetId->getIntValue()};
  } else if (pending_.cue.kind != Cue::kPlay) {  // the same preset again, unless it has yet to begin
    // A waiting mute is replaced by the restart, but a waiting change to another preset is kept. A
    // kTimelineSetPreset without an id also ends up here and counts as the same preset again.
    pending_.cue = {Cue::kRestart};
  }
  pending_.frame = int(timelineFrame_);
}

// Edits ---------------------------------------------------------------------------------------------------------------

void Group::handlePresetCommand(PresetCommand* command) {
  Domain* domain = getDomain();
  switch (command->getEventType()) {
    case kSetPreset:
      // Only queued: the change waits for the beat that the sync mode asks for.
      return queueNextPresetNum(command->selectNum);
    case kDeletePreset:
      // The last remaining preset cannot be deleted, and then no message goes out. The current
      // number is read after the deletion, so listeners get the one that is valid now.
      if (deletePreset(command->deleteNum) && domain)
        domain->notify(PresetMessage::newPresetDeletedMsg(mm(), getEntityId(), command->getSourceEid(),
                                                          command->deleteNum, currPresetNum_));
      return;
    case kDupPreset:
      return dupPresetAndNotify();
    case kSnapshotPreset: {
      snapshotPreset();
      const PresetDetail* current = getPresetDetail(currPresetNum_);
      // The message gets a copy of the name, so that it does not share the string with the stack's
      // preset.
      if (domain)
        domain->sendMessage(PresetMessage::newPresetChangedMsg(mm(), getEntityId(), command->getSourceEid(),
                                                               currPresetNum_, cloneOf(current->name),
                                                               current->presetId, 1, 0));
    }
  }
}

// The command's parent id names the module to delete or move. For a preset the message names the
// stack itself. Adding and deleting return early because they send their own messages, and a
// refused move sends none.
void Group::handleModelEditCommand(ModelEditCommand* command) {
  const int from = command->getIndex(), to = command->getIndex2();
  entityId moved = getEntityId();
  switch (command->getEventType()) {
    case kAddEntity:
      if (dynamic_cast<StandardModule*>(command->getEntity())) addNewModule(command);
      return;
    case kDeleteModule:
      return deleteModule(command->getParentEid(), true);
    case kMoveModule:
      moved = command->getParentEid();
      if (!moveModule(moved, from, to)) return;
      break;
    case kMovePreset:
      if (!movePreset(from, to)) return;
      break;
  }
  Domain* domain = getDomain();
  if (!domain) return;
  // The places go out as they came in, first "from", then "to", so "to" is counted as it was
  // before the move.
  ArrayList* places = ArrayList::newArray(mm(), 2);
  places->add(Integer::newInteger(mm(), from));
  places->add(Integer::newInteger(mm(), to));
  auto* message = ModelEditedMessage::newMsg(mm(), command->getEventType(), command->getRefNum(),
                                             command->getTargetEid(), command->getSourceEid(), moved, nullptr, places);
  domain->notify(message);
  domain->sendMessage(message);
}

// Moving and deleting find the block by its clip id, which is the id that the timeline gave it.
// Only an insertion is answered with a message.
void Group::handleTrackEditCommand(TrackEditCommand* command) {
  Timeline& timeline = *presetTimeline_;
  const bool chase = command->chaseFlag;
  if (command->getEventType() == kMoveClip)
    return timeline.moveTimelineEvent(command->clipId, command->startBeat, command->endBeat, chase);
  if (command->getEventType() == kDeleteClip) return timeline.removeTimelineEvent(command->clipId, chase);
  const int id = timeline.addPresetBlock(command->presetId, command->startBeat, command->endBeat, chase);
  // A negative clip id was chosen by the sender. If it sends -5 and the timeline assigns 12, the
  // answer is kClipIdAssigned with 12 and -5, and both beats are 0. If it sends 0 for preset 3
  // from beat 8 to 16, the answer is kInsertPresetClip with 12, 3, 8 and 16.
  const bool provisional = command->clipId < 0;  // its sender learns the real id
  if (Domain* domain = getDomain())
    domain->sendMessage(
        TrackEditedMessage::newMsg(mm(), provisional ? kClipIdAssigned : kInsertPresetClip, 0, getEntityId(),
                                   command->getSourceEid(), id, provisional ? command->clipId : command->presetId,
                                   provisional ? 0 : command->startBeat, provisional ? 0 : command->endBeat));
}

ArrayList* Group::getAllPresetClips() const {
  const ArrayList& events = *presetTimeline_->getEvents();
  // A block is a pair of events, start and end, so ten events make room for five clips.
  ArrayList* clips = ArrayList::newArray(mm(), events.size() / 2);
  for (const Ref<Object>& item : events) {
    const auto* start = dynamic_cast<PresetTlEvent*>(item.get());
    // The end of a clip is the timestamp of the related event. A start without one has no length
    // and is left out, and end events are skipped because their start already stands for them.
    if (!start || !start->isStart() || !start->getNextRelatedEvent()) continue;
    clips->add(TrackEditedMessage::newMsg(mm(), kInsertPresetClip, 0, {}, {}, start->getId(), start->getPresetId(),
                                          start->getTimestamp(), start->getNextRelatedEvent()->getTimestamp()));
  }
  return clips;
}

// Adding a module to a stack that renders -----------------------------------------------------------------------------

namespace {

// Compares by the reference string in the module's meta data, so a module need not be of a special
// class to fill a slot.
bool isForSlot(const StandardModule& module, uint32_t placeholderType) {
  return quarlo_module::hintSlot(placeholderType).takes(module.getModuleMeta()->refString->view());
}

// What sends notes looks down the stack for whom to play. With nobody below the chosen place, it stands before the
// first module that plays them, or the hint that asks for one. An instrument that takes the place of another is heard
// through the effects there. The end of the stack: no place was chosen. A sequencer of control values then stands
// before the first module that sends notes, which would hear it a block late from below; but not above another clock of
// the stack.
unsigned placeByType(const Group& group, const StandardModule& added, unsigned chosen) {
  using quarlo_module::kEffectSlot, quarlo_module::kSoundSourceSlot;
  // The tests below go by the ports that a module's meta data offers, not by what is connected at
  // the moment.
  const auto offers = [](const StandardModule& module, PortType type, PortMode mode) {
    return module.getModuleMeta()->offersPort(type, mode);
  };
  // An instrument that also passes notes on has an audio output and therefore does not count as a
  // sender.
  const auto sendsNotes = [&](const StandardModule& module) {
    return offers(module, kMidiPort, kOutputPort) && !offers(module, kAudioPort, kOutputPort);
  };
  const auto asksFor = [](const StandardModule& module, uint32_t slot) {
    const auto* hint = dynamic_cast<const Placeholder*>(&module);
    return hint && hint->placeholderType == slot;
  };
  // The stack's own input and output may take notes too, but they do not play them; the same goes
  // for senders and for effects with a MIDI input.
  const auto playsNotes = [&](const StandardModule& module) {
    return asksFor(module, kSoundSourceSlot) ||
           (&module != group.getGroupInModule() && &module != group.getGroupOutModule() &&
            offers(module, kMidiPort, kInputPort) && !sendsNotes(module) && !isForSlot(module, kEffectSlot));
  };
  // As the result of a search this also means that nothing was found.
  const unsigned end = group.getNumModules();
  const auto firstFrom = [&](unsigned place, const auto& isIt) {
    while (place < end && !isIt(*group.getModule(place))) ++place;
    return place;
  };
  // Take input, synth, effect, output, and a note sender for place 3. From 3 on nobody plays
  // notes, the first player stands at 1, and the smaller of 3 and 1 puts the sender before the
  // synth. With a player at or below the chosen place this is skipped, and without any player the
  // chosen place stays.
  if (sendsNotes(added) && firstFrom(chosen, playsNotes) == end) return std::min(chosen, firstFrom(0, playsNotes));
  // A note sender never gets this far with the end as its place, since no player can be found from
  // there on; what remains are sequencers of other values.
  if (chosen == end && added.isSequencer()) {
    const unsigned notes = firstFrom(0, [&](const StandardModule& module) {
      return sendsNotes(module) || asksFor(module, quarlo_module::kNoteSequencerSlot);
    });
    const auto givesClock = [&](const StandardModule& module) { return offers(module, kClockPort, kOutputPort); };
    // The search for a clock begins at the note sender itself. In input, note sequencer, synth,
    // output the place is 1 if no module from there on has a clock output. If the note sequencer
    // has one, the new module goes to the end.
    return firstFrom(notes, givesClock) == end ? notes : end;
  }
  // A place inside the stack is respected from here on; only a sound source at the end is still
  // moved.
  if (chosen < end || !isForSlot(added, kSoundSourceSlot)) return chosen;
  unsigned afterSenders = 0;
  for (unsigned i = 0; i < end; ++i) {
    // With another sound source already in the stack, the new one stays at the end.
    if (isForSlot(*group.getModule(i), kSoundSourceSlot)) return end;
    if (sendsNotes(*group.getModule(i))) afterSenders = i + 1;
  }
  // The new source must be below all senders to hear them, yet above the effects to be heard
  // through them. In input, note sequencer, effect, output, where only the sequencer sends notes,
  // afterSenders is 2, and the effect at 2 gives place 2. Without an effect it is the end.
  return firstFrom(afterSenders, [](const StandardModule& module) { return isForSlot(module, kEffectSlot); });
}

// The place of the hint that asks for it, which goes; else that before the chosen neighbour, if it is still there.
unsigned makePlaceFor(Group& group, const StandardModule& added, int neighbour) {
  // The first hint that fits gives up its place. The loop has to end there, because the deletion
  // changes the list; the index stays right, as only the modules behind it move up.
  for (unsigned i = 0; i < group.getNumModules(); ++i) {
    const auto* hint = dynamic_cast<const Placeholder*>(group.getModule(i));
    if (!hint || !isForSlot(added, hint->placeholderType)) continue;
    group.deleteModule(hint->getEntityId(), true);
    return i;
  }
  // The neighbour is given as a module id, not as a place. If it has been deleted in the meantime,
  // the end counts as chosen.
  const StandardModule* next = group.getModuleByModId(unsigned(neighbour));
  return placeByType(group, added, next ? unsigned(group.getModuleList()->indexOf(next)) : group.getNumModules());
}

}  // namespace

// It stands in its place at once, silent. The dispatcher builds the messages for the windows, then startModule() joins
// it to the rest.
void Group::addNewModule(ModelEditCommand* command) {
  auto* module = as<StandardModule>(command->getEntity());
  // Set before the module enters the list, so that it is not taken for an active one until
  // startModule() has prepared it.
  module->setInRenderLoop(false);
  int index = command->getIndex();
  // A place counted from the output makes no sense until there are at least two modules; such a
  // module goes to the end instead.
  if (index < 0 && getNumModules() < 2) {
    error("Group, unexpected index for add module to group: %d\n", index);
    index = int(getNumModules());
  }
  if (index == quarlo_module::kWhereItBelongs) index = int(makePlaceFor(*this, *module, command->getIndex2()));
  // In a stack of 4 a negative index becomes 3, the place of the last module, which then moves
  // down by one.
  if (index < 0) index = int(getNumModules()) - 1;                       // before the output
  // If the output stands at 3, an index of 4 becomes 3; smaller ones stay.
  if (groupOut_) index = std::min(index, modules_->indexOf(groupOut_));  // nothing is heard behind it
  addModule(module, index);
  setupPresetBoundaryReference();

  Domain* domain = getDomain();
  // Without a domain there is no dispatcher to ask, so the module stays in the list but outside
  // the render loop.
  if (!domain) return;
  // The order has to match AddModuleArgument, by which startModule() picks the arguments out. The
  // extra events come last because they may be missing.
  ArrayList* arguments = ArrayList::newArray(mm(), 10);
  arguments->add(quarlo_base::PointerWrapper::newWrapper(mm(), module));
  arguments->add(Integer::newInteger(mm(), !(command->getFlags() & kMecNoAutoConnect)));
  arguments->add(Integer::newInteger(mm(), index));
  arguments->add(quarlo_base::Long::newLong(mm(), command->getRefNum()));
  arguments->add(quarlo_base::EntityRef::newEntityRef(mm(), command->getSourceEid()));
  if (command->getExtraEvents()) arguments->add(command->getExtraEvents());
  command->setExtraEvents(nullptr);  // they travel on without it
  // The flags have the dispatcher return the command to this stack, where handleEvent() gives it
  // to startModule().
  domain->sendCommand(OfflineCommand::newUiUpdateCmd(mm(), this, domainEntity(quarlo_base::kDispatcherDomain),
                                                     domain->getEntityId(), kOlGroupAddNewModule, arguments,
                                                     kOcfReturnToSender | kOcfLockModel));
}

void Group::startModule(OfflineCommand* command) {
  const auto* arguments = dynamic_cast<ArrayList*>(command->getValue());
  auto* wrapper = arguments ? arguments->get<quarlo_base::PointerWrapper>(AddModuleArgument::kModule) : nullptr;
  auto* module = wrapper ? as<StandardModule>(wrapper->getPointer()) : nullptr;
  // The module may have been deleted while the command was under way, so only one that is still in
  // the list is started.
  if (!module || !modules_->contains(module)) return;
  const auto* connect = arguments->get<Integer>(AddModuleArgument::kAutoConnect);
  // Preparation comes before the module joins the render loop, and the connection after it, as
  // connectModule() requires.
  prepareModule(module);
  module->setInRenderLoop(true);
  connectModule(module, connect && connect->getIntValue());
  // These commands are handled on the spot, after the connection and before the production data is
  // set up. Their target is replaced by the new module's id, and items that are not commands are
  // skipped.
  if (const auto* extraEvents = arguments->get<ArrayList>(AddModuleArgument::kExtraEvents)) {
    for (const Ref<Object>& item : *extraEvents) {
      auto* extra = dynamic_cast<Command*>(item.get());
      if (!extra) continue;
      extra->setTargetEid(module->getEntityId());
      module->handleEvent(extra);
    }
  }
  module->initProductionData();
  notifyProperty(kGroupModuleAdded, quarlo_base::EntityRef::newEntityRef(mm(), module->getEntityId()));
  // Two notices follow, one in the name of the stack and one in that of the whole domain, for
  // those who wait for either.
  notifyModelUpdateDone(getDomain(), getEntityId());
  notifyModelUpdateDone(getDomain(), domainEntity(getDomainId()));
}

}  // namespace quarlo_model
