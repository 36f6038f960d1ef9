#pragma once
#include <QKeyEvent>
#include <string>

#include "platform/ui/responder.h"

namespace ui {

// The only place that knows which keys stand for the modifiers: Ctrl, Alt and Super are Control, Option and Command.
inline uint32_t modsOf(Qt::KeyboardModifiers mods) {
  uint32_t made = 0;
  if (mods & Qt::ShiftModifier) made |= Shift;
  if (mods & Qt::ControlModifier) made |= Control;
  if (mods & Qt::AltModifier) made |= Option;
  if (mods & Qt::MetaModifier) made |= Command;
  return made;
}

std::u32string keysOf(const QKeyEvent&);  // empty for a modifier alone

}  // namespace ui
