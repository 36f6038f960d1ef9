#pragma once
#include <variant>

#include "views/kv_view.h"
#include "views/typed_note.h"
#include "views/typed_number.h"

// A number, changed by dragging, typing or with "[" and "]"; it can also show and take note names.
class KVNumberBox : public KVView {
 public:
  enum DisplayMode { Number = 1, NoteName = 2 };

  explicit KVNumberBox(ui::Rect frame = {});

  float floatValue() const { return _floatValue; }
  float prevFloatValue() const override { return _prevValue; }
  int undoFlags() const override { return Undoable | PrevIsFloat; }
  int intValue() const;
  void setFloatValue(float) override;  // as given: the bounds are for the user
  void setIntValue(int value) override { setFloatValue(float(value)); }
  void setMinValue(float min) { _minValue = min; }
  void setMaxValue(float max) { _maxValue = max; }
  float minValue() const { return _minValue; }
  float maxValue() const { return _maxValue; }

  // A typed value waits until Return, Enter, Tab or the loss of the keyboard; Escape drops it.
  bool hasPendingValue() const { return _typed.index() != 0; }
  float activeValue() const;
  void setActiveValue(float);
  void makeNextValueActive();
  void setNextValue();  // the same without a report
  void abortNextValue();

  void setMode(NumberMode);
  NumberMode mode() const { return _mode; }
  void setPrecision(int decimals);                               // 0 to 4
  void setBindingMode(NumberMode mode) { _bindingMode = mode; }  // what it reports; until set, what it shows
  NumberMode bindingMode() const { return _bindingMode.value_or(_mode); }
  void setDisplayMode(DisplayMode);
  DisplayMode displayMode() const { return _displayMode; }
  void setAllowNoteNameMode(bool allow) { _allowNoteNameMode = allow; }  // a double-click switches to names and back
  void setPassUpReturnAndEscape(bool pass) { _passUpReturnAndEscape = pass; }
  void setValueYOffset(int offset) { _valueYOffset = offset; }

  int styleScope() const override { return style::NumberBoxScope; }
  void setupStyles() override;
  std::vector<int> colorStyleKeys() const override;

  bool isOpaque() const override;
  void drawRect(ui::Canvas&, ui::Rect dirty) override;
  bool isTabStop() const override { return acceptsFirstResponder(); }
  bool resignFirstResponder() override;
  bool holdsTyping() const override { return hasPendingValue(); }
  void mouseDown(const ui::Event&) override;
  void mouseDragged(const ui::Event&) override;
  void mouseUp(const ui::Event&) override;
  void keyDown(const ui::Event&) override;
  bool setFileValue(std::string_view key, std::string_view value) override;

 private:
  std::string valueText() const;
  void report();
  void trackMouse(const ui::Event&);
  float dragStep(const ui::Event&) const;
  bool numberKey(char32_t key);  // false: not a key of ours
  bool noteKey(char32_t key);

  float _floatValue = 0, _prevValue = 0, _minValue = -10, _maxValue = 127, _valueIncrement = 1;
  std::variant<std::monostate, TypedNumber, TypedNote> _typed;
  NumberMode _mode = Whole;
  std::optional<NumberMode> _bindingMode;
  DisplayMode _displayMode = Number;
  int _precision = 2, _valueYOffset = 1;
  bool _allowNoteNameMode = false, _passUpReturnAndEscape = false, _dragging = false;
  ui::Point _mouseDownAt;
};
