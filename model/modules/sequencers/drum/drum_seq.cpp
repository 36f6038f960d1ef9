/*
 * Holds the pattern side of the drum sequencer: track names, the notes that tracks answer to, and
 * the edits, random changes and MIDI imports that rewrite the hits. A hit is a velocity in the
 * lane of its track; edits reach the lane by its id through kTrackLanes, and hitOf reads it by its
 * offset in the parameter table. Notes are turned into tracks by searching the active tracks,
 * whereas names and lanes exist for all sixteen. An import relies on its order: tracks get their
 * notes first, then the old hits go, then the new ones are written by looking up those notes.
 */
#include "model/modules/sequencers/drum/drum_seq.h"
#include "model/modules/sequencers/midi_import.h"
#include "model/runtime/base/hash_map.h"
#include "model/runtime/events/property.h"
#include "platform/midi_bytes.h"

namespace quarlo_module {

namespace {

// The lane ids come in two runs of eight, so they can't be counted up from the first one. The
// index is the track: entry 7 is the last id of the first run, entry 8 is kDsStepValues9ID.
constexpr auto kTrackLanes = [] {
  std::array<unsigned, DrumSeq::kMaxTracks> lanes{};
  for (int track = 0; track < DrumSeq::kMaxTracks; ++track) lanes[track] = DrumSeq::velocityParamIdForTrack(track);
  return lanes;
}();

// Editors name the track by the argument, bindings by the index. -1: there is no such track.
int trackNamedBy(int index, const Object* arg) {
  const int track = integerOr(arg, index);
  // Callers index the name list with the result and only test for a negative one, so the upper
  // limit is checked here: 15 passes, 16 gives -1.
  return track >= 0 && track < DrumSeq::kMaxTracks ? track : -1;
}

}  // namespace

// Life ----------------------------------------------------------------------------------------------------------------

void DrumSeq::initSelf() {
  ModuleType::initSelf();
  // A new module plays eight tracks, though names, notes and lanes have room for sixteen.
  moduleSize_ = kFirstTracks;
  trackNames_ = ArrayList::newArray(mm(), kMaxTracks);
  // Setting the last entry brings the list to its full length, so trackName can read each index
  // from 0 to 15. The entries stay null until a name is set.
  trackNames_->set(kMaxTracks - 1, nullptr);
}

void DrumSeq::fields(Fields& f) {
  ModuleType::fields(f);
  // The names have a segment of their own behind the base class's fields. Reading and writing must
  // keep this order, or stored modules no longer load.
  f.segment();
  if (!f.reading()) return f.ref(trackNames_);
  // Read into a local first: if the data holds no list, the one already in trackNames_ stays, and
  // trackName still has something to read.
  Ref<ArrayList> names;
  f.ref(names);
  if (!names) return;
  trackNames_ = names;
  // A full list is kept as it is, nulls included. A list of eight gets "Track 9" to "Track 16"
  // added.
  if (names->size() >= kMaxTracks) return;
  for (int track = kFirstTracks; track < kMaxTracks; ++track)  // from the days of eight tracks
    names->set(size_t(track), String::newFromCString(mm(), "Track " + std::to_string(track + 1)));
}

void DrumSeq::copyFrom(Object* source) {
  ModuleType::copyFrom(source);
  // Cloned, not shared, as setProperty replaces entries in place and would otherwise rename the
  // source's tracks too.
  trackNames_ = cloneOf(as<DrumSeq>(source)->trackNames_);
}

// Tracks --------------------------------------------------------------------------------------------------------------

int DrumSeq::getNoteNumForTrack(int track) const {
  // Key 2 in octave 3 is 2 + 12 * 3 = 38. The ranges of the two parameters reach 11 + 12 * 10 =
  // 131, beyond MIDI's 127, so check the result before sending it, as renderDrumNoteEvents does.
  return music::toWhole(float(intValue(kNsBasePitchNoteID, track)) + 12 * float(intValue(kNsBasePitchOctaveID, track)));
}

// Two tracks may have the same note. The lower one wins here, so step recording and imports write
// to it alone, while handleRealtimeMidiEvent writes to each track that matches.
int DrumSeq::getTrackNumForNote(int note) const {
  for (int track = 0; track < getNumActiveTracks(); ++track)
    if (getNoteNumForTrack(track) == note) return track;
  return -1;
}

float DrumSeq::hitOf(int track, int step) const {
  constexpr unsigned kDsStepValues1OF = offsetOf(kParams, kDsStepValues1ID);
  // Adding the track to the first offset works only if the sixteen lanes lie side by side in
  // kParams. This checks that the second run starts right behind the first; the order within each
  // run is up to the table. Track 9 thus reads the lane of kDsStepValues9ID + 1.
  static_assert(offsetOf(kParams, kDsStepValues9ID) == kDsStepValues1OF + kFirstTracks);
  return getIndexedFloatParamByOffset(kDsStepValues1OF + unsigned(track), unsigned(step));
}

Object* DrumSeq::getProperty(unsigned propertyId, int index, Object* arg) {
  if (propertyId != kTrackName) return ModuleType::getProperty(propertyId, index, arg);
  const int track = trackNamedBy(index, arg);
  // The caller gets a copy and can't change the stored name through it. An index outside the
  // tracks gives null.
  return track >= 0 ? cloneOf(trackName(track)) : nullptr;
}

void DrumSeq::setProperty(unsigned propertyId, int index, Object* value, Object* arg) {
  if (propertyId != kTrackName) return ModuleType::setProperty(propertyId, index, value, arg);
  // A value that is no String, null included, is ignored, so a name can be replaced but not taken
  // away here.
  if (const int track = trackNamedBy(index, arg); track >= 0 && dynamic_cast<String*>(value))
    trackNames_->set(size_t(track), value->clone());
}

void DrumSeq::loadPropertiesFromModule(StandardModule* source) {
  ModuleType::loadPropertiesFromModule(source);
  for (int track = 0; track < kFirstTracks; ++track) {
    // Asked through the virtual getProperty, since the source may be a module of another class.
    // Where it has no name to give, the track keeps its own.
    Object* name = source->getProperty(kTrackName, track, nullptr);
    if (!name) continue;
    setProperty(kTrackName, track, name, nullptr);
    // setProperty stores the name without telling anyone, so listeners are told here.
    notifyProperty(kTrackName, name, Integer::newInteger(mm(), track));
  }
}

void DrumSeq::olh_addAllPropertiesForUi(Domain* domain, entityId ui, ArrayList* messages) {
  ModuleType::olh_addAllPropertiesForUi(domain, ui, messages);
  addModuleSizeForUi(domain, ui, messages);
  // Runs over all sixteen tracks, not just the active ones, so the editor already has the names
  // when tracks are added. Unnamed tracks send nothing. The numbers come from the domain's memory
  // manager, not from this module's.
  for (int track = 0; track < kMaxTracks; ++track)
    if (String* name = trackName(track))
      messages->add(olh_makePropertyChangedMsg(domain, ui, kTrackName,
                                               Integer::newInteger(domain->getMemoryManager(), track), name->clone()));
}

// Edits and evolution -------------------------------------------------------------------------------------------------

void DrumSeq::paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) {
  ModuleType::paramWasSet(id, index, oldValue, newValue);
  // Passes on the change, not the new value: a step drawn from 0.5 to 0.75 hands 0.25 to the
  // selected steps, with 0 and 1 as limits.
  if (trackOfLane(id) >= 0) updateAllSelectedStepsFloat(id, index, newValue.asFloat() - oldValue.asFloat(), 0, 1);
  // Being set is the command; the value isn't looked at. The index is checked because it goes
  // straight into kTrackLanes.
  if (id == kTrackClear && index >= 0 && index < kMaxTracks) setAllStepValues(kTrackLanes[index], 0.f);
}

std::span<const unsigned> DrumSeq::patternLanes() const { return kTrackLanes; }

void DrumSeq::clearSequence() {
  // Hits of inactive tracks stay, and play again once the module is large enough to include them.
  for (int track = 0; track < getNumActiveTracks(); ++track) setAllStepValues(kTrackLanes[track], 0.f);
}

int DrumSeq::findAnEmptyStep(int track) {
  return findRandomStep([&](int step) { return hitOf(track, step) == 0; });
}
int DrumSeq::findANonEmptyStep(int track) {
  return findRandomStep([&](int step) { return hitOf(track, step) != 0; });
}

void DrumSeq::moveAHit(int track, float amount) {
  // Picks among steps that have a hit, so silent steps stay silent. A track without hits gives -1
  // and is left alone.
  if (const int step = findANonEmptyStep(track); step >= 0)
    moveIndexedFloatValue(kTrackLanes[track], step, amount, amount, 0.9f);
}

void DrumSeq::performTransformation(int number, ParamValueArray* args) {
  constexpr float kABit = 0.1f, kSome = 0.3f;
  // Drawn for each call, even where the case doesn't use it, and from the active tracks only.
  const int track = getARandomTrackIndex();
  switch (number) {
    case kEvoMoveVelocityABit:
      return moveAHit(track, kABit);
    case kEvoMoveVelocitySome:
      return moveAHit(track, kSome);
    case kEvoDrumSeqSwapAllTracks:
      // All sixteen lanes take part, inactive tracks included; the next case swaps within a single
      // one.
      return swapTwoRandomSteps(kTrackLanes);
    case kEvoDrumSeqSwapOneTrack:
      return swapTwoRandomSteps(kTrackLanes[track]);
    case kEvoDrumSeqAddHit:
      // A full track gives -1 and stays as it is. The lower bound of 0.2 keeps the new velocity
      // away from 0, which would be no hit.
      if (const int step = findAnEmptyStep(track); step >= 0)
        randomizeIndexedFloatValue(kTrackLanes[track], step, 0.2f, 1);
      return;
    case kEvoDrumSeqRemoveHit:
      if (const int step = findANonEmptyStep(track); step >= 0) setStep(kTrackLanes[track], step, 0.f);
      return;
    case kEvoDrumSeqChangeAllTracksSome:
    case kEvoDrumSeqChangeAllTracksABit:
      // Each track looks for a step of its own, so the changes need not fall on the same step.
      for (int each = 0; each < getNumActiveTracks(); ++each)
        moveAHit(each, number == kEvoDrumSeqChangeAllTracksSome ? kSome : kABit);
      return;
  }
  ModuleType::performTransformation(number, args);
}

void DrumSeq::addSupportedEvoTransformations(ParamValueArray* supported) {
  // Counts through the enumerators, so they must be consecutive. A new one has to lie between
  // these two to be offered, and needs a case in performTransformation.
  for (int number = kEvoDrumSeqSwapAllTracks; number <= kEvoDrumSeqChangeAllTracksABit; ++number)
    supported->add(number);
  ModuleType::addSupportedEvoTransformations(supported);
}

void DrumSeq::setupDefaultEvolveSettings() {
  addEvolveSettings({{0, kEvoDrumSeqSwapAllTracks, 20},
                     {0, kEvoDrumSeqSwapOneTrack, 50},
                     {1, kEvoDrumSeqSwapOneTrack, 25},
                     {1, kEvoDrumSeqAddHit, 10},
                     {2, kEvoDrumSeqChangeAllTracksABit, 100},
                     {2, kEvoDrumSeqChangeAllTracksABit, 100}});
}

void DrumSeq::performParamCell(unsigned lane, int cellLength, float density) {
  if (trackOfLane(lane) < 0) return ModuleType::performParamCell(lane, cellLength, density);
  const music::StepZone zone = activeZone();
  // A cell longer than the zone is cut: 16 in a zone of 8 writes 8 steps. Each step within reach
  // is written, so old hits go where none is drawn. The second random number, the velocity, is
  // only drawn for a hit.
  for (int i = 0; i < std::min(cellLength, zone.count()); ++i)
    setStep(lane, zone.at(i), random() < density ? random() : 0.f);
}

// MIDI files ----------------------------------------------------------------------------------------------------------

// Notes that no track plays take the tracks whose own notes the file lacks, as far as there are any.
void DrumSeq::giveTracksTo(const sequencer::ImportedSteps& steps) {
  constexpr size_t kChains = 31;  // the map's order is the order in which they get their tracks
  // Serves as a set: each note is both key and value, and the test with get keeps a repeated note
  // from claiming a second track.
  HashMap* homeless = HashMap::newHashMap(mm(), kChains);
  bool taken[kMaxTracks] = {};
  // This pass changes no track's note. Were notes handed out here, getTrackNumForNote would answer
  // differently for the rest of the file, and a track still needed could be lost.
  for (const sequencer::ImportedSteps::Note& played : steps.notes) {
    const int note = music::toWhole(played.number);
    if (const int track = getTrackNumForNote(note); track >= 0) {
      taken[track] = true;
    } else if (note >= 0 && note <= midi::kHighestNote && !homeless->get(note)) {
      Integer* number = Integer::newInteger(mm(), note);
      homeless->put(number, number);
    }
  }
  int track = 0;
  homeless->forEach([&](Object* number, Object*) {
    while (track < getNumActiveTracks() && taken[track]) ++track;
    // No track is left, so the remaining notes get none, and importNotes later passes over them.
    if (track == getNumActiveTracks()) return;
    const int note = Integer::cast(number)->getIntValue();
    // The reverse of getNoteNumForTrack: 38 becomes key 2 and octave 3.
    setIntParamById(kNsBasePitchNoteID, unsigned(track), note % 12);
    // Moves on only after both parameters are set, so the next note looks for a track behind this
    // one.
    setIntParamById(kNsBasePitchOctaveID, unsigned(track++), note / 12);
  });
}

void DrumSeq::importNotes(const sequencer::ImportedSteps& steps) {
  giveTracksTo(steps);
  clearSequence();
  // If several notes fall on the same track and step, the last one in the list sets the velocity.
  for (const sequencer::ImportedSteps::Note& note : steps.notes)
    if (const int track = getTrackNumForNote(music::toWhole(note.number)); track >= 0)
      setStep(kTrackLanes[track], note.step, note.velocity);

  constexpr float kLongestGate = 0.9f;  // one that stays open starts no hit
  for (int step = 0; step < steps.numSteps; ++step) {
    // Only shortens: 1 becomes 0.9 and 0.5 stays. All imported steps are treated, with or without
    // a hit, as the tracks share one lane of gates.
    setStep(kNsGateLenID, step, std::min(floatValue(kNsGateLenID, step), kLongestGate));
    setStep(kNsGrooveID, step, 0.f);
  }
}

}  // namespace quarlo_module
