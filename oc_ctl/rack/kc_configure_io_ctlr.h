/*
 * Lets the user choose one entry from a menu that the caller supplies. setIoMenu() comes before
 * runModal(), and ioMenuValue() is the user's decision once that has returned true.
 */
#pragma once
#include "oc_ctl/dialogs/kc_dialog.h"
#include "views/kv_label.h"
#include "views/kv_menu_button.h"
#include "views/palette.h"

// Which of its layouts of buses a new hosted unit gets.
class KCConfigureIoCtlr : public KCDialog {
 public:
  KCConfigureIoCtlr() : KCDialog("ConfigureIoProto", "dialogPanel") {
    panel_->setBackgroundColor(paletteColor("k3ModStdBg"));
    out<KVLabel>("promptLbl")->setStringValue("Select the desired Audio I/O configuration for this AU");
    out<KVLabel>("promptLbl")->setJustification(KVLabel::Centred);
  }
  void setIoMenu(ui::Ref<KVMenu> menu) {
    out<KVMenuButton>("ioMenu")->setKVMenu(std::move(menu));
    // Each new menu starts at value 0, so a choice from an earlier run isn't carried over.
    out<KVMenuButton>("ioMenu")->setIntValue(0);
  }
  int ioMenuValue() { return out<KVMenuButton>("ioMenu")->intValue(); }
  bool runModal() { return runPanel() == Ok; }
};
