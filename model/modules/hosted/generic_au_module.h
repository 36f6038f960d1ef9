#pragma once
#include "model/rack/device/au_preset_meta.h"
#include "model/rack/device/audio_unit_meta.h"
#include "model/rack/device/module_io_config.h"
#include "model/rack/module/module_type.h"

namespace quarlo_event {
class FileMessage;
}

namespace quarlo_module {

using namespace quarlo_model;

// Stands in a stack for an instrument or effect of another maker. Without its unit it keeps all that the project says
// about it, the unit's state too, and is silent; a bypassed effect lets its input through.
class GenericAuModule final : public ModuleType<GenericAuModule> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("aumd"), "GenericAuModule", "AuMod"}, "Audio Unit", "", "GenericAu"};
  enum Param : unsigned {
    kDummy = 309,
    kFactoryOrUser = 190,
    kPresetTag = 189,
    kMidiIn = 191,
    kOldAudioIn = 192,
    kOldAudioOut = 193,
  };
  enum : unsigned {
    kPropAuMeta = 1008,
    kPropNumOutputBusses = 1038,
    kPropUnitIsOpen = 1083,
    kPropLatency = 1105,
    kPropInputChannelMode = 1515,
    kPropAutoSavePresets = 1602
  };
  enum ModuleError : int { kNoError, kUnitIsMissing };

  static constexpr std::array kParams = {
      floatParam(kDummy, "DummyParam", 0, 0, 0, 0), intParam(kBypass, "Bypass", kPfNotify, 0, 1, 0),
      intParam(kFactoryOrUser, "FactoryUser", 0, 0, 1, 0), intParam(kPresetTag, "PresetTag", kPfNotify, 0, 1000, 0),
      portParam(kMidiIn, "MIDI Src Port", 0)};  // then the connections of its buses

  // Each unit has a description of its own under its reference string, each layout of buses one in its module.
  static ModuleMeta* createModuleMeta(std::string_view name, std::string_view refString, const ModuleIoConfig*);
  static GenericAuModule* newModule(MemoryManager*, AudioUnitMeta*);

  void fields(Fields&) override;
  void subObjects(Fields&) override;
  void wasRead() override;
  void copyFrom(Object* source) override;
  void handleEvent(Event*) override;
  Object* getProperty(unsigned id, int index, Object* arg) override;
  void setProperty(unsigned id, int index, Object* value, Object* arg) override;
  void olh_addAllPropertiesForUi(Domain*, entityId ui, ArrayList* messages) override;

  AudioUnitMeta* getAuMeta() const { return auMeta_; }
  // A state of the unit, under the tag that the module's presets name it by ("PresetTag").
  void setAuPresetMetaForTag(int tag, AuPresetMeta* preset) { auPresets_->put(Integer::newInteger(mm(), tag), preset); }
  AuPresetMeta* getAuPresetMetaForTag(int tag) const { return auPresets_->get<AuPresetMeta>(tag); }
  ModuleMeta* createCustomModuleMeta(Object* ioConfig, String* refString) override;
  void preProdSetup(EngineContext*) override;
  void willBeDeleted() override;
  void willBeMoved() override;
  void wasMoved() override;
  void updateAutoRoutedFlagOnParamChange(unsigned paramId) override;
  void render(RenderContext*) override;

 protected:
  void initSelf() override;

 private:
  bool isAutoRoutedEffect() const { return getIsAutoRouted() && auMeta_->isEffect(); }
  static const ModuleMeta* describe(const AudioUnitMeta&, std::string_view refString);
  void handleFileMessage(const quarlo_event::FileMessage&);
  template <class Visit>
  void forEachState(Visit visit) const;

  Ref<AudioUnitMeta> auMeta_;
  Ref<HashMap> auPresets_;          // AuPresetMeta, by the number that a preset of the module names ("PresetTag")
  Ref<AuPresetMeta> staticPreset_;  // of older files
  uint32_t autoSavePresets_ = 1, staticPresets_ = 1;
  int32_t inputChannelMode_ = 0;  // 1, 2: only that channel of the input
};

inline constexpr unsigned kAuBypassOF = offsetOf(GenericAuModule::kParams, StandardModule::kBypass);

}  // namespace quarlo_module
