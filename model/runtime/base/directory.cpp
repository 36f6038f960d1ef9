/*
 * Hands out the ids of a domain's entities and finds the entities by them. An id's number counts
 * within its scope and type; lastIds_ keeps the last one given there, while entities_ holds the
 * entities. Scopes are counted up, and freed ones come back after a rest. A scope's owner is kept
 * as an id and looked up in the same table.
 */
#include "model/runtime/base/directory.h"

#include <algorithm>

namespace quarlo_base {

namespace {
constexpr unsigned kMaxId = 65535;
constexpr unsigned kTypesInScope = 10;  // of entities, at most
}

Entity* Directory::getEntity(entityId id) const {
  if (id.domain != domainId_) {
    logLine(kLogWarn, "Directory.getEntity, invalid domain: %u\n", id.domain);
    return nullptr;
  }
  const auto found = entities_.find(id);
  return found == entities_.end() ? nullptr : found->second.get();
}

unsigned Directory::addEntity(Entity* entity, int scope, unsigned type) {
  const unsigned realScope = scope < 0 ? getDefaultScope() : unsigned(scope);
  // The key packs both, so type must stay below 10: scope 2 with type 3 is 23. A new entry starts
  // at 0 and the first id is 1, which leaves 0 to mean refused.
  unsigned& last = lastIds_[realScope * kTypesInScope + type];
  if (last >= kMaxId || realScope > kMaxId) {
    entity->error("Directory.addEntity, no more ids for scope %u type %u\n", realScope, type);
    return 0;
  }
  const entityId id{uint16_t(domainId_), uint16_t(realScope), uint16_t(type), uint16_t(++last)};
  entity->setEntityId(id);
  entities_[id] = entity;
  return id.id;
}

unsigned Directory::addEntityWithPresetId(Entity* entity, int scope, unsigned type, unsigned id) {
  const unsigned realScope = scope < 0 ? getDefaultScope() : unsigned(scope);
  if (id > kMaxId || realScope > kMaxId) return 0;
  const entityId eid{uint16_t(domainId_), uint16_t(realScope), uint16_t(type), uint16_t(id)};
  // Leaves an entity that already has the id in its place.
  auto [place, isNew] = entities_.try_emplace(eid, entity);
  if (!isNew) {
    entity->error("Directory: Entity id already used, dom: %u, type: %u id: %u, e2: %p\n", domainId_, type, id,
                  static_cast<void*>(place->second.get()));
    return 0;
  }
  entity->setEntityId(eid);
  unsigned& last = lastIds_[realScope * kTypesInScope + type];
  // Keeps addEntity() clear of preset numbers: after a first preset of 9 the counter stands at 10,
  // and 11 is given next.
  if (last <= id) last = std::min(id + 1, kMaxId);
  return id;
}

void Directory::forget(Entity* entity) {
  const auto found = entities_.find(entity->getEntityId());
  // The id alone isn't enough, as another entity may stand under it.
  if (found == entities_.end() || found->second.get() != entity) return;
  // Before the erase below, since found->first is read here.
  std::erase_if(scopeOwners_, [&](const auto& owned) { return owned.second == found->first; });
  entities_.erase(found);
}

void Directory::removeEntity(Entity* entity) {
  if (const entityId id = entity->getEntityId(); id.domain != domainId_ || getEntity(id) != entity) {
    entity->warn("Directory.removeEntity, dom: %u entity not found: %p %s\n", domainId_, static_cast<void*>(entity),
                 TypeCodeText(entity->getTypeCode()).text);
    return;
  }
  forget(entity);  // last: the table may hold the only reference
}

// A number that was in use a short while ago may still be on its way in somebody's event.
unsigned Directory::allocNewScope() {
  constexpr size_t kResting = 1000;
  // With 1000 at rest, the scope freed first is given again and 999 go on resting.
  if (freeScopes_.size() < kResting) return numScopes_++;
  const unsigned scope = freeScopes_.front();
  freeScopes_.erase(freeScopes_.begin());
  return scope;
}

void Directory::setScopeOwner(unsigned scope, const Entity* owner) {
  if (scope >= numScopes_) return logLine(kLogError, "Directory.setScopeOwner, attempt to own an unallocated scope!\n");
  scopeOwners_[scope] = owner->getEntityId();
}

Entity* Directory::getScopeOwner(unsigned scope) const {
  const auto found = scopeOwners_.find(scope);
  return found == scopeOwners_.end() ? nullptr : getEntity(found->second);
}

// A scope that came with an entity belongs to the domain that made both.
void Directory::freeScope(unsigned scope) {
  if (scope == 0) return;  // the domain's own
  // Numbers start at 1 again when the scope is next used.
  for (unsigned type = 0; type < kTypesInScope; ++type) lastIds_.erase(scope * kTypesInScope + type);
  // Free a scope once: a second entry would give it to two takers.
  if (scope < numScopes_) freeScopes_.push_back(scope);
}

}  // namespace quarlo_base
