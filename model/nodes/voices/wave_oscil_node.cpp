/*
 * Renders a looping wavetable voice one block at a time. The note and timbre are read at the start
 * of a block and choose two waveforms, which are mixed frame by frame while phase_ moves on.
 * phase_ carries over between blocks, so the wave continues where it stopped.
 */
#include "model/nodes/voices/wave_oscil_node.h"

#include <cmath>

#include "model/music/units.h"
#include "model/nodes/audio_channels.h"

namespace quarlo_node {

WaveOscilNode* WaveOscilNode::newWaveOscilNode(MemoryManager* mm, NodeGraph* graph, InputNode* phaseMod) {
  WaveOscilNode* node = make(mm);
  node->init(graph);
  node->phaseMod_ = phaseMod;
  return node;
}

MediaBuffer* WaveOscilNode::render(RenderContext* context, MediaBuffer* offer) {
  MediaBufferAudio* out = asAudio(offer);
  if (!out) return offer;
  constexpr float kFarthestNote = 256;
  const float note = music::limitValue(note_, -kFarthestNote, kFarthestNote);
  const int octave = int(note) / 12;
  const unsigned lastSeries = table_ ? std::max(table_->getNumWaveSeries(), 1u) - 1 : 0;
  // With 5 series and a timbre of 0.6, place is 2.4: series 2 gets the weight 0.6 and series 3
  // gets 0.4.
  const float place = float(lastSeries) * music::limitValue(timbre_, 0, 1), fade = place - std::floor(place);
  const Waveform* first = table_ ? table_->waveformFor(unsigned(place), octave) : nullptr;
  const Waveform* second = table_ ? table_->waveformFor(unsigned(place) + 1, octave) : nullptr;
  if (!first && !second) {
    silenceAudio(*out, context->audioFrames);
    return offer;
  }

  const std::span<const float> a = (first ? first : second)->samples(), b = (second ? second : first)->samples();
  const MediaBufferAudio* modulator = phaseMod_ ? asAudio(phaseMod_->render(context, nullptr)) : nullptr;
  const double step = music::noteNumToFreq(note) / context->sampleRate, depth = phaseModAmount_ / double(a.size());
  const auto read = [this](std::span<const float> wave) {
    // A tiny negative phase can round to exactly 1 when it is wrapped, so the index is capped at
    // the last sample.
    return wave[std::min(size_t(phase_ * double(wave.size())), wave.size() - 1)];
  };
  float* samples = out->channel(0);
  for (unsigned i = 0; i < context->audioFrames; ++i) {
    const double advance = step + (modulator ? modulator->channel(0)[i] * depth : 0);
    samples[i] = read(b) * fade + read(a) * (1 - fade);
    phase_ += advance;
    // The test is negated so that NaN lands here too. NaN and infinity restart the cycle at 0,
    // while -0.25 wraps to 0.75.
    if (!(phase_ >= 0 && phase_ < 1)) phase_ = std::isfinite(phase_) ? phase_ - std::floor(phase_) : 0;
  }
  for (unsigned c = 1; c < out->getNumChannels(); ++c) std::copy_n(samples, context->audioFrames, out->channel(c));
  return offer;
}

}  // namespace quarlo_node
