#pragma once
#include "model/modules/sequencers/poly/note_set_sequencer.h"

namespace quarlo_module {

// A chord of any notes on each step.
class PolyNote final : public ModuleType<PolyNote, NoteSetSequencer> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("poly"), "PolyNote", "PolyNote"}, "PolyNote Sequencer", "Qz05_PolyNote"};

  const char* generatorModuleName() const override { return "PolyNote"; }

  // Other keys of the chord may still be down, so a step that was recorded stays tied.
  void realtimeRecNoteOff(RenderContext*, int step, unsigned) override {
    if (floatValue(kNsGateLenID, step) != 1) endGateNow(step);
  }
};

}  // namespace quarlo_module
