/*
 * Loads and saves tables of single waves and picks the wave that suits an octave. A lookup goes
 * from the table to one of its series, and from there to the nearest waveform that has samples.
 * Both kinds of container make sure after reading that they have an array, because their accessors
 * use it without a test.
 */
#include "model/media/recordings/wave_table.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "model/runtime/base/entity.h"
#include "model/runtime/base/text_stream.h"

namespace quarlo_model {

Waveform* Waveform::newWaveform(MemoryManager* mm, std::span<const float> samples) {
  Waveform* waveform = make(mm);
  waveform->setSamples(samples);
  return waveform;
}

// The size of the new buffer bounds the copy. An empty span drops the buffer, and NaN or infinite
// samples become 0.
void Waveform::setSamples(std::span<const float> samples) {
  audio_ = samples.empty() ? nullptr : MediaBufferAudio::newBuffer(mm(), unsigned(samples.size()), 1);
  std::ranges::transform(samples.first(this->samples().size()), this->samples().begin(),
                         [](float sample) { return std::isfinite(sample) ? sample : 0; });
}

void Waveform::fields(Fields& f) {
  f.segment();
  f.own(audio_);
  if (!f.streaming()) return;
  auto count = uint32_t(samples().size());
  f.u32(count);
  if (!f.reading()) {
    for (float& sample : samples()) f.f32(sample);
    return;
  }
  std::vector<float> read;  // as many as there are, whatever the count claims
  while (read.size() < count && f.more()) f.f32(read.emplace_back());
  // A count of 2048 with only 100 samples behind it keeps the 100 and sets an error on the stream.
  if (read.size() < count) f.input()->setError(quarlo_base::kBadSegment);
  setSamples(read);
}

void WaveSeries::wasRead() {
  if (!waveforms_) initSelf();
}

// The loop goes on above the wanted octave only while nothing is found. With waves at 1 and 5,
// octave 3 gets 1; with one at 5 alone, it gets 5. A negative octave gets the lowest wave there
// is.
Waveform* WaveSeries::nearestWaveform(int octave) const {
  Waveform* nearest = nullptr;
  for (unsigned i = 0; i < numWaveforms() && (int(i) <= octave || !nearest); ++i)
    if (Waveform* waveform = getWaveform(i); waveform && !waveform->samples().empty()) nearest = waveform;
  return nearest;
}

void WaveTable::wasRead() {
  if (!series_) initSelf();
}

Waveform* WaveTable::waveformFor(unsigned index, int octave) const {
  const WaveSeries* series = getWaveSeries(index);
  return series ? series->nearestWaveform(octave) : nullptr;
}

WaveTable* WaveTable::readWavetable(MemoryManager* mm, const std::string& path) {
  quarlo_base::TextFileObjectInputStream in(mm, path);
  if (in.readMagicNumber() != kFileMagic) {
    quarlo_base::print("WaveOscil, illegal magic number\n");
    return nullptr;
  }
  WaveTable* table = nullptr;
  // The stream is read to its end, and the last table in it wins.
  while (Object* object = in.readObject()) {
    if (auto* found = dynamic_cast<WaveTable*>(object)) table = found;
    if (auto* entity = dynamic_cast<quarlo_base::Entity*>(object))
      entity->removeFromDomain();  // nobody will ask for it
  }
  // An error anywhere in the stream discards a table that was already found.
  return in.getError() ? nullptr : table;
}

int WaveTable::writeWavetable(const std::string& path) {
  quarlo_base::TextFileObjectOutputStream out(path);
  if (out.getErrno()) return out.getErrno();
  out.writeMagicNumber(kFileMagic);
  out.writeObject(this);
  // Closing gives the final result, so a caller must not take a successful opening for a written
  // file.
  return out.close();
}

}  // namespace quarlo_model
