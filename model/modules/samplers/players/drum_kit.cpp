/*
 * Runs eight sample instruments as one kit. In render, each MIDI event is offered to every part,
 * the parts then play into outputs of their own, and those not muted are summed into the main
 * output, which alone gets the main volume. Parameter changes are routed by part in apply. The
 * play lamps are shared between two methods: render lights them, and notifyChangedParams puts them
 * out.
 */
#include "model/modules/samplers/players/drum_kit.h"

#include "model/music/gain.h"
#include "model/music/smoothed_gain.h"

namespace quarlo_module {

using namespace quarlo_event;

void DrumKit::fields(Fields& f) {
  ModuleType::fields(f);
  f.segment();
  f.ref(paths_);
  // One rate for each part, in order, so the number of fields follows kParts.
  for (unsigned part = 0; part < kParts; ++part) f.f32(rateOf(part));
  f.own(currentPath_);
}

void DrumKit::subObjects(Fields& f) {
  ModuleType::subObjects(f);
  f.ref(paths_);
}

void DrumKit::addNodes(EngineContext* context) {
  ModuleType::addNodes(context);
  for (SampleInstrument& part : parts_) part.pool().setPlaysEndedNotes(true);
}

void DrumKit::loadPropertiesFromModule(StandardModule* source) {
  // The source has to be a DrumKit, as the result of the cast is used at once. The samples are
  // taken over before the base class copies the other properties.
  for (unsigned part = 0; part < kParts; ++part) takeSampleOf(*as<const DrumKit>(source), part);
  ModuleType::loadPropertiesFromModule(source);
}

void DrumKit::tellOfUnreadableSample(Domain& domain, const char* path, int failure) {
  error("DrumKit, error opening file: %s\n", path);
  error("DrumKit.preProdSetup, audio file error: %d\n", failure);
  if (!getGroup())
    return domain.userWarn("Kaleidorum could not read the audio file %s for module %s\n", path, nameText());
  domain.userWarn("Kaleidorum could not read the audio file %s for module %s in stack: %s\n", path, nameText(),
                  stackName());
}

Object* DrumKit::getProperty(unsigned id, int index, Object* arg) {
  switch (id) {
    case kPropRefreshPart:
      // A negative index becomes a very large unsigned number and fails this test too. The answer
      // is null in any case; what counts is the announcement.
      if (unsigned(index) < kParts) refreshPart(unsigned(index));
      return nullptr;
    case kPropModSources:
    case kPropModDestinations:
      return newModulationList(id);
    case kPropAudioWaveform:
      return newOutline(unsigned(index), arg, WholeSample::kShareAndOneMore);
    default:
      return ModuleType::getProperty(id, index, arg);
  }
}

void DrumKit::refreshPart(unsigned part) {
  // These are not all the values of a part: its volume, sample and loop bounds, on/off, choke and
  // play state are left out. A new parameter of the parts has to be added here if a refresh should
  // announce it.
  static constexpr unsigned kDetails[] = {
      kTune,       kLoopMode,     kConstLoopPitch,  kCrossFade,   kVelocitySense, kAttack,    kHoldTime,
      kDecay,      kSustain,      kRelease,         kFilterMode,  kCutoff,        kResonance, kCutoffAdjust,
      kEnv2Attack, kEnv2HoldTime, kEnv2Decay,       kEnv2Sustain, kEnv2Release,   kMinNote,   kMaxNote,
      kPan,        kPartMute,     kLfoWaveform,     kLfoUnit,     kLfoFrequency,  kModSource, kModDestination,
      kModAmount,  kModSource2,   kModDestination2, kModAmount2};
  for (unsigned id : kDetails) setParamChanged(id, int(part), getParamById(id, part), 0);
}

void DrumKit::apply(unsigned paramId, unsigned part) {
  SampleInstrument& instrument = parts_[part];
  switch (paramId) {
    // This id is the same as the instrument's kVolume. Passed on to the base class, it could be
    // taken for the volume of a part; render reads it instead.
    case kMainVolume:
    case kBypass:
      return;  // not a part's
    case kPartVolume:
      return instrument.set(kVolume, limitedValue(kPartVolume, part));
    case kPartOn:
      return instrument.setMute(!intValue(kPartOn, part));
    case kMinNote:
      instrument.pool().setMinNoteNum(int(limitedValue(kMinNote, part)));
      // The lowest note is also the base note: with a minimum of 36, key 36 is the one at the
      // sample's own pitch.
      return instrument.set(kBaseNote, limitedValue(kMinNote, part));
    case kMaxNote:
      return instrument.pool().setMaxNoteNum(int(limitedValue(kMaxNote, part)));
    case kChoke:
      // The part before is found in a circle: part 3 gets the pool of part 2, and part 0 gets (0 +
      // 8 - 1) % 8 = 7. Null takes the link away.
      return instrument.pool().setChokeNode(intValue(kChoke, part) ? &parts_[(part + kParts - 1) % kParts].pool()
                                                                   : nullptr);
    case kModSource:
    case kModDestination:
    case kModAmount:
      return instrument.setModulation(
          0, {intValue(kModSource, part), intValue(kModDestination, part), limitedValue(kModAmount, part)});
    case kModSource2:
    case kModDestination2:
    case kModAmount2:
      return instrument.setModulation(
          1, {intValue(kModSource2, part), intValue(kModDestination2, part), limitedValue(kModAmount2, part)});
    default:
      return ModuleType::apply(paramId, part);
  }
}

// "Play" is also a lamp. Lighting it plays nothing.
void DrumKit::showPlaying(unsigned part, bool plays) {
  // Called for each event and each look, so it sets the parameter just when the lamp really
  // changes.
  if (bool(intValue(kRunState, part)) != plays) setParamById(kRunState, part, int(plays), {.notify = false});
}

// Lamps go out less often than they light, so that the shortest hit is seen.
void DrumKit::notifyChangedParams() {
  constexpr unsigned kNoticesPerLook = 4;
  // Counts 1, 2, 3, 0, so the lamps are looked after at every fourth call.
  notices_ = (notices_ + 1) % kNoticesPerLook;
  for (unsigned part = 0; graph_ && notices_ == 0 && part < kParts; ++part)
    if (!parts_[part].isSounding()) showPlaying(part, false);
  ModuleType::notifyChangedParams();
}

void DrumKit::render(RenderContext* context) {
  if (!graph_) return;
  if (bypassed()) {
    silenceAllParts();  // their note-offs are not heard now
  } else {
    forEachEvent(*context, midiOf(context, kMidiIn), [this](MidiEvent* event, unsigned slot) {
      for (unsigned part = 0; part < kParts; ++part) {
        parts_[part].pool().handleMidiEvent(event, slot);
        // Asked right after the event, so that a hit which ends within this block still lights its
        // lamp.
        if (parts_[part].isSounding()) showPlaying(part, true);
      }
    });
  }

  MediaBufferAudio* main = audioOf(context, kAudioOut);
  main->zeroBufferData();
  // Asked after the events, so that notes begun in this block count.
  const bool sounds = std::ranges::any_of(parts_, &SampleInstrument::isSounding);
  if (sounds) graph_->preRender(context);
  for (unsigned part = 0; part < kParts; ++part) {
    // Asked before the part renders: a voice that ends in this block would no longer be sounding
    // afterwards, and its last samples would be missing from the main output.
    const bool isInMain = parts_[part].isSounding() && !intValue(kPartMute, part);
    MediaBufferAudio* out = getAudioBuffer(context, kOutputPort, part + 1);
    parts_[part].render(context, out);
    if (isInMain) main->addFrom(*out);
  }

  // The start is kept apart, because the first channel already overwrites mainGain_. Without the
  // copy, the second channel would begin its glide where the first one ended.
  const float start = mainGain_, target = music::faderMMToRatio(limitedValue(kMainVolume));
  mainGain_ = target;  // in silence it needn't glide
  for (unsigned c = 0; sounds && c < main->getNumChannels(); ++c)
    mainGain_ = music::applyGain(main->channel(c), main->channel(c), context->audioFrames,
                                 music::gainIsSettled(start, target) ? target : start, target);
}

}  // namespace quarlo_module
