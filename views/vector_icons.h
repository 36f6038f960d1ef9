#pragma once
#include <optional>

#include "platform/ui/canvas.h"

// The small signs on buttons and menus, about 15 pixels square.
enum class Icon {
  None = 0,
  RightArrow = 2,
  DownArrow = 3,
  MoveVert = 4,
  Play = 6,
  Stop = 7,
  Record = 9,
  Reset = 10,
  PowerOn = 13,
  PowerOff = 14,
  Close = 15,
  SmallX = 16,
  GearMenu = 17,
  StdMenu = 18,
  Gear = 19,
  Diamond = 20,
  PowerYellow = 21,
  SmallPlay = 22,
  RedRecord = 23,
  Edit = 24
};

// In "Gray1Clr" without a colour. Power, close and red record have colours of their own; an unknown type draws nothing.
void drawIcon(ui::Canvas&, Icon, ui::Point at, std::optional<ui::Color> = {});
