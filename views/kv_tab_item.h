/*
 * Holds one tab's title, optional colour and tag, together with the offset and width that the tab
 * strip computes and stores here for drawing and hit tests.
 */
#pragma once
#include <optional>
#include <string>

#include "platform/ui/color.h"

// One tab of a KVTabsButton.
class KVTabItem {
 public:
  KVTabItem(std::string title, std::optional<ui::Color> color, int tag)
      : _title(std::move(title)), _color(color), _tag(tag) {}

  const std::string& title() const { return _title; }
  void setTitle(std::string title) { _title = std::move(title); }
  std::optional<ui::Color> color() const { return _color; }  // none: the strip's
  void setColor(std::optional<ui::Color> color) { _color = color; }
  int tag() const { return _tag; }
  void setTag(int tag) { _tag = tag; }
  float baseOffset() const { return _baseOffset; }  // where it begins
  void setBaseOffset(float offset) { _baseOffset = offset; }
  float tabWidth() const { return _tabWidth; }
  void setTabWidth(float width) { _tabWidth = width; }

 private:
  std::string _title;
  std::optional<ui::Color> _color;
  int _tag;
  // Start values only: KVTabsButton::recalcLayout() overwrites both, the width from the title and
  // the offset from the tabs before it.
  float _baseOffset = 0, _tabWidth = 80;
};
