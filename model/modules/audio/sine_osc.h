/*
 * Declares a stereo sine source with two parameters for one pitch, in hertz and as a note number:
 * whichever was set last holds, until a preset brings back the note number.
 */
#pragma once
#include "model/modules/audio/node_module.h"
#include "model/nodes/sine_osc_node.h"

namespace quarlo_module {

// A steady test tone.
class SineOsc final : public ModuleType<SineOsc, NodeModule> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("sosm"), "SineOsc", "SineOsc"}, "SineOsc", "Qz05_SineOsc"};
  enum Param : unsigned { kFrequency = 127, kNoteNumber = 504, kAudioOut = 193 };
  static constexpr auto kParams =
      extend(StandardModule::kParams,
             {floatParam(kFrequency, "Frequency", kPfControl, 1, 6000, 220),
              floatParam(kNoteNumber, "Note Number", kPfControl, 0, 127, 30), portParam(kAudioOut, "Audio Out", 0)});
  static constexpr PortDecl kPorts[] = {{"Audio Out", kAudioPort, kOutputPort, 0, kAudioOut, 2}};

  void paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) override;
  void presetWasSet(unsigned n) override;
  void render(RenderContext*) override;

 private:
  void addNodes(EngineContext*) override;
  void setFrequency(float hertz);

  quarlo_node::SineOscNode* oscillators_[2] = {};
  // Ids of the graph's output nodes, kept from addNodes because render has to give each of them
  // the buffer of the current block.
  unsigned exits_[2] = {};
};

}  // namespace quarlo_module
