/*
 * Runs one domain, a set of entities on one thread that talks to other domains through events.
 * handleAllEvents() takes events from the links and gives them to entities, and what these send is
 * collected on the links. doMemoryCleanupTasks() has to come before sendAllOutboundEvents(), so
 * that an event crosses over with nobody here still holding it. A subscription to a subject
 * elsewhere is kept here by entity and there by domain, so that a message can come over once and
 * be shared out here.
 */
#include "model/runtime/base/domain.h"

#include <algorithm>
#include <bit>
#include <cassert>
#include <cmath>
#include <numbers>

#include "model/runtime/base/heap_held.h"
#include "model/runtime/base/logger.h"
#include "model/runtime/base/notifications.h"
#include "model/runtime/base/trace_log.h"
#include "model/runtime/base/usual_log_level.h"
#include "model/runtime/events/engine_ids.h"
#include "model/runtime/events/subscribe.h"

namespace quarlo_base {

using namespace quarlo_event;
using quarlo_primitive::domainEntity;

Domain::Domain(MemoryManager& memory, unsigned id)
    : domainId_(id), directory_(id), notifications_(std::make_unique<NotificationManager>(*this)) {
  bind(nullptr, 0, false);  // the one reference is our maker's
  setLogLevel(usualLogLevel);
  setMemoryManager(&memory);
  memory.setDomain(this);
  const DomainScope scope(*this);  // the directory's table begins in our pools, where it will grow
  directory_.allocNewScope();      // 0: the domain's own
  init(0, quarlo_primitive::kDomainEntity, 1);
  domainState = quarlo_event::kDomainIsMade;
}

Domain::~Domain() {
  const DomainScope scope(*this);
  // Has to come before allConnections_.clear(), which ends the connections that justEnded_ points
  // to.
  dropUnsentEvents();
  allConnections_.clear();
  logger_ = nullptr;
  traceLog_ = nullptr;
  getCurrMemoryManager()->emptyPoolForGood();
  directory_.forget(this);
  if (logRing_) logRing_->writeOut();
}

void Domain::setRealtime() {
  logRing_ = std::make_unique<LogRing>();
  getCurrMemoryManager()->prepare();
  getCurrMemoryManager()->setCheckThread(true);
}

// Links ---------------------------------------------------------------------------------------------------------------

void Domain::store(unsigned id, std::unique_ptr<DomainConnection> connection) {
  // The pointer goes in before the bit, so a walk that sees the bit of a new link finds its
  // connection. When a link ends, the pointer is gone first, and a walk that still sees the bit
  // meets null and passes over it.
  connections_[id].store(connection.get(), std::memory_order_release);
  // Id 70 is bit 6 of word 1.
  const uint64_t bit = uint64_t(1) << (id % 64);
  connection ? linked_[id / 64].fetch_or(bit) : linked_[id / 64].fetch_and(~bit);
  // An ended connection stays in this list until the destructor, so a thread that fetched the
  // pointer just before can go on using it.
  if (connection) allConnections_.push_back(std::move(connection));
}

template <class F>
void Domain::forEachConnection(F f) {  // by the peer's id
  for (unsigned word = 0; word < std::size(linked_); ++word) {
    // Takes the lowest bit set and then clears it: bits 2 and 4 of word 1 give ids 66 and 68. A
    // word is loaded once, so a link added to it during the walk may wait for the next one.
    for (uint64_t bits = linked_[word].load(std::memory_order_acquire); bits; bits &= bits - 1) {
      if (DomainConnection* connection = getConnection(word * 64 + unsigned(std::countr_zero(bits)))) f(*connection);
    }
  }
}

void Domain::connectAsPrimaryToDomain(Domain* other, bool service, bool backdoor) {
  info("Domain.connectAsPrimaryToDomain, thisDomId: %u theirDomId: %u service: %d backdoor: %d\n", domainId_,
       other->domainId_, service, backdoor);
  assert(current() != this || !handlingEvents_);  // the lock is held then: a handler leaves this to the end of the pass
  // Takes both locks without a deadlock, even when the other domain does the same from its side at
  // that moment.
  const std::scoped_lock lock(connectionMutex_, other->connectionMutex_);
  auto queues = std::make_shared<QueuePair>();
  queues->hasBackdoor = backdoor;
  store(other->domainId_, std::make_unique<DomainConnection>(queues, this, other, true));
  other->store(domainId_, std::make_unique<DomainConnection>(queues, other, this, false));
  if (service) serviceList_.push_back(other);
  // Both domains are told with the locks held and the link in place, so what they do here must not
  // connect or disconnect.
  domainHasBeenConnected(other);
  other->domainHasBeenConnected(this);
}

void Domain::disconnectAsPrimaryFromDomain(Domain* other) {
  info("Domain.disconnectAsPrimaryToDomain, thisDomId: %u theirDomId: %u\n", domainId_, other->domainId_);
  assert(current() != this || !handlingEvents_);
  const std::scoped_lock lock(connectionMutex_, other->connectionMutex_);
  // Told while the link can still be found.
  domainWillBeDisconnected(other);
  other->domainWillBeDisconnected(this);
  std::erase(serviceList_, other);
  // One call clears the queues in both directions, as the two sides share them. The locks keep
  // handleAllEvents() of either domain from reading meanwhile.
  if (DomainConnection* connection = getConnection(other->domainId_)) connection->queues().dropAll();
  endConnection(other->domainId_);
  other->endConnection(domainId_);
}

// The locks keep both sides from reading, not from sending: what a side has collected is for its own thread to drop.
void Domain::endConnection(unsigned id) {
  DomainConnection* connection = getConnection(id);
  if (!connection) return;
  store(id, nullptr);
  // The lists of unsent events have no lock. Off the domain's own thread the connection is parked,
  // and dropUnsentEvents() empties it in that domain's next cleanup.
  current() == this ? connection->dropUnsent() : justEnded_.push(connection);
}

void Domain::dropUnsentEvents() {
  if (justEnded_.empty()) return;
  for (DomainConnection* ended = justEnded_.takeAll(); ended; ended = ended->nextEnded) ended->dropUnsent();
}

unsigned Domain::getNumberOfConnections() {
  unsigned count = 0;
  forEachConnection([&](DomainConnection&) { ++count; });
  return count;
}

void Domain::printConnections() {
  quarlo_base::print("Domain.printConnections\n");
  forEachConnection([this](DomainConnection& connection) {
    quarlo_base::print("dconn: %p primary: %u target: %u\n", static_cast<void*>(&connection), domainId_,
                       connection.getTargetDomain()->domainId_);
  });
}

void Domain::connectOneWayToDomain(unsigned id, std::shared_ptr<QueuePair> queues) {
  const std::scoped_lock lock(connectionMutex_);
  // This domain stands as its own peer, since there may be no Domain at the other end: whoever
  // holds the queues writes toPrimary and reads fromPrimary.
  store(id, std::make_unique<DomainConnection>(std::move(queues), this, this, true));
}

// Sending -------------------------------------------------------------------------------------------------------------

void Domain::sendEvent(Event* event, unsigned target) {
  if (!event) return error("Domain.cpp.sendEvent, bad event: %p\n", static_cast<void*>(event));
  // Runs the handler at once, inside this call, and not at the end of the pass as for other
  // domains.
  if (target == domainId_) return deliverLocalEvent(event);
  // The event keeps its target, by which handleQueue() of the dispatcher sends it on. With the
  // flag set, an event from domain A to domain B thus makes two hops, unless one of them is the
  // MIDI scheduler or A is the dispatcher itself.
  if (forceAllEventsToDispatcher_ && domainId_ != kMidiSchedulerDomain && target != kMidiSchedulerDomain &&
      domainId_ != kDispatcherDomain) {
    target = kDispatcherDomain;  // it forwards
  }
  // Collected here; it gets on the queue with sendAllOutboundEvents().
  if (DomainConnection* connection = getConnection(target)) return connection->sendOutboundEvent(event);
  error("Invalid sendEvent target domain: %u this domain: %u (%p) event type: %u\n", target, domainId_,
        static_cast<void*>(this), event->getEventType());
}

void Domain::sendBackdoorEvent(Event* event, unsigned target) {
  if (!event || target == domainId_) {
    return error("Domain::sendBackdoorEvent: %p targ: %u SELF SEND NOT ALLOWED\n", static_cast<void*>(event), target);
  }
  if (DomainConnection* connection = getConnection(target)) return connection->sendBackdoorEvent(event);
  error("Invalid sendBackdoorEvent target domain: %u this domain: %u (%p) event type: %u\n", target, domainId_,
        static_cast<void*>(this), event->getEventType());
}

void Domain::deliverLocalEvent(Event* event) {
  // An event of another kind has no target entity and is dropped without a line in the log.
  if (!event->isCommand() && !event->isMessage()) return;
  const entityId target = event->getTargetEid();
  if (const Ref<Entity> entity = findEntity(target)) return entity->handleEvent(event);  // held: it may remove itself
  if (event->isCommand()) {
    error("Domain: %u, Missing entity for command: %u target id: %u\n", domainId_, event->getEventType(), target.id);
  } else {
    error("Missing entity for message, eventType: %u target: %u.%u.%u.%u\n", event->getEventType(), target.domain,
          target.scope, target.type, target.id);
  }
}

// A pass --------------------------------------------------------------------------------------------------------------

void Domain::handleAllEvents() {
  numEventsHandledLastCycle_ = 0;
  const std::unique_lock lock(connectionMutex_, std::try_to_lock);
  if (!lock) return;  // a link is changing: next pass
  // Tells connect and disconnect, by their assert, that this thread has the lock already; taking
  // it again would hang.
  handlingEvents_ = true;
  forEachConnection([this](DomainConnection& connection) {
    // Read first, and also while the handler is locked: an answer that the domain waits for has to
    // get through then.
    if (AtomicQueue* backdoor = connection.backdoorInput()) handleBackdoorEvents(*backdoor);
    if (!eventHandlerLocked()) handleQueue(connection);
  });
  handlingEvents_ = false;
}

void Domain::handleQueue(DomainConnection& connection) {
  // The lock is looked at before each event, because the handler of the one before may have set
  // it. The limit is for one link: with a limit of 100, three links can bring 300 events in a
  // pass.
  for (unsigned n = 0; n < maxEventsPerSlice_ && !eventHandlerLocked(); ++n) {
    Event* event = connection.input().remove(this);
    if (!event) return;
    ++numEventsHandledLastCycle_;
    // Events for other domains pass through here, which makes this the second hop of the forced
    // way over the dispatcher.
    const unsigned target = event->getTargetEid().domain;
    if (target == domainId_) {
      deliverLocalEvent(event);
    } else if (event->isCommand()) {
      sendCommand(as<Command>(event));
    } else if (event->isMessage()) {
      sendEvent(event, target);
    }
  }
}

void Domain::handleBackdoorEvents(AtomicQueue& queue) {
  for (unsigned n = 0; n < maxEventsPerSlice_; ++n) {
    Event* event = queue.remove(this);
    if (!event) return;
    deliverLocalEvent(event);
  }
}

void Domain::doMemoryCleanupTasks() {
  // The order matters. The pool has to be empty before cloneWhatOthersHold() looks at reference
  // counts, or whatever was made in this pass would seem to be shared. Blocks are given back last,
  // when the steps before have let go of what they can.
  dropUnsentEvents();
  clearAutoreleasePool();
  cloneWhatOthersHold();
  getCurrMemoryManager()->releaseSome();
  getCurrMemoryManager()->freeReturnedBlocks();
}

void Domain::sendAllOutboundEvents() {
  forEachConnection([](DomainConnection& connection) {
    connection.sendAllOutboundEvents();
    connection.sendAllBackdoorOutboundEvents();
  });
}

namespace {
// A handler may answer with a live object of the model: a copy travels in its place.
class CloneShared : public Fields {
 public:
  bool any = false;

 private:
  void held(Object*& o) override {
    // A count of 1 is the event's own reference, so the object can travel as it is. Entities are
    // left out, as they aren't copied for an event.
    if (!o || o->refCount() <= 1 || dynamic_cast<Entity*>(o)) return;
    // The slot belongs to the event, so the assignment makes it carry the copy. Where clone()
    // gives null, the original stays.
    if (Object* copy = o->clone()) o = copy;
    any = true;
  }
};
}  // namespace

void Domain::cloneWhatOthersHold() {
  CloneShared clones;
  forEachConnection([&](DomainConnection& connection) {
    if (connection.hasOutbound()) connection.forOutbound([&](Event* event) { event->fields(clones); });
  });
  // Clones are autoreleased, so the pool holds them as well. It has to let go before the events
  // are queued, or their counts would be 2.
  if (clones.any) clearAutoreleasePool();
}

void Domain::clearAutoreleasePool() {
  // Objects that end here return their blocks to the current memory, which must therefore be this
  // domain's.
  assert(currentMemory == getCurrMemoryManager());
  getCurrMemoryManager()->emptyPool();
}

void Domain::service() {
  // Looks after the memory and the log of a domain. The domains in serviceList_ get this from the
  // one that connected to them as a service, and don't have to do it in their own pass.
  const auto serve = [](Domain* domain) {
    domain->getCurrMemoryManager()->service();
    if (domain->logRing_) domain->logRing_->writeOut();
  };
  serve(this);
  for (Domain* domain : serviceList_) {
    serve(domain);
    domain->idle();
  }
  // What follows belongs to the process and not to a domain, so one domain does it for all.
  if (domainId_ != kDispatcherDomain) return;
  Discard::deleteAll();
  MemoryManager::serviceRetired();
}

// Events for the domain itself ----------------------------------------------------------------------------------------

void Domain::handleEvent(Event* event) {
  // A handler_ takes the place of everything below, log events and subscriptions included.
  if (handler_) return handler_(event);
  if (event->getEventType() == kRemoveNotificationsForEntity) {
    if (event->isMessage()) notifications_->removeEntity(as<Message>(event)->getSourceEid());
  } else if (!handleLogEvent(event) && !handleSubscription(event)) {
    Entity::handleEvent(event);
  }
}

// Other domains subscribe here as a whole, and share out among their own entities what they are told.
bool Domain::handleSubscription(Event* event) {
  if (auto* command = dynamic_cast<EventSubscribeCommand*>(event)) {
    if (command->getEventType() == kSubscribeToEvent) {
      // The subscriber in a command from another domain is that domain's own entity, so its
      // messages go to the domain as a whole.
      subscribeToEvent(command->subscriber, command->subject, command->subscribedEventType);
    } else {
      unSubscribeToEvent(command->subscriber, command->subject, command->subscribedEventType);
    }
  } else if (auto* command = dynamic_cast<ParamSubscribeCommand*>(event)) {
    subscribeToParamChange(command->subscriber, command->subject, command->paramId, command->index);
  } else if (auto* command = dynamic_cast<PropertySubscribeCommand*>(event)) {
    subscribeToPropertyChange(command->subscriber, command->subject, command->propertyId);
  } else if (event->isMessage() && as<Message>(event)->getSourceEid().domain != domainId_) {
    // Comes from a subject elsewhere that this domain subscribed to: passed on to the entities
    // here that asked for it.
    notify(as<Message>(event));
  } else {
    return false;
  }
  return true;
}

void Domain::removeEntity(Entity* entity) {
  const Ref<Entity> held = entity;  // the directory may have the last reference
  notifications_->removeEntity(entity->getEntityId());
  directory_.removeEntity(entity);
}

void Domain::setEntityScope(Entity* entity, int scope) {
  const Ref<Entity> held = entity;
  const entityId old = entity->getEntityId();
  // Has to leave first, since the new id is written over the one by which the directory finds it.
  // Type and number stay: number 5 of a type in scope 0 becomes number 5 of that type in the new
  // scope, or is refused when that is taken.
  directory_.removeEntity(entity);
  if (directory_.addEntityWithPresetId(entity, scope, old.type, old.id)) return;
  error("Domain.setEntityScope, error re-adding entity with new scope!\n");
  directory_.addEntityWithPresetId(entity, old.scope, old.type, old.id);  // it stays where it was
}

// Subscriptions -------------------------------------------------------------------------------------------------------

void Domain::subscribeToEvent(entityId subscriber, entityId subject, unsigned eventType, int subType, int index) {
  // The hash joins type, sub type and index, so unsubscribing has to name the same three.
  notifications_->subscribe(subscriber, subject, Event::eventHashFor(int(eventType), subType, index));
  if (subject.domain == domainId_) return;
  if (subType || index) return error("Domain.subscribeToEvent, non-local qualified event subs not supported yet!\n");
  auto* command = EventSubscribeCommand::make(mm());
  command->address(getEntityId(), domainEntity(subject.domain), kSubscribeToEvent);
  // This domain's own id, not the subscriber's: the peer needs to know one receiver here, however
  // many entities listen.
  command->subscriber = getEntityId();
  command->subject = subject;
  command->subscribedEventType = eventType;
  sendCommand(command);
}

void Domain::unSubscribeToEvent(entityId subscriber, entityId subject, unsigned eventType, int subType, int index) {
  // True when nobody here listens for it any longer. With two subscribers, the first to leave
  // changes this domain's table alone, and the second also sends the command to the peer.
  const bool last =
      notifications_->unsubscribe(subscriber, subject, Event::eventHashFor(int(eventType), subType, index));
  // For qualified subscriptions subscribeToEvent() sent no command, so there is none to undo.
  if (!last || subject.domain == domainId_ || subType || index) return;
  auto* command = EventSubscribeCommand::make(mm());
  command->address(getEntityId(), domainEntity(subject.domain), kUnsubscribeToEvent);
  command->subscriber = getEntityId();
  command->subject = subject;
  command->subscribedEventType = eventType;
  sendCommand(command);
}

void Domain::subscribeToPropertyChange(entityId subscriber, entityId subject, unsigned propertyId) {
  // The property id takes the place of the sub type and the index is 0; counting and unsubscribing
  // build the same hash.
  notifications_->subscribe(subscriber, subject, Event::eventHashFor(kPropertyChanged, int(propertyId), 0));
  if (subject.domain == domainId_) return;
  auto* command = PropertySubscribeCommand::make(mm());
  command->address(getEntityId(), domainEntity(subject.domain), kSubscribeToProperty);
  command->subscriber = getEntityId();
  command->subject = subject;
  command->propertyId = propertyId;
  sendCommand(command);
}

void Domain::unsubscribeToPropertyChange(entityId subscriber, entityId subject, unsigned propertyId) {
  notifications_->unsubscribe(subscriber, subject, Event::eventHashFor(kPropertyChanged, int(propertyId), 0));
}

void Domain::subscribeToParamChange(entityId subscriber, entityId subject, unsigned paramId, unsigned index) {
  // Here the index is part of the hash too, so the count in notifyParamChanged() is for one index
  // of the parameter.
  notifications_->subscribe(subscriber, subject, Event::eventHashFor(kParamChanged, int(paramId), int(index)));
  if (subject.domain == domainId_) return;
  auto* command = ParamSubscribeCommand::make(mm());
  command->address(getEntityId(), domainEntity(subject.domain), kSubscribeToParam);
  command->subscriber = getEntityId();
  command->subject = subject;
  command->paramId = paramId;
  command->index = index;
  sendCommand(command);
}

size_t Domain::numSubscribersForPropertyChange(entityId subject, unsigned propertyId) {
  return notifications_->numSubscribers(subject, Event::eventHashFor(kPropertyChanged, int(propertyId), 0));
}

void Domain::removeNotificationsForEntity(entityId entity) { notifications_->removeEntity(entity); }

void Domain::notify(Message* message) { notifications_->notify(message, false); }

void Domain::notifyPropertyChanged(entityId subject, unsigned propertyId, Object* arg, Object* value, int index) {
  // Asked first, so that a change nobody listens for costs no message.
  if (numSubscribersForPropertyChange(subject, propertyId) == 0) return;
  auto* message = PropertyChangedMessage::newMsg(mm(), subject, getEntityId(), propertyId, arg, value);
  message->setIndex(index);
  notifications_->notify(message, true);
}

void Domain::notifyParamChanged(entityId subject, unsigned paramId, unsigned index, ParamValue value) {
  if (notifications_->numSubscribers(subject, Event::eventHashFor(kParamChanged, int(paramId), int(index))) == 0)
    return;
  notifications_->notify(ParamChangedMessage::newMsg(mm(), subject, getEntityId(), paramId, index, value), true);
}

// Panning -------------------------------------------------------------------------------------------------------------

// The left side runs over 999 of the 1000 steps of a quarter circle, so it never quite reaches 0.
float Domain::equalPowerPanLeft(float pan) {
  // A pan of 0 gives 1, 0.5 gives about 0.708 and 1 about 0.0016.
  return std::cos(std::clamp(pan, 0.f, 1.f) * 0.999f * std::numbers::pi_v<float> / 2);
}

float Domain::equalPowerPanRight(float pan) {
  // Equals the sine of pan times a quarter circle for pan from 0 to 1: 0 gives 0, 0.5 about 0.707
  // and 1 gives 1. Unlike the left side it doesn't clamp pan, so the caller keeps to that range.
  // max() keeps a negative value from sqrt(), which would answer NaN.
  return std::sqrt(std::max(0.f, 0.5f - 0.5f * std::cos(std::numbers::pi_v<float> * pan)));
}

}  // namespace quarlo_base
