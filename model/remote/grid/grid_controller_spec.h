#pragma once
#include "model/remote/controller_spec.h"
#include "model/remote/grid/grid_model.h"

namespace quarlo_model {

// The set-up of a controller with eight by eight coloured pads; as it is, that of the classic one. Its controls are
// fixed, and it runs on eight by eight whatever its file says.
class GridControllerSpec : public Class<GridControllerSpec, ControllerSpec> {
 public:
  static constexpr ClassInfo kClass{typeCode("grcs"), "GridControllerSpec", "KnobCtlrSpec"};
  static GridControllerSpec* newCtlrSpec(MemoryManager* mm) { return fresh(make(mm)); }
  void fields(Fields&) override;
  Object* clone() override { return copy(); }

  virtual const GridModel& model() const { return kClassicGrid; }
  RemoteDispatch* createRemoteDispatch(bool multipleManagers, const HashMap* inputs, const HashMap* outputs) override;
  RemoteManager* createRemoteManager(bool multipleManagers) override;
  ControllerIo io() const override;

  // The device is shared with another program, and taken over only on request.
  bool getAbletonCompatMode() const { return abletonCompatMode_ && model().isClassic; }
  void setAbletonCompatMode(bool shared) { abletonCompatMode_ = shared; }

 protected:
  static GridControllerSpec* fresh(GridControllerSpec* spec) {
    spec->gridType_ = 1;
    spec->abletonCompatMode_ = 0;
    return spec;
  }

  int32_t gridType_ = 0, numCols_ = 8, numRows_ = 8;  // these four as for a file that ends before them
  uint32_t abletonCompatMode_ = 1;
};

// The other makes differ by their row of the table, and in files by their type code.
template <class Self, const GridModel& kModel>
class GridModelSpec : public Class<Self, GridControllerSpec> {
 public:
  static GridControllerSpec* newCtlrSpec(MemoryManager* mm) { return GridControllerSpec::fresh(Self::make(mm)); }
  void fields(Fields& f) override {
    GridControllerSpec::fields(f);
    f.segment();
  }
  void wasRead() override {
    GridControllerSpec::wasRead();
    this->gridType_ = 0;
    this->numCols_ = this->numRows_ = 8;
    this->abletonCompatMode_ = 0;
  }
  Object* clone() override { return this->copy(); }
  const GridModel& model() const override { return kModel; }
};

class Lpad2ControllerSpec final : public GridModelSpec<Lpad2ControllerSpec, kLpad2Grid> {
 public:
  static constexpr ClassInfo kClass{typeCode("l2cs"), "Lpad2ControllerSpec", "KnobCtlrSpec"};
};

// The codes of the next two look swapped. Files have them so.
class LpadProControllerSpec final : public GridModelSpec<LpadProControllerSpec, kLpadProGrid> {
 public:
  static constexpr ClassInfo kClass{typeCode("lp3c"), "LpadProControllerSpec", "KnobCtlrSpec"};
};

class LpadPro3ControllerSpec final : public GridModelSpec<LpadPro3ControllerSpec, kLpadPro3Grid> {
 public:
  static constexpr ClassInfo kClass{typeCode("lpcs"), "LpadPro3ControllerSpec", "KnobCtlrSpec"};
};

class LpadMini3ControllerSpec final : public GridModelSpec<LpadMini3ControllerSpec, kLpadMini3Grid> {
 public:
  static constexpr ClassInfo kClass{typeCode("lm3c"), "LpadMini3ControllerSpec", "KnobCtlrSpec"};
};

class LpadXControllerSpec final : public GridModelSpec<LpadXControllerSpec, kLpadXGrid> {
 public:
  static constexpr ClassInfo kClass{typeCode("lpXs"), "LpadXControllerSpec", "KnobCtlrSpec"};
};

class PushControllerSpec final : public GridModelSpec<PushControllerSpec, kPushGrid> {
 public:
  static constexpr ClassInfo kClass{typeCode("pshc"), "PushControllerSpec", "KnobCtlrSpec"};
  RemoteDispatch* createRemoteDispatch(bool multipleManagers, const HashMap* inputs, const HashMap* outputs) override;
};

class OhmControllerSpec final : public GridModelSpec<OhmControllerSpec, kRgbGrid> {
 public:
  static constexpr ClassInfo kClass{typeCode("ogcs"), "OhmControllerSpec", "KnobCtlrSpec"};
  RemoteDispatch* createRemoteDispatch(bool multipleManagers, const HashMap* inputs, const HashMap* outputs) override;
};

}  // namespace quarlo_model
