/*
 * Carries input, drags and redraws between a surface and one tree of views. Weak references name
 * the views that hold the keyboard, the pressed button and the drag, so a destroyed view simply
 * drops out. The event entry points enter the tenant's scope before any view code runs.
 * Invalidation gathers rectangles until drawDirty takes them all in one pass. The stack of modal
 * loops and the window that holds the mouse are shared by all windows.
 */
#include "platform/ui/window.h"

#include <unordered_map>

#include "platform/ui/app.h"
#include "platform/ui/buttons.h"
#include "platform/ui/scroll_view.h"

namespace ui {
namespace {

struct ModalLoop {
  Window* window;
  int code = 0;
};
// Innermost loop last. runModal pushes and pops; stopModal writes its code into the last entry.
std::vector<ModalLoop> modalLoops;
Window* mouseHolder = nullptr;  // the window with a pressed button

// Depth first, a view before its subviews, ending at the first true. A hidden view hides its whole
// branch from the search; a callback that answers false throughout sees all the rest.
template <class F>
bool anyView(View& view, const F& wanted) {
  if (view.hidden()) return false;
  if (wanted(view)) return true;
  // A copy, so the callback may change the tree without breaking the loop or freeing a sibling.
  const auto inside = view.subviews();
  for (const auto& v : inside)
    if (anyView(*v, wanted)) return true;
  return false;
}

// True when the bar lies directly in the scroll view around `inside`; mousePressed then leaves the
// typing alone.
bool scrolls(const View& bar, const View* inside) {
  const ScrollView* scroller = inside ? inside->enclosingScrollView() : nullptr;
  return scroller && bar.superview() == scroller;
}

bool offersAny(const Pasteboard& data, const std::vector<std::string>& types) {
  for (const auto& type : types)
    if (data.has(type)) return true;
  return false;
}

}  // namespace

Window::~Window() {
  if (mouseHolder == this) mouseHolder = nullptr;
  // Others may still hold the content view, and its plain pointer must not outlive the window.
  if (content_) content_->window_ = nullptr;
}

void Window::setSurface(std::unique_ptr<Surface> surface) {
  surface_ = std::move(surface);
  // invalidate asks only when the list stops being empty, so views that became dirty without a
  // surface need this request.
  if (surface_ && !dirty_.empty()) surface_->needsDisplay();
}

void Window::setContentView(Ref<View> view) {
  if (content_) {
    // While the old tree is still attached, so a view that resigns can reach its window.
    viewLeaves(*content_);
    content_->forgetDirty();
    content_->window_ = nullptr;
  }
  if (view) view->removeFromSuperview();
  content_ = std::move(view);
  if (!content_) return;
  content_->window_ = this;
  content_->setFrame({0, 0, size_.w, size_.h});
  content_->setNeedsDisplay();
}

void Window::setBackgroundColor(Color color) {
  background_ = color;
  // The background shows through views that aren't opaque, so all of them have to be redrawn.
  if (content_) content_->setNeedsDisplay();
}

void Window::show() {
  if (surface_) surface_->show();
}

void Window::hide() {
  if (surface_) surface_->hide();
}

void Window::close() {
  const TenantScope scope(tenant_);
  // The callbacks below may drop the last outside reference to this window.
  const Ref<Responder> alive = shared_from_this();
  // Before shouldClose, so that its answer can take the typed text into account.
  endTyping();
  if (shouldClose && !shouldClose()) return;
  // A modal window isn't hidden here: runModal does that after its loop has returned.
  for (ModalLoop& loop : modalLoops)
    if (loop.window == this) return stopModal(0);
  hide();
}

bool Window::visible() const { return surface_ && surface_->visible(); }

void Window::setTitle(std::string title) {
  title_ = std::move(title);
  if (surface_) surface_->setTitle(title_);
}

void Window::setEdited(bool edited) {
  if (surface_) surface_->setEdited(edited);
}

void Window::setSize(Size size) {
  if (surface_) surface_->setSize(size);
  resized(size);
}

void Window::setMinSize(Size size) {
  if (surface_) surface_->setMinSize(size);
}

void Window::setResizable(bool resizable) {
  if (surface_) surface_->setResizable(resizable);
}

Point Window::position() const { return surface_ ? surface_->position() : Point{}; }

void Window::setPosition(Point at) {
  if (surface_) surface_->setPosition(at);
}

void Window::setMenuBar(std::vector<MenuEntry> entries, std::function<void(int)> chosen) {
  if (surface_) surface_->setMenuBar(std::move(entries), std::move(chosen));
}

Ref<Image> Window::picture() { return surface_ ? surface_->picture() : nullptr; }

void Window::resized(Size size) {
  const TenantScope scope(tenant_);
  // An equal size ends here, so setSize does no second layout if the surface has already reported
  // the change.
  if (size == size_) return;
  size_ = size;
  if (content_) content_->setFrame({0, 0, size.w, size.h});
  if (didResize) didResize();
}

// Keyboard

bool Window::makeFirstResponder(View* view) {
  // Strong references, as resigning or accepting may remove either view from the tree.
  const Ref<View> old = first_.lock(), next = view ? view->ref<View>() : nullptr;
  if (old == next) return true;
  if (old && !old->resignFirstResponder()) return false;
  // From here on the old holder has let go: if the next one refuses, nobody has the keyboard, and
  // the old one doesn't get it back.
  first_.reset();
  if (!next) return true;
  if (next->window() != this || !next->acceptsFirstResponder()) return false;
  // Set before the call, so the view already finds itself as first responder; a refusal undoes it.
  first_ = next;
  if (next->becomeFirstResponder()) return true;
  first_.reset();
  return false;
}

void Window::keyboardLeft(bool staysOpen) {
  // In the destructor the lock gives null, where shared_from_this would throw.
  const Ref<Responder> alive = weak_from_this().lock();
  if (!alive) return;  // it goes because the window does
  if (staysOpen && !runsModal()) makeFirstResponder(nullptr);
  if (didResignKey) didResignKey();
}

// A modal window takes what was typed when it ends, if at all.
void Window::endTyping() {
  if (const Ref<View> typedIn = first_.lock(); typedIn && typedIn->holdsTyping() && !runsModal())
    makeFirstResponder(nullptr);
}

bool Window::runsModal() const {
  return std::ranges::find(modalLoops, this, &ModalLoop::window) != modalLoops.end();
}

void Window::selectNextField(bool backwards) {
  if (!content_) return;
  // Reading order: from the top down, then from the left.
  std::vector<View*> fields;
  // Answering false each time makes the walk visit every view that isn't hidden.
  anyView(*content_, [&](View& view) {
    if (view.isTabStop()) fields.push_back(&view);
    return false;
  });
  if (fields.empty()) return;
  std::stable_sort(fields.begin(), fields.end(), [](View* a, View* b) {
    const Rect p = a->toWindow(a->bounds()), q = b->toWindow(b->bounds());
    return std::abs(p.midY() - q.midY()) > 4 ? p.midY() > q.midY() : p.x < q.x;
  });
  const auto now = std::find(fields.begin(), fields.end(), firstResponder());
  // With three fields and none focused, forwards gives (-1 + 1 + 3) % 3 = 0, the first, and
  // backwards (0 - 1 + 3) % 3 = 2, the last. Adding count keeps the remainder from going negative.
  const long count = long(fields.size()), at = now == fields.end() ? (backwards ? 0 : -1) : now - fields.begin();
  View* next = fields[size_t((at + (backwards ? -1 : 1) + count) % count)];
  next->scrollToVisible(next->bounds());
  makeFirstResponder(next);
}

void Window::keyDown(const Event& event) {
  if (event.keys == U"\t") return selectNextField(event.has(Shift));
  // Enter counts as Return, so one button key answers both. Empty or longer input gives 0 and
  // matches no button.
  const char32_t key = event.keys.size() != 1 ? 0 : event.keys[0] == Enter ? char32_t(Return) : event.keys[0];
  if (key && content_) {
    Ref<PushButton> button;
    anyView(*content_, [&](View& view) {
      auto* found = dynamic_cast<PushButton*>(&view);
      if (!found || found->key() != key || !found->enabled()) return false;
      // Only remembered here and pressed after the walk; the reference keeps the button alive
      // while its action runs.
      button = found->ref<PushButton>();
      return true;
    });
    if (button) return button->press();
  }
  // A button with the Escape key has had its chance above. Only the innermost modal window closes
  // this way.
  if (key == Escape && !modalLoops.empty() && modalLoops.back().window == this) return close();
  Responder::keyDown(event);
}

Responder* Window::nextResponder() const {
  Responder* next = Responder::nextResponder();
  // Left-over keys go to the tenant's responder only if no next one is set, this window passes
  // keys on, and it isn't modal.
  return next || !passesKeysOn_ || runsModal() ? next : tenant_->keysLeftOver.lock().get();
}

// Modal loops

int Window::runModal() {
  if (!surface_) return 0;
  // The loop can run any code, and the members are needed again after it.
  const Ref<Responder> alive = shared_from_this();
  const ModalScope scope;
  modalLoops.push_back({this});
  surface_->runModal();
  // The last entry is this loop's again, since loops nested in it have popped their own before
  // runModal of the surface returns.
  const int code = modalLoops.back().code;
  modalLoops.pop_back();
  hide();
  return code;
}

void Window::stopModal(int code) {
  if (modalLoops.empty()) return;
  // Only notes the code and asks the loop to end; the window hides once runModal gets control
  // back.
  modalLoops.back().code = code;
  modalLoops.back().window->surface_->endModal();
}

// Mouse and keys

void Window::mousePressed(const Event& event) {
  const TenantScope scope(tenant_);
  if (!content_ || pressed_.lock()) return;  // a second button waits for the first
  const Ref<Responder> alive = shared_from_this();
  App::newGesture();
  if (View* hit = content_->hitTest(content_->fromWindow(event.at))) {
    const Ref<View> view = hit->ref<View>();
    // These three are set before any view code, because a handler that opens a menu or modal loop
    // may call releaseMouse, which relies on them.
    lastMouse_ = event;
    pressed_ = view;
    mouseHolder = this;
    // A press on a view that takes no keyboard ends the typing, except on a part of the scroll
    // view around the typing view itself.
    if (view->acceptsFirstResponder())
      makeFirstResponder(view.get());
    else if (!scrolls(*view, firstResponder()))
      endTyping();
    if (event.button == 0)
      view->mouseDown(event);
    else if (event.button == 1)
      view->rightMouseDown(event);
  }
  App::inputHandled();
}

void Window::mouseMoved(const Event& event) {
  const TenantScope scope(tenant_);
  const Ref<View> view = pressed_.lock();
  if (!view) return;
  const Ref<Responder> alive = shared_from_this();
  // A drag keeps the button and click count of its press, whatever the move event says.
  const int button = lastMouse_.button, clicks = lastMouse_.clicks;
  lastMouse_ = event;
  lastMouse_.button = button;
  lastMouse_.clicks = clicks;
  // A copy, as the handler may release the mouse or start another press, which changes lastMouse_.
  const Event moved = lastMouse_;
  if (button == 0)
    view->mouseDragged(moved);
  else if (button == 1)
    view->rightMouseDragged(moved);
  App::inputHandled();
}

void Window::mouseReleased(const Event& event) {
  const TenantScope scope(tenant_);
  const Ref<View> view = pressed_.lock();
  // Releasing another button than the one that began the press changes nothing.
  if (!view || event.button != lastMouse_.button) return;
  const Ref<Responder> alive = shared_from_this();
  // Cleared before the mouse-up, so a handler that calls releaseMouse doesn't cause a second one,
  // and a nested loop can take new presses.
  pressed_.reset();
  mouseHolder = nullptr;
  Event up = event;
  up.clicks = lastMouse_.clicks;
  if (up.button == 0)
    view->mouseUp(up);
  else if (up.button == 1)
    view->rightMouseUp(up);
  App::inputHandled();
}

void Window::releaseMouse() {
  // The last known event carries the pressed button, so it passes the check in mouseReleased.
  if (mouseHolder) mouseHolder->mouseReleased(Event(mouseHolder->lastMouse_));
}

void Window::wheelTurned(const Event& event) {
  const TenantScope scope(tenant_);
  if (!content_) return;
  const Ref<Responder> alive = shared_from_this();
  App::newGesture();
  if (View* hit = content_->hitTest(content_->fromWindow(event.at))) {
    const Ref<View> view = hit->ref<View>();
    view->scrollWheel(event);
  }
  App::inputHandled();
}

void Window::keyPressed(const Event& event) {
  const TenantScope scope(tenant_);
  const Ref<Responder> alive = shared_from_this();
  // Repeats of a held key stay within the gesture of its first press.
  if (!event.repeat) App::newGesture();
  const Ref<View> view = first_.lock() ? first_.lock() : content_;
  if (view) view->keyDown(event);
  App::inputHandled();
}

void Window::keyReleased(const Event& event) {
  const TenantScope scope(tenant_);
  const Ref<Responder> alive = shared_from_this();
  const Ref<View> view = first_.lock() ? first_.lock() : content_;
  if (view) view->keyUp(event);
  App::inputHandled();
}

void Window::modsChanged(const Event& event) {
  const TenantScope scope(tenant_);
  const Ref<Responder> alive = shared_from_this();
  const Ref<View> view = first_.lock() ? first_.lock() : content_;
  if (view) view->flagsChanged(event);
}

// Drops

View* Window::dropTargetAt(const DragInfo& info) const {
  // A plain label inside a drop area offers no match itself, so the search climbs to the nearest
  // ancestor that does.
  View* view = content_ ? content_->hitTest(content_->fromWindow(info.at)) : nullptr;
  while (view && !offersAny(info.data, view->draggedTypes())) view = view->superview();
  return view;
}

DragOp Window::dragMoved(const DragInfo& info) {
  const TenantScope scope(tenant_);
  View* hit = dropTargetAt(info);
  const Ref<View> old = dropTarget_.lock(), next = hit ? hit->ref<View>() : nullptr;
  if (old != next) {
    // Changed before the old target hears of it. The new one then gets draggingEntered, and
    // draggingUpdated as long as it stays the target.
    dropTarget_ = next;
    if (old) old->draggingExited();
  }
  dropOp_ = !next ? DragOp::None : old == next ? next->draggingUpdated(info) : next->draggingEntered(info);
  return dropOp_;
}

void Window::dragLeft() {
  const TenantScope scope(tenant_);
  const Ref<View> old = dropTarget_.lock();
  dropTarget_.reset();
  dropOp_ = DragOp::None;
  if (old) old->draggingExited();
}

bool Window::dropped(const DragInfo& info) {
  const TenantScope scope(tenant_);
  const Ref<Responder> alive = shared_from_this();
  // Asks once more at the place of release, so target and answer fit the drop and not an earlier
  // move.
  if (dragMoved(info) == DragOp::None) {
    dragLeft();
    return false;
  }
  const Ref<View> view = dropTarget_.lock();
  // An accepted drop sends no draggingExited; the view has to end its drag state in
  // performDragOperation.
  dropTarget_.reset();
  App::newGesture();
  const bool taken = view && view->performDragOperation(info);
  App::inputHandled();
  return taken;
}

void Window::viewLeaves(View& leaving) {
  if (const Ref<View> holder = first_.lock(); holder && holder->isInside(leaving)) {
    first_.reset();  // it can't refuse
    holder->resignFirstResponder();
  }
  // The target is forgotten without draggingExited.
  if (const Ref<View> target = dropTarget_.lock(); target && target->isInside(leaving)) dropTarget_.reset();
}

// Drawing

void Window::invalidate(View& view, Rect area) {
  // A rectangle that isn't empty means the view is already listed, so it is listed once and its
  // areas merge: {0, 0, 10, 10} and {20, 0, 10, 10} become {0, 0, 30, 10}.
  if (view.dirty_.empty()) {
    if (dirty_.empty() && surface_) surface_->needsDisplay();
    dirty_.push_back(view.ref<View>());
  }
  view.dirty_ = view.dirty_.united(area);
}

Rect Window::drawDirty(Canvas& canvas) {
  const TenantScope scope(tenant_);
  // Dirty areas of one superview's children, in its coordinates. Ten steps of 20 by 20 side by
  // side give count 10, area 4000 and a hull of 200 by 20: 8000 > 4000, so the superview is drawn
  // once. Few or widely scattered children are drawn singly.
  struct Siblings {
    Rect all;
    double area = 0;
    int count = 0;
  };
  std::vector<std::pair<Ref<View>, Rect>> views;
  std::unordered_map<View*, Siblings> families;
  // The list is emptied first, so a view invalidated during drawing waits for the next pass and
  // asks the surface again.
  for (const auto& waiting : std::exchange(dirty_, {})) {
    const Ref<View> view = waiting.lock();
    if (!view || view->dirty_.empty()) continue;
    // Emptied even if the view is then skipped; otherwise invalidate would take it for listed and
    // never queue it again.
    const Rect area = std::exchange(view->dirty_, {});
    if (view->window() != this || view->hiddenOrInHidden()) continue;
    views.emplace_back(view, area);
    if (View* parent = view->superview_) {
      Siblings& family = families[parent];
      // With frame origin {50, 20} and bounds origin {0, 10}, an area at {0, 10} lands at {50, 20}
      // in the superview.
      family.all = family.all.united(area.moved(view->frame_.origin() - view->boundsOrigin_));
      family.area += area.w * area.h;
      ++family.count;
    }
  }
  // Many neighbours, as the steps of a row: one walk over their superview is cheaper than one for each.
  auto together = [](const Siblings& f) { return f.count > 8 && f.area * 2 > f.all.w * f.all.h; };
  Rect drawn;
  auto drawOne = [&](View& view, Rect area) {
    area = area.intersection(view.visibleRect());
    if (area.empty()) return;
    drawFrom(canvas, view, area);
    drawn = drawn.united(view.toWindow(area));
  };
  for (auto& [parent, family] : families)
    if (together(family)) drawOne(*parent, family.all);
  for (auto& [view, area] : views) {
    // Children of a family drawn together are already done. The content view has no superview, so
    // it finds no family and is drawn by itself.
    const auto family = families.find(view->superview_);
    if (family == families.end() || !together(family->second)) drawOne(*view, area);
  }
  return drawn;
}

// From the nearest ancestor that hides all behind it, and that no view in front overlaps.
void Window::drawFrom(Canvas& canvas, View& dirty, Rect area) {
  View* from = &dirty;
  // Tells whether something behind `from` can still show through.
  bool seeThrough = !dirty.isOpaque();
  Rect inSuper = area;
  // Goes on to the root even past an opaque view, since a sibling in front of a higher ancestor
  // may still cover the area. A clear label in a clear box on an opaque panel starts at the panel;
  // an opaque button there starts at itself if nothing overlaps.
  for (View* view = &dirty; view->superview_; view = view->superview_) {
    View* parent = view->superview_;
    inSuper = inSuper.moved(view->frame_.origin() - view->boundsOrigin_);
    bool overlapped = false;
    // From the frontmost sibling back to this view, so only those in front count. If the view is
    // see-through, the superview must be drawn anyway and the test is skipped.
    for (auto front = parent->subviews_.rbegin(); !seeThrough && !overlapped && front->get() != view; ++front)
      overlapped = !(*front)->hidden_ && (*front)->frame_.intersects(inSuper);
    if (!seeThrough && !overlapped) continue;
    from = parent;
    seeThrough = !parent->isOpaque();
  }
  const Rect inWindow = dirty.toWindow(area);
  canvas.save();
  // Clip and background are in window coordinates, so both come before the move to the origin of
  // `from`.
  canvas.clip(inWindow);
  if (seeThrough) canvas.fill(inWindow, background_);
  canvas.translate(from->toWindow(Point{}));
  from->draw(canvas, from->fromWindow(inWindow));
  canvas.restore();
}

void popUpMenu(std::vector<MenuEntry> entries, Point inWindow, View& owner,
               std::function<void(std::vector<int>)> chosen) {
  Window* window = owner.window();
  if (!window || !window->surface() || entries.empty()) return;
  window->surface()->popUpMenu(std::move(entries), inWindow,
                               [chosen, owner = std::weak_ptr<Responder>(owner.shared_from_this())](auto path) {
                                 const Ref<Responder> alive = owner.lock();
                                 if (!alive) return;
                                 App::newGesture();
                                 chosen(std::move(path));
                                 App::inputHandled();
                               });
}

}  // namespace ui
