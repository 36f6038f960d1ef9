#pragma once
#include "model/modules/hosted/rewire_module.h"
#include "oc_ctl/editors/kc_module_ctlr.h"
#include "views/kv_label.h"

// The panel of another program that plays inside this one: which it is, and whether it is there. Its outputs are wired
// in the routing view.
class KCReWireModuleCtlr final : public ModuleEditor<KCReWireModuleCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  using M = quarlo_module::ReWireModule;
  static constexpr EditorDecl kDecl{"KCReWireModuleCtlr"};
  static constexpr Control kControls[] = {label("deviceLbl", "", Just::Left), label("statusLbl", "", Just::Left)};

  void createBindings() override {
    ModuleEditor::createBindings();
    out<KVLabel>("deviceLbl").setStringValue("ReWire : " + M::deviceNameOf(refString()));
    getProperty(quarlo_model::kPropModuleError);
  }
  void propertyChanged(quarlo_event::PropertyChangedMessage& change) override {
    if (change.propertyId != quarlo_model::kPropModuleError) return ModuleEditor::propertyChanged(change);
    const auto outputs =
        std::ranges::count(paramMetas(), quarlo_model::kPortRefListParam, &quarlo_model::ParamMeta::type);
    out<KVLabel>("statusLbl")
        .setStringValue(intOf(change.value) == M::kNoError ? "Stereo Outputs: " + std::to_string(outputs)
                                                           : "Device Not Available");
  }
};
