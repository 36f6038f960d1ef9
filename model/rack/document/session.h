#pragma once
#include <atomic>
#include <set>
#include <string>

#include "model/music/gain.h"
#include "model/rack/document/data_table.h"
#include "model/rack/document/group.h"
#include "model/runtime/base/heap_held.h"
#include "model/runtime/events/file_message.h"

namespace quarlo_model {

using quarlo_event::AskUnits;
using quarlo_event::FileMessage;

// A project: its stacks in their order, the first of which holds the master clock, and what belongs to all of them.
// Like a stack it lives on the render thread, except for what begins with olh_.
class Session final : public Class<Session, KaleiModelObject> {
 public:
  static constexpr ClassInfo kClass{typeCode("ses "), "Session", "Ses"};
  static Session* newSession(MemoryManager*, String* name);
  void fields(Fields&) override;
  void subObjects(Fields&) override;
  void wasRead() override;
  void removeFromDomain() override;  // with its stacks

  // Stacks ------------------------------------------------------------------------------------------------------------
  unsigned getNumGroups() const { return unsigned(groups_->size()); }
  Group* getGroup(size_t index) const { return groups_->get<Group>(index); }
  int indexForGroup(const Group* group) const { return groups_->indexOf(group); }
  Group* getGroupByGroupId(unsigned groupId) const;
  Group* getGroupWithName(const String* name) const;
  StandardModule* getModuleWithName(const String* name) const;
  unsigned numGroupsOfType(unsigned type) const;
  unsigned indexOfLastGroupOfType(unsigned type) const;  // after the first run of that type
  int getCurrGroupOffset() const { return currGroupOffset_; }
  void setCurrGroupOffset(int offset) { currGroupOffset_ = offset; }

  void addGroup(Group*, int index = -1);  // -1: at the end
  void removeGroup(Group*);
  bool moveGroup(int from, int to);     // false: refused. The first stack stays: it has the clock
  void addNewGroup(ModelEditCommand*);  // to a session that renders
  void deleteGroup(entityId, bool notify);
  void duplicateGroup(entityId);  // by the dispatcher: the copy joins some passes later
  bool shutdownLastGroup();  // false: none is left
  void shutdown();
  void sendEventToAllGroups(Event*, bool activeOnly = false);
  void moduleWillBeDeleted(StandardModule*);
  void updateSoloStatus();
  void updateAllTrackDelays();

  // Transport ---------------------------------------------------------------------------------------------------------
  void findMasterClock();
  StandardModule* getMasterClock() const { return masterClock_; }  // null: there is none
  bool getMasterClockRunning() const;
  double getMasterClockBeat() const;  // at the end of the last pass
  float getMasterClockBPM() const;
  int getMasterClockBeatsPerBar() const;
  void setArrangementEnabled(bool);
  bool getArrangementEnabled() const { return arrangementEnabled_; }

  float masterVolume = music::kUnityFader, altVolume = music::kUnityFader;
  uint32_t mainRecEnable = 0, altRecEnable = 0;

  // The file ----------------------------------------------------------------------------------------------------------
  String* getPathName() const { return pathName_; }
  String* getPrevPathName() const { return prevPathName_; }
  void setPathName(String*);  // the old path becomes the previous one
  bool getCopyAudioOnSave() const { return copyAudioOnSave_; }
  static std::string sessionNameForSessionBundle(std::string_view path);  // "": the path has none
  // Where the first projects, which were folders, keep their file.
  static std::string filePathForSessionBundle(const std::string& path);
  static std::string filePathForSessionBundle(const std::string& folder, const std::string& name);
  bool getChanged() const { return changed_; }
  void setChanged(bool changed) { changed_ = changed; }
  void setChangedWithNotify();
  bool canRecord() const;    // false: there is no place for its takes, and the user has been told
  unsigned getTakeNumber();  // of the next recording
  void primeTakeIncrement() { takeIncrementPrimed_ = true; }  // the clock starts: what is recorded now is a new take
  void setRemoteCtlrMode(int mode);

  // Rendering ---------------------------------------------------------------------------------------------------------
  void setEngineContext(EngineContext* context) { engineContext_ = context; }
  EngineContext* getEngineContext() const { return engineContext_; }
  void setModuleEngineContext(EngineContext*);
  void preProdSetup(EngineContext*);
  bool needsUiInit() const;  // these four as for a module: of any of the project's, or for all
  void preProdUISetup();
  void postPreProdSetup();
  bool moduleMetaUpdated() const;
  void reinitializeBuffers(EngineContext*);
  bool startNextGroup();      // false: all render
  void initProductionData();  // starts all that don't render yet, then what needs all of them
  void preRender(RenderContext*);
  void render(RenderContext*);
  void postRender(RenderContext*);

  // Events and properties ---------------------------------------------------------------------------------------------
  void handleEvent(Event*) override;
  bool handleOfflineEvent(Event*, Domain* offlineDomain) override;
  void setProperty(unsigned propertyId, int index, Object* value, Object* arg) override;
  Object* getProperty(unsigned propertyId, int index, Object* arg) override;
  void setIntProperty(unsigned propertyId, int value) override;  // kGroupSoloState only

  bool olh_setupForRendering(Domain* offlineDomain, ArrayList* messages, entityId ui, EngineContext*, int64_t refNum);
  // The old file stays until the new one is whole. False: the file is as it was, and the project, which still counts as
  // changed, belongs to its old one.
  bool olh_saveSession(Domain* offlineDomain, const std::string& path, bool autoSave, AskUnits = AskUnits::kAll);
  bool olh_autoSaveSession(Domain* offlineDomain, AskUnits = AskUnits::kAll);  // see FileMessage
  bool olh_duplicateGroup(Domain* offlineDomain, entityId);

 protected:
  void initSelf() override;

 private:
  void checkParamChangedTimer(const RenderContext*);
  void notifyLevels(unsigned propertyId, size_t valuesPerGroup, void (Group::*collect)(ParamValueArray*));
  void updateTakeNumber(FileMessage*);
  void leave(Group*);
  void startGroup(OfflineCommand*);
  void handleMoveGroup(ModelEditCommand*);
  void notifyDeleted(entityId group);

  EngineContext* engineContext_ = nullptr;
  Ref<ArrayList> groups_;
  Ref<DataTable> protoList_;
  StandardModule* masterClock_ = nullptr;  // among the first stack's modules
  int32_t currGroupOffset_ = 0;

  Ref<String> pathName_, prevPathName_;
  quarlo_base::HeapHeld<std::set<std::string>> lostSamples_;  // no new one gets their names while the project is open
  uint32_t copyAudioOnSave_ = 0;
  std::atomic<bool> changed_{false};
  uint32_t takeNumber_ = 1;
  bool takeIncrementPrimed_ = false;

  int32_t arrangementEnabled_ = 1;
  int32_t transLoopState_ = 0;
  double transLoopStart_ = 0, transLoopEnd_ = 16;
  int32_t reserved_ = 0;
  uint32_t soloStatus_ = 0;
  float paramTimerMs_ = 0;
};

}  // namespace quarlo_model
