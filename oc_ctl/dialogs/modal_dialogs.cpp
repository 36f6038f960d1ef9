#include "oc_ctl/dialogs/modal_dialogs.h"

#include <algorithm>

#include "platform/ui/buttons.h"
#include "platform/ui/indicators.h"
#include "platform/ui/scroll_view.h"
#include "platform/ui/text_field.h"
#include "platform/utf8.h"
#include "views/palette.h"
#include "views/resources.h"

using ui::PushButton;
using ui::TextField;
using ui::TextView;

namespace {
constexpr double kTallestMessage = 244;
}

// Confirmation --------------------------------------------------------------------------------------------------------

KCConfirmationCtlr::KCConfirmationCtlr() : KCDialog("ConfirmationProto", "confirmationPanel") {}

Confirmation KCConfirmationCtlr::runModalWithMessage(const std::string& message, const std::string& title, Mode mode,
                                                     const std::function<void()>& confirmed) {
  setTitle(title);
  out<PushButton>("cancelButton")->setHidden(mode != OkAndCancel);
  out<TextView>("promptField")->setText(message);
  if (runPanel() != Ok) return Confirmation::Cancel;
  if (confirmed) confirmed();
  return Confirmation::Ok;
}

// Message -------------------------------------------------------------------------------------------------------------

KCMessageCtlr::KCMessageCtlr() : KCDialog("MessageProto", "messagePanel") {
  for (const char* panel : {"messagePanel", "bigMessagePanel"})
    out<ui::Panel>(panel)->setBackgroundColor(paletteColor("k3StackBg"));
}

Confirmation KCMessageCtlr::runModalWithMessage(const std::string& message) {
  const bool big = platform::numCharacters(message) > kLongestSmallMessage;
  const auto panel = big ? out<ui::Panel>("bigMessagePanel") : panel_;
  out<TextView>(big ? "bigMessageField" : "messageField")->setText(message);
  if (big) {
    const auto text = out<TextView>("bigMessageField");
    const auto& window = panel->panel();
    text->fitHeight();
    const double height = std::min(text->frame().h, kTallestMessage);  // beyond that it scrolls
    window->setSize({window->size().w, window->size().h + height - text->enclosingScrollView()->frame().h});
  }
  out<PushButton>(big ? "bigMsgOkButton" : "okButton")->setTitle(okTitle_);
  const auto cancel = out<PushButton>(big ? "bigMsgCancelButton" : "cancelButton");
  cancel->setTitle(cancelTitle_);
  cancel->setKey(cancelTitle_ == "Cancel" ? char32_t(ui::Escape) : 0);  // any other answer needs its button
  cancel->setHidden(std::exchange(cancelHidden_, false));
  panel->setTitle(title_);
  const int code = runPanel(*panel);
  return code == Ok ? Confirmation::Ok : code == Closed ? Confirmation::Closed : Confirmation::Cancel;
}

// Progress ------------------------------------------------------------------------------------------------------------

KCProgressCtlr::KCProgressCtlr() : KCDialog("ProgressProto", "waitPanel") {
  panel_->setBackgroundColor(paletteColor("k3StackBg"));
}

void KCProgressCtlr::show(const std::string& messageA, const std::string& messageB, const std::string& title) {
  setTitle(title);
  out<TextField>("messageAField")->setText(messageA);
  out<TextField>("messageBField")->setText(messageB);
  out<ui::ProgressBar>("progressBar")->setRunning(true);
  panel_->panel()->show();
}

void KCProgressCtlr::cancelModalAndHide() {
  out<ui::ProgressBar>("progressBar")->setRunning(false);
  panel_->panel()->hide();
}

// Save changes --------------------------------------------------------------------------------------------------------

KCQuitChangesCtlr::KCQuitChangesCtlr() : KCDialog("QuitChangesProto2", "messagePanel") {
  panel_->setBackgroundColor(paletteColor("k4NavBg"));
  endWith("yesAction", int(Answer::Save));
  endWith("noAction", int(Answer::Discard));
}

KCQuitChangesCtlr::Answer KCQuitChangesCtlr::runModalWithMessage(const std::string& message) {
  out<TextView>("messageField")->setText(message);
  const int code = runPanel();
  return code == Closed ? Answer::Cancel : Answer(code);
}

KCSaveSubpanelCtlr::KCSaveSubpanelCtlr()
    : file_(ui::InterfaceFile::load(resourcePath("views/SessionSaveSubpanel.view"))) {}

ui::Ref<ui::View> KCSaveSubpanelCtlr::saveSessionSubpanel() { return file_.out<ui::View>("saveSessionSubpanel"); }

bool KCSaveSubpanelCtlr::saveToMediaFolder() { return file_.out<ui::CheckBox>("saveToMediaFolderBtn")->on(); }
void KCSaveSubpanelCtlr::setSaveToMediaFolder(bool save) {
  file_.out<ui::CheckBox>("saveToMediaFolderBtn")->setOn(save);
}

// Module detail -------------------------------------------------------------------------------------------------------

KCModuleDetailCtlr::KCModuleDetailCtlr() : KCDialog("ModuleDetailProto", "moduleDetailPanel") {
  panel_->setBackgroundColor(paletteColor("k4NavBg2"));
}

void KCModuleDetailCtlr::editModuleDetail(const std::string& name, const std::string& comment, const std::string& title,
                                          const std::string& groupName,
                                          const std::function<void(const std::string&, const std::string&)>& update) {
  out<TextField>("nameField")->setText(name);
  out<TextView>("commentField")->setText(comment);
  out<TextField>("moduleTitleField")->setText(title);
  out<TextField>("groupNameField")->setText(groupName);
  out<TextField>("nameField")->selectAll();
  if (runPanel() == Ok) update(out<TextField>("nameField")->text(), out<TextView>("commentField")->text());
}
