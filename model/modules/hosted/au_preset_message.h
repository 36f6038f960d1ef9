#pragma once
#include <memory>

#include "model/rack/device/au_preset_meta.h"
#include "model/runtime/events/standard.h"

namespace platform {
class Unit;
}

namespace quarlo_event {

// What a hosted module asks of the dispatcher. The answer is the same message as the type that follows; those about
// the window and the export have none.
enum UnitEvent : unsigned {
  kSetAuUserPresetFromFilePath = 1023,  // the preset's load path
  kSetAuUserPresetFromFilePathDone,
  kSaveAuPresetToMediaFolder = 1025,  // fetches the unit's state, for the tag of the preset
  kSaveAuPresetToMediaFolderDone,
  kSetAuUserPresetFromClassInfo = 1027,
  kSetAuUserPresetFromClassInfoDone,
  kExportAuUserPreset = 1029,  // to the preset's load path
  kShowAuEditWindow = 9001,    // the argument is its title
  kCloseAuEditWindow = 9023,
  kSetAuFactoryPreset = 9030,
  kSetAuFactoryPresetDone,
  kReopenAu = 9032,  // the answer has a second unit at that rate: with the preset's state, else with that of the first
  kReopenAuDone,
  kFetchAuOwnPreset = 9034,  // the state and the name that the unit has now, for the tag of the preset
  kFetchAuOwnPresetDone,
};

class AuPresetMessage : public Class<AuPresetMessage, Message> {
 public:
  static constexpr ClassInfo kClass{typeCode("aprm"), "AuPresetMessage", "AuPresetMsg"};
  static AuPresetMessage* newAuPresetMsg(MemoryManager* mm, unsigned eventType, entityId source, entityId target) {
    AuPresetMessage* message = make(mm);
    message->address(source, target, eventType);
    return message;
  }
  void fields(Fields& f) override {
    Message::fields(f);
    if (f.streaming()) error("AuPresetMessage, streaming not supported for this object!\n");
    f.own(preset);
    f.own(arg);
  }
  Object* clone() override { return copy(); }

  Ref<quarlo_model::AuPresetMeta> preset;
  Ref<Object> arg;
  std::shared_ptr<platform::Unit> unit;  // never its last reference: the helper keeps that
  platform::UnitTerms terms;
  bool succeeded = false;
};

}  // namespace quarlo_event
