/*
 * An oscillator that plays a wavetable, and the means to make that table from samples, from one
 * recording or from a file. Each wave has a sample and a pair of loop percentages, and the two
 * loop parameters show the pair of the current wave. Building, importing and exporting leave as
 * offline commands through sendToDispatcher, are carried out in handleOfflineEvent, and come back
 * to handleEvent, which installs the table they carry. render sets the note and timbre for a block
 * and lets the oscillator node play the table.
 */
#include "model/modules/audio/oscillator/wave_oscil.h"

#include <cstring>

#include "model/modules/audio/oscillator/wave_cut.h"
#include "model/music/units.h"
#include "model/runtime/base/values.h"

namespace quarlo_module {

using namespace quarlo_event;
using namespace quarlo_node;
using quarlo_base::Integer;

// What is stored ------------------------------------------------------------------------------------------------------

void WaveOscil::initSelf() {
  ModuleType::initSelf();
  completeLoops();
}

// Every wave has its pair from the start, so that an edit never changes a list that is being saved.
void WaveOscil::completeLoops() {
  if (!loops_) loops_ = ArrayList::newArray(mm(), kWaves);
  // Only the gaps are filled, so pairs that came from a project stay as they are.
  for (unsigned wave = 0; wave < kWaves; ++wave)
    if (!loops_->get<ParamValuePair>(wave)) loops_->set(wave, ParamValuePair::newPair(mm(), 0.f, 100.f));
}

void WaveOscil::fields(Fields& f) {
  ModuleType::fields(f);
  f.segment();
  f.ref(currentPath_);
  f.ref(table_);
  f.ref(paths_);
  f.ref(loops_);
  f.u32(currentWave_);
}

void WaveOscil::subObjects(Fields& f) {
  ModuleType::subObjects(f);
  f.ref(currentPath_);
  f.ref(table_);
  f.ref(paths_);
  f.ref(loops_);
}

void WaveOscil::wasRead() {
  // The number was read from storage and serves as an index, so it is brought into range before
  // anything uses it.
  currentWave_ = std::min(currentWave_, kWaves - 1);
  ModuleType::wasRead();
  completeLoops();
}

void WaveOscil::copyFrom(Object* object) {
  const auto* source = as<const WaveOscil>(object);
  // Set before the base class copies, because paramWasSet stores a loop value in the pair of
  // whichever wave is current.
  currentWave_ = source->currentWave_;
  ModuleType::copyFrom(object);
  table_ = cloneOf(source->table_);
  // Cloned, so that editing the loops of one module doesn't change the other's.
  loops_ = cloneOf(source->loops_);
}

void WaveOscil::loadPropertiesFromModule(StandardModule* module) {
  ModuleType::loadPropertiesFromModule(module);
  const auto* source = as<const WaveOscil>(module);
  loadWavetable(cloneOf(source->table_));
  for (unsigned wave = 0; wave < kWaves; ++wave) {
    takeSampleOf(*source, wave);
    // The values go into the pairs that are already there; the list itself stays the same.
    loopOf(wave).value1 = source->loopOf(wave).value1;
    loopOf(wave).value2 = source->loopOf(wave).value2;
    // A wave with a path may get its sample later, and sampleWasChanged would then set the loop
    // back to the whole sample. The flag keeps the loop copied here.
    bringsItsLoop_[wave] = source->pathOf(wave);
  }
  // Comes last, as it shows the loop and the sample of the chosen wave.
  selectWave(source->currentWave_);
}

// Waves ---------------------------------------------------------------------------------------------------------------

void WaveOscil::tellOfUnreadableSample(Domain& domain, const char* path, int failure) {
  error("WaveOscil, error opening file: %s\n", path);
  error("WaveOscil.setProperty, audio file error: %d\n", failure);
  domain.userError("Kaleidorum could not read the audio file: %s for module %s in stack %s\n", path, nameText(),
                   stackName());
}

void WaveOscil::sampleWasChanged(unsigned wave) {
  // A new sample is looped from 0 to 100 percent, unless its loop came with it. The flag holds for
  // one change only and is cleared below.
  if (!bringsItsLoop_[wave]) {
    loopOf(wave).value1 = 0.f;
    loopOf(wave).value2 = 100.f;
  }
  bringsItsLoop_[wave] = false;
  if (wave == currentWave_) selectWave(wave);
}

void WaveOscil::selectWave(unsigned wave) {
  // The current wave has to change before the parameters do: paramWasSet writes them into the
  // current pair, and would otherwise put this wave's loop into the one before.
  const bool isAnother = std::exchange(currentWave_, wave) != wave;
  // Choosing a wave goes back to showing its sample and not an octave of the table.
  shownOctave_ = {};
  setParamById(kLoopStart, 0, loopOf(wave).value1.asFloat(), {.notify = false});
  setParamById(kLoopEnd, 0, loopOf(wave).value2.asFloat(), {.notify = false});
  updateCurrentPath();
  if (isAnother) notifyProperty(kAudioWaveNumber, Integer::newInteger(mm(), int(wave)));
  announcePath(wave, 0);
  notifyProperty(kPropAudioWaveform, getAudioWaveform(kUsualColumns));
}

// Without a wave the display shows what is played.
ParamValueArray* WaveOscil::getAudioWaveform(unsigned columns) const {
  WholeSample shown = sampleAt(currentWave_);
  const Waveform* played = table_ ? table_->waveformFor(0, shownOctave_.value_or(0)) : nullptr;
  // The table's wave is shown if an octave was asked for, or if the current wave has no sample.
  if (played && (shownOctave_ || !shown.audio)) shown = {played->getAudioBuffer()};
  // A single cycle often has fewer frames than the display has columns.
  const auto window = shown.frames() < columns ? WholeSample::kShareAndOneMore : WholeSample::kShareRoundedDown;
  ParamValueArray* outline = shown.newOutline(mm(), {0, columns, columns}, window);
  // Without anything to show the caller gets an empty array, never null.
  return outline ? outline : ParamValueArray::newArray(mm(), 0);
}

void WaveOscil::paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) {
  ModuleType::paramWasSet(id, index, oldValue, newValue);
  // The parameters hold just one loop at a time; the pairs keep those of all the waves, and are
  // what the table is built from.
  if (id == kLoopStart) loopOf(currentWave_).value1 = newValue.asFloat();
  if (id == kLoopEnd) loopOf(currentWave_).value2 = newValue.asFloat();
}

Object* WaveOscil::getProperty(unsigned id, int index, Object* arg) {
  switch (id) {
    case kPropAudioFile:
      return cloneOf(currentPath_);
    case kPropAudioWaveform:
      return getAudioWaveform(kUsualColumns);
    case kAudioWaveNumber:
      return Integer::newInteger(mm(), int(currentWave_));
    case kPropWavetableNames:
      return ArrayList::newArray(mm());
    default:
      return ModuleType::getProperty(id, index, arg);
  }
}

void WaveOscil::setProperty(unsigned id, int index, Object* value, Object* arg) {
  switch (id) {
    case kPropAudioFile:
      // A file chosen here brings no loop along, so a flag left from copying another module must
      // not keep the old one.
      bringsItsLoop_[currentWave_] = false;
      return requestSample(currentWave_, value);
    case kAudioWaveNumber:
      if (const auto* number = dynamic_cast<Integer*>(value))
        selectWave(unsigned(music::limitIntValue(number->getIntValue(), 0, kWaves - 1)));
      return;
    case kPropImportWavetable:
    case kPropExportWavetable:
      if (!dynamic_cast<String*>(value)) return;
      return sendToDispatcher(id == kPropImportWavetable ? kOlImportWavetable : kOlExportWavetable, value->clone());
    default:
      return ModuleType::setProperty(id, index, value, arg);
  }
}

// The table -----------------------------------------------------------------------------------------------------------

void WaveOscil::sendToDispatcher(OfflineWork work, Object* path) {
  Domain* domain = getDomain();
  if (!domain) return;
  OfflineCommand* command = OfflineCommand::newOfflineCmd(
      mm(), getEntityId(), domainEntity(quarlo_base::kDispatcherDomain), domain->getEntityId(), work, path, nullptr);
  command->setEntity(this);
  // Returning to the sender is what brings the result back to handleEvent.
  command->setFlags(kOcfReturnToSender | kOcfLockModel);
  domain->sendCommand(command);
}

void WaveOscil::handleEvent(Event* event) {
  const unsigned type = event->getEventType();
  if (type == kBuildWavetable) return sendToDispatcher(kOlBuildWavetable);
  const auto* done = dynamic_cast<OfflineCommand*>(event);
  // Only a command that carries a table counts as a result. An export, or work that failed, has
  // none and goes to the base class.
  auto* table = done ? dynamic_cast<WaveTable*>(done->getValue()) : nullptr;
  if (!table) return ModuleType::handleEvent(event);
  loadWavetable(table);
  setSessionChanged();
  // A table cut from a recording also supplies the waves themselves, so that they can be looped
  // and built from again.
  if (type == kOlParseAudio) takeWavesFromTable();
  if (type != kOlImportWavetable) return;
  selectWave(0);
  // After selectWave, which forgets the shown octave: the other way round the display would fall
  // back to the sample.
  loadWaveform(0);
}

void WaveOscil::loadWaveform(unsigned octave) {
  // Without a table, or with an octave beyond the last wave, the display stays as it is.
  if (!table_ || octave >= kWaves) return;
  shownOctave_ = int(octave);
  notifyProperty(kPropAudioWaveform, getAudioWaveform(kUsualColumns));
}

// They have no files: in a saved project they live on as the table.
void WaveOscil::takeWavesFromTable() {
  const WaveSeries& series = *table_->getWaveSeries(0);
  // Loops still waiting for their samples belong to the old waves, and must not be kept for these
  // cycles.
  bringsItsLoop_.reset();
  for (unsigned wave = 0; wave < kWaves; ++wave) {
    const Waveform* cycle = series.getWaveform(wave);
    // A wave the series doesn't have gets no audio, which clears whatever sample it had.
    setSample(wave, nullptr, {cycle ? cycle->getAudioBuffer() : nullptr});
  }
  // The highest octave found becomes current. The series holds at least one, since cutting makes
  // no table without cycles.
  selectWave(series.numWaveforms() - 1);
}

// What fails brings no table back, so the old one plays on.
bool WaveOscil::handleOfflineEvent(Event* event, Domain* domain) {
  // The result is left in the command as its value. The path is read from the argument, and an
  // import or export without one goes to the base class.
  auto* command = dynamic_cast<OfflineCommand*>(event);
  const auto* path = command ? dynamic_cast<String*>(command->getArg()) : nullptr;
  if (command && event->getEventType() == kOlBuildWavetable) {
    command->setValue(buildWavetableFromWaves(*domain));
  } else if (command && event->getEventType() == kOlParseAudio) {
    command->setValue(cutWavetableFromCurrentWave(*domain));
  } else if (path && event->getEventType() == kOlImportWavetable) {
    command->setValue(importWavetable(*domain, path->str()));
  } else if (path && event->getEventType() == kOlExportWavetable) {
    exportCurrWavetable(*domain, path->str());
  } else {
    return ModuleType::handleOfflineEvent(event, domain);
  }
  return true;
}

// Each octave has half the samples of the one below.
WaveTable* WaveOscil::buildWavetableFromWaves(Domain& domain) const {
  // Wave 0 gets 4096 samples, wave 1 gets 2048 and wave 3 gets 512.
  constexpr size_t kLowestOctaveSamples = 4096;
  MemoryManager* mm = domain.getMemoryManager();
  WaveSeries* series = WaveSeries::newWaveSeries(mm);
  for (unsigned wave = 0; wave < kWaves; ++wave) {
    MediaBufferAudio* audio = sampleAt(wave).audio;  // asked once: the engine may put another there, but keeps this one
    // A wave without audio is left out, and the others keep their own octave numbers: they don't
    // move up to close the gap.
    if (!audio) continue;
    const float start = quarlo_base::currentValue(loopOf(wave).value1).asFloat();
    const float end = quarlo_base::currentValue(loopOf(wave).value2).asFloat();
    const std::vector<float> cycle = music::cutCycle(audio->frames(0), start, end, kLowestOctaveSamples >> wave);
    series->setWaveformForOctave(Waveform::newWaveform(mm, cycle), wave);
  }
  // The null result leaves the module with the table it had.
  if (!series->numWaveforms()) {
    domain.userError("There are no waves to build a wavetable from: load one first.");
    return nullptr;
  }
  WaveTable* table = WaveTable::newWaveTable(mm);
  table->addWaveSeries(series);
  return table;
}

WaveTable* WaveOscil::cutWavetableFromCurrentWave(Domain& domain) const {
  constexpr size_t kCycleSamples = 2048;
  // The recording's own sample rate is needed too, to tell frequencies from the distance between
  // crossings.
  const WholeSample& recording = sampleAt(quarlo_base::currentValue(currentWave_));
  MediaBufferAudio* audio = recording.audio;
  if (!audio) return nullptr;
  const auto cycles = music::cutCycleOfEachNote(audio->frames(0), recording.rate, kWaves, kCycleSamples);
  if (cycles.empty()) return nullptr;
  MemoryManager* mm = domain.getMemoryManager();
  WaveSeries* series = WaveSeries::newWaveSeries(mm);
  // The octave is simply the order in which the notes were found, so the recording has to begin
  // with the lowest. All cycles are equally long here, unlike in a table built from the waves.
  for (unsigned octave = 0; octave < cycles.size(); ++octave)
    series->setWaveformForOctave(Waveform::newWaveform(mm, cycles[octave]), octave);
  WaveTable* table = WaveTable::newWaveTable(mm);
  table->addWaveSeries(series);
  return table;
}

WaveTable* WaveOscil::importWavetable(Domain& domain, const std::string& path) const {
  WaveTable* table = WaveTable::readWavetable(domain.getMemoryManager(), path);
  // A table that was read but has nothing to play in its lowest octave is treated as unreadable.
  if (table && table->waveformFor(0, 0)) return table;
  domain.userError("Kaleidorum could not read the wavetable file: %s", path.c_str());
  return nullptr;
}

void WaveOscil::exportCurrWavetable(Domain& domain, const std::string& path) const {
  // Taken once, so that the table tested is also the one written, even if table_ changes
  // meanwhile.
  WaveTable* table = table_;
  if (!table) return domain.userError("There is no wavetable to export: build or import one first.");
  // 0 means success; anything else is an error number that strerror can put into words.
  if (const int failure = table->writeWavetable(path)) {
    domain.error("File Error: could not open file\n");
    domain.userError("Kaleidorum could not write the wavetable file: %s (%s)", path.c_str(), std::strerror(failure));
  }
}

void WaveOscil::loadWavetable(WaveTable* table) {
  table_ = table;
  // Before there is a graph there is no oscillator to tell; addNodes gives it the table later.
  if (graph_) oscillator_->setWaveTable(table);
}

// Sound ---------------------------------------------------------------------------------------------------------------

void WaveOscil::addNodes(EngineContext*) {
  fm_ = InputNode::newInputNode(mm(), graph_);
  oscillator_ = WaveOscilNode::newWaveOscilNode(mm(), graph_, fm_);
  oscillator_->setWaveTable(table_);
  // Starts at the target, so that the first block doesn't glide up from 0.
  smoothedTuning_ = limitedValue(kAbsoluteTuning);
}

// At the block's first control frame.
float WaveOscil::noteFor(RenderContext* context) {
  constexpr float kPitchOffsetSemitones = 60;
  // A signal of 0.1 at an amount of 1 shifts the note by 6 semitones.
  const float offset = cvOf(context, kPitchOffsetIn)[0] * limitedValue(kPitchOffsetAmount) * kPitchOffsetSemitones;
  if (intValue(kTuningMode) == kTrack) {
    // The interval and octave parameters have a neutral value that isn't taken as 0, so it is
    // subtracted first. One octave up adds 12.
    const float transposition = limitedValue(kIntervalOffset) - kNoInterval +
                                (limitedValue(kOctaveOffset) - kNoOctave) * 12 + limitedValue(kFineTune);
    return cvOf(context, kPitchIn)[0] + offset + transposition;
  }
  const float target = limitedValue(kAbsoluteTuning);
  // Each control frame covers about half a percent of the way that is left: from 50 towards 60 the
  // first step reaches 50.05.
  const auto glide = [&] { return smoothedTuning_ = smoothedTuning_ * 0.995f + target * 0.004999995f; };
  const float note = glide() + offset;
  // The first frame has been taken above; the rest are run through so that the glide's speed
  // doesn't depend on the block's length.
  for (unsigned i = 1; i < context->controlFrames; ++i) glide();
  return note;
}

void WaveOscil::render(RenderContext* context) {
  MediaBufferAudio* out = audioOf(context, kAudioOut);
  if (!graph_ || bypassed()) return out->zeroBufferData();
  // Without a control frame there is no first value to read, so the oscillator keeps its last note
  // and timbre.
  if (context->controlFrames) {
    oscillator_->setNote(noteFor(context));
    oscillator_->setTimbre(limitedValue(kTimbre) +
                           cvOf(context, kTimbreOffsetIn)[0] * limitedValue(kTimbreOffsetAmount));
  }
  // The modulation runs at audio rate, so its buffer is set for every block that is played, with
  // or without control frames.
  fm_->setMediaBuffer(audioOf(context, kFmIn));
  oscillator_->setPhaseModAmount(limitedValue(kFmAmount));
  oscillator_->render(context, out);
}

}  // namespace quarlo_module
