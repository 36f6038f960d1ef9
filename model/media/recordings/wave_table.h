#pragma once
#include <span>
#include <string>

#include "model/media/media_buffer.h"
#include "model/runtime/base/array_list.h"
#include "model/runtime/base/string.h"

namespace quarlo_model {

// One cycle of a wave.
class Waveform : public Class<Waveform, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("wave"), "Waveform", "PrmMeta"};
  static Waveform* newWaveform(MemoryManager*, std::span<const float> samples = {});
  void fields(Fields&) override;
  Object* clone() override { return newWaveform(mm(), samples()); }

  MediaBufferAudio* getAudioBuffer() const { return audio_; }
  void setAudioBuffer(MediaBufferAudio* audio) { audio_ = audio; }
  std::span<float> samples() const { return audio_ ? audio_->frames(0) : std::span<float>(); }

 private:
  void setSamples(std::span<const float>);
  Ref<MediaBufferAudio> audio_;
};

// One timbre: a waveform for each octave. Octaves may have none.
class WaveSeries : public Class<WaveSeries, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("wvsr"), "WaveSeries", "PrmMeta"};
  static constexpr unsigned kOctaves = 11;
  static WaveSeries* newWaveSeries(MemoryManager* mm) { return make(mm); }
  void fields(Fields& f) override {
    f.segment();
    f.ref(waveforms_);
  }
  void subObjects(Fields& f) override { f.ref(waveforms_); }
  void wasRead() override;
  Object* clone() override { return copy(); }

  unsigned numWaveforms() const { return unsigned(waveforms_->size()); }
  Waveform* getWaveform(unsigned octave) const { return waveforms_->get<Waveform>(octave); }
  void setWaveformForOctave(Waveform* waveform, unsigned octave) { waveforms_->set(octave, waveform); }
  Waveform* nearestWaveform(int octave) const;  // that has samples: at the octave or below, else above; null: none

 protected:
  void initSelf() override { waveforms_ = ArrayList::newArray(mm(), kOctaves); }

 private:
  Ref<ArrayList> waveforms_;
};

// The timbres between which an oscillator fades.
class WaveTable : public Class<WaveTable, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("wvtb"), "WaveTable", "PrmMeta"};
  static constexpr uint32_t kFileMagic = typeCode("wvt1");
  static WaveTable* newWaveTable(MemoryManager* mm) { return make(mm); }
  void fields(Fields& f) override {
    f.segment();
    subObjects(f);
  }
  void subObjects(Fields& f) override {
    f.ref(name);
    f.ref(series_);
  }
  void wasRead() override;
  Object* clone() override { return copy(); }

  // Not on the render thread.
  static WaveTable* readWavetable(MemoryManager*, const std::string& path);  // null: no table, or a damaged one
  int writeWavetable(const std::string& path);                               // errno; an old file stays then

  unsigned getNumWaveSeries() const { return unsigned(series_->size()); }
  WaveSeries* getWaveSeries(unsigned index) const { return series_->get<WaveSeries>(index); }
  void addWaveSeries(WaveSeries* series) { series_->add(series); }
  Waveform* waveformFor(unsigned series, int octave) const;  // the nearest; null: none

  Ref<String> name;

 protected:
  void initSelf() override { series_ = ArrayList::newArray(mm(), WaveSeries::kOctaves); }

 private:
  Ref<ArrayList> series_;
};

}  // namespace quarlo_model
