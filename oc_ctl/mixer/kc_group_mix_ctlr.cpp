/*
 * Common groundwork for panels that show one end of a stack, bound to that end's module for
 * parameters and to the stack itself for properties. createBindings has to come before addMeter,
 * setupNameLabel and askForParams, as it loads the views and makes the bindings they look up.
 * Later changes arrive in propertyChanged, which keeps the on/off flag that meterAudioLevel
 * consults before it passes levels to the meters.
 */
#include "oc_ctl/mixer/kc_group_mix_ctlr.h"

#include "oc_ctl/base/kc_main_ctlr.h"
#include "oc_ctl/rack/kc_group_ctlr.h"
#include "views/fitted_text.h"
#include "views/kv_audio_meter.h"
#include "views/kv_label.h"
#include "views/palette.h"

using namespace quarlo_event;

namespace {
// The stack itself stands in for an end that it doesn't have.
entityId moduleAt(const KCGroupCtlr& group, KCGroupMixCtlr::End end) {
  const entityId module = end == KCGroupMixCtlr::End::Input ? group.groupInEid() : group.groupOutEid();
  return module ? module : group.groupEid();
}
}  // namespace

KCGroupMixCtlr::KCGroupMixCtlr(std::string name, KCGroupCtlr& group, End end, KCController* parent)
    : KCBindingCtlr(std::move(name), moduleAt(group, end), parent,
                    end == End::Input ? "Qz05_GroupIn" : "Qz05_GroupOut"),
      group_(group),
      end_(end) {}

// Listening ends first, so that no change is handled while the panel is being taken apart. The
// qualified call names the version a destructor would reach anyway, as the derived part is already
// gone.
KCGroupMixCtlr::~KCGroupMixCtlr() {
  stopListening();
  if (const auto view = KCGroupMixCtlr::bodyView()) view->removeFromSuperview();
}

int KCGroupMixCtlr::groupId() const { return group_.groupId(); }
void KCGroupMixCtlr::setDocEdited(bool edited) { group_.setDocEdited(edited); }
void KCGroupMixCtlr::editViewItem(KVView&) { group_.editGroupDetail(); }

std::string KCGroupMixCtlr::getParamDescriptionPrefix() const {
  return group_.groupName() + (end_ == End::Input ? " : Stack In" : " : Stack Out");
}

void KCGroupMixCtlr::createBindings(const char* fileName, std::span<const Control> controls) {
  load(fileName);
  // Property controls belong to the stack; other targets are addressed to the module at this end.
  for (const Control& control : controls)
    setup(control, control.target.kind == Target::Property ? group_.groupEid() : modelEid());
  updateViewsFromBindings();
  subscribeToPropertyChange(kGroupBypass, group_.groupEid());
  // The answer comes back through propertyChanged, where a first stack gets setupAsClockChannel.
  // Asked last, it finds the views loaded.
  getProperty(kGroupIsFirst, group_.groupEid());
}

void KCGroupMixCtlr::askForParams() {
  // Bindings to properties fail the cast and are skipped.
  for (const auto& [tag, binding] : bindings()) {
    if (const auto* number = dynamic_cast<const ParamBinding*>(binding.get()))
      getParam(number->getParamId(), unsigned(number->getParamIndex()));
  }
}

void KCGroupMixCtlr::addMeter(const char* outlet, float lowestDecibels) {
  constexpr float kHighestDecibels = 6;
  auto& meter = out<KVAudioMeter>(outlet);
  meter.setMinValue(lowestDecibels);
  meter.setMaxValue(kHighestDecibels);
  meters_.push_back(&meter);
}

void KCGroupMixCtlr::meterAudioLevel(float decibels, int channel) {
  // Levels still on their way when the stack goes off are dropped, or they would light the meters
  // again.
  if (stackIsOff_) return;
  for (KVAudioMeter* meter : meters_) meter->setFloatValueIndexForTag(decibels, channel, 0);
}

void KCGroupMixCtlr::setupNameLabel() {
  auto& name = out<KVLabel>("_groupLbl");
  name.setStringValue(group_.groupName());
  name.setFontAttrKey("GroupName");
  name.setBorderColor(paletteColor("Gray0Clr"));
  name.setDrawBackground(true);
  name.setDrawBorder(true);
  subscribeToPropertyChange(kPropName, group_.groupEid());
}

void KCGroupMixCtlr::colorNameLabel(ui::Color color) {
  auto& name = out<KVLabel>("_groupLbl");
  name.setBackgroundColor(color);
  name.setTextColor(readableOn(color, ui::Color::white(1)));
}

void KCGroupMixCtlr::hide(std::initializer_list<const char*> outlets) {
  for (const char* outlet : outlets) out<ui::View>(outlet).setHidden(true);
}

void KCGroupMixCtlr::propertyChanged(PropertyChangedMessage& change) {
  if (change.propertyId == kGroupIsFirst && intOf(change.value)) setupAsClockChannel();
  // The source check keeps a name change of another entity out of the label, and a panel without
  // the label skips this.
  if (change.propertyId == kPropName && change.getSourceEid() == group_.groupEid() && has("_groupLbl"))
    out<KVLabel>("_groupLbl").setStringValue(textOf(change.value));
  if (change.propertyId == kGroupBypass) stackIsOff_ = intOf(change.value);
  if (change.propertyId == kGroupBypass && stackIsOff_) {
    for (KVAudioMeter* meter : meters_) {  // a stack that is off no longer renders: its last levels would stay
      meter->recalcLayout();
      meter->setNeedsDisplay();
    }
  }
  // The base class still gets every change, including those handled above.
  KCBindingCtlr::propertyChanged(change);
}
