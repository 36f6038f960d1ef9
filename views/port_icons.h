#pragma once
#include "platform/ui/color.h"
#include "platform/ui/image.h"

ui::Color colorForPortType(int portType);  // white for types without a colour

// A round 13-pixel sign: control voltage 0, MIDI 1, audio 2, clock 4; null for others.
ui::Ref<ui::Image> makePortIcon(int portType);
