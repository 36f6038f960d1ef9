/*
 * Runs device ports inside a rendered stack and checks what reaches the devices, then checks the
 * records that describe devices and patchbays. Events or samples enter at a port of mode
 * kOutputPort, pass over a connection to a port of mode kInputPort and leave through its endpoint.
 * The function in beforeStack feeds a pass, so it has to be set before render() and stays in force
 * for later passes until it is replaced. The record tests copy, list or store objects and read
 * them back.
 */
#include <gmock/gmock.h>

#include <numeric>

#include "model/media/engine_domain.h"
#include "model/rack/device/audio_device_info.h"
#include "model/rack/device/audio_direct_port.h"
#include "model/rack/device/audio_stream_format.h"
#include "model/rack/device/audio_unit_ref.h"
#include "model/rack/device/midi_direct_port.h"
#include "model/rack/device/patchbay_spec.h"
#include "model/rack/port/bus_port.h"
#include "model/runtime/base/binary_stream.h"
#include "model/runtime/base/text_stream.h"
#include "model/runtime/base/values.h"
#include "platform/midi_queue.h"
#include "support/stack_fixture.h"

namespace quarlo_model {
namespace {

// Stands in for an engine that takes over the sending of MIDI. It counts the buffers that are not
// empty, while endsNote is set anew by every call, also by one with an empty buffer.
struct SchedulingEngine : EngineDomain {
  using EngineDomain::EngineDomain;
  entityId getDispatcherEid() const override { return {}; }
  void domainHandleMidiLearnEvent(MidiEvent*) override {}
  void handleOscEvent(quarlo_event::OscEvent*) override {}
  bool getForwardMidiToScheduler() const override { return true; }
  void forwardMidi(const MediaBuffer& midi, MidiOutputEndpoint*, MidiOutputEndpoint*) override {
    buffers += !midi.isEmpty();
    endsNote = midi.midi()[0] && midi.midi()[0]->isNoteOffEquivalent();
  }
  int buffers = 0;
  bool endsNote = false;  // the last buffer, in its first slot
};

class DevicesTest : public StackFixture {
 protected:
  PortMeta* meta(PortType type, PortMode mode, unsigned id) {
    PortMeta* meta = PortMeta::newPortMeta(mm());
    meta->name = String::newFromCString(mm(), "Port " + std::to_string(id));
    meta->portType = type;
    meta->portMode = mode;
    meta->portId = id;
    meta->numChannels = type == kAudioPort ? 2 : 1;
    return meta;
  }
  template <class T>
  T* addPort(T* port) {
    engine->addPort(port);
    return port;
  }
  MidiDirectPort* midiPort(PortMode mode, unsigned id) {
    return addPort(
        MidiDirectPort::newMidiDirectPort(mm(), meta(kMidiPort, mode, id), kEnginePatchbay, engine, context));
  }
  AudioDirectPort* audioPort(PortMode mode, unsigned id) {
    return addPort(
        AudioDirectPort::newAudioDirectPort(mm(), meta(kAudioPort, mode, id), kEnginePatchbay, engine, context));
  }
};

TEST_F(DevicesTest, MidiGoesFromDeviceToDeviceAndLeavesWhenItIsDue) {
  platform::LocalMidi midi;
  const uint32_t synth = midi.addDestination("Synth");
  const auto way = midi.openOutput(synth);
  Ref<HashMap> inputs = HashMap::newHashMap(mm()), outputs = HashMap::newHashMap(mm());
  MidiEndpoint* keys = MidiEndpoint::newEndpoint(mm());
  keys->uniqueId = 77;
  inputs->put(String::newFromCString(mm(), "Keys"), keys);
  outputs->put(String::newFromCString(mm(), "Synth"), MidiOutputEndpoint::newEndpoint(mm(), way.get()));
  engine->setMidiEndpointMaps(inputs, outputs);

  MidiDirectPort *in = midiPort(kOutputPort, 3), *out = midiPort(kInputPort, 4);
  in->connectPorts(out->getPortRef());
  // The mode here is that of the device, the opposite of the port's own: port 3 has mode
  // kOutputPort but is fed by an input device.
  engine->setMidiDeviceName({kMidiPort, kInputPort, 3, kEnginePatchbay}, String::newFromCString(mm(), "Keys"));
  engine->setMidiDeviceName({kMidiPort, kOutputPort, 4, kEnginePatchbay}, String::newFromCString(mm(), "Synth"));
  // No output has this name, so the port keeps the synthesizer it had, as the messages below show.
  engine->setMidiDeviceName({kMidiPort, kOutputPort, 4, kEnginePatchbay}, String::newFromCString(mm(), "Nobody"));
  context->passHostTime = 1000;
  beforeStack = [&] {
    // The sender 77 is the unique id of the keys, so this note arrives at port 3. The next one
    // comes from 78, which belongs to no port, and is dropped.
    engine->queueMidiEvent(MidiEvent::newNoteOnEvent(mm(), 2, 60, 1), 77, context);
    engine->queueMidiEvent(MidiEvent::newNoteOnEvent(mm(), 2, 61, 1), 78, context);
    addMidiEvent(in->getMediaBuffer(context)->midi()[3], MidiEvent::newNoteOffEvent(mm(), 2, 60, 0));
  };
  render();
  EXPECT_EQ(midi.sent(synth),
            (std::vector<platform::TimedMidi>{{1000, {0x92, 60, 127}},
                                              {1000 + 3 * context->hostTicksPerControlFrame, {0x82, 60, 0}}}));

  // Inside another program the scheduler may send in the port's place.
  quarlo_base::MemoryManager hostMemory;
  SchedulingEngine scheduling(hostMemory, quarlo_base::kFirstPluginRenderDomain);
  context->engine = &scheduling;
  context->rewireMode = true;
  // The same events are fed again, but now they go to the scheduler as one buffer. The synthesizer
  // gets nothing more; sent() has already handed out the earlier messages.
  render();
  context->engine = nullptr;
  EXPECT_EQ(scheduling.buffers, 1);
  EXPECT_TRUE(midi.sent(synth).empty());

  // A note that went that way ends that way when the port loses its device.
  context->engine = &scheduling;
  // Now only the start of a note is fed, so the note is still held when the port loses its device.
  beforeStack = [&] { engine->queueMidiEvent(MidiEvent::newNoteOnEvent(mm(), 2, 60, 1), 77, context); };
  render();
  engine->setMidiDeviceName({kMidiPort, kOutputPort, 4, kEnginePatchbay}, nullptr);
  render();
  context->engine = nullptr;
  EXPECT_EQ(scheduling.buffers, 3);
  EXPECT_TRUE(scheduling.endsNote);
  render();
  EXPECT_TRUE(midi.sent(synth).empty());
}

// Keys play a synthesizer through a short queue.
class MidiMishaps : public DevicesTest {
 protected:
  using Bytes = std::vector<std::vector<uint8_t>>;
  MidiMishaps() {
    MidiDirectPort* out = midiPort(kInputPort, 4);
    keys_->connectPorts(out->getPortRef());
    out->setMidiOutputEndpoint(MidiOutputEndpoint::newEndpoint(mm(), &way_));
  }
  void play(MidiEvent* event) {
    // Holds the event until the pass is over.
    const Ref<MidiEvent> held = event;
    beforeStack = [&] { addMidiEvent(keys_->getMediaBuffer(context)->midi()[0], event); };
    render();
    // The function above refers to the parameter of this call, so it must not outlive it. Left in
    // place, it would also feed the event again in each later pass.
    beforeStack = [] {};
  }
  void press(float note) { play(MidiEvent::newNoteOnEvent(mm(), 0, note, 1)); }
  void lift(float note) { play(MidiEvent::newNoteOffEvent(mm(), 0, note, 0)); }
  Bytes heardWithinASecond() {
    Bytes heard;
    // Each turn empties the queue first and then renders, so an end that found no room gets
    // another chance in the next pass. What the very last pass queues is not collected.
    for (double ms = 0; ms < 1000; ms += context->msPerControlFrame * context->controlFrames, render())
      queue->sendUntil(platform::MidiQueue::kNever, [&](uint64_t, std::span<const uint8_t> message) {
        return heard.emplace_back(message.begin(), message.end()), true;
      });
    return heard;
  }

  static constexpr size_t kRoom = 8, kBytesOfMessage = 32;
  const std::shared_ptr<platform::MidiQueue> queue = std::make_shared<platform::MidiQueue>(kRoom * kBytesOfMessage);

 private:
  // Built from the queue, so the queue has to be declared before it.
  platform::QueuedMidiOut way_{queue};
  MidiDirectPort* keys_ = midiPort(kOutputPort, 3);
};

TEST_F(MidiMishaps, AnEndThatFindsTheQueueFullFollowsLater) {
  // Eight messages of 32 bytes fill the 256 bytes of the queue, so the end of 60 finds no room. It
  // has to come as the ninth message, or the note would sound on.
  for (size_t i = 0; i < kRoom; ++i) press(float(60 + i));
  lift(60);
  const Bytes heard = heardWithinASecond();
  ASSERT_EQ(heard.size(), kRoom + 1);
  EXPECT_EQ(heard.back(), (std::vector<uint8_t>{0x80, 60, 0}));
}

TEST_F(MidiMishaps, OnlyTheNotesOfThatMomentEndOnceMoreAndNoneTooSoon) {
  press(50), lift(50), press(55);
  EXPECT_EQ(heardWithinASecond().size(), 3u);

  lift(55), press(60);
  play(MidiEvent::newCcEvent(mm(), 0, MidiDirectPort::kSustainPedal, 0));
  // These three messages are taken from the queue and lost. After the mishap is counted, the ends
  // among them, of note 55 and of the pedal, are sent again. Note 50 ended earlier and is left
  // alone, and 60 is still held, so it gets no end yet.
  queue->sendUntil(platform::MidiQueue::kNever, [](uint64_t, auto) { return true; });  // to nobody
  queue->countMishap();
  EXPECT_THAT(heardWithinASecond(), testing::UnorderedElementsAreArray(Bytes{{0x80, 55, 0}, {0xB0, 64, 0}}));
  lift(60);  // it may have begun twice
  EXPECT_EQ(heardWithinASecond(), (Bytes{{0x80, 60, 0}, {0x80, 60, 0}}));
}

TEST_F(MidiMishaps, NoEndOvertakesItsNoteWhenTheClockStepsBack) {
  context->passHostTime = 40'000'000;
  press(60);
  // By the clock the end is now due before its note. It must still be sent second, or the note
  // would never stop.
  context->passHostTime = 5'000'000;
  lift(60);
  EXPECT_EQ(heardWithinASecond(), (Bytes{{0x90, 60, 127}, {0x80, 60, 0}}));
}

TEST_F(DevicesTest, AnEndpointIsStoredAfterAnEmptySegment) {
  MidiEndpoint* endpoint = MidiEndpoint::newEndpoint(mm());
  endpoint->portName = nullptr;
  quarlo_base::BinaryObjectOutputStream out;
  out.writeObject(endpoint);
  EXPECT_EQ(out.bytes().size(), 64u);
}

TEST_F(DevicesTest, ADeviceTakesOnlyTheRatesAndSizesThatItHas) {
  domain->setLogLevel(quarlo_base::kLogPanic);
  AudioDeviceInfo* card = AudioDeviceInfo::newDeviceInfo(mm(), {1, "Card", 2, 2, {48000, 44100, 96000}, 32, 1024});
  card->setNominalSampleRate(96000);
  // The card does not have this rate, so the call changes nothing. The chosen 96000 has moved to
  // the front and the others keep their order.
  card->setNominalSampleRate(22050);
  EXPECT_EQ(card->getNominalSampleRates(), (AudioDeviceInfo::Numbers{96000, 48000, 44100}));
  // More than the card can do, so the size ends at its largest, 1024.
  card->setIOBufferSize(4096);
  EXPECT_EQ(card->getIOBufferSize(), 1024u);
}

TEST_F(DevicesTest, CopiesOfRecordsHoldTheSame) {
  AudioStreamFormat* format = AudioStreamFormat::newFormat(mm());
  format->numChannels = 6;
  EXPECT_EQ(cloneOf(format)->numChannels, 6u);
  const ComponentId id{typeCode("aumu"), typeCode("dls "), typeCode("test")};
  EXPECT_EQ(cloneOf(ComponentDesc::newDesc(mm(), id))->component, id);
  EXPECT_FALSE(cloneOf(AudioUnitRef::newRef(mm(), nullptr))->getAu());
}

TEST_F(DevicesTest, AudioIsAddedToTheDeviceWithItsVolume) {
  context->setRates(48000, 4, 4);
  wholePass();
  float heard[2][4] = {{1, 2, 3, 4}, {1, 1, 1, 1}}, played[2][4] = {};
  // The second microphone gives only three samples, so the fourth frame of that channel has to be
  // silence and not the 1 that lies behind them in memory.
  const AudioEndpoint microphones[] = {{heard[0], 4}, {heard[1], 3}}, speakers[] = {{played[0], 4}, {played[1], 4}};
  AudioDirectPort *in = audioPort(kOutputPort, 0), *one = audioPort(kInputPort, 0), *two = audioPort(kInputPort, 1);
  for (unsigned c = 0; c < 2; ++c) {
    in->setAudioEndpoint(c, &microphones[c]);
    // Both ports play to the same speakers, so each has to add to what is there instead of
    // replacing it.
    one->setAudioEndpoint(c, &speakers[c]);
    two->setAudioEndpoint(c, &speakers[c]);
  }
  in->connectPorts(one->getPortRef());
  in->connectPorts(two->getPortRef());
  // The gain glides from 1 to 0.5 by a hundredth of the remaining way per frame: 1 - 0.5 * 0.01 =
  // 0.995 in the first frame and 0.5 + 0.5 * 0.99^4 = 0.980298 in the fourth.
  two->setVolume(0.5f);
  render();
  EXPECT_FLOAT_EQ(played[0][0], 1 + 0.995f);
  EXPECT_FLOAT_EQ(played[0][3], 4 + 4 * 0.9802980f);
  EXPECT_EQ(played[1][3], 0) << "the device gave three samples";
  // Both ports read this buffer, so the volume of one must not be written into it.
  EXPECT_EQ(as<MediaBufferAudio>(in->getMediaBuffer(context))->channel(0)[3], 4) << "scaled in place";
}

TEST_F(DevicesTest, WindowsSeeThePortsOfAllLevels) {
  midiPort(kInputPort, 2);
  addPort(BusPort::newBusPort(mm(), meta(kAudioPort, kInputPort, 200), kEnginePatchbay, engine, context));
  session->addPort(BusPort::newBusPort(mm(), meta(kAudioPort, kInputPort, 7), kSessionPatchbay, session, context));
  Ref<ArrayList> ports = ArrayList::newArray(mm()), params = ArrayList::newArray(mm());
  session->createPortAndParamMetaLists(kInputPort, ports, params);
  // One entry for each of the three ports added above, from the engine and the session together.
  // Entry 2 of both lists stands for port 200, so the parameters follow the order of the ports.
  ASSERT_EQ(ports->size(), 3u);
  EXPECT_EQ(ports->get<BusPortMeta>(0)->flags, uint32_t(kPortOffline));
  EXPECT_EQ(ports->get<BusPortMeta>(1)->linkedModuleId, kSessionPatchbay);
  EXPECT_EQ(ports->get<BusPortMeta>(2)->linkedPortId, 200u);
  EXPECT_EQ(params->get<ParamMeta>(2)->minValue.asInt(), 200);
}

TEST_F(DevicesTest, TheSetupIsKeptInAFile) {
  const ObjectMeta metas[] = {PatchbaySpec::newMeta(), PortSpec::newMeta(), ArrayList::newMeta(),
                              HashMap::newMeta(),      String::newMeta(),   Integer::newMeta()};
  // The reader makes objects from the class names in the file, so each class that can occur in it
  // is registered first.
  addObjectMetas(metas);
  Ref<PatchbaySpec> spec = PatchbaySpec::newPatchbaySpec(mm(), kEnginePatchbay);
  // A combination that the spec provides for gives an empty list, another one gives null, so
  // callers have to tell the two apart.
  EXPECT_EQ(spec->getSpecList(kBusPort, kClockPort)->size(), 0u);
  EXPECT_FALSE(spec->getSpecList(kInputPort, kClockPort));
  PortSpec* port = PortSpec::newPortSpec(mm());
  port->portType = kAudioPort;
  port->portMode = kInputPort;
  port->portId = 5;
  port->deviceChannel = 2;
  port->enabled = 0;
  port->uniqueId = 99;
  spec->addPortSpec(port);
  String* device = String::newFromCString(mm(), "Interface");
  spec->addAudioSpec(kInputPort, device, port);
  spec->setDeviceName({kAudioPort, kInputPort, 5, kEnginePatchbay}, device);
  spec->setDeviceName({kAudioPort, kInputPort, 6, kEnginePatchbay}, device);  // there is none

  const std::string path = testing::TempDir() + "/quarlo_devices_test.kmo";
  TextFileObjectOutputStream out(path);
  out.writeObject(spec);
  // Closing before the file is read makes sure that all of it has been written.
  EXPECT_EQ(out.close(), 0);
  Ref<PatchbaySpec> read = TextFileObjectInputStream(mm(), path).readAllFor<PatchbaySpec>();
  ASSERT_TRUE(read);
  const PortSpec* again = read->getPortSpec(kInputPort, kAudioPort, 5);
  ASSERT_TRUE(again);
  EXPECT_STREQ(again->deviceName->getCString(), "Interface");
  EXPECT_EQ(again->deviceChannel, 2u);
  EXPECT_EQ(again->enabled, 0u);
  // The 99 set above is not stored, so it comes back as 0, while the channel and the enabled state
  // survive.
  EXPECT_EQ(again->uniqueId, 0);
  // The list is found by the text of the name, since this String belongs to the first spec and not
  // to the one read.
  EXPECT_EQ(read->getAudioSpecList(kInputPort, device)->size(), 1u);
  EXPECT_EQ(read->getPatchbayLevel(), kEnginePatchbay);
}

}  // namespace
}  // namespace quarlo_model
