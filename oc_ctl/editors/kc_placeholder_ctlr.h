#pragma once
#include "oc_ctl/editors/kc_module_ctlr.h"

// An empty slot of a new stack: a hint that says what goes there, and gives way to it.
class KCPlaceholderCtlr final : public ModuleEditor<KCPlaceholderCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  static constexpr EditorDecl kDecl{"KCPlaceholderCtlr", nullptr, nullptr, {}, "MedDarkBgColor"};

  void createBindings() override;
  void propertyChanged(quarlo_event::PropertyChangedMessage&) override;
  void viewChangedIndexIntValueModFlags(int tag, int index, int value, unsigned modFlags) override;
  bool isPlaceholder() const override { return true; }
  bool isPlaceholderFor(const std::string& refString) const override;

 protected:
  bool hasHeader() const override { return false; }

 private:
  int placeholderType_ = 0;  // unknown until the module has answered
};

// A module whose type the library doesn't know: it keeps its place, and can be deleted.
class KCBlankCtlr final : public ModuleEditor<KCBlankCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  static constexpr EditorDecl kDecl{"KCBlankCtlr", "GenericAuDetail"};
};
