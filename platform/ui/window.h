#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "platform/ui/surface.h"
#include "platform/ui/tenant.h"
#include "platform/ui/view.h"

namespace ui {

// Shows one view tree and brings it its events. How it gets onto a screen is its surface's business.
class Window : public Responder {
 public:
  static Ref<Window> open(Size, std::string title);       // hidden until show()
  static Ref<Window> panel(Size, std::string title);      // floats above the program's windows
  static Ref<Window> inside(uintptr_t hostWindow, Size);  // the editor of a plug-in; see Guest
  static Window* inFront();                               // the active one; null: it's none of these
  explicit Window(Size size) : size_(size) {}
  ~Window() override;

  void setContentView(Ref<View>);  // fills the window
  const Ref<View>& contentView() const { return content_; }
  void setBackgroundColor(Color);
  void show();  // in front of the others
  void hide();
  void close();  // asks shouldClose, then hides; a modal window answers 0
  bool visible() const;
  void setTitle(std::string);
  const std::string& title() const { return title_; }
  void setEdited(bool);  // a mark for unsaved changes
  Size size() const { return size_; }
  void setSize(Size);
  void setMinSize(Size);
  void setResizable(bool);
  Point position() const;  // upper left corner on the screen, y down
  void setPosition(Point);
  void setMenuBar(std::vector<MenuEntry>, std::function<void(int tag)> chosen);

  std::function<bool()> shouldClose;  // before the user's closing; none: may close
  std::function<void()> didResize, didBecomeKey, didResignKey;

  // Keyboard. The old holder may refuse to let go, the new one to take it.
  bool makeFirstResponder(View*);     // none: the window itself
  void keyboardLeft(bool staysOpen);  // for another window: what was typed counts, unless this one was taken away
  void endTyping();                   // the user turns to something else: what was typed counts
  View* firstResponder() const { return first_.lock().get(); }
  void selectNextField(bool backwards = false);
  void keyDown(const Event&) override;  // what no view took: keys of buttons, Tab
  Responder* nextResponder() const override;  // a panel's is the one that App::passKeysTo names

  // Shows the window, and hides it when stopModal has ended the innermost loop; answers its code.
  int runModal();
  static void stopModal(int code);

  Ref<Image> picture();  // what it shows now, for tests

  // Events, from the surface or from tests
  void mousePressed(const Event&);
  void mouseMoved(const Event&);  // with a button held
  void mouseReleased(const Event&);
  void wheelTurned(const Event&);
  void keyPressed(const Event&);
  void keyReleased(const Event&);
  void modsChanged(const Event&);
  void resized(Size);
  DragOp dragMoved(const DragInfo&);
  void dragLeft();
  bool dropped(const DragInfo&);
  // A menu, drag or modal loop will swallow the release: the pressed view gets its mouse-up now.
  static void releaseMouse();

  // Draws what has changed since the last time; answers the area that holds it all.
  Rect drawDirty(Canvas&);
  void viewLeaves(View&);  // out of the tree or hidden: it can't keep the keyboard or a drag
  void invalidate(View&, Rect inView);

  const std::shared_ptr<Tenant>& tenant() const { return tenant_; }  // who made it
  Surface* surface() const { return surface_.get(); }
  void setSurface(std::unique_ptr<Surface>);

 private:
  bool runsModal() const;
  void drawFrom(Canvas&, View& dirty, Rect area);
  View* dropTargetAt(const DragInfo&) const;

  const std::shared_ptr<Tenant> tenant_ = Tenant::current();
  Size size_;
  std::string title_;
  Color background_ = Color::white(0.22);
  bool passesKeysOn_ = false;
  Ref<View> content_;
  std::weak_ptr<View> first_, pressed_, dropTarget_;
  DragOp dropOp_ = DragOp::None;
  Event lastMouse_;
  std::vector<std::weak_ptr<View>> dirty_;
  std::unique_ptr<Surface> surface_;  // none: a window that only exists
};

}  // namespace ui
