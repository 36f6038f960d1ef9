#include "views/resources.h"

#include <dlfcn.h>

#include <filesystem>

namespace fs = std::filesystem;

namespace {

// Beside the binary or above it: in a build folder, a bundle, or an installation's share folder.
fs::path findFolder() {
  Dl_info binary{};
  std::error_code failure;
  if (!dladdr(reinterpret_cast<const void*>(&resourcePath), &binary) || !binary.dli_fname) return {};
  fs::path folder = fs::canonical(binary.dli_fname, failure).parent_path();
  for (int level = 0; level < 4 && !folder.empty(); ++level, folder = folder.parent_path())
    for (const char* name : {"resources", "Resources", "share/kaleidorum"})
      if (fs::is_directory(folder / name / "images", failure)) return folder / name;
  return {};
}

}  // namespace

std::string resourcePath(std::string_view name) {
  static const fs::path folder = findFolder();
  return (folder / name).string();
}
