#pragma once
#include "oc_ctl/routing/kc_mod_routing_ctlr.h"

// An empty slot of a new stack: a hint in place of ports.
class KCPlaceholderRoutingCtlr final : public ModuleEditor<KCPlaceholderRoutingCtlr, KCModRoutingCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  static constexpr EditorDecl kDecl{"KCPlaceholderRoutingCtlr", nullptr, nullptr, {}, "Gray2Clr"};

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
