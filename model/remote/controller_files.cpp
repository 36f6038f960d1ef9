/*
 * Reads and writes controller set-ups as text files, one set-up to a file: a magic number, a file
 * header, then the spec. Reading the folder gathers the specs that pass the checks, and each
 * remembers the path it came from. Saving derives the path from the spec's name and uses the
 * remembered one to remove the file of a former name.
 */
#include <algorithm>

#include "model/media/files/file_header.h"
#include "model/media/files/kalei_file_utils.h"
#include "model/remote/controller_spec.h"
#include "model/runtime/base/text_stream.h"

namespace quarlo_model {

using quarlo_base::print;

static constexpr uint64_t kLargestFile = 16 << 20;

void KaleiFileUtils::readAllControllerSpecs(MemoryManager* mm, quarlo_base::ArrayList* specs) {
  const std::string folder = getPathnameForControllerSpecs();
  std::vector<std::string> names = platform::entriesOf(folder);
  for (const std::string& name : names) {
    if (!name.ends_with(".qcs")) continue;
    print("found spec file: %s\n", name.c_str());
    // A file that can't be used gives null and is left out, so it doesn't keep the others from
    // loading.
    if (ControllerSpec* spec = readControllerSpecFile(mm, folder + "/" + name)) specs->add(spec);
  }
  print("KaleiFileUtils.readAllCtlrSpecs, num specs: %zu\n", specs->size());
}

ControllerSpec* KaleiFileUtils::readControllerSpecFile(MemoryManager* mm, const std::string& path) {
  print("read spec file: %s\n", path.c_str());
  // A file that can't be read becomes an empty text, which can't pass both checks below.
  const std::string text = platform::readFile(path, kLargestFile).value_or("");
  const auto stream = quarlo_base::TextFileObjectInputStream::newStreamWithBuffer(mm, text);
  if (stream->readMagicNumber() != getControllerSpecMagicCode()) {
    print("ERROR KCRemoteSetupCtlr: illegal magic number for file: %s\n", path.c_str());
    return nullptr;
  }
  // Tested before objects are read, so that half a set-up is not returned as a whole one.
  if (!text.ends_with('\n')) {
    print("ERROR KCRemoteSetupCtlr: file is cut off: %s\n", path.c_str());
    return nullptr;
  }
  while (Object* object = stream->readObject()) {
    auto* spec = dynamic_cast<ControllerSpec*>(object);  // the file's header comes before it
    if (!spec || !spec->name) continue;
    spec->filePath = String::newFromCString(mm, path);
    return spec;
  }
  print("ERROR KCRemoteSetupCtlr: no controller setup in file: %s\n", path.c_str());
  return nullptr;
}

bool KaleiFileUtils::writeControllerSpecFile(ControllerSpec* spec, const std::string& path) {
  quarlo_base::TextFileObjectOutputStream out(path);
  out.writeMagicNumber(getControllerSpecMagicCode());
  constexpr unsigned kFileVersion = 1, kProductVersion = 310, kBuildVersion = 45;  // that these files have always had
  out.writeObject(FileHeader::newFileHeader(spec->mm(), kFileVersion, kProductVersion, 0, kBuildVersion));
  out.writeObject(spec);
  // Write errors are asked for only here, on closing.
  const int failure = out.close();
  if (failure) print("ERROR KCRemoteSetupCtlr: can't write file: %s error: %d\n", path.c_str(), failure);
  return !failure;
}

bool KaleiFileUtils::saveControllerSpecFile(ControllerSpec* spec) {
  const std::string folder = getPathnameForControllerSpecs();
  if (folder.empty()) {
    print("KCRemoteSetupCtlr NO SPECS PATH!\n");
    return false;
  }
  std::string name = textOf(spec->name);
  // A slash would be taken for a folder: "Kick/Snare" is saved as "Kick_Snare.qcs".
  std::ranges::replace(name, '/', '_');
  const std::string path = folder + "/" + name + ".qcs";
  // The old file goes only after the new one is written, so a failed save loses nothing and leaves
  // the spec marked as modified.
  if (!writeControllerSpecFile(spec, path)) return false;
  const std::string old = textOf(spec->filePath);
  if (!old.empty() && old != path && platform::removeFile(old))
    print("ERROR KCRemoteSetupCtlr: can't delete file: %s\n", old.c_str());
  spec->filePath = String::newFromCString(spec->mm(), path);
  spec->modified.value = false;
  return true;
}

}  // namespace quarlo_model
