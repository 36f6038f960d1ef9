/*
 * Shows a window for a hosted unit and follows when the unit is replaced. show() reuses an own
 * editor that is open, else tries to open one, and falls back to the generic window; once that
 * exists it serves every later unit too. makeUnitWindow hides the choice from its callers.
 */
#include "oc_ctl/editors/hosted/unit_window.h"

#include "oc_ctl/editors/hosted/kc_au_edit_window_ctlr.h"
#include "platform/ui/unit_frame.h"

namespace {

class OwnOrGenericWindow final : public quarlo_model::UnitWindow {
 public:
  OwnOrGenericWindow(platform::Unit& unit, std::string title) : unit_(&unit), title_(std::move(title)) {}

  void show() override {
    if (!generic_ && !showsOwn()) own_ = ui::UnitFrame::open(*unit_, title_);
    if (own_) return own_->bringToFront();
    if (!generic_) generic_ = std::make_unique<KCAuEditWindowCtlr>(*unit_, title_);
    generic_->show();
  }

  void setUnit(platform::Unit& unit) override {
    unit_ = &unit;
    if (generic_) return generic_->setUnit(unit);
    // Read before own_ is dropped, as the answer depends on it.
    const bool wasOpen = showsOwn();
    own_ = nullptr;  // an editor has one unit for life
    if (wasOpen) show();
  }

 private:
  bool showsOwn() const { return own_ && own_->isOpen(); }

  platform::Unit* unit_;  // it outlives its window
  const std::string title_;
  std::unique_ptr<ui::UnitFrame> own_;
  std::unique_ptr<KCAuEditWindowCtlr> generic_;
};

}  // namespace

std::unique_ptr<quarlo_model::UnitWindow> makeUnitWindow(platform::Unit& unit, const std::string& title) {
  return std::make_unique<OwnOrGenericWindow>(unit, title);
}
