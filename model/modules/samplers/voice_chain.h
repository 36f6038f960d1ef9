#pragma once
#include "model/modules/samplers/modulation_ids.h"
#include "model/nodes/filters/filter_nodes.h"
#include "model/nodes/lfo_node.h"
#include "model/nodes/mixer_node.h"
#include "model/nodes/routing_nodes.h"
#include "model/nodes/voices/poly_node.h"

namespace quarlo_module {

using namespace quarlo_model;

// What every voice that plays a sample has around its source:
//
//   source -> filter -> times the amplitude envelope
//
// with a second envelope on the filter, an LFO, and two slots that each take a modulation source to the cutoff, the
// tuning or the cross-fade. Its nodes belong to the graph.
struct VoiceChain : ModulationIds {
  static constexpr unsigned kModSlots = 2;
  struct Modulation {
    int source = kNoSource, destination = kNoDestination;
    float amount = 0;
  };

  // The filter is off, and still needs its input, which in turn takes `toTuning` and `toCrossFade`.
  void addNodes(MemoryManager*, quarlo_node::NodeGraph*, quarlo_node::PolyNode*, const EngineContext*);
  quarlo_node::Node* sourceFor(int source, unsigned slot) const;  // null: a voice has none such
  void setModulation(unsigned slot, Modulation);
  void trigger(float note, float velocity) const;
  void release() const;

  quarlo_node::SynthNode* synth = nullptr;
  quarlo_node::MultiFilterNode* filter = nullptr;
  quarlo_node::EnvelopeNode *ampEnvelope = nullptr, *secondEnvelope = nullptr;
  quarlo_node::LfoNode* lfo = nullptr;
  quarlo_node::Node* gain = nullptr;  // the amplitude envelope at audio rate; for any number of consumers, as the next
  quarlo_node::Node *ampEnvelopeOut = nullptr, *secondEnvelopeOut = nullptr, *lfoOut = nullptr;  // at control rate
  quarlo_node::ConstNode* noteValues[kModSlots] = {};
  quarlo_node::MixerNode *toCutoff = nullptr, *toTuning = nullptr, *toCrossFade = nullptr;  // an input for each slot
  int sources[kModSlots] = {};
};

}  // namespace quarlo_module
