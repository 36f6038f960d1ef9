/*
 * Keeps a slider and a scroll view in step in both directions. Scrolling the view sets the thumb's
 * size and the value; a change of the slider scrolls the view. Meanwhile _scrolls is set, so that
 * the view's callback doesn't write back to the slider.
 */
#include "views/kv_scroller.h"

void KVScroller::setupForScrollView(const ui::Ref<ui::ScrollView>& view) {
  _scrollView = view;
  if (!view) return;
  view->setScrollers(false, false);
  view->whenScrolled(ref<KVScroller>(), [this] {
    if (!_scrolls) updateForScrolledView();
  });
  updateForScrolledView();
}

void KVScroller::setReverseScrolling(bool reverse) {
  _reverseScrolling = reverse;
  updateForScrolledView();
}

void KVScroller::updateForScrolledView() {
  const auto view = _scrollView.lock();
  if (!view || !view->documentView()) return;
  const ui::Rect shown = view->documentVisibleRect(), all = view->documentView()->bounds();
  const bool across = orientation() == Horizontal;
  const double size = across ? shown.w : shown.h, whole = across ? all.w : all.h;
  setThumbRatio(whole > size ? float(size / whole) : 1);
  if (whole <= size) return;
  // With 200 of 800 shown and 150 scrolled past, the thumb ratio is 0.25 and the value 150 / 600 =
  // 0.25, or 0.75 reversed. Content that fits has returned above, so the divisor is above 0.
  const float value = float((across ? shown.x : shown.y) / (whole - size));
  setFloatValue(_reverseScrolling ? 1 - value : value);
}

void KVScroller::notifyValueChanged() {
  if (const auto view = _scrollView.lock(); view && view->documentView()) {
    const ui::Rect shown = view->documentVisibleRect(), all = view->documentView()->bounds();
    const double value = _reverseScrolling ? 1 - floatValue() : floatValue();
    const bool across = orientation() == Horizontal;
    _scrolls = true;
    view->scrollTo(across ? ui::Point{value * (all.w - shown.w), shown.y}
                          : ui::Point{shown.x, value * (all.h - shown.h)});
    _scrolls = false;
  }
  // Comes last, so that the base class acts when the view has already moved.
  KVSlider::notifyValueChanged();
}

void KVGeneralScrollView::scrollWheel(const ui::Event& event) {
  if (_delegate.get())
    _delegate->scrollWheelTag(event, _tag);
  else
    ScrollView::scrollWheel(event);
}
