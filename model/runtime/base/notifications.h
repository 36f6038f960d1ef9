#pragma once
#include <unordered_map>
#include <vector>

#include "model/runtime/base/entity.h"

namespace quarlo_base {

class EventSubscription;

// Who wants to hear of what, within one domain. A message goes to the subscribers of its source whose key is its
// hash(). For a subject in another domain the whole domain subscribes there once, and shares out what arrives.
class NotificationManager {
 public:
  explicit NotificationManager(Domain& domain) : domain_(domain) {}

  void subscribe(entityId subscriber, entityId subject, uint32_t eventHash);
  bool unsubscribe(entityId subscriber, entityId subject, uint32_t eventHash);  // true when nobody is left who listens
  void addEventSubscription(const EventSubscription*);
  void removeEventSubscription(const EventSubscription*);
  size_t numSubscribers(entityId subject, uint32_t eventHash) const;
  void removeEntity(entityId);  // as subscriber and as subject

  // A clone for each subscriber. Without includeTarget whom the message itself is addressed to is left out: it gets the
  // message directly.
  void notify(Message*, bool includeTarget);
  void notifyEventLocal(Event*, entityId subject);  // the event itself, at once, to subscribers of this domain
  void printReport() const;

 private:
  template <class T>
  using List = std::vector<T, PoolAllocator<T>>;
  template <class K, class V>
  using Map = std::unordered_map<K, V, std::hash<K>, std::equal_to<K>, PoolAllocator<std::pair<const K, V>>>;
  struct Subscription {
    entityId subject;
    uint32_t eventHash;
    bool operator==(const Subscription&) const = default;
  };
  const List<entityId>* find(entityId subject, uint32_t eventHash) const;
  List<entityId> copyOfSubscribers(entityId subject, uint32_t eventHash) const;

  Domain& domain_;
  Map<entityId, Map<uint32_t, List<entityId>>> bySubject_;
  Map<entityId, List<Subscription>> bySubscriber_;
};

}  // namespace quarlo_base
