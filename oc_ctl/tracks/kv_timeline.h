#pragma once
#include <vector>

#include "oc_ctl/tracks/kv_beat_grid.h"
#include "oc_ctl/tracks/kv_preset_clip.h"

// One track's beats with its clips. A drag on it draws a rubber band, with Command the region of a new clip.
class KVTimeline final : public KVBeatGrid {
 public:
  static constexpr double kHeight = 40;

  // What a gesture does to the selection concerns all tracks.
  class Tracks {
   public:
    virtual void clearSelectionsExcept(const KVTimeline*) = 0;
    virtual void ctlrContinueSelectionByDrag(timeline::Span beats, ui::Rect inWindow, const KVTimeline* exclude) = 0;
    virtual void ctlrEndSelectionByDrag() = 0;
    virtual void ctlrDeleteSelectedClips() = 0;
    virtual void ctlrCloneSelectedClips() = 0;
    virtual void ctlrInsertClonedClips() = 0;
    virtual void ctlrMoveSelectedClipsBy(int beats, timeline::DragMode) = 0;
    virtual bool enableArrangement() const = 0;
    virtual double currBeat() const = 0;

   protected:
    ~Tracks() = default;
  };

  // Its own track tells the engine. The timeline shows an edit at once.
  class Track {
   public:
    virtual void insertPresetClip(timeline::Span region) = 0;  // asks which preset
    virtual void ctlrDeleteClip(const timeline::Clip&) = 0;
    virtual void ctlrClipMoved(const timeline::Clip& before, timeline::Span now) = 0;
    virtual void editPresetWithId(int presetId) = 0;
    virtual ui::Ref<KVMenu> contextualMenuForTimeline() = 0;
    virtual bool isRecording() const = 0;

   protected:
    ~Track() = default;
  };

  KVTimeline(Tracks&, Track&);  // both outlive its time in a window
  Tracks& tracks() const { return tracks_; }
  Track& track() const { return track_; }

  void setPixelsPerBeat(double) override;
  ui::Rect frameRectForClip(timeline::Span) const;
  int beatLocationForContextualMenu() const { return scale().barStartAt(ctxMenuX_); }  // the start of the bar

  bool trackEnabled() const { return trackEnabled_; }  // the stack plays it
  void setTrackEnabled(bool);
  void setGroupColor(ui::Color);
  ui::Color bodyColorForClip(const KVPresetClip&) const;

  // Clips. Nobody is told of these.
  using Clips = std::vector<ui::Ref<KVPresetClip>>;
  const Clips& clips() const { return allClips_; }
  Clips selectedClips() const;
  KVPresetClip* clipWithId(int clipId) const;  // null: there is none
  KVPresetClip& addClip(const timeline::Clip&, std::string title);
  void deleteClip(KVPresetClip&);
  void removeAnsweredClips();                       // clones that wait for their ids stay
  bool updateClipId(int provisionalId, int newId);  // false with an error: no clip has it
  void updatePresetName(const std::string& name, int presetId);

  // Selection
  void clearSelection();
  void unselectAll();                                                     // on all tracks
  void continueSelectionByDrag(timeline::Span beats, ui::Rect inWindow);  // of a rubber band from another track
  void endSelectionByDrag();

  // Edits. A clip that the engine knows by no id yet stays as it is.
  void deleteSelectedClips();
  void deleteClipForPresetID(int presetId);
  void cloneSelectedClips();
  void beginDragging() { drag_ = {}; }
  void ctlrMoveSelectedClipsBy(double pixels, timeline::DragMode);
  bool verifyMoveSelectedClipsBy(int beats, timeline::DragMode) const;
  void moveSelectedClipsBy(int beats, timeline::DragMode);

  bool isOpaque() const override { return true; }
  void drawRect(ui::Canvas&, ui::Rect dirty) override;
  void mouseDown(const ui::Event&) override;
  void mouseDragged(const ui::Event&) override;
  void mouseUp(const ui::Event&) override;
  void rightMouseDown(const ui::Event&) override;
  void keyDown(const ui::Event&) override;

 private:
  enum class SelectionMode { None, RubberBand, NewClip };
  void setSelectionRange(SelectionMode, timeline::Span);

  Tracks& tracks_;
  Track& track_;
  Clips allClips_;
  SelectionMode selectionMode_ = SelectionMode::None;
  timeline::Span selectionRange_;
  ui::Point selStartPoint_;  // in the window
  timeline::BeatDrag drag_;
  double ctxMenuX_ = 0;
  bool trackEnabled_ = false;
  ui::Color groupColor_;
};
