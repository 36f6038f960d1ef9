/*
 * Runs one buffer's row in the sampler editor: it sets up the controls, turns the user's actions
 * into parameters and events for the module, and shows what the module reports back. Parameter
 * values end in valueArrived and buffer properties in bufferPropertyChanged, while waveform and
 * slice answers are picked out in handleEvent. Many of these paths lead to updateControls, which
 * works out from the known values and the editor's major mode which groups are visible and how
 * wide the waveform may be. The panel can be given another buffer's content, so forgetOldBuffer
 * drops what belonged to the one before.
 */
#include "oc_ctl/editors/samplers/live/kc_buffer_ctlr.h"

#include "model/music/gain.h"
#include "model/runtime/base/array_list.h"
#include "model/runtime/events/standard.h"
#include "oc_ctl/base/kc_main_ctlr.h"
#include "oc_ctl/dialogs/sampler_dialogs.h"
#include "oc_ctl/editors/samplers/live/kc_multi_sampler_ctlr.h"
#include "views/kv_audio_meter.h"
#include "views/kv_button.h"
#include "views/kv_label.h"
#include "views/kv_menu_button.h"

using namespace quarlo_model;

// In a sample kit the zone has the same number as the buffer; otherwise the panel starts with zone
// 0.
KCBufferCtlr::KCBufferCtlr(KCMultiSamplerCtlr& editor, int buffer)
    : KCSamplerPanelCtlr(editor, editor.isSampleKit() ? buffer : 0, buffer), listItem_(ui::make<KVBufferListItem>()) {}

// The order matters: setupSliceControls ends by colouring the waveform view, so setupWaveform
// precedes it, and setupForMajorMode comes last because it lays out the waveform and shows or
// hides the groups made before.
void KCBufferCtlr::setupUiComponents() {
  static constexpr Control kControls[] = {
      knob("inputLvlKnob", kInputLevel).withBox("inputLvlNumBox", 0),
      knob("feedbackKnob", kFeedback).withBox("feedbackNumBox", 0),
      menu("bufferAudioInMenu", kBufferInput, "MultiSampInMenu"),
      menu("recEnableMenuBtn", kRecEnable, "yesNo").noUndo(),  // it takes the loop along
      menu("recStyleMenuBtn", kLooperMode, "yesNo").noUndo(),  // a step would bring no memory to multiply
      menu("autoSaveRecMenuBtn", kAutoSave, "yesNo"),
  };
  const auto main = out<KVBox>("mainView").ref<KVBox>();
  main->setDrawBackground(false);
  listItem_->setFrameSize(main->frame().size());
  listItem_->setMainView(main, find("prefsView"), find("slicePrefsView"));
  setupName(kPasteboardType);
  setupControls(kControls);
  setupLooperButtons();
  setupAction(push("loadSampleBtn", {}, "Load"), LoadTag);
  setupAction(push("hidePrefsBtn", {}, "Done"), HidePrefsTag);
  setupAction(block("actionMenu"), ActionTag);
  setupWaveform();
  setupSliceControls();
  setupForMajorMode();
}

std::vector<ui::Ref<ui::View>> KCBufferCtlr::topViews() const {
  return {find("mainView"), find("prefsView"), find("slicePrefsView")};
}

void KCBufferCtlr::askForValues() {
  sendEvent(kAnnounceBuffer, nullptr, number(bufferIndex()), moduleEid());
  // These three are asked for one by one, beside the announcement that was just requested for the
  // buffer as a whole.
  for (const unsigned unannounced : {kMultiply, kReplace, kRecLocation}) ask(unannounced);
  for (const unsigned id : {kPropBufferName, kPropBufferColor, kPropBufferLengthLabel, kPropSliceTempo,
                            kPropMidiClipPath, kPropCanUndo, kPropCanRedo, kPropCleared})
    getProperty(id, number(bufferIndex()));
  waveformIsAskedFor_ = false;  // under the old number, if at all
  getAudioWaveform();
}

// Runs when the module says the buffer was replaced. The looper buttons go back to enabled until
// new notices say otherwise. The clip path is emptied before it is asked for again, so nothing can
// be dragged from the well until the answer is in.
void KCBufferCtlr::forgetOldBuffer() {
  sampleName_.clear();  // so that the next name starts no analysis in place of the stored slices
  slices_.reset();
  midiClipPath_.clear();
  setSliceEditsSyncd(false);
  for (const auto place : {KVAudioWaveView::UpperCenter, KVAudioWaveView::Center}) waveView_->setLabelAt(place, "");
  for (const unsigned id : looperButtonParams()) enableLooperButton(id, true);
  getProperty(kPropMidiClipPath, number(bufferIndex()));
}

std::string KCBufferCtlr::getParamDescriptionPrefix() const {
  return editor().getParamDescriptionPrefix() + " : Buffer " + std::to_string(bufferIndex() + 1);
}

void KCBufferCtlr::setSelfAsCurrent() { editor().setCurrentBuffer(bufferIndex(), true); }
KVListView& KCBufferCtlr::listView() const { return editor().bufferListView(); }

// The name goes both to the module, as a buffer property, and to the editor; from here the colour
// goes to the editor alone.
void KCBufferCtlr::storeNameAndColor(const std::string& name, ui::Color color) {
  setProperty(kPropBufferName, number(bufferIndex()), String::newFromCString(mm(), name));
  editor().setNameForBuffer(name, bufferIndex());
  editor().storeColorForBuffer(color, bufferIndex());
}

void KCBufferCtlr::drawDragImage(ui::Canvas& canvas, const ui::Image& row) const {
  canvas.clip(ui::Rect{0, 0, row.size().w - 16, row.size().h});
  canvas.image(row, ui::Point{}, 0.85);
}

// What the row shows --------------------------------------------------------------------------------------------------

void KCBufferCtlr::setupForMajorMode() {
  // The menu is rebuilt for the mode because slicing offers no blank buffer. Items carry their
  // Action number, so act reads a choice the same way whether or not that entry is present.
  if (auto* button = optional<KVMenuButton>("actionMenu")) {
    const auto actions = std::make_shared<KVMenu>(80, ui::Size{120, 18});
    actions->addItemWithTitle("Load Audio File", LoadAudioFile);
    if (editor().majorMode() != kSlicerMajorMode) actions->addItemWithTitle("New Audio Buffer", NewAudioBuffer);
    actions->addItemWithTitle("Buffer Settings", BufferSettings);
    button->setKVMenu(actions);
  }
  updateControls();
}

// Safe to repeat, since it derives everything afresh from current values. Call it after a change
// to the looper mode, the slice panel or one of the values read here.
void KCBufferCtlr::updateControls() {
  constexpr double kRoomForSlicing = 189, kRoomForLooper = 255, kRoomForRecording = 140;
  const bool enabled = known(kRecEnable).asInt();
  const bool records = enabled && !slicePrefsVisible_, loops = records && looperMode_;
  show("recGroup", records);
  show("looperGroup", loops);
  show("sliceModeBtn", !slicePrefsVisible_);
  // The open slice panel takes precedence, then the looper, then plain recording. With recording
  // enabled in looper mode the room is 255; opening the slice settings makes it 189, and with
  // recording disabled and the slices closed it is 0.
  updateWaveformWidth(slicePrefsVisible_ ? kRoomForSlicing : loops ? kRoomForLooper : records ? kRoomForRecording : 0);

  const MajorMode mode = editor().majorMode();
  const MajorModeRow& offered = majorModeRow(mode);
  // In the custom mode the auto save and record style settings wait until recording is enabled. In
  // other modes the mode's row alone decides.
  const bool needsRecording = mode == kCustomMajorMode && !enabled;
  show("recEnableGroup", offered.recPrefs);
  show("autoSaveGroup", offered.recPrefs && !needsRecording);
  show("recStyleGroup", offered.looperPrefs && !needsRecording);
  show("noteAssignGroup", offered.slicerPrefs);
  show("hideSlicePrefsBtn", mode != kSlicerMajorMode);
  updateSliceControls();
  updateWarningLabels();
}

// A waveform at x 10 in a main view 800 wide, with 140 kept free, ends at 10 + 800 - 22 - 140 =
// 648 and so is 638 wide. A slice button 50 wide then starts at 598 and the overview ends at 594.
void KCBufferCtlr::updateWaveformWidth(double roomAtRight) {
  constexpr double kMargins = 22, kGap = 4;
  const auto endAt = [](ui::View& view, double right) { view.setFrameSize({right - view.frame().x, view.frame().h}); };
  const double right = waveView_->frame().x + out<KVBox>("mainView").frame().w - kMargins - roomAtRight;
  auto& slice = out<KVButton>("sliceModeBtn");
  slice.setFrameOrigin({right - slice.frame().w, slice.frame().y});
  endAt(*waveView_, right);
  // Reads the button's new position and whether it is hidden, so the button has to be moved first,
  // and updateControls has to settle its visibility before it calls this.
  endAt(*overview_, slice.hidden() ? right : slice.frame().x - kGap);
  showSampleName();
}

void KCBufferCtlr::updateWarningLabels() {
  const char* looper = known(kRecBeatSync).asInt() ? "LOOPER MODE, BEAT SYNC" : "LOOPER MODE";
  // Beat sync is mentioned only in looper mode; an empty text takes the label away.
  waveView_->setLabelAt(KVAudioWaveView::LowerLeft, looperMode_ ? looper : "");
  waveView_->setLabelAt(KVAudioWaveView::LowerRight, known(kAutoSave).asInt() ? "AUTO SAVE REC" : "");
}

// The user ------------------------------------------------------------------------------------------------------------

void KCBufferCtlr::act(int tag, int value) {
  // Menu choices are handled ahead of the test for 1 below, which would swallow LoadAudioFile (0)
  // and BufferSettings (3).
  if (tag == ActionTag) {
    if (value == LoadAudioFile) doLoadSampleDialog();
    if (value == NewAudioBuffer) doNewBufferDialog();
    if (value == BufferSettings) listItem_->setPrefsVisible(true);
    return;
  }
  if (value != 1) return;
  switch (tag) {
    case LoadTag:
      return doLoadSampleDialog();
    case HidePrefsTag:
      return listItem_->setPrefsVisible(false);
    case ApplySlicesTag:
      return applySliceEdits();
    case ShowSlicesTag:
    case HideSlicesTag:
      // The module is told and the panel switches at once. Should the value come back through
      // valueArrived, setSlicePrefsVisible finds nothing to change and returns.
      send(kShowSlicePanel, int(tag == ShowSlicesTag));
      return setSlicePrefsVisible(tag == ShowSlicesTag);
  }
}

void KCBufferCtlr::wasChanged(unsigned paramId, ParamValue value) {
  // Switching the looper on needs memory for multiplying, so it is requested here; switching it
  // off requests nothing.
  if (paramId == kLooperMode && value.asInt()) allocMultiplyBuffer();
  sliceSettingChanged(paramId);
}

void KCBufferCtlr::allocMultiplyBuffer() {
  send(kAllocMultBuffer, 1);
  sendEvent(kReallocMultiplyBuffer, nullptr, number(bufferIndex()), moduleEid());
}

void KCBufferCtlr::doLoadSampleDialog() {
  const auto files = chooseSamples(true);
  // The panel can be closed while the file dialog is open, so this is checked before anything else
  // is done with it.
  if (!closed()) loadAudioFiles(files, kNewBuffer);
}

void KCBufferCtlr::doNewBufferDialog() {
  KCNewAudioBufferCtlr& dialog = mainCtlr()->newAudioBufferCtlr();
  dialog.setTempo(mainCtlr()->tempo());
  // Nothing is sent when the user cancels or when the panel was closed in the meantime.
  if (!dialog.runModal() || closed()) return;
  sendEvent(kMakeBlankBuffer, Float::newFloat(mm(), dialog.bufferLenInSeconds()), number(bufferIndex()), moduleEid());
  setDocEdited(true);
}

// The module ----------------------------------------------------------------------------------------------------------

void KCBufferCtlr::updateParamId(int id, int index, ParamValue value, int ignoreTag) {
  // Levels go straight to the meter and skip the usual parameter handling. Inputs and outputs
  // share one numbering, with the outputs after two channels for each port: with 8 ports, output 3
  // would be channel 19.
  if (id == kInputLevels || id == kOutputLevels)
    return meterInput(index + (id == kOutputLevels ? 2 * int(kAudioPorts) : 0), value.asFloat());
  KCSamplerPanelCtlr::updateParamId(id, index, value, ignoreTag);
}

void KCBufferCtlr::meterInput(int channel, float decibels) {
  // Channels come in stereo pairs and the buffer's input is the number of a pair. Channel 19
  // belongs to pair 9 and, being odd, drives the second side of the meter.
  if (channel / 2 != known(kBufferInput).asInt()) return;
  // Both terms are in decibels, so adding them gives the level as it is after the input knob.
  if (auto* meter = optional<KVAudioMeter>("levelMeter"))
    meter->setFloatValueIndexForTag(decibels + music::faderMMtoDB(known(kInputLevel).asFloat()), channel % 2, 0);
}

void KCBufferCtlr::valueArrived(unsigned paramId, ParamValue value) {
  constexpr float kSilenceInDecibels = -200, kFullFeedback = 100;
  const bool on = value.asInt();
  switch (paramId) {
    case kLooperMode:
      looperMode_ = on;
      return updateControls();
    case kRecEnable:
    case kSliceMode:
    case kSliceAssignMode:
      return updateControls();
    case kAutoSave:
    case kRecBeatSync:
      return updateWarningLabels();
    case kShowSlicePanel:
      return setSlicePrefsVisible(on);
    case kBufferInput:
      // Drops the meter to silence on both sides, so the last reading of the former input doesn't
      // linger. meterInput lets this through only if the known input is already the new one.
      for (const int side : {0, 1}) meterInput(2 * value.asInt() + side, kSilenceInDecibels);
      return;
    case kFeedback:  // a loop that has worn while its stack was not shown
      if (value.asFloat() >= kFullFeedback) getAudioWaveform();
      return;
    case kOverdub:
    case kReplace:
      // Their end brings no notice of the whole. Of a stack that was not shown, the end is all that is told.
      if (!on) getAudioWaveform();
  }
}

// Remembers just the disabled buttons, so a button that was never reported counts as enabled. The
// editor is told each time, even if nothing changed.
void KCBufferCtlr::enableLooperButton(unsigned paramId, bool enabled) {
  if (enabled)
    disabledButtons_.erase(paramId);
  else
    disabledButtons_.insert(paramId);
  editor().setLooperButtonEnabled(bufferIndex(), paramId, enabled);
}

void KCBufferCtlr::bufferPropertyChanged(unsigned propertyId, const Object* value) {
  // Pairs a notice with the looper button it governs; a value other than zero enables the button.
  // Notices not in the table go on to the switch.
  static constexpr std::pair<unsigned, unsigned> kButtonEnabledBy[] = {{kPropRecEnabled, kRecOn},
                                                                       {kPropOverdubEnabled, kOverdub},
                                                                       {kPropMultiplyEnded, kMultiply},
                                                                       {kPropCanUndo, kLoopUndo},
                                                                       {kPropCanRedo, kLoopRedo}};
  for (const auto& [notice, button] : kButtonEnabledBy)
    if (notice == propertyId) return enableLooperButton(button, intOf(value));
  switch (propertyId) {
    case kPropBufferEnableFlags:
      // The property is a set of flags, of which the multiply bit alone is used here.
      return enableLooperButton(kMultiply, unsigned(intOf(value)) & kMultiplyEnabled);
    case kPropMultiplyCount:
      return waveView_->setLabelAt(KVAudioWaveView::Center,
                                   intOf(value) >= 1 ? "Multiply: " + std::to_string(intOf(value)) : "");
    case kPropUndoCounts: {
      const auto* counts = dynamic_cast<const ArrayList*>(value);
      // The list holds the current step and then the total: 2 and 5 show as "UNDO: 2 of 5".
      // Without a list the step counts as 0, which clears the label and keeps the second entry
      // from being read.
      const int current = counts ? intOf(counts->get(0)) : 0;
      return waveView_->setLabelAt(
          KVAudioWaveView::UpperCenter,
          current >= 1 ? "UNDO: " + std::to_string(current) + " of " + std::to_string(intOf(counts->get(1))) : "");
    }
    case kPropBufferLengthLabel:
      return waveView_->setLabelAt(KVAudioWaveView::UpperRight, textOf(value));
    case kPropBufferLabel:
      return setSampleName(textOf(value));
    case kPropBufferReplaced:
      return forgetOldBuffer();
    case kPropCleared:
      return setCleared(intOf(value));
    case kPropWaveformChanged:
      return waveformChanged(value);
    case kPropPlaybackPositions:
      return updateDisplayForPlaybackTaps(value);
    case kPropSlicesChanged:
      return setSliceEditsSyncd(intOf(value));
    case kPropMidiClipPath:
      midiClipPath_ = textOf(value);
      return;
    case kPropSliceTempo: {
      char text[64];
      // Two decimals are shown, so 120.5 reads "BPM: 120.50".
      std::snprintf(text, sizeof text, "BPM: %4.2f", floatOf(value));
      if (auto* label = optional<KVLabel>("calcTempoLbl")) label->setStringValue(text);
    }
  }
}

void KCBufferCtlr::handleEvent(quarlo_base::Event* event) {
  const auto* message = dynamic_cast<const quarlo_event::StandardMessage*>(event);
  const unsigned type = event->getEventType();
  // Waveform and slice answers are taken out first. A property change is then offered to the
  // editor, and it reaches the base class only when the editor doesn't claim it.
  if (message && (type == kAudioWaveSegment || type == kAudioWaveUpdate)) return waveArrived(*message);
  if (message && type == kSliceAnalysis) return slicesArrived(*message);
  if (const auto* change = dynamic_cast<quarlo_event::PropertyChangedMessage*>(event);
      change && editor().samplerPropertyChanged(*change))
    return;  // the answer to its own question
  KCSamplerPanelCtlr::handleEvent(event);
}
