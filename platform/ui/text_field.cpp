/*
 * Holds a text and lends it to the surface's editor while the control has the keyboard.
 * becomeFirstResponder notes the text in before_ and asks for the editor, which reports through
 * typed and finished. resignFirstResponder sends the editor away and sends the action if text_
 * differs from before_. While nothing is edited the controls draw the text themselves, shortened
 * to one line or broken into several.
 */
#include "platform/ui/text_field.h"

#include <array>
#include <cstdlib>
#include <utility>

#include "platform/ui/file_value.h"
#include "platform/ui/theme.h"
#include "platform/ui/window.h"
#include "platform/utf8.h"

namespace ui {

TextControl::TextControl(Rect frame) : Widget(frame), font_(theme::font()), color_(theme::kField) {}

void TextControl::setText(std::string text) {
  if (text == text_) return;
  text_ = std::move(text);
  // A text set by the program doesn't count as the user's change, so leaving the field afterwards
  // sends no action for it.
  before_ = text_;
  setNeedsDisplay();
  if (Window* w = window(); editing_ && w) w->surface()->textReplaced(*this);
}

void TextControl::setEditable(bool editable) {
  editable_ = editable;
  if (!editable) giveUpKeyboard();
}

void TextControl::setEnabled(bool enabled) {
  Widget::setEnabled(enabled);
  if (!enabled) giveUpKeyboard();
}

void TextControl::giveUpKeyboard() {
  if (Window* w = window(); editing_ && w) w->makeFirstResponder(nullptr);
}

void TextControl::setFont(FontAttrs font) {
  font_ = std::move(font);
  setNeedsDisplay();
}

void TextControl::setDrawsBackground(bool background) {
  background_ = background;
  setNeedsDisplay();
}

void TextControl::setBackgroundColor(Color color) {
  color_ = color;
  setNeedsDisplay();
}

Rect TextControl::textRect() const { return background_ ? bounds().inset(5, 2) : bounds(); }

void TextControl::selectAll() {
  if (!window()) return;
  if (editing_)
    window()->surface()->edit(this, nullptr);
  else
    window()->makeFirstResponder(this);
}

bool TextControl::becomeFirstResponder() {
  Window* w = window();
  if (!w || !w->surface()) return false;
  editing_ = true;
  before_ = text_;
  w->surface()->edit(this, nullptr);
  return Widget::becomeFirstResponder();
}

bool TextControl::resignFirstResponder() {
  // The flag falls before the surface and the action are called, so a call that comes back here
  // meanwhile doesn't end the editing twice.
  if (std::exchange(editing_, false)) {
    if (Window* w = window()) w->surface()->edit(nullptr, nullptr);
    if (text_ != before_) {
      before_ = text_;
      sendAction();
    }
  }
  return Widget::resignFirstResponder();
}

void TextControl::mouseDown(const Event& event) {
  if (!editing_) return Widget::mouseDown(event);
  const Point at = convert(event);
  window()->surface()->edit(this, &at);
}

void TextControl::typed(std::string text) {
  text_ = std::move(text);
  // Called through a copy, because the callback may replace textChanged while it runs. before_
  // stays as it was, so that the end of editing can tell a change and Escape can undo it.
  if (const auto call = textChanged) call();
}

void TextControl::finished(char32_t key, bool backwards) {
  // The action may drop the last other reference to this field.
  const Ref<Responder> alive = shared_from_this();
  Window* w = window();
  if (!w || !editing_) return;
  Event event;
  event.keys = std::u32string(1, key);
  if (key == Escape) {
    // Now text_ equals before_, so giving up the keyboard below sends no action.
    text_ = before_;
    if (textChanged) textChanged();
  }
  if (key == Return) {
    // Done before the action, so that resignFirstResponder finds no difference and doesn't send it
    // a second time.
    before_ = text_;
    sendAction();  // also for a text that is as it was
  }
  if (key == Tab) return w->selectNextField(backwards);
  // The window is asked for again, since the action may have taken the field out of it. Return and
  // Escape then go on to the window as ordinary keys; 0 ends the editing and goes no further.
  if (window() == w) w->makeFirstResponder(nullptr);
  if (key && window() == w && w->visible()) w->keyDown(event);
}

bool TextControl::setFileValue(std::string_view key, std::string_view value) {
  if (key == "text")
    setText(std::string(value));
  else if (key == "size")
    font_.size = numberIn(value);
  else if (key == "bold")
    font_.bold = flagIn(value);
  else if (key == "editable")
    setEditable(flagIn(value));
  else if (key == "plain") {  // a caption
    setDrawsBackground(!flagIn(value));
    setEditable(!flagIn(value));
  } else
    return Widget::setFileValue(key, value);
  return true;
}

void TextField::setAlign(Align align) {
  align_ = align;
  setNeedsDisplay();
}

void TextField::setPlaceholder(std::string text) {
  placeholder_ = std::move(text);
  setNeedsDisplay();
}

void TextField::drawRect(Canvas& canvas, Rect) {
  const Rect r = bounds(), area = textRect();
  if (background_) theme::drawFace(canvas, r, enabled() ? color_ : theme::kPanel);
  const bool hint = text_.empty() && !isEditing();
  FontAttrs attrs = font_;
  if (!enabled() || hint) attrs.color = theme::kFaint;
  if (!isEditing()) {
    const std::string shown = theme::shortened(hint ? placeholder_ : text_, area.w, attrs);
    // With an area 100 wide and a text of 61, 39 are free: the text starts at 0, 20 or 39 for
    // left, centre or right.
    const double free = area.w - textSize(shown, attrs).w;
    const double x = align_ == Align::Left ? 0 : align_ == Align::Centre ? std::round(free / 2) : free;
    canvas.text(shown, {area.x + x, theme::centredY(area.y, area.h, attrs)}, attrs);
  }
  if (background_) drawFocusRing(canvas, r);
}

bool TextField::setFileValue(std::string_view key, std::string_view value) {
  if (key == "align")
    setAlign(std::array{Align::Left, Align::Centre, Align::Right}[choiceIn(value, {"left", "centre", "right"})]);
  else if (key == "hint")
    setPlaceholder(std::string(value));
  else
    return TextControl::setFileValue(key, value);
  return true;
}

void TextView::drawRect(Canvas& canvas, Rect) {
  const Rect r = bounds(), area = textRect();
  if (background_) theme::drawFace(canvas, r, enabled() ? color_ : theme::kPanel);
  if (!isEditing()) {
    FontAttrs attrs = font_;
    if (!enabled()) attrs.color = theme::kFaint;
    const double line = std::ceil(textSize("X", attrs).h);
    double y = area.maxY();
    for (const std::string& text : brokenLines(text_, area.w, attrs)) {
      y -= line;
      // One unit of overhang is allowed, so rounding doesn't cost the last line. With lines of 15
      // in an area from 2 to 47, lines lie at 32, 17 and 2, and the next, at -13, is left out.
      if (y < area.y - 1) break;
      canvas.text(text, {area.x, y}, attrs);
    }
  }
  if (background_) drawFocusRing(canvas, r);
}

// Keeps the width, on which the line breaks depend. Three lines of 15 with margins of 4 make a
// height of 49; an empty text still counts as one line.
void TextView::fitHeight() {
  const double line = std::ceil(textSize("X", font_).h), margins = bounds().h - textRect().h;
  setFrameSize({frame().w, margins + line * double(brokenLines(text_, textRect().w, font_).size())});
}

namespace {

// Tries longer and longer starts of the word, passing over ends that would split a character of
// several bytes. The first character is taken even if it is too wide; otherwise brokenLines would
// never get on with a very narrow width.
size_t partThatFits(std::string_view word, double width, const FontAttrs& attrs) {  // at least one character
  size_t fits = 0;
  for (size_t end = 1; end <= word.size(); ++end) {
    if (end < word.size() && platform::continuesCharacter(word[end])) continue;
    if (fits && textSize(word.substr(0, end), attrs).w > width) break;
    fits = end;
  }
  return fits;
}

}  // namespace

// Takes one paragraph after the other, and from each the longest start that fits, going back blank
// by blank. With room for five characters of equal width, "aa bb cc" is cut at the blank at 5,
// then gives "aa bb" and "cc".
std::vector<std::string> brokenLines(std::string_view text, double width, const FontAttrs& attrs) {
  std::vector<std::string> lines;
  while (true) {
    const size_t end = std::min(text.find('\n'), text.size());
    std::string_view paragraph = text.substr(0, end);
    // The body runs once even for an empty paragraph, so blank lines and a line end at the very
    // end of the text each give an empty line.
    do {
      size_t fits = paragraph.size();
      while (fits && textSize(paragraph.substr(0, fits), attrs).w > width) {
        const size_t blank = paragraph.rfind(' ', fits - 1);
        // No blank is left to break at, or just a leading one, which would give an empty line; the
        // word itself is cut.
        if (blank == std::string_view::npos || blank == 0) {  // a path, perhaps
          fits = partThatFits(paragraph.substr(0, fits), width, attrs);
          break;
        }
        fits = blank;
      }
      lines.emplace_back(paragraph.substr(0, fits));
      paragraph.remove_prefix(fits);
      // The blank at the break belongs to neither line; further blanks stay and begin the next
      // one.
      if (paragraph.starts_with(' ')) paragraph.remove_prefix(1);
    } while (!paragraph.empty());
    if (end == text.size()) return lines;
    text.remove_prefix(end + 1);
  }
}

}  // namespace ui
