#pragma once
#include "oc_ctl/editors/facets.h"
#include "views/sampler/kv_audio_view.h"

// A parameter as one of the values of a waveform view.
template <KVAudioView::Value kValue>
constexpr Facet waveFacet(unsigned paramId) {
  return facet<&KVAudioView::setTagFor, kValue>(paramId);
}

// The row of a KVAudioWaveform2. Files that are dropped on it come under its own tag.
template <unsigned kSampleStart, unsigned kLoopStart, unsigned kLoopEnd>
inline constexpr std::array kWaveform2Facets{waveFacet<KVAudioView::SampleStart>(kSampleStart),
                                             waveFacet<KVAudioView::LoopStart>(kLoopStart),
                                             waveFacet<KVAudioView::LoopEnd>(kLoopEnd)};
template <unsigned kSampleStart, unsigned kLoopStart, unsigned kLoopEnd>
constexpr Control waveform2(const char* outlet, int index = 0) {
  return shows<quarlo_model::AudioWaveformSpec>(outlet, kWaveform2Facets<kSampleStart, kLoopStart, kLoopEnd>, index);
}
