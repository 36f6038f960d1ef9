/*
 * Renders small stacks of modules and checks what an input port delivers: one signal, several
 * merged, one from the engine's own ports or one passed through a bus. Source writes predictable
 * numbers, wire() links ports by way of a module parameter, render() runs a pass, and Sink appends
 * what it reads, so a test can compare whole vectors. Both modules keep state between passes, the
 * running value and the collected vectors, and a test that wants the same result twice has to
 * reset them. Loops, rewiring, volume and metering follow at the end.
 */
#include "model/rack/port/port.h"

#include <numeric>

#include "model/rack/module/module_type.h"
#include "model/rack/port/bus_port.h"
#include "model/runtime/events/midi_event.h"
#include "support/stack_fixture.h"

namespace quarlo_model {
namespace {

// Sends a rising line of CV, a note in each slot and a constant of audio.
class Source final : public ModuleType<Source> {
 public:
  static constexpr ModuleDecl kClass{typeCode("tsrc"), "Source", "Source", "Source", "Test_Source"};
  // The same ids stand in kParams and kPorts. That ties a parameter to its port and lets wire()
  // name a port by its parameter.
  enum Param : unsigned { kCvOut = 254, kMidiOut = 188, kAudioOut = 193 };
  static constexpr auto kParams =
      extend(StandardModule::kParams,
             {portParam(kCvOut, "CV", 0), portParam(kMidiOut, "MIDI", 0), portParam(kAudioOut, "Audio", 0)});
  static constexpr PortDecl kPorts[] = {{"CV Out", kCvPort, kOutputPort, 0, kCvOut},
                                        {"MIDI Out", kMidiPort, kOutputPort, 0, kMidiOut},
                                        {"Audio Out", kAudioPort, kOutputPort, 0, kAudioOut, 2}};
  void render(RenderContext* context) override {
    float* cv = getMediaBuffer(context, kCvPort, kOutputPort, 0)->cv();
    MidiEvent** midi = getMediaBuffer(context, kMidiPort, kOutputPort, 0)->midi();
    for (unsigned i = 0; i < context->controlFrames; ++i) {
      // The value runs on from one call to the next. If eight frames are rendered as three and
      // then five, the parts hold 1 to 3 and 4 to 8, the same line as in one piece.
      cv[i] = next;
      // Notes are added to the slot while CV and audio are overwritten. The note number equals the
      // CV of the same frame, so both can be checked against one line.
      addMidiOutputEvent(midi, i, MidiEvent::newNoteOnEvent(mm(), 0, next, 1));
      next += step;
    }
    for (unsigned c = 0; c < 2; ++c)
      for (float& sample : getAudioBuffer(context, kOutputPort, 0)->frames(c)) sample = level;
  }
  float next = 1, step = 1, level = 0.5f;
};

// Keeps what it hears, as a module hears it: from element 0 on.
class Sink final : public ModuleType<Sink> {
 public:
  static constexpr ModuleDecl kClass{typeCode("tsnk"), "Sink", "Sink", "Sink", "Test_Sink"};
  enum Param : unsigned { kCvIn = 83, kCvIn2 = 84, kMidiIn = 191, kAudioIn = 192 };
  static constexpr auto kParams =
      extend(StandardModule::kParams, {portParam(kCvIn, "CV", 0), portParam(kMidiIn, "MIDI", 0),
                                       portParam(kAudioIn, "Audio", 0), portParam(kCvIn2, "CV2", 1)});
  static constexpr PortDecl kPorts[] = {{"CV In", kCvPort, kInputPort, 0, kCvIn},
                                        {"CV In 2", kCvPort, kInputPort, 1, kCvIn2},
                                        {"MIDI In", kMidiPort, kInputPort, 0, kMidiIn},
                                        {"Audio In", kAudioPort, kInputPort, 0, kAudioIn, 2}};
  void render(RenderContext* context) override {
    if (!listening) return;
    const float* in = getMediaBuffer(context, kCvPort, kInputPort, 0)->cv();
    MidiEvent** midi = getMediaBuffer(context, kMidiPort, kInputPort, 0)->midi();
    for (unsigned i = 0; i < context->controlFrames; ++i) {
      cv.push_back(in[i]);
      // A slot holds a chain of events, so merged notes are kept slot by slot and, within a slot,
      // in chain order.
      for (const MidiEvent* e = midi[i]; e; e = e->getNextEvent()) notes.push_back(e->getNoteNum());
    }
    // Only the second channel is kept, so a merge or copy that stops after the first one shows up.
    for (const float sample : getAudioBuffer(context, kInputPort, 0)->frames(1)) audio.push_back(sample);
  }
  void clear() {
    cv.clear();
    notes.clear();
    audio.clear();
  }
  bool listening = true;
  std::vector<float> cv, notes, audio;
};

// Returns count values that start at from: line(101, 2, 8) gives 101, 103 and so on up to 115.
// Whole numbers this small add up exactly in a float, so tests may compare with ==.
std::vector<float> line(float from, float step, size_t count) {
  std::vector<float> values(count);
  for (float& value : values) value = std::exchange(from, from + step);
  return values;
}

class PortTest : public StackFixture {
 protected:
  // Runs once per suite and therefore again for the derived SplitPassTest, so creating the metas
  // has to bear repetition.
  static void SetUpTestSuite() {
    Source::createModuleMeta();
    Sink::createModuleMeta();
  }
  // Adds to the references the parameter already has, so a second call for the same parameter
  // makes a further wire. The reference must be in place before updateConnections(), which is told
  // only the parameter's id.
  void wire(StandardModule* from, unsigned paramId, Port* to) {
    from->addPortRefParam(paramId, to->getPortRef());
    from->updateConnections(paramId);
  }
  Port* addEnginePort(PortType type, PortMode mode, unsigned id, bool bus) {
    Ref<PortMeta> meta = PortMeta::newPortMeta(mm());
    meta->portType = type;
    meta->portMode = mode;
    meta->portId = id;
    meta->numChannels = 2;
    Port* port = bus ? BusPort::newBusPort(mm(), meta, kEnginePatchbay, engine, context)
                     : Port::newPort(mm(), meta, kEnginePatchbay, engine, context);
    engine->addPort(port);
    return port;
  }
  // A bus is two ports with one id and opposite modes. Sources are wired to the returned input
  // half, and readers to its sibling. Both directions of the link are set because the halves are
  // separate objects.
  BusPort* addBus(PortType type, unsigned id) {
    auto *in = as<BusPort>(addEnginePort(type, kInputPort, id, true)),
         *out = as<BusPort>(addEnginePort(type, kOutputPort, id, true));
    out->setSiblingPort(in);
    in->setSiblingPort(out);
    return in;
  }
};

TEST_F(PortTest, OneSourceIsReadInPlaceSeveralAreMergedOnce) {
  Source *a = add<Source>(), *b = add<Source>();
  Sink* sink = add<Sink>();
  Port* in = sink->getPort(kCvPort, kInputPort, 0);
  // These are comparisons of pointers: an input without a wire hands out the session's shared zero
  // buffer, and one with a single wire hands out the source's own buffer without a copy.
  EXPECT_EQ(in->getMediaBuffer(context), session->zeroBufferForType(kCvPort));
  wire(a, Source::kCvOut, in);
  EXPECT_EQ(in->getMediaBuffer(context), a->getPort(kCvPort, kOutputPort, 0)->getMediaBuffer(context));
  EXPECT_TRUE(in->canUseBufferForProcessing());
  wire(b, Source::kCvOut, in);
  wire(a, Source::kMidiOut, sink->getPort(kMidiPort, kInputPort, 0));
  wire(b, Source::kMidiOut, sink->getPort(kMidiPort, kInputPort, 0));
  wire(a, Source::kAudioOut, sink->getPort(kAudioPort, kInputPort, 0));
  wire(b, Source::kAudioOut, sink->getPort(kAudioPort, kInputPort, 0));
  b->next = 100;
  render();
  // The sources start at 1 and 100, so the sum starts at 101, grows by 2 and ends at 8 + 107 =
  // 115. Audio adds up to 0.5 + 0.5 = 1.
  EXPECT_EQ(sink->cv, line(101, 2, 8));
  EXPECT_EQ(sink->notes, (std::vector<float>{1, 100, 2, 101, 3, 102, 4, 103, 5, 104, 6, 105, 7, 106, 8, 107}));
  EXPECT_EQ(sink->audio, std::vector<float>(64, 1));
  // The sink has already read this port in the pass. Were the merge done again on top of its own
  // result, the last value would no longer be 115.
  EXPECT_EQ(in->getMediaBuffer(context)->cv()[7], 115);  // a second reader
}

// Preset changes split a pass wherever they fall. What a module hears must not depend on it.
class SplitPassTest : public PortTest, public testing::WithParamInterface<unsigned> {};
// A whole pass has eight control frames, so 1 and 7 leave a single frame on one side of the split.
INSTANTIATE_TEST_SUITE_P(Frames, SplitPassTest, testing::Values(0, 1, 3, 7));

TEST_P(SplitPassTest, SoundsLikeAWholeOne) {
  Source *a = add<Source>(), *b = add<Source>();
  Sink *direct = add<Sink>(), *merged = add<Sink>(), *device = add<Sink>(), *bus = add<Sink>();
  Port* midiDevice = addEnginePort(kMidiPort, kOutputPort, 0, false);
  Port* lineIn = addEnginePort(kAudioPort, kOutputPort, 0, false);
  Port* cvDevice = addEnginePort(kCvPort, kOutputPort, 0, false);
  BusPort* cvBus = addBus(kCvPort, 100);
  for (const unsigned param : {Source::kCvOut, Source::kMidiOut, Source::kAudioOut}) {
    // Source and Sink number their parameters differently, so the port type, taken from the
    // source's meta, is what finds the matching input.
    const PortMeta* meta = a->getModuleMeta()->getPortMetaForParamId(param);
    wire(a, param, direct->getPort(meta->getPortType(), kInputPort, 0));
    wire(a, param, merged->getPort(meta->getPortType(), kInputPort, 0));
    wire(b, param, merged->getPort(meta->getPortType(), kInputPort, 0));
  }
  wire(a, Source::kCvOut, cvBus);
  wire(b, Source::kCvOut, cvBus);
  wire(bus, Sink::kCvIn, cvBus->getSiblingPort());
  wire(device, Sink::kMidiIn, midiDevice);
  wire(device, Sink::kAudioIn, lineIn);
  wire(device, Sink::kCvIn, cvDevice);
  // Fills the engine's ports with a whole pass at once, as a device would. If the pass is split
  // after three control frames, the second part has to find CV 3 at element 0 and, at eight
  // samples to a control frame, audio sample 24.
  beforeStack = [&] {
    addMidiEvent(midiDevice->getMediaBuffer(context)->midi()[0], MidiEvent::newNoteOnEvent(mm(), 0, 60, 1));
    addMidiEvent(midiDevice->getMediaBuffer(context)->midi()[5], MidiEvent::newNoteOnEvent(mm(), 0, 65, 1));
    auto* audio = as<MediaBufferAudio>(lineIn->getMediaBuffer(context));
    std::iota(audio->channel(1), audio->channel(1) + 64, 0.f);
    std::iota(cvDevice->getMediaBuffer(context)->cv(), cvDevice->getMediaBuffer(context)->cv() + 8, 0.f);
  };
  // The second round expects the same numbers, which shows that the first left nothing behind in
  // merged or device buffers.
  for (int i = 0; i < 2; ++i) {
    for (Sink* sink : {direct, merged, device, bus}) sink->clear();
    a->next = b->next = 1;
    render(GetParam());
    EXPECT_EQ(direct->cv, line(1, 1, 8));
    EXPECT_EQ(direct->notes, line(1, 1, 8));
    EXPECT_EQ(direct->audio, std::vector<float>(64, 0.5f));
    EXPECT_EQ(merged->cv, line(2, 2, 8));
    // Two sources with a note in each of eight slots make 16. Only the count is checked.
    EXPECT_EQ(merged->notes.size(), 16u);
    EXPECT_EQ(merged->audio, std::vector<float>(64, 1));
    EXPECT_EQ(bus->cv, line(2, 2, 8));
    EXPECT_EQ(device->notes, (std::vector<float>{60, 65}));
    EXPECT_EQ(device->audio, line(0, 1, 64));
    EXPECT_EQ(device->cv, line(0, 1, 8));
    // Puts back the sizes of a whole pass, whatever the split render left in the context, before
    // the next round starts.
    context->controlFrames = 8;
    context->audioFrames = 64;
  }
}

TEST_F(PortTest, CirclesEnd) {
  Sink* sink = add<Sink>();
  BusPort *one = addBus(kCvPort, 100), *two = addBus(kCvPort, 101);
  // Each input half takes the other bus's output, so following the wires back from either one
  // returns to where it began. The render ends only if the ports break off there.
  one->connectPorts(two->getSiblingPort()->getPortRef());
  two->connectPorts(one->getSiblingPort()->getPortRef());
  wire(sink, Sink::kCvIn, one->getSiblingPort());
  render();
  EXPECT_EQ(sink->cv, std::vector<float>(8, 0));
  Source* source = add<Source>(0);
  wire(source, Source::kCvOut, one);  // now one of the two merges
  render();
  // The sink was not cleared, so two passes of eight values make 16. What the loop adds to the
  // source's signal is left open.
  EXPECT_EQ(sink->cv.size(), 16u);
}

TEST_F(PortTest, FollowsAListOfReferences) {
  Source *a = add<Source>(), *b = add<Source>(), *c = add<Source>();
  Port* in = add<Sink>()->getPort(kCvPort, kInputPort, 0);
  const auto refOf = [](Source* s) { return s->getPort(kCvPort, kOutputPort, 0)->getPortRef(); };
  const auto list = [&](std::initializer_list<ParamValue> refs) {
    auto* array = ParamValueArray::newArray(mm());
    for (const ParamValue ref : refs) array->add(ref);
    return array;
  };
  EXPECT_FALSE(in->updateConnections(nullptr));
  EXPECT_TRUE(in->updateConnections(list({refOf(b), refOf(c)})));
  // Compared with the wiring before it, this list adds a, keeps b and drops c. Its other two
  // references lead to no port and must not be counted as connections.
  const ParamValueArray* wanted = list({refOf(a), PortRef{0, 1, 0, -999}, refOf(b), PortRef{}});
  EXPECT_TRUE(in->updateConnections(wanted));
  // The result tells whether the wiring changed. References that find no port must not make the
  // same list look new again.
  EXPECT_FALSE(in->updateConnections(wanted));
  EXPECT_EQ(in->getNumConnectedPorts(), 2u);
  EXPECT_TRUE(in->getConnectedPort(refOf(a)) && in->getConnectedPort(refOf(b)));
  in->connectPorts(PortRef{kAudioPort, kOutputPort, 0, int16_t(a->getModuleId())});  // another kind
  in->connectPorts(PortRef{kCvPort, kInputPort, 0, int16_t(a->getModuleId())});      // the same side
  EXPECT_EQ(in->getNumConnectedPorts(), 2u);
  remove(0);  // a module that goes leaves no wire behind
  EXPECT_EQ(in->getNumConnectedPorts(), 1u);
}

TEST_F(PortTest, VolumeMovesOncePerPassHoweverManyRead) {
  context->setRates(48000, 4, 4);
  wholePass();
  Source* source = add<Source>();
  source->level = 1;
  BusPort* bus = addBus(kAudioPort, 200);
  Port* out = bus->getSiblingPort();
  out->setEnableVolume(true);
  out->setVolume(0.5f);
  wire(source, Source::kAudioOut, bus);
  Sink *a = add<Sink>(), *b = add<Sink>();
  wire(a, Sink::kAudioIn, out);
  wire(b, Sink::kAudioIn, out);
  render();
  // The gain starts at 1 and covers a hundredth of the remaining way to 0.5 with each sample: 1 -
  // 0.01 * 0.5 = 0.995, then 0.995 - 0.01 * 0.495 = 0.99005. If the second reader moved it again,
  // that sink would start near 0.9755.
  constexpr float kGains[] = {0.9950000f, 0.9900500f, 0.9851495f, 0.9802980f};
  for (Sink* sink : {a, b})
    for (size_t i = 0; i < 4; ++i) EXPECT_FLOAT_EQ(sink->audio[i], kGains[i]);
}

TEST_F(PortTest, MetersWhatChangedAndIsAudible) {
  Source* source = add<Source>();
  Port* out = source->getPort(kAudioPort, kOutputPort, 0);
  out->setEnableMetering(true);
  // The meter needs some passes to settle before its level can be compared.
  for (int i = 0; i < 100; ++i) render();
  Ref<ParamValueArray> list = ParamValueArray::newArray(mm());
  out->collectMeterValues(list, 333);
  ASSERT_EQ(list->size(), 6u);
  EXPECT_EQ(list->get(0).asInt(), 333);
  EXPECT_EQ(list->get(4).asInt(), 1);
  // 10 * log10(0.5) is -3.01, so the reading is ten times the logarithm of the amplitude.
  EXPECT_NEAR(list->get(5).asFloat(), -3.01, 0.01);  // half the amplitude
  // Nothing was rendered since the last call, so no second entry is appended.
  out->collectMeterValues(list, 333);
  EXPECT_EQ(list->size(), 6u);
  source->level = 0;
  for (int i = 0; i < 10000; ++i) render();
  out->collectMeterValues(list, 333);
  EXPECT_EQ(list->size(), 6u);  // silence has no level to tell
}

}  // namespace
}  // namespace quarlo_model
