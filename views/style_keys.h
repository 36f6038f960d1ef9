/*
 * Numbers the parts of a style: what is set, on which kind of view and in which area. The title
 * functions use these numbers as places in their tables, so values and titles must stay in step.
 */
#pragma once
#include <string_view>

// What a style table says about a view's look. The values are stored in projects.
namespace style {

enum Key {
  MainColor = 1,
  AltColor,
  BgColor,
  Bg2Color,
  BorderColor,
  Detail1Color,
  Detail2Color,
  TextColor,
  // titleForEnumKey() counts its places from this key.
  BorderStyle,
  TopRightCorner,  // each a Corner
  TopLeftCorner,
  BottomRightCorner,
  BottomLeftCorner,
  BgStyle,
  CornerRadius
};

enum Border : int { NoBorder, LineBorder, BevelBorder };
enum Background : int { NoBackground, FlatBackground, GradientUp, GradientDown };
enum Scope {
  DefaultScope,
  LabelScope,
  ButtonScope,
  LedScope,
  SliderScope,
  MultiButtonScope,
  KnobScope,
  MenuButtonScope,
  MenuScope,
  MeterScope,
  NumberBoxScope,
  GateRowScope,
  SliderRowScope,
  MatrixRowScope,
  StepLabelRowScope,
  TimingRowScope,
  BackgroundScope,
  BgBlockScope,
  CloudScope,
  EnvelopeScope,
  FaderPadScope,
  // Set outright, which leaves 21 without a scope.
  XyPadScope = 22,
  TabsButtonScope,
  WaveformScope
};
enum Area { AllAreas, BodyArea, HeaderArea };

std::string_view titleForColorKey(int key);
std::string_view titleForEnumKey(int key);
std::string_view titleForScope(int scope);
std::string_view titleForArea(int area);

}  // namespace style
