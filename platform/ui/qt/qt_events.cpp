/*
 * Turns a Qt key event into the text that the window's key handlers get: a constant for keys such
 * as the arrows, the bare character when Ctrl, Alt or Super is held, and otherwise what the key
 * typed.
 */
#include "platform/ui/qt/qt_events.h"

namespace ui {

std::u32string keysOf(const QKeyEvent& event) {
  switch (event.key()) {
    case Qt::Key_Return:
      return {Return};
    case Qt::Key_Enter:
      return {Enter};
    case Qt::Key_Tab:
    // Qt's name for Tab with Shift; the modifiers still tell the two apart.
    case Qt::Key_Backtab:
      return {Tab};
    case Qt::Key_Escape:
      return {Escape};
    case Qt::Key_Backspace:
      return {Backspace};
    case Qt::Key_Delete:
      return {Delete};
    case Qt::Key_Insert:
      return {Insert};
    case Qt::Key_Home:
      return {Home};
    case Qt::Key_End:
      return {End};
    case Qt::Key_PageUp:
      return {PageUp};
    case Qt::Key_PageDown:
      return {PageDown};
    case Qt::Key_Up:
      return {UpArrow};
    case Qt::Key_Down:
      return {DownArrow};
    case Qt::Key_Left:
      return {LeftArrow};
    case Qt::Key_Right:
      return {RightArrow};
  }
  if (event.key() >= Qt::Key_F1 && event.key() <= Qt::Key_F12) return {char32_t(F1 + event.key() - Qt::Key_F1)};
  const bool plain = !(event.modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier));
  // In this range Qt's codes are characters, with letters in upper case: Ctrl+A gives "a",
  // Ctrl+Shift+A gives "A".
  if (!plain && event.key() >= Qt::Key_Space && event.key() < Qt::Key_Escape) {
    // The text would be a control character: the key itself, in lower case without Shift.
    const QString key = QChar(char16_t(event.key()));
    return (event.modifiers() & Qt::ShiftModifier ? key : key.toLower()).toStdU32String();
  }
  return event.text().toStdU32String();
}

}  // namespace ui
