#pragma once
#include "oc_ctl/base/kc_binding_ctlr.h"

// The window in which the user says how a module evolves: in each of three dimensions, which transformations with which
// probability, and how often by itself. Every choice goes to the module at once.
class KCEvolveEditCtlr : public KCBindingCtlr {
 public:
  static constexpr int kDimensions = 3, kRows = 8;  // transformations a dimension

  using KCBindingCtlr::KCBindingCtlr;
  void init() override;
  ui::Ref<ui::View> bodyView() const override { return find("panel"); }
  void setTitle(const std::string&);
  void show();  // in front, with the module's settings
  void propertyChanged(quarlo_event::PropertyChangedMessage&) override;

 private:
  struct Row {
    ui::Ref<KVView> transformation, probability;
  };
  void layoutEditControls(const ui::Ref<KVMenu>& transformations);
  void updateWithSettings(const quarlo_base::Object* settings, int dimension);

  std::vector<Row> rows_;  // dimension by dimension, once the module has told what it can do
};
