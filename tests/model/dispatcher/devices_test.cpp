/*
 * Drives the dispatcher with simulated MIDI devices, a UDP peer on the loopback and patchbay files
 * on disk, and checks what arrives at the far end. A change is made on the fixture's midi object
 * and shows in the program after run(); then the endpoint maps, the engine's patchbay ports or the
 * setup file are compared. Where a test creates objects itself, it does so inside a DomainScope of
 * the domain whose memory manager it uses. The first test needs no running program and covers the
 * choice of audio devices alone.
 */
#include "model/dispatcher/audio_devices.h"
#include "model/dispatcher/controller_learn.h"
#include "model/dispatcher/master_patchbay.h"
#include "model/media/files/kalei_file_utils.h"
#include "model/modules/clock/groove_clock.h"
#include "model/rack/device/midi_direct_port.h"
#include "model/runtime/events/midi_event.h"
#include "model/runtime/events/property.h"
#include "platform/files.h"
#include "support/application_fixture.h"
#include "support/udp_peer.h"

namespace quarlo_model {
namespace {

using namespace quarlo_event;

TEST(AudioDevices, AreThoseOfThePreferencesOrTheSystems) {
  // Each entry gives id, name, input channels and output channels. The wireless one comes first on
  // purpose: a choice of simply the first device with outputs would give 1 instead of 2.
  const std::vector<platform::AudioDeviceDesc> all = {{1, "Wireless AirPlay", 0, 2, {}},
                                                      {2, "Speakers", 0, 2, {}},
                                                      {3, "Interface", 8, 6, {}},
                                                      {4, "Microphone", 1, 0, {}}};
  quarlo_base::MemoryManager memory;
  quarlo_base::Domain domain(memory, quarlo_base::kDispatcherDomain);
  const quarlo_base::DomainScope scope(domain);
  // A name counts only if that device has channels in the wanted direction: Microphone serves as
  // input 4, but as output it falls back to 2. Without a usable input the answer is 0, although
  // Interface and Microphone could record. Wireless AirPlay is passed over even when it is asked
  // for by name.
  const struct {
    const char *input, *output;
    unsigned inputId, outputId;
  } kCases[] = {{nullptr, nullptr, 0, 2},
                {"Interface", "Interface", 3, 3},
                {"Gone", "Gone", 0, 2},
                {"Microphone", "Microphone", 4, 2},
                {"Speakers", "Wireless AirPlay", 0, 2}};
  for (const auto& c : kCases) {
    AudioDevices devices(all);
    const auto name = [&](const char* text) { return text ? String::newFromCString(&memory, text) : nullptr; };
    devices.setAudioIODeviceIds(name(c.input), name(c.output));
    EXPECT_EQ(devices.getAudioInputDeviceId(), c.inputId) << c.input;
    EXPECT_EQ(devices.getAudioOutputDeviceId(), c.outputId) << c.output;
  }
}

class DispatcherDevices : public ApplicationFixture {
 protected:
  Dispatcher& hub() { return app->getDispatcher(); }
  // The endpoints come from a hash map, so they are sorted before their names are taken; the tests
  // compare whole lists and rely on that order.
  std::vector<std::string> names(const HashMap* endpoints) {
    const quarlo_base::DomainScope scope(hub());
    std::vector<std::string> all;
    for (const auto& item : *MidiEnvironment::sorted(hub().mm(), endpoints))
      all.push_back(as<MidiEndpoint>(item.get())->nameText());
    return all;
  }
  // Asks for a property as a window would and returns the value from the answer. What was heard
  // earlier is dropped first, since find() goes by the kind of event and not by the property. The
  // result is null if no answer came or if its value is of another type than T.
  template <class T>
  T* ask(unsigned property) {
    forget();
    send([&](MemoryManager* mm) { return PropertyCommand::newGetPropertyCmd(mm, ui(), dispatcher(), property); });
    auto* answer = find<PropertyChangedMessage>(kPropertyChanged);
    return answer ? dynamic_cast<T*>(answer->value.get()) : nullptr;
  }
};

TEST_F(DispatcherDevices, MidiDevicesComeAndGoWhileTheProgramRuns) {
  using Names = std::vector<std::string>;
  EXPECT_EQ(names(hub().getMidi().getMidiInputEndpointMap()), Names{"Keys"});
  const uint32_t second = midi->addSource("Keys");
  midi->addSource("Keys");
  // A destination with this name is left out: the outputs below are still Synth alone.
  midi->addDestination("Kaleidorum4RW In 1");
  run();
  EXPECT_EQ(names(hub().getMidi().getMidiInputEndpointMap()), (Names{"Keys", "Keys-2", "Keys-3"}));
  EXPECT_EQ(names(hub().getMidi().getMidiOutputEndpointMap()), Names{"Synth"});
  // Three devices arrived before a single run(), and they are announced together.
  EXPECT_EQ(count(kPropertyChanged), 1u);  // the windows hear of it
  // The directions are reversed in the patchbay: what a device sends into the program is an output
  // port there. Place 2 is the third of the three inputs.
  EXPECT_TRUE(app->getEngine().getPatchbay()->getPort(kMidiPort, kOutputPort, 2));
  midi->remove(second);
  run();
  // The numbers close up after a removal, so a name such as Keys-2 does not belong to one device
  // for good when several share a name.
  EXPECT_EQ(names(hub().getMidi().getMidiInputEndpointMap()), (Names{"Keys", "Keys-2"}));

  // The ports of what was unplugged are kept for when it returns, in the file as well.
  const quarlo_base::DomainScope scope(hub());
  const PatchbaySpec* spec = readMasterPatchbaySpec(hub().mm(), KaleiFileUtils::getPathnameForPatchbaySetup());
  ASSERT_TRUE(spec);
  EXPECT_EQ(spec->getSpecList(kInputPort, kMidiPort)->size(), 3u);
}

TEST_F(DispatcherDevices, VirtualPortsReachOtherProgramsWhateverComesAndGoes) {
  hub().getMidi().setupVirtualMidiPorts();
  for (const char* newcomer : {"Drums", "Organ"}) {
    midi->addDestination(newcomer);
    run();
    EXPECT_EQ(names(hub().getMidi().getMidiInputEndpointMap()).front(), "Kaleidorum In 1");
    // Place 2 has to remain the same virtual port in both rounds, although each newcomer adds a
    // port of its own.
    auto* port = dynamic_cast<MidiDirectPort*>(app->getEngine().getPatchbay()->getPort(kMidiPort, kInputPort, 2));
    ASSERT_STREQ(port->nameText(), "Kaleidorum Out 2");
    const uint8_t note[] = {0x90, 60, 100};
    port->getMidiOutputEndpoint()->getOut()->post(0, note);
    // One message in each round, not two in the second, since published() hands over only what
    // came since it was last asked.
    EXPECT_EQ(midi->published("Kaleidorum Out 2").size(), 1u);
  }
}

// Synth and 99 visitors fill places 0 to 99. Once 98 of the visitors are gone, a new device takes
// over one of their places, while the devices still present keep theirs.
TEST_F(DispatcherDevices, ANewMidiDeviceGetsThePlaceOfOneThatIsLongGone) {
  std::vector<uint32_t> passing;
  // Numbering from 100 keeps all names equally long, so that order by name and order of arrival
  // agree: Visitor 100 has place 1 and Visitor 198 has place 99.
  for (int i = 0; i < 99; ++i) passing.push_back(midi->addDestination("Visitor " + std::to_string(100 + i)));
  run();
  for (const uint32_t address : std::span(passing).first(98)) midi->remove(address);
  const uint32_t drums = midi->addDestination("Drums");
  run();
  const auto portAt = [&](unsigned place) {
    return dynamic_cast<MidiDirectPort*>(app->getEngine().getPatchbay()->getPort(kMidiPort, kInputPort, place));
  };
  EXPECT_STREQ(portAt(0)->nameText(), "Synth");
  EXPECT_STREQ(portAt(99)->nameText(), "Visitor 198");  // it is still there
  // Visitor 197 was here, the last of those removed.
  ASSERT_STREQ(portAt(98)->nameText(), "Drums");
  const uint8_t note[] = {0x90, 60, 100};
  // The name alone would not prove it; the note must also reach the new device's address.
  portAt(98)->getMidiOutputEndpoint()->getOut()->post(0, note);
  EXPECT_EQ(midi->sent(drums).size(), 1u);
}

TEST_F(DispatcherDevices, OscGoesFromAnyDomainToOneHostAndFromThereToTheEngine) {
  const UdpPeer tablet;
  const unsigned port = UdpPeer::freePort();
  sockaddr_storage host{};
  // The port inside the address stays 0, as it is handed to IpPortAddr separately. The IP address
  // itself has to be in network byte order, hence htonl.
  reinterpret_cast<sockaddr_in&>(host) = {AF_INET, 0, {htonl(INADDR_LOOPBACK)}, {}};
  // The event is allocated from the domain that is going to send it. Its port number is that of
  // the server, for outgoing and incoming events alike.
  const auto newEvent = [&](Domain& domain) {
    OscEvent* event = OscEvent::newOscEvent(domain.mm(), "/fader", 0.5f);
    event->setPortNum(port);
    return event;
  };
  {
    const DomainScope scope(hub());
    ASSERT_TRUE(hub().setupOscServer(port, &hub()));
  }
  {
    AppEngine& engine = app->getEngine();
    const DomainScope scope(engine);
    // This is sent from the engine's domain although the dispatcher's owns the server, so the
    // event has to cross over before it can leave.
    sendOscEvent(engine, IpPortAddr::newIpPortAddr(engine.mm(), host, tablet.port()), newEvent(engine));
  }
  run();
  // An OSC packet begins with its address as plain text, which makes the prefix enough to
  // recognise it.
  EXPECT_TRUE(tablet.receive().starts_with("/fader"));

  app->createSession("Song");
  run();
  StandardModule* clock = session()->getMasterClock();
  const unsigned tempo = quarlo_module::GrooveClock::kTempo;
  send([&](MemoryManager* mm) {
    return PropertyCommand::newLearnCmd(mm, kOscLearnForParam, ui(), clock->getEntityId(), tempo);
  });
  for (int i = 0; i < 2; ++i) {  // the first is learned
    const DomainScope scope(hub());
    hub().sendOscEventToAllEngines(IpPortAddr::newIpPortAddr(hub().mm(), host, port), newEvent(hub()));
  }
  run();
  // The second event moves the tempo away from 120. Its exact value depends on how the range of
  // the parameter maps 0.5, so only the change is checked.
  EXPECT_NE(session()->getMasterClockBPM(), 120);
}

// Whoever plays to a device goes on when its plug was pulled and put back.
TEST_F(DispatcherDevices, AMidiOutputLeadsToTheDeviceThatWasPluggedInAgain) {
  // Looked up anew each time, because the entry vanishes with the device and returns with it.
  const auto output = [&] { return hub().getMidi().getMidiOutputEndpointMap()->get<MidiOutputEndpoint>("Drums"); };
  const uint8_t note[] = {0x90, 60, 100};
  uint32_t address = midi->addDestination("Drums");
  run();
  platform::MidiOut* way = output()->getOut();
  for (int i = 0; i < 3; ++i) {
    EXPECT_TRUE(way->post(0, note));
    // The address is new in each round. A count of 1 also shows that the note posted while the
    // plug was out is not delivered late.
    EXPECT_EQ(midi->sent(address).size(), 1u);
    midi->remove(address);
    run();
    EXPECT_FALSE(output());
    // Whoever holds the pointer need not know that the device is gone: posting still succeeds.
    EXPECT_TRUE(way->post(0, note));
    address = midi->addDestination("Drums");
    run();
    EXPECT_EQ(output()->getOut(), way);
  }
}

TEST_F(DispatcherDevices, ThePatchbayHasBusesAndTheChannelsOfTheDevice) {
  const auto* spec = ask<PatchbaySpec>(6004);
  ASSERT_TRUE(spec);
  const auto size = [&](PortType type) { return spec->getSpecList(kBusPort, type)->size(); };
  EXPECT_EQ(size(kClockPort), 3u);
  EXPECT_EQ(size(kCvPort), 16u);
  EXPECT_EQ(size(kMidiPort), 8u);
  EXPECT_EQ(size(kAudioPort), 14u);
  // 200 is the number of the port and not its position, as the list has just 14 entries.
  EXPECT_STREQ(spec->getPortSpec(kBusPort, kAudioPort, 200)->name->getCString(), "Main Mix");
  const auto* outputs = spec->getAudioSpecList(kOutputPort, spec->outputAudioDeviceInfo->getDeviceName());
  ASSERT_EQ(outputs->size(), 2u);
  EXPECT_STREQ(outputs->get<PortSpec>(1)->name->getCString(), "Out 3-4");
  // Device channels count from 0 and come in pairs, so the pair named 3-4 begins at channel 2.
  EXPECT_EQ(outputs->get<PortSpec>(1)->deviceChannel, 2u);
}

TEST_F(DispatcherDevices, WhatTheUserSetInThePatchbayStays) {
  const quarlo_base::DomainScope scope(hub());
  const std::string path = KaleiFileUtils::getPathnameForPatchbaySetup();
  // Finds the second output pair of the card in whichever spec is given, so that the edited and
  // the later file are compared at the same spot.
  const auto pairOf = [&](const PatchbaySpec* spec) {
    return spec->getAudioSpecList(kOutputPort, String::newFromCString(hub().mm(), "Card"))->get<PortSpec>(1);
  };
  PatchbaySpec* edited = readMasterPatchbaySpec(hub().mm(), path);
  ASSERT_TRUE(edited);
  pairOf(edited)->name = String::newFromCString(hub().mm(), "Headphones");
  pairOf(edited)->enabled = 0;
  // The edit goes straight into the file, before the new device makes the program update it. Both
  // the edit and the new port must be there afterwards, so the update has to build on what the
  // file says.
  writeMasterPatchbaySpec(edited, path);
  const size_t numInputs = edited->getSpecList(kInputPort, kMidiPort)->size();
  midi->addSource("Pads");
  run();
  const PatchbaySpec* later = readMasterPatchbaySpec(hub().mm(), path);
  EXPECT_EQ(later->getSpecList(kInputPort, kMidiPort)->size(), numInputs + 1);
  EXPECT_STREQ(pairOf(later)->name->getCString(), "Headphones");
  EXPECT_EQ(pairOf(later)->enabled, 0u);
}

TEST_F(DispatcherDevices, AForeignPatchbayFileGivesWayToTheDefault) {
  const quarlo_base::DomainScope scope(hub());
  const std::string path = folder.path() + "/setup.kmo";
  // A file that does not exist and one with foreign content both give null, not an empty spec.
  EXPECT_EQ(readMasterPatchbaySpec(hub().mm(), path), nullptr);
  platform::writeFile(path, "wvt1\n");
  EXPECT_EQ(readMasterPatchbaySpec(hub().mm(), path), nullptr);
  PatchbaySpec* spec = createDefaultPatchbaySpec(hub().mm(), hub().getAudioDevices());
  spec->getSpecList(kBusPort, kAudioPort)->clear();  // as older files have it
  writeMasterPatchbaySpec(spec, path);
  PatchbaySpec* read = readMasterPatchbaySpec(hub().mm(), path);
  ASSERT_TRUE(read);
  // Updating again must change nothing more: the missing audio buses are added once, and Keys is
  // not entered a second time.
  for (int i = 0; i < 3; ++i) updateMasterPatchbaySpec(read, hub().getMidi(), hub().getAudioDevices());
  EXPECT_EQ(read->getSpecList(kBusPort, kAudioPort)->size(), 2u);
  EXPECT_EQ(read->getSpecList(kInputPort, kMidiPort)->size(), 1u);
}

TEST_F(DispatcherDevices, AControllerIsLearnedOnce) {
  constexpr unsigned kLearn = 7563, kSetupClosed = 9022;
  const uint32_t pads = midi->addSource("Pads");
  run();
  // Keys belongs to the fixture and was there before Pads, so it is the first source.
  const uint32_t keys = midi->sources()[0].address;
  const auto learn = [&](const char* device, int channel) {
    forget();
    const quarlo_base::DomainScope scope(app->getUi());
    MemoryManager* mm = app->getUi().mm();
    // Places 2 and 3 of the list carry the device name and the channel; the first two are left
    // unset.
    auto* arguments = quarlo_base::ArrayList::newArray(mm);
    arguments->set(2, String::newFromCString(mm, device));
    arguments->set(3, quarlo_base::Integer::newInteger(mm, channel));
    app->getUi().sendMessage(StandardMessage::newStandardMsg(mm, kLearn, ui(), dispatcher(), arguments));
    app->getUi().finishPass();
  };
  // The first run() lets the request arrive before the music, the second brings back the answer.
  // The count goes back to the forget() in learn(), so it adds up over several calls.
  const auto play = [&](uint32_t source, std::vector<uint8_t> message) {
    run();
    midi->play(source, message);
    run();
    return count(kLearn);
  };
  learn("Pads", 3);
  // Channels count from 0 here, like the low half of the status byte: 0xb3 is a control change on
  // channel 3, 0xb2 one on channel 2 and 0xe3 a pitch bend on channel 3.
  EXPECT_EQ(play(keys, {0xb3, 7, 64}), 0u);  // another device
  EXPECT_EQ(play(pads, {0xb2, 7, 64}), 0u);  // another channel
  EXPECT_EQ(play(pads, {0xe3, 0, 64}), 0u);  // a pitch wheel
  EXPECT_EQ(play(pads, {0xb3, 7, 64}), 1u);
  // Still 1 in total: the request ended with the first match, and the same controller is not
  // reported again.
  EXPECT_EQ(play(pads, {0xb3, 7, 64}), 1u);
  const auto* learned = dynamic_cast<MidiEvent*>(find<StandardMessage>(kLearn)->getValue());
  ASSERT_TRUE(learned);
  EXPECT_EQ(learned->getEventType(), unsigned(kControlChange));

  learn("Pads", -1);
  {
    const quarlo_base::DomainScope scope(app->getUi());
    app->getUi().sendMessage(quarlo_base::Message::newMsg(app->getUi().mm(), ui(), dispatcher(), kSetupClosed, 0));
    app->getUi().finishPass();
  }
  // learn() started the count afresh, so 0 means that closing the setup withdrew the request.
  EXPECT_EQ(play(pads, {0xb3, 7, 64}), 0u);
}

}  // namespace
}  // namespace quarlo_model
