#pragma once
#include "model/runtime/base/class.h"
#include "model/runtime/base/namespaces.h"

namespace quarlo_model {

// Where a controller is in a stack.
class GroupRemoteInfo : public Class<GroupRemoteInfo, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("grin"), "GroupRemoteInfo", "GroupRemoteInfo"};
  entityId remoteManagerEid;
  unsigned pageSize = 0, pageType = 0, knobMode = 0;  // of the controller
  unsigned currModuleIndex = 0;
  bool active = false;  // the controller has the stack in focus
};

}  // namespace quarlo_model
