/*
 * Supplies what the keyboard synth adds to the shared single-sample player: modulation slots,
 * pitch bend with a range for each direction, and the restart of a running sample after its file
 * has changed. Parameter changes come in through apply and go on to instrument_. Questions come in
 * through getProperty, which answers with a piece of the waveform, the facts of the file or a list
 * of modulation choices, all drawn from the sample of part 0.
 */
#include "model/modules/samplers/players/audio_player.h"

#include "model/runtime/base/values.h"

namespace quarlo_module {

using namespace quarlo_event;

void AudioPlayer::fields(Fields& f) {
  ModuleType::fields(f);
  f.segment();
  f.ref(currentPath_);
  f.f32(rateOf(0));
}

void AudioPlayer::apply(unsigned paramId, unsigned part) {
  if (paramId != kModSource && paramId != kModDestination && paramId != kModAmount)
    return ModuleType::apply(paramId, part);
  // The instrument takes source, destination and amount together, so a change to one of them sends
  // the whole triple again. This is done for all slots, whatever part says.
  for (unsigned slot = 0; slot < kSlots; ++slot)
    instrument_.setModulation(
        slot, {intValue(kModSource, slot), intValue(kModDestination, slot), limitedValue(kModAmount, slot)});
}

void AudioPlayer::bendPitch(float amount) {
  // The sign picks the range: with both ranges at 12, an amount of 0.5 bends by 6 and one of -0.5
  // by -6.
  instrument_.setPitchBend(amount * (amount > 0 ? limitedValue(kBendRangeUp) : limitedValue(kBendRangeDown)));
}

void AudioPlayer::sampleWasChanged(unsigned part) {
  silenceAllParts();
  ModuleType::sampleWasChanged(part);
  // If Play was on, the new sample has to be started again, since the old voices have just been
  // silenced.
  if (graph_ && intValue(kRunState) == 1) instrument_.playBaseNote(true);
}

void AudioPlayer::tellOfUnreadableSample(Domain& domain, const char* path, int failure) {
  error("AudioPlayer, error opening file: %s\n", path);
  error("AudioPlayer.setProperty, audio file error: %d\n", failure);
  if (!getGroup())
    return domain.userWarn("Kaleidorum could not read the audio file: %s for module %s\n", path, nameText());
  domain.userWarn("Kaleidorum could not read the audio file: %s for module %s in stack %s\n", path, nameText(),
                  stackName());
}

Object* AudioPlayer::getProperty(unsigned id, int index, Object* arg) {
  switch (id) {
    case kPropWaveformSegment: {
      // An arg that is null or of another type fails the cast and is answered with null.
      const auto* wanted = dynamic_cast<WaveformSegment*>(arg);
      return wanted ? getAudioWaveform(*wanted) : nullptr;
    }
    case kPropAudioFileFacts:
      return getCurrAudioFileProperties();
    case kPropModSources:
    case kPropModDestinations:
      return newModulationList(id);
    default:
      return ModuleType::getProperty(id, index, arg);
  }
}

WaveformSegment* AudioPlayer::getAudioWaveform(const WaveformSegment& wanted) const {
  ParamValueArray* outline =
      sampleAt(0).newOutline(mm(), {wanted.startIndex, wanted.width, wanted.totalWidth}, WholeSample::kShareAndOneMore);
  if (!outline) return nullptr;
  WaveformSegment* answer = WaveformSegment::newSegment(mm(), wanted.startIndex, wanted.width, wanted.totalWidth);
  answer->zoomLevel = wanted.zoomLevel;
  answer->waveSamples = outline;
  return answer;
}

HashMap* AudioPlayer::getCurrAudioFileProperties() const {
  using quarlo_base::Float, quarlo_base::Integer;
  const WholeSample& sample = sampleAt(0);
  // Without a sample the facts are still complete: the rate of an empty WholeSample, 1 second and
  // 2 channels.
  const float rate = sample.audio ? sample.rate : WholeSample().rate;
  HashMap* facts = HashMap::newHashMap(mm(), 13);
  const auto put = [&](int key, Object* value) { facts->put(Integer::newInteger(mm(), key), value); };
  put(kAudioFileSampleRate, Float::newFloat(mm(), rate));
  // For example, 88200 frames at a rate of 44100 give 2 seconds.
  put(kAudioFileSeconds, Float::newFloat(mm(), sample.audio ? float(sample.frames()) / rate : 1));
  put(kAudioFileChannels, Integer::newInteger(mm(), sample.audio ? int(sample.audio->getNumChannels()) : 2));
  return facts;
}

}  // namespace quarlo_module
