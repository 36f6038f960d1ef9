#pragma once
#include <atomic>

#include "model/modules/hosted/au_preset_message.h"
#include "model/modules/hosted/unit_midi_sender.h"
#include "model/rack/device/audio_unit_meta.h"
#include "model/rack/device/module_io_config.h"
#include "model/rack/module/module_type.h"

namespace quarlo_event {
class FileMessage;
}

namespace quarlo_module {

using namespace quarlo_model;

class UnitOpening;

// Plays an instrument or effect of another maker in a stack. Without its unit it keeps all that the project says about
// it, the unit's state too, and is silent; a bypassed effect lets its input through.
//
// The unit is opened, with its stored state, before the module goes to the engine:
//   preProdSetup, beginOpening     dispatcher
//   isReadyToOpen, preProdUISetup  the helper's thread
//   postPreProdSetup               dispatcher
// The render thread only plays it and sets its parameters. For all else it sends an AuPresetMessage, and goes on.
//
// Its .cpp files go by topic: generic_au_module (life, properties), _params, _presets, _render.
class GenericAuModule : public ModuleType<GenericAuModule> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("aumd"), "GenericAuModule", "AuMod"}, "Audio Unit", "", "GenericAu"};
  enum Param : unsigned {
    kDummy = 309,
    kFactoryOrUser = 190,
    kPresetTag = 189,
    kMidiIn = 191,
    kOldAudioIn = 192,
    kOldAudioOut = 193,
    kAudioIn = 1000,  // as the next: of the first bus; the others follow
    kAudioOut = 1064,
    kFirstUnitParam = 10000,  // plus the unit's own id
  };
  enum : unsigned {
    kPropAudioUnit = 1004,
    kPropAuMeta = 1008,
    kPropFactoryPresets = 1026,
    kPropCurrClassInfo = 1032,
    kPropLoadUserPreset = 1033,  // a path
    kPropPresetName = 1034,
    kPropSelectFactoryPreset = 1035,  // as the next: an AuPresetMeta
    kPropExportUserPreset = 1036,
    kPropNumOutputBusses = 1038,
    kPropUnitIsOpen = 1083,
    kPropLatency = 1105,  // seconds
    kPropInputChannelMode = 1515,
    kPropAutoSavePresets = 1602,
    kPropUnitParamsChanged = 9009,  // as the next: only told
    kPropUnitPresetChanged = 9010,
  };
  enum : unsigned { kShowEditWindow = 1702, kCloseEditWindow = 1708 };  // commands
  enum ModuleError : int { kNoError, kUnitIsMissing };
  enum InputChannelMode : int32_t { kAllChannels, kOnlyFirstChannel, kOnlySecondChannel };
  static constexpr unsigned kMostBuses = kAudioOut - kAudioIn;  // each way

  static constexpr std::array kParams = {
      floatParam(kDummy, "DummyParam", 0, 0, 0, 0), intParam(kBypass, "Bypass", kPfNotify, 0, 1, 0),
      intParam(kFactoryOrUser, "FactoryUser", 0, 0, 1, 0), intParam(kPresetTag, "PresetTag", kPfNotify, 0, 1000, 0),
      portParam(kMidiIn, "MIDI Src Port", 0)};  // then the connections of its buses, then the unit's parameters
  static constexpr PortDecl kPorts[] = {{"MIDI In", kMidiPort, kInputPort, 0, kMidiIn}};  // then the buses

  // Each unit has a description of its own under its reference string, each layout of buses one in its module.
  static ModuleMeta* createModuleMeta(std::string_view name, std::string_view refString, const ModuleIoConfig*);
  static GenericAuModule* newModule(MemoryManager*, AudioUnitMeta*);

  void fields(Fields&) override;
  void subObjects(Fields&) override;
  void wasRead() override;
  void copyFrom(Object* source) override;  // with the sound as it is now; never on the render thread
  void handleEvent(Event*) override;
  Object* getProperty(unsigned id, int index, Object* arg) override;
  void setProperty(unsigned id, int index, Object* value, Object* arg) override;
  void olh_addAllPropertiesForUi(Domain*, entityId ui, ArrayList* messages) override;

  AudioUnitMeta* getAuMeta() const { return auMeta_; }
  void setAuMeta(AudioUnitMeta* unit) { auMeta_ = unit; }
  const std::shared_ptr<platform::Unit>& unit() const { return unit_; }  // null: missing, or not opened yet
  virtual bool hasFixedPorts() const { return false; }                   // whatever buses its unit offers
  ModuleMeta* createCustomModuleMeta(Object* ioConfig, String* refString) override;

  void preProdSetup(EngineContext*) override;
  bool needsUiInit() const override { return true; }
  void beginOpening(platform::HostedUnits&);
  bool isReadyToOpen();
  void preProdUISetup() override;
  void postPreProdSetup() override;
  void initProductionData() override;
  void postProdTeardown() override;

  std::optional<InsertPorts> insertPorts() const override;
  void autoConnect() override;
  void addedToEngine(bool autoConnected) override;
  void willBeDeleted() override;
  void updateAutoRoutedFlagOnParamChange(unsigned paramId) override;

  // The unit's parameters have their values in the unit, the same for all presets.
  ParamValue getParamById(unsigned id, unsigned index = 0) const override;
  ParamValue getParamByIdForPreset(unsigned id, unsigned index, unsigned presetNum) const override;
  using StandardModule::setParamById;
  void setParamById(unsigned id, unsigned index, ParamValue, SetOptions) override;
  void loadParamValuesFromModule(StandardModule* source) override;

  // A state of the unit, under the tag that the module's presets name it by ("PresetTag").
  void setAuPresetMetaForTag(int tag, AuPresetMeta* preset) { auPresets_->put(Integer::newInteger(mm(), tag), preset); }
  AuPresetMeta* getAuPresetMetaForTag(int tag) const { return auPresets_->get<AuPresetMeta>(tag); }
  void setStaticPresets(bool oneForAll) { staticPresets_ = oneForAll; }  // else the state follows the module's presets
  void presetWasSet(unsigned n) override;

  void render(RenderContext*) override;
  void allNotesOff() override;
  unsigned numHeldNotes() const { return midi_.numHeldNotes(); }
  float outputLatencyMs() const override { return float(latency_ * 1000); }

 protected:
  void initSelf() override;

  // For types that stand for one known unit ---------------------------------------------------------------------------
  virtual void describeWhatWasRead();  // the file may name a type that this process hasn't met: registers it
  // The dispatcher's thread: what the unit is given when it is opened, as a preset file holds it. "": nothing.
  virtual std::string stateToOpenWith();
  // A second unit takes the place of the first, which plays until then. `state` is what it opens with: its class info,
  // or null for that of the first. `note` comes back with the outcome.
  void reopenUnit(AuPresetMeta* state, Object* note = nullptr);
  virtual void unitWasReopened(bool succeeded, Object* note) {}  // the render thread; also after a change of rate
  // One part of a pass, while there is a unit that may sound, and its MIDI is delivered. Writes every output.
  virtual void renderUnit(RenderContext*);
  virtual void renderBypassed(RenderContext*);
  void zeroOutputs(RenderContext*);
  void sendMidiEventToAu(const MidiEvent&, unsigned frame);
  void followOwnPreset();  // from renderUnit(): a preset that the unit has chosen itself becomes the module's

  uint32_t autoSavePresets_ = 1;

 private:
  using AuPresetMessage = quarlo_event::AuPresetMessage;
  static const ModuleMeta* describe(const AudioUnitMeta&, std::string_view refString);
  void setupAuParams();

  AuPresetMessage* newRequest(unsigned eventType, AuPresetMeta* = nullptr);
  void sendRequest(AuPresetMessage*);
  void requestPreset(unsigned eventType, AuPresetMeta*);  // and is silent until the answer
  void loadPreset(unsigned eventType, AuPresetMeta*);
  void keepPresentState();
  void handleAnswer(AuPresetMessage&);
  void takeReopenedUnit(AuPresetMessage&);
  void takeOwnPreset(AuPresetMessage&);
  void showEditWindow();

  AuPresetMeta* presetOfUnit() const { return getAuPresetMetaForTag(unitTag_); }
  AuPresetMeta* makePresetOfUnit();
  void setCurrAuPresetMeta(AuPresetMeta*);
  void announcePresetName();
  void followPresetTag();
  std::optional<std::string> presentState() const;
  ArrayList* getAuFactoryPresets();
  void handleFileMessage(quarlo_event::FileMessage&);
  template <class Visit>
  void forEachState(Visit visit) const;

  void attendToUnit(const RenderContext&);
  platform::UnitTerms termsFor(const RenderContext&);
  void deliverMidi(RenderContext*);
  void setLatency(double seconds);
  MediaBufferAudio* busBuffer(RenderContext*, PortMode, unsigned bus) const;  // null: the bus has no port

  Ref<AudioUnitMeta> auMeta_;
  Ref<HashMap> auPresets_;          // AuPresetMeta, by the number that a preset of the module names ("PresetTag")
  Ref<AuPresetMeta> staticPreset_;  // of older files
  uint32_t staticPresets_ = 1;
  int32_t inputChannelMode_ = kAllChannels;

  std::shared_ptr<UnitOpening> opening_;
  std::shared_ptr<platform::Unit> unit_;  // the helper has the last reference, and closes it
  std::atomic<bool> isInUnit_{false};
  UnitMidiSender midi_;
  std::vector<float, PoolAllocator<float>> feedback_;  // an input that is one of the module's own outputs
  double latency_ = 0;
  platform::UnitTerms wantedTerms_;  // of the unit that was last asked for
  unsigned blockFrames_ = 0, equalBlocks_ = 0;
  uint32_t editsReported_ = 0;
  unsigned answersAwaited_ = 0;
  int unitTag_ = 0;  // of the state that the unit has
  bool presetTagAssigned_ = false;
  bool ownPresetAwaited_ = false;
};

}  // namespace quarlo_module
