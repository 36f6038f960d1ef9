#pragma once
#include <memory>
#include <string>

#include "platform/units/unit.h"

namespace ui {

// A window that is filled by a hosted unit's own editor, and follows its size. It ends before its unit.
class UnitFrame {
 public:
  // Null: the unit has no editor, or none for this kind of display.
  static std::unique_ptr<UnitFrame> open(platform::Unit&, const std::string& title);
  virtual ~UnitFrame() = default;
  virtual bool isOpen() const = 0;  // once it is closed, the editor has ended
  virtual void bringToFront() = 0;
};

}  // namespace ui
