/*
 * Plays one sine on both stereo channels through a node graph with an oscillator and an exit for
 * each channel. Parameter changes and presets lead to setFrequency, which keeps both oscillators
 * at the same pitch.
 */
#include "model/modules/audio/sine_osc.h"

#include "model/music/units.h"

namespace quarlo_module {

using namespace quarlo_node;

void SineOsc::addNodes(EngineContext* context) {
  for (unsigned c = 0; c < 2; ++c) {
    oscillators_[c] = SineOscNode::newSineOscNode(mm(), graph_);
    exits_[c] =
        graph_->createOutputNode(oscillators_[c], kAudioPort, c, sizeof(float), context->audioBufferLength)->getId();
  }
}

void SineOsc::setFrequency(float hertz) {
  // Without a graph there are no oscillators to tune, and the pitch is not kept for later.
  if (!graph_) return;
  for (SineOscNode* node : oscillators_) node->oscillator.setFrequency(hertz);
}

void SineOsc::paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) {
  ModuleType::paramWasSet(id, index, oldValue, newValue);
  if (id == kFrequency) setFrequency(limitedValue(kFrequency));
  if (id == kNoteNumber) setFrequency(music::noteNumToFreq(limitedValue(kNoteNumber)));
}

void SineOsc::presetWasSet(unsigned n) {
  ModuleType::presetWasSet(n);
  // After a preset the note number decides the pitch, whatever Frequency holds.
  setFrequency(music::noteNumToFreq(limitedValue(kNoteNumber)));
}

void SineOsc::render(RenderContext* context) {
  MediaBufferAudio* out = audioOf(context, kAudioOut);
  if (!graph_ || bypassed()) return out->zeroBufferData();
  graph_->preRender(context);
  // Both exits share one buffer, as each was created with its own channel number.
  for (unsigned exit : exits_) graph_->setBufferForOutputNode(exit, out);
  graph_->render(context);
}

}  // namespace quarlo_module
