#pragma once
#include "model/runtime/base/event.h"

namespace quarlo_base {

// An object with an address. Its domain's directory finds it for every event sent there, and holds it until
// removeFromDomain().
class Entity : public Class<Entity, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("ent "), "Entity", "Ent"};
  void fields(Fields&) override;  // reading registers the entity, in the scope that the reader has set
  void setDomain(Domain*) override;
  void unsetDomain(Domain*) override;

  // Registers in the directory of the domain where the object lives: with the next free id, or with a given one.
  // Scope -1 is the directory's default scope. Factories call it.
  void init(int scope, unsigned type);
  void init(int scope, unsigned type, unsigned id);
  virtual void removeFromDomain();  // ends its subscriptions and its place in the directory

  entityId getEntityId() const { return entityId_; }
  void setEntityId(entityId e) { entityId_ = e; }  // doesn't touch the directory

  // The one entry for events. Treat the types you own, and pass all others to the base class.
  virtual void handleEvent(Event*);

  // Work that the dispatcher does on this entity while the engine holds its model still (see OfflineCommand).
  virtual bool prepForOfflineEvent(Event*) { return true; }        // the engine's thread; false refuses the work
  virtual bool handleOfflineEvent(Event*, Domain* offlineDomain);  // the dispatcher's thread: read, don't change

  // `index` counts the items of a property that has several; all others pay no heed to it.
  virtual void setProperty(unsigned propertyId, int index, Object* value, Object* arg) {}
  virtual Object* getProperty(unsigned propertyId, int index, Object* arg);  // null: there is no such property
  virtual void setIntProperty(unsigned propertyId, int value);
  void setFloatProperty(unsigned propertyId, float value);
  virtual int getIntProperty(unsigned propertyId) { return 0; }
  virtual void copyFrom(Object*) {}

 private:
  entityId entityId_;
};

// An entity id as an object.
class EntityRef : public Class<EntityRef, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("eref"), "EntityRef", "Ent"};
  static EntityRef* newEntityRef(MemoryManager* mm, entityId id) {
    EntityRef* ref = make(mm);
    ref->entityId_ = id;
    return ref;
  }
  void fields(Fields& f) override {
    f.segment();
    f.eid(entityId_);
    f.requiredSoFar();
  }
  Object* clone() override { return copy(); }
  bool equals(const Object* other) const override;
  uint32_t hash() const override { return hashOf(entityId_); }
  void print() const override;
  static uint32_t hashOf(entityId e) { return e.domain * 1000000u + e.scope * 100000u + e.type * 10000u + e.id; }

  entityId getEntityId() const { return entityId_; }
  void setEntityId(entityId id) { entityId_ = id; }

 private:
  entityId entityId_;
};

// The id in an EntityRef; none for anything else.
inline entityId entityIdOf(const Object* object) {
  const auto* ref = dynamic_cast<const EntityRef*>(object);
  return ref ? ref->getEntityId() : entityId();
}

}  // namespace quarlo_base
