#pragma once
#include "views/sampler/kv_marked_audio_view.h"
#include "views/sampler/slice_list.h"

// What the large waveform asks of its delegate, besides being a ViewDelegate.
class AudioWaveDelegate : public WaveSelectionDelegate {
 public:
  virtual const SliceList* slices() const = 0;  // null: there is no list
  virtual void insertSliceForLoc(wave::Full) = 0;
  virtual void moveSlice(int slice, wave::Full to) = 0;
  virtual void sortSlices() = 0;  // the move has ended
  virtual void deleteSlice(int slice) = 0;
  virtual void selectSlice(int slice) = 0;
  virtual void playSlice(int slice, bool pressed) = 0;
  virtual void scrubPlayToLoc(wave::Full) = 0;
  virtual void zoomTo(wave::ZoomRange) = 0;

 protected:
  ~AudioWaveDelegate() = default;
};

// The large waveform of a buffer: the part that the zoom shows, with the markers of a zone or with the slices.
//
//   drag             a marker or a slice, slowly with Shift; else a selection, which has a contextual menu
//   Option and drag  up zooms in, down out
//   Shift            scrubs; among slices it plays one
//   Command          scrubs while it is dragged; among slices it inserts one, as a double click does
class KVAudioWaveView : public KVMarkedAudioView {
 public:
  enum EditMode { Markers, Slices };
  enum DropType { Replace, ReplaceWithZones, Append, AppendWithZones };

  explicit KVAudioWaveView(ui::Rect frame = {});

  EditMode editMode() const { return _editMode; }
  void setEditMode(EditMode);
  int selectedSlice() const { return _selectedSlice; }
  void selectSliceAtIndex(int slice);  // -1: none
  void setSliceColor(ui::Color);
  void setAllowNewZonesOnDrop(bool allow) { _allowNewZonesOnDrop = allow; }
  void setAllowContextualMenu(bool allow) { _allowContextualMenu = allow; }
  double upperLeftLabelWidth() const { return std::trunc(bounds().w * 0.333); }
  ui::Rect dragRectForSlice(int slice) const;
  ui::Rect rectForSlice(int slice) const;

  void drawRect(ui::Canvas&, ui::Rect dirty) override;
  void mouseDown(const ui::Event&) override;
  void mouseDragged(const ui::Event&) override;
  void mouseUp(const ui::Event&) override;
  void keyDown(const ui::Event&) override;
  void showContextualMenuAt(ui::Point) override;

 protected:
  std::span<const Value> taggedValues() const override;
  wave::ZoomRange shownRange() const override { return zoomRange(); }
  void fillColumns() override;
  bool markersAreDrawn() const override;
  int dropTypeAt(ui::Point) const override;

 private:
  enum DragMode { OtherDrag, ZoomDrag, SliceDrag, SlicePlays };

  AudioWaveDelegate* editor() const { return dynamic_cast<AudioWaveDelegate*>(delegate()); }
  const SliceList& slices() const;
  int lastSliceAt(ui::Point, ui::Rect (KVAudioWaveView::*rectOf)(int) const) const;  // -1: none
  void pressAmongSlices(const ui::Event&, AudioWaveDelegate&);
  void drawSlices(ui::Canvas&);
  void drawDropMarker(ui::Canvas&);

  EditMode _editMode = Markers;
  DragMode _dragMode = OtherDrag;
  ui::Point _dragStartPoint;
  wave::ZoomRange _origZoom;
  ui::Color _sliceColor = ui::Color::white(1);
  int _selectedSlice = -1, _playingSlice = -1;
  bool _sliceMoved = false, _allowNewZonesOnDrop = true, _allowContextualMenu = true;
};
