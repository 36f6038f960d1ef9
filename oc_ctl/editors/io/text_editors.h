/*
 * Declares the comment panel, its dialog and the panel that describes the stack. The comment's
 * edit button acts through viewChangedIndexIntValueModFlags, which starts or ends editing, and
 * saving ends it as well. The stack's panel has labels without parameters, which propertyChanged
 * fills from the stack's properties.
 */
#pragma once
#include "oc_ctl/dialogs/kc_dialog.h"
#include "oc_ctl/editors/kc_module_ctlr.h"
#include "platform/ui/text_field.h"

// Inside a host, which may keep the keys for itself, a comment is typed in a dialog.
class KCCommentCtlr final : public KCDialog {
 public:
  KCCommentCtlr() : KCDialog("CommentProto", "commentPanel") {}
  std::optional<std::string> editComment(const std::string& text);  // none: cancelled
};

class KCCommentModCtlr final : public ModuleEditor<KCCommentModCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  static constexpr EditorDecl kDecl{"KCCommentModCtlr", nullptr, nullptr, {}, "k3StackMod"};
  // The button has no parameter behind it, so its clicks are told apart by the tag set in
  // createBindings.
  static constexpr Control kControls[] = {toggle("editBtn", {}, "edit").body().noBorder()};

  void createBindings() override;
  std::string moduleSettingsDirName() const override { return "Comment"; }
  void propertyChanged(quarlo_event::PropertyChangedMessage&) override;
  void viewChangedIndexIntValueModFlags(int tag, int index, int value, unsigned modFlags) override;
  // Puts text that is still being typed into the module before it is saved.
  void willBeSavedToPath(const std::string&) override { endEditing(); }

 private:
  ui::TextView& textView() { return out<ui::TextView>("textView"); }
  void startEditing();
  void endEditing();
  void showText(bool editing);
  void saveTextToModule(std::string text);

  std::string text_;  // the module's; without one the panel shows a hint
};

class KCStackInfoModCtlr final : public ModuleEditor<KCStackInfoModCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  static constexpr EditorDecl kDecl{"KCStackInfoModCtlr", nullptr, nullptr, {}, "k3StackMod"};
  static constexpr Control kControls[] = {
      label("grNameField", "", Just::Left),
      label("authorField", "", Just::Left),
      label("categoryField", "", Just::Left),
      label("bpmField", ""),
  };

  void createBindings() override;
  std::string moduleSettingsDirName() const override { return "StackInfo"; }
  void propertyChanged(quarlo_event::PropertyChangedMessage&) override;

 private:
  // A default id when there is no stack around the module.
  entityId stackEid() const;
};
