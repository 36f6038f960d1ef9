#pragma once
#include <memory>
#include <system_error>

#include "model/runtime/base/namespaces.h"
#include "model/runtime/base/string.h"
#include "platform/hosted_units.h"

namespace quarlo_model {

// A state of a hosted unit, by its name. The state itself, whose form only the unit knows, lies in a file of its own in
// the project's media folder.
class AuPresetMeta : public Class<AuPresetMeta, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("aupm"), "AuPresetMeta", "AuPresetMeta"};
  static constexpr int kFromFile = -1;  // in the place of a number
  static AuPresetMeta* newAuPresetMeta(MemoryManager* mm, String* name, int number, String* loadPath) {
    AuPresetMeta* preset = make(mm);
    preset->presetName = name;
    preset->presetNum = number;
    preset->loadPath = loadPath;
    return preset;
  }
  void fields(Fields&) override;
  Object* clone() override { return copy(); }

  // The state, as its file holds it; null: unknown. It may be a megabyte, so clones share it, and it never ends where
  // its last holder does, but at a later call of one of the last two: those are not for the render thread.
  const std::string* getClassInfo() const { return classInfo_.get(); }
  void shareClassInfoOf(const AuPresetMeta& other) { classInfo_ = other.classInfo_; }
  void setClassInfo(std::string);
  static void freeUnusedClassInfos();

  bool readClassInfoFromLoadPath(const platform::UnitId&);  // and its name; false: no file of this unit is there
  // From the first folder that has it, else from where the user once loaded it, if that file is one of this unit.
  void readClassInfo(const std::vector<std::string>& folders, const platform::UnitId&);
  std::error_code writeClassInfo(const std::string& folder) const;  // unless it is there already

  Ref<String> presetName;
  Ref<String> loadPath;       // null: a preset of the unit's own
  Ref<String> mediaFileName;  // in the folder
  int32_t presetNum = 0;      // the unit's number
  int32_t tag = 0;
  uint32_t flags = 0;
  Ref<String> sessionPath;

 private:
  std::string fileIn(const std::string& folder) const;  // "": it has none, or one elsewhere

  std::shared_ptr<const std::string> classInfo_;
};

}  // namespace quarlo_model
