#pragma once
#include <lilv/lilv.h>

#include <map>
#include <memory>
#include <set>

#include "platform/units/lv2/lv2_bundle.h"
#include "platform/units/unit.h"

namespace platform {

template <auto kFree>
struct LilvFree {
  void operator()(auto* thing) const { kFree(thing); }
};
using OwnedLilvNode = std::unique_ptr<LilvNode, LilvFree<lilv_node_free>>;
using OwnedLilvState = std::unique_ptr<LilvState, LilvFree<lilv_state_free>>;

struct Lv2Port {
  enum Type { kAudio, kControl, kCv, kAtom, kIgnored };  // the last is of a kind that we lack, and may stay unconnected
  uint32_t index = 0;
  Type type = kIgnored;
  bool isInput = false;
  std::string symbol;
  bool takesMidi = false, takesPosition = false, isMain = false;  // of atom ports, as the next
  size_t minimumSize = 0;
  bool reportsLatency = false;
};

// A plug-in's own editor.
struct Lv2Editor {
  std::string uri, bundle, binary;
};

// The descriptions of a few bundles. Reading one can crash or hang: the program reads only those that the probe has
// read before it. One thread at a time.
class Lv2World {
 public:
  Lv2World();
  LilvWorld* get() const { return world_.get(); }
  void loadBundle(const std::string& folder);
  const LilvPlugin* plugin(const std::string& uri);  // null: in none of its bundles

  static Lv2Bundle list(const std::string& folder);
  std::optional<std::vector<Lv2Port>> portsOf(const LilvPlugin*);  // none: it needs a port or feature that we lack
  UnitParam paramOf(const LilvPlugin*, const Lv2Port& controlInput, double rate);
  std::optional<Lv2Editor> editorOf(const LilvPlugin*);  // one that needs X11 and no toolkit of its host's
  bool hasDefaultState(const LilvPlugin*);
  bool readsBlockLength(const LilvPlugin*);
  OwnedLilvState stateOf(const std::string& uri, LV2_URID_Map*);  // of a preset; of a plug-in: its default

 private:
  const LilvNode* node(const std::string& uri);
  std::string textOf(const LilvNode* subject, const char* predicate);  // "": it has none
  bool hasFeaturesFor(const LilvPlugin*);
  std::optional<Lv2Plugin> describe(const LilvPlugin*, const std::string& folder);
  std::vector<Lv2Preset> presets(const std::string& folder);

  std::unique_ptr<LilvWorld, LilvFree<lilv_world_free>> world_;
  std::map<std::string, OwnedLilvNode> nodes_;
  std::set<std::string> bundles_;
};

}  // namespace platform
