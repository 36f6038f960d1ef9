/*
 * Runs a stack between the plug-in versions of its input and output modules, with a small host in
 * place of the real one. The host puts notes into the input module's MIDI port, the test fills the
 * clock and audio buffers, and the results are read at the output module. The second test writes
 * the plug-in's output module and reads it back as the program's. Both sets of types use one
 * registry, so whoever changes it has to restore it for the tests that follow.
 */
#include <numeric>

#include "model/library/class_register.h"
#include "model/library/module_library.h"
#include "model/rack/stack_io/kau_group_in.h"
#include "model/rack/stack_io/kau_group_out.h"
#include "model/runtime/base/binary_stream.h"
#include "model/runtime/events/midi_event.h"
#include "support/stack_fixture.h"

namespace quarlo_module {
namespace {

// A host that plays one note at a control frame of each pass.
struct Host : PluginMidi {
  void sendAuMidiEventsToGroupIn(RenderContext* context, Port& midiOut) override {
    // The frame counts from the start of the pass, the slot from the start of the part being
    // rendered. Frame 5 with a split at 3 gives slot 5 in the first part, which has only three
    // frames, and slot 2 in the second. The casts matter: unsigned, a frame before the part would
    // wrap around instead of turning negative.
    const int slot = int(frame) - int(context->controlFrameOffset);
    if (slot >= 0 && slot < int(context->controlFrames))
      midiOut.receive(MidiEvent::newNoteOnEvent(currentMemory, 0, 60, 1), unsigned(slot));
  }
  void setSecondaryMidiOutputByOffset(int offset) override { output = offset; }
  unsigned frame = 0;
  // Starts at a value that the test doesn't set, so that a call can be told from none.
  int output = -2;
};

class PluginStackIoTest : public StackFixture {
 protected:
  static void SetUpTestSuite() { registerPluginTypes(); }
  static void TearDownTestSuite() {  // the tests that follow are the program's
    registerClasses();
    describeModuleTypes();
  }
  static void registerPluginTypes() {
    const ObjectMeta metas[] = {KAuGroupIn::newMeta(), KAuGroupOut::newMeta(), ArrayList::newMeta(),
                                HashMap::newMeta(),    String::newMeta(),      ParamValueArray::newMeta(),
                                Preset::newMeta()};
    addObjectMetas(metas);
    KAuGroupIn::createModuleMeta();
    KAuGroupOut::createModuleMeta();
  }
  PluginStackIoTest() { context->pluginMidi = &host; }
  Host host;
};

TEST_F(PluginStackIoTest, TheHostPlaysTheStackAndHearsIt) {
  auto* in = add<KAuGroupIn>();
  auto* out = add<KAuGroupOut>();
  in->autoConnectPort(KAuGroupIn::kMidiOut, kMidiPort, 0, kInputPort);
  in->autoConnectPort(KAuGroupIn::kAudioOut, kAudioPort, 0, kInputPort);
  // Ramps make a shifted or repeated stretch visible: each beat and each sample has its own place
  // as its value.
  beforeStack = [&] {
    std::iota(in->getMediaBuffer(context, kClockPort, kInputPort, 0)->beats(),
              in->getMediaBuffer(context, kClockPort, kInputPort, 0)->beats() + 8, 0.0);
    for (unsigned c = 0; c < 2; ++c)
      std::iota(in->getAudioBuffer(context, kInputPort, 0)->channel(c),
                in->getAudioBuffer(context, kInputPort, 0)->channel(c) + 64, 0.f);
  };
  // Every frame is tried with an unsplit pass and with two splits, so the note falls before, on
  // and behind the seam.
  for (const unsigned splitAt : {0u, 3u, 6u}) {
    for (host.frame = 0; host.frame < 8; ++host.frame) {
      stack->midiEventsSeen = 0;
      for (int i = 0; i < 8; ++i) render(splitAt);
      // Eight passes with one note each: a split may neither drop a note nor deliver it twice.
      EXPECT_EQ(stack->midiEventsSeen, 8);
      MidiEvent** sent = out->getPort(kMidiPort, kOutputPort, 0)->getMediaBuffer(context)->midi();
      // Looks at the last of the eight passes. The comparison is true, or 1, only at the note's
      // own frame; the others must be empty.
      for (unsigned i = 0; i < 8; ++i) EXPECT_EQ(MidiEvent::countLength(sent[i]), i == host.frame) << i;
      EXPECT_EQ(in->getMediaBuffer(context, kClockPort, kOutputPort, 0)->beats()[7], 7);
      EXPECT_NEAR(out->getAudioBuffer(context, kOutputPort, 0)->channel(1)[63], 63, 0.02);
    }
  }
}

TEST_F(PluginStackIoTest, TheProgramWiresAStackFromThePlugInOnce) {
  auto* out = add<KAuGroupOut>();
  out->setProperty(1062, 0, Integer::newInteger(mm(), 3), nullptr);
  EXPECT_EQ(host.output, 3);
  // Switched off before writing, so the wish to be wired that shows up after reading can't come
  // from this flag.
  out->setNeedsAutoconnect(false);
  BinaryObjectOutputStream written;
  written.writeObject(out);
  remove(0);

  // From here on the stored module is built as the program's GroupOut.
  const ObjectMeta metas[] = {GroupOut::newMeta()};
  addObjectMetas(metas);
  GroupOut::createModuleMeta();
  BinaryObjectInputStream in(mm(), written.bytes());
  in.setBuildNumber(207);
  Ref<GroupOut> read = in.readAllFor<GroupOut>();
  ASSERT_TRUE(read);
  read->fileWasLoaded();
  EXPECT_EQ(read->getFloatParamById(GroupOut::kVolume), 100);
  // Asking also clears the wish, so a stack is wired once and later changes by hand are kept.
  EXPECT_TRUE(read->forceAutoconnect());
  EXPECT_FALSE(read->forceAutoconnect());
  read->removeFromDomain();
  registerPluginTypes();
}

}  // namespace
}  // namespace quarlo_module
