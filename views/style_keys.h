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
  BorderStyle,     // 0 none, 1 line, 2 bevel
  TopRightCorner,  // corners: 0 square, 1 rounded, 2 cut
  TopLeftCorner,
  BottomRightCorner,
  BottomLeftCorner,
  BgStyle,  // 0 none, 1 fill, 2 gradient up, 3 gradient down
  CornerRadius
};

enum Area { AllAreas, BodyArea, HeaderArea };

std::string_view titleForColorKey(int key);
std::string_view titleForEnumKey(int key);
std::string_view titleForScope(int scope);
std::string_view titleForArea(int area);

}  // namespace style
