#pragma once
#include <optional>

#include "model/music/grid_pads.h"

namespace quarlo_model {

class ModuleRemoteInfo;

enum class GridMode : unsigned { kPresets, kRackNav, kRackEdit, kMixer };

// A controller with coloured pads, as the module sees it whose pages it shows. GridRemoteManager is the rest of it.
// While a page is drawn on the dispatcher's thread, only place() and fineAdjust() may be asked.
class GridSurface {
 public:
  static constexpr unsigned kActionButton = 6;  // a top button: while it is held, the scene buttons are commands

  // A pad that is held long enough has its value shown finer in another column.
  struct FineAdjust {
    music::GridPad source;
    unsigned column;
  };

  virtual GridMode getMode() const = 0;
  virtual ModuleRemoteInfo& place() const = 0;                             // where it is in the module in focus
  virtual std::optional<music::GridPad> getHeldButtonIndexes() const = 0;  // pressed last; none after any release
  virtual bool getTopButtonState(unsigned button) const = 0;
  virtual std::optional<FineAdjust> fineAdjust() const = 0;
  virtual bool needToThrottle() const = 0;  // the device is slow: lights that only follow the play can wait

  // What lies outside the grid is dropped.
  virtual void updateGridBtn(unsigned row, unsigned column, unsigned color) = 0;
  virtual void updateGridCol(unsigned column, const music::GridColumn&) = 0;
  virtual void updateFullGridForRackEditMode() = 0;  // after this pass
  virtual void setNeedFullRackEditModeUpdate() = 0;  // soon, and not while a pad is held
  virtual void setWantsMidi(unsigned eventType, bool wants) = 0;

  void updateChangedPads(const music::GridColors& before, const music::GridColors& after) {
    for (unsigned i = 0; i < music::kGridPads; ++i)
      if (after[i] != before[i]) updateGridBtn(music::GridPad::at(i).row, music::GridPad::at(i).column, after[i]);
  }

 protected:
  ~GridSurface() = default;
};

}  // namespace quarlo_model
