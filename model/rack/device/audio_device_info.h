#pragma once
#include <vector>

#include "model/rack/module/port_meta.h"
#include "platform/audio.h"

namespace quarlo_model {

// One audio device, as found when the devices were listed last.
class AudioDeviceInfo : public Class<AudioDeviceInfo, PortMeta> {
 public:
  static constexpr ClassInfo kClass{typeCode("advi"), "AudioDeviceInfo", "AudioDeviceInfo"};
  static AudioDeviceInfo* newDeviceInfo(MemoryManager* mm, const platform::AudioDeviceDesc& device) {
    AudioDeviceInfo* info = make(mm);
    info->name = String::newFromCString(mm, device.name);
    info->deviceId_ = device.id;
    info->numInputs_ = device.inputs;
    info->numOutputs_ = device.outputs;
    info->hasInputs_ = device.inputs > 0;
    info->hasOutputs_ = device.outputs > 0;
    info->minFrames_ = device.minFrames;
    info->maxFrames_ = device.maxFrames;
    info->rates_.assign(device.rates.begin(), device.rates.end());
    return info;
  }
  void fields(Fields& f) override {
    PortMeta::fields(f);
    f.segment();
    f.u32(deviceId_);
    if (f.streaming()) f.ref(name);
    f.u32(hasInputs_);
    f.u32(hasOutputs_);
  }
  Object* clone() override { return copy(); }

  String* getDeviceName() const { return name; }
  unsigned getDeviceId() const { return deviceId_; }
  bool getHasInputs() const { return hasInputs_; }
  bool getHasOutputs() const { return hasOutputs_; }
  unsigned getNumChannels(bool forOutput) const { return forOutput ? numOutputs_ : numInputs_; }
  void getIOBufferSizeRange(unsigned* min, unsigned* max) const {
    *min = minFrames_;
    *max = maxFrames_;
  }
  const auto& getNominalSampleRates() const { return rates_; }  // the first is the one that it runs at

 private:
  uint32_t deviceId_ = 0, hasInputs_ = 0, hasOutputs_ = 0;
  unsigned numInputs_ = 0, numOutputs_ = 0, minFrames_ = 512, maxFrames_ = 512;
  std::vector<unsigned, PoolAllocator<unsigned>> rates_;
};

}  // namespace quarlo_model
