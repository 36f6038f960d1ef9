#pragma once
#include <string>

#include "platform/ui/view.h"
#include "platform/ui/window.h"

namespace ui {

// The content of a dialog that an interface file describes; its window is made when it is first asked for.
class Panel : public View {
 public:
  explicit Panel(Rect frame = {});
  ~Panel() override;
  const Ref<Window>& panel();
  void setTitle(std::string);
  void setBackgroundColor(Color);
  void drawRect(Canvas&, Rect) override;
  bool setFileValue(std::string_view key, std::string_view value) override;  // title

 private:
  Ref<Window> panel_;
  std::string title_;
  Color color_;
};

}  // namespace ui
