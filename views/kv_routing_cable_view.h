#pragma once
#include "platform/ui/canvas.h"
#include "views/kv_box.h"
#include "views/palette.h"

// Marks the place of the cables in a routing panel that is being laid out.
class KVRoutingCableView : public KVBox {
 public:
  explicit KVRoutingCableView(ui::Rect frame = {}) : KVBox(frame) { setBackgroundColor(paletteColor("Gray7Clr")); }

  bool isOpaque() const override { return false; }
  void drawRect(ui::Canvas& canvas, ui::Rect) override { canvas.fill(ui::Path::oval({50, 10, 100, 50}), {1, 0, 0}); }
};
