#pragma once
#include "model/runtime/base/namespaces.h"
#include "model/runtime/base/string.h"

namespace quarlo_model {

enum PortFlag : uint32_t { kPortHidden = 0x1, kPortOffline = 0x4 };

// Describes one port of a module type. Its connections are the port-reference list parameter of its paramId.
class PortMeta : public Class<PortMeta, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("prtm"), "PortMeta", "PortMeta"};
  static PortMeta* newPortMeta(MemoryManager* mm) { return make(mm); }
  void fields(Fields&) override;
  Object* clone() override { return copy(); }

  String* getName() const { return name; }
  PortType getPortType() const { return PortType(portType); }
  PortMode getPortMode() const { return PortMode(portMode); }
  uint32_t getPortId() const { return portId; }
  uint32_t getParamId() const { return paramId; }
  uint32_t getNumChannels() const { return numChannels; }
  int getPatchbayLevel() const { return patchbayLevel; }

  Ref<String> name;
  uint32_t portType = kCvPort;
  uint32_t portSubType = kPlainSignal;  // narrows the search for automatic connections
  uint32_t portMode = kOutputPort;
  uint32_t portId = 0;   // among the module's ports of the same type and mode
  uint32_t paramId = 0;  // 0: no connections of its own
  uint32_t numChannels = 1;
  int32_t patchbayLevel = 0;  // 0: a module's port
  uint32_t flags = 0;
  float originX = -1, originY = -1;
};

}  // namespace quarlo_model
