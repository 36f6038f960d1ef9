#pragma once
#include <memory>
#include <span>
#include <string>

#include "oc_ctl/editors/kc_module_ctlr.h"

struct EditorClass {
  const char* name;
  std::shared_ptr<KCModuleCtlr> (*make)(std::string moduleName, std::string title, std::string refString,
                                        entityId module, std::string nibFile, KCStackCtlr*);
};
std::span<const EditorClass> editorClasses();

// The editor of a module, by the class that its type names; null when there is none.
std::shared_ptr<KCModuleCtlr> makeEditor(const std::string& className, std::string moduleName, std::string title,
                                         std::string refString, entityId module, std::string nibFile, KCStackCtlr*);
