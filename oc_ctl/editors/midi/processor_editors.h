/*
 * Ties the controls of modules that alter, filter, switch or scatter MIDI to their parameters.
 * Four of the five panels are tables that ModuleEditor binds, with one entry for each label or
 * control. The switch has no table here: it builds on SwitchPanel and only says how its ports are
 * called. The note cloud adds one step after the binding, for a view that its table doesn't list.
 */
#pragma once
#include "model/modules/midi/inserts/midi_filters.h"
#include "model/modules/midi/inserts/note_processor.h"
#include "oc_ctl/editors/audio/switch_editors.h"
#include "views/kv_cloud.h"
#include "views/palette.h"

// The panels of the modules that work on MIDI.

class KCNoteProcessorCtlr final : public ModuleEditor<KCNoteProcessorCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  using M = quarlo_module::NoteProcessor;
  static constexpr EditorDecl kDecl{"KCNoteProcessorCtlr", nullptr, "NoteProcessor"};
  // Pitch and velocity have the same four settings: offset, scale, centre and random amount. Their
  // units differ, though, and so do the limits: the random amount goes to 100 for pitch but only
  // to 1 for velocity, whose offset runs from -1 to 1. An entry copied from one group to the other
  // needs its limits changed, and its kind too, as the centre is a whole number for pitch and a
  // real one for velocity.
  static constexpr Control kControls[] = {
      toggle("_muteBtn", M::kMute, "Mute All").body(),
      toggle("_inputMuteBtn", M::kMuteInput, "Mute Input").body(),
      label("_seedLbl", "Seed"),
      whole("_seedNumBox", M::kSeed).body(),
      label("_probabilityLbl", "Probability"),
      whole("_probabilityNumBox", M::kProbability).body(),
      label("_pitchLbl", "-- Pitch --", Just::Centre),
      label("_pitchOffsetLbl", "Offset"),
      real("_pitchOffsetNumBox", M::kPitchOffset).body(),
      label("_pitchScaleLbl", "Scale Amt"),
      real("_pitchScaleNumBox", M::kPitchScale).body(),
      label("_pitchCenterLbl", "Scale Center"),
      whole("_pitchCenterNumBox", M::kPitchCenter).body(),
      label("_pitchRandomLbl", "Randomize"),
      real("_pitchRandomNumBox", M::kPitchRandom, 0, 100).body(),
      label("_velocityLbl", "-- Velocity --", Just::Centre),
      label("_velocityOffsetLbl", "Offset"),
      real("_velocityOffsetNumBox", M::kVelocityOffset, -1, 1).body(),
      label("_velocityScaleLbl", "Scale Amt"),
      real("_velocityScaleNumBox", M::kVelocityScale).body(),
      label("_velocityCenterLbl", "Scale Center"),
      real("_velocityCenterNumBox", M::kVelocityCenter).body(),
      label("_velocityRandomLbl", "Randomize"),
      real("_velocityRandomNumBox", M::kVelocityRandom, 0, 1).body(),
  };
};

// Each kind of message has a toggle and a parameter of its own, so they can be let through in any
// combination.
class KCMidiFilterCtlr final : public ModuleEditor<KCMidiFilterCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  using M = quarlo_module::MidiFilter;
  static constexpr EditorDecl kDecl{"KCMidiFilterCtlr", nullptr, "MidiFilter"};
  // RPN and NRPN have toggles beside the one for CC although MIDI sends them as controller
  // messages: 101 and 100 select an RPN, 99 and 98 an NRPN. The two channel menus are filled from
  // different named menus, one for the input and one for the output.
  static constexpr Control kControls[] = {
      toggle("_passNoteBtn", M::kPassNotes, "Notes").body(),
      toggle("_passCcBtn", M::kPassCc, "CC").body(),
      toggle("_passRpnBtn", M::kPassRpn, "RPN").body(),
      toggle("_passNrpnBtn", M::kPassNrpn, "NRPN").body(),
      toggle("_passProgChangeBtn", M::kPassProgChange, "Prog Chg").body(),
      toggle("_passPitchBendBtn", M::kPassPitchBend, "Pitch Bend").body(),
      toggle("_passChPressureBtn", M::kPassChPressure, "Ch Press").body(),
      toggle("_passAftertouchBtn", M::kPassAftertouch, "A-touch").body(),
      toggle("_passSysExBtn", M::kPassSysEx, "Sys Ex").body(),
      label("_midiChInLbl", "MIDI Ch In:"),
      label("_midiChOutLbl", "MIDI Ch Out:"),
      menu("_midiChInMenu", M::kChannelIn, "MidiChWOmni").body(),
      menu("_midiChOutMenu", M::kChannelOut, "MidiChWDef").body(),
  };
};

// Two pairs of limits, for the note and for the velocity, with the channels below them.
class KCNoteFilterCtlr final : public ModuleEditor<KCNoteFilterCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  using M = quarlo_module::NoteFilter;
  static constexpr EditorDecl kDecl{"KCNoteFilterCtlr", nullptr, "NoteFilter"};
  // noteNames makes the boxes show a note's name, while the parameter behind them remains a whole
  // number. The velocity boxes are real ones, since whole steps would be too coarse for them. The
  // table doesn't tie a minimum to its maximum: each box is bound by itself.
  static constexpr Control kControls[] = {
      label("_minNoteNumLbl", "Min Note:"),
      label("_maxNoteNumLbl", "Max Note:"),
      label("_minVelocityLbl", "Min Velocity:"),
      label("_maxVelocityLbl", "Max Velocity:"),
      whole("_noteNumMinNumBox", M::kMinNote).body().noteNames(),
      whole("_noteNumMaxNumBox", M::kMaxNote).body().noteNames(),
      real("_velocityMinNumBox", M::kMinVelocity).body(),
      real("_velocityMaxNumBox", M::kMaxVelocity).body(),
      label("_midiChInLbl", "MIDI Ch In:"),
      label("_midiChOutLbl", "MIDI Ch Out:"),
      menu("_midiChInMenu", M::kChannelIn, "MidiChWOmni").body(),
      menu("_midiChOutMenu", M::kChannelOut, "MidiChWDef").body(),
  };
};

// The second template argument puts SwitchPanel in the place of the usual base, and the controls
// come from there.
class KCMidiSwitchCtlr final : public ModuleEditor<KCMidiSwitchCtlr, SwitchPanel> {
 public:
  using ModuleEditor::ModuleEditor;
  static constexpr EditorDecl kDecl{"KCMidiSwitchCtlr", nullptr, "MidiSwitch"};

 protected:
  // Port 0 is "A" and port 1 is "B"; the letters last up to port 25, "Z". The braces make a string
  // of that one character, and the cast is needed because the sum is an int.
  std::string titleOfPort(int port) const override { return {char('A' + port)}; }
};

class KCNoteCloudCtlr final : public ModuleEditor<KCNoteCloudCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  using M = quarlo_module::NoteCloud;
  static constexpr EditorDecl kDecl{"KCNoteCloudCtlr", nullptr, nullptr};
  // Each knob and slider has a number box bound along with it. Control::Whole follows the
  // parameter directly where no limits are given, as for the cloud's lengths, and comes after them
  // where they are, as for attack and decay. Those four start at 1, so none of them can be set to
  // 0 here, while the polyphony can, and goes up to 4. The two defaults run from 0 to 1000, a
  // scale of their own that differs from that of MIDI's data bytes, which end at 127.
  static constexpr Control kControls[] = {
      toggle("_muteBtn", M::kMute, "Mute All").body(),
      toggle("_inputMuteBtn", M::kMuteInput, "Mute Input").body(),
      label("_midiChannelLbl", "MIDI Channel:"),
      menu("_midiChannelMenu", M::kChannel, "ChannelOmni").body(),
      label("_seedLbl", "Seed:"),
      whole("_seedNumBox", M::kSeed).body(),
      label("_polyphonyLbl", "Polyphony:"),
      whole("_polyphonyNumBox", M::kPolyphony, 0, 4).body(),
      label("_densityLbl", "Density", Just::Centre),
      knob("_densityKnob", M::kDensity).body().withBox("_densityNumBox", 3),
      label("_cloudLengthMinLbl", "Min Length"),
      slider("_cloudLengthMinSlider", M::kMinLength, Control::Whole).body().withBox("_cloudLengthMinNumBox", 0),
      label("_cloudLengthMaxLbl", "Max Length"),
      slider("_cloudLengthMaxSlider", M::kMaxLength, Control::Whole).body().withBox("_cloudLengthMaxNumBox", 0),
      label("_timingLbl", "-- Timing --", Just::Centre),
      label("_noteLengthLbl", "Length", Just::Centre),
      knob("_noteLengthKnob", M::kNoteLength).body().withBox("_noteLengthNumBox", 2),
      label("_noteSpreadLbl", "Spread", Just::Centre),
      knob("_noteSpreadKnob", M::kTimeSpread).body().withBox("_noteSpreadNumBox", 2),
      label("_pitchLbl", "-- Pitch --", Just::Centre),
      label("_pitchSpreadLbl", "Spread", Just::Centre),
      knob("_pitchSpreadKnob", M::kPitchSpread).body().withBox("_pitchSpreadNumBox", 2),
      label("_pitchDefaultLbl", "Default Pitch:"),
      whole("_pitchDefaultNumBox", M::kPitchDefault, 0, 1000).body(),
      label("_pitchAttackLbl", "Attack", Just::Centre),
      knob("_pitchAttackKnob", M::kPitchAttack, 1, 100, Control::Whole).body().withBox("_pitchAttackNumBox", 0),
      label("_pitchDecayLbl", "Decay", Just::Centre),
      knob("_pitchDecayKnob", M::kPitchDecay, 1, 100, Control::Whole).body().withBox("_pitchDecayNumBox", 0),
      label("_velocityLbl", "-- Velocity --", Just::Centre),
      label("_velocitySpreadLbl", "Spread", Just::Centre),
      knob("_velocitySpreadKnob", M::kVelocitySpread).body().withBox("_velocitySpreadNumBox", 2),
      label("_velocityDefaultLbl", "Default Velocity:"),
      whole("_velocityDefaultNumBox", M::kVelocityDefault, 0, 1000).body(),
      label("_velocityAttackLbl", "Attack", Just::Centre),
      knob("_velocityAttackKnob", M::kVelocityAttack, 1, 100, Control::Whole)
          .body()
          .withBox("_velocityAttackNumBox", 0),
      label("_velocityDecayLbl", "Decay", Just::Centre),
      knob("_velocityDecayKnob", M::kVelocityDecay, 1, 100, Control::Whole).body().withBox("_velocityDecayNumBox", 0),
  };

  // "_cloudView" isn't in the table, so its colour is set by hand, after the base class has bound
  // the rest.
  void createBindings() override {
    ModuleEditor::createBindings();
    out<KVCloud>("_cloudView").setBackgroundColor(paletteColor("Gray2Clr"));
  }
};
