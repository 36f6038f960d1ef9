#pragma once
#include "platform/ui/file_value.h"
#include "platform/ui/font_attrs.h"
#include "views/kv_menu.h"
#include "views/vector_icons.h"

// What an interface file calls by name. As those of platform/ui/file_value.h, they refuse what names nothing.
ui::Color colorIn(std::string_view value);
const ui::FontAttrs& fontIn(std::string_view value);
ui::Ref<KVMenu> menuIn(std::string_view value);
int imageIn(std::string_view value);
Icon iconIn(std::string_view value);
