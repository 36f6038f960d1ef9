#pragma once
#include "platform/ui/widget.h"

namespace ui {

// Shows a colour; a click opens the program's one colour panel for it. `action` comes at each change.
class ColorWell : public Widget {
 public:
  using Widget::Widget;
  ~ColorWell() override;

  Color color() const { return color_; }
  void setColor(Color);

  bool acceptsFirstResponder() const override { return enabled(); }
  void drawRect(Canvas&, Rect) override;
  void mouseDown(const Event&) override;

 private:
  Color color_ = Color::white(1);
  bool open_ = false;
};

// The program's one colour panel; each change by the user is reported until it is closed or opened for another.
void openColorPanel(Color, std::function<void(Color)> changed);
void closeColorPanel();

}  // namespace ui
