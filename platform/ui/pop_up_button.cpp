/*
 * Shows one entry of a list and lets the user change it by menu or arrow keys. Both ways call
 * selectIndex and then send the action, while a change made by the program sends none. The choice
 * is an index into items_, or -1.
 */
#include "platform/ui/pop_up_button.h"

#include "platform/ui/theme.h"

namespace ui {

void PopUpButton::setItems(std::vector<MenuEntry> items) {
  items_ = std::move(items);
  selected_ = items_.empty() ? -1 : 0;
  setNeedsDisplay();
}

void PopUpButton::setTitles(const std::vector<std::string>& titles) {
  std::vector<MenuEntry> items;
  for (const auto& title : titles) items.push_back({title, int(items.size())});
  setItems(std::move(items));
}

int PopUpButton::selectedTag() const { return selected_ < 0 ? 0 : items_[size_t(selected_)].tag; }
std::string PopUpButton::selectedTitle() const { return selected_ < 0 ? "" : items_[size_t(selected_)].title; }

void PopUpButton::selectIndex(int index) {
  selected_ = index >= 0 && index < int(items_.size()) ? index : -1;
  setNeedsDisplay();
}

void PopUpButton::drawRect(Canvas& canvas, Rect) {
  const Rect r = bounds();
  theme::drawFace(canvas, r, enabled() ? theme::kFace : theme::kFace.blended(0.6, theme::kPanel));
  const FontAttrs attrs = theme::font(enabled() ? theme::kText : theme::kFaint);
  // The text starts at 8 and ends at least 18 before the right edge, clear of the arrow.
  canvas.text(theme::shortened(selectedTitle(), r.w - 26, attrs), {8, theme::centredY(0, r.h, attrs)}, attrs);
  theme::drawArrow(canvas, {r.w - 11, r.midY()}, true, attrs.color);
  drawFocusRing(canvas, r);
}

void PopUpButton::openMenu() {
  if (!enabled() || items_.empty()) return;
  std::vector<MenuEntry> shown = items_;
  // The check mark goes into the copy for the menu; items_ stays as it was set.
  for (size_t i = 0; i < shown.size(); ++i) shown[i].checked = int(i) == selected_;
  popUpMenu(std::move(shown), toWindow(Point{0, 0}), *this, [this](const std::vector<int>& path) {
    // The choice changes first, so that whoever gets the action reads the new one.
    selectIndex(path[0]);
    sendAction();
  });
}

void PopUpButton::mouseDown(const Event&) { openMenu(); }

void PopUpButton::keyDown(const Event& event) {
  const char32_t key = event.keys.size() == 1 ? event.keys[0] : 0;
  int next = selected_;
  if (key == ' ') return openMenu();
  if (key != UpArrow && key != DownArrow) return Widget::keyDown(event);
  // Steps over disabled entries and "--" lines: from 0, with such a line at 1, Down lands on 2.
  // There is no wrapping, so past either end the choice stays and no action is sent. Without a
  // choice Down begins at 0.
  do next += key == UpArrow ? -1 : 1;
  while (next >= 0 && next < int(items_.size()) &&
         (!items_[size_t(next)].enabled || items_[size_t(next)].title == "--"));
  if (!enabled() || next < 0 || next >= int(items_.size())) return;
  selectIndex(next);
  sendAction();
}

bool PopUpButton::setFileValue(std::string_view key, std::string_view value) {
  if (key != "items") return Widget::setFileValue(key, value);
  std::vector<std::string> titles;
  // The <= lets an empty last piece count as well: "A|B|" gives three titles.
  for (size_t at = 0; at <= value.size();) {
    const size_t end = std::min(value.find('|', at), value.size());
    titles.emplace_back(value.substr(at, end - at));
    at = end + 1;
  }
  setTitles(titles);
  return true;
}

}  // namespace ui
