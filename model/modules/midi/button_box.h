/*
 * Declares a box of eight buttons that drive control outputs and MIDI from the same state. The
 * parameters hold what the user sets, one element for each button, while buttons_ holds what has
 * been sent so far. Keeping the two apart lets render find changes by comparison, wherever they
 * come from: a click, a preset or another button of a radio group. A button also remembers the
 * note it started, so that every later setting still allows it to be ended.
 */
#pragma once
#include "model/modules/midi/midi_numbers.h"
#include "model/rack/module/item_names.h"
#include "model/rack/module/module_type.h"

namespace quarlo_module {

// Eight buttons, each a control signal of 0 or 1 and a MIDI message when it changes. It has no bypass.
class ButtonBox final : public NamedItems<ModuleType<ButtonBox>, 8> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("bbox"), "ButtonBox", "ButtonBox"}, "Button Box", "Qz05_ButtonBox"};
  enum Param : unsigned {
    kState = 202,
    kChannel = 35,  // the first serves all
    kMode = 518,
    kMessage = 519,
    kNumber = 61,
    kMidiOut = 188,
    // The ids up to kCvOut + 7 belong to the outputs and must stay free of other parameters.
    kCvOut = 351,  // and the seven after it
  };
  // The two must stay consecutive and in this order, because their difference is the index in
  // strings_.
  enum Property : unsigned { kPropOnString = 1029, kPropOffString = 1030 };  // only stored
  // The numbers are stored in presets, and paramWasSet tests the radio groups as one range from
  // kRadioA to kRadioD. A new mode between them would be taken for a group.
  enum Mode : int { kToggle, kMomentary, kRadioA, kRadioB, kRadioC, kRadioD };
  // The range of kMessage begins at 1, so kSendsNothing lies outside what the parameter offers.
  enum MessageType : int { kSendsNothing, kSendsController, kSendsNote, kSendsProgram };
  // Must agree with the count given to NamedItems above.
  static constexpr unsigned kButtons = 8;
  static constexpr auto kParams = extend(
      StandardModule::kParams,
      {intParam(kState, "Curr Value", kPfAssignable | kPfNotify, 0, 1, 0, kButtons),
       portParam(kMidiOut, "MIDI Dest Port", 0), intParam(kChannel, "MIDI Channel", kPfAllPresets, 1, 16, 1, kButtons),
       intParam(kMode, "Button Mode", kPfAllPresets, 0, 5, 0, kButtons),
       intParam(kMessage, "MIDI Msg Type", kPfAllPresets, 1, 3, 1, kButtons),
       intParam(kNumber, "CC/Note/Prog Num", kPfAllPresets, 0, 127, 0, kButtons), portParam(kCvOut, "CV Out 1", 0),
       portParam(kCvOut + 1, "CV Out 2", 1), portParam(kCvOut + 2, "CV Out 3", 2), portParam(kCvOut + 3, "CV Out 4", 3),
       portParam(kCvOut + 4, "CV Out 5", 4), portParam(kCvOut + 5, "CV Out 6", 5), portParam(kCvOut + 6, "CV Out 7", 6),
       portParam(kCvOut + 7, "CV Out 8", 7)});
  static constexpr PortDecl kPorts[] = {
      {"MIDI Out", kMidiPort, kOutputPort, 0, kMidiOut}, {"CV Out 1", kCvPort, kOutputPort, 0, kCvOut},
      {"CV Out 2", kCvPort, kOutputPort, 1, kCvOut + 1}, {"CV Out 3", kCvPort, kOutputPort, 2, kCvOut + 2},
      {"CV Out 4", kCvPort, kOutputPort, 3, kCvOut + 3}, {"CV Out 5", kCvPort, kOutputPort, 4, kCvOut + 4},
      {"CV Out 6", kCvPort, kOutputPort, 5, kCvOut + 5}, {"CV Out 7", kCvPort, kOutputPort, 6, kCvOut + 6},
      {"CV Out 8", kCvPort, kOutputPort, 7, kCvOut + 7}};

  void fields(Fields&) override;
  void subObjects(Fields&) override;
  void copyFrom(Object* source) override;
  Object* getProperty(unsigned id, int index, Object* arg) override;
  void setProperty(unsigned id, int index, Object* value, Object* arg) override;
  void paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) override;
  void initProductionData() override;
  void presetWasSet(unsigned n) override;
  void render(RenderContext*) override;

 private:
  // Channel and number in the form that events take, already converted from the parameter, whose
  // channels run from 1 to 16. Comparing both members shows a change of either.
  struct Note {
    unsigned channel, number;
    bool operator==(const Note&) const = default;
  };
  // What has gone out for one button, as opposed to what its parameters now ask for.
  struct Button {
    bool on = false;
    // Empty when no note sounds, also for a button that is on but sends controllers or programs.
    std::optional<Note> note;  // that it holds
  };
  // Sets pressed momentary buttons to off. It changes parameters only; the messages follow in the
  // next render.
  void forgetPresses();
  // Must be called in every pass for each button, changed or not, so that a held note ends when
  // its settings change. Events are added to the list that out heads.
  void sendChange(unsigned button, bool on, MidiEvent*& out);

  Button buttons_[kButtons];
  Ref<ArrayList> strings_[2];  // on and off
};

}  // namespace quarlo_module
