/*
 * Ties a row of buttons to the settings of what each one sends. The base class binds the table;
 * after that updateParamId follows the parameters, so that a button's behaviour and the display of
 * its number box fit the mode and message chosen for it. The fonts are set once the table is
 * bound, on the same outlets.
 */
#pragma once
#include "model/modules/midi/button_box.h"
#include "oc_ctl/editors/kc_module_ctlr.h"
#include "views/fonts.h"
#include "views/kv_button.h"
#include "views/kv_number_box.h"

// Eight buttons, and below them what each does. A double-click on a button's title renames it.
class KCButtonBoxCtlr final : public ModuleEditor<KCButtonBoxCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  using M = quarlo_module::ButtonBox;
  static constexpr EditorDecl kDecl{"KCButtonBoxCtlr", "ButtonBoxDetail", "ButtonBox", {31 / 36.f, 0.2f, 0.4f}};
  // The titles are bound to a property, the item's name, and not to a parameter; editable lets the
  // user rename them. Their outlets are called "_fader#Label".
  static constexpr Control kControls[] = {
      label("_midiChLabel", "MIDI Ch", Just::Centre),
      value("_fader#Label", property(quarlo_event::kPropItemName), "B#").editable().times(M::kButtons),
      label("_btnModeLabel", "Btn Mode"),
      label("_midiTypeLabel", "MIDI Msg Type"),
      label("_midiNumLabel", "CC/NN/Prg Num"),
      menu("_btnMode#Menu", M::kMode, "BtnBoxBtnMode").body().times(M::kButtons),
      menu("_midiType#Menu", M::kMessage, "BtnBoxMidiType").body().times(M::kButtons),
      whole("_midiNum#NumBox", M::kNumber).body().times(M::kButtons),
      toggle("_button#Btn", M::kState, "#").accent().times(M::kButtons),
      menu("_midiChMenu", M::kChannel, "1to16").body(),
  };
  static constexpr Frame kFrames[] = {{"_lhsBlock", BothEnds}, {"_rhsBlock", BothEnds}};

  void createBindings() override {
    ModuleEditor::createBindings();
    for (const char* outlet : {"_btnModeLabel", "_midiTypeLabel", "_midiNumLabel"})
      out<KVView>(outlet).setFontAttrs(namedFont("NarrowFont1"));
    for (unsigned n = 1; n <= M::kButtons; ++n)
      out<KVView>("_btnMode" + std::to_string(n) + "Menu").setFontAttrs(namedFont("NarrowFont2"));
  }
  // The base class shows the value first; what follows only adapts other controls of the same
  // button.
  void updateParamId(int id, int index, ParamValue value, int ignoreTag) override {
    ModuleEditor::updateParamId(id, index, value, ignoreTag);
    // As unsigned, an index of -1 becomes a huge number, so this one test turns away negative
    // indexes as well as those past the last button. Index 0 belongs to "_button1Btn".
    if (unsigned(index) >= M::kButtons) return;
    const std::string number = std::to_string(index + 1);
    const int choice = value.asInt();
    if (id == M::kMode)
      out<KVButton>("_button" + number + "Btn")
          .setMode(choice == M::kMomentary ? KVButton::Momentary : KVButton::Toggle);
    // Only these two messages settle how the number reads: as a note's name or as a plain number.
    // Another message leaves the display as it was.
    if (id == M::kMessage && (choice == M::kSendsController || choice == M::kSendsNote))
      out<KVNumberBox>("_midiNum" + number + "NumBox")
          .setDisplayMode(choice == M::kSendsNote ? KVNumberBox::NoteName : KVNumberBox::Number);
  }
};
