#pragma once
#include "model/rack/module/param_meta.h"
#include "model/runtime/base/entity.h"

namespace quarlo_model {

class GridSurface;

// A controller as stacks and modules see it: what kind it is, and how to draw on it. RemoteManager is the rest of it.
class RemoteSurface : public quarlo_base::Entity {
 public:
  virtual String* getName() const = 0;
  bool getActive() const { return active_; }  // for families with several managers on one device
  void setActive(bool active) { active_ = active; }

  // Which modules ask, to choose how they show themselves.
  virtual bool isKfbCtlr() const { return false; }   // knobs, faders and buttons
  virtual bool isGridCtlr() const { return false; }  // coloured pads
  virtual GridSurface* asGrid() { return nullptr; }  // of those
  virtual bool isFootCtlr() const { return false; }
  virtual unsigned getPageSize() const { return 8; }  // knobs on a page
  virtual unsigned getPageType() const { return 0; }
  virtual bool editIsInProgress() const { return false; }
  virtual void updateKnob(unsigned knob, float position, ParamValue value, ParamType type) {}
  virtual void updateAllDisplays() {}
  virtual void updateHud() {}

 private:
  bool active_ = false;
};

}  // namespace quarlo_model
