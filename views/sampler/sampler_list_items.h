#pragma once
#include <array>

#include "views/decorations.h"
#include "views/kv_box.h"
#include "views/kv_list_item.h"

// The ground of a buffer's or a zone's panel. A press on it is reported, so that the panel becomes the current one.
class KVMSampBox : public KVBox {
 public:
  explicit KVMSampBox(ui::Rect frame = {});
  void mouseDown(const ui::Event&) override;
};

// A row or column that holds the boxes of a panel, on a block whose outline lights up while it is selected.
class KVNeonListItem : public KVListItem, private ViewDelegate {
 public:
  using KVListItem::KVListItem;
  void init() override;
  ui::Ref<KVStyleTable> styleTable() override { return KVView::styleTable(); }

  void setSelected(bool) override;
  void setNeonColor(ui::Color color) { _bgBlock->setMainColor(color); }
  void setEnableNeon(bool enable) { _bgBlock->setEnableNeon(enable); }
  void setFrame(ui::Rect) override;

 private:
  void viewChangedIntValue(int, int) override { KVListItem::mouseDown({}); }  // of the block
  ui::Ref<KVNeonBlock> _bgBlock;
};

// A buffer's row: its main view, with the slice settings over the right end, or the settings in place of both.
class KVBufferListItem : public KVNeonListItem {
 public:
  static constexpr double kPreferredHeight = 135;
  using KVNeonListItem::KVNeonListItem;

  void setMainView(ui::Ref<ui::View> main, ui::Ref<ui::View> prefs, ui::Ref<ui::View> slicePrefs);
  void setPrefsVisible(bool);
  void setSlicePrefsVisible(bool);
  void layout() override;

 private:
  ui::Ref<ui::View> _mainView, _prefsView, _slicePrefsView;
  bool _prefsVisible = false, _slicePrefsVisible = false;
};

// A zone's column: its mixer strip, and at its right the sections that are open, each behind a line.
class KVZoneListItem : public KVNeonListItem {
 public:
  enum Section { Sample, Synth, Mod, NumSections };
  using KVNeonListItem::KVNeonListItem;

  void setMixView(ui::Ref<ui::View> mix, std::array<ui::Ref<ui::View>, NumSections> sections);  // any may be null
  bool sectionVisible(Section section) const { return _sections[section].visible; }
  void setSectionVisible(Section, bool);
  double preferredWidth() const;
  void layout() override;

 private:
  struct Part {
    ui::Ref<ui::View> view;
    ui::Ref<KVBevel> bevel;
    bool visible = false;
  };
  ui::Ref<ui::View> _mixView;
  std::array<Part, NumSections> _sections;
};
