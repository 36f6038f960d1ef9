#pragma once
#include <algorithm>

#include "model/nodes/voices/clip_reader.h"

// Keeping sample start <= loop start <= loop end. Each rule gets the bounds with one of them just moved.
namespace music {

// A linked bound moves along by as much; one that isn't is only pushed.
struct BoundsLinks {
  bool loopStartToSampleStart, loopEndToLoopStart;
};

inline float boundAfter(float follower, float leader, float oldLeader, bool linked) {
  return linked ? std::min(follower + leader - oldLeader, 100.f) : std::max(follower, leader);
}

inline ClipBounds afterLoopEndMoved(ClipBounds bounds) {
  bounds.loopStart = std::min(bounds.loopStart, bounds.loopEnd);
  bounds.sampleStart = std::min(bounds.sampleStart, bounds.loopStart);
  return bounds;
}

inline ClipBounds afterLoopStartMoved(ClipBounds bounds, float oldLoopStart, BoundsLinks links) {
  bounds.sampleStart = std::min(bounds.sampleStart, bounds.loopStart);
  bounds.loopEnd =
      std::max(boundAfter(bounds.loopEnd, bounds.loopStart, oldLoopStart, links.loopEndToLoopStart), bounds.loopStart);
  return bounds;
}

inline ClipBounds afterSampleStartMoved(ClipBounds bounds, float oldSampleStart, BoundsLinks links) {
  const float oldLoopStart = bounds.loopStart;
  bounds.loopStart = std::max(
      boundAfter(oldLoopStart, bounds.sampleStart, oldSampleStart, links.loopStartToSampleStart), bounds.sampleStart);
  return afterLoopStartMoved(bounds, oldLoopStart, links);
}

}  // namespace music
