#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/ui/view.h"
#include "views/border_outline.h"
#include "views/kv_menu.h"
#include "views/kv_styled.h"
#include "views/vector_icons.h"
#include "views/view_delegate.h"
#include "views/view_log.h"

// Base of all our own views. A tag binds a view to one value of its delegate, the controller, and starts every report
// to it; a view never calls the model. Values that a controller sets are shown and not reported.
class KVView : public ui::View, public KVStyled, public ViewLog {
 public:
  using Color = std::optional<ui::Color>;  // unset: not drawn

  enum BehaviorFlag { EditMode = 64 };
  enum DrawingFlag { DrawBackground = 1, TopEdge = 4, LeftEdge = 8, BottomEdge = 16, RightEdge = 32, AllEdges = 60 };
  enum Orientation { Horizontal = 1, Vertical = 2 };  // the way along which a view's travel or its segments lie
  enum ViewStyle { Flat = 0, Skinned = 1, InsetOutline = 4 };  // the last is flat, its outline a pixel inside
  enum NumberMode { Whole = 1, Decimal = 2 };                  // what a view of a number shows and reports
  enum ValueMode { Plain = 0, Level = 1 };  // Level: the view works on a level scale, its controller on plain factors
  // What undoFlags says of a view that keeps its value from before the last change.
  enum UndoFlag { Undoable = 1, PrevIsInt = 8, PrevIsFloat = 16 };

  explicit KVView(ui::Rect frame = {});

  // Binding
  void setTagIndex(int index) { _tagIndex = index; }
  virtual int getNumTags() const { return 1; }
  virtual int getTagAtIndex(int index) const { return index == 0 ? _tag : 0; }
  virtual int paramTagForCtxMenu() const { return _tag; }
  virtual int contextIndex() const { return _tagIndex < 0 ? 0 : _tagIndex; }  // of the contextual menu's reports
  std::string desc() const;                                                   // the class

  // Values, as controllers set them
  virtual void setIntValue(int) {}
  virtual void setFloatValue(float) {}
  virtual void setIntValueForTag(int value, int tag) { setIntValue(value); }
  virtual void setIntValueIndexForTag(int value, int index, int tag) { setIntValueForTag(value, tag); }
  virtual void setFloatValueForTag(float value, int tag) { setFloatValue(value); }
  virtual void setFloatValueIndexForTag(float value, int index, int tag) { setFloatValueForTag(value, tag); }
  virtual void setObjectValueIndexForTag(const ObjectValue&, int index, int tag) {}
  virtual void clearObjectValuesForTag(int tag) {}
  virtual std::string stringValueForIntValue(int) const { return {}; }
  virtual std::string stringValueForFloatValue(float) const { return {}; }

  // The value before the user's last change, for undo
  virtual int prevIntValue() const { return 0; }
  virtual int prevIntValueAtIndex(int index) const { return 0; }
  virtual float prevFloatValue() const { return 0; }
  virtual float prevFloatValueAtIndex(int index) const { return 0; }
  virtual ObjectValue prevObjectValue() const { return {}; }
  virtual int undoFlags() const { return 0; }

  // Between the scale of the view and that of its controller
  float convertExternalValueToInternal(float) const;
  float convertInternalValueToExternal(float) const;
  ValueMode getValueMode() const { return _valueMode; }
  void setValueMode(ValueMode mode) { _valueMode = mode; }
  int getSizeMode() const { return _sizeMode; }
  void setSizeMode(int mode) { _sizeMode = mode; }

  // State
  int behaviorFlag(int flags) const { return _behaviorFlags & flags; }
  void setBehaviorFlag(int flags) { _behaviorFlags |= flags; }
  void clearBehaviorFlag(int flags) { _behaviorFlags &= ~flags; }
  int drawingFlag(int flags) const { return _drawingFlags & flags; }
  void setDrawingFlag(int flags) { _drawingFlags |= flags; }
  void clearDrawingFlag(int flags) { _drawingFlags &= ~flags; }
  bool enabled() const { return _enabled; }
  virtual void setEnabled(bool);
  bool readonly() const { return _readonly; }
  void setReadonly(bool readonly) { _readonly = readonly; }
  bool editable() const { return _editable; }
  void setEditable(bool editable) { _editable = editable; }
  bool mouseable() const { return _mouseable; }
  virtual void setMouseable(bool mouseable) { _mouseable = mouseable; }
  bool allowsDragging() const { return _allowDragging; }
  void setAllowsDragging(bool allow) { _allowDragging = allow; }
  const std::string& pasteboardDataType() const { return _pboardDataType; }
  virtual void setPasteboardDataType(std::string type) { _pboardDataType = std::move(type); }
  bool isDragTarget() const { return _isDragTarget; }
  Orientation orientation() const { return _orientation; }
  virtual void setOrientation(Orientation orientation) { _orientation = orientation; }
  Icon iconType() const { return _iconType; }
  void setIconType(Icon);

  // Colours and text. Every setter redraws.
  Color mainColor() const { return _mainColor; }
  Color altColor() const { return _altColor; }
  Color backgroundColor() const { return _bgColor; }
  Color background2Color() const { return _bg2Color; }
  Color borderColor() const { return _borderColor; }
  Color detail1Color() const { return _detail1Color; }
  Color detail2Color() const { return _detail2Color; }
  Color textColor() const { return _textColor; }  // overrides that of the font
  virtual void setMainColor(Color color) { setColor(_mainColor, color); }
  void setAltColor(Color color) { setColor(_altColor, color); }
  virtual void setBackgroundColor(Color color) { setColor(_bgColor, color); }
  void setBackground2Color(Color color) { setColor(_bg2Color, color); }
  void setBorderColor(Color color) { setColor(_borderColor, color); }
  void setDetail1Color(Color color) { setColor(_detail1Color, color); }
  void setDetail2Color(Color color) { setColor(_detail2Color, color); }
  void setTextColor(Color color) { setColor(_textColor, color); }
  ui::Color responderColor() const { return {1, 0, 0}; }  // round the view that has the keyboard
  const ui::FontAttrs& fontAttrs() const { return _fontAttrs; }
  void setFontAttrs(const ui::FontAttrs& attrs) { _fontAttrs = attrs; }  // shown at the next drawing
  const std::string& label() const { return _label; }
  const std::string& basicLabel() const { return _label; }
  virtual void setLabel(std::string);

  // Shape
  Corners corners() const { return _corners; }
  void setCorners(Corners);
  void setTopLeftCornerStyle(Corner style) { setCorner(_corners.topLeft, style); }
  void setTopRightCornerStyle(Corner style) { setCorner(_corners.topRight, style); }
  void setBottomLeftCornerStyle(Corner style) { setCorner(_corners.bottomLeft, style); }
  void setBottomRightCornerStyle(Corner style) { setCorner(_corners.bottomRight, style); }
  float cornerRadius() const { return _radius; }
  void setCornerRadius(float);
  ViewStyle viewStyle() const { return _viewStyle; }
  void setViewStyle(ViewStyle);
  style::Border borderStyle() const { return _borderStyle; }
  void setBorderStyle(style::Border);
  bool drawBorder() const { return _borderStyle != style::NoBorder; }
  void setDrawBorder(bool draw) { setBorderStyle(draw ? style::LineBorder : style::NoBorder); }
  style::Background backgroundStyle() const { return _bgStyle; }
  void setBackgroundStyle(style::Background);
  bool backgroundGradient() const { return _bgStyle >= style::GradientUp; }
  bool drawBackground() const { return drawingFlag(DrawBackground); }
  void setDrawBackground(bool draw) { draw ? setDrawingFlag(DrawBackground) : clearDrawingFlag(DrawBackground); }

  // Layout on demand: a view marked so works out its places before it draws next.
  void setNeedsLayoutRecalc(bool needs) { _needsLayoutRecalc = needs; }
  bool needsLayout() const { return _needsLayoutRecalc; }
  virtual void recalcLayout() { _needsLayoutRecalc = false; }
  void setFrame(ui::Rect) override;
  bool isOpaque() const override;

  // Keyboard. With Control held the arrows go to the neighbours that whoever laid the views out has named.
  void setKeyViews(const ui::Ref<KVView>& left, const ui::Ref<KVView>& right, const ui::Ref<KVView>& up,
                   const ui::Ref<KVView>& down);
  bool acceptsFirstResponder() const override { return !_readonly; }
  bool becomeFirstResponder() override;
  bool resignFirstResponder() override;
  void keyDown(const ui::Event&) override;

  // Mouse. Subclasses leave contextual events to this class, before anything else.
  static bool isContextualMenuEvent(const ui::Event& event) { return event.has(ui::Control) || event.button == 1; }
  void mouseDown(const ui::Event&) override;
  void mouseDragged(const ui::Event&) override {}
  void mouseUp(const ui::Event&) override {}
  void rightMouseDown(const ui::Event&) override;
  void rightMouseUp(const ui::Event&) override {}
  void scrollWheel(const ui::Event&) override;
  virtual int subItemIndexAt(ui::Point) const { return 0; }

  // Contextual menu
  const ui::Ref<KVMenu>& contextualMenu() const { return _ctxMenu; }
  void setContextualMenu(ui::Ref<KVMenu> menu) { _ctxMenu = std::move(menu); }
  virtual void showContextualMenuAt(ui::Point);
  virtual void menuItem(const KVMenuItem& chosen);            // of that menu, and of no other that the view has
  void menuClosedWithSelectedItem(const KVMenuItem& chosen);  // the same report, for the view's own tag

  // Edit mode: the mouse moves the view about its parent.
  bool inEditMode() const { return behaviorFlag(EditMode); }
  void resizeViewMouseDown(const ui::Event&);
  void resizeViewMouseDragged(const ui::Event&);
  void drawResizeControls(ui::Canvas&);

  static void printAll(const ui::View&);
  static float limitFloatValue(float value, float min, float max);  // max wins where they cross
  static int limitIntValue(int value, int min, int max);
  float limitXValue(float x) const;  // to the bounds, and a margin beyond them
  float limitYValue(float y) const;
  static void italicise(ui::FontAttrs&);  // and grey
  // Two hexadecimal digits a byte, parted by single blanks.
  static bool validateMidiString(std::string_view text, int maxLength);
  // A point between `l` (curve 1) and the middle of `a` and `b` (curve 0).
  static ui::Point calcCurvePoint(ui::Point a, ui::Point b, ui::Point l, float curve);
  static float calcCurveExponent(float curve);

  bool setFileValue(std::string_view key, std::string_view value) override;

 protected:
  // Drawing, in kv_view_drawing.cpp. All of it honours the view's flags and styles.
  void drawBackground(ui::Canvas&, ui::Rect);
  void drawBackground(ui::Canvas&, ui::Rect, Color);
  void drawBackground(ui::Canvas&, ui::Rect, Color from, Color to);
  void drawEmbossBackground(ui::Canvas&, ui::Rect, Color);
  void drawBorder(ui::Canvas&, ui::Rect);
  const ui::Path& borderPath();
  virtual void clearBorderPath() { _borderPath.reset(); }

  // Frames and faces made of the skin's pictures, over the lower left corner; of the rectangle only the size counts.
  void drawEmbossBorder(ui::Canvas&, ui::Rect);
  void drawInsetFieldBorder(ui::Canvas&, ui::Rect);
  void drawInsetFieldBorderLit(ui::Canvas&, ui::Rect);
  void drawEmbossVertBorder(ui::Canvas&, ui::Rect);
  void drawInsetBlockBorder(ui::Canvas&, ui::Rect);
  void drawInsetEdgeBorder(ui::Canvas&, ui::Rect);
  void drawPillowEmboss10Border(ui::Canvas&, ui::Rect);
  void drawVertBarrelBorder(ui::Canvas&, ui::Rect);
  void drawHorizBarrelBorder(ui::Canvas&, ui::Rect);
  void drawTightStripe17Background(ui::Canvas&, ui::Rect);

  // A disabled view's texts are dimmed. Highlighted ones are white on a bright ground: a shadow keeps them legible.
  void drawString(ui::Canvas&, std::string_view, ui::Point, bool highlighted = false);
  void drawString(ui::Canvas&, std::string_view, ui::Point, const ui::FontAttrs&, bool highlighted = false);
  void drawShadowString(ui::Canvas&, std::string_view, ui::Point, const ui::FontAttrs&);
  double textWidth(std::string_view text) const { return ui::textSize(text, _fontAttrs).w; }

  // Takes these styles (style::Key) from the style table, for the view's scope and area.
  void readStyles(std::initializer_list<int> styles);

  int _tagIndex = 0;
  int _behaviorFlags = 0, _drawingFlags = DrawBackground | 2 | AllEdges;
  int _sizeMode = 1;
  ValueMode _valueMode = Plain;
  ViewStyle _viewStyle = Skinned;
  style::Border _borderStyle = style::LineBorder;
  style::Background _bgStyle = style::FlatBackground;
  Corners _corners;
  float _radius = 5;
  bool _enabled = true, _readonly = false, _isResponder = false, _editable = false;
  bool _highlightedText = false;  // highlighted texts are white
  bool _mouseable = true, _allowDragging = false, _isDragTarget = false;
  bool _needsLayoutRecalc = true;
  Color _mainColor, _altColor, _bgColor, _bg2Color, _borderColor, _detail1Color, _detail2Color, _textColor;
  ui::FontAttrs _fontAttrs;
  Orientation _orientation = Horizontal;
  Icon _iconType = Icon::None;
  std::string _label, _pboardDataType;

 private:
  void setColor(Color& mine, Color color);
  void setCorner(Corner& mine, Corner style);

  ui::Ref<KVMenu> _ctxMenu;
  std::weak_ptr<KVView> _leftKeyView, _rightKeyView, _upKeyView, _downKeyView;
  std::optional<ui::Path> _borderPath;
  ui::Point _mouseDownPoint;
};
