#pragma once
#include "model/media/midi/note_ledger.h"
#include "model/modules/midi/midi_numbers.h"
#include "model/rack/module/module_type.h"
#include "model/runtime/events/midi_event.h"

namespace quarlo_module {

// A module in the way of MIDI. A type says what becomes of a note-on and of other events; that every note ends,
// whatever is set, bypassed, moved or deleted meanwhile, is seen to here.
class NoteInsert : public Declared<NoteInsert, StandardModule> {
 public:
  enum : unsigned { kMidiIn = 191, kMidiOut = 188 };
  static constexpr PortDecl kPorts[] = {{"MIDI In", kMidiPort, kInputPort, 0, kMidiIn},
                                        {"MIDI Out", kMidiPort, kOutputPort, 0, kMidiOut}};

  std::optional<InsertPorts> insertPorts() const override { return InsertPorts{kMidiIn, kMidiOut, kMidiPort}; }
  void preProdSetup(EngineContext*) override;
  void render(RenderContext*) override;

 protected:
  static constexpr ParamDecl kInRow = portParam(kMidiIn, "MIDI In Port", 0);
  static constexpr ParamDecl kOutRow = portParam(kMidiOut, "MIDI Out Port", 0);

  // What a note-on is answered with.
  struct Answer {
    void play(float note) { play(event.getChannel(), note, event.getVelocity()); }
    void play(unsigned channel, float note, float velocity);
    void onlyEnd(unsigned channel, float note) { entry.add({channel, note}); }  // its note-off passes all the same

    MidiEvent& event;
    NoteLedger::Entry& entry;
    MidiEvent*& slot;
  };
  virtual void beginPart() {}
  virtual bool isMuted() const { return false; }
  virtual void noteOn(const MidiEvent&, Answer&) = 0;
  // The channel that it leaves on; none: it is dropped. Also asked for the note-off of a note that began before.
  virtual std::optional<unsigned> channelFor(const MidiEvent& event) const { return event.getChannel(); }

 private:
  void handle(MidiEvent&, MidiEvent*& slot, bool bypass, bool mute);
  std::optional<unsigned>* wayOf(const MidiEvent&);  // null: it begins nothing that lasts
  MidiEvent* noteOffFor(NoteLedger::Note note) {
    return MidiEvent::newNoteOffEvent(mm(), note.channel, note.number, kReleaseVelocity);
  }

  NoteLedger ledger_;
  std::array<std::optional<unsigned>, midi::kChannels> pedalWays_, wheelWays_;  // by channel, until they are at rest
};

}  // namespace quarlo_module
