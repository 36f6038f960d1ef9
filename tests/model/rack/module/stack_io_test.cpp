/*
 * Plays whole stacks between GroupIn and GroupOut and reads what arrives on the buses of the
 * patchbay. The fixture provides devices that feed the input module, buses that receive from the
 * output module, and a way to write a module and read it again. A test adds its modules, connects
 * them and sets beforeStack, which fills the sources ahead of each pass; render then runs one
 * pass, whole or split at a control frame. Since levels glide, sound is judged after many passes.
 * What modules keep from pass to pass, such as sounding notes, delay lines and clips, is checked
 * across them.
 */
#include <numeric>

#include "model/music/gain.h"
#include "model/rack/port/bus_port.h"
#include "model/rack/stack_io/group_in.h"
#include "model/rack/stack_io/group_out.h"
#include "model/runtime/base/binary_stream.h"
#include "model/runtime/base/text_stream.h"
#include "model/runtime/events/midi_event.h"
#include "support/stack_fixture.h"

namespace quarlo_module {
namespace {

// As a newcomer writes one: control values times a factor, plus an offset.
class Scaler final : public ModuleType<Scaler> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("tscl"), "Scaler", "Scaler"}, "Scaler", "Test_Scaler"};
  enum Param : unsigned { kScale = 1, kOffset = 2, kCvIn = 83, kCvOut = 254 };
  // The two ports are declared as parameters too, under the ids that kPorts refers to. That is
  // where a connection is kept when the module is stored.
  static constexpr auto kParams =
      extend(StandardModule::kParams, {floatParam(kScale, "Scale", kPfAssignable, -10, 10, 2),
                                       floatParam(kOffset, "Offset", kPfAssignable, -10, 10, 0.5),
                                       portParam(kCvIn, "CV Src Port", 0), portParam(kCvOut, "CV Dest Port", 0)});
  static constexpr PortDecl kPorts[] = {{"CV In", kCvPort, kInputPort, 0, kCvIn},
                                        {"CV Out", kCvPort, kOutputPort, 0, kCvOut}};
  void autoConnect() override {
    // The last argument is the kind of port to look for: an input looks for an output, and an
    // output for an input.
    autoConnectPort(kCvIn, kCvPort, 0, kOutputPort);
    autoConnectPort(kCvOut, kCvPort, 0, kInputPort);
  }
  void render(RenderContext* context) override {
    const float* in = cvOf(context, kCvIn);
    float* out = cvOf(context, kCvOut);
    // Read once for the part being rendered, not once for each frame.
    const float scale = floatValue(kScale), offset = floatValue(kOffset);
    // In a split pass controlFrames covers only the current part, so the loop must not assume a
    // full eight.
    for (unsigned i = 0; i < context->controlFrames; ++i) out[i] = in[i] * scale + offset;
  }
};

class StackIoTest : public StackFixture {
 protected:
  static void SetUpTestSuite() {
    const ObjectMeta metas[] = {Scaler::newMeta(),          GroupIn::newMeta(), GroupOut::newMeta(),
                                ArrayList::newMeta(),       HashMap::newMeta(), String::newMeta(),
                                ParamValueArray::newMeta(), Preset::newMeta()};
    addObjectMetas(metas);
    GroupIn::createModuleMeta();
    GroupOut::createModuleMeta();
    Scaler::createModuleMeta();
  }
  // Makes the two halves of a bus, one port for each mode, and joins them as siblings once both
  // exist. The mode serves as index, which needs the two modes to be 0 and 1. The half that is
  // returned leads to the other through getSiblingPort.
  BusPort* addBus(PortType type, unsigned id) {
    BusPort* halves[2];
    for (const PortMode mode : {kInputPort, kOutputPort}) {
      PortMeta* meta = PortMeta::newPortMeta(mm());
      meta->portType = type;
      meta->portMode = mode;
      meta->portId = id;
      meta->numChannels = type == kAudioPort ? 2 : 1;
      engine->addPort(halves[mode] = BusPort::newBusPort(mm(), meta, kEnginePatchbay, engine, context));
    }
    halves[0]->setSiblingPort(halves[1]);
    halves[1]->setSiblingPort(halves[0]);
    return halves[0];
  }
  // Feeds an input module's port from a bus that the test writes to.
  MediaBuffer* feed(StandardModule* module, unsigned paramId, PortType type) {
    PortMeta* meta = PortMeta::newPortMeta(mm());
    meta->portType = type;
    // Seen from the patchbay, a source for the module is an output.
    meta->portMode = kOutputPort;
    meta->portId = 500;
    meta->numChannels = 2;
    Port* device = Port::newPort(mm(), meta, kEnginePatchbay, engine, context);
    engine->addPort(device);
    // The reference goes into the module's parameter first; updateConnections then makes the
    // connection from it. As the parameter is stored with the module, the connection can be made
    // again after a reload.
    module->addPortRefParam(paramId, device->getPortRef());
    module->updateConnections(paramId);
    return device->getOwnBuffer();
  }
  // Writes a module, takes it out of the domain and returns a copy read from the file or the
  // bytes. The caller has to hold a reference to the old module meanwhile, since only a bare
  // pointer is passed.
  template <class T>
  Ref<T> reload(T* module, bool asText) {
    const uint32_t code = module->getTypeCode();
    // Takes either kind of input stream, so both formats go through the same steps: settings
    // before reading, fileWasLoaded before use.
    const auto read = [&](auto&& in) {
      in.setBuildNumber(207);
      in.setDefaultScope(0);
      Ref<T> copy = dynamic_cast<T*>(in.readAllObjectsFor(code));
      EXPECT_EQ(in.getError(), 0u);
      copy->fileWasLoaded();
      return copy;
    };
    if (asText) {
      const std::string path = testing::TempDir() + "/quarlo_stack_io_test.txt";
      TextFileObjectOutputStream out(path);
      out.writeObject(module);
      // Closed before the reader opens the same path, or the end of the text might not be there
      // yet.
      EXPECT_EQ(out.close(), 0);
      module->removeFromDomain();
      return read(TextFileObjectInputStream(mm(), path));
    }
    BinaryObjectOutputStream out;
    out.writeObject(module);
    const std::vector<uint8_t> bytes(out.bytes().begin(), out.bytes().end());
    module->removeFromDomain();
    return read(BinaryObjectInputStream(mm(), bytes));
  }
};

TEST_F(StackIoTest, AWholeStackSoundsTheSameSplitAndReloaded) {
  MediaBuffer* cv = nullptr;
  std::vector<float> heard;
  const auto play = [&](unsigned splitAt) {
    // The ramp 1 to 8 is written anew for each pass. With scale 2 and offset 0.5 the first value
    // becomes 2.5 and the last 16.5.
    beforeStack = [&] { std::iota(cv->cv(), cv->cv() + 8, 1.f); };
    render(splitAt);
    const float* out = module(2)->getMediaBuffer(context, kCvPort, kOutputPort, 0)->cv();
    return std::vector(out, out + 8);
  };
  const std::vector<float> expected{2.5, 4.5, 6.5, 8.5, 10.5, 12.5, 14.5, 16.5};
  GroupIn* in = add<GroupIn>();
  add<GroupOut>();
  // Added last but placed between the two, where it has to be wired into the existing chain. The
  // output module moves to place 2.
  add<Scaler>(1);
  BusPort* bus = addBus(kCvPort, 101);
  module(2)->autoConnectToPatchbayPort(GroupOut::kCvOut1, kCvPort, kInputPort, 101);
  cv = feed(in, GroupIn::kCvIn1, kCvPort);
  EXPECT_EQ(play(0), expected);
  EXPECT_EQ(play(3), expected);
  EXPECT_EQ(bus->getSiblingPort()->getMediaBuffer(context)->cv()[7], 16.5f);

  for (const bool asText : {false, true}) {
    std::vector<Ref<StandardModule>> modules;
    for (int i = 0; i < 3; ++i) {
      // Always the first one: removing it moves the next module up, so three rounds empty the
      // stack.
      Ref<StandardModule> old = module(0);
      // The module leaves the render loop, its connections, the session and the stack before it is
      // written and removed from the domain.
      old->setInRenderLoop(false);
      old->shutdownConnections();
      session->removeModule(old);
      stack->modules->removeItemAt(0);
      modules.push_back(reload(old.get(), asText));
    }
    // All modules are put in place before any is connected, because a stored connection can lead
    // to a module further down. They are wired by what was stored, not by autoConnect.
    for (const auto& m : modules) put(m, ~0u, false);
    for (const auto& m : modules) m->updateConnections();
    EXPECT_EQ(play(0), expected);
    EXPECT_EQ(play(5), expected);
  }
}

TEST_F(StackIoTest, TheStackRunsAheadOfTheClock) {
  // A pass of 512 samples in steps of 8 has 64 control frames, hence the 64 beats below.
  context->setRates(44100, 8, 512);
  wholePass();
  GroupIn* in = add<GroupIn>();
  MediaBuffer* clock = feed(in, GroupIn::kClockIn, kClockPort);
  std::iota(clock->beats(), clock->beats() + 64, 10.0);
  in->setFloatParamById(GroupIn::kClockOffsetBuffers, 2);
  // Two buffers are 1024 samples, which at 44100 Hz last 23.22 ms. The two parameters express one
  // offset, so setting either moves the other.
  EXPECT_NEAR(in->getFloatParamById(GroupIn::kClockOffsetMs), 23.22, 0.01);
  render();
  // Frame 1 has beat 11, and 23.22 ms at two beats a second add 0.04644. The tempo decides this,
  // not the steep ramp in the clock buffer.
  EXPECT_NEAR(in->getMediaBuffer(context, kClockPort, kOutputPort, 0)->beats()[1], 11.0464399, 1e-6);
  in->setFloatParamById(GroupIn::kClockOffsetMs, 0);
  EXPECT_EQ(in->getFloatParamById(GroupIn::kClockOffsetBuffers), 0);
}

TEST_F(StackIoTest, MidiReachesTheStackItsModulesAndTheMeterOnce) {
  GroupIn* in = add<GroupIn>();
  GroupOut* out = add<GroupOut>();
  MediaBuffer* device = feed(in, GroupIn::kMidiIn, kMidiPort);
  // The note comes in at frame 0 of each pass, ahead of the split at 4.
  beforeStack = [&] { addMidiEvent(device->midi()[0], MidiEvent::newNoteOnEvent(mm(), 0, 60, 1)); };
  render(4);
  EXPECT_EQ(stack->midiEventsSeen, 1);
  EXPECT_FALSE(in->getMediaBuffer(context, kMidiPort, kOutputPort, 0)->midi()[0]) << "nobody is connected";
  in->autoConnectPort(GroupIn::kMidiOut, kMidiPort, 0, kInputPort);
  BusPort* bus = addBus(kMidiPort, 0);
  // Has to follow addBus, as it can only connect to a bus that exists.
  out->autoConnect();
  render(4);
  MediaBuffer* sent = bus->getMediaBuffer(context);
  EXPECT_EQ(MidiEvent::countLength(sent->midi()[0]), 1u);
  // The second part starts at frame 4; a note handed on twice would turn up here.
  EXPECT_FALSE(sent->midi()[4]);

  beforeStack = nullptr;
  // Renders one pass and counts the events at its first frame, but only if they begin with the end
  // of a note; otherwise the answer is 0.
  const auto noteOffs = [&] {
    render();
    const MidiEvent* first = bus->getMediaBuffer(context)->midi()[0];
    return first && first->isNoteOffEquivalent() ? MidiEvent::countLength(first) : 0;
  };
  out->setIntParamById(GroupOut::kMute, 1);  // mute: what sounds is ended, once
  EXPECT_EQ(noteOffs(), 1u);
  EXPECT_EQ(noteOffs(), 0u);
  out->setIntParamById(GroupOut::kSolo, 1);  // solo lifts the mute
  EXPECT_EQ(out->getIntParamById(GroupOut::kMute), 0);
}

TEST_F(StackIoTest, FaderPanAndSendsReachTheirBuses) {
  GroupIn* in = add<GroupIn>();
  GroupOut* out = add<GroupOut>();
  auto* source = as<MediaBufferAudio>(feed(in, GroupIn::kAudioIn, kAudioPort));
  for (unsigned c = 0; c < 2; ++c) std::fill_n(source->channel(c), 64, 1.f);
  BusPort *main = addBus(kAudioPort, 200), *aux = addBus(kAudioPort, 100);
  in->autoConnectPort(GroupIn::kAudioOut, kAudioPort, 0, kInputPort);
  out->autoConnect();
  // Forty passes let a gliding level settle, with the split moving through all places meanwhile.
  // The last sample is the one furthest along.
  const auto level = [&](BusPort* bus, unsigned channel) {
    for (int i = 0; i < 40; ++i) render(i % 8);
    return as<MediaBufferAudio>(bus->getMediaBuffer(context))->channel(channel)[63];
  };
  render();
  EXPECT_NEAR(as<MediaBufferAudio>(main->getMediaBuffer(context))->channel(0)[0], 0.0001, 1e-6)
      << "it comes in without a click";
  EXPECT_NEAR(level(main, 0), 1, 0.001);
  EXPECT_EQ(level(aux, 0), 0);
  out->setFloatParamById(GroupOut::kPan, 0.5f);  // to the right
  out->setFloatParamById(GroupOut::kAuxLevel, 0, 0.25f);
  // Pan lowers the side that it moves away from: left drops to 1 - 0.5, right stays at 1. The send
  // is taken after pan and fader, so its left side has 0.25 * 0.5 = 0.125.
  EXPECT_NEAR(level(main, 0), 0.5, 0.001);
  EXPECT_NEAR(level(main, 1), 1, 0.001);
  EXPECT_NEAR(level(aux, 0), 0.125, 0.001);
  out->setIntParamById(GroupOut::kAuxPrePost, 0, 0);  // before the fader
  out->setFloatParamById(GroupOut::kVolume, 0);
  EXPECT_NEAR(level(main, 1), 0, 0.001);
  // Taken before the fader, the send has its full 0.25 again, though the fader is closed and the
  // pan still to the right.
  EXPECT_NEAR(level(aux, 0), 0.25, 0.001);
  out->setFloatParamById(GroupOut::kAuxLevel, 0, 0);
  EXPECT_EQ(level(aux, 0), 0);
  out->setFloatParamById(GroupOut::kVolume, 100);
  out->setFloatParamById(GroupOut::kPan, 0);
  out->setProperty(kGroupSoloState, 0, Integer::newInteger(mm(), 1), nullptr);  // another stack plays solo
  EXPECT_NEAR(level(main, 0), 0, 0.001);
  // The stack's own solo outweighs the silence that another stack's solo brought.
  out->setIntParamById(GroupOut::kSolo, 1);
  EXPECT_NEAR(level(main, 0), 1, 0.001);
  out->setTrackDelayInSamp(100);
  render();
  EXPECT_EQ(as<MediaBufferAudio>(main->getMediaBuffer(context))->channel(0)[0], 0) << "no old sound";
  for (unsigned c = 0; c < 2; ++c) std::fill_n(source->channel(c), 64, 0.f);
  // Sample 63 of this pass is number 127 since the delay was set. Less the delay of 100 that is
  // sample 27 of the pass before, when the source still sounded.
  render();
  EXPECT_GT(as<MediaBufferAudio>(main->getMediaBuffer(context))->channel(0)[63], 0.9f) << "still to come";
}

TEST_F(StackIoTest, ASendThatLosesItsSoundInASplitPassLeavesNoneBehind) {
  GroupIn* in = add<GroupIn>();
  GroupOut* out = add<GroupOut>();
  std::fill_n(as<MediaBufferAudio>(feed(in, GroupIn::kAudioIn, kAudioPort))->channel(0), 64, 1.f);
  BusPort* aux = addBus(kAudioPort, kFirstBusPort);
  in->autoConnectPort(GroupIn::kAudioOut, kAudioPort, 0, kInputPort);
  out->autoConnectToPatchbayPort(GroupOut::kAuxOut1, kAudioPort, kInputPort, kFirstBusPort);
  out->setFloatParamById(GroupOut::kAuxLevel, 0, 1);
  const auto lastSent = [&] { return as<MediaBufferAudio>(aux->getMediaBuffer(context))->channel(0)[63]; };
  for (int i = 0; i < 40; ++i) render();
  ASSERT_GT(lastSent(), 0.9f);
  // Disconnected between passes, so the send has sound in its buffer but no longer gets any.
  out->portOf(GroupOut::kAudioIn)->disconnectAll();
  // The split pass is where the sound stops. The whole pass after it must not bring back what an
  // earlier pass left in the second part of the buffer.
  render(4);
  render();
  EXPECT_EQ(lastSent(), 0);
}

TEST_F(StackIoTest, EachWayInAndOutHasItsMute) {
  GroupIn* in = add<GroupIn>();
  GroupOut* out = add<GroupOut>();
  MediaBuffer* keys = feed(in, GroupIn::kMidiIn, kMidiPort);
  auto* source = as<MediaBufferAudio>(feed(in, GroupIn::kAudioIn, kAudioPort));
  for (unsigned c = 0; c < 2; ++c) std::fill_n(source->channel(c), 64, 1.f);
  BusPort *main = addBus(kAudioPort, 200), *midi = addBus(kMidiPort, 0);
  in->autoConnectPort(GroupIn::kMidiOut, kMidiPort, 0, kInputPort);
  in->autoConnectPort(GroupIn::kAudioOut, kAudioPort, 0, kInputPort);
  out->autoConnect();
  const auto level = [&] {
    for (int i = 0; i < 40; ++i) render();
    return as<MediaBufferAudio>(main->getMediaBuffer(context))->channel(0)[63];
  };
  // The mutes are set by GroupIn's ids on both modules, so GroupOut has to use the same ids for
  // them.
  for (StandardModule* module : {as<StandardModule>(in), as<StandardModule>(out)}) {
    EXPECT_NEAR(level(), 1, 0.001);
    module->setIntParamById(GroupIn::kAudioMute, 1);
    EXPECT_NEAR(level(), 0, 0.001);
    // Each mute is lifted again, as the next round needs an open path to test the other module.
    module->setIntParamById(GroupIn::kAudioMute, 0);

    beforeStack = [&] { addMidiEvent(keys->midi()[0], MidiEvent::newNoteOnEvent(mm(), 0, 60, 1)); };
    render();
    beforeStack = nullptr;
    // Set while note 60 still sounds. The next pass has no input, so the event at its first frame
    // can only come from the mute.
    module->setIntParamById(GroupIn::kMidiMute, 1);
    render();
    const MidiEvent* end = midi->getMediaBuffer(context)->midi()[0];
    ASSERT_TRUE(end);
    EXPECT_TRUE(end->isNoteOffEquivalent()) << "no note hangs";
    beforeStack = [&] { addMidiEvent(keys->midi()[0], MidiEvent::newNoteOnEvent(mm(), 0, 62, 1)); };
    render();
    beforeStack = nullptr;
    // A note that begins while muted doesn't pass, and there is nothing left to end either.
    EXPECT_FALSE(midi->getMediaBuffer(context)->midi()[0]);
    module->setIntParamById(GroupIn::kMidiMute, 0);
  }
}

TEST_F(StackIoTest, OldDecibelVolumesMoveTheFaderOnce) {
  Ref<GroupOut> out = GroupOut::newModule(mm());
  out->setFloatParamById(GroupOut::kDbVolume, -6);
  // The first reload turns the stored -6 dB into a fader position.
  out = reload(out.get(), false);
  EXPECT_FLOAT_EQ(out->getFloatParamById(GroupOut::kVolume), music::dBToFaderMM(-6));
  out->setFloatParamById(GroupOut::kVolume, 50);
  // The old value must not be applied again: after a second reload the position set by hand stays
  // at 50.
  out = reload(out.get(), true);
  EXPECT_FLOAT_EQ(out->getFloatParamById(GroupOut::kVolume), 50);
  out->removeFromDomain();
}

// A stack that gets a note at every control frame, while the clock moves on one beat per frame.
// Counting notes therefore counts beats, and one pass is eight of each.
class ClipStack : public StackIoTest {
 protected:
  ClipStack() {
    context->clockBuffer = MediaBuffer::newBuffer(mm(), kClockPort, 8, 8);
    context->transportRunning = true;
    in = add<GroupIn>();
    out = add<GroupOut>();
    in->autoConnectPort(GroupIn::kMidiOut, kMidiPort, 0, kInputPort);
    device = feed(in, GroupIn::kMidiIn, kMidiPort);
    // Captures the fixture itself, because beat has to run on from pass to pass.
    beforeStack = [this] {
      for (unsigned i = 0; i < 8; ++i) {
        context->clockBuffer->adjustBuffers(*context);
        context->clockBuffer->beats()[i] = beat++;
        addMidiEvent(device->midi()[i], MidiEvent::newNoteOnEvent(mm(), 0, float(i), 1));
      }
    };
  }
  GroupIn* in;
  GroupOut* out;
  MediaBuffer* device;
  double beat = 16;
};

// The first pass covers beats 16 to 23 and has its bar at frame 2, so the clip starts at beat 18
// with six notes. The second covers 24 to 31 with the boundary at frame 5: five more notes
// complete the first clip at 11, and a new one starts at 24 + 5 = 29 with the remaining three.
TEST_F(ClipStack, APresetsPassBecomesAClip) {
  for (const unsigned splitAt : {0u, 5u}) {
    stack->recorded = nullptr;
    // Both rounds need the same beats, so that the split pass is measured against the same
    // numbers.
    beat = 16;
    out->setPresetBoundaryOffset(GroupOut::kStartAtBar);
    context->newBarOffset = 2;
    render();
    // Taken back after one pass, or the next would have a bar at frame 2 as well.
    context->newBarOffset = -1;
    EXPECT_EQ(out->getMidiClip()->size(), 6u);
    EXPECT_EQ(out->getMidiClip()->getGlobalStartBeat(), 18);
    out->setPresetBoundaryOffset(5);
    render(splitAt);
    ASSERT_TRUE(stack->recorded);
    EXPECT_EQ(stack->recorded->size(), 11u);
    double place = 0;
    stack->recorded->read(10, place);
    // The eleventh note lies at beat 28, ten beats after the start at 18: places in a clip count
    // from its own beginning.
    EXPECT_EQ(place, 10);
    EXPECT_EQ(out->getMidiClip()->size(), 3u);
    EXPECT_EQ(out->getMidiClip()->getGlobalStartBeat(), 29);
  }
}

}  // namespace
}  // namespace quarlo_module
