#pragma once
#include "model/modules/sequencers/grid/grid_page.h"

namespace quarlo_module {

// The pages of a type of sequencer, and how the buttons round the pads lead from one to another. Where a controller is
// stands in its ModuleRemoteInfo. As it is: start, end and skips, the controls, and a menu of those.
class SequencerGrid {
 public:
  using TwoColors = GridHooks::TwoColors;

  virtual const GridPage& page(const Pads&, unsigned number) const;
  virtual bool choosesPages(unsigned paramId) const { return false; }  // page() asks for it
  virtual const char* title(unsigned page) const;                      // null: it has none
  virtual bool sceneButton(const Pads&, unsigned scene) const;         // true: it has chosen a page
  virtual void command(const Pads&, unsigned scene) const;             // with the action button held
  virtual void pageWasChosen(const Pads&) const {}
  virtual void focusChanged(const Pads&, bool focused) const {}

  // The two pairs of buttons. `by` is 1 or -1; the answer says whether anything has moved.
  virtual unsigned firstPart() const { return 0; }
  virtual bool movePart(ModuleRemoteInfo&, int by) const { return false; }
  virtual TwoColors partColors(const ModuleRemoteInfo&) const { return {}; }
  virtual unsigned section(const ModuleRemoteInfo& place) const { return place.currSection; }  // of columns
  virtual bool moveSection(ModuleRemoteInfo& place, int by) const {
    return move(place.currSection, by, 0, kLastSection);
  }
  virtual TwoColors sectionColors(const ModuleRemoteInfo&) const;

 protected:
  static constexpr unsigned kLastSection = 3;
  static bool move(unsigned& place, int by, unsigned first, unsigned last);
  static TwoColors colorsOfSection(unsigned section);
  static bool isLanePage(unsigned page) {
    return (page >= kGatePage && page <= kPitchGlidePage) || page == kProbabilityPage;
  }
};

// Direction, rate, and a row of commands; the lower half is for the types.
class SeqCtlPage : public GridPage {
 public:
  enum Commands : unsigned { kGenerates = 1, kInverts = 2 };  // beside those that all have
  constexpr explicit SeqCtlPage(unsigned commands) : commands_(commands) {}

  GridColors paint(const Pads&) const override;
  bool shows(unsigned paramId) const override { return isOneOf(paramId, {kSeqClockDivModeID, kSeqDirectionID}); }
  void press(const Pads&, GridPad) const override;
  void release(const Pads& pads, GridPad pad) const override { command(pads, pad, false); }

 private:
  void command(const Pads&, GridPad, bool pressed) const;
  unsigned commands_;
};

// A pad for each page, in the last columns.
class MenuPage final : public GridPage {
 public:
  struct Entry {
    GridPad pad;
    music::PadColor color;
    GridPageNum page;
    int turn = -1;  // from now on, the scene button of the row begins with this one of its pages; -1: as before
  };
  constexpr explicit MenuPage(std::span<const Entry> entries) : entries_(entries) {}

  GridColors paint(const Pads&) const override;
  void press(const Pads&, GridPad) const override;

 private:
  std::span<const Entry> entries_;
};

}  // namespace quarlo_module
