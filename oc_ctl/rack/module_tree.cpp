/*
 * Turns the catalogue's nested maps into a tree of nodes and serves it to the outline view. read()
 * filters the types and then assigns the paths; the outline's callbacks reach the nodes through
 * nodeOf(), where a null item stands for the root. A node with an empty reference is a folder, and
 * this one test decides expanding, adding and dragging.
 */
#include "oc_ctl/rack/module_tree.h"

#include "model/runtime/base/hash_map.h"
#include "oc_ctl/base/kc_controller.h"
#include "oc_ctl/base/proto_tree.h"
#include "views/kv_outline_text_cell.h"

using quarlo_base::ArrayList;
using quarlo_base::HashMap;
using ui::OutlineItem;

namespace {

// Works depth first, because a folder can be judged only after its children have been. Entries
// that aren't maps are skipped.
std::shared_ptr<ModuleTree::Node> readNode(const HashMap& map, const std::function<bool(const std::string&)>& isKnown) {
  auto node = std::make_shared<ModuleTree::Node>();
  node->name = textOf(map.get(proto_tree::Name));
  node->refString = textOf(map.get(proto_tree::TypeRef));
  const auto* children = map.get<ArrayList>(proto_tree::Children);
  for (size_t i = 0; children && i < children->size(); ++i) {
    const auto* child = children->get<HashMap>(i);
    if (auto made = child ? readNode(*child, isKnown) : nullptr) node->children.push_back(std::move(made));
  }
  // A folder stays if something is left in it, so a branch of unknown types vanishes up to its
  // top. A type depends on isKnown alone.
  const bool wanted = node->refString.empty() ? !node->children.empty() : isKnown(node->refString);
  return wanted ? node : nullptr;
}

// The root's path is empty, so its children start with their bare names: B inside A becomes "A/B".
void givePathsBelow(ModuleTree::Node& folder) {
  for (const auto& node : folder.children) {
    node->path = folder.path.empty() ? node->name : folder.path + "/" + node->name;
    givePathsBelow(*node);
  }
}

}  // namespace

void ModuleTree::read(const ArrayList& catalogue, const std::string& list,
                      const std::function<bool(const std::string&)>& isKnown) {
  root_ = {};
  for (size_t i = 0; i < catalogue.size(); ++i) {
    const auto* top = catalogue.get<HashMap>(i);
    if (!top || textOf(top->get(proto_tree::Name)) != list) continue;
    // If several lists bear the name, the last one that isn't empty replaces the others. With
    // none, the tree stays empty.
    if (const auto made = readNode(*top, isKnown)) root_ = *made;
  }
  givePathsBelow(root_);
}

int ModuleTree::numberOfChildren(const OutlineItem& item) { return int(nodeOf(item).children.size()); }
OutlineItem ModuleTree::child(int index, const OutlineItem& item) { return nodeOf(item).children[size_t(index)]; }
bool ModuleTree::isExpandable(const OutlineItem& item) { return nodeOf(item).refString.empty(); }
// The path tells apart folders of the same name under different parents.
std::string ModuleTree::persistentName(const OutlineItem& item) { return nodeOf(item).path; }

void ModuleTree::drawItem(const OutlineItem& item, ui::Canvas& canvas, ui::Rect cell, bool selected) {
  KVOutlineTextCell{nodeOf(item).name, selected}.drawInteriorWithFrame(canvas, cell);
}

void ModuleTree::doubleClicked(const OutlineItem& item) {
  if (const std::string& refString = nodeOf(item).refString; !refString.empty() && added) added(refString);
}

// False refuses the drag of a folder.
bool ModuleTree::writeItem(const OutlineItem& item, ui::Pasteboard& data) {
  const std::string& refString = nodeOf(item).refString;
  if (refString.empty()) return false;
  data.data.emplace_back("KaleiModuleProto", refString);
  return true;
}
