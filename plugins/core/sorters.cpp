/*
 * Orders a list of objects in place by a subclass's compare(), here audio units by maker and
 * plug-in name.
 */
#include "plugins/core/sorters.h"

#include <algorithm>
#include <vector>

#include "model/rack/device/audio_unit_meta.h"

void quarlo_base::QuickSorter::sort() {
  const auto comesFirst = [this](const Ref<Object>& a, const Ref<Object>& b) { return compare(a, b) < 0; };
  // A list already in order is left unwritten.
  if (std::is_sorted(list_->begin(), list_->end(), comesFirst)) return;
  std::vector<Ref<Object>> items(list_->begin(), list_->end());
  std::sort(items.begin(), items.end(), comesFirst);
  // The copies hold references, so overwriting a slot cannot free an element still to be placed.
  for (size_t i = 0; i < items.size(); ++i) list_->set(i, items[i]);
}

int quarlo_model::AudioUnitMetaSorter::compare(const Object* a, const Object* b) const {
  const auto names = [](const Object* object) {
    const auto text = [](const String* name) { return name ? name->view() : std::string_view(); };
    const auto& unit = as<const AudioUnitMeta>(*object);
    return std::pair(text(unit.manufName), text(unit.pluginName));
  };
  // Equal pairs give 0.
  return names(a) < names(b) ? -1 : names(a) > names(b);
}
