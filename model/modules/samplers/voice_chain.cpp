/*
 * Builds the nodes of one voice and directs its modulation. An LFO, two envelopes and the values
 * of the note can each feed a slot in mixers for cutoff, tuning and cross-fade. setModulation
 * chooses the wiring, while trigger starts the envelopes and writes the note's values. addNodes
 * leaves the filter without an input, which the owner must supply afterwards.
 */
#include "model/modules/samplers/voice_chain.h"

#include "model/nodes/rate_nodes.h"
#include "platform/midi_bytes.h"

namespace quarlo_module {

using namespace quarlo_node;

void VoiceChain::addNodes(MemoryManager* mm, NodeGraph* graph, PolyNode* pool, const EngineContext* context) {
  const auto mixer = [&] { return MixerNode::newMixerNode(mm, graph, kCvRate, 1); };
  // A fanout lets several readers share the output of one node.
  const auto shared = [&](Node* node) { return FanoutNode::newFanoutNode(mm, graph, node->getRenderRate(), 1, node); };
  synth = SynthNode::newSynthNode(mm, graph, pool);
  ampEnvelope = EnvelopeNode::newEnvelopeNode(mm, graph, MediaBufferAudio::newBuffer(mm, context->audioBufferLength, 1),
                                              kAudioRate);
  secondEnvelope = EnvelopeNode::newEnvelopeNode(
      mm, graph, MediaBuffer::newBuffer(mm, kCvPort, sizeof(float), context->controlBufferLength), kCvRate);
  lfo = LfoNode::newLfoNode(mm, graph, kCvRate);
  gain = shared(ampEnvelope);
  // The amplitude envelope runs at audio rate and the mixers at control rate, so it must be
  // converted before it can modulate.
  ampEnvelopeOut = AudioToCvNode::newAudioToCvNode(mm, graph, gain);
  secondEnvelopeOut = shared(secondEnvelope);
  lfoOut = shared(lfo);
  for (ConstNode*& value : noteValues) value = ConstNode::newConstNode(mm, graph, kCvRate);
  toCutoff = mixer(), toTuning = mixer(), toCrossFade = mixer();
  filter = MultiFilterNode::newMultiFilterNode(mm, graph, nullptr, secondEnvelopeOut, toCutoff);
  filter->setFilterMode(MultiFilterNode::kPassThrough);

  synth->addAmpEnvSubNode(ampEnvelope);
  synth->addAmpEnvFanoutSubNode(gain);
  synth->addSubNode(secondEnvelope);
  synth->addSynthTailSubNode(filter);
}

Node* VoiceChain::sourceFor(int source, unsigned slot) const {
  switch (source) {
    case kFromLfo:
      return lfoOut;
    case kFromAmpEnvelope:
      return ampEnvelopeOut;
    case kFromSecondEnvelope:
      return secondEnvelopeOut;
    case kFromNoteNumber:
    // The constant belongs to the slot, so one slot can carry the note number while another
    // carries the velocity.
    case kFromVelocity:
      return noteValues[slot];
    default:
      return nullptr;
  }
}

// Sets the slot's input at every destination, so it needn't know where the slot led before.
void VoiceChain::setModulation(unsigned slot, Modulation modulation) {
  // Remembered because trigger chooses the slot's constant by it. A switch between velocity and
  // note number during a note thus shows at the next trigger.
  sources[slot] = modulation.source;
  const std::pair<int, MixerNode*> destinations[] = {
      {kToCutoff, toCutoff}, {kToTuning, toTuning}, {kToCrossFade, toCrossFade}};
  for (const auto& [destination, mixer] : destinations) {
    mixer->setInput(slot, destination == modulation.destination ? sourceFor(modulation.source, slot) : nullptr);
    mixer->setInputLevel(slot, modulation.amount);
  }
}

void VoiceChain::trigger(float note, float velocity) const {
  ampEnvelope->triggerEnv();
  secondEnvelope->triggerEnv();
  lfo->oscillator.takeUpTempo();                     // else each voice would keep that of its first note
  // Velocity 0.75 gives 0.5, and note 30 gives 30 / 60 - 1 = -0.5. Slots with other sources get
  // the note's value too, but sourceFor doesn't connect it.
  for (unsigned slot = 0; slot < kModSlots; ++slot)  // from -1 to 1; note 60 is the middle
    noteValues[slot]->setConstValue(sources[slot] == kFromVelocity ? velocity * 2 - 1 : note / midi::kMiddleC - 1);
}

// The LFO and the note's values are left alone, so their modulation goes on while the note fades.
void VoiceChain::release() const {
  ampEnvelope->releaseEnv();
  secondEnvelope->releaseEnv();
}

}  // namespace quarlo_module
