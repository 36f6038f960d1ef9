#pragma once
#include "model/rack/device/audio_device_info.h"
#include "model/runtime/base/array_list.h"
#include "model/runtime/base/hash_map.h"

namespace quarlo_model {

// A port of the engine's patchbay and the device that it stands for.
class PortSpec : public Class<PortSpec, PortMeta> {
 public:
  static constexpr ClassInfo kClass{typeCode("prts"), "PortSpec", "PortSpec"};
  static PortSpec* newPortSpec(MemoryManager* mm) { return make(mm); }
  void fields(Fields&) override;
  Object* clone() override {
    PortSpec* clone = copy();
    clone->uniqueId = 0;
    return clone;
  }
  PortRef getPortRef() const {
    return {uint16_t(portType), uint16_t(portMode), int16_t(portId), int16_t(patchbayLevel)};
  }

  uint32_t autoAssign = 1;
  Ref<String> deviceName;
  uint32_t deviceMode = 1;
  uint32_t deviceChannel = 0;  // the first that it uses
  int32_t uniqueId = 0;        // of the MIDI endpoint, while the program runs
  uint32_t enabled = 1;
};

// The ports of the engine's patchbay: which devices and channels appear there, under which numbers, and which buses
// there are. Kept in a file of its own.
class PatchbaySpec : public Class<PatchbaySpec, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("PbSp"), "PatchbaySpec", "PrmMeta"};
  static PatchbaySpec* newPatchbaySpec(MemoryManager* mm, int level) {
    PatchbaySpec* spec = make(mm);
    spec->level_ = level;
    return spec;
  }
  void fields(Fields&) override;
  void subObjects(Fields&) override;
  Object* clone() override { return copy(); }

  ArrayList* getSpecList(PortMode, PortType) const;  // of PortSpecs; null with an error: there is no such list
  PortSpec* getPortSpec(PortMode, PortType, unsigned portId) const;
  void addPortSpec(PortSpec*);
  // Those of one audio device.
  ArrayList* getAudioSpecList(PortMode mode, const String* device) const {
    return audioSpecs_[mode != kInputPort]->get<ArrayList>(device);
  }
  void addAudioSpec(PortMode, String* device, PortSpec*);
  void removeAudioSpec(PortMode, const String* device);
  void setDeviceName(PortRef, String* name);  // "" or null: no device

  int getPatchbayLevel() const { return level_; }
  void setPatchbayLevel(int level) { level_ = level; }
  Ref<AudioDeviceInfo> inputAudioDeviceInfo, outputAudioDeviceInfo;

 protected:
  void initSelf() override;

 private:
  Ref<HashMap> specs_[kBusPort + 1];  // by port mode: lists by port type
  Ref<HashMap> audioSpecs_[2];  // inputs, outputs: lists by device name
  int32_t level_ = 0;
};

}  // namespace quarlo_model
