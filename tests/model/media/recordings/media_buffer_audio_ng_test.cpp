/*
 * Tests the recording buffer, whose samples can be read while more are being recorded. Samples
 * about to be overwritten are first kept in a sidetrack, from which a snapshot can restore the
 * moment it was taken. The last test runs an engine and a dispatcher on two threads: the engine
 * writes and sends clones through a queue, and the dispatcher draws them and frees the pages. The
 * engine side runs under a realtime guard that must count no faults.
 */
#include "model/media/recordings/media_buffer_audio_ng.h"

#include <numeric>
#include <thread>

#include "model/media/recordings/waveform.h"
#include "model/media/sample_pages.h"
#include "model/runtime/base/event_queue.h"
#include "model/runtime/events/standard.h"
#include "support/domain_fixture.h"
#include "support/realtime_guard.h"

namespace quarlo_model {
namespace {

using namespace quarlo_event;

class MediaBufferAudioNgTest : public DomainFixture {};

TEST_F(MediaBufferAudioNgTest, HasRoomForWholeUnitsAndKnowsItsLength) {
  // 8192 is already whole units and stays; 44100 goes up to 45056, which is 11 * 4096.
  EXPECT_EQ(MediaBufferAudioNg::newBuffer(mm(), 8192, 2, 10)->getRawNumElements(), 8192u);
  auto* buffer = MediaBufferAudioNg::newBuffer(mm(), 44100, 2);
  EXPECT_EQ(buffer->getRawNumElements(), 45056u);
  EXPECT_EQ(buffer->getNumActiveElements(), 45056u);
}

TEST_F(MediaBufferAudioNgTest, ASnapshotStaysAsItWasWhileTheHeadGoesOn) {
  auto* buffer = MediaBufferAudioNg::newBuffer(mm(), 4096, 1, 100);
  const auto record = [&](unsigned frames, float level) {
    for (unsigned i = 0; i < frames; ++i) {
      // The old sample has to be kept before it is overwritten, or the snapshot could not get it
      // back.
      buffer->getSidetrack().keep(i, {buffer->channel(0)[i]});
      buffer->channel(0)[i] = level;
    }
  };
  record(70, 1);
  const MediaBufferAudioNg* snapshot = buffer->snapshot(buffer->getSidetrack().mark());
  // Since the mark 80 + 10 = 90 frames are kept, within the 100 asked for. Frames 0 to 9 are kept
  // twice, first as 1 and then as 2, and the copy must show the older value.
  record(80, 2);
  record(10, 3);
  const std::span<float> copy = snapshot->newCopyOfSnapshot()->frames(0);
  EXPECT_EQ(std::ranges::count(copy, 1), 70);
  EXPECT_EQ(std::ranges::count(copy, 0), 4096 - 70);
}

// The engine records, and lets go first; the dispatcher draws what it was sent, and frees.
TEST_F(MediaBufferAudioNgTest, IsRecordedOnOneThreadAndReadOnAnother) {
  // Pages left by earlier tests go first, as the counts at the end are exact.
  SamplePages::freeUnused();
  memory.prepare();
  constexpr unsigned kFrames = 65536;
  Ref<MediaBufferAudioNg> buffer = MediaBufferAudioNg::newBuffer(mm(), kFrames, 2);
  quarlo_base::AtomicQueue toDispatcher;
  std::atomic<bool> engineIsDone{false};
  unsigned drawn = 0, freedEarly = 0, freed = 0;
  std::thread dispatcher([&] {
    // The dispatcher thread has its own memory and domain, and makes that domain current before it
    // creates anything.
    quarlo_base::MemoryManager memory;
    quarlo_base::Domain hub(memory, quarlo_base::kDispatcherDomain);
    const quarlo_base::DomainScope scope(hub);
    const Ref<MediaBuffer> waveform = MediaBuffer::newBuffer(&memory, kAudioPort, 4, 2);
    // Being done is not enough: events may still wait in the queue, so all 50 are drawn before the
    // loop ends.
    while (!engineIsDone || drawn < 50) {
      Event* event = toDispatcher.remove(&hub);
      if (!event) continue;
      auto* audio = dynamic_cast<MediaBufferAudio*>(as<StandardMessage>(event)->getValue());
      EXPECT_TRUE(getWaveformSegment(audio, waveform, 0, 16, 1));
      // The highest sample is 0 if nothing was seen yet, otherwise the number of some pass, and so
      // at least 1.
      EXPECT_TRUE(waveform->cv()[1] == 0 || waveform->cv()[1] >= 1);
      if (++drawn == 50) {
        while (!engineIsDone) std::this_thread::yield();
        freedEarly = SamplePages::freeUnused();  // the sidetrack alone: our event still shows the samples
      }
      hub.finishPass();
    }
    // The last event went with finishPass, and with it the last hold on the samples, so now their
    // pages can go.
    freed = SamplePages::freeUnused();
  });
  RealtimeFaults faults;
  {
    const RealtimeScope realtime(faults);
    for (int pass = 1; pass <= 50; ++pass) {
      // 50 passes of 512 frames make 25600, so the recording never reaches its end and wraps.
      for (unsigned i = 0; i < 512; ++i) buffer->channel(0)[(buffer->recIndex + i) % kFrames] = float(pass);
      buffer->recIndex += 512;
      Event* event = StandardMessage::newStandardMsg(mm(), 1, {}, {}, nullptr, buffer->clone());
      // Retained before the pool is cleared, which would otherwise free the event before it is in
      // the queue.
      event->retain();
      domain->clearAutoreleasePool();
      toDispatcher.add(event, domain.get());
    }
    buffer = nullptr;
  }
  // Set after the engine has let go of its buffer, because the dispatcher takes it as leave to
  // count what is unused.
  engineIsDone = true;
  dispatcher.join();
  memory.freeReturnedBlocks();
  EXPECT_EQ(faults.total(), 0);
  EXPECT_EQ(freedEarly, 1u);
  EXPECT_EQ(freed, 1u);
}

}  // namespace
}  // namespace quarlo_model
