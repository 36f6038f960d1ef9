#pragma once
#include "platform/ui/view.h"

namespace ui {

// A view that holds others.
class Box : public View {
 public:
  using View::View;
  // Replaces what the box shows; the content fills it.
  void setContentView(Ref<View>);
  const Ref<View>& contentView() const { return content_; }

 private:
  Ref<View> content_;
};

}  // namespace ui
