/*
 * Defines the panels of three operator modules: one with a single input, one with two, and one
 * whose condition picks between two values. They share OperatorPanel for the look of the number
 * boxes and for the operator menu. The unary and binary panels fill that menu in createBindings,
 * after the base class has made its bindings; the ternary one has no operator to choose and needs
 * no code of its own.
 */
#pragma once
#include "model/modules/cv/processors/operators.h"
#include "oc_ctl/editors/kc_module_ctlr.h"
#include "views/kv_menu_button.h"

class OperatorPanel : public KCModuleCtlr {
 public:
  using KCModuleCtlr::KCModuleCtlr;
  using M = quarlo_module::OperatorParams;

 protected:
  /* Inputs and results get the same box, so a result is shown with the same 4 decimals and the
     same wide limits as what goes in. */
  static constexpr Control operand(const char* outlet, unsigned id) {
    return real(outlet, id, -9999999, 9999999).precision(4).body();
  }
  void offer(std::span<const music::CvOperator> operators) {
    const auto items = std::make_shared<KVMenu>(0, ui::Size{150, 15});
    /* The tag is the operator's code and not its position, so the order of the span can change
       without altering what an item stands for. */
    for (const music::CvOperator& item : operators) items->addItemWithTitle(item.name, item.code);
    out<KVMenuButton>("opMenu").setKVMenu(items);
  }
};

class KCUnaryOpCtlr final : public ModuleEditor<KCUnaryOpCtlr, OperatorPanel> {
 public:
  using ModuleEditor::ModuleEditor;
  static constexpr EditorDecl kDecl{"KCUnaryOpCtlr", nullptr, "UnaryOp"};
  static constexpr Control kControls[] = {
      label("inputALbl", "Input:"),  operand("inputANumBox", M::kValueA),
      label("outputLbl", "Output:"), operand("outputNumBox", M::kResult),
      label("opLbl", "Operator:"),   menu("opMenu", M::kUnaryOperator, nullptr).body(),
  };
  /* The table gives opMenu no menu, so the operators to choose from come from the call to offer. */
  void createBindings() override {
    ModuleEditor::createBindings();
    offer(music::unaryOperators());
  }
};

class KCBinaryOpCtlr final : public ModuleEditor<KCBinaryOpCtlr, OperatorPanel> {
 public:
  using ModuleEditor::ModuleEditor;
  static constexpr EditorDecl kDecl{"KCBinaryOpCtlr", nullptr, "BinaryOp"};
  static constexpr Control kControls[] = {
      label("inputALbl", "Input A:"), operand("inputANumBox", M::kValueA),
      label("inputBLbl", "Input B:"), operand("inputBNumBox", M::kValueB),
      label("outputLbl", "Output:"),  operand("outputNumBox", M::kResult),
      label("opLbl", "Operator:"),    menu("opMenu", M::kBinaryOperator, nullptr).body(),
  };
  void createBindings() override {
    ModuleEditor::createBindings();
    offer(music::binaryOperators());
  }
};

class KCTernaryCondCtlr final : public ModuleEditor<KCTernaryCondCtlr, OperatorPanel> {
 public:
  using ModuleEditor::ModuleEditor;
  static constexpr EditorDecl kDecl{"KCTernaryCondCtlr", nullptr, "TernaryConditional"};
  /* The condition and its two outcomes use the same A, B and C slots as the operands of the other
     panels, in that order. */
  static constexpr Control kControls[] = {
      label("inputALbl", "Condition:"),    operand("inputANumBox", M::kValueA), label("inputBLbl", "If True:"),
      operand("inputBNumBox", M::kValueB), label("inputCLbl", "If False:"),     operand("inputCNumBox", M::kValueC),
      label("outputLbl", "Output:"),       operand("outputNumBox", M::kResult),
  };
};
