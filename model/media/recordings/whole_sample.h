#pragma once
#include <string>

#include "model/media/media_buffer.h"
#include "model/music/units.h"
#include "model/runtime/primitive/param_value_array.h"

namespace quarlo_model {

// A sound file in memory, which never changes there.
struct WholeSample {
  static constexpr float kMostMegabytes = 2048;
  static constexpr unsigned kMostColumns = 4096;  // in one answer

  struct Columns {
    unsigned first, count, total;
  };
  // Where a column's share of the frames is no whole number, it shows less than its share, or a frame of the next one.
  enum Window { kShareRoundedDown, kShareAndOneMore };

  // Not on the render thread. Answers 0, or an error, and then all is as it was.
  int read(MemoryManager*, const std::string& path);
  // The extremes of short runs of the first channel, with which an outline of minutes is drawn in a part of a block.
  // Not on the render thread.
  static MediaBufferAudio* newPeakTable(MemoryManager*, const MediaBufferAudio&);

  // Of the first channel: each column's minimum and maximum, which begin at 0. Null: no sample, or no such columns.
  ParamValueArray* newOutline(MemoryManager*, Columns, Window) const;

  unsigned frames() const { return audio ? audio->getNumActiveElements() : 0; }
  void ownedBy(Fields& f) {
    f.own(audio);
    f.own(peaks);
  }

  Ref<MediaBufferAudio> audio;  // null: none
  Ref<MediaBufferAudio> peaks;  // a short sample needs none
  float rate = music::kDefaultSampleRate;
};

}  // namespace quarlo_model
