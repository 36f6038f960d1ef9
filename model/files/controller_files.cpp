/*
 * Reads the controller setups from their folder into a list. A file that cannot be used is
 * reported and left out, and the others are still read.
 */
#include <algorithm>

#include "model/base/text_stream.h"
#include "model/files/kalei_file_utils.h"
#include "model/remote/controller_spec.h"

namespace quarlo_model {

using quarlo_base::print;

void KaleiFileUtils::readAllControllerSpecs(MemoryManager* mm, quarlo_base::ArrayList* specs) {
  const std::string folder = getPathnameForControllerSpecs();
  std::vector<std::string> names = platform::entriesOf(folder);
  std::sort(names.begin(), names.end());  // the same controllers in the same order at every start
  for (const std::string& name : names) {
    // The comparison heeds case, so a name that ends in .QCS is passed over.
    if (!name.ends_with(".qcs")) continue;
    print("found spec file: %s\n", name.c_str());
    // The list is added to, never emptied first.
    if (ControllerSpec* spec = readControllerSpecFile(mm, folder + "/" + name)) specs->add(spec);
  }
  print("KaleiFileUtils.readAllCtlrSpecs, num specs: %zu\n", specs->size());
}

ControllerSpec* KaleiFileUtils::readControllerSpecFile(MemoryManager* mm, const std::string& path) {
  print("read spec file: %s\n", path.c_str());
  quarlo_base::TextFileObjectInputStream stream(mm, path);
  if (stream.readMagicNumber() != getControllerSpecMagicCode()) {
    print("ERROR KCRemoteSetupCtlr: illegal magic number for file: %s\n", path.c_str());
    return nullptr;
  }
  // Takes the first named spec and skips any other object before it; a null object ends the
  // search. The path is set last, so it tells where the file was read from just now.
  while (Object* object = stream.readObject()) {
    auto* spec = dynamic_cast<ControllerSpec*>(object);  // the file's header comes before it
    if (!spec || !spec->name) continue;                  // without a name it was cut off
    spec->filePath = String::newFromCString(mm, path);
    return spec;
  }
  print("ERROR KCRemoteSetupCtlr: no controller setup in file: %s\n", path.c_str());
  return nullptr;
}

}  // namespace quarlo_model
