#pragma once
#include <vector>

#include "platform/ui/menus.h"
#include "platform/ui/widget.h"

namespace ui {

// Shows the chosen entry of its menu.
class PopUpButton : public Widget {
 public:
  using Widget::Widget;

  void setItems(std::vector<MenuEntry>);            // selects the first
  void setTitles(const std::vector<std::string>&);  // tags are the places
  int selectedIndex() const { return selected_; }  // -1: none
  int selectedTag() const;                         // 0 without a choice
  std::string selectedTitle() const;
  void selectIndex(int);

  bool acceptsFirstResponder() const override { return enabled(); }
  void drawRect(Canvas&, Rect) override;
  void mouseDown(const Event&) override;
  void keyDown(const Event&) override;
  bool setFileValue(std::string_view key, std::string_view value) override;  // items=A|B|C

 private:
  void openMenu();
  std::vector<MenuEntry> items_;
  int selected_ = -1;
};

}  // namespace ui
