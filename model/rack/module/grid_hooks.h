#pragma once
#include "model/music/grid_pads.h"

namespace quarlo_base {
class String;
}
namespace quarlo_event {
class MidiEvent;
}

namespace quarlo_model {

class GridSurface;

// What a module type offers to controllers with coloured pads: pages of its own, shown while the module is edited
// there. All of it runs on the render thread, but for the four that answer colours: these are also called on the
// dispatcher's, while the model is held still, and only read.
class GridHooks {
 public:
  static constexpr unsigned kEditMenuPage = 13;  // for devices without scene buttons: a pad for each page
  struct TwoColors {                             // of the buttons that go back and on
    unsigned first = music::kPadOff, second = music::kPadOff;
  };

  virtual bool gr_SupportsGridRemote(GridSurface*) const { return false; }
  virtual void gr_RackNavTo(GridSurface*) {}  // the pads show this module now
  virtual void gr_RackNavAway(GridSurface*) {}

  // All is dark before.
  virtual void gr_UpdateFullGrid(GridSurface*, music::GridColors&) {}
  virtual void gr_GetSceneColors(GridSurface*, music::GridColumn&) {}
  virtual TwoColors gr_GetPartColors(GridSurface*) { return {}; }
  virtual TwoColors gr_GetSectionColors(GridSurface*) { return {}; }
  virtual int gr_currSection(GridSurface*) const { return -1; }
  virtual quarlo_base::String* gr_currRackEditPageDesc(GridSurface*) const { return nullptr; }

  // A page lights its pads itself. Each press is followed by its release, on the same page unless that press left it.
  // The velocity is negative where the device has none.
  virtual void gr_HandleGridButton(GridSurface*, music::GridPad, bool pressed, float velocity) {}
  virtual void gr_HandleGridKnob(GridSurface*, unsigned knob, unsigned value, bool relative) {}
  virtual void gr_HandleWrappedMidiEvent(quarlo_event::MidiEvent*) {}

  // True: all is drawn anew.
  virtual bool gr_HandleSceneButton(GridSurface*, unsigned row, bool pressed) { return false; }
  virtual bool gr_IncrementPart(GridSurface*) { return false; }
  virtual bool gr_DecrementPart(GridSurface*) { return false; }
  virtual bool gr_IncrementSection(GridSurface*) { return false; }
  virtual bool gr_DecrementSection(GridSurface*) { return false; }
  virtual bool gr_HasRackEditMenu(GridSurface*) const { return false; }
  virtual bool gr_SetEditPage(GridSurface*, unsigned page) { return false; }

  // A pad that is held turns a column into a fine adjustment.
  virtual bool gr_needsGridButtonTimer() const { return false; }
  virtual bool gr_CurrModeSupportsFineAdjust(GridSurface*) const { return false; }

 protected:
  ~GridHooks() = default;
};

}  // namespace quarlo_model
