/*
 * Sets up and runs the hint panel that fills an empty slot. The shared template binds the label
 * and the close button, then asks the module for its kind; the answer arrives in propertyChanged
 * and lands in type_, which isPlaceholderFor checks before it calls slotFor. The close button
 * reports to the same object, whose handler has the group delete the module.
 */
#include "oc_ctl/editors/kc_placeholder_ctlr.h"

#include "oc_ctl/rack/kc_group_ctlr.h"
#include "oc_ctl/rack/kc_stack_ctlr.h"
#include "oc_ctl/routing/kc_placeholder_routing_ctlr.h"
#include "views/kv_box.h"
#include "views/kv_button.h"
#include "views/kv_label.h"
#include "views/vector_icons.h"

namespace {
constexpr int kCloseTag = -50;
}  // namespace

// The type counts from 1, so 3 reads kSlots[2], the effects. It must lie in 1 to 3, which
// isPlaceholderFor checks first. The table is static because the caller gets a reference into it.
const quarlo_module::HintSlot& KCPlaceholderRoutingCtlr::slotFor(int type) {
  using Texts = const std::string_view[];
  static constexpr Texts kSequencers = {"Qz05_MonoNote", "Qz05_PolyNote"};
  static constexpr Texts kInstruments = {"aumu_"}, kEffects = {"aufx_", "aumf_"};
  static constexpr quarlo_module::HintSlot kSlots[] = {{kSequencers, {}}, {{}, kInstruments}, {{}, kEffects}};
  return kSlots[type - 1];
}

template <class Self, class Base>
void PlaceholderEditor<Self, Base>::createBindings() {
  // The body's colour is reused for the button's background, border and main colour, so that only
  // its icon stands out.
  const auto body = this->template out<KVBox>("_bodyView").backgroundColor();
  auto& hint = this->template out<KVLabel>("_labelView");
  hint.setStringValue(this->moduleName());
  hint.setJustification(KVLabel::Centred);
  hint.setFontAttrKey("Placeholder");
  hint.setViewStyle(KVView::Flat);
  hint.setDrawBorder(false);
  auto& close = this->template out<KVButton>("_closeBtn");
  close.setTag(kCloseTag);
  close.setDelegate(this);
  close.setMode(KVButton::Momentary);
  close.setViewStyle(KVView::Flat);
  close.setBackgroundColor(body);
  close.setBorderColor(body);
  close.setMainColor(body);
  close.setOnIconType(Icon::Close);
  close.setOffIconType(Icon::Close);
  close.setToolTip("Remove this hint");
  // Until the answer comes type_ stays 0, and the panel gives way to nothing.
  this->getProperty(quarlo_module::Placeholder::kPropPlaceholderType);
}

template <class Self, class Base>
void PlaceholderEditor<Self, Base>::propertyChanged(quarlo_event::PropertyChangedMessage& change) {
  if (change.propertyId == quarlo_module::Placeholder::kPropPlaceholderType)
    type_ = intOf(change.value);
  else
    ModuleEditor<Self, Base>::propertyChanged(change);
}

template <class Self, class Base>
void PlaceholderEditor<Self, Base>::viewChangedIndexIntValueModFlags(int tag, int index, int value, unsigned modFlags) {
  if (tag != kCloseTag) return ModuleEditor<Self, Base>::viewChangedIndexIntValueModFlags(tag, index, value, modFlags);
  // A panel without a stack, or a stack without a group, leaves the pointer null, and the button
  // then does nothing.
  KCGroupCtlr* group = this->parentStackCtlr() ? this->parentStackCtlr()->parentGroupCtlr() : nullptr;
  if (value == 0 && group) group->deleteModule(this->moduleEid());  // once the button is let go: it goes with the panel
}

// The template's bodies are in this source file, so a panel built on it has to be instantiated
// here, or it won't link.
template class PlaceholderEditor<KCPlaceholderCtlr>;
template class PlaceholderEditor<KCPlaceholderRoutingCtlr, KCModRoutingCtlr>;
