/*
 * Fills a row with blue-grey, outlines it in a darker shade and writes its text in black, fitted
 * to the width.
 */
#include "views/kv_outline_text_cell.h"

#include "views/fitted_text.h"
#include "views/fonts.h"

void KVOutlineTextCell::drawInteriorWithFrame(ui::Canvas& canvas, ui::Rect frame) const {
  constexpr double kPaler = 0.55;
  const auto shade = [](double brightness) { return ui::Color::hsb(217 / 360.0, 0.26, brightness); };
  canvas.fill(frame, selected ? shade(0.69).blended(kPaler, ui::Color::white(1)) : shade(0.69));
  canvas.frame(frame, shade(0.39));
  // The text starts 5 in and may be 8 narrower than the frame, so 3 stay free at the right.
  FittedText shown = fitText(stringValue, namedFont("KStandardFont"), frame.w - 8);
  shown.font.color = ui::Color::white(0);
  canvas.text(shown.text, {frame.x + 5, frame.maxY() + 2 - ui::textSize(shown.text, shown.font).h}, shown.font);
}
