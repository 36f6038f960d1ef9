/*
 * Wraps a menu button in a capsule and stands between it and the owner as the button's delegate.
 * The port's type and mode are only kept for whoever asks; drawing doesn't depend on them. The
 * button comes from init(), so setTag() and setKVMenu() have to follow that call.
 */
#pragma once
#include "views/kv_box.h"
#include "views/kv_menu_button.h"

// A capsule with the menu of what a module's port is connected to. The menu's reports pass through it.
class KVPortBox : public KVBox, private ViewDelegate {
 public:
  explicit KVPortBox(ui::Rect frame = {});
  void init() override;

  void setTag(int tag) override;
  void setKVMenu(ui::Ref<KVMenu> menu) { _portMenu->setKVMenu(std::move(menu)); }
  const ui::Ref<KVMenuButton>& portMenu() const { return _portMenu; }
  int portType() const { return _portType; }
  int portMode() const { return _portMode; }
  void setPortType(int type) { _portType = type; }
  void setPortMode(int mode) { _portMode = mode; }

  ui::Ref<KVStyleTable> styleTable() override { return KVBox::styleTable(); }  // the menu's too
  bool isOpaque() const override { return false; }
  void drawRect(ui::Canvas&, ui::Rect dirty) override;

 private:
  void viewChangedIntValue(int tag, int value) override;
  void viewChangedIndexIntValueModFlags(int tag, int index, int value, unsigned modFlags) override;
  void viewChangedIndexObjectValueSelectionTypeModFlags(int tag, int index, const ObjectValue&, int selectionType,
                                                        unsigned modFlags) override;

  // Empty until init(), and portMenu() hands it out empty before then.
  ui::Ref<KVMenuButton> _portMenu;
  int _portType = 0, _portMode = 0;
};
