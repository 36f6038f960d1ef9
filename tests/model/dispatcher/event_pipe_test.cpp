/*
 * Sends seven messages with lists of very different length through one EventPipe and reads them
 * from another, both on the same channel within one process. The sizes must come out complete and
 * in the order they were sent. Since the largest list alone has 5000 texts of 70 characters,
 * 350000 bytes, flush() and receive() have to take turns.
 */
#include "model/dispatcher/panel/event_pipe.h"

#include <gtest/gtest.h>

#include "model/library/class_register.h"
#include "model/runtime/base/domain.h"
#include "model/runtime/events/standard.h"

namespace {

// More than the pipe holds at once, and records of more than a message can be.
TEST(EventPipe, KeepsEveryRecordAndTheirOrder) {
  using quarlo_event::StandardMessage;
  using quarlo_model::EventPipe;
  quarlo_model::registerClasses();
  quarlo_base::MemoryManager memory;
  quarlo_base::Domain domain(memory, quarlo_base::kUiDomain);
  const quarlo_base::DomainScope scope(domain);
  constexpr unsigned kPipes[] = {65536};
  // The process id keeps test runs that happen at the same time apart.
  const std::string signature = "pipe" + std::to_string(getpid());
  const auto device = platform::PanelChannel::create(signature, kPipes),
             panel = platform::PanelChannel::attach(signature);
  device->state();
  ASSERT_EQ(panel->state(), platform::ChannelState::connected);
  EventPipe out(*device), in(*panel);

  std::vector<size_t> sent, received;
  for (const size_t texts : {1, 300, 5000, 1, 700, 600, 2}) {
    auto* list = quarlo_base::ArrayList::newArray(&memory, texts);
    while (list->size() < texts) list->add(quarlo_base::String::newFromCString(&memory, std::string(70, 'x')));
    out.send(StandardMessage::newStandardMsg(&memory, 1, {}, {}, nullptr, list));
    sent.push_back(texts);
  }
  // receive() also runs after the flush() that reports the end, which picks up the last part.
  for (bool done = false; !done;) {
    done = out.flush();
    in.receive(&memory, [&](quarlo_base::Object* record) {
      const auto* message = dynamic_cast<StandardMessage*>(record);
      // A record of the wrong type counts as 0, which no sent list has.
      received.push_back(message ? as<quarlo_base::ArrayList>(message->getValue())->size() : 0);
    });
  }
  EXPECT_EQ(received, sent);
  EXPECT_FALSE(in.takeQuitRequest());
}

}  // namespace
