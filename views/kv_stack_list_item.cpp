/*
 * Fills a list row from a stack's info: title at the left, author and tempo at the right,
 * description below. The static helpers translate between quotes as typed and the escapes that
 * stored descriptions use. The texts are set in layout(), so new info shows only after the next
 * one.
 */
#include "views/kv_stack_list_item.h"

#include "views/palette.h"

using ui::Rect;

namespace {

void replaceAll(std::string& text, std::string_view from, std::string_view to) {
  // Goes on behind the inserted text, so a replacement that contains the search text isn't
  // replaced again without end.
  for (size_t at = 0; (at = text.find(from, at)) != std::string::npos; at += to.size())
    text.replace(at, from.size(), to);
}

}  // namespace

std::string KVStackListItem::storableStringValueFrom(std::string text) {
  replaceAll(text, "\"", "^p");
  return text;
}

std::string KVStackListItem::readableText(std::string text) {
  for (const auto& [stored, shown] :
       {std::pair{"^p", "\""}, std::pair{"^c", ","}, std::pair{"^q", "\""}, std::pair{"\\n", "\n"}})
    replaceAll(text, stored, shown);
  return text;
}

void KVStackListItem::layout() {
  const double width = bounds().w, height = bounds().h;
  const ui::Color text = paletteColor("Gray8Clr");
  addText(_titleField, {10, height - 24, width - 200, 20}, 14, paletteColor("k3MainSel"), ui::FlexWidth);
  addText(_authorBpmField, {width - 190, height - 24, 180, 20}, 10, text, ui::FlexLeft);
  addText(_descField, {10, 4, width - 20, height - 28}, 11, text, ui::FlexWidth);
  _titleField->setText(_stackInfo.title);
  // The fraction is cut off, not rounded: 127.9 shows as [127 BPM].
  const std::string tempo = "[" + std::to_string(int(_stackInfo.origBpm)) + " BPM]";
  const bool named = !_stackInfo.author.empty() && _stackInfo.author != "unknown";
  _authorBpmField->setAlign(ui::TextField::Align::Right);
  _authorBpmField->setText(named ? "by " + _stackInfo.author + "    " + tempo : tempo);
  _descField->setText(readableText(_stackInfo.description));
  KVListItem::layout();
}
