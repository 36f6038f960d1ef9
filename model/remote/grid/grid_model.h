#pragma once
#include <array>
#include <cstdint>
#include <span>

#include "model/music/grid_pads.h"
#include "platform/midi_bytes.h"

namespace quarlo_model {

// How one make of pad controller speaks MIDI.
struct GridModel {
  static constexpr unsigned kSceneColumn = music::kGridSize, kNumTopButtons = 8;
  static constexpr music::GridPad kNoPad{~0u, ~0u};
  enum Scenes { kNoScenes, kSceneNotes, kSceneNotesAndControllers };  // a ninth column, numbered like the pads

  int firstNote, perColumn, perRow;
  std::array<uint8_t, 8> palette;  // in the order of kColors
  Scenes scenes = kNoScenes;
  std::span<const uint8_t> topButtons = {};  // their controllers
  bool topLitByNotes = false;                // with the same numbers
  std::span<const uint8_t> setUp = {};       // puts it into the layout that is read here
  bool isClassic = false;                    // slow, but takes a whole picture two pads at a time; can be shared
  bool resetWithProject = false;             // by controller 0, when a project comes or goes
  bool hasVelocity = false, hasChannel = false, hasDisplay = false, hasWheelAndPressure = false;
  std::array<music::GridPad, midi::kNotes> padsByNote = {};  // filled by withPadsByNote()

  static constexpr unsigned kColors[] = {music::kPadOff,   music::kRedLow,    music::kRedFull,    music::kGreenLow,
                                         music::kAmberLow, music::kGreenFull, music::kYellowFull, music::kAmberFull};

  constexpr uint8_t noteFor(unsigned row, unsigned column) const {
    return uint8_t(firstNote + perColumn * int(column) + perRow * int(row));
  }
  constexpr uint8_t mapColor(unsigned color) const {  // one that it doesn't have is off
    for (size_t i = 0; i < palette.size(); ++i)
      if (kColors[i] == color) return palette[i];
    return palette[0];
  }
  constexpr GridModel withPadsByNote() const {
    GridModel model = *this;
    model.padsByNote.fill(kNoPad);
    for (unsigned row = 0; row < music::kGridSize; ++row)
      for (unsigned column = 0; column < music::kGridSize + (scenes != kNoScenes); ++column)
        model.padsByNote[noteFor(row, column)] = {row, column};
    return model;
  }
};

extern const GridModel kClassicGrid, kLpad2Grid, kLpadProGrid, kLpadPro3Grid, kLpadMini3Grid, kLpadXGrid, kPushGrid,
    kRgbGrid;

}  // namespace quarlo_model
