#pragma once
#include "model/media/groove_mapper.h"
#include "model/rack/document/document_events.h"
#include "model/rack/document/pending_change.h"
#include "model/rack/document/playlist.h"
#include "model/rack/document/preset_assignments.h"
#include "model/rack/document/preset_timing.h"
#include "model/rack/document/timeline.h"
#include "model/rack/document/track_delay.h"
#include "model/rack/module/module_stack.h"

namespace quarlo_event {
class ClockMessage;
class ModelEditCommand;
class OfflineCommand;
class PresetCommand;
class RecordCommand;
class TrackEditCommand;
}  // namespace quarlo_event

namespace quarlo_module {
class GroupIn;
class GroupOut;
}  // namespace quarlo_module

namespace quarlo_model {

using quarlo_event::ClockMessage;
using quarlo_event::Command;
using quarlo_event::ModelEditCommand;
using quarlo_event::OfflineCommand;
using quarlo_event::PresetCommand;
using quarlo_event::RecordCommand;
using quarlo_event::StandardCommand;
using quarlo_event::TrackEditCommand;
using quarlo_module::GroupIn;
using quarlo_module::GroupOut;

class AuParamMeta;
class GroupRemoteInfo;
class RemoteSurface;
class Session;

enum ArrangeMode : int32_t { kLive = 0, kArrangement = 1, kPlaylistMode = 3 };

// A stack: a chain of modules from the stack's input to its output, with presets that change them all at once, live, by
// a timeline or by a playlist. It stands in a session, or alone (in a file, in a plug-in).
//
// It lives on the render thread. What begins with olh_ runs on the dispatcher's thread: it reads what renders, and
// changes only what does not render yet.
class Group final : public Class<Group, ModuleStack> {
 public:
  static constexpr ClassInfo kClass{typeCode("grp "), "Group", "Grp"};
  static Group* newGroup(MemoryManager*, String* name);
  void fields(Fields&) override;
  void subObjects(Fields&) override;
  void wasRead() override;
  Object* clone() override;
  void copyFrom(Object* source) override;  // settings and presets, into modules of the same types
  void removeFromDomain() override;        // with its modules

  Session* getSession() const { return session_; }
  void setSession(Session* session) { session_ = session; }
  bool getChanged() const { return changed_; }
  void setChanged(bool changed) { changed_ = changed; }
  void setSessionChanged() override;
  entityId getSessionEid() const override;
  StandardModule* getMasterClock() const override;
  void primeTakeIncrement() override;
  Patchbay* getPatchbay() const override;  // the session's; its own without one
  unsigned getGroupId() const { return getEntityId().id; }
  unsigned getType() const override { return type_; }
  void setType(unsigned type) { type_ = type; }
  int getIndexInSession() const override;
  unsigned getFreeAuxBus() const override;

  // The modules -------------------------------------------------------------------------------------------------------
  const ArrayList* getModuleList() const override { return modules_; }
  unsigned getNumModules() const { return unsigned(modules_->size()); }
  StandardModule* getModule(size_t index) const { return as<StandardModule>(modules_->get(index)); }
  StandardModule* getModuleByModId(unsigned moduleId) const;
  StandardModule* getModuleWithName(const String* name) const;
  GroupIn* getGroupInModule() const { return groupIn_; }
  GroupOut* getGroupOutModule() const { return groupOut_; }

  void addModule(StandardModule*, int index = -1);  // -1: at the end
  void addNewModule(ModelEditCommand*);             // to a stack that renders; see startModule()
  void deleteModule(entityId, bool notify);
  void deleteAllModules();
  bool moveModule(entityId, int from, int to);  // moved on, it ends up before the one that stood there; false: refused
  void shutdown();                              // all modules leave, without a word to anybody
  void moduleWillBeDeleted(StandardModule*);    // of this or another stack
  void sendEventToAllModules(Event*, bool activeOnly = false);
  void renewEid(unsigned scope, HashMap* oldToNew);
  void remapEids(unsigned domainId, unsigned oldScope, const HashMap* oldToNew);

  // Rendering ---------------------------------------------------------------------------------------------------------
  void render(RenderContext*);
  void setInRenderLoop(bool) override;
  void preProdSetup(EngineContext*);
  bool needsUiInit() const;  // these five as for a module: of any of the stack's, or for all
  void preProdUISetup();
  void postPreProdSetup();
  bool moduleMetaUpdated() const;
  bool awaitsSamples() const;
  void setEngineContext(EngineContext* context) { engineContext_ = context; }
  EngineContext* getEngineContext() const { return engineContext_; }
  void setModuleEngineContext(EngineContext*);
  void reinitializeBuffers(EngineContext*);
  // The whole stack, once olh_setupForRendering() is done: it connects and joins the render loop.
  void startRendering();
  void initProductionData();
  void deInitProductionData();
  void locate(double beat);
  void resetAll();
  void allNotesOff();
  void fallSilent();
  void connectionsWereChanged(unsigned paramId) override;
  const double* getSessionStandardClockData(RenderContext*) const override;
  std::optional<double> getPresetStart() const override;
  bool mayChangePresetBy(double beat) const override;
  double getClockOffset(RenderContext*) const;
  void sequencerLapped(StandardModule*, double beat, RenderContext*) override;
  void setupPresetBoundaryReference();

  float getTotalTrackDelayMs();
  void setSessionBaseDelayMs(float);
  void setUserTrackDelayOffsetMs(float) override;
  void updateAllTrackDelays() override;

  void setGrooveAmount(float percent);
  void setupGrooveMapper();  // a stack without a session does so when it starts
  GrooveMapper* getGrooveMapper() const { return grooveMapper_; }

  float getGroupVolume() const;  // of the output, as the next two; 0 without one
  float getGroupPan() const;
  float getGroupAux(unsigned index) const;

  void addAudioInputMeteringToList(ParamValueArray*);
  void addAudioOutputMeteringToList(ParamValueArray*);
  void addMidiInputMeteringInfoToList(ParamValueArray*);
  void addMidiOutputMeteringInfoToList(ParamValueArray*);
  bool midiOutputMeteringChanged() const;
  void notifyChangedParams();
  void notifyGroupMixChangedParams();
  void notifyGroupMixParamChanged(unsigned paramId) override;
  void updateSoloStatus() override;

  // Presets -----------------------------------------------------------------------------------------------------------
  unsigned getNumPresets() const { return unsigned(presetDetails_->size()); }
  PresetDetail* getPresetDetail(size_t n) const { return presetDetails_->get<PresetDetail>(n); }
  PresetDetail* getPresetDetailForPresetId(int presetId) const;
  int getPresetNumForPresetId(int presetId) const;  // 0 with an error: there is none
  unsigned getCurrPresetNum() const { return currPresetNum_; }
  unsigned getNextPresetNum() const { return nextPresetNum_; }
  String* getCurrPresetName() const;
  int getPresetSyncMode() const { return presetSyncMode_; }
  void setPresetSyncMode(int mode) { presetSyncMode_ = mode; }
  bool getResetOnPresetChange() const { return type_ != kClockStack && resetOnPresetChange_; }

  void setPreset(unsigned n);                              // at once
  void setNextPresetNum(unsigned n);                       // when the sync mode says so
  void queueNextPresetNum(unsigned n);                     // the same, seen by those who listen to the stack's output
  void queueSetPreset(unsigned n, unsigned controlFrame);  // at that frame of the next pass
  void snapshotPreset();
  void dupPreset();
  void dupPresetAndNotify();
  bool deletePreset(unsigned n);  // false: it is the only one, or there is none
  bool deleteCurrPreset() { return deletePreset(currPresetNum_); }
  bool movePreset(int from, int to);  // false, as the next: there is no such place
  bool setPresetDetail(PresetDetail*, int n);
  void handleMidiEvent(MidiEvent*) override;
  void handleKeyEvent(int keyCode);
  void setMidiLearnCmd(Command* command) { midiLearnCmd_ = command; }

  Timeline* getPresetTimeline() const { return presetTimeline_; }
  void setPresetTimeline(Timeline*);
  ArrayList* getAllPresetClips() const;  // of TrackEditedMessage

  int getArrangeMode() const override { return arrangeMode_; }
  void setArrangeMode(int) override;
  void arrangeModeChanged(int) override;
  bool getArrangementEnabled() const;
  void setTimelineMute(bool);
  bool getPlaylistExitLoop() const { return playlist_.exitLoop; }
  void setPlaylistExitLoop(bool);
  void playlistLocate(double beat);

  // Controllers: each has its own place in the stack ------------------------------------------------------------------
  bool getIsRemoteable() const { return isRemoteable_; }
  void setIsRemoteable(bool remoteable) { isRemoteable_ = remoteable; }
  GroupRemoteInfo* getGroupRemoteInfo(RemoteSurface*);  // made at the first call
  void setGroupRemoteInfo(RemoteSurface*, GroupRemoteInfo*);
  void clearGroupRemoteInfo(RemoteSurface* manager) { setGroupRemoteInfo(manager, nullptr); }
  void setRemoteManagerFocused(RemoteSurface*, bool focused);
  StandardModule* currModuleForRemote(RemoteSurface*);
  // These answer the new module, null when the controller stays where it is.
  StandardModule* selectModuleForRemote(RemoteSurface*, float position, bool scaled);  // scaled: 0 to 1
  StandardModule* selectPrevModuleForRemote(RemoteSurface*);
  StandardModule* selectNextModuleForRemote(RemoteSurface*);
  void remoteCtlrNavToStack();                         // the windows show this stack
  void performEventForRemoteCtlr(unsigned eventType);  // undo or redo, by the windows that show it

  // Recording and clips -----------------------------------------------------------------------------------------------
  String* getRecName() const;
  void checkStartOrStopRecording(bool transportRunning);
  MidiClip* swapMidiClip(MidiClip* recorded) override;
  AudioClip* swapAudioClip(AudioClip* recorded);  // answers the clip to record into next
  MidiClip* extractMidiClipForPreset() override;
  void setCurrPresetClipStale();

  // As a plug-in ------------------------------------------------------------------------------------------------------
  void buildAuParamMap();  // from what the modules offer
  unsigned getNumAuParams() const;
  AuParamMeta* getAuParamMeta(unsigned auParamId) const;     // null: there is none
  AuParamMeta* getAuParamMetaByIndex(unsigned index) const;  // 0 is the empty entry
  float getAuParamValue(unsigned auParamId) const;
  void setAuParamValue(unsigned auParamId, float value);
  void saveExtraAuPresetData(platform::PropertyList&);
  void restoreExtraAuPresetData(const platform::PropertyList&);

  // Events and properties ---------------------------------------------------------------------------------------------
  void handleEvent(Event*) override;
  bool handleOfflineEvent(Event*, Domain* offlineDomain) override;
  void setProperty(unsigned propertyId, int index, Object* value, Object* arg) override;
  Object* getProperty(unsigned propertyId, int index, Object* arg) override;
  void setIntProperty(unsigned propertyId, int value) override;  // kGroupCurrPreset and kGroupNextPreset only

  bool olh_setupForRendering(Domain* offlineDomain, ArrayList* messages, entityId ui, EngineContext*, int64_t refNum);
  void olh_buildGroupAddedMsgForUi(Domain* offlineDomain, ArrayList* messages, entityId ui);
  void olh_addAllPropertiesForUi(Domain* offlineDomain, entityId ui, ArrayList* messages);
  void olh_buildAllUiUpdateMessages(Domain* offlineDomain, ArrayList* messages, entityId ui);
  bool olh_exportGroup(Domain* offlineDomain, const std::string& path, String* description);
  void olh_getRtaReport(Domain* offlineDomain, ArrayList* rows);

 protected:
  void initSelf() override;

 private:
  template <class F>
  void forEachModule(F f) const {
    for (size_t i = 0; i < modules_->size(); ++i) f(getModule(i));
  }
  template <class F>
  void forEachActiveModule(F f) const {
    forEachModule([&](StandardModule* module) {
      if (module->isInRenderLoop()) f(module);
    });
  }
  template <class Test>
  bool anyModule(Test test) const {
    for (size_t i = 0; i < modules_->size(); ++i)
      if (test(getModule(i))) return true;
    return false;
  }
  PresetDetail* newFirstPreset();
  Timeline* newPresetTimeline() const;
  void findGroupHeadAndMix();
  void takeOut(StandardModule*);
  void startModule(OfflineCommand*);
  void prepareModule(StandardModule*);

  class PassBeats;
  bool hasMasterClock() const;
  void countBeats(const RenderContext&);
  void changePresetIfDue(RenderContext*);
  void renderAroundChange(RenderContext*);
  void renderBypassed(RenderContext*);
  void followTransport(RenderContext*);
  void runArrangement(const PassBeats&);
  void runPlaylist(const PassBeats&);
  bool advancePlaylist(double beats);  // true: another entry plays
  void renderModules(RenderContext*);
  void handleTimelineAndPresetEvents();
  void applyLocate(unsigned controlFrame);
  void locateTo(ClockMessage*);
  void armRecording(PortType);
  void checkStartOrStopRecording(PortType, bool transportRunning);
  void changePresetAt(unsigned controlFrame);
  void changePresetNow(unsigned n);
  void handleClockEvent(Event*);
  void handleTimelineCommand(StandardCommand*);
  bool isTransportRunning() const;
  StandardModule* moveRemoteTo(RemoteSurface*, int moduleIndex);
  StandardModule* stepRemoteBy(RemoteSurface*, int step);

  PresetDetail* appendCopyOfCurrentPreset();
  void presetListChanged();
  void renumberPresets();
  void subscribeToKey(int keyCode, bool subscribe);
  void playlistCalcTotal();
  void handlePresetCommand(PresetCommand*);
  void handleModelEditCommand(ModelEditCommand*);
  void handleTrackEditCommand(TrackEditCommand*);
  void setRecEnable(unsigned propertyId, bool enable, Object* value);
  Port* recordingPort(PortType) const;
  void startRecording(PortType);
  void stopRecording(PortType);
  void recycleRecordBuffer(RecordCommand*);
  MidiClip* storeClip(PresetDetail*, MidiClip*);

  Session* session_ = nullptr;
  EngineContext* engineContext_ = nullptr;  // the render context itself
  Ref<ArrayList> modules_, presetDetails_;
  GroupIn* groupIn_ = nullptr;  // these three are among the modules
  GroupOut* groupOut_ = nullptr;
  StandardModule* masterSeqModule_ = nullptr;  // the first sequencer: presets have their length from its start on
  uint32_t type_ = kStandardStack;

  uint32_t currPresetNum_ = 0, nextPresetNum_ = 0;  // they differ while a change waits for its beat
  int32_t nextPresetId_ = 1;
  int32_t presetSyncMode_ = kSyncBar;
  int32_t resetOnPresetChange_ = 1;
  PresetTiming timing_;
  PresetNumbering numbering_;
  Ref<Command> midiLearnCmd_;

  PendingChange pending_;
  unsigned timelineFrame_ = 0;  // of the event that the timeline runs

  int32_t arrangeMode_ = kLive;
  Ref<Timeline> presetTimeline_;
  Playlist playlist_;
  int playlistTotal_ = 0;

  TrackDelay delay_;
  Ref<GrooveMapper> grooveMapper_;
  float grooveAmount_ = 0;
  int32_t bypass_ = 0;
  int32_t reservedInt_ = 0;  // written back as it was read
  int32_t audioRecEnable_ = 0, midiRecEnable_ = 0;
  Ref<ArrayList> remoteInfos_;  // by the managers' ids
  Ref<MidiClip> waitingClip_;   // recorded while the model was held still
  int waitingClipPresetId_ = 0;
  Ref<ArrayList> auParamMap_;  // of AuParamMeta, with an empty one at 0
  int32_t auWindowWidth_ = 0, auWindowHeight_ = 0;
  bool renderStarted_ = false;
  bool changed_ = false, isRemoteable_ = true;
};

void connectModule(StandardModule*, bool automatically);  // once it is in the render loop

}  // namespace quarlo_model
