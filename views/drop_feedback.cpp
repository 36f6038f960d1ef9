/*
 * Creates the overlay on first use and keeps it, so later drags just move, relabel and show it.
 */
#include "views/drop_feedback.h"

void DropFeedback::show(ui::View& over, ui::Rect place, std::string label) {
  if (!overlay_) overlay_ = ui::make<KVOverlay>(over.bounds());
  overlay_->setFrame(place);
  overlay_->setLabel(std::move(label));
  over.addSubview(overlay_);
  overlay_->setHidden(false);
}

void DropFeedback::hide() {
  if (overlay_) overlay_->setHidden(true);
}
