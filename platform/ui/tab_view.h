#pragma once
#include <functional>
#include <string>
#include <vector>

#include "platform/ui/widget.h"

namespace ui {

// One page of several. In an interface file its pages are the views inside, named by their `title`.
class TabView : public Widget {
 public:
  using Widget::Widget;

  void addPage(std::string title, Ref<View>);
  int pageCount() const { return int(pages_.size()); }
  void selectPage(int index);                      // `action` comes when the user selects
  void setShowsTabs(bool);

  void setFrame(Rect) override;
  void drawRect(Canvas&, Rect) override;
  void mouseDown(const Event&) override;
  bool setFileValue(std::string_view key, std::string_view value) override;  // tabs=no

 private:
  struct Page {
    std::string title;
    Ref<View> view;
  };
  Rect pageArea() const;
  Rect tabRect(int index) const;
  std::vector<Page> pages_;
  int selected_ = -1;
  bool showsTabs_ = true;
};

}  // namespace ui
