/*
 * Finds, keeps and stores the state of a hosted unit's preset. Reading tries the media folders
 * first and the user's load path second, and both ways end in setClassInfo. That puts the state
 * into a process-wide list as well as the preset, so dropping a preset never frees a large string
 * on the spot. Writing puts the state into the media folder.
 */
#include "model/rack/device/au_preset_meta.h"

#include <mutex>

#include "platform/files.h"
#include "platform/units/unit.h"

namespace quarlo_model {

namespace {
constexpr uint64_t kMaxStateBytes = 64 << 20;
constexpr uint32_t kPresetFileIsLost = 2;  // a flag

// The mutex guards the list, not the strings, which are const and can be read without it.
struct KeptClassInfos {
  std::mutex mutex;
  std::vector<std::shared_ptr<const std::string>> all;
};
KeptClassInfos& keptClassInfos() {
  static auto* kept = new KeptClassInfos;  // never destroyed: presets may end after it would
  return *kept;
}
}  // namespace

void AuPresetMeta::fields(Fields& f) {
  f.segment();
  f.ref(presetName);
  f.ref(loadPath);
  f.ref(mediaFileName);
  f.s32(presetNum);
  f.s32(tag);
  f.u32(flags);
  f.ref(sessionPath);
}

std::string AuPresetMeta::fileIn(const std::string& folder) const {
  const std::string name = textOf(mediaFileName);
  // A name with a slash gives "", so "../x" cannot lead out of the folder.
  return folder.empty() || name.empty() || name.find('/') != std::string::npos ? "" : folder + "/" + name;
}

void AuPresetMeta::setClassInfo(std::string state) {
  classInfo_ = std::make_shared<const std::string>(std::move(state));
  // The assignment above has let go of the preset's former state, so this call can already free
  // it. It must come before the lock, since it takes the same mutex, which is not recursive.
  freeUnusedClassInfos();
  const std::lock_guard lock(keptClassInfos().mutex);
  keptClassInfos().all.push_back(classInfo_);
}

void AuPresetMeta::freeUnusedClassInfos() {
  const std::lock_guard lock(keptClassInfos().mutex);
  // A count of 1 means that only this list still holds the state. No preset is left to copy it
  // from, so the count cannot rise again meanwhile.
  std::erase_if(keptClassInfos().all, [](const auto& state) { return state.use_count() == 1; });
}

// Paths in projects may come from anybody, and what they lead to goes with the project from then on.
bool AuPresetMeta::readClassInfoFromLoadPath(const platform::UnitId& unit) {
  auto state = loadPath ? platform::readFile(loadPath->str(), kMaxStateBytes) : std::nullopt;
  const auto list = state ? platform::parsePropertyList(*state) : std::nullopt;
  if (loadPath && !list) error("AuPresetMeta.readClassInfoFromFile, null class info\n");
  // The checks come before any change, so a failed read leaves the former state and name in place.
  if (!list || !platform::isStateOf(unit, *list)) return false;
  setClassInfo(std::move(*state));
  presetName = String::newFromCString(mm(), platform::textOf(*list, "name").value_or("unknown"));
  return true;
}

void AuPresetMeta::readClassInfo(const std::vector<std::string>& folders, const platform::UnitId& unit) {
  for (const std::string& folder : folders)
    if (auto state = platform::readFile(fileIn(folder), kMaxStateBytes)) return setClassInfo(std::move(*state));
  error("GenericAuModule.loadAuPresetsFromMediaFolder, can't find preset file: %s\n",
        mediaFileName ? mediaFileName->getCString() : "");
  // Only a preset with a load path can be marked as lost. One without a path just leaves the error
  // above in the log.
  if (loadPath && !readClassInfoFromLoadPath(unit)) flags |= kPresetFileIsLost;
}

std::error_code AuPresetMeta::writeClassInfo(const std::string& folder) const {
  const std::string path = fileIn(folder);
  // Having no state counts as success, and is tested first so that such a preset needs no file
  // name.
  if (!classInfo_) return {};
  if (path.empty()) return std::make_error_code(std::errc::no_such_file_or_directory);
  const auto there = platform::readFile(path, kMaxStateBytes);
  // A missing file compares unequal to the state, so it is written; an identical one is left
  // untouched.
  return there == *classInfo_ ? std::error_code() : platform::writeFile(path, *classInfo_);
}

}  // namespace quarlo_model
