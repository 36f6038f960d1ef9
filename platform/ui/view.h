#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "platform/ui/canvas.h"
#include "platform/ui/image.h"
#include "platform/ui/pasteboard.h"
#include "platform/ui/responder.h"

namespace ui {

class ScrollView;
class View;
class Window;

enum class DragOp { None, Copy, Link };

struct DragInfo {
  const Pasteboard& data;
  Point at;      // in the window
  View* source;  // null: from outside the program
  uint32_t mods = 0;
};

// A flexible part takes its share when the superview grows; all others keep their size.
enum ResizeMask : unsigned {
  FlexLeft = 1,
  FlexWidth = 2,
  FlexRight = 4,
  FlexBottom = 8,
  FlexHeight = 16,
  FlexTop = 32
};

class View : public Responder {
 public:
  explicit View(Rect frame = {}) : frame_(frame) {}
  ~View() override;

  // Place. The frame lies in the superview; the bounds are the same area as the view itself counts it.
  Rect frame() const { return frame_; }
  Rect bounds() const { return {boundsOrigin_.x, boundsOrigin_.y, frame_.w, frame_.h}; }
  virtual void setFrame(Rect);  // passes a change of size on to the subviews
  void setFrameOrigin(Point at) { setFrame({at.x, at.y, frame_.w, frame_.h}); }
  void setFrameSize(Size size) { setFrame({frame_.x, frame_.y, size.w, size.h}); }
  void setBoundsOrigin(Point);  // scrolls what is inside
  void setResizeMask(unsigned mask) { resizeMask_ = mask; }
  unsigned resizeMask() const { return resizeMask_; }
  virtual void resizeSubviews(Size before);

  // Tree. Later subviews lie in front of earlier ones.
  void addSubview(Ref<View>);       // in front of its siblings; taken out of its old superview first
  void addSubviewBelow(Ref<View>);  // behind its siblings
  void removeFromSuperview();
  void removeAllSubviews();
  View* superview() const { return superview_; }
  const std::vector<Ref<View>>& subviews() const { return subviews_; }
  Window* window() const;                     // null outside a window
  bool isInside(const View& ancestor) const;  // true for the view itself
  ScrollView* enclosingScrollView() const;
  Responder* nextResponder() const override;

  void setHidden(bool);
  bool hidden() const { return hidden_; }
  bool hiddenOrInHidden() const;

  // Drawing. drawRect works in the view's own coordinates, clipped to its bounds; subviews follow on top.
  virtual bool isOpaque() const { return false; }
  virtual void drawRect(Canvas&, Rect dirty) {}
  void setNeedsDisplay() { setNeedsDisplay(bounds()); }
  void setNeedsDisplay(Rect);
  void draw(Canvas&, Rect dirty);  // the view and all inside it
  Rect visibleRect() const;        // the part that no ancestor cuts off

  // Places in other coordinates
  Point toWindow(Point) const;
  Point fromWindow(Point) const;
  Rect toWindow(Rect) const;
  Rect fromWindow(Rect) const;
  Point convert(Point own, const View& to) const { return to.fromWindow(toWindow(own)); }
  Point convert(const Event& event) const { return fromWindow(event.at); }
  virtual View* hitTest(Point inOwn);  // frontmost visible view at the point, null outside the bounds
  void scrollToVisible(Rect);

  // Keyboard
  virtual bool acceptsFirstResponder() const { return false; }
  virtual bool isTabStop() const { return false; }  // the Tab key goes from one to the next
  virtual bool becomeFirstResponder() { return true; }
  virtual bool resignFirstResponder() { return true; }
  virtual bool holdsTyping() const { return false; }  // that counts only once the view gives up the keyboard

  // Drags. A drop goes to the frontmost view under the pointer that registered for an offered type, else upwards.
  void registerForDraggedTypes(std::vector<std::string> types) { draggedTypes_ = std::move(types); }
  const std::vector<std::string>& draggedTypes() const { return draggedTypes_; }
  virtual DragOp draggingEntered(const DragInfo& info) { return draggingUpdated(info); }
  virtual DragOp draggingUpdated(const DragInfo&) { return DragOp::None; }
  virtual void draggingExited() {}
  virtual bool performDragOperation(const DragInfo&) { return false; }
  // From mouseDragged. Returns when the drag has ended; `imageAt` is the image's lower left corner in this view.
  // Outside the program only files are offered, and only when `outside` allows it.
  DragOp beginDrag(Pasteboard, Ref<Image>, Point imageAt, DragOp inside, DragOp outside = DragOp::None);

  void setToolTip(std::string text) { toolTip_ = std::move(text); }
  const std::string& toolTip() const { return toolTip_; }

  // A "key=value" of an interface file; a key that the class doesn't know answers false.
  virtual bool setFileValue(std::string_view key, std::string_view value);

 protected:
  virtual void subviewResized(View&) {}

 private:
  friend class Window;
  void insert(Ref<View>, bool front);
  void forgetDirty();

  Rect frame_, dirty_;  // dirty_: waits in the window's list while it isn't empty
  Point boundsOrigin_;
  View* superview_ = nullptr;
  Window* window_ = nullptr;  // set on a window's content view only
  std::vector<Ref<View>> subviews_;
  std::vector<std::string> draggedTypes_;
  std::string toolTip_;
  unsigned resizeMask_ = 0;
  bool hidden_ = false;
};

}  // namespace ui
