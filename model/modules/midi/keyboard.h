#pragma once
#include "model/media/midi/note_tracker.h"
#include "model/modules/midi/midi_numbers.h"
#include "model/rack/module/module_type.h"

namespace quarlo_module {

// Sounds the notes that stand in its slots. These are parameters, so a held chord is part of a preset. The panel, the
// MIDI input and a controller's pads fill them.
class Keyboard final : public ModuleType<Keyboard> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("keyb"), "Keyboard", "Keyboard"}, "Keyboard", "Qz05_Keyboard"};
  enum Param : unsigned {
    kMute = 33,
    kHold = 475,
    kPolyphonic = 490,
    kClear = 425,
    kSlotOffset = 476,  // semitones above the octave's first note
    kOctave = 37,
    kVelocity = 38,
    kChannel = 35,
    kMidiIn = 191,
    kMidiOut = 188,
    kSlotVelocity = 714,
  };
  static constexpr unsigned kSlots = 24, kSet = kPfAssignable | kPfNotify;
  static constexpr int kEmpty = -1;
  static constexpr float kUsualVelocity = 0.75f;
  static constexpr auto kParams =
      extend(StandardModule::kParams,
             {intParam(kMute, "Mute", kSet, 0, 1, 0), intParam(kHold, "Hold", kSet, 0, 1, 0),
              intParam(kPolyphonic, "Mode", kPfAssignable, 0, 1, 1), intParam(kClear, "Clear", kSet, 0, 1, 0),
              intParam(kSlotOffset, "Note Offsets", kPfNotify, kEmpty, 128, kEmpty, kSlots),
              intParam(kOctave, "Base Octave", kSet | kPfOneBased, 0, 7, 3).internal("Base Pitch Octave"),
              floatParam(kVelocity, "Vel Base", kPfAssignable, 0, 1, kUsualVelocity).internal("Velocity Base"),
              intParam(kChannel, "Midi Channel", kPfWillSet, 1, 16, 1), portParam(kMidiIn, "MIDI In Port", 0),
              portParam(kMidiOut, "MIDI Dest Port", 0),
              floatParam(kSlotVelocity, "Note Velocity", 0, 0, 1, kUsualVelocity, kSlots)});
  static constexpr PortDecl kPorts[] = {{"MIDI In", kMidiPort, kInputPort, 0, kMidiIn},
                                        {"MIDI Out", kMidiPort, kOutputPort, 0, kMidiOut}};

  void fields(Fields&) override;
  void initProductionData() override;
  void autoConnect() override { autoConnectPort(kMidiOut, kMidiPort, kPlainSignal, kInputPort); }
  void handleEvent(Event*) override;
  void paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) override;
  void presetWasSet(unsigned n) override;
  void render(RenderContext*) override;

  bool gr_SupportsGridRemote(GridSurface*) const override { return true; }
  void gr_RackNavTo(GridSurface*) override;
  void gr_UpdateFullGrid(GridSurface*, music::GridColors&) override;
  void gr_GetSceneColors(GridSurface*, music::GridColumn&) override;
  void gr_HandleGridButton(GridSurface*, music::GridPad, bool pressed, float velocity) override;
  void gr_HandleWrappedMidiEvent(MidiEvent*) override;  // notes fill slots, all else goes out, with the next pass

 private:
  static constexpr int kPanelKey = -1;  // in place of a note: the mouse or a letter has filled the slot

  int firstNote() const { return 12 * music::limitIntValue(intValue(kOctave), 0, 10); }
  std::optional<unsigned> slotWith(int offset) const;
  void emptySlot(unsigned slot);
  void clearAllOffsets();
  void emptyForgottenSlots();
  void handleMidiNoteOn(const MidiEvent&);
  void handleMidiNoteOff(const MidiEvent&);
  bool takeNote(const MidiEvent&);  // false: it is none
  void followSlots(MidiEvent*& out);
  void panic(MidiEvent*& out);

  std::optional<int> unheard_[kSlots];  // the offset that came into the slot since the last look at it
  std::optional<int> keyDown_[kSlots];  // the note that filled the slot, while it is down
  NoteTracker sounding_;                // with the velocity of each
  Ref<ArrayList> pending_;
  bool panicPending_ = false;
};

}  // namespace quarlo_module
