#pragma once
#include <string>
#include <vector>

#include "model/rack/device/audio_device_info.h"

namespace quarlo_model {

// The audio devices of the machine as they were at start-up, and which of them the user plays on.
class AudioDevices {
 public:
  explicit AudioDevices(std::vector<platform::AudioDeviceDesc> devices) : devices_(std::move(devices)) {}

  // By the names in the preferences; a device that is missing gives way to the default output, or to no input.
  void setAudioIODeviceIds(const String* input, const String* output);

  const platform::AudioDeviceDesc* getInput() const { return find(inputId_); }  // null: none
  const platform::AudioDeviceDesc* getOutput() const { return find(outputId_); }
  uint32_t getAudioInputDeviceId() const { return inputId_; }  // 0: none
  uint32_t getAudioOutputDeviceId() const { return outputId_; }
  bool isOutputChosen() const {
    return outputChosen_;
  }  // false: it stands in for one that is missing, or for no choice

  std::vector<const platform::AudioDeviceDesc*> inputs() const;  // one for each name
  std::vector<const platform::AudioDeviceDesc*> outputs() const;

 private:
  const platform::AudioDeviceDesc* find(uint32_t id) const;

  std::vector<platform::AudioDeviceDesc> devices_;
  uint32_t inputId_ = 0, outputId_ = 0;
  bool outputChosen_ = false;
};

AudioDeviceInfo* newInfoFor(MemoryManager*, const platform::AudioDeviceDesc*);  // as it travels; null for none

}  // namespace quarlo_model
