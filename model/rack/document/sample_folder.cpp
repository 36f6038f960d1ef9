// The samples in a project's media folder.
#include <filesystem>

#include "model/media/files/file_names.h"
#include "model/rack/document/kalei_file.h"
#include "platform/files.h"
#include "platform/folders.h"

namespace quarlo_model {

namespace {
// Copies a sample under its name, or, where another sample has that, under the next free one: Kick-1.aiff. Answers the
// name; "": it failed.
std::string copyBeside(const std::string& source, const std::string& folder, const std::string& name,
                       const std::set<std::string>& given) {
  const std::string extension(extensionOf(name));
  const std::string stem(withoutExtension(name));
  std::string candidate = name;
  const auto isTaken = [&](const std::string& path) { return given.contains(path) || platform::factsOf(path).exists; };
  // Each round tries one name. If Kick.aiff and Kick-1.aiff hold other sounds, the third test is
  // for Kick-2.aiff.
  for (int n = 1; isTaken(folder + "/" + candidate); ++n) {
    // The same sample is already there, so its name serves again and no second copy is made.
    if (platform::haveSameBytes(source, folder + "/" + candidate)) return candidate;
    candidate = stem + "-" + std::to_string(n) + (extension.empty() ? "" : "." + extension);
  }
  const std::string target = folder + "/" + candidate;
  // The name can hold folders of its own, as in Drums/Kick.aiff, and these may not exist yet.
  platform::makeFolders(std::filesystem::path(target).parent_path().string());
  // A file that took the name since the test is not overwritten: the copy fails instead.
  return platform::copyFile(source, target, platform::IfExists::fail) ? "" : candidate;
}

// What follows "./" in a stored path, without detours; "" when it leads out of the folder.
std::string insideFolder(const std::string& path) {
  // Normalising first shows where a path really leads: a/../../Kick.aiff becomes ../Kick.aiff and
  // is refused, a/../Kick.aiff becomes Kick.aiff.
  const std::filesystem::path rest = std::filesystem::path(path.substr(2)).lexically_normal();
  const bool leavesIt = rest.is_absolute() || rest.empty() || *rest.begin() == "..";
  return leavesIt || !rest.has_filename() || rest == "." ? "" : rest.string();
}
}  // namespace

std::string KaleiFile::autoRelateAudioFilePath(const std::string& path, const std::string& base) {
  if (path.starts_with("~")) return platform::homeFolder() + path.substr(1);
  // Without a base, a relative path comes back as it is.
  if (base.empty() || !path.starts_with("./")) return path;
  return mediaPathFor(base) + "/AudioSamples/" + path.substr(2);
}

// An empty answer means that the stored path can stay, a missing one that the copy failed.
std::optional<std::string> KaleiFile::copyAudioFileToMediaFolder(const std::string& audioPath,
                                                                 const std::string& previousProject) const {
  const bool local = audioPath.starts_with("./");
  if (local && previousProject.empty()) return "";
  const std::string samples = getAudioSamplesPath();
  // A sample with a relative path keeps its subfolders; one from elsewhere keeps its file name
  // alone.
  const std::string name = local ? insideFolder(audioPath) : std::string(fileNameOf(audioPath));
  const std::string copied = samples.empty() || name.empty()
                                 ? ""
                                 : copyBeside(autoRelateAudioFilePath(local ? "./" + name : audioPath, previousProject),
                                              samples, name, keptSamples_);
  if (copied.empty()) {
    error("KaleiFile.copyAudioFileToMediaFolder, error, audioPath: %s\n", audioPath.c_str());
    return {};
  }
  // A relative path changes only if the copy had to take another name, such as ./Kick-1.aiff for
  // ./Kick.aiff.
  return local && copied == name ? "" : "./" + copied;
}

bool KaleiFile::audioFileIsFromMediaFolder(std::string_view path) const {
  return path.find(getProjectName() + ".media") != std::string_view::npos;
}

}  // namespace quarlo_model
