/*
 * Gives modules that make notes a common way out: send records each event in sounding_ before
 * adding it, and a move or deletion hands that record to the output port.
 */
#pragma once
#include "model/media/midi/note_tracker.h"
#include "model/modules/midi/midi_numbers.h"
#include "model/rack/module/module_type.h"

namespace quarlo_module {

// A module whose notes end when it is moved or deleted.
class NoteSource : public StandardModule {
 public:
  enum : unsigned { kMidiOut = 188 };
  void willBeMoved() override {
    leaveNotes();
    StandardModule::willBeMoved();
  }
  void willBeDeleted() override {
    leaveNotes();
    StandardModule::willBeDeleted();
  }

 protected:
  // Notes added by another route are missing from the record, so leaveNotes cannot pass them on.
  void send(MidiEvent*& slot, MidiEvent* event) {
    sounding_.track(event);
    addMidiEvent(slot, event);
  }
  NoteTracker sounding_;

 private:
  void leaveNotes() {
    if (Port* out = getPortByParamId(kMidiOut)) out->leaveNotes(sounding_);
  }
};

}  // namespace quarlo_module
