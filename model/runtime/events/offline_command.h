#pragma once
#include "model/runtime/base/array_list.h"
#include "model/runtime/base/entity.h"
#include "model/runtime/events/standard.h"

namespace quarlo_event {

using quarlo_base::ArrayList;
using quarlo_base::Entity;

enum OfflineCmdFlag : uint32_t {
  kOcfDone = 1,            // the dispatcher has run the handler
  kOcfReturnToSender = 2,  // when done, the engine sends the command back
  kOcfForwardToValue = 4,  // or, rather than that, to the entity that the value, an EntityRef, names
  kOcfUiUpdateMsgs = 16,   // the arg is a list of messages that the engine then sends to the user interface
  kOcfLockModel = 32,      // the engine holds its model from the moment it sends the command
};

// Work on the engine's model that must not run on the render thread. The engine holds the model still and handles no
// ordinary event while the command is out; the dispatcher runs the entity's handleOfflineEvent(), which only reads what
// renders; the command comes back by the backdoor, done.
class OfflineCommand : public Class<OfflineCommand, StandardCommand> {
 public:
  static constexpr ClassInfo kClass{typeCode("oflc"), "OfflineCommand", "PropCmd"};
  static OfflineCommand* newOfflineCmd(MemoryManager* mm, entityId source, entityId target, entityId engineEid,
                                       unsigned eventType, Object* arg, Object* value) {
    OfflineCommand* command = make(mm);
    command->address(source, target, eventType);
    command->engineEid_ = engineEid;
    command->arg_ = arg;
    command->value_ = value;
    return command;
  }
  // The dispatcher writes the messages that tell the windows about an entity, and its engine sends them.
  static OfflineCommand* newUiUpdateCmd(MemoryManager* mm, Entity* entity, entityId dispatcher, entityId engineEid,
                                        unsigned eventType, ArrayList* arguments, unsigned flags) {
    OfflineCommand* command = newOfflineCmd(mm, entity->getEntityId(), dispatcher, engineEid, eventType,
                                            ArrayList::newArray(mm, 64), arguments);
    command->entity_ = entity;
    command->flags_ = flags | kOcfUiUpdateMsgs;
    return command;
  }
  void fields(Fields& f) override {
    StandardCommand::fields(f);
    f.segment();
    f.u32(flags_);
    f.eid(engineEid_);
    f.ref(extraEvents_);
    f.requiredSoFar();
  }
  Object* clone() override {
    OfflineCommand* clone = copy();
    clone->refNum_ = 0;
    return clone;
  }

  unsigned getFlag(OfflineCmdFlag mask) const { return flags_ & mask; }
  void setFlag(OfflineCmdFlag mask, bool on) { flags_ = on ? flags_ | mask : flags_ & ~mask; }
  void setFlags(unsigned flags) { flags_ = flags; }
  bool getDone() const { return getFlag(kOcfDone); }
  void setDone(bool done) { setFlag(kOcfDone, done); }

  Entity* getEntity() const { return entity_; }
  void setEntity(Entity* entity) { entity_ = entity; }
  entityId getEngineEid() const { return engineEid_; }  // owns the model and gets the command back
  void setEngineEid(entityId id) { engineEid_ = id; }
  ArrayList* getExtraEvents() const { return extraEvents_; }
  void setExtraEvents(ArrayList* events) { extraEvents_ = events; }

 private:
  uint32_t flags_ = 0;
  entityId engineEid_;
  Entity* entity_ = nullptr;  // stays in the engine's domain, so it isn't held: valid while the model is held still
  Ref<ArrayList> extraEvents_;
};

}  // namespace quarlo_event
