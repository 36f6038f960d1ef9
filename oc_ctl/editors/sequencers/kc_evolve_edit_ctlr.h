#pragma once
#include "model/rack/module/auto_evolve.h"
#include "oc_ctl/dialogs/kc_binding_dialog.h"

// The window in which the user says how a module evolves: in each of three dimensions, which transformations with which
// probability, and how often by itself. Every choice goes to the module at once.
class KCEvolveEditCtlr : public KCBindingDialog {
 public:
  static constexpr int kDimensions = quarlo_model::AutoEvolve::kDimensions, kRows = 8;  // transformations a dimension

  KCEvolveEditCtlr(std::string moduleName, entityId module, KCController* parent, std::string refString)
      : KCBindingDialog({"EvolveEditProto", "panel"}, std::move(moduleName), module, parent, std::move(refString)) {}
  void init() override;
  void show() override;  // with the module's settings
  void propertyChanged(quarlo_event::PropertyChangedMessage&) override;

 private:
  struct Row {
    ui::Ref<KVView> transformation, probability;
  };
  void layoutEditControls(const ui::Ref<KVMenu>& transformations);
  void updateWithSettings(const quarlo_base::Object* settings, int dimension);

  std::vector<Row> rows_;  // dimension by dimension, once the module has told what it can do
};
