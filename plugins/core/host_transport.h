#pragma once
#include <optional>
#include <span>

#include "model/music/units.h"

namespace quarlo_plugin {

// What a host says of the first frame of a block. It need not say anything, and what it says need not be sane.
struct HostPosition {
  std::optional<double> beat, tempo, beatsPerBar;
  std::optional<bool> playing;  // none: it plays while its beat moves
};

// Makes a stack's clock of a host's time: starts, stops and jumps, and the beat at each control frame.
//
// Control frames lie on a grid of their own, whatever the lengths of the blocks: one belongs to the pass in which it
// begins. The grid starts anew whenever the transport does something, which so never falls into a pass without any.
class HostTransport {
 public:
  void setRates(double sampleRate, unsigned controlRate);

  struct Block {
    bool playing = false, starts = false, stops = false, locates = false;
    double beat = 0, tempo = music::kDefaultTempo;
    unsigned beatsPerBar = music::kDefaultBeatsPerBar;
  };
  const Block& beginBlock(const HostPosition&, double secondsAhead = 0);

  // The next frames of that block. `clock` gets the beats, as many as it has room for.
  struct Pass {
    double beat;              // at its first audio frame
    unsigned firstTickFrame;  // the audio frame at which its first control frame begins
    unsigned controlFrames;
    int beatTick = -1, barTick = -1;  // the control frame at which one begins
  };
  Pass advance(unsigned frames, std::span<double> clock);

  void startAfresh();  // for a listener that has heard nothing so far: a jump, and a start if the host plays

 private:
  void readNumbers(const HostPosition&);
  bool hasJumped() const;
  double beatsPerFrame() const { return block_.tempo / (60 * sampleRate_); }
  double barOf(double beat) const;

  double sampleRate_ = music::kDefaultSampleRate;
  unsigned controlRate_ = music::kDefaultControlRate;
  Block block_;
  bool moves_ = false;  // it plays, and says where
  unsigned framesDone_ = 0, framesToTick_ = 0;
  std::optional<double> hostBeat_;  // of the block before, as it was said
  std::optional<double> lastBeat_;  // the last value of the clock; none: nobody has heard one
  double reachedBeat_ = 0;          // where the stack believes to be: it has played or jumped to there
  double lastBar_ = -1;
};

}  // namespace quarlo_plugin
