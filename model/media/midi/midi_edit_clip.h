#pragma once
#include "model/media/midi/clip.h"

namespace quarlo_model {

// The notes of one step in the note grid editor.
class ClipStep : public Class<ClipStep, ArrayList> {
 public:
  static constexpr ClassInfo kClass{typeCode("clst"), "ClipStep", "ClipStep"};
  static ClipStep* newClipStep(MemoryManager* mm, double lengthInTicks) {
    ClipStep* step = make(mm);
    step->lengthInTicks_ = lengthInTicks;
    return step;
  }
  void fields(Fields& f) override {
    ArrayList::fields(f);
    f.segment();
    f.f64(lengthInTicks_, 0);
  }
  Object* clone() override { return copy(); }
  void print() const override;

  double getLengthInTicks() const { return lengthInTicks_; }
  void setLengthInTicks(double ticks) { lengthInTicks_ = ticks; }
  MidiEvent* noteWithPitch(int pitch) const;  // the first one; null: there is none
  void deleteNoteWithPitch(int pitch);

 private:
  double lengthInTicks_ = 840;
};

// What the note grid editor works on: a fixed number of steps.
class MidiEditClip : public Class<MidiEditClip, Clip> {
 public:
  static constexpr ClassInfo kClass{typeCode("mcl2"), "MidiEditClip", "MidiEditClip"};
  static MidiEditClip* newClip(MemoryManager*, unsigned numSteps, double stepLengthInTicks);
  void fields(Fields& f) override {
    Clip::fields(f);
    f.segment();
  }
  Object* clone() override { return copy(); }
  void print() const override;

  ClipStep* getClipStep(unsigned index) const { return data_->get<ClipStep>(index); }
  void addMidiEvent(MidiEvent*, unsigned step);  // a clone of it
  MidiEvent* noteWithPitch(unsigned step, int pitch) const;
  void deleteNoteAt(unsigned step, int pitch);
};

}  // namespace quarlo_model
