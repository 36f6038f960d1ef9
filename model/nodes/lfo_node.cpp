/*
 * Gives the oscillator the block's time values, at audio or control rate, and has it write into
 * the offered buffer, for audio into channel 0 only.
 */
#include "model/nodes/lfo_node.h"

#include "platform/host_time.h"

namespace quarlo_node {

LfoNode* LfoNode::newLfoNode(MemoryManager* mm, NodeGraph* graph, unsigned renderRate) {
  LfoNode* node = make(mm);
  node->init(graph);
  // This class has a graph_ of its own that hides the one init() sets; without this line render()
  // would find no shared random numbers.
  node->graph_ = graph;
  node->setRenderRate(renderRate);
  node->random_ = RandomNumber::newRandomNumber(mm);
  node->random_->setSeed(unsigned(platform::hostTime()));
  return node;
}

void LfoNode::fields(Fields& f) {
  Node::fields(f);
  f.own(random_);
}

MediaBuffer* LfoNode::render(RenderContext* context, MediaBuffer* offer) {
  const bool atControlRate = getRenderRate() == kCvRate;
  const music::LfoTime time{float(atControlRate ? context->msPerControlFrame : context->msPerAudioFrame),
                            context->tempo, float(context->beatsPerBar)};
  auto* audio = dynamic_cast<MediaBufferAudio*>(offer);
  RandomNumber* shared = graph_ ? graph_->getRandomNumGenerator() : nullptr;
  // Without a shared generator the cycles draw from this node's own one too.
  RandomNumber& cycles = shared ? *shared : *random_;
  oscillator.render(
      audio ? audio->channel(0) : offer->cv(), getNumSamplesToProcess(context), time,
      [&] { return cycles.getRandomValue(); }, [&] { return random_->getRandomValue(); });
  return offer;
}

}  // namespace quarlo_node
