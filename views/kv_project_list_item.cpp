/*
 * Places the text fields for name, date and path and fills them; a text set before layout() has
 * made its field is dropped.
 */
#include "views/kv_project_list_item.h"

#include "views/palette.h"

using ui::Rect;

void KVProjectListItem::layout() {
  const double width = bounds().w;
  addText(_titleField, {5, 20, width - 80, 22}, 16, ui::Color::white(1), ui::FlexWidth);
  // The left margin flexes, so 10 stay free at the right: 215 to 290 in a width of 300.
  addText(_dateField, {width - 85, 20, 75, 15}, 10, paletteColor("Gray4Clr"), ui::FlexLeft);
  addText(_pathField, {5, 3, 180, 15}, 10, paletteColor("Gray4Clr"));
  KVListItem::layout();
}

void KVProjectListItem::setTitle(std::string title) {
  if (_titleField) _titleField->setText(std::move(title));
}

void KVProjectListItem::setDate(const std::string& date) {
  if (_dateField) _dateField->setText(date);
}

void KVProjectListItem::setPath(const std::string& path) {
  if (_pathField) _pathField->setText(path);
}
