#pragma once
#include "model/media/media_buffer.h"

namespace quarlo_model {

// The picture of a recording: pairs of the lowest and the highest sample of a stretch of the first channel, where 0
// always counts. A stretch is 2 ^ zoom frames. The waveform's active elements end one pair before the last one written.
// False: there is nothing to draw, or no room for it.

// Pair `segment` x pairs and those that follow.
bool getWaveformSegment(const MediaBufferAudio* audio, MediaBuffer* waveform, int segment, int zoom, int pairs);
// What changed in `count` frames from `start` on.
bool getWaveformUpdate(const MediaBufferAudio* audio, MediaBuffer* waveform, int start, int count, int zoom,
                       int floats);

}  // namespace quarlo_model
