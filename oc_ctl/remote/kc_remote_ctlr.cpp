/*
 * Shows on eight knob labels and a few headings what the remote controller points at. init builds
 * the labels and asks the engine for its remote manager; the answer comes to propertyChanged,
 * which makes that manager the model and asks for its status. From then on each status rewrites
 * all the fields, with nothing kept from the one before. Names come from the rack's windows, found
 * through the two functions in rack_.
 */
#include "oc_ctl/remote/kc_remote_ctlr.h"

#include <bit>
#include <cmath>
#include <cstdio>

#include "model/runtime/events/remote_events.h"
#include "oc_ctl/base/kc_main_ctlr.h"
#include "oc_ctl/editors/kc_module_ctlr.h"
#include "oc_ctl/rack/kc_group_ctlr.h"
#include "views/kv_box.h"
#include "views/kv_label.h"
#include "views/palette.h"

using quarlo_model::ParamMeta;
using quarlo_model::RemoteStatus;

namespace {

constexpr const char* kHudGround = "Gray2Clr";

void setupHudLabel(KVLabel& label, const char* text, KVLabel::Justification justification) {
  label.setStringValue(text);
  label.setJustification(justification);
  label.setFontAttrKey("KHud1Font");
  label.setViewStyle(KVView::Flat);
  label.setBackgroundColor(paletteColor(kHudGround));
}

// A status has the 32 bits of a value, whatever they stand for.
std::string hudValueText(KCModuleCtlr& editor, const ParamMeta& meta, const RemoteStatus::Param& param) {
  // Both readings are made of the same 32 bits, and meta.type picks one: the bits 1065353216 are
  // that number for a whole parameter and 1.0 for a kFloatParam. The editor is asked first, so a
  // parameter with a text of its own shows that.
  const int whole = param.value.asInt();
  const float real = std::bit_cast<float>(whole);
  const bool isWhole = meta.type != quarlo_model::kFloatParam;
  using quarlo_primitive::ParamValue;
  if (const auto own = editor.stringValueForParam(meta, param.element, isWhole ? ParamValue(whole) : ParamValue(real)))
    return *own;
  // Widened to 64 bits so that the 1 added for a one-based parameter can't overflow at the largest
  // int.
  if (isWhole) return std::to_string(int64_t(whole) + meta.has(quarlo_model::kPfOneBased));
  char text[48];
  std::snprintf(text, sizeof text, "%5.2f", real);
  return text;
}

}  // namespace

KCRemoteCtlr::KCRemoteCtlr(KCMainCtlr& main, Rack rack)
    : KCController(&main), KCDialog("RemoteProto", "hudPanel"), rack_(std::move(rack)) {}

void KCRemoteCtlr::init() {
  out<KVBox>("boxView")->setBackgroundColor(paletteColor(kHudGround));
  constexpr struct {
    const char *captionOutlet, *caption, *outlet, *text;
  } kPlaces[] = {{"currGroupLbl", "Stack:", "groupLbl", "<Stack>"},
                 {"currModuleLbl", "Module:", "moduleLbl", "<Mod>"},
                 {"currPageLbl", "Page:", "pageLbl", "<Page>"},
                 {"currSectionLbl", "Section:", "sectionLbl", "Sec"}};
  for (const auto& place : kPlaces) {
    setupHudLabel(*out<KVLabel>(place.captionOutlet), place.caption, KVLabel::Right);
    setupHudLabel(*out<KVLabel>(place.outlet), place.text, KVLabel::Left);
  }
  // The labels must exist before the request below is sent, since its answer leads to showParam,
  // which writes to them.
  layoutParamLabels();
  mainCtlr()->setupController(*this, 0);
  getProperty(quarlo_model::kEngineRemoteManager, mainCtlr()->engineEid());
}

void KCRemoteCtlr::layoutParamLabels() {
  constexpr double kMargin = 10, kNamesY = 45, kValuesY = 20, kHeight = 20;
  const auto box = out<KVBox>("boxView");
  // The margin is taken off once, so each slot has its gap on the left and the last one ends a
  // margin before the edge: a box 650 wide gives steps of 80 and labels 70 wide, the last from 570
  // to 640.
  const double width = std::trunc((box->frame().w - kMargin) / kNumParams);
  const auto add = [&](int slot, double y, const char* text) {
    const auto label = ui::make<KVLabel>(ui::Rect{kMargin + slot * width, y, width - kMargin, kHeight});
    setupHudLabel(*label, text, KVLabel::Centred);
    box->addSubview(label);
    return label;
  };
  for (int slot = 0; slot < kNumParams; ++slot) {
    paramNames_[slot] = add(slot, kNamesY, "Param");
    paramValues_[slot] = add(slot, kValuesY, "Val");
  }
}

void KCRemoteCtlr::propertyChanged(quarlo_event::PropertyChangedMessage& change) {
  const auto* manager = dynamic_cast<const quarlo_base::EntityRef*>(change.value.get());
  const auto* status = dynamic_cast<const RemoteStatus*>(change.value.get());
  if (change.propertyId == quarlo_model::kEngineRemoteManager && manager) setupForRemoteManager(manager->getEntityId());
  if (change.propertyId == quarlo_model::kRemoteStatus && status) updateFromRemoteStatus(*status);
}

void KCRemoteCtlr::setupForRemoteManager(entityId manager) {
  setModelEid(manager);
  subscribeToPropertyChange(quarlo_model::kRemoteStatus);
  getProperty(quarlo_model::kRemoteStatus);
}

void KCRemoteCtlr::updateFromRemoteStatus(const RemoteStatus& status) {
  const KCGroupCtlr* stack = rack_.groupCtlrForGroup(int(status.currGroupId));
  KCModuleCtlr* editor = stack ? rack_.moduleCtlrForModId(int(status.currModuleId)) : nullptr;
  out<KVLabel>("groupLbl")->setStringValue(stack ? stack->groupName() : "?");
  out<KVLabel>("moduleLbl")->setStringValue(editor ? editor->moduleName() : "?");
  out<KVLabel>("pageLbl")->setStringValue(std::to_string(status.currPageIndex + 1));

  // Section 2 gives 16 here and the text 17-24. A negative index makes this negative, which hides
  // both section labels.
  const int64_t before = int64_t(status.currSectionIndex) * kNumParams;
  out<KVLabel>("sectionLbl")->setStringValue(std::to_string(before + 1) + "-" + std::to_string(before + kNumParams));
  for (const char* outlet : {"currSectionLbl", "sectionLbl"}) out<KVLabel>(outlet)->setHidden(before < 0);

  for (int slot = 0; slot < kNumParams; ++slot) showParam(slot, status.getParamStatus(size_t(slot)), editor);
}

void KCRemoteCtlr::showParam(int slot, const RemoteStatus::Param& param, KCModuleCtlr* editor) {
  // Two dashes stand for a knob without a parameter, a question mark for one whose editor or
  // description can't be found. Elements count from 1 on the label, so element 0 adds .1 to the
  // name.
  const ParamMeta* meta = editor && param.paramId >= 0 ? editor->paramMetaForParamId(param.paramId) : nullptr;
  const char* none = param.paramId < 0 ? "--" : "?";
  const std::string item = meta && meta->isIndexed() ? "." + std::to_string(param.element + 1) : "";
  paramNames_[slot]->setStringValue(meta ? meta->getDisplayName()->str() + item : none);
  paramValues_[slot]->setStringValue(meta ? hudValueText(*editor, *meta, param) : none);
}
