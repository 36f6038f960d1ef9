#pragma once
#include <cstdint>
#include <functional>
#include <map>
#include <span>
#include <vector>

#include "views/sampler/zoom_range.h"

// The picture of one buffer, as far as it was asked for. At zoom level z a pair, the lowest and the highest sample,
// stands for 2 ^ z frames; a segment is 4096 pairs, and at the highest level one segment holds the whole buffer.
// Drawing never waits: what is missing is asked for, and a coarser level stands in.
class WaveCache {
 public:
  static constexpr uint32_t kPairsInSegment = 4096;

  struct Extremes {
    float low = 0, high = 0;
    bool operator==(const Extremes&) const = default;
  };
  // Answers must come in the order of the requests.
  struct Request {
    int serial = 0;  // of the picture; no other in the process has it
    int zoom = 0, segment = 0;
    uint32_t firstFrame = 0, frames = 0;  // of an update: whole pairs of that segment. No frames: the whole segment

    bool isUpdate() const { return frames > 0; }
    uint32_t numPairs() const { return isUpdate() ? frames >> zoom : kPairsInSegment; }
  };

  WaveCache(std::function<void(const Request&)> ask, std::function<void()> changed)
      : ask_(std::move(ask)), changed_(std::move(changed)) {}

  // What the module tells of its buffer
  void updateForNewWaveform(uint32_t length);
  void updateWaveCacheFromStart(uint32_t start, uint32_t size, uint32_t totalSize);
  // Low and high in turn. An answer for another picture is dropped.
  void take(const Request&, std::span<const float> pairs);

  // Every column gets the extremes of the pairs under its share of the range.
  void fill(std::span<Extremes> columns, wave::ZoomRange);
  void fillOverview(std::span<Extremes> columns) const;  // the whole buffer; asks for nothing

  int serial() const { return serial_; }
  static int calcMaxZoomLevelForLength(uint32_t length);

 private:
  struct Key {
    int zoom, segment;
    auto operator<=>(const Key&) const = default;
    uint64_t firstFrame() const { return uint64_t(segment) * kPairsInSegment << zoom; }
    uint64_t endFrame() const { return Key{zoom, segment + 1}.firstFrame(); }
  };
  struct Frames {
    uint64_t first = 0, end = 0;
  };
  struct Picture {
    uint32_t length = 0;
    int maxZoomLevel = 1;
    std::map<Key, std::vector<Extremes>> segments;  // an empty one is on its way

    const Extremes* pairsOf(Key) const;  // null: not here
    bool hasArrived() const { return pairsOf({maxZoomLevel, 0}); }
    Frames framesOf(wave::ZoomRange) const;
    int zoomLevelFor(Frames, size_t columns) const;
    Extremes extremesOf(Frames, int zoom) const;
    void fill(std::span<Extremes> columns, Frames, int zoom) const;
  };

  const Picture& shown() const { return picture_.hasArrived() || !picture_.length ? picture_ : previous_; }
  bool segmentIsVisible(Key) const;
  void requestWaveSegment(Key);
  void requestWaveUpdate(Key, Frames);

  std::function<void(const Request&)> ask_;
  std::function<void()> changed_;
  Picture picture_, previous_;  // the old one is shown until the new one arrives
  int serial_ = 0;
  int currZoomLevel_ = 0;  // and the frames that the large view showed last
  Frames visible_;
};
