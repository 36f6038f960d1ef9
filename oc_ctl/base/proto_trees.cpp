// The trees of module types, and how the hosted units get into them.
#include <algorithm>

#include "model/runtime/base/array_list.h"
#include "model/runtime/base/hash_map.h"
#include "model/runtime/events/dispatcher_ids.h"
#include "oc_ctl/base/kc_main_ctlr.h"
#include "oc_ctl/base/proto_tree.h"

using quarlo_base::ArrayList;
using quarlo_base::HashMap;

namespace {

HashMap* protoNodeNamed(const ArrayList* nodes, const std::string& name) {
  for (size_t i = 0; nodes && i < nodes->size(); ++i)
    if (auto* node = nodes->get<HashMap>(i); node && textOf(node->get(proto_tree::Name)) == name) return node;
  return nullptr;
}

ArrayList* protoChildrenOf(const HashMap* node) { return node ? node->get<ArrayList>(proto_tree::Children) : nullptr; }

void appendClones(const ArrayList* nodes, ArrayList& to) {
  for (size_t i = 0; nodes && i < nodes->size(); ++i) to.add(nodes->get(i)->clone());
}

// A maker's units can come in several chunks.
void addAuProtoChildren(HashMap& maker, ArrayList& group) {
  if (ArrayList* known = protoChildrenOf(protoNodeNamed(&group, textOf(maker.get(proto_tree::Name)))))
    appendClones(protoChildrenOf(&maker), *known);
  else
    group.add(maker.clone());
}

}  // namespace

void KCMainCtlr::setTopLevelProtoTree(ArrayList& trees) {
  protoTreeList_ = cloneOf(&trees);
  protoTreesChanged();
  // New trees have no units. Asked twice, the dispatcher would list each of them twice.
  for (const unsigned request : {quarlo_event::kGetAuSynths, quarlo_event::kGetAuEffects})
    sendEvent(request, nullptr, nullptr, dispatcherEid());
}

ArrayList* KCMainCtlr::getProtoTreeChildList(const std::string& group, size_t tree) const {
  const auto* root = protoTreeList_ ? protoTreeList_->get<HashMap>(tree) : nullptr;
  return protoChildrenOf(protoNodeNamed(protoChildrenOf(root), group));
}

void KCMainCtlr::addProtoTrees(const ArrayList& nodes, const std::string& group) {
  for (const size_t tree : {proto_tree::kStandard, proto_tree::kAdvanced})
    if (ArrayList* children = getProtoTreeChildList(group, tree)) appendClones(&nodes, *children);
  protoTreesChanged();
}

void KCMainCtlr::addProtoTreeChunk(const ArrayList& makers, const std::string& group) {
  for (const size_t tree : {proto_tree::kStandard, proto_tree::kAdvanced}) {
    ArrayList* children = getProtoTreeChildList(group, tree);
    for (size_t i = 0; children && i < makers.size(); ++i)
      if (auto* maker = makers.get<HashMap>(i)) addAuProtoChildren(*maker, *children);
  }
  protoTreesChanged();
}

// A plug-in's stack has no devices to itself: the settings of their modules would be of no use there.
bool KCMainCtlr::allowModulePresetFileInBrowser(const std::string& path) const {
  static constexpr const char* kOfDevices[] = {"Audio In", "Audio Out", "CV In", "CV Out", "MIDI Out", "MIDI In"};
  return !isPlugin() ||
         std::ranges::none_of(kOfDevices, [&](const char* name) { return path.find(name) != std::string::npos; });
}
