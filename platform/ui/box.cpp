/*
 * Swaps the one content view; the old one is only removed if it still sits in this box.
 */
#include "platform/ui/box.h"

namespace ui {

void Box::setContentView(Ref<View> view) {
  if (content_ == view) return;
  if (content_ && content_->superview() == this) content_->removeFromSuperview();
  content_ = std::move(view);
  if (!content_) return;
  content_->setFrame(bounds());
  content_->setResizeMask(FlexWidth | FlexHeight);
  addSubview(content_);
}

}  // namespace ui
