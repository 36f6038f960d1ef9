#pragma once
#include "model/media/media_buffer.h"

namespace quarlo_model {

class VideoModule;

// A video port carries no pixels: its buffer says whom to ask for the picture.
class MediaBufferVideo : public Class<MediaBufferVideo, MediaBuffer> {
 public:
  static constexpr ClassInfo kClass{typeCode("mbvd"), "MediaBufferVideo", "MediaBufferVideo"};
  static MediaBufferVideo* newBuffer(MemoryManager* mm, int width = 0, int height = 0) {
    MediaBufferVideo* buffer = make(mm);
    buffer->portType_ = kVideoPort;
    buffer->rawNumElements_ = buffer->numActiveElements_ = 1;
    buffer->block_.resize(buffer->elementSize_);
    buffer->window_ = buffer->block_.data();
    buffer->width = width;
    buffer->height = height;
    return buffer;
  }
  void fields(Fields&) override {}
  void print() const override { quarlo_base::print("MediaBufferVideo[]"); }

  VideoModule* source = nullptr;  // the module of an output port; not held
  int width = 0, height = 0;      // as wished; no module goes by them
};

}  // namespace quarlo_model
