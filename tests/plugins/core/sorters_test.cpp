/*
 * Builds units from two-letter strings, the first letter as maker and the second as plug-in name,
 * sorts the list in place and reads the names back in order.
 */
#include "plugins/core/sorters.h"

#include <gtest/gtest.h>

#include "model/rack/device/audio_unit_meta.h"
#include "model/runtime/base/domain.h"

namespace quarlo_model {
namespace {

TEST(AudioUnitMetaSorter, SortsByMakerThenByName) {
  MemoryManager memory;
  Domain domain(memory, quarlo_base::kUiDomain);
  const quarlo_base::DomainScope scope(domain);
  ArrayList* units = ArrayList::newArray(&memory);
  for (const std::string_view names : {"bx", "az", "ba", "ay"}) {
    AudioUnitMeta* unit = as<AudioUnitMeta>(AudioUnitMeta::newMeta().create(&memory));
    unit->manufName = String::newFromCString(&memory, names.substr(0, 1));
    unit->pluginName = String::newFromCString(&memory, names.substr(1));
    units->add(unit);
  }
  AudioUnitMetaSorter(units).sort();
  std::string order;
  for (size_t i = 0; i < units->size(); ++i) order += units->get<AudioUnitMeta>(i)->pluginName->view();
  // The order is ay, az, ba, bx; sorted by name alone it would read axyz.
  EXPECT_EQ(order, "yzax");
}

}  // namespace
}  // namespace quarlo_model
