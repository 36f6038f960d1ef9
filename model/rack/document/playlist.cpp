/*
 * Moves a position in beats through a list of presets, one render step at a time. run() crosses
 * the entry ends that a step reaches; moveToNext() decides between the next entry and a loop's
 * start, and goTo() enters the entry and sets up its loop. The list is passed in with each call
 * and not kept, so listChanged() has to be told of edits before the presets are renumbered.
 */
#include "model/rack/document/playlist.h"

#include <algorithm>
#include <cmath>

namespace quarlo_model {

Playlist::Step Playlist::run(const ArrayList& details, double beats) {
  Step step;
  if (isAtEnd(details)) {  // the last one plays on
    time_ += beats;
    return step;
  }
  const auto* entry = details.get<PresetDetail>(index_);
  if (!entry) return step;
  const unsigned before = index_;
  const double target = time_ + beats;
  double end = entryStart_ + entry->playLength();
  // Entries that take no time can follow each other, but not for ever.
  for (size_t idle = 0; end <= target && idle <= details.size();) {
    // goTo() takes the start of the next entry from time_, so it is set to the exact border first.
    // With entries of 4 and 8 beats, a step from 3 to 5 starts the second at 4, and its end is 12.
    time_ = end;
    const Move move = moveToNext(details, step);
    if (move == kNoEntry) details.warn("error in playlistMoveToNextPrest\n");
    if (move != kMoved) break;
    const double length = details.get<PresetDetail>(index_)->playLength();
    idle = length > 0 ? 0 : idle + 1;
    end += length > 0 ? length : 0;
  }
  time_ = target;
  step.entryChanged = index_ != before;
  return step;
}

void Playlist::listChanged(const ArrayList& details) {
  if (time_ <= 0) return;  // it begins with whatever is first
  // -1: it is gone
  const auto placeNow = [&](int number) {
    for (size_t i = 0; i < details.size(); ++i)
      if (details.get<PresetDetail>(i)->presetNum == number) return int(i);
    return -1;
  };
  // The presets still carry their old numbers, so the one numbered index_ is the one that plays.
  // The list must not be empty here.
  const int place = placeNow(int(index_));
  loopEnd_ = placeNow(loopEnd_);
  if (place == int(index_)) return;
  index_ = place < 0 ? std::min(index_, unsigned(details.size()) - 1) : unsigned(place);
  const double length = details.get<PresetDetail>(index_)->playLength();
  // An entry of 4 beats that began at 10 and played on to 23 gets 22 as its start, so it ends at
  // 26. With the old start its end would be overdue at once.
  if (!isAtEnd(details) && length > 0)  // it ends with a round, also when it has played on at the list's end
    entryStart_ += std::floor((time_ - entryStart_) / length) * length;
}

Playlist::Move Playlist::moveToNext(const ArrayList& details, Step& step) {
  const auto* entry = details.get<PresetDetail>(index_);
  if (!entry) return kNoEntry;
  // A count of 3 sets loopRemaining_ to 2 on arrival; two jumps back use that up, and the third
  // end leaves the loop. With -1 it stays at 1 and only exitLoop ends it.
  if (entry->isLoopEnd() && (entry->loopCount > 1 || entry->loopCount == -1)) {
    if (exitLoop || loopRemaining_ <= 0) {
      exitLoop = false;
      step.loopLeft = true;
      loopRemaining_ = 0;
      loopEnd_ = -1;
    } else if (const int start = findLoopStart(details, index_); start >= 0) {
      if (entry->loopCount != -1) --loopRemaining_;
      return goTo(details, unsigned(start));
    } else {
      details.error("Group playlistMoveToNextPreset, bad loop (no loop start found)\n");
    }
  }
  return index_ + 1 < details.size() ? goTo(details, index_ + 1) : kAtEnd;
}

Playlist::Move Playlist::goTo(const ArrayList& details, unsigned index) {
  const auto* entry = details.get<PresetDetail>(index);
  if (!entry) return kNoEntry;
  index_ = index;
  entryStart_ = time_;
  // Coming round to the same loop end must not refill the count, or the loop would never finish.
  if (entry->isLoopEnd() && entry->loopCount != 0 && int(index) != loopEnd_) {
    loopEnd_ = int(index);
    loopRemaining_ = entry->loopCount == -1 ? 1 : entry->loopCount - 1;
  }
  return kMoved;
}

int Playlist::findLoopStart(const ArrayList& details, unsigned loopEnd) {
  // Searches backwards from the entry before the end. Another loop's end met before a start gives
  // -1, but the first entry is accepted whatever its marks.
  for (unsigned i = loopEnd; i-- > 0;) {
    const auto* entry = details.get<PresetDetail>(i);
    if (i == 0 || (entry && entry->isLoopStart())) return int(i);
    if (entry && entry->isLoopEnd()) return -1;
  }
  return -1;
}

int Playlist::calcTotal(const ArrayList& details) {
  const auto length = [&](unsigned i) {
    const auto* entry = details.get<PresetDetail>(i);
    return entry ? entry->playLength() : 0;
  };
  double total = 0;
  for (unsigned n = 0; n < details.size(); ++n) {
    total += length(n);
    const auto* entry = details.get<PresetDetail>(n);
    if (!entry || !entry->isLoopEnd() || entry->loopCount <= 1) continue;
    const int start = findLoopStart(details, n);
    // The first round is already in the total, so only the repeats are added: lengths 4, 8, 4 with
    // the last two looped 3 times give 16 + 2 * 12 = 40. An endless loop counts once.
    for (unsigned i = unsigned(start); start >= 0 && i <= n; ++i) total += (entry->loopCount - 1) * length(i);
  }
  return quarlo_primitive::clampToInt(total);
}

}  // namespace quarlo_model
