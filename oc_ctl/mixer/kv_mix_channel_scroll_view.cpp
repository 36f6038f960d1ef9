/*
 * Turns a dragged stack into a request to move it. Both drag methods find the gap under the
 * pointer with gapFor, one to draw the marker, the other to call moveGroupChannel.
 */
#include "oc_ctl/mixer/kv_mix_channel_scroll_view.h"

void KVMixChannelScrollView::init() {
  ScrollView::init();
  setScrollers(true, false);
  registerForDraggedTypes({kStackDragType});
}

void KVMixChannelScrollView::setStrips(int count, double width) {
  numStrips_ = count;
  stripWidth_ = width;
}

std::optional<int> KVMixChannelScrollView::gapAt(double x, int numStrips, double stripWidth) {
  // With three strips of 80, 170 gives gap 2 and 250 gives 3, behind the last; below 80 or from
  // 320 on there is none.
  if (!(x >= stripWidth && x < (numStrips + 1) * stripWidth)) return {};
  return int(x / stripWidth);
}

std::optional<int> KVMixChannelScrollView::gapFor(const ui::DragInfo& drag) const {
  return documentView() ? gapAt(documentView()->fromWindow(drag.at).x, numStrips_, stripWidth_) : std::nullopt;
}

ui::DragOp KVMixChannelScrollView::draggingUpdated(const ui::DragInfo& drag) {
  constexpr double kMarkerWidth = 4;
  const std::optional<int> gap = gapFor(drag);
  if (!gap) {
    marker_.hide();
    return ui::DragOp::None;
  }
  marker_.show(contentView(), {*gap * stripWidth_, 0, kMarkerWidth, documentView()->frame().h});
  return ui::DragOp::Copy;
}

bool KVMixChannelScrollView::performDragOperation(const ui::DragInfo& drag) {
  marker_.hide();
  int32_t stackAndPlace[2];
  const std::optional<int> gap = gapFor(drag);
  // The data holds the id and then the place, while the call takes place, gap, id.
  return gap && readNumbers(drag.data.dataFor(kStackDragType), stackAndPlace) &&
         moveGroupChannel(stackAndPlace[1], *gap, stackAndPlace[0]);
}
