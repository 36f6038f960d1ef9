/*
 * Answers questions about an audio device from values copied once out of the platform's
 * description. Two choices can be made on the record: the wanted buffer size, which is fitted into
 * the device's range when read, and the sample rate, which is current by being first in the list.
 * The virtual methods let a subclass give other answers, and the plain ones read the stored values
 * or build on the virtual ones.
 */
#pragma once
#include <algorithm>
#include <vector>

#include "model/rack/module/port_meta.h"
#include "platform/audio.h"

namespace quarlo_model {

// One audio device, as found when the devices were listed last. It is a record: setting something here does not reach
// the device. A subclass may answer for a device of its own.
class AudioDeviceInfo : public Class<AudioDeviceInfo, PortMeta> {
 public:
  static constexpr ClassInfo kClass{typeCode("advi"), "AudioDeviceInfo", "AudioDeviceInfo"};
  static AudioDeviceInfo* newDeviceInfo(MemoryManager* mm, const platform::AudioDeviceDesc& device) {
    AudioDeviceInfo* info = make(mm);
    info->name = String::newFromCString(mm, device.name);
    info->deviceId_ = device.id;
    info->numInputs_ = device.inputs;
    info->numOutputs_ = device.outputs;
    // The flags are kept apart from the counts because only the flags go through fields.
    info->hasInputs_ = device.inputs > 0;
    info->hasOutputs_ = device.outputs > 0;
    info->minFrames_ = device.minFrames;
    info->maxFrames_ = device.maxFrames;
    // The device's order is kept, since the first rate counts as the current one.
    info->rates_.assign(device.rates.begin(), device.rates.end());
    return info;
  }
  void fields(Fields& f) override {
    PortMeta::fields(f);
    f.segment();
    f.u32(deviceId_);
    // Channel counts, frame sizes and rates are left out here. A device read back from a file can
    // thus say that it has inputs and still report 0 channels.
    if (f.streaming()) f.ref(name);
    f.u32(hasInputs_);
    f.u32(hasOutputs_);
    f.requiredSoFar();
  }
  Object* clone() override { return copy(); }

  String* getDeviceName() const { return name; }
  void setDeviceName(String* text) { name = text; }
  unsigned getDeviceId() const { return deviceId_; }
  void setDeviceId(unsigned id) { deviceId_ = id; }
  bool getHasInputs() const { return hasInputs_; }
  void setHasInputs(bool has) { hasInputs_ = has; }
  bool getHasOutputs() const { return hasOutputs_; }
  void setHasOutputs(bool has) { hasOutputs_ = has; }
  virtual unsigned getNumChannels(bool forOutput) const { return forOutput ? numOutputs_ : numInputs_; }

  virtual bool usesVariableIOBufferSizes() const { return false; }
  // The wish is limited here and not when set. With a range of 64 to 2048, a wish of 4096 gives
  // 2048 and one of 32 gives 64. Should the minimum exceed the maximum, the maximum wins, where
  // std::clamp would be undefined.
  virtual unsigned getIOBufferSize() const { return std::min(std::max(frames_, minFrames_), maxFrames_); }
  virtual void setIOBufferSize(unsigned frames) { frames_ = frames; }
  virtual void getIOBufferSizeRange(unsigned* min, unsigned* max) const {
    *min = minFrames_;
    *max = maxFrames_;
  }

  using Numbers = std::vector<unsigned, PoolAllocator<unsigned>>;
  virtual Numbers getNominalSampleRates() const { return rates_; }  // the first is the one that it runs at
  // 0 means that no rates are known, so test it before dividing by it.
  virtual double getNominalSampleRate() const { return rates_.empty() ? 0 : rates_.front(); }
  virtual void setNominalSampleRate(double rate) {
    const auto found = std::ranges::find(rates_, rate);
    // A rate must match a listed one exactly; any other is logged and the current one stays.
    if (found == rates_.end()) return error("KCoreAudioDevice: err setting sample rate: %f\n", rate);
    // Moves the chosen rate to the front and keeps the order of the rest: 44100, 48000, 96000
    // becomes 96000, 44100, 48000 when 96000 is set.
    std::rotate(rates_.begin(), found, found + 1);
  }

  // The audio servers and cards that can be opened here offer no choice of their clock.
  virtual Numbers getAvailableClockSources() const { return {}; }  // their ids
  // Counts what the virtual method lists, so a subclass with clocks need not override this too.
  unsigned getNumberAvailableClockSources() const { return unsigned(getAvailableClockSources().size()); }
  virtual String* getClockSourceNameForID(unsigned id) const { return String::newFromCString(mm(), "Unknown Device"); }
  virtual unsigned getCurrentClockSourceID() const { return 0; }
  virtual void setCurrentClockSourceByID(unsigned id) { error("KCoreAudioDevice: err setting clock source %u\n", id); }

 private:
  // The two flags are whole words because fields passes them through u32.
  uint32_t deviceId_ = 0, hasInputs_ = 0, hasOutputs_ = 0;
  static constexpr unsigned kUsualFrames = 512;
  unsigned numInputs_ = 0, numOutputs_ = 0;
  // newDeviceInfo leaves frames_ at the usual 512, so a device with a range of 1024 to 4096 starts
  // out answering 1024.
  unsigned frames_ = kUsualFrames, minFrames_ = kUsualFrames, maxFrames_ = kUsualFrames;
  Numbers rates_;
};

}  // namespace quarlo_model
