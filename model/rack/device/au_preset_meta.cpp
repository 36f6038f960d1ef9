#include "model/rack/device/au_preset_meta.h"

#include "model/rack/device/audio_unit_meta.h"
#include "platform/files.h"
#include "platform/property_list.h"

namespace quarlo_model {

namespace {
constexpr uint64_t kMaxStateBytes = 64 << 20;

// Paths in projects may come from anybody, and what they lead to goes with the project from then on.
bool isStateOf(const ComponentId& unit, const std::string& path) {
  const auto list = platform::readPropertyList(path);
  const auto is = [&](const char* key, uint32_t code) {
    const auto number = list ? platform::integerOf(*list, key) : std::nullopt;
    return number && uint32_t(*number) == code;
  };
  return is("type", unit.type) && is("subtype", unit.subtype) && is("manufacturer", unit.manufacturer);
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
  f.own(classInfo);
}

std::string AuPresetMeta::fileIn(const std::string& folder) const {
  const std::string name = mediaFileName ? mediaFileName->str() : "";
  return folder.empty() || name.empty() || name.find('/') != std::string::npos ? "" : folder + "/" + name;
}

void AuPresetMeta::readClassInfo(const std::string& folder, const ComponentId& unit) {
  auto state = platform::readFile(fileIn(folder), kMaxStateBytes);
  if (!state) {
    error("GenericAuModule.loadAuPresetsFromMediaFolder, can't find preset file: %s\n",
          mediaFileName ? mediaFileName->getCString() : "");
    if (loadPath && isStateOf(unit, loadPath->str())) state = platform::readFile(loadPath->str(), kMaxStateBytes);
  }
  if (state) classInfo = String::newFromCString(mm(), *state);
}

std::error_code AuPresetMeta::writeClassInfo(const std::string& folder) const {
  const std::string path = fileIn(folder);
  if (!classInfo) return {};
  if (path.empty()) return std::make_error_code(std::errc::no_such_file_or_directory);
  const auto there = platform::readFile(path, kMaxStateBytes);
  return there && *there == classInfo->view() ? std::error_code() : platform::writeFile(path, classInfo->view());
}

}  // namespace quarlo_model
