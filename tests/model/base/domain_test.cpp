/*
 * Tests how domains pass events. In the first test a counter in one domain sends numbered messages
 * to an echo in another, which runs on its own thread, and checks that they come back in order;
 * afterwards both memory managers must have no blocks left. The second test stays within one
 * domain and looks at a handler that unregisters itself while it runs.
 */
#include "model/base/domain.h"

#include <gtest/gtest.h>

#include <thread>

#include "model/base/array_list.h"
#include "model/base/pointer_ref.h"
#include "model/base/string.h"
#include "model/base/values.h"
#include "model/events/property.h"
#include "support/domain_fixture.h"

namespace quarlo_base {
namespace {

using quarlo_event::PropertyChangedMessage;
using quarlo_event::StandardMessage;
using quarlo_primitive::domainEntity;

// Sends back each number that it gets, with a text beside it.
class Echo : public Class<Echo, Entity> {
 public:
  static constexpr ClassInfo kClass{typeCode("echo"), "Echo", "Echo"};
  void handleEvent(Event* event) override {
    auto* message = StandardMessage::cast(event);
    // The answer takes its type and value from the message and goes to whoever sent it, so the
    // number travels out and back.
    auto* answer = StandardMessage::newStandardMsg(mm(), event->getEventType(), getEntityId(), message->getSourceEid(),
                                                   String::newFromCString(mm(), "back"), message->getValue());
    getDomain()->sendMessage(answer);
  }
};

class Counter : public Class<Counter, Entity> {
 public:
  static constexpr ClassInfo kClass{typeCode("cntr"), "Counter", "Counter"};
  void handleEvent(Event* event) override {
    auto* value = dynamic_cast<Integer*>(StandardMessage::cast(event)->getValue());
    // The answers have to carry 0, 1, 2 and so on. One that is missing, doubled or without an
    // Integer makes inOrder false, and it stays false.
    inOrder = inOrder && value && value->getIntValue() == count;
    ++count;
  }
  int count = 0;
  bool inOrder = true;
};

TEST(Domains, ExchangeObjectsBetweenThreads) {
  constexpr int kMessages = 100000;
  // Declared outside the block, so that they outlive the domains and can be counted once those are
  // gone.
  MemoryManager memoryA, memoryB;
  {
    Domain a(memoryA, 2), b(memoryB, 9);
    a.setLogLevel(kLogError);
    b.setLogLevel(kLogError);
    a.connectAsPrimaryToDomain(&b, true, true);
    entityId echoId;
    std::atomic<bool> done{false};
    {
      // This thread leaves the scope of b before the other thread starts and enters it.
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
      // Sends at most 50 messages a pass and handles answers in between, so the sending takes at
      // least 2000 passes. The loop ends when all the answers are in, not when all is sent.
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
    // The other thread works in b until it is joined, so the domains are separated after that.
    other.join();
    a.disconnectAsPrimaryFromDomain(&b);
  }
  EXPECT_EQ(memoryA.numLiveBlocks(), 0u);
  EXPECT_EQ(memoryB.numLiveBlocks(), 0u);
  EXPECT_EQ(memoryA.memoryCheck() + memoryB.memoryCheck(), 0u);
}

TEST(Domains, ControllersHearEventsThroughAPointerRef) {
  MemoryManager memory;
  Domain domain(memory, 9);
  const DomainScope scope(domain);
  int heard = 0;
  // Declared before it is assigned, because the handler refers to it.
  Ref<PointerRef> ref;
  ref = PointerRef::newPointerRef(&memory, [&](Event* event) {
    heard += int(event->getEventType());
    ref->registerEventHandlerProc(nullptr);
  });
  domain.sendMessage(Message::newMsg(&memory, {}, ref->getEntityId(), 7, 0));
  domain.sendMessage(Message::newMsg(&memory, {}, ref->getEntityId(), 7, 0));
  // The first message adds 7 and removes the handler; if the second were heard too, the sum would
  // be 14. Nothing here handles a queue, so the test expects sendMessage to deliver within the
  // domain before it returns.
  EXPECT_EQ(heard, 7);
  ref->removeFromDomain();
  ref = nullptr;
}

}  // namespace
}  // namespace quarlo_base
