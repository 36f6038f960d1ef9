#pragma once
#include <memory>

#include "model/rack/device/audio_unit_meta.h"

namespace platform {
class Unit;
}

// What events and properties carry of hosted units. None of it goes into files.
namespace quarlo_model {

// A unit that is open. The reference neither opens it nor keeps it so.
class AudioUnitRef : public Class<AudioUnitRef, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("aurf"), "AudioUnitRef", "AudioUnitRef"};
  static AudioUnitRef* newRef(MemoryManager* mm, const std::shared_ptr<platform::Unit>& unit) {
    AudioUnitRef* ref = make(mm);
    ref->setAu(unit);
    return ref;
  }
  Object* clone() override { return copy(); }

  std::shared_ptr<platform::Unit> getAu() const { return unit_.lock(); }  // null: it was closed meanwhile
  void setAu(const std::shared_ptr<platform::Unit>& unit) { unit_ = unit; }

 private:
  std::weak_ptr<platform::Unit> unit_;
};

// What names a unit.
class ComponentDesc : public Class<ComponentDesc, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("CmDs"), "ComponentDesc", "ComponentDesc"};
  static ComponentDesc* newDesc(MemoryManager* mm, const ComponentId& id) {
    ComponentDesc* desc = make(mm);
    desc->component = id;
    return desc;
  }
  static String* CompDescToString(MemoryManager* mm, const ComponentId& id) {
    return String::newFromCString(mm, AudioUnitMeta::CompDescToString(id));
  }
  Object* clone() override { return copy(); }

  ComponentId component;
};

// Says that there is a connection, and nothing more.
class Connection : public Class<Connection, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("Conn"), "Connection", "Connection"};
  static Connection* newConnection(MemoryManager* mm) { return make(mm); }
};

}  // namespace quarlo_model
