#pragma once
#include <map>
#include <optional>
#include <variant>

#include "platform/ui/color.h"
#include "platform/ui/ref.h"
#include "views/style_keys.h"

using StyleAttribute = std::variant<ui::Color, int>;

// The look that users gave to views, by style, kind of widget (scope) and part of a panel (area). A table answers for
// its own entries first, then for those of its parent: view, controller, parent controller, root.
class KVStyleTable {
 public:
  static constexpr int attributeKeyForStyle(int style, int scope, int area) {
    return style + scope * 100 + area * 10000;
  }
  static constexpr bool styleKeyIsColor(int key) {
    return key % 100 >= style::MainColor && key % 100 <= style::TextColor;
  }

  // The look of a view that nobody changed.
  static ui::Ref<KVStyleTable> makeRoot();

  void setAttribute(StyleAttribute, int style, int scope, int area);
  void clearAttributeForStyle(int style, int scope, int area);
  std::optional<StyleAttribute> getAttributeForStyle(int style, int scope, int area, bool searchParents = true) const;
  std::optional<ui::Color> colorForStyle(int style, int scope, int area) const;
  int numberForStyle(int style, int scope, int area) const;  // 0 when nobody says

  const std::map<int, StyleAttribute>& attributes() const { return _attributes; }
  void setAttributes(std::map<int, StyleAttribute> attributes) { _attributes = std::move(attributes); }
  const ui::Ref<KVStyleTable>& parent() const { return _parent; }
  void setParent(ui::Ref<KVStyleTable> parent) { _parent = std::move(parent); }

  ui::Ref<KVStyleTable> clone() const;  // without parent

 private:
  std::map<int, StyleAttribute> _attributes;
  ui::Ref<KVStyleTable> _parent;
};
