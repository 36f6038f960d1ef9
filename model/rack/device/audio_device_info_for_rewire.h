#pragma once
#include "model/rack/device/audio_device_info.h"

namespace quarlo_model {

// What stands for the audio device inside a mixing host. The host owns the real one: whoever asks this for sizes, rates
// or clocks is on the wrong track, gets the usual values, and is told so in the log.
class AudioDeviceInfoForReWire final : public Class<AudioDeviceInfoForReWire, AudioDeviceInfo> {
 public:
  static constexpr ClassInfo kClass{typeCode("rwdi"), "AudioDeviceInfoForReWire", "AudioDeviceInfoForReWire"};
  static constexpr unsigned kDeviceId = 99999, kNumChannels = 32;
  static constexpr const char* kDeviceName = "ReWire";

  void fields(Fields& f) override {
    AudioDeviceInfo::fields(f);
    f.segment();
  }
  Object* clone() override { return make(mm()); }

  unsigned getNumChannels(bool) const override { return kNumChannels; }
  bool usesVariableIOBufferSizes() const override { return suspicious(false); }
  unsigned getIOBufferSize() const override { return suspicious(512u); }
  void setIOBufferSize(unsigned) override { suspicious(); }
  void getIOBufferSizeRange(unsigned*, unsigned*) const override { suspicious(); }
  Numbers getNominalSampleRates() const override { return suspicious<Numbers>(); }
  double getNominalSampleRate() const override { return suspicious(44100.0); }
  void setNominalSampleRate(double) override { suspicious(); }
  Numbers getAvailableClockSources() const override { return suspicious<Numbers>(); }
  String* getClockSourceNameForID(unsigned) const override { return suspicious<String*>(); }
  unsigned getCurrentClockSourceID() const override { return suspicious(0u); }
  void setCurrentClockSourceByID(unsigned) override { suspicious(); }

 protected:
  void initSelf() override {
    AudioDeviceInfo::initSelf();
    setDeviceId(kDeviceId);
    setDeviceName(String::newFromCString(mm(), kDeviceName));
    setHasOutputs(true);
  }

 private:
  template <class Answer = bool>
  Answer suspicious(Answer answer = {}) const {
    warn("ReWireDevice, suspicous call\n");
    return answer;
  }
};

}  // namespace quarlo_model
