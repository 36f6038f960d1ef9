// What the dispatcher does with a project while the engine holds the model still.
#include "model/media/files/file_header.h"
#include "model/media/files/file_names.h"
#include "model/media/files/file_utils.h"
#include "model/rack/document/kalei_file.h"
#include "model/rack/document/project_file.h"
#include "model/rack/document/session.h"
#include "model/runtime/base/domain.h"
#include "model/runtime/events/file_message.h"
#include "model/runtime/events/model_edit.h"
#include "model/runtime/events/offline_command.h"
#include "platform/files.h"
#include "platform/system.h"

namespace quarlo_model {

using namespace quarlo_event;
using quarlo_base::EntityRef;

// Of one project, by this program, wherever they lie.
static void dismissAutoSaves(MemoryManager* mm, const std::string& project, const std::string& except = {}) {
  // The second place is the one olh_autoSaveSession() falls back to, so archives of one project
  // may lie in both.
  for (const std::string& place : {project, std::string()})
    KaleiFile::newFile(mm, place)->dismissAutoSavesOf(platform::processMark(), except);
}

bool Session::handleOfflineEvent(Event* event, Domain* offlineDomain) {
  auto* command = OfflineCommand::cast(event);
  if (!command) return false;
  // What the argument holds depends on the event: for a save it is the path, so this list is null
  // there. The two setup cases need the list and answer false without it.
  auto* messages = dynamic_cast<ArrayList*>(command->getArg());
  const auto* values = dynamic_cast<ArrayList*>(command->getValue());

  switch (event->getEventType()) {
    case kOlSaveSession: {
      const auto* path = dynamic_cast<String*>(command->getArg());
      if (!path || !olh_saveSession(offlineDomain, path->str(), false)) return false;
      command->setEventType(kOlSaveSessionDone);
      return true;
    }
    case kOlAutoSaveSession:
      return olh_autoSaveSession(offlineDomain);
    case kOlCloseSession:
      dismissAutoSaves(offlineDomain->getMemoryManager(), textOf(pathName_));
      return true;
    case kOlDuplicateGroup:
      return olh_duplicateGroup(offlineDomain, entityIdOf(command->getValue()));
    case kOlSessionAddNewGroup: {
      auto* wrapper = values ? values->get<quarlo_base::PointerWrapper>(GroupArgument::kPointer) : nullptr;
      const auto* refNum = values ? values->get<quarlo_base::Long>(GroupArgument::kRefNum) : nullptr;
      // A command for one stack brings no context along; it gets the one that the project kept
      // when it was set up itself.
      return wrapper && messages && refNum &&
             as<Group>(wrapper->getPointer())
                 ->olh_setupForRendering(offlineDomain, messages, entityIdOf(values->get(GroupArgument::kRequester)),
                                         engineContext_, refNum->getLongValue());
    }
    case kOlSetupSessionForRender: {
      auto* context = values ? values->get<quarlo_base::PointerWrapper>(SetupSessionArgument::kContext) : nullptr;
      const auto* refNum = values ? values->get<quarlo_base::Long>(SetupSessionArgument::kRefNum) : nullptr;
      return context && messages && refNum &&
             olh_setupForRendering(offlineDomain, messages, entityIdOf(values->get(SetupSessionArgument::kRequester)),
                                   as<EngineContext>(context->getPointer()), refNum->getLongValue());
    }
    case kOlGenRtaReport: {
      ArrayList* rows = ArrayList::newArray(offlineDomain->getMemoryManager(), 16);
      for (size_t i = 0; i < getNumGroups(); ++i) getGroup(i)->olh_getRtaReport(offlineDomain, rows);
      olh_sendRtaReport(offlineDomain, getEntityId(), entityIdOf(command->getArg()), rows);
      return true;
    }
    default:
      return false;
  }
}

bool Session::olh_setupForRendering(Domain* domain, ArrayList* messages, entityId ui, EngineContext* context,
                                    int64_t refNum) {
  MemoryManager* mm = domain->getMemoryManager();
  engineContext_ = context;
  // The list runs from the outside inwards: the project, its clock, its stacks, and last the
  // window state. Name and state go in as clones, so that the messages don't share them with a
  // project that goes on changing.
  messages->add(ModelEditedMessage::newMsg(mm, kAddSession, refNum, domainEntity(getDomainId()), ui, getEntityId(),
                                           cloneOf(name), nullptr));
  if (masterClock_)
    messages->add(olh_makePropertyChangedMsg(domain, ui, kSessionMasterClockEid, nullptr,
                                             EntityRef::newEntityRef(mm, masterClock_->getEntityId())));
  for (size_t i = 0; i < getNumGroups(); ++i) getGroup(i)->olh_setupForRendering(domain, messages, ui, context, refNum);
  ArrayList* state = ArrayList::newArray(mm, 1);
  state->add(cloneOf(getUiStateProps()));
  messages->add(
      ModelEditedMessage::newMsg(mm, kSessionUiState, refNum, getEntityId(), ui, getEntityId(), cloneOf(name), state));
  return true;
}

// The dispatcher prepares the copy, and adds it like a new stack.
bool Session::olh_duplicateGroup(Domain* domain, entityId id) {
  // Looked up anew, since the stack may have been deleted after duplicateGroup() checked it.
  Group* group = getGroupByGroupId(id.id);
  if (!group) return false;
  MemoryManager* mm = domain->getMemoryManager();
  // The scope is meant for the cloning alone. Push and pop have to stay a pair with no return
  // between them, or it would remain the default for what is made later.
  domain->getDirectory().pushDefaultScope(getEntityId().scope);
  auto* copy = cloneOf(group);
  domain->getDirectory().popDefaultScope();
  copy->name = String::newFromCString(mm, textOf(group->name) + " Copy");

  HashMap* oldToNew = HashMap::newHashMap(mm, 1 + group->getNumModules());
  const auto add = [&](const Entity* from, const Entity* to) {
    oldToNew->put(EntityRef::newEntityRef(mm, from->getEntityId()), EntityRef::newEntityRef(mm, to->getEntityId()));
  };
  // Old and new modules are matched by their position, so the clone has to keep their order.
  // remapEids() needs the full map, the stack included, to turn the copy's references from the
  // originals to the copies.
  add(group, copy);
  for (size_t i = 0; i < group->getNumModules(); ++i) add(group->getModule(i), copy->getModule(i));
  copy->remapEids(getDomainId(), group->getEntityId().scope, oldToNew);
  domain->sendCommand(ModelEditCommand::newDuplicateGroupCmd(mm, copy, getEntityId(), domain->getEntityId(), 0));
  return true;
}

// Saving --------------------------------------------------------------------------------------------------------------

// The file that is about to be replaced goes into an archive first.
static void backUp(const KaleiFile& file) {
  const std::string backup = file.getBackupPathForSession();
  // Having no path for the backup counts as a failed copy. Neither stops the save: the failure is
  // logged and the file is replaced without a backup.
  const std::error_code failure = backup.empty() ? std::make_error_code(std::errc::no_such_file_or_directory)
                                                 : platform::copyFile(file.getFilePath(), backup);
  // Once the archive is made, the loose copy goes. If just the packing fails, the copy stays and
  // serves as the backup.
  if (!failure && KaleiFile::newFile(file.mm(), backup)->zip(true)) {
    FileUtils::deleteFile(backup);
  } else if (failure) {
    file.error("Session.saveSession, no backup: %s\n", failure.message().c_str());
  }
}

// The archive holds the project and what the modules put into the media folder that belongs to it. If the project's
// disk is full or gone, it goes to those of the projects that were never saved.
bool Session::olh_autoSaveSession(Domain* domain, AskUnits askUnits) {
  MemoryManager* mm = domain->getMemoryManager();
  const std::string project = textOf(pathName_);
  const auto keepIn = [&](const std::string& place) {
    const std::string path = KaleiFile::newFile(mm, place)->getAutoSavePathForSession();
    if (path.empty()) return false;
    const KaleiFile* file = KaleiFile::newFile(mm, path);
    const bool kept = olh_saveSession(domain, path, true, askUnits) && file->zip(true);
    // The loose files go in both cases: after a success the archive stands in for them, after a
    // failure they may be incomplete.
    for (const std::string& loose : {path, file->basicGetMediaPath()}) platform::removeFile(loose);
    // Older archives go only when the new one exists, and that one is spared by its name: a path
    // ending in x.abc gives x.zip.
    if (kept) dismissAutoSaves(mm, project, std::string(withoutExtension(path)) + ".zip");
    return kept;
  };
  // A project without a path has had its one place tried already, so there is no second attempt.
  return keepIn(project) || (!project.empty() && keepIn(""));
}

bool Session::olh_saveSession(Domain* domain, const std::string& path, bool autoSave, AskUnits askUnits) {
  MemoryManager* mm = domain->getMemoryManager();
  KaleiFile* file = KaleiFile::newFile(mm, path);
  // These references keep the old strings alive while the members point to new ones, so that a
  // failed save can put them back. An auto-save leaves the three members alone.
  const Ref<String> oldName = name, oldPath = pathName_, oldPrevPath = prevPathName_;
  if (!autoSave) {
    if (platform::factsOf(path).exists) backUp(*file);
    if (const std::string newName = sessionNameForSessionBundle(path); !newName.empty())
      name = String::newFromCString(mm, newName);
    // Turns the old path into the previous one, so it has to come before the message below is
    // filled with both.
    setPathName(String::newFromCString(mm, path));
    if (lostSamples_)
      for (const std::string& lost : *lostSamples_) file->keepSampleName(lost);
    for (unsigned g = 0; g < getNumGroups(); ++g)
      for (unsigned m = 0; m < getGroup(g)->getNumModules(); ++m)
        getGroup(g)->getModule(m)->keepNamesOfLostSamples(*file);
    // By now the file has been given the names from earlier saves and those the modules add, so
    // none is forgotten from one save to the next.
    lostSamples_.emplace(file->keptSamples());
  }

  FileMessage* message = FileMessage::newFileMsg(mm, kFileWillBeSaved, getEntityId(), getEntityId());
  message->setKaleiFile(file);
  message->setCopyAudioFiles(!autoSave && copyAudioOnSave_);
  message->setPathName(cloneOf(pathName_));
  message->setPrevPathName(cloneOf(prevPathName_));
  message->setAutosave(autoSave);
  message->setAskUnits(askUnits);
  // The stacks get the message within this call and can leave a failure in it, which then keeps
  // the document from being written.
  handleEvent(message);

  // Read and cleared in one step before writing: an edit made during the write sets the flag again
  // and is not lost. An auto-save doesn't clear it, as the project's own file is still behind.
  const bool wasChanged =
      autoSave ? changed_.load() : changed_.exchange(false);  // what changes from here on is not in it
  int failure = message->getFailure();
  if (!failure) failure = writeDocument(mm, path, FileHeader::kProjectVersion, {this});
  if (failure) {
    domain->userError("File Error: Kaleidorum could not save your project to %s, the error code was: %d.\n",
                      path.c_str(), failure);
    // After a failed save the last term makes this true, whatever the flag was before; after a
    // failed auto-save a flag that was set stays set.
    changed_ = changed_ || wasChanged || !autoSave;
    if (autoSave) return false;
    name = oldName;  // it is still the project of the old file: takes and auto-saves go there, and samples lie there
    pathName_ = oldPath;
    prevPathName_ = oldPrevPath;
    // The same message goes round again with the failure in it, after the names were put back, so
    // that the stacks find the project as it was.
    message->setFailure(failure);
    message->setEventType(kFileWasSaved);
    handleEvent(message);
    return false;
  }
  tellWhatStayedBehind(*domain, *message);
  message->setEventType(kFileWasSaved);
  handleEvent(message);
  if (!autoSave) {
    constexpr int kArchivesKept = 15;
    // The new file supersedes the auto-saves made under the old path. The cleanup below applies
    // its limit of 15 to each of the two places separately.
    dismissAutoSaves(mm, textOf(oldPath));
    for (const std::string& place : {path, std::string()})
      KaleiFile::newFile(mm, place)->cleanUpAutosaveFiles(kArchivesKept);
  }
  return true;
}

}  // namespace quarlo_model
