#pragma once
#include "model/runtime/base/array_list.h"
#include "model/runtime/base/namespaces.h"
#include "model/runtime/base/string.h"
#include "platform/hosted_units.h"

namespace quarlo_model {

// What names a plug-in of another maker, whatever its format here: three four-character codes.
struct ComponentId {
  uint32_t type = 0, subtype = 0, manufacturer = 0;
  uint32_t flags = 0, flagsMask = 0;  // not in files
  bool operator==(const ComponentId&) const = default;
};

// A plug-in that the system can host, as it was found; kept in the user's cache of plug-ins.
class AudioUnitMeta : public Class<AudioUnitMeta, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("aumt"), "AudioUnitMeta", "AuMeta"};
  enum Flag : uint32_t { kInstrument = 0x1, kEffect = 0x2, kMidiEffect = 0x4 };  // where the library shows it
  static AudioUnitMeta* newAuMeta(MemoryManager* mm) { return make(mm); }
  void fields(Fields&) override;
  Object* clone() override;                     // without the list of bus layouts
  int compareTo(const Object*) const override;  // by maker, then by name

  platform::UnitId unitId() const { return {component.type, component.subtype, component.manufacturer}; }
  bool isGenerator() const { return component.type == typeCode("augn"); }
  bool isEffect() const { return !isGenerator() && component.type != typeCode("aumu"); }

  // The module type in files: its three forms never change.
  String* getRefString() const { return String::newFromCString(mm(), getRefStringForCompDesc(component)); }
  static std::string getRefStringForCompDesc(const ComponentId&);
  static bool compDescHasOddChars(const ComponentId&);
  static std::string CompDescToString(const ComponentId&);  // each code backwards: "umua: sld:lppa"

  ComponentId component;
  Ref<String> name, pluginName, manufName;  // "Maker: Plug-in", and its parts
  uint32_t flags = 0;
  uint64_t version = 0;
  Ref<quarlo_base::ArrayList> ioConfigList;  // the bus layouts that the user chose for it
};

}  // namespace quarlo_model
