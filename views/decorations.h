#pragma once
#include "views/kv_view.h"

// Views that only dress a panel. None of them takes the keyboard.
class KVDecoration : public KVView {
 public:
  using KVView::KVView;
  bool acceptsFirstResponder() const override { return false; }
  int styleScope() const override { return style::BgBlockScope; }
  void setupStyles() override;
  std::vector<int> colorStyleKeys() const override;
};

// A filled block behind a group of controls.
class KVBlock : public KVDecoration {
 public:
  explicit KVBlock(ui::Rect frame = {});
  void drawRect(ui::Canvas&, ui::Rect dirty) override;
};

// A block with a bright outline round what is chosen. A click on it is reported.
class KVNeonBlock : public KVBlock {
 public:
  using KVBlock::KVBlock;
  void setDrawNeon(bool draw);
  void setEnableNeon(bool enable);
  void drawRect(ui::Canvas&, ui::Rect dirty) override;
  void mouseDown(const ui::Event&) override;

 private:
  bool _drawNeon = false, _enableNeon = true;
};

// An engraved line, two points wide: the alternate colour and below or right of it the main colour.
class KVBevel : public KVDecoration {
 public:
  explicit KVBevel(ui::Rect frame = {});
  bool isOpaque() const override { return false; }
  void drawRect(ui::Canvas&, ui::Rect dirty) override;
};

// One picture of the skin, stretched over the view.
class KVGradient : public KVDecoration {
 public:
  explicit KVGradient(ui::Rect frame = {});
  void setGradientImage(int index);
  bool isOpaque() const override { return false; }
  void drawRect(ui::Canvas&, ui::Rect dirty) override;

 private:
  int _imageIndex;
};

// Shows where a drop would go, with a word for what it does.
class KVOverlay : public KVDecoration {
 public:
  explicit KVOverlay(ui::Rect frame = {});
  bool isOpaque() const override { return false; }
  void drawRect(ui::Canvas&, ui::Rect dirty) override;
  ui::View* hitTest(ui::Point) override { return nullptr; }  // the drag goes on to what lies below
};

// The thin frame that runs along a timeline.
class KVWiper : public KVDecoration {
 public:
  using KVDecoration::KVDecoration;
  bool isOpaque() const override { return false; }
  void drawRect(ui::Canvas&, ui::Rect dirty) override;
  ui::View* hitTest(ui::Point) override { return nullptr; }
};
