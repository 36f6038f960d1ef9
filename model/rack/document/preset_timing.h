#pragma once
#include <cstdint>
#include <utility>

namespace quarlo_model {

enum PresetSyncMode : int32_t {
  kSyncAtOnce = 0,
  kSyncBeat = 1,
  kSyncBar = 2,
  kGroupPresetSyncPresetLen = 3,  // when the current preset has played its length
};

// Says when a preset that was chosen may begin. Beats and bars arrive as events of the master clock.
class PresetTiming {
 public:
  void beatBegan(unsigned controlFrame) {
    newBeat_ = true;
    frame_ = controlFrame;
  }
  void barBegan() { newBar_ = true; }
  void songReset() {  // to its start: what waits for a beat begins there
    reset_ = true;
    frame_ = 0;
  }
  unsigned clockFrame() const { return frame_; }  // of the last beat, within its pass

  // Counts a beat of the current preset; true when it ends a round of the preset's length.
  bool countBeat(int lengthInBeats) {
    if (beats_ < 0) return false;
    ++beats_;
    ended_ = lengthInBeats > 0 && beats_ % lengthInBeats == 0;
    return ended_;
  }
  // Whether the next beat is one on which a preset that waits begins.
  bool isDueNext(int syncMode, bool beginsBar, int lengthInBeats) const {
    return syncMode == kSyncBar                    ? beginsBar
           : syncMode == kGroupPresetSyncPresetLen ? beats_ >= 0 && lengthInBeats > 0 && !((beats_ + 1) % lengthInBeats)
                                                   : true;
  }
  // On a beat that has just begun, and is not counted yet.
  bool endsPreset(int lengthInBeats) const {
    return newBeat_ && isDueNext(kGroupPresetSyncPresetLen, false, lengthInBeats);
  }
  bool presetEnded() const { return ended_; }  // on a beat that takeDue has not seen yet
  // Counting starts where the master sequencer begins anew, or at a bar line in a stack without one.
  void roundBegan() {
    if (beats_ < 0) beats_ = 0;
  }
  void restart() {
    beats_ = -1;
    ended_ = false;
  }
  void presetBegan() { beats_ = 0; }  // on a beat

  // Once a pass.
  bool takeDue(int syncMode) {
    const bool news = newBeat_ || newBar_, bar = newBar_, ended = ended_;
    newBeat_ = newBar_ = ended_ = false;
    if (std::exchange(reset_, false)) return true;
    return syncMode == kSyncBeat                   ? news
           : syncMode == kSyncBar                  ? bar
           : syncMode == kGroupPresetSyncPresetLen ? news && ended
                                                   : false;
  }

 private:
  int beats_ = -1;  // since the preset began; -1: not counting yet
  unsigned frame_ = 0;
  bool newBeat_ = false, newBar_ = false, ended_ = false, reset_ = false;
};

}  // namespace quarlo_model
