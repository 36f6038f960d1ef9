#include "model/modules/audio/audio_envelope.h"

#include <algorithm>

#include "model/music/gain.h"
#include "model/nodes/rate_nodes.h"

namespace quarlo_module {

using namespace quarlo_node;

void AudioEnvelope::fields(Fields& f) {
  ModuleType::fields(f);
  f.segment();
  f.own(graph_);
}

void AudioEnvelope::preProdSetup(EngineContext* context) {
  ModuleType::preProdSetup(context);
  graph_ = NodeGraph::newNodeGraph(mm());
  const auto buffer = [&] { return MediaBufferAudio::newBuffer(mm(), context->audioBufferLength, 1); };
  trigger_ = InputNode::newInputNode(mm(), graph_);
  envelope_ = EnvelopeNode::newEnvelopeNode(mm(), graph_, buffer(), kAudioRate);
  envelope_->setGateInput(CvToAudioNode::newCvToAudioNode(mm(), graph_, trigger_, buffer()));
  graph_->offlineSetup(context);
}

void AudioEnvelope::reinitializeBuffers(EngineContext* context) {
  ModuleType::reinitializeBuffers(context);
  if (graph_) graph_->reinitializeBuffers(context);
}

void AudioEnvelope::updateNode(unsigned paramId) {
  if (!graph_) return;
  const float value = getFloatParamById(paramId), seconds = music::logParamToRatio(value);
  switch (paramId) {
    case 266:
      envelope_->setAttackParam(seconds);
      break;
    case 269:
      envelope_->setHoldParam(seconds);
      break;
    case 267:
      envelope_->setDecayParam(seconds);
      break;
    case 268:
      envelope_->setSustainParam(value);
      break;
    case 270:
      envelope_->setReleaseParam(seconds);
      break;
  }
}

void AudioEnvelope::paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) {
  ModuleType::paramWasSet(id, index, oldValue, newValue);
  updateNode(id);
}

void AudioEnvelope::presetWasSet(unsigned preset) {
  ModuleType::presetWasSet(preset);
  for (unsigned id : {266, 269, 267, 268, 270}) updateNode(id);
}

void AudioEnvelope::render(RenderContext* context) {
  MediaBufferAudio* out = getAudioBuffer(context, kOutputPort, 0);
  if (!graph_ || getIntParamById(109)) return out->zeroBufferData();  // bypassed
  graph_->preRender(context);
  trigger_->setMediaBuffer(getMediaBuffer(context, kCvPort, kInputPort, 0));
  envelope_->render(context, out);
  for (unsigned c = 0; c < out->getNumChannels(); ++c) {
    std::copy_n(envelope_->getLocalBuffer(), context->audioFrames, out->channel(c));
  }
}

}  // namespace quarlo_module
