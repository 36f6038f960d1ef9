/*
 * Checks the buffers that carry signals within one pass, and the splitting of a pass into two
 * parts. The fixture sets up a context of 48000 samples a second with 64 audio frames and 8
 * control frames to a pass. A PassPart changes that context while it lives and restores it when it
 * goes, so the tests use nested scopes to look at the context during and after a part.
 */
#include "model/media/pass_part.h"
#include "support/domain_fixture.h"

namespace quarlo_model {
namespace {

class MediaBuffers : public DomainFixture {
 protected:
  MediaBuffers() {
    domain->setLogLevel(quarlo_base::kLogPanic);
    context->setRates(48000, 8, 64);
    context->audioFrames = 64;
    context->controlFrames = 8;
  }
  MediaBufferAudio* ones(unsigned frames) {
    MediaBufferAudio* buffer = MediaBufferAudio::newBuffer(mm(), frames, 1);
    std::ranges::fill(buffer->frames(0), 1.f);
    return buffer;
  }
  Ref<RenderContext> context = RenderContext::newRenderContext(mm(), nullptr);
};

TEST_F(MediaBuffers, AreAsLongAsTheirKindOfPortNeeds) {
  const unsigned lengths[] = {8, 8, 64, 1, 8, 8, 1};
  for (unsigned type = 0; type < std::size(lengths); ++type)
    EXPECT_EQ(context->getBufferLengthForType(type), lengths[type]) << type;
}

// Four frames cannot fill a sum of eight, so nothing is added, not even to the first frame.
// Sixteen are enough, and the first eight are mixed in.
TEST_F(MediaBuffers, AShortSourceIsNotMixedInPart) {
  MediaBufferAudio* sum = ones(8);
  sum->addFrom(*ones(4));
  EXPECT_EQ(sum->channel(0)[0], 1);
  sum->addFrom(*ones(16));
  EXPECT_EQ(sum->channel(0)[7], 2);
}

TEST_F(MediaBuffers, AppendingAndClearingStayInside) {
  MediaBufferAudio* buffer = MediaBufferAudio::newAudioBuffer(mm(), context, 1);
  buffer->setWriteIndex(40);
  // Writing from frame 40 of 64 leaves room for 24; the next call finds the buffer full and copies
  // nothing.
  EXPECT_EQ(buffer->copyFrom2(*ones(100), 0, 100), 24u);
  EXPECT_EQ(buffer->copyFrom2(*ones(100), 0, 100), 0u);
  buffer->zeroBufferData(50);
  EXPECT_EQ(buffer->channel(0)[49], 0);
  EXPECT_EQ(buffer->channel(0)[50], 1);
  buffer->zeroBufferData(1000);
  buffer->adjustBuffers(8, 16);
  buffer->sanitize(1000);
  EXPECT_EQ(buffer->getNumActiveElements(), 48u);
  buffer->decrementZoneRefCount();
  EXPECT_EQ(buffer->getZoneRefCount(), 0);
}

TEST_F(MediaBuffers, ABeatBelongsToOnePartAndOutlivesIt) {
  context->newBeatOffset = context->newBarOffset = 5;
  context->newBar = true;
  // A beat at frame 5 with a split at 2 falls into the second part, as frame 5 - 2 = 3. With the
  // split at 5 it is still the second's, as frame 0; at 6 it is the first's.
  for (const auto& [splitAt, inFirst, inSecond] : {std::tuple(2u, -1, 3), {5u, -1, 0}, {6u, 5, -1}}) {
    {
      // The inner scope ends this part before the next one is made, which must start from the
      // whole pass again.
      const auto first = PassPart::before(*context, splitAt);
      EXPECT_EQ(context->newBeatOffset, inFirst);
      EXPECT_EQ(context->newBar, inFirst >= 0);
    }
    const auto second = PassPart::from(*context, splitAt);
    EXPECT_EQ(context->newBarOffset, inSecond);
  }
  context->newBeatOffset = -1;
  {
    const auto second = PassPart::from(*context, 4);
    context->newBeatOffset = 1;  // the clock's own stack is split
  }
  // Frame 1 of a part beginning at 4 is frame 5 of the pass: a beat found during the part is moved
  // back when the part ends.
  EXPECT_EQ(context->newBeatOffset, 5);
}

TEST_F(MediaBuffers, HostedUnitsAreToldWhereTheirPartBegins) {
  context->transportRunning = true;
  context->currentBeat = 2;
  const auto second = PassPart::from(*context, 3);
  // The split counts control frames: 3 * 8 = 24 samples. At 24000 samples to a beat that is 0.001
  // beat, and beat 2.001 lies at sample 48024.
  EXPECT_DOUBLE_EQ(KEGetBeatAndTempo(*context).beat, 2.001);
  EXPECT_NEAR(KEGetTransportState(*context).sampleInTimeline, 48024, 1e-6);
  EXPECT_NEAR(KEGetMusicalTimeLocation(*context).framesToNextBeat, 24000 - 24, 1);
}

}  // namespace
}  // namespace quarlo_model
