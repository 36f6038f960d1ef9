/*
 * Loads a panel, gives its controls the shared look and closes it by its actions. A dialog is
 * either run, when runPanel() blocks and returns the closing code, or merely shown. Both ways end
 * in endPanel(), which looks at runs_ to choose between stopping the modal loop and hiding the
 * window.
 */
#include "oc_ctl/dialogs/kc_dialog.h"

#include <utility>

#include "platform/ui/theme.h"
#include "views/decorations.h"
#include "views/kv_button.h"
#include "views/kv_label.h"
#include "views/kv_list_view.h"
#include "views/kv_menu_button.h"
#include "views/kv_multi_button.h"
#include "views/kv_number_box.h"
#include "views/palette.h"
#include "views/resources.h"

namespace {

// False for null, which dress() relies on for subviews that are no KVView.
template <class... Kinds>
bool isAnyOf(const ui::View* view) {
  return (dynamic_cast<const Kinds*>(view) || ...);
}

}  // namespace

KCDialog::KCDialog(const std::string& fileName, const std::string& panelOutlet)
    : file_(ui::InterfaceFile::load(resourcePath("views/" + fileName + ".view"))),
      panel_(file_.out<ui::Panel>(panelOutlet)) {
  for (const auto& view : file_.views()) dress(*view);
  endWith("okAction", Ok);
  endWith("cancelAction", Cancel);
}

void KCDialog::endWith(const std::string& action, int code) {
  file_.onAction(action, [this, code] { endPanel(code); });
}

int KCDialog::runPanel(ui::Panel& panel) {
  // Each name found takes the focus in turn, so the last one present keeps it.
  for (const char* name : {"_nameField", "nameField", "speakTextField"})  // takes what is typed without a click
    if (file_.has(name)) panel.panel()->makeFirstResponder(file_.find(name).get());
  // The former value is put back afterwards, so a run nested in another leaves runs_ true for the
  // outer one.
  const bool ran = std::exchange(runs_, true);
  const int code = panel.panel()->runModal();
  runs_ = ran;
  // Goes through every outlet of the file, not just those on this panel. Closed counts like
  // Cancel: the pending number is dropped.
  for (const auto& [outlet, view] : file_.outlets())
    if (auto* box = dynamic_cast<KVNumberBox*>(view.get()))
      code == Ok ? box->makeNextValueActive() : box->abortNextValue();
  panel.panel()->makeFirstResponder(nullptr);
  return code;
}

void KCDialog::endPanel(int code) {
  if (runs_) return ui::Window::stopModal(code);
  panel_->panel()->makeFirstResponder(nullptr);
  hide();
}

void KCDialog::dress(ui::View& parent) {
  // Only the direct parent counts: a button in a plain view inside a block gets "k4NavBg2", not
  // the block's colour.
  const bool onBlock = dynamic_cast<const KVBlock*>(&parent);
  for (const auto& inside : parent.subviews()) {
    const auto view = std::dynamic_pointer_cast<KVView>(inside);
    if (isAnyOf<KVBlock>(view.get())) {
      view->setBackgroundColor(paletteColor("k4NavBg3"));
      view->setBorderColor(paletteColor("Gray1Clr"));
      view->setCorners(Corners::all(Corner::Rounded));
      view->setCornerRadius(10);
    } else if (isAnyOf<KVLabel>(view.get())) {
      view->setFontAttrs(ui::theme::font());
      view->setViewStyle(KVView::Flat);
      view->setDrawBorder(false);
    } else if (isAnyOf<KVButton, KVMultiButton, KVMenuButton, KVNumberBox>(view.get())) {
      view->setBackgroundColor(paletteColor(onBlock ? "k4NavBg3" : "k4NavBg2"));
      if (isAnyOf<KVButton, KVMultiButton>(view.get())) view->setMainColor(paletteColor("KaleiBrightBlueClr"));
      if (auto* box = dynamic_cast<KVNumberBox*>(view.get())) box->setPassUpReturnAndEscape(true);
    }
    if (!isAnyOf<KVListView>(view.get())) dress(*inside);  // rows have their own look
  }
}
