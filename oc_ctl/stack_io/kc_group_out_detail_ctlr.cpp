#include "oc_ctl/stack_io/kc_group_out_detail_ctlr.h"

#include "views/kv_label.h"
#include "views/palette.h"

namespace {
constexpr int kNumAux = 8, kAuxPrePost = 229;

std::string outlet(int aux, const char* kind) { return "_aux" + std::to_string(aux + 1) + kind; }
}  // namespace

void KCGroupOutDetailCtlr::init() {
  KCBindingCtlr::init();
  auto& file = load("GroupOutDetailProto");
  setup(label("_auxPrePostLbl", "Aux Send Pre/Post Volume Settings", Just::Centre));
  for (int aux = 0; aux < kNumAux; ++aux) {
    setup(label(outlet(aux, "Lbl").c_str(), ("Aux " + std::to_string(aux + 1)).c_str(), Just::Centre));
    const std::string button = outlet(aux, "PrePostMBtn");
    setup(multi(button.c_str(), param(kAuxPrePost, aux), "Pre|Post"));
    out<KVView>(button).setBackgroundColor(paletteColor("k4NavBg2"));
  }
  for (const char* action : {"okAction", "cancelAction"}) file.onAction(action, [] { ui::Window::stopModal(1); });
  updateViewsFromBindings();
}

void KCGroupOutDetailCtlr::setPrePostValueForIndex(int value, int index) {
  if (index >= 0 && index < kNumAux) out<KVView>(outlet(index, "PrePostMBtn")).setIntValue(value);
}
