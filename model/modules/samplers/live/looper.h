#pragma once
#include <optional>

#include "model/media/media_buffer.h"
#include "model/modules/samplers/looper/record_head.h"

namespace quarlo_module {

using namespace quarlo_model;

// All that a buffer needs only once it records or loops.
class Looper : public Class<Looper, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("lopr"), "Looper", "Looper"};
  void fields(Fields& f) override { f.own(tap); }

  // What the module has acted on of all that the head has done.
  struct Seen {
    unsigned takes = 0, layers = 0, multiplyCount = 0;
    bool taking = false;
  };

  music::RecordHead head;
  Ref<MediaBufferAudio> tap;  // what lay under the head in this part of the pass, in stereo
  Seen seen;
  std::optional<uint64_t> time;  // the engine's, that the head has come to
  unsigned waveUpdateStart = 0;  // the first frame that the waveform on the screen doesn't show yet
};

}  // namespace quarlo_module
