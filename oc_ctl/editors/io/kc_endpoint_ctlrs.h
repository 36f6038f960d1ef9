/*
 * Builds the panels for MIDI, audio and CV endpoints from tables. A final class supplies kDecl and
 * kControls; EndpointEditor walks the table through Self once the ordinary bindings are made and
 * styles the port menus and buttons. The MIDI layer on top adds the meter's animation, the audio
 * layer the colours of slider and meter. An outlet named in one of these layers has to exist in
 * the panel of every class built on it.
 */
#pragma once
#include "model/modules/io/audio_endpoints.h"
#include "model/modules/io/cv_endpoints.h"
#include "model/modules/io/midi_endpoints.h"
#include "oc_ctl/base/outlet.h"
#include "oc_ctl/editors/kc_module_ctlr.h"
#include "oc_ctl/editors/stack_colored.h"
#include "views/fonts.h"
#include "views/kv_audio_meter.h"
#include "views/kv_midi_meter.h"
#include "views/palette.h"

// The panels of the modules where signals enter or leave a stack beside its input and output: the port outside, a mute
// button and a meter.

using quarlo_module::AudioEndpointModule;
using quarlo_module::CvEndpointModule;
using quarlo_module::MidiEndpointModule;
using quarlo_primitive::kAudioPort;
using quarlo_primitive::kCvPort;
using quarlo_primitive::kInputPort;
using quarlo_primitive::kMidiPort;
using quarlo_primitive::kOutputPort;

// Self is the final class, passed up so that its static table can be read here. Because the base
// depends on Self, its members need this-> and out needs the word template.
template <class Self>
class EndpointEditor : public ModuleEditor<Self> {
 public:
  using ModuleEditor<Self>::ModuleEditor;
  // The base goes first; the styling then has the last word on fonts and colours.
  void createBindings() override {
    ModuleEditor<Self>::createBindings();
    for (const Control& control : Self::kControls) {
      auto& view = this->template out<KVView>(control.outlet);
      if (control.kind == Control::PortMenu) stylePortMenu(view, control.ports.type);
      // A button is taken for a mute button by its kind alone, so a button for another purpose in
      // one of the tables would get the same look.
      if (control.kind == Control::Button) styleMuteButton(view);
    }
  }

 private:
  static void stylePortMenu(KVView& ports, quarlo_primitive::PortType type) {
    ports.setFontAttrs(namedFont(type == kCvPort ? "SuperWhite" : "NarrowFont2"));
    ports.setTextColor(paletteColor("Gray9Clr"));
  }
  static void styleMuteButton(KVView& mute) {
    constexpr float kRadius = 8;
    mute.setViewStyle(KVView::Flat);  // the skin has no round corners
    mute.setCorners(Corners::all(Corner::Rounded));
    mute.setCornerRadius(kRadius);
    mute.setBackgroundColor(paletteColor("Gray1p6Clr"));
    mute.setTextColor(paletteColor("Gray9Clr"));
  }
};

template <class Self>
class MidiEndpointEditor : public EndpointEditor<Self> {
 public:
  using EndpointEditor<Self>::EndpointEditor;
  // Adds to the base's animation without replacing it: the meter takes its step, then blinkPhase
  // goes on to the base. Leaving out that call would stop whatever the base animates.
  void animate(int blinkPhase) override {
    meter_->animate();
    EndpointEditor<Self>::animate(blinkPhase);
  }

 private:
  Outlet<KVMidiMeter> meter_{this, "midiMeter"};
};

template <class Self>
class AudioEndpointEditor : public EndpointEditor<Self>, public StackColored {
 public:
  using EndpointEditor<Self>::EndpointEditor;
  // Comes after the shared styling, and looks up volumeSlider and audioMeter by name, as the
  // tables of both audio classes define them.
  void createBindings() override {
    EndpointEditor<Self>::createBindings();
    this->template out<KVView>("volumeSlider").setDrawBackground(false);
    this->template out<KVAudioMeter>("audioMeter").setBackground2Color(paletteColor("MedBgColor"));
  }
  // Sets the main colour; the background and text colours of the mute button come from
  // styleMuteButton.
  void setGroupColor(ui::Color color) override {
    for (const char* outlet : {"volumeSlider", "muteBtn"}) this->template out<KVView>(outlet).setMainColor(color);
  }
};

class KCMidiInCtlr final : public MidiEndpointEditor<KCMidiInCtlr> {
 public:
  using MidiEndpointEditor::MidiEndpointEditor;
  static constexpr EditorDecl kDecl{"KCMidiInCtlr", nullptr, "MidiIn"};
  // The menu asks for output ports: what enters the stack is what a port outside sends out.
  // KCMidiOutCtlr asks for input ports for the same reason.
  static constexpr Control kControls[] = {
      label("midiInLbl", "MIDI Input"),
      portMenu("midiInMenu", MidiEndpointModule::kMidiIn, kMidiPort, kOutputPort).body(),
      toggle("midiInMuteBtn", MidiEndpointModule::kMute, "Mute").noBorder(),
      meter("midiMeter", MidiEndpointModule::kActivity),
  };
};

class KCMidiOutCtlr final : public MidiEndpointEditor<KCMidiOutCtlr> {
 public:
  using MidiEndpointEditor::MidiEndpointEditor;
  static constexpr EditorDecl kDecl{"KCMidiOutCtlr", nullptr, "MidiOut"};
  static constexpr Control kControls[] = {
      label("midiOutLbl", "MIDI Output"),
      portMenu("midiOutMenu", MidiEndpointModule::kMidiOut, kMidiPort, kInputPort).body(),
      toggle("midiOutMuteBtn", MidiEndpointModule::kMute, "Mute").noBorder(),
      meter("midiMeter", MidiEndpointModule::kActivity),
  };
};

class KCAudioInCtlr final : public AudioEndpointEditor<KCAudioInCtlr> {
 public:
  using AudioEndpointEditor::AudioEndpointEditor;
  static constexpr EditorDecl kDecl{"KCAudioInCtlr", nullptr, nullptr};
  static constexpr Control kControls[] = {
      toggle("muteBtn", AudioEndpointModule::kMute, "Mute").noBorder(),
      label("volumeLbl", "Vol"),
      slider("volumeSlider", AudioEndpointModule::kVolume).body(),
      label("audioInLbl", "Audio Input"),
      portMenu("audioInMenu", AudioEndpointModule::kAudioIn, kAudioPort, kOutputPort).body(),
      meter("audioMeter", param(AudioEndpointModule::kLevels, -1), -50, 6),
  };
};

class KCAudioOutCtlr final : public AudioEndpointEditor<KCAudioOutCtlr> {
 public:
  using AudioEndpointEditor::AudioEndpointEditor;
  static constexpr EditorDecl kDecl{"KCAudioOutCtlr", nullptr, nullptr};
  // Uses the same muteBtn, volumeSlider and audioMeter names as KCAudioInCtlr, because
  // AudioEndpointEditor reaches the views by those names.
  static constexpr Control kControls[] = {
      toggle("muteBtn", AudioEndpointModule::kMute, "Mute").noBorder(),
      label("volumeLbl", "Vol"),
      slider("volumeSlider", AudioEndpointModule::kVolume).body().withBox("volumeNumBox", 0),
      label("audioOutLbl", "Audio Output"),
      portMenu("audioOutMenu", AudioEndpointModule::kAudioOut, kAudioPort, kInputPort).body(),
      meter("audioMeter", param(AudioEndpointModule::kLevels, -1), -50, 6),
  };
};

class KCCvInCtlr final : public EndpointEditor<KCCvInCtlr> {
 public:
  using EndpointEditor::EndpointEditor;
  static constexpr EditorDecl kDecl{"KCCvInCtlr", nullptr, "CvIn"};
  // Both meters read kActivity and differ by the index, which starts at 0: cv1Meter shows element
  // 0, cv2Meter element 1. Ports and mutes have a separate id for each channel instead.
  static constexpr Control kControls[] = {
      label("cvIn1Lbl", "CV In 1"),
      label("cvIn2Lbl", "CV In 2"),
      portMenu("cvIn1Menu", CvEndpointModule::kCvIn1, kCvPort, kOutputPort).body(),
      portMenu("cvIn2Menu", CvEndpointModule::kCvIn2, kCvPort, kOutputPort).body(),
      toggle("cv1MuteBtn", CvEndpointModule::kMute1, "Mute"),
      toggle("cv2MuteBtn", CvEndpointModule::kMute2, "Mute"),
      meter("cv1Meter", param(CvEndpointModule::kActivity, 0)),
      meter("cv2Meter", param(CvEndpointModule::kActivity, 1)),
  };
};

class KCCvOutCtlr final : public EndpointEditor<KCCvOutCtlr> {
 public:
  using EndpointEditor::EndpointEditor;
  static constexpr EditorDecl kDecl{"KCCvOutCtlr", nullptr, "CvOut"};
  // As with the CV inputs, channel 1 is element 0 of the meters' parameter. The menus ask for
  // input ports, since the signal goes on to a port outside.
  static constexpr Control kControls[] = {
      label("cvOut1Lbl", "CV Out 1"),
      label("cvOut2Lbl", "CV Out 2"),
      portMenu("cvOut1Menu", CvEndpointModule::kCvOut1, kCvPort, kInputPort).body(),
      portMenu("cvOut2Menu", CvEndpointModule::kCvOut2, kCvPort, kInputPort).body(),
      toggle("cv1MuteBtn", CvEndpointModule::kMute1, "Mute").noBorder(),
      toggle("cv2MuteBtn", CvEndpointModule::kMute2, "Mute").noBorder(),
      meter("cv1Meter", param(CvEndpointModule::kActivity, 0)),
      meter("cv2Meter", param(CvEndpointModule::kActivity, 1)),
  };
};
