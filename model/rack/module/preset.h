#pragma once
#include <map>
#include <vector>

#include "model/rack/document/rta_event_track.h"
#include "model/rack/module/module_meta.h"
#include "model/rack/module/undo_record.h"
#include "model/runtime/base/hash_map.h"
#include "model/runtime/primitive/param_value_array.h"

namespace quarlo_model {

// One module's parameter values for one preset of its stack, by offset, and a saved copy of them to go back to.
// Read from a file it holds only what the file had, by parameter id, until fileWasLoaded() lays the values out for the
// module type as it is today. For a type that this build doesn't know it stays so, and is written back unchanged.
class Preset : public Class<Preset, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("pst "), "Preset", "Preset"};
  static Preset* newPreset(MemoryManager* mm, const ModuleMeta* meta) {  // with the initial values
    Preset* preset = make(mm);
    preset->reInitWithModuleMeta(meta);
    return preset;
  }
  void fields(Fields&) override;
  Object* clone() override;

  void reInitWithModuleMeta(const ModuleMeta*);
  void fileWasLoaded(const ModuleMeta*);
  void setModuleMeta(const ModuleMeta* meta) { moduleMeta_ = meta; }
  const ModuleMeta* getModuleMeta() const { return moduleMeta_; }
  unsigned numPresetParams() const { return unsigned(current_.size()); }

  // By offset: the way of the render thread. Without bounds in the caller's hand: an offset past the end reads integer
  // 0.
  ParamValue getParamByOffset(unsigned offset) const {
    return offset < current_.size() ? current_[offset].value : ParamValue();
  }
  ParamValue getIndexedParamByOffset(unsigned offset, unsigned index) const;  // past the list's end: the initial value
  void setParamByOffset(unsigned offset, ParamValue value) {
    if (offset < current_.size()) current_[offset].value = value;
  }
  void setIndexedParamByOffset(unsigned offset, unsigned index, ParamValue value);
  ParamValueArray* getParamValueArrayByOffset(unsigned offset) const {
    return offset < current_.size() ? current_[offset].items.get() : nullptr;
  }

  // By id. An id that the type doesn't have reads integer 0 and sets nothing, with a warning.
  ParamValue getParamById(unsigned paramId) const;  // of a single value
  ParamValue getParamById(unsigned paramId, unsigned index) const;
  void setParamById(unsigned paramId, ParamValue value) { setParamById(paramId, 0, value); }
  void setParamById(unsigned paramId, unsigned index, ParamValue value);
  void setAllIndexedParamsById(unsigned paramId, ParamValue value);
  ParamValueArray* getParamValueArrayById(unsigned paramId) const;  // null, with an error: not a list
  unsigned getNumItems(unsigned paramId) const;                     // 1 for a single value
  void removeIndexedParamValueForId(unsigned paramId, unsigned index);
  void removeAllParamValuesForId(unsigned paramId);
  void setNumItems(unsigned paramId, unsigned count);  // those that are added read as before

  // Between these two, what is overwritten here by id is kept.
  void beginEdit(UndoRecord& edit) { edit_ = &edit; }
  void endEdit();
  UndoRecord& editFor(int64_t step);  // of the undo step with that number; made, if it is a new one
  UndoRecord* editOf(int64_t step);   // null: it wrote nothing here

  void saveValues() { copyValues(current_, saved_); }
  void revertValues() { copyValues(saved_, current_); }
  void copyValuesFrom(const Preset*);  // with the automation tracks

  // Automation: a track for each parameter item that a controller has moved during a take.
  RtaEventTrack* getRtaTrack(unsigned paramId, unsigned index) const;
  bool hasRtaTrackForParam(unsigned paramId, unsigned index) const { return getRtaTrack(paramId, index); }
  bool hasRtaTracks() const { return rtaTracks_ && rtaTracks_->size(); }
  template <class Visit>
  void forEachRtaTrack(Visit visit) const {  // the tracks must not change meanwhile
    if (!rtaTracks_) return;
    rtaTracks_->forEach([&](Object*, Object* item) {  // a damaged file may hold anything there
      if (auto* track = dynamic_cast<RtaEventTrack*>(item)) visit(track);
    });
  }
  void rtaRecordParamChange(double beat, double startBeat, unsigned recNumber, unsigned paramId, unsigned index,
                            ParamValue);
  void rtaEndRecordings(double beat);
  bool cancelAnyRtaRecordings();  // when the module leaves the preset; true if there was one
  void deleteRtaParamTrack(unsigned paramId, unsigned index);
  void toggleRtaPlaybackForAllTracks();

  // Ids of modules in the values follow modules that were copied: old EntityRef to new EntityRef.
  void remapEids(unsigned domainId, unsigned oldScope, const HashMap* map);

 private:
  struct Slot {
    ParamValue value;
    Ref<ParamValueArray> items;  // of an indexed parameter
  };
  struct Loaded {
    uint32_t paramId = 0;
    Slot current, saved;
  };
  template <class T>
  using List = std::vector<T, PoolAllocator<T>>;

  static void slot(Fields&, Slot&);
  static void copyValue(const Slot& from, Slot& to);
  static void copyValues(const List<Slot>& from, List<Slot>& to);
  unsigned offsetFor(unsigned paramId, const char* who) const;  // ~0: none

  Ref<String> refString_;
  const ModuleMeta* moduleMeta_ = nullptr;
  List<Slot> current_, saved_;
  List<Loaded> loaded_;
  Ref<HashMap> rtaTracks_;  // automation by hashForRtaTrack()
  void keepForEdit(unsigned offset, size_t from, size_t to);
  std::span<const ParamValue> valuesAt(unsigned offset) const;
  UndoRecord* edit_ = nullptr;
  std::map<int64_t, UndoRecord, std::less<int64_t>, PoolAllocator<std::pair<const int64_t, UndoRecord>>> edits_;
};

}  // namespace quarlo_model
