#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "platform/ui/surface.h"
#include "platform/ui/view.h"

namespace ui {

// Shows one view tree and brings it its events. How it gets onto a screen is its surface's business.
class Window : public Responder {
 public:
  static Ref<Window> open(Size, std::string title);       // hidden until show()
  static Ref<Window> panel(Size, std::string title);      // floats above the program's windows
  static Ref<Window> inside(uintptr_t hostWindow, Size);  // the editor of a plug-in
  explicit Window(Size size) : size_(size) {}
  ~Window() override;

  void setContentView(Ref<View>);  // fills the window
  const Ref<View>& contentView() const { return content_; }
  void show();
  void hide();
  void close();  // asks shouldClose, then hides
  bool visible() const;
  void setTitle(std::string);
  const std::string& title() const { return title_; }
  Size size() const { return size_; }
  void setSize(Size);
  void setMinSize(Size);
  void setResizable(bool);
  Point position() const;  // upper left corner on the screen, y down
  void setPosition(Point);
  void setMenuBar(std::vector<MenuEntry>, std::function<void(int tag)> chosen);
  void setEdited(bool);  // a mark for unsaved changes

  std::function<bool()> shouldClose;  // before the user's closing; none: may close
  std::function<void()> didResize, didBecomeKey;

  // Keyboard. The old holder may refuse to let go, the new one to take it.
  bool makeFirstResponder(View*);  // none: the window itself
  View* firstResponder() const { return first_; }
  void selectNextField(bool backwards = false);

  // Shows the window and returns when stopModal ends the innermost loop.
  int runModal();
  static void stopModal(int code);

  Ref<Image> picture();  // what it shows now, for tests

  // Events, from the surface or from tests
  void mousePressed(Event);
  void mouseMoved(Event);  // with a button held
  void mouseReleased(Event);
  void wheelTurned(const Event&);
  void keyPressed(const Event&);
  void keyReleased(const Event&);
  void modsChanged(const Event&);
  void releaseMouse();  // the pressed view gets the mouse-up that a menu, drag or modal loop will swallow
  DragOp dragMoved(const DragInfo&);
  void dragLeft();
  bool dropped(const DragInfo&);
  void resized(Size);

  void invalidate(View&, Rect inView);
  void viewLeaves(View&);  // taken out of the tree or hidden: it loses mouse, keyboard and drag
  Surface* surface() const { return surface_.get(); }
  void setSurface(std::unique_ptr<Surface>);

 private:
  Size size_;
  std::string title_;
  Ref<View> content_;
  View* first_ = nullptr;
  std::weak_ptr<View> pressed_, dropTarget_;
  Event lastMouse_;
  std::unique_ptr<Surface> surface_;  // none: a window that only exists
};

}  // namespace ui
