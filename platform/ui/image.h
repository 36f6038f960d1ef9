#pragma once
#include <functional>
#include <string>

#include "platform/ui/color.h"
#include "platform/ui/geometry.h"
#include "platform/ui/ref.h"

namespace ui {

class Canvas;

// A picture in memory, never changed once made.
class Image {
 public:
  static Ref<Image> load(
      const std::string& path);  // null when it can't be read; on a fine screen "name@2x.png" goes before
  static Ref<Image> draw(Size, const std::function<void(Canvas&)>&);
  virtual ~Image() = default;

  virtual Size size() const = 0;
  virtual bool save(const std::string& pngPath) const = 0;
  virtual Color colorAt(Point) const = 0;  // y up; clear outside
};

}  // namespace ui
