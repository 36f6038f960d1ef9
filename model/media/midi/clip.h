#pragma once
#include "model/runtime/base/array_list.h"
#include "model/runtime/base/namespaces.h"
#include "model/runtime/primitive/param_value_array.h"

namespace quarlo_event {
class MidiEvent;
}

namespace quarlo_model {

class MediaBuffer;
class RenderContext;

enum ClipState : uint32_t { kClipIdle = 0, kClipRecording = 2, kClipDone = 3 };

// Recorded or edited material that begins at a beat. Each item has its place in beats from there.
class Clip : public Class<Clip, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("clip"), "Clip", "Clip"};
  static Clip* newClip(MemoryManager* mm, unsigned portType, unsigned capacity) {
    Clip* clip = make(mm);
    clip->setup(portType, capacity);
    return clip;
  }
  void fields(Fields&) override;
  void wasRead() override;
  Object* clone() override { return copy(); }
  void print() const override { quarlo_base::print("%s[]", classInfo().name); }

  size_t size() const { return data_->size(); }
  unsigned getType() const { return portType_; }
  Object* read(size_t index, double& beat) const;  // null past the end, and the beat stays
  void reset();                                    // the items stay
  void clear();

  int getCurrIndex() const { return currIndex_; }
  double getGlobalStartBeat() const { return globalStartBeat_; }
  void setGlobalStartBeat(double beat) { globalStartBeat_ = beat; }
  double getCurrBeat() const { return currBeat_; }
  uint32_t getClipState() const { return clipState_; }
  void setClipState(uint32_t state) { clipState_ = state; }
  float getLengthInBeats() const { return lengthInBeats_; }
  void setLengthInBeats(float beats) { lengthInBeats_ = beats; }

 protected:
  void initSelf() override;
  void setup(unsigned portType, unsigned capacity);

  int32_t currIndex_ = 0;
  double globalStartBeat_ = 0, currBeat_ = 0;
  uint32_t portType_ = 0, capacity_ = 0;
  Ref<ParamValueArray> beatLocations_;
  Ref<ArrayList> data_;
  uint32_t clipState_ = kClipIdle;
  float lengthInBeats_ = 0;
};

// MIDI events; those that were added to one place make a list there.
class MidiClip : public Class<MidiClip, Clip> {
 public:
  static constexpr ClassInfo kClass{typeCode("mclp"), "MidiClip", "MidiClip"};
  static MidiClip* newMidiClip(MemoryManager* mm, unsigned capacity) {
    MidiClip* clip = make(mm);
    clip->setup(kMidiPort, capacity);
    return clip;
  }
  void fields(Fields& f) override {
    Clip::fields(f);
    f.segment();
  }
  Object* clone() override { return copy(); }
  void print() const override;

  // Keeps a clone. At an index with an event it joins that event; else it is appended and the index moves on.
  void addMidiEvent(quarlo_event::MidiEvent*, int& index, double beat);
  // Records control frames `start` to `end` (exclusive) of the current part of the pass.
  void copyFrom(const MediaBuffer& midi, unsigned start, unsigned end, const RenderContext&);
};

// Audio is not in the clip itself: a take's file holds it.
class AudioClip : public Class<AudioClip, Clip> {
 public:
  static constexpr ClassInfo kClass{typeCode("aclp"), "AudioClip", "AudioClip"};
  static AudioClip* newAudioClip(MemoryManager* mm, unsigned capacity) {
    AudioClip* clip = make(mm);
    clip->setup(kAudioPort, capacity);
    return clip;
  }
  void fields(Fields& f) override {
    Clip::fields(f);
    f.segment();
  }
  Object* clone() override { return copy(); }
};

}  // namespace quarlo_model
