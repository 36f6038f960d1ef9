#pragma once
#include "platform/ui/control.h"

namespace ui {

// Shows a colour; a click opens the program's one colour panel for it. `action` comes at each change.
class ColorWell : public Control {
 public:
  using Control::Control;
  ~ColorWell() override;

  Color color() const { return color_; }
  void setColor(Color);
  static void closePanel();

  bool acceptsFirstResponder() const override { return enabled(); }
  void drawRect(Canvas&, Rect) override;
  void mouseDown(const Event&) override;

 private:
  Color color_ = Color::white(1);
};

}  // namespace ui
