#pragma once
#include <optional>

#include "model/media/midi/chord_tracker.h"
#include "model/runtime/primitive/param_value_array.h"

namespace quarlo_model {

// Condenses the MIDI that passes a port into what an activity meter shows.
class MidiTracker {
 public:
  void track(const MidiEvent*);
  bool getChanged() const { return changed_; }
  void setChanged(bool changed) { changed_ = changed; }

  // Reading the meter, in either form, begins a new interval: only held notes carry over.
  void addMidiMeteringInfoToList(ParamValueArray*,
                                 int tag);  // records of five values: tag, type, number, value, channel
  uint32_t getActivityAsInt();  // from the lowest byte: velocity, bend or pressure, controller, program change
  void reset() { noteModifier_ = control_ = {}; }

  // Of their kinds, since the meter was read.
  struct Last {
    unsigned type;
    int number;
    float value;
    unsigned channel;
  };
  const std::optional<Last>& getLastNoteModEvent() const { return noteModifier_; }
  const std::optional<Last>& getLastCtlEvent() const { return control_; }
  const std::optional<Last>& getLastProgEvent() const { return program_; }

 private:
  void readEnds() {
    noteModifier_ = control_ = program_ = {};
    changed_ = false;
  }

  bool changed_ = false;
  ChordTracker held_;
  std::optional<Last> noteModifier_, control_, program_;
};

}  // namespace quarlo_model
