/*
 * Lets a test work a Window without a screen. TestWindow turns places in a view into places in the
 * window and feeds mouse, key and drop events to it, while TestSurface stands in for the platform
 * and keeps what the window asked for. The last mouse place is remembered in at_ and goes into the
 * events made after it. Menus, drags and modal sessions don't wait for a user: the test plays that
 * part through choose, dragOver(), drop() and duringModal.
 */
#pragma once
#include <string>
#include <utility>
#include <vector>

#include "platform/ui/text_field.h"
#include "platform/ui/window.h"

namespace ui {

// A window's platform side that only notes what it is asked, and answers as the test says.
class TestSurface : public Surface {
 public:
  explicit TestSurface(Window& window) : window_(window) {}

  std::vector<MenuEntry> menu;  // the last one that was opened
  Point menuAt;
  std::function<void(std::vector<int> path)> choose;  // an entry of it
  Pasteboard dragged;                                 // by the last drag
  Ref<Image> dragImage;
  Point dragImageAt;
  int drags = 0;
  DragOp dragInside = DragOp::None, dragOutside = DragOp::None;
  std::function<void()> duringModal;  // what the user does; should end in stopModal
  std::string title;
  // Set by edit(), also back to null. While it is set, TestWindow::type() sends the keys to this
  // field and not to the window.
  TextControl* editing = nullptr;
  bool shown = false, edited = false;

  void show() override { shown = true; }
  void hide() override { shown = false; }
  bool visible() const override { return shown; }
  void setTitle(const std::string& text) override { title = text; }
  void setSize(Size) override {}
  void setMinSize(Size) override {}
  void setResizable(bool) override {}
  Point position() const override { return at_; }
  void setPosition(Point at) override { at_ = at; }
  void setMenuBar(std::vector<MenuEntry>, std::function<void(int)>) override {}
  void setEdited(bool is) override { edited = is; }
  void needsDisplay() override {}
  // Returns at once with nothing chosen. The test calls choose afterwards, with the path of an
  // entry.
  void popUpMenu(std::vector<MenuEntry> entries, Point at, std::function<void(std::vector<int>)> chosen) override {
    Window::releaseMouse();
    menu = std::move(entries);
    menuAt = at;
    choose = std::move(chosen);
  }
  // Ends at once as a drag that was dropped nowhere. To go on with it, a test passes dragged to
  // TestWindow::dragOver() or drop().
  DragOp drag(View&, Pasteboard data, Ref<Image> image, Point imageAt, DragOp inside, DragOp outside) override {
    Window::releaseMouse();
    ++drags;
    dragged = std::move(data);
    dragImage = std::move(image);
    dragImageAt = imageAt;
    dragInside = inside;
    dragOutside = outside;
    return DragOp::None;
  }
  void edit(TextControl* control, const Point*) override { editing = control; }
  void textReplaced(TextControl&) override {}
  // There is no event loop: it returns as soon as duringModal does, or immediately if none is set.
  void runModal() override {
    shown = true;
    if (duringModal) duringModal();
  }
  void endModal() override {}
  Ref<Image> picture() override { return nullptr; }

 private:
  Window& window_;
  Point at_;
};

// A window that is on no screen, with a mouse and a keyboard. Places count in the view that is named.
class TestWindow {
 public:
  // content is copied and not moved, because the order in which arguments are evaluated isn't
  // fixed: a move could empty it before its frame is read.
  explicit TestWindow(Ref<View> content) : TestWindow(content, content->frame().size()) {}
  TestWindow(Ref<View> content, Size size) : window(make<Window>(size)) {
    auto made = std::make_unique<TestSurface>(*window);
    // The plain pointer is taken before the window gets ownership. It is good as long as the
    // window keeps this surface.
    surface = made.get();
    // The surface comes before the content and show(), so that both find a platform side to talk
    // to.
    window->setSurface(std::move(made));
    window->setContentView(std::move(content));
    window->show();
  }

  Ref<Window> window;
  TestSurface* surface;

  void press(const View& view, Point at, uint32_t mods = 0, int clicks = 1, int button = 0) {
    at_ = view.toWindow(at);
    window->mousePressed(event(mods, button, clicks));
  }
  // Moves the mouse and says nothing about a button, so it is a drag only between press() and
  // release().
  void drag(const View& view, Point to, uint32_t mods = 0) {
    at_ = view.toWindow(to);
    window->mouseMoved(event(mods));
  }
  // Takes no place: the button goes up where the last press, drag or wheel left the mouse.
  void release(uint32_t mods = 0, int button = 0) { window->mouseReleased(event(mods, button)); }
  void click(const View& view, Point at, uint32_t mods = 0, int clicks = 1) {
    press(view, at, mods, clicks);
    release(mods);
  }
  void rightClick(const View& view, Point at, uint32_t mods = 0) {
    press(view, at, mods, 1, 1);
    release(mods, 1);
  }
  void wheel(const View& view, Point at, double dy, double dx = 0, uint32_t mods = 0) {
    at_ = view.toWindow(at);
    Event turn = event(mods);
    turn.dx = dx;
    turn.dy = dy;
    window->wheelTurned(turn);
  }

  // One event a character, to the first responder or the field that is edited.
  void type(std::u32string_view keys, uint32_t mods = 0) {
    for (char32_t key : keys) {
      Event press = event(mods);
      press.keys = std::u32string(1, key);
      // Looked up again for each key, since Return, Tab or Escape may end the editing in the
      // middle of the string. The keys after it then go wherever editing points by that time.
      if (TextControl* field = surface->editing) {
        std::string text = field->text();
        // These end the edit and don't become text. The field is also told whether Shift was held.
        if (key == Return || key == Tab || key == Escape)
          field->finished(key, mods & Shift);
        else if (key == Backspace)
          field->typed(text.substr(0, text.empty() ? 0 : text.size() - 1));
        else
          field->typed(text + char(key));
        // The window doesn't see keys that a field has taken.
        continue;
      }
      window->keyPressed(press);
      window->keyReleased(press);
    }
  }

  // The place goes straight into the drag's data. at_ stays as it was, so a later release() still
  // happens at the last mouse place.
  DragOp dragOver(const View& view, Point at, const Pasteboard& data, View* source = nullptr, uint32_t mods = 0) {
    return window->dragMoved({data, view.toWindow(at), source, mods});
  }
  bool drop(const View& view, Point at, const Pasteboard& data, View* source = nullptr, uint32_t mods = 0) {
    return window->dropped({data, view.toWindow(at), source, mods});
  }

 private:
  Event event(uint32_t mods, int button = 0, int clicks = 1) const {
    Event made;
    made.at = at_;
    made.button = button;
    made.clicks = clicks;
    made.mods = mods;
    return made;
  }
  Point at_;
};

}  // namespace ui
