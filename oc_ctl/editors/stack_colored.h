#pragma once
#include "views/palette.h"

// A panel with controls in the colour of its stack.
class StackColored {
 public:
  virtual void setGroupColor(ui::Color) = 0;  // grey while the stack is switched off

 protected:
  ~StackColored() = default;
};
