#pragma once
#include "oc_ctl/tracks/timeline_rules.h"
#include "views/kv_view.h"

class KVTimeline;

// A preset's block on a timeline. A press selects it; a drag moves all that is selected, or clones it, or resizes it by
// an edge.
class KVPresetClip final : public KVView {
 public:
  KVPresetClip(KVTimeline&, timeline::Clip, std::string title);

  const timeline::Clip& clip() const { return clip_; }
  int clipId() const { return clip_.id; }
  int presetId() const { return clip_.presetId; }
  timeline::Span span() const { return clip_.span; }
  void setClipId(int id) { clip_.id = id; }
  void setSpan(timeline::Span);
  void recalcFrame();
  bool selected() const { return selected_; }
  void setSelected(bool);

  // A clone has the negative id of its original: first while it is dragged, then while the engine's answer is awaited.
  bool isProvisional() const { return clip_.id < 0; }
  bool isDraggedClone() const { return isProvisional() && !sent_; }
  void setSent() { sent_ = true; }

  bool isOpaque() const override { return false; }
  void drawRect(ui::Canvas&, ui::Rect dirty) override;
  void mouseDown(const ui::Event&) override;
  void mouseDragged(const ui::Event&) override;
  void mouseUp(const ui::Event&) override;
  void rightMouseDown(const ui::Event&) override;

 private:
  timeline::DragMode dragModeAt(const ui::Event&) const;

  KVTimeline& timeline_;  // hears of it only while it lies there
  timeline::Clip clip_;
  bool selected_ = false, sent_ = false;
  std::optional<timeline::DragMode> dragMode_;
  double dragCurrX_ = 0;  // in the timeline, which stays while the clip moves
};
