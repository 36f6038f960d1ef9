/*
 * Checks the MIDI parts that need no server: LocalMidi, which passes messages between ports in
 * memory, the MidiQueue that holds messages until they are due, the MidiSender that sends them
 * from a queue of its own, and the naming of ports. The times given to LocalMidi and MidiQueue are
 * plain numbers, so those tests do not depend on a clock. The sender's test uses the host's clock
 * and checks that nothing goes out early; how late it was is just recorded.
 */
#include "platform/midi.h"

#include <gmock/gmock.h>

#include <algorithm>

#include "platform/host_time.h"
#include "platform/midi_names.h"
#include "platform/midi_queue.h"
#include "platform/midi_sender.h"

using namespace platform;
using testing::ElementsAre;

namespace {
using Bytes = std::vector<uint8_t>;
struct Heard {
  uint32_t tag;
  uint64_t hostNs;
  Bytes bytes;
  bool operator==(const Heard&) const = default;
};
// The context is the vector to fill. The bytes are copied, as the span is merely a view of them.
void hear(void* context, uint32_t tag, uint64_t hostNs, std::span<const uint8_t> bytes) {
  static_cast<std::vector<Heard>*>(context)->push_back({tag, hostNs, {bytes.begin(), bytes.end()}});
}

TEST(LocalMidi, DeliversConnectedSourcesOnly) {
  LocalMidi midi;
  EXPECT_FALSE(midi.takeSetupChanged());
  const uint32_t keys = midi.addSource("Keys"), pads = midi.addSource("Pads");
  EXPECT_TRUE(midi.takeSetupChanged());
  // Asking also clears the news, so a second look finds none.
  EXPECT_FALSE(midi.takeSetupChanged());

  std::vector<Heard> dispatcher, engine;
  auto first = midi.openInput(hear, &dispatcher), second = midi.openInput(hear, &engine);
  first->connect(keys, 7);
  first->connect(keys, 8);  // a second time changes the tag
  second->connect(keys, 1);
  second->connect(pads, 2);
  midi.play(keys, Bytes{0x90, 60, 100}, 1000);
  midi.play(pads, Bytes{0xf8}, 2000);
  second->disconnect(keys);
  midi.play(keys, Bytes{0x80, 60, 0}, 3000);
  // Closing an input ends its connections. Nobody hears the next message, as the second input has
  // already let go of the keys.
  first.reset();
  midi.play(keys, Bytes{0xfe}, 4000);
  EXPECT_THAT(dispatcher, ElementsAre(Heard{8, 1000, {0x90, 60, 100}}, Heard{8, 3000, {0x80, 60, 0}}));
  EXPECT_THAT(engine, ElementsAre(Heard{1, 1000, {0x90, 60, 100}}, Heard{2, 2000, {0xf8}}));

  // 127 addresses beside the pads make 128 connections, the most an input takes; the keys' place
  // was free again. An address without a source is accepted too.
  for (uint32_t address = 1000; address < 1127; ++address) EXPECT_TRUE(second->connect(address, 0));
  EXPECT_FALSE(second->connect(5000, 0));
}

TEST(LocalMidi, ShowsWhatWasSentInOrderOfDueTime) {
  auto midi = std::make_unique<LocalMidi>();
  const uint32_t synth = midi->addDestination("Synth");
  EXPECT_EQ(midi->openOutput(99), nullptr);
  auto one = midi->openOutput(synth), two = midi->openOutput(synth), own = midi->publishSource("Kaleidorum Out 1");
  EXPECT_EQ(midi->destinations().size(), 1u);
  EXPECT_TRUE(midi->sources().empty());  // our own are not listed
  // Posted out of order and through two outputs, but sent() sorts by due time and hands each
  // message over once. Closing an output loses nothing that it took.
  one->post(300, Bytes{0x80, 60, 0});
  two->post(200, Bytes{0xb0, 1, 2});
  one->post(100, Bytes{0x90, 60, 1});
  one.reset();
  own->post(5, Bytes{0xfa});
  EXPECT_THAT(midi->sent(synth),
              ElementsAre(TimedMidi{100, {0x90, 60, 1}}, TimedMidi{200, {0xb0, 1, 2}}, TimedMidi{300, {0x80, 60, 0}}));
  EXPECT_TRUE(midi->sent(synth).empty());
  EXPECT_THAT(midi->published("Kaleidorum Out 1"), ElementsAre(TimedMidi{5, {0xfa}}));
  midi->remove(synth);
  EXPECT_TRUE(two->post(1, Bytes{0xfa}));  // a vanished port takes and drops
  // Outputs may outlive the LocalMidi that made them; they still accept messages.
  midi.reset();
  EXPECT_TRUE(own->post(1, Bytes{0xfa}));
}

TEST(MidiQueue, KeepsEveryMessageWholeWhileTheRingTurns) {
  MidiQueue queue(4096);
  uint32_t random = 1, posted = 0, taken = 0;
  std::vector<uint32_t> waiting(1, 0);
  for (int round = 0; round < 20000; ++round) {
    random = random * 1664525 + 1013904223;
    // 1 to 90 bytes, each holding the low byte of the message's number, so a torn or mixed message
    // shows.
    Bytes message(1 + random % 90, uint8_t(posted));
    // A refused message does not use up its number, so the numbers taken must follow each other
    // without a gap.
    if (queue.post(posted, message)) ++posted;
    // The top four bits give 0 to 15, so it sends in about 3 of 16 rounds and messages pile up in
    // between.
    if (random >> 28 > 2) continue;
    // The limit itself is not sent, so the last three messages stay in the queue. min keeps the
    // subtraction from wrapping below zero at the start.
    queue.sendUntil(posted - std::min(posted, 3u), [&](uint64_t due, std::span<const uint8_t> bytes) {
      EXPECT_EQ(due, taken);
      for (uint8_t byte : bytes) EXPECT_EQ(byte, uint8_t(taken));
      ++taken;
      return true;
    });
  }
  EXPECT_GT(taken, 15000u);
}

TEST(MidiQueue, HoldsBackWhatIsNotDueOrNotTaken) {
  MidiQueue queue;
  // 23,100 bytes that are due late. The messages posted after them are due sooner and must
  // overtake them.
  for (int i = 0; i < 300; ++i) ASSERT_TRUE(queue.post(1000, Bytes(77, 0xf0)));
  queue.post(0, Bytes{1});
  queue.post(500, Bytes{2});
  queue.post(500, Bytes{3});
  Bytes sent;
  bool ready = true;
  const auto send = [&](uint64_t, std::span<const uint8_t> bytes) {
    if (ready) sent.push_back(bytes[0]);
    return ready;
  };
  // What is due at 500 stays: a message goes only when its time is below the limit, as the next
  // calls with 501 show.
  queue.sendUntil(500, send);
  EXPECT_THAT(sent, ElementsAre(1));
  // A message that is not taken stays at the front, so 2 and 3 come later in the order in which
  // they were posted.
  ready = false;
  queue.sendUntil(501, send);
  ready = true;
  queue.sendUntil(501, send);
  EXPECT_THAT(sent, ElementsAre(1, 2, 3));
  EXPECT_EQ(queue.nextDue(), 1000u);
  queue.close();
  // Closing does not discard the 300 messages still waiting.
  EXPECT_FALSE(queue.finished());
  EXPECT_FALSE(queue.post(1, Bytes(100'000, 0)));
}

TEST(MidiSender, SendsWhenDueAndTriesABusyDeviceAgain) {
  std::vector<std::pair<uint8_t, uint64_t>> sent;
  int refusals = 3;
  std::vector<uint64_t> due;
  {
    MidiSender sender;
    const auto out = sender.open([&](std::span<const uint8_t> message) {
      // Only message 0 reaches the counter: it is refused three times and taken at the fourth try.
      if (message[0] == 0 && refusals-- > 0) return false;
      sent.emplace_back(message[0], hostTime());
      return true;
    });
    const uint64_t begin = hostTime();
    // As 37 and 100 have no common factor, i · 37 % 100 hits each of 0 to 99 once: all times
    // differ, 0.7 ms apart up to 69.3 ms, and are posted out of order.
    for (unsigned i = 0; i < 100; ++i) due.push_back(begin + (i * 37 % 100) * 700'000);
    for (unsigned i = 0; i < 100; ++i) out->post(due[i], Bytes{uint8_t(i)});
  }  // closed at once: what waits is sent all the same
  ASSERT_EQ(sent.size(), 100u);
  std::vector<uint64_t> late;
  for (const auto& [number, time] : sent) {
    EXPECT_GE(time, due[number]);
    late.push_back(time - due[number]);
  }
  std::sort(late.begin(), late.end());
  RecordProperty("median_late_us", int(late[50] / 1000));
  RecordProperty("worst_late_us", int(late[99] / 1000));
}

TEST(MidiNames, AreFreeOfNumbersThatChange) {
  const auto name = [](const char* client, const char* port) { return describeMidiPorts({{client, port, 1}})[0].name; };
  // The client's name goes in front unless the port's name already begins with it. Numbers such as
  // (4711:0) and [20] are cut out, while the (2) of a port's own name stays.
  EXPECT_EQ(name("Launchpad Mini", "Launchpad Mini MIDI 1"), "Launchpad Mini MIDI 1");
  EXPECT_EQ(name("Keys", "Port 2"), "Keys Port 2");
  EXPECT_EQ(name("Synth (4711)", "Synth input port (4711:0)"), "Synth input port");
  EXPECT_EQ(name("a2j", "Keys [20] (capture): Keys MIDI 1"), "a2j Keys (capture): Keys MIDI 1");
  EXPECT_EQ(name("Keys", "Keys (2)"), "Keys (2)");

  // The third value and the order of the list differ before and after. The id must depend on the
  // names and, among equal ones, on which comes first.
  const auto before = describeMidiPorts({{"Keys", "A", 128}, {"Keys", "A", 129}, {"Pads", "B", 130}});
  const auto after = describeMidiPorts({{"Pads", "B", 14}, {"Keys", "A", 15}, {"Keys", "A", 16}});
  EXPECT_EQ(before[0].uniqueId, after[1].uniqueId);
  EXPECT_EQ(before[1].uniqueId, after[2].uniqueId);
  EXPECT_EQ(before[2].uniqueId, after[0].uniqueId);
  EXPECT_NE(before[0].uniqueId, before[1].uniqueId);
}

}  // namespace
