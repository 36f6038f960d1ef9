#pragma once
#include "oc_ctl/editors/kc_module_ctlr.h"
#include "views/kv_midi_meter.h"

// The panels of the modules where signals enter or leave a stack beside its input and output: the port outside, a mute
// button and a meter.

using quarlo_primitive::kAudioPort;
using quarlo_primitive::kCvPort;
using quarlo_primitive::kInputPort;
using quarlo_primitive::kMidiPort;
using quarlo_primitive::kOutputPort;

template <class Self>
class MidiEndpointEditor : public ModuleEditor<Self> {
 public:
  using ModuleEditor<Self>::ModuleEditor;
  void animate(int blinkPhase) override {
    this->template out<KVMidiMeter>("midiMeter").animate();
    ModuleEditor<Self>::animate(blinkPhase);
  }
};

class KCMidiInCtlr final : public MidiEndpointEditor<KCMidiInCtlr> {
 public:
  using MidiEndpointEditor::MidiEndpointEditor;
  static constexpr EditorDecl kDecl{"KCMidiInCtlr", nullptr, "MidiIn"};
  static constexpr Control kControls[] = {
      label("midiInLbl", "MIDI Input"),
      portMenu("midiInMenu", 191, kMidiPort, kOutputPort).body(),
      toggle("midiInMuteBtn", 334, "Mute").body(),
      meter("midiMeter", 495),
  };
};

class KCMidiOutCtlr final : public MidiEndpointEditor<KCMidiOutCtlr> {
 public:
  using MidiEndpointEditor::MidiEndpointEditor;
  static constexpr EditorDecl kDecl{"KCMidiOutCtlr", nullptr, "MidiOut"};
  static constexpr Control kControls[] = {
      label("midiOutLbl", "MIDI Output"),
      portMenu("midiOutMenu", 188, kMidiPort, kInputPort).body(),
      toggle("midiOutMuteBtn", 334, "Mute").body(),
      meter("midiMeter", 495),
  };
};

class KCAudioInCtlr final : public ModuleEditor<KCAudioInCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  static constexpr EditorDecl kDecl{"KCAudioInCtlr", nullptr, nullptr};
  static constexpr Control kControls[] = {
      toggle("muteBtn", 58, "Mute").body(),
      label("volumeLbl", "Vol"),
      slider("volumeSlider", 437, 0, 110).body(),
      label("audioInLbl", "Audio Input"),
      portMenu("audioInMenu", 192, kAudioPort, kOutputPort).body(),
      meter("audioMeter", param(333, -1), -50, 6),
  };
};

class KCAudioOutCtlr final : public ModuleEditor<KCAudioOutCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  static constexpr EditorDecl kDecl{"KCAudioOutCtlr", nullptr, nullptr};
  static constexpr Control kControls[] = {
      toggle("muteBtn", 58, "Mute").body(),
      label("volumeLbl", "Vol"),
      slider("volumeSlider", 437, 0, 110).body().withBox("volumeNumBox", 0),
      label("audioOutLbl", "Audio Output"),
      portMenu("audioOutMenu", 193, kAudioPort, kInputPort).body(),
      meter("audioMeter", param(333, -1), -50, 6),
  };
};

class KCCvInCtlr final : public ModuleEditor<KCCvInCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  static constexpr EditorDecl kDecl{"KCCvInCtlr", nullptr, "CvIn"};
  static constexpr Control kControls[] = {
      label("cvIn1Lbl", "CV In 1"),
      label("cvIn2Lbl", "CV In 2"),
      portMenu("cvIn1Menu", 337, kCvPort, kOutputPort).body(),
      portMenu("cvIn2Menu", 338, kCvPort, kOutputPort).body(),
      toggle("cv1MuteBtn", 58, "Mute").body(),
      toggle("cv2MuteBtn", 41, "Mute").body(),
      meter("cv1Meter", param(496, 0)),
      meter("cv2Meter", param(496, 1)),
  };
};

class KCCvOutCtlr final : public ModuleEditor<KCCvOutCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  static constexpr EditorDecl kDecl{"KCCvOutCtlr", nullptr, "CvOut"};
  static constexpr Control kControls[] = {
      label("cvOut1Lbl", "CV Out 1"),
      label("cvOut2Lbl", "CV Out 2"),
      portMenu("cvOut1Menu", 351, kCvPort, kInputPort).body(),
      portMenu("cvOut2Menu", 352, kCvPort, kInputPort).body(),
      toggle("cv1MuteBtn", 58, "Mute").body(),
      toggle("cv2MuteBtn", 41, "Mute").body(),
      meter("cv1Meter", param(496, 0)),
      meter("cv2Meter", param(496, 1)),
  };
};
