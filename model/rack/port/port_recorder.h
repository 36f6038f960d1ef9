#pragma once
#include <optional>
#include <vector>

#include "model/media/render_context.h"
#include "model/runtime/base/entity.h"

namespace quarlo_model {

class PortMeta;

// Records a port's signal into buffers that travel to the take recorder, which writes them to the disk and sends them
// back empty (see RecordCommand).
class PortRecorder : public Class<PortRecorder, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("prec"), "PortRecorder", "PortRecorder"};
  static constexpr unsigned kNumBuffers = 20, kBufferSize = 4096;
  static PortRecorder* newPortRecorder(MemoryManager*, const PortMeta&, const String* name, entityId owner);
  void fields(Fields&) override;

  String* getRecName() const { return name_; }
  bool isRecording() const { return recording_; }
  void startRecording(const String* sessionPath, unsigned take, double beat);
  void stopRecording(double beat);
  // After each part of a pass, recording or not. `beats`: the song's, for MIDI; null: it has none.
  void record(const MediaBuffer& source, const RenderContext&, const double* beats);
  void recycleBuffer(MediaBuffer*);  // one that came back

 private:
  template <class T>
  using List = std::vector<T, PoolAllocator<T>>;
  enum Step { kStart, kStop, kData };
  void send(Step, Ref<MediaBuffer>, const String* sessionPath, unsigned take, double beat);
  unsigned append(const MediaBuffer& source, const RenderContext&, unsigned first, const double* beats);
  void makeBuffer();
  Ref<MediaBuffer> nextBuffer();

  uint32_t portType_ = 0, portId_ = 0, numChannels_ = 0;
  Ref<String> name_;
  entityId owner_;
  List<Ref<MediaBuffer>> free_;
  unsigned numMade_ = 0;
  Ref<MediaBuffer> current_;
  bool recording_ = false;
  std::optional<double> songBeat_;  // of the last frame in the take
  double jumped_ = 0;               // by so many beats the song has gone back since the take began
};

}  // namespace quarlo_model
