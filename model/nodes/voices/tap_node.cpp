/*
 * Reads a buffer at a fractional position with linear interpolation, and wraps that position in a
 * loop. While the buffer is being recorded into, frames near the record head are blended with the
 * side-track, by a level that carries over from call to call. The variable tap either passes calls
 * straight on or lets a time-pitch unit pull from the tap, and then tracks the heard place
 * separately.
 */
#include "model/nodes/voices/tap_node.h"

#include <algorithm>
#include <cmath>

namespace quarlo_node {

void TapNode::setMediaBufferAudio(MediaBufferAudioNg* buffer) {
  buffer_ = buffer;
  length_ = buffer ? buffer->getNumActiveElements() : 0;
  // Replaces an earlier loop, so setLoop has to follow. The length of at least 1 keeps the wrap
  // from dividing by zero.
  loop_ = {0, std::max(1.0, double(length_))};
}

double TapNode::rolloverVoiceIndex(double position) const {
  // Only the edge ahead wraps; a head that starts outside on the other side plays its way in. For
  // a loop from 100 to 200, 203.5 becomes 103.5 forwards, and 97 becomes 197 backwards.
  if (!loop_.wraps || (increment_ > 0 ? position < loop_.end : position >= loop_.start)) return position;
  const double length = loop_.end - loop_.start;
  const double inLoop = increment_ > 0 ? loop_.start + std::fmod(position - loop_.end, length)
                                       : loop_.end - std::fmod(loop_.start - position, length);
  // Backwards from position 0 the result would be 200, the end itself, which is not played.
  return inLoop < loop_.end ? inLoop : loop_.start;
}

template <class FrameAt>
void TapNode::read(float* left, float* right, unsigned frames, FrameAt frameAt) {
  const double length = length_;
  const unsigned seam = loop_.wraps ? unsigned(loop_.end) : 0, afterSeam = unsigned(loop_.start);
  double position = position_;
  for (unsigned i = 0; i < frames; ++i, position = rolloverVoiceIndex(position + increment_)) {
    // Outside the buffer there is silence, but the position runs on and may come back in.
    if (!(position >= 0 && position < length)) {
      left[i] = right[i] = 0;
      continue;
    }
    const auto at = unsigned(position);
    const auto part = float(position - at);
    // The last frame of the loop leans towards the first: 199.25 mixes frame 199 with a quarter of
    // frame 100. At the buffer's end the last frame is its own neighbour.
    const Frame a = frameAt(at, i), b = frameAt(std::min(at + 1 == seam ? afterSeam : at + 1, length_ - 1), i);
    left[i] = a[0] + (b[0] - a[0]) * part;
    right[i] = a[1] + (b[1] - a[1]) * part;
  }
  position_ = position;
}

void TapNode::render(float* left, float* right, unsigned frames, unsigned passFrames) {
  // A null buffer has length 0 too, so this test guards the access below.
  if (!length_) {
    std::fill_n(left, frames, 0.f);
    std::fill_n(right, frames, 0.f);
  } else if (buffer_->recording) {
    readNearRecordHead(left, right, frames, passFrames);
  } else {
    sidetrackLevel_ = 0;
    const float *first = buffer_->channel(0), *second = buffer_->channel(buffer_->getNumChannels() > 1);
    read(left, right, frames, [=](unsigned at, unsigned) { return Frame{first[at], second[at]}; });
  }
}

// Rises to 1 as the time runs out until the two heads meet, and falls as they part. At the same speed they never do.
float TapNode::sidetrackLevelFor(double distance, unsigned passFrames) const {
  constexpr double kPassesEarly = 4;
  if (increment_ == 1) return sidetrackLevel_;
  double framesApart = distance;
  // Time until the heads meet, less a margin: at speed 1.5, 2000 frames apart and passes of 128,
  // that is 4000 - 768 = 3232.
  if (increment_ >= 0)
    framesApart = distance / std::abs(1 - increment_) - kPassesEarly * passFrames * std::max(increment_, 1.0);
  return float(std::clamp(1 - framesApart / MediaBufferAudioNg::kSidetrackXFadeRange, 0.0, 1.0));
}

void TapNode::readNearRecordHead(float* left, float* right, unsigned frames, unsigned passFrames) {
  const int64_t lap = std::max(buffer_->getNumActiveElements(), 1u), newest = int64_t(buffer_->recIndex) - 1;
  // The remainder may be negative, hence the second one. In a lap of 1000 with the newest frame at
  // 10, frame 990 lies 20 behind.
  const auto behindHead = [=](int64_t frame) { return ((newest - frame) % lap + lap) % lap; };
  const auto written = double(behindHead(int64_t(buffer_->prevRecIndex) - 1));  // in this pass
  const double advance = increment_ * frames;
  const auto from = double(behindHead(int64_t(position_)));
  // The newest frame is fixed for the pass, so reading forwards shortens the distance.
  const double to = from - advance;

  // Where the heads cross, all that lies behind the record head is taken from the side-track.
  const bool crosses = std::min(from, to) < written || std::max(from, to) >= double(lap);
  // With 128 frames written and an advance of 192, frames less than 321 behind come from the
  // side-track.
  const double reach = crosses ? written + std::abs(advance) + 1 : double(lap);
  float level = 1, slope = 0;
  if (crosses) {
    sidetrackLevel_ = 0;
  } else {
    const float target = sidetrackLevelFor(increment_ > 1 ? to - written : to, passFrames);
    level = target > 0.5f && sidetrackLevel_ == 0 ? 1 : sidetrackLevel_;  // it has just been crossed
    // Spread over the whole pass: a part of 32 frames in 128 goes a quarter of the way to the
    // target.
    slope = (target - level) / float(std::max(frames, passFrames));
    sidetrackLevel_ = frames >= passFrames ? target : level + slope * float(frames);
  }

  const music::Sidetrack sidetrack = buffer_->getSidetrack();
  const float *first = buffer_->channel(0), *second = buffer_->channel(buffer_->getNumChannels() > 1);
  read(left, right, frames, [&](unsigned at, unsigned i) {
    const Frame now{first[at], second[at]};
    const float share = level + slope * float(i);
    const int64_t back = share > 0 ? behindHead(at) : lap;
    const Frame* old = double(back) < reach && back < lap ? sidetrack.find(at, uint64_t(back)) : nullptr;
    return old ? Frame{std::lerp(now[0], (*old)[0], share), std::lerp(now[1], (*old)[1], share)} : now;
  });
}

void VarTapNode::setupTimePitch(double sampleRate) { unit_ = std::make_unique<platform::TimePitch>(sampleRate); }

void VarTapNode::setPhaseIncAndSemitoneTune(double increment, double semitones) {
  // Without a unit the increment alone sets the pitch, so the semitones are not needed.
  if (!unit_) return tap_.setPhaseInc(increment);
  const double pitch = std::exp2(semitones / 12);
  const bool turns = (increment < 0) != (tap_.getPhaseInc() < 0);
  // An increment of 2 with 12 semitones leaves the tap at 1, and the unit raises the pitch by 2.
  tap_.setPhaseInc(increment / pitch);  // the direction, and the file's rate
  unit_->setPitch(pitch);
  // What the unit has read ahead runs the old way, so it is dropped and reading resumes from the
  // heard place.
  if (turns) setVoiceIndex(heard_);
}

void VarTapNode::setSpeed(double speed) {
  speed_ = std::clamp(speed, platform::TimePitch::kSlowest, platform::TimePitch::kFastest);
  if (unit_) unit_->setSpeed(speed_);
}

void VarTapNode::setVoiceIndex(double position) {
  tap_.setVoiceIndex(heard_ = position);
  if (unit_) unit_->clear();
}

void VarTapNode::render(float* left, float* right, unsigned frames, unsigned passFrames) {
  if (!unit_) return tap_.render(left, right, frames, passFrames);
  // Kept for pull, which the unit calls without a pass length.
  passFrames_ = passFrames;
  const double before = unit_->framesHeard();
  unit_->render(*this, left, right, frames);
  // The tap's own position is ahead by what the unit holds, so the heard place moves by the frames
  // heard in this call.
  heard_ = tap_.rolloverVoiceIndex(heard_ + (unit_->framesHeard() - before) * tap_.getPhaseInc());
}

}  // namespace quarlo_node
