/*
 * Lists the installed effects and instruments and keeps a cache file of the bus layouts chosen for
 * them. readAudioUnitInfo() comes first: it loads the cache and fills both lists, and until then
 * lookups find nothing and choices are not kept. Each later choice goes into the cache in memory
 * and then to the file.
 */
#include "model/library/audio_unit_info.h"

#include "model/media/files/file_header.h"
#include "model/media/files/kalei_file_utils.h"
#include "model/rack/device/module_io_config.h"
#include "model/runtime/base/text_stream.h"
#include "platform/files.h"

namespace quarlo_model {

namespace {
// Units with this maker code are left out of the lists.
constexpr uint32_t kOwnUnits = typeCode("Qz05");

// Null: there is none, or it is another file.
HashMap* basicReadAuInfoCache(MemoryManager* mm, const std::string& path) {
  if (!platform::factsOf(path).exists) return nullptr;
  quarlo_base::TextFileObjectInputStream stream(mm, path);
  if (stream.readMagicNumber() != KaleiFileUtils::getAuInfoCacheMagicCode()) {
    quarlo_base::print("Dispatcher: illegal magic number for au info cache!\n");
    return nullptr;
  }
  // The file holds a header before the map, so objects of other types are skipped; if there were
  // several maps, the last would win.
  HashMap* cache = nullptr;
  while (Object* object = stream.readObject())
    if (auto* found = dynamic_cast<HashMap*>(object)) cache = found;
  return cache;
}
}  // namespace

void AudioUnitInfo::readAudioUnitInfo(MemoryManager* mm, bool keepNewCache) {
  cache_ = basicReadAuInfoCache(mm, KaleiFileUtils::getPathnameForAuInfoCache());
  // Remembered now, because the next line fills cache_ and the difference would be lost. An
  // unusable file counts as new too, and is then replaced if keepNewCache is set.
  const bool isNew = !cache_;
  if (isNew) cache_ = HashMap::newHashMap(mm);
  effects_ = readAUComponents(mm, {platform::kEffectUnit, platform::kMusicEffectUnit});
  instruments_ = readAUComponents(mm, {platform::kInstrumentUnit});
  if (isNew && keepNewCache) writeAuInfoCache();
}

void AudioUnitInfo::writeAuInfoCache() const {
  const std::string path = KaleiFileUtils::getPathnameForAuInfoCache();
  if (path.empty()) return;
  quarlo_base::TextFileObjectOutputStream out(path);
  out.writeMagicNumber(KaleiFileUtils::getAuInfoCacheMagicCode());
  out.writeObject(FileHeader::newFileHeader(cache_->mm(), FileHeader::kPartVersion, FileHeader::kSupportFileVersion));
  out.writeObject(cache_);
  if (const int failure = out.close()) cache_->error("Dispatcher, %s: error %d\n", path.c_str(), failure);
}

ArrayList* AudioUnitInfo::readAUComponents(MemoryManager* mm, std::initializer_list<platform::UnitKind> kinds) const {
  const auto text = [mm](std::string_view s) { return String::newFromCString(mm, s); };
  ArrayList* list = ArrayList::newArray(mm);
  for (const platform::UnitKind kind : kinds) {
    // Without hosted units the loop runs over an empty vector, so the result is an empty list, not
    // null.
    for (const platform::UnitDesc& unit : units_ ? units_->installedUnits(kind) : std::vector<platform::UnitDesc>()) {
      if (unit.id.maker == kOwnUnits) continue;
      const std::string_view name = unit.name.empty() ? "Unknown Plugin" : std::string_view(unit.name);
      const auto [maker, plugin] = splitName(name);
      AudioUnitMeta* meta = AudioUnitMeta::newAuMeta(mm);
      meta->component = {unit.id.kind, unit.id.subtype, unit.id.maker};
      meta->name = text(name);
      meta->manufName = text(maker);
      meta->pluginName = text(plugin);
      meta->version = unit.version;
      list->add(meta);
    }
  }
  list->sort();
  return list;
}

// "Acme: Echo" gives Acme and Echo. The separator with the space is tried first, or Echo would
// keep a leading space. A name that begins with the colon, or ends right after it, stays whole.
// The results are views into name, so they are valid only as long as its text.
std::pair<std::string_view, std::string_view> AudioUnitInfo::splitName(std::string_view name) {
  for (const std::string_view separator : {": ", ":"}) {
    const size_t at = name.find(separator), rest = at + separator.size();
    if (at != std::string_view::npos && at > 0 && rest < name.size()) return {name.substr(0, at), name.substr(rest)};
  }
  return {name, name};
}

const AudioUnitMeta* AudioUnitInfo::getCachedMeta(const AudioUnitMeta& unit) const {
  // The key has to equal the one from getRefString(), under which cacheIoConfigList() stores the
  // entry.
  return cache_ ? cache_->get<AudioUnitMeta>(AudioUnitMeta::getRefStringForCompDesc(unit.component)) : nullptr;
}

// For this version of the unit: a later one is asked again.
void AudioUnitInfo::cacheIoConfigList(const AudioUnitMeta& unit, ArrayList* chosen) {
  if (!cache_) return;
  // A clone is stored, so the caller's unit keeps its own list of layouts.
  auto* meta = cloneOf(&unit);
  meta->ioConfigList = chosen;
  cache_->put(unit.getRefString(), meta);
  writeAuInfoCache();
}

ArrayList* AudioUnitInfo::buildIoConfigList(MemoryManager* mm, const AudioUnitMeta& unit) const {
  const auto buses = units_ ? units_->busesOf(unit.unitId()) : std::nullopt;
  if (!buses) unit.error("GenAU: auMeta->error finding component\n");
  // The qualified name reaches the free function; unqualified, it would find this method.
  return buses ? quarlo_model::buildIoConfigList(mm, *buses) : ArrayList::newArray(mm);
}

}  // namespace quarlo_model
