/*
 * Two feedback delays that work on single channels of floats. Each asks its input to render into
 * the output buffer, then replaces the samples one by one with the delayed mix. The ring memory
 * gets its size in offlineSetup, which has to run before rendering.
 */
#include "model/nodes/comb_delay_nodes.h"

#include <algorithm>
#include <cmath>

namespace quarlo_node {

// One second at 44100 Hz, but about 0.92 seconds at 48000.
constexpr size_t kSimpleDelayFrames = 44100;

SimpleDelayNode* SimpleDelayNode::newSimpleDelayNode(MemoryManager* mm, NodeGraph* graph, Node* input) {
  SimpleDelayNode* node = make(mm);
  node->init(graph);
  node->input_ = input;
  return node;
}

void SimpleDelayNode::offlineSetup(EngineContext* context) {
  Node::offlineSetup(context);
  delay_.resize(kSimpleDelayFrames);
}

float* SimpleDelayNode::renderFloat(RenderContext* context, float* out, unsigned count) {
  if (!input_) return out;
  const float* in = input_->renderFloat(context, out, count);
  for (unsigned i = 0; i < count; ++i) {
    // Read before the write, as `in` may be the same memory as `out`.
    const float x = in[i];
    out[i] = delay_.readWriteTap(x, feedback_) + x;
  }
  return out;
}

VarDelayNode* VarDelayNode::newVarDelayNode(MemoryManager* mm, NodeGraph* graph, Node* input) {
  VarDelayNode* node = make(mm);
  node->init(graph);
  node->input_ = input;
  return node;
}

void VarDelayNode::offlineSetup(EngineContext* context) {
  Node::offlineSetup(context);
  delay_.resize(size_t(context->sampleRate));
  // A length set before the setup could not be placed then, so it is applied now that the ring has
  // its size.
  if (lengthWasSet_) placeHead();
}

void VarDelayNode::setLengthInMs(float ms) {
  lengthInMs_ = ms;
  lengthWasSet_ = true;
  placeHead();
}

void VarDelayNode::placeHead() {
  // Frames cannot be worked out without a sample rate; the milliseconds stay stored until
  // offlineSetup.
  if (!engineContext_) return;
  const double frames = std::round(lengthInMs_ * engineContext_->sampleRate / 1000);
  // 250 ms at 48000 Hz makes 12000 frames. A length of 0 or less becomes one frame.
  delay_.setLength(size_t(std::max(frames, 1.0)));
}

float* VarDelayNode::renderFloat(RenderContext* context, float* out, unsigned count) {
  if (!input_) return out;
  const float* in = input_->renderFloat(context, out, count);
  for (unsigned i = 0; i < count; ++i) {
    const float x = in[i];
    out[i] = float(delay_.readWriteTap(x, feedback_) * mix_ + x * (1.0 - mix_));
  }
  return out;
}

}  // namespace quarlo_node
