#pragma once
#include "model/modules/sequencers/grid/note_sequencer_grid.h"

namespace quarlo_module {

// A keyboard of four octaves round the base note. Between its keys lie erasers: while one is held, the steps that pass
// fall silent.
class KeyboardPage : public PlayedPage {
 public:
  GridColors paint(const Pads&) const override { return music::keyboardColors(); }
  void press(const Pads&, GridPad) const override;
  void release(const Pads&, GridPad) const override;
  void stepBegins(const Pads&, int step) const override;
  void showStep(const Pads&, int previous, int step) const override;

 protected:
  virtual int gr_adjustNoteNumForRtRec(int note) const { return note; }
  virtual PadSet keysOf(const Pads&, int step) const;
  virtual void erase(const Pads&, int step) const;
  static PadSet padOf(int key);  // empty beyond the keyboard
};

// The mono-note sequencer's pages. Its kin replace some of them.
class MonoNoteGrid : public NoteSequencerGrid {
 public:
  const GridPage& page(const Pads&, unsigned number) const override;
  void pageWasChosen(const Pads&) const override;
  void focusChanged(const Pads& pads, bool focused) const override { armWithFocus(pads, focused); }
  unsigned firstPart() const override { return DegreePage::kMiddlePart; }
  bool movePart(ModuleRemoteInfo& place, int by) const override {  // the button that points down goes down
    return move(place.currPart, -by, 1, DegreePage::kLastPart);
  }
  TwoColors partColors(const ModuleRemoteInfo&) const override;

 protected:
  std::span<const GridPageNum> pagesOfScene(unsigned scene) const override;
  virtual const GridPage& editPage() const;
  virtual const GridPage& playPage() const;
  virtual bool inverts() const { return true; }
};

}  // namespace quarlo_module
