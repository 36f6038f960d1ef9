#pragma once
#include "model/rack/document/preset_detail.h"
#include "model/runtime/base/array_list.h"

namespace quarlo_model {

// Plays the presets of a stack in their order, each for its play count times its length, with loops over ranges. A loop
// is marked at its last preset; its first is the nearest one before that is marked as a start, else the very first.
class Playlist {
 public:
  struct Step {
    bool entryChanged = false, loopLeft = false;
  };
  Step run(const ArrayList& details, double beats);
  void reset() {  // a wish to leave the loop stays
    const bool exit = exitLoop;
    *this = {};
    exitLoop = exit;
  }
  // After presets came, went or moved, while they still have their old numbers: what plays goes on at its new place.
  void listChanged(const ArrayList& details);

  bool isAtEnd(const ArrayList& details) const { return index_ + 1 >= details.size() && loopRemaining_ <= 0; }
  double getTime() const { return time_; }              // beats played
  double getEntryStart() const { return entryStart_; }  // the time at which the current entry began
  unsigned getIndex() const { return index_; }          // of the current entry: the preset's number
  bool exitLoop = false;                                // the loop that plays shall end when its last entry does

  static int calcTotal(const ArrayList& details);                        // in beats, loops included
  static int findLoopStart(const ArrayList& details, unsigned loopEnd);  // -1: the loop has none

 private:
  enum Move { kMoved, kAtEnd, kNoEntry };
  Move moveToNext(const ArrayList& details, Step&);
  Move goTo(const ArrayList& details, unsigned index);

  double time_ = 0, entryStart_ = 0;
  unsigned index_ = 0;
  int loopRemaining_ = 0;  // how many more times the loop goes back to its start
  int loopEnd_ = -1;       // the entry that ends the loop which plays; -1: none
};

}  // namespace quarlo_model
