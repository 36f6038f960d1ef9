/*
 * Declares a view whose content is a single string, with switches for how it is drawn and what it
 * tells its delegate. The switches are independent and start off; the setters without a redraw
 * request affect the next draw or mouse event.
 */
#pragma once
#include "views/kv_view.h"

// A text or an icon. It can report clicks, ask for an editor, and be dragged.
class KVLabel : public KVView {
 public:
  // The values double as positions in the word list that setFileValue reads for "align", so both
  // must keep the same order.
  enum Justification { Left = 0, Centred = 1, Right = 2 };

  explicit KVLabel(ui::Rect frame = {});

  const std::string& stringValue() const { return _label; }
  void setStringValue(std::string text) { setLabel(std::move(text)); }
  void setIntValue(int) override;
  void setFloatValue(float) override;
  // Callers through the base class take this path, which doesn't notify the delegate.
  void setLabel(std::string text) override { setLabel(std::move(text), false); }
  void setLabel(std::string text, bool notifyDelegate);

  void setJustification(int justification);
  void setFontAttrKey(std::string key);  // this named font in place of the view's own
  void setSelected(bool);                // a white frame
  void setDrawShadow(bool shadow) { _drawShadow = shadow; }
  void setNotifyOnMouseDown(bool notify) { _notifyOnMouseDown = notify; }
  void setUseDelegateImageForDrag(bool use) { _useDelegateImageForDrag = use; }
  void setLetDelegateSetDragPoint(bool let) { _letDelegateSetDragPoint = let; }

  int styleScope() const override { return style::LabelScope; }
  void setupStyles() override;
  std::vector<int> colorStyleKeys() const override;

  void drawRect(ui::Canvas&, ui::Rect dirty) override;
  void mouseDown(const ui::Event&) override;
  void mouseDragged(const ui::Event&) override;
  bool acceptsFirstResponder() const override { return false; }
  bool setFileValue(std::string_view key, std::string_view value) override;

 private:
  int _justification = Right;
  // Empty means that the view's own _fontAttrs are used.
  std::string _fontAttrKey;
  bool _selected = false, _drawShadow = false, _notifyOnMouseDown = false;
  bool _useDelegateImageForDrag = false, _letDelegateSetDragPoint = false;
};
