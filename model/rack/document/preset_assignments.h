#pragma once
#include "model/rack/document/preset_detail.h"

namespace quarlo_model {

// What chooses the presets of a stack from outside. The details hold it; where two claim the same event or key, the
// later one has it. Null: none does.
PresetDetail* presetForMidiEvent(const ArrayList& details, const MidiEvent&);
PresetDetail* presetForKey(const ArrayList& details, int keyCode);

// The preset answers to the note or program change from now on. False for any other event: the preset has no
// assignment then.
bool learnMidiAssign(PresetDetail&, const MidiEvent&);

// Gives all presets of a stack numbers in a row.
struct PresetNumbering {
  uint32_t on = 0;
  uint32_t type = kPresetOnProgramChange;
  uint32_t base = 1;  // of the first preset
  uint32_t channel = 0;

  void apply(const ArrayList& details) const;
};

// The name for a copy of the preset: "Preset-3" from "Preset-1" where two names begin with "Preset", "Bass-2" from
// "Bass".
quarlo_base::PoolText autonumberPresetName(const ArrayList& details, std::string_view name);
quarlo_base::PoolText numberedName(std::string_view name, int number);  // "Bass-2"; for the render thread, as the last

}  // namespace quarlo_model
