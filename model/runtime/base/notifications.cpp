#include "model/runtime/base/notifications.h"

#include <algorithm>

#include "model/runtime/base/domain.h"
#include "model/runtime/base/event_subscription.h"

namespace quarlo_base {

void NotificationManager::subscribe(entityId subscriber, entityId subject, uint32_t eventHash) {
  auto& subscribers = bySubject_[subject][eventHash];
  if (std::find(subscribers.begin(), subscribers.end(), subscriber) != subscribers.end()) return;
  subscribers.push_back(subscriber);
  bySubscriber_[subscriber].push_back({subject, eventHash});
}

bool NotificationManager::unsubscribe(entityId subscriber, entityId subject, uint32_t eventHash) {
  if (const auto own = bySubscriber_.find(subscriber); own != bySubscriber_.end()) {
    std::erase(own->second, Subscription{subject, eventHash});
  } else {
    domain_.warn("NotifMgr, cannot find subscriber list to remove subscription\n");
  }
  const auto events = bySubject_.find(subject);
  if (events == bySubject_.end()) return true;
  const auto subscribers = events->second.find(eventHash);
  if (subscribers == events->second.end()) return true;
  std::erase(subscribers->second, subscriber);
  if (!subscribers->second.empty()) return false;
  events->second.erase(subscribers);
  if (events->second.empty()) bySubject_.erase(events);
  return true;
}

void NotificationManager::addEventSubscription(const EventSubscription* s) {
  subscribe(s->subscriber, s->subject, s->getEventHash());
}

void NotificationManager::removeEventSubscription(const EventSubscription* s) {
  unsubscribe(s->subscriber, s->subject, s->getEventHash());
}

size_t NotificationManager::numSubscribers(entityId subject, uint32_t eventHash) const {
  const List<entityId>* subscribers = find(subject, eventHash);
  return subscribers ? subscribers->size() : 0;
}

void NotificationManager::removeEntity(entityId entity) {
  if (const auto own = bySubscriber_.find(entity); own != bySubscriber_.end()) {
    const auto subscriptions = own->second;
    for (const Subscription& s : subscriptions) unsubscribe(entity, s.subject, s.eventHash);
    bySubscriber_.erase(entity);
  }
  bySubject_.erase(entity);  // the subscribers forget it when they go themselves
}

const NotificationManager::List<entityId>* NotificationManager::find(entityId subject, uint32_t eventHash) const {
  const auto events = bySubject_.find(subject);
  if (events == bySubject_.end()) return nullptr;
  const auto subscribers = events->second.find(eventHash);
  return subscribers == events->second.end() ? nullptr : &subscribers->second;
}

NotificationManager::List<entityId> NotificationManager::copyOfSubscribers(entityId subject, uint32_t eventHash) const {
  const List<entityId>* subscribers = find(subject, eventHash);
  return subscribers ? *subscribers : List<entityId>();
}

// Both go over a copy: whoever is told may subscribe or leave at once.
void NotificationManager::notify(Message* message, bool includeTarget) {
  const entityId target = message->getTargetEid();
  for (const entityId subscriber : copyOfSubscribers(message->getSourceEid(), message->hash())) {
    if (!includeTarget && subscriber == target) continue;
    auto* clone = cloneOf(message);
    if (!clone) return;
    clone->setTargetEid(subscriber);
    domain_.sendMessage(clone);
  }
}

void NotificationManager::notifyEventLocal(Event* event, entityId subject) {
  for (const entityId subscriber : copyOfSubscribers(subject, event->hash())) {
    if (const Ref<Entity> entity = domain_.findEntity(subscriber)) entity->handleEvent(event);
  }
}

void NotificationManager::printReport() const {
  print("\nNotifMgr REPORT, domId: %u\n", domain_.getDomainId());
  for (const auto& [subject, events] : bySubject_) {
    print(" eref: %u.%u.%u.%u\n", subject.domain, subject.scope, subject.type, subject.id);
    for (const auto& [hash, subscribers] : events)
      print(" .. subjEvMap, key: %u numSubs: %zu\n", hash, subscribers.size());
  }
  print("NotifMgr REPORT, DONE\n");
}

}  // namespace quarlo_base
