#pragma once
#include <functional>
#include <string>

#include "platform/ui/view.h"

namespace ui {

// A plain control: tells its owner that the user changed it.
class Widget : public View {
 public:
  using View::View;

  std::function<void()> action;
  void sendAction();

  int tag() const { return tag_; }
  void setTag(int tag) { tag_ = tag; }
  bool enabled() const { return enabled_; }
  virtual void setEnabled(bool);
  const std::string& actionName() const { return actionName_; }  // from an interface file

  bool isTabStop() const override { return acceptsFirstResponder(); }
  bool becomeFirstResponder() override;
  bool resignFirstResponder() override;
  bool setFileValue(std::string_view key, std::string_view value) override;  // tag, action, enabled

 protected:
  bool focused() const { return focused_; }
  void drawFocusRing(Canvas&, Rect) const;

 private:
  std::string actionName_;
  int tag_ = 0;
  bool enabled_ = true, focused_ = false;
};

}  // namespace ui
