#pragma once
#include <functional>

#include "oc_ctl/base/kc_controller.h"
#include "oc_ctl/dialogs/kc_dialog.h"

// The small dialogs that serve the whole program.

// A question with OK and, unless it only informs, Cancel.
class KCConfirmationCtlr : public KCDialog {
 public:
  enum Mode { OkAndCancel = 0, OnlyOk = 1 };
  KCConfirmationCtlr();
  // Runs `confirmed` after OK.
  Confirmation runModalWithMessage(const std::string& message, const std::string& title, Mode = OkAndCancel,
                                   const std::function<void()>& confirmed = {});
};

// A message of any length: a long one gets the big panel.
class KCMessageCtlr : public KCDialog {
 public:
  KCMessageCtlr();
  void setOkButtonTitle(const std::string& title) { okTitle_ = title; }
  void setCancelButtonTitle(const std::string& title) { cancelTitle_ = title; }
  void setTitle(const std::string& title) { title_ = title; }
  void hideCancelButton() { cancelHidden_ = true; }  // for one run
  Confirmation runModalWithMessage(const std::string& message);

 private:
  static constexpr size_t kLongestSmallMessage = 80;
  std::string title_, okTitle_ = "Ok", cancelTitle_ = "Cancel";
  bool cancelHidden_ = false;
};

// Two lines over work that goes on meanwhile.
class KCProgressCtlr : public KCDialog {
 public:
  KCProgressCtlr();
  void show(const std::string& messageA, const std::string& messageB, const std::string& title);
  void cancelModalAndHide();
};

// Whether to save what would be lost.
class KCQuitChangesCtlr : public KCDialog {
 public:
  enum class Answer { Save = Ok, Cancel = KCDialog::Cancel, Discard };
  KCQuitChangesCtlr();
  Answer runModalWithMessage(const std::string& message);
};

// What the save panel also asks.
class KCSaveSubpanelCtlr {
 public:
  KCSaveSubpanelCtlr();
  ui::Ref<ui::View> saveSessionSubpanel();
  bool saveToMediaFolder();
  void setSaveToMediaFolder(bool);

 private:
  ui::InterfaceFile file_;
};

// Name and comment of a module.
class KCModuleDetailCtlr : public KCDialog {
 public:
  KCModuleDetailCtlr();
  // Runs `update` after OK.
  void editModuleDetail(const std::string& name, const std::string& comment, const std::string& title,
                        const std::string& groupName,
                        const std::function<void(const std::string& name, const std::string& comment)>& update);
};
