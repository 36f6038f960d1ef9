/*
 * Plays notes on a fixed set of voices and sums their sound. A note-on moves a voice from free_ to
 * active_; at the limit another note may have to be aborted, and a note that finds no free voice
 * lines up in waiting_. A voice that falls silent comes back through nodeIsFree, which hands it to
 * the first waiting note or returns it to free_.
 */
#include "model/nodes/voices/poly_node.h"

#include <algorithm>

#include "model/nodes/audio_channels.h"
#include "platform/vector.h"

namespace quarlo_node {

PolyNode* PolyNode::newPolyNode(MemoryManager* mm, NodeGraph* graph) {
  PolyNode* node = make(mm);
  node->init(graph);
  return node;
}

void PolyNode::offlineSetup(EngineContext* context) {
  Node::offlineSetup(context);
  if (!mediaBuffer_) mediaBuffer_ = newAudioBuffer(context, 2);
}

void PolyNode::addSynthNode(SynthNode* voice) {
  voices_.push_back(voice);
  free_.push_back(voice);
  // A voice is in active_ once at most, so this room lets all voices sound without an allocation
  // while notes play.
  active_.reserve(voices_.capacity());
  waiting_.reserve(voices_.capacity());
}

void PolyNode::handleMidiEvent(MidiEvent* event, unsigned slot) {
  if (event->isNoteOnEquivalent()) {
    noteOn(event, slot);
  } else if (event->isNoteOffEquivalent()) {
    noteOff(event, slot);
  }
}

void PolyNode::noteOn(MidiEvent* event, unsigned slot) {
  const float note = event->getNoteNum();
  // Written as a negation so that a NaN is turned away too.
  if (!(note >= float(minNote_) && note <= float(maxNote_))) return;
  if (choked_) choked_->abortAll(slot);
  if (!makeRoom(slot)) return;
  if (!free_.empty()) {
    SynthNode* voice = free_.back();
    free_.pop_back();
    return startNote(voice, event, slot);
  }
  // The slot is not kept: nodeIsFree starts the note at slot 0 once a voice has faded.
  waiting_.push_back({event->getChannelExt(), note, event->getVelocity(), event->getZone()});
}

// What gives way is the oldest note whose key is up already, else the newest. False: all are on their way out.
bool PolyNode::makeRoom(unsigned slot) {
  const auto sounds = [](const SynthNode* voice) { return !voice->isAborted(); };
  const size_t limit = numVoices_ ? numVoices_ : voices_.size();
  // Aborted voices stay in active_ while they fade but no longer count; waiting notes do, as each
  // will need a voice.
  if (size_t(std::ranges::count_if(active_, sounds)) + waiting_.size() < limit) return true;
  const auto rings = [&](const SynthNode* voice) { return sounds(voice) && voice->isReleased(); };
  if (const auto oldest = std::ranges::find_if(active_, rings); oldest != active_.end())
    return (*oldest)->abort(slot), true;
  // With a limit of 4, 6 voices and 4 held keys, two voices are free, so a fifth key takes one and
  // nothing is cut. A sixth finds one left and aborts the newest note instead.
  if (limit > 1 && free_.size() > 1) return true;
  const auto newest = std::find_if(active_.rbegin(), active_.rend(), sounds);
  if (newest == active_.rend()) return false;
  (*newest)->abort(slot);
  return true;
}

// Whatever the range is by now: a preset may have moved it under a held note.
void PolyNode::noteOff(MidiEvent* event, unsigned slot) {
  const float note = event->getNoteNum();
  const auto isMeant = [note, zone = event->getZone()](float number, int itsZone) {
    return number == note && (zone == SynthNode::kNoZone || zone == itsZone);
  };
  // One note-off ends all matching voices that are not released yet, but at most one waiting note.
  for (size_t i = 0; i < active_.size(); ++i) {
    SynthNode* voice = active_[i];
    if (isMeant(voice->getNoteNum(), voice->getZone()) && !voice->isReleased()) endNote(voice, event, slot);
  }
  const auto unplayed = std::ranges::find_if(
      waiting_, [&](const WaitingNote& next) { return isMeant(next.note, next.zone) && !next.hasEnded; });
  if (unplayed == waiting_.end()) return;
  unplayed->hasEnded = true;
  if (!playsEndedNotes_) waiting_.erase(unplayed);
}

void PolyNode::startNote(SynthNode* voice, MidiEvent* event, unsigned slot) {
  // Must come first, as it clears the flags and the start slot that are set below. The caller has
  // already taken the voice out of free_.
  voice->reset();
  voice->setNoteNum(event->getNoteNum());
  if (event->getChannelExt() == kZoneTriggerChannel) voice->setFlags(SynthNode::kTellsOwner);
  voice->setZone(event->getZone());
  active_.push_back(voice);
  if (owner_) owner_->prepareSynthNodeNoteOn(voice, event);
  voice->setCvRenderOffset(slot);
}

void PolyNode::endNote(SynthNode* voice, MidiEvent* event, unsigned slot) {
  // The delay has to be in place before the owner gets to release the envelopes.
  voice->willBeReleasedAt(slot);
  if (owner_) owner_->prepareSynthNodeNoteOff(voice, event);
}

bool PolyNode::hasNoteOfZone(int zone) const {
  return std::ranges::any_of(active_,
                             [=](SynthNode* voice) { return voice->getZone() == zone && !voice->isAborted(); }) ||
         std::ranges::count(waiting_, zone, &WaitingNote::zone);
}

void PolyNode::abortAll(unsigned slot) {
  waiting_.clear();
  for (SynthNode* voice : active_) voice->abort(slot);
}

void PolyNode::reset() {
  // Must precede the hard stops: each ends in nodeIsFree, which would start a waiting note at
  // once.
  waiting_.clear();
  for (SynthNode* voice : voices_) {
    // Also clears kTellsOwner, so the owner is not told of these ends.
    voice->reset();
    voice->abortHardStop();
  }
}

void PolyNode::deactivateSynthNode(SynthNode* voice) {
  // Keeps the order of the others, on which makeRoom relies to find the oldest and the newest.
  std::erase(active_, voice);
  voice->setZone(SynthNode::kNoZone);
}

void PolyNode::nodeIsFree(SynthNode* voice) {
  // The owner hears of it while the voice still has its zone and its place in active_.
  if (owner_ && (voice->getFlags() & SynthNode::kTellsOwner)) owner_->synthNodeDone(voice);
  deactivateSynthNode(voice);
  if (waiting_.empty()) return free_.push_back(voice);
  const WaitingNote next = waiting_.front();
  waiting_.erase(waiting_.begin());
  MidiEvent* event = MidiEvent::newNoteOnEvent(mm(), next.channel, next.note, next.velocity);
  event->setChannel(next.channel);
  event->setZone(next.zone);
  startNote(voice, event, 0);
  // The key went up during the wait. The voice has not sounded yet, so willBeReleasedAt turns slot
  // 0 into a delay of 1.
  if (next.hasEnded) endNote(voice, event, 0);
}

// Walks the list of all voices, which stays as it is when one of them ends.
MediaBuffer* PolyNode::render(RenderContext* context, MediaBuffer* offer) {
  MediaBufferAudio *out = asAudio(offer), *mix = asAudio(mediaBuffer_);
  if (!out || !mix) return offer;
  const unsigned frames = context->audioFrames;
  silenceAudio(*out, frames);
  if (active_.empty() || !frames) return offer;
  for (SynthNode* voice : voices_) {
    if (!voice->isRunning()) continue;
    // Voices add into the buffer they are offered, so the previous voice must be wiped first.
    silenceAudio(*mix, frames);
    voice->render(context, mix);
    for (unsigned c = 0; c < out->getNumChannels(); ++c) platform::add(out->channel(c), channelOrLast(*mix, c), frames);
  }
  return offer;
}

}  // namespace quarlo_node
