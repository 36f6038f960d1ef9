#pragma once
#include <optional>

#include "views/sampler/kv_audio_view.h"

// What the delegate of a waveform with a selection can hear, besides being a ViewDelegate.
class WaveSelectionDelegate {
 public:
  virtual void selectionChanged(KVAudioView&) {}

 protected:
  ~WaveSelectionDelegate() = default;
};

// A waveform with what is drawn over it and worked with the mouse: the markers of start and loop, a selection, the
// places where voices play, and labels.
class KVMarkedAudioView : public KVAudioView {
 public:
  static constexpr int kNumPlaybackTaps = 16;
  enum Label { UpperLeft, UpperRight, UpperCenter, LowerLeft, LowerRight, LowerCenter, Center, NumLabels };

  explicit KVMarkedAudioView(ui::Rect frame = {});

  void setLabelAt(Label, std::string text);
  const std::string& labelAt(Label place) const { return _labels[place].text; }
  const ui::FontAttrs& labelFontAttrs(Label place) const { return _labels[place].font; }
  void setPlaybackTap(int tap, float percent);  // not above 0: it is not shown
  bool sampleLoopMarkersVisible() const { return _markersVisible; }
  void setSampleLoopMarkersVisible(bool);
  ui::Rect thumbRect(Value marker) const;

  // In percent of the buffer, the start before the end; -1: there is none.
  float selectionStart() const { return _selection ? std::min(_selection->from, _selection->to) : -1; }
  float selectionEnd() const { return _selection ? std::max(_selection->from, _selection->to) : -1; }
  bool selectionValid() const;  // more than a click has made
  void endSelection();

 protected:
  struct Text {
    std::string text;
    ui::FontAttrs font;
    bool shadow = false;
  };

  virtual bool markersAreDrawn() const { return _markersVisible; }
  void drawLabels(ui::Canvas&);
  void drawMarkers(ui::Canvas&);
  void drawSelection(ui::Canvas&);
  void drawPlaybackTaps(ui::Canvas&);

  // A press takes a marker, else it begins a selection.
  void takeMarkerOrSelect(ui::Point);
  void trackMouse(const ui::Event&);
  bool selecting() const { return _selecting; }
  void endDrag(bool tellSelection);

  std::array<Text, NumLabels> _labels;
  wave::Grip _grip;

 private:
  struct Selection {
    float from, to;
  };
  double roomForUpperLeftLabel() const;
  std::span<const Value> markers() const;  // in the order in which a press finds them
  wave::Full placeOf(Value marker) const;

  std::array<float, kNumPlaybackTaps> _playbackTaps;
  std::optional<Selection> _selection;
  std::optional<Value> _draggedMarker;
  bool _markersVisible = false, _selecting = false;
};
