/*
 * Checks the delay nodes inside a graph: where an impulse lands, what a reset clears, how control
 * signals pass and whether memory is ready before rendering. The nodes pull from test sources
 * whose samples are computed from a running index. A delay node needs its buffer set up before it
 * can delay, and its length is bounded by that buffer.
 */
#include <sys/resource.h>

#include "model/nodes/audio_delay_node.h"
#include "model/nodes/comb_delay_nodes.h"
#include "support/node_fixture.h"

namespace quarlo_node {
namespace {

class DelayNodes : public NodeFixture {
 protected:
  // A single 1 followed by silence, so every nonzero output shows the position and strength of a
  // repeat.
  TestSource* impulse() {
    return TestSource::newTestSource(mm(), graph, [](unsigned i) { return i == 0 ? 1.f : 0.f; });
  }
};

TEST_F(DelayNodes, ALongLineHasItsPagesBeforeItRenders) {
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
  GTEST_SKIP() << "the sanitizer has pages of its own";
#endif
  // Counts the minor page faults of the calling thread alone, so other threads cannot disturb the
  // result.
  const auto pageFaults = [] {
    rusage usage;
    getrusage(RUSAGE_THREAD, &usage);
    return usage.ru_minflt;
  };
  AudioDelayNode* delay = AudioDelayNode::newAudioDelayNode(mm(), graph, impulse());
  graph->offlineSetup(context);
  delay->setupDelayBuffer(context, 1, 5);  // over 200 pages
  delay->setLengthInSamples(1000);
  auto out = audio(1);
  // Taken after the setup and after the output buffer exists, so their own page faults are not
  // counted.
  const long before = pageFaults();
  // Goes once round the whole line, so a page that setup had not touched would fault here. The 5
  // seconds are 240000 floats, or about 234 pages of 4 KiB, well over the limit of 100.
  for (unsigned frame = 0; frame < delay->getDelayBufferLength(); frame += kFrames) delay->render(context, out);
  EXPECT_LT(pageFaults() - before, 100);
}

TEST_F(DelayNodes, AnImpulseLandsOnItsSample) {
  AudioDelayNode* delay = AudioDelayNode::newAudioDelayNode(mm(), graph, impulse());
  SimpleDelayNode* simple = SimpleDelayNode::newSimpleDelayNode(mm(), graph, impulse());
  VarDelayNode* second = VarDelayNode::newVarDelayNode(mm(), graph, impulse());
  VarDelayNode* ms = VarDelayNode::newVarDelayNode(mm(), graph, impulse());
  graph->offlineSetup(context);
  delay->setupDelayBuffer(context, 1, 0.5f);
  EXPECT_EQ(delay->getDelayBufferLength(), 24000u);
  delay->setLengthInSamples(12345);
  delay->reset();
  ms->setLengthInMs(10);

  // Positions are in frames at 48000 per second, so 10 ms is 480. The simple node passes the input
  // at full level and repeats after 44100 frames; the VarDelayNode cases start at half level and
  // halve again after their first repeat.
  const struct {
    Node* node;
    std::vector<std::pair<unsigned, float>> heard;
  } cases[] = {
      {delay, {{12345, 1}}},
      {simple, {{0, 1}, {44100, 1}, {88200, 0.5f}}},
      {second, {{0, 0.5f}, {48000, 0.5f}, {96000, 0.25f}}},
      {ms, {{0, 0.5f}, {480, 0.5f}, {960, 0.25f}, {1440, 0.125f}}},
  };
  auto out = audio(1);
  for (auto& c : cases) {
    std::vector<std::pair<unsigned, float>> heard;
    // 1600 blocks of 64 are 102400 frames, enough to reach the last expected repeat at 96000.
    for (unsigned block = 0; block < 1600; ++block) {
      // Clears the previous block, so samples a node leaves untouched are not heard twice.
      out->zeroBufferData();
      if (c.node == delay) {
        c.node->render(context, out);
      } else {
        c.node->renderFloat(context, out->channel(0), kFrames);
      }
      for (unsigned i = 0; i < kFrames; ++i) {
        // Recording stops at the expected number of sounds, since feedback goes on repeating. A
        // stray sample before that takes a place in the list and fails the comparison.
        if (out->channel(0)[i] != 0 && heard.size() < c.heard.size())
          heard.push_back({block * kFrames + i, out->channel(0)[i]});
      }
    }
    EXPECT_EQ(heard, c.heard) << c.node->classInfo().name;
  }
}

TEST_F(DelayNodes, ResetForgetsTheOldSound) {
  AudioDelayNode* delay = AudioDelayNode::newAudioDelayNode(
      mm(), graph, TestSource::newTestSource(mm(), graph, [](unsigned i) { return i < 640 ? 1.f : 0.f; }));
  delay->setupDelayBuffer(context, 1, 0.1f);
  delay->setLengthInSamples(1000);
  auto out = audio(1);
  // Ten blocks use up exactly the 640 ones of the source, so after the reset anything but 0 can
  // only come from the line.
  for (int block = 0; block < 10; ++block) delay->render(context, out);
  delay->reset();
  // 6400 frames go more than once round the line of 4800, so all of it is read.
  for (int block = 0; block < 100; ++block) {
    delay->render(context, out);
    for (float x : out->frames(0)) ASSERT_EQ(x, 0) << block;
  }
}

TEST_F(DelayNodes, ControlSignalsAndMissingBuffers) {
  TestSource* ramp = TestSource::newTestSource(mm(), graph, [](unsigned i) { return float(i + 1); });
  ramp->setRenderRate(kCvRate);
  AudioDelayNode* delay = AudioDelayNode::newAudioDelayNode(mm(), graph, ramp);
  auto out = cv();
  EXPECT_EQ(delay->renderCv(context, out)->cv()[0], 1);  // no delay buffer: unchanged
  delay->setDelayBuffer(MediaBuffer::newBuffer(mm(), kCvPort, 4, 100));
  delay->setLengthInSamples(8);
  delay->reset();
  delay->renderCv(context, out);
  EXPECT_EQ(out->cv()[7], 0);
  // The first call already used up 1 to 8, so the line received 9 to 16 and gives back 9 after
  // eight frames.
  EXPECT_EQ(delay->renderCv(context, out)->cv()[0], 9);
  // One more than the buffer's 100 frames, so the length is held at 100.
  delay->setLengthInSamples(101);
  EXPECT_EQ(delay->getLengthInSamples(), 100u);
}

}  // namespace
}  // namespace quarlo_node
