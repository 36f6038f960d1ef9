/*
 * Keeps the tree of views with its frames, visibility, drawing, hit testing and conversion of
 * coordinates. A superview holds references to its subviews, ordered from back to front, while
 * they point back with a plain pointer; the window is found through the topmost view. Changes pass
 * their areas to the window through setNeedsDisplay, and draw later walks down the tree. Before a
 * view is hidden or taken out, the window hears of it through viewLeaves, which may itself change
 * the tree.
 */
#include "platform/ui/view.h"

#include "platform/ui/file_value.h"
#include "platform/ui/scroll_view.h"
#include "platform/ui/window.h"

namespace ui {
namespace {

// One axis of a subview: near margin, size and far margin share what the superview gained.
void stretch(double& at, double& size, double gained, bool nearFlexible, bool sizeFlexible, bool farFlexible) {
  // A gain of 30 with near margin and size flexible moves the view by 15 and makes it 15 larger. A
  // flexible far margin only counts as a part, since it gets what is left over. The gain is
  // negative when the superview shrinks.
  const int parts = nearFlexible + sizeFlexible + farFlexible;
  if (parts == 0) return;
  if (nearFlexible) at += gained / parts;
  if (sizeFlexible) size = std::max(0.0, size + gained / parts);
}

}  // namespace

// Subviews may be held elsewhere and live on, so their pointers to this view must be cleared.
View::~View() { removeAllSubviews(); }

void View::setFrame(Rect frame) {
  if (frame == frame_) return;
  const Size before = frame_.size();
  // The old place is marked before frame_ changes, the new one at the end.
  if (superview_) superview_->setNeedsDisplay(frame_);
  frame_ = frame;
  if (!(before == frame.size())) resizeSubviews(before);
  if (superview_) superview_->subviewResized(*this);
  setNeedsDisplay();
}

void View::resizeSubviews(Size before) {
  const double wider = frame_.w - before.w, higher = frame_.h - before.h;
  // A copy, because an override of setFrame may add or remove subviews.
  const auto views = subviews_;
  for (const auto& view : views) {
    Rect r = view->frame_;
    const unsigned mask = view->resizeMask_;
    stretch(r.x, r.w, wider, mask & FlexLeft, mask & FlexWidth, mask & FlexRight);
    stretch(r.y, r.h, higher, mask & FlexBottom, mask & FlexHeight, mask & FlexTop);
    view->setFrame(r);
  }
}

void View::setBoundsOrigin(Point origin) {
  if (origin == boundsOrigin_) return;
  boundsOrigin_ = origin;
  setNeedsDisplay();
}

void View::addSubview(Ref<View> view) { insert(std::move(view), true); }
void View::addSubviewBelow(Ref<View> view) { insert(std::move(view), false); }

void View::insert(Ref<View> view, bool front) {
  if (!view || isInside(*view)) return;  // a view can't hold itself
  // A view has one place in the tree. For one that is already a subview here, this makes the call
  // a move to the front or back.
  view->removeFromSuperview();
  view->superview_ = this;
  subviews_.insert(front ? subviews_.end() : subviews_.begin(), view);
  view->setNeedsDisplay();
}

void View::removeFromSuperview() {
  if (!superview_) return;
  // The superview may hold the last reference, which the erase below drops.
  const Ref<View> self = ref<View>();
  if (Window* w = window()) w->viewLeaves(*this);
  if (!superview_) return;  // a field that ended its editing may have done it already
  forgetDirty();
  std::erase(superview_->subviews_, self);
  if (!hidden_) superview_->setNeedsDisplay(frame_);
  superview_ = nullptr;
}

void View::removeAllSubviews() {
  // Starts from the back of the list each time, as viewLeaves may have changed it; a view that it
  // has already taken out is passed over.
  while (!subviews_.empty()) {
    const Ref<View> last = subviews_.back();
    if (Window* w = window()) w->viewLeaves(*last);
    if (last->superview_ != this) continue;
    last->forgetDirty();
    last->superview_ = nullptr;
    std::erase(subviews_, last);
  }
  setNeedsDisplay();
}

// setNeedsDisplay ignores areas that dirty_ already covers. A leftover from the former place would
// keep the view from being marked in its next one.
void View::forgetDirty() {
  dirty_ = {};
  for (const auto& view : subviews_) view->forgetDirty();
}

Window* View::window() const {
  const View* top = this;
  while (top->superview_) top = top->superview_;
  return top->window_;
}

bool View::isInside(const View& ancestor) const {
  for (const View* view = this; view; view = view->superview_)
    if (view == &ancestor) return true;
  return false;
}

ScrollView* View::enclosingScrollView() const {
  for (View* view = superview_; view; view = view->superview_)
    if (auto* scroll = dynamic_cast<ScrollView*>(view)) return scroll;
  return nullptr;
}

// A responder named by the base class goes first, then the superview; the topmost view passes on
// to its window.
Responder* View::nextResponder() const {
  if (Responder* next = Responder::nextResponder()) return next;
  return superview_ ? static_cast<Responder*>(superview_) : window_;
}

void View::setHidden(bool hidden) {
  if (hidden == hidden_) return;
  if (hidden) {
    if (Window* w = window()) w->viewLeaves(*this);
    if (superview_) superview_->setNeedsDisplay(frame_);
  }
  hidden_ = hidden;
  // This marks something just when the view is being shown, since a hidden view ignores it. For
  // hiding, the superview has marked the place above.
  setNeedsDisplay();
}

bool View::hiddenOrInHidden() const {
  for (const View* view = this; view; view = view->superview_)
    if (view->hidden_) return true;
  return false;
}

void View::setNeedsDisplay(Rect area) {
  area = area.intersection(bounds());
  if (hidden_ || area.empty() || (!dirty_.empty() && dirty_.contains(area))) return;
  if (Window* w = window()) w->invalidate(*this, area);
}

void View::draw(Canvas& canvas, Rect dirty) {
  dirty = dirty.intersection(bounds());
  if (hidden_ || dirty.empty()) return;
  canvas.save();
  canvas.clip(dirty);
  canvas.save();  // a clip that drawRect leaves behind is not for the subviews
  drawRect(canvas, dirty);
  canvas.restore();
  for (const auto& view : subviews_) {
    if (view->hidden_ || !view->frame_.intersects(dirty)) continue;
    // Leads from the subview's coordinates to this view's. With a frame at (10, 20) and a bounds
    // origin of (0, 5) it is (10, 15), so the subview's point (0, 5) lands at (10, 20). The dirty
    // area goes the opposite way.
    const Point shift = view->frame_.origin() - view->boundsOrigin_;
    canvas.save();
    canvas.translate(shift);
    view->draw(canvas, dirty.moved(Point{} - shift));
    canvas.restore();
  }
  canvas.restore();
}

// The result is in this view's own coordinates. shift grows by one level each round, and the
// bounds of each superview are moved back by it before they cut the area.
Rect View::visibleRect() const {
  if (hiddenOrInHidden()) return {};
  Rect area = bounds();
  Point shift;
  for (const View* view = this; view->superview_; view = view->superview_) {
    shift = shift + view->frame_.origin() - view->boundsOrigin_;
    area = area.intersection(view->superview_->bounds().moved(Point{} - shift));
  }
  return area;
}

Point View::toWindow(Point p) const {
  for (const View* view = this; view; view = view->superview_) p = p - view->boundsOrigin_ + view->frame_.origin();
  return p;
}

// Conversions only shift, so the window position of the zero point is enough. If that lies at (30,
// 40), the window's (35, 50) becomes (5, 10).
Point View::fromWindow(Point p) const { return p - toWindow(Point{}); }

Rect View::toWindow(Rect r) const {
  const Point at = toWindow(r.origin());
  return {at.x, at.y, r.w, r.h};
}

Rect View::fromWindow(Rect r) const {
  const Point at = fromWindow(r.origin());
  return {at.x, at.y, r.w, r.h};
}

// The point is in this view's coordinates. Subviews are asked from front to back, the reverse of
// drawing, so the one on top wins. A part of a subview that sticks out of these bounds can't be
// hit.
View* View::hitTest(Point p) {
  if (hidden_ || !bounds().contains(p)) return nullptr;
  for (auto view = subviews_.rbegin(); view != subviews_.rend(); ++view)
    if (View* hit = (*view)->hitTest(p - (*view)->frame_.origin() + (*view)->boundsOrigin_)) return hit;
  return this;
}

void View::scrollToVisible(Rect r) {
  ScrollView* scroll = enclosingScrollView();
  if (!scroll || !scroll->documentView()) return;
  const Point at = convert(r.origin(), *scroll->documentView());
  scroll->scrollRectToVisible({at.x, at.y, r.w, r.h});
}

DragOp View::beginDrag(Pasteboard data, Ref<Image> image, Point imageAt, DragOp inside, DragOp outside) {
  Window* w = window();
  if (!w || !w->surface()) return DragOp::None;
  // The surface gets a plain reference to this view, which must last until the drag returns even
  // if the view is removed meanwhile.
  const Ref<Responder> alive = shared_from_this();
  return w->surface()->drag(*this, std::move(data), std::move(image), toWindow(imageAt), inside, outside);
}

bool View::setFileValue(std::string_view key, std::string_view value) {
  if (key == "hidden")
    setHidden(flagIn(value));
  else if (key == "tip")
    setToolTip(std::string(value));
  else
    return false;
  return true;
}

}  // namespace ui
