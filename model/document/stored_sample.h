#pragma once
#include "model/base/namespaces.h"
#include "model/base/string.h"
#include "model/events/file_message.h"

namespace quarlo_model {

// The path of a sample as a module keeps it: absolute, or "./Kick.aiff" in the media folder of a project. The module
// passes it every file message, so that the sample is found wherever the project is saved, moved or copied to.
class StoredSample {
 public:
  Ref<String> path;     // both are in the module's part of the file
  Ref<String> project;  // whose media folder "./" stands for

  std::string file() const;  // where the sample lies now; "": there is none
  void handleFileMessage(const quarlo_event::FileMessage&);

 private:
  void willBeSaved(const quarlo_event::FileMessage&);
  Ref<String> ownPath_, ownProject_;  // while a copy for elsewhere is written
};

}  // namespace quarlo_model
