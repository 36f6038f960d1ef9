#pragma once
#include <optional>
#include <vector>

#include "oc_ctl/tracks/timeline_rules.h"

// Writes the presets that a stack plays onto its track. The clip of the current preset, the take, begins on a whole
// beat, grows by the preset's length, and takes the place of what was there.
class PresetRecorder {
 public:
  using Clip = timeline::Clip;
  using Span = timeline::Span;

  class Track {
   public:
    virtual std::vector<Clip> clips() const = 0;  // that the engine has answered
    virtual int playingPresetId() const = 0;
    virtual int lengthOfPreset(int presetId) const = 0;   // beats; 0: there is no such preset
    virtual void insertRecorded(int presetId, Span) = 0;  // answered later, by inserted()
    virtual void moveRecorded(int clipId, Span) = 0;
    virtual void deleteRecorded(int clipId) = 0;

   protected:
    ~Track() = default;
  };

  explicit PresetRecorder(Track& track) : track_(track) {}
  bool isRecording() const { return recording_; }

  void setRecording(bool, double beat);
  void setMuted(bool, double beat);  // a pause stays empty
  void presetChanged(double beat);
  void advance(double beat);
  void located(double beat);
  void inserted(const Clip&);  // the engine's answer to any insertion

 private:
  // Until it is answered a clip has a negative id of ours, and what is done to it waits.
  struct Unanswered {
    Clip wanted;
    Span sent;
  };

  void beginTake(double beat);
  void clearRoom(Span);
  void reshape(int clipId, Span);  // to nothing: deletes it
  std::vector<Clip> allClips() const;
  std::optional<Clip> take() const;

  Track& track_;
  bool recording_ = false, muted_ = false;
  int takeId_ = 0;  // 0: none
  int lastOwnId_ = 0;
  std::vector<Unanswered> unanswered_;
};
