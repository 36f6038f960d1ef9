// Cutting a buffer into slices, of which the module makes zones and a MIDI clip.
#include "model/modules/samplers/looper/slice_keys.h"
#include "model/runtime/base/array_list.h"
#include "model/runtime/events/standard.h"
#include "model/runtime/primitive/param_value_array.h"
#include "oc_ctl/editors/samplers/live/kc_buffer_ctlr.h"
#include "oc_ctl/editors/samplers/live/kc_multi_sampler_ctlr.h"
#include "views/kv_button.h"
#include "views/kv_midi_clip_well.h"

using namespace quarlo_model;

namespace {
// Cyan for slices that the module has applied, amber for edits still waiting.
ui::Color sliceColor(bool applied) { return applied ? ui::Color::hsb(0.5, 0.9, 1) : ui::Color::hsb(0.125, 0.85, 1); }
}  // namespace

void KCBufferCtlr::setupSliceControls() {
  static constexpr Control kControls[] = {
      menu("sliceModeMenuBtn", kSliceMode, "SliceModeMenu"),
      menu("sliceTailMenuBtn", kSliceWithTail, "yesNo"),
      menu("numSlicesMenuBtn", kNumSlices, "NumSlicesMenu"),
      real("sliceMinLengthNumBox", kSliceMinLength).precision(0),
      whole("sliceBeatLengthNumBox", kSliceBeats),
      real("sliceSenseNumBox", kSliceSensitivity, 10, 100).precision(0),
      menu("noteAssignModeMenuBtn", kSliceAssignMode, "SliceNoteAssn"),
      whole("noteAssignStartNumBox", kSliceStartNote).noteNames(),
      menu("noteAssignChannelMenuBtn", kSliceChannel, "ChannelOmni"),
      block("midiClipWell").tip("Drag the MIDI clip that plays the slices out of here"),
  };
  setupControls(kControls);
  setupAction(push("sliceModeBtn", {}, "Slice"), ShowSlicesTag);
  setupAction(push("hideSlicePrefsBtn", {}, "Done"), HideSlicesTag);
  setupAction(push("sliceBtn", {}, "Update Slices"), ApplySlicesTag);
  // The button is visible only while edits are waiting, so it permanently wears the colour of
  // waiting slices.
  if (auto* apply = optional<KVButton>("sliceBtn")) {
    apply->setMainColor(sliceColor(false));
    apply->setTextColor(sliceColor(false));
  }
  if (auto* well = optional<KVMidiClipWell>("midiClipWell")) well->setAllowsDragging(true);
  // Starts out as not applied; the first analysis that arrives corrects this if it was saved.
  setSliceEditsSyncd(false);
}

// The grid and automatic groups exclude each other. The start note is hidden when slices are
// assigned by channel.
void KCBufferCtlr::updateSliceControls() {
  const bool grid = known(kSliceMode).asInt() == kSliceByGrid;
  show("gridSliceGroup", grid);
  show("autoSliceGroup", !grid);
  show("noteAssignStartGroup",
       music::SliceAssignMode(known(kSliceAssignMode).asInt()) != music::SliceAssignMode::Channels);
}

void KCBufferCtlr::setSlicePrefsVisible(bool visible) {
  // Leaving early when nothing changes avoids a second request for the slices, for instance when
  // the module echoes the switch. A panel without the slice view stays closed.
  if (visible == slicePrefsVisible_ || !has("slicePrefsView")) return;
  // Set ahead of the calls below because updateControls reads it to choose the groups and the
  // waveform's width.
  slicePrefsVisible_ = visible;
  listItem_->setSlicePrefsVisible(visible);
  waveView_->setEditMode(visible ? KVAudioWaveView::Slices : KVAudioWaveView::Markers);
  if (visible) askForSlices(kReloadSliceAnalysis);
  updateControls();
}

// The first group of settings decides where the cuts fall, so the module must analyse again. Other
// parameters are ignored, which lets wasChanged pass on whatever it gets.
void KCBufferCtlr::sliceSettingChanged(unsigned paramId) {
  switch (paramId) {
    case kSliceMode:
    case kNumSlices:
    case kSliceMinLength:
    case kSliceSensitivity:
      return askForSlices(kRunSliceAnalysis);
    case kSliceWithTail:  // these reach the zones only with the next update
    case kSliceAssignMode:
    case kSliceStartNote:
    case kSliceChannel:
      return setSliceEditsSyncd(false);
  }
}

// With the module -----------------------------------------------------------------------------------------------------

void KCBufferCtlr::askForSlices(unsigned command) { sendEvent(command, number(bufferIndex()), nullptr, moduleEid()); }

// The answer to askForSlices, by way of handleEvent. If either part is missing or of another type,
// the present list stays as it is.
void KCBufferCtlr::slicesArrived(const quarlo_event::StandardMessage& answer) {
  const auto* bufferAndApplied = dynamic_cast<const ParamValueArray*>(answer.getArg());
  const auto* list = dynamic_cast<const ArrayList*>(answer.getValue());
  if (!bufferAndApplied || !list) return;
  std::vector<float> starts;
  for (const auto& start : *list) starts.push_back(wave::heldPercent(floatOf(start.get())));
  slices_.emplace(std::move(starts));
  // An index into the old list could mean a different slice in the new one, so the selection is
  // dropped.
  waveView_->selectSliceAtIndex(-1);
  // The module says whether this analysis was saved; a fresh one that wasn't leaves the update
  // button showing.
  setSliceEditsSyncd(bufferAndApplied->get(kAnalysisWasSaved).asInt());
}

// The one place that shows whether the edits are applied, so the slice colour, the update button
// and the clip well agree. It stores no flag.
void KCBufferCtlr::setSliceEditsSyncd(bool applied) {
  waveView_->setSliceColor(sliceColor(applied));
  show("sliceBtn", !applied);
  if (auto* well = optional<KVMidiClipWell>("midiClipWell"))
    well->setState(applied ? KVMidiClipWell::Fresh : KVMidiClipWell::Stale);
}

// A list that needs too many zones goes to the module all the same, which tells the user. It is not kept.
void KCBufferCtlr::applySliceEdits() {
  if (!slices_) return;
  // Dragging and inserting may leave the starts out of order, so they are sorted before they are
  // sent.
  slices_->sort();
  // Builds a new list for each command, so the two events below don't share one.
  const auto sendList = [this](unsigned command) {
    ArrayList* list = ArrayList::newArray(mm(), size_t(slices_->size()));
    for (const float start : slices_->starts()) list->add(Float::newFloat(mm(), start));
    sendEvent(command, number(bufferIndex()), list, moduleEid());
  };
  // Zones already cut from this buffer don't count, as the new slices take their place. With 100
  // zones, 16 of them from here, 84 remain; 64 slices would make 148. The count is taken before
  // the list is sent, because the module makes zones from it.
  const int otherZones = editor().numZones() - int(editor().sliceZonesOfBuffer(bufferIndex()).size());
  sendList(kApplySliceEdits);
  // Past the limit the edits are neither saved nor marked as applied, so the update button stays
  // and the user can remove slices and try again.
  if (otherZones + slices_->size() > int(kMaxZones)) return;
  sendList(kSaveSliceAnalysis);
  setSliceEditsSyncd(true);
  setDocEdited(true);
}

std::vector<std::string> KCBufferCtlr::getDraggingPropertyListForView(KVView& view) {
  // Other views, and a well whose clip path isn't known yet, offer nothing to drag.
  if (&view != find("midiClipWell").get() || midiClipPath_.empty()) return {};
  return {midiClipPath_};
}

// With the waveform ---------------------------------------------------------------------------------------------------

void KCBufferCtlr::insertSliceForLoc(wave::Full at) {
  // Each edit from the waveform marks the slices as not applied, so the clip well turns stale
  // until the next update.
  setSliceEditsSyncd(false);
  if (slices_) slices_->insert(at);
}

void KCBufferCtlr::moveSlice(int slice, wave::Full to) {
  setSliceEditsSyncd(false);
  if (slices_) slices_->move(slice, to);
}

void KCBufferCtlr::sortSlices() {
  // Doesn't mark the slices as changed: order alone alters no cut, and the move that made sorting
  // necessary has already done so.
  if (slices_) slices_->sort();
}

void KCBufferCtlr::deleteSlice(int slice) {
  setSliceEditsSyncd(false);
  if (slices_) slices_->remove(slice);
}

void KCBufferCtlr::selectSlice(int slice) {
  // A negative index means that the slice has no zone, so the current zone stays as it is.
  if (const int zone = editor().zoneIndexForSlice(slice, bufferIndex()); zone >= 0)
    editor().setCurrentZone(zone, false);
}

void KCBufferCtlr::playSlice(int slice, bool pressed) {
  if (const int zone = editor().zoneIndexForSlice(slice, bufferIndex()); zone >= 0)
    setParam(int(pressed), kPlay, unsigned(zone));
}

void KCBufferCtlr::currentZoneChanged() {
  if (!slicePrefsVisible_) return;
  const int slice = editor().sliceIndexOfCurrentZoneForBuffer(bufferIndex());
  // The zones stem from the applied slices and the list may since have become shorter, so an index
  // beyond its end clears the selection with -1 instead.
  waveView_->selectSliceAtIndex(slices_ && slice < slices_->size() ? slice : -1);
}
