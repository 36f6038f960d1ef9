#pragma once
#include "model/media/recordings/wave_table.h"
#include "model/nodes/node_graph.h"
#include "platform/midi_bytes.h"

namespace quarlo_node {

// Plays a wavetable without end, on every channel: the waveform of the note's octave, faded between the two series that
// the timbre lies between. Pitch and timbre hold for a block. Without a table it is silent.
class WaveOscilNode : public Class<WaveOscilNode, Node> {
 public:
  static constexpr ClassInfo kClass{typeCode("acln"), "WaveOscilNode", "WaveOscilNode"};
  // The first channel of `phaseMod`, which may be null, moves the phase: by samples of the waveform, in each frame.
  static WaveOscilNode* newWaveOscilNode(MemoryManager*, NodeGraph*, InputNode* phaseMod);
  void fields(Fields& f) override {
    Node::fields(f);
    f.own(table_);
  }
  MediaBuffer* render(RenderContext*, MediaBuffer*) override;

  void setWaveTable(WaveTable* table) { table_ = table; }
  void setNote(float note) { note_ = note; }
  void setTimbre(float timbre) { timbre_ = timbre; }  // 0: the first series, 1: the last
  void setPhaseModAmount(float amount) { phaseModAmount_ = amount; }

 private:
  Ref<WaveTable> table_;
  InputNode* phaseMod_ = nullptr;  // of the same graph, which holds it
  float note_ = midi::kMiddleC, timbre_ = 0, phaseModAmount_ = 0;
  double phase_ = 0;  // a fraction of the cycle, for waveforms differ in length
};

}  // namespace quarlo_node
