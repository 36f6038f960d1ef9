#include "platform/time_pitch.h"

#include <soundtouch/SoundTouch.h>

#include <algorithm>
#include <cmath>
#include <vector>

namespace platform {

namespace {

struct PieceLengths {
  int sequenceMs, seekMs, overlapMs;
};
constexpr PieceLengths kRecordingPieces{0, 15, 8};  // 0: it follows the tempo
constexpr PieceLengths kLivePieces{20, 10, 5};

constexpr double kFramesPulledAtTempoOne = 16;

double limitedRatio(double ratio, double lowest, double highest) {
  return ratio >= lowest ? std::min(ratio, highest) : lowest;
}

// Catmull-Rom, between b and c.
float cubicBetween(float a, float b, float c, float d, float x) {
  return b + 0.5f * x * (c - a + x * (2 * a - 5 * b + 4 * c - d + x * (3 * (b - c) + d - a)));
}

}  // namespace

TimePitch::TimePitch(double sampleRate, Use use)
    : stretcher_(std::make_unique<soundtouch::SoundTouch>()), sampleRate_(sampleRate), use_(use) {
  constexpr double kLowestRate = 8000, kHighestRate = 192000;  // SoundTouch throws above
  const PieceLengths pieces = use == Use::Live ? kLivePieces : kRecordingPieces;
  sampleRate_ = limitedRatio(sampleRate, kLowestRate, kHighestRate);
  stretcher_->setChannels(2);
  stretcher_->setSampleRate(unsigned(sampleRate_));
  stretcher_->setSetting(SETTING_USE_AA_FILTER, 0);  // its own resampler only passes the frames on
  stretcher_->setSetting(SETTING_SEQUENCE_MS, pieces.sequenceMs);
  stretcher_->setSetting(SETTING_SEEKWINDOW_MS, pieces.seekMs);
  stretcher_->setSetting(SETTING_OVERLAP_MS, pieces.overlapMs);
  warmUp();
  clear();
}

TimePitch::~TimePitch() = default;

// SoundTouch's buffers grow on demand and never shrink. The highest tempo takes in the most for one piece. The most
// comes out when the lowest follows it and finds all that waiting, which makePiece() does not let happen.
void TimePitch::warmUp() {
  constexpr double kMostSecondsOut = 0.75, kMostSecondsSought = 0.05;
  // A piece at a time: with each small addition a buffer would grow by a little, and be copied whole.
  const auto feedUntil = [&](double tempo, double framesOut) {
    stretcher_->clear();
    stretcher_->setTempo(tempo);
    const double soughtFrames = kMostSecondsSought * sampleRate_;
    const std::vector<Frame> silence(size_t(stretcher_->getSetting(SETTING_NOMINAL_INPUT_SEQUENCE) + soughtFrames));
    while (stretcher_->numSamples() < framesOut) stretcher_->putSamples(silence[0].data(), unsigned(silence.size()));
  };
  feedUntil(use_ == Use::Live ? 2 / kLowestLive : 1.1 * kFastest / kLowest, 1);
  feedUntil(1, (use_ == Use::Live ? 0.1 : kMostSecondsOut) * sampleRate_);
}

void TimePitch::setSpeed(double speed) { speed_ = use_ == Use::Live ? 1 : limitedRatio(speed, kSlowest, kFastest); }

void TimePitch::setPitch(double ratio) {
  if (use_ == Use::Live)
    pitch_ = limitedRatio(ratio, kLowestLive, kHighestLive);
  else
    step_ = pitch_ = limitedRatio(ratio, kLowest, kHighest);
}

void TimePitch::clear() {
  stretcher_->clear();
  pulled_ = heard_ = 0;
  unread_ = {};
  window_ = {};
  phase_ = 3;  // that many steps bring the first frame to its place in the window
  step_ = pitch_;
}

// An octave down, a piece is begun when all is there that it will skip, and an overlap; half of the seeking range lies
// in the past.
unsigned TimePitch::liveLag() const {
  constexpr double kSkippedMs = (kLivePieces.sequenceMs - kLivePieces.overlapMs) / kLowestLive;
  constexpr double kMs = kSkippedMs + kLivePieces.overlapMs + kLivePieces.seekMs / 2.;
  constexpr unsigned kRounding = 32;
  return unsigned(kMs / 1000 * sampleRate_ + kFramesPulledAtTempoOne / kLowestLive) + kRounding;
}

void TimePitch::makePiece(Source& source) {
  const double wanted = speed_ / pitch_;
  // What waits inside is all worked off at the tempo that is set: a few pieces at most.
  constexpr double kMostPieces = 4;
  stretcher_->setTempo(tempo_ = wanted);
  const double pieceFrames = stretcher_->getSetting(SETTING_NOMINAL_OUTPUT_SEQUENCE);
  const double surplus = double(stretcher_->numUnprocessedSamples()) - stretcher_->getSetting(SETTING_INITIAL_LATENCY);
  if (const double least = surplus / (kMostPieces * pieceFrames); least > wanted) stretcher_->setTempo(tempo_ = least);

  const auto frames = unsigned(std::clamp(kFramesPulledAtTempoOne * tempo_, 1., double(kMostAtOnce)));
  do {
    float left[kMostAtOnce], right[kMostAtOnce];
    Frame both[kMostAtOnce];
    source.pull(left, right, frames);
    for (unsigned i = 0; i < frames; ++i) both[i] = {left[i], right[i]};
    stretcher_->putSamples(both[0].data(), frames);
    pulled_ += frames;
  } while (stretcher_->isEmpty());

  if (heard_ > 0) phase_ *= pitch_ / step_;  // it stands for a time
  step_ = pitch_;
}

void TimePitch::advance(Source& source) {
  phase_ -= 1;
  if (unread_.empty()) {
    if (stretcher_->isEmpty()) makePiece(source);
    unread_ = std::span(stretched_).first(stretcher_->receiveSamples(stretched_[0].data(), kMostAtOnce));
  }
  window_ = {window_[1], window_[2], window_[3], unread_.front()};
  unread_ = unread_.subspan(1);
}

void TimePitch::render(Source& source, float* left, float* right, unsigned frames) {
  for (unsigned i = 0; i < frames; ++i) {
    while (phase_ >= 1) advance(source);
    const auto& [a, b, c, d] = window_;
    left[i] = cubicBetween(a[0], b[0], c[0], d[0], float(phase_));
    right[i] = cubicBetween(a[1], b[1], c[1], d[1], float(phase_));
    phase_ += step_;
    heard_ += step_ * tempo_;
  }
}

}  // namespace platform
