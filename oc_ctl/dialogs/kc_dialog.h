#pragma once
#include <string>

#include "platform/ui/interface_file.h"
#include "platform/ui/panel.h"

// A panel from an interface file, in a window of its own. Made once by its owner, run or shown as often as wanted. Its
// "okAction" and "cancelAction" close it, and all controls on it get the look that dialogs share.
class KCDialog {
 public:
  enum Code { Closed, Ok, Cancel };
  KCDialog(const std::string& fileName, const std::string& panelOutlet);
  KCDialog(const KCDialog&) = delete;
  virtual ~KCDialog() = default;

  void setTitle(std::string title) { panel_->setTitle(std::move(title)); }
  virtual void show() { panel_->panel()->show(); }  // beside the other windows
  void hide() { panel_->panel()->hide(); }
  bool visible() const { return panel_->panel()->visible(); }

 protected:
  void endWith(const std::string& action, int code);  // the button or key of that action closes the panel
  // Until it is closed. Only after OK do numbers count that were typed and not yet entered.
  int runPanel() { return runPanel(*panel_); }
  int runPanel(ui::Panel&);
  void endPanel(int code);
  static void dress(ui::View& parent);  // all that is inside; for what comes later

  template <class T>
  ui::Ref<T> out(const std::string& outlet) {
    return file_.out<T>(outlet);
  }
  ui::InterfaceFile file_;
  ui::Ref<ui::Panel> panel_;

 private:
  bool runs_ = false;
};
