#pragma once
#include "oc_ctl/editors/kc_placeholder_ctlr.h"
#include "oc_ctl/routing/kc_mod_routing_ctlr.h"

// The hint of an empty slot, in place of ports.
class KCPlaceholderRoutingCtlr final : public PlaceholderEditor<KCPlaceholderRoutingCtlr, KCModRoutingCtlr> {
 public:
  using PlaceholderEditor::PlaceholderEditor;
  static constexpr EditorDecl kDecl{"KCPlaceholderRoutingCtlr", nullptr, nullptr, {}, "Gray2Clr"};
  static const quarlo_module::HintSlot& slotFor(int type);
};
