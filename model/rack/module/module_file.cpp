/*
 * Reads a module from a text file: the file must exist and begin with the right magic number, then
 * its objects are read to the end and the module is taken out of its wrapper.
 */
#include "model/media/files/kalei_file_utils.h"
#include "model/rack/module/module_wrapper.h"
#include "model/runtime/base/text_stream.h"
#include "platform/files.h"

namespace quarlo_model {

Module* KaleiFileUtils::readModule(MemoryManager* mm, const std::string& path, unsigned scope) {
  if (!platform::factsOf(path).exists) {
    logLine(kLogError, "KaleiFileUtils.readModule, file does not exist!\n");
    return nullptr;
  }
  TextFileObjectInputStream stream(mm, path);
  stream.setDefaultScope(scope);
  if (stream.readMagicNumber() != quarlo_base::kMagicCodeText) {
    logLine(kLogError, "KaleiFileUtils: illegal magic number for file!\n");
    return nullptr;
  }
  Module* module = nullptr;
  // Keeps hold of the entities while reading goes on, since only the end of the stream shows
  // whether they must leave their domain again.
  std::vector<Ref<Entity>> entities;
  while (Object* object = stream.readObject()) {
    if (auto* wrapper = dynamic_cast<ModuleWrapper*>(object)) module = wrapper->getModule();
    if (auto* entity = dynamic_cast<Entity*>(object)) entities.push_back(entity);
  }
  if (!module) {  // another kind of document: nobody will ask for what it held
    for (Entity* entity : entities) entity->removeFromDomain();
  }
  return module;
}

}  // namespace quarlo_model
