#include "model/modules/hosted/generic_au_module.h"

#include <algorithm>

#include "model/media/files/file_names.h"
#include "model/rack/document/kalei_file.h"
#include "model/rack/module/class_descriptions.h"
#include "model/rack/module/module_stack.h"
#include "model/runtime/events/file_message.h"

namespace quarlo_module {

using namespace quarlo_event;
using quarlo_base::HeapScope;

namespace {
constexpr unsigned kFirstInputParam = 1000, kFirstOutputParam = 1064;

// A port, and the parameter with its connections, for each bus.
void declareBusses(ModuleMeta* meta, const ModuleIoConfig& config) {
  const auto declare = [&](PortMode mode, const char* name, unsigned firstParam, size_t count, auto channelsOf) {
    for (unsigned i = 0; i < count; ++i) {
      const std::string title = name + std::to_string(i + 1);
      declareParam(meta, portParam(firstParam + i, title.c_str(), i));
      if (const unsigned channels = channelsOf(i))
        declarePort(
            meta, {(title + (channels == 1 ? " (m)" : " (s)")).c_str(), kAudioPort, mode, i, firstParam + i, channels});
    }
  };
  declare(kInputPort, "Audio In ", kFirstInputParam, config.numAudioInputBusses(),
          [&](size_t i) { return config.numChannelsForAudioInputBus(i); });
  declare(kOutputPort, "Audio Out ", kFirstOutputParam, config.numAudioOutputBusses(),
          [&](size_t i) { return config.numChannelsForAudioOutputBus(i); });
}
}  // namespace

ModuleMeta* GenericAuModule::createModuleMeta(std::string_view name, std::string_view refString,
                                              const ModuleIoConfig* config) {
  const std::string shortName(name), type(refString);
  ModuleDecl decl = kClass;
  decl.shortName = shortName.c_str();
  decl.refString = type.c_str();
  ModuleMeta* meta = declareModule(decl, kParams, {});
  meta->setDeprecatedParamMapForParam(kOldAudioIn, kFirstInputParam);
  meta->setDeprecatedParamMapForParam(kOldAudioOut, kFirstOutputParam);
  declarePort(meta, {"MIDI In", kMidiPort, kInputPort, 0, kMidiIn});
  if (config) {
    declareBusses(meta, *config);
  } else {
    declareParam(meta, portParam(kFirstInputParam, "AUDIO Src Port", 0));
    declareParam(meta, portParam(kFirstOutputParam, "AUDIO Dest Port", 0));
    declarePort(meta, {"Audio In", kAudioPort, kInputPort, 0, kFirstInputParam, 2});
    declarePort(meta, {"Audio Out", kAudioPort, kOutputPort, 0, kFirstOutputParam, 2});
  }
  meta->setupParamMetaMap();
  return meta;
}

const ModuleMeta* GenericAuModule::describe(const AudioUnitMeta& unit, std::string_view refString) {
  if (const ModuleMeta* known = lookupModuleMetaByRef(refString)) return known;
  const HeapScope heap;
  ModuleMeta* meta = createModuleMeta(unit.name ? unit.name->view() : refString, refString, nullptr);
  registerModuleMeta(meta);
  registerClassDescription(kClass.typeCode, meta);
  return meta;
}

GenericAuModule* GenericAuModule::newModule(MemoryManager* mm, AudioUnitMeta* unit) {
  GenericAuModule* module = make(mm);
  module->init();
  module->auMeta_ = unit;
  module->initWithMeta(describe(*unit, AudioUnitMeta::getRefStringForCompDesc(unit->component)));
  return module;
}

ModuleMeta* GenericAuModule::createCustomModuleMeta(Object* config, String* refString) {
  const auto* layout = dynamic_cast<ModuleIoConfig*>(config);
  return layout ? createModuleMeta(nameText(), refString->view(), layout) : nullptr;
}

// Files ---------------------------------------------------------------------------------------------------------------

void GenericAuModule::initSelf() {
  ModuleType::initSelf();
  auMeta_ = AudioUnitMeta::newAuMeta(mm());
  auPresets_ = HashMap::newHashMap(mm());
}

void GenericAuModule::fields(Fields& f) {
  ModuleType::fields(f);
  f.segment();
  f.ref(auMeta_);
  f.ref(auPresets_);
  f.u32(autoSavePresets_, 1);
  f.u32(staticPresets_, 1);
  f.ref(staticPreset_);
  f.s32(inputChannelMode_);
}

void GenericAuModule::subObjects(Fields& f) {
  ModuleType::subObjects(f);
  f.ref(auMeta_);
  f.ref(auPresets_);
  f.ref(staticPreset_);
}

// Its unit may never have been here: then its description is made now. A damaged file may name any type, or no unit.
void GenericAuModule::wasRead() {
  if (!auMeta_) auMeta_ = AudioUnitMeta::newAuMeta(mm());
  if (!auPresets_) auPresets_ = HashMap::newHashMap(mm());
  if (staticPreset_) staticPresets_ = 1;
  describe(*auMeta_, AudioUnitMeta::getRefStringForCompDesc(auMeta_->component));
  if (const String* named = getRefString()) {
    const String* type = GetBaseForCustomRefString(named);
    describe(*auMeta_, (type ? type : named)->view());
  }
  ModuleType::wasRead();
}

void GenericAuModule::copyFrom(Object* object) {
  ModuleType::copyFrom(object);
  const auto* source = static_cast<const GenericAuModule*>(object);
  auMeta_ = static_cast<AudioUnitMeta*>(source->auMeta_->clone());
  auPresets_ = static_cast<HashMap*>(source->auPresets_->clone());
  staticPreset_ = source->staticPreset_ ? static_cast<AuPresetMeta*>(source->staticPreset_->clone()) : nullptr;
  autoSavePresets_ = source->autoSavePresets_;
  staticPresets_ = source->staticPresets_;
  inputChannelMode_ = source->inputChannelMode_;
}

void GenericAuModule::handleEvent(Event* event) {
  ModuleType::handleEvent(event);
  const auto* message = dynamic_cast<FileMessage*>(event);
  if (message && message->getPathName() && autoSavePresets_ && !message->isAutosave()) handleFileMessage(*message);
}

template <class Visit>
void GenericAuModule::forEachState(Visit visit) const {
  auPresets_->forEach([&](Object* key, Object* value) {
    const auto* tag = dynamic_cast<Integer*>(key);
    if (auto* preset = dynamic_cast<AuPresetMeta*>(value); preset && tag) visit(*preset, tag->getIntValue());
  });
  if (staticPreset_) visit(*staticPreset_, 0);
}

// Each state follows the project to wherever it is saved, whether or not the unit is here to use it.
void GenericAuModule::handleFileMessage(const FileMessage& message) {
  const KaleiFile* file = KaleiFile::newFile(mm(), message.getPathName()->view());
  switch (message.getEventType()) {
    case kFileWasLoaded: {
      const std::string folder = file->basicGetMediaPath() + "/AUPresets";
      return forEachState([&](AuPresetMeta& preset, int) {
        preset.sessionPath = static_cast<String*>(message.getPathName()->clone());
        preset.readClassInfo(folder, auMeta_->component);
      });
    }
    case kFileWillBeSaved: {
      const auto text = [](const Ref<String>& s) { return s ? s->str() : "Unknown"; };
      const std::string unit = text(auMeta_->manufName) + "-" + text(auMeta_->pluginName) + "-";
      const std::string place = "-" + std::to_string(getGroup() ? getGroup()->getEntityId().id : 0) + "-" +
                                std::to_string(getModuleId()) + "-";
      return forEachState([&](AuPresetMeta& preset, int tag) {
        if (preset.classInfo)
          preset.mediaFileName = String::newFromCString(
              mm(), safeFileName(unit + text(preset.presetName)) + place + std::to_string(tag) + ".aupreset");
      });
    }
    case kFileWasSaved:
      return forEachState([&](AuPresetMeta& preset, int) {
        if (!preset.classInfo) return;
        if (const std::error_code failure = preset.writeClassInfo(file->getAuPresetsPath()))
          Domain::current()->userError(
              "File Error: Kaleidorum could not save your project to %s, the error code was: %d.\n",
              preset.mediaFileName->getCString(), failure.value());
      });
  }
}

// The engine and the windows ------------------------------------------------------------------------------------------

Object* GenericAuModule::getProperty(unsigned id, int index, Object* arg) {
  switch (id) {
    case kPropAuMeta:
      return auMeta_->clone();
    case kPropNumOutputBusses:
    case kPropUnitIsOpen:
      return Integer::newInteger(mm(), 0);
    case kPropLatency:
      return quarlo_base::Float::newFloat(mm(), 0);
    case kPropInputChannelMode:
      return Integer::newInteger(mm(), inputChannelMode_);
    case kPropAutoSavePresets:
      return Integer::newInteger(mm(), int(autoSavePresets_));
    default:
      return ModuleType::getProperty(id, index, arg);
  }
}

void GenericAuModule::setProperty(unsigned id, int index, Object* value, Object* arg) {
  const auto* number = dynamic_cast<Integer*>(value);
  if (id != kPropInputChannelMode && id != kPropAutoSavePresets) return ModuleType::setProperty(id, index, value, arg);
  if (!number) return;
  if (id == kPropInputChannelMode) inputChannelMode_ = number->getIntValue();
  if (id == kPropAutoSavePresets) autoSavePresets_ = uint32_t(number->getIntValue());
}

void GenericAuModule::olh_addAllPropertiesForUi(Domain* domain, entityId ui, ArrayList* messages) {
  const std::pair<unsigned, int> numbers[] = {
      {kPropNumOutputBusses, 0}, {kPropInputChannelMode, inputChannelMode_}, {kPropModuleError, moduleError_}};
  for (const auto& [id, value] : numbers)
    messages->add(
        olh_makePropertyChangedMsg(domain, ui, id, nullptr, Integer::newInteger(domain->getMemoryManager(), value)));
  ModuleType::olh_addAllPropertiesForUi(domain, ui, messages);
}

void GenericAuModule::preProdSetup(EngineContext* context) {
  ModuleType::preProdSetup(context);
  moduleError_ = kUnitIsMissing;
  error("GenAU: error finding component: %s\n", getRefString()->getCString());
}

void GenericAuModule::willBeMoved() {
  if (isAutoRoutedEffect()) disconnectPortsAsInsertFX(kFirstInputParam, kFirstOutputParam);
}
void GenericAuModule::wasMoved() {
  if (isAutoRoutedEffect()) autoConnectPortsAsInsertFX(kFirstInputParam, kFirstOutputParam, kAudioPort, 0);
}
void GenericAuModule::willBeDeleted() {
  willBeMoved();
  ModuleType::willBeDeleted();
}

void GenericAuModule::updateAutoRoutedFlagOnParamChange(unsigned paramId) {
  if (paramId == kFirstInputParam || paramId == kFirstOutputParam) setIsAutoRouted(false);
}

void GenericAuModule::render(RenderContext* context) {
  for (unsigned i = 0; i < getNumPorts(kAudioPort, kOutputPort); ++i)
    if (getPort(kAudioPort, kOutputPort, i)) getAudioBuffer(context, kOutputPort, i)->zeroBufferData();
  if (!getIntParamByOffset(kAuBypassOF) || !auMeta_->isEffect() || !getPort(kAudioPort, kInputPort, 0) ||
      !getPort(kAudioPort, kOutputPort, 0))
    return;
  const MediaBufferAudio* in = getAudioBuffer(context, kInputPort, 0);
  const MediaBufferAudio* out = getAudioBuffer(context, kOutputPort, 0);
  for (unsigned c = 0; c < std::min(in->getNumChannels(), out->getNumChannels()); ++c)
    std::copy_n(in->channel(c), context->audioFrames, out->channel(c));
}

}  // namespace quarlo_module
