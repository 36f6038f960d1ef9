/*
 * Shows a part of a document view through a clipping view and draws its own scroll bars. The
 * position is the clip's bounds origin; wheel, thumb and scrollRectToVisible all go through
 * scrollTo, which limits it, and moved() then redraws the bars and tells the watchers. A change of
 * frame, document or document size runs layout(), which chooses the bars anew. Since y grows
 * upwards, above_ keeps the distance from the document's top to the visible top, and layout()
 * restores the position from it.
 */
#include "platform/ui/scroll_view.h"

#include <cmath>

#include "platform/ui/file_value.h"
#include "platform/ui/theme.h"

namespace ui {
namespace {
constexpr double kBar = 11, kNotch = 40;
}

class ScrollView::Clip : public View {
 public:
  explicit Clip(ScrollView& owner) : owner_(owner) {}

 protected:
  // A document that changes its size may need other bars and a new position.
  void subviewResized(View&) override { owner_.layout(); }

 private:
  ScrollView& owner_;
};

class ScrollView::Scroller : public View {
 public:
  Scroller(ScrollView& owner, bool vertical) : owner_(owner), vertical_(vertical) {}

  void drawRect(Canvas& canvas, Rect) override {
    canvas.fill(bounds(), theme::kField);
    const Rect r = thumb().inset(2);
    canvas.fill(Path::roundRect(r, std::min(r.w, r.h) / 2), theme::kFaint);
  }

  void mouseDown(const Event& event) override {
    const Rect r = thumb();
    const Point at = convert(event);
    // Remembers where in the thumb the mouse took hold, so that a drag doesn't make it jump.
    grab_ = vertical_ ? at.y - r.y : at.x - r.x;
    if (r.contains(at)) return;
    grab_ = (vertical_ ? r.h : r.w) / 2;  // the thumb jumps under the mouse
    mouseDragged(event);
  }

  void mouseDragged(const Event& event) override {
    const Point at = convert(event);
    const Rect seen = owner_.documentVisibleRect(), all = owner_.document_->frame();
    if (vertical_)
      owner_.scrollTo({seen.x, (at.y - grab_) / bounds().h * all.h});
    else
      owner_.scrollTo({(at.x - grab_) / bounds().w * all.w, seen.y});
  }
  // Empty on purpose of the chain: the default would pass the event on to the next responder.
  void mouseUp(const Event&) override {}

 private:
  Rect thumb() const {
    if (!owner_.document_) return {};
    const Rect seen = owner_.documentVisibleRect(), all = owner_.document_->frame(), r = bounds();
    // With a bar and a visible part of 200 each, a document of 1000 gives a thumb of 40; one of
    // 4000 would give 10, raised to 20 to stay easy to grab.
    if (vertical_) return {0, seen.y / all.h * r.h, r.w, std::max(20.0, seen.h / all.h * r.h)};
    return {seen.x / all.w * r.w, 0, std::max(20.0, seen.w / all.w * r.w), r.h};
  }
  ScrollView& owner_;
  bool vertical_;
  double grab_ = 0;
};

void ScrollView::init() {
  clip_ = make<Clip>(*this);
  horizontal_ = make<Scroller>(*this, false);
  vertical_ = make<Scroller>(*this, true);
  addSubview(clip_);
  addSubview(horizontal_);
  addSubview(vertical_);
  layout();
}

void ScrollView::setDocumentView(Ref<View> view) {
  // Someone may have moved the old document to another superview by now; then it stays there.
  if (document_ && document_->superview() == clip_.get()) document_->removeFromSuperview();
  document_ = std::move(view);
  clip_->setBoundsOrigin({});
  // Makes layout() show the top of the new document; origin 0 alone would be its lower end.
  above_ = 0;
  if (document_) clip_->addSubview(document_);
  layout();
}

Rect ScrollView::documentVisibleRect() const {
  if (!document_) return {};
  return clip_->bounds().moved(Point{} - document_->frame().origin());
}

void ScrollView::scrollTo(Point at) {
  if (!document_) return;
  const Rect all = document_->frame(), seen = clip_->bounds();
  auto inside = [](double wanted, double whole, double part) {  // not a number: the lower end
    // With 1000 in all and 300 visible, a wish for 900 becomes 700; a document smaller than the
    // clip stays at 0.
    return wanted > 0 ? std::min(wanted, std::max(0.0, whole - part)) : 0.0;
  };
  const Point origin{all.x + std::round(inside(at.x, all.w, seen.w)), all.y + std::round(inside(at.y, all.h, seen.h))};
  // Set before the early return, since the document's height may have changed though the origin
  // has not.
  above_ = std::max(0.0, all.maxY() - origin.y - seen.h);
  if (origin == seen.origin()) return;
  clip_->setBoundsOrigin(origin);
  moved();
}

void ScrollView::scrollRectToVisible(Rect r) {
  const Rect seen = documentVisibleRect();
  Point at = seen.origin();
  // For a rectangle larger than the view the last check wins: the left edge here, the top edge
  // below.
  if (r.maxX() > seen.maxX()) at.x = r.maxX() - seen.w;
  if (r.x < at.x) at.x = r.x;
  if (r.y < seen.y) at.y = r.y;
  if (r.maxY() > at.y + seen.h) at.y = r.maxY() - seen.h;
  scrollTo(at);
}

void ScrollView::whenScrolled(const Ref<Responder>& who, std::function<void()> call) {
  // A responder has one call at most: a new one replaces the old, and an empty one just removes
  // it.
  std::erase_if(watchers_, [&](const auto& w) { return w.first.expired() || w.first.lock() == who; });
  if (call) watchers_.emplace_back(who, std::move(call));
}

void ScrollView::setScrollers(bool horizontal, bool vertical) {
  allowHorizontal_ = horizontal;
  allowVertical_ = vertical;
  layout();
}

void ScrollView::setBackgroundColor(Color color) {
  background_ = color;
  setDrawsBackground(true);
}

void ScrollView::setDrawsBackground(bool draws) {
  drawsBackground_ = draws;
  setNeedsDisplay();
}

void ScrollView::setFrame(Rect frame) {
  View::setFrame(frame);
  // A frame may be set before init() has made the clip; init() does the layout then.
  if (clip_) layout();
}

void ScrollView::layout() {
  const Rect r = bounds(), all = document_ ? document_->frame() : Rect{};
  const bool tall = allowVertical_ && all.h > r.h, wide = allowHorizontal_ && all.w > r.w - (tall ? kBar : 0);
  // The horizontal bar takes height and can make the vertical one necessary: in a view of 100 by
  // 100, a document 150 wide and 95 high exceeds the 89 left. The width needs no second look, as
  // wide is already true.
  const bool vertical = tall || (allowVertical_ && wide && all.h > r.h - kBar);
  const double right = vertical ? kBar : 0, low = wide ? kBar : 0;
  horizontal_->setHidden(!wide);
  vertical_->setHidden(!vertical);
  horizontal_->setFrame({0, 0, r.w - right, kBar});
  vertical_->setFrame({r.w - kBar, low, kBar, r.h - low});
  clip_->setFrame({0, low, r.w - right, r.h - low});
  if (!document_) return;
  // What stood at the top stays there when the view or its document changes its height.
  const Rect seen = documentVisibleRect();
  // If above_ is 100 with 300 visible, a document growing from 1000 to 1200 moves y from 600 to
  // 800.
  scrollTo({seen.x, document_->frame().h - above_ - seen.h});
  // The thumbs can change even when scrollTo finds the origin unmoved. If it did move, watchers
  // hear of it twice.
  moved();
}

void ScrollView::moved() {
  horizontal_->setNeedsDisplay();
  vertical_->setNeedsDisplay();
  // A call may add or remove watchers, so the loop runs over a copy; one removed meanwhile is
  // still called if its responder lives.
  const auto watchers = watchers_;
  for (const auto& [who, call] : watchers)
    if (const Ref<Responder> alive = who.lock()) call();
}

void ScrollView::drawRect(Canvas& canvas, Rect dirty) {
  if (drawsBackground_) canvas.fill(dirty, background_);
}

void ScrollView::scrollWheel(const Event& event) {
  const Point before = clip_->bounds().origin();
  // Shift turns an upright wheel sideways, unless the event has a sideways part of its own.
  const bool sideways = event.has(Shift) && event.dx == 0;
  const double dx = sideways ? event.dy : event.dx, dy = sideways ? 0 : event.dy;
  const Rect seen = documentVisibleRect();
  scrollTo({seen.x - dx * kNotch, seen.y + dy * kNotch});
  if (clip_->bounds().origin() == before) View::scrollWheel(event);  // at its end: an outer one may go on
}

bool ScrollView::setFileValue(std::string_view key, std::string_view value) {
  if (key != "scrollers") return View::setFileValue(key, value);
  choiceIn(value, {"none", "vertical", "horizontal", "both"});
  // These only allow the bars; layout() still hides one that the document doesn't need.
  setScrollers(value == "both" || value == "horizontal", value == "both" || value == "vertical");
  return true;
}

}  // namespace ui
