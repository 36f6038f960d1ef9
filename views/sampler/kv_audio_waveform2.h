#pragma once
#include "views/sampler/kv_marked_audio_view.h"

// The waveform of one sample with its three markers, for an owner that has the columns and pushes them in.
class KVAudioWaveform2 : public KVMarkedAudioView {
 public:
  explicit KVAudioWaveform2(ui::Rect frame = {});

  // The two ends of each column in turn, from the `startIndex`th value on. The record line stands behind the last.
  void updateAudioSamples(std::span<const float> values, int startIndex, bool allNew);
  int maxNumPoints() const { return 2 * int(std::ceil(waveWidth())); }
  int numPoints() const { return _numPoints; }
  double upperLeftLabelWidth() const { return waveWidth(); }

  void drawRect(ui::Canvas&, ui::Rect dirty) override;
  void mouseDown(const ui::Event&) override;
  void mouseDragged(const ui::Event&) override;
  void mouseUp(const ui::Event&) override { endDrag(_enabled); }
  void showContextualMenuAt(ui::Point) override {}

 protected:
  std::span<const Value> taggedValues() const override;
  void fillColumns() override;

 private:
  std::vector<float> _points;
  int _numPoints = 0, _recColumn = 0;
};
