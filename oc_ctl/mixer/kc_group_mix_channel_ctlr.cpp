/*
 * Runs the mixer strip of one stack, from its name and presets to its knobs, port menus and
 * meters. Controls with a parameter are bound through a table, while the buttons that act on the
 * stack itself are recognised by tag and call KCGroupCtlr. The input part is a controller of its
 * own, which gets the meter readings of mode 0 and is animated along with the strip. The preset
 * list holds no presets: it asks the stack for their number, names and colours, and hands picks
 * and edits back to it.
 */
#include "oc_ctl/mixer/kc_group_mix_channel_ctlr.h"

#include "oc_ctl/mixer/kc_group_input_mix_ctlr.h"
#include "oc_ctl/mixer/kc_mixer_ctlr.h"
#include "oc_ctl/mixer/kv_mix_channel_scroll_view.h"
#include "oc_ctl/mixer/mix_controls.h"
#include "oc_ctl/rack/kc_group_ctlr.h"
#include "oc_ctl/stack_io/kc_stack_io_ctlr.h"
#include "platform/ui/box.h"
#include "views/kv_item_picker.h"
#include "views/kv_label.h"
#include "views/kv_midi_meter.h"
#include "views/kv_scroller.h"
#include "views/palette.h"

namespace {

// Used both as the height of an item and to work out the height of the whole list, which must
// agree for the last preset to be reachable.
constexpr double kStripPresetHeight = 15;

// Buttons with an empty binding have no parameter and do their work through kStripActions. The
// output menus ask for input ports, since what leaves the stack goes into the input of another
// module.
constexpr Control kStripControls[] = {
    label("_groupLbl", "", Just::Centre)
        .editable()
        .tip("This is the name of this stack.  Double-click to edit stack properties such as name, color, etc."),
    push("_dupPresetBtn", {}, "dup")
        .tip("Duplicate Preset: Make a copy of this preset, make the new one the current preset"),
    push("_snapPresetBtn", {}, "snap")
        .tip("Snapshot Preset: Make a copy of this preset, but do not make the new one current"),
    push("_delPresetBtn", {}, "del").tip("Delete Preset"),
    push("_editGroupBtn", {}).icons(Icon::Edit, Icon::Edit).noBorder().tip("Click to edit this stack"),
    label("_auxesLbl", "Aux", Just::Centre),
    label("_aux#Lbl", "#", Just::Centre).times(mix::GroupOut::kNumAux),
    mix::kAuxKnobs,
    label("_panLbl", "Pan", Just::Centre),
    mix::kPanKnob.tip("Audio panner for the stack"),
    label("_recLbl", "Rec", Just::Centre),
    mix::kAudioRec,
    mix::kMidiRec,
    mix::kMute.noBorder().tip("Mute all outputs for this stack"),
    mix::kSolo.noBorder().tip("Solo this stack (i.e. mute all other stacks that are not soloed)"),
    mix::kOnOff.noBorder().tip("Turn this stack On/Off. Stacks that are off consume on CPU"),
    label("_volumeLbl", "Level", Just::Centre),
    mix::volume().tip("Audio volume adjustment for the stack"),
    real("_volumeNumBox", mix::GroupOut::kVolume)
        .precision(0)
        .noBorder()
        .tip("Audio volume adjustment for the stack (0 - 120)"),
    label("_presetSyncModeLabel", "Quantize:"),
    mix::kSyncMode.noBorder().tip("Preset change quantization (in time)"),
    label("_arrangeModeLabel", "Arrange:"),
    mix::kArrangeMode.noBorder().tip("Arrangement mode (Off, Track, or Playlist)"),
    portMenu("_midiOutputMenu", mix::GroupOut::kMidiOut, quarlo_primitive::kMidiPort, quarlo_primitive::kInputPort)
        .tip("Primary MIDI Output for this Stack"),
    portMenu("_audioOutputMenu", mix::GroupOut::kAudioOut, quarlo_primitive::kAudioPort, quarlo_primitive::kInputPort)
        .tip("Primary Audio Output for this Stack"),
};

// Ties a button to a method of the stack. The outlet must be spelled as in kStripControls, because
// the button's tag is looked up by it.
constexpr struct {
  const char* outlet;
  void (KCGroupCtlr::*action)();
} kStripActions[] = {{"_dupPresetBtn", &KCGroupCtlr::dupPreset},
                     {"_snapPresetBtn", &KCGroupCtlr::snapshotPreset},
                     {"_delPresetBtn", &KCGroupCtlr::confirmDeletePreset},
                     {"_editGroupBtn", &KCGroupCtlr::editGroupStack}};

}  // namespace

KCGroupMixChannelCtlr::KCGroupMixChannelCtlr(KCGroupCtlr& group, KCMixerCtlr& mixer)
    : KCGroupMixCtlr("GrpMixCh", group, End::Output, &mixer), mixer_(mixer) {}

void KCGroupMixChannelCtlr::init() {
  constexpr float kLowestDecibels = -90;
  KCGroupMixCtlr::init();
  createBindings("GroupMixChannelProto", kStripControls);
  setupNameLabel();
  auto& name = out<KVLabel>("_groupLbl");
  // Dragging the name moves the stack: the type set here marks the data as a stack, and
  // getPasteboardDataForViewWithTag supplies it.
  name.setAllowsDragging(true);
  name.setPasteboardDataType(KVMixChannelScrollView::kStackDragType);
  mix::dressRecordButtons(*this, paletteColor("k4NavBg2"));
  out<KVView>("_groupOnOffBtn").setMainColor(paletteColor("k4NavBg2"));
  addMeter("_levelMeter", kLowestDecibels);
  addMeter("_audioOutMeter", kLowestDecibels);
  setupPresetList();
  groupInputMixCtlr_ = ui::make<KCGroupInputMixCtlr>(group_, this);  // after the binding: its controls aren't ours
  out<ui::Box>("_inputMixBox").setContentView(groupInputMixCtlr_->bodyView());
  // Colouring reaches for the sliders, knobs and buttons by way of this panel, so it waits until
  // they are bound.
  setGroupColor(group_.groupColor());
  // The strip makes itself known to the stack last, when its list, meters and input part exist.
  // The meter methods and animate() use these without checking for them.
  group_.setMixChannelCtlr(ref<KCGroupMixChannelCtlr>());
}

void KCGroupMixChannelCtlr::setGroupColor(ui::Color color) {
  colorNameLabel(color);
  mix::colorSlidersAndKnobs(*this, color);
  mix::colorMuteAndSolo(*this, color);
  // Grey has no saturation and stands for a stack that is switched off; the pan knob then keeps
  // the colour it got with the other knobs. Otherwise it gets its own colour, after the general
  // colouring so that this one lasts.
  if (color.saturation() != 0) out<KVView>("_panKnob").setMainColor(paletteColor("SelClr"));
}

// The input part hides its own menus and meters in its own version of this method.
void KCGroupMixChannelCtlr::setupAsClockChannel() {
  hide({"_auxBlock", "_centerBlock", "_modesBlock", "_outputBlock"});
}

void KCGroupMixChannelCtlr::viewChangedIndexIntValueModFlags(int tag, int index, int value, unsigned modFlags) {
  for (const auto& [outlet, action] : kStripActions)
    if (tag == tagOf(outlet)) return value == 1 ? (group_.*action)() : void();
  // When arming is refused, the change stops here and doesn't reach the base class.
  if (!mix::refuseArming(*this, {mix::kAudioRec.outlet, mix::kMidiRec.outlet}, tag, value))
    KCGroupMixCtlr::viewChangedIndexIntValueModFlags(tag, index, value, modFlags);
}

// The tag is ignored and the mixer puts the data together for the strip as a whole.
std::string KCGroupMixChannelCtlr::getPasteboardDataForViewWithTag(int) {
  return mixer_.getPasteboardDataForGroupCtlr(*this);
}

// Meters --------------------------------------------------------------------------------------------------------------

void KCGroupMixChannelCtlr::meterAudioForMode(int mode, float decibels, int channel) {
  // Mode 0 is what the stack hears and goes to the input part; other modes are shown in the
  // strip's own meters. meterMidiForMode divides the readings in the same way.
  mode == 0 ? groupInputMixCtlr_->meterAudioLevel(decibels, channel) : meterAudioLevel(decibels, channel);
}

void KCGroupMixChannelCtlr::meterMidiForMode(int mode, const MidiReading& midi) {
  mode == 0 ? groupInputMixCtlr_->meterMidi(midi) : midi.showIn(*midiMeter_);
}

void KCGroupMixChannelCtlr::animate(int blinkPhase) {
  midiMeter_->animate();
  groupInputMixCtlr_->animate(blinkPhase);
}

// Presets -------------------------------------------------------------------------------------------------------------

void KCGroupMixChannelCtlr::setupPresetList() {
  // The list is made in code, not in the view file, and becomes the document of the scroll view
  // below.
  presetPicker_ = ui::make<KVItemPicker>();
  presetPicker_->setDelegate(this);
  presetPicker_->setItemHeight(kStripPresetHeight);
  presetPicker_->setAllowEdit(true);
  presetPicker_->setViewStyle(KVView::Flat);
  presetPicker_->setBackgroundColor(paletteColor("k4NavBg3"));
  presetPicker_->setBorderColor(paletteColor("k4NavBg3"));
  presetPicker_->setDetail1Color(paletteColor("k4NavBg2"));
  presetPicker_->setDetail2Color(ui::Color::white(0.8));
  presetPicker_->setToolTip("The pick-list for all presets for this stack");
  const auto list = out<ui::ScrollView>("_presetScrollView").ref<ui::ScrollView>();
  list->setDocumentView(presetPicker_);
  auto& scroller = out<KVScroller>("_presetScroller");
  scroller.setOrientation(KVView::Vertical);
  scroller.setupForScrollView(list);
  // The callback is tied to the strip through shared_from_this(), which needs the strip to be
  // owned by a shared pointer already. This method can therefore run from init() but not from the
  // constructor.
  list->whenScrolled(shared_from_this(), [this] { fitPresetPicker(); });
  fitPresetPicker();
}

void KCGroupMixChannelCtlr::fitPresetPicker() {
  const ui::Rect visible = out<ui::ScrollView>("_presetScrollView").contentView().frame();
  // The list fills at least the visible height. With 200 points visible, 10 presets need 150 and
  // get 200, while 20 presets get 300 and can be scrolled.
  presetPicker_->setFrameSize({visible.w, std::max(visible.h, kStripPresetHeight * group_.numPresets())});
}

void KCGroupMixChannelCtlr::presetDetailUpdatedForGroup(int presetNum, bool presetChanged) {
  // The number of presets may have changed, so the list is fitted before anything scrolls. A
  // preset just added at the end would otherwise lie outside the old frame when scrollToVisible is
  // asked for it.
  fitPresetPicker();
  presetPicker_->setNeedsDisplay();
  // If the stack still plays the same preset, redrawing is enough, and the user's scroll position
  // is left alone.
  if (!presetChanged) return;
  presetPicker_->setSelectedItem(presetNum);
  presetPicker_->scrollToVisible(presetPicker_->itemRect(presetNum));
}

int KCGroupMixChannelCtlr::numItemsForPicker(int) { return group_.numPresets(); }

std::string KCGroupMixChannelCtlr::labelForItem(int item, int column, int picker) {
  // The stack's names belong in the first column; further columns stay blank.
  return column == 0 ? group_.labelForItem(item, column, picker) : "";
}

std::optional<ui::Color> KCGroupMixChannelCtlr::colorForItem(int item, int picker) {
  return group_.colorForItem(item, picker);
}

// Nothing is marked as selected here. That happens in presetDetailUpdatedForGroup, once a change
// of preset is reported.
void KCGroupMixChannelCtlr::pickerItemChanged(int item, int, unsigned) { group_.setPreset(item); }
void KCGroupMixChannelCtlr::editItem(int item, int) { group_.editPreset(item); }
