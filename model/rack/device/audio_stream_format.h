#pragma once
#include "model/music/units.h"
#include "model/runtime/base/class.h"
#include "model/runtime/base/namespaces.h"

namespace quarlo_model {

// How a device's audio comes, as an object that events can carry.
class AudioStreamFormat : public Class<AudioStreamFormat, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("asfm"), "AudioStreamFormat", "AudioStreamFormat"};
  static AudioStreamFormat* newFormat(MemoryManager* mm) { return make(mm); }
  Object* clone() override { return copy(); }

  double sampleRate = music::kDefaultSampleRate;
  unsigned numChannels = 2, samplesPerBuffer = music::kDefaultBlockFrames;
};

}  // namespace quarlo_model
