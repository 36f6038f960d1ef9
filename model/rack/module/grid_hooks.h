#pragma once
#include "model/music/grid_columns.h"

namespace quarlo_base {
class String;
}
namespace quarlo_event {
class MidiEvent;
}

namespace quarlo_model {

class GridSurface;

// What a module type offers to controllers with coloured pads: a page of its own, shown while the module is edited
// there. Rows count from the top. Colours are codes of the classic palette, 12 = off; the controller translates them.
// All of it runs on the render thread, but for gr_UpdateFullGrid() and the two below it: these may also be called on
// the dispatcher's, while the model is held still.
class GridHooks {
 public:
  static constexpr unsigned kOff = music::kGridUnlit;
  struct TwoColors {  // of the buttons that go back and on
    unsigned first = kOff, second = kOff;
    bool changed = false;  // the page is drawn anew
  };
  struct PadAnswer {
    enum Action : unsigned { kPadOnly = 0, kOnlyRowOfColumn = 1, kColumnFromRowDown = 2 };
    bool handled = false;  // then the pad is lit as follows
    unsigned color = kOff;
    Action action = kPadOnly;
  };

  virtual bool gr_SupportsGridRemote(GridSurface*) const { return false; }
  virtual void gr_RackNavTo(GridSurface*) {}  // the pads show this module now
  virtual void gr_RackNavAway(GridSurface*) {}

  // All pads, row by row.
  virtual void gr_UpdateFullGrid(GridSurface*, unsigned* colors, unsigned columns, unsigned rows) {}
  virtual void gr_UpdateFullGrid_EditMenu(GridSurface*, unsigned* colors, unsigned columns, unsigned rows) {}
  virtual void gr_GetSceneColors(GridSurface*, unsigned* colors, unsigned count) {
    music::colColorsForEmptyCol(colors, count);
  }
  virtual TwoColors gr_GetPartColors(GridSurface*) { return {}; }
  virtual TwoColors gr_GetSectionColors(GridSurface*) { return {}; }
  virtual TwoColors gr_IncrementPart(GridSurface*) { return {}; }
  virtual TwoColors gr_DecrementPart(GridSurface*) { return {}; }
  virtual TwoColors gr_IncrementSection(GridSurface*) { return {}; }
  virtual TwoColors gr_DecrementSection(GridSurface*) { return {}; }
  virtual int gr_currSection(GridSurface*) const { return -1; }
  virtual quarlo_base::String* gr_currRackEditPageDesc(GridSurface*) const { return nullptr; }

  virtual PadAnswer gr_HandleGridButton(GridSurface*, unsigned row, unsigned column, bool pressed,
                                        float velocity) {
    return {};
  }
  virtual PadAnswer gr_HandleSceneButton(GridSurface*, unsigned row, bool pressed) { return {}; }
  virtual void gr_HandleGridKnob(GridSurface*, unsigned knob, unsigned value, bool relative) {}
  virtual void gr_HandleWrappedMidiEvent(quarlo_event::MidiEvent*) {}

  // Several pages, chosen by a menu on the pads.
  virtual bool gr_HasRackEditMenu(GridSurface*) const { return false; }
  virtual bool gr_SetEditPage(GridSurface*, unsigned page) { return false; }
  virtual PadAnswer gr_HandleEditMenuButton(GridSurface*, unsigned row, unsigned column, bool pressed) {
    return {};
  }

  // A pad that is held turns a column into a fine adjustment.
  virtual bool gr_needsGridButtonTimer() const { return false; }
  virtual bool gr_CurrModeSupportsFineAdjust(GridSurface*) const { return false; }

 protected:
  ~GridHooks() = default;
};

}  // namespace quarlo_model
