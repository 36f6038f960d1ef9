/*
 * Plays a timeline of preset blocks up to a beat and tells the target which preset is on top.
 * stackEvents() moves nextIndex_ over the due events and keeps the open blocks, followTop() notes
 * which preset leads and since when, and executeStackedEvents() compares that with the last
 * report. The events must be in ascending order of time, as the walk stops at the first later one.
 * It only moves forward, so a jump back needs locate().
 */
#include <algorithm>

#include "model/rack/document/timeline.h"
#include "model/runtime/base/values.h"
#include "model/runtime/events/standard.h"

namespace quarlo_model {

// Runs the events up to the beat, without a word to anybody. Those of one beat count together.
void Timeline::stackEvents(double beat) {
  for (; nextIndex_ < events_->size() && at(nextIndex_)->getTimestamp() <= beat; ++nextIndex_) {
    auto* event = dynamic_cast<PresetTlEvent*>(at(nextIndex_));
    if (event && event->isStart()) openBlocks_.push_back(event);
    if (event && !event->isStart()) std::erase(openBlocks_, event->getPrevRelatedEvent());
    const double now = at(nextIndex_)->getTimestamp();
    // Only the last event of a beat decides: if one block ends at 16 and another starts at 16, no
    // gap is seen between them.
    if (nextIndex_ + 1 == events_->size() || at(nextIndex_ + 1)->getTimestamp() > now) followTop(now);
  }
}

// A preset begins with its block, and anew with the next one of its own. It also does at the first edge of a block that
// it covers: songs were made with that.
void Timeline::followTop(double beat) {
  const PresetTlEvent* top = topBlock();
  const int preset = top ? top->getPresetId() : kNoPreset, block = top ? top->getId() : -1;
  if (preset == topPresetId_ && block == begunBlock_) return;
  // Say block 1 starts preset 5 at 0: the preset is new, so begunBlock_ becomes -1. At the next
  // event, at 4, block 1 differs from -1, so topSince_ moves to 4 and begunBlock_ to 1. Later
  // events change nothing while that block stays on top.
  begunBlock_ = preset == topPresetId_ ? block : -1;
  topPresetId_ = preset;
  topSince_ = beat;
}

std::optional<double> Timeline::getTopSince(int presetId) const {
  return topBlock() && topBlock()->getPresetId() == presetId ? std::optional(topSince_) : std::nullopt;
}

double Timeline::nextEventTime(double beat) const {
  if (nextIndex_ >= events_->size()) return -1;
  const double next = at(nextIndex_)->getTimestamp();
  return next <= beat ? next : -1;
}

void Timeline::runUntil(double beat) {
  const size_t before = nextIndex_;
  stackEvents(beat);
  currTime_ = beat;
  const auto anotherOnTop = [this] { return (topBlock() ? topBlock()->getId() : -1) != playingBlock_; };
  const bool edited = std::exchange(edited_, false);
  if (nextIndex_ != before || currPresetId_ == kNothingReported || (edited && anotherOnTop())) executeStackedEvents();
}

// What was last reported is kept, so that an edit can still be compared with it.
void Timeline::rewind() {
  nextIndex_ = 0;
  topPresetId_ = kNoPreset;
  begunBlock_ = -1;
  openBlocks_.clear();
}

void Timeline::reset() {
  rewind();
  currTime_ = 0;
  currPresetId_ = kNothingReported;
}

void Timeline::locate(double beat) {
  reset();
  runUntil(beat);
}

void Timeline::edited(bool chase) {
  if (chase) return this->chase();
  const bool atRest = currPresetId_ == kNothingReported;
  rewind();
  if (!atRest) stackEvents(currTime_);
  const PresetTlEvent* top = topBlock();
  if (top && top->getId() == playingBlock_) reportedSince_ = topSince_;  // what plays goes on as it does
  edited_ = true;
}

// The highest layer from 1 on wins, and of equal layers the block that was opened first.
const PresetTlEvent* Timeline::topBlock() const {
  const PresetTlEvent* top = nullptr;
  for (const PresetTlEvent* open : openBlocks_)
    if (open->getLayer() > (top ? top->getLayer() : 0)) top = open;
  return top;
}

void Timeline::executeStackedEvents() {
  const PresetTlEvent* top = topBlock();
  playingBlock_ = top ? top->getId() : -1;
  // Both exchanges come before the early return, so the reported state is up to date even when
  // nothing is sent.
  const bool isSame = std::exchange(currPresetId_, topPresetId_) == topPresetId_;
  const bool beginsAnew = std::exchange(reportedSince_, topSince_) != topSince_;
  if (isSame && (!top || !beginsAnew)) return;
  sendCommand(!top ? kTimelineNoPreset : isSame ? kTimelineSamePreset : kTimelineSetPreset, topPresetId_);
}

void Timeline::sendCommand(unsigned eventType, int presetId) {
  if (!target_) return;
  Object* value = eventType == kTimelineNoPreset ? nullptr : quarlo_base::Integer::newInteger(mm(), presetId);
  const entityId target = target_->getEntityId();
  target_->handleEvent(quarlo_event::StandardCommand::newStandardCmd(mm(), target, target, eventType, nullptr, value));
}

}  // namespace quarlo_model
