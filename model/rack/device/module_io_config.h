#pragma once
#include <span>

#include "model/runtime/base/array_list.h"
#include "model/runtime/base/namespaces.h"
#include "model/runtime/base/string.h"
#include "platform/hosted_units.h"

namespace quarlo_model {

using quarlo_base::ArrayList;

// One of the layouts of audio buses that a hosted unit offers, with the channels of each bus.
class ModuleIoConfig : public Class<ModuleIoConfig, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("mioc"), "ModuleIoConfig", "ModuleIoConfig"};
  static ModuleIoConfig* createForMultiBus(MemoryManager*, std::string_view desc, unsigned inputs,
                                           unsigned inputChannels, unsigned outputs, unsigned outputChannels);
  static ModuleIoConfig* createForSingleBus(MemoryManager* mm, std::string_view desc, unsigned inputChannels,
                                            unsigned outputChannels) {
    return createForMultiBus(mm, desc, 1, inputChannels, 1, outputChannels);
  }
  void fields(Fields& f) override {
    f.segment();
    f.ref(desc);
    f.ref(audioInputBusses);
    f.ref(audioOutputBusses);
  }
  Object* clone() override { return copy(); }

  size_t numAudioInputBusses() const { return countOf(audioInputBusses); }
  size_t numAudioOutputBusses() const { return countOf(audioOutputBusses); }
  unsigned numChannelsForAudioInputBus(size_t i) const { return channelsOf(audioInputBusses, i); }
  unsigned numChannelsForAudioOutputBus(size_t i) const { return channelsOf(audioOutputBusses, i); }

  Ref<String> desc;                                    // for the user: "1 Stereo Input, 1 Stereo Output"
  Ref<ArrayList> audioInputBusses, audioOutputBusses;  // of Integers: the channels, 0 to 2; null: no bus

 private:
  static size_t countOf(const ArrayList*);
  static unsigned channelsOf(const ArrayList*, size_t index);
};

// All layouts that a unit with these buses offers, the one that it names last first.
ArrayList* buildIoConfigList(MemoryManager*, const platform::UnitBuses&);

}  // namespace quarlo_model
