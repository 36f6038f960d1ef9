#pragma once
#include <vector>

#include "views/kv_menu.h"

// The ready-made menus, each with its key. Controllers read the tags, so they are fixed.
std::vector<ui::Ref<KVMenu>> createStandardMenuModels();
