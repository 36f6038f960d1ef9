/*
 * Plays the panel's keyboard from typed letters while it has the keyboard focus. handleKeyEvent
 * sends each key in lower case to keyPressed or keyReleased, which share keysDown_: it holds the
 * offset that a key began with, so that its release ends the same note. When the focus goes, the
 * notes still held are ended.
 */
#include "oc_ctl/editors/midi/kc_keyboard_ctlr.h"

#include "oc_ctl/base/kc_main_ctlr.h"
#include "views/kv_button.h"

namespace {

constexpr int kFocusTag = -100;

// A letter's place in its string is its meaning: semitones for notes, the octave for the others.
// In QWERTY a is 0, w is 1 and k is 12, an octave above a.
struct LetterLayout {
  std::u32string_view notes, octaves;
};
// By the preference "KeyboardLayout": QWERTY, AZERTY, QWERTZ.
constexpr LetterLayout kLetterLayouts[] = {
    {U"awsedftgyhujkol", U"zxcvb"}, {U"qzsedftgyhujkol", U"wxcvb"}, {U"awsedftgzhujkol", U"yxcvb"}};

// Shift may be pressed or let go while a key is down.
char32_t lowerCase(char32_t key) { return key >= 'A' && key <= 'Z' ? key - 'A' + 'a' : key; }

}  // namespace

void KCKeyboardCtlr::createBindings() {
  ModuleEditor::createBindings();
  auto& focus = out<KVButton>("focusBtn");
  focus.setTag(kFocusTag);
  focus.setLabel("K-Keys");
}

void KCKeyboardCtlr::viewChangedIndexIntValueModFlags(int tag, int index, int value, unsigned modFlags) {
  if (tag != kFocusTag) return ModuleEditor::viewChangedIndexIntValueModFlags(tag, index, value, modFlags);
  if (value == 1) return controllerWantsKeyboardFocus(*this);
  keysWereLost();
  controllerReleaseKeyboardFocus();
}

void KCKeyboardCtlr::setKeyboardFocus(bool has) {
  out<KVButton>("focusBtn").setIntValue(has);
  if (!has) keysWereLost();
}

// keyReleased takes the key out of the map, so the loop starts at the front each time and ends
// once the map is empty.
void KCKeyboardCtlr::keysWereLost() {
  while (!keysDown_.empty()) keyReleased(keysDown_.begin()->first);
}

void KCKeyboardCtlr::handleKeyEvent(const ui::Event& event, bool isDown) {
  // A key held down repeats, and would otherwise be taken for new presses.
  if (event.repeat) return;
  for (const char32_t key : event.keys) isDown ? keyPressed(lowerCase(key)) : keyReleased(lowerCase(key));
}

void KCKeyboardCtlr::keyPressed(char32_t key) {
  const double choice = mainCtlr()->settings().number("KeyboardLayout").value_or(0);
  // A choice that is missing, negative or too large falls back to the first layout. The range is
  // tested before the cast.
  const LetterLayout& layout = kLetterLayouts[choice >= 0 && choice < std::size(kLetterLayouts) ? size_t(choice) : 0];
  if (const size_t octave = layout.octaves.find(key); octave != layout.octaves.npos) {
    typedOctave_ = int(octave);
  } else if (const size_t note = layout.notes.find(key); note != layout.notes.npos) {
    // In octave 2 the letter s, at place 2, gives 2 * 12 + 2 = 26.
    const int offset = typedOctave_ * 12 + int(note);
    if (keysDown_.emplace(key, offset).second) out<KVKeyboard>("keyboard").addKeyOffset(offset);
  } else if (key >= '0' && key <= '9') {
    // The digit 5 gives 0.5, and 0 stands for full velocity.
    const float velocity = key == '0' ? 1 : float(key - '0') / 10;
    auto& slider = out<KVView>("velBaseSlider");
    slider.setFloatValue(velocity);
    // Reported as if the slider had been moved by hand.
    viewChangedFloatValue(slider.tag(), velocity);
  }
}

void KCKeyboardCtlr::keyReleased(char32_t key) {
  // A key that started no note isn't in the map, and nothing happens.
  if (const auto down = keysDown_.extract(key)) out<KVKeyboard>("keyboard").clearKeyOffset(down.mapped());
}
