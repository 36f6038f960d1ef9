/*
 * Checks that a stack in full use makes no demands on the system while it renders. Notes, moving
 * clock splits and volume changes keep both stack modules busy. A long run first brings memory and
 * buffers into a steady state; then a shorter one plays under a guard that counts faults into an
 * object outside its scope. Each pass handles the waiting events, renders, and then finishes, in
 * that order.
 */
#include "model/rack/stack_io/group_in.h"
#include "model/rack/stack_io/group_out.h"
#include "model/runtime/events/midi_event.h"
#include "support/realtime_guard.h"
#include "support/stack_fixture.h"

namespace quarlo_module {
namespace {

class RealtimeTest : public StackFixture {
 protected:
  static void SetUpTestSuite() {
    GroupIn::createModuleMeta();
    GroupOut::createModuleMeta();
  }
};

TEST_F(RealtimeTest, AWarmStackAsksTheSystemForNothing) {
  auto* in = add<GroupIn>();
  auto* out = add<GroupOut>();
  in->autoConnectPort(GroupIn::kMidiOut, kMidiPort, 0, kInputPort);
  in->autoConnectPort(GroupIn::kAudioOut, kAudioPort, 0, kInputPort);
  out->setFloatParamById(GroupOut::kAuxLevel, 0, 0.5f);
  context->clockBuffer = MediaBuffer::newBuffer(mm(), kClockPort, 8, 8);
  context->transportRunning = true;
  // Each of the eight frames gets an event, so the MIDI path allocates in every pass.
  beforeStack = [&] {
    for (int i = 0; i < 8; ++i)
      addMidiEvent(in->getMediaBuffer(context, kMidiPort, kOutputPort, 0)->midi()[i],
                   MidiEvent::newNoteOnEvent(mm(), 0, 60, float(i & 1)));
  };
  RealtimeFaults faults;
  const auto play = [&](int passes) {
    for (int i = 0; i < passes; ++i) {
      domain->handleAllEvents();
      out->setFloatParamById(GroupOut::kVolume, float(i % 100));  // a hand on the fader
      // Every 50th pass has a preset boundary, at a different frame each time; -1 stands for none.
      out->setPresetBoundaryOffset(i % 50 == 0 ? i % 8 : -1);
      // Goes through all splits from 0, an unsplit pass, to 7.
      render(unsigned(i % 8));
      domain->finishPass();
      // Done only while warming up. The guarded passes have to get by on what is already there.
      memory.service();  // the dispatcher's part
    }
  };
  play(500);
  {
    // Faults count while this object lives, so the block holds the passes alone and the total is
    // read after it.
    const RealtimeScope guard(faults);
    for (int i = 0; i < 100; ++i) {
      domain->handleAllEvents();
      out->setFloatParamById(GroupOut::kVolume, float(i % 100));
      render(unsigned(i % 8));
      domain->finishPass();
    }
  }
  EXPECT_EQ(faults.total(), 0);
}

}  // namespace
}  // namespace quarlo_module
