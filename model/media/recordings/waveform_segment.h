#pragma once
#include "model/runtime/primitive/param_value_array.h"

namespace quarlo_model {

// Some columns of a sample's outline: a display asks with one, and gets a copy back that has the values.
class WaveformSegment : public Class<WaveformSegment, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("wvsg"), "WaveformSegment", "WaveSeg"};
  static WaveformSegment* newSegment(MemoryManager* mm, unsigned startIndex = 0, unsigned width = 0,
                                     unsigned totalWidth = 0) {
    WaveformSegment* segment = make(mm);
    segment->startIndex = startIndex;
    segment->width = width;
    segment->totalWidth = totalWidth;
    return segment;
  }
  void fields(Fields& f) override {
    f.segment();
    f.u32(startIndex);
    f.u32(width);
    f.u32(totalWidth);
    f.f32(zoomLevel);
    f.ref(waveSamples);
  }
  void subObjects(Fields& f) override { f.ref(waveSamples); }
  Object* clone() override { return copy(); }

  uint32_t startIndex = 0, width = 0, totalWidth = 0;  // in columns; the total is that of the whole sample
  float zoomLevel = 0;                                 // the display's own
  Ref<ParamValueArray> waveSamples;                    // each column's minimum, then its maximum
};

}  // namespace quarlo_model
