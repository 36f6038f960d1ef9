/*
 * Delays whose length follows the tempo: a stereo echo, and one that bounces between the sides.
 * addNodes of the derived class builds its delay lines through addLine, which records them in
 * lines_. Before each block is rendered, SyncedDelay works out the length in frames from tempo,
 * unit and count, and gives it to all the lines; process sets the levels and renders. Edits and
 * presets don't touch the lines themselves but leave a flag for the next block.
 */
#include "model/modules/audio/effects/synced_delays.h"

#include "model/nodes/audio_channels.h"
#include "model/nodes/mixer_node.h"
#include "model/nodes/pan_vol_node.h"
#include "model/runtime/base/values.h"

namespace quarlo_module {

using namespace quarlo_node;

AudioDelayNode* SyncedDelay::addLine(EngineContext* context, unsigned number, Node* input, unsigned channels,
                                     float seconds) {
  lines_[number] = AudioDelayNode::newAudioDelayNode(mm(), graph_, input);
  lines_[number]->setupDelayBuffer(context, channels, seconds);
  linesAreNew_ = true;
  return lines_[number];
}

Object* SyncedDelay::getProperty(unsigned id, int index, Object* arg) {
  if (id != kPropMaxDelayLength) return AudioEffect::getProperty(id, index, arg);
  // Null until the first block has been rendered, because the longest length depends on its tempo
  // and sample rate.
  return maxLength_ ? quarlo_base::Integer::newInteger(mm(), maxLength_) : nullptr;
}

void SyncedDelay::paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) {
  AudioEffect::paramWasSet(id, index, oldValue, newValue);
  if (id == kLength || id == kBaseUnit) lengthWasEdited_ = true;
}

void SyncedDelay::presetWasSet(unsigned preset) {
  AudioEffect::presetWasSet(preset);
  // A preset's length is no edit, so it is kept even when it is too long for the present tempo.
  // Cleared last, in case the base class's part has set the flag.
  lengthWasEdited_ = false;
}

// Only here are the tempo, the length and its unit known to belong together. The stored length is the musician's: an
// edit that asks for too much is cut, but a slow bar shortens only what sounds.
void SyncedDelay::recalcDelayLength(const RenderContext& context) {
  // At 120 quarter notes a minute and 48000 frames a second, a sixteenth takes 6000 frames, so a
  // length of 3 asks for 18000.
  const double framesPerUnit = music::framesPerDelayUnit(intValue(kBaseUnit), context.sampleRate, context.tempo);
  // The first line speaks for both, as their buffers are equally long. It has to exist by now.
  const music::DelayFit fit = music::fitDelay(intValue(kLength), framesPerUnit, lines_[0]->getDelayBufferLength());
  // Stored and compared in one step, so listeners hear of a new maximum only when it has changed.
  if (std::exchange(maxLength_, fit.maxUnits) != fit.maxUnits)
    notifyProperty(kPropMaxDelayLength, quarlo_base::Integer::newInteger(mm(), maxLength_));
  // The exchange stands first so that the flag is cleared even if the length fits. The maximum
  // must be up to date by here.
  if (std::exchange(lengthWasEdited_, false) && intValue(kLength) > maxLength_)
    setParamById(kLength, 0, maxLength_, {.notify = false});
  for (AudioDelayNode* line : lines_) {
    // AudioDelay has only the first line.
    if (!line) continue;
    line->setSlew(limitedValue(kSlew));
    line->setLengthInSamples(fit.frames);
    if (linesAreNew_) line->reset();  // nothing to glide from
  }
  linesAreNew_ = false;
}

void SyncedDelay::render(RenderContext* context) {
  // There are no lines before the graph is there. This runs before the base class's render, so
  // process already works with this block's length.
  if (graph_) recalcDelayLength(*context);
  AudioEffect::render(context);
}

void AudioDelay::addNodes(EngineContext* context) {
  constexpr float kSeconds = 5;
  addLine(context, 0, addSoundNode(), 2, kSeconds);
}

void AudioDelay::process(RenderContext* context, MediaBufferAudio& sound) {
  lines_[0]->setFeedback(ratioOfPercent(limitedValue(kFeedback)));
  lines_[0]->setWetDryMix(ratioOfPercent(limitedValue(kWetDryMix)));
  lines_[0]->render(context, &sound);
}

// The signal runs in a ring: sum, left line, right line, and back into the sum. Each line is also
// heard through a panner on its own side.
void PingPong::addNodes(EngineContext* context) {
  constexpr float kSeconds = 2;
  const auto panned = [&](Node* input, float pan) {
    PanVolNode* node = PanVolNode::newPanVolNode(mm(), graph_, input, newAudioBuffer(context, 2));
    node->setOutputMode(PanVolNode::kReplaceOutput);
    node->setPan(pan);
    node->reset();
    return node;
  };
  InputNode* dry = addSoundNode();
  // The ring can't be built in one go: its way back in is made first, and is tied to the right
  // line's end once that exists.
  FeedbackInNode* returned = FeedbackInNode::newFeedbackInNode(mm(), graph_);
  Node* sum =
      MixerNode::newMixerNode(mm(), graph_, kAudioRate, 1, MonoSumNode::newMonoSumNode(mm(), graph_, dry), returned);
  // The left line has two readers, the right line and the left panner, so its output is fanned
  // out.
  Node* left = FanoutNode::newFanoutNode(mm(), graph_, kAudioRate, 1, addLine(context, 0, sum, 1, kSeconds));
  FeedbackOutNode* right = FeedbackOutNode::newFeedbackOutNode(mm(), graph_, addLine(context, 1, left, 1, kSeconds),
                                                               newAudioBuffer(context, 1), newAudioBuffer(context, 1));
  returned->setFeedbackOutNode(right);
  Node* wet = MixerNode::newMixerNode(mm(), graph_, kAudioRate, 2, panned(left, -1), panned(right, 1));
  wetDry_ = CrossfadeNode::newCrossfadeNode(mm(), graph_, dry, wet);
  wetDry_->setMediaBuffer(newAudioBuffer(context, 2));
  mixed_ = FanoutNode::newFanoutNode(mm(), graph_, kAudioRate, 2, wetDry_);  // for its buffer: the sound is still read
}

void PingPong::process(RenderContext* context, MediaBufferAudio& sound) {
  // Each pass through a line scales the signal once. At 50 percent the echoes come at 0.5 on the
  // left, 0.25 on the right, then 0.125 on the left again. Both lines exist here, so neither is
  // tested.
  for (AudioDelayNode* line : lines_) line->setInputLevel(ratioOfPercent(limitedValue(kFeedback)));
  wetDry_->setCrossfade(ratioOfPercent(limitedValue(kWetDryMix)));
  // The graph renders into its own buffer, and only then is the sound overwritten.
  spreadAudio(*Node::renderOptionalAudio(mixed_, context, nullptr), sound, context->audioFrames);
}

}  // namespace quarlo_module
