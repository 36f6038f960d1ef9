#include "oc_ctl/dialogs/kc_dialog.h"

#include "views/resources.h"

KCDialog::KCDialog(const std::string& fileName, const std::string& panelOutlet)
    : file_(ui::InterfaceFile::load(resourcePath("views/" + fileName + ".view"))),
      panel_(file_.out<ui::Panel>(panelOutlet)) {}

void KCDialog::endWith(const std::string& action, int code) {
  file_.onAction(action, [this, code] { endPanel(code); });
}

int KCDialog::runPanel() {
  for (const char* name : {"_nameField", "nameField"})  // takes what is typed without a click
    if (file_.has(name)) panel_->panel()->makeFirstResponder(file_.find(name).get());
  return panel_->panel()->runModal();
}

void KCDialog::endPanel(int code) {
  panel_->panel()->makeFirstResponder(nullptr);
  ui::Window::stopModal(code);
}
