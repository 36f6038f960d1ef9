/*
 * Collects views in titled rows and draws them into one PNG file. row() and add() merely store;
 * save() does the work in two passes. The first places titles and views from the top down and so
 * finds the height of the picture, and the second draws them. The canvas counts y from the bottom,
 * so the second pass turns each position over, which it can do once the height is known.
 */
#include "gallery/sheet.h"

#include <algorithm>

#include "platform/ui/image.h"
#include "views/fonts.h"
#include "views/palette.h"

using ui::Canvas;
using ui::Rect;

namespace {
constexpr double kWidth = 900, kTitleWidth = 120, kGap = 18, kCaption = 16;
}

ui::Color Sheet::paletteColorOfPanels() { return paletteColor("k3ModStdBg"); }

Sheet::Sheet(std::string name, ui::Color background) : name_(std::move(name)), background_(background) {}

void Sheet::row(std::string title) { rows_.push_back({std::move(title), {}}); }

void Sheet::add(ui::Ref<ui::View> view, std::string caption) {
  // A view added before a title gets a row without one, so back() has a row to return.
  if (rows_.empty()) row("");
  rows_.back().items.push_back({std::move(view), std::move(caption)});
}

bool Sheet::save(const std::string& folder) const {
  // A null view marks the title of a row; the others are a view with its caption.
  struct Placed {
    double x, y;  // of the upper left corner, y down
    std::string text;
    ui::Ref<ui::View> view;
  };
  std::vector<Placed> placed;
  const ui::FontAttrs captions = namedFont("SuperGray8"), titles = namedFont("KGroupWhiteTitleFont");
  double y = kGap;
  for (const Row& row : rows_) {
    placed.push_back({kGap, y, row.title, nullptr});
    double x = kTitleWidth, height = 0;
    for (const Item& item : row.items) {
      const double width = std::max(item.view->frame().w, ui::textSize(item.caption, captions).w);
      // Lines end at 900 - 18 = 882: an item 200 wide at x = 700 would reach 900 and moves to the
      // next line. The second test keeps an item that is too wide for a line from leaving an empty
      // one before it.
      if (x + width > kWidth - kGap && x > kTitleWidth) {
        x = kTitleWidth;
        y += height + kCaption + 8;
        height = 0;
      }
      placed.push_back({x, y, item.caption, item.view});
      height = std::max(height, item.view->frame().h);
      x += width + kGap;
    }
    y += height + kCaption + kGap;
  }
  const auto picture = ui::Image::draw({kWidth, y}, [&](Canvas& canvas) {
    canvas.fill(Rect{0, 0, kWidth, y}, background_);
    for (const Placed& item : placed) {
      if (!item.view) {
        canvas.text(item.text, {item.x, y - item.y - 16}, titles);
        continue;
      }
      const ui::Size size = item.view->frame().size();
      canvas.save();
      // Moves the origin to the lower left corner of the view: in a picture 300 high, a view 60
      // high placed at 18 starts at 300 - 18 - 60 = 222. The clip keeps it off its neighbours, and
      // restore() brings back the coordinates that the caption needs.
      canvas.translate({item.x, y - item.y - size.h});
      canvas.clip(Rect{0, 0, size.w, size.h});
      item.view->draw(canvas, item.view->bounds());
      canvas.restore();
      canvas.text(item.text, {item.x, y - item.y - size.h - 14}, captions);
    }
  });
  return picture && picture->save(folder + "/" + name_ + ".png");
}
