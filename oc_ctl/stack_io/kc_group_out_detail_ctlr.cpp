/*
 * Builds the dialog's rows, one label and one Pre|Post button per send, each button bound to that
 * send's parameter, and lets its owner show a value in one of them.
 */
#include "oc_ctl/stack_io/kc_group_out_detail_ctlr.h"

#include "model/rack/stack_io/group_out.h"

namespace {
constexpr int kNumAux = quarlo_module::GroupOut::kNumAux;

// Sends count from 0 and outlets from 1: aux 0 with "Lbl" gives "_aux1Lbl".
std::string outlet(int aux, const char* kind) { return "_aux" + std::to_string(aux + 1) + kind; }
}  // namespace

void KCGroupOutDetailCtlr::init() {
  KCBindingDialog::init();
  setup(label("_auxPrePostLbl", "Aux Send Pre/Post Volume Settings", Just::Centre));
  for (int aux = 0; aux < kNumAux; ++aux) {
    setup(label(outlet(aux, "Lbl").c_str(), ("Aux " + std::to_string(aux + 1)).c_str(), Just::Centre));
    setup(multi(outlet(aux, "PrePostMBtn").c_str(), param(quarlo_module::GroupOut::kAuxPrePost, aux), "Pre|Post"));
  }
  updateViewsFromBindings();
}

// An index without a button is ignored.
void KCGroupOutDetailCtlr::setPrePostValueForIndex(int value, int index) {
  if (index >= 0 && index < kNumAux) out<KVView>(outlet(index, "PrePostMBtn")).setIntValue(value);
}
