#pragma once
#include "platform/ui/timer.h"
#include "platform/ui/view.h"

namespace ui {

class ProgressBar : public View {
 public:
  using View::View;
  ~ProgressBar() override;
  void setRunning(bool);  // moves for as long as work goes on whose end isn't known
  void setValue(double percent);
  double value() const { return value_; }
  void drawRect(Canvas&, Rect) override;

 private:
  double value_ = 0, phase_ = 0;
  std::unique_ptr<Timer> timer_;  // while it runs
};

// Shrinks an image that is larger than the view, in proportion, and centres it.
class ImageView : public View {
 public:
  using View::View;
  void setImage(Ref<Image>);
  void drawRect(Canvas&, Rect) override;
  bool setFileValue(std::string_view key, std::string_view value) override;  // image=path

 private:
  Ref<Image> image_;
};

}  // namespace ui
