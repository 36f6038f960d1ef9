#pragma once
#include <array>
#include <functional>
#include <map>
#include <optional>
#include <unordered_map>
#include <vector>

#include "model/media/render_context.h"
#include "model/nodes/voice_owner.h"
#include "model/rack/module/auto_evolve.h"
#include "model/rack/module/declare.h"
#include "model/rack/module/grid_hooks.h"
#include "model/rack/module/module.h"
#include "model/rack/module/param_change_log.h"
#include "model/rack/module/param_detail.h"
#include "model/rack/module/preset.h"
#include "model/rack/port/port_table.h"
#include "model/runtime/base/random_number.h"
#include "model/runtime/events/module_ids.h"

namespace platform {
struct Property;
using PropertyList = std::map<std::string, Property>;
}  // namespace platform

namespace quarlo_event {
class FileMessage;
class MidiEvent;
class OscEvent;
class ParamChangeCommand;
class PropertyCommand;
}  // namespace quarlo_event

namespace quarlo_model {

class GeneratorAlg;
class KaleiFile;
class MediaBufferAudio;
class ModuleRemoteInfo;
class PageRemote;
class ParamValueTriple;
class RemoteSurface;

// Who changes a parameter. Only what a musician does there and then moves other values along, such as selected steps.
enum class Origin : uint8_t {
  kRule,        // the module: what follows from another change, a take, chance
  kHand,        // a musician, in a panel or on a pad
  kController,  // a musician, with a control that the parameter is assigned to: may be recorded as automation
  kPlayed,      // automation, a modulator, a host
  kRestored,    // undo and redo, stored settings
};
constexpr bool isByHand(Origin origin) { return origin == Origin::kHand || origin == Origin::kController; }

// The base of every module type: it holds the parameter values in presets, the ports, the assignments to controllers,
// and tells the rest of the system what changed. A type adds its tables (ModuleType) and what it does with a block.
//
// Which call comes when, on which thread:
//   init, fields (reading), fileWasLoaded             dispatcher   own fields; repair of older files
//   preProdSetup(context)                             dispatcher   every allocation: nodes, delay lines, generators
//   preProdUISetup                                    windows      only if needsUiInit(): what that thread must open
//   postPreProdSetup                                  dispatcher   after that, before the module goes to its engine
//   autoConnect                                       engine       only autoConnectPort and its kin
//   initProductionData                                engine       subscriptions to engine events; first values
//   preRender, render, postRender                     engine       no allocation but MIDI clones; 0 frames occur
//   reinitializeBuffers(context)                      engine, outside render: the sizes of preProdSetup again
//   willBeDeleted, deInitProductionData, postProdTeardown  engine  the reverse
//
// Its .cpp files go by topic: standard_module (life), _params, _presets, ...
class StandardModule : public Class<StandardModule, Module>, public GridHooks, public quarlo_node::VoiceOwner {
 public:
  static constexpr ClassInfo kClass{typeCode("smod"), "StandardModule", "StandardModule"};
  enum : unsigned { kBypass = 109 };
  static constexpr std::array kParams = {intParam(kBypass, "Bypass", kPfNotify | kPfEditorSetting, 0, 1, 0)};

  // Life -------------------------------------------------------------------------------------------------------------
  void fields(Fields&) override;
  void subObjects(Fields&) override;
  void wasRead() override;
  void setDomain(Domain*) override;
  void unsetDomain(Domain*) override;
  void initWithMeta(const ModuleMeta*);  // a new module: preset 0 with the initial values
  void copyFrom(Object* source) override;
  virtual void fileWasLoaded();                          // once the whole document has been read
  virtual bool moduleIsStatic() const { return false; }  // one preset, number 0, whatever the stack's is

  const ModuleMeta* getModuleMeta() const { return customModuleMeta_ ? customModuleMeta_.get() : sharedModuleMeta_; }
  String* getRefString() const { return refString_; }
  void setCustomModuleMeta(ModuleMeta* meta);
  virtual ModuleMeta* createCustomModuleMeta(Object* ioConfig, String* refString) { return nullptr; }
  virtual ArrayList* getCustomIoConfigList() { return nullptr; }  // of ModuleIoConfig: the layouts that it offers
  bool moduleMetaUpdated() const { return metaUpdated_; }         // the type has changed its own description
  void setModuleMetaUpdated(bool updated) { metaUpdated_ = updated; }
  virtual bool hasSubModules() const { return false; }
  void setCompModMeta(Object* meta) { compModMeta_ = meta; }
  Object* getCompModMeta() const { return compModMeta_; }
  void setOwner(Entity* owner) { owner_ = owner; }  // whom it reports to; not held
  Entity* getOwner() const { return owner_; }

  virtual void setEngineContext(EngineContext* context) { engineContext_ = context; }
  EngineContext* getEngineContext() const { return engineContext_; }  // the engine's own; not held
  virtual void preProdSetup(EngineContext*);
  virtual bool needsUiInit() const { return false; }
  virtual void preProdUISetup() {}
  virtual void postPreProdSetup() {}
  virtual void addedToEngine(bool autoConnected) {}  // right after autoConnect()
  virtual void initProductionData();
  virtual void deInitProductionData() {}
  virtual void postProdTeardown() {}
  virtual void reinitializeBuffers(EngineContext*);
  RenderSizes preparedFor() const { return preparedFor_; }  // when the buffers were made last
  virtual void willBeDeleted();
  virtual void moduleWillBeDeleted(StandardModule*) {}  // another one of the stack
  void willBeMoved();                                   // in the order of rendering
  void wasMoved();                                      // to another place in the stack
  virtual void reset();
  // Its stack was copied or moved: whatever names other modules follows them, by a map of old ids to new ones.
  virtual void remapEids(unsigned domainId, unsigned oldScope, const HashMap* oldToNew);
  virtual float outputLatencyMs() const { return 0; }

  virtual bool isSequencer() const { return false; }
  virtual bool isNoteSequencer() const { return false; }
  virtual bool isKeyboardControllable() const { return false; }
  bool getIsRemoteable() const { return isRemoteable_; }  // controllers that step through a stack stop at it
  void setIsRemoteable(bool is) { isRemoteable_ = is; }

  // Rendering --------------------------------------------------------------------------------------------------------
  virtual void preRender(RenderContext*);  // before each part of a pass: overrides call the base
  virtual void render(RenderContext*) {}
  virtual void postRender(RenderContext*);
  virtual void tweakBuffers(RenderContext*) {}  // the pass is cut short: before its first part
  virtual void locate(double beat) {}
  virtual void allNotesOff() {}
  void leaveNotes() {  // at the other ends of its cables
    ports_.forEach([](Port& port) { port.leaveNotes(); });
  }
  virtual void setTimelineMute(bool mute) { timelineMute_ = mute; }
  bool getTimelineMute() const { return timelineMute_; }

  // Events that a type puts off to a control frame. It makes the lists with its other buffers.
  void allocEventBuffers(const EngineContext*);
  void freeEventBuffers() { eventBuffers_ = nullptr; }
  void scheduleEvent(Event*, unsigned frame);
  void processScheduledEvents(unsigned frame);  // in their order; then they are gone
  virtual void handleScheduledEvent(Event*) {}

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
  void rawSetParamForAllPresets(unsigned id, unsigned index, ParamValue value);

  virtual ParamValue getParamById(unsigned id, unsigned index = 0) const {
    return currPreset_->getParamById(id, index);
  }
  virtual float getFloatParamById(unsigned id, unsigned index = 0) const { return getParamById(id, index).asFloat(); }
  int getIntParamById(unsigned id, unsigned index = 0) const { return getParamById(id, index).asInt(); }
  virtual ParamValue getParamByIdForPreset(unsigned id, unsigned index, unsigned presetNum) const;
  // How many items controllers can reach; 1 for a single value. A type answers for the lists that it keeps outside
  // presets, such as a sampler's zones.
  virtual unsigned numParamItems(unsigned id) const;

  // The full setter: hooks, automation, notice to subscribers. Values are stored as they are; types clamp in
  // paramWasSet().
  struct SetOptions {
    bool notify = true;  // run the hooks
    Origin origin = Origin::kRule;
    int64_t refNum = 0;  // comes back with the notice, so that its sender knows its own change
  };
  virtual void setParamById(unsigned id, unsigned index, ParamValue value, SetOptions);
  void setParamById(unsigned id, unsigned index, ParamValue value) { setParamById(id, index, value, SetOptions()); }
  void setFloatParamById(unsigned id, float value) { setParamById(id, 0, value); }
  void setFloatParamById(unsigned id, unsigned index, float value) { setParamById(id, index, value); }
  void setIntParamById(unsigned id, int value) { setParamById(id, 0, value); }
  void setIntParamById(unsigned id, unsigned index, int value) { setParamById(id, index, value); }
  void setParamByIdForPreset(unsigned id, unsigned index, unsigned presetNum, ParamValue value);
  void setAllIndexedParamsById(unsigned id, ParamValue value);

  virtual void copyParamValueToAllPreset(unsigned id, unsigned index);
  void copyAllParamValuesToAllPresets(bool withRoutings);
  virtual void setDefaultValueForParam(unsigned id, unsigned index);
  virtual void setAllParamsToDefault();

  void randomize();  // as much as "Rnd Mode" says
  virtual void randomize(float amount);
  virtual void randomizeParam(unsigned id, unsigned index, RandomNumber*);
  RandomNumber* getRandomNumberGenerator() const { return randomNumberGenerator_; }

  // Hooks, for parameters that declare kPfWillSet and kPfNotify. Within them, origin() tells who made the change; what
  // they set in turn is a rule's.
  Origin origin() const { return origin_; }
  virtual void paramWillBeSet(unsigned id, int index, ParamValue value) {}
  virtual void paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) {}
  virtual void seqSizeChanged(unsigned oldSize, unsigned newSize) {}
  // A value went into a preset that doesn't play, by a copy or an undo: what the type derives from it follows there.
  virtual void paramWasStored(Preset&, unsigned id) {}

  // Records a change for the notice at the end of the pass; index -1: the whole list.
  virtual void setParamChanged(unsigned id, int index, ParamValue value, int64_t refNum) {
    changedParams_.add(id, index, value, refNum);
    if (remoteInfos_) updateGridsForChange({id, index, value, refNum});
  }

  static constexpr unsigned kAllItems = ~0u;
  virtual void setIndexedParamChanged(unsigned id, unsigned count = kAllItems);  // the first items of a list
  virtual void setAllParamsChanged();
  // Sends what has changed to the windows, remotes and learned controllers; a timer calls it.
  virtual void notifyChangedParams();

  // Commands and properties ------------------------------------------------------------------------------------------
  void handleEvent(Event*) override;  // types that have events of their own treat them and pass on the rest
  Object* getProperty(unsigned propertyId, int index, Object* arg) override;
  void setProperty(unsigned propertyId, int index, Object* value, Object* arg) override;

  void loadModuleSettings(StandardModule* source);  // of the same type
  virtual void loadParamValuesFromModule(StandardModule* source);
  virtual void loadPropertiesFromModule(StandardModule* source);

  // For the dispatcher, while the engine holds its model still.
  bool handleOfflineEvent(Event*, Domain* offlineDomain) override;
  bool olh_exportModule(Domain*, const std::string& path, bool zip);  // a copy with one preset: the current values
  PropertyChangedMessage* olh_getAllParamsChangedMsg(Domain*);
  virtual void olh_gatherOtherChangedParams(Domain*, ParamValueArray*) {}  // with the next two
  static void olh_setParamChanged(ParamValueArray*, unsigned id, int index, ParamValue value, int64_t refNum = 0);
  virtual void olh_setIndexedParamChanged(ParamValueArray*, unsigned id);
  virtual void olh_addAllPropertiesForUi(Domain*, entityId ui, ArrayList* messages);
  void olh_buildAllUiUpdateMessages(Domain*, entityId ui, ArrayList* messages);  // that it is there, then the same

  // Assignments to notes, controllers and OSC addresses --------------------------------------------------------------
  ParamDetail* getParamDetailById(unsigned id, unsigned index, bool create);
  void replaceParamDetailForParam(ParamDetail*);
  void setupParamMidiOscAssign();
  void shutdownAllParamMidiOscAssign();
  void learnMidiAssignForParam(MidiEvent*, unsigned id, unsigned index);
  void learnOscAssignForParam(OscEvent*, unsigned id, unsigned index);
  void unlearnMidiAssignForParam(unsigned id, unsigned index);
  void unlearnOscAssignForParam(unsigned id, unsigned index);
  virtual void handleMidiCcAssign(unsigned id, unsigned index, float value);  // 0 to 1
  virtual void handleOscAssign(unsigned id, unsigned index, float value);
  virtual void handleOscEvent(OscEvent*);
  // The items of a list have moved, and their assignments follow. `newIndex` answers -1 for one that is gone.
  void renumberAssignments(unsigned id, const std::function<int(unsigned index)>& newIndex);

  // For types that listen themselves: the events come to handleEvent().
  void subscribeToEngineEvents(std::initializer_list<unsigned> types);  // in initProductionData
  void subscribeToMidiEvent(unsigned eventType, int channel, int number);
  void unSubscribeFromMidiEvent(unsigned eventType, int channel, int number);
  void subscribeToOscEvent(const String* address);
  void unSubscribeFromOscEvent(const String* address);

  // Evolution --------------------------------------------------------------------------------------------------------
  void setupEvolution();  // for types that evolve: at set-up, with their defaults
  virtual void setupDefaultEvolveSettings() {}
  void addEvolveSetting(int dimension, int transformation, int probability);
  ArrayList* getEvolveSettings(int dimension) const {
    return evolveSettings_[dimension == 0 || dimension == 1 ? dimension : 2];
  }
  virtual void addSupportedEvoTransformations(ParamValueArray*) {}
  virtual void performTransformation(int number, ParamValueArray* args);
  virtual void evolve(int dimension, unsigned count);
  virtual void devolve(int dimension, unsigned count);  // types that can take an evolution back keep what it changed
  virtual void pushEvolveUndoTriple(int dimension, unsigned count, ParamValueTriple*) {}
  virtual ParamValueTriple* popEvolveUndoTriple(int dimension, unsigned count) { return nullptr; }
  void autoEvolveCheckCounters(const RenderContext&);               // once in each render()
  void autoEvolveCheckFlags(const RenderContext&, unsigned frame);  // at each control frame

  // Generators: whole patterns at the press of a button, by the algorithms of the engine's library.
  virtual const char* generatorModuleName() const { return nullptr; }  // the library's list for the type; null: none
  ArrayList* supportedGeneratorAlgs() const;                           // their names
  virtual void generateNow();
  void setGenCellLength(int length);  // for the steps of an algorithm that come after
  int getGenCellLength() const { return genCellLength_; }

  // Samples ----------------------------------------------------------------------------------------------------------
  // A type with samples keeps their paths in fields of its own and passes each through `manage` when asked to. They are
  // absolute, or "./Kick.aiff" in the media folder of the project at getPathName(); so each is found wherever the
  // project is saved, moved or copied to.
  using ManagePath = std::function<String*(String*)>;  // answers the path to keep; null for null
  virtual void manageAudioFilePaths(const ManagePath&) {}
  void keepNamesOfLostSamples(KaleiFile&);  // before any module of the project is saved
  String* getPathName() const { return pathName_; }
  std::string audioFileFor(const String* path) const;  // where it lies now; "": there is none
  // By the dispatcher: kReadAudioFile comes back (see SampleEvent).
  struct AudioFileRequest {
    int buffer = 0;      // which of the module's the audio is for
    int loadAction = 0;  // a LoadAction
    int numFrames = 0;   // at least so long
    bool isUndo = false;
    int multiplyFraction = 0;
    bool forSampler = false;
  };
  void haveAudioFilesRead(ArrayList* paths, const AudioFileRequest&, MediaBufferAudio* current = nullptr);
  virtual bool awaitsSamples() const { return false; }  // that it was saved with

  // Automation -------------------------------------------------------------------------------------------------------
  virtual bool rtaSupported(unsigned paramId) const { return true; }
  void rtaCheckParam(unsigned id, unsigned index, ParamValue value);  // a controller moves it
  void rtaRender(RenderContext*);
  void deleteRtaParamTrack(unsigned id, unsigned index);
  void toggleRtaPlaybackForTrack(unsigned id, unsigned index);
  void toggleRtaPlaybackForAllTracks();

  // Controllers ------------------------------------------------------------------------------------------------------
  // Each remote manager that has come to this module keeps its place here: a page, a section of it, a part. Knobs show
  // the parameters that declare kPfAssignable, page by page. See also GridHooks.
  ModuleRemoteInfo* getModuleRemoteInfo(RemoteSurface*);             // made at the first call
  virtual ModuleRemoteInfo* createModuleRemoteInfo(RemoteSurface*);  // a type sets where a controller begins
  void setModuleRemoteInfo(RemoteSurface*, ModuleRemoteInfo*);
  void clearModuleRemoteInfo(RemoteSurface* manager) { setModuleRemoteInfo(manager, nullptr); }
  virtual void setRemoteManagerFocused(RemoteSurface*, bool focused);
  virtual void setupPageRemotes(const RemoteSurface&, Ref<ArrayList>& knobPages, Ref<ArrayList>& buttonPages);

  // These draw the controller anew when something changed. `scaled`: the value is a position from 0 to 1.
  void selectPageForRemote(RemoteSurface*, float value, bool scaled);
  void selectPrevPageForRemote(RemoteSurface*);
  void selectNextPageForRemote(RemoteSurface*);
  virtual unsigned getNumSectionsForPageRemote(unsigned pageSize, const PageRemote&) const { return 1; }
  void selectSectionForRemote(RemoteSurface*, float value, bool scaled);
  void selectPrevSectionForRemote(RemoteSurface*);
  void selectNextSectionForRemote(RemoteSurface*);
  PageRemote* currKnobPageForRemote(RemoteSurface*);  // null: none
  struct PageAndSection {
    unsigned page, section;
  };
  PageAndSection getPageAndSectionForRemoteManager(RemoteSurface*);
  struct RemotePageInfo {
    String* name = nullptr;  // null: there is no page, or it has none
    bool isSectioned = false;
    int section = -1;
  };
  RemotePageInfo pageInfoForRemoteManager(RemoteSurface*);

  virtual void setKnobParamForRemote(RemoteSurface*, unsigned knob, float value);  // 0 to 1
  virtual void setButtonParamForRemote(RemoteSurface*, unsigned button, int value);
  struct RemoteParamInfo {
    String* name = nullptr;  // null: nothing there
    unsigned paramId = 0, index = 0, type = kFloatParam;
  };
  RemoteParamInfo getParamInfoForRemoteKnob(RemoteSurface*, unsigned knob);
  RemoteParamInfo getParamInfoForRemoteButton(RemoteSurface*, unsigned button);

  void updateRemotesForChangedParams();
  void updateRemotesForPropertyChange(unsigned propertyId, Object* value);
  void updateRemotesForNewStep(unsigned step);  // sequencers, as they go on
  virtual void gr_UpdateRemoteForParamChange(RemoteSurface*, const ParamChange&) {}
  virtual void gr_UpdateRemoteForPropertyChange(RemoteSurface*, unsigned propertyId, Object* value) {}
  virtual void gr_UpdateGridForNewStep(RemoteSurface*, int previous, unsigned step) {}
  virtual void kr_UpdateRemoteForParamChange(RemoteSurface*, const ParamChange&);
  virtual void kr_UpdateRemoteForPropertyChange(RemoteSurface*, unsigned propertyId, Object* value) {}
  virtual void kr_UpdateFkbForNewStep(RemoteSurface*, int previous, unsigned step) {}

  void gr_addSlaveLinkage(const RemoteSurface&, const String* slave);  // another grid goes along
  ArrayList* gr_getLinkedCtlrs(const RemoteSurface&) const;            // their names; null: none

  // Ports ------------------------------------------------------------------------------------------------------------
  // They are made from the type's table in preProdSetup(). Buffers begin at the first frame of the part that is
  // rendered, and hold context->controlFrames values, events or beats, or context->audioFrames samples. A type's own
  // logic asks by name (declared.h); these are for ports that are counted, and for whoever doesn't know the type.
  // Null, with an error in the log, only for a port that the table doesn't have.
  MediaBuffer* getMediaBuffer(RenderContext*, PortType, PortMode, unsigned id) const;
  MediaBufferAudio* getAudioBuffer(RenderContext* context, PortMode mode, unsigned id) const {
    return as<MediaBufferAudio>(getMediaBuffer(context, kAudioPort, mode, id));
  }
  Port* getPort(PortType, PortMode, unsigned id) const;
  Port* getPortByParamId(unsigned paramId) const;
  bool isPortConnected(PortType, PortMode, unsigned id) const;
  unsigned getNumPorts(PortType type, PortMode mode) const { return unsigned(ports_.list(type, mode).size()); }
  bool canUseInputBufferForOutput(unsigned paramId) const;
  void addPort(Port* port) { ports_.set(port); }

  static void addMidiOutputEvent(MidiEvent** slots, unsigned frame, MidiEvent* event) {
    addMidiEvent(slots[frame], event);
  }
  static void copyMidiInToOut(RenderContext*, MidiEvent* const* in, MidiEvent** out);

  // A value on its way from and to controllers, which know 0 to 1.
  virtual void getMinMaxValuesForParam(unsigned id, unsigned index, const ParamMeta*, float* min, float* max) const;
  virtual float getCCValueForParamValue(unsigned id, unsigned index, ParamValue value) const;
  virtual float scale0to1ValueToParam(float value, unsigned id, unsigned index) const;

  // What a plug-in shows to its host: types add their parameters to the list of AuParamMeta.
  virtual void addAuParamsToMap(ArrayList*) {}
  void addKaleidorumParamToAuParamMap(unsigned paramId, unsigned index, ArrayList*);
  void addKaleidorumIndexedParamToAuParamMap(unsigned paramId, unsigned count, ArrayList*);
  // What a type keeps in the plug-in's state beside its fields, under createExtraDataKey().
  virtual void saveExtraAuPresetData(platform::PropertyList&) {}
  virtual void restoreExtraAuPresetData(const platform::PropertyList&) {}

  // Finding partners in the stack. Types connect themselves in autoConnect() with what follows.
  virtual void autoConnect();
  // An insert effect only names its way through. It then puts itself into the chain, and closes that again when it is
  // moved or deleted, unless the musician has wired one of the two ports since.
  struct InsertPorts {
    unsigned inParamId, outParamId;
    PortType type = kAudioPort;
    unsigned subType = 0;
  };
  virtual std::optional<InsertPorts> insertPorts() const { return {}; }
  virtual bool forceAutoconnect() { return false; }
  void setNeedsAutoconnect(bool needs) { needsAutoconnect_ = needs; }
  bool getNeedsAutoconnect() const { return needsAutoconnect_; }
  void setIsAutoRouted(bool is) { isAutoRouted_ = is; }
  bool getIsAutoRouted() const { return isAutoRouted_; }
  virtual void updateAutoRoutedFlagOnParamChange(unsigned paramId);  // before the musician's edit
  // To the nearest port of this kind: an output before this module (mode kOutputPort), or an input after it.
  Port* autoConnectPort(unsigned paramId, PortType, unsigned subType, PortMode);
  void autoConnectPortsAsInsertFX(unsigned inParamId, unsigned outParamId, PortType, unsigned subType);
  void disconnectPortsAsInsertFX(unsigned inParamId, unsigned outParamId, bool forGood);  // false: it only moves
  void autoConnectToPatchbayPort(unsigned paramId, PortType, PortMode, unsigned portId);  // a device or an engine's bus
  virtual Port* searchForPort(PortType, unsigned subType, PortMode) const;
  virtual bool isBlockerForPortSearch(PortType, unsigned subType, PortMode) const { return false; }
  Port* searchForConnectedPort(const Port*, unsigned subType) const;

  // Connections are data: each port has a list of references to the ports at the other ends, in every preset, and each
  // of those has the reverse in its own. Live connections follow the lists of the current preset.
  const ParamValueArray* getPortRefList(unsigned paramId) const { return currPreset_->getParamValueArrayById(paramId); }
  void addPortRefParam(unsigned paramId, PortRef);  // these change all presets
  void removePortRefParam(unsigned paramId, PortRef);
  void clearPortRefList(unsigned paramId);
  void clearPortRefsForAllPresets();
  bool addPortRefParamForPreset(unsigned paramId, PortRef, unsigned presetNum, bool withReverse);
  void removePortRefParamForPreset(unsigned paramId, PortRef, unsigned presetNum, bool withReverse);
  void clearPortRefListForPreset(unsigned paramId, unsigned presetNum);
  void copyPortParamToAllPresets(unsigned paramId);  // from the current one
  void copyAllRoutingsToAllPresets();
  void adjustForPbayPortsRemoval(unsigned paramId);  // one reference stays at most, to the engine's patchbay
  void updateConnections();                          // while it renders
  void updateConnections(unsigned paramId);
  void shutdownConnections();  // the lists stay
  virtual void connectionsWereChanged(unsigned paramId) {}
  virtual void portWillBeConnected(Port* own, Port* other) {}
  virtual void portWasConnected(Port* own, Port* other);  // overrides call the base
  virtual void portWillBeDisconnected(Port* own, Port* other) {}
  virtual void portWasDisconnected(Port* own, Port* other) {}
  void printConnections() const;

  // Presets ----------------------------------------------------------------------------------------------------------
  Preset* currPreset() const { return currPreset_; }
  unsigned currPresetNum() const { return currPresetNum_; }
  unsigned prevPresetNum() const { return prevPresetNum_; }
  unsigned numPresets() const { return unsigned(presets_->size()); }
  Preset* getPreset(unsigned n) const { return presets_->get<Preset>(n); }  // null: there is none

  virtual void setCurrPreset(unsigned n, bool copy = false);  // copy: it first takes the current values
  void rawSetCurrPresetNum(unsigned n);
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
  void deInit() override;
  void initPorts(const EngineContext*);
  const ModuleMeta* getSharedModuleMeta() const { return sharedModuleMeta_; }
  void setSharedModuleMeta(const ModuleMeta* meta) { sharedModuleMeta_ = meta; }  // one with the same offsets
  template <class Visit>
  void forEachPortRefParam(Visit visit) const {
    for (const ParamMeta* meta : getModuleMeta()->paramMetas())
      if (meta->type == kPortRefListParam) visit(meta->paramId);
  }
  Preset* firstNonNullPreset() const;
  virtual void setIndexedParamChangedOnSetPreset(const ParamMeta*, unsigned prevNum);

  // For overrides of the full setter: calls paramWasSet() with the change's origin in place.
  void runSetHook(unsigned id, unsigned index, ParamValue oldValue, ParamValue newValue, Origin);

  // For overrides of the controllers' hooks. `value` runs from 0 to 1; no number, or no such item, sets nothing.
  void setFromRange(unsigned id, unsigned index, float value, float min, float max);
  using ParamDetails = std::vector<ParamDetail*, PoolAllocator<ParamDetail*>>;
  ParamDetails assignmentsFor(const Event*) const;  // a copy: a parameter's hook may change them

  EngineContext* engineContext_ = nullptr;
  RenderSizes preparedFor_{};
  ParamChangeLog changedParams_;
  struct RtaMove {  // of a controller, on its way into a track
    double beat, start;
    unsigned recNumber, id, index;
    ParamValue before, value;
  };
  std::vector<RtaMove, PoolAllocator<RtaMove>> rtaMoves_;
  void rtaRecordMoves();
  Ref<RandomNumber> randomNumberGenerator_;

  uint32_t moduleSize_ = 1;
  int32_t moduleError_ = 0;
  uint32_t minimized_ = 0;
  uint32_t needsAutoconnect_ = 1;
  uint32_t isAutoRouted_ = 0;
  bool timelineMute_ = false;
  bool presetChanged_ = true;  // until the next notice of changed parameters

 private:
  Port* partnerOf(PortRef, unsigned paramId, const char* who) const;
  void initStaticAndDefaultPresets();
  void setPresetsModuleMeta();
  unsigned numPresetItems(const ParamMeta&) const;
  void portRefsChanged(unsigned paramId, unsigned presetNum);
  bool isStillBetween(const InsertPorts&) const;
  bool isNeighbour(const Port&) const;  // of another module of the stack
  bool feedsEffect(const Port& input) const;
  template <class F>
  void forEachPreset(F f) const {
    for (const Ref<Object>& preset : *presets_)
      if (preset) f(as<Preset>(preset.get()));
  }

  // Undo: standard_module_undo.cpp
  template <class Change>
  void changeInStep(int64_t step, Change change) {  // 0: of none
    const Ref<Preset> preset = currPreset_;
    if (step) preset->beginEdit(preset->editFor(step));
    change();
    if (!step) return;
    preset->endEdit();
    keepOnce(*preset, step);
  }
  template <class Order>
  void obeyInStep(int64_t step, Order order) {  // it may reach all presets
    forEachPreset([step](Preset* preset) { preset->beginEdit(preset->editFor(step)); });
    order();
    forEachPreset([](Preset* preset) { preset->endEdit(); });
  }
  void keepOnce(Preset&, int64_t step);
  struct Change {
    const ParamMeta* meta;
    unsigned index;
    ParamValue before, now;
    bool isPlayed;  // or waits in another preset
  };
  using Changes = std::vector<Change, PoolAllocator<Change>>;
  Changes writeBack(Preset&, const UndoRecord&);
  void putBack(Preset&, UndoRecord&);
  bool putBack(int64_t step);  // and the next time forth. False: no step of that number has changed a value here

  void handleParamCommand(ParamChangeCommand*);
  void handlePropertyCommand(PropertyCommand*);
  void handleProxyCommand(Command*);
  void reflectChangedParams();
  template <class Update>
  void forActiveRemotes(Update update) const;
  void updateGridsForChange(const ParamChange&);
  void setKnobOrButton(PageRemote*, unsigned control, float value);
  RemoteParamInfo infoFor(const PageRemote*, unsigned control) const;
  void setRemotePage(RemoteSurface*, unsigned page);
  void setRemoteSection(RemoteSurface*, unsigned section);
  void handleFileMessage(FileMessage&);
  void audioFilesWillBeSaved(FileMessage&);
  Object* getEvolutionProperty(unsigned id, int index);
  bool setEvolutionProperty(unsigned id, int index, Object* value);

  bool storeParamDetail(ParamDetail*);  // false: there is no such item
  template <class Visit>
  void forEachParamDetail(Visit) const;
  void followStackKnobs(unsigned domainId, unsigned oldScope, const HashMap* oldToNew);
  void listenTo(uint32_t eventHash, bool on);
  void assign(uint32_t eventHash, ParamDetail*);
  void unassign(uint32_t eventHash, ParamDetail*);
  void setupParamMidiAssign(ParamDetail*);
  void removeParamMidiAssign(ParamDetail*);
  void setupParamOscAssign(ParamDetail*);
  void removeParamOscAssign(ParamDetail*);
  void notifyParamDetailChanged(ParamDetail*);
  void handleMidiCcEvent(MidiEvent*);
  void handleMidiNoteEvent(MidiEvent*);
  void handleMidiNoteAssign(unsigned id, unsigned index);

  PortTable ports_;
  const ModuleMeta* sharedModuleMeta_ = nullptr;  // lives as long as the process
  Ref<ModuleMeta> customModuleMeta_;
  Ref<String> refString_;
  Ref<Object> compModMeta_;
  Entity* owner_ = nullptr;
  bool metaUpdated_ = false, isRemoteable_ = true;
  Origin origin_ = Origin::kRule;
  Ref<ArrayList> eventBuffers_;               // a list for each control frame
  Ref<Preset> staticPreset_, defaultPreset_;  // initial values, which files have a place for; nothing plays them
  Ref<ArrayList> presets_;
  Preset* currPreset_ = nullptr;  // the entry at currPresetNum_
  uint32_t currPresetNum_ = 0, prevPresetNum_ = 0;
  Ref<HashMap> paramDetailMap_;
  Ref<String> pathName_;                                           // of the project that samples belong to
  std::vector<Ref<String>, PoolAllocator<Ref<String>>> ownPaths_;  // while a file is written
  using Assignments = std::unordered_map<uint32_t, ParamDetails, std::hash<uint32_t>, std::equal_to<uint32_t>,
                                         PoolAllocator<std::pair<const uint32_t, ParamDetails>>>;
  Assignments assignments_;                                 // by event; the details are those of the map
  Ref<ArrayList> evolveSettings_[AutoEvolve::kDimensions];  // of ParamValuePair: transformation, probability in percent
  AutoEvolve autoEvolve_;
  uint32_t autoEvolveEnabled_ = 0;
  const ArrayList* generatorAlgs() const;
  int generatorAlgIndex() const;
  void selectGeneratorAlg(int index);
  Ref<String> generatorAlgName_;
  int genCellLength_ = 3;
  Ref<HashMap> linkedRemotes_;  // names of controllers, by the name of the one that they follow
  Ref<ArrayList> remoteInfos_;  // by the managers' ids
};

}  // namespace quarlo_model
