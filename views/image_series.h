#pragma once
#include "platform/ui/canvas.h"
#include "platform/ui/image.h"

// A row or column of pictures: a cap at each end and one between them. A missing picture leaves its place empty.
using Picture = ui::Ref<ui::Image>;

// The centre is stretched; all keep their own height.
void drawImageSeriesHorizRect(ui::Canvas&, ui::Rect, const Picture& left, const Picture& center, const Picture& right,
                              double opacity = 1);
// The centre is tiled, the last tile cropped; all are made `height` high.
void drawImageSeriesHorizRect(ui::Canvas&, ui::Rect, const Picture& left, const Picture& center, const Picture& right,
                              double yOffset, double height, double opacity);
void drawImageSeriesVertRect(ui::Canvas&, ui::Rect, const Picture& bottom, const Picture& center, const Picture& top,
                             double xOffset, double width, double opacity);
void drawImageSeriesVertRect(ui::Canvas&, ui::Rect, const Picture& bottom, const Picture& center, const Picture& top,
                             double opacity);
