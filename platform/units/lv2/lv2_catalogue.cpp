/*
 * Finds the LV2 bundles in the setup's folders, has a separate process read them, and answers
 * questions about their plug-ins from the map that results. The first question runs read(), which
 * probes only the bundles whose stamp differs from the cached one and then writes the cache anew.
 * A trial gets a probe process of its own, which advances as the caller polls it.
 */
#include "platform/units/lv2/lv2_catalogue.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <sstream>

#include "platform/files.h"
#include "platform/folders.h"
#include "platform/log_file.h"
#include "platform/units/lv2/lv2_probe.h"
#include "platform/units/lv2/lv2_unit.h"
#include "platform/units/probe_process.h"

namespace platform {

Lv2Catalogue::Setup Lv2Catalogue::Setup::ofThisMachine() {
  constexpr const char* kUsualPath =
      "~/.lv2:/usr/local/lib/lv2:/usr/lib/lv2:/usr/lib/x86_64-linux-gnu/lv2:/usr/local/lib64/lv2:/usr/lib64/lv2";
  Setup setup;
  std::istringstream path(std::getenv("LV2_PATH") ? std::getenv("LV2_PATH") : kUsualPath);
  for (std::string folder; std::getline(path, folder, ':');) {
    // Only absolute folders are kept: "~/.lv2" becomes one through the home folder, while
    // "lib/lv2" and empty entries are dropped.
    if (folder.starts_with("~/")) folder.replace(0, 1, homeFolder());
    if (folder.starts_with('/')) setup.folders.push_back(folder);
  }
  if (const std::string support = applicationSupportFolder(); !support.empty())
    setup.cacheFile = support + "/Lv2Catalogue.plist";
  setup.probe = ProbeProcess::installedProgram();
  return setup;
}

// Listing -------------------------------------------------------------------------------------------------------------

namespace {
constexpr int64_t kLv2CacheFormat = 2;  // grows when the probe tells something else of the same bundle

struct BundleOnDisk {
  std::string path, stamp;  // the stamp changes with the name, size or time of any of its files
  int64_t modified = 0;
};

// The stamp decides whether a cached result still holds; the newest modification among the files
// becomes the version of the bundle's plug-ins.
BundleOnDisk lookAtBundle(const std::string& path) {
  BundleOnDisk bundle{path, ""};
  uint64_t sum = 0;  // their order doesn't count
  for (const std::string& file : filesBelow(path + "/")) {
    const FileFacts facts = factsOf(file);
    // With an error code the call doesn't throw when a file has just vanished; it returns the
    // minimum time, and that goes into the hash.
    std::error_code ignored;
    const auto time = std::filesystem::last_write_time(file, ignored).time_since_epoch().count();
    sum += std::hash<std::string>()(file + "\n" + std::to_string(facts.size) + "\n" + std::to_string(time));
    bundle.modified = std::max(bundle.modified, facts.modified);
  }
  bundle.stamp = std::to_string(sum);
  return bundle;
}

std::vector<BundleOnDisk> findBundles(const std::vector<std::string>& folders) {
  std::vector<BundleOnDisk> found;
  for (const std::string& folder : folders) {
    std::vector<std::string> names = entriesOf(folder);
    for (const std::string& name : names) {
      const std::string path = folder + "/" + name;
      // The manifest is what makes a folder a bundle. A path that was found already, as when a
      // folder is named twice, isn't taken again.
      if (!factsOf(path + "/manifest.ttl").exists || std::ranges::count(found, path, &BundleOnDisk::path)) continue;
      if (propertyListText({{"path", path}})) found.push_back(lookAtBundle(path));  // else we couldn't name it
    }
  }
  return found;
}

const PropertyList* listIn(const PropertyList& list, const std::string& key) {
  const auto found = list.find(key);
  return found == list.end() ? nullptr : std::get_if<PropertyList>(&found->second);
}
}  // namespace

// A bundle that ends the probe has an empty result, and a new probe goes on behind it. One that is too slow has none:
// the machine may be busy, so the next start tries it again.
void Lv2Catalogue::probe(std::vector<std::string> bundles, PropertyList& results) const {
  while (!bundles.empty()) {
    ProbeProcess process(setup_.probe, lv2ListingRequest(bundles), setup_.longestListing);
    if (!process.hasStarted()) return writeLog("LV2: kaleidorum-probe can't be started; no new plug-ins are listed\n");
    // Reports come in the order of the request, so each belongs to the bundle in front. The loop's
    // step removes that one even when its report failed to come. If B of A, B and C crashes, A
    // keeps its report, B gets an empty list, and the next process starts with C.
    for (bool alive = true; alive && !bundles.empty(); bundles.erase(bundles.begin())) {
      const std::optional<PropertyList> report = process.awaitReport();
      alive = report.has_value();
      if (!process.wasTooSlow()) results[bundles.front()] = report.value_or(PropertyList());
      if (!alive)
        writeLog("LV2: left out, since reading it " + std::string(process.wasTooSlow() ? "takes too long" : "crashes") +
                 ": " + bundles.front() + "\n");
    }
  }
}

void Lv2Catalogue::read() {
  const std::vector<BundleOnDisk> bundles = findBundles(setup_.folders);
  // A cache that is absent, can't be read or has another format counts as empty, so every bundle
  // is probed. The results start empty and take over only bundles still on disk; removed ones thus
  // leave the cache when it is next written.
  PropertyList cache = readPropertyList(setup_.cacheFile).value_or(PropertyList()), results;
  if (integerOf(cache, "format") != kLv2CacheFormat) cache.clear();
  std::vector<std::string> unknown;
  for (const BundleOnDisk& bundle : bundles) {
    const PropertyList* known = listIn(cache, bundle.path);
    known&& textOf(*known, "stamp") == bundle.stamp ? void(results[bundle.path] = *known)
                                                    : unknown.push_back(bundle.path);
  }
  probe(unknown, results);

  std::vector<Lv2Preset> presets;
  for (const BundleOnDisk& bundle : bundles) {
    // A bundle without a result was too slow, or no probe could be started. It gets no stamp and
    // so stays unknown to the next start.
    if (!results.contains(bundle.path)) continue;
    auto& result = std::get<PropertyList>(results[bundle.path]);
    result["stamp"] = bundle.stamp;
    const Lv2Bundle found = lv2BundleFrom(result);
    for (const Lv2Plugin& plugin : found.plugins)
      entries_.try_emplace({plugin.id().subtype, plugin.id().maker}, Entry{plugin, uint64_t(bundle.modified)});
    presets.insert(presets.end(), found.presets.begin(), found.presets.end());
  }
  // Presets wait until all bundles are read, as they may lie in another bundle than their plug-in.
  // Sorting them first puts each plug-in's own list in order of label.
  std::ranges::stable_sort(presets, {}, &Lv2Preset::label);
  for (const Lv2Preset& preset : presets) {
    // Any kind would do here: the codes come from the URI alone, and the map's key leaves the kind
    // out.
    const UnitId id = lv2UnitId(0, preset.appliesTo);
    const auto entry = entries_.find({id.subtype, id.maker});
    if (entry != entries_.end() && !std::ranges::count(entry->second.plugin.presets, preset.uri, &Lv2Preset::uri))
      entry->second.plugin.presets.push_back(preset);
  }

  // With nothing newly probed, the file is left as it is.
  if (unknown.empty() || setup_.cacheFile.empty()) return;
  results["format"] = kLv2CacheFormat;
  makeFolders(std::filesystem::path(setup_.cacheFile).parent_path());
  if (const std::error_code failure = writePropertyList(setup_.cacheFile, results))
    writeLog("LV2: " + setup_.cacheFile + ": " + failure.message() + "\n");
}

const Lv2Catalogue::Entries& Lv2Catalogue::entries() {
  // Threads that ask at the same time wait for the one that reads. Nothing changes the map
  // afterwards, so the pointers that find() returns hold as long as the catalogue does.
  std::call_once(wasRead_, [this] { read(); });
  return entries_;
}

const Lv2Plugin* Lv2Catalogue::find(const UnitId& id) {
  const auto found = entries().find({id.subtype, id.maker});
  return found == entries().end() ? nullptr : &found->second.plugin;
}

std::vector<UnitDesc> Lv2Catalogue::installedUnits(UnitKind kind) {
  std::vector<UnitDesc> units;
  for (const auto& [codes, entry] : entries())
    if (entry.plugin.kind == kind) units.push_back({entry.plugin.id(), entry.plugin.name, entry.version});
  return units;
}

std::optional<UnitBuses> Lv2Catalogue::busesOf(const UnitId& id) {
  const Lv2Plugin* plugin = find(id);
  return plugin ? std::optional(plugin->buses()) : std::nullopt;
}

// Opening -------------------------------------------------------------------------------------------------------------

namespace {
// A project may hold fifty plug-ins: a few are tried at a time, and the limit of each runs from its own start.
class Lv2Trial final : public UnitTrial {
 public:
  // The trial has its own copies of the setup's values and a share in the counter, so it needs no
  // catalogue once it is made.
  Lv2Trial(const Lv2Catalogue::Setup& setup, PropertyList request, std::shared_ptr<std::atomic<int>> running)
      : probe_(setup.probe), limit_(setup.longestTrial), request_(std::move(request)), running_(std::move(running)) {}
  ~Lv2Trial() override { end(); }

  Verdict poll() override {
    constexpr int kMostAtOnce = 4;
    // A verdict is final. While four others run, a trial that hasn't started stays pending, and
    // only a later poll can start it.
    if (verdict_ != kPending || (!process_ && *running_ >= kMostAtOnce)) return verdict_;
    if (!process_) {
      ++*running_;
      process_.emplace(probe_, request_, limit_);
    }
    // The report is asked for first, so one that is there counts even if the process has ended
    // since.
    verdict_ = process_->takeReport() ? kPassed : process_->isOver() ? kFailed : kPending;
    if (verdict_ != kPending) end();
    return verdict_;
  }

 private:
  // This runs at the verdict and again on destruction. Whether process_ is set tells if the trial
  // still holds its place in the count, so the place is given back once.
  void end() {
    if (process_) --*running_;
    process_.reset();
  }

  const std::string probe_;
  const std::chrono::milliseconds limit_;
  const PropertyList request_;
  const std::shared_ptr<std::atomic<int>> running_;
  std::optional<ProbeProcess> process_;
  Verdict verdict_ = kPending;
};
}  // namespace

// The request carries the plug-in's whole description, so the probe can open it without listing
// its bundle again.
std::unique_ptr<UnitTrial> Lv2Catalogue::tryOut(const UnitId& id, const UnitTerms& terms, const UnitSetting& setting) {
  const Lv2Plugin* plugin = find(id);
  if (!plugin) return nullptr;
  return std::make_unique<Lv2Trial>(setup_, lv2TrialRequest(*plugin, id, terms, setting), trialsRunning_);
}

std::shared_ptr<Unit> Lv2Catalogue::open(const UnitId& id, const UnitTerms& terms) {
  const Lv2Plugin* plugin = find(id);
  return plugin ? openLv2Unit(*plugin, id, terms) : nullptr;
}

}  // namespace platform
