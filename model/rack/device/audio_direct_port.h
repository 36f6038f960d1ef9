#pragma once
#include "model/rack/port/port.h"

namespace quarlo_model {

// One channel of an audio device. The engine points it at the device's samples for each pass; none: null.
struct AudioEndpoint {
  float* samples = nullptr;
  unsigned frames = 0;
};

// A patchbay port that stands for two channels of an audio device. An output has what the device hears; what reaches an
// input is added to the device's samples, with the port's volume.
class AudioDirectPort : public Class<AudioDirectPort, Port> {
 public:
  static constexpr ClassInfo kClass{typeCode("adpt"), "AudioDirectPort", "AudioDirectPort"};
  static AudioDirectPort* newAudioDirectPort(MemoryManager* mm, const PortMeta* meta, int level, Patchbay* patchbay,
                                             const EngineContext* context) {
    AudioDirectPort* port = make(mm);
    port->init(meta, level, patchbay, context, nullptr);
    port->setEnableVolume(port->isInput());
    return port;
  }
  void setAudioEndpoint(unsigned channel, const AudioEndpoint* endpoint) {  // the engine's; null: not there
    if (channel < std::size(endpoints_)) endpoints_[channel] = endpoint;
  }
  const AudioEndpoint* getAudioEndpoint(unsigned channel) const {
    return channel < std::size(endpoints_) ? endpoints_[channel] : nullptr;
  }
  bool isOffline() const override { return !endpoints_[0]; }
  void preRender(RenderContext*) override;
  void postRender(RenderContext*) override;

 private:
  const AudioEndpoint* endpoints_[MediaBufferAudio::kMaxChannels] = {};
};

}  // namespace quarlo_model
