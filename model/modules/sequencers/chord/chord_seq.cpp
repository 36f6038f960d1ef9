/*
 * Derives the notes of a step in two stages. loadChord copies a library chord's intervals, size
 * and tag into a preset, and voice then turns these, with degree, inversion, spacing and octave,
 * into the adjusted notes. Edits by hand and evolution moves that change a chord finish with
 * reload, fitChord or voice, and voice has to come last because it works from what loadChord left.
 * Presets name a chord by its place in the library and by a tag into chordNames_; after a file is
 * loaded, the name behind the tag decides the place again.
 */
#include "model/modules/sequencers/chord/chord_seq.h"
#include <cstdio>
#include "model/modules/sequencers/midi_import.h"
#include "model/music/scale.h"
#include "model/rack/libraries/chord_library.h"

namespace quarlo_module {

namespace {

constexpr unsigned kChosenLanes[] = {ChordSeq::kDegree,    ChordSeq::kFamily,  ChordSeq::kType,
                                     ChordSeq::kInversion, ChordSeq::kSpacing, ChordSeq::kOctaveOffset};

// All that a chord sequencer adds to a step.
constexpr auto kChordLanes = [] {
  // The size has to equal the number of per-step parameters found below: 9 single lanes and two
  // runs of 7 notes make 23. The array is filled at compile time, so one more lane would write
  // past its end and stop the build, while one fewer would leave a 0 as the last id.
  std::array<unsigned, 23> lanes{};
  size_t count = 0;
  for (size_t i = MonoNote::kParams.size(); i < ChordSeq::kParams.size(); ++i)
    if (ChordSeq::kParams[i].perStep) lanes[count++] = ChordSeq::kParams[i].id;
  return lanes;
}();

const ChordFamilyRow* familyAt(int family) {
  return family >= 0 && size_t(family) < chordFamilies().size() ? &chordFamilies()[size_t(family)] : nullptr;
}

struct ChordPlace {
  int family, type;
};
// Splits at the first slash and compares both halves with the library's names. Text without a
// slash, or with a name that is not there, gives nothing.
std::optional<ChordPlace> placeOfChord(std::string_view text) {
  const size_t slash = text.find('/');
  if (slash == text.npos) return {};
  for (int family = 0; const ChordFamilyRow* row = familyAt(family); ++family)
    for (size_t type = 0; type < row->chords.size(); ++type)
      if (text.substr(0, slash) == row->name && text.substr(slash + 1) == row->chords[type].name)
        return ChordPlace{family, int(type)};
  return {};
}

std::pair<int, int> voicingRange(unsigned lane) {
  if (lane == ChordSeq::kSpacing) return {0, music::kMaxSpacing};
  const int most = lane == ChordSeq::kInversion ? music::kMaxInversion : music::kMaxOctaveOffset;
  return {-most, most};
}

// The lane stores 0 to 6 and the scale functions count from 1, so a stored 2 is degree 3; a stored
// 9 is first limited to 6 and gives 7.
int degreeFromOne(int stored) { return music::limitIntValue(stored, 0, music::kNumDegrees - 1) + 1; }

}  // namespace

// Life ----------------------------------------------------------------------------------------------------------------

void ChordSeq::initSelf() {
  ModuleType::initSelf();
  moduleSize_ = 0;
  chordNames_ = TaggedMap::newTaggedMap(mm());
}

void ChordSeq::fields(Fields& f) {
  ModuleType::fields(f);
  f.segment();
  f.ref(chordNames_);
  // A file without the map leaves a null reference here, and findStoredChords and tagFor use the
  // map unchecked.
  if (f.reading() && !chordNames_) chordNames_ = TaggedMap::newTaggedMap(mm());
}

void ChordSeq::copyFrom(Object* source) {
  ModuleType::copyFrom(source);
  chordNames_ = cloneOf(as<ChordSeq>(source)->chordNames_);
  tags_ = as<ChordSeq>(source)->tags_;
}

void ChordSeq::fileWasLoaded() {
  ModuleType::fileWasLoaded();
  findStoredChords();
}

// Works in two passes: the first fills tags_ from the stored names, the second gives the steps
// their family and type anew from the name behind their tag. In a library whose order has changed,
// the stored numbers alone would point to another chord.
void ChordSeq::findStoredChords() {
  const auto nameOf = [this](int tag) { return dynamic_cast<const String*>(chordNames_->valueForTag(tag)); };
  // Going down means that the lowest tag is written last and wins if a name occurs twice.
  for (int tag = chordNames_->numTags(); tag-- > 0;)
    if (const auto place = nameOf(tag) ? placeOfChord(nameOf(tag)->view()) : std::nullopt)
      tags_.at(place->family).at(place->type) = tag;

  for (unsigned n = 0; n < numPresets(); ++n) {
    Preset* preset = getPreset(n);
    for (int step = 0; preset && step < preset->getParamById(kSeqSizeID, 0).asInt(); ++step) {
      const String* name = nameOf(preset->getParamById(kTag, step).asInt());
      if (!name) continue;
      if (const auto place = placeOfChord(name->view())) {
        preset->setParamById(kFamily, step, place->family);
        preset->setParamById(kType, step, place->type);
      } else {
        warn("ChordSeq, could not find chord: %s\n", name->str().c_str());
      }
    }
  }
}

// A tag is made when a chord is first loaded and then kept in tags_, so loading it again adds no
// second name. Family and type must be checked beforehand, as loadChord does: the family is
// dereferenced here, and at() throws beyond the table.
int ChordSeq::tagFor(int family, int type) {
  std::optional<int>& tag = tags_.at(family).at(type);
  if (!tag) {
    char text[32];
    std::snprintf(text, sizeof text, "%s/%s", familyAt(family)->name, familyAt(family)->chords[type].name);
    tag = chordNames_->addValue(String::newFromCString(mm(), text));
  }
  return *tag;
}

// Chords --------------------------------------------------------------------------------------------------------------

int ChordSeq::numChordFamilies() const { return int(chordFamilies().size()); }

int ChordSeq::numChordsInCurrFamily(int step) const {
  const ChordFamilyRow* family = familyAt(intValue(kFamily, step));
  if (!family) error("ChordSeq, no chord family, could not load chord!\n");
  return family ? int(family->chords.size()) : 0;
}

int ChordSeq::findChordWithBestFit(const Preset& preset, int step) const {
  const auto read = [&](unsigned id, int index = 0) { return preset.getParamById(id, unsigned(index)).asInt(); };
  if (!read(kAutoFit)) return 0;
  const ChordFamilyRow* row = familyAt(read(kFamily, step));
  if (!row) {
    warn("ChordSeq.findChordWithBestFit, no chordfam at: %d\n", read(kFamily, step));
    return -1;
  }
  const int degree = degreeFromOne(read(kDegree, step)), scale = read(kMnQuantizeModeID);
  const auto score = [&](const ChordRow& chord) { return music::scaleScoreForChord(chord.semitones(), degree, scale); };
  // min_element takes the first of equals, so the library's order breaks ties. On the second
  // degree of C major, D F# A scores 1 and D F A scores 0, so the minor triad wins over the major
  // one.
  return int(std::ranges::min_element(row->chords, {}, score) - row->chords.begin());
}

float ChordSeq::getIntervalOutputValue(int step) const {
  return float(music::semitoneForScaleDegree(degreeFromOne(intValue(kDegree, step)), intValue(kMnQuantizeModeID)));
}

void ChordSeq::write(Preset& preset, unsigned lane, int step, ParamValue value) {
  &preset == currPreset() ? setStep(lane, step, value) : preset.setParamById(lane, unsigned(step), value);
}

// Both numbers are checked before anything is written, so a bad one leaves the step as it was. The
// adjusted notes are still the old ones afterwards.
void ChordSeq::loadChord(Preset& preset, int family, int type, int step) {
  const ChordFamilyRow* row = familyAt(family);
  if (!row) return error("ChordSeq, no chord family, could not load chord!\n");
  if (type < 0 || size_t(type) >= row->chords.size()) return error("ChordSeq, no chord, could not load chord!\n");
  const std::span<const int> intervals = row->chords[size_t(type)].semitones();
  // All seven slots are written, so a triad that replaces a larger chord keeps none of its upper
  // notes: 0, 4, 7 and then four times kNoChordNote.
  for (unsigned i = 0; i < music::kMaxChordSize; ++i)
    preset.setParamById(kNote1 + i, unsigned(step), i < intervals.size() ? float(intervals[i]) : music::kNoChordNote);
  preset.setParamById(kChordSize, unsigned(step), int(intervals.size()));
  preset.setParamById(kTag, unsigned(step), tagFor(family, type));
}

// Starts from the unvoiced notes and not from its own last result, so it can be repeated without
// inversions or octaves piling up.
void ChordSeq::voice(Preset& preset, int step) {
  const auto read = [&](unsigned lane) { return preset.getParamById(lane, unsigned(step)); };
  music::ChordNotes notes;
  for (unsigned i = 0; i < notes.size(); ++i) notes[i] = read(kNote1 + i).asFloat();
  const int scale = preset.getParamById(kMnQuantizeModeID, 0).asInt();
  notes =
      music::voiceChord(notes, {.size = read(kChordSize).asInt(),
                                .inversion = read(kInversion).asInt(),
                                .spacing = read(kSpacing).asInt(),
                                .octave = read(kOctaveOffset).asInt(),
                                .root = music::semitoneForScaleDegree(degreeFromOne(read(kDegree).asInt()), scale)});
  for (unsigned i = 0; i < notes.size(); ++i) write(preset, kAdjustedNote1 + i, step, notes[i]);
}

void ChordSeq::reload(int step) {
  loadChordByFamilyAndName(intValue(kFamily, step), intValue(kType, step), step);
  updateAdjustedNoteOffsets(step);
}

// Where no chord fits, the step takes the fallback, or keeps its own.
void ChordSeq::fitChord(Preset& preset, int step, int fallback) {
  const int best = findChordWithBestFit(preset, step), type = best < 0 ? fallback : best;
  if (type >= 0) {
    write(preset, kType, step, type);
    loadChord(preset, preset.getParamById(kFamily, unsigned(step)).asInt(), type, step);
  }
  voice(preset, step);
}

// Parameters and events -----------------------------------------------------------------------------------------------

void ChordSeq::moveVoicing(unsigned lane, int step, int delta) {
  const auto [min, max] = voicingRange(lane);
  updateAdjustedNoteOffsets(step);
  updateAllSelectedStepsInt(lane, step, delta, min, max);
  forOtherSelectedSteps(step, [this](int other) { updateAdjustedNoteOffsets(other); });
}

void ChordSeq::paramWasSet(unsigned id, int step, ParamValue oldValue, ParamValue newValue) {
  switch (id) {
    case kMnQuantizeModeID:
      for (int each = 0; each < seqSize(); ++each) fitChord(each);
      break;
    case kNsTimingEditModeID:
      if (newValue.asInt() == kEditDivides) setIndexedParamChanged(kArpStepValue);
      break;
    case kDegree:
      fitChord(step);
      break;
    case kType:
      // A type chosen directly is loaded as it is; fitting could replace the choice.
      reload(step);
      break;
    case kFamily:
      // A type number means another chord in another family, so it is chosen anew. The other
      // selected steps take the same family, but each goes through fitChord with its own degree.
      fitChord(step, 0);
      forOtherSelectedSteps(step, [&](int other) {
        setStep(kFamily, other, newValue);
        fitChord(other, 0);
      });
      break;
    case kInversion:
    case kSpacing:
    case kOctaveOffset:
      // The edit is handed on as a difference, so the other selected steps move along with it:
      // going from 1 to 3 passes 2.
      moveVoicing(id, step, music::toWhole(music::limitValue(newValue.asFloat() - oldValue.asFloat(), -99, 99)));
      break;
    case kArpStepValue:
      updateAllSelectedStepsFloat(id, step, newValue.asFloat() - oldValue.asFloat(), -1, 1);
      break;
    case kArpMode:
      setIndexedParamChanged(newValue.asInt() == kGateDivide ? unsigned(kNsDivideID) : unsigned(kArpStepValue));
      break;
  }
  ModuleType::paramWasSet(id, step, oldValue, newValue);
}

// The other presets play what they now show.
void ChordSeq::copyParamValueToAllPreset(unsigned id, unsigned index) {
  if (id == kMnQuantizeModeID) return copyScaleToAllPresets();
  ModuleType::copyParamValueToAllPreset(id, index);
  const bool isChord = id == kFamily || id == kType;  // one means nothing without the other
  if (isChord) ModuleType::copyParamValueToAllPreset(id == kType ? kFamily : kType, index);
  if (std::ranges::find(kChosenLanes, id) == std::end(kChosenLanes)) return;
  for (unsigned n = 0; n < numPresets(); ++n) {
    Preset* preset = getPreset(n);
    if (!preset || preset == currPreset()) continue;
    const int step = int(index);
    // Only a new family or type changes the unvoiced notes; for the other lanes it is enough to
    // voice them again.
    if (isChord) loadChord(*preset, intValue(kFamily, step), intValue(kType, step), step);
    voice(*preset, step);
  }
}

// Where it is new, the chords are fitted to it as after a choice by hand; without Auto-Fit they keep their types.
void ChordSeq::copyScaleToAllPresets() {
  const int scale = intValue(kMnQuantizeModeID);
  for (unsigned n = 0; n < numPresets(); ++n) {
    Preset* preset = getPreset(n);
    if (!preset || preset->getParamById(kMnQuantizeModeID, 0).asInt() == scale) continue;
    // Comes before the loop, since fitChord and voice read the scale from the preset.
    setParamByIdForPreset(kMnQuantizeModeID, 0, n, scale);
    const bool fits = preset->getParamById(kAutoFit, 0).asInt();
    // Goes through the whole lane and not just the preset's length, so steps that come into play
    // later suit the scale too.
    for (int step = 0; step < int(preset->getNumItems(kDegree)); ++step)
      fits ? fitChord(*preset, step) : voice(*preset, step);
  }
}

void ChordSeq::zeroAllChords() {
  // The family is not reset, so each step gets the first chord of the family it has.
  for (unsigned lane : {kDegree, kType, kInversion, kSpacing, kOctaveOffset}) setAllStepValues(lane, 0);
  setAllStepValues(kSeqStepValueID, 0.f);
  for (int step = 0; step < seqSize(); ++step) reload(step);
}

// The steps keep their chords, and take the key and the rhythm.
void ChordSeq::importNotes(const sequencer::ImportedSteps& steps) {
  importKey(steps);
  for (const sequencer::ImportedSteps::Note& note : steps.notes) setStep(kNsVelocityID, note.step, note.velocity);
}

void ChordSeq::handleEvent(Event* event) {
  const unsigned type = event->getEventType();
  if (type == kSeqZeroPitches) return zeroAllChords();
  // A timing reset clears the arpeggio values when these are what the divides page shows; at 0 a
  // step plays its chord as a block. Otherwise the base class handles the event.
  const bool showsArpeggios = intValue(kNsTimingEditModeID) == kEditDivides && intValue(kArpMode) != kGateDivide;
  if (type == kSeqNormalizeTiming && showsArpeggios) return setAllStepValues(kArpStepValue, 0.f);
  ModuleType::handleEvent(event);
}

// Edits and evolution -------------------------------------------------------------------------------------------------

std::span<const unsigned> ChordSeq::patternLanes() const { return kChordLanes; }

void ChordSeq::randomizeParam(unsigned id, unsigned index, RandomNumber* generator) {
  switch (id) {
    case kSeqStepValueID:  // it moves the chord, and no control shows it
      return;
    case kType:
      // The remainder covers a random value of exactly 1: with 5 chords it would give 5, one past
      // the last, and becomes 0.
      if (const int count = numChordsInCurrFamily(int(index)))
        setIntParamById(id, index, int(float(count) * generator->getRandomValue()) % count);
      return;
    case kInversion:
    case kSpacing:
    case kOctaveOffset: {
      const auto [min, max] = voicingRange(id);
      const int now = music::limitIntValue(getIntParamById(id, index), min, max);
      const int move = generator->getRandomValue() <= 0.5f ? 1 : -1;
      return setIntParamById(id, index, music::limitIntValue(now + move, min, max));
    }
  }
  ModuleType::randomizeParam(id, index, generator);
}

void ChordSeq::nudgeVoicing(unsigned lane) {
  const auto [min, max] = voicingRange(lane);
  const int step = getARandomStep();
  randomizeIndexedIntValueByRange(lane, step, getIntParamById(lane, unsigned(step)), 1, min, max);
  updateAdjustedNoteOffsets(step);
}

void ChordSeq::performTransformation(int number, ParamValueArray* args) {
  switch (number) {
    case kEvoSwapPitches: {
      const auto [a, b] = getTwoRandomSeqSteps();
      // Notes, size and tag are not swapped but derived by the two reloads, which therefore come
      // after the loop.
      for (unsigned lane : kChosenLanes) swapStepValues(a, b, lane);
      reload(a);
      return reload(b);
    }
    case kEvoChordChangeDegree: {
      const int step = getARandomStep();
      randomizeIndexedIntValue(kDegree, step, 0, music::kNumDegrees - 1);
      return fitChord(step);
    }
    case kEvoChordChangeType: {
      const int step = getARandomStep(), count = numChordsInCurrFamily(step);
      if (count == 0) return;
      randomizeIndexedIntValue(kType, step, 0, count - 1);
      return reload(step);
    }
    case kEvoChordChangeInversion:
      return nudgeVoicing(kInversion);
    case kEvoChordChangeSpacing:
      return nudgeVoicing(kSpacing);
    case kEvoChordChangeOctave:
      return nudgeVoicing(kOctaveOffset);
  }
  ModuleType::performTransformation(number, args);
}

void ChordSeq::addSupportedEvoTransformations(ParamValueArray* supported) {
  supported->add(int(kEvoSwapPitches));
  // Relies on the chord moves having consecutive numbers from degree to octave.
  for (int number = kEvoChordChangeDegree; number <= kEvoChordChangeOctave; ++number) supported->add(number);
  // Goes straight to NoteSequencer, so anything that a class between would add is not offered.
  NoteSequencer::addSupportedEvoTransformations(supported);
}

void ChordSeq::setupDefaultEvolveSettings() {
  addEvolveSetting(0, kEvoChordChangeType, 100);
  addGateAndVelocityEvolveSettings();
}

}  // namespace quarlo_module
