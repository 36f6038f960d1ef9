/*
 * Renders a sampler's voice in pieces, each by one head alone or by two in a cross-fade. On a
 * note's first block render puts the active head at its entry, then it loops: renderAlone plays up
 * to a seam, a jump or the end and may set fade_, and crossFade mixes in the other head and swaps
 * the two when it is done. Changes during a note are noted in moved_, next_ and scrub_ and picked
 * up between pieces. With a source_ set, that buffer is copied instead.
 */
#include "model/nodes/voices/audio_sample_node.h"

#include <algorithm>
#include <cmath>

#include "model/music/units.h"
#include "model/nodes/audio_channels.h"
#include "platform/vector.h"

namespace quarlo_node {

AudioSampleNode* AudioSampleNode::newAudioSampleNode(MemoryManager* mm, NodeGraph* graph, Node* tuneMod, Node* xfadeMod,
                                                     bool pitchTimeMode) {
  AudioSampleNode* node = make(mm);
  node->init(graph);
  node->setNumChannels(2);
  node->tuneMod_ = tuneMod;
  node->xfadeMod_ = xfadeMod;
  // Has to be known before offlineSetup, which prepares the heads for pitch and time only in this
  // mode.
  node->pitchTimeMode_ = pitchTimeMode;
  return node;
}

void AudioSampleNode::fields(Fields& f) {
  Node::fields(f);
  for (Ref<Node>* source : {&tuneMod_, &xfadeMod_}) f.own(*source);
  f.own(cvBuffer_);
  f.own(otherOutput_);
  f.own(source_);
  f.own(buffer_);
  f.own(next_);
  for (VarTapNode& head : heads_) head.fields(f);
}

void AudioSampleNode::offlineSetup(EngineContext* context) {
  Node::offlineSetup(context);
  reinitializeBuffers(context);
  if (pitchTimeMode_)
    for (VarTapNode& head : heads_) head.setupTimePitch(context->sampleRate);
}

void AudioSampleNode::reinitializeBuffers(EngineContext* context) {
  cvBuffer_ = newCvBuffer(context);
  otherOutput_ = newAudioBuffer(context, 2);
  engineRate_ = context->sampleRate;
}

void AudioSampleNode::reset() {
  // With begun_ false, the next render places the active head afresh. A scrub set before this call
  // is dropped, so one meant for the new note has to follow it.
  begun_ = ended_ = false;
  fade_.reset();
  scrub_.reset();
}

void AudioSampleNode::nodeIsFree(SynthNode*) {
  // A free voice lets go of its buffers, those of the heads too. The length becomes 0, so render
  // does nothing until a new buffer is set.
  setMediaBufferAudio(nullptr);
  source_ = nullptr;
  for (VarTapNode& head : heads_) head.setMediaBufferAudio(nullptr);
}

// Buffer and bounds ---------------------------------------------------------------------------------------------------

void AudioSampleNode::setMediaBufferAudio(MediaBufferAudioNg* buffer) {
  buffer_ = buffer;
  next_ = nullptr;
  // The length is taken once. If the buffer grows later, the new frames stay out of reach until
  // quickFadeToBuffer brings in the new length.
  length_ = buffer ? buffer->getNumActiveElements() : 0;
}

void AudioSampleNode::quickFadeToBuffer(MediaBufferAudioNg* buffer) {
  // With no head playing from a buffer, or nothing to fade to, the change is made at once.
  if (source_ || !begun_ || !buffer || !buffer->getNumActiveElements()) {
    begun_ = false;
    fade_.reset();
    return setMediaBufferAudio(buffer);
  }
  // Asking for the buffer that already plays, at an unchanged length, also takes back a change
  // that was still waiting.
  next_ = buffer == buffer_ && buffer->getNumActiveElements() == length_ ? nullptr : buffer;
}

void AudioSampleNode::setScrub(float percent) { scrub_ = percent; }

double AudioSampleNode::frameAt(float percent) const {
  return std::floor(double(length_) * music::limitValue(percent, 0, 100) / 100);
}

TapNode::Loop AudioSampleNode::loop() const {
  // The loop keeps at least one frame, whatever the percentages. With 1000 frames, a start of 50
  // and an end of 20 give 500 to 501.
  const double start = std::min(frameAt(bounds_.loopStart), std::max(double(length_) - 1, 0.0));
  return {start, std::max(frameAt(bounds_.loopEnd), start + 1), looping_};
}

// Where a note begins.
double AudioSampleNode::entry() const {
  const double last = loop().end - 1;
  return direction_ < 0 ? last : std::min(frameAt(bounds_.sampleStart), last);
}

bool AudioSampleNode::isOutside(double position) const {
  // The stretch between the sample's start and the loop counts as inside when playing forwards.
  // With a start at 100 and a loop from 400 to 800, position 200 is inside; backwards the entry is
  // 799, so 200 is outside.
  const TapNode::Loop bounds = loop();
  return position >= bounds.end || position < std::min(bounds.start, entry());
}

double AudioSampleNode::distanceToEnd(const VarTapNode& head) const {
  // Measured by the head's own loop, which may be older than bounds_. In a loop from 100 to 200, a
  // head at 199 has 1 frame to go forwards and 100 backwards.
  return direction_ < 0 ? head.getVoiceIndex() - head.getLoop().start + 1 : head.getLoop().end - head.getVoiceIndex();
}

// 0: the head wraps by itself. A unit for pitch and time takes too long to fill to start anew many times in a block.
double AudioSampleNode::seamFrames(const VarTapNode& head) const {
  constexpr double kShortestStretchedLap = 2048;
  const double length = head.getLoop().end - head.getLoop().start, speed = std::abs(head.getPhaseInc());
  const double seam = std::min(std::ceil(modulatedCrossFade_ * 0.5 * length), std::floor(length / 2));
  // A loop of 1000 frames with a cross-fade of 0.25 has a seam of 125. In the pitch and time mode
  // at speed 1, its lap of 875 is under 2048, so the head wraps by itself.
  const bool tooShort = seam <= speed || (pitchTimeMode_ && length - seam < kShortestStretchedLap * speed);
  return looping_ && !tooShort ? seam : 0;
}

float AudioSampleNode::playbackIndex() const {
  // From the middle of a fade on, the other head is the louder one and gives the position.
  return float(begun_ ? heads_[active_ != (fade_ && fade_->mix >= 0.5)].getVoiceIndex() : entry());
}

// Rendering -----------------------------------------------------------------------------------------------------------

float AudioSampleNode::firstValueOf(Node* source, RenderContext* context) {
  const bool modulates = source && context->controlFrames && source->outputIsNonZero();
  // Both control sources share cvBuffer_, so the first value is taken out before the next call
  // overwrites it.
  const float* values = modulates ? renderOptionalCv(source, context, cvBuffer_) : nullptr;
  return values ? values[0] : 0;
}

// In double precision, so that at the base note a buffer plays sample for sample.
void AudioSampleNode::updateCurrFreq(float tuneOffset, float crossFadeOffset) {
  // 240 semitones are a factor of 2 to the 20th. The limit keeps the increment finite and above 0
  // in size, as other methods divide by it.
  constexpr float kWidestInterval = 240;
  const double semitones =
      music::limitValue(note_ - baseNote_ + coarseTune_ + tuneOffset, -kWidestInterval, kWidestInterval);
  modulatedCrossFade_ = music::limitValue(crossFade_ + crossFadeOffset, 0, 1);
  const bool isInLoop = looping_ && playbackIndex() >= float(loop().start);
  // With a cross-fade of 0.25, a loop of 1000 frames repeats after 875. At 0.875 of the speed a
  // lap again takes as long as 1000 frames did.
  const double keepsLap = isInLoop && constLoopPitch_ ? 1 - 0.5 * modulatedCrossFade_ : 1;  // the seam shortens it
  const double increment = direction_ * std::exp2(semitones / 12) * keepsLap * fileRate_ / engineRate_;
  // The head that is fading out gets the new pitch as well, so the two don't drift apart in a
  // fade.
  for (VarTapNode& head : heads_) {
    head.setPhaseIncAndSemitoneTune(increment, semitones);
    head.setSpeed(speed_);
  }
}

void AudioSampleNode::place(VarTapNode& head, double position) {
  head.setMediaBufferAudio(buffer_);
  head.setLoop(loop());
  head.setVoiceIndex(isOutside(position) ? entry() : position);
  // This head now has the newest bounds, and it is or will become the active one.
  moved_ = false;
}

bool AudioSampleNode::startJump() {
  std::optional<double> target;
  if (next_) {
    // The place is worked out with the old length, before the next line replaces it: frame 300 of
    // 1000 becomes frame 600 of 2000.
    const double part = active().getVoiceIndex() / length_;
    setMediaBufferAudio(next_);
    target = std::floor(part * length_);
  }
  if (scrub_) target = frameAt(*std::exchange(scrub_, {}));
  // Moved bounds cause a jump only if they leave the head outside. Otherwise it plays on and just
  // gets the new loop below.
  if (!target && moved_ && isOutside(active().getVoiceIndex())) target = entry();
  if (target) {
    place(other(), *target);
    // An endless span adds nothing to the step in crossFade, so the quick length alone sets the
    // pace.
    fade_ = {0, HUGE_VAL, true};
  } else if (std::exchange(moved_, false)) {
    active().setLoop(loop());
  }
  return target.has_value();
}

// A one-shot fades out towards its end, and is silent behind it.
void AudioSampleNode::play(VarTapNode& head, const Block& block, unsigned frames) {
  // Taken before the head renders and moves on. With 100 frames left and a fade of 64, the gain
  // starts to fall at frame 36, is 0.5 at 68 and 0 at 100.
  const double framesLeft = distanceToEnd(head) / std::abs(head.getPhaseInc()), fade = std::max(quickFrames_, 1.f);
  head.render(block.left, block.right, frames, block.passFrames);
  if (head.getLoop().wraps) return;
  for (auto i = unsigned(std::clamp(framesLeft - fade, 0.0, double(frames))); i < frames; ++i) {
    const auto gain = float(std::clamp((framesLeft - i) / fade, 0.0, 1.0));
    block.left[i] *= gain;
    block.right[i] *= gain;
  }
}

unsigned AudioSampleNode::renderAlone(const Block& block) {
  // No frames are done here, but fade_ is now set, so render goes on with crossFade at the same
  // frame.
  if (startJump()) return 0;
  const double seam = seamFrames(active()), speed = std::abs(active().getPhaseInc()),
               distance = distanceToEnd(active());
  // A head at 700 in a loop from 0 to 1000 with a seam of 125 plays 175 frames at speed 1. If it
  // wraps by itself, there is no limit.
  const double toGo = looping_ && seam == 0 ? HUGE_VAL : std::max(std::ceil((distance - seam) / speed), 0.0);
  // There it gets another pitch.
  const double toLoop = std::ceil((active().getLoop().start - active().getVoiceIndex()) / speed);
  // Stopping at the loop's start lets render call updateCurrFreq before the next piece, so the
  // loop's pitch begins on that frame.
  const bool entersLoop = constLoopPitch_ && looping_ && !pitchTimeMode_ && direction_ > 0 && toLoop > 0;
  const auto frames = unsigned(std::min({toGo, double(block.frames), entersLoop ? toLoop : HUGE_VAL}));
  play(active(), block, frames);
  if (toGo > frames) return frames;
  ended_ = !looping_;
  if (ended_) return frames;

  // What the head is past the seam's beginning, the other is into the loop. If a bound has moved the seam over the
  // head, the fade is squeezed into the rest of the way.
  const double rest = distance - frames * speed, past = seam - rest;
  const bool squeezed = past > 2 * speed;
  // With a distance of 300, a seam of 125 and speed 1.5, 117 frames are played and 124.5 are left.
  // The head is 0.5 past the seam's beginning, so the other starts 0.5 into the loop and the mix
  // at 0.004.
  const double lead = squeezed ? 0 : past;
  const TapNode::Loop bounds = loop();
  place(other(), direction_ < 0 ? bounds.end - 1 - lead : bounds.start + lead);
  fade_ = {lead / seam, squeezed ? std::max(rest, speed) : seam, false};
  return frames;
}

unsigned AudioSampleNode::crossFade(const Block& block) {
  // A waiting change doesn't cut into a running fade. It only hurries it, and startJump takes it
  // up afterwards.
  fade_->quick |= next_ || scrub_ || (moved_ && (!looping_ || isOutside(other().getVoiceIndex())));
  // The mix gained in one frame, by the faster of the two. At speed 1 a span of 125 gives 0.008,
  // and a quick length of 64 gives 0.015625.
  const double step = std::max(std::abs(active().getPhaseInc()) / fade_->span,
                               fade_->quick ? 1 / std::max<double>(quickFrames_, 1) : 0);
  // At least one frame is done, so render's loop moves on even when a fade starts out complete.
  const double toGo = std::max(std::round((1 - fade_->mix) / step), 1.0);
  const auto frames = unsigned(std::min(toGo, double(block.frames)));
  const Block second{otherOutput_->channel(0), otherOutput_->channel(1), frames, block.passFrames};
  play(active(), block, frames);
  play(other(), second, frames);
  for (unsigned i = 0; i < frames; ++i) {
    const auto mix = float(std::min(fade_->mix + step * i, 1.0));
    block.left[i] += (second.left[i] - block.left[i]) * mix;
    block.right[i] += (second.right[i] - block.right[i]) * mix;
  }
  fade_->mix += step * frames;
  if (toGo == frames) {
    fade_.reset();
    // The head that has faded out gives up its buffer before the swap, while active() still means
    // that head.
    active().setMediaBufferAudio(nullptr);
    active_ = !active_;
  }
  return frames;
}

MediaBuffer* AudioSampleNode::render(RenderContext* context, MediaBuffer* offer) {
  MediaBufferAudio* out = asAudio(offer);
  const unsigned frames = context->audioFrames;
  if (!out || out->getNumChannels() < 2) return offer;
  if (source_) {  // a note that begins inside the block renders only the rest of it
    // Takes the last frames of the source: with 512 in it and 200 to render, it copies from 312
    // on. A source that is too short leaves the output as it was.
    if (const unsigned whole = source_->getNumActiveElements(); whole >= frames)
      for (unsigned c = 0; c < 2; ++c)
        std::copy_n(channelOrLast(*source_, c) + whole - frames, frames, out->channel(c));
    return offer;
  }
  if (!length_) return offer;

  constexpr float kTuneSemitones = 24, kCrossFadeAmount = 0.5f;
  const float tune = firstValueOf(tuneMod_, context) * kTuneSemitones,
              seam = firstValueOf(xfadeMod_, context) * kCrossFadeAmount;
  // A scrub that came before the first block sets the starting place directly, without a fade.
  if (!std::exchange(begun_, true)) place(active(), scrub_ ? frameAt(*std::exchange(scrub_, {})) : entry());

  const Block block{out->channel(0), out->channel(1), frames, frames};
  for (unsigned done = 0; done < frames && !ended_;) {
    // Once a block is enough for the pitch, unless it depends on whether the head has reached the
    // loop, which may change between pieces.
    if (!done || constLoopPitch_) updateCurrFreq(tune, seam);
    done += fade_ ? crossFade(block.from(done)) : renderAlone(block.from(done));
  }
  if (velocityGain_ != 1)
    for (float* samples : {block.left, block.right}) platform::scale(samples, samples, velocityGain_, frames);
  if (ended_ && ampEnvelope_) ampEnvelope_->abortEnvHardStop();
  return offer;
}

}  // namespace quarlo_node
