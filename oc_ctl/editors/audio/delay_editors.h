#pragma once
#include "model/modules/audio/effects/plain_delays.h"
#include "model/modules/audio/effects/synced_delays.h"
#include "oc_ctl/editors/kc_module_ctlr.h"
#include "views/kv_number_box.h"
#include "views/kv_slider.h"

// The length of a delay in units, and its slew. The length's controls end where the module's line does.
class DelayLengthPanel : public KCModuleCtlr {
 public:
  using KCModuleCtlr::KCModuleCtlr;
  using M = quarlo_module::SyncedDelay;

  void createBindings() override {
    static constexpr Control kLengthControls[] = {
        label("lengthLabel", "Delay Len"),
        slider("lengthSlider", M::kLength, 1, 999, Control::Whole).body().withBox("lengthNumBox", 0),
        menu("lengthUnitMenuBtn", M::kBaseUnit, "DelayLengthUnit").body(),
        label("slewLabel", "Slew"),
        knob("slewKnob", M::kSlew).body(),
    };
    for (const Control& control : kLengthControls) setup(control);
    KCModuleCtlr::createBindings();
    subscribeToPropertyChange(quarlo_module::kPropMaxDelayLength);
    getProperty(quarlo_module::kPropMaxDelayLength);
  }
  void propertyChanged(quarlo_event::PropertyChangedMessage& change) override {
    KCModuleCtlr::propertyChanged(change);
    if (change.propertyId != quarlo_module::kPropMaxDelayLength) return;
    out<KVSlider>("lengthSlider").setMaxValue(floatOf(change.value, 1));
    out<KVNumberBox>("lengthNumBox").setMaxValue(floatOf(change.value, 1));
    getParam(M::kLength);  // the old end may have hidden some of it
  }
};

class SyncedDelayPanel : public DelayLengthPanel {
 public:
  using DelayLengthPanel::DelayLengthPanel;
  static constexpr Control kControls[] = {
      label("feedbackLabel", "Feedback"),
      knob("feedbackKnob", M::kFeedback).body().withBox("feedbackNumBox", 0),
      label("wetDryLabel", "Dry/Wet"),
      knob("wetDryKnob", M::kWetDryMix).body().withBox("wetDryNumBox", 0),
  };
};

class KCAudioDelayCtlr final : public ModuleEditor<KCAudioDelayCtlr, SyncedDelayPanel> {
 public:
  using ModuleEditor::ModuleEditor;
  static constexpr EditorDecl kDecl{"KCAudioDelayCtlr", nullptr, "AudioDelay"};
};

class KCPingPongCtlr final : public ModuleEditor<KCPingPongCtlr, SyncedDelayPanel> {
 public:
  using ModuleEditor::ModuleEditor;
  static constexpr EditorDecl kDecl{"KCPingPongCtlr", nullptr, "PingPongDelay"};
};

// These two have nothing to set.
class KCSimpleDelayCtlr final : public ModuleEditor<KCSimpleDelayCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  static constexpr EditorDecl kDecl{"KCSimpleDelayCtlr"};
};

class KCMidiDelayCtlr final : public ModuleEditor<KCMidiDelayCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  static constexpr EditorDecl kDecl{"KCMidiDelayCtlr", nullptr, "MidiDelay"};
};

class KCVarDelayCtlr final : public ModuleEditor<KCVarDelayCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  using M = quarlo_module::VarDelay;
  static constexpr EditorDecl kDecl{"KCVarDelayCtlr"};
  static constexpr Control kControls[] = {
      label("lengthLabel", "Length (ms)"), slider("lengthSlider", M::kLengthInMs).body().withBox("lengthNumBox", 0),
      label("feedbackLabel", "Feedback"),  knob("feedbackKnob", M::kFeedback).body().withBox("feedbackNumBox", 0),
      label("wetDryLabel", "Dry/Wet"),     knob("wetDryKnob", M::kWetDryMix).body().withBox("wetDryNumBox", 0),
  };
};
