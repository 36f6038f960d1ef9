#pragma once
#include "oc_ctl/editors/kc_module_ctlr.h"

// What the hint of a slot says, and its button that deletes it. hintChanged: false when it was another control.
void setupHint(KCModuleCtlr&);
bool hintChanged(KCModuleCtlr&, int tag, int value);
constexpr unsigned kPlaceholderType = 1020;  // a property: 1 for a note sequencer, 2 an instrument, 3 an effect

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
