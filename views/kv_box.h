#pragma once
#include <optional>
#include <vector>

#include "platform/ui/box.h"
#include "views/kv_styled.h"
#include "views/view_log.h"

// Holds other views on a plain background, with a line along each chosen side.
class KVBox : public ui::Box, public KVStyled, public ViewLog {
 public:
  using Color = std::optional<ui::Color>;

  explicit KVBox(ui::Rect frame = {});

  int effLogLevel() const override { return 0; }  // a box prints every line

  Color mainColor() const { return _mainColor; }
  Color altColor() const { return _altColor; }
  Color backgroundColor() const { return _bgColor; }
  Color borderColor() const { return _borderColor; }
  void setMainColor(Color color) { setColor(_mainColor, color); }
  void setAltColor(Color color) { setColor(_altColor, color); }
  void setBackgroundColor(Color color) { setColor(_bgColor, color); }
  void setBorderColor(Color color) { setColor(_borderColor, color); }
  void setColor(ui::Color);  // the main colour, and an alternate that goes with it

  void setDrawTopBorder(bool draw) { _drawTopBorder = draw; }
  void setDrawLeftBorder(bool draw) { _drawLeftBorder = draw; }
  void setDrawBottomBorder(bool draw) { _drawBottomBorder = draw; }
  void setDrawRightBorder(bool draw) { _drawRightBorder = draw; }
  void setDrawBackground(bool draw) { _drawBackground = draw; }
  void setBoxBorderBevel(int bevel) { _boxBorderBevel = bevel; }  // in the alternate colour: 1 top edge, 2 left edge

  int styleScope() const override { return style::BackgroundScope; }
  void setupStyles() override;
  std::vector<int> colorStyleKeys() const override { return {style::BgColor, style::BorderColor}; }

  bool isOpaque() const override { return _drawBackground && _bgColor && _bgColor->a == 1; }
  void drawRect(ui::Canvas&, ui::Rect dirty) override;
  void mouseDragged(const ui::Event&) override {}
  void mouseUp(const ui::Event&) override;
  void scrollWheel(const ui::Event&) override;  // past the controller, to what scrolls the box
  bool setFileValue(std::string_view key, std::string_view value) override;

 private:
  void setColor(Color& mine, Color color);

  Color _mainColor, _altColor, _bgColor, _borderColor;
  bool _drawTopBorder = true, _drawLeftBorder = true, _drawBottomBorder = true, _drawRightBorder = true;
  bool _drawBackground = true;
  int _boxBorderBevel = 0;
};
