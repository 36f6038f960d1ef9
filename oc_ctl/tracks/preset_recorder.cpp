/*
 * Writes what a track plays into its arrangement as clips while recording is on and the track
 * isn't muted. One clip at a time is the take: beginTake opens it at a rounded beat, advance
 * lengthens it as the music passes its end, and other clips give way to it. An insertion is
 * answered later through inserted; until then the take has a negative id, and changes to it are
 * only noted in unanswered_.
 */
#include "oc_ctl/tracks/preset_recorder.h"

#include <algorithm>
#include <cmath>
#include <utility>

void PresetRecorder::setRecording(bool recording, double beat) {
  if (std::exchange(recording_, recording) == recording) return;
  takeId_ = 0;
  beginTake(beat);
}

void PresetRecorder::setMuted(bool muted, double beat) {
  if (std::exchange(muted_, muted) == muted) return;
  // Muting cuts the take at the beat, and a take that would end up empty is deleted. Unmuting
  // finds no take and beginTake opens one.
  if (const auto clip = take(); clip && clip->span.end > std::round(beat))
    reshape(clip->id, {clip->span.start, std::round(beat)});
  takeId_ = 0;
  beginTake(beat);
}

void PresetRecorder::presetChanged(double beat) {
  if (const auto clip = take(); !clip || clip->presetId != track_.playingPresetId()) beginTake(beat);
}

// The take stays whole: after a jump back, what lies ahead in it was played.
void PresetRecorder::located(double beat) {
  takeId_ = 0;
  beginTake(beat);
}

void PresetRecorder::beginTake(double beat) {
  if (!recording_ || muted_) return;
  const double start = std::max(0.0, std::round(beat));
  // The take before has grown ahead of the music: it gives that back.
  if (const auto before = take(); before && before->span.covers(start))
    reshape(before->id, {before->span.start, start});
  takeId_ = 0;
  const int presetId = track_.playingPresetId(), length = track_.lengthOfPreset(presetId);
  if (length <= 0) return;
  const Span span{start, start + length};
  // Before the new take is listed, or it would be in its own way.
  clearRoom(span);
  takeId_ = --lastOwnId_;
  unanswered_.push_back({{takeId_, presetId, span}, span});
  track_.insertRecorded(presetId, span);
}

void PresetRecorder::advance(double beat) {
  const auto clip = take();
  const int length = clip ? track_.lengthOfPreset(clip->presetId) : 0;
  if (length <= 0 || !(beat > clip->span.end)) return;
  // Grows by whole preset lengths: with length 16, end 16 and beat 40, ceil(24 / 16) is 2 and the
  // new end 48.
  const double end = clip->span.end + length * std::ceil((beat - clip->span.end) / length);
  clearRoom({clip->span.end, end});
  reshape(clip->id, {clip->span.start, end});
}

void PresetRecorder::inserted(const Clip& clip) {
  const auto ours = std::ranges::find_if(unanswered_, [&](const Unanswered& waiting) {
    // Compared with the span as sent, because the wanted one may have changed since.
    return waiting.wanted.presetId == clip.presetId && waiting.sent == clip.span;
  });
  if (ours == unanswered_.end()) return;
  const Clip wanted = ours->wanted;
  unanswered_.erase(ours);
  if (takeId_ == wanted.id) takeId_ = clip.id;
  // Catches up on changes made while waiting; a span emptied meanwhile deletes the clip here.
  if (wanted.span != clip.span) reshape(clip.id, wanted.span);
}

// What reaches out of the room keeps that part.
void PresetRecorder::clearRoom(Span room) {
  for (const auto& [id, presetId, span] : allClips()) {
    if (!span.isInTheWayOf(room)) continue;
    // For a room of 8 to 16, a clip at 12 to 20 becomes 16 to 20, one at 4 to 12 becomes 4 to 8,
    // and one at 10 to 14 becomes empty and goes.
    if (span.end > room.end)
      reshape(id, {room.end, span.end});
    else
      reshape(id, {span.start, std::max(span.start, room.start)});
  }
}

void PresetRecorder::reshape(int clipId, Span span) {
  if (clipId > 0) return span.end > span.start ? track_.moveRecorded(clipId, span) : track_.deleteRecorded(clipId);
  for (Unanswered& waiting : unanswered_)
    if (waiting.wanted.id == clipId) waiting.wanted.span = span;
}

std::vector<timeline::Clip> PresetRecorder::allClips() const {
  std::vector<Clip> all = track_.clips();
  for (const Unanswered& waiting : unanswered_)
    if (waiting.wanted.span.end > waiting.wanted.span.start) all.push_back(waiting.wanted);
  return all;
}

// The user can have deleted it.
std::optional<timeline::Clip> PresetRecorder::take() const {
  if (takeId_ == 0) return {};
  const std::vector<Clip> all = allClips();
  const auto found = std::ranges::find(all, takeId_, &Clip::id);
  return found == all.end() ? std::nullopt : std::optional(*found);
}
