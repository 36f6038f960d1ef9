#pragma once
#include "model/rack/document/timeline_event.h"
#include "model/runtime/base/array_list.h"
#include "model/runtime/base/entity.h"

namespace quarlo_model {

using quarlo_event::PresetTlEvent;

// What a timeline tells its stack. The last two carry an Integer, the preset's id.
enum : unsigned {
  kTimelineNoPreset = 6010,    // no block is open any more
  kTimelineSetPreset = 6011,   // a block with another preset is on top
  kTimelineSamePreset = 6012,  // another block took over, with the same preset
};

// The preset blocks of a stack, by beat. Where blocks overlap, the one that was added last wins.
class Timeline : public Class<Timeline, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("tlne"), "Timeline", "TLine"};
  static Timeline* newTimeline(MemoryManager* mm) { return make(mm); }
  void fields(Fields&) override;
  void wasRead() override;
  Object* clone() override;  // without a target, and at rest

  uint32_t type = 0, id = 0;
  Entity* getTargetEntity() const { return target_; }
  void setTargetEntity(Entity* entity) { target_ = entity; }  // the stack, which gets the commands
  ArrayList* getEvents() const { return events_; }
  TimelineEvent* getTimelineEventById(int id) const;
  double getCurrTime() const { return currTime_; }
  void setCurrTime(double beat) { currTime_ = beat; }  // runs nothing

  // Edits. To chase is to play from the start up to the current time, so that the edit is heard at once; without it
  // the next run tells of it, if another block is on top by then.
  int addPresetBlock(int presetId, double start, double end, bool chase);  // answers the block's id
  int addMidiEvent(MidiEvent*, double beat);
  void removeTimelineEvent(int id, bool chase = true);                   // with the rest of its block
  void moveTimelineEvent(int id, double start, double end, bool chase);  // a negative beat leaves that edge
  void moveTimelineEvent(int id, double delta);
  void clear();

  // For a timeline from a file.
  void compressLayerNumbers();
  void deleteClipsForMissingPresets(const ArrayList* presetDetails);

  // Playback. Commands reach the target at once, inside these calls.
  void runUntil(double beat);  // events at the beat included
  void locate(double beat);
  void chase() { locate(currTime_); }
  void reset();
  // The first event that runUntil(beat) would run: its beat, or a negative number.
  double nextEventTime(double beat) const;
  std::optional<double> getTopSince(int presetId) const;  // when the open block came on top, if it has that preset

 protected:
  void initSelf() override { events_ = ArrayList::newArray(mm(), 32); }

 private:
  TimelineEvent* at(size_t index) const { return as<TimelineEvent>(events_->get(index)); }
  void insert(TimelineEvent*);
  void takeOut(TimelineEvent*);
  void edited(bool chase);
  void rewind();
  void stackEvents(double beat);
  void followTop(double beat);
  const PresetTlEvent* topBlock() const;  // its start; null: none is open
  void executeStackedEvents();
  void sendCommand(unsigned eventType, int presetId);

  static constexpr int kNothingReported = -2, kNoPreset = -1;

  double currTime_ = 0;
  int32_t nextEventId_ = 1, nextLayerNum_ = 1;
  Ref<ArrayList> events_;  // sorted by time; equal times in the order of their insertion
  Entity* target_ = nullptr;

  size_t nextIndex_ = 0;  // of the first event that has not been run
  int topPresetId_ = kNoPreset, begunBlock_ = -1;
  double topSince_ = 0;  // when that preset began
  int currPresetId_ = kNothingReported;
  double reportedSince_ = 0;
  int playingBlock_ = -1;  // the one on top when the target was told last
  bool edited_ = false;    // since the last run
  std::vector<PresetTlEvent*, quarlo_base::PoolAllocator<PresetTlEvent*>> openBlocks_;  // their starts; not held
};

}  // namespace quarlo_model
