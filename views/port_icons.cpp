/*
 * Gives a port type its colour and paints the round icons that use it. makePortIcon turns away
 * types that have no glyph, then paints a disc in the type's colour and lets drawGlyph put white
 * shapes on top.
 */
#include "views/port_icons.h"

#include "model/runtime/primitive/port_ref.h"
#include "platform/ui/canvas.h"

using enum quarlo_primitive::PortType;
using ui::Canvas;
using ui::Color;
using ui::Path;
using ui::Rect;

namespace {

const Color kWhite = Color::white(1);

// The coordinates belong to the 13 by 13 square of makePortIcon, so a change of that size needs
// new numbers here.
void drawGlyph(Canvas& canvas, int portType) {
  if (portType == kCvPort) {
    Path wave;
    wave.moveTo({2, 5});
    wave.curveTo({4, 10}, {6, 10}, {7, 7});
    wave.curveTo({7, 3}, {10, 3}, {11, 8});
    canvas.stroke(wave, kWhite);
  } else if (portType == kMidiPort) {
    for (ui::Point dot : {ui::Point{1.4, 5.4}, {2.4, 8.4}, {5.4, 9.4}, {8.4, 8.4}, {9.4, 5.4}})
      canvas.fill(Path::oval({dot.x, dot.y, 2.2, 2.2}), kWhite);
  } else if (portType == kAudioPort) {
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
    // The clock: four marks at the rim and two hands from the middle. It is the fallback branch,
    // so a new icon type needs a branch before this one.
    for (Rect part : {Rect{1, 6, 1, 1}, {6, 1, 1, 1}, {6, 11, 1, 1}, {11, 6, 1, 1}, {6, 6, 1, 3.6}, {6, 6, 3.6, 1}})
      canvas.fill(part, kWhite);
  }
}

}  // namespace

Color colorForPortType(int portType) {
  // Takes the hue in degrees where Color::hsb takes a share of the circle: 34 becomes about 0.094.
  const auto hue = [](double degrees, double saturation, double brightness) {
    return Color::hsb(degrees / 360, saturation, brightness);
  };
  switch (portType) {
    case kCvPort:
      return hue(34, 0.89, 0.62);
    case kMidiPort:
      return hue(143, 0.85, 0.44);
    case kAudioPort:
      return hue(208, 0.75, 0.83);
    case kClockPort:
      return hue(357, 0.92, 0.6);
    case kLevelPort:
      return hue(284, 0.65, 0.75);
    default:
      return kWhite;
  }
}

ui::Ref<ui::Image> makePortIcon(int portType) {
  // Level ports have a colour but no icon, so they end here with the unknown types.
  if (portType != kCvPort && portType != kMidiPort && portType != kAudioPort && portType != kClockPort) return nullptr;
  return ui::Image::draw({13, 13}, [&](Canvas& canvas) {
    canvas.fill(Path::oval({0, 0, 13, 13}), colorForPortType(portType));
    drawGlyph(canvas, portType);
  });
}
