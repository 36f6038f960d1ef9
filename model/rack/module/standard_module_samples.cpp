// Where a module's samples lie, and how they come into memory.
#include "model/media/recordings/sample_events.h"
#include "model/rack/document/kalei_file.h"
#include "model/rack/module/standard_module.h"
#include "model/runtime/base/domain.h"
#include "model/runtime/events/file_message.h"
#include "platform/files.h"
#include "platform/folders.h"

namespace quarlo_model {

using namespace quarlo_event;

namespace {
bool isRelative(const String* path) { return path && path->view().starts_with("./"); }

// A path is looked for beside the project from its last "./" on, with which a folder begins: "" for others.
std::string nameBesideProject(const String* path) {
  const size_t at = ("/" + textOf(path)).rfind("/./");
  return at == std::string::npos ? "" : textOf(path).substr(at + 2);
}
}  // namespace

std::string StandardModule::audioFileFor(const String* path) const {
  return path ? KaleiFile::autoRelateAudioFilePath(path->str(), textOf(pathName_)) : "";
}

void StandardModule::handleFileMessage(FileMessage& message) {
  const String* project = message.getPathName();
  switch (message.getEventType()) {
    case kFileWillBeSaved:
      return audioFilesWillBeSaved(message);
    case kFileWasSaved: {
      const auto own = std::exchange(ownPaths_, {});
      if (own.empty() || !message.isUndone()) return;
      pathName_ = own[0];
      size_t i = 1;
      return manageAudioFilePaths([&](String*) { return i < own.size() ? own[i++].get() : nullptr; });
    }
    case kFileWasLoaded: {  // perhaps moved since it was saved, with its folder
      bool isBeside = false;
      const auto exists = [](const std::string& file) { return platform::factsOf(file).exists; };
      manageAudioFilePaths([&](String* path) {
        // What was kept after a crash has modules that came from elsewhere, and their samples are still there.
        const bool isElsewhere = message.getRecoveredFile() && exists(audioFileFor(path));
        if (isRelative(path) && !isBeside && !isElsewhere && !textOf(project).empty())
          isBeside = exists(KaleiFile::autoRelateAudioFilePath(path->str(), project->str()));
        const std::string name = nameBesideProject(path);  // audioFilesWillBeSaved() marks one that it can't find
        if (name.empty() || isRelative(path) || textOf(project).empty() || exists(audioFileFor(path))) return path;
        const std::string here = KaleiFile::autoRelateAudioFilePath("././" + name, project->str());
        return exists(here) ? String::newFromCString(mm(), here) : path;
      });
      if (isBeside) pathName_ = String::newFromCString(mm(), project->view());
    }
  }
}

void StandardModule::keepNamesOfLostSamples(KaleiFile& project) {
  manageAudioFilePaths([&](String* path) {
    const std::string file = audioFileFor(path), name = nameBesideProject(path);
    if (file.empty() || platform::factsOf(file).exists) return path;
    project.keepSampleName(file);
    if (!name.empty()) project.keepSampleName("./" + name);
    return path;
  });
}

void StandardModule::audioFilesWillBeSaved(FileMessage& message) {
  const String* target = message.getPathName();
  if (!target || message.isAutosave()) return;
  ownPaths_ = {pathName_};
  manageAudioFilePaths([this](String* path) {
    ownPaths_.push_back(path);
    return path;
  });
  const bool moves = pathName_ && !pathName_->equals(target);
  const auto* file = as<KaleiFile>(message.getKaleiFile());
  bool hasAny = false;
  manageAudioFilePaths([&](String* path) -> String* {
    if (!path) return path;
    hasAny = true;
    std::string kept = path->str();
    const std::string own = audioFileFor(path);
    std::optional<std::string> copy;
    if (message.getCopyAudioFiles() || platform::isTemporary(own)) {
      copy = file->copyAudioFileToMediaFolder(kept, moves ? pathName_->str() : "");
      if (!copy) message.addMissing(path->view());
      if (copy && !copy->empty()) kept = *copy;
    }
    // The new place may have another file of that name, or the only one that is left.
    const bool isLost = !platform::factsOf(own).exists;
    const auto isThere = [&](const std::string& there) {
      return isLost ? platform::factsOf(there).exists : platform::haveSameBytes(own, there);
    };
    // Else it stays where it is. The path of a lost one gets a "/./", which says that its folder may still follow.
    if (!copy && moves && isRelative(path) && !isThere(file->autoRelateAudioFilePath(kept)))
      kept = isLost ? KaleiFile::autoRelateAudioFilePath("./" + kept, pathName_->str()) : own;
    return path->equals(kept.c_str()) ? path : String::newFromCString(mm(), kept);
  });
  if (hasAny) pathName_ = String::newFromCString(mm(), target->view());
}

void StandardModule::haveAudioFilesRead(ArrayList* paths, const AudioFileRequest& request, MediaBufferAudio* current) {
  Domain* domain = getDomain();
  if (!domain || !engineContext_) return;
  ParamValueArray* numbers = ParamValueArray::newArray(mm(), 7);
  numbers->add(float(engineContext_->sampleRate));
  for (const int number : {int(request.forSampler), request.buffer, request.loadAction, request.numFrames,
                           int(request.isUndo), request.multiplyFraction})
    numbers->add(number);
  ArrayList* arguments = ArrayList::newArray(mm(), 3);
  arguments->add(numbers);
  arguments->add(paths);
  if (pathName_) arguments->add(pathName_->clone());
  domain->sendMessage(StandardMessage::newStandardMsg(
      mm(), kReadAudioFile, getEntityId(), domainEntity(quarlo_base::kDispatcherDomain), arguments, cloneOf(current)));
}

}  // namespace quarlo_model
