#pragma once
#include <algorithm>
#include <cstdint>
#include <span>
#include <vector>

#include "model/runtime/base/class.h"
#include "model/runtime/base/namespaces.h"

namespace quarlo_event {
class MidiEvent;
}

namespace quarlo_model {

class EngineContext;
class RenderContext;
class SamplePages;

// The data of a port, one element for each control frame: a float (CV), the first of a chain of events (MIDI), a beat
// position (clock). Audio buffers follow below. Element 0 is always the first of the current part of the pass.
class MediaBuffer : public Class<MediaBuffer, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("mdbf"), "MediaBuffer", "MediaBuffer"};
  static MediaBuffer* newBuffer(MemoryManager* mm, unsigned portType, unsigned elementSize, unsigned count);
  void fields(Fields&) override;

  unsigned getType() const { return portType_; }
  unsigned getElementSize() const { return elementSize_; }
  unsigned getRawNumElements() const { return rawNumElements_; }
  unsigned getNumActiveElements() const { return numActiveElements_; }
  void setNumActiveElements(unsigned n) {
    if (n <= rawNumElements_) numActiveElements_ = n;
  }

  float* cv() const { return reinterpret_cast<float*>(window_); }
  double* beats() const { return reinterpret_cast<double*>(window_); }
  quarlo_event::MidiEvent** midi() const { return reinterpret_cast<quarlo_event::MidiEvent**>(window_); }

  std::span<quarlo_event::MidiEvent*> wholeMidi();  // of all parts of a pass; none: it holds another kind
  void clearWholeMidi();

  virtual void adjustBuffers(const RenderContext&);  // moves the window to the current part of the pass
  virtual void zeroBufferData();                     // of the window; MIDI events are let go
  virtual void zeroBufferData(unsigned count);       // its first elements
  bool isEmpty() const;                              // MIDI: no event in the window
  bool isFull() const { return writeIndex_ >= numActiveElements_; }
  void resetCopy() { writeIndex_ = 0; }
  unsigned getWriteIndex() const { return writeIndex_; }  // elements that copyFrom() has appended
  void setWriteIndex(unsigned n) { writeIndex_ = std::min(n, rawNumElements_); }
  // Appends from the source's window, `first` on, as much as fits; MIDI events as clones. Answers how many elements.
  virtual unsigned copyFrom(const MediaBuffer& source, const RenderContext&, unsigned first);
  virtual void addFrom(const MediaBuffer& source);  // the window: values are summed, MIDI events added as clones
  virtual float getFirstFloatValue() const { return portType_ == kCvPort && numActiveElements_ ? cv()[0] : 0; }

 protected:
  void deInit() override;
  uint32_t portType_ = 0, elementSize_ = 4, rawNumElements_ = 0, numActiveElements_ = 0, writeIndex_ = 0;
  std::vector<uint8_t, PoolAllocator<uint8_t>> block_;
  uint8_t* window_ = nullptr;
};

// Puts a new event behind those of a slot. One that is in a buffer already belongs there: add its clone.
void addMidiEvent(quarlo_event::MidiEvent*& slot, quarlo_event::MidiEvent* event);

// Audio: a run of floats for each channel.
class MediaBufferAudio : public Class<MediaBufferAudio, MediaBuffer> {
 public:
  static constexpr ClassInfo kClass{typeCode("mbad"), "MediaBufferAudio", "MediaBufferAudio"};
  static constexpr unsigned kMaxChannels = 12;
  static MediaBufferAudio* newBuffer(MemoryManager* mm, unsigned frames, unsigned channels, bool lock = false);
  static MediaBufferAudio* newAudioBuffer(MemoryManager* mm, const EngineContext*, unsigned channels);  // for a pass
  void fields(Fields&) override {}

  unsigned getNumChannels() const { return numChannels_; }
  float* channel(unsigned i) const { return channels_[i]; }  // of the current part of the pass
  std::span<float> frames(unsigned i) const { return {channels_[i], numActiveElements_}; }

  // Lets the buffer stand for samples that belong to somebody else, such as the device's; none: its own again.
  void setExternalBuffer(std::span<float* const> channels);

  void adjustBuffers(const RenderContext&) override;
  void adjustBuffers(unsigned frames, unsigned offset);
  void sanitize(unsigned frames);  // so many frames from where the window begins, whatever was made of its length
  void zeroBufferData() override;
  void zeroBufferData(unsigned frames) override;
  unsigned copyFrom(const MediaBuffer& source, const RenderContext&, unsigned first) override;
  unsigned copyFrom2(const MediaBufferAudio& source, unsigned start, unsigned end);
  void addFrom(const MediaBuffer& source) override;
  float getFirstFloatValue() const override { return numChannels_ && numActiveElements_ ? channels_[0][0] : 0; }

  // How many zones of a sampler play it.
  int getZoneRefCount() const { return zoneRefCount_; }
  void setZoneRefCount(int count) { zoneRefCount_ = count; }
  void incrementZoneRefCount() { ++zoneRefCount_; }
  void decrementZoneRefCount();

 protected:
  void allocate(unsigned frames, unsigned channels, bool lock);  // without memory: 0 frames
  void showSamplesOf(const MediaBufferAudio&);                   // that are in pages
  void deInit() override;

 private:
  // Those of ports and recordings come from the domain's pools and can be made on the render thread, long takes from
  // the system.
  static constexpr size_t kMaxPooledBytes = 1 << 17;
  void setOwnBuffer();
  float* samples_ = nullptr;      // all channels, one after the other
  SamplePages* pages_ = nullptr;  // where they lie; null: in the domain's pools
  unsigned numChannels_ = 0, ownChannels_ = 0;
  int zoneRefCount_ = 0;
  float* bases_[kMaxChannels] = {};
  float* channels_[kMaxChannels] = {};
};

}  // namespace quarlo_model
