/*
 * Runs the panel of a groove clock, whose layout depends on the module's state. After the table's
 * controls are bound, two timing scales are attached by hand and the module is asked whether it is
 * the master clock; the answer hides either the lock or the whole sync block. Parameter values go
 * to the base first, because the helpers then read ranges and the latch back from the views.
 */
#include "oc_ctl/editors/clock/kc_groove_clock_ctlr.h"

#include "model/modules/clock/groove_clock.h"
#include "model/runtime/events/transport_ids.h"
#include "oc_ctl/rack/kc_stack_ctlr.h"
#include "views/kv_button.h"
#include "views/kv_knob.h"
#include "views/kv_module_bg_view.h"
#include "views/kv_multi_button.h"
#include "views/kv_number_box.h"
#include "views/kv_slider.h"
#include "views/kv_timing_scale.h"

using quarlo_model::SliderRowSpec;
using quarlo_module::GrooveClock;
using quarlo_primitive::kInputPort;
using quarlo_primitive::kMidiPort;
using quarlo_primitive::kOutputPort;

// The header declares this array with 46 elements, so adding or removing a row means changing that
// number too, or the two declarations conflict. The sync input's menu has mode kOutputPort because
// it lists what the clock hears, and the outputs have kInputPort because they list what it plays
// to. Bar and beat are read-only displays.
constexpr Control KCGrooveClockCtlr::kControls[] = {
    label("_tempoLabel", "BPM:"),
    label("_colonLabel", ":", Just::Centre),
    label("_barLengthLabel", "Bar Length"),
    label("_grooveLengthLabel", "Groove Len", Just::Centre),
    label("_grooveLenUnitsLabel", "Beats", Just::Left),
    label("_grooveRangeLabel", "Range", Just::Centre),
    label("_midiClockLabel", "MIDI Sync In"),
    label("_syncInLabel", "Mode"),
    label("_syncOutLabel", "MIDI Sync Out"),
    label("_smpteModeLabel", "SMPTE Format", Just::Centre),
    label("_grooveScaleLabel", "Groove Amt", Just::Centre),
    label("_fineAdjustLabel", "BPM Fine Adjust (%)", Just::Left),
    label("_fineRangeLabel", "Adj Range"),
    multi("_transMBtn", GrooveClock::kRunState, "Stop|Play").icons(Icon::Stop, Icon::Play).accent(),
    push("_resetBtn", event(quarlo_event::kClockToStart)).icons(Icon::Reset, Icon::Reset).accent(),
    real("_tempoNumBox", GrooveClock::kTempo).accent(),
    menu("_barLengthMenu", GrooveClock::kBeatsPerBar, "1to16").accent(),
    whole("_barNumBox", GrooveClock::kCurrBar, 0, 99999).accent().readOnly(),
    whole("_beatNumBox", GrooveClock::kCurrBeat, 0, 99999).accent().readOnly(),
    label("_lockToMasterLbl", "Lock To Master"),
    multi("_lockToMasterBtn", GrooveClock::kLockToMaster, "No|Yes").accent(),
    multi("_midiSyncInModeMBtn", GrooveClock::kSyncModeIn, "MIDI Clock|MTC").accent(),
    multi("_midiSyncOut1ModeMBtn", GrooveClock::kSyncModeOut1, "MIDI Clock|MTC").accent(),
    multi("_midiSyncOut2ModeMBtn", GrooveClock::kSyncModeOut2, "MIDI Clock|MTC").accent(),
    menu("_smpteModeMenu", GrooveClock::kSmpteFormat, "SmpteMode").accent(),
    menu("_grooveLengthMenu", GrooveClock::kGrooveLength, "1to4").accent(),
    menu("_grooveRangeMenu", GrooveClock::kGrooveRange, "GrvRangeMode").accent(),
    portMenu("_midiClockInMenu", GrooveClock::kSyncIn, kMidiPort, kOutputPort, false).accent(),
    portMenu("_midiClockOut1Menu", GrooveClock::kSyncOut1, kMidiPort, kInputPort, false).accent(),
    portMenu("_midiClockOut2Menu", GrooveClock::kSyncOut2, kMidiPort, kInputPort, false).accent(),
    portMenu("_midiClockOut3Menu", GrooveClock::kSyncOut3, kMidiPort, kInputPort, false).accent(),
    portMenu("_midiClockOut4Menu", GrooveClock::kSyncOut4, kMidiPort, kInputPort, false).accent(),
    knob("_grooveScaleKnob", GrooveClock::kGrooveAmount).accent().withBox("_grooveScaleNumBox", 1),
    slider("_fineAdjustSlider", GrooveClock::kBpmAdjust).accent(),
    value("_fineAdjustLbl", GrooveClock::kBpmAdjust, "", Just::Left),
    toggle("_fineLatchBtn", GrooveClock::kAdjustLatch, "Latch").accent(),
    whole("_fineAdjRangeNumBox", GrooveClock::kAdjustRange).accent(),
    label("_setAsDefaultLabel", "Set As Default", Just::Centre),
    multi("_setAsDefaultMBtn", GrooveClock::kSetAsDefault, "No|Yes").accent(),
    label("_syncInPort1Label", "Input"),
    label("_syncOutPort1Label", "Output 1"),
    label("_syncOutPort2Label", "Output 2"),
    label("_syncOutPort3Label", "Output 3"),
    label("_syncOutPort4Label", "Output 4"),
    label("_syncEnableLabel", "SYNC", Just::Centre).accent(),
    toggle("_syncEnableBtn", GrooveClock::kSyncEnable).icons(Icon::PowerOn, Icon::PowerOff).accent().noBorder(),
};

void KCGrooveClockCtlr::createBindings() {
  ModuleEditor::createBindings();
  // Both scales show parts of one array of offsets: the first starts at element 0 with label 1,
  // the second at element 8 with label 3. Eight offsets thus span two labels, or four offsets a
  // label.
  for (const auto& [outlet, firstLabel, baseIndex] : {std::tuple{"_timingScale1", 1, 0}, {"_timingScale2", 3, 8}}) {
    auto& scale = out<KVTimingScale>(outlet);
    scale.setStartingStepLabelNum(firstLabel);
    scale.setBaseIndex(baseIndex);
    // Only the very first offset of the groove is fixed; the second scale's first step, element 8,
    // can move.
    scale.setFirstStepFixed(baseIndex == 0);
    auto* spec = SliderRowSpec::newSpec(mm());
    scale.setTag(takeTag());
    // Index -1 is kEveryIndex: the scale names the element itself, so one tag serves the whole
    // row.
    bindParam(scale.tag(), GrooveClock::kTimingOffsets, -1, spec);
    // The scale has a second tag for the groove length, so that it receives that parameter apart
    // from its offsets.
    const int lengthTag = takeTag();
    scale.setGrooveLenTag(lengthTag);
    bindParam(lengthTag, GrooveClock::kGrooveLength, -1, spec);
  }
  out<KVButton>("_syncEnableBtn").setMainColor(accentColor());
  // The answer comes through propertyChanged; until then isMaster_ is false and the sync block is
  // still in place.
  getProperty(GrooveClock::kIsMasterClock);
}

void KCGrooveClockCtlr::propertyChanged(quarlo_event::PropertyChangedMessage& change) {
  if (change.propertyId == GrooveClock::kIsMasterClock)
    showAsMaster(intOf(change.value));
  else
    ModuleEditor::propertyChanged(change);
}

// Keeps the answer for isIndispensable, and fits the panel to it. The master has nothing to lock
// to, so it loses the lock controls; another clock loses the sync block instead.
void KCGrooveClockCtlr::showAsMaster(bool isMaster) {
  isMaster_ = isMaster;
  for (const char* outlet : {"_lockToMasterLbl", "_lockToMasterBtn"}) out<KVView>(outlet).setHidden(isMaster);
  if (isMaster) return;
  auto& body = out<KVModuleBgView>("_bodyView");
  auto& sync = out<KVView>("_syncBlock");
  // A repeated answer must not shrink the panel twice: with a body of 300 and a block of 80, the
  // first call leaves 220 and a second would leave 140.
  if (sync.hidden()) return;
  sync.setHidden(true);  // all of it is the master's
  body.setFrameSize({body.frame().w, body.frame().h - sync.frame().h});
  // The panel's height has changed, so its stack must place the modules anew; without a parent
  // stack there is nothing to arrange.
  if (parentStackCtlr()) parentStackCtlr()->layoutModules(this);
}

void KCGrooveClockCtlr::updateParamId(int id, int index, ParamValue value, int ignoreTag) {
  // The base must come first: updateBpmAdjustSlider reads the range box and the latch button,
  // which would otherwise still show the old values.
  ModuleEditor::updateParamId(id, index, value, ignoreTag);
  if (id == GrooveClock::kAdjustRange || id == GrooveClock::kAdjustLatch) updateBpmAdjustSlider();
  // Turning the latch off also drops the adjustment, but only if the change came with a tag; an
  // update with tag 0 leaves the value alone.
  if (id == GrooveClock::kAdjustLatch && ignoreTag && !value.asInt()) {
    auto& slider = out<KVSlider>("_fineAdjustSlider");
    slider.setFloatValue(0);
    viewChangedFloatValue(slider.tag(), 0);  // in the same step of undo
  }
  // A value of 1 selects the range that goes below zero; any other selects the one from 0 up.
  if (id == GrooveClock::kGrooveRange) updateGrooveRange(value.asInt() == 1);
  if (id == GrooveClock::kExtSyncStatus) showWhoLeads(value.asInt());
}

// Without the latch the tempo is only pushed and held, and springs back.
void KCGrooveClockCtlr::updateBpmAdjustSlider() {
  auto& slider = out<KVSlider>("_fineAdjustSlider");
  // The range is one number used both ways: 8 lets the slider run from -8 to 8.
  const float range = out<KVNumberBox>("_fineAdjRangeNumBox").floatValue();
  slider.setMinValue(-range);
  slider.setMaxValue(range);
  showKnownValues(slider.tag());  // an adjustment that came before its range was cut to the old one
  const bool latches = out<KVButton>("_fineLatchBtn").intValue() > 0;
  slider.setMomentary(!latches);
}

// Moves the lower limit of the groove amount between 0 and -100 and leaves the upper one alone.
// The arc starts at the top when the range has two sides, so that it grows away from zero.
void KCGrooveClockCtlr::updateGrooveRange(bool bipolar) {
  const float min = bipolar ? -100 : 0;
  auto& amount = out<KVKnob>("_grooveScaleKnob");
  amount.setIndicatorMode(bipolar ? KVKnob::FromTop : KVKnob::FromMinimum);
  amount.setMinValue(min);
  // Must follow the new minimum. An amount of -40 that came while the minimum was 0 could not be
  // shown, and is shown again now that -100 is allowed.
  showKnownValues(amount.tag());
  // The box has limits of its own, so it needs the same minimum as the knob.
  out<KVNumberBox>("_grooveScaleNumBox").setMinValue(min);
}

void KCGrooveClockCtlr::showWhoLeads(int externalSync) {
  // Either kind of outside sync takes over start, stop and reset, so those buttons are disabled
  // while it leads.
  const bool follows = externalSync == GrooveClock::kFollowsMidiClock || externalSync == GrooveClock::kFollowsTimeCode;
  out<KVMultiButton>("_transMBtn").setEnabled(!follows);
  out<KVButton>("_resetBtn").setEnabled(!follows);
  auto& tempo = out<KVNumberBox>("_tempoNumBox");
  // MIDI clock carries the tempo in its pulses, whereas time code gives only a position. The tempo
  // therefore stays editable under time code and is locked under MIDI clock.
  tempo.setEnabled(externalSync != GrooveClock::kFollowsMidiClock);
  tempo.setReadonly(externalSync == GrooveClock::kFollowsMidiClock);
}
