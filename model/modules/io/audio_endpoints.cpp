/*
 * Applies a fader and a mute to audio on its way through an endpoint. Changes of the parameters
 * only set targetGain_, through recalcVolume(); render() moves currGain_ towards it, so that a
 * jump of the fader is smoothed.
 */
#include "model/modules/io/audio_endpoints.h"

#include <algorithm>

#include "model/music/gain.h"

namespace quarlo_module {

void AudioEndpointModule::preProdSetup(EngineContext* context) {
  StandardModule::preProdSetup(context);
  portOf(kAudioOut)->setEnableMetering(true);
}

void AudioEndpointModule::initProductionData() {
  StandardModule::initProductionData();
  recalcVolume();
}

void AudioEndpointModule::paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) {
  StandardModule::paramWasSet(id, index, oldValue, newValue);
  if (id == kVolume || id == kMute) recalcVolume();
}

// A preset can bring another volume or mute, so the gain is worked out again.
void AudioEndpointModule::presetWasSet(unsigned n) {
  StandardModule::presetWasSet(n);
  recalcVolume();
}

void AudioEndpointModule::recalcVolume() {
  targetGain_ = getIntParamById(kMute) ? 0 : music::faderMMToRatio(faderPosition());
}

void AudioEndpointModule::render(RenderContext* context) {
  constexpr music::GainRamp kRamp{0.9f, 0.10000002f};
  Port& port = *portOf(kAudioOut);
  MediaBufferAudio& out = *audioOf(context, kAudioOut);
  unsigned done = 0;
  if (isConnected(kAudioIn) && !bypassed()) {
    const MediaBufferAudio& in = *audioOf(context, kAudioIn);
    const bool settled = music::gainIsSettled(currGain_, targetGain_);
    if (settled) currGain_ = targetGain_;
    float reached = currGain_;
    // Both channels start from the same currGain_, which is why the gain reached is stored only
    // after the loop. Stored inside it, the second channel would start where the first ended.
    for (; done < std::min(in.getNumChannels(), out.getNumChannels()); ++done)
      reached =
          music::applyGain(in.channel(done), out.channel(done), context->audioFrames, currGain_, targetGain_, kRamp);
    currGain_ = reached;
  }
  // Fills what the input did not: the second side of a mono input, or everything when unconnected
  // or bypassed.
  for (; done < out.getNumChannels(); ++done) std::fill_n(out.channel(done), context->audioFrames, 0.f);
  port.checkMeterValues(this, kLevels);
}

}  // namespace quarlo_module
