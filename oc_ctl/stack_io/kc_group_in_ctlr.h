#pragma once
#include "model/rack/stack_io/group_in.h"
#include "oc_ctl/stack_io/kc_stack_io_ctlr.h"
#include "views/vector_icons.h"

using quarlo_module::GroupIn;

// Where a stack's MIDI and audio come from, its switch, and what changes its presets.
class KCGroupInCtlr final : public ModuleEditor<KCGroupInCtlr, KCStackIoCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  static constexpr EditorDecl kDecl{"KCGroupInCtlr", nullptr, nullptr, {}, "k3StackMod"};
  std::span<const Control> controls() const override;

  void createBindings() override;

 protected:
  float lowestLevel() const override { return -50; }
};
