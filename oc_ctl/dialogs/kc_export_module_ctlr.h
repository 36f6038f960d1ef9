#pragma once
#include "oc_ctl/dialogs/kc_dialog.h"

// Asks for the name of a file that a module or the like is written to, in a folder that is given. It warns of a file
// that would be replaced.
class KCExportModuleCtlr : public KCDialog {
 public:
  KCExportModuleCtlr();
  void setExportPath(std::string folder) { exportPath_ = std::move(folder); }
  void setFileExtension(std::string extension) { fileExtension_ = std::move(extension); }
  void setPrompt(const std::string& prompt);
  bool runExportModuleWithName(const std::string& proposed);  // whether OK was pressed
  std::string exportModuleName();
  std::string fullPath() { return exportPath_ + "/" + exportModuleName() + fileExtension_; }

 private:
  void runExistsCheck();
  std::string exportPath_, fileExtension_ = ".kmod";
};
