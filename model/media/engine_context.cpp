/*
 * Derives buffer lengths and time units from the sample rate, control rate and block length.
 * initSelf sends the initial values through setRates too, because the host tick fields start at 0.
 */
#include "model/media/engine_context.h"

#include <algorithm>

#include "model/media/engine_domain.h"
#include "platform/host_time.h"

namespace quarlo_model {

void EngineContext::initSelf() {
  midiReflectionEvents_ = ArrayList::newArray(mm(), 64);
  oscReflectionEvents_ = ArrayList::newArray(mm(), 64);
  setRates(sampleRate, controlRate, audioBufferLength);
}

void EngineContext::setRates(double rate, unsigned control, unsigned frames) {
  sampleRate = rate;
  // A control rate of 0 would divide by zero below.
  controlRate = std::max(1u, control);
  audioBufferLength = frames;
  // Rounds up, so that a last, partial control frame has a slot too: 100 frames at a control rate
  // of 32 give 131 / 32 = 4.
  controlBufferLength = (frames + controlRate - 1) / controlRate;
  msPerControlFrame = controlRate * 1000 / sampleRate;
  msPerAudioFrame = 1000 / sampleRate;
  hostTicksPerControlFrame = uint64_t(msPerControlFrame * platform::kHostTicksPerSecond / 1000);
  hostTicksPerAudioFrame = platform::kHostTicksPerSecond / sampleRate;
}

unsigned EngineContext::getBufferLengthForType(unsigned portType) const {
  constexpr unsigned kControlLengthPort = 5;  // a kind that files may name and no module has
  switch (portType) {
    case kCvPort:
    case kMidiPort:
    case kClockPort:
    case kControlLengthPort:
      return controlBufferLength;
    case kAudioPort:
      return audioBufferLength;
    default:
      return 1;
  }
}

entityId EngineContext::getEngineEid() const { return engine ? engine->getEntityId() : entityId(); }

}  // namespace quarlo_model
