/*
 * Gives node tests a render context and a graph with fixed sizes, and a source whose output can be
 * computed in advance. A test makes buffers with audio() or cv(), connects a TestSource and
 * compares what arrives with the function it gave. Sizes of buffers and context come from the same
 * constants and have to stay equal.
 */
#pragma once
#include <cmath>

#include "model/nodes/node_graph.h"
#include "support/domain_fixture.h"

// A graph in a pass of 64 audio frames and 8 control frames at 48000 Hz.
class NodeFixture : public DomainFixture {
 protected:
  static constexpr unsigned kFrames = 64, kControlFrames = 8;

  NodeFixture() {
    context->setRates(48000, 8, kFrames);
    context->audioFrames = kFrames;
    context->controlFrames = kControlFrames;
  }

  quarlo_model::Ref<quarlo_model::MediaBufferAudio> audio(unsigned channels) {
    return quarlo_model::MediaBufferAudio::newBuffer(mm(), kFrames, channels);
  }
  quarlo_model::Ref<quarlo_model::MediaBuffer> cv() {
    return quarlo_model::MediaBuffer::newBuffer(mm(), quarlo_model::kCvPort, 4, kControlFrames);
  }

  // The initialisers call mm(), which works because the base fixture is constructed before these
  // members.
  quarlo_model::Ref<quarlo_model::RenderContext> context = quarlo_model::RenderContext::newRenderContext(mm(), nullptr);
  quarlo_model::Ref<quarlo_node::NodeGraph> graph = quarlo_node::NodeGraph::newNodeGraph(mm());
};

namespace quarlo_node {

// Plays a function of the frame's number, on every channel plus the channel's number times 1000.
class TestSource : public Class<TestSource, Node> {
 public:
  static constexpr ClassInfo kClass{typeCode("test"), "TestSource", "TestSource"};
  static TestSource* newTestSource(MemoryManager* mm, NodeGraph* graph, std::function<float(unsigned)> play) {
    TestSource* node = make(mm);
    node->init(graph);
    node->play = std::move(play);
    return node;
  }
  // Shares frame with render(), so calls of either kind continue one sequence.
  float* renderFloat(RenderContext*, float* out, unsigned count) override {
    ++pulls;
    for (unsigned i = 0; i < count; ++i) out[i] = play(frame++);
    return out;
  }
  MediaBuffer* render(RenderContext* context, MediaBuffer* offer) override {
    ++pulls;
    const unsigned count = getNumSamplesToProcess(context);
    MediaBufferAudio* audio = asAudio(offer);
    // A buffer that isn't audio is filled as a single channel.
    for (unsigned c = 0; c < (audio ? audio->getNumChannels() : 1); ++c) {
      // Channels start from the same frame, which moves on only after the last of them. At frame
      // 64, sample 2 of channel 1 is play(66) + 1000.
      for (unsigned i = 0; i < count; ++i) getBufferData(offer, c)[i] = play(frame + i) + 1000.f * float(c);
    }
    frame += count;
    return offer;
  }
  std::function<float(unsigned)> play;
  // frame runs on from call to call, so a block that is pulled twice or left out shows in the
  // values; pulls counts the calls.
  unsigned frame = 0, pulls = 0;
};

}  // namespace quarlo_node
