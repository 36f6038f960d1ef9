/*
 * Records, overdubs, replaces or multiplies in place on a tape and plays what lies under the head.
 * process() takes each engine frame through playFrame(), which moves a fractional phase and, for
 * every tape frame crossed, calls step() to wear, mix and write, then advance() to move on. The
 * start and stop methods choose the state, and a beat or endIndex_ can end it in mid-pass. Trails
 * of recent changes let stops, turns and jumps make their fades afterwards, and jumped_ has
 * playFrame() smooth the tap.
 */
#include "model/modules/samplers/looper/record_head.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace music {
namespace {

constexpr float kHeadFadeStep = 1.f / RecordHead::kFadeFrames;
constexpr float kSlowestHead = 0.25f, kFastestHead = 4;

// Moves by at most 1/512 a call, so from 0 to 1 takes 512 calls. It lands exactly on the target,
// so wear_ can be compared with 0.
float rampedTowards(float value, float target) {
  return std::clamp(target, value - kHeadFadeStep, value + kHeadFadeStep);
}

// The curve turns back at the square root of two, and would run away behind it.
float tapeSaturated(float x) {
  constexpr float kPeak = 1.41421f;
  x = std::clamp(x, -kPeak, kPeak);
  return x - x * x * x / 6;
}

// So that what is no number becomes the lower bound.
float headSettingIn(float value, float low, float high) { return value > low ? std::min(value, high) : low; }

// Call it before the write. A mono tape hands over its one channel twice, and there must be at
// least one.
void keepOnSidetrack(RecordHead::Tape& tape, unsigned index) {
  tape.sidetrack.keep(index, {tape.main[0][index], tape.main[tape.channels - 1][index]});
}

}  // namespace

void RecordHead::setTape(const Tape& tape, unsigned length) {
  enter(State::Idle);
  // enter() has emptied the other trail. Both hold indexes of the old tape, and a later fade-out
  // would change the new one.
  worn_.count = 0;
  clearedLength_ = 0;
  tape_ = tape;
  tape_.channels = std::min(tape.channels, kMaxChannels);
  length_ = std::min(length, tape.capacity);
  index_ = length_ ? index_ % length_ : 0;
  jumped_ = true;
}

void RecordHead::setMultiplyTape(const Tape& tape) {
  if (state_ == State::Multiply) stop();
  tape_.multiply = tape.multiply;
  tape_.multiplyCapacity = tape.multiplyCapacity;
}

void RecordHead::enter(State state) {
  // This needs the old state, so it comes before the assignment. A layer that is to be faded out
  // must be so already, as its trail is emptied below.
  jumped_ |= takesLoop() || state_ == State::Replace;  // the old content is heard again
  state_ = state;
  fade_ = 0;
  layer_.count = 0;
  layerStart_ = index_;
}

void RecordHead::startRecording() {
  if (state_ == State::Multiply) return stop();  // the button only ends it
  if (state_ == State::StopQueued) {
    state_ = State::Recording;
    endIndex_ = tape_.capacity;
  }
  if (state_ == State::Recording || !length_) return;
  stop();
  settings.beatSync ? enter(State::StartQueued) : beginTake();
}

void RecordHead::beginTake() {
  fadeOutWear();
  enter(State::Recording);
  ++takesBegun_;
  settings.speed = speed_ = 1;
  settings.backwards = backwards_ = false;
  phase_ = 0;
  // Held for the whole take, so a change of settings.loop cannot turn one kind into the other. A
  // sample opens the whole buffer at once; a loop keeps the old length_ until closeTake().
  loopTake_ = settings.loop;
  if (!loopTake_) {
    length_ = tape_.capacity;
    return;
  }
  indexBeforeTake_ = index_;
  index_ = 0;
  endIndex_ = tape_.capacity;
  jumped_ = true;
}

void RecordHead::stopRecording() {
  if (state_ == State::Recording && settings.beatSync)
    state_ = State::StopQueued;
  else if (state_ == State::Recording || state_ == State::StartQueued)
    stop();
}

void RecordHead::startOverdub() {
  if (state_ == State::Overdub || !length_) return;
  if (!takesLoop()) {
    stop();
    return enter(State::Overdub);
  }
  // No fades here: the input runs on across the seam.
  if (!closeTake(index_)) return enter(State::Overdub);
  finishLayer();
  lastLayer_.runsOn = lastLayer_.isTake = true;
  // Set without enter(), which would put fade_ back to 0 and leave a gap in the input.
  state_ = State::Overdub;
}

void RecordHead::startReplace() {
  if (state_ == State::Replace || !length_) return;
  stop();
  enter(State::Replace);
}

bool RecordHead::startMultiply() {
  multiplyEnding_ = false;
  if (state_ == State::Multiply) {  // its end is called off
    endIndex_ = tape_.capacity - kMultiplyMargin;
    return true;
  }
  stop();
  if (!length_ || tape_.capacity <= uint64_t{length_} + kMultiplyMargin) return false;
  const unsigned end = tape_.capacity - kMultiplyMargin;
  // The copy is read only at offsets below both the old length and the room behind it. For a loop
  // of 600000 and an end at 900000, 300000 frames are enough.
  if (tape_.multiplyCapacity < std::min(length_, end - length_)) return false;
  enter(State::Multiply);
  settings.backwards = false;
  followSettings();
  multiplyStart_ = index_;
  endIndex_ = end;
  return true;
}

void RecordHead::stopMultiply(Quantize quantize, double framesPerBeat, unsigned beatsPerBar) {
  if (state_ != State::Multiply) return;
  if (quantize == Quantize::Off) return stop();
  multiplyEnding_ = true;
  const double unit =
      quantize == Quantize::WholeLoop ? length_ : framesPerBeat * (quantize == Quantize::Bar ? beatsPerBar : 1);
  if (!(unit >= 1)) return;
  // The next multiple after the head: at 50000 with beats of 22050 frames, 66150. The half frame
  // keeps the end ahead of the head when a multiple rounds down to its place: at 44100 with
  // 22050.2 it gives 66151, not 44100.
  const double end = std::round((std::floor((index_ + 0.5) / unit) + 1) * unit);
  if (end < endIndex_) endIndex_ = static_cast<unsigned>(end);
}

void RecordHead::stop() {
  if (takesLoop()) return endTake(index_);
  if (state_ == State::Multiply) return endMultiply();
  if (records()) {
    // Worked out before fadeOutLayer() empties the trail. It holds if the head ran straight on, as
    // from 1000 with 500 changes to 1500; after a wrap the layer is given as the whole length.
    const bool inOnePiece = !settings.loop && layerStart_ + layer_.count == index_;
    fadeOutLayer();
    if (!settings.loop) fadeOutWear();
    finishLayer();
    if (inOnePiece) lastLayer_.first = layerStart_, lastLayer_.end = index_;
  }
  enter(State::Idle);
}

void RecordHead::clear() {
  const unsigned layers = finishedLayers_;
  const bool wasTaking = takes();
  stop();
  finishedLayers_ = layers;
  // A second clear keeps the first length, as length_ is the whole tape by then.
  if (!clearedLength_) clearedLength_ = length_;
  length_ = tape_.capacity;
  if (wasTaking) index_ = 0;
}

void RecordHead::unclear() {
  if (!isCleared()) return;
  length_ = std::exchange(clearedLength_, 0);
  index_ %= length_;
  jumped_ = true;
}

void RecordHead::rewind() {
  if (state_ != State::Idle) return;
  followSettings();
  speed_ = headSettingIn(settings.speed, kSlowestHead, kFastestHead);
  fadeOutWear();
  index_ = 0;
  phase_ = 0;
  jumped_ = true;
}

void RecordHead::skip(int64_t frames) {
  if (grows() || !settings.loop || !length_ || !frames) return;
  fadeOutLayer();
  fadeOutWear();
  const double way = phase_ + static_cast<double>(frames) * speed_ * settings.rate, whole = std::floor(way);
  const auto steps = static_cast<unsigned>(std::fmod(std::abs(whole), lap()));
  // Steps back are made as the rest of a lap forwards, so the unsigned index never goes below 0.
  // Running forwards in a lap of 1000, from 900, 250 ahead gives 150 and 250 back gives 650.
  index_ = (index_ + (backwards_ == (whole < 0) ? steps : lap() - steps)) % lap();
  phase_ = way - whole;
  jumped_ = true;
}

// Makes the take the loop. False: it was too short, and all is as before it.
bool RecordHead::closeTake(unsigned length) {
  jumped_ = true;
  if (length < kShortestTake) {
    for (unsigned frame = 0; frame < std::min(index_, kShortestTake); ++frame) {
      keepOnSidetrack(tape_, frame);
      for (unsigned c = 0; c < tape_.channels; ++c) tape_.main[c][frame] = overwritten_[frame][c];
    }
    index_ = indexBeforeTake_;
    return false;
  }
  index_ -= length;  // what a late beat let it record beyond the end is already the next lap
  // If the end is 44100 and the head is at 44130, the newest 30 changes go and the fade ends on
  // frame 44099. The trail holds 64 more than a fade needs, so 512 still remain.
  layer_.count -= std::min<uint64_t>(index_, layer_.count);
  length_ = length;
  settings.rate = 1;
  return true;
}

void RecordHead::finishLayer() {
  lastLayer_ = {0, length_, tape_.sidetrack.mark()};
  ++finishedLayers_;
  clearedLength_ = 0;
}

void RecordHead::endTake(unsigned length) {
  if (closeTake(length)) {
    fadeOutLayer();
    finishLayer();
    lastLayer_.isTake = true;
  }
  enter(State::Idle);
}

void RecordHead::endMultiply() {
  fadeOutLayer();
  if (index_ >= kShortestTake) {
    if (index_ % length_) {  // cut off in the middle of the old loop: all of it has to meet the beginning
      // The last frame becomes frame 0 outright, and the one 256 earlier is half of it. The
      // shortest take of 1024 frames leaves room for all 512.
      for (unsigned back = 0; back < kFadeFrames; ++back) {
        keepOnSidetrack(tape_, index_ - 1 - back);
        for (unsigned c = 0; c < tape_.channels; ++c) {
          float& sample = tape_.main[c][index_ - 1 - back];
          sample = std::lerp(tape_.main[c][0], sample, static_cast<float>(back) * kHeadFadeStep);
        }
      }
      jumped_ = true;
    }
    length_ = index_;
  }
  index_ %= length_;
  finishLayer();
  enter(State::Idle);
}

// Takes back a falling share of the newest changes: all of the last one, half of the one 256
// before it, 1/512 of the oldest. The trail ends up empty, so a second call does nothing.
void RecordHead::Trail::fadeOut(Tape& tape) {
  for (unsigned back = 0; back < std::min<uint64_t>(count, kFadeFrames); ++back) {
    const Change& change = changes[(count - 1 - back) % changes.size()];
    const float share = 1 - static_cast<float>(back) * kHeadFadeStep;
    if (change.amount == Frame{}) continue;
    keepOnSidetrack(tape, change.index);
    for (unsigned c = 0; c < tape.channels; ++c) tape.main[c][change.index] -= change.amount[c] * share;
  }
  count = 0;
}

void RecordHead::fadeOutLayer() {
  layer_.fadeOut(tape_);
  fade_ = 0;
}

// For where the head turns, stands still or jumps away.
void RecordHead::fadeOutWear() {
  worn_.fadeOut(tape_);
  wear_ = 0;
}

void RecordHead::onBeat(double framesPerBeat) {
  if (state_ == State::StartQueued) return beginTake();
  if (state_ != State::StopQueued) return;
  if (!loopTake_) return stop();
  // Beats come on control frames. A loop of the measured length would drift against the clock.
  const double exact = framesPerBeat >= 1 ? std::round(std::round(index_ / framesPerBeat) * framesPerBeat) : index_;
  // With 22050 frames per beat, a beat met at 44130 belongs at 44100, within the jitter, and the
  // take ends there. Met at 44070, it runs on until advance() reaches 44100. Further off, it ends
  // at the head.
  const bool steady = std::abs(exact - index_) <= kBeatJitter && exact <= tape_.capacity;
  endIndex_ = steady ? static_cast<unsigned>(exact) : index_;
  if (endIndex_ <= index_) endTake(endIndex_);
}

void RecordHead::followSettings() {
  const bool backwards = settings.backwards && !takesLoop() && state_ != State::Multiply;
  if (backwards == backwards_) return;
  jumped_ = true;
  fadeOutLayer();  // else the layer would end in a step where the head turns
  fadeOutWear();
  backwards_ = backwards;
}

// What stays of the frame under the head if nothing is recorded.
float RecordHead::kept(unsigned channel) const {
  if (takesLoop()) return 0;
  if (index_ >= length_) {  // a multiply, beyond the old loop, which repeats underneath
    // In a loop of 1000 with a multiply begun at 300, frame 1200 repeats 200 from the tape. Frame
    // 1400 repeats 400 from the copy, since the tape has been recorded over there.
    const unsigned base = index_ % length_;
    return base < multiplyStart_ ? tape_.main[channel][base] : tape_.multiply[channel][base - multiplyStart_];
  }
  const float old = tape_.main[channel][index_];
  return wear_ == 0 ? old : old + (tapeSaturated(feedback_ * old) - old) * wear_;
}

float RecordHead::heard(float kept) const { return state_ == State::Replace ? kept * (1 - fade_) : kept; }

// One frame of the buffer.
void RecordHead::step(const Frame& input) {
  const float feedback = headSettingIn(settings.feedback, 0, 1);
  feedback_ = rampedTowards(feedback_, feedback);
  wear_ = rampedTowards(wear_, feedback < 1 ? 1.f : 0.f);
  level_ = rampedTowards(level_, headSettingIn(settings.inputLevel, 0, HUGE_VALF));

  const bool recording = records();
  const bool savesBase =
      state_ == State::Multiply && index_ < length_ && index_ - multiplyStart_ < tape_.multiplyCapacity;
  if (!recording && wear_ == 0) {  // it only plays
    for (unsigned c = 0; c < tape_.channels; ++c) played_[c] = tape_.main[c][index_];
    // By now the wear has had its soft end, so a later fadeOutWear() must not take it back again.
    worn_.count = 0;
    return;
  }
  keepOnSidetrack(tape_, index_);
  Change change{index_, {}}, wear{index_, {}};
  for (unsigned c = 0; c < tape_.channels; ++c) {
    float& sample = tape_.main[c][index_];
    const float old = kept(c);
    if (takesLoop() && index_ < kShortestTake) overwritten_[index_][c] = sample;
    if (savesBase) tape_.multiply[c][index_ - multiplyStart_] = old;
    // Noted apart from what is recorded, so that a loop can fade out its layer at a stop while the
    // wear runs on.
    wear.amount[c] = old - sample;
    played_[c] = heard(old);
    sample = recording ? played_[c] + input[c] * level_ * fade_ : old;
    change.amount[c] = sample - old;
  }
  if (takesLoop() || index_ >= length_)
    worn_.count = 0;
  else
    worn_.add(wear);
  if (recording) {
    layer_.add(change);
    // Raised only after its use, so the first frame of a layer gets no input at all.
    fade_ = rampedTowards(fade_, 1);
  }
}

void RecordHead::advance() {
  if (takesLoop() || state_ == State::Multiply) {
    if (++index_ >= endIndex_) stop();
  } else if (backwards_) {
    index_ = (index_ ? index_ : lap()) - 1;
  } else if (++index_ >= lap()) {
    index_ = 0;
  }
}

// One frame of the engine: none, one or several of the buffer.
void RecordHead::playFrame(const Pass& pass, unsigned frame) {
  Frame input{};
  // A value that is not finite could stay on the tape lap after lap, so it counts as silence.
  for (unsigned c = 0; c < tape_.channels; ++c)
    if (pass.input[c] && std::isfinite(pass.input[c][frame])) input[c] = pass.input[c][frame];

  const bool moves = length_ && (settings.loop || records());
  bool jumped = false;
  if (moves) {
    speed_ = rampedTowards(speed_, headSettingIn(settings.speed, kSlowestHead, kFastestHead));
    const double framesOfTape = speed_ * (takesLoop() ? 1 : settings.rate);
    for (phase_ += framesOfTape; phase_ >= 1;) {
      phase_ -= 1;
      // When the tape frame was crossed, as a share of this engine frame: 0 takes the new input, 1
      // the last one. At 2 frames of tape and a phase of 2.25, the two steps lie at 0.625 and
      // 0.125.
      const auto ago = static_cast<float>(phase_ / framesOfTape);
      Frame between{};
      for (unsigned c = 0; c < tape_.channels; ++c) between[c] = input[c] + (lastInput_[c] - input[c]) * ago;
      jumped |= std::exchange(jumped_, false);
      step(between);
      advance();
    }
  }
  lastInput_ = input;

  // After a jump the tap goes on from where it was, and the difference fades.
  if (jumped) jumpFramesLeft_ = kFadeFrames;
  for (unsigned c = 0; c < kMaxChannels; ++c) {
    float value = 0;
    if (moves && c < tape_.channels) {
      value = played_[c];
      if (jumped_)
        value = lastTap_[c];  // the next frame belongs to other audio
      else if (phase_ > 0)
        value += (heard(kept(c)) - value) * static_cast<float>(phase_);
    }
    if (jumped) jump_[c] = lastTap_[c] - value;
    // Right after a jump the factor is 1, so the tap repeats lastTap_ exactly; 512 frames later
    // the difference is gone.
    if (jumpFramesLeft_ && !jumped_) value += jump_[c] * static_cast<float>(jumpFramesLeft_) * kHeadFadeStep;
    lastTap_[c] = value;
    if (pass.tap[c]) pass.tap[c][frame] = value;
  }
  if (jumpFramesLeft_) --jumpFramesLeft_;
}

void RecordHead::process(const Pass& pass) {
  if (state_ == State::StopQueued && !pass.clockRuns) stop();  // no beat will come, and a take must be able to end
  followSettings();
  for (unsigned frame = 0; frame < pass.frames; ++frame) {
    // Comes before the frame is recorded, so index_ counts just the frames up to the beat.
    if (pass.beat == frame) onBeat(pass.framesPerBeat);
    playFrame(pass, frame);
  }
}

}  // namespace music
