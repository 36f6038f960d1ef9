/*
 * Stores the grid set-up in files, reports its MIDI needs and makes the dispatch and manager that
 * run it.
 */
#include "model/remote/grid/grid_controller_spec.h"

#include "model/remote/grid/grid_remote_dispatch.h"
#include "model/remote/grid/grid_remote_manager.h"

namespace quarlo_model {

void GridControllerSpec::fields(Fields& f) {
  ControllerSpec::fields(f);
  f.segment();
  // The order is that of the file, so a new field can only follow these.
  f.s32(gridType_);
  f.s32(numCols_);
  f.s32(numRows_);
  f.u32(abletonCompatMode_);
}

ControllerIo GridControllerSpec::io() const {
  // The channel comes from model(), so each make answers for itself.
  return {
      .nav = ControllerIo::kMidi, .edit = ControllerSpec::io().edit, .channel = model().hasChannel, .editable = false};
}

RemoteDispatch* GridControllerSpec::createRemoteDispatch(bool multipleManagers, const HashMap* inputs,
                                                         const HashMap* outputs) {
  return initialised(GridRemoteDispatch::make(mm()), this, multipleManagers, inputs, outputs);
}

RemoteManager* GridControllerSpec::createRemoteManager(bool multipleManagers) {
  return initialised(GridRemoteManager::make(mm()), this, multipleManagers);
}

}  // namespace quarlo_model
