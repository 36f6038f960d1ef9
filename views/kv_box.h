#pragma once
#include <optional>
#include <vector>

#include "platform/ui/box.h"
#include "views/kv_style_table.h"
#include "views/view_delegate.h"
#include "views/view_log.h"

// Holds other views on a plain background, with a line along each chosen side.
class KVBox : public ui::Box, public ViewLog {
 public:
  using Color = std::optional<ui::Color>;

  explicit KVBox(ui::Rect frame = {});

  int tag() const { return _tag; }
  virtual void setTag(int tag) { _tag = tag; }
  ViewDelegate* delegate() const { return _delegate.get(); }
  void setDelegate(ViewDelegate* delegate) { _delegate = delegate; }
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

  ui::Ref<KVStyleTable> styleTable() const { return _styleTable ? _styleTable : _delegate->styleTable(); }
  const ui::Ref<KVStyleTable>& styleTableNoSearch() const { return _styleTable; }
  void setStyleTable(ui::Ref<KVStyleTable> table) { _styleTable = std::move(table); }
  int styleScope() const { return 16; }
  int styleArea() const { return _area; }
  void setStyleArea(int area) { _area = area; }
  void setupStyles();
  std::vector<int> colorStyleKeys() const { return {style::BgColor, style::BorderColor}; }

  bool isOpaque() const override { return _drawBackground && _bgColor && _bgColor->a == 1; }
  void drawRect(ui::Canvas&, ui::Rect dirty) override;
  void mouseDragged(const ui::Event&) override {}
  void mouseUp(const ui::Event&) override;
  void scrollWheel(const ui::Event&) override;  // past the controller, to what scrolls the box
  bool setFileValue(std::string_view key, std::string_view value) override;

 protected:
  DelegateRef _delegate;
  int _tag = 0;

 private:
  void setColor(Color& mine, Color color);

  Color _mainColor, _altColor, _bgColor, _borderColor;
  bool _drawTopBorder = true, _drawLeftBorder = true, _drawBottomBorder = true, _drawRightBorder = true;
  bool _drawBackground = true;
  int _boxBorderBevel = 0, _area = style::BodyArea;
  ui::Ref<KVStyleTable> _styleTable;
};
