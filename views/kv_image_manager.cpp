/*
 * Paints button faces and row backgrounds into images and hands the same image out again for the
 * same request. Both kinds go through cached(), each with its own map, whose key is made of the
 * request's type, size and other settings. The font attributes aren't in the key, so a button
 * picture keeps those that were set when it was drawn. The general button picture comes from a
 * file and is held outside the maps.
 */
#include "views/kv_image_manager.h"

#include "views/palette.h"
#include "views/resources.h"

using ui::Canvas;
using ui::Image;
using ui::Rect;
using ui::Ref;
using ui::Size;

namespace {

constexpr size_t kMaxPictures = 256;

template <class Cache, class Draw>
Ref<Image> cached(Cache& cache, const typename Cache::key_type& key, Size size, const Draw& draw) {
  if (const auto found = cache.find(key); found != cache.end()) return found->second;
  auto image = Image::draw(size, draw);
  // A failed drawing isn't stored, so the next request for it tries again.
  if (!image) return nullptr;
  // Checked before the insertion, so a map holds 256 pictures at the most.
  if (cache.size() >= kMaxPictures) cache.clear();
  return cache[key] = image;
}

void drawSunkenFace(Canvas& canvas, Size size) {
  const double width = size.w - 2, height = size.h - 3, left = 1, low = 1;  // a pixel free all round
  const ui::Color dark = ui::Color::white(0.15), edge = ui::Color::white(0.25);
  double shade = 0.45;
  if (height < width) {
    // Rows get lighter from the top down. At a size of 40 by 23 there are 21 rows, and the last
    // would reach 0.45 + 20 * 0.028 = 1.01, hence the limit of 1.
    for (double y = low + height; y >= low; --y, shade += 0.028)
      canvas.fill(Rect{left, y, width, 1}, ui::Color::white(std::min(shade, 1.0)));
  } else {
    // Faces as high as wide or higher are shaded in columns from the right. Narrow ones take
    // double steps to get light in fewer columns: 10 columns run from 0.45 to 0.954.
    for (double x = left + width - 1; x >= left; --x, shade += width >= 16 ? 0.028 : 0.056)
      canvas.fill(Rect{x, low, 1, height}, ui::Color::white(std::min(shade, 1.0)));
  }
  canvas.fill(Rect{left, low + height, width + 1, 1}, dark);
  if (height > width) canvas.fill(Rect{left, low, width, 1}, dark);
  canvas.fill(Rect{left + width, low, 1, height}, dark);
  if (width >= 16 || height <= width) {
    canvas.fill(Rect{left, low + height - 1, width, 1}, edge);
    canvas.fill(Rect{left + width - 1, low, 1, height - 1}, edge);
  }
  if (height > width) canvas.fill(Rect{left, low, 1, height}, paletteColor("Gray3Clr"));
}

}  // namespace

KVImageManager& KVImageManager::instance() {
  static KVImageManager manager;
  return manager;
}

void KVImageManager::drawButtonFace(Canvas& canvas, int type, Size size, std::optional<ui::Color> color) {
  if (type == Sunken) return drawSunkenFace(canvas, size);
  const double width = size.w - 2, height = size.h;
  canvas.fill(Rect{1, height - 3, width, 1}, paletteColor("Gray7Clr"));
  double shade = type == Raised ? 0.9 : 0.98;
  // The rows between the borders darken upwards: at a height of 20, rows 2 to 16 go from 0.9 to
  // 0.62 for a raised face.
  for (double y = 2; y <= height - 4; ++y, shade -= 0.02)
    canvas.fill(Rect{1, y, width, 1}, ui::Color::white(std::max(shade, 0.0)));
  for (const double y : {height - 2, 1.0}) canvas.fill(Rect{1, y, width, 1}, paletteColor("Gray1Clr"));
  for (const double x : {1.0, width}) canvas.fill(Rect{x, 2, 1, height - 4}, paletteColor("Gray3Clr"));
  // The tint goes over the finished face, borders included, so it needs some transparency for the
  // shading to show through.
  if (color) canvas.fill(Rect{1, 1, width, height - 2}, *color);
}

Ref<Image> KVImageManager::getImageForButtonType(int type, Size size, const std::string& text,
                                                 std::optional<ui::Color> color) {
  // As a tuple the colour can be compared, which the map's key needs; no colour is a key of its
  // own.
  const Color tint = color ? Color(std::tuple(color->r, color->g, color->b, color->a)) : Color();
  return cached(_buttonImages, {type, text, int(size.w), int(size.h), tint}, size, [&](Canvas& canvas) {
    drawButtonFace(canvas, type, size, color);
    if (!text.empty()) canvas.text(text, {3, 2}, _fontAttrs);
  });
}

Ref<Image> KVImageManager::getGeneralImageForButtonType(int) {
  // While loading gives null, each call tries the file again.
  if (!_generalBtnImage) _generalBtnImage = Image::load(resourcePath("images/GeneralButton-250.png"));
  return _generalBtnImage;
}

Ref<Image> KVImageManager::getImageForSeqType(int rowType, int clockDivMode, int labelDisplayMode, int numSliders,
                                              Size size) {
  const RowBackground row{rowType, clockDivMode, labelDisplayMode, numSliders};
  return cached(_seqBgImages, {row, int(size.w), int(size.h)}, size,
                [&](Canvas& canvas) { drawRowBackground(canvas, row, size); });
}
