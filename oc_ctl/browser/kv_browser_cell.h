#pragma once
#include "model/rack/document/browser_item.h"
#include "platform/ui/canvas.h"

// A row of the library's browser: the picture of the item's kind, and its name.
struct KVBrowserCell {
  KVBrowserCell(const quarlo_model::KMBrowserItem&, bool selected);
  void drawInteriorWithFrame(ui::Canvas&, ui::Rect frame) const;

  std::string title;
  int image;
  bool selected, drawBackground;
};
