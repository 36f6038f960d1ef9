/*
 * A view that fills itself with one colour and puts a window around itself on first demand. A
 * title set before then waits in title_ for the window.
 */
#include "platform/ui/panel.h"

#include "platform/ui/theme.h"

namespace ui {

Panel::Panel(Rect frame) : View(frame), color_(theme::kPanel) {}

Panel::~Panel() {
  // Others may still hold the window, whose pointer to this view keeps nothing alive: it must let
  // go first.
  if (panel_) panel_->setContentView(nullptr);
}

const Ref<Window>& Panel::panel() {
  if (!panel_) {
    panel_ = Window::panel(frame().size(), title_);
    panel_->setContentView(Ref<View>(Ref<View>(), this));  // owns the window, and not the other way round too
    panel_->setResizable(false);
  }
  return panel_;
}

void Panel::setTitle(std::string title) {
  title_ = std::move(title);
  if (panel_) panel_->setTitle(title_);
}

void Panel::drawRect(Canvas& canvas, Rect dirty) { canvas.fill(dirty, color_); }

void Panel::setBackgroundColor(Color color) {
  color_ = color;
  setNeedsDisplay();
}

bool Panel::setFileValue(std::string_view key, std::string_view value) {
  if (key != "title") return View::setFileValue(key, value);
  setTitle(std::string(value));
  return true;
}

}  // namespace ui
