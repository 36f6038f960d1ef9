/*
 * Keeps the lowest and highest samples of one buffer at several zoom levels and turns them into
 * columns to draw. A new or changed buffer leads to requests, take() files the answers, and fill()
 * asks for the segments its view lacks, then draws from what is there. The coarsest segment
 * decides whether a picture counts as arrived; until then the previous one is drawn. fill() also
 * remembers its range and level, by which a later partial change picks the segments worth
 * refreshing.
 */
#include "views/sampler/wave_cache.h"

// Counts up until 4096 pairs of 2 ^ zoom frames cover the length: 100000 frames give 5, since 4096
// << 4 is 65536 and 4096 << 5 is 131072. In 32 bits the shift would wrap to 0 for the longest
// buffers.
int WaveCache::calcMaxZoomLevelForLength(uint32_t length) {
  int zoom = 1;
  while (uint64_t(kPairsInSegment) << zoom < length) ++zoom;
  return zoom;
}

// What the module tells -----------------------------------------------------------------------------------------------

void WaveCache::updateForNewWaveform(uint32_t length) {
  static int lastSerial = 0;
  serial_ = ++lastSerial;
  // A picture that has not arrived is overwritten, not kept, so that several quick changes leave
  // the last drawable one in place.
  if (picture_.hasArrived() || !picture_.length) previous_ = std::move(picture_);
  picture_ = {length, calcMaxZoomLevelForLength(length), {}};
  if (length) requestWaveSegment({picture_.maxZoomLevel, 0});
  changed_();
}

void WaveCache::updateWaveCacheFromStart(uint32_t start, uint32_t size, uint32_t totalSize) {
  if (totalSize != picture_.length || (start == 0 && size == totalSize)) return updateForNewWaveform(totalSize);
  const Frames change{start, std::min<uint64_t>(uint64_t(start) + size, totalSize)};
  if (change.first >= change.end) return;
  // Touched segments out of view are dropped and asked for whole when next needed. The coarsest
  // stays, because hasArrived() depends on it.
  std::erase_if(picture_.segments, [&](const auto& entry) {
    const auto& [key, pairs] = entry;
    if (change.end <= key.firstFrame() || change.first >= key.endFrame()) return false;
    // One that is on its way may have been drawn before the change.
    const bool keep = key.zoom == picture_.maxZoomLevel || pairs.empty() || segmentIsVisible(key);
    if (keep) requestWaveUpdate(key, change);
    return !keep;
  });
}

bool WaveCache::segmentIsVisible(Key key) const {
  return key.zoom == currZoomLevel_ && key.firstFrame() < visible_.end && key.endFrame() > visible_.first;
}

void WaveCache::requestWaveSegment(Key key) {
  // The empty entry marks the segment as asked for, so repeated drawing sends no second request.
  if (picture_.segments.try_emplace(key).second) ask_({serial_, key.zoom, key.segment});
}

// Whole pairs only: half a pair would replace what the other half had found.
void WaveCache::requestWaveUpdate(Key key, Frames change) {
  // At zoom 2, frames 5 to 9 (end excluded) widen to 4 to 12, which is two pairs.
  const uint64_t first = std::max(change.first >> key.zoom << key.zoom, key.firstFrame());
  const uint64_t end = std::min((((change.end - 1) >> key.zoom) + 1) << key.zoom, key.endFrame());
  ask_({serial_, key.zoom, key.segment, uint32_t(first), uint32_t(end - first)});
}

void WaveCache::take(const Request& request, std::span<const float> values) {
  const auto found = picture_.segments.find({request.zoom, request.segment});
  // The segment may have been dropped since it was asked for.
  if (request.serial != serial_ || found == picture_.segments.end()) return;
  auto& [key, pairs] = *found;
  if (!request.isUpdate()) pairs.assign(kPairsInSegment, {});
  uint64_t place = request.isUpdate() ? (request.firstFrame - key.firstFrame()) >> key.zoom : 0;
  for (size_t i = 0; i + 1 < values.size() && place < pairs.size(); i += 2) pairs[place++] = {values[i], values[i + 1]};
  if (picture_.hasArrived()) previous_ = {};
  changed_();
}

// Filling a view ------------------------------------------------------------------------------------------------------

void WaveCache::fill(std::span<Extremes> columns, wave::ZoomRange range) {
  visible_ = picture_.framesOf(range);
  currZoomLevel_ = picture_.zoomLevelFor(visible_, columns.size());
  for (Key key{currZoomLevel_, int((visible_.first >> currZoomLevel_) / kPairsInSegment)};
       key.firstFrame() < visible_.end; ++key.segment)
    requestWaveSegment(key);
  // The picture shown may be the previous one, with another length, so frames and level are worked
  // out anew.
  const Frames frames = shown().framesOf(range);
  shown().fill(columns, frames, shown().zoomLevelFor(frames, columns.size()));
}

void WaveCache::fillOverview(std::span<Extremes> columns) const {
  shown().fill(columns, shown().framesOf({}), shown().maxZoomLevel);
}

const WaveCache::Extremes* WaveCache::Picture::pairsOf(Key key) const {
  const auto found = segments.find(key);
  return found == segments.end() || found->second.empty() ? nullptr : found->second.data();
}

// At least one, unless there are none.
WaveCache::Frames WaveCache::Picture::framesOf(wave::ZoomRange range) const {
  if (!length) return {};
  range = wave::ZoomRange::held(range.start, range.end);
  const auto frameAt = [this](double percent) { return uint64_t(percent * length / 100); };
  const uint64_t first = std::min<uint64_t>(frameAt(range.start), length - 1);
  return {first, std::clamp<uint64_t>(frameAt(range.end), first + 1, length)};
}

// The coarsest level that still has more than one pair for each column.
int WaveCache::Picture::zoomLevelFor(Frames frames, size_t columns) const {
  // With 10000 frames, 500 columns and enough levels this stops at 4: 500 << 4 is 8000, but 500 <<
  // 5 is 16000.
  int zoom = 1;
  while (zoom < maxZoomLevel && uint64_t(columns) << (zoom + 1) < frames.end - frames.first) ++zoom;
  return zoom;
}

WaveCache::Extremes WaveCache::Picture::extremesOf(Frames frames, int zoom) const {
  // Starting from zero keeps zero between low and high, and gives a flat line where no level has
  // data.
  Extremes all;
  const auto add = [&all](Extremes more) { all = {std::min(all.low, more.low), std::max(all.high, more.high)}; };
  for (uint64_t first = frames.first; first < frames.end;) {
    const Key key{zoom, int((first >> zoom) / kPairsInSegment)};
    const uint64_t end = std::min(frames.end, key.endFrame());
    if (const Extremes* pairs = pairsOf(key))
      for (uint64_t pair = first >> zoom; pair <= (end - 1) >> zoom; ++pair) add(pairs[pair % kPairsInSegment]);
    else if (zoom < maxZoomLevel)
      add(extremesOf({first, end}, zoom + 1));
    first = end;
  }
  return all;
}

void WaveCache::Picture::fill(std::span<Extremes> columns, Frames frames, int zoom) const {
  const auto frameAt = [&](size_t column) {
    return frames.first + (frames.end - frames.first) * column / columns.size();
  };
  for (size_t column = 0; column < columns.size(); ++column) {
    const uint64_t first = frameAt(column);
    // With fewer frames than columns, neighbours share a frame instead of getting an empty piece.
    columns[column] = extremesOf({first, std::max(frameAt(column + 1), first + 1)}, zoom);
  }
}
