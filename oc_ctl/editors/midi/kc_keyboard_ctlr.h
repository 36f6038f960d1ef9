/*
 * Declares a keyboard panel that can be played by mouse or, once it has the focus, by typing. The
 * table ties the controls to the module's parameters, while the overridden methods deal with the
 * focus and the typed keys, for which the two fields at the end hold the state.
 */
#pragma once
#include <map>

#include "model/modules/midi/keyboard.h"
#include "oc_ctl/editors/facets.h"
#include "oc_ctl/editors/kc_module_ctlr.h"

// Keys for the mouse. With "K-Keys" the computer's letters play them too.
class KCKeyboardCtlr final : public ModuleEditor<KCKeyboardCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  using M = quarlo_module::Keyboard;
  static constexpr EditorDecl kDecl{"KCKeyboardCtlr", "KeyboardDetail", "Keyboard"};
  // "focusBtn" has an empty binding, as no parameter stands behind it: createBindings gives it a
  // tag, and the panel handles that tag itself.
  static constexpr Control kControls[] = {
      toggle("muteBtn", M::kMute, "Mute").body(),
      toggle("holdBtn", M::kHold, "Hold").body(),
      push("resetBtn", M::kClear, "Clear").body(),
      toggle("focusBtn", {})
          .body()
          .tip("Click to enter notes with your computer keyboard. Check K4 Prefs for Keyboard format."),
      label("octaveLbl", "Base Octave"),
      multi("baseOctaveMBtn", M::kOctave, "-2|-1|0|1|2|3|4|5").body(),
      label("velBaseLbl", "Velocity"),
      slider("velBaseSlider", M::kVelocity).body().withBox("velBaseNumBox", 2),
      label("modeLbl", "Mode"),
      menu("modeMenu", M::kPolyphonic, "KbMode").body(),
      label("midiChLbl", "MIDI Ch"),
      menu("midiChMenu", M::kChannel, "1to16").body(),
      keyboard<M::kSlotOffset, M::kPolyphonic, M::kHold, M::kOctave>("keyboard"),
  };

  void createBindings() override;
  void viewChangedIndexIntValueModFlags(int tag, int index, int value, unsigned modFlags) override;
  void setKeyboardFocus(bool) override;
  void handleKeyEvent(const ui::Event&, bool isDown) override;
  // Ends the notes of the keys still held, whose release may no longer be reported here.
  void keysWereLost() override;

 private:
  void keyPressed(char32_t key);
  void keyReleased(char32_t key);

  // From 0 to 4, the place of the last octave letter typed. On QWERTY z is 0 and c is 2, the value
  // at the start.
  int typedOctave_ = 2;
  std::map<char32_t, int> keysDown_;  // with the offset that each plays: the octave may change meanwhile
};
