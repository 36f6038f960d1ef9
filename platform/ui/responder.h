#pragma once
#include <cstdint>
#include <memory>
#include <string>

#include "platform/as.h"
#include "platform/ui/geometry.h"
#include "platform/ui/ref.h"

namespace ui {

// Modifier bits of an event, as reports to controllers carry them.
enum Mod : uint32_t { Shift = 0x20000, Control = 0x40000, Option = 0x80000, Command = 0x100000 };

// Characters of keys without one of their own.
enum Key : char32_t {
  Enter = 3,
  Tab = 9,
  Return = 13,
  Escape = 27,
  Backspace = 127,
  UpArrow = 0xF700,
  DownArrow = 0xF701,
  LeftArrow = 0xF702,
  RightArrow = 0xF703,
  F1 = 0xF704,  // F2 to F12 follow
  Insert = 0xF727,
  Delete = 0xF728,
  Home = 0xF729,
  End = 0xF72B,
  PageUp = 0xF72C,
  PageDown = 0xF72D
};

struct Event {
  Point at;        // in the window: View::fromWindow makes it the view's own
  int button = 0;  // 0 left, 1 right, 2 middle
  int clicks = 0;  // 1, 2, 3 ... for quick presses at one place
  uint32_t mods = 0;
  std::u32string keys;    // with Control held the plain character still arrives
  double dx = 0, dy = 0;  // wheel notches, dy positive away from the user
  bool repeat = false;    // a key held down

  bool has(Mod mod) const { return mods & mod; }
};

// Takes events; what it doesn't handle goes on to its next responder, and ends at the window.
class Responder : public std::enable_shared_from_this<Responder> {
 public:
  Responder() = default;
  Responder(const Responder&) = delete;
  Responder& operator=(const Responder&) = delete;
  virtual ~Responder() = default;

  virtual void init() {}  // once, after the constructor; virtual calls are safe here

  virtual void mouseDown(const Event&);
  virtual void mouseDragged(const Event&);
  virtual void mouseUp(const Event&);
  virtual void rightMouseDown(const Event&);
  virtual void rightMouseDragged(const Event&);
  virtual void rightMouseUp(const Event&);
  virtual void scrollWheel(const Event&);
  virtual void keyDown(const Event&);
  virtual void keyUp(const Event&);
  virtual void flagsChanged(const Event&);

  void setNextResponder(const Ref<Responder>&);  // held weakly; none: back to the default
  virtual Responder* nextResponder() const;      // a view's default is its superview

  template <class T>
  Ref<T> ref() {
    return {shared_from_this(), as<T>(this)};
  }

 private:
  std::weak_ptr<Responder> next_;
};

}  // namespace ui

template <class T, class Known>
ui::Ref<T> as(const ui::Ref<Known>& held) {
  return {held, as<T>(held.get())};
}
