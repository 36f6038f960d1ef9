#pragma once
#include <map>
#include <optional>
#include <string>
#include <tuple>

#include "platform/ui/font_attrs.h"
#include "platform/ui/image.h"
#include "views/row_backgrounds.h"

// Pictures that views composite in place of drawing them each time. Each is drawn at its first request; views keep what
// they hold when a full cache starts anew.
class KVImageManager {
 public:
  static KVImageManager& instance();

  void setFontAttrs(const ui::FontAttrs& attrs) { _fontAttrs = attrs; }  // of button texts
  enum ButtonType { Raised, RaisedLight, Sunken };
  // The colour tints the face.
  ui::Ref<ui::Image> getImageForButtonType(int type, ui::Size, const std::string& text = {},
                                           std::optional<ui::Color> color = {});
  ui::Ref<ui::Image> getGeneralImageForButtonType(int type);  // null while its file is missing
  ui::Ref<ui::Image> getImageForSeqType(int rowType, int clockDivMode, int labelDisplayMode, int numSliders, ui::Size);

  static void drawButtonFace(ui::Canvas&, int type, ui::Size, std::optional<ui::Color> color = {});

 private:
  using Color = std::optional<std::tuple<float, float, float, float>>;
  std::map<std::tuple<int, std::string, int, int, Color>, ui::Ref<ui::Image>> _buttonImages;
  std::map<std::tuple<RowBackground, int, int>, ui::Ref<ui::Image>> _seqBgImages;
  ui::Ref<ui::Image> _generalBtnImage;
  ui::FontAttrs _fontAttrs;
};
