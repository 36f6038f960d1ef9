/*
 * Turns what a host says of a block into a steady clock of beats. beginBlock comes first: it
 * settles whether the transport plays, starts, stops or jumps, and at which beat. The calls of
 * advance that follow cut the block into passes and walk along its control frames. framesToTick_
 * and lastBeat_ carry the grid and the clock from pass to pass and from block to block, so that a
 * beat is noticed across either boundary.
 */
#include "plugins/core/host_transport.h"

#include <cmath>

#include "model/modules/clock/clock_position.h"

namespace quarlo_plugin {

namespace {
constexpr double kFarthestBeat = 1e7, kSlowestTempo = 0.1, kFastestTempo = 10000, kLongestBar = 1024;
constexpr double kJumpBack = 0.1, kJumpAhead = 1;  // beats; less is a host's jitter

bool isWithin(double value, double low, double high) { return value >= low && value <= high; }  // NaN is not
}  // namespace

void HostTransport::setRates(double sampleRate, unsigned controlRate) {
  sampleRate_ = sampleRate;
  controlRate_ = controlRate;
}

void HostTransport::startAfresh() {
  block_.playing = false;
  lastBeat_.reset();
  lastBar_ = -1;
}

// What is not said is the usual; what can't be stays as it was.
void HostTransport::readNumbers(const HostPosition& host) {
  constexpr Block kUsual;
  if (const double tempo = host.tempo.value_or(kUsual.tempo); isWithin(tempo, kSlowestTempo, kFastestTempo))
    block_.tempo = tempo;
  // Checked before the cast, as a double beyond the range of unsigned has no defined result; 3.5
  // beats become 3.
  if (const double length = host.beatsPerBar.value_or(kUsual.beatsPerBar); isWithin(length, 1, kLongestBar))
    block_.beatsPerBar = unsigned(length);
}

bool HostTransport::hasJumped() const {
  if (!lastBeat_) return true;
  const double beat = block_.beat, last = *lastBeat_;
  // A loop from 7.9 back to 0 is a jump; so is any step from below zero to above it, however
  // small.
  if (beat < last - kJumpBack || beat > last + kJumpAhead || (beat > 0 && last < 0)) return true;
  // While it stood it may have been moved by less than that.
  return block_.starts && std::abs(beat - reachedBeat_) > 2 * controlRate_ * beatsPerFrame();
}

const HostTransport::Block& HostTransport::beginBlock(const HostPosition& host, double secondsAhead) {
  readNumbers(host);
  const bool hasBeat = host.beat && isWithin(*host.beat, -kFarthestBeat, kFarthestBeat);
  const bool played = block_.playing;
  // Compares beats as the host said them, so hostBeat_ may change only after this. With neither a
  // flag nor a beat, the state stays as it was.
  block_.playing = host.playing.value_or(hasBeat ? host.beat != hostBeat_ : played);
  block_.starts = block_.playing && !played;
  block_.stops = played && !block_.playing;
  if (hasBeat) hostBeat_ = host.beat;
  block_.beat =
      hasBeat ? music::onTheBeat(*host.beat + secondsAhead * block_.tempo / 60) : lastBeat_.value_or(block_.beat);
  block_.locates = hasJumped();
  moves_ = block_.playing && hasBeat;
  framesDone_ = 0;

  if (block_.starts || block_.stops || block_.locates) framesToTick_ = 0;
  if (block_.locates) lastBeat_ = reachedBeat_ = block_.beat;
  if (moves_ && (block_.starts || block_.locates)) {
    // As if it had come from just before: a beat or bar that begins right here counts, as at the top of a loop.
    lastBeat_ = block_.beat - controlRate_ * beatsPerFrame();
    // After a jump from beat 6 to 4 in bars of four, lastBeat_ lies just below 4: lastBar_ goes
    // from 1 to 0, and advance reports bar 1 again.
    if (barOf(*lastBeat_) != barOf(block_.beat)) lastBar_ = barOf(*lastBeat_);
  }
  return block_;
}

double HostTransport::barOf(double beat) const { return std::floor(beat / block_.beatsPerBar); }

HostTransport::Pass HostTransport::advance(unsigned frames, std::span<double> clock) {
  const double perFrame = moves_ ? beatsPerFrame() : 0;
  const auto beatAt = [&](unsigned frame) { return music::onTheBeat(block_.beat + (framesDone_ + frame) * perFrame); };
  Pass pass{beatAt(0), framesToTick_, 0};
  double last = lastBeat_.value_or(block_.beat);
  unsigned frame = framesToTick_;
  for (; frame < frames; frame += controlRate_) {
    const unsigned tick = pass.controlFrames++;
    const double beat = beatAt(frame);
    if (tick < clock.size()) clock[tick] = beat;
    if (moves_) {
      if (std::floor(beat) > std::floor(last)) pass.beatTick = int(tick);
      if (const double bar = barOf(beat); bar != lastBar_) {
        lastBar_ = bar;
        pass.barTick = int(tick);
      }
      reachedBeat_ = beat;
    }
    last = beat;
  }
  lastBeat_ = last;
  // At a control rate of 64, a pass of 100 frames has ticks at 0 and 64 and leaves the loop at
  // 128: the next tick is at frame 28 of the following pass.
  framesToTick_ = frame - frames;
  framesDone_ += frames;
  return pass;
}

}  // namespace quarlo_plugin
