#pragma once
#include "platform/ui/color.h"
#include "platform/ui/image.h"

ui::Color colorForPortType(int portType);  // white for types without a colour

// A round 13-pixel sign for control voltage, MIDI, audio and clock; null for others.
ui::Ref<ui::Image> makePortIcon(int portType);
