#pragma once
#include "oc_ctl/mixer/kc_group_mix_ctlr.h"
#include "oc_ctl/tracks/kv_timeline.h"
#include "oc_ctl/tracks/preset_recorder.h"

class KCPresetClipDetailCtlr;
class KCTracksCtlr;

// The track of one stack: its header, which is the body view, and its timeline. What happens to the clips there, by
// hand or by recording, it tells the engine.
class KCGroupTrackCtlr final : public KCGroupMixCtlr, private KVTimeline::Track, private PresetRecorder::Track {
 public:
  KCGroupTrackCtlr(KCGroupCtlr&, KCTracksCtlr&);
  ~KCGroupTrackCtlr() override;
  void init() override;

  const ui::Ref<KVTimeline>& timelineView() const { return timelineView_; }
  std::vector<timeline::Clip> clips() const override;

  // From the tracks' controller
  void enableTrack(bool enable);  // TRK or OFF
  void insertClonedClips();
  bool presetRecEnabled() const;  // the mode is REC
  bool isRecording() const override { return recorder_.isRecording(); }
  void updateRecording();  // begins or ends it, as transport and mode now say
  void updateTrackWhileRecording(bool located);

  // From the stack's controller
  void setGroupColor(ui::Color) override;
  void presetListUpdated();
  void presetDetailUpdatedForGroup(int presetId, const std::string& name);
  void deletePresetClipsForPresetID(int presetId) { timelineView_->deleteClipForPresetID(presetId); }
  void recordPresetBlock();  // of the preset that now plays

  void handleEvent(quarlo_base::Event*) override;
  void propertyChanged(quarlo_event::PropertyChangedMessage&) override;
  void updateParamId(int id, int index, ParamValue value, int ignoreTag) override;
  void viewChangedIndexContextualMenuKeyMenuItemTag(int tag, int index, const std::string& menuKey,
                                                    int itemTag) override;

 private:
  using Clip = timeline::Clip;
  using Span = timeline::Span;

  // The user's edits
  void insertPresetClip(Span region) override;
  void addPresetClip(int presetId, Span);
  void ctlrDeleteClip(const Clip&) override;
  void ctlrClipMoved(const Clip& before, Span now) override;
  void editPresetWithId(int presetId) override;
  ui::Ref<KVMenu> contextualMenuForTimeline() override;

  // The recorder's
  int playingPresetId() const override;
  int lengthOfPreset(int presetId) const override;
  void insertRecorded(int presetId, Span) override;
  void moveRecorded(int clipId, Span) override;
  void deleteRecorded(int clipId) override;

  void sendEdit(unsigned eventType, const Clip&, bool chase);
  bool isUnderWiper(Span) const;
  void showClip(const Clip&);
  void setArrangeMode(int mode);
  void setupAsClockChannel() override;

  KCTracksCtlr& tracks_;
  ui::Ref<KVTimeline> timelineView_;
  std::unique_ptr<KCPresetClipDetailCtlr> presetClipCtlr_;
  PresetRecorder recorder_{*this};
  int arrangeMode_ = 0;
  int lastRecordedBeat_ = 0;
};
