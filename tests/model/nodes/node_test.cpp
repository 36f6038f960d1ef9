/*
 * Checks the smaller nodes of the graph: entries and exits, changes of rate, fanout, feedback,
 * mixing, panning, gain and crossfade. Test sources compute their samples from a running index, so
 * an output value tells which input sample it came from. Most nodes are rendered directly, pulling
 * their inputs through the call; where entries and exits matter, the graph itself is rendered
 * after its buffers are set. A block is 64 audio frames or 8 control frames, and preRender
 * announces a new one.
 */
#include "model/nodes/crossfade_node.h"
#include "model/nodes/mixer_node.h"
#include "model/nodes/pan_vol_node.h"
#include "model/nodes/port_nodes.h"
#include "model/nodes/rate_nodes.h"
#include "model/nodes/routing_nodes.h"
#include "model/nodes/vca_node.h"
#include "support/node_fixture.h"

namespace quarlo_node {
namespace {

class Nodes : public NodeFixture {
 protected:
  // The rate decides what the index counts: audio frames by default, or control frames, which are
  // eight times as long.
  TestSource* source(std::function<float(unsigned)> play, unsigned rate = kAudioRate) {
    TestSource* node = TestSource::newTestSource(mm(), graph, std::move(play));
    node->setRenderRate(rate);
    return node;
  }
  TestSource* constant(float value, unsigned rate = kAudioRate) {
    return source([value](unsigned) { return value; }, rate);
  }
};

TEST_F(Nodes, AStereoPortThroughEntriesAndExits) {
  AudioInputNode* left = AudioInputNode::newAudioInputNode(mm(), graph, 0);
  AudioInputNode* right = AudioInputNode::newAudioInputNode(mm(), graph, 1);
  EXPECT_EQ(left->getId(), 1u);
  OutputNode* toLeft = graph->createOutputNode(right, kAudioPort, 0, 0, 0);  // crossed over
  OutputNode* toRight = graph->createOutputNode(left, kAudioPort, 1, 0, 0);
  // An audio node cannot feed a MIDI exit, so no node is returned.
  EXPECT_FALSE(graph->createOutputNode(left, kMidiPort, 8, 8));
  graph->offlineSetup(context);

  auto in = audio(2), out = audio(2);
  in->channel(0)[5] = 1;
  in->channel(1)[6] = 2;
  graph->preRender(context);
  // Both entries get the same stereo buffer and pick out their own channel; the exits share theirs
  // in the same way.
  for (Node* entry : {left, right}) graph->setBufferForInputNode(entry->getId(), in);
  for (Node* exit : {toLeft, toRight}) graph->setBufferForOutputNode(exit->getId(), out);
  // A control buffer does not fit an audio entry, so the audio buffer set before must stay in
  // place for the checks below.
  graph->setBufferForInputNode(left->getId(), cv());  // refused
  graph->render(context);
  // The 2 came in on the right at frame 6 and leaves on the left.
  EXPECT_EQ(out->channel(0)[6], 2);
  EXPECT_EQ(out->channel(1)[5], 1);

  left->setProcessInline(true);
  // Inline, the entry hands out the input channel itself without a copy, which is why no output is
  // needed.
  EXPECT_EQ(left->renderFloat(context, nullptr, kFrames), in->channel(0));
}

TEST_F(Nodes, BetweenTheRates) {
  AudioToCvNode* toCv = AudioToCvNode::newAudioToCvNode(mm(), graph, source([](unsigned i) { return float(i); }));
  OutputNode* exit = graph->createOutputNode(toCv, kCvPort, 4, kControlFrames);
  CvToAudioNode* toAudio =
      CvToAudioNode::newCvToAudioNode(mm(), graph, source([](unsigned i) { return float(i); }, kCvRate), audio(1));
  graph->offlineSetup(context);
  graph->render(context);
  // A control frame takes the first of its eight audio samples, so frame 3 holds sample 24.
  for (unsigned i = 0; i < kControlFrames; ++i) EXPECT_EQ(exit->getMediaBuffer()->cv()[i], float(i * 8));
  const float* held = as<MediaBufferAudio>(toAudio->render(context, nullptr))->channel(0);
  // The other way, a control value is held for eight audio frames without interpolation.
  for (unsigned i = 0; i < kFrames; ++i) EXPECT_EQ(held[i], float(i / 8));
}

TEST_F(Nodes, AFanoutPullsOnceABlock) {
  TestSource* input = source([](unsigned i) { return float(i); });
  FanoutNode* fanout = FanoutNode::newFanoutNode(mm(), graph, kAudioRate, 2, input);
  graph->offlineSetup(context);
  for (unsigned block = 1; block <= 2; ++block) {
    graph->preRender(context);
    MediaBuffer* first = fanout->render(context, nullptr);
    // The second reader in a block gets the same buffer, and the source is not pulled again until
    // preRender. A second pull would move the source on and give the two readers different sound.
    EXPECT_EQ(fanout->render(context, nullptr), first);
    EXPECT_EQ(input->pulls, block);
    // This is the first sample of the block: 0, then 64.
    EXPECT_EQ(fanout->getCurrOutputValue(), float(kFrames * (block - 1)));
  }
}

TEST_F(Nodes, FeedbackComesOneBlockLate) {
  FeedbackInNode* in = FeedbackInNode::newFeedbackInNode(mm(), graph);
  FeedbackOutNode* out = FeedbackOutNode::newFeedbackOutNode(
      mm(), graph, source([](unsigned i) { return float(i + 1); }), audio(1), audio(1));
  in->setFeedbackOutNode(out);
  graph->offlineSetup(context);
  const float expected[] = {0, 1, 65};
  // The input side is read before the output side renders, so it sees the block before: silence,
  // then samples starting at 1 and at 65.
  for (float first : expected) {
    EXPECT_EQ(as<MediaBufferAudio>(in->render(context, nullptr))->channel(0)[0], first);
    out->render(context, nullptr);
  }
}

TEST_F(Nodes, MixersAddAtTheirLevels) {
  MixerNode* mixer = MixerNode::newMixerNode(mm(), graph, kAudioRate, 1, constant(1), constant(1));
  MixerNode* cvMixer = MixerNode::newMixerNode(mm(), graph, kCvRate, 1, constant(1, kCvRate), constant(1, kCvRate));
  graph->offlineSetup(context);
  for (MixerNode* m : {mixer, cvMixer}) m->setInputLevel(1, 0.5f);
  // There is no input 9; setting it is ignored and its level reads 0.
  mixer->setInputLevel(9, 0.5f);
  EXPECT_EQ(mixer->getLevelForInput(9), 0);
  auto out = audio(1);
  mixer->render(context, out);
  EXPECT_EQ(out->channel(0)[63], 1.5f);
  float plain[kFrames];
  // renderFloat adds the inputs without their levels, giving 1 + 1, where render gives 1 + 0.5.
  EXPECT_EQ(mixer->renderFloat(context, plain, kFrames)[63], 2);
  auto control = cv();
  EXPECT_EQ(cvMixer->renderCv(context, control)->cv()[7], 1.5f);
  mixer->setInputLevel(0, 0);
  EXPECT_TRUE(mixer->outputIsNonZero());
  // A level that is not a number counts as silent, and the other input is already at 0.
  mixer->setInputLevel(1, std::nanf(""));
  EXPECT_FALSE(mixer->outputIsNonZero());
}

TEST_F(Nodes, AStripFadesInAndPans) {
  PanVolNode* strip = PanVolNode::newPanVolNode(mm(), graph, constant(1), audio(1));
  // The same buffer is rendered into again and again, so adding to it would pile the blocks up.
  strip->setOutputMode(PanVolNode::kReplaceOutput);
  auto out = audio(2);
  strip->render(context, out);
  // The gain starts at 0 and covers a hundredth of the remaining way in each frame: 0.01, 0.0199,
  // 0.0297.
  EXPECT_FLOAT_EQ(out->channel(0)[0], 0.0099999905f);
  EXPECT_FLOAT_EQ(out->channel(0)[1], 0.019899981f);
  EXPECT_FLOAT_EQ(out->channel(1)[2], 0.029700972f);
  strip->setPan(0.5f);
  // 3200 frames are enough for the gains to settle at the new pan.
  for (int i = 0; i < 50; ++i) strip->render(context, out);
  EXPECT_NEAR(out->channel(0)[63], 0.0398f, 2e-4);
  EXPECT_NEAR(out->channel(1)[63], 1, 2e-4);
  strip->setMute(true);
  for (int i = 0; i < 50; ++i) strip->render(context, out);
  // Must be exactly 0, which steps of a hundredth of the rest would approach but not reach.
  EXPECT_EQ(out->channel(1)[63], 0);
}

TEST_F(Nodes, AControlledGainStepsAtControlFrames) {
  VcaNode* vca =
      VcaNode::newVcaNode(mm(), graph, constant(2), source([](unsigned i) { return i ? 1.f : 0.5f; }, kCvRate));
  graph->offlineSetup(context);
  auto out = audio(1);
  vca->render(context, out);
  // The gain of 0.5 lasts for the first control frame, eight samples, and then jumps to 1, so the
  // constant 2 comes out as 1 and then 2.
  for (unsigned i = 0; i < 16; ++i) EXPECT_FLOAT_EQ(out->channel(0)[i], i < 8 ? 1 : 2) << i;
}

TEST_F(Nodes, ACrossfadeKeepsTheSum) {
  CrossfadeNode* fade = CrossfadeNode::newCrossfadeNode(mm(), graph, constant(1), constant(3));
  fade->setMediaBuffer(audio(1));
  fade->setCrossfade(0.25f);
  auto out = audio(1);
  fade->render(context, out);
  // 0.75 of the first input, 1, plus 0.25 of the second, 3.
  EXPECT_EQ(out->channel(0)[10], 0.75f + 0.75f);
}

}  // namespace
}  // namespace quarlo_node
