#pragma once
#include <algorithm>
#include <span>
#include <string>
#include <string_view>

namespace quarlo_model {

// A text in which "%d" stands for a number.
inline std::string numbered(std::string_view format, int number) {
  std::string text(format);
  if (const size_t place = text.find("%d"); place != text.npos) text.replace(place, 2, std::to_string(number));
  return text;
}

// One control of a controller's set-up, or a run of equal ones. The event descriptions of a set-up are filed by key.
struct ControlRow {
  static constexpr int kPage = -1;  // as many as the device has on a page

  int first, last;                // keys
  std::string_view label;         // "%d" shows the control's number within its run, from 1, as in the address
  int midi = 0, osc = 0;          // how many, from the first on, a new set-up describes
  int cc = 0;                     // the first one's controller; 0: MIDI is to be learned
  std::string_view address = {};  // none: the user enters it

  std::string labelFor(int key) const { return numbered(label, key - first + 1); }
};

inline const ControlRow* rowFor(std::span<const ControlRow> rows, int key) {  // null: there is no such control
  const auto row = std::ranges::find_if(rows, [key](const ControlRow& r) { return key >= r.first && key <= r.last; });
  return row == rows.end() ? nullptr : &*row;
}

enum ControlType : int {
  kPlainControl = 0,
  kLitSwitch = 1,
  kAnyControl = 3
};  // a lit one is sent what turns its light

// How a set-up is connected to its device.
struct ControllerIo {
  enum Way : unsigned { kNone = 0, kMidi = 1, kOsc = 2 };
  enum Mode : unsigned { kOneConnection = 0, kEditConnection = 2, kKeyboardConnection = 3 };  // the last two: a second
  Mode mode = kOneConnection;
  Way nav = kNone, edit = kNone;
  bool output = true;    // without a device to answer to it doesn't run
  bool channel = false;  // listens to one MIDI channel, if one is chosen
  bool editable = true;  // the user assigns its controls
};

}  // namespace quarlo_model
