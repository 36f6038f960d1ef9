#pragma once
#include <cstddef>

namespace music {

// An amplitude envelope with curved segments, driven by a gate or by calls.
class Envelope {
 public:
  enum Stage : unsigned { kIdle, kAttack, kHold, kDecay, kSustain, kRelease };

  void setMsPerFrame(float ms) { msPerFrame_ = ms; }  // counts from the next change of stage on
  void setTime(Stage stage, float seconds);           // attack, hold, decay or release; a running stage goes on
  void setSustain(float level) { sustain_ = level; }

  void trigger();
  void release();
  void abort();  // a release of 101 frames, short but without a click
  void moveToStage(unsigned stage);

  void followGate(float gate);  // a rising gate triggers, a falling one releases
  float next();
  void render(float* out, size_t frames);  // the same as that many calls of next()

  bool takeEnded();  // whether the envelope came to its end since the last call
  unsigned getStage() const { return stage_; }
  bool isRunning() const { return running_; }

 private:
  void enter(unsigned stage, float increment);
  float incrementOf(unsigned stage) const;
  template <Stage>
  float valueAt(float position) const;
  template <Stage>
  size_t renderRestOfStage(float* out, size_t frames);
  template <class Function>
  auto withStage(Function);

  float times_[6] = {0, 0.2f, 0.2f, 0.3f, 0, 0.1f};  // seconds, by stage
  float sustain_ = 0.5f, msPerFrame_ = 1;
  unsigned stage_ = kIdle;
  float position_ = 0, increment_ = 0.01f;  // 0 to 1 through the stage
  float value_ = 0, releaseStart_ = 0, gate_ = 0;
  bool running_ = false, ended_ = false, aborts_ = false;
};

}  // namespace music
