/*
 * Checks how a dispatch passes what controllers send to the managers of plug-ins, each of which
 * lives in a domain of its own. A test feeds events into the dispatch within the hub's domain and
 * calls render(), which hands on what has been collected. The plug-in then works through its queue
 * in its own domain, and its recorder gives back the event types as a string. Comparing these
 * strings checks order, grouping and addressee at once. Taking a string empties it, so an
 * expectation covers what came since the last one.
 */
#include "model/remote/remote_dispatch.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>

#include "model/remote/remote_dispatches.h"
#include "model/remote/setup_types.h"
#include "model/runtime/base/values.h"
#include "model/runtime/events/osc_event.h"
#include "model/runtime/kalei_domain.h"

namespace quarlo_model {
namespace {

using namespace quarlo_event;
using quarlo_base::DomainScope;
using quarlo_base::Integer;

// The dispatcher's domain, where another program has a port already.
class Hub final : public KaleiDomain {
 public:
  static constexpr unsigned kTakenPort = 9001;
  using KaleiDomain::KaleiDomain;
  // Opens no socket: it just answers whether the port could be had, so the tests need no free port
  // on the machine.
  bool setupOscServer(unsigned port, Entity*) override { return port != kTakenPort; }
};

// Stands for the manager of one plug-in. Writes down what it is told: "7525:1" has a number, "4506(10)" a list.
class Recorder final : public Class<Recorder, Entity> {
 public:
  static constexpr ClassInfo kClass{typeCode("rcrd"), "Recorder", "Recorder"};
  void handleEvent(Event* event) override {
    const auto* message = dynamic_cast<StandardMessage*>(event);
    const Object* value = message ? message->getValue() : nullptr;
    const auto* list = dynamic_cast<const ArrayList*>(value);
    // Such an event is a bundle. It is unpacked and its parts are written down in order, as if
    // they had come one by one; the bundle itself leaves no trace.
    if (event->getEventType() == kRmControls) {
      for (const Ref<Object>& control : *list) handleEvent(as<Event>(control.get()));
      return;
    }
    heard += (heard.empty() ? "" : " ") + std::to_string(event->getEventType());
    if (const auto* number = dynamic_cast<const Integer*>(value)) heard += ":" + std::to_string(number->getIntValue());
    if (list) heard += "(" + std::to_string(list->size()) + ")";
  }
  std::string take() { return std::exchange(heard, ""); }
  std::string heard;
};

// A domain with one recorder in it, connected to the hub. The id of the domain is what
// unRegisterRemoteManagerForDomain() is later given.
struct Plugin {
  Plugin(Hub& hub, unsigned id) : domain(memory, id), hub(hub) {
    domain.setLogLevel(quarlo_base::kLogPanic);
    hub.connectAsPrimaryToDomain(&domain, false, false);
    const DomainScope scope(domain);
    manager = Recorder::make(&memory);
    manager->init(0, quarlo_primitive::kRemoteEntity);
  }
  // The connection is cut first, so nothing more arrives. The manager is then let go within its
  // own domain, before the members are destroyed.
  ~Plugin() {
    hub.disconnectAsPrimaryFromDomain(&domain);
    const DomainScope scope(domain);
    manager->removeFromDomain();
    manager = nullptr;
    domain.finishPass();
  }
  // Events wait in the plug-in's domain until this is called. It belongs outside run(), which has
  // the hub's scope open.
  std::string hears() {
    const DomainScope scope(domain);
    domain.handleAllEvents();
    domain.finishPass();
    return manager->take();
  }
  quarlo_base::MemoryManager memory;
  quarlo_base::Domain domain;
  Hub& hub;
  Ref<Recorder> manager;
};

class RemoteDispatchTest : public testing::Test {
 protected:
  RemoteDispatchTest() {
    hub.setLogLevel(quarlo_base::kLogPanic);
    run([this] {
      inputs = HashMap::newHashMap(&memory);
      outputs = HashMap::newHashMap(&memory);
      inputs->put(text("Box"), input = MidiEndpoint::newEndpoint(&memory));
      outputs->put(text("Box"), MidiOutputEndpoint::newEndpoint(&memory, nullptr));
    });
  }
  // What was made in the hub's domain is released there, the dispatch before the ports it was
  // given. Plug-ins local to a test are gone by then.
  ~RemoteDispatchTest() override {
    const DomainScope scope(hub);
    if (dispatch) dispatch->shutdown();
    dispatch = nullptr;
    inputs = outputs = nullptr;
    input = nullptr;
    hub.finishPass();
  }
  template <class F>
  void run(F f) {
    const DomainScope scope(hub);
    f();
    hub.finishPass();
  }
  String* text(const char* s) { return String::newFromCString(&memory, s); }
  // Uses one name for input and output. "Box" is in both maps; "Away" is in neither and leaves the
  // set-up without MIDI. An oscPort of 0 means no OSC.
  ControllerSpec* setup(unsigned type, const char* port, unsigned oscPort = 0) {
    ControllerSpec* spec = newControllerSpec(&memory, type);
    spec->name = text("Setup");
    spec->setMidiInputName(0, text(port));
    spec->setMidiOutputName(0, text(port));
    spec->oscPortNum = oscPort;
    return spec;
  }

  quarlo_base::MemoryManager memory;
  Hub hub{memory, quarlo_base::kDispatcherDomain};
  Ref<HashMap> inputs, outputs;
  Ref<MidiEndpoint> input;
  Ref<RemoteDispatch> dispatch;
};

TEST_F(RemoteDispatchTest, RunsWhenItsPortsAreThere) {
  const struct {
    const char* port;
    unsigned oscPort;
    bool runs;
  } cases[] = {{"Box", 0, true},
               {"Away", 0, false},
               {"Away", 9000, true},
               {"Away", 1024, false},  // reserved
               {"Away", Hub::kTakenPort, false}};
  // One way in is enough: without its MIDI port, the set-up still runs if it gets its OSC port.
  for (const auto& c : cases) {
    run([&] {
      RemoteDispatch* one = setup(21, c.port, c.oscPort)->createRemoteDispatch(false, inputs, outputs);
      EXPECT_EQ(one->getEnabled(), c.runs) << c.port << c.oscPort;
      one->shutdown();
    });
  }
}

TEST_F(RemoteDispatchTest, ListensToItsChannel) {
  run([&] {
    ControllerSpec* spec = setup(21, "Box");
    // The set-up counts channels from 1 and events count from 0, so 3 here is channel 2 below.
    spec->setMidiChannel(0, 3);
    dispatch = spec->createRemoteDispatch(false, inputs, outputs);
    for (unsigned channel = 0; channel < 16; ++channel)
      EXPECT_EQ(dispatch->wantsMidiEvent(input, *MidiEvent::newCcEvent(&memory, channel, 7, 1)), channel == 2);
    // The channel is right this time, but the event comes from another endpoint.
    EXPECT_FALSE(
        dispatch->wantsMidiEvent(MidiEndpoint::newEndpoint(&memory), *MidiEvent::newCcEvent(&memory, 2, 7, 1)));
  });
}

TEST_F(RemoteDispatchTest, ServesThePluginsTogether) {
  auto first = std::make_unique<Plugin>(hub, 20);
  Plugin second(hub, 21), third(hub, 22);
  run([&] {
    dispatch = setup(11, "Away", 9000)->createRemoteDispatch(true, inputs, outputs);
    for (const Plugin* plugin : {first.get(), &second, &third})
      dispatch->registerRemoteManager(plugin->manager->getEntityId());
    dispatch->setCurrManagerByEid(third.manager->getEntityId());
  });
  // The first to register gets the focus unasked, so it hears 7530 when the third takes over. 7525
  // carries the place in the order of registration.
  EXPECT_EQ(first->hears(), "7525:0 7580 7530") << "it had the focus";
  EXPECT_EQ(second.hears(), "7525:1 7580");
  EXPECT_EQ(third.hears(), "7525:2 7580");

  const auto arrive = [&](int count) {
    run([&] {
      for (int i = 0; i < count; ++i) {
        OscEvent* event = OscEvent::newOscEvent(&memory, "/1", float(i));
        event->setPortNum(9000);
        dispatch->handleOscEvent(nullptr, event);
        // This second round must leave no trace, or the counts below would double.
        event->setPortNum(9002);  // of another set-up
        dispatch->handleOscEvent(nullptr, event);
      }
      dispatch->render();
    });
  };
  // 25 messages go out as lists of at most ten, to all three plug-ins and not just the one in
  // focus. The third learns of its focus, 7532, at this render() and ahead of the messages.
  arrive(25);
  for (Plugin* plugin : {first.get(), &second}) EXPECT_EQ(plugin->hears(), "4506(10) 4506(10) 4506(5)");
  EXPECT_EQ(third.hears(), "7532 4506(10) 4506(10) 4506(5)");
  // A single message comes as itself, 4503, without a list around it.
  arrive(1);
  EXPECT_EQ(second.hears(), "4503");

  // One leaves: the others move up, and the focus stays with its manager.
  first = nullptr;
  run([&] {
    dispatch->unRegisterRemoteManagerForDomain(20);
    dispatch->undo();
    dispatch->render();
  });
  EXPECT_EQ(second.hears(), "7525:0");
  // 4503 is left over from arrive(1), as the third has not been asked since. Then it moves from
  // place 2 to 1. The undo, 7590, goes to it alone because it has the focus.
  EXPECT_EQ(third.hears(), "4503 7525:1 7590");
  run([&] { dispatch->setEnabled(false); });
  // Both strings are "7560", joined without a space.
  EXPECT_EQ(second.hears() + third.hears(), "75607560");
}

TEST_F(RemoteDispatchTest, NothingOvertakes) {
  Plugin plugin(hub, 20);
  run([&] {
    ControllerSpec* spec = setup(kGenericMidiSetup, "Box");
    spec->setEventMeta(1, MidiEventMeta::newMidiCcMeta(&memory, 7, 0));
    dispatch = spec->createRemoteDispatch(false, inputs, outputs);
    dispatch->registerRemoteManager(plugin.manager->getEntityId());
    // Four kinds of call follow with no render() between them. An event held back until then would
    // come after 7591 or not at all.
    dispatch->handleMidiEvent(input, MidiEvent::newCcEvent(&memory, 0, 7, 1));
    dispatch->redo();
    dispatch->forwardMidiToRemoteManager(0, MidiEvent::newCcEvent(&memory, 0, 1, 1));
    dispatch->disableSelfAndManagers();
  });
  EXPECT_EQ(plugin.hears(), "7525:0 7580 7614 7591 4015 7560");
}

// What a plug-in that was held still for long gets at once takes no longer than its pass.
TEST_F(RemoteDispatchTest, SendsWhatHasPiledUpInParts) {
  Plugin plugin(hub, 20);
  run([&] {
    ControllerSpec* spec = setup(21, "Box");
    spec->setEventMeta(1, MidiEventMeta::newMidiCcMeta(&memory, 7, 0));
    dispatch = spec->createRemoteDispatch(true, inputs, outputs);
    dispatch->registerRemoteManager(plugin.manager->getEntityId());
    for (int i = 0; i < 600; ++i) dispatch->handleMidiEvent(input, MidiEvent::newCcEvent(&memory, 0, 7, 1));
  });
  // Takes away the messages of the registration, whose sevens would spoil the count below.
  plugin.hears();
  // 600 events go out as 256, 256 and the remaining 88, and a further pass finds nothing.
  for (const long count : {256, 256, 88, 0}) {
    run([&] { dispatch->render(); });
    const std::string heard = plugin.hears();
    EXPECT_EQ(std::count(heard.begin(), heard.end(), '7'), count);  // of each 7614
  }
}

// A single bundle can bring thousands, and the engine searches the project for the name in each.
TEST_F(RemoteDispatchTest, SendsOscInSmallerParts) {
  Plugin plugin(hub, 20);
  run([&] {
    dispatch = setup(11, "Box", 9000)->createRemoteDispatch(true, inputs, outputs);
    dispatch->registerRemoteManager(plugin.manager->getEntityId());
    OscEvent* event = OscEvent::newOscEvent(&memory, "/1/fader", 0.f);
    event->setPortNum(9000);
    for (int i = 0; i < 101; ++i) dispatch->handleOscEvent(nullptr, event);
  });
  plugin.hears();
  // One pass takes seven lists of ten, so 70 of the 101 messages; the next takes the other 31. The
  // last one still travels in a list, unlike a message that comes alone.
  for (const char* heard : {"4506(10) 4506(10) 4506(10) 4506(10) 4506(10) 4506(10) 4506(10)",
                            "4506(10) 4506(10) 4506(10) 4506(1)", ""}) {
    run([&] { dispatch->render(); });
    EXPECT_EQ(plugin.hears(), heard);
  }
}

TEST_F(RemoteDispatchTest, AKnobBoxChoosesAmongThePlugins) {
  Plugin first(hub, 20), second(hub, 21);
  run([&] {
    dispatch = setup(6, "Away", 9000)->createRemoteDispatch(true, inputs, outputs);
    for (const Plugin* plugin : {&first, &second}) dispatch->registerRemoteManager(plugin->manager->getEntityId());
  });
  first.hears(), second.hears();
  // meanwhile runs after the message has been taken in and before render() hands it on.
  const auto arrive = [&](const char* address, float value, const std::function<void()>& meanwhile = {}) {
    run([&] {
      OscEvent* event = OscEvent::newOscEvent(&memory, address, value);
      event->setPortNum(9000);
      dispatch->handleOscEvent(nullptr, event);
      if (meanwhile) meanwhile();
      dispatch->render();
    });
  };
  // If the release counted too, 7539 would be heard twice.
  arrive("/1/nextPage", 0);  // a release
  arrive("/1/nextPage", 1);
  EXPECT_EQ(first.hears(), "7539");
  arrive("/1/nextStack", 1);
  EXPECT_EQ(first.hears(), "7530");
  // Faders of this set-up reach just the plug-in in focus. The second hears that it has the focus,
  // 7532, before the first value.
  arrive("/1/fader3", 0.5f);
  EXPECT_EQ(second.hears(), "7532 7547");
  // The value that is waiting goes out before the news of the new place, 7525:0. The focus stays
  // with the second plug-in although its place changes from 1 to 0.
  arrive("/1/fader3", 0.5f, [&] { dispatch->unRegisterRemoteManagerForDomain(20); });
  EXPECT_EQ(second.hears(), "7547 7525:0");
  arrive("/1/fader3", 0.5f);
  EXPECT_EQ(second.hears(), "7547");
}

}  // namespace
}  // namespace quarlo_model
