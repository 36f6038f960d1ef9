#pragma once
#include <string_view>

#include "platform/ui/color.h"
#include "platform/ui/font_attrs.h"
#include "platform/ui/geometry.h"
#include "platform/ui/path.h"

namespace ui {

class Image;

// What views draw on. Everything is put over what is already there. Clips only narrow, until restore().
class Canvas {
 public:
  virtual ~Canvas() = default;

  virtual void save() = 0;
  virtual void restore() = 0;
  virtual void translate(Point by) = 0;
  virtual void clip(Rect) = 0;
  virtual void clip(const Path&) = 0;

  virtual void fill(Rect, Color) = 0;
  virtual void fill(const Path&, Color) = 0;
  virtual void gradient(Rect, Color below, Color above) = 0;
  virtual void frame(Rect, Color) = 0;  // one pixel wide, inside the rectangle
  virtual void stroke(const Path&, Color, double width = 1, bool roundCaps = false) = 0;

  virtual void text(std::string_view, Point lowerLeft, const FontAttrs&) = 0;
  virtual void image(const Image&, Rect to, Rect from, double opacity = 1) = 0;  // `from` in the image's pixels, y up

  void image(const Image&, Point at, double opacity = 1);  // whole, at its own size
  void image(const Image&, Rect to, double opacity = 1);   // whole, stretched
};

}  // namespace ui
