/*
 * Runs the output panel of a stack, from mute, level and recording to its outputs and the MIDI
 * clip that can be dragged out. The plug-in and the project version have different control tables,
 * and createBindings() must make the same choice as controls(), because each setup method reaches
 * for outlets of its own version. Changes from the model arrive in propertyChanged() and
 * updateParamId(), those of the user in viewChangedIndexIntValueModFlags(). The pre/post values of
 * the sends are collected as they arrive and handed to the detail editor when it is first opened.
 */
#include "oc_ctl/stack_io/kc_group_out_ctlr.h"

#include "model/media/files/file_utils.h"
#include "model/rack/document/group.h"
#include "model/rack/stack_io/kau_group_out.h"
#include "model/runtime/base/array_list.h"
#include "oc_ctl/base/kc_main_ctlr.h"
#include "oc_ctl/mixer/mix_controls.h"
#include "oc_ctl/stack_io/kc_group_out_detail_ctlr.h"
#include "views/kv_button.h"
#include "views/kv_menu_button.h"
#include "views/kv_midi_clip_well.h"
#include "views/kv_view_manager.h"
#include "views/palette.h"
#include "views/view_images.h"

using quarlo_module::GroupOut;
using quarlo_module::KAuGroupOut;

using namespace quarlo_model;

namespace {

// These tags are given by hand to views that are not in the control tables. The panel checks them
// before the base class sees a change, so no control of the tables may have the same tag.
enum Tag { DetailMenu = -1, ClipWell = -110 };

constexpr Control kOutControls[] = {
    label("_groupTitleLbl", "", Just::Left),
    mix::kMute.noBorder().body(),
    mix::kAudioRec.body(),
    mix::kMidiRec.body(),
    label("_recLbl", "Rec"),
    label("_volumeLbl", "Vol"),
    mix::volume(),
    label("_panLbl", "Pan"),
    slider("_panSlider", GroupOut::kPan),
    label("_audioOutLbl", "Audio Out"),
};

// The outlet "_midiOutMenu" is in both versions, but here it is tied to a property of the plug-in,
// and in the project table to a port parameter.
constexpr auto kOutPluginControls =
    withControls(kOutControls, {
                                   label("_midiOutLbl", "Alt MIDI Out"),
                                   menu("_midiOutMenu", property(KAuGroupOut::kPropMidiOutputId), nullptr).body(),
                               });

constexpr auto kOutProjectControls = withControls(
    kOutControls,
    {
        mix::kSolo.noBorder().body(),
        label("_auxLbl", "Aux"),
        label("_aux#Lbl", "#", Just::Centre).times(GroupOut::kNumAux),
        mix::kAuxKnobs,
        label("_trackDelayLbl", "Delay"),
        real("_trackDelayNumBox", GroupOut::kTrackDelay)
            .precision(1)
            .body()
            .tip("Milliseconds by which the stack sounds later"),
        menu("_trackDelayTypeMenu", GroupOut::kTrackDelayType, nullptr).body(),
        label("_midiOutLbl", "MIDI Out"),
        portMenu("_midiOutMenu", GroupOut::kMidiOut, quarlo_primitive::kMidiPort, quarlo_primitive::kInputPort).body(),
        toggle("_midiOutMuteBtn", GroupOut::kMidiMute, "Mute").body(),
        portMenu("_audioOutMenu", GroupOut::kAudioOut, quarlo_primitive::kAudioPort, quarlo_primitive::kInputPort)
            .body(),
        toggle("_audioOutMuteBtn", GroupOut::kAudioMute, "Mute").body(),
    });

}  // namespace

// Defined here, where the class of the detail controller is complete.
KCGroupOutCtlr::~KCGroupOutCtlr() = default;

std::span<const Control> KCGroupOutCtlr::controls() const {
  if (mainCtlr()->isPlugin()) return kOutPluginControls;
  return kOutProjectControls;
}

void KCGroupOutCtlr::createBindings() {
  ModuleEditor::createBindings();
  addBevel(bodyView()->frame().h - 2);
  for (const char* outlet : {"_muteBtn", "_soloBtn"}) {
    // Only the project table has a solo button, so the outlet is looked for before it is used.
    if (!has(outlet)) continue;
    auto& button = out<KVButton>(outlet);
    button.setCorners(Corners::all(Corner::Rounded));
    button.setCornerRadius(8);
  }
  mix::dressRecordButtons(*this, bodyColor());
  mainCtlr()->isPlugin() ? setupAltMidiOut() : setupProjectMenus();

  // The well works in one direction only: clips can be dragged out, but nothing can be put in. Its
  // tag is what getDraggingPropertyListForView() knows it by.
  auto& well = out<KVMidiClipWell>("_midiClipWell");
  well.setTag(ClipWell);
  well.setDelegate(this);
  well.setPasteboardDataType(std::string(ui::Pasteboard::kFiles));
  well.setAllowsDragging(true);
  well.setWritable(false);
  well.setToolTip("What the stack played during this preset: drag it out as a MIDI file");

  for (const unsigned id : {kGroupBypass, kGroupAudioRecEnable, kGroupMidiRecEnable, kGroupClipState})
    subscribeToPropertyChange(id, groupEid());
  // Asks for the state once, so that the well does not have to wait for the next change to show
  // it.
  getProperty(kGroupClipState, groupEid());
}

void KCGroupOutCtlr::setupProjectMenus() {
  auto& delayType = out<KVMenuButton>("_trackDelayTypeMenu");
  // The control table names no menu for this button, so its two items are made here, with the tags
  // 0 and 1.
  const auto types = std::make_shared<KVMenu>(0, ui::Size{40, 16});
  types->addItemWithTitle("A", 0);
  types->addItemWithTitle("M", 1);
  delayType.setKVMenu(types);
  // The button is shown only if the setting is there and on; a missing setting counts as off.
  delayType.setHidden(!mainCtlr()->settings().flag("EnableTrackDelayType").value_or(false));

  auto& detail = out<KVMenuButton>("_detailMenu");
  // This button is not in the control table, so tag and delegate are set by hand to bring its
  // choices to viewChangedIndexIntValueModFlags().
  detail.setTag(DetailMenu);
  detail.setDelegate(this);
  detail.setMenuMode(KVMenuButton::Gear);
  detail.setKVMenu(KVViewManager::instance().getMenu("GrOutDetailMenu"));
  detail.setDrawBorder(false);
  detail.setBackgroundColor(bodyColor());
  detail.setMainColor(paletteColor("Gray6Clr"));
  detail.setDetail1Color(paletteColor("Gray6Clr"));
}

// A device that gets the stack's MIDI too, beside the host.
void KCGroupOutCtlr::setupAltMidiOut() {
  out<KVMenuButton>("_midiOutMenu").setKVMenu(mainCtlr()->midiOutputMenu());
  // In a VST the label and the menu are hidden together, while the menu is still filled and kept
  // up to date.
  for (const char* outlet : {"_midiOutLbl", "_midiOutMenu"}) out<KVView>(outlet).setHidden(mainCtlr()->isVst());
  subscribeToPropertyChange(kPortMenusChanged, mainCtlr()->uiDomainEid());
}

void KCGroupOutCtlr::setGroupColor(ui::Color color) {
  mix::colorSlidersAndKnobs(*this, color);
  mix::colorMuteAndSolo(*this, color);
}

// Only the clip state and, in a plug-in, new port menus are dealt with here. The other subscribed
// properties, such as bypass and the record switches, go on to the base class.
void KCGroupOutCtlr::propertyChanged(PropertyChangedMessage& change) {
  if (change.propertyId == kGroupClipState)
    out<KVMidiClipWell>("_midiClipWell").setState(intOf(change.value));
  else if (change.propertyId == kPortMenusChanged && mainCtlr()->isPlugin())
    getProperty(KAuGroupOut::kPropMidiOutputId);  // its item may be there only now
  else
    ModuleEditor::propertyChanged(change);
}

void KCGroupOutCtlr::updateParamId(int id, int index, ParamValue value, int ignoreTag) {
  ModuleEditor::updateParamId(id, index, value, ignoreTag);
  // The value is kept even when no detail editor exists yet, as that editor starts from these. The
  // index is checked because it addresses a fixed number of sends.
  if (id == GroupOut::kAuxPrePost && index >= 0 && index < kNumAux) prePostValues_[size_t(index)] = value.asInt();
}

void KCGroupOutCtlr::viewChangedIndexIntValueModFlags(int tag, int index, int value, unsigned modFlags) {
  // Item 1 of the gear menu opens the detail editor and other items do nothing. Neither these nor
  // the changes of the clip well reach the base class, which has no control for them.
  if (tag == DetailMenu) return value == 1 ? editAdvancedSettings() : void();
  if (tag == ClipWell) return;
  // A true result means that arming was refused, and the change then must not go on to the model.
  if (!mix::refuseArming(*this, {mix::kAudioRec.outlet, mix::kMidiRec.outlet}, tag, value))
    ModuleEditor::viewChangedIndexIntValueModFlags(tag, index, value, modFlags);
}

// The clip of the current preset --------------------------------------------------------------------------------------

// It is written while the mouse moves.
std::vector<std::string> KCGroupOutCtlr::getDraggingPropertyListForView(KVView& view) {
  if (view.tag() != ClipWell) return {};
  // Other views get an empty list. The path is made from the group's name, the module's name and
  // its id, so two modules with the same name in a stack still get different files.
  const std::string path = FileUtils::getFullPathForTmpMidiClip(groupName(), moduleName(), unsigned(moduleId()));
  ArrayList* arguments = ArrayList::newArray(mm(), 2);
  arguments->add(String::newFromCString(mm(), path));
  arguments->add(Integer::newInteger(mm(), 0));
  // The same path goes to the exporter and to the drag, so that the receiver finds the file that
  // is written. The command has to be sent before finishPass(), and both come before the path is
  // returned.
  sendOfflineCommand(GroupOut::kExportMidi, 0, arguments, quarlo_base::EntityRef::newEntityRef(mm(), modelEid()));
  mainCtlr()->finishPass();
  return {path};
}

// Sends before or after the fader -------------------------------------------------------------------------------------

void KCGroupOutCtlr::editAdvancedSettings() {
  // The editor is made on first use and kept, so the collected pre/post values are passed in only
  // once, one for each send. Later calls just run it again.
  if (!groupOutDetailCtlr_) {
    groupOutDetailCtlr_ = ui::make<KCGroupOutDetailCtlr>(moduleName(), modelEid(), this, refString());
    for (int i = 0; i < kNumAux; ++i) groupOutDetailCtlr_->setPrePostValueForIndex(prePostValues_[size_t(i)], i);
  }
  groupOutDetailCtlr_->runModal();
}
