/*
 * Declares the waveform view with its copied samples and, for each marker, a tag and a position,
 * held in two arrays indexed by Marker. A marker takes part once it has a tag other than 0: until
 * then it is not drawn, picked or set.
 */
#pragma once
#include <array>

#include "views/kv_gridded_view.h"

// A sample's outline with three markers, in percent of its length. Takes dropped sound files.
class KVAudioWaveform : public KVGriddedView {
 public:
  // NumMarkers is the count, so a new marker goes before it and also needs a colour in
  // kMarkerColors.
  enum Marker { SampleStart, LoopStart, LoopEnd, NumMarkers };

  explicit KVAudioWaveform(ui::Rect frame = {});

  // Pairs of a minimum and a maximum; copied.
  void setAudioSamples(const float* values, int count);
  // The contents change with the next setAudioSamples.
  const std::vector<float>& audioSamples() const { return _samples; }
  void setSampleStartTag(int tag) { _markerTags[SampleStart] = tag; }
  void setLoopStartTag(int tag) { _markerTags[LoopStart] = tag; }
  void setLoopEndTag(int tag) { _markerTags[LoopEnd] = tag; }
  int getNumTags() const override { return 1 + NumMarkers; }
  int getTagAtIndex(int index) const override;
  void setFloatValueForTag(float value, int tag) override;
  float markerValue(Marker marker) const { return _markers[marker]; }

  void drawRect(ui::Canvas&, ui::Rect dirty) override;
  void mouseDown(const ui::Event&) override;
  void mouseDragged(const ui::Event&) override;
  void mouseUp(const ui::Event&) override;
  ui::DragOp draggingUpdated(const ui::DragInfo&) override;
  void draggingExited() override;
  bool performDragOperation(const ui::DragInfo&) override;

 private:
  std::vector<float> _samples;
  std::array<int, NumMarkers> _markerTags{};
  std::array<float, NumMarkers> _markers{0, 0, 100};
  // -1 while no marker is held.
  int _draggedMarker = -1;
};
