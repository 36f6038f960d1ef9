/*
 * Fills in what the shorter image() calls leave out, first the target's size, then the whole
 * picture as source, and ends in the virtual one.
 */
#include "platform/ui/canvas.h"

#include "platform/ui/image.h"

namespace ui {

void Canvas::image(const Image& picture, Point at, double opacity) {
  image(picture, Rect{at.x, at.y, picture.size().w, picture.size().h}, opacity);
}

void Canvas::image(const Image& picture, Rect to, double opacity) {
  image(picture, to, Rect{0, 0, picture.size().w, picture.size().h}, opacity);
}

}  // namespace ui
