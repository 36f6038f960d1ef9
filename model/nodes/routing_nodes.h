#pragma once
#include "model/nodes/node_graph.h"

namespace quarlo_node {

// Pulls its input once a block, for several consumers.
class FanoutNode : public Class<FanoutNode, Node> {
 public:
  static constexpr ClassInfo kClass{typeCode("fann"), "FanoutNode", "FanoutNode"};
  static FanoutNode* newFanoutNode(MemoryManager*, NodeGraph*, unsigned renderRate, int channels, Node* input);
  void fields(Fields& f) override {
    Node::fields(f);
    f.own(input_);
  }
  void offlineSetup(EngineContext*) override;
  bool needsPreRender() const override { return true; }
  void preRender(RenderContext*) override { rendered_ = false; }
  MediaBuffer* render(RenderContext*, MediaBuffer*) override;
  float getCurrOutputValue() const override { return current_; }
  Node* getInput() const { return input_; }
  void setInput(Node* input) { input_ = input; }
  MediaBuffer* getFanoutBuffer() const { return fanoutBuffer_; }
  void setFanoutBuffer(MediaBuffer* buffer) { fanoutBuffer_ = buffer; }

 private:
  Ref<Node> input_;
  MediaBuffer* fanoutBuffer_ = nullptr;  // of this block only; it can be that of a port
  bool rendered_ = false;
  float current_ = 0;
};

// The end of a loop. What passes through it comes out of its FeedbackInNode as many frames later as the feedback buffer
// has, that is one whole pass, however passes are split.
class FeedbackOutNode : public Class<FeedbackOutNode, Node> {
 public:
  static constexpr ClassInfo kClass{typeCode("nfbi"), "FeedbackOutNode", "FeedbackOutNode"};
  static FeedbackOutNode* newFeedbackOutNode(MemoryManager*, NodeGraph*, Node* input, MediaBuffer* work,
                                             MediaBuffer* feedback);
  void fields(Fields& f) override {
    Node::fields(f);
    f.own(input_);
    f.own(feedbackBuffer_);
  }
  void reinitializeBuffers(EngineContext*) override;
  MediaBuffer* render(RenderContext*, MediaBuffer*) override;
  Node* getInput() const { return input_; }
  void setInput(Node* input) { input_ = input; }
  MediaBuffer* getFeedbackBuffer() const { return feedbackBuffer_; }
  void setFeedbackBuffer(MediaBuffer* buffer) { feedbackBuffer_ = buffer; }

 private:
  Ref<Node> input_;
  Ref<MediaBuffer> feedbackBuffer_;
};

// The start of a loop: pulled before its FeedbackOutNode in each block.
class FeedbackInNode : public Class<FeedbackInNode, Node> {
 public:
  static constexpr ClassInfo kClass{typeCode("nfbi"), "FeedbackInNode", "FeedbackInNode"};
  static FeedbackInNode* newFeedbackInNode(MemoryManager*, NodeGraph*);
  MediaBuffer* render(RenderContext*, MediaBuffer*) override { return out_ ? out_->getFeedbackBuffer() : nullptr; }
  void setFeedbackOutNode(FeedbackOutNode* out) { out_ = out; }

 private:
  FeedbackOutNode* out_ = nullptr;  // of the same graph, which holds it
};

// The mean of the first two channels, in the first channel of the buffer that it is offered.
class MonoSumNode : public Class<MonoSumNode, Node> {
 public:
  static constexpr ClassInfo kClass{typeCode("nsum"), "MonoSumNode", "MonoSumNode"};
  static MonoSumNode* newMonoSumNode(MemoryManager*, NodeGraph*, InputNode* input);
  MediaBuffer* render(RenderContext*, MediaBuffer*) override;

 private:
  InputNode* input_ = nullptr;  // of the same graph, which holds it
};

class ConstNode : public Class<ConstNode, Node> {
 public:
  static constexpr ClassInfo kClass{typeCode("ncst"), "ConstNode", "ConstNode"};
  static ConstNode* newConstNode(MemoryManager*, NodeGraph*, unsigned renderRate);
  MediaBuffer* render(RenderContext*, MediaBuffer*) override;
  float getCurrOutputValue() const override { return value_; }
  float getConstValue() const { return value_; }
  void setConstValue(float value) { value_ = value; }

 private:
  float value_ = 0;
};

}  // namespace quarlo_node
