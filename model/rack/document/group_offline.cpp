// What the dispatcher does with a stack while the engine holds the model still: it reads, and writes messages and
// files.
#include "model/media/files/file_header.h"
#include "model/media/files/stack_info.h"
#include "model/rack/document/group.h"
#include "model/rack/document/kalei_file.h"
#include "model/rack/document/project_file.h"
#include "model/rack/document/session.h"
#include "model/rack/stack_io/group_in.h"
#include "model/rack/stack_io/group_out.h"
#include "model/runtime/base/domain.h"
#include "model/runtime/events/file_message.h"
#include "model/runtime/events/model_edit.h"
#include "model/runtime/events/offline_command.h"

namespace quarlo_model {

using namespace quarlo_event;
using quarlo_base::EntityRef;

// The result tells whether the command was handled. The two payloads of a command change their
// meaning with its type: the argument is mostly a list but names the requester for
// kOlGenRtaReport, and the value is the requester itself for kOlBuildAllUiUpdateMessages. A
// payload that is not a list casts to null, so each case checks what it needs.
bool Group::handleOfflineEvent(Event* event, Domain* offlineDomain) {
  // A thread without a current domain may pass, but one that runs in another domain stops here,
  // because what follows allocates from the offline domain's memory manager.
  if (Domain* here = Domain::current(); here && here != offlineDomain)
    panic("MEM ERR, GROUP HANDLE OFFLINE, WRONG DOMAIN, offlineDom: %p thread: %p\n", static_cast<void*>(offlineDomain),
          static_cast<void*>(here));
  auto* command = OfflineCommand::cast(event);
  if (!command) return false;
  auto* messages = dynamic_cast<ArrayList*>(command->getArg());
  const auto* values = dynamic_cast<ArrayList*>(command->getValue());
  // The two argument lists have their own enums for positions, so the event type must pick the
  // right one before the reference number is read.
  const auto* number = values ? values->get<quarlo_base::Long>(event->getEventType() == kOlGroupAddNewModule
                                                                   ? unsigned(AddModuleArgument::kRefNum)
                                                                   : unsigned(GroupArgument::kRefNum))
                              : nullptr;
  // A command that carries no number goes on with 0.
  const int64_t refNum = number ? number->getLongValue() : 0;

  switch (event->getEventType()) {
    case kOlExportGroup: {  // a path and a description
      // In this case the list holds input and not outgoing messages: the path is at 0 and the
      // description at 1. Without a path nothing is written and the command counts as not handled.
      String* path = messages ? messages->get<String>(0) : nullptr;
      return path && olh_exportGroup(offlineDomain, path->str(), messages->get<String>(1));
    }
    case kOlGroupAddNewModule: {
      auto* wrapper = values ? values->get<quarlo_base::PointerWrapper>(AddModuleArgument::kModule) : nullptr;
      if (!wrapper || !messages) return false;
      // The stack is already known to the requester, so the list is filled with the messages of
      // the one new module.
      as<StandardModule>(wrapper->getPointer())
          ->olh_buildAllUiUpdateMessages(offlineDomain, entityIdOf(values->get(AddModuleArgument::kRequester)),
                                         messages);
      return true;
    }
    case kOlSetupGroupForRender: {
      // The order of the checks matters: the context pointer and the message list must both be
      // there before the setup call reads them.
      auto* context = values ? values->get<quarlo_base::PointerWrapper>(GroupArgument::kPointer) : nullptr;
      return context && messages &&
             olh_setupForRendering(offlineDomain, messages, entityIdOf(values->get(GroupArgument::kRequester)),
                                   as<EngineContext>(context->getPointer()), refNum);
    }
    case kOlBuildAllUiUpdateMessages:
      if (messages) olh_buildAllUiUpdateMessages(offlineDomain, messages, entityIdOf(command->getValue()));
      // The pointer becomes the result, so a missing list is reported as not handled.
      return messages;
    case kOlGenRtaReport: {
      // The rows are built while the model holds still and then sent as a message to the
      // requester, which is the command's argument here.
      ArrayList* rows = ArrayList::newArray(offlineDomain->getMemoryManager(), 16);
      olh_getRtaReport(offlineDomain, rows);
      olh_sendRtaReport(offlineDomain, getEntityId(), entityIdOf(command->getArg()), rows);
      return true;
    }
    default:
      return false;
  }
}

// The rest happens on the render thread, in startRendering().
bool Group::olh_setupForRendering(Domain* domain, ArrayList* messages, entityId ui, EngineContext* context,
                                  int64_t refNum) {
  MemoryManager* mm = domain->getMemoryManager();
  if (engineContext_ != context) engineContext_ = context;  // a plug-in's stack plays while a new editor is told
  olh_buildAllUiUpdateMessages(domain, messages, ui);
  // The interface state follows the messages that describe the stack, so a receiver working
  // through the list in order knows the stack by then. It is cloned so that the message does not
  // share the live object.
  ArrayList* state = ArrayList::newArray(mm, 1);
  state->add(cloneOf(getUiStateProps()));
  messages->add(ModelEditedMessage::newMsg(mm, kStackUiState, refNum, session_ ? session_->getEntityId() : entityId(),
                                           ui, getEntityId(), cloneOf(name), state));
  return true;
}

// The details are read by position: index in the session, type, output module, input module. A
// change of order here has to be made at the receiver too.
void Group::olh_buildGroupAddedMsgForUi(Domain* domain, ArrayList* messages, entityId ui) {
  MemoryManager* mm = domain->getMemoryManager();
  // A stack may lack either module. An empty id then takes its place, so that the later entries do
  // not move up.
  const auto eidOf = [mm](const StandardModule* module) {
    return EntityRef::newEntityRef(mm, module ? module->getEntityId() : entityId());
  };
  ArrayList* details = ArrayList::newArray(mm, 4);
  details->add(Integer::newInteger(mm, getIndexInSession()));
  details->add(Integer::newInteger(mm, int(type_)));
  details->add(eidOf(groupOut_));
  details->add(eidOf(groupIn_));
  messages->add(ModelEditedMessage::newMsg(mm, kGroupAdded, 0, session_ ? session_->getEntityId() : entityId(), ui,
                                           getEntityId(), cloneOf(name), details));
}

// The values are sent as clones or new objects, so the receiver never holds an object of the
// model.
void Group::olh_addAllPropertiesForUi(Domain* domain, entityId ui, ArrayList* messages) {
  MemoryManager* mm = domain->getMemoryManager();
  const auto add = [&](unsigned id, Object* value) {
    messages->add(olh_makePropertyChangedMsg(domain, ui, id, nullptr, value));
  };
  // A property that was never set sends no message at all, which differs from sending an empty
  // value.
  const auto addCopy = [&](unsigned id, Object* value) {
    if (value) add(id, value->clone());
  };
  add(kGroupPresetDetailList, presetDetails_->clone());
  addCopy(kPropName, name);
  // A bypassed stack is shown in grey. The stored color stays as it is and is sent again once the
  // bypass is off.
  bypass_ ? add(kPropColor, Color::newColor(mm, 0.5f, 0.5f, 0.5f)) : addCopy(kPropColor, color);
  addCopy(kPropAuthor, author);
  addCopy(kPropComment, comment);
  // Switches and enums travel as integers too, so a bypass that is on arrives as 1.
  const std::pair<unsigned, int> numbers[] = {{kGroupBypass, bypass_},
                                              {kGroupCurrPreset, int(currPresetNum_)},
                                              {kGroupResetOnPresetChange, resetOnPresetChange_},
                                              {kGroupArrangeMode, arrangeMode_},
                                              {kGroupPlaylistTotal, playlistTotal_},
                                              {kGroupPresetAutoAssign, int(numbering_.on)},
                                              {kGroupPresetAssignType, int(numbering_.type)},
                                              {kGroupPresetAssignBase, int(numbering_.base)},
                                              {kGroupPresetAssignChannel, int(numbering_.channel)},
                                              {kGroupAudioRecEnable, audioRecEnable_},
                                              {kGroupMidiRecEnable, midiRecEnable_}};
  for (const auto& [id, value] : numbers) add(id, Integer::newInteger(mm, value));
}

// The order is part of the result: the stack is announced first, then its modules, then its
// properties, and kStackAdded closes the list once everything has been described.
void Group::olh_buildAllUiUpdateMessages(Domain* domain, ArrayList* messages, entityId ui) {
  olh_buildGroupAddedMsgForUi(domain, messages, ui);
  forEachModule([&](StandardModule* module) { module->olh_buildAllUiUpdateMessages(domain, ui, messages); });
  olh_addAllPropertiesForUi(domain, ui, messages);
  messages->add(StandardMessage::newStandardMsg(domain->getMemoryManager(), kStackAdded,
                                                session_ ? session_->getEntityId() : entityId(), getEntityId()));
}

// A row for each automation track of the current preset.
void Group::olh_getRtaReport(Domain* domain, ArrayList* rows) {
  MemoryManager* mm = domain->getMemoryManager();
  // A missing text gives null instead of dropping the column, so the columns after it keep their
  // positions. The const_cast serves clone(), which is called on a non-const object.
  const auto copyOf = [](const String* text) { return text ? const_cast<String*>(text)->clone() : nullptr; };
  const PresetDetail* preset = getPresetDetail(currPresetNum_);
  forEachModule([&](StandardModule* module) {
    module->currPreset()->forEachRtaTrack([&](const RtaEventTrack* track) {
      const ParamMeta* param = module->getModuleMeta()->getParamMetaForParamId(track->getParamId());
      // A row has ten columns, and whoever reads it goes by position, so a new column belongs at
      // the end.
      ArrayList* row = ArrayList::newArray(mm, 10);
      row->add(copyOf(name));
      row->add(copyOf(module->name));
      row->add(copyOf(preset ? preset->name.get() : nullptr));
      row->add(EntityRef::newEntityRef(mm, module->getEntityId()));
      row->add(Integer::newInteger(mm, int(track->getParamId())));
      row->add(Integer::newInteger(mm, track->getParamIndex()));
      // A track whose parameter is not in the module's metadata still gets a row, under a general
      // name.
      row->add(param ? copyOf(param->getDisplayName()) : String::newFromCString(mm, "Param"));
      row->add(quarlo_base::Float::newFloat(mm, track->getTrackLength()));
      row->add(Integer::newInteger(mm, int(track->getNumberOfEvents())));
      row->add(Integer::newInteger(mm, track->getState()));
      rows->add(row);
    });
  });
}

// The export runs in three steps around one message: the modules are told that a file will be
// saved, the document is written, and the same message goes round again as kFileWasSaved. The
// result is true if neither the preparation nor the writing failed.
bool Group::olh_exportGroup(Domain* domain, const std::string& path, String* description) {
  MemoryManager* mm = domain->getMemoryManager();
  FileMessage* message = FileMessage::newFileMsg(mm, kFileWillBeSaved, getEntityId(), getEntityId());
  message->setKaleiFile(KaleiFile::newFile(mm, path));
  // These settings must be in place before handleEvent(), since the modules read them from the
  // message.
  message->setCopyAudioFiles(true);
  message->setPathName(String::newFromCString(mm, path));
  message->setExport(true);
  handleEvent(message);

  StackInfo* info = StackInfo::newStackInfo(mm);
  info->stackName = cloneOf(name);
  info->authorName = cloneOf(author);
  info->description = description;
  info->tags = cloneOf(tags);
  info->origBpm = origBpm;
  // A failure left in the message by the first round keeps the document from being written, and
  // its code is the one reported to the user.
  int failure = message->getFailure();
  if (!failure) failure = writeDocument(mm, path, FileHeader::kPartVersion, {info, this});
  if (failure) {
    domain->userError("Could not open file for writing: %s err: %d\n", path.c_str(), failure);
  } else {
    tellWhatStayedBehind(*domain, *message);
  }

  message->setEventType(kFileWasSaved);  // after a failure too: the modules go back to their own files
  handleEvent(message);
  return !failure;
}

}  // namespace quarlo_model
