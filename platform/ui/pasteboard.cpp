/*
 * Looks up what a drag offers by type name; private types are searched in order, and the first
 * entry of a name wins.
 */
#include "platform/ui/pasteboard.h"

namespace ui {
namespace {
template <class T>
const T* lookUp(const std::vector<std::pair<std::string, T>>& entries, std::string_view type) {
  for (const auto& [name, value] : entries)
    if (name == type) return &value;
  return nullptr;
}
}  // namespace

bool Pasteboard::has(std::string_view type) const {
  if (type == kFiles) return !files.empty();
  if (type == kText) return !text.empty();
  // A private type counts as offered even if its list is empty, for which listFor gives null.
  return lookUp(data, type) || lookUp(lists, type);
}

const std::string* Pasteboard::dataFor(std::string_view type) const { return lookUp(data, type); }

const std::vector<std::string>* Pasteboard::listFor(std::string_view type) const {
  const auto* list = type == kFiles ? &files : lookUp(lists, type);
  return list && !list->empty() ? list : nullptr;
}

}  // namespace ui
