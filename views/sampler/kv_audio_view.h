#pragma once
#include <array>
#include <span>

#include "views/kv_gridded_view.h"
#include "views/sampler/wave_cache.h"

// A buffer's waveform, a column a point, and the values that go with it. Sound files can be dropped on it.
class KVAudioView : public KVGriddedView {
 public:
  // Each comes under a tag of its own. Places are in percent of the buffer.
  enum Value {
    ZoomStart,
    ZoomEnd,
    SampleStart,
    LoopStart,
    LoopEnd,
    SampleBoundsMode,  // 0: the end is the start and a length
    RecLoc,
    EnableRec,
    BoundsQuant,  // the step of dragged markers, if above 0
    LoopLength,
    ZoneLockedToRec,
    LooperMode,
    RecOn,
    Cleared,  // an order: it holds until a recording begins, or until endCleared
    NumValues
  };

  explicit KVAudioView(ui::Rect frame = {});

  void setDataSource(std::weak_ptr<WaveCache> cache) { _dataSource = std::move(cache); }
  void updateWaveform() { setNeedsDisplay(); }
  const std::vector<WaveCache::Extremes>& columns() const { return _columns; }  // as they were drawn last

  void setTagFor(Value value, int tag) { _tags[value] = tag; }
  int getNumTags() const override { return 1 + int(taggedValues().size()); }
  int getTagAtIndex(int index) const override;
  void setFloatValueForTag(float value, int tag) override;
  void setIntValueForTag(int value, int tag) override { setFloatValueForTag(float(value), tag); }
  void setValue(Value, float);
  float value(Value value) const { return _values[value]; }
  void endCleared();
  bool showsWaveform() const { return !(value(LooperMode) && value(Cleared)); }

  wave::ZoomRange zoomRange() const { return wave::ZoomRange::held(value(ZoomStart), value(ZoomEnd)); }
  double waveWidth() const { return std::max(bounds().w - 2 * margin(), 0.0); }
  double yRange() const { return std::max(bounds().h / 2 - _yMargin, 0.0); }  // of full scale, from the middle
  wave::Axis axis() const { return {margin(), waveWidth(), shownRange()}; }

  void drawRect(ui::Canvas&, ui::Rect dirty) override;
  ui::DragOp draggingUpdated(const ui::DragInfo&) override;
  void draggingExited() override;
  bool performDragOperation(const ui::DragInfo&) override;

 protected:
  virtual std::span<const Value> taggedValues() const;
  virtual wave::ZoomRange shownRange() const { return {}; }
  virtual void fillColumns();
  virtual int dropTypeAt(ui::Point) const { return 0; }  // the index of a drop's report

  void drawWaveform(ui::Canvas&, ui::Rect dirty);
  void drawLine(ui::Canvas&, wave::Full at, ui::Color);
  void report(Value changed) { _delegate->viewChangedFloatValue(_tags[changed], value(changed)); }
  // False where the event is one of the contextual menu or of the edit mode, or the view is disabled.
  bool takesPress(const ui::Event&);
  bool takesDrag(const ui::Event&);

  std::weak_ptr<WaveCache> _dataSource;
  std::vector<WaveCache::Extremes> _columns;
  ui::Color _waveColor{200 / 255.f, 223 / 255.f, 1};
  double _yMargin = 5, _handleWidth = 9;
  ui::DragOp _dropOperation = ui::DragOp::Link;
  int _dndType = 0;

 private:
  const std::vector<std::string>* soundFilesOf(const ui::DragInfo&) const;

  std::array<int, NumValues> _tags{};
  std::array<float, NumValues> _values{};
};
