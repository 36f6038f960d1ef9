#include <algorithm>

#include "model/rack/document/timeline.h"
#include "model/runtime/base/values.h"
#include "model/runtime/events/standard.h"

namespace quarlo_model {

// Runs the events up to the beat, without a word to anybody.
void Timeline::stackEvents(double beat) {
  for (; nextIndex_ < events_->size() && at(nextIndex_)->getTimestamp() <= beat; ++nextIndex_) {
    auto* event = dynamic_cast<PresetTlEvent*>(at(nextIndex_));
    if (!event) continue;
    const PresetTlEvent* before = topBlock();
    if (event->isStart()) {
      openBlocks_.push_back(event);
    } else {
      std::erase(openBlocks_, event->getPrevRelatedEvent());
    }
    if (topBlock() != before) topSince_ = event->getTimestamp();
  }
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

void Timeline::reset() {
  currTime_ = 0;
  nextIndex_ = 0;
  currPresetId_ = kNothingReported;
  reportedBlock_ = -1;
  openBlocks_.clear();
}

void Timeline::locate(double beat) {
  reset();
  runUntil(beat);
}

void Timeline::edited(bool chase) {
  if (chase) return this->chase();
  const bool atRest = currPresetId_ == kNothingReported;
  nextIndex_ = 0;
  openBlocks_.clear();
  if (!atRest) stackEvents(currTime_);
  edited_ = true;
}

const PresetTlEvent* Timeline::topBlock() const {
  const PresetTlEvent* top = nullptr;
  for (const PresetTlEvent* open : openBlocks_)
    if (open->getLayer() > (top ? top->getLayer() : 0)) top = open;
  return top;
}

void Timeline::executeStackedEvents() {
  const PresetTlEvent* top = topBlock();
  const int presetId = top ? top->getPresetId() : kNoPreset, block = top ? top->getId() : reportedBlock_;
  playingBlock_ = top ? block : -1;
  if (presetId == currPresetId_) {
    if (presetId == kNoPreset || block == reportedBlock_) return;
    reportedBlock_ = block;
    return sendCommand(kTimelineSamePreset, presetId);
  }
  currPresetId_ = presetId;
  reportedBlock_ = presetId == kNoPreset ? block : -1;
  sendCommand(presetId == kNoPreset ? kTimelineNoPreset : kTimelineSetPreset, presetId);
}

void Timeline::sendCommand(unsigned eventType, int presetId) {
  if (!target_) return;
  Object* value = eventType == kTimelineNoPreset ? nullptr : quarlo_base::Integer::newInteger(mm(), presetId);
  const entityId target = target_->getEntityId();
  target_->handleEvent(quarlo_event::StandardCommand::newStandardCmd(mm(), target, target, eventType, nullptr, value));
}

}  // namespace quarlo_model
