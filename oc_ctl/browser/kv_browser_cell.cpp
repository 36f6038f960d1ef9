/*
 * Draws one row of the browser from a few values fixed when the cell is made. The constructor
 * takes the item's name and derives the picture from its children and type, and the picture in
 * turn decides on the background. Drawing then lays down background, title and picture in that
 * order, without going back to the item.
 */
#include "oc_ctl/browser/kv_browser_cell.h"

#include <cmath>

#include "oc_ctl/browser/browser_items.h"
#include "views/fitted_text.h"
#include "views/fonts.h"
#include "views/kv_view_manager.h"
#include "views/view_images.h"

namespace {

// Children are looked at before the type, so a filled group shows a folder whatever its type says.
// A reference item is the exception and keeps the module picture even with children.
int pictureOfBrowserItem(const quarlo_model::KMBrowserItem& item) {
  if (item.hasChildren() && item.itemType() != KMRefBrowserItem::kItemType) return imageNamed("FolderIcon");
  switch (item.itemType()) {
    case quarlo_model::kModuleFileItem:
    case quarlo_model::kAuPresetItem:
    case KMRefBrowserItem::kItemType:
      return imageNamed("ModulesIcon");
    case quarlo_model::kStackFileItem:
      return imageNamed("StacksIcon");
    case quarlo_model::kAudioFileItem:
      return imageNamed("AudioIcon");
    case quarlo_model::kMidiFileItem:
      return imageNamed("MidiIcon");
    case 0:  // a group with nothing in it yet
      return imageNamed("FolderIcon");
    default:
      return imageNamed("FilesIcon");
  }
}

void drawCellPieces(ui::Canvas& canvas, ui::Rect frame, int first, int middle, int last) {
  auto& manager = KVViewManager::instance();
  const auto left = manager.getImage(first), centre = manager.getImage(middle), right = manager.getImage(last);
  // If one piece is lacking the whole background is left out; title and picture are still drawn.
  if (!left || !centre || !right) return;
  const double leftWidth = left->size().w, rightWidth = right->size().w;
  canvas.image(*left, ui::Rect{frame.x, frame.y, leftWidth, frame.h});
  // The ends keep their own widths and the centre takes the rest: a frame 200 wide with ends of 6
  // gives a centre of 188.
  canvas.image(*centre, ui::Rect{frame.x + leftWidth, frame.y, frame.w - leftWidth - rightWidth, frame.h});
  canvas.image(*right, ui::Rect{frame.maxX() - rightWidth, frame.y, rightWidth, frame.h});
}

}  // namespace

// drawBackground reads the member image, which works because image is declared before it in the
// struct.
KVBrowserCell::KVBrowserCell(const quarlo_model::KMBrowserItem& item, bool selected)
    : title(item.name()),
      image(pictureOfBrowserItem(item)),
      selected(selected),
      drawBackground(image != imageNamed("FolderIcon")) {}

void KVBrowserCell::drawInteriorWithFrame(ui::Canvas& canvas, ui::Rect frame) const {
  constexpr ui::Size kPicture{20, 14};
  constexpr double kTitleX = 25;
  if (selected)
    drawCellPieces(canvas, frame, imageNamed("BrowserCellSelLeft"), imageNamed("BrowserCellSelCenter"),
                   imageNamed("BrowserCellSelRight"));
  else if (drawBackground)
    drawCellPieces(canvas, frame, imageNamed("BrowserCellLeft"), imageNamed("BrowserCellCenter"),
                   imageNamed("BrowserCellRight"));
  // The title gets what lies right of the picture, less 2: a frame 200 wide leaves 173.
  FittedText shown = fitText(title, namedFont("KStandardWhiteFont"), frame.w - kTitleX - 2);
  if (selected) shown.font.color = ui::Color::white(0);  // on amber
  canvas.text(shown.text, {frame.x + kTitleX, frame.y + 2}, shown.font);
  // Rounded down to keep a whole offset: a row 17 high gives 1.5, so the picture sits 1 below the
  // top.
  if (const auto picture = KVViewManager::instance().getImage(image))
    canvas.image(*picture,
                 ui::Rect{frame.x + 1, frame.y + std::floor((frame.h - kPicture.h) / 2), kPicture.w, kPicture.h});
}
