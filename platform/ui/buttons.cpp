/*
 * Push buttons and check boxes, worked by mouse, space bar or file values. A push button follows
 * the mouse in down_ and acts on release, a check box acts as soon as it is pressed. User input
 * ends in sendAction(), while the setters only change the state and ask for a redraw.
 */
#include "platform/ui/buttons.h"

#include "platform/ui/file_value.h"
#include "platform/ui/theme.h"

namespace ui {

void PushButton::setTitle(std::string title) {
  title_ = std::move(title);
  setNeedsDisplay();
}

void PushButton::press() {
  if (enabled()) sendAction();
}

void PushButton::drawRect(Canvas& canvas, Rect) {
  const Rect r = bounds();
  const bool isDefault = key_ == Return;
  Color face = down_ ? theme::kFaceDown : isDefault ? theme::kSelection : theme::kFace;
  if (!enabled()) face = face.blended(0.6, theme::kPanel);
  theme::drawFace(canvas, r, face);
  const FontAttrs attrs = theme::font(enabled() ? theme::kText : theme::kFaint);
  // Leaves 4 points free on either side: a button 80 wide has 72 for its title.
  const std::string text = theme::shortened(title_, r.w - 8, attrs);
  canvas.text(text, {std::round((r.w - textSize(text, attrs).w) / 2), theme::centredY(0, r.h, attrs)}, attrs);
  drawFocusRing(canvas, r);
}

void PushButton::mouseDown(const Event&) {
  if (!enabled()) return;
  down_ = true;
  setNeedsDisplay();
}

// Dragging off the button lifts it and coming back presses it again, so that a release outside
// finds down_ false and does nothing.
void PushButton::mouseDragged(const Event& event) {
  const bool over = enabled() && bounds().contains(convert(event));
  if (over == down_) return;
  down_ = over;
  setNeedsDisplay();
}

void PushButton::mouseUp(const Event&) {
  if (!down_) return;
  // Cleared before press(), so that the action finds the button up.
  down_ = false;
  setNeedsDisplay();
  press();
}

void PushButton::keyDown(const Event& event) {
  if (event.keys == U" ")
    press();
  else
    Widget::keyDown(event);
}

bool PushButton::setFileValue(std::string_view key, std::string_view value) {
  if (key == "text")
    setTitle(std::string(value));
  else if (key == "key")
    setKey(choiceIn(value, {"return", "escape"}) == 0 ? Return : Escape);
  else
    return Widget::setFileValue(key, value);
  return true;
}

// Sends no action. The siblings are switched off through setOn(false), which returns before the
// loop, so the calls go no deeper than one level. Outside a superview there are no siblings to
// look for.
void CheckBox::setOn(bool on) {
  on_ = on;
  setNeedsDisplay();
  if (!on || !radio_ || !superview()) return;
  for (const auto& view : superview()->subviews()) {
    auto* other = dynamic_cast<CheckBox*>(view.get());
    if (other && other != this && other->radio_ && other->on_ && other->actionName() == actionName())
      other->setOn(false);
  }
}

void CheckBox::setTitle(std::string title) {
  title_ = std::move(title);
  setNeedsDisplay();
}

void CheckBox::toggle() {
  // A radio button that is on stays on: only choosing another switches it off, so a click can't
  // leave the group without a choice.
  if (!enabled() || (radio_ && on_)) return;
  setOn(!on_);
  // Comes last, so that the action sees this box changed and its siblings already off.
  sendAction();
}

void CheckBox::drawRect(Canvas& canvas, Rect) {
  // Rounded down to keep the box on whole points: a height of 21 gives 3, not 3.5.
  const Rect r = bounds(), box{1, std::floor((r.h - 14) / 2), 14, 14};
  const Color face = !enabled() ? theme::kPanel : on_ ? theme::kSelection : theme::kField;
  const Color mark = enabled() ? theme::kText : theme::kFaint;
  if (radio_) {
    canvas.fill(Path::oval(box), theme::kFaint);
    canvas.fill(Path::oval(box.inset(1)), face);
    if (on_) canvas.fill(Path::oval(box.inset(4)), mark);
  } else {
    canvas.fill(Path::roundRect(box, theme::kRadius), theme::kFaint);
    canvas.fill(Path::roundRect(box.inset(1), theme::kRadius - 1), face);
    Path tick;
    tick.moveTo({box.x + 3.5, box.midY()});
    tick.lineTo({box.x + 6, box.y + 4});
    tick.lineTo({box.x + 10.5, box.y + 10.5});
    if (on_) canvas.stroke(tick, mark, 2, true);
  }
  const FontAttrs attrs = theme::font(mark);
  // The box ends at 15, and 6 points of gap make 21.
  canvas.text(theme::shortened(title_, r.w - 21, attrs), {21, theme::centredY(0, r.h, attrs)}, attrs);
  // Half a point outside the box the ring is 15 wide, so a radius of 7.5 makes it a circle.
  if (focused()) canvas.stroke(Path::roundRect(box.inset(-0.5), radio_ ? 7.5 : theme::kRadius), theme::kAccent, 1);
}

void CheckBox::mouseDown(const Event&) { toggle(); }

void CheckBox::keyDown(const Event& event) {
  if (event.keys == U" ")
    toggle();
  else
    Widget::keyDown(event);
}

// The order of the keys counts: "on" switches siblings off only if "radio" was set before it.
bool CheckBox::setFileValue(std::string_view key, std::string_view value) {
  if (key == "text")
    setTitle(std::string(value));
  else if (key == "on")
    setOn(flagIn(value));
  else if (key == "radio")
    setRadio(flagIn(value));
  else
    return Widget::setFileValue(key, value);
  return true;
}

}  // namespace ui
