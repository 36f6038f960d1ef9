/*
 * Installs, updates and removes plug-ins and devices by copying files from the program's folder
 * into the library folder and, where hosts look elsewhere, by setting a link. A table describes
 * each component, and the methods work from its entries. stateOf() compares contents, and
 * checkInstallation() installs again what differs. Failures travel as text: an empty string means
 * success, and the first trouble ends the operation on that component. The setting of a component
 * is written after the files are done, so it records only what succeeded.
 */
#include "oc_ctl/app/installation.h"

#include <algorithm>
#include <filesystem>
#include <ranges>
#include <vector>

#include "platform/files.h"
#include "platform/folders.h"
#include "views/resources.h"

namespace {

namespace fs = std::filesystem;

// The first library is the one that stands for the whole: its presence means installed, and the
// link for hosts points to it. The list must therefore not be empty, and its order counts.
struct Deliverable {
  const char* name;
  const char* setting;                 // 1 after an install, 0 after an uninstall
  const char* folder;                  // in the library folder
  std::vector<const char*> libraries;  // what hosts load, then what that opens or starts
  bool hasWindows;                     // needs the resources beside it
  const char* hostFolder = nullptr;    // in the home folder: where hosts look. It gets a link.

  fs::path place(const fs::path& file = {}) const { return fs::path(platform::libraryFolder()) / folder / file; }
  fs::path library() const { return place(libraries.front()); }
  fs::path link() const { return fs::path(platform::homeFolder()) / hostFolder / libraries.front(); }
  // Compares the target written in the link, whether or not a file is there. A missing link or an
  // ordinary file gives an empty path and so false. Ask only when hostFolder is set, because
  // link() builds a path from it.
  bool isLinked() const {
    std::error_code noLink;
    return fs::read_symlink(link(), noLink) == library();
  }
};
// Indexed by Component, so the order here must be that of the enumerators.
const Deliverable kDeliverables[Installation::kNumComponents] = {
    {"AudioUnit plug-ins",
     "InstallAU",
     "Plug-Ins",
     {"KaleidorumAU.so", "KaleidorumAU.engine", "KaleidorumAUMX.so", "KaleidorumAUMX.engine"},
     true},
    {"VST plug-in", "InstallVST", "Plug-Ins", {"KaleidorumVST.so", "KaleidorumVST.engine"}, true, ".vst"},
    {"ReWire device", "InstallRWD", "Devices", {"Kaleidorum4RW.so", "kaleidorum-probe"}, false},
};
constexpr const char* kResourcesFolder = "resources";
constexpr const char* kLibraryPlaces[] = {".", "plugins", "rewire"};  // in the program's folder

bool isThere(const fs::path& path) { return platform::factsOf(path).exists; }

std::string troubleWith(const fs::path& path, std::error_code error) {
  return error ? path.string() + ": " + error.message() : "";
}

// Of two files, or of all that the first folder has. Links are followed.
bool haveSameContent(const fs::path& ours, const fs::path& theirs) {
  // The comparison goes one way: if our folder has a and b and theirs has a, b and c, they count
  // as the same. A missing counterpart, or a file against a folder, counts as different.
  const platform::FileFacts ourFacts = platform::factsOf(ours), theirFacts = platform::factsOf(theirs);
  if (!theirFacts.exists || ourFacts.folder != theirFacts.folder) return false;
  if (ourFacts.folder)
    return std::ranges::all_of(platform::entriesOf(ours),
                               [&](const std::string& name) { return haveSameContent(ours / name, theirs / name); });
  return platform::haveSameBytes(ours, theirs);
}

std::string copyInto(const fs::path& folder, const fs::path& item) {
  std::error_code error;
  fs::create_directories(folder, error);
  if (error) return troubleWith(folder, error);
  const fs::path target = folder / item.filename();
  // What is already the same is not written again, so repeating an install touches only what
  // changed.
  return haveSameContent(item, target) ? "" : troubleWith(target, platform::copyFile(item, target));
}

// A file of that name that is not our link stays, and is the trouble.
std::string linkForHosts(const Deliverable& deliverable) {
  if (!deliverable.hostFolder || deliverable.isLinked()) return "";
  const fs::path link = deliverable.link();
  std::error_code error;
  fs::create_directories(link.parent_path(), error);
  if (error) return troubleWith(link.parent_path(), error);
  fs::create_symlink(deliverable.library(), link, error);
  return troubleWith(link, error);
}

std::string removeIfThere(const fs::path& path) {
  const std::error_code error = platform::removeFile(path);
  // A file that is already gone counts as removed, so an incomplete installation can be taken away
  // too.
  return error == std::errc::no_such_file_or_directory ? "" : troubleWith(path, error);
}

}  // namespace

Installation::Installation(platform::Settings settings, std::string programFolder)
    : settings_(std::move(settings)), programFolder_(std::move(programFolder)) {}

// Two levels up: from P/resources/views it gets P.
std::string Installation::ownFolder() { return fs::path(resourcePath("views")).parent_path().parent_path(); }

std::string Installation::ownLibrary(const char* name) const {
  // The first place that has the file wins, beginning with the program's folder itself.
  for (const char* place : kLibraryPlaces)
    if (const fs::path path = fs::path(programFolder_) / place / name; isThere(path)) return path;
  return "";
}

// Every build has the same number, so the content decides. What we don't have ourselves can't be outdated.
Installation::State Installation::stateOf(Component component) const {
  const Deliverable& deliverable = kDeliverables[component];
  // A lost link makes the component Missing, not Different, so checkInstallation() leaves it
  // alone.
  if (!isThere(deliverable.library()) || (deliverable.hostFolder && !deliverable.isLinked())) return State::Missing;
  for (const char* library : deliverable.libraries) {
    const std::string ours = ownLibrary(library);
    if (ours.empty()) return State::Current;
    if (!haveSameContent(ours, deliverable.place(library))) return State::Different;
  }
  const fs::path resources = fs::path(programFolder_) / kResourcesFolder;
  const bool complete = !deliverable.hasWindows || haveSameContent(resources, deliverable.place(kResourcesFolder));
  return complete ? State::Current : State::Different;
}

std::string Installation::install(Component component) const {
  const Deliverable& deliverable = kDeliverables[component];
  // Asked before copying, since afterwards a new installation can't be told from an older one.
  const bool isNew = !isThere(deliverable.library());
  const std::string trouble = copyFiles(component);
  if (trouble.empty()) {
    settings_.set(deliverable.setting, 1);
    return "";
  }
  // A first installation that failed halfway is taken away again. After a failed update the files
  // stay, as the component was there before.
  if (isNew) removeFiles(component);
  return "The " + std::string(deliverable.name) + " could not be installed.\n" + trouble;
}

std::string Installation::deinstall(Component component) const {
  const Deliverable& deliverable = kDeliverables[component];
  const std::string trouble = removeFiles(component);
  if (!trouble.empty()) return "The " + std::string(deliverable.name) + " could not be removed.\n" + trouble;
  settings_.set(deliverable.setting, 0);
  return "";
}

std::string Installation::checkInstallation() const {
  std::string troubles;
  for (const Component component : {kAu, kVst, kRwd}) {
    // Without a stored setting the component counts as wanted; a 0 from deinstall() keeps it from
    // being touched.
    const bool wanted = settings_.number(kDeliverables[component].setting).value_or(1) == 1;
    // Missing components are not installed here: this renews what is there and does not bring back
    // what was deleted by hand.
    if (!wanted || stateOf(component) != State::Different) continue;
    if (const std::string trouble = install(component); !trouble.empty()) troubles += trouble + "\n";
  }
  return troubles;
}

// In the order in which one needs the other: a host that looks meanwhile finds something whole.
std::string Installation::copyFiles(Component component) const {
  const Deliverable& deliverable = kDeliverables[component];
  if (platform::libraryFolder().empty()) return "There is no home folder.";
  // The whole list is made before the first copy, so a library that we lack is noticed while
  // nothing has been written yet.
  std::vector<std::pair<fs::path, fs::path>> copies;  // the folder, and what goes there
  if (deliverable.hasWindows) {
    const fs::path resources = fs::path(programFolder_) / kResourcesFolder;
    for (const std::string& name : platform::entriesOf(resources))  // one by one: some are links into the sources
      copies.emplace_back(deliverable.place(kResourcesFolder), resources / name);
  }
  // Resources go first, then the libraries from the last to the first, so each engine is in place
  // before the library in front of it, and the link comes at the very end.
  for (const char* library : deliverable.libraries | std::views::reverse) {
    copies.emplace_back(deliverable.place(), ownLibrary(library));
    if (copies.back().second.empty()) return std::string(library) + " is missing in " + programFolder_ + ".";
  }
  for (const auto& [folder, item] : copies)
    if (std::string trouble = copyInto(folder, item); !trouble.empty()) return trouble;
  return linkForHosts(deliverable);
}

std::string Installation::removeFiles(Component component) const {
  const Deliverable& deliverable = kDeliverables[component];
  std::vector<fs::path> own;
  // The link goes first, so that hosts don't find one that leads nowhere. A link or file that
  // isn't ours is not listed and stays.
  if (deliverable.hostFolder && deliverable.isLinked()) own.push_back(deliverable.link());
  for (const char* library : deliverable.libraries) own.push_back(deliverable.place(library));
  // Both plug-in entries use the same folder and so share its resources: removing one leaves them
  // there as long as the first library of the other exists.
  const bool othersNeedResources = std::ranges::any_of(kDeliverables, [&](const Deliverable& other) {
    return &other != &deliverable && other.hasWindows && isThere(other.library());
  });
  if (deliverable.hasWindows && !othersNeedResources) own.push_back(deliverable.place(kResourcesFolder));
  for (const fs::path& path : own)
    if (std::string trouble = removeIfThere(path); !trouble.empty()) return trouble;
  return "";
}
