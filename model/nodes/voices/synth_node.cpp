/*
 * Renders one voice: the tail's sound times the gain from the envelope's fan-out. The pool starts
 * a note with reset and a start slot; render counts that slot down, shifts the first block to it,
 * and calls notifyFree when the amplitude envelope has reported its end. Releases and aborts only
 * set envelope delays and flags, so the voice goes on sounding until the envelope is done.
 * Modulation busses move the sampler's start between the control sources and the tail.
 */
#include "model/nodes/voices/synth_node.h"

#include <algorithm>

#include "model/media/pass_part.h"
#include "model/music/units.h"
#include "model/nodes/audio_channels.h"
#include "model/nodes/voices/poly_node.h"
#include "platform/vector.h"

namespace quarlo_node {

SynthNode* SynthNode::newSynthNode(MemoryManager* mm, NodeGraph* graph, PolyNode* pool) {
  SynthNode* voice = make(mm);
  voice->init(graph);
  voice->pool_ = pool;
  if (pool) pool->addSynthNode(voice);
  return voice;
}

unsigned SynthNode::addSubNode(Node* node) {
  // Envelopes are gathered here, whichever method registers them, so that willBeReleasedAt reaches
  // them all.
  if (auto* envelope = dynamic_cast<EnvelopeNode*>(node)) envelopes_.push_back(envelope);
  subNodes_.push_back(node);
  return unsigned(subNodes_.size() - 1);
}

unsigned SynthNode::addAmpEnvSubNode(EnvelopeNode* envelope) {
  envelope->setSynthNode(this);
  return addSubNode(ampEnvelope_ = envelope);
}

unsigned SynthNode::addAmpEnvFanoutSubNode(Node* node) { return addSubNode(ampFanout_ = node); }

unsigned SynthNode::addAudioSampleSubNode(SamplerSource* node) { return addSubNode(sampler_ = node); }

unsigned SynthNode::addCvSrcSubNode(Node* node) {
  cvSources_.push_back(node);
  return addSubNode(node);
}

unsigned SynthNode::addSynthTailSubNode(Node* node) { return addSubNode(tail_ = node); }

// Leaves the envelope alone, so a running voice is still running afterwards; PolyNode::reset needs
// that for its hard stop.
void SynthNode::reset() {
  hasSounded_ = released_ = aborted_ = false;
  flags_ = startSlot_ = 0;
  for (ModBus& bus : busses_) bus.lastValue.reset();  // a new note has its own bounds again
}

// A note that ends where it begins still gets one control frame: released from a level of 0 it would stay silent.
void SynthNode::willBeReleasedAt(unsigned slot) {
  released_ = true;
  const unsigned delay = hasSounded_ ? slot : std::max(delayUntil(slot), 1u);
  for (EnvelopeNode* envelope : envelopes_) envelope->delayNextRelease(delay);
}

// Envelopes begin with their note.
unsigned SynthNode::delayUntil(unsigned slot) const {
  // Counts from the note's own start: with a start slot of 5, slot 9 gives 4. Slot 3 gives 0,
  // where a plain unsigned difference would wrap round.
  return hasSounded_ ? slot : std::max(slot, startSlot_) - startSlot_;
}

void SynthNode::abort(unsigned slot) {
  // Only the first abort reaches the envelope; a later one does not set the fade's delay anew.
  if (std::exchange(aborted_, true)) return;
  if (ampEnvelope_) ampEnvelope_->abortEnv(delayUntil(slot));
}

void SynthNode::abortHardStop() {
  if (!isRunning()) return;
  ampEnvelope_->abortEnvHardStop();
  aborted_ = true;
  notifyFree();  // last: the pool may start a waiting note on this voice
}

void SynthNode::notifyFree() {
  if (sampler_) {
    const unsigned length = sampler_->getBufferLenInSamples();
    // Read before the sampler lets go of its buffer below. Frame 12000 of 48000 gives 0.25, and an
    // empty buffer 0.
    if (pool_) pool_->setLastVoideEndSampleIndex(length ? sampler_->playbackIndex() / float(length) : 0);
    sampler_->nodeIsFree(this);
  }
  if (pool_) pool_->nodeIsFree(this);
}

MediaBuffer* SynthNode::render(RenderContext* context, MediaBuffer* offer) {
  MediaBufferAudio* out = asAudio(offer);
  if (!out || !tail_ || !ampFanout_ || !isRunning()) return offer;
  // The note begins in a later block: with 8 control frames, a start slot of 10 becomes 2 and
  // nothing is rendered yet.
  if (startSlot_ && startSlot_ >= context->controlFrames) {
    startSlot_ -= context->controlFrames;
    return offer;
  }
  envelopeDone_ = false;
  if (const unsigned slot = std::exchange(startSlot_, 0)) {
    // The sub-nodes see a shorter block, and fill their buffers from the start as ever; then the sound is moved.
    const unsigned lead = std::min(slot * context->controlRate, context->audioFrames);
    const auto rest = PassPart::from(*context, context->controlFrameOffset + slot, context->audioFrameOffset + lead);
    renderSound(context, *out);
    for (unsigned c = 0; c < out->getNumChannels(); ++c) {
      float* samples = out->channel(c);
      // With a lead of 48 in a block of 128 frames, 80 are rendered and move from 0 to 48. The
      // ranges overlap, so the copy runs from the back.
      std::copy_backward(samples, samples + context->audioFrames, samples + lead + context->audioFrames);
      std::fill_n(samples, lead, 0.f);
    }
  } else {
    renderSound(context, *out);
  }
  // Set before notifyFree, which may start a waiting note on this voice: its reset has to have the
  // last word.
  hasSounded_ = true;
  if (envelopeDone_) notifyFree();
  return offer;
}

void SynthNode::renderSound(RenderContext* context, MediaBufferAudio& out) {
  // The order matters: control sources run before the busses read their current values, and the
  // busses before the tail, so that a moved sample start counts in this same block.
  const float* gain = getBufferData(ampFanout_->render(context, nullptr));
  for (Node* source : cvSources_) source->render(context, nullptr);
  handleModBusses();
  const MediaBufferAudio* sound = asAudio(tail_->render(context, &out));
  if (!gain || !sound) return silenceAudio(out, context->audioFrames);
  for (unsigned c = 0; c < out.getNumChannels(); ++c)
    platform::multiply(out.channel(c), channelOrLast(*sound, c), gain, context->audioFrames);
}

void SynthNode::setModSrcId(unsigned bus, unsigned sourceId, unsigned subNode) {
  if (bus >= kModBusses) return;
  busses_[bus].sourceId = sourceId;
  busses_[bus].subNode = subNode;
}

void SynthNode::setModDestParam(unsigned bus, unsigned paramId) {
  if (bus < kModBusses) busses_[bus].destination = paramId;
}

void SynthNode::setModAmount(unsigned bus, float amount) {
  if (bus < kModBusses) busses_[bus].amount = amount;
}

void SynthNode::handleModBus(unsigned index) {
  if (!modBusActive(index)) return;
  ModBus& bus = busses_[index];
  const Node* source = getSubNode(bus.subNode);
  if (!source) return;
  const float value = source->getCurrOutputValue() * bus.amount;
  // Empty after reset, so a new note's first value is taken even if it equals the last note's.
  if (value == std::exchange(bus.lastValue, value)) return;
  if (bus.destination == kSampleStartDest) setSampleStartPercent(value);
}

void SynthNode::handleModBusses() {
  for (unsigned bus = 0; bus < kModBusses; ++bus) handleModBus(bus);
}

void SynthNode::setSampleStartPercent(float modulation) {
  if (!sampler_) return;
  const float start = music::limitValue(modulation * 50 + 50, 0, 99);
  // Measured before the setters change it. With bounds of 10 and 30, a modulation of -0.2 moves
  // the start to 40; in mode 0 the end goes to 60, otherwise it stays at 30 and is then raised to
  // 40.
  const float length = sampler_->getLoopEndParam() - sampler_->getSampleStartParam();
  const float end = sampler_->getBoundsModeParam() ? sampler_->getLoopEndParam() : start + length;
  sampler_->setSampleStartParam(start);
  sampler_->setLoopStartParam(start);
  sampler_->setLoopEndParam(music::limitValue(end, start, 100));
}

}  // namespace quarlo_node
