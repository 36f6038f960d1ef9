/*
 * Runs an envelope as a position that climbs from 0 to 1 within each timed stage and is shaped
 * into a value by that stage's curve. Triggers, releases, aborts and the passing of time all
 * change the stage through enter(). next() makes one frame and handles the change of stage;
 * render() uses it for one frame and then fills the rest of the stage in a plain loop.
 */
#include "model/nodes/envelope.h"

#include <algorithm>
#include <utility>

namespace music {

void Envelope::enter(unsigned stage, float increment) {
  stage_ = stage;
  position_ = 0;
  increment_ = increment;
  aborts_ = false;
  // A release falls from wherever the value is: released at 0.3 during the attack, it starts at
  // 0.3.
  if (stage == kRelease) releaseStart_ = value_;
}

// A time of 0 gives an infinite increment: the stage is over with its first step.
float Envelope::incrementOf(unsigned stage) const {
  const bool isTimed = stage == kAttack || stage == kHold || stage == kDecay || stage == kRelease;
  // At 1 ms a frame, 0.2 s gives 1 / 200 = 0.005, about 200 frames.
  return isTimed ? static_cast<float>(msPerFrame_ / (times_[stage] * 1000.0)) : 0;
}

void Envelope::setTime(Stage stage, float seconds) {
  times_[stage] = seconds;
  // The position is kept, so the stage goes on at the new pace. An abort keeps its own.
  if (running_ && stage == stage_ && !aborts_) increment_ = incrementOf(stage);
}

void Envelope::trigger() {
  enter(kAttack, incrementOf(kAttack));
  running_ = true;
}

void Envelope::release() {
  // A release during an abort would replace the quick ending by one of full length.
  if (!aborts_) enter(kRelease, incrementOf(kRelease));
}

void Envelope::abort() {
  enter(kRelease, 0.01f);
  aborts_ = true;
}

// Only the idle stage stops the envelope and notes its end. Other stages leave running_ alone:
// from a standstill, only trigger() starts it.
void Envelope::moveToStage(unsigned stage) {
  enter(stage, incrementOf(stage));
  if (stage != kIdle) return;
  value_ = 0;
  running_ = false;
  ended_ = true;
}

void Envelope::followGate(float gate) {
  const bool isOpen = gate > 0, wasOpen = gate_ > 0;
  if (isOpen && !wasOpen) trigger();
  if (!isOpen && wasOpen) release();
  gate_ = gate;
}

template <Envelope::Stage kStage>
float Envelope::valueAt(float p) const {
  if (kStage == kAttack) return p * p * p;
  if (kStage == kHold) return 1;
  // Falls from 1 to the sustain level: at position 0.5 with a sustain of 0.5 it is 0.75 * 0.5 +
  // 0.5 = 0.875.
  if (kStage == kDecay) return static_cast<float>((1.0 - p * p) * (1 - sustain_) + sustain_);
  if (kStage == kSustain) return sustain_;
  if (kStage == kRelease) return static_cast<float>((1.0 - p * p * p) * releaseStart_);
  return 0;
}

// Calls the function with the present stage as its template argument.
template <class Function>
auto Envelope::withStage(Function function) {
  switch (stage_) {
    case kAttack:
      return function.template operator()<kAttack>();
    case kHold:
      return function.template operator()<kHold>();
    case kDecay:
      return function.template operator()<kDecay>();
    case kSustain:
      return function.template operator()<kSustain>();
    case kRelease:
      return function.template operator()<kRelease>();
    default:
      return function.template operator()<kIdle>();
  }
}

float Envelope::next() {
  if (running_ && stage_ != kSustain) {
    position_ += increment_;
    // The new stage starts at position 0 in this same frame; the excess is dropped.
    if (position_ > 1) moveToStage(stage_ == kRelease ? kIdle : stage_ + 1);
  }
  return value_ = withStage([&]<Stage kStage> { return valueAt<kStage>(position_); });
}

// Answers how many of the frames the stage lasts.
template <Envelope::Stage kStage>
size_t Envelope::renderRestOfStage(float* out, size_t frames) {
  if (!running_ || kStage == kSustain) {
    std::fill_n(out, frames, value_);
    return frames;
  }
  const float increment = increment_;
  float position = position_;
  size_t count = 0;
  // Stops before the step that would pass 1 and leaves that to next(). `out` holds the positions
  // until the curve replaces them.
  for (; count < frames && position + increment <= 1; ++count) out[count] = position += increment;
  position_ = position;
  const Envelope settings = *this;  // which `out` can't be a part of: the compiler may take several frames at once
  for (size_t i = 0; i < count; ++i) out[i] = settings.valueAt<kStage>(out[i]);
  if (count) value_ = out[count - 1];
  return count;
}

void Envelope::render(float* out, size_t frames) {
  for (size_t i = 0; i < frames;) {
    out[i++] = next();
    i += withStage([&]<Stage kStage> { return renderRestOfStage<kStage>(out + i, frames - i); });
  }
}

bool Envelope::takeEnded() { return std::exchange(ended_, false); }

}  // namespace music
