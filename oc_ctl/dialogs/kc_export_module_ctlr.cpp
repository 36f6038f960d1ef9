/*
 * Asks for the name of a module file to export and warns when it is taken. Every check uses the
 * current name, and runExportModuleWithName() is true only after OK; the caller then fetches the
 * name.
 */
#include "oc_ctl/dialogs/kc_export_module_ctlr.h"

#include "oc_ctl/base/kc_controller.h"
#include "oc_ctl/dialogs/km_filename_formatter.h"
#include "platform/files.h"
#include "platform/ui/buttons.h"
#include "platform/ui/text_field.h"

KCExportModuleCtlr::KCExportModuleCtlr() : KCDialog("ExportModuleProto", "exportModulePanel") {
  KMFilenameFormatter::attachTo(*out<ui::TextField>("nameField"), [this] { runExistsCheck(); });
}

void KCExportModuleCtlr::setPrompt(const std::string& prompt) { out<ui::TextField>("promptField")->setText(prompt); }

bool KCExportModuleCtlr::runExportModuleWithName(const std::string& proposed) {
  const auto name = out<ui::TextField>("nameField");
  name->setText(KCController::filenameSafeStringFor(proposed));
  // Run by hand, so warning and button don't keep the state of an earlier run.
  runExistsCheck();
  name->selectAll();
  return runPanel() == Ok;
}

std::string KCExportModuleCtlr::exportModuleName() {
  return KCController::filenameSafeStringFor(out<ui::TextField>("nameField")->text());
}

void KCExportModuleCtlr::runExistsCheck() {
  const bool exists = platform::factsOf(fullPath()).exists;
  out<ui::TextField>("warningField")->setHidden(!exists);
  const auto ok = out<ui::PushButton>("okBtn");
  ok->setTitle(exists ? "Overwrite" : "Export");
  // Judged by the filtered name, the one exportModuleName() hands out.
  ok->setEnabled(!exportModuleName().empty());
}
