/*
 * Ties an entity to its domain's directory and gives it default answers to events. Joining a
 * domain or getting an id enters it in the directory, and leaving takes it out; without a domain,
 * the init functions do nothing. Property events become calls of setProperty() or getProperty(),
 * and a value that was read goes back as a message through the domain.
 */
#include "model/runtime/base/entity.h"

#include "model/runtime/base/domain.h"
#include "model/runtime/base/object_stream.h"
#include "model/runtime/base/values.h"
#include "model/runtime/events/property.h"

namespace quarlo_base {

void Entity::fields(Fields& f) {
  f.segment();
  if (!f.reading()) return f.eid(entityId_);
  entityId stored;
  f.eid(stored);
  f.requiredSoFar();
  init(int(f.input()->getDefaultScope()), stored.type, stored.id);
}

void Entity::setDomain(Domain* domain) {
  Object::setDomain(domain);
  domain->getDirectory().addEntityWithPresetId(this, entityId_.scope, entityId_.type, entityId_.id);
}

void Entity::unsetDomain(Domain* domain) {
  // Done first, while getDomain() still leads to the directory that holds the entry.
  if (Domain* old = getDomain()) old->getDirectory().forget(this);
  Object::unsetDomain(domain);
}

void Entity::init(int scope, unsigned type) {
  if (Domain* domain = getDomain()) domain->getDirectory().addEntity(this, scope, type);
}

void Entity::init(int scope, unsigned type, unsigned id) {
  if (Domain* domain = getDomain()) domain->getDirectory().addEntityWithPresetId(this, scope, type, id);
}

void Entity::removeFromDomain() {
  debug("Entity.removeFromDomain, this: %p dom: %u\n", static_cast<void*>(this), getDomainId());
  if (Domain* domain = getDomain()) domain->removeEntity(this);
}

void Entity::handleEvent(Event* event) {
  using quarlo_event::PropertyChangedMessage;
  using quarlo_event::PropertyCommand;
  switch (event->getEventType()) {
    case quarlo_event::kSetProperty:
      if (auto* command = PropertyCommand::cast(event))
        setProperty(command->propertyId, command->getIndex(), command->getValue(), command->getArg());
      return;
    case quarlo_event::kGetProperty: {
      auto* command = PropertyCommand::cast(event);
      Object* value = command ? getProperty(command->propertyId, command->getIndex(), command->getArg()) : nullptr;
      // No value means no answer at all, so a sender must not count on a reply.
      if (!value) return;
      // The answer gets its own copy of the argument instead of sharing the command's.
      Object* arg = cloneOf(command->getArg());
      auto* answer =
          PropertyChangedMessage::newMsg(mm(), entityId_, command->getSourceEid(), command->propertyId, arg, value);
      if (Domain* domain = getDomain()) domain->sendMessage(answer);
      return;
    }
    default:
      error("Entity, no event handler for event, type: %u %s\n", event->getEventType(),
            TypeCodeText(getTypeCode()).text);
  }
}

bool Entity::handleOfflineEvent(Event* event, Domain*) {
  error("Entity, no event handler for OFFLINE event, type: %u\n", event->getEventType());
  return false;
}

Object* Entity::getProperty(unsigned propertyId, int index, Object*) {
  error("Entity:getProperty: %u, not implemented!! %s\n", propertyId, TypeCodeText(getTypeCode()).text);
  // Through handleEvent(), this null also means that the asker gets no reply.
  return nullptr;
}

void Entity::setIntProperty(unsigned propertyId, int value) {
  setProperty(propertyId, 0, Integer::newInteger(mm(), value), nullptr);
}

void Entity::setFloatProperty(unsigned propertyId, float value) {
  setProperty(propertyId, 0, Float::newFloat(mm(), value), nullptr);
}

bool EntityRef::equals(const Object* other) const {
  // The exact class is compared first, which makes the cast valid; other must not be null.
  return &other->classInfo() == &kClass && as<const EntityRef>(other)->entityId_ == entityId_;
}

void EntityRef::print() const {
  // Qualified because the member print() hides the free function.
  quarlo_base::print("EntityRef[%u.%u.%u.%u]", entityId_.domain, entityId_.scope, entityId_.type, entityId_.id);
}

}  // namespace quarlo_base
