#pragma once
#include <system_error>

#include "model/runtime/base/namespaces.h"
#include "model/runtime/base/string.h"

namespace quarlo_model {

struct ComponentId;

// A state of a hosted unit, by its name. The state itself, whose form only the unit knows, lies in a file of its own in
// the project's media folder.
class AuPresetMeta : public Class<AuPresetMeta, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("aupm"), "AuPresetMeta", "AuPresetMeta"};
  static AuPresetMeta* newAuPresetMeta(MemoryManager* mm, String* name, int number, String* loadPath) {
    AuPresetMeta* preset = make(mm);
    preset->presetName = name;
    preset->presetNum = number;
    preset->loadPath = loadPath;
    return preset;
  }
  void fields(Fields&) override;
  Object* clone() override { return copy(); }

  // From that folder; when it is gone, from where the user once loaded it, if that file is one of this unit.
  void readClassInfo(const std::string& folder, const ComponentId&);
  std::error_code writeClassInfo(const std::string& folder) const;  // unless it is there already

  Ref<String> presetName;
  Ref<String> loadPath;       // null: a preset of the unit's own
  Ref<String> mediaFileName;  // in the folder
  int32_t presetNum = 0;      // the unit's number; -1: from a file
  int32_t tag = 0;
  uint32_t flags = 0;
  Ref<String> sessionPath;
  Ref<String> classInfo;  // what the file holds; null: unknown

 private:
  std::string fileIn(const std::string& folder) const;  // "": it has none, or one elsewhere
};

}  // namespace quarlo_model
