#pragma once
#include "model/media/engine_domain.h"
#include "model/media/osc/ip_port_addr.h"
#include "model/rack/document/session.h"
#include "model/rack/module/remote_surface.h"
#include "model/remote/controller_spec.h"
#include "model/runtime/events/remote_events.h"

namespace quarlo_event {
class OscEvent;
}

namespace quarlo_model {

// The model's half of a running controller, one in each engine: it knows which project, stack and module the device is
// on, acts on them for it, and tells its dispatch what to show there.
//
// It belongs to the thread that renders. Where a family draws by an OfflineCommand, on the dispatcher's thread, its
// output goes straight to the dispatch, which lives there.
class RemoteManager : public Class<RemoteManager, RemoteSurface> {
 public:
  static constexpr ClassInfo kClass{typeCode("rmgr"), "RemoteManager", "RemoteManager"};
  void fields(Fields& f) override;
  virtual void init(ControllerSpec*, bool multipleManagers);
  virtual void shutdown();

  bool getEnabled() const { return enabled_; }  // as the device is there or not
  void setEnabled(bool enabled) { enabled_ = enabled; }
  bool isPlugin() const { return multipleManagers_; }
  ControllerSpec* getControllerSpec() const { return spec_; }
  String* getName() const override { return spec_->name; }
  unsigned getEngineIndex() const { return engineIndex_; }  // among the managers of its dispatch
  entityId getRemoteDispatchEid() const { return dispatch_; }
  unsigned getPageSize() const override { return pageSize_; }
  void setPageSize(unsigned knobs) { pageSize_ = knobs; }
  unsigned getPageType() const override { return pageType_; }
  void setPageType(unsigned type) { pageType_ = type; }

  void handleEvent(Event*) override;
  virtual void render(RenderContext*);  // once a pass: sends what is queued

  // Whether parameters can learn its device's controls; the type is that of the learn command.
  virtual bool teaches(unsigned learnType) const { return false; }
  // MIDI that parameters which learned a controller want it to show.
  virtual bool wantsMidiReflectionEvents() const { return false; }
  virtual void handleMidiReflectionEvent(MidiEvent*) {}

  // Focus ------------------------------------------------------------------------------------------------------------
  virtual void addSession(Session*);
  virtual void removeSession(Session*);
  virtual void addGroup(Group*);  // of an engine without projects
  virtual void removeGroup(Group*);
  virtual void resetNavigation();
  virtual void resetController() {}
  Session* getSession() const { return session_; }
  Group* getCurrGroup() const { return currGroup_; }
  int getCurrGroupIndex() const { return currGroupIndex_; }
  StandardModule* getCurrModule() const { return currModule_; }
  virtual void setCurrGroup(Group*, int index);
  virtual void setCurrModule(StandardModule*);

  // Output -----------------------------------------------------------------------------------------------------------
  void queueMidiOutput(MidiEvent*);
  void queueEvent(Message*);
  void queueOscOutput(quarlo_event::OscEvent*);  // dropped until somebody has navigated
  void sendMidiIfNeeded();
  void sendEventsIfNeeded();
  bool needToThrottle() const;                 // the device was sent something less than 50 ms ago
  void sendMessageToRemoteDispatch(Message*);  // at once, behind what is queued
  void notifyDispatch(unsigned eventType, Object* arg = nullptr, Object* value = nullptr);
  void notifyDispatchCurrGroupIndex(int index);
  void notifyDispatchCurrManager() { notifyDispatch(kRmUiSetCurrManager); }
  virtual void setWantsMidi(unsigned eventType, bool wants);  // the module in focus hears these of the device
  virtual void updateController() {}                          // the device shows everything anew

  // The windows go where the controller is.
  virtual void notifySessionUI() {}
  virtual void notifyGroupUI();
  virtual void notifyModuleUI() {}

  // What controllers do with the project; nothing without one
  // -----------------------------------------------------------
  void toggleTransport();
  void resetTransport();
  bool transportRunning() const;
  void panic();
  void toggleMainRecord();
  void toggleRtaRecording();
  void toggleModuleRtaPlayback();
  void exitCurrPlaylistLoop();
  void undo() { performForGroup(kRmUndo); }
  void redo() { performForGroup(kRmRedo); }
  void setGrooveAmount(float percent);
  static void stepPreset(Group&, int step);  // to one that exists

  void handleMixerMainVolumeKnob(float value, bool relative);
  void handleMixerAltVolumeKnob(float value, bool relative);
  void handleMixerVolumeProperty(float value, bool relative, unsigned propertyId);
  void toggleMixerMainMute();
  void toggleMixerAltMute();
  void toggleMixerMainRecEnable();
  void toggleMixerAltRecEnable();
  void toggleIntProperty(unsigned propertyId);  // of the engine

 protected:
  uint64_t now() const { return passNs_; }  // host time of the last pass
  void outputWasSent() { lastOutputNs_ = passNs_; }
  EngineDomain& engine() const { return *as<EngineDomain>(getDomain()); }

  static constexpr unsigned kStacksInSection = 8;
  // The stack at that place of a mixer or grid, which begins with the project's `first`. A plug-in has but one.
  Group* getGroup(unsigned column, unsigned first = 0) const;

  // News of the stacks and modules. The focus has let go already of what is removed.
  virtual void handleGroupAdded(entityId) {}
  virtual void handleGroupRemoved(entityId) { setCurrGroup(nullptr, 0); }
  virtual void handleGroupMoved(entityId) {}
  virtual void handleModuleAdded(entityId) {}
  virtual void handleModuleRemoved(entityId) {}
  virtual void handleCurrModuleRemoved() {}  // before the news of it, or of its stack
  virtual void handleModuleMoved(entityId) {}
  virtual void handleWrappedMidiEvent(MidiEvent*);

  virtual bool wantsModelNews() const { return true; }  // false: it follows no stack

 private:
  void subscribe(entityId subject, std::span<const unsigned> properties);
  void unsubscribe(entityId subject, std::span<const unsigned> properties);
  void setupSessionSubscriptions(entityId session);
  void shutdownSessionSubscriptions(entityId session);
  void setupGroupSubscriptions(entityId group);
  void shutdownGroupSubscriptions(entityId group);
  bool isElsewhere() const { return quarlo_base::Domain::current() != getDomain(); }
  bool handleModelNews(Event*);
  void letGoOf(entityId);
  void letGoOfAll();
  void deliver(Message*);
  StandardModule* masterClock() const { return session_ ? session_->getMasterClock() : nullptr; }
  void commandClock(unsigned eventType);
  void performForGroup(unsigned eventType);
  void setEngineProperty(unsigned propertyId, Object* value);

  Ref<ControllerSpec> spec_;
  bool enabled_ = true, multipleManagers_ = false;
  unsigned engineIndex_ = 0, pageSize_ = 8, pageType_ = 0;
  Ref<IpPortAddr> navIpAddr_, editIpAddr_;
  entityId dispatch_;  // none: not registered yet

  Session* session_ = nullptr;
  Ref<Group> currGroup_;
  int currGroupIndex_ = 0;
  Ref<StandardModule> currModule_;

  Ref<ArrayList> midiOut_, events_;
  uint64_t passNs_ = 0;
  std::optional<uint64_t> lastOutputNs_;
};

}  // namespace quarlo_model
