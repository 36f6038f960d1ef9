#pragma once
#include <array>

#include "model/base/random_number.h"
#include "model/engine/render_context.h"
#include "model/module/declare.h"
#include "model/module/module.h"
#include "model/module/param_change_log.h"
#include "model/module/preset.h"

namespace quarlo_model {

// The base of every module type: it holds the parameter values in presets, the ports, the assignments to controllers,
// and tells the rest of the system what changed. A type adds its tables (ModuleType) and what it does with a block.
//
// Which call comes when, on which thread:
//   init, fields (reading), fileWasLoaded             dispatcher   own fields; repair of older files
//   preProdSetup(context)                             dispatcher   every allocation: nodes, delay lines, generators
//   autoConnect                                       engine       only autoConnectPort and its kin
//   initProductionData                                engine       subscriptions to engine events; first values
//   preRender, render, postRender                     engine       no allocation but MIDI clones; a part may have 0
//   frames reinitializeBuffers(context)                      engine, outside render: the sizes of preProdSetup again
//   willBeDeleted, deInitProductionData, postProdTeardown  engine  the reverse
//
// Its .cpp files go by topic: standard_module (life), _params, _presets, ...
class StandardModule : public Class<StandardModule, Module> {
 public:
  static constexpr ClassInfo kClass{typeCode("smod"), "StandardModule", "StandardModule"};
  static constexpr std::array<ParamDecl, 1> kParams = {intParam(109, "Bypass", kPfNotify | kPfEditorSetting, 0, 1, 0)};

  // Life -------------------------------------------------------------------------------------------------------------
  void fields(Fields&) override;
  void subObjects(Fields&) override;
  void wasRead() override;
  void setDomain(Domain*) override;
  void unsetDomain(Domain*) override;
  void initWithMeta(const ModuleMeta*);  // a new module: preset 0 with the initial values
  void copyFrom(Object* source) override;
  virtual void fileWasLoaded();                          // once the whole document has been read
  virtual bool moduleIsStatic() const { return false; }  // one set of values whatever the stack's preset

  const ModuleMeta* getModuleMeta() const { return customModuleMeta_ ? customModuleMeta_.get() : sharedModuleMeta_; }
  String* getRefString() const { return refString_; }
  void setCustomModuleMeta(ModuleMeta* meta);
  virtual ModuleMeta* createCustomModuleMeta(Object* ioConfig, String* refString) { return nullptr; }

  virtual void setEngineContext(EngineContext* context) { engineContext_ = context; }
  EngineContext* getEngineContext() const { return engineContext_; }  // the engine's own; not held
  virtual void preProdSetup(EngineContext*);
  virtual void initProductionData();
  virtual void deInitProductionData() {}
  virtual void postProdTeardown() {}
  virtual void reinitializeBuffers(EngineContext*);
  virtual void willBeDeleted();
  virtual void moduleWillBeDeleted(StandardModule*) {}  // another one of the stack
  virtual void reset();
  virtual float outputLatencyMs() const { return 0; }

  virtual bool isSequencer() const { return false; }
  virtual bool isNoteSequencer() const { return false; }
  virtual bool isKeyboardControllable() const { return false; }

  // Rendering --------------------------------------------------------------------------------------------------------
  virtual void render(RenderContext*) {}
  virtual void locate(double beat) {}
  virtual void allNotesOff() {}
  virtual void setTimelineMute(bool mute) { timelineMute_ = mute; }
  bool getTimelineMute() const { return timelineMute_; }

  // Parameters -------------------------------------------------------------------------------------------------------
  // By offset, from the current preset: the way of the render code. Offsets are constants: offsetOf(Type::kParams, id).
  float getFloatParamByOffset(unsigned offset) const { return currPreset_->getParamByOffset(offset).asFloat(); }
  int getIntParamByOffset(unsigned offset) const { return currPreset_->getParamByOffset(offset).asInt(); }
  float getIndexedFloatParamByOffset(unsigned offset, unsigned index) const {
    return currPreset_->getIndexedParamByOffset(offset, index).asFloat();
  }
  int getIndexedIntParamByOffset(unsigned offset, unsigned index) const {
    return currPreset_->getIndexedParamByOffset(offset, index).asInt();
  }
  // Stores without a word to anybody.
  void rawSetFloatParamByOffset(unsigned offset, float v) { currPreset_->setParamByOffset(offset, v); }
  void rawSetIntParamByOffset(unsigned offset, int v) { currPreset_->setParamByOffset(offset, v); }
  void rawSetIndexedFloatParamByOffset(unsigned offset, unsigned i, float v) {
    currPreset_->setIndexedParamByOffset(offset, i, v);
  }
  void rawSetIndexedIntParamByOffset(unsigned offset, unsigned i, int v) {
    currPreset_->setIndexedParamByOffset(offset, i, v);
  }

  virtual ParamValue getParamById(unsigned id, unsigned index = 0) const {
    return currPreset_->getParamById(id, index);
  }
  float getFloatParamById(unsigned id, unsigned index = 0) const { return getParamById(id, index).asFloat(); }
  int getIntParamById(unsigned id, unsigned index = 0) const { return getParamById(id, index).asInt(); }
  ParamValue getParamByIdForPreset(unsigned id, unsigned index, unsigned presetNum) const;

  // The full setter: hooks, automation, notice to subscribers. Values are stored as they are; types clamp in
  // paramWasSet().
  struct SetOptions {
    bool notify = true;           // run the hooks
    int64_t refNum = 1;           // comes back with the notice, so that its sender knows its own change
    bool fromController = false;  // may be recorded as automation
  };
  virtual void setParamById(unsigned id, unsigned index, ParamValue value, SetOptions);
  void setParamById(unsigned id, unsigned index, ParamValue value) { setParamById(id, index, value, SetOptions()); }
  void setFloatParamById(unsigned id, float value) { setParamById(id, 0, value); }
  void setFloatParamById(unsigned id, unsigned index, float value) { setParamById(id, index, value); }
  void setIntParamById(unsigned id, int value) { setParamById(id, 0, value); }
  void setIntParamById(unsigned id, unsigned index, int value) { setParamById(id, index, value); }
  void setParamByIdForPreset(unsigned id, unsigned index, unsigned presetNum, ParamValue value);
  void setAllIndexedParamsById(unsigned id, ParamValue value);

  void copyParamValueToAllPreset(unsigned id, unsigned index);
  void copyAllParamValuesToAllPresets(bool withRoutings);
  void setDefaultValueForParam(unsigned id, unsigned index);
  virtual void setAllParamsToDefault();

  void randomize();  // as much as "Rnd Mode" says
  virtual void randomize(float amount);
  virtual void randomizeParam(unsigned id, unsigned index, RandomNumber*);
  RandomNumber* getRandomNumberGenerator() const { return randomNumberGenerator_; }

  // Hooks, for parameters that declare kPfWillSet and kPfNotify.
  virtual void paramWillBeSet(unsigned id, int index, ParamValue value) {}
  virtual void paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) {}
  virtual void seqSizeChanged(unsigned oldSize, unsigned newSize) {}

  // Records a change for the notice at the end of the pass; index -1: the whole list.
  virtual void setParamChanged(unsigned id, int index, ParamValue value, int64_t refNum) {
    changedParams_.add(id, index, value, refNum);
  }

  // Presets ----------------------------------------------------------------------------------------------------------
  Preset* currPreset() const { return currPreset_; }
  unsigned currPresetNum() const { return currPresetNum_; }
  unsigned numPresets() const { return unsigned(presets_->size()); }
  Preset* getPreset(unsigned n) const { return presets_->get<Preset>(n); }  // null: there is none

  virtual void setCurrPreset(unsigned n, bool copy = false);  // copy: it first takes the current values
  void rawSetCurrPresetNum(unsigned n) { currPresetNum_ = n; }
  void setMinNumPresets(unsigned n);
  void snapshotPreset(unsigned n);  // appends a copy of the current one
  void dupPreset(unsigned n);       // the same, and makes it current
  void deletePreset(unsigned n);
  void movePreset(unsigned from, unsigned to);
  void erasePreset(unsigned n);  // back to the initial values
  void initPresets();            // all of them
  void initPresetData();         // one preset with initial values
  virtual void presetWillBeSet(unsigned n) {}
  virtual void presetWasSet(unsigned n);  // records what differs from the preset before

 protected:
  void initSelf() override;
  Preset* firstNonNullPreset() const;
  void setIndexedParamChangedOnSetPreset(const ParamMeta*, unsigned prevNum);

  EngineContext* engineContext_ = nullptr;
  ParamChangeLog changedParams_;
  Ref<RandomNumber> randomNumberGenerator_;

  uint32_t moduleSize_ = 1;
  int32_t moduleError_ = 0;
  uint32_t minimized_ = 0;
  uint32_t needsAutoconnect_ = 1;
  uint32_t isAutoRouted_ = 0;
  bool timelineMute_ = false;
  bool presetChanged_ = true;  // until the next notice of changed parameters

 private:
  void setSharedModuleMeta(const ModuleMeta* meta) { sharedModuleMeta_ = meta; }
  template <class F>
  void forEachPreset(F f) const {
    for (const Ref<Object>& preset : *presets_)
      if (preset) f(static_cast<Preset*>(preset.get()));
  }

  const ModuleMeta* sharedModuleMeta_ = nullptr;  // lives as long as the process
  Ref<ModuleMeta> customModuleMeta_;
  Ref<String> refString_;
  Ref<ArrayList> presets_;
  Preset* currPreset_ = nullptr;  // the entry at currPresetNum_
  uint32_t currPresetNum_ = 0, prevPresetNum_ = 0;
  Ref<HashMap> paramDetailMap_;
  Ref<String> pathName_;
  Ref<Object> evolveSettings_[3];
  int32_t autoEvolveAmounts_[3] = {};
  uint32_t autoEvolveEnabled_ = 0;
  Ref<String> generatorAlgName_;
  Ref<HashMap> linkedRemotes_;
};

}  // namespace quarlo_model
