#include "views/port_icons.h"

#include "platform/ui/canvas.h"

using ui::Canvas;
using ui::Color;
using ui::Path;
using ui::Rect;

namespace {

enum PortType { ControlVoltage, Midi, Audio, Clock = 4, LevelInput = 6 };

const Color kWhite = Color::white(1);

void drawGlyph(Canvas& canvas, int portType) {
  if (portType == ControlVoltage) {
    Path wave;
    wave.moveTo({2, 5});
    wave.curveTo({4, 10}, {6, 10}, {7, 7});
    wave.curveTo({7, 3}, {10, 3}, {11, 8});
    canvas.stroke(wave, kWhite);
  } else if (portType == Midi) {
    for (ui::Point dot : {ui::Point{1.4, 5.4}, {2.4, 8.4}, {5.4, 9.4}, {8.4, 8.4}, {9.4, 5.4}})
      canvas.fill(Path::oval({dot.x, dot.y, 2.2, 2.2}), kWhite);
  } else if (portType == Audio) {
    for (Rect bar : {Rect{2, 7, 1, 1},
                     {3, 5.5, 1, 3.5},
                     {4, 4.5, 1, 6.3},
                     {5, 5.5, 1, 3.9},
                     {6, 4.2, 1, 3.3},
                     {7, 3.4, 1, 7.4},
                     {8, 4.9, 1, 4.5},
                     {9, 5.8, 1, 3},
                     {10, 7.2, 1, 1}})
      canvas.fill(bar, kWhite);
  } else {
    for (Rect part : {Rect{1, 6, 1, 1}, {6, 1, 1, 1}, {6, 11, 1, 1}, {11, 6, 1, 1}, {6, 6, 1, 3.6}, {6, 6, 3.6, 1}})
      canvas.fill(part, kWhite);
  }
}

}  // namespace

Color colorForPortType(int portType) {
  const auto hue = [](double degrees, double saturation, double brightness) {
    return Color::hsb(degrees / 360, saturation, brightness);
  };
  switch (portType) {
    case ControlVoltage:
      return hue(34, 0.89, 0.62);
    case Midi:
      return hue(143, 0.85, 0.44);
    case Audio:
      return hue(208, 0.75, 0.83);
    case Clock:
      return hue(357, 0.92, 0.6);
    case LevelInput:
      return hue(284, 0.65, 0.75);
    default:
      return kWhite;
  }
}

ui::Ref<ui::Image> makePortIcon(int portType) {
  if (portType != ControlVoltage && portType != Midi && portType != Audio && portType != Clock) return nullptr;
  return ui::Image::draw({13, 13}, [&](Canvas& canvas) {
    canvas.fill(Path::oval({0, 0, 13, 13}), colorForPortType(portType));
    drawGlyph(canvas, portType);
  });
}
