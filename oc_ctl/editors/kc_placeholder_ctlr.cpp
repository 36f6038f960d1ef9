#include "oc_ctl/editors/kc_placeholder_ctlr.h"

#include <algorithm>

#include "oc_ctl/rack/kc_group_ctlr.h"
#include "oc_ctl/rack/kc_stack_ctlr.h"
#include "views/kv_box.h"
#include "views/kv_button.h"
#include "views/kv_label.h"
#include "views/palette.h"
#include "views/vector_icons.h"

namespace {

constexpr int kCloseTag = -50;

// What takes the place of each kind of hint: types by name, and hosted units by a part of theirs.
struct Slot {
  std::initializer_list<std::string_view> types, parts;
};
const Slot kSlots[] = {
    {},
    {{"Qz05_MonoNote", "Qz05_PolyNote", "Qz05_DrumSeq", "Qz05_ChordSeq", "Qz05_MatrixSeq", "Qz05_MatrixArp"}, {}},
    {{"Qz05_AudioPlayer", "Qz05_DrumKit", "Qz05_LiveSampler", "Qz05_SampleKit", "Qz05_DlsSynth"}, {"aumu_"}},
    {{"Qz05_RingMod", "Qz05_PanVol", "Qz05_MultiFilter", "Qz05_AudioMixer", "Qz05_AudioDelay", "Qz05_PingPong",
      "Qz05_Cu_aufx_mrev_appl", "Qz05_Cu_aufx_tmpt_appl", "Qz05_Cu_aufx_dcmp_appl"},
     {"aufx_", "aumf_"}}};

}  // namespace

void KCPlaceholderCtlr::createBindings() { setupHint(*this); }

void setupHint(KCModuleCtlr& panel) {
  const auto body = panel.out<KVBox>("_bodyView").backgroundColor();
  auto& hint = panel.out<KVLabel>("_labelView");
  hint.setStringValue(panel.moduleName());
  hint.setJustification(KVLabel::Centred);
  hint.setFontAttrKey("Placeholder");
  hint.setViewStyle(0);
  hint.setDrawBorder(false);
  auto& close = panel.out<KVButton>("_closeBtn");
  close.setTag(kCloseTag);
  close.setDelegate(&panel);
  close.setMode(1);
  close.setViewStyle(0);
  close.setBackgroundColor(body);
  close.setBorderColor(body);
  close.setMainColor(body);
  close.setOnIconType(int(Icon::Close));
  close.setOffIconType(int(Icon::Close));
  close.setToolTip("Remove this hint");
  panel.getProperty(kPlaceholderType);
}

void KCPlaceholderCtlr::propertyChanged(quarlo_event::PropertyChangedMessage& change) {
  if (change.propertyId == kPlaceholderType)
    placeholderType_ = intOf(change.value);
  else
    ModuleEditor::propertyChanged(change);
}

bool KCPlaceholderCtlr::isPlaceholderFor(const std::string& refString) const {
  if (placeholderType_ < 1 || placeholderType_ >= int(std::size(kSlots))) return false;
  const Slot& slot = kSlots[placeholderType_];
  return std::ranges::find(slot.types, refString) != slot.types.end() ||
         std::ranges::any_of(slot.parts, [&](auto part) { return refString.find(part) != std::string::npos; });
}

void KCPlaceholderCtlr::viewChangedIndexIntValueModFlags(int tag, int index, int value, unsigned modFlags) {
  if (!hintChanged(*this, tag, value)) ModuleEditor::viewChangedIndexIntValueModFlags(tag, index, value, modFlags);
}

bool hintChanged(KCModuleCtlr& panel, int tag, int value) {
  if (tag != kCloseTag) return false;
  KCGroupCtlr* group = panel.parentStackCtlr() ? panel.parentStackCtlr()->parentGroupCtlr() : nullptr;
  if (value == 0 && group) group->deleteModule(panel.moduleEid());  // once the button is let go: it goes with the panel
  return true;
}
