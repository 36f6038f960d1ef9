#pragma once
#include "model/remote/controller_spec.h"

namespace quarlo_model {

// Programs that send OSC to a port of the set-up. Addresses of the system's own form move parameters and select presets
// (see OscEvent), all others can be learned by parameters, and heard by modules.
class OscCtlrSpec : public Class<OscCtlrSpec, ControllerSpec> {
 public:
  static constexpr ClassInfo kClass{typeCode("oscs"), "OscCtlrSpec", "TransCtlrSpec"};
  static OscCtlrSpec* newCtlrSpec(MemoryManager* mm) { return make(mm); }
  void fields(Fields& f) override {
    ControllerSpec::fields(f);
    f.segment();
  }
  Object* clone() override { return copy(); }

  RemoteDispatch* createRemoteDispatch(bool multipleManagers, const HashMap* inputs, const HashMap* outputs) override;
  RemoteManager* createRemoteManager(bool multipleManagers) override;
  ControllerIo io() const override { return {.nav = ControllerIo::kOsc, .output = false, .editable = false}; }
};

}  // namespace quarlo_model
