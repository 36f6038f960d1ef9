#pragma once
#include <unordered_map>
#include <vector>

#include "model/runtime/base/entity.h"

namespace quarlo_base {

// The entities of one domain by their ids, and its scopes. Only the domain's thread uses it.
class Directory {
 public:
  explicit Directory(unsigned domainId) : domainId_(domainId) {}

  Entity* getEntity(entityId) const;  // null when there is none

  // Both put the entity's new id on it and answer the id's number, 0 when refused. Scope -1: the default scope.
  unsigned addEntity(Entity*, int scope, unsigned type);
  unsigned addEntityWithPresetId(Entity*, int scope, unsigned type, unsigned id);
  void removeEntity(Entity*);
  void forget(Entity*);  // for one that goes to another domain: silent

  unsigned allocNewScope();
  void freeScope(unsigned scope);  // no domain has entities of it any more: its numbers may be given again
  void setScopeOwner(unsigned scope, const Entity* owner);  // until the owner leaves the directory
  Entity* getScopeOwner(unsigned scope) const;
  void pushDefaultScope(unsigned scope) { defaultScopes_.push_back(scope); }
  void popDefaultScope() {
    if (!defaultScopes_.empty()) defaultScopes_.pop_back();
  }
  unsigned getDefaultScope() const { return defaultScopes_.empty() ? 0 : defaultScopes_.back(); }

  size_t size() const { return entities_.size(); }

 private:
  template <class K, class V>
  using Map = std::unordered_map<K, V, std::hash<K>, std::equal_to<K>, PoolAllocator<std::pair<const K, V>>>;

  const unsigned domainId_;
  Map<entityId, Ref<Entity>> entities_;
  Map<unsigned, unsigned> lastIds_;  // by scope * 10 + type
  Map<unsigned, entityId> scopeOwners_;
  unsigned numScopes_ = 0;
  std::vector<unsigned, PoolAllocator<unsigned>> freeScopes_;  // the longest free first
  std::vector<unsigned, PoolAllocator<unsigned>> defaultScopes_;
};

}  // namespace quarlo_base
