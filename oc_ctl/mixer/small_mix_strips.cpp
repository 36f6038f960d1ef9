/*
 * The detail and mini mix panels of a stack: two tables of controls, and a common base that shows
 * the volume in decibels while its parameter holds a fader value. It converts both ways, the
 * user's changes on their way out and the model's updates on their way in; other parameters pass
 * unchanged.
 */
#include "oc_ctl/mixer/small_mix_strips.h"

#include "model/music/gain.h"
#include "oc_ctl/mixer/mix_controls.h"

namespace {

constexpr Control kDetailMixControls[] = {
    mix::kOnOff,
    toggle(mix::kMute.outlet, mix::kMute.target, "Mute"),
    toggle(mix::kSolo.outlet, mix::kSolo.target, "Solo"),
    label("_volumeLbl", "Level"),
    mix::volume(-50, 0).withBox("_volumeNumBox", 2),
    label("_panLbl", "Pan"),
    slider("_panSlider", mix::GroupOut::kPan).withBox("_panNumBox", 2),
    label("_aux#Lbl", "Aux #", Just::Centre).times(mix::GroupOut::kNumAux),
    mix::kAuxKnobs,
    label("_presetSyncModeLabel", "Preset Quantization: "),
    mix::kSyncMode,
    label("_arrangeModeLabel", "Arrange Mode: "),
    mix::kArrangeMode,
};

constexpr Control kMiniMixControls[] = {
    mix::kOnOff,         mix::kMute,
    mix::kSolo,          label("_volumeLbl", "Lvl"),
    mix::volume(-40, 6), label("_panLbl", "Pan"),
    mix::kPanKnob,       label("_auxLbl", "Aux"),
    mix::kAuxKnobs,
};

}  // namespace

void KCGroupSmallMixCtlr::setGroupColor(ui::Color color) {
  mix::colorSlidersAndKnobs(*this, color);
  for (const Control& button : {mix::kMute, mix::kSolo, mix::kOnOff}) out<KVView>(button.outlet).setMainColor(color);
}

void KCGroupSmallMixCtlr::viewChangedIndexFloatValueModFlags(int tag, int index, float value, unsigned modFlags) {
  const auto* binding = dynamic_cast<const ParamBinding*>(bindingForTag(tag));
  // A control bound to a property, such as the on/off button, has no ParamBinding, so its value is
  // never converted.
  const bool isLevel = binding && binding->getParamId() == mix::GroupOut::kVolume;
  KCGroupMixCtlr::viewChangedIndexFloatValueModFlags(tag, index, isLevel ? music::dBToFaderMM(value) : value, modFlags);
}

void KCGroupSmallMixCtlr::updateParamId(int id, int index, ParamValue value, int ignoreTag) {
  // Reverses the conversion above before the base class updates the views; without it the slider
  // would show a fader value as decibels.
  if (id == mix::GroupOut::kVolume) value = ParamValue(music::faderMMtoDB(value.asFloat()));
  KCGroupMixCtlr::updateParamId(id, index, value, ignoreTag);
}

void KCGroupDetailMixCtlr::init() {
  KCGroupSmallMixCtlr::init();
  createBindings("GroupDetailMixProto", kDetailMixControls);
  // Has to follow createBindings, because it walks the bindings made there.
  askForParams();
}

void KCGroupMiniMixCtlr::init() {
  KCGroupSmallMixCtlr::init();
  createBindings("GroupMiniMixProto", kMiniMixControls);
  askForParams();
}
