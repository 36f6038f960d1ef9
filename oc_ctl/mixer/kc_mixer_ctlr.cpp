/*
 * Runs the row of stack strips and the controls of the main and alternate mixes. init binds both
 * mixes, then builds the scroll view and the row inside it, so strips can be added only
 * afterwards. strips_ holds them in display order, and each change to it is followed by
 * layoutMixChannels, which also tells the scroll view their number and width. A drag doesn't touch
 * the row itself: moveGroupChannelFrom sends a command, and the row changes when moveGroupAt is
 * called.
 */
#include "oc_ctl/mixer/kc_mixer_ctlr.h"

#include "model/music/gain.h"
#include "model/rack/document/list_edits.h"
#include "model/runtime/events/document_ids.h"
#include "model/runtime/events/engine_ids.h"
#include "model/runtime/events/model_edit.h"
#include "model/runtime/primitive/param_value_array.h"
#include "model/runtime/user_prefs.h"
#include "oc_ctl/base/kc_main_ctlr.h"
#include "oc_ctl/mixer/kc_group_mix_channel_ctlr.h"
#include "oc_ctl/mixer/kv_mix_channel_scroll_view.h"
#include "oc_ctl/mixer/mix_controls.h"
#include "platform/ui/window.h"
#include "views/kv_audio_meter.h"
#include "views/kv_box.h"
#include "views/kv_button.h"
#include "views/palette.h"

using namespace quarlo_event;
using quarlo_model::ParamValueArray;

namespace {

struct MasterMix {
  Control output, mute, record, volume;
  const char* meter;
  const char* outputSetting;  // the engine starts with that port
};

constexpr Control masterOutputMenu(const char* outlet, unsigned id) {  // the devices' pairs: a mix can't play to a bus
  return portMenu(outlet, property(id), quarlo_primitive::kAudioPort, quarlo_primitive::kInputPort, false);
}

// The order counts: the meter code takes entry 0 for source 0 and entry 1 for any other source.
constexpr MasterMix kMasterMixes[] = {
    {masterOutputMenu("_mainOutMenu", kMainOut).tip("The audio output for the Main mix"),
     toggle("_mainMuteBtn", property(kMainMute), "MUTE").noBorder().tip("Mutes the main audio output"),
     toggle("_mainRecBtn", property(kMainRecEnable), "REC").noBorder().noUndo().tip("Record-enable the main mix"),
     slider("_mainVolumeSlider", property(kMainVolume), 0, music::kFaderTop).tip("Volume control for the main mix"),
     "_mainOutMeter", "AudioMainOutId"},
    {masterOutputMenu("_altOutMenu", kAltOut).tip("The audio output for the Alternate mix"),
     toggle("_altMuteBtn", property(kAltMute), "MUTE").noBorder().tip("Mutes the alternate audio output"),
     toggle("_altRecBtn", property(kAltRecEnable), "REC").noBorder().noUndo().tip("Record-enable the alternate mix"),
     slider("_altVolumeSlider", property(kAltVolume), 0, music::kFaderTop).tip("Volume control for the alternate mix"),
     "_altOutMeter", "AudioAltOutId"},
};

}  // namespace

KCMixerCtlr::KCMixerCtlr(entityId session, KCController* parent)
    : KCBindingCtlr("Mixer", parent->mainCtlr()->engineEid(), parent, ""), sessionEid_(session) {}

KCMixerCtlr::~KCMixerCtlr() = default;

void KCMixerCtlr::init() {
  KCBindingCtlr::init();
  load("MixerProto");
  createBindings();
  channelsBgView_ = ui::make<KVBox>();
  channelsBgView_->setBackgroundColor(paletteColor("k4NavBg"));
  channelsBgView_->setBorderColor({});
  scrollView_ = ui::make<KVMixChannelScrollView>();
  scrollView_->setBackgroundColor(paletteColor("k4NavBg2"));
  scrollView_->setDocumentView(channelsBgView_);
  scrollView_->moveGroupChannel = [this](int from, int to, int id) { return moveGroupChannelFrom(from, to, id); };
  // Plain scrolling leaves the two heights equal and costs no layout. Layout sets the row to the
  // visible height, so the test fails again afterwards.
  scrollView_->whenScrolled(shared_from_this(), [this] {
    if (channelsBgView_->frame().h != scrollView_->contentView().frame().h) layoutMixChannels();
  });
  out<ui::Box>("_channelsBox").setContentView(scrollView_);
}

void KCMixerCtlr::makeFirstResponder() {
  auto& fader = out<KVView>("_mainVolumeSlider");
  if (ui::Window* window = fader.window()) window->makeFirstResponder(&fader);
}

// The two mixes -------------------------------------------------------------------------------------------------------

void KCMixerCtlr::createBindings() {
  for (const MasterMix& bus : kMasterMixes) {
    for (const Control& control : {bus.output, bus.mute, bus.record, bus.volume}) setup(control);
    for (const auto& [outlet, color] :
         {std::pair(bus.mute.outlet, paletteColor("SelClr")), std::pair(bus.record.outlet, ui::Color{1, 0, 0})}) {
      auto& button = out<KVButton>(outlet);
      button.setMainColor(color);
      button.setCorners(Corners::all(Corner::Rounded));
      button.setCornerRadius(8);
    }
  }
  updateViewsFromBindings();
  out<KVView>("_masterMixLbl").setDrawBackground(true);
  subscribeToPropertyChange(kMasterMeters);
}

// Master levels are drawn and go no further; every other change ends in the base class.
void KCMixerCtlr::propertyChanged(PropertyChangedMessage& change) {
  const auto* levels = dynamic_cast<const ParamValueArray*>(change.value.get());
  if (change.propertyId == kMasterMeters && levels) return handleMasterAudioLevelChanges(*levels);
  if (change.propertyId == kPortMenusChanged)  // the chosen output may have its item only now
    for (const MasterMix& bus : kMasterMixes) getProperty(bus.output.target.id);
  KCBindingCtlr::propertyChanged(change);
}

void KCMixerCtlr::handleMasterAudioLevelChanges(const ParamValueArray& levels) {
  // The bound leaves out an incomplete record at the end: if a record had 3 values, an array of 7
  // would give records at 0 and 3, and the value at 6 would be ignored. Adding to i, rather than
  // subtracting from the size, also keeps an empty array from wrapping around.
  for (unsigned i = 0; i + LevelRecord::kSize - 1 < levels.size(); i += LevelRecord::kSize)
    out<KVAudioMeter>(kMasterMixes[levels.get(i + LevelRecord::kSource).asInt() != 0].meter)
        .setFloatValueIndexForTag(levels.get(i + LevelRecord::kDecibels).asFloat(),
                                  levels.get(i + LevelRecord::kChannel).asInt(), 0);
}

void KCMixerCtlr::viewChangedIndexIntValueModFlags(int tag, int index, int value, unsigned modFlags) {
  // A refused click stops here, so the base class never sees it; refuseArming has already put the
  // button back.
  if (!mix::refuseArming(*this, {"_mainRecBtn", "_altRecBtn"}, tag, value))
    KCBindingCtlr::viewChangedIndexIntValueModFlags(tag, index, value, modFlags);
}

void KCMixerCtlr::viewChangedIndexObjectValueSelectionTypeModFlags(int tag, int index, const ObjectValue& value,
                                                                   int selectionType, unsigned modFlags) {
  // A chosen output is also written to the user settings, as kNoOutput if the reference names no
  // port. Values of another type skip that, and the base class handles the change in either case.
  const auto port = value.as<KMPortRef>();
  for (const MasterMix& bus : kMasterMixes)
    if (port && tag == tagOf(bus.output.outlet))
      mainCtlr()->settings().set(bus.outputSetting,
                                 namesPort(port->ref) ? int(port->ref.portId) : quarlo_model::UserPrefs::kNoOutput);
  KCBindingCtlr::viewChangedIndexObjectValueSelectionTypeModFlags(tag, index, value, selectionType, modFlags);
}

// The strips ----------------------------------------------------------------------------------------------------------

void KCMixerCtlr::createMixerChannelForGroup(KCGroupCtlr& group, int index) {
  const auto strip = ui::make<KCGroupMixChannelCtlr>(group, *this);
  // An index out of range lands at the nearer end: with three strips, 9 inserts at 3 and -2 at 0.
  strips_.insert(strips_.begin() + std::clamp(index, 0, int(strips_.size())), strip);
  channelsBgView_->addSubview(strip->bodyView());
  layoutMixChannels();
}

void KCMixerCtlr::deleteGroupCtlr(entityId group) {
  const int index = indexOfGroupChannelCtlr(group.id);
  if (index < 0) return;
  // Erasing drops the row's reference. The strip's view leaves the row in the base destructor,
  // once the strip itself is destroyed.
  strips_.erase(strips_.begin() + index);
  layoutMixChannels();
}

void KCMixerCtlr::moveGroupAt(int from, int to) {
  if (quarlo_model::moveWithin(strips_, from, to)) layoutMixChannels();
}

// A search, because places shift with each insert, erase or move. Callers must check for -1 before
// they use the result as an index.
int KCMixerCtlr::indexOfGroupChannelCtlr(int groupId) const {
  const auto found = std::ranges::find(strips_, groupId, &KCGroupMixChannelCtlr::groupId);
  if (found != strips_.end()) return int(found - strips_.begin());
  error("KCMixerCtlr, attempt to fetch invalid group, groupId: %d\n", groupId);
  return -1;
}

KCGroupMixChannelCtlr* KCMixerCtlr::groupMixCtlrForGroup(int groupId) const {
  const int index = indexOfGroupChannelCtlr(groupId);
  return index < 0 ? nullptr : strips_[size_t(index)].get();
}

void KCMixerCtlr::layoutMixChannels() {
  // The first strip's width stands for all. With no strips it is 0, and gapAt in the scroll view
  // then finds no gap, so it never divides by it.
  const double width = strips_.empty() ? 0 : strips_.front()->bodyView()->frame().w;
  scrollView_->setStrips(int(strips_.size()), width);
  // The width first: it decides whether a scroll bar takes of the height.
  channelsBgView_->setFrameSize({width * double(strips_.size()), channelsBgView_->frame().h});
  const double height = scrollView_->contentView().frame().h;
  channelsBgView_->setFrameSize({channelsBgView_->frame().w, height});
  // Four strips of 80 stand at 0, 80, 160 and 240.
  for (size_t i = 0; i < strips_.size(); ++i) strips_[i]->bodyView()->setFrame({width * double(i), 0, width, height});
}

std::string KCMixerCtlr::getPasteboardDataForGroupCtlr(const KCGroupMixChannelCtlr& strip) const {
  // The id goes first and the place second, as raw 32-bit numbers; performDragOperation reads them
  // in that order.
  const int32_t stackAndPlace[] = {strip.groupId(), indexOfGroupChannelCtlr(strip.groupId())};
  return {reinterpret_cast<const char*>(stackAndPlace), sizeof stackAndPlace};
}

// The first stack has the clock: it stays the first.
bool KCMixerCtlr::moveGroupChannelFrom(int from, int to, int groupId) {
  const int count = int(strips_.size());
  // from is a strip but to is a gap, so to may equal count, behind the last one: with four strips,
  // from runs from 1 to 3 and to from 1 to 4. The id must still match the strip at from, since the
  // row can have changed after the drag began.
  if (from < 1 || from >= count || to < 1 || to > count || strips_[size_t(from)]->groupId() != groupId) {
    warn("KCMixerCtlr: illegal move group: %d to: %d\n", from, to);
    return false;
  }
  setDocEdited(true);
  sendCommand(ModelEditCommand::newMoveGroupCmd(mm(), eid(), sessionEid_, from, to, 0));
  return true;
}

void KCMixerCtlr::handleAudioMetering(const ParamValueArray& levels, int mode) {
  // One array can carry levels for several stacks. A record whose stack has no strip is logged by
  // the lookup and skipped, and the rest are still shown.
  for (unsigned i = 0; i + LevelRecord::kSize - 1 < levels.size(); i += LevelRecord::kSize)
    if (KCGroupMixChannelCtlr* strip = groupMixCtlrForGroup(levels.get(i + LevelRecord::kSource).asInt()))
      strip->meterAudioForMode(mode, levels.get(i + LevelRecord::kDecibels).asFloat(),
                               levels.get(i + LevelRecord::kChannel).asInt());
}

void KCMixerCtlr::animate(int blinkPhase) {
  for (const auto& strip : strips_) strip->animate(blinkPhase);
}
