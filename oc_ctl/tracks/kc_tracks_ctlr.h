#pragma once
#include <vector>

#include "oc_ctl/base/kc_binding_ctlr.h"
#include "oc_ctl/tracks/kv_timeline.h"

class KCGroupCtlr;
class KCGroupTrackCtlr;
class KCSessionCtlr;
class KVTimelineRuler;
class KVTracksBgView;
namespace quarlo_model {
class ParamValueArray;
}

// The arrangement of a project: a track for each stack under one ruler. It follows the master clock, and hands what is
// done to the selection on to all tracks. Its model is the session.
class KCTracksCtlr final : public KCBindingCtlr, public KVTimeline::Tracks {
 public:
  explicit KCTracksCtlr(KCSessionCtlr&);
  ~KCTracksCtlr() override;
  void init() override;
  ui::Ref<ui::View> bodyView() const override { return find("_boxView"); }
  void makeFirstResponder();

  // The session tells what has become of its stacks.
  void createTrackForGroup(KCGroupCtlr&, int index);
  void deleteGroupCtlr(entityId group);
  void moveGroupAt(int from, int to);
  const std::vector<ui::Ref<KCGroupTrackCtlr>>& tracks() const { return tracks_; }
  KCGroupTrackCtlr* groupTrackCtlrForGroup(int groupId) const;  // null with an error: there is none
  void enableAllTracks() { enableTracks(true); }                // but for the clock's
  void disableAllTracks() { enableTracks(false); }
  void handleAudioLevelChanges(const quarlo_model::ParamValueArray&);

  // Zoom, and the place in the song
  int timelineZoomLevel() const { return zoomLevel_; }
  void setTimelineZoomLevel(int level);
  double pixelsPerBeat() const { return timeline::pixelsPerBeatAt(zoomLevel_); }
  double currBeat() const override { return currBeat_; }
  void locateToBeat(float beat);
  bool transportIsRecording() const;
  bool enableArrangement() const override { return enableArrangement_; }
  KVTimelineRuler& ruler() const { return *timelineRuler_; }
  ui::ScrollView& bodyScrollView() const { return *bodyScrollView_; }

  // The selection
  void clearSelectionsExcept(const KVTimeline*) override;
  void ctlrContinueSelectionByDrag(timeline::Span beats, ui::Rect inWindow, const KVTimeline* exclude) override;
  void ctlrEndSelectionByDrag() override;
  void ctlrDeleteSelectedClips() override;
  void ctlrCloneSelectedClips() override;
  void ctlrInsertClonedClips() override;
  void ctlrMoveSelectedClipsBy(int beats, timeline::DragMode) override;  // all of it, or nothing

  void animate(int blinkPhase) override;
  void handleEvent(quarlo_base::Event*) override;
  void propertyChanged(quarlo_event::PropertyChangedMessage&) override;
  void viewChangedIndexIntValueModFlags(int tag, int index, int value, unsigned modFlags) override;
  void viewChangedIndexFloatValueModFlags(int tag, int index, float value, unsigned modFlags) override;

 private:
  void createScrollViews();
  void layoutTracks();
  void synchronizeScrollViews();
  void enableTracks(bool enable);
  void setEnableArrangement(bool enable);
  void clockParamsChanged(const quarlo_model::ParamValueArray&);
  void setCurrBeat(double beat, bool located);

  KCSessionCtlr& session_;
  entityId clockEid_;
  ui::Ref<ui::ScrollView> bodyScrollView_, headerScrollView_, rulerScrollView_;
  ui::Ref<KVTracksBgView> bodyBgView_, headerBgView_;
  ui::Ref<KVTimelineRuler> timelineRuler_;
  std::vector<ui::Ref<KCGroupTrackCtlr>> tracks_;
  double currBeat_ = 0;
  int zoomLevel_ = timeline::kFirstZoomLevel;
  bool clockRuns_ = false, enableArrangement_ = false;
  bool locateScheduled_ = false;  // until the engine has done it, the clock tells of the place that it leaves
};
