#pragma once
#include <array>
#include <bitset>

#include "model/runtime/events/midi_event.h"
#include "platform/midi_bytes.h"
#include "platform/units/unit.h"

namespace quarlo_module {

// Turns MIDI events into a unit's bytes, and remembers what the unit holds, so that all of it can be ended.
class UnitMidiSender {
 public:
  void send(platform::Unit&, const quarlo_event::MidiEvent&, unsigned frame);
  void endNotes(platform::Unit&);  // and lifts the sustain pedals
  void panic(platform::Unit&);     // the same, then "all notes off"
  void moveTo(platform::Unit&);    // a new one in its place: no notes, and the controllers as they were
  // Who bends the pitch goes on while the unit is off. When it is back it hears where the wheels are.
  void miss(const quarlo_event::MidiEvent&);
  void catchUp(platform::Unit&);
  unsigned numHeldNotes() const;

 private:
  void sendString(platform::Unit&, const quarlo_event::MidiEvent&, unsigned frame);
  void sendBytes(platform::Unit&, unsigned frame, unsigned status, int data1, int data2);

  std::array<std::array<uint8_t, midi::kNotes>, midi::kChannels> held_{};  // how often each was struck
  std::bitset<midi::kChannels> played_, sustained_, missed_;
  static constexpr unsigned kControllers = midi::kAllSoundOff;                    // behind them come orders
  std::array<std::array<uint8_t, kControllers>, midi::kChannels> controllers_{};  // the value and 1; 0: never moved
  std::array<uint16_t, midi::kChannels> wheels_{};                                // the same
};

}  // namespace quarlo_module
