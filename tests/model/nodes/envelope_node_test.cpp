/*
 * Checks the envelope and follower nodes as a graph drives them, block by block. The fixture is
 * itself the listener of the envelope node, so it can count the calls that report an end. The
 * followers are fed a step that is long enough to settle before it drops.
 */
#include "model/nodes/envelope_node.h"

#include "model/nodes/env_follower_node.h"
#include "support/node_fixture.h"

namespace quarlo_node {
namespace {

class EnvelopeNodes : public NodeFixture, public EnvelopeListener {
 protected:
  void ampEnvelopeDone(EnvelopeNode*) override { ++ended; }
  std::vector<float> play(EnvelopeNode* node, unsigned blocks) {
    std::vector<float> out;
    for (unsigned i = 0; i < blocks; ++i) {
      // No output buffer is passed; the samples are read from the node's own buffer.
      node->render(context, nullptr);
      out.insert(out.end(), node->getLocalBuffer(), node->getLocalBuffer() + kFrames);
    }
    return out;
  }
  int ended = 0;
};

TEST_F(EnvelopeNodes, TellTheVoiceWhenTheyEnd) {
  EnvelopeNode* node = EnvelopeNode::newEnvelopeNode(mm(), graph, audio(1), kAudioRate);
  node->setSynthNode(this);
  graph->offlineSetup(context);
  node->triggerEnv();
  std::vector<float> out = play(node, 160);
  EXPECT_LT(out[9598], 1);
  EXPECT_EQ(out[9601], 1);  // 0.2 s of attack
  node->releaseEnv();
  out = play(node, 80);  // 0.1 s of release
  EXPECT_GT(out[4700], 0);
  EXPECT_EQ(out[4802], 0);
  EXPECT_EQ(ended, 1);
  EXPECT_FALSE(node->isRunning());
  // A hard stop reports an end even though the envelope has already finished.
  node->abortEnvHardStop();
  EXPECT_EQ(ended, 2);
}

TEST_F(EnvelopeNodes, FollowersRiseAndFallInTheirTimes) {
  TestSource* step = TestSource::newTestSource(mm(), graph, [](unsigned i) { return i < 4800 ? -1.f : 0.f; });
  EnvFollowerNode* node = EnvFollowerNode::newEnvFollowerNode(mm(), graph, step, 1, 2);
  node->setMediaBuffer(audio(2));
  graph->offlineSetup(context);
  auto out = audio(2);
  node->render(context, out);
  // 48 frames are 1 ms, one attack time, after which the follower has covered 1 - 1/e of the way.
  EXPECT_NEAR(out->channel(0)[47], 1 - std::exp(-1.0), 1e-4);
  EXPECT_NEAR(out->channel(1)[40], 999, 600);  // a state of its own
  for (int i = 1; i < 75; ++i) node->render(context, out);
  EXPECT_NEAR(out->channel(0)[63], 1, 1e-5);
  node->render(context, out);
  // The source falls silent at frame 4800, the start of block 75, so this is the first frame of
  // the 2 ms release.
  EXPECT_NEAR(out->channel(0)[0], std::exp(-1000 / (2 * 48000.0)), 1e-5);
}

}  // namespace
}  // namespace quarlo_node
