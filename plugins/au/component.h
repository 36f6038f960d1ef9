#pragma once
#include <memory>

#include "plugins/au/unit_base.h"

// The two ways into a unit. Both lead to the same functions, and let no exception out.
namespace au {

struct Component {
  Status version;
  std::unique_ptr<UnitBase> (*make)();
};

Interface* factory(const Component&);  // null: out of memory
Status entry(const Component&, const EntryCall*, Interface* unit);

}  // namespace au
