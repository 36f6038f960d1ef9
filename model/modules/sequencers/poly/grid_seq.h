#pragma once
#include "model/modules/sequencers/poly/note_set_sequencer.h"

namespace quarlo_module {

// The same steps as the poly-note sequencer's, drawn as a piano roll.
class GridSeq final : public ModuleType<GridSeq, NoteSetSequencer> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("grsq"), "GridSeq", "GridSeq"}, "GridSeq Sequencer", "Qz05_GridSeq"};

  const char* generatorModuleName() const override { return "GridSeq"; }  // the library has none for it
};

}  // namespace quarlo_module
