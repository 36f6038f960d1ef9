/*
 * Shows one stack's track and turns what happens to its clips, by hand or by recording, into edit
 * commands for the engine. Answers come back through handleEvent and whole clip lists through
 * propertyChanged; both are drawn by showClip, which needs the preset's details from the stack's
 * controller. The recorder is driven by the clock through updateTrackWhileRecording and calls back
 * to insert, move or delete clips. Arrange mode and transport together decide whether it records.
 */
#include "oc_ctl/tracks/kc_group_track_ctlr.h"

#include <cmath>

#include "model/rack/document/track_edit_events.h"
#include "oc_ctl/mixer/mix_controls.h"
#include "oc_ctl/rack/kc_group_ctlr.h"
#include "oc_ctl/tracks/kc_preset_clip_detail_ctlr.h"
#include "oc_ctl/tracks/kc_tracks_ctlr.h"
#include "views/kv_label.h"
#include "views/kv_menu_button.h"
#include "views/palette.h"

using namespace quarlo_event;

namespace {

constexpr int kPresetRecordingMode = 4;  // "REC": to the engine it is as good as live

constexpr Control kTrackControls[] = {
    label("_groupLbl", "", Just::Centre).editable().tip("Double-click to edit properties for this stack"),
    mix::kMute.tip("Mutes all output for the stack"),
    mix::kSolo.tip("Solos this stack (mutes all other non-soloed stacks)"),
    mix::kOnOff.noBorder().tip("On/Off switch for the whole stack"),
    label("_volumeLbl", "Vol"),
    mix::volume(0, 120).tip("Volume for this stack"),
    label("_arrangeModeLabel", "Arrange:"),
    mix::kArrangeMode.tip("The arrangement mode for this stack: Off, Track, Playlist"),
};

timeline::Clip clipOf(const TrackEditedMessage& message) {
  return {message.clipId, message.presetId, {message.startBeat, message.endBeat}};
}

}  // namespace

KCGroupTrackCtlr::KCGroupTrackCtlr(KCGroupCtlr& group, KCTracksCtlr& tracks)
    : KCGroupMixCtlr("GrpTracks", group, End::Output, &tracks), tracks_(tracks) {}

// The timeline lies in the tracks' scrolling ground and not in this controller's body view, so it
// has to be taken out by hand.
KCGroupTrackCtlr::~KCGroupTrackCtlr() { timelineView_->removeFromSuperview(); }

void KCGroupTrackCtlr::init() {
  constexpr float kLowestDecibels = -50;
  KCGroupMixCtlr::init();
  createBindings("GroupTrackProto", kTrackControls);
  setupNameLabel();
  addMeter("_levelMeter", kLowestDecibels);
  for (const Control& button : {mix::kMute, mix::kSolo}) {
    out<KVView>(button.outlet).setCorners(Corners::all(Corner::Rounded));
    out<KVView>(button.outlet).setCornerRadius(7);
  }
  // The timeline must exist before setGroupColor, which paints it, and before the stack's
  // controller learns of this track, since the calls that come from there use timelineView_
  // unchecked.
  timelineView_ = ui::make<KVTimeline>(tracks_, static_cast<KVTimeline::Track&>(*this));
  timelineView_->setPixelsPerBeat(tracks_.pixelsPerBeat());
  timelineView_->setDelegate(this);
  setGroupColor(group_.groupColor());
  group_.setTrackCtlr(ref<KCGroupTrackCtlr>());
}

void KCGroupTrackCtlr::setGroupColor(ui::Color color) {
  colorNameLabel(color);
  out<KVView>("_groupOnOffBtn").setMainColor(color);
  mix::colorSlidersAndKnobs(*this, color);
  mix::colorMuteAndSolo(*this, color);
  timelineView_->setGroupColor(color);
}

void KCGroupTrackCtlr::setupAsClockChannel() {
  hide({"_muteBtn", "_soloBtn", "_groupOnOffBtn", "_volumeLbl", "_volumeSlider", "_levelMeter"});
}

// From the engine -----------------------------------------------------------------------------------------------------

// Clips bear the names of their presets, so they are asked for when these are known.
void KCGroupTrackCtlr::presetListUpdated() { getProperty(kGroupPresetClips, group_.groupEid()); }

// Clips show the preset's name, so a renamed preset has to reach those already drawn.
void KCGroupTrackCtlr::presetDetailUpdatedForGroup(int presetId, const std::string& name) {
  timelineView_->updatePresetName(name, presetId);
}

// A clip whose preset is unknown gets no view. handleEvent relies on this to notice clips that
// have lost their preset.
void KCGroupTrackCtlr::showClip(const Clip& clip) {
  const auto* preset = group_.presetDetailForId(clip.presetId);
  if (!preset) return error("KCGroupTrackCtlr, no preset detail for presetId: %d\n", clip.presetId);
  timelineView_->addClip(clip, textOf(preset->name));
}

// Takes the engine's answer to an edit. An assigned id is given to a view that is already there;
// other answers carry a clip to show. If no view bears the id after that, the engine is told to
// delete the clip, so that it does not play unseen.
void KCGroupTrackCtlr::handleEvent(quarlo_base::Event* event) {
  const auto* answer = dynamic_cast<const TrackEditedMessage*>(event);
  if (!answer) return KCGroupMixCtlr::handleEvent(event);
  const Clip clip = clipOf(*answer);
  if (answer->getEventType() == kClipIdAssigned) {
    timelineView_->updateClipId(clip.presetId, clip.id);
  } else {
    showClip(clip);
    // While recording, answers arrive without the user's doing, so they leave the selection alone.
    if (!isRecording()) timelineView_->clearSelection();
  }
  if (!timelineView_->clipWithId(clip.id)) sendEdit(kDeleteClip, clip, false);  // its preset has gone meanwhile
  // The recorder sent its clip with id 0 and learns the real one here, which it needs to move or
  // delete the clip later.
  if (answer->getEventType() == kInsertPresetClip) recorder_.inserted(clip);
}

// The arrange mode is noted here and still passed on to the base class, whose controls show it. A
// clip list ends here.
void KCGroupTrackCtlr::propertyChanged(PropertyChangedMessage& change) {
  if (change.propertyId == kGroupArrangeMode) setArrangeMode(intOf(change.value));
  const auto* list = dynamic_cast<const quarlo_base::ArrayList*>(change.value.get());
  if (change.propertyId != kGroupPresetClips || !list) return KCGroupMixCtlr::propertyChanged(change);
  std::vector<Clip> all;
  for (size_t i = 0; i < list->size(); ++i)
    if (const auto* clip = list->get<TrackEditedMessage>(i)) all.push_back(clipOf(*clip));
  std::ranges::sort(all, {}, &Clip::id);  // where they overlap the latest plays: it lies on top
  // The old views go first, so that a clip which is no longer in the list does not stay on screen.
  timelineView_->removeAnsweredClips();
  for (const Clip& clip : all) showClip(clip);
}

// The timeline is enabled in arrangement mode only. A change to or from REC can start or stop
// recording at once if the transport is already recording, hence the last call.
void KCGroupTrackCtlr::setArrangeMode(int mode) {
  arrangeMode_ = mode;
  timelineView_->setTrackEnabled(mode == quarlo_model::kArrangement);
  updateRecording();
}

// The user's edits ----------------------------------------------------------------------------------------------------

void KCGroupTrackCtlr::enableTrack(bool enable) {
  setDocEdited(true);
  setIntProperty(kGroupEnableTrack, enable, group_.groupEid());
}

// A chase makes the edit heard at once, but restarts the preset: it is for a clip that comes under the wiper, or
// leaves.
void KCGroupTrackCtlr::sendEdit(unsigned eventType, const Clip& clip, bool chase) {
  setDocEdited(true);
  // A clip is known to the engine by its id. A move sends the old id with the new span, while a
  // new clip goes out with id 0 from addPresetClip and insertRecorded.
  auto* command = TrackEditCommand::newCmd(mm(), eventType, eid(), group_.groupEid(), clip.id, clip.presetId,
                                           clip.span.start, clip.span.end);
  command->chaseFlag = chase;
  sendCommand(command);
}

bool KCGroupTrackCtlr::isUnderWiper(Span span) const { return span.covers(tracks_.currBeat()); }

void KCGroupTrackCtlr::insertPresetClip(Span region) {
  // The dialog is made at first use and then kept, so it opens again with the preset that was
  // chosen last.
  if (!presetClipCtlr_) presetClipCtlr_ = std::make_unique<KCPresetClipDetailCtlr>(group_);
  const std::optional<int> number = presetClipCtlr_->editClipDetail();
  // A cancelled dialog and a number without a preset both end here with nothing added.
  if (const auto* preset = number ? group_.presetDetailAtIndex(*number) : nullptr)
    addPresetClip(preset->presetId, region);
}

// The first clip of a track is meant to be heard.
void KCGroupTrackCtlr::addPresetClip(int presetId, Span span) {
  sendEdit(kInsertPresetClip, {0, presetId, span}, isUnderWiper(span));
  // Only a stack in live mode is switched to its arrangement, and only while its timeline shows no
  // clips. A mode chosen otherwise is left alone.
  if (!timelineView_->clips().empty() || arrangeMode_ != quarlo_model::kLive) return;
  setIntProperty(kGroupArrangeMode, quarlo_model::kArrangement, group_.groupEid());
}

// Each item's tag is the preset's id and not its row, which is what the handler below expects to
// get back.
ui::Ref<KVMenu> KCGroupTrackCtlr::contextualMenuForTimeline() {
  const auto presets = std::make_shared<KVMenu>();
  for (int i = 0; i < group_.numPresets(); ++i)
    if (const auto* preset = group_.presetDetailAtIndex(i))
      presets->addItemWithTitle(
          "Add: " + textOf(preset->name) + " (" + std::to_string(preset->lengthInBeats) + " beats)", preset->presetId);
  return presets;
}

void KCGroupTrackCtlr::viewChangedIndexContextualMenuKeyMenuItemTag(int tag, int index, const std::string& menuKey,
                                                                    int itemTag) {
  if (tag != timelineView_->tag())
    return KCGroupMixCtlr::viewChangedIndexContextualMenuKeyMenuItemTag(tag, index, menuKey, itemTag);
  // The clip starts where the menu was opened and is as long as its preset: at beat 8 a preset of
  // 16 beats gives 8 to 24. If the preset is gone by now its length is 0 and nothing is added.
  const double start = timelineView_->beatLocationForContextualMenu();
  if (const int length = lengthOfPreset(itemTag); length > 0) addPresetClip(itemTag, {start, start + length});
}

void KCGroupTrackCtlr::ctlrDeleteClip(const Clip& clip) { sendEdit(kDeleteClip, clip, isUnderWiper(clip.span)); }

void KCGroupTrackCtlr::ctlrClipMoved(const Clip& before, Span now) {
  // A chase is needed only if the move changes whether the clip is under the wiper. With the wiper
  // at 10, moving 8-12 to 16-20 chases, but moving it to 9-13 does not, as the preset goes on
  // playing.
  sendEdit(kMoveClip, {before.id, before.presetId, now}, isUnderWiper(before.span) != isUnderWiper(now));
}

void KCGroupTrackCtlr::insertClonedClips() {
  for (const auto& clone : timelineView_->clips()) {
    if (!clone->isDraggedClone()) continue;
    // Marked before the edit goes out, so that the answer meets a clone that is already marked as
    // sent.
    clone->setSent();
    sendEdit(kInsertPresetClip, clone->clip(), isUnderWiper(clone->span()));
  }
}

void KCGroupTrackCtlr::editPresetWithId(int presetId) { group_.editPresetWithId(presetId); }

// Recording -----------------------------------------------------------------------------------------------------------

bool KCGroupTrackCtlr::presetRecEnabled() const { return arrangeMode_ == kPresetRecordingMode; }

// Compares what should be with what is, so it can be called on every clock step. The recorder
// hears only of real changes and is not started again in the middle of a recording.
void KCGroupTrackCtlr::updateRecording() {
  const bool records = presetRecEnabled() && tracks_.transportIsRecording();
  if (records == isRecording()) return;
  recorder_.setRecording(records, tracks_.currBeat());
  timelineView_->setNeedsDisplay();
}

void KCGroupTrackCtlr::updateTrackWhileRecording(bool located) {
  const bool recorded = isRecording();
  updateRecording();
  // The step on which recording begins or ends is not passed on, as setRecording has already been
  // given this beat. Only a step that was recording before and still is moves the recorder.
  if (!recorded || !isRecording()) return;
  const double beat = tracks_.currBeat();
  located ? recorder_.located(beat) : recorder_.advance(beat);
  // Clips change their colour as the wiper passes their start.
  const int whole = int(std::ceil(beat));
  if (std::exchange(lastRecordedBeat_, whole) != whole) timelineView_->setNeedsDisplay();
}

void KCGroupTrackCtlr::recordPresetBlock() { recorder_.presetChanged(tracks_.currBeat()); }

void KCGroupTrackCtlr::updateParamId(int id, int index, ParamValue value, int ignoreTag) {
  // The recorder is told the beat at which the mute changed; the base class then updates the
  // button as for other parameters.
  if (id == mix::GroupOut::kMute) recorder_.setMuted(value.asInt(), tracks_.currBeat());
  KCGroupMixCtlr::updateParamId(id, index, value, ignoreTag);
}

// Leaves out provisional clips and returns copies, so changing the result does not touch the
// views.
std::vector<timeline::Clip> KCGroupTrackCtlr::clips() const {
  std::vector<Clip> known;
  for (const auto& view : timelineView_->clips())
    if (!view->isProvisional()) known.push_back(view->clip());
  return known;
}

// -1 stands for no preset.
int KCGroupTrackCtlr::playingPresetId() const {
  const auto* preset = group_.presetDetailAtIndex(group_.currPresetNum());
  return preset ? preset->presetId : -1;
}

// 0 stands for an unknown preset, and the context menu takes it as a reason to add nothing.
int KCGroupTrackCtlr::lengthOfPreset(int presetId) const {
  const auto* preset = group_.presetDetailForId(presetId);
  return preset ? preset->lengthInBeats : 0;
}

void KCGroupTrackCtlr::insertRecorded(int presetId, Span span) {
  // The recorder's edits go without a chase, which would restart the very preset that is being
  // recorded.
  sendEdit(kInsertPresetClip, {0, presetId, span}, false);
}

// The view is changed at once and the edit is read back from it, so screen and engine get the same
// span. An id that has no view is ignored, as in deleteRecorded.
void KCGroupTrackCtlr::moveRecorded(int clipId, Span span) {
  KVPresetClip* view = timelineView_->clipWithId(clipId);
  if (!view) return;
  view->setSpan(span);
  sendEdit(kMoveClip, view->clip(), false);
}

void KCGroupTrackCtlr::deleteRecorded(int clipId) {
  KVPresetClip* view = timelineView_->clipWithId(clipId);
  if (!view) return;
  // Sent before the view is deleted, because the clip's data are read from the view.
  sendEdit(kDeleteClip, view->clip(), false);
  timelineView_->deleteClip(*view);
}
