#pragma once
#include <vector>

#include "oc_ctl/base/kc_controller.h"
#include "oc_ctl/dialogs/kc_dialog.h"
#include "oc_ctl/patchbay/patchbay_rows.h"

class KVMenuButton;
namespace ui {
class TextField;
}

// The dialog for the engine's ports: their names, the devices of the MIDI ports, and which audio pairs there are.
//
// The ports belong to the dispatcher, which adds to them whenever a device comes. So they are asked for before each
// opening, and once more after Save, when the user's changes are made in them.
class KCPatchbayCtlr final : public KCController, public KCDialog {
 public:
  explicit KCPatchbayCtlr(KCMainCtlr&);
  void init() override;
  void run();  // it opens when the answers have come

  void propertyChanged(quarlo_event::PropertyChangedMessage&) override;
  void viewChangedIntValue(int tag, int value) override;

 private:
  struct ShownRow {
    const patchbay::PortList* list;
    size_t index;
    patchbay::Row stored;
    ui::Ref<ui::TextField> nameField;
    ui::Ref<KVMenuButton> menu;  // null: nothing to choose
    std::string device;          // that the menu showed before the user's latest choice
  };

  void layoutViews(const quarlo_model::PatchbaySpec&);
  ui::Ref<ui::View> layoutViewsForList(const patchbay::PortList&, const quarlo_model::PatchbaySpec&, ui::Size page);
  ui::Ref<KVMenuButton> newMenuFor(const patchbay::PortList&, const patchbay::Row&, ui::Rect);
  const std::vector<std::string>& devicesOf(const patchbay::PortList&) const;
  void runModal();
  void savePatchbaySetup(quarlo_model::PatchbaySpec&);
  void showLater(std::string message, std::string title);

  enum class Step { Closed, Opening, Open, Saving } step_ = Step::Closed;
  std::vector<std::string> midiInputs_, midiOutputs_;
  std::vector<ShownRow> rows_;  // a menu's tag is its row's place here, from 1
  std::vector<patchbay::Edit> edits_;
};
