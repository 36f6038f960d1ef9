#pragma once
#include "model/runtime/base/class.h"
#include "model/runtime/base/namespaces.h"

namespace quarlo_model {

// How a device's audio comes, as an object that events can carry.
class AudioStreamFormat : public Class<AudioStreamFormat, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("asfm"), "AudioStreamFormat", "AudioStreamFormat"};
  static AudioStreamFormat* newFormat(MemoryManager* mm) { return make(mm); }
  Object* clone() override { return copy(); }

  double sampleRate = 44100;
  unsigned numChannels = 2, samplesPerBuffer = 512;
};

}  // namespace quarlo_model
