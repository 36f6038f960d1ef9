/*
 * Declares a drum sequencer in which one row of steps and gates drives several lanes of
 * velocities. The parameter table is the shared state: edits, imports and recording write the
 * lanes, and playback reads them through hitOf. How many tracks play follows from moduleSize_,
 * while parameters and names are laid out for the full sixteen. Lane ids come in two runs, so code
 * goes from track to id and back through velocityParamIdForTrack and trackOfLane.
 */
#pragma once
#include "model/modules/sequencers/note_sequencer.h"

namespace quarlo_module {

// Up to sixteen tracks that share the steps and their gates. Each has a note, a channel and a lane of velocities, of
// which 0 is no hit.
class DrumSeq final : public ModuleType<DrumSeq, NoteSequencer> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("dseq"), "DrumSeq", "DrumSeq"}, "Drum Sequencer", "Qz05_DrumSeq"};
  // kFirstTracks has three uses: the length of the first run of lane ids, the number of tracks of
  // a new module, and the number of names in older stored data. It can't be changed for one of
  // them alone.
  static constexpr int kMaxTracks = 16, kFirstTracks = 8;
  enum Param : unsigned {
    kTrackMute = 41,
    kTrackClear = 491,
    kTrackChannel = 369,
    kDefaultVelocity = 680,  // of a hit from a pad
    kGateOut = 353,
  };
  enum Property : unsigned { kTrackName = 1021 };  // the argument is the track

  // The amended entries keep the inherited ids but get other ranges and, for key, octave and base
  // note, one value for each track. By default each track has key 0 and octave 5, which is note
  // 60, so a new module's tracks share a note until they are set apart. The sixteen velocity lanes
  // must stay together and in the order of the tracks, because hitOf finds a lane by adding the
  // track to the offset of the first. Additions belong before or after them, not between.
  static constexpr auto kParams = extend(
      amend(NoteSequencer::kParams,
            {floatLane(kNsGateLenID, "GateLen", kRandomLane, 0, 1, 0.5f),
             intParam(kNsBasePitchNoteID, "Key", kSet | kPfOneBased, 0, 11, 0, kMaxTracks).internal("Base Pitch Note"),
             intParam(kNsBasePitchOctaveID, "Octave", kSet | kPfOneBased, 0, 10, 5, kMaxTracks)
                 .internal("Base Pitch Octave"),
             intParam(kNsBaseNoteNumID, "Base Note Number", kSet | kPfOneBased, 0, 127, 60, kMaxTracks)
                 .internal("Base Note")}),
      {intParam(kTrackMute, "Track Mute", kSet, 0, 1, 0, kMaxTracks).internal("Sub Mute"),
       intParam(kTrackClear, "Track Clear", kSet, 0, 1, 0, kMaxTracks),
       floatLane(kDsStepValues1ID, "DrumSeqValue1", kRandomLane, 0, 1, 0).randomized(75),
       floatLane(kDsStepValues1ID + 1, "DrumSeqValue2", kRandomLane, 0, 1, 0).randomized(75),
       floatLane(kDsStepValues1ID + 2, "DrumSeqValue3", kRandomLane, 0, 1, 0).randomized(75),
       floatLane(kDsStepValues1ID + 3, "DrumSeqValue4", kRandomLane, 0, 1, 0).randomized(75),
       floatLane(kDsStepValues1ID + 4, "DrumSeqValue5", kRandomLane, 0, 1, 0).randomized(75),
       floatLane(kDsStepValues1ID + 5, "DrumSeqValue6", kRandomLane, 0, 1, 0).randomized(75),
       floatLane(kDsStepValues1ID + 6, "DrumSeqValue7", kRandomLane, 0, 1, 0).randomized(75),
       floatLane(kDsStepValues1ID + 7, "DrumSeqValue8", kRandomLane, 0, 1, 0).randomized(75),
       floatLane(kDsStepValues9ID, "DrumSeqValue9", kRandomLane, 0, 1, 0).randomized(75),
       floatLane(kDsStepValues9ID + 1, "DrumSeqValue10", kRandomLane, 0, 1, 0).randomized(75),
       floatLane(kDsStepValues9ID + 2, "DrumSeqValue11", kRandomLane, 0, 1, 0).randomized(75),
       floatLane(kDsStepValues9ID + 3, "DrumSeqValue12", kRandomLane, 0, 1, 0).randomized(75),
       floatLane(kDsStepValues9ID + 4, "DrumSeqValue13", kRandomLane, 0, 1, 0).randomized(75),
       floatLane(kDsStepValues9ID + 5, "DrumSeqValue14", kRandomLane, 0, 1, 0).randomized(75),
       floatLane(kDsStepValues9ID + 6, "DrumSeqValue15", kRandomLane, 0, 1, 0).randomized(75),
       floatLane(kDsStepValues9ID + 7, "DrumSeqValue16", kRandomLane, 0, 1, 0).randomized(75),
       floatParam(kNsKeptGateLengthID, "Gate Length", kPfAssignable, 0, 0.95f, 0.5f, kMaxTracks),
       intParam(kNsKeptOutChannelID, "Out Channel", kPfWillSet, 0, 15, 0, 3),
       floatParam(kNsKeptVelocityMainScaleID, "Vel Main Scale", kPfAssignable, 0, 1, 1, kMaxTracks),
       floatParam(kNsKeptVelocityAuxScaleID, "Vel Aux Scale", kPfAssignable, -1, 1, 1, 2),
       intParam(kTrackChannel, "MIDI TrackCh", kPfWillSet, 1, 16, 1, kMaxTracks),
       floatParam(kDefaultVelocity, "Default Velocity", kPfAssignable, 0, 1, 1),
       portParam(kNsDivideInPortID, "Divide In A", 6),
       portParam(kGateOut, "Gate Out 1", 2),
       portParam(kNsMidiOutPortID, "MIDI Main Out", 0)});
  // Divide In (6) and Gate Out (2) repeat the numbers of their portParam entries above; keep each
  // pair equal.
  static constexpr PortDecl kPorts[] = {kClockIn,
                                        kTriggerIn,
                                        {"Divide In", kCvPort, kInputPort, 6, kNsDivideInPortID},
                                        kMidiIn,
                                        {"Gate Out", kCvPort, kOutputPort, 2, kGateOut},
                                        kMidiOut};

  // Tracks
  static constexpr unsigned velocityParamIdForTrack(int track) {
    // Track 7 is kDsStepValues1ID + 7, track 8 is kDsStepValues9ID and track 15 is
    // kDsStepValues9ID + 7. The track isn't checked: it has to be from 0 to 15.
    return track < kFirstTracks ? kDsStepValues1ID + unsigned(track)
                                : kDsStepValues9ID + unsigned(track - kFirstTracks);
  }
  // Searches by way of velocityParamIdForTrack, so the two can't disagree. Takes any parameter id,
  // and paramWasSet and performParamCell use it to tell velocity lanes from the rest.
  static constexpr int trackOfLane(unsigned id) {  // -1: it is no track's
    for (int track = 0; track < kMaxTracks; ++track)
      if (velocityParamIdForTrack(track) == id) return track;
    return -1;
  }
  // The size is held within the tracks there are: 0 counts as 1 and 20 as 16. Loops over the
  // result therefore stay inside the arrays of kMaxTracks, and there is at least one track to draw
  // from.
  int getNumActiveTracks() const { return int(std::clamp<uint32_t>(moduleSize_, 1, kMaxTracks)); }
  int getNoteNumForTrack(int track) const;
  // Linear and based on the current notes, so an answer is out of date once a key, an octave or
  // the module's size changes.
  int getTrackNumForNote(int note) const;  // the first active one; -1: none
  float hitOf(int track, int step) const;  // its velocity
  // Not const, since it uses up a random number. With eight active tracks it gives 0 to 7.
  int getARandomTrackIndex() { return music::randomInRange(random(), 0, getNumActiveTracks() - 1); }

  void fields(Fields&) override;
  void copyFrom(Object* source) override;
  Object* getProperty(unsigned propertyId, int index, Object* arg) override;
  void setProperty(unsigned propertyId, int index, Object* value, Object* arg) override;
  void loadPropertiesFromModule(StandardModule* source) override;
  void olh_addAllPropertiesForUi(Domain*, entityId ui, ArrayList* messages) override;
  void paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) override;
  bool isKeyboardControllable() const override { return true; }
  const SequencerGrid& gridPages() const override;
  const char* generatorModuleName() const override { return "DrumSeq"; }

  // All sixteen lanes, whether or not their tracks are active; clearSequence, in contrast, keeps
  // to the active ones.
  std::span<const unsigned> patternLanes() const override;
  void clearSequence() override;
  void performTransformation(int number, ParamValueArray* args) override;
  void addSupportedEvoTransformations(ParamValueArray*) override;
  void setupDefaultEvolveSettings() override;
  void performParamCell(unsigned lane, int cellLength, float density) override;
  // Replaces the hits of the active tracks and may give new notes to tracks that the file doesn't
  // use.
  void importNotes(const sequencer::ImportedSteps&) override;
  int findAnEmptyStep(int track);  // by chance, as the next one; -1: none was found
  // Also -1 if none was found, which callers must test before they use it as a step.
  int findANonEmptyStep(int track);

  // Playing and recording: drum_seq_render.cpp -----------------------------------------------------------------------
  void render(RenderContext*) override;
  void playManualNotes(RenderContext*) override;
  void stepRecHandleAllEvents(RenderContext*, int step, unsigned frame) override;
  void realtimeRecHandleAllEvents(RenderContext*, int step, MidiEvent** out, unsigned frame) override;
  // Takes the note and velocity from the event but doesn't check that it is a note-on; the caller
  // has to.
  void handleRealtimeMidiEvent(const MidiEvent* noteOn, int step);

 protected:
  void initSelf() override;

 private:
  // The caller chooses the list that remembers what sounds: render passes soundingNotes_,
  // playManualNotes passes manualNotes_. Each list can so be ended without cutting off the notes
  // of the other.
  void renderDrumNoteEvents(MidiEvent** out, unsigned frame, int step, NoteList& sounding);
  // The string still belongs to the list, so clone it before handing it out. Null for an unnamed
  // track. The index isn't checked.
  String* trackName(int track) const { return dynamic_cast<String*>(trackNames_->get(size_t(track))); }
  void moveAHit(int track, float amount);
  // Has to run before hits are written, as it changes which track a note leads to.
  void giveTracksTo(const sequencer::ImportedSteps&);

  Ref<ArrayList> trackNames_;  // one for each track; null where it has none
};

}  // namespace quarlo_module
