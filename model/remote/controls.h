#pragma once
#include <span>
#include <string>
#include <string_view>

namespace quarlo_model {

// One control of a controller's set-up, or a run of equal ones. The event descriptions of a set-up are filed by key.
struct ControlRow {
  int first, last;         // keys
  std::string_view label;  // "%d" shows the control's number within its run, from 1
  int midi = 0;            // how many, from the first on, begin with a MIDI description that is still to be learned
};

inline std::string labelFor(std::span<const ControlRow> rows, int key, std::string_view otherwise) {
  for (const ControlRow& row : rows) {
    if (key < row.first || key > row.last) continue;
    std::string label(row.label);
    if (const size_t number = label.find("%d"); number != label.npos)
      label.replace(number, 2, std::to_string(key - row.first + 1));
    return label;
  }
  return std::string(otherwise);
}

// How a set-up is connected to its device.
struct ControllerIo {
  enum Way : unsigned { kNone = 0, kMidi = 1, kOsc = 2 };
  unsigned mode = 0;  // 0: one connection; 2 and 3: a second one for editing
  Way nav = kNone, edit = kNone;
  bool output = true;    // without a device to answer to it doesn't run
  bool channel = false;  // listens to one MIDI channel, if one is chosen
  bool editable = true;  // the user assigns its controls
};

}  // namespace quarlo_model
