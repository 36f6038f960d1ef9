#pragma once
#include <unordered_map>

#include "model/music/units.h"
#include "model/rack/port/patchbay.h"
#include "model/runtime/base/array_list.h"
#include "model/runtime/base/entity.h"
#include "model/runtime/base/hash_map.h"
#include "model/runtime/base/namespaces.h"
#include "model/runtime/base/string.h"
#include "model/runtime/base/values.h"
#include "model/runtime/events/document_ids.h"
#include "model/runtime/events/property.h"

namespace quarlo_model {

enum KmoStateId : unsigned { kKmoCreated = 1, kKmoWasRead = 2, kKmoInRenderLoop = 5, kKmoLoadingPreset = 6 };

// What projects, stacks and modules have in common: what the musician calls them and says of them, and what the windows
// keep with them. Each change of a property is announced to its subscribers.
class KaleiModelObject : public Class<KaleiModelObject, Entity> {
 public:
  static constexpr ClassInfo kClass{typeCode("kmo "), "KaleiModelObject", "KaleiModelObject"};
  void fields(Fields&) override;
  void subObjects(Fields&) override;
  void setProperty(unsigned propertyId, int index, Object* value, Object* arg) override;
  Object* getProperty(unsigned propertyId, int index, Object* arg) override;

  String* getName() const { return name; }
  const char* nameText() const { return name ? name->getCString() : ""; }  // for log lines
  Patchbay* getLocalPatchbay() const { return patchbay_; }
  virtual Patchbay* getPatchbay() const { return getLocalPatchbay(); }
  void setPatchbay(Patchbay* patchbay) { patchbay_ = patchbay; }

  virtual void setInRenderLoop(bool in) {
    inRenderLoop_ = in;
    state_ = kKmoInRenderLoop;
  }
  bool isInRenderLoop() const { return inRenderLoop_; }
  KmoStateId getState() const { return state_; }
  void setState(KmoStateId state) { state_ = state; }

  // A value that the windows keep with the object.
  void setUiStateProperty(int key, Object* value);
  HashMap* getUiStateProps() const { return uiStateProps_; }

  // Commands that can be undone, by their number.
  void addUndoableCommand(int64_t refNum, Command* command) { undoableCommands_[refNum] = command; }
  Command* undoableCommandForRefNum(int64_t refNum) const;

  // For olh_ handlers, which build the messages of a whole object on the dispatcher's thread.
  PropertyChangedMessage* olh_makePropertyChangedMsg(Domain* offlineDomain, entityId target, unsigned propertyId,
                                                     Object* arg, Object* value);

  Ref<String> name, comment, category, author, authorUrl;
  Ref<Color> color;
  Ref<ArrayList> tags;
  Ref<HashMap> styleMaps;
  int32_t tag = 0;
  float origBpm = music::kDefaultTempo;  // the tempo that it was made at

 protected:
  void notifyProperty(unsigned propertyId, Object* value, Object* arg = nullptr);
  void copyTextsFrom(const KaleiModelObject*);  // name, comment and colour

 private:
  template <class T>
  void store(Ref<T>& place, unsigned propertyId, Object* value);

  Ref<Patchbay> patchbay_;
  Ref<HashMap> uiStateProps_;
  std::unordered_map<int64_t, Ref<Command>, std::hash<int64_t>, std::equal_to<int64_t>,
                     PoolAllocator<std::pair<const int64_t, Ref<Command>>>>
      undoableCommands_;
  bool inRenderLoop_ = false;
  KmoStateId state_ = kKmoCreated;
};

}  // namespace quarlo_model
