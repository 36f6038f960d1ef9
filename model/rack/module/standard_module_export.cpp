// A module as a file of its own, and the settings that another module takes from there.
#include "model/media/files/file_header.h"
#include "model/rack/document/document_events.h"
#include "model/rack/document/kalei_file.h"
#include "model/rack/document/project_file.h"
#include "model/rack/module/module_wrapper.h"
#include "model/rack/module/standard_module.h"
#include "model/runtime/base/domain.h"
#include "model/runtime/events/file_message.h"
#include "model/runtime/events/offline_command.h"

namespace quarlo_model {

using namespace quarlo_event;

// The argument is a list with the path at 0 and, optionally, the zip flag at 1; without the flag
// nothing is zipped. The event becomes kOlExportModuleDone on success alone; a failure returns
// false and leaves its type unchanged.
bool StandardModule::handleOfflineEvent(Event* event, Domain* domain) {
  auto* command = dynamic_cast<OfflineCommand*>(event);
  if (!command || event->getEventType() != kOlExportModule) return Module::handleOfflineEvent(event, domain);
  const auto* arguments = dynamic_cast<ArrayList*>(command->getArg());
  const auto* path = arguments ? arguments->get<String>(0) : nullptr;
  const auto* zip = arguments ? arguments->get<Integer>(1) : nullptr;
  if (!path || !olh_exportModule(domain, path->str(), zip && zip->getIntValue())) return false;
  command->setEventType(kOlExportModuleDone);
  return true;
}

// Works on a clone, so that dropping presets and handling the file messages do not touch the
// module in the rack.
bool StandardModule::olh_exportModule(Domain* domain, const std::string& path, bool zip) {
  MemoryManager* mm = domain->getMemoryManager();
  const Ref<StandardModule> copy = as<StandardModule>(clone());
  copy->setCurrPreset(0, true);
  // The file holds preset 0 alone. It is made current first, so that no deleted preset is in use,
  // and deletion runs from the top so that the remaining numbers stay valid: of four presets, 3, 2
  // and 1 go in that order.
  for (unsigned n = copy->numPresets(); n-- > 1;) copy->deletePreset(n);

  const KaleiFile* file = KaleiFile::newFile(mm, path);
  FileMessage* message = FileMessage::newFileMsg(mm, kFileWillBeSaved, getEntityId(), copy->getEntityId());
  message->setKaleiFile(KaleiFile::newFile(mm, path));
  message->setCopyAudioFiles(true);
  message->setPathName(String::newFromCString(mm, path));
  // The copy handles the message before anything is written. A failure it notes there prevents the
  // writing below.
  copy->handleEvent(message);

  int failure = message->getFailure();
  if (!failure)
    failure = writeDocument(mm, path, FileHeader::kPartVersion, {ModuleWrapper::newModuleWrapper(mm, copy)});
  message->setEventType(kFileWasSaved);
  if (!failure) copy->handleEvent(message);
  // The copy leaves the domain on both paths, after the last message it has to handle.
  copy->removeFromDomain();
  failure ? domain->error("Could not open file for writing: %s err: %d\n", path.c_str(), failure)
          : tellWhatStayedBehind(*domain, *message);
  // Zipping needs the written file, so it is tried only after success, and its own failure makes
  // the export fail.
  return !failure && (!zip || file->zip(true));
}

void StandardModule::remapEids(unsigned domainId, unsigned oldScope, const HashMap* oldToNew) {
  for (unsigned n = 0; n < numPresets(); ++n)
    if (Preset* preset = getPreset(n)) preset->remapEids(domainId, oldScope, oldToNew);
  followStackKnobs(domainId, oldScope, oldToNew);
}

// The type codes must match, because the parameter ids are taken from this module's meta and
// looked up in the source.
void StandardModule::loadModuleSettings(StandardModule* source) {
  if (!source || source->getTypeCode() != getTypeCode()) {
    error("StdMod.loadModuleSettings, invalid type code!\n");
    if (Domain* domain = getDomain())
      domain->userError("That module settings file cannot be loaded into this module!\n");
    return;
  }
  loadParamValuesFromModule(source);
  loadPropertiesFromModule(source);
  // The old assignments are shut down while the map they were made from is still there; the new
  // ones are set up from the replaced map. The map is cloned so that the two modules do not share
  // it.
  shutdownAllParamMidiOscAssign();
  paramDetailMap_ = cloneOf(source->paramDetailMap_);
  setupParamMidiOscAssign();
}

// A modulator keeps its target: the one in the file is a module of another project.
void StandardModule::loadParamValuesFromModule(StandardModule* source) {
  const auto isTarget = [](unsigned id) {
    return id == kModuleIdParam || id == kTargetParamParam || id == kTargetIndexParam;
  };
  for (const ParamMeta* meta : getModuleMeta()->paramMetas()) {
    if (isTarget(meta->paramId)) continue;
    // Port lists name ports by module id, which has a meaning only in the rack of the source.
    if ((meta->flags & kPfNeverCopied) || meta->type == kPortRefListParam) continue;
    // The count comes from the source, so an indexed parameter is read just as far as the source
    // holds items.
    for (unsigned i = 0; i < source->numPresetItems(*meta); ++i)
      setParamById(meta->paramId, i, source->getParamById(meta->paramId, i), {.origin = Origin::kRestored});
  }
}

void StandardModule::loadPropertiesFromModule(StandardModule* source) {
  // A source without a comment leaves the present one in place.
  if (source->comment) setProperty(kPropComment, 0, source->comment->clone(), nullptr);
}

}  // namespace quarlo_model
