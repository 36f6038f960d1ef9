/*
 * Mixes four inputs by giving each an input node and a pan and volume strip, all of which render
 * into the one output buffer. Levels and mutes are read afresh in every block, so no hook has to
 * pass on changes. The channel names live apart from the parameters: they are stored, copied and
 * reached as a property.
 */
#include "model/modules/audio/audio_mixer.h"

#include "model/runtime/base/values.h"

namespace quarlo_module {

using namespace quarlo_node;

void AudioMixer::initSelf() {
  ModuleType::initSelf();
  clearNames();
}

void AudioMixer::clearNames() {
  names_ = ArrayList::newArray(mm(), kChannels);
  // Setting the last entry, index 3, makes the list reach over all channels, with null for a
  // channel that has no name.
  names_->set(kChannels - 1, nullptr);
}

void AudioMixer::fields(Fields& f) {
  ModuleType::fields(f);
  f.segment();
  f.ref(names_);
}

void AudioMixer::subObjects(Fields& f) {
  ModuleType::subObjects(f);
  f.ref(names_);
}

void AudioMixer::wasRead() {
  ModuleType::wasRead();
  // What was read may have left no list, but getProperty() and setProperty() use names_ without
  // asking.
  if (!names_) clearNames();
}

void AudioMixer::copyFrom(Object* source) {
  ModuleType::copyFrom(source);
  // A list of its own, so that renaming a channel in one mixer doesn't rename it in the other.
  names_ = cloneOf(as<AudioMixer>(source)->names_);
}

Object* AudioMixer::getProperty(unsigned id, int index, Object* arg) {
  if (id != kPropItemName) return ModuleType::getProperty(id, index, arg);
  // The channel comes from arg if that holds an integer, otherwise from index. The caller gets a
  // copy and can't change the stored name through it.
  return cloneOf(names_->get<String>(unsigned(integerOr(arg, index))));
}

void AudioMixer::setProperty(unsigned id, int index, Object* value, Object* arg) {
  if (id != kPropItemName) return ModuleType::setProperty(id, index, value, arg);
  const unsigned channel = unsigned(integerOr(arg, index));
  // Anything but a string is ignored, and so is a channel out of range: -1 becomes a huge unsigned
  // number and fails the same test as 4.
  if (auto* text = dynamic_cast<String*>(value); text && channel < kChannels) names_->set(channel, text->clone());
}

void AudioMixer::addNodes(EngineContext* context) {
  for (unsigned i = 0; i < kChannels; ++i) {
    inputs_[i] = InputNode::newInputNode(mm(), graph_);
    strips_[i] = PanVolNode::newPanVolNode(mm(), graph_, inputs_[i], nullptr);
    strips_[i]->setPanMode(PanVolNode::kStereoSource);  // which takes a mono one to both sides
  }
}

void AudioMixer::render(RenderContext* context) {
  MediaBufferAudio* out = audioOf(context, kAudioOut);
  // Cleared before the test for bypass, so that leaving early means silence, and before the
  // strips, which share this buffer.
  out->zeroBufferData();
  if (!graph_ || bypassed()) return;
  for (unsigned i = 0; i < kChannels; ++i) {
    inputs_[i]->setMediaBuffer(getAudioBuffer(context, kInputPort, i));
    strips_[i]->setLevels(limitedValue(kVolume, i), limitedValue(kPan, i), intValue(kMute, i));
    strips_[i]->render(context, out);
  }
}

}  // namespace quarlo_module
