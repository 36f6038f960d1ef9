/*
 * Keeps a sample's path and the project it is relative to in step with loading and saving. An
 * ordinary save moves both to the new target for good. An export does so just while it is written:
 * willBeSaved puts the old values aside, and kFileWasSaved brings them back, so the two messages
 * must come as a pair.
 */
#include "model/document/stored_sample.h"

#include "model/document/kalei_file.h"
#include "platform/files.h"

namespace quarlo_model {

using namespace quarlo_event;

namespace {
std::string textOf(const String* text) { return text ? text->str() : ""; }
String* copyOf(const String* text) { return text ? String::newFromCString(text->mm(), text->view()) : nullptr; }
}  // namespace

std::string StoredSample::file() const {
  return path ? KaleiFile::autoRelateAudioFilePath(path->str(), textOf(project)) : "";
}

void StoredSample::handleFileMessage(const FileMessage& message) {
  switch (message.getEventType()) {
    case kFileWillBeSaved:
      return willBeSaved(message);
    case kFileWasSaved:
      if (!message.isExport()) return;
      path = std::exchange(ownPath_, nullptr);
      project = std::exchange(ownProject_, nullptr);
      return;
    case kFileWasLoaded: {  // perhaps moved since it was saved, with its folder
      if (!path || !path->view().starts_with("./") || !message.getPathName()) return;
      const std::string beside = KaleiFile::autoRelateAudioFilePath(path->str(), message.getPathName()->str());
      // The project changes only if the sample is really there; otherwise the old one still leads
      // to it.
      if (platform::factsOf(beside).exists) project = copyOf(message.getPathName());
      return;
    }
  }
}

void StoredSample::willBeSaved(const FileMessage& message) {
  // Comes before the early return, since the end of an export restores these values in any case.
  if (message.isExport()) {
    ownPath_ = path;
    ownProject_ = project;
  }
  const String* target = message.getPathName();
  if (!path || !target || message.isAutosave()) return;
  const bool moves = project && !project->equals(target);
  const KaleiFile* file = KaleiFile::newFile(path->mm(), target->view());
  // When the project moves without copying, file() must resolve the path while project is still
  // the old one.
  const std::string stored = message.getCopyAudioFiles()
                                 ? file->copyAudioFileToMediaFolder(path->str(), moves ? project->str() : "")
                             : moves ? this->file()
                                     : "";
  if (!stored.empty()) path = String::newFromCString(path->mm(), stored);
  project = copyOf(target);
}

}  // namespace quarlo_model
