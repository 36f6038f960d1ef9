// The tabs beside a zone's strip, and the loop zone.
#include "oc_ctl/editors/facets.h"
#include "oc_ctl/editors/samplers/live/kc_multi_sampler_ctlr.h"
#include "oc_ctl/editors/samplers/live/kc_zone_ctlr.h"
#include "views/kv_label.h"
#include "views/kv_multi_button.h"
#include "views/kv_number_box.h"

// The table is static, so the returned span outlives the call and each call yields the same
// elements; showSynthTab compares their addresses. The order gives the tab index: 0 is Main, 4 is
// Misc.
std::span<const KCZoneSynthCtlr::Tab> KCZoneSynthCtlr::tabs() const {
  static constexpr Tab kTabs[] = {{"Main", "synthMainBox"},
                                  {"Env", "synthEnvBox"},
                                  {"Mod", "synthModBox"},
                                  {"MIDI", "synthMidiBox"},
                                  {"Misc", "synthPrefBox"}};
  return kTabs;
}

void KCZoneSynthCtlr::setupUiComponents() {
  // loopEndNumBox starts on kLoopLength to agree with the setBoundsMode(kStartAndLength) call
  // below. Later calls move it between the length and the loop's end.
  static constexpr Control kControls[] = {
      multi("synthPanelTabs", kSynthTabs, "").noUndo(),

      real("startNumBox", kSampleStart).precision(3),
      real("loopStartNumBox", kLoopStart).precision(3),
      real("loopEndNumBox", kLoopLength).precision(3),
      menu("boundsQuantizeMenu", kBoundsQuantMode, "BoundsQuant"),
      real("tuningNumBox", kCoarseTune),
      real("speedNumBox", kSpeed).precision(4),
      real("detuneNumBox", kDetune).precision(0),
      keyboard<kIntervalOffset>("noteOffsetKbd", 0),
      multi("octaveOffsetMBtn", kOctaveOffset, ""),
      knob("crossFadeKnob", kCrossFade).withBox("crossFadeNumBox", 2),

      knob("attackKnob", kEnv1Attack),
      knob("holdKnob", kEnv1HoldTime),
      knob("decayKnob", kEnv1Decay),
      knob("sustainKnob", kEnv1Sustain),
      knob("releaseKnob", kEnv1Release),
      menu("filterModeMenu", kFilterMode, "FilterAllModeMenu"),
      knob("cutoffKnob", kFilterCutoff),
      knob("resonanceKnob", kFilterResonance),
      knob("filterEnvAmtKnob", kFilterEnvAmount),
      knob("attack2Knob", kEnv2Attack),
      knob("hold2Knob", kEnv2HoldTime),
      knob("decay2Knob", kEnv2Decay),
      knob("sustain2Knob", kEnv2Sustain),
      knob("release2Knob", kEnv2Release),

      menu("lfo1WaveTypeMenu", kLfoWaveform, "LfoWaveformMenu"),
      menu("lfo1RateModeMenu", kLfoUnit, "LfoBaseUnitMenu"),
      knob("lfo1Knob", kLfoFrequency, 1, 50).withBox("lfo1NumBox", 2),
      menu("modSource1Menu", kModSource1, nullptr),
      menu("modTarget1Menu", kModDestination1, nullptr),
      knob("modAmount1Knob", kModAmount1).withBox("modAmount1NumBox", 2).centred(),
      menu("modSource2Menu", kModSource2, nullptr),
      menu("modTarget2Menu", kModDestination2, nullptr),
      knob("modAmount2Knob", kModAmount2).withBox("modAmount2NumBox", 2).centred(),

      menu("enableMidiMenu", kMidiInputMode, "ZoneMidiMode"),
      menu("midiChMenu", kMidiChannel, "ChannelOmni"),
      whole("baseNoteNumNumBox", kBaseNote).noteNames(),
      menu("trackPitchMenu", kTrackPitch, "yesNo"),
      whole("zoneMinNoteNumNumBox", kMinNote).noteNames(),
      whole("zoneMaxNoteNumNumBox", kMaxNote).noteNames(),
      real("zoneMinVelocityNumBox", kMinVelocity),
      real("zoneMaxVelocityNumBox", kMaxVelocity),
      knob("velocitySenseKnob", kVelocitySense),

      menu("latchMenu", kLatch, "yesNo"),
      menu("playStartOnEndMenuBtn", kStartOnLastEnd, "yesNo"),
      menu("playOnRecStopMenuBtn", kPlayOnRecStop, "yesNo"),
      menu("linkToTransportMenuBtn", kLinkToTransport, "yesNo"),
      menu("constLoopPitchMenu", kConstLoopPitch, "yesNo"),
      menu("resetOnNewLoopMenuBtn", kResetOnNewLoop, "ResetOnNewLoop"),
      menu("boundsModeMenu", kBoundsMode, "BoundsModeMenu"),
      menu("numVoicesMenu", kZoneNumVoices, "NumVoices"),
      menu("speedPitchModeMenu", kSpeedPitchMode, "SpeedPitchMode"),
      menu("muteGroupMenu", kZoneMuteGroup, "MuteGroupMenu"),
      slider("scrubSlider", kScrub).withBox("scrubNumBox", 3).noUndo(),
      real("scrubTimeNumBox", kScrubTime).precision(0),
  };
  KCZoneCtlr::setupUiComponents();
  setupControls(kControls);
  // The control was declared without item titles, so they are added here in table order. That
  // keeps the button's item index equal to the index showSynthTab expects.
  for (const Tab& tab : tabs()) out<KVMultiButton>("synthPanelTabs").addItem(tab.title);
  if (auto* keys = optional<KVKeyboard>("noteOffsetKbd")) {
    keys->setBackgroundColor(paletteColor("Gray9Clr"));
    keys->setNumOctaves(2);
    keys->setShowKeyLabels(false);
    keys->setHold(1);
    keys->setValueOffset(-12);
    keys->setIndexType(KVKeyboard::TagIndex);
  }
  // These three calls put the panel into a definite state before any value has arrived: start and
  // length, the ranges for the switches as known so far, and the Main tab. valueArrived corrects
  // each of them later.
  setBoundsMode(kStartAndLength);
  updateTuningRange();
  showSynthTab(0);
}

// The answer for kSynthTabs comes back through valueArrived, which then opens the matching tab.
void KCZoneSynthCtlr::askForValues() {
  KCZoneCtlr::askForValues();
  for (const unsigned unannounced : {kStartOnLastEnd, kResetOnNewLoop, kPlayOnRecStop, kSynthTabs}) ask(unannounced);
}

void KCZoneSynthCtlr::valueArrived(unsigned paramId, ParamValue value) {
  KCZoneCtlr::valueArrived(paramId, value);
  limitKeyRangeBoxes(*this, "zone", paramId, value.asFloat());
  if (paramId == kSynthTabs) showSynthTab(value.asInt());
  // Any nonzero value means free bounds, zero means start and length.
  if (paramId == kBoundsMode) setBoundsMode(value.asInt() ? kFreeBounds : kStartAndLength);
  // Two parameters decide the ranges and they arrive separately, so updateTuningRange takes no
  // value and reads both through known().
  if (paramId == kSpeedPitchMode || paramId == kLockToRecTap) updateTuningRange();
}

void KCZoneSynthCtlr::showSynthTab(int shown) {
  // An index outside the table leaves the present tab showing. The negative test comes first,
  // because a negative int cast to size_t would turn into a huge number.
  if (shown < 0 || size_t(shown) >= tabs().size()) return;
  // Comparing addresses makes exactly one box visible: for shown = 2 only synthModBox is shown and
  // the other four are hidden.
  for (const Tab& tab : tabs()) show(tab.outlet, &tab == &tabs()[size_t(shown)]);
}

// One box shows the loop's end or its length.
void KCZoneSynthCtlr::setBoundsMode(BoundsMode mode) {
  constexpr double kHeight = 18, kLabelWidth = 40;
  const bool free = mode == kFreeBounds;
  // The box keeps its tag and view; only the parameter behind it changes, so the caption has to
  // change with it.
  setBindingParam(tagOf("loopEndNumBox"), free ? kLoopEnd : kLoopLength, zoneIndex());
  out<KVLabel>("loopEndLabel").setStringValue(free ? "End" : "Length");
  show("loopStartLabel", free);
  show("loopStartNumBox", free);
  const BoundsLayout layout = boundsLayout();
  const auto place = [&](const char* label, const char* box, double y) {
    out<KVLabel>(label).setFrame({layout.labelX, y, kLabelWidth, kHeight});
    out<KVNumberBox>(box).setFrame({layout.boxX, y, layout.boxWidth, kHeight});
  };
  place("startLabel", "startNumBox", layout.startY[mode]);
  // The loop start sits halfway between the other two rows of the free layout, for example at 30
  // when these are at 10 and 50. It is placed in both modes, though shown only with free bounds.
  place("loopStartLabel", "loopStartNumBox", (layout.startY[kFreeBounds] + layout.endY[kFreeBounds]) / 2);
  place("loopEndLabel", "loopEndNumBox", layout.endY[mode]);
}

// Where pitch is shifted apart from speed, the ranges are half as wide.
void KCZoneSynthCtlr::updateTuningRange() {
  // An unlinked pitch mode and kLockToRecTap both narrow the ranges, but only the first one
  // affects the voices menu and the linked label below.
  const bool unlinked = known(kSpeedPitchMode).asInt(), shifts = unlinked || known(kLockToRecTap).asInt();
  const int octaves = shifts ? 2 : 4;
  const auto limit = [this](const char* outlet, float min, float max) {
    auto* box = optional<KVNumberBox>(outlet);
    if (!box) return;
    box->setMinValue(min);
    box->setMaxValue(max);
  };
  // In semitones this gives -24 to 24 with two octaves and -48 to 48 with four. The highest speed
  // follows the same octaves: 4 is two doublings, 16 is four.
  limit("tuningNumBox", float(-12 * octaves), float(12 * octaves));
  limit("speedNumBox", shifts ? 0.125f : 0.0625f, shifts ? 4 : 16);
  // The label takes the place of the voices menu while speed and pitch are unlinked, so one of the
  // two is visible at any time.
  show("oneVoiceLabel", unlinked);
  show("numVoicesMenu", !unlinked);
  if (auto* label = optional<KVLabel>("speedPitchLinkedLabel"))
    label->setStringValue(unlinked ? "(unlinked)" : "(linked)");
  if (auto* buttons = optional<KVMultiButton>("octaveOffsetMBtn")) {
    // The number of buttons depends on the range, so they are built anew: five from -2 to 2, or
    // nine from -4 to 4.
    buttons->removeAllItems();
    for (int octave = -octaves; octave <= octaves; ++octave) buttons->addItem(std::to_string(octave));
    // The offset ties the first button to the lowest octave. Octave 0 is therefore the third of
    // five buttons but the fifth of nine, which is why the known value is set again after the
    // rebuild.
    buttons->setValueOffset(-octaves);
    buttons->setIntValue(known(kOctaveOffset).asInt());
    buttons->setNeedsDisplay();
  }
}

// The loop zone -------------------------------------------------------------------------------------------------------

void KCZoneLoopCtlr::setupUiComponents() {
  KCZoneSynthCtlr::setupUiComponents();
  setupLooperButtons();
}

void KCZoneLoopCtlr::bufferChanged() {
  const KCBufferCtlr* buffer = editor().ctlrForBufferNum(bufferIndex());
  // Without a controller for the buffer the buttons stay as they are.
  if (!buffer) return;
  // Whether a looper button can be used is decided by the buffer's controller, not by the zone, so
  // it is read again for each button. The states of the four modes are then asked for separately.
  for (const unsigned id : looperButtonParams()) setLooperButtonEnabled(id, buffer->looperButtonEnabled(id));
  for (const unsigned mode : {kRecOn, kOverdub, kMultiply, kReplace}) ask(mode);
}
