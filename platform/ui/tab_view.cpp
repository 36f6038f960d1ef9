/*
 * Shows one of several page views at a time under a strip of tabs along the top edge. The pages
 * are subviews that share the area below the strip; selectPage hides the old one and unhides the
 * new one. A click on a tab takes the same way as a call from code, and then also sends the
 * action. Each change of frame, or of the strip's presence, lays out the pages again.
 */
#include "platform/ui/tab_view.h"

#include "platform/ui/file_value.h"
#include "platform/ui/theme.h"

namespace ui {
namespace {
constexpr double kTabHeight = 24;
}

// The page goes in hidden. For the first one selected_ is still -1, so selectPage unhides it;
// later pages wait until they are selected.
void TabView::addPage(std::string title, Ref<View> view) {
  view->setHidden(true);
  view->setFrame(pageArea());
  addSubview(view);
  pages_.push_back({std::move(title), std::move(view)});
  if (selected_ < 0) selectPage(0);
  setNeedsDisplay();
}

void TabView::selectPage(int index) {
  if (index == selected_ || index < 0 || index >= pageCount()) return;
  if (selected_ >= 0) pages_[size_t(selected_)].view->setHidden(true);
  selected_ = index;
  pages_[size_t(index)].view->setHidden(false);
  setNeedsDisplay();
}

void TabView::setShowsTabs(bool shows) {
  showsTabs_ = shows;
  setFrame(frame());
  for (const Page& page : pages_) page.view->setFrame(pageArea());
  setNeedsDisplay();
}

Rect TabView::pageArea() const { return {0, 0, bounds().w, std::max(0.0, bounds().h - (showsTabs_ ? kTabHeight : 0))}; }

// The index must be that of an existing page, since the loop ends nowhere else. With titles 40 and
// 30 wide the first tab starts at 8 and is 64 wide, the second starts at 74 and is 54 wide.
Rect TabView::tabRect(int index) const {
  double x = 8;
  for (int i = 0;; ++i) {
    const double width = std::round(textSize(pages_[size_t(i)].title, theme::font()).w) + 24;
    if (i == index) return {x, bounds().h - kTabHeight, width, kTabHeight};
    x += width + 2;
  }
}

void TabView::setFrame(Rect frame) {
  Widget::setFrame(frame);
  for (const Page& page : pages_) page.view->setFrame(pageArea());
}

void TabView::drawRect(Canvas& canvas, Rect) {
  if (!showsTabs_) return;
  const double low = bounds().h - kTabHeight;
  for (int i = 0; i < pageCount(); ++i) {
    const Rect r = tabRect(i);
    const bool on = i == selected_;
    canvas.fill(Rect{r.x, r.y, r.w, r.h - 2}, on ? theme::kFace : theme::kFaceDown);
    if (on) canvas.fill(Rect{r.x, r.maxY() - 4, r.w, 2}, theme::kAccent);
    const FontAttrs attrs = theme::font(on ? theme::kText : theme::kText.withAlpha(0.75));
    canvas.text(pages_[size_t(i)].title, {r.x + 12, theme::centredY(r.y, r.h - 4, attrs)}, attrs);
  }
  canvas.fill(Rect{0, low, bounds().w, 1}, theme::kFace);
}

void TabView::mouseDown(const Event& event) {
  const Point at = convert(event);
  for (int i = 0; showsTabs_ && i < pageCount(); ++i) {
    if (!tabRect(i).contains(at) || i == selected_) continue;
    selectPage(i);
    return sendAction();
  }
}

bool TabView::setFileValue(std::string_view key, std::string_view value) {
  if (key != "tabs") return Widget::setFileValue(key, value);
  setShowsTabs(flagIn(value));
  return true;
}

}  // namespace ui
