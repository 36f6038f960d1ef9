#pragma once
#include "platform/ui/widget.h"

namespace ui {

class PushButton : public Widget {
 public:
  explicit PushButton(Rect frame = {}, std::string title = {}) : Widget(frame), title_(std::move(title)) {}

  const std::string& title() const { return title_; }
  void setTitle(std::string);
  // Return and Escape anywhere in the window press the button that has them.
  void setKey(char32_t key) { key_ = key; }
  char32_t key() const { return key_; }
  void press();

  bool acceptsFirstResponder() const override { return enabled(); }
  void drawRect(Canvas&, Rect) override;
  void mouseDown(const Event&) override;
  void mouseDragged(const Event&) override;
  void mouseUp(const Event&) override;
  void keyDown(const Event&) override;
  bool setFileValue(std::string_view key, std::string_view value) override;  // text, key=return|escape

 private:
  std::string title_;
  char32_t key_ = 0;
  bool down_ = false;
};

// A box with a tick, or one of several round ones of which one is on.
class CheckBox : public Widget {
 public:
  explicit CheckBox(Rect frame = {}, std::string title = {}) : Widget(frame), title_(std::move(title)) {}

  bool on() const { return on_; }
  void setOn(bool);  // a radio button switches its siblings of the same action off
  void setRadio(bool radio) { radio_ = radio; }
  const std::string& title() const { return title_; }
  void setTitle(std::string);

  bool acceptsFirstResponder() const override { return enabled(); }
  void drawRect(Canvas&, Rect) override;
  void mouseDown(const Event&) override;
  void keyDown(const Event&) override;
  bool setFileValue(std::string_view key, std::string_view value) override;  // text, on, radio

 private:
  void toggle();
  std::string title_;
  bool on_ = false, radio_ = false;
};

}  // namespace ui
