/*
 * Tests OSC at two levels: the reader and writer on bare bytes, and the tool that sends and
 * receives over UDP. The codec tests go through every message of a packet, including cut and
 * damaged ones. The tool tests drive a socket loop by hand, so nothing arrives until the loop is
 * turned. What the tool reports goes to a listener that writes it down as words, and the tests
 * compare those words in order.
 */
#include "model/media/osc/osc_tool.h"

#include <gmock/gmock.h>

#include "model/runtime/base/values.h"
#include "model/runtime/events/midi_event.h"
#include "model/runtime/primitive/param_value_array.h"
#include "support/domain_fixture.h"
#include "support/udp_peer.h"

namespace quarlo_model {
namespace {

using quarlo_base::Event;
using quarlo_base::Integer;
using quarlo_event::OscEventReader;
using quarlo_event::OscEventWriter;
using quarlo_event::StandardMessage;
using testing::ElementsAre;

// Writes down what a socket tells it, in words.
class Listener : public quarlo_base::Class<Listener, Entity> {
 public:
  static constexpr quarlo_base::ClassInfo kClass{quarlo_base::typeCode("tlis"), "Listener", "Listener"};
  void handleEvent(Event* event) override {
    const auto* message = StandardMessage::cast(event);
    const auto* osc = dynamic_cast<const OscEvent*>(message->getValue());
    const auto* code = dynamic_cast<const Integer*>(message->getValue());
    // An OSC message is noted by its address, anything else by its event type, with the code after
    // a colon if an integer came along.
    heard.push_back(osc    ? osc->getAddress()->str()
                    : code ? std::to_string(event->getEventType()) + ": " + std::to_string(code->getIntValue())
                           : std::to_string(event->getEventType()));
  }
  std::vector<std::string> heard;
};

class OscCodec : public DomainFixture {
 protected:
  // Goes from one bundle element to the next and stops at the first that yields no event, so the
  // elements behind a bad one are not read.
  std::vector<OscEvent*> read(std::string_view bytes) {
    OscEventReader reader;
    reader.setBuffer({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()});
    std::vector<OscEvent*> events;
    int error = 0;
    do {
      OscEvent* event = reader.parseStream(mm(), error);
      if (!event) break;
      events.push_back(event);
    } while (reader.moveToNextBundleElement());
    return events;
  }
};

TEST_F(OscCodec, ReadsWhatItsTypesSay) {
  // A format of 0 means that no event comes out: for a blob, for no arguments, and for types
  // without their leading comma. The two words of the ",d" case are the halves of the double 0.5,
  // the high one first.
  const struct {
    std::string types, arguments;
    unsigned format;
    std::vector<float> numbers;
  } cases[] = {
      {",f", oscNumber(0.5f), OscEvent::kOneNumber, {0.5f}},
      {",d", oscNumber(0x3FE00000u) + oscNumber(0u), OscEvent::kOneNumber, {0.5f}},
      {",ff", oscNumber(0.25f) + oscNumber(-1.f), OscEvent::kTwoNumbers, {0.25f, -1}},
      {",i", oscNumber(uint32_t(-3)), OscEvent::kNumbers, {-3}},
      {",fsi", oscNumber(1.5f) + oscText("text") + oscNumber(7u), OscEvent::kNumbers, {1.5f, 7}},
      {",b", oscNumber(4u) + "blob", 0, {}},
      {",", "", 0, {}},
      {"f", oscNumber(0.5f), 0, {}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.types);
    const auto events = read(oscText("/a") + oscText(c.types) + c.arguments);
    ASSERT_EQ(events.size(), c.format ? 1u : 0u);
    if (!c.format) continue;
    EXPECT_EQ(events[0]->getArgFormat(), c.format);
    std::vector<float> numbers{events[0]->getNumericArgument1(), events[0]->getNumericArgument2()};
    numbers.resize(c.numbers.size());
    // Events of the format kNumbers keep their values in a list, so the two read above are
    // replaced. In ",fsi" the text is skipped, which leaves 1.5 and 7.
    if (const auto* list = dynamic_cast<const ParamValueArray*>(events[0]->getArgument(0)))
      for (size_t i = 0; i < c.numbers.size(); ++i) numbers[i] = list->get(i).floatValue;
    EXPECT_EQ(numbers, c.numbers);
  }

  // Four bytes: a port, then the MIDI message itself, with status 0x90 for a note-on and 0x3C for
  // note 60.
  const auto midi = read(oscText("/m") + oscText(",m") + "\x01\x90\x3C\x64");
  ASSERT_EQ(midi.size(), 1u);
  const auto* note = dynamic_cast<const quarlo_event::MidiEvent*>(midi[0]->getArgument(0));
  EXPECT_EQ(note->getEventType(), unsigned(quarlo_event::kNoteOn));
  EXPECT_EQ(note->getNoteNum(), 60);
}

TEST_F(OscCodec, NoBytesLeadAstray) {
  const std::string bundle = oscBundle({oscMessage("/first", 1), oscMessage("/second", 2), oscMessage("/third", 3)});
  EXPECT_EQ(read(bundle).size(), 3u);
  // Whatever the cut, the third message lacks at least its last byte, so two is the most that may
  // be read.
  for (size_t size = 0; size < bundle.size(); ++size) EXPECT_LE(read(bundle.substr(0, size)).size(), 2u);
  for (size_t i = 0; i < bundle.size(); ++i) {
    std::string damaged = bundle;
    // Turns over all the bits of one byte at a time, which hits sizes, addresses, types and values
    // in turn.
    damaged[i] = char(~damaged[i]);
    EXPECT_LE(read(damaged).size(), 3u);
  }
  // An element that says it lies before its own beginning.
  EXPECT_LE(read(oscText("#bundle") + std::string(8, 0) + oscNumber(uint32_t(-4)) + oscMessage("/a", 1)).size(), 1u);
}

TEST_F(OscCodec, WritesOneMessage) {
  OscEventWriter writer;
  const auto written = [&](const OscEvent* event) {
    if (!writer.writeEvent(*event)) return std::string("nothing");
    const auto bytes = writer.getBuffer();
    return std::string(bytes.begin(), bytes.end());
  };
  // The lengths are given because the texts contain zeros. Here it is 4 bytes of address, 4 of
  // types and 4 for the number, the high byte first.
  EXPECT_EQ(written(OscEvent::newOscEvent(mm(), "/a", 1.f)), std::string("/a\0\0,f\0\0\x3F\x80\0\0", 12));
  // A text of four characters takes eight bytes: it needs a zero at its end and is then filled up
  // to a multiple of four.
  EXPECT_EQ(written(OscEvent::newOscEvent(mm(), "/abc", "four")), std::string("/abc\0\0\0\0,s\0\0four\0\0\0\0", 20));
  // The address would take 4092 bytes with its zeros, and the whole message 4100, more than the
  // writer accepts.
  EXPECT_EQ(written(OscEvent::newOscEvent(mm(), std::string(4090, 'a').c_str(), 1.f)), "nothing");
}

class OscTools : public DomainFixture {
 protected:
  OscTools() { tool->setDelegate(listener); }
  ~OscTools() override {
    tool->stop();  // the pool holds it for longer than the loop lives
    tool = nullptr;
    listener = nullptr;
  }
  void turn(int times = 20) {
    for (int i = 0; i < times; ++i) loop.runOnce(1);
  }
  // Takes the words away as it returns them, so each check sees just what came since the last.
  std::vector<std::string> heard() { return std::exchange(listener->heard, {}); }

  // Declared before the tool, which is built with it and must be destroyed first.
  platform::SocketLoop loop;
  Ref<Listener> listener = Ref<Listener>::adopt(Listener::make(mm(), quarlo_base::kRetained));
  Ref<OscTool> tool = OscTool::newOscTool(mm(), loop);
  const unsigned port = UdpPeer::freePort();
};

TEST_F(OscTools, AnswersEachHostWhereItFirstSentFrom) {
  UdpPeer first, second;
  tool->startServerOnPort(port);
  first.send(port, oscMessage("/1/play", 1));
  turn();
  second.send(port, oscBundle({oscMessage("/2/a", 1), oscMessage("/2/b", 1)}));
  turn();
  // The 9505 comes from the start of the server; the messages of a bundle are heard one by one, in
  // their order.
  EXPECT_THAT(heard(), ElementsAre("9505", "/1/play", "/2/a", "/2/b"));

  // The second peer has sent as well but gets nothing: the two count as one host, and the port it
  // first sent from is the one answered.
  tool->transmitOscEvent(*OscEvent::newOscEvent(mm(), "/led", 1.f));
  EXPECT_EQ(first.receive(), oscMessage("/led", 1));
  EXPECT_EQ(second.receive(), "");

  tool->stop();
  tool->startServerOnPort(port);
  // Nothing has come in since the restart, so the address must have been kept through stop.
  tool->transmitOscEvent(*OscEvent::newOscEvent(mm(), "/again", 1.f));
  EXPECT_EQ(first.receive(), oscMessage("/again", 1));
}

TEST_F(OscTools, SaysWhyItDoesNotRun) {
  UdpPeer other;
  // The other peer holds this port already. Port 0 is refused as well, with the same code.
  tool->startServerOnPort(other.port());
  EXPECT_FALSE(tool->isRunning());
  tool->startServerOnPort(0);
  EXPECT_THAT(heard(), ElementsAre("9506: -1000", "9506: -1000"));
}

TEST_F(OscTools, TakesManyDatagramsInAFewTurns) {
  UdpPeer peer;
  tool->startServerOnPort(port);
  for (int i = 0; i < 200; ++i) peer.send(port, oscMessage("/fader", float(i)));
  turn(5);
  // 200 messages and the 9505 of the start. With five turns for all of them, one turn has to take
  // many datagrams.
  EXPECT_EQ(heard().size(), 201u);
}

TEST_F(OscTools, ClientFindsItsHost) {
  UdpPeer host;
  tool->startConnectedTo(String::newFromCString(mm(), "127.0.0.1"), host.port());
  // Turns until something is heard, with 500 turns as the limit, since finding a host may take
  // longer than a fixed few.
  for (int i = 0; i < 500 && listener->heard.empty(); ++i) loop.runOnce(10);
  EXPECT_THAT(heard(), ElementsAre("9505"));
  // sendData puts the bytes on the wire as they are, with no OSC around them.
  tool->sendData(std::vector<uint8_t>{'h', 'i'});
  EXPECT_EQ(host.receive(), "hi");

  tool->stop();
  tool->startConnectedTo(String::newFromCString(mm(), "no such host"), host.port());
  for (int i = 0; i < 500 && listener->heard.empty(); ++i) loop.runOnce(10);
  EXPECT_THAT(heard(), ElementsAre("9506: 1"));
}

}  // namespace
}  // namespace quarlo_model
