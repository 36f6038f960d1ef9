#pragma once
#include <memory>
#include <string>
#include <vector>

#include "model/runtime/base/array_list.h"
#include "platform/ui/outline_view.h"

// The module library as the outline shows it: folders, and in them the types that can be added to a stack.
class ModuleTree : public ui::OutlineSource {
 public:
  struct Node {
    std::string name, refString;  // a folder has no reference
    std::string path;             // a maker has a folder among the instruments and one among the effects
    std::vector<std::shared_ptr<Node>> children;
  };
  std::function<void(const std::string& refString)> added;  // by a double-click

  // From the dispatcher's catalogue: of the list with that name, all types that `isKnown`.
  void read(const quarlo_base::ArrayList& catalogue, const std::string& list,
            const std::function<bool(const std::string& refString)>& isKnown);

  int numberOfChildren(const ui::OutlineItem&) override;
  ui::OutlineItem child(int index, const ui::OutlineItem&) override;
  bool isExpandable(const ui::OutlineItem&) override;
  void drawItem(const ui::OutlineItem&, ui::Canvas&, ui::Rect cell, bool selected) override;
  std::string persistentName(const ui::OutlineItem&) override;
  void doubleClicked(const ui::OutlineItem&) override;
  bool writeItem(const ui::OutlineItem&, ui::Pasteboard&) override;

 private:
  Node root_;
  const Node& nodeOf(const ui::OutlineItem& item) const { return item ? *static_cast<const Node*>(item.get()) : root_; }
};
