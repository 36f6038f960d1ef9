#pragma once
#include "views/kv_view.h"

// On or off: a toggle, or on while the mouse is down. Buttons can form a group of which one at most is on.
class KVButton : public KVView {
 public:
  enum Mode { Toggle = 0, Momentary = 1 };

  explicit KVButton(ui::Rect frame = {});

  int intValue() const { return _intValue; }
  void setIntValue(int value) override;
  int prevIntValue() const override { return !_intValue; }
  int undoFlags() const override { return Undoable | PrevIsInt; }
  std::string stringValueForIntValue(int value) const override;
  void setEnabled(bool) override;                // a disabled button is off
  void addRelatedBtn(const ui::Ref<KVButton>&);  // goes off when this one goes on

  void setMode(Mode mode) { _mode = mode; }
  Mode mode() const { return _mode; }
  void setOffLabel(std::string label) { _offLabel = std::move(label); }  // in place of the label while off

  // An icon or picture for each state. Pictures go by imageNamed(), 0 for none; without an icon, the view's own.
  Icon onIconType() const { return _onIconType; }
  Icon offIconType() const { return _offIconType; }
  int onImageId() const { return _onImageId; }
  int offImageId() const { return _offImageId; }
  int disabledImageId() const { return _disabledImageId; }
  void setOnIconType(Icon type) { setShown(_onIconType, type); }
  void setOffIconType(Icon type) { setShown(_offIconType, type); }
  void setOnImageId(int id) { setShown(_onImageId, id); }
  void setOffImageId(int id) { setShown(_offImageId, id); }
  void setDisabledImageId(int id) { setShown(_disabledImageId, id); }
  bool centerIcon() const { return _centerIcon; }
  void setCenterIcon(bool center) { _centerIcon = center; }
  void setupAsCheckbox();

  int styleScope() const override { return style::ButtonScope; }
  void setupStyles() override;
  std::vector<int> colorStyleKeys() const override;

  void drawRect(ui::Canvas&, ui::Rect dirty) override;
  void mouseDown(const ui::Event&) override;
  void mouseDragged(const ui::Event&) override;
  void mouseUp(const ui::Event&) override;
  bool setFileValue(std::string_view key, std::string_view value) override;

 private:
  template <class T>
  void setShown(T& mine, T value) {
    mine = value;
    setNeedsDisplay();
  }
  void drawIconOrImage(ui::Canvas&);

  int _intValue = 0;
  Mode _mode = Toggle;
  Icon _onIconType = Icon::None, _offIconType = Icon::None;
  int _onImageId = 0, _offImageId = 0, _disabledImageId = 0;
  bool _centerIcon = true, _held = false;
  std::string _offLabel;
  std::vector<std::weak_ptr<KVButton>> _relatedBtns;
};
