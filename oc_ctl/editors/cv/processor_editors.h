/*
 * Describes the panels for scaling, mixing, holding, delaying and switching control signals, for
 * the most part as tables that bind outlets to the parameters of a module class M. The mixer panel
 * adds code of its own, because its scope is fed by hand from parameter updates and moved on by
 * the animation call. The delay and switch panels have no table here: they name a shared panel as
 * the second template argument and add only their declaration and, for the switch, the port
 * titles.
 */
#pragma once
#include "model/modules/cv/processors/mixer_scope.h"
#include "model/modules/cv/processors/sample_hold.h"
#include "model/modules/cv/processors/signal_shapers.h"
#include "model/modules/cv/processors/time_shifters.h"
#include "oc_ctl/base/outlet.h"
#include "oc_ctl/editors/audio/delay_editors.h"
#include "oc_ctl/editors/audio/switch_editors.h"
#include "views/kv_waveform.h"

// The panels of the modules that work on control signals.

class KCScaleOffsetCtlr final : public ModuleEditor<KCScaleOffsetCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  using M = quarlo_module::ScaleOffset;
  static constexpr EditorDecl kDecl{"KCScaleOffsetCtlr", nullptr, "ScaleAndOffset"};
  // Both boxes state their range here, symmetric about zero, so a negative scale can be entered as
  // well as a negative offset.
  static constexpr Control kControls[] = {
      label("_scaleLbl", "Scale:"),
      label("_offsetLbl", "Offset:"),
      real("_scaleNumBox", M::kScale, -99999, 99999).precision(4).body(),
      real("_offsetNumBox", M::kOffset, -99999, 99999).precision(4).body(),
  };
};

class KCSignalProcCtlr final : public ModuleEditor<KCSignalProcCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  using M = quarlo_module::SignalProc;
  static constexpr EditorDecl kDecl{"KCSignalProcCtlr", nullptr, "SignalProc"};
  // The rows do not tie a minimum to its maximum: the two ends of a range are separate parameters
  // with separate boxes. Unlike the scale and offset panel above, the table states no limits for
  // its numbers.
  static constexpr Control kControls[] = {
      label("_inRangeLbl", "Src Range Min/Max:"),
      label("_outRangeLbl", "Dest Range Min/Max:"),
      real("_inRangeMinNumBox", M::kInMin).body(),
      real("_inRangeMaxNumBox", M::kInMax).body(),
      real("_outRangeMinNumBox", M::kOutMin).body(),
      real("_outRangeMaxNumBox", M::kOutMax).body(),
      toggle("_invertBtn", M::kInvert, "Invert").body(),
      toggle("_rectifyBtn", M::kRectify, "Rectify").body(),
      label("_scaleLbl", "Scale:"),
      label("_offsetLbl", "Offset:"),
      real("_scaleNumBox", M::kScale).body(),
      real("_offsetNumBox", M::kOffset).body(),
      label("_clipLowLbl", "ClipLow:"),
      label("_clipHighLbl", "ClipHigh:"),
      real("_clipLowNumBox", M::kClipLow).body(),
      real("_clipHighNumBox", M::kClipHigh).body(),
      label("_clipModeLbl", "Clip Mode:"),
      menu("_clipModeMenu", M::kClipMode, "ClipMode").body(),
      label("_slewLbl", "Slew:"),
      real("_slewNumBox", M::kSlew).body(),
  };
};

class KCMixerScopeCtlr final : public ModuleEditor<KCMixerScopeCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  using M = quarlo_module::MixerScope;
  static constexpr EditorDecl kDecl{"KCMixerScopeCtlr", nullptr, "CV Mixer & Scope"};
  // Level, mute and solo are one parameter each, with index 0 to 2 for inputs A to C. The outlets
  // carry letters where times() would need numbers, so the rows are written out. The two mix
  // operations are separate parameters and not indices of one, so only their labels can share a
  // row.
  static constexpr Control kControls[] = {
      label("_chALabel", "Input A", Just::Centre),
      knob("_chALevelKnob", param(M::kLevel, 0)).body().withBox("_chALevelNumBox", 2),
      toggle("_chAMuteBtn", param(M::kMute, 0), "Mute").body(),
      toggle("_chASoloBtn", param(M::kSolo, 0), "Solo").body(),
      label("_chBLabel", "Input B", Just::Centre),
      knob("_chBLevelKnob", param(M::kLevel, 1)).body().withBox("_chBLevelNumBox", 2),
      toggle("_chBMuteBtn", param(M::kMute, 1), "Mute").body(),
      toggle("_chBSoloBtn", param(M::kSolo, 1), "Solo").body(),
      label("_chCLabel", "Input C", Just::Centre),
      knob("_chCLevelKnob", param(M::kLevel, 2)).body().withBox("_chCLevelNumBox", 2),
      toggle("_chCMuteBtn", param(M::kMute, 2), "Mute").body(),
      toggle("_chCSoloBtn", param(M::kSolo, 2), "Solo").body(),
      label("_mixOp#Label", "Mix Op #", Just::Centre).times(2),
      multi("_mixOp1MBtn", M::kMixOpA, "Add|Mult").body(),
      multi("_mixOp2MBtn", M::kMixOpB, "Add|Mult").body(),
      label("_rangeLabel", "Range", Just::Centre),
      knob("_rangeKnob", M::kScopeRange, Control::Whole).body().withBox("_rangeNumBox", 0),
      label("_rateLabel", "Rate", Just::Centre),
      whole("_rateNumBox", M::kScopeSpeed).body(),
      label("_sourceLabel", "Source", Just::Centre),
      multi("_sourceMBtn", M::kScopeInput, "A|B|C|AB|Mix|Aux").body(),
  };

  // Takes what the scope needs out of the stream of updates, then passes the update on unchanged.
  // A scope range of 5 makes the waveform run from -5 to 5, so zero stays in the middle.
  void updateParamId(int id, int index, ParamValue value, int ignoreTag) override {
    // An update adds a point even when the value equals the last one, so a steady signal still
    // adds to the trace.
    if (id == M::kOutputValue) scope_->addDataPoint(value.asFloat());
    if (id == M::kScopeRange) {
      scope_->setMinValue(-value.asFloat());
      scope_->setMaxValue(value.asFloat());
    }
    // Reached for the scope's parameters too: the range knob is bound to kScopeRange in the table,
    // and an early return above would keep its updates from the base class.
    ModuleEditor::updateParamId(id, index, value, ignoreTag);
  }
  void animate(int blinkPhase) override {
    scope_->animate();
    ModuleEditor::animate(blinkPhase);
  }

 private:
  // Has no row in kControls, so the table binds no parameter to it; updateParamId and animate are
  // what drive it.
  Outlet<KVWaveform> scope_{this, "_waveform"};
};

class KCSampleHoldCtlr final : public ModuleEditor<KCSampleHoldCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  using M = quarlo_module::SampleHold;
  static constexpr EditorDecl kDecl{"KCSampleHoldCtlr", nullptr, "SampleAndHold", {1 / 6.f, 0.22f, 0.35f}};
  static constexpr Control kControls[] = {
      label("_reg#Label", "#:").times(M::kStages),
      value("_reg#ValueLabel", M::kOutValue, "", Just::Left).times(M::kStages),
  };
  // The blocks are listed by number while the rows above follow kStages, so a change to the number
  // of stages has to be made in this list as well.
  static constexpr Frame kFrames[] = {{"_reg1Block", BothEnds}, {"_reg2Block", BothEnds}, {"_reg3Block", BothEnds},
                                      {"_reg4Block", BothEnds}, {"_reg5Block", BothEnds}, {"_reg6Block", BothEnds},
                                      {"_reg7Block", BothEnds}, {"_reg8Block", BothEnds}};
};

class KCClockOffsetCtlr final : public ModuleEditor<KCClockOffsetCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  using M = quarlo_module::ClockOffset;
  static constexpr EditorDecl kDecl{"KCClockOffsetCtlr", nullptr, "ClockOffset"};
  // These outlet names have no leading underscore, unlike those of the panels above. They are
  // keys, so keep them spelled as they are.
  static constexpr Control kControls[] = {
      label("offsetLbl", "Offset (beats)"),
      real("offsetNumBox", M::kOffsetBeats).precision(4).body(),
  };
};

class KCGateGenCtlr final : public ModuleEditor<KCGateGenCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  using M = quarlo_module::GateGen;
  static constexpr EditorDecl kDecl{"KCGateGenCtlr", nullptr, "GateGenerator"};
  // Delay and length choose from the same ClockDiv menu. The divider box starts at 1, which keeps
  // zero out of the entries it offers.
  static constexpr Control kControls[] = {
      toggle("runStateBtn", M::kRunState, ">").body(),          label("gateDelayLbl", "Gate Delay"),
      menu("gateDelayMenuBtn", M::kDelay, "ClockDiv").body(),   label("delayModeLbl", "Delay Mode"),
      menu("delayModeMenuBtn", M::kDelayOn, "onOff").body(),    label("gateLengthLbl", "Gate Length"),
      menu("gateLengthMenuBtn", M::kLength, "ClockDiv").body(), label("inputDivLbl", "Input Divide"),
      whole("inputDivNumBox", M::kDivide, 1, 9999).body(),
  };
};

class KCCvDelayCtlr final : public ModuleEditor<KCCvDelayCtlr, DelayLengthPanel> {
 public:
  using ModuleEditor::ModuleEditor;
  // Needed although the panel is shared: the table of editors takes the class name from the kDecl
  // of the class it is given.
  static constexpr EditorDecl kDecl{"KCCvDelayCtlr", nullptr, "CVDelay"};
};

class KCCvSwitchCtlr final : public ModuleEditor<KCCvSwitchCtlr, SwitchPanel> {
 public:
  using ModuleEditor::ModuleEditor;
  static constexpr EditorDecl kDecl{"KCCvSwitchCtlr", nullptr, "CvSwitch"};

 protected:
  // Port 0 is "A" and port 2 is "C". The braces build a string of that one character; letters run
  // out after port 25.
  std::string titleOfPort(int port) const override { return {char('A' + port)}; }
};
