#pragma once
#include "model/runtime/base/namespaces.h"
#include "model/runtime/base/object.h"

namespace quarlo_model {

// What a playing module needs, but must not make or destroy where it renders. It sends the empty object to the
// dispatcher with kPrepareForModule and gets it back ready; kFreeNGSampleBuffer takes it away in the end.
class Preparable : public Object {
 public:
  virtual void prepare() = 0;
};

}  // namespace quarlo_model
