#pragma once
#include <string>

#include "platform/ui/interface_file.h"
#include "platform/ui/panel.h"

// A panel from an interface file. Made once by its owner, run as often as wanted.
class KCDialog {
 public:
  KCDialog(const std::string& fileName, const std::string& panelOutlet);
  KCDialog(const KCDialog&) = delete;
  virtual ~KCDialog() = default;

  void setTitle(std::string title) { panel_->setTitle(std::move(title)); }

 protected:
  // The button or key of that action ends the panel with that code. What the user types is taken over first.
  void endWith(const std::string& action, int code);
  int runPanel();  // 0: the window was closed
  void endPanel(int code);

  template <class T>
  ui::Ref<T> out(const std::string& outlet) {
    return file_.out<T>(outlet);
  }
  ui::InterfaceFile file_;
  ui::Ref<ui::Panel> panel_;
};
