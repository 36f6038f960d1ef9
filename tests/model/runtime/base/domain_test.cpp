/*
 * Tests domains, each with its own memory manager and directory of entities, and the events that
 * pass between them. A Party bundles memory, a domain and a Side entity that records what it
 * hears. Senders work inside run(), whose finishPass() hands the events over, and the receiver
 * takes them in its own pass(), so most tests play several domains in turn on one thread. Work on
 * a domain's objects needs a DomainScope of that domain, also for dropping the last reference. Two
 * tests use a real second thread, and one checks that a warm realtime domain makes no system
 * requests.
 */
#include "model/runtime/base/domain.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <functional>
#include <optional>
#include <thread>

#include "model/runtime/base/array_list.h"
#include "model/runtime/base/event_subscription.h"
#include "model/runtime/base/hash_map.h"
#include "model/runtime/base/notifications.h"
#include "model/runtime/base/pointer_ref.h"
#include "model/runtime/base/shared_event_queue.h"
#include "model/runtime/base/string.h"
#include "model/runtime/base/values.h"
#include "model/runtime/events/property.h"
#include "model/runtime/events/test_command.h"
#include "support/domain_fixture.h"
#include "support/realtime_guard.h"

namespace quarlo_base {
namespace {

using quarlo_event::PropertyChangedMessage;
using quarlo_event::StandardMessage;
using quarlo_primitive::domainEntity;

// Sends back each number that it gets, with a text beside it.
class Echo : public Class<Echo, Entity> {
 public:
  static constexpr ClassInfo kClass{typeCode("echo"), "Echo", "Echo"};
  // The answer keeps the event type and carries the value back, with the sender of the question as
  // its target, so Echo needs no knowledge of who asks.
  void handleEvent(Event* event) override {
    auto* message = StandardMessage::cast(event);
    auto* answer = StandardMessage::newStandardMsg(mm(), event->getEventType(), getEntityId(), message->getSourceEid(),
                                                   String::newFromCString(mm(), "back"), message->getValue());
    getDomain()->sendMessage(answer);
  }
};

class Counter : public Class<Counter, Entity> {
 public:
  static constexpr ClassInfo kClass{typeCode("cntr"), "Counter", "Counter"};
  // Numbers have to start at 0 and rise by one. A missing, repeated or swapped number, or a value
  // that is no Integer, sets inOrder to false for good, as later values are combined with it by
  // "and".
  void handleEvent(Event* event) override {
    auto* value = dynamic_cast<Integer*>(StandardMessage::cast(event)->getValue());
    inOrder = inOrder && value && value->getIntValue() == count;
    ++count;
  }
  int count = 0;
  bool inOrder = true;
};

TEST(Domains, ExchangeObjectsBetweenThreads) {
  constexpr int kMessages = 100000;
  // Both managers are declared outside the block so that they outlive the domains and their live
  // blocks can be counted once the domains are gone.
  MemoryManager memoryA, memoryB;
  {
    Domain a(memoryA, 2), b(memoryB, 9);
    a.setLogLevel(kLogError);
    b.setLogLevel(kLogError);
    a.connectAsPrimaryToDomain(&b, true, true);
    entityId echoId;
    std::atomic<bool> done{false};
    {
      // The echo is set up on this thread before the other one starts. The scope closes first, and
      // from then on b is worked by the other thread until the join.
      const DomainScope scope(b);
      Echo* echo = Echo::make(&memoryB);
      echo->init(0, 2);
      echoId = echo->getEntityId();
      b.finishPass();
    }
    std::thread other([&] {
      const DomainScope scope(b);
      while (!done) {
        b.handleAllEvents();
        b.finishPass();
      }
    });
    {
      const DomainScope scope(a);
      const Ref<Counter> counter = Counter::make(&memoryA);
      counter->init(0, 2);
      // The loop ends when the answers are back, not when the last number is sent. At most 50
      // numbers leave in a pass, so the queues see traffic in both directions for at least 2000
      // passes.
      for (int sent = 0; counter->count < kMessages;) {
        a.handleAllEvents();
        for (int n = 0; n < 50 && sent < kMessages; ++n, ++sent) {
          a.sendMessage(StandardMessage::newStandardMsg(&memoryA, 77, counter->getEntityId(), echoId, nullptr,
                                                        Integer::newInteger(&memoryA, sent)));
        }
        a.finishPass();
      }
      EXPECT_TRUE(counter->inOrder);
      counter->removeFromDomain();
    }
    done = true;
    // The other thread uses b until it ends, so it is joined before the link is cut and the
    // domains are destroyed.
    other.join();
    a.disconnectAsPrimaryFromDomain(&b);
  }
  // The test does not remove the echo itself, so a count of 0 in memoryB also shows that the end
  // of b frees its entities.
  EXPECT_EQ(memoryA.numLiveBlocks(), 0u);
  EXPECT_EQ(memoryB.numLiveBlocks(), 0u);
  EXPECT_EQ(memoryA.memoryCheck() + memoryB.memoryCheck(), 0u);
}

TEST(Domains, ControllersHearEventsThroughAPointerRef) {
  MemoryManager memory;
  Domain domain(memory, 9);
  const DomainScope scope(domain);
  int heard = 0;
  Ref<PointerRef> ref;
  // The handler refers to ref, so ref is declared first and assigned afterwards. It clears itself
  // while it runs: the second message finds no handler, and the sum stays at 7 instead of 14.
  ref = PointerRef::newPointerRef(&memory, [&](Event* event) {
    heard += int(event->getEventType());
    ref->registerEventHandlerProc(nullptr);
  });
  domain.sendMessage(Message::newMsg(&memory, {}, ref->getEntityId(), 7, 0));
  domain.sendMessage(Message::newMsg(&memory, {}, ref->getEntityId(), 7, 0));
  EXPECT_EQ(heard, 7);
  ref->removeFromDomain();
  ref = nullptr;
}

// One domain that the test runs by hand, and what its entity got.
class Side : public Class<Side, Entity> {
 public:
  static constexpr ClassInfo kClass{typeCode("side"), "Side", "Side"};
  // The callback comes last, when the number and the event are already stored. It runs in the
  // middle of a pass, so a test can use it to change the domain between two events.
  void handleEvent(Event* event) override {
    numbers.push_back(numberOf(event));
    last = event;
    if (then) then(event);
  }
  // A StandardMessage with an Integer yields that number, and anything else yields its event type.
  // That is why plain messages show up in the lists as 77 or 1113 and property changes as 3001.
  static int numberOf(Event* event) {
    auto* message = dynamic_cast<StandardMessage*>(event);
    auto* number = message ? dynamic_cast<Integer*>(message->getValue()) : nullptr;
    return number ? number->getIntValue() : int(event->getEventType());
  }
  std::vector<int> numbers;
  // Keeps the latest event alive beyond its pass so that a test can look into it. It has to be
  // cleared in the scope of the domain before the entity goes.
  Ref<Event> last;
  std::function<void(Event*)> then;
};

class LockableDomain : public Domain {
 public:
  using Domain::Domain;
  bool eventHandlerLocked() override { return locked; }
  bool locked = false;
};

struct Party {
  explicit Party(unsigned id) : domain(memory, id) {
    const DomainScope scope(domain);
    domain.setLogLevel(kLogPanic);
    // The entity starts with a reference of its own, which is given up after init() has entered it
    // in the directory. The plain pointer in side therefore stays valid until removeFromDomain().
    side = Side::make(&memory, kRetained);
    side->init(0, 2);
    side->release();  // the directory holds it
    domain.finishPass();
  }
  // The stored event is dropped first, while the scope is open and the entity still exists. The
  // closing finishPass() lets the domain settle before its members are destroyed.
  ~Party() {
    const DomainScope scope(domain);
    side->last = nullptr;
    side->removeFromDomain();
    domain.finishPass();
  }
  // finishPass() comes while the scope is still open: it ends the pass of this domain and hands
  // over what f() has sent.
  template <class F>
  void run(F f) {
    const DomainScope scope(domain);
    f();
    domain.finishPass();
  }
  void pass() {
    run([this] { domain.handleAllEvents(); });
  }
  // Needs the scope of this party, since the message and its number come from this party's memory.
  // Callers therefore use it inside run() or under a DomainScope of their own.
  StandardMessage* number(int n, const Party& to) {
    return StandardMessage::newStandardMsg(&memory, 77, side->getEntityId(), to.side->getEntityId(), nullptr,
                                           Integer::newInteger(&memory, n));
  }
  // Declared before the domain, so that it is destroyed after it: the domain still gives blocks
  // back while it ends.
  MemoryManager memory;
  LockableDomain domain;
  Side* side;
};

class Parties : public testing::Test {
 protected:
  ~Parties() override {
    testing::internal::CaptureStdout();
    // The counter is static and outlives a test. The exchange reads it and sets it back to 0, so
    // that one test does not count the sends of another.
    EXPECT_EQ(AtomicQueue::numSharedSends.exchange(0), 0u);
    testing::internal::GetCapturedStdout();
  }
  // The ids matter to the tests: they appear in entity ids, in log lines and as explicit targets
  // of sends.
  Party dispatcher{1}, engine{2}, scheduler{5}, ui{9};
  void connect(Party& a, Party& b, bool backdoor = false) {
    a.domain.connectAsPrimaryToDomain(&b.domain, true, backdoor);
  }
};

TEST_F(Parties, EventsTakeTheirOwnWayOrThatOfTheDispatcher) {
  connect(dispatcher, engine);
  connect(dispatcher, ui);
  connect(engine, scheduler);
  connect(engine, ui);
  for (const bool force : {false, true}) {
    // When forced, the event for the user interface goes to the dispatcher and waits there, while
    // the one for the scheduler, to which the dispatcher has no link, still goes directly. Hence
    // the scheduler has two events after the second round and the user interface still one.
    engine.domain.setForceAllEventsToDispatcher(force);
    engine.run([&] {
      engine.domain.sendMessage(engine.number(9, ui));
      engine.domain.sendMessage(engine.number(5, scheduler));
      engine.domain.sendMessage(engine.number(2, engine));
      EXPECT_EQ(engine.side->numbers.back(), 2);  // at once
    });
    scheduler.pass();
    EXPECT_EQ(scheduler.side->numbers.size(), force ? 2u : 1u);
    ui.pass();
    EXPECT_EQ(ui.side->numbers.size(), 1u);  // forced: it is still with the dispatcher
  }
  // The dispatcher has to pass first: it forwards the waiting event, which the user interface can
  // then take in its own pass.
  dispatcher.pass();
  ui.pass();
  EXPECT_EQ(ui.side->numbers, (std::vector{9, 9}));
}

TEST_F(Parties, APassTakesItsSliceInOrder) {
  connect(dispatcher, engine);
  dispatcher.run([&] {
    for (int i = 0; i < 2500; ++i) dispatcher.domain.sendMessage(dispatcher.number(i, engine));
  });
  // A pass handles at most 1000 events and leaves the rest on the queue: 2500 events take passes
  // of 1000, 1000 and 500, and the fourth finds nothing.
  for (const unsigned slice : {1000u, 1000u, 500u, 0u}) {
    engine.pass();
    EXPECT_EQ(engine.domain.getNumEventsHandledLastCycle(), slice);
  }
  ASSERT_EQ(engine.side->numbers.size(), 2500u);
  for (int i = 0; i < 2500; ++i) EXPECT_EQ(engine.side->numbers[size_t(i)], i);
}

TEST_F(Parties, ALockedEngineHearsOnlyTheBackdoor) {
  connect(dispatcher, engine, true);
  engine.domain.locked = true;
  dispatcher.run([&] {
    dispatcher.domain.sendMessage(dispatcher.number(1, engine));
    dispatcher.domain.sendMessage(dispatcher.number(2, engine));
    dispatcher.domain.sendBackdoorEvent(dispatcher.number(3, engine), 2);
  });
  // The backdoor event was sent last but is heard first, since the lock holds back the ordinary
  // queue. Its callback opens the lock, and the same pass then goes on to 1 and 2, so the lock
  // must be looked at after the backdoor has been emptied.
  engine.side->then = [&](Event* event) {
    if (Side::numberOf(event) == 3) engine.domain.locked = false;
  };
  engine.pass();
  EXPECT_EQ(engine.side->numbers, (std::vector{3, 1, 2}));
}

TEST_F(Parties, APassBesideAChangingLinkLosesNothing) {
  connect(dispatcher, engine);
  std::atomic<bool> done{false};
  // Links and unlinks a third domain as fast as it can while the engine is in its passes, so that
  // the engine's set of connections changes under its event loop.
  std::thread linker([&] {
    while (!done) {
      scheduler.domain.connectAsPrimaryToDomain(&engine.domain, false, false);
      scheduler.domain.disconnectAsPrimaryFromDomain(&engine.domain);
    }
  });
  constexpr int kEvents = 20000;
  // The loop runs until the engine has heard all 20000 events. A lost event shows as a test that
  // does not end, not as a failed comparison.
  for (int sent = 0; int(engine.side->numbers.size()) < kEvents;) {
    dispatcher.run([&] {
      for (int i = 0; i < 10 && sent < kEvents; ++i) dispatcher.domain.sendMessage(dispatcher.number(sent++, engine));
    });
    engine.pass();
  }
  done = true;
  linker.join();
}

// As when an instance of a plug-in is closed: its memory ends long before the dispatcher.
TEST_F(Parties, AnEndedLinkKeepsNothing) {
  MemoryManager memory;
  for (int i = 0; i < 2; ++i) dispatcher.run([&] { dispatcher.number(i, engine); });  // the pool has its lists then
  const size_t before = dispatcher.memory.numLiveBlocks();
  {
    Domain instance(memory, 20);
    dispatcher.domain.connectAsPrimaryToDomain(&instance, false, true);
    // This event is addressed to the engine but sent explicitly to domain 20, and run() puts it on
    // the queue. With the messages below, the link then holds queued and still unsent events in
    // both directions when it is cut.
    dispatcher.run([&] { dispatcher.domain.sendEvent(dispatcher.number(1, engine), 20); });
    // Both scopes are declared after the instance and so close before it is destroyed, the inner
    // one of the dispatcher first.
    const DomainScope scope(instance);
    const auto message = [&] { return Message::newMsg(&memory, {}, domainEntity(1), 77, 0); };
    instance.sendMessage(message());
    instance.sendBackdoorEvent(message(), 1);
    instance.finishPass();
    instance.sendMessage(message());  // not on the queue yet
    const DomainScope primary(dispatcher.domain);
    dispatcher.domain.sendEvent(dispatcher.number(2, engine), 20);
    EXPECT_EQ(dispatcher.domain.getNumberOfConnections(), 1u);
    dispatcher.domain.disconnectAsPrimaryFromDomain(&instance);
    EXPECT_EQ(dispatcher.domain.getNumberOfConnections(), 0u);
  }
  // The instance must have taken all its blocks with it, since its memory ends here for good. The
  // dispatcher is given one more pass before its own count is compared.
  EXPECT_EQ(memory.numLiveBlocks(), 0u);
  dispatcher.pass();
  EXPECT_EQ(dispatcher.memory.numLiveBlocks(), before);
}

TEST_F(Parties, ABoundedQueueRefusesWhatIsTooMuch) {
  using quarlo_event::SharedEventQueue, quarlo_event::TestCommand;
  SharedEventQueue queue(4, &engine.domain, &ui.domain);
  // A refused command stays with the Ref, which frees it. A taken one is detached, since the queue
  // now owns that reference; detach() returns the pointer, which makes the result true.
  const auto add = [&](unsigned value) {
    Ref<TestCommand> command;
    engine.run([&] { command = TestCommand::newTestCommand(&engine.memory, value); });
    return queue.add(command) == SharedEventQueue::kTaken && command.detach();
  };
  testing::internal::CaptureStdout();
  // A queue made with size 4 holds three events, so the fourth is refused and reported with the
  // ids of both domains.
  for (const unsigned value : {1u, 2u, 3u, 4u}) EXPECT_EQ(add(value), value < 4);
  EXPECT_THAT(testing::internal::GetCapturedStdout(), testing::HasSubstr("queue overflow! srcDom: 2 trgDom: 9"));
  std::vector<unsigned> values;
  ui.run([&] {
    for (Event* event; queue.remove(&event) == SharedEventQueue::kTaken;) {
      // Taking an event off the queue moves it to the receiver's domain, but its home stays the
      // domain that made it. The single reference now belongs to the receiver.
      EXPECT_EQ(event->getDomainId(), 9u);
      EXPECT_EQ(event->getHomeDomainId(), 2u);
      EXPECT_EQ(event->refCount(), 1);
      values.push_back(TestCommand::cast(event)->value);
      // The first removal frees a place, so 5 fits in while the queue is being read and comes out
      // after 3.
      if (values.size() == 1) add(5);
    }
  });
  EXPECT_EQ(values, (std::vector{1u, 2u, 3u, 5u}));
}

TEST_F(Parties, SubscriptionsCanBeGivenAsObjects) {
  engine.run([&] {
    const entityId subject = engine.domain.getEntityId();
    auto* subscription =
        EventSubscription::newSubscription(&engine.memory, engine.side->getEntityId(), subject, 77, 0, 0);
    const auto tell = [&] { engine.domain.notify(Message::newMsg(&engine.memory, subject, {}, 77, 0)); };
    // The two calls to tell() send the same message, once with the subscription and once without;
    // only the first is heard, so 77 appears once.
    engine.domain.getNotificationManager().addEventSubscription(subscription);
    tell();
    engine.domain.getNotificationManager().removeEventSubscription(subscription);
    tell();
  });
  EXPECT_EQ(engine.side->numbers, std::vector{77});
}

TEST_F(Parties, MisuseIsReported) {
  Party window(60);
  // A Party logs at kLogPanic, which would hide the milder reports checked below.
  engine.domain.setLogLevel(kLogInfo);
  testing::internal::CaptureStdout();
  dispatcher.run([&] { engine.side->mm(); });  // as in an offline command: that is in order
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "");
  testing::internal::CaptureStdout();
  engine.run([&] {
    // The call reports the wrong domain but still returns a manager: that of the domain in scope,
    // not that of the window which owns the entity.
    EXPECT_EQ(window.side->mm(), &engine.memory);
    EXPECT_FALSE(engine.domain.findEntity(ui.side->getEntityId()));
    engine.domain.unSubscribeToEvent(engine.side->getEntityId(), engine.domain.getEntityId(), 77);
    engine.domain.getDirectory().setScopeOwner(5, engine.side);
  });
  const std::string log = testing::internal::GetCapturedStdout();
  for (const char* line : {"PANIC  Object.MM() UI WRONG DOM ours: 60 thread: 2", "getEntity, invalid domain: 9",
                           "cannot find subscriber list", "attempt to own an unallocated scope"})
    EXPECT_THAT(log, testing::HasSubstr(line));
}

TEST_F(Parties, AnEntityChangesItsScopeAndOwnsOneWhileItIsThere) {
  engine.run([&] {
    Directory& directory = engine.domain.getDirectory();
    const entityId old = engine.side->getEntityId();
    const unsigned scope = directory.allocNewScope();
    directory.setScopeOwner(scope, engine.side);
    EXPECT_EQ(directory.getScopeOwner(scope), engine.side);
    // The move changes the scope within the entity's id and keeps its type and number. The old id
    // finds nothing any more, and the ownership of the scope taken above is gone as well.
    engine.domain.setEntityScope(engine.side, int(scope));
    EXPECT_FALSE(engine.domain.findEntity(old));
    EXPECT_EQ(engine.domain.findEntity({2, uint16_t(scope), old.type, old.id}), engine.side);
    EXPECT_FALSE(directory.getScopeOwner(scope));
  });
}

TEST(Domains, PanWithEqualPower) {
  // The two sides are not exact mirrors: in the middle they differ by 0.0006, and at 1 the left
  // side still has 0.00157. The squares add up to about 1, as 0.7077 and 0.7071 give 1.0008.
  const float cases[][3] = {{0, 1, 0}, {0.5f, 0.7077f, 0.7071f}, {1, 0.00157f, 1}};
  for (const auto& [pan, left, right] : cases) {
    EXPECT_NEAR(Domain::equalPowerPanLeft(pan), left, 1e-4);
    EXPECT_NEAR(Domain::equalPowerPanRight(pan), right, 1e-4);
  }
}

TEST_F(Parties, WhatASenderKeepsIsCloned) {
  connect(engine, ui);
  Ref<String> live;
  engine.run([&] {
    live = String::newFromCString(&engine.memory, "of the model");
    engine.domain.sendMessage(StandardMessage::newStandardMsg(&engine.memory, 77, engine.side->getEntityId(),
                                                              ui.side->getEntityId(), nullptr, live));
  });
  ui.pass();
  // The engine still holds the string, so the receiver must get an equal object of its own. The
  // count of 1 shows that no reference to the original crossed over.
  auto* got = as<StandardMessage>(ui.side->last.get())->getValue();
  EXPECT_NE(got, live);
  EXPECT_TRUE(live->equals(got));
  EXPECT_EQ(live->refCount(), 1);
  const DomainScope scope(engine.domain);
  live = nullptr;
}

TEST_F(Parties, SubscribersAcrossDomainsHearOnceEach) {
  connect(engine, ui);
  const entityId subject = engine.side->getEntityId(), first = ui.side->getEntityId();
  Ref<Side> second;
  ui.run([&] {
    second = Side::make(&ui.memory);
    second->init(0, 2);
    // Subscribing twice to the same change must not make it heard twice.
    for (int i = 0; i < 2; ++i) ui.domain.subscribeToPropertyChange(first, subject, 12);
    ui.domain.subscribeToPropertyChange(second->getEntityId(), subject, 12);
    ui.domain.subscribeToEvent(first, subject, 1113);
    ui.domain.subscribeToEvent(second->getEntityId(), subject, 1113);
  });
  const auto publish = [&] {
    engine.run([&] {
      // The subscriptions are made in the other domain, so the engine first has to handle the
      // events that tell it of them. Without this the first publication would find no subscriber.
      engine.domain.handleAllEvents();
      engine.domain.notifyPropertyChanged(subject, 12, nullptr, Integer::newInteger(&engine.memory, 4));
      engine.domain.notifyPropertyChanged(subject, 13, nullptr, nullptr);
      engine.domain.notify(Message::newMsg(&engine.memory, subject, {}, 1113, 0));
    });
    ui.pass();
  };
  publish();
  EXPECT_EQ(ui.side->numbers, (std::vector{3001, 1113}));
  EXPECT_EQ(second->numbers, (std::vector{3001, 1113}));
  // The engine counts one subscriber although two entities listen: it sends one event per domain,
  // and the user interface spreads it among its own.
  EXPECT_EQ(engine.domain.numSubscribersForPropertyChange(subject, 12), 1u);  // the user interface as a whole

  ui.run([&] { ui.domain.unSubscribeToEvent(first, subject, 1113); });  // the other still listens
  // Withdrawing one listener must not end the subscription of the whole domain: the first entity
  // gets only the property change now, the second still gets both.
  publish();
  EXPECT_EQ(ui.side->numbers, (std::vector{3001, 1113, 3001}));
  EXPECT_EQ(second->numbers, (std::vector{3001, 1113, 3001, 1113}));
  ui.run([&] {
    second->removeFromDomain();
    second->last = nullptr;
    second = nullptr;
  });
}

TEST_F(Parties, WhoIsAskedDirectlyIsNotToldTwice) {
  engine.run([&] {
    const entityId me = engine.side->getEntityId(), subject{2, 0, 4, 1};
    engine.domain.subscribeToEvent(me, subject, 1116);
    Message* moved = Message::newMsg(&engine.memory, subject, me, 1116, 7);
    // The message names the subscriber as its target, so notify() passes it over and leaves the
    // delivery to sendMessage(). Together they give one event and not two.
    engine.domain.notify(moved);
    EXPECT_TRUE(engine.side->numbers.empty());
    engine.domain.sendMessage(moved);
    EXPECT_EQ(engine.side->numbers.size(), 1u);
  });
}

class Fader : public Class<Fader, Entity> {
 public:
  static constexpr ClassInfo kClass{typeCode("fadr"), "Fader", "Fader"};
  // Property 5 is the one that can be read; other ids yield null. The setter does not look at the
  // id.
  Object* getProperty(unsigned id, int index, Object*) override { return id == 5 ? level.get() : nullptr; }
  void setProperty(unsigned id, int index, Object* value, Object*) override { level = Integer::cast(value); }
  Ref<Integer> level;
};

TEST_F(Parties, PropertiesAreSetAndAskedForAcrossDomains) {
  using quarlo_event::PropertyCommand;
  connect(ui, engine);
  Ref<Fader> fader;
  engine.run([&] {
    fader = Fader::make(&engine.memory);
    fader->init(0, 2);
  });
  ui.run([&] {
    const entityId me = ui.side->getEntityId(), it = fader->getEntityId();
    // The commands are handled in the order in which they are sent, so the question about property
    // 5 already sees 70. Of the three, this question is the only one that is answered: setting
    // sends nothing back to a sender that has not subscribed.
    ui.domain.sendCommand(
        PropertyCommand::newSetPropertyCmd(&ui.memory, me, it, 5, nullptr, Integer::newInteger(&ui.memory, 70)));
    ui.domain.sendCommand(PropertyCommand::newGetPropertyCmd(&ui.memory, me, it, 5));
    ui.domain.sendCommand(PropertyCommand::newGetPropertyCmd(&ui.memory, me, it, 6));  // there is none: no answer
  });
  engine.pass();
  ui.pass();
  ASSERT_EQ(ui.side->numbers, std::vector{3001});
  auto* answer = PropertyChangedMessage::cast(ui.side->last);
  EXPECT_EQ(Integer::cast(answer->value)->getIntValue(), 70);
  EXPECT_NE(answer->value, fader->level);  // the fader keeps its own
  engine.run([&] {
    fader->removeFromDomain();
    fader = nullptr;
  });
}

TEST_F(Parties, TheUserIsToldInTheWindowThatIsThere) {
  Party plugin(63);
  connect(engine, plugin);
  std::string text;
  entityId target;
  // The engine has no link to the domain 9 here, so the message has to find the window 63. It is
  // addressed to the domain's own entity, which is why the domain's handler gets it.
  plugin.domain.registerEventHandlerProc([&](Event* event) {
    text = String::cast(as<StandardMessage>(event)->getValue())->str();
    target = event->getTargetEid();
  });
  testing::internal::CaptureStdout();
  engine.run([&] { engine.domain.userError("could not open %s: 100%% wrong\n", "x.kmp"); });
  EXPECT_NE(testing::internal::GetCapturedStdout().find("UERR could not open x.kmp: 100% wrong"), std::string::npos);
  plugin.pass();
  EXPECT_EQ(text, "could not open x.kmp: 100% wrong\n");
  EXPECT_EQ(target, domainEntity(63));
}

TEST_F(Parties, TheUserIsToldByTheWindowsThemselvesAndThroughTheDispatcher) {
  connect(dispatcher, ui);
  connect(dispatcher, engine);
  // The engine is not linked to the user interface, so its message needs a pass of the dispatcher
  // before that of the user interface.
  engine.domain.setForceAllEventsToDispatcher(true);
  std::vector<std::string> told;
  ui.domain.registerEventHandlerProc(
      [&](Event* event) { told.push_back(String::cast(as<StandardMessage>(event)->getValue())->str()); });
  testing::internal::CaptureStdout();
  ui.run([&] { ui.domain.userError("no sample"); });
  engine.run([&] { engine.domain.userError("no take"); });
  dispatcher.pass();
  ui.pass();
  testing::internal::GetCapturedStdout();
  EXPECT_EQ(told, (std::vector<std::string>{"no sample", "no take"}));
}

TEST_F(Parties, LogLinesCarryDomainTimeAndLevel) {
  engine.domain.setLogLevel(kLogError);
  testing::internal::CaptureStdout();
  engine.run([&] {
    engine.side->warn("not written\n");
    engine.side->error("written %d\n", 5);
    // The text arrives already finished and must be printed as it is: its percent signs are not to
    // be read as a format again.
    auto* forwarded = StandardMessage::newStandardMsg(&engine.memory, 105, {}, domainEntity(2), nullptr,
                                                      String::newFromCString(&engine.memory, "as it stands: %d %s\n"));
    engine.domain.sendMessage(forwarded);
  });
  const std::string lines = testing::internal::GetCapturedStdout();
  EXPECT_THAT(lines, testing::MatchesRegex("\\[  2\\] ..:..:.. ERR  written 5\n"
                                           "\\[  2\\] ..:..:.. ERR  as it stands: %d %s\n"));
}

// What an entity of the engine does in a busy pass.
class Busy : public Class<Busy, Entity> {
 public:
  static constexpr ClassInfo kClass{typeCode("busy"), "Busy", "Busy"};
  void handleEvent(Event* event) override {
    auto* message = StandardMessage::cast(event);
    const int n = Integer::cast(message->getValue())->getIntValue();
    // The keys repeat after 5000 events, so the map stops growing while its values go on being
    // replaced. The text is long enough to need storage beyond the string object.
    values->put(Integer::newInteger(mm(), n % 5000), String::newFromCString(mm(), "a text too long for its object"));
    getDomain()->sendMessage(StandardMessage::newStandardMsg(mm(), 77, getEntityId(), message->getSourceEid(), nullptr,
                                                             values->get(n % 5000)));
    getDomain()->notifyPropertyChanged(getEntityId(), 12, nullptr, Integer::newInteger(mm(), n));
    if (n % 100 == 0) error("event %d of %f\n", n, 0.5);
  }
  Ref<HashMap> values;
};

TEST_F(Parties, AWarmRealtimeDomainAsksTheSystemForNothing) {
  connect(dispatcher, engine);
  Ref<Busy> busy;
  engine.run([&] {
    busy = Busy::make(&engine.memory);
    busy->init(0, 2);
    busy->values = HashMap::newHashMap(&engine.memory);
  });
  dispatcher.run(
      [&] { dispatcher.domain.subscribeToPropertyChange(dispatcher.side->getEntityId(), busy->getEntityId(), 12); });
  engine.domain.setLogLevel(kLogError);
  // The engine becomes realtime only after its entity and map have been built.
  engine.domain.setRealtime();
  RealtimeFaults faults;
  testing::internal::CaptureStdout();
  int sent = 0;
  for (int pass = 0; pass < 1500; ++pass) {
    dispatcher.run([&] {
      for (int i = 0; i < 20; ++i) {
        dispatcher.domain.sendMessage(
            StandardMessage::newStandardMsg(&dispatcher.memory, 77, dispatcher.side->getEntityId(), busy->getEntityId(),
                                            nullptr, Integer::newInteger(&dispatcher.memory, sent++)));
      }
    });
    // The first 500 passes bring 10000 events, which use each of the 5000 keys twice before the
    // guard starts. The guard covers the engine's pass alone and is reset before the dispatcher
    // works, since the dispatcher may ask the system for memory.
    std::optional<RealtimeScope> guard;
    if (pass >= 500) guard.emplace(faults);
    engine.pass();
    guard.reset();
    dispatcher.pass();
    dispatcher.domain.service();
  }
  EXPECT_NE(testing::internal::GetCapturedStdout().find("event 100 of 0.5"), std::string::npos);
  EXPECT_EQ(faults.total(), 0);
  // Each of the 30000 events comes back twice, as an answer and as a property change, which makes
  // 60000.
  EXPECT_EQ(dispatcher.side->numbers.size(), 2u * 1500 * 20);
  engine.run([&] {
    busy->removeFromDomain();
    busy = nullptr;
  });
}

class Directories : public DomainFixture {
 protected:
  entityId add(int scope, unsigned type, unsigned id = 0) {
    Side* side = Side::make(mm());
    // An id of 0 stands for "none given" and leaves the choice to the directory.
    id ? side->init(scope, type, id) : side->init(scope, type);
    sides.push_back(side);
    return side->getEntityId();
  }
  ~Directories() override {
    domain->setLogLevel(LogLevel(9));
    // The list also holds sides whose init was refused because the id was taken; they are removed
    // like the others.
    for (Side* side : sides) side->removeFromDomain();
  }
  std::vector<Ref<Side>> sides;
};

TEST_F(Directories, IdsGoOnAboveThoseThatWereGiven) {
  EXPECT_EQ(add(0, 2), (entityId{2, 0, 2, 1}));
  EXPECT_EQ(add(0, 3), (entityId{2, 0, 3, 1}));
  EXPECT_EQ(add(0, 2, 5), (entityId{2, 0, 2, 5}));
  // Numbers are counted for each type within a scope. After the given 5 the next one is 7, so the
  // count goes on above it and does not fill the gap from 2 to 4.
  EXPECT_EQ(add(0, 2), (entityId{2, 0, 2, 7}));
  domain->setLogLevel(LogLevel(9));
  EXPECT_EQ(add(0, 2, 5), entityId());  // taken
  const unsigned scope = domain->getDirectory().allocNewScope();
  EXPECT_EQ(scope, 1u);
  domain->getDirectory().pushDefaultScope(scope);
  // A scope of -1 means the default scope, here the pushed scope 1, where the numbers begin at 1
  // again.
  EXPECT_EQ(add(-1, 2), (entityId{2, 1, 2, 1}));
  domain->getDirectory().popDefaultScope();
  EXPECT_EQ(domain->getDirectory().getDefaultScope(), 0u);
  EXPECT_FALSE(domain->findEntity({9, 0, 2, 1}));
}

TEST_F(Directories, AnEntityThatMovesIsFoundWhereItIs) {
  MemoryManager otherMemory;
  {
    Domain other(otherMemory, 9);
    domain->connectAsPrimaryToDomain(&other, false, false);
    Side* side = Side::make(mm());
    side->init(0, 4);
    const entityId old = side->getEntityId();
    // Unlike a string that the sender keeps, an entity sent as a value moves: its old id is gone
    // after the pass, and the other domain finds it under the same scope, type and number with its
    // own domain id.
    domain->sendMessage(StandardMessage::newStandardMsg(mm(), 1, {}, domainEntity(9), nullptr, side));
    pass();
    EXPECT_FALSE(domain->findEntity(old));
    {
      const DomainScope there(other);
      other.registerEventHandlerProc([](Event*) {});
      other.handleAllEvents();
      Entity* found = other.findEntity({9, old.scope, old.type, old.id});
      ASSERT_TRUE(found);
      found->removeFromDomain();
      other.finishPass();
    }
    domain->disconnectAsPrimaryFromDomain(&other);
  }
  domain->finishPass();
}

TEST_F(Directories, WhatAReaderMaySeeStaysUntilTheHoldEnds) {
  Ref<String> old = String::newFromCString(mm(), "the model");
  pass();
  const size_t before = memory.numLiveBlocks();
  memory.hold();
  // The string is older than the hold, so dropping its last reference does not free its block yet;
  // the count stays the same until the hold ends.
  old = nullptr;
  EXPECT_EQ(memory.numLiveBlocks(), before);
  for (int i = 0; i < 100000; ++i) {  // what came later goes at once: a long save costs no memory
    String::newFromCString(mm(), "an event of these passes, longer than a short text");
    if (i % 100 == 0) pass();
  }
  pass();
  // The 100000 strings made during the hold have been freed along the way, so fewer than ten extra
  // blocks remain.
  const size_t held = memory.numLiveBlocks();
  EXPECT_LT(held, before + 10);
  memory.endHold();
  EXPECT_LT(memory.numLiveBlocks(), held);
}

}  // namespace
}  // namespace quarlo_base
