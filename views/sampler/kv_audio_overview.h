#pragma once
#include "views/sampler/kv_audio_view.h"

// The strip above a large waveform: the whole buffer, with a window over the part that is shown there. The window and
// its edges can be dragged. It has no menu, and takes no files.
class KVAudioOverview : public KVAudioView {
 public:
  explicit KVAudioOverview(ui::Rect frame = {});

  ui::Rect zoomStartThumbRect() const;
  ui::Rect zoomEndThumbRect() const;
  ui::Rect zoomBothThumbRect() const;

  void drawRect(ui::Canvas&, ui::Rect dirty) override;
  bool acceptsFirstResponder() const override { return false; }
  void mouseDown(const ui::Event&) override;
  void mouseDragged(const ui::Event&) override;
  void mouseUp(const ui::Event&) override { _dragMode = NoDrag; }
  void showContextualMenuAt(ui::Point) override {}

 protected:
  std::span<const Value> taggedValues() const override;

 private:
  enum DragMode { NoDrag, StartEdge, EndEdge, Window };

  DragMode _dragMode = NoDrag;
  wave::Grip _grip;
  wave::ZoomRange _taken;  // as it was at the press
};
