/*
 * Holds what plain controls share: the action call, the enabled and focused states, each change of
 * which asks for a redraw, and the values from interface files.
 */
#include "platform/ui/widget.h"

#include <cstdlib>

#include "platform/ui/file_value.h"
#include "platform/ui/theme.h"

namespace ui {

void Widget::sendAction() {
  // The copy keeps the function alive if the call replaces the action or destroys the widget.
  if (const auto call = action) call();
}

void Widget::setEnabled(bool enabled) {
  enabled_ = enabled;
  setNeedsDisplay();
}

bool Widget::becomeFirstResponder() {
  focused_ = true;
  setNeedsDisplay();
  return true;
}

bool Widget::resignFirstResponder() {
  focused_ = false;
  setNeedsDisplay();
  return true;
}

void Widget::drawFocusRing(Canvas& canvas, Rect r) const {
  // Half a unit inwards, a line of width 1 stays wholly inside r.
  if (focused_) canvas.stroke(Path::roundRect(r.inset(0.5), theme::kRadius), theme::kAccent, 1);
}

bool Widget::setFileValue(std::string_view key, std::string_view value) {
  if (key == "tag")
    setTag(wholeIn(value));
  else if (key == "action")
    actionName_ = value;
  else if (key == "enabled")
    setEnabled(flagIn(value));
  else
    return View::setFileValue(key, value);
  return true;
}

}  // namespace ui
