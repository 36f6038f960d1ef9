#include "views/kv_project_list_item.h"

#include "views/palette.h"

using ui::Rect;

void KVProjectListItem::layout() {
  const auto make = [this](ui::Ref<ui::TextField>& field, Rect place, double size, ui::Color color, unsigned mask) {
    if (field) return;
    field = ui::make<ui::TextField>(place);
    field->setEditable(false);
    field->setDrawsBackground(false);
    field->setFont({"Liberation Sans", size, color});
    field->setResizeMask(mask);
    addSubview(field);
  };
  const double width = bounds().w;
  make(_titleField, {5, 20, width - 80, 22}, 16, ui::Color::white(1), ui::FlexWidth);
  make(_dateField, {width - 85, 20, 75, 15}, 10, paletteColor("Gray6Clr"), ui::FlexLeft);
  make(_pathField, {5, 3, 180, 15}, 10, paletteColor("Gray6Clr"), 0);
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

void KVProjectListItem::viewChangedIntValue(int tag, int value) {
  _delegate->viewChangedIntValueListItem(tag, value, *this);
}
