#include "model/nodes/envelope.h"

#include <utility>

namespace music {

void Envelope::enter(unsigned stage, float increment) {
  stage_ = stage;
  position_ = 0;
  increment_ = increment;
  if (stage == kRelease) releaseStart_ = value_;
}

// A time of 0 gives an infinite increment: the stage is over with its first step.
float Envelope::incrementOf(unsigned stage) const {
  const bool isTimed = stage == kAttack || stage == kHold || stage == kDecay || stage == kRelease;
  return isTimed ? static_cast<float>(msPerFrame_ / (times_[stage] * 1000.0)) : 0;
}

void Envelope::setTime(Stage stage, float seconds) {
  times_[stage] = seconds;
  if (running_ && stage == stage_) increment_ = incrementOf(stage);
}

void Envelope::trigger() {
  enter(kAttack, incrementOf(kAttack));
  running_ = true;
}

void Envelope::release() { enter(kRelease, incrementOf(kRelease)); }

void Envelope::abort() { enter(kRelease, 0.01f); }

void Envelope::moveToStage(unsigned stage) {
  enter(stage, incrementOf(stage));
  if (stage != kIdle) return;
  running_ = false;
  ended_ = true;
}

void Envelope::followGate(float gate) {
  const bool isOpen = gate > 0, wasOpen = gate_ > 0;
  if (isOpen && !wasOpen) trigger();
  if (!isOpen && wasOpen) release();
  gate_ = gate;
}

float Envelope::next() {
  if (running_ && stage_ != kSustain) {
    position_ += increment_;
    if (position_ > 1) moveToStage(stage_ == kRelease ? kIdle : stage_ + 1);
  }
  return value_ = value();
}

float Envelope::value() const {
  const float p = position_;
  switch (stage_) {
    case kAttack:
      return p * p * p;
    case kHold:
      return 1;
    case kDecay:
      return static_cast<float>((1.0 - p * p) * (1 - sustain_) + sustain_);
    case kSustain:
      return sustain_;
    case kRelease:
      return static_cast<float>((1.0 - p * p * p) * releaseStart_);
    default:
      return 0;
  }
}

bool Envelope::takeEnded() { return std::exchange(ended_, false); }

}  // namespace music
