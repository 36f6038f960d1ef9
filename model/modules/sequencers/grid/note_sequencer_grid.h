#pragma once
#include "model/modules/sequencers/grid/sequencer_grid.h"

namespace quarlo_module {

// What all sequencers of notes add: a page for each lane, two or three to a scene button. The module's panel shows the
// lane that the pads show.
class NoteSequencerGrid : public SequencerGrid {
 public:
  const GridPage& page(const Pads&, unsigned number) const override;
  bool sceneButton(const Pads&, unsigned scene) const override;
  void command(const Pads&, unsigned scene) const override;
  void pageWasChosen(const Pads&) const override;

 protected:
  // The button goes round these; coming from elsewhere, it shows the one that it showed last.
  virtual std::span<const GridPageNum> pagesOfScene(unsigned scene) const;

  // For types whose play page records.
  static void armOnPlayPage(const Pads&);
  static void armWithFocus(const Pads&, bool focused);
};

}  // namespace quarlo_module
