/*
 * Picks the devices to play and record on from the list taken at start-up. Names from the
 * preferences are looked up in inputs() and outputs(), which show one device for each name, and
 * the ids found are kept. The pointers handed out lead into that list, so they last only as long
 * as it does.
 */
#include "model/dispatcher/audio_devices.h"

#include <algorithm>

#include "model/rack/device/audio_device_info_for_rewire.h"

namespace quarlo_model {

using platform::AudioDeviceDesc;

namespace {
// Of several devices with one name the last wins, but in the place of the first: A with id 5, B
// with id 7 and A with id 9 give A 9, B 7.
template <class Has>
std::vector<const AudioDeviceDesc*> select(const std::vector<AudioDeviceDesc>& devices, Has has) {
  std::vector<const AudioDeviceDesc*> selected;
  for (const AudioDeviceDesc& device : devices) {
    if (!has(device)) continue;
    const auto same = std::ranges::find_if(selected, [&](const auto* other) { return other->name == device.name; });
    same == selected.end() ? selected.push_back(&device) : void(*same = &device);
  }
  return selected;
}
}  // namespace

std::vector<const AudioDeviceDesc*> AudioDevices::inputs() const {
  return select(devices_, [](const AudioDeviceDesc& device) { return device.inputs > 0; });
}

// A device that plays over the network is seconds late.
std::vector<const AudioDeviceDesc*> AudioDevices::outputs() const {
  return select(devices_, [](const AudioDeviceDesc& device) {
    return device.outputs > 0 && device.name.find("AirPlay") == std::string::npos;
  });
}

void AudioDevices::setAudioIODeviceIds(const String* input, const String* output) {
  const auto idOf = [](const std::vector<const AudioDeviceDesc*>& devices, const String* name) {
    for (const AudioDeviceDesc* device : devices)
      if (name && name->equals(device->name)) return device->id;
    return uint32_t(0);
  };
  inputId_ = idOf(inputs(), input);
  outputId_ = idOf(outputs(), output);
  outputChosen_ = outputId_ != 0;
  if (const auto all = outputs(); !outputId_ && !all.empty()) outputId_ = all[0]->id;  // the system's own choice
}

const AudioDeviceDesc* AudioDevices::find(uint32_t id) const {
  const auto found = std::ranges::find(devices_, id, &AudioDeviceDesc::id);
  // Id 0 means none, so it finds nothing even if a device should carry it.
  return id && found != devices_.end() ? &*found : nullptr;
}

AudioDeviceInfo* newInfoFor(MemoryManager* mm, const AudioDeviceDesc* device) {
  if (!device) return nullptr;
  if (device->id == AudioDeviceInfoForReWire::kDeviceId) return AudioDeviceInfoForReWire::make(mm);
  return AudioDeviceInfo::newDeviceInfo(mm, *device);
}

}  // namespace quarlo_model
