#pragma once
#include <array>
#include <cstdint>
#include <optional>

#include "model/media/recordings/sidetrack.h"

namespace music {

// The head that records into one buffer of a looper and plays what lies under it. It works frame by frame, so nothing
// that it writes depends on the size of a pass. It owns no samples and never allocates.
class RecordHead {
 public:
  static constexpr unsigned kMaxChannels = Sidetrack::kChannels;
  static constexpr unsigned kFadeFrames = 512;
  static constexpr unsigned kShortestTake = 1024;     // a shorter one was a slip of the foot
  static constexpr unsigned kMultiplyMargin = 44100;  // a multiply ends this far before the buffer does
  static constexpr unsigned kBeatJitter = 64;         // how far a beat may lie from its exact frame

  enum class State { Idle, StartQueued, Recording, StopQueued, Overdub, Replace, Multiply };
  enum class Quantize { Off, WholeLoop, Beat, Bar };

  struct Tape {
    std::array<float*, kMaxChannels> main{};
    std::array<float*, kMaxChannels> multiply{};  // half the capacity is always enough
    unsigned channels = 0, capacity = 0, multiplyCapacity = 0;
    Sidetrack sidetrack{};  // is told of every frame before it changes
  };
  // What a finished take, overdub, replace or multiply has left to be saved.
  struct Layer {
    unsigned first = 0, end = 0;  // a whole loop, or what was recorded of a sample
    uint64_t mark = 0;            // of the side-track
    bool runsOn = false;          // into an overdub, so its end has no fade
    bool isTake = false;          // a new loop, in which nothing of the old one is left
  };
  struct Settings {
    bool loop = true;  // else a sample: it keeps its length, and the head stands while it doesn't record
    bool beatSync = false, backwards = false;
    float feedback = 1, inputLevel = 1, speed = 1;
    double rate = 1;  // frames of the tape for one of the engine, as with a file of another rate. A new loop has 1
  };
  struct Pass {
    std::array<const float*, kMaxChannels> input{};  // null: silence
    std::array<float*, kMaxChannels> tap{};          // gets what lay under the head; may be null
    unsigned frames = 0;
    std::optional<unsigned> beat;  // the frame of this pass on which one falls
    double framesPerBeat = 0;
    bool clockRuns = true;
  };

  Settings settings;

  // New audio, also after an undo. The running mode is forgotten, the old tape isn't touched, the head keeps its place.
  void setTape(const Tape& tape, unsigned length);

  // Each start ends the mode that runs. A new take also sets speed and direction back.
  void startRecording();
  void stopRecording();
  void startOverdub();
  void startReplace();
  bool startMultiply();  // false: there is no room for it, and no multiply runs
  void stopMultiply(Quantize quantize, double framesPerBeat, unsigned beatsPerBar);
  void setMultiplyTape(const Tape& tape);  // only that part of it; ends a multiply
  void stop();                             // whatever runs or waits, at once
  void clear();  // the whole buffer is the loop again; no audio is erased and no layer counted
  void unclear();

  void rewind();              // while it only plays
  void skip(int64_t frames);  // of the engine, as if they had been played, or back. Not while the loop grows

  void process(const Pass& pass);

  State state() const { return state_; }
  unsigned length() const { return length_; }
  unsigned index() const { return index_; }
  double framesSinceTop() const { return (backwards_ ? length_ - index_ : index_) / (speed_ * settings.rate); }
  bool isCleared() const { return clearedLength_ && !records(); }  // nothing has been recorded since
  unsigned multiplyCount() const { return state_ == State::Multiply ? index_ / length_ + 1 : 0; }
  unsigned finishedLayers() const { return finishedLayers_; }  // goes up whenever there is something new to save
  const Layer& lastLayer() const { return lastLayer_; }
  unsigned takesBegun() const { return takesBegun_; }
  bool records() const { return state_ != State::Idle && state_ != State::StartQueued; }
  bool takes() const { return state_ == State::Recording || state_ == State::StopQueued; }
  bool takesLoop() const { return loopTake_ && takes(); }
  bool grows() const { return takesLoop() || state_ == State::Multiply; }  // the loop's length is still open
  bool multiplyIsEnding() const { return state_ == State::Multiply && multiplyEnding_; }
  bool writes() const { return records() || (settings.loop && (wear_ > 0 || settings.feedback < 1)); }

 private:
  using Frame = std::array<float, kMaxChannels>;
  struct Change {
    unsigned index;
    Frame amount;
  };
  // A stop comes without warning, so a fade-out is made afterwards, from what the last frames were changed by.
  struct Trail {
    void add(const Change& change) { changes[count++ % changes.size()] = change; }
    void fadeOut(Tape& tape);
    std::array<Change, kFadeFrames + kBeatJitter> changes{};
    uint64_t count = 0;
  };

  void enter(State state);
  void beginTake();
  void onBeat(double framesPerBeat);
  bool closeTake(unsigned length);
  void endTake(unsigned length);
  void endMultiply();
  void finishLayer();
  void fadeOutLayer();
  void fadeOutWear();
  void followSettings();
  float kept(unsigned channel) const;
  float heard(float kept) const;
  // A cleared loop may come back: until then the head runs whole laps of it.
  unsigned lap() const { return isCleared() ? length_ - length_ % clearedLength_ : length_; }
  void step(const Frame& input);
  void advance();
  void playFrame(const Pass& pass, unsigned frame);

  Tape tape_;
  State state_ = State::Idle;
  unsigned length_ = 0, index_ = 0, finishedLayers_ = 0, takesBegun_ = 0;
  unsigned clearedLength_ = 0;  // of the loop that could still be brought back
  Layer lastLayer_;
  unsigned layerStart_ = 0;
  bool loopTake_ = false, backwards_ = false, multiplyEnding_ = false;
  unsigned endIndex_ = 0;  // where a loop take or a multiply ends by itself
  unsigned indexBeforeTake_ = 0, multiplyStart_ = 0;

  float fade_ = 0, level_ = 1, feedback_ = 1, wear_ = 0, speed_ = 1;
  double phase_ = 0;  // how far the head is on its way to the next frame
  Frame lastInput_{}, played_{}, lastTap_{}, jump_{};
  bool jumped_ = false;
  unsigned jumpFramesLeft_ = 0;

  Trail layer_, worn_;                              // by the input, and by the feedback
  std::array<Frame, kShortestTake> overwritten_{};  // by the beginning of a take, in case it is dropped
};

}  // namespace music
