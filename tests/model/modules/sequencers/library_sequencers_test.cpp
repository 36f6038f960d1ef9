// The sequencers as the library makes them, heard at the stack's MIDI output.
#include <gmock/gmock.h>

#include <functional>
#include <set>

#include "model/library/module_library.h"
#include "model/modules/cv/modulated_param.h"
#include "model/modules/cv/param_modulation.h"
#include "model/modules/cv/processors/time_shifters.h"
#include "model/modules/midi/note_gen.h"
#include "model/modules/sequencers/chord/chord_seq.h"
#include "model/modules/sequencers/control_seq.h"
#include "model/modules/sequencers/drum/drum_seq.h"
#include "model/modules/sequencers/gate/gate_seq.h"
#include "model/modules/sequencers/matrix/matrix_seq.h"
#include "model/modules/sequencers/poly/note_set_sequencer.h"
#include "model/rack/libraries/chord_library.h"
#include "model/runtime/events/param_change.h"
#include "support/scratch_folder.h"
#include "support/sound_fixture.h"
#include "support/test_seed.h"

namespace quarlo_module {
namespace {

using testing::Each;
using testing::ElementsAre;
using testing::IsEmpty;
using namespace quarlo_event;

// A beat lasts half a second, and a control frame covers 8 samples at 44100 a second: 44100 / 8 /
// 2 = 2756.25.
constexpr double kBeat = 2756.25;  // control frames, at 120 BPM

// Plays what the test gives it, into the module that it is cabled to.
class Keys final : public ModuleType<Keys> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("tkey"), "TestKeys", "TestKeys"}, "Keys", "Test_Keys"};
  static constexpr auto kParams = extend(StandardModule::kParams, {portParam(kNsMidiOutPortID, "MIDI", 0)});
  static constexpr PortDecl kPorts[] = {NoteSequencer::kMidiOut};
  void render(RenderContext* context) override {
    // A pass without control frames leaves the moves waiting, so they go out with the next pass
    // that has some.
    if (context->controlFrames == 0) return;
    // All waiting moves go out at frame 0 on channel 0 in the order given, each with velocity 0.5,
    // which shows up as 40 in the MIDI bytes.
    for (const auto& [note, down] : moves)
      addMidiOutputEvent(midiOf(context, kNsMidiOutPortID), 0,
                         MidiEvent::newMidiEvent(mm(), down ? kNoteOn : kNoteOff, 0, float(note), 0.5f));
    // Without this the same keys would be struck again in each pass.
    moves.clear();
  }
  std::vector<std::pair<int, bool>> moves;
};

// Keeps every value of the signal that it is cabled to.
class SignalLog final : public ModuleType<SignalLog> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("tslg"), "TestSignalLog", "TestSignalLog"}, "Log", "Test_SignalLog"};
  enum Param : unsigned { kIn = 43 };
  static constexpr auto kParams = extend(StandardModule::kParams, {portParam(kIn, "In", 0)});
  static constexpr PortDecl kPorts[] = {{"In", kCvPort, kInputPort, 0, kIn}};
  void render(RenderContext* context) override {
    // Values of successive passes are joined end to end, so an index into the log is a count of
    // control frames since the last take().
    std::copy_n(cvOf(context, kIn), context->controlFrames, std::back_inserter(values));
  }
  // Hands over what was gathered and starts anew, so a test takes once to forget the past and
  // again to read a stretch of time.
  std::vector<float> take() { return std::exchange(values, {}); }
  std::vector<float> values;
};

// The bench for the tests below: it makes modules by their library names, cables keys or logs to
// them, runs the clock and turns the MIDI that leaves the synth into lists that can be compared.
// Times are control frames in Sent and beats in Note.
class Sequencers : public SoundFixture {
 protected:
  Sequencers() { library.readLibrary(mm(), platform::Settings(folder.path() + "/settings"), false); }

  template <class Type = NoteSequencer>
  Type* fromLibrary(const std::string& type) {
    // The library knows its modules by a prefixed type name; tests give the part after the prefix.
    // The result is cast to the type asked for and put into the stack before it is returned.
    auto* module = as<Type>(library.newModule("Qz05_" + type));
    put(module);
    return module;
  }
  // The returned player is idle until a test fills its moves; they are heard in the following
  // pass.
  Keys* keysFor(StandardModule* module) {
    Keys* keys = add<Keys>(1, false);
    cable(keys, kNsMidiOutPortID, module, kNsMidiInPortID);
    return keys;
  }
  SignalLog* logOf(StandardModule* module, unsigned output) {
    SignalLog* log = add<SignalLog>(~0u, false);
    cable(module, output, log, SignalLog::kIn);
    return log;
  }
  // Note sets take any note number, but the bitmap counts its bits from note 60. Bits are added to
  // those there already: 60, 64 and 67 set bits 0, 4 and 7, which makes 145.
  static void draw(NoteSequencer* module, int step, std::initializer_list<int> notes) {
    if (auto* sets = dynamic_cast<NoteSetSequencer*>(module))
      for (int note : notes) sets->setNoteValue(step, note);
    else
      for (int note : notes)
        module->setIntParamById(kPnPitchBitmap1ID, step,
                                module->getIntParamById(kPnPitchBitmap1ID, step) | 1 << (note - 60));
  }

  struct Sent {
    double frame;  // since the first
    std::vector<uint8_t> bytes;
    // The upper half of the status byte is the kind of message and the lower half the channel, so
    // a note-on counts on whichever channel it comes.
    bool isOn() const { return bytes[0] >> 4 == 9; }
  };
  // The note messages since the last call, timed from the first of them, which therefore has frame
  // 0. Tests also call it and ignore the result, to drop what was sent earlier.
  std::vector<Sent> sent() {
    std::vector<Sent> notes;
    uint64_t first = 0;
    for (const platform::TimedMidi& message : studio.midi.sent(studio.synth)) {
      // Statuses 8x and 9x are note-off and note-on; controllers, bends and the rest from a0
      // upwards would upset the counts.
      if (message.bytes[0] >= 0xa0) continue;
      if (notes.empty()) first = message.hostNs;
      // Nanoseconds become control frames: one beat of 500000000 ns times 44100 / 8e9 is 2756.25.
      notes.push_back({double(message.hostNs - first) * 44100 / 8e9, message.bytes});
    }
    return notes;
  }
  // From the top, with the transport stopped afterwards.
  std::vector<Sent> play(double beats) {
    // Drops the messages of earlier playing, so that frame 0 belongs to this run.
    sent();
    // The stop at the end then takes the clock back, and the next play begins at the top again.
    clock->setResetOnStop(true);
    run(true);
    passUntil(beats);
    // Taken before the stop, so a note that still sounds at this beat has no end in the list.
    // Tests that compare ends play a little past the last one.
    const std::vector<Sent> notes = sent();
    run(false);
    // These passes let the stop work its way through; what it sends is dropped by the next play.
    for (int i = 0; i < 3; ++i) pass();
    return notes;
  }
  // Spells out the messages within two frames of the given one, in the order they were sent, as
  // status, note and velocity in hex. An empty text means that nothing happened there.
  static std::string at(const std::vector<Sent>& notes, double frame) {
    std::string text;
    for (const Sent& note : notes) {
      // Step times needn't be whole frames: the second step starts at 689.06, and tests ask for
      // 690.
      if (std::abs(note.frame - frame) > 2) continue;
      char bytes[16];
      std::snprintf(bytes, sizeof bytes, "%02X %02X %02X", note.bytes[0], note.bytes[1], note.bytes[2]);
      text += (text.empty() ? "" : ", ") + std::string(bytes);
    }
    return text;
  }
  struct Note {
    int number;
    double from, to;  // beats
  };
  // Pairs each note-on with the next note-off of its number and compares the result in the order
  // of the beginnings. A note that is never ended keeps -1 and fails on its end.
  static void expectNotes(const std::vector<Sent>& sent, const std::vector<Note>& expected) {
    std::vector<Note> notes;
    for (const Sent& message : sent) {
      if (message.isOn()) notes.push_back({message.bytes[1], message.frame / kBeat, -1});
      // Runs through the open notes for a note-off, which ends each one with that number; notes
      // that have an end already are left alone.
      for (Note& note : notes)
        if (!message.isOn() && note.number == message.bytes[1] && note.to < 0) note.to = message.frame / kBeat;
    }
    // Must hold before the loop, as that reads both lists by one index.
    ASSERT_EQ(notes.size(), expected.size());
    for (size_t i = 0; i < notes.size(); ++i) {
      EXPECT_EQ(notes[i].number, expected[i].number) << i;
      EXPECT_NEAR(notes[i].from, expected[i].from, 2.5 / kBeat) << i;
      EXPECT_NEAR(notes[i].to, expected[i].to, 2.5 / kBeat) << i;
    }
  }
  static std::vector<int> begun(const std::vector<Sent>& notes) {
    std::vector<int> numbers;
    for (const Sent& note : notes)
      if (note.isOn()) numbers.push_back(note.bytes[1]);
    return numbers;
  }
  struct FileNote {
    double beat;
    int number;
    float velocity = 0.5f;
  };
  // Turns each note into a note-on at its beat and a note-off a quarter beat later, sorts them by
  // time and hands them over as the events of a file.
  void import(NoteSequencer* module, const std::vector<FileNote>& notes) {
    ArrayList* events = ArrayList::newArray(mm(), 16);
    std::multimap<double, MidiEvent*> byBeat;
    // The offs go in first because a multimap keeps equal keys in the order of insertion. A note
    // that ends at 0.25 is thus ended before the same note begins at 0.25; the other way round,
    // the new one would be cut off.
    for (const bool on : {false, true})
      for (const FileNote& note : notes)
        byBeat.emplace(note.beat + (on ? 0 : 0.25),
                       MidiEvent::newMidiEvent(mm(), on ? kNoteOn : kNoteOff, 0, float(note.number), note.velocity));
    for (const auto& [beat, event] : byBeat) {
      event->setBeatTime(beat);
      events->add(event);
    }
    // Only the handing over is measured. The list is built before this, since making events and
    // map entries needs memory.
    std::optional<RealtimeScope> realtime;
    if (faults) realtime.emplace(*faults);
    module->setProperty(NoteSequencer::kImportedEvents, 0, events, nullptr);
  }

  // Stands before the library so that it is built first and destroyed last.
  ScratchFolder folder;
  ModuleLibrary library;
};

// Playing -------------------------------------------------------------------------------------------------------------

TEST_F(Sequencers, ATiedNoteGoesOnOrIsStruckAgain) {
  for (const char* type : {"PolyNote", "GridSeq", "MatrixSeq"}) {
    SCOPED_TRACE(type);
    NoteSequencer* module = fromLibrary(type);
    draw(module, 0, {60, 64, 67});
    draw(module, 1, {60, 65, 69});
    module->setFloatParamById(kNsGateLenID, 0, 1);
    // Step 1 begins a quarter beat in, at frame 689. Note 60 is in both chords and tied, so it
    // sends nothing; 65 and 69 begin before 64 and 67 end, which keeps the join without a gap.
    EXPECT_EQ(at(play(0.6), 690), "90 41 40, 90 45 40, 80 40 40, 80 43 40");
    // A velocity of its own makes step 1 strike 60 anew: its note-off comes first, then the
    // note-on with 5F, which is 0.75 of 127. The offs of 64 and 67 still carry 40.
    module->setFloatParamById(kNsVelocityID, 1, 0.75f);
    EXPECT_EQ(at(play(0.6), 690), "80 3C 40, 90 3C 5F, 90 41 5F, 90 45 5F, 80 40 40, 80 43 40");
    remove(module);
  }
}

TEST_F(Sequencers, ChordsAreBrokenUpOrStrummed) {
  ChordSeq* chords = fromLibrary<ChordSeq>("ChordSeq");
  chords->setFloatParamById(ChordSeq::kArpStepValue, 0, 1);
  // The chord lasts 4 beats and has three notes, so each gets 4/3 beats and sounds for 0.9 of
  // that, which is 1.2.
  expectNotes(play(3.95), {{60, 0, 1.2}, {64, 4 / 3.0, 4 / 3.0 + 1.2}, {67, 8 / 3.0, 8 / 3.0 + 1.2}});

  const int triads = chords->getIntParamById(ChordSeq::kFamily);
  // Looked up by name, so that the test doesn't depend on the order of the table.
  const auto sevenths = std::ranges::find(chordFamilies(), std::string("7ths"), &ChordFamilyRow::name);
  chords->setIntParamById(kMnQuantizeModeID, 1);  // major
  chords->setIntParamById(ChordSeq::kFamily, 0, int(sevenths - chordFamilies().begin()));
  // The fourth note changes the division: 4 beats by 4 notes gives one each, with ends at 0.9 of
  // it. In C major the seventh is 71.
  expectNotes(play(3.95), {{60, 0, 0.9}, {64, 1, 1.9}, {67, 2, 2.9}, {71, 3, 3.9}});

  chords->setIntParamById(ChordSeq::kFamily, 0, triads);
  chords->setIntParamById(ChordSeq::kArpMode, ChordSeq::kStrum);
  // Strummed notes start a tenth of a beat apart but end together, unlike the arpeggio, where each
  // has its own length.
  expectNotes(play(3.95), {{60, 0, 1.244}, {64, 0.1, 1.244}, {67, 0.2, 1.244}});

  chords->setIntParamById(ChordSeq::kArpMode, ChordSeq::kGateDivide);
  const std::vector<Sent> notes = play(4.1);
  // Undivided, the chord ends as a block at 0.9 of its 4 beats, which is beat 3.6.
  EXPECT_EQ(at(notes, 3.6 * kBeat), "80 3C 40, 80 40 40, 80 43 40");
  // Frame 11025 is beat 4, where the next step strikes the whole chord again.
  EXPECT_EQ(at(notes, 11025), "90 3C 40, 90 40 40, 90 43 40");
}

TEST_F(Sequencers, AChordInOnePresetSpoilsNoOther) {
  ChordSeq* chords = fromLibrary<ChordSeq>("ChordSeq");
  chords->setIntParamById(ChordSeq::kType, 0, 2);
  // From here there are two presets with type 2; the edits after it reach just the current one,
  // which ends with 3.
  stack->snapshotPreset();
  for (const int type : {1, 3}) chords->setIntParamById(ChordSeq::kType, 0, type);
  // Both presets get 0 behind the module's back. The 2 and 3 expected after loading can then only
  // come from something else that was saved with the chord.
  for (unsigned preset : {0, 1}) chords->getPreset(preset)->setParamById(ChordSeq::kType, 0, 0);  // as in another order
  const Ref<ChordSeq> opened = fromFile(chords);
  for (unsigned preset : {0, 1})
    EXPECT_EQ(opened->getPreset(preset)->getParamById(ChordSeq::kType, 0).asInt(),
              chords->getPreset(preset) == chords->currPreset() ? 3 : 2);
}

TEST_F(Sequencers, TheArpeggiatorKeepsTheKeysThatAreHeld) {
  NoteSequencer* arpeggiator = fromLibrary("MatrixArp");
  arpeggiator->setIntParamById(kSeqAutoResetID, 5);
  Keys* keys = keysFor(arpeggiator);
  run(true);
  passUntil(0.3);
  keys->moves = {{67, true}, {60, true}, {64, true}};
  // The keys go down at 0.3 but the first note waits for beat 1.
  passUntil(0.95);
  EXPECT_THAT(sent(), IsEmpty());
  passUntil(1.9);
  // Quarter-beat steps at 1, 1.25, 1.5 and 1.75 play the keys from low to high, although they were
  // struck as 67, 60, 64, and then start over.
  EXPECT_THAT(begun(sent()), ElementsAre(60, 64, 67, 60));
  passUntil(5.9);
  keys->moves = {{64, false}};
  sent();
  passUntil(9.9);
  // Four beats hold 16 steps. Letting go of 64 must take it out without leaving a silent step, and
  // both other keys must still come.
  EXPECT_THAT(begun(sent()), testing::AllOf(testing::SizeIs(16), testing::Each(testing::AnyOf(60, 67)),
                                            testing::Contains(60), testing::Contains(67)));
  keys->moves = {{60, false}, {67, false}};
  passUntil(12);
  EXPECT_THAT(begun(sent()), IsEmpty());
}

TEST_F(Sequencers, TheArpeggiatorStopsWhenItsKeysAreLost) {
  NoteSequencer* arpeggiator = fromLibrary("MatrixArp");
  Keys* keys = keysFor(arpeggiator);
  // Tells whether notes begin in the next two beats. The first pass delivers the waiting key
  // moves, and its output is dropped so that notes from before the change don't count.
  const auto playsOn = [&] {
    pass();
    sent();
    passUntil(clock->getCurrBeat() + 2);
    return !begun(sent()).empty();
  };
  run(true);
  keys->moves = {{60, true}, {64, true}};
  ASSERT_TRUE(playsOn());
  arpeggiator->setIntParamById(StandardModule::kBypass, 1);
  keys->moves = {{60, false}, {64, false}};
  // The keys have to be let go while the bypass is on; without this pass the releases would arrive
  // after it.
  pass();
  arpeggiator->setIntParamById(StandardModule::kBypass, 0);
  EXPECT_FALSE(playsOn()) << "let go in bypass";

  // Shows that the arpeggiator still answers to keys, so that the silence after the panic means
  // something.
  keys->moves = {{62, true}};
  ASSERT_TRUE(playsOn());
  // The player sends no release for 62, so the arpeggiator has to forget the key by itself.
  command(arpeggiator, kMidiPanic);
  EXPECT_FALSE(playsOn()) << "panic";
}

TEST_F(Sequencers, EveryStrokeOfALearnedKeyShifts) {
  auto* sequence = fromLibrary("MonoNote");
  MidiEvent* key = MidiEvent::newNoteOnEvent(mm(), 0, 60, 1);
  sequence->learnMidiAssignForParam(key, kSeqShiftLeftID, 0);
  sequence->setFloatParamById(kSeqStepValueID, 3, 7);
  for (const unsigned step : {2, 1, 0}) {
    // The same note-on is given three times with no release between. Each one shifts by one step,
    // taking the 7 from step 3 to 2, 1 and 0.
    sequence->handleEvent(key);
    EXPECT_EQ(sequence->getFloatParamById(kSeqStepValueID, step), 7) << step;
  }
}

TEST_F(Sequencers, GatesDriveANoteGenerator) {
  StandardModule* divider = fromLibrary<StandardModule>("CtlSeq");
  GateSeq* gates = fromLibrary<GateSeq>("GateSeq");
  auto* generator = fromLibrary<StandardModule>("NoteGen");
  generator->setIntParamById(NoteGen::kLegato, 0);
  // A gate opens on each beat and lasts half a quarter-beat step, which is 0.125 beats.
  expectNotes(play(1.9), {{60, 0, 0.125}, {60, 1, 1.125}});
  gates->setFloatParamById(GateSeq::kGateTime, 1.5f);
  // One and a half times 0.125 is 0.1875 beats, or 516.8 control frames.
  expectNotes(play(0.9), {{60, 0, 517 / kBeat}});

  gates->setFloatParamById(GateSeq::kGateTime, 1);
  // A division is a whole number, so 4.7 counts as 4. The quarter-beat step then holds four gates
  // of 1/16 beat, each open for half of it.
  divider->setFloatParamById(kSeqStepValueID, 0, 4.7f);
  cable(gates, GateSeq::kDivideIn, divider, kSeqCtlOutPortID);
  const std::vector<Sent> notes = play(0.9);
  // Four ons and four offs take turns, 1/32 beat apart.
  ASSERT_EQ(notes.size(), 8u);
  for (size_t i = 0; i < 8; ++i) EXPECT_NEAR(notes[i].frame, double(i) * kBeat / 32, 2) << i;
}

TEST_F(Sequencers, ALegatoNoteIsNotEndedByTheVoiceBeforeItOnItsKey) {
  auto* intervals = fromLibrary<StandardModule>("CtlSeq");
  auto* gates = fromLibrary<StandardModule>("CtlSeq");
  auto* generator = as<StandardModule>(library.newModule("Qz05_NoteGen"));
  put(generator, ~0u, false);
  cable(intervals, kSeqCtlOutPortID, generator, NoteGen::kIntervalIn);
  cable(gates, kSeqCtlOutPortID, generator, NoteGen::kGateIn);
  generator->autoConnectPort(NoteGen::kMidiOut, kMidiPort, 0, kInputPort);
  // The gate stays open through all steps, so the change of interval at step 1 moves notes that
  // are sounding instead of starting new ones.
  gates->setAllIndexedParamsById(kSeqStepValueID, 1.f);
  intervals->setFloatParamById(kSeqStepValueID, 1, 7);
  // With the second voice 7 above the first, the pair goes from 60 and 67 to 67 and 74. The first
  // voice arrives on the key that the second one leaves.
  generator->setIntParamById(NoteGen::kSub1Mute, 0);
  generator->setIntParamById(NoteGen::kSub1Offset, 7);
  std::set<int> keys;
  // Follows which keys are down by their last message. A late note-off from the second voice would
  // take 67 out of the set although the first voice now holds it.
  for (const Sent& note : play(0.4)) note.isOn() ? void(keys.insert(note.bytes[1])) : void(keys.erase(note.bytes[1]));
  EXPECT_THAT(keys, ElementsAre(67, 74));
}

TEST_F(Sequencers, GatesAreShutWhileNoStepPlays) {
  // Each row names a module, its gate output and the lane that opens its steps, as these differ
  // from type to type.
  const std::tuple<const char*, unsigned, unsigned> types[] = {{"GateSeq", kSeqCtlOutPortID, kSeqStepValueID},
                                                               {"DrumSeq", DrumSeq::kGateOut, kNsGateLenID},
                                                               {"MatrixSeq", kNsGateOutPortID, kNsGateLenID}};
  for (const auto& [type, output, lane] : types) {
    SCOPED_TRACE(type);
    auto* module = fromLibrary<Sequencer>(type);
    // Step 0 alone is open, so any gate at another time is one that was left standing.
    for (unsigned step = 0; step < 16; ++step) module->setFloatParamById(lane, step, step == 0 ? 0.9f : 0);
    SignalLog* gate = logOf(module, output);
    clock->locate(-1.0);
    run(true);
    // The log starts with the cable, so this covers all passes of the count-in.
    passUntil(-0.05);
    EXPECT_THAT(gate->take(), Each(0)) << "before the first beat";
    passUntil(0.05);
    EXPECT_EQ(gate->take().back(), 1);

    // Beat 0.55 lies in step 2, which is empty. The jump leaves the gate of step 0 without its
    // normal end, and the clock and the module both have to be told.
    clock->locate(0.55);
    module->locate(0.55);
    passUntil(0.7);
    EXPECT_THAT(gate->take(), Each(0)) << "on an empty step";

    // Sixteen quarter-beat steps make 4 beats, so step 0 is back here and leaves a gate open for
    // the stop to close.
    passUntil(4.05);
    EXPECT_EQ(gate->take().back(), 1);
    run(false);
    // Takes before each pass, so the check sees just the last of the passes, after the stop has
    // reached the module.
    for (int i = 0; i < 2; ++i) gate->take(), pass();
    EXPECT_THAT(gate->take(), Each(0)) << "stopped";
    remove(gate);
    remove(module);
  }
}

TEST_F(Sequencers, GatesThatABypassMissedAreNotMadeUpFor) {
  GateSeq* gates = fromLibrary<GateSeq>("GateSeq");
  SignalLog *gate = logOf(gates, kSeqCtlOutPortID), *trigger = logOf(gates, kSeqTriggerOutPortID),
            *step = logOf(gates, kSeqStepOutPortID);
  run(true);
  passUntil(1.3);
  // Bypassed in step 5. Eight steps begin before the bypass ends at 3.3, at beats 1.5 to 3.25.
  gates->setIntParamById(StandardModule::kBypass, 1);
  passUntil(3.3);
  for (SignalLog* log : {gate, trigger}) log->take();
  gates->setIntParamById(StandardModule::kBypass, 0);
  passUntil(3.4);
  EXPECT_THAT(gate->take(), Each(0));
  // One pulse for the step that it comes back to, and none for the other steps that passed.
  EXPECT_EQ(std::ranges::count(trigger->take(), 1.f), 1);
  // Beat 3.3 is 13.2 quarter-beat steps, so step 13 is playing: the place is caught up with though
  // the gates are not.
  EXPECT_EQ(step->take().back(), 13);

  run(false);
  for (int i = 0; i < 2; ++i) trigger->take(), step->take(), pass();
  EXPECT_THAT(trigger->take(), Each(0));
  // The step output keeps its last value when the transport stops, while the triggers fall silent.
  EXPECT_THAT(step->take(), Each(13));
}

TEST_F(Sequencers, KeysSetTheRowsOfAMatrixInTurn) {
  NoteSequencer* matrix = fromLibrary("MatrixSeq");
  Keys* keys = keysFor(matrix);
  matrix->setIntParamById(kSeqMidiTransposeID, MatrixSeq::kCycleRows);
  matrix->setIntParamById(kMnMidiChannelID, 3);
  // Leaves rows 0 to 2 to take the keys; muted rows are passed over in the turn.
  for (unsigned row = 3; row < MatrixSeq::kRows; ++row) matrix->setIntParamById(MatrixSeq::kRowMute, row, 1);
  // All bits are set, so each row would play in step 0 and the unmuted ones show their notes at
  // once.
  matrix->setIntParamById(kPnPitchBitmap1ID, 0, -1);
  keys->moves = {{40, true}, {41, true}, {41, false}, {42, true}, {43, true}};
  pass();
  // The fourth key goes round to row 0 and replaces 40 there: 43, 41, 42, or 2B, 29, 2A. The
  // release of 41 uses up no turn. Channel 3 is counted from 1, hence status 92.
  EXPECT_EQ(at(play(0.1), 0), "92 2B 40, 92 29 40, 92 2A 40");
}

// Running -------------------------------------------------------------------------------------------------------------

TEST_F(Sequencers, APlayThatWaitsCanBeTakenBack) {
  run(true);
  passUntil(0.5);
  NoteSequencer* notes = fromLibrary("MonoNote");
  notes->setIntParamById(kSeqLoopModeID, 0);
  for (const int beat : {1, 2}) {
    passUntil(beat);
    // Asked to play at beat 1 and taken back at beat 2. The start waits for the bar, so both fall
    // before beat 4.
    notes->setIntParamById(kSeqRunStateID, beat == 1);
  }
  sent();
  // Goes past beat 4, where the start would have come had it been kept.
  passUntil(5);
  EXPECT_THAT(sent(), IsEmpty());
  EXPECT_EQ(notes->getIntParamById(kSeqRunStateID), 0);
  run(false);
  pass();
  // With the transport at rest there is no bar to wait for, and the sequencer's own play button
  // starts the clock.
  notes->setIntParamById(kSeqRunStateID, 1);
  pass();
  EXPECT_TRUE(clock->isRunning());
}

TEST_F(Sequencers, NothingSoundsBeforeTheFirstBeatOrInBypass) {
  for (const char* type : {"MonoNote", "PolyNote", "ChordSeq", "DrumSeq", "MatrixSeq"}) {
    SCOPED_TRACE(type);
    NoteSequencer* module = fromLibrary(type);
    // A fresh drum sequencer gets a hit on step 0; the later check for sounding notes depends on
    // it.
    if (dynamic_cast<DrumSeq*>(module)) module->setFloatParamById(kDsStepValues1ID, 0, 1);
    // Only types with a pitch bitmap can be drawn into; the others play step 0 as they come.
    if (module->getModuleMeta()->getParamMetaForParamId(kPnPitchBitmap1ID)) draw(module, 0, {60});
    clock->locate(-1.0);
    run(true);
    pass();
    // Makes sure that the transport does run through the time before beat 0, or the silence below
    // would prove nothing.
    ASSERT_LT(clock->getCurrBeat(), 0);
    passUntil(-0.05);
    EXPECT_THAT(sent(), IsEmpty());
    passUntil(0.03);
    const size_t sounding = begun(sent()).size();
    EXPECT_GT(sounding, 0u);
    module->setIntParamById(StandardModule::kBypass, 1);
    pass();
    // Each note that began must be ended by the bypass itself, as the sequencer plays no further
    // steps that could do so.
    EXPECT_EQ(std::ranges::count(sent(), false, &Sent::isOn), long(sounding));
    run(false);
    remove(module);
    pass();
    sent();  // whoever loses a cable may hear an end twice
  }
}

TEST_F(Sequencers, KeysStartAndStopThem) {
  const struct {
    // The four moves are made in one go without resetting, so a toggle has to remember its state:
    // the second stroke turns it off.
    music::PlayMode mode;
    std::array<bool, 4> plays;  // after a key goes down, up, down, up
  } cases[] = {{music::kMidiPlay, {true, true, true, true}},
               {music::kMidiGated, {true, false, true, false}},
               {music::kMidiToggle, {true, true, false, false}}};
  for (const auto& [mode, plays] : cases) {
    NoteSequencer* notes = fromLibrary("MonoNote");
    notes->setIntParamById(kSeqRunModeID, mode);
    Keys* keys = keysFor(notes);
    run(true);
    for (size_t move = 0; move < plays.size(); ++move) {
      keys->moves = {{60, move % 2 == 0}};
      pass();
      sent();
      // A fresh sequence strikes one note a beat, so 2.2 beats are enough to hear whether it runs.
      passUntil(clock->getCurrBeat() + 2.2);
      EXPECT_EQ(!begun(sent()).empty(), plays[move]) << mode << " " << move;
    }
    remove(keys);
    remove(notes);
  }
}

TEST_F(Sequencers, TriggersStartAndStopThem) {
  const struct {
    music::PlayMode mode;
    std::array<bool, 4> plays;  // after the signal goes up, down, up, down
  } cases[] = {{music::kTriggerPlay, {true, true, true, true}},
               {music::kTriggerGated, {true, false, true, false}},
               {music::kTriggerToggle, {true, true, false, false}}};
  auto* signal = fromLibrary<StandardModule>("CtlSeq");
  for (const auto& [mode, plays] : cases) {
    NoteSequencer* notes = fromLibrary("MonoNote");
    notes->setIntParamById(kSeqRunModeID, mode);
    cable(signal, kSeqCtlOutPortID, notes, kSeqTriggerInPortID);
    run(true);
    for (size_t move = 0; move < plays.size(); ++move) {
      // All steps get the same value, so the signal is level and changes only when the test makes
      // a move.
      signal->setAllIndexedParamsById(kSeqStepValueID, move % 2 ? 0.f : 1.f);
      // Gives the new level time to pass from the signal to the sequencer before old notes are
      // dropped.
      passUntil(clock->getCurrBeat() + 0.5);
      sent();
      passUntil(clock->getCurrBeat() + 2.2);
      EXPECT_EQ(!begun(sent()).empty(), plays[move]) << mode << " " << move;
    }
    remove(notes);
  }
}

TEST_F(Sequencers, ATriggerOnTheBeatIsInTime) {
  GateSeq* gates[] = {fromLibrary<GateSeq>("GateSeq"), nullptr};  // on each beat, shorter than it
  const struct {
    const char* type;
    music::PlayMode mode;
    // How many steps follow from one gate a beat: a stepped module makes one, and a gated one runs
    // through the quarter beat steps for as long as it is let.
    size_t stepsABeat;
  } cases[] = {{"MonoNote", music::kTriggerStep, 1}, {"GateSeq", music::kTriggerStep, 1},
               {"PtchSeq", music::kTriggerStep, 1},  {"MonoNote", music::kTriggerGated, 1},
               {"GateSeq", music::kTriggerGated, 4}, {"PtchSeq", music::kTriggerPlay, 4}};
  for (const auto& c : cases) {
    auto* module = fromLibrary<Sequencer>(c.type);
    module->setIntParamById(kSeqRunModeID, c.mode);
    module->setIntParamById(kSeqTriggerQuantizeID, 1);
    gates[1] = fromLibrary<GateSeq>("GateSeq");  // behind it: what it says is heard a pass later
    for (const bool behind : {false, true}) {
      SCOPED_TRACE(std::string(c.type) + " " + std::to_string(c.mode) + (behind ? " behind" : ""));
      // Cuts the former cable, so that only the gate source of this round drives the module.
      module->clearPortRefList(kSeqTriggerInPortID);
      module->updateConnections(kSeqTriggerInPortID);
      cable(gates[behind], kSeqCtlOutPortID, module, kSeqTriggerInPortID);
      // One pass in beats: the block's samples by 8 are control frames, and those by kBeat are
      // beats.
      const double late = behind ? blockSamples / 8 / kBeat : 0;
      std::vector<double> steps;  // beats
      if (module->isNoteSequencer()) {
        // Each step gets a length, so that every step that is played can be heard as a note.
        for (unsigned step = 0; step < 16; ++step) module->setFloatParamById(kNsGateLenID, step, 0.5f);
        // Note times count from the first note, which itself answers a trigger, so the pass of
        // delay is added to compare them with the beat.
        for (const Sent& note : play(3.9))
          if (note.isOn()) steps.push_back(late + note.frame / kBeat);
      } else {
        // Without notes the step triggers are logged, and their index counts frames from the start
        // of the transport; any delay is in it already.
        SignalLog* log = logOf(module, kSeqTriggerOutPortID);
        clock->setResetOnStop(true);
        run(true);
        passUntil(3.9);
        const std::vector<float> values = log->take();
        for (size_t i = 0; i < values.size(); ++i)
          if (values[i] > 0) steps.push_back(double(i) / kBeat);
        run(false);
        remove(log);
      }
      EXPECT_EQ(steps.size(), 4 * c.stepsABeat);
      // How many steps one trigger sets off. In play mode a single trigger starts all 16, so just
      // the first can be late; in gated mode with four steps a beat it is steps 0, 4, 8 and 12.
      const size_t stepsATrigger = c.mode == music::kTriggerPlay ? 16 : c.stepsABeat;
      for (size_t i = 0; i < steps.size(); ++i)  // after it they come on the beat again
        EXPECT_NEAR(steps[i], double(i) / double(c.stepsABeat) + (i % stepsATrigger ? 0 : late), 0.01);
      for (int i = 0; i < 3; ++i) pass();
    }
    remove(gates[1]);
    remove(module);
    pass();
  }
}

TEST_F(Sequencers, AfterAResetTheNextTriggerPlaysTheFirstStep) {
  auto* signal = fromLibrary<Sequencer>("CtlSeq");
  NoteSequencer* notes = fromLibrary("MonoNote");
  for (Sequencer* module : {signal, as<Sequencer>(notes)})
    module->setIntParamById(kSeqClockDivModeID, music::kOneBeatDiv);
  notes->setIntParamById(kSeqRunModeID, music::kTriggerStep);
  for (unsigned step = 0; step < 16; ++step) {
    // The signal steps once a beat, so it goes up at beats 1 and 3.
    signal->setFloatParamById(kSeqStepValueID, step, float(step % 2));  // a trigger every other beat
    notes->setFloatParamById(kSeqStepValueID, step, float(step));
    notes->setFloatParamById(kNsGateLenID, step, 0.5f);
  }
  cable(signal, kSeqCtlOutPortID, notes, kSeqTriggerInPortID);
  run(true);
  passUntil(3.4);
  // The sequence moves only when triggered: step 0 at the first trigger, step 1 at the second,
  // with the pitch telling the step.
  EXPECT_THAT(begun(sent()), ElementsAre(60, 61));
  stack->resetAll();
  passUntil(6.4);
  // Without the reset these would go on with 62. Skipping step 0 would show as 61 in front.
  EXPECT_THAT(begun(sent()), ElementsAre(60, 61));
}

TEST_F(Sequencers, AHeldKeyKeepsAGatedSequenceGoing) {
  NoteSequencer* notes = fromLibrary("MonoNote");
  notes->setIntParamById(kSeqRunModeID, music::kMidiGated);
  notes->setIntParamById(kSeqAutoResetID, 1);
  Keys* keys = keysFor(notes);
  run(true);
  // Key 64 goes down and up while 60 is held throughout. The release of one key mustn't stop the
  // sequence as long as another is down.
  for (const auto& move : {std::pair{60, true}, {64, true}, {64, false}}) {
    keys->moves = {move};
    passUntil(clock->getCurrBeat() + 1.2);
  }
  sent();
  passUntil(clock->getCurrBeat() + 2);
  // One note a beat over two beats, so it neither stops nor starts over in between.
  EXPECT_THAT(begun(sent()), testing::SizeIs(2));
}

TEST_F(Sequencers, ASequencerOnAClockOfItsOwnJoinsAfterTheBar) {
  auto* own = fromLibrary<GrooveClock>("GrvClk");
  own->setIntParamById(GrooveClock::kLockToMaster, 0);
  // The tempo differs from the main clock, so the bar lines of the two drift apart. From 0.5 to
  // 5.5 the main clock makes 5 beats and this one 5 * 97 / 120, about 4.04, just over a bar.
  own->setFloatParamById(GrooveClock::kTempo, 97);
  run(true);
  passUntil(0.5);
  own->setIntParamById(GrooveClock::kRunState, 1);
  NoteSequencer* notes = fromLibrary("MonoNote");
  // Takes the sequencer off the clock that it was connected to when it was put in, so that it
  // follows the slower one alone.
  notes->clearPortRefList(kSeqClockInPortID);
  wire(notes, kSeqClockInPortID, own->getPort(kClockPort, kOutputPort, 0));
  passUntil(3.9);
  sent();
  passUntil(5.5);
  EXPECT_THAT(begun(sent()), testing::Not(IsEmpty()));
}

TEST_F(Sequencers, AClockOffsetMovesTheNotes) {
  numPresets = 2;
  auto* offset = fromLibrary<StandardModule>("ClockOffset");
  wire(offset, ClockOffset::kClockIn, module(0)->getPort(kClockPort, kOutputPort, 0));
  NoteSequencer* notes = fromLibrary("MonoNote");
  notes->clearPortRefList(kSeqClockInPortID);
  notes->updateConnections(kSeqClockInPortID);
  cable(offset, ClockOffset::kClockOut, notes, kSeqClockInPortID);
  // One of the moves below goes to preset 1, which needs the same cables as preset 0.
  for (StandardModule* module : std::initializer_list<StandardModule*>{offset, notes})
    module->copyAllRoutingsToAllPresets();
  clock->setResetOnStop(true);
  const struct {
    const char* name;
    music::PlayMode before;  // in this it doesn't start with the transport
    std::function<void()> move;
    double at;  // beats
  } moves[] = {{"start", music::kPlayNormal, [] {}, 0},
               {"jump", music::kPlayNormal, [this] { clock->locate(8); }, 8},
               {"preset", music::kPlayNormal, [this] { stack->setNextPresetNum(1); }, 4},
               {"joins", music::kPlayManual, [&] { notes->setIntParamById(kSeqRunStateID, 1); }, 4}};
  for (const float ahead : {0.1f, 0.3f, -0.1f}) {
    for (unsigned n = 0; n < 2; ++n) offset->setParamByIdForPreset(ClockOffset::kOffsetBeats, 0, n, ahead);
    for (const auto& [name, before, move, at] : moves) {
      SCOPED_TRACE(std::string(name) + " " + std::to_string(ahead));
      notes->setIntParamById(kSeqRunModeID, before);
      run(true);
      // Gets near the end of the first bar, so that jumps, preset changes and joining happen in
      // the middle of playing.
      if (at > 0) passUntil(3.2);
      notes->setIntParamById(kSeqRunModeID, music::kPlayNormal);
      move();
      while (clock->getCurrBeat() < at - 0.02) pass();
      sent();
      // Beat and host time are read at the same moment, so later messages can be put in beats from
      // their time stamps. At half a second a beat, a nanosecond is 2e-9 beats.
      const double from = clock->getCurrBeat();
      const uint64_t ns = hostNs;
      passUntil(at + 2.95);
      std::vector<double> begun;  // beats since then
      // Reads the messages directly, since sent() would count from the first note and hide when
      // that one came.
      for (const platform::TimedMidi& message : studio.midi.sent(studio.synth))
        if (message.bytes[0] >> 4 == 9) begun.push_back(from - at + (double(message.hostNs) - double(ns)) * 2e-9);
      run(false);
      for (int i = 0; i < 3; ++i) pass();
      stack->setNextPresetNum(0);
      pass();
      // A clock that is ahead by 0.1 brings the notes of beats 1 and 2 at 0.9 and 1.9.
      std::vector<double> expected{1. - ahead, 2. - ahead};
      // The first note: with 0.1 ahead, step 0 is still under way at the start and sounds at once;
      // with -0.1 it comes at 0.1. With 0.3 ahead, the quarter-beat step has passed before the
      // start and its note is left out.
      if (ahead < 0.25) expected.insert(expected.begin(), std::max(0., double(-ahead)));  // not before it begins
      // More notes may follow within the 2.95 beats; only the first ones are compared.
      ASSERT_GE(begun.size(), expected.size());
      for (size_t i = 0; i < expected.size(); ++i) EXPECT_NEAR(begun[i], expected[i], 0.003) << i;
    }
  }
}

TEST_F(Sequencers, AMovingIntervalStrikesOncePerKey) {
  auto* glide = fromLibrary<StandardModule>("PtchSeq");
  // Four steps at 0 and four at 3, so the interval rises in the first beat or so and falls again
  // in the second.
  for (unsigned step = 0; step < 16; ++step) glide->setFloatParamById(kSeqStepValueID, step, step % 8 < 4 ? 0.f : 3.f);
  // Unquantized, the glide passes through values between the semitones, where a note could be
  // struck again and again.
  glide->setIntParamById(kSeqQuantizeFlagID, 0);
  glide->setIntParamById(ControlSeq::kInterpolation, ControlSeq::kGlides);
  for (const char* type : {"MonoNote", "PolyNote"}) {
    NoteSequencer* notes = fromLibrary(type);
    if (dynamic_cast<NoteSetSequencer*>(notes))
      for (int step = 0; step < 16; ++step) draw(notes, step, {60});
    // With full length all steps are tied, so each new note-on comes from the moving interval and
    // not from a step.
    for (unsigned step = 0; step < 16; ++step) notes->setFloatParamById(kNsGateLenID, step, 1);
    cable(glide, kSeqCtlOutPortID, notes, kMnPitchInPortID);
    // Each semitone on the way up and down is struck once, and 63 just once at the top. By beat
    // 1.9 the way down has got to 61.
    EXPECT_THAT(begun(play(1.9)), ElementsAre(60, 61, 62, 63, 62, 61)) << type;
    remove(notes);
  }
}

TEST_F(Sequencers, AMatrixGoesOnAfterItsMute) {
  NoteSequencer* matrix = fromLibrary("MatrixSeq");
  matrix->setAllIndexedParamsById(kNsGateLenID, 1.f);
  for (unsigned step = 0; step < 16; ++step) matrix->setIntParamById(kPnPitchBitmap1ID, step, 1);
  matrix->setIntParamById(kNsMuteStepID, 2, 1);
  run(true);
  passUntil(0.9);
  const std::vector<Sent> notes = sent();
  // Steps 0 and 1 are tied into one note: on at 0, off at the muted step 2, on again at step 3.
  ASSERT_EQ(notes.size(), 3u);
  EXPECT_NEAR(notes[1].frame, kBeat / 2, 2) << "a muted step is silent";
  EXPECT_NEAR(notes[2].frame, kBeat * 3 / 4, 2);
  matrix->setIntParamById(kNsMainMuteID, 1);
  passUntil(1.4);
  matrix->setIntParamById(kNsMainMuteID, 0);
  sent();
  passUntil(1.9);
  // The mute ended a tied note. It has to be struck again, but once, since the steps after that
  // are tied once more.
  EXPECT_EQ(begun(sent()).size(), 1u);
}

TEST_F(Sequencers, APresetGoesOnFromThereByItsOwnRules) {
  numPresets = 2;
  // The group would otherwise start from the top with each preset, and the test is about going on
  // from the current step.
  stack->setProperty(kGroupResetOnPresetChange, 0, Integer::newInteger(mm(), 0), nullptr);
  NoteSequencer* notes = fromLibrary("MonoNote");
  for (unsigned step = 0; step < 16; ++step) {
    notes->setFloatParamById(kNsGateLenID, step, 0.5f);
    // Step 8 is note 60, so the pitch tells the step: step 12 is 64 and step 13 is 65.
    notes->setFloatParamById(kSeqStepValueID, step, float(step) - 8);
  }
  notes->copyAllParamValuesToAllPresets(true);
  // Comes after the copy to all presets, which would otherwise overwrite it. Preset 1 then plays
  // steps 12 to 15.
  notes->setParamByIdForPreset(kSeqStartStepID, 0, 1, 12);
  clock->setResetOnStop(true);
  run(true);
  passUntil(0.55);
  stack->queueSetPreset(1, 0);
  // The step under way is kept at the change, though 2 lies outside the zone of the new preset.
  EXPECT_EQ(notes->currStep(), 2);
  sent();
  passUntil(1.2);
  // Step 12 follows at 0.75 and step 13 at 1. Working out the place from the beat would give other
  // steps.
  EXPECT_THAT(begun(sent()), ElementsAre(64, 65)) << "the step that plays is the last from outside";
  run(false);
  for (int i = 0; i < 3; ++i) pass();
  // The same change once more at rest, by way of preset 0, where the current step is again outside
  // the zone that follows.
  stack->queueSetPreset(0, 0);
  pass();
  stack->queueSetPreset(1, 0);
  EXPECT_THAT(begun(play(0.4)), ElementsAre(64, 65)) << "while it stood";
}

TEST_F(Sequencers, AnEditWhereItStandsMovesItThere) {
  Sequencer* notes = fromLibrary("MonoNote");
  const auto nextAfter = [&](unsigned id, int value) {
    notes->setIntParamById(id, value);
    return notes->nextStep();
  };
  clock->locate(16);
  pass();
  // Beat 16 is 64 quarter-beat steps. A zone from 4 to 15 has 12 of them, and 64 % 12 is 4, so the
  // next step is 4 + 4 = 8.
  EXPECT_EQ(nextAfter(kSeqStartStepID, 4), 4 + 64 % 12);
  EXPECT_EQ(nextAfter(kSeqStartStepID, 0), 0);
  // 64 is a multiple of 16, so the whole sequence is at its beginning, which is step 15 when it
  // runs backward.
  EXPECT_EQ(nextAfter(kSeqDirectionID, music::kBackward), 15);
  // A chosen step overrides the place that follows from the beat, and the change of direction
  // after it mustn't work it out again.
  EXPECT_EQ(nextAfter(kSeqCurrStepID, 7), 7);
  EXPECT_EQ(nextAfter(kSeqDirectionID, music::kForward), 7) << "a step that was chosen stays";
}

TEST_F(Sequencers, ANoteWhoseStepIsCutOffSoundsOn) {
  for (const char* type : {"MonoNote", "PolyNote", "MatrixSeq"}) {
    NoteSequencer* notes = fromLibrary(type);
    for (unsigned step = 0; step < 16; ++step) {
      type == std::string("MonoNote") ? notes->setFloatParamById(kSeqStepValueID, step, float(step % 12))
                                      : draw(notes, int(step), {60 + int(step) % 12});
      notes->setFloatParamById(kNsGateLenID, step, 0.9f);
    }
    clock->setResetOnStop(true);
    run(true);
    passUntil(2.3);
    sent();
    // Step 9 with note 69 has just begun at 2.25 and no longer exists among 8 steps.
    notes->setIntParamById(kSeqSizeID, 8);
    passUntil(2.7);
    // At 2.5 the sequence comes in at step 0, which is 60. No other note may begin, so the cut
    // must not strike anything at once.
    EXPECT_THAT(begun(sent()), ElementsAre(60)) << type;
    run(false);
    for (int i = 0; i < 3; ++i) pass();
    remove(notes);
  }
}

TEST_F(Sequencers, AHeldNoteComesBackWithTheNextStep) {
  for (const char* type : {"MonoNote", "PolyNote", "GridSeq", "MatrixSeq"}) {
    NoteSequencer* notes = fromLibrary(type);
    if (type != std::string("MonoNote"))
      for (int step = 0; step < 16; ++step) draw(notes, step, {60});
    for (unsigned step = 0; step < 16; ++step) notes->setFloatParamById(kNsGateLenID, step, 1);
    clock->setResetOnStop(true);
    run(true);
    passUntil(0.6);
    sent();
    // Ends the sounding note in the middle of a tie. Later steps then have nothing to carry on and
    // must begin the note themselves.
    notes->allNotesOff();
    passUntil(1.2);
    const std::vector<Sent> heard = sent();
    // One off and one on in a stretch with two step starts: step 3 strikes the note, and step 4 is
    // tied to it as before.
    ASSERT_EQ(heard.size(), 2u) << type;
    EXPECT_TRUE(!heard[0].isOn() && heard[1].isOn()) << type;
    run(false);
    for (int i = 0; i < 3; ++i) pass();
    remove(notes);
  }
}

TEST_F(Sequencers, ABypassIsCaughtUpWithAtOnce) {
  NoteSequencer* notes = fromLibrary("MonoNote");
  for (unsigned step = 0; step < 16; ++step) {
    notes->setFloatParamById(kNsGateLenID, step, 0.5f);
    notes->setFloatParamById(kSeqStepValueID, step, float(step % 4));
  }
  run(true);
  passUntil(1);
  notes->setIntParamById(StandardModule::kBypass, 1);
  // First the bypass is sat out, then the clock jumps as well, so the module can't have followed
  // it step by step.
  for (const bool jumps : {false, true}) {
    if (jumps) clock->locate(500);
    passUntil(jumps ? 510.2 : 300.2);
    notes->setIntParamById(StandardModule::kBypass, 0);
    sent();
    passUntil(jumps ? 510.9 : 300.9);
    // 300.2 and 510.2 both fall in a step with note 60, which isn't struck late. The three steps
    // after it give 61, 62 and 63 on time.
    EXPECT_THAT(begun(sent()), ElementsAre(61, 62, 63)) << jumps;
    notes->setIntParamById(StandardModule::kBypass, 1);
  }
}

// Editing -------------------------------------------------------------------------------------------------------------

TEST_F(Sequencers, TheArpeggiatorPlaysTheHeldKeysInEachPreset) {
  numPresets = 2;
  NoteSequencer* arpeggiator = fromLibrary("MatrixArp");
  arpeggiator->setCurrPreset(0);
  // Gives preset 1 row notes from 80 up, far from the held keys, so that any row that plays its
  // stored note stands out.
  for (unsigned row = 0; row < MatrixSeq::kRows; ++row)
    arpeggiator->setParamByIdForPreset(kNsBaseNoteNumID, row, 1, 80 + int(row));
  Keys* keys = keysFor(arpeggiator);
  run(true);
  keys->moves = {{60, true}, {64, true}};
  passUntil(2);
  arpeggiator->setCurrPreset(1);
  pass();
  sent();
  passUntil(4);
  // Two beats hold eight quarter-beat steps. The keys were struck in preset 0, yet they must sound
  // in preset 1 as well.
  EXPECT_THAT(begun(sent()), testing::AllOf(testing::SizeIs(8), Each(testing::AnyOf(60, 64))));
}

TEST_F(Sequencers, AChordSequencerKeepsItsChordsWhenAFileArrives) {
  ChordSeq* chords = fromLibrary<ChordSeq>("ChordSeq");
  import(chords, {{0, 60}, {0, 64}, {0, 67}, { 0.25, 72 }});
  EXPECT_THAT(begun(play(0.2)), ElementsAre(60, 64, 67));
  // Puts in a value by hand, so that the 0 afterwards is the work of the command.
  chords->setFloatParamById(kSeqStepValueID, 0, 5);
  command(chords, kSeqZeroPitches);
  EXPECT_EQ(chords->getFloatParamById(kSeqStepValueID, 0), 0);
}

TEST_F(Sequencers, AShortKeyIsRecordedWhereItBelongs) {
  for (const char* type : {"MonoNote", "PolyNote"}) {
    SCOPED_TRACE(type);
    NoteSequencer* notes = fromLibrary(type);
    // Empties all steps, so that any length found later was recorded.
    notes->setAllIndexedParamsById(kNsGateLenID, 0.f);
    notes->setIntParamById(kSeqRecModeID, kRealtimeRecording);
    Keys* keys = keysFor(notes);
    clock->setResetOnStop(true);
    run(true);
    passUntil(0.1);
    keys->moves = {{50, true}};
    passUntil(0.3);
    notes->setIntParamById(kSeqRecOnID, 1);
    passUntil(0.4);
    // Its beginning was never recorded, so the release must not write a step either.
    keys->moves = {{50, false}};  // it went down before the recording
    passUntil(0.65);
    // At 0.65 the key is 0.6 into step 2 and nearer to step 3 at 0.75.
    keys->moves = {{67, true}};  // early for step 3, and up before it
    passUntil(0.69);
    keys->moves = {{67, false}};
    passUntil(0.9);
    notes->setIntParamById(kSeqRecOnID, 0);
    // The length has to be kept until step 3 comes, though the key was up before that step began.
    for (unsigned step = 0; step < 16; ++step)
      EXPECT_EQ(notes->getFloatParamById(kNsGateLenID, step) > 0, step == 3) << step;
    run(false);
    pass();
    EXPECT_THAT(begun(play(1)), ElementsAre(67));
    remove(keys);
    remove(notes);
  }
}

TEST_F(Sequencers, ARecordedKeyIsStruckOnce) {
  for (const char* type : {"MonoNote", "PolyNote", "GridSeq", "ChordSeq", "DrumSeq"}) {
    NoteSequencer* notes = fromLibrary(type);
    notes->setAllIndexedParamsById(kNsGateLenID, 1.f);
    notes->setIntParamById(kSeqRecModeID, kRealtimeRecording);
    notes->setIntParamById(kSeqRecOnID, 1);
    Keys* keys = keysFor(notes);
    clock->setResetOnStop(true);
    run(true);
    passUntil(0.53);
    sent();
    // Step 2 began at 0.5, so the key is recorded where the sequence already is. It sounds as a
    // key, and the step that was just written must not strike it a second time.
    keys->moves = {{67, true}};
    passUntil(1.1);
    // The key is held over several step starts, each of which could strike it again.
    keys->moves = {{67, false}};
    passUntil(1.2);
    const std::vector<Sent> heard = sent();
    EXPECT_EQ(std::ranges::count_if(heard, [](const Sent& note) { return note.isOn() && note.bytes[1] == 67; }), 1)
        << type;
    run(false);
    for (int i = 0; i < 3; ++i) pass();
    remove(keys);
    remove(notes);
  }
}

TEST_F(Sequencers, WhatIsCopiedToAllPresetsPlaysThere) {
  numPresets = 2;
  NoteSequencer* notes = fromLibrary("MonoNote");
  notes->setCurrPreset(0);
  notes->setIntParamById(kNsBasePitchNoteID, 3);
  notes->setIntParamById(kSeqSizeID, 32);
  // Just these two numbers are copied. What depends on them, the base note and the length of the
  // lanes, must be brought up to date in the other preset by the module.
  for (unsigned id : {unsigned(kNsBasePitchNoteID), unsigned(kSeqSizeID)}) notes->copyParamValueToAllPreset(id, 0);
  notes->setCurrPreset(1);
  // Worked out from the copied 3: the default octave starts at 60.
  EXPECT_EQ(notes->getIntParamById(kNsBaseNoteNumID), 63);
  // Step 20 exists only in the longer sequence. That step 17 still reads 1 shows that the steps
  // above 16 hold values of their own.
  notes->setFloatParamById(kNsProbabilityID, 20, 0.5f);
  EXPECT_EQ(notes->getFloatParamById(kNsProbabilityID, 17), 1);
}

TEST_F(Sequencers, WhatFollowsFromACopiedValueFollowsInAllPresets) {
  numPresets = 2;
  NoteSequencer* notes = fromLibrary("MonoNote");
  notes->setCurrPreset(0);
  notes->setIntParamById(kSeqClockDivModeID, 3);
  notes->setIntParamById(kSeqRangeID, 2);
  notes->setIntParamById(kSeqSizeID, 32);
  pass();
  // Mode 3 makes a step 1/16 beat instead of a quarter, so the 4 notes of this time become 16.
  ASSERT_EQ(begun(play(3.9)).size(), 16u);
  for (unsigned id : {kSeqClockDivModeID, kSeqRangeID, kSeqSizeID}) notes->copyParamValueToAllPreset(id, 0);
  notes->setCurrPreset(1);
  EXPECT_EQ(begun(play(3.9)).size(), 16u) << "4 at the rate that it had";
  // The maximum belongs to range 2 and is not copied itself.
  EXPECT_EQ(notes->getFloatParamById(kSeqMaxValueID), 48);
  EXPECT_EQ(notes->getPreset(1)->getNumItems(kSeqStepValueID), 32u);
}

TEST_F(Sequencers, AScaleThatIsCopiedToAllPresetsFitsTheirChords) {
  ChordSeq* chords = fromLibrary<ChordSeq>("ChordSeq");
  chords->setIntParamById(kSeqClockDivModeID, music::kOneBeatDiv);
  chords->setIntParamById(kMnQuantizeModeID, 1);  // major
  // One degree of the scale for each step, a beat long, so the played list shows the chords on all
  // degrees.
  for (int degree = 0; degree < music::kNumDegrees; ++degree)
    chords->setIntParamById(ChordSeq::kDegree, unsigned(degree), degree);
  pass();
  // Makes presets 1 and 2 as copies in major. Just the last one has its automatic fitting switched
  // off below.
  for (int i = 0; i < 2; ++i) stack->snapshotPreset();
  chords->setParamByIdForPreset(ChordSeq::kAutoFit, 0, 2, 0);
  const auto played = [&](unsigned preset) {
    chords->setCurrPreset(preset);
    return begun(play(music::kNumDegrees - 0.1));
  };
  const std::vector<int> major = played(0);
  chords->setIntParamById(kMnQuantizeModeID, 2);  // minor
  const std::vector<int> minor = played(0);
  chords->copyParamValueToAllPreset(kMnQuantizeModeID, 0);
  // Preset 1 fits its chords to the scale, so the copy gives it what preset 0 plays in minor.
  EXPECT_EQ(played(1), minor);
  // Preset 2 keeps the chord types it had, which on minor degrees are neither the major list nor
  // the minor one.
  EXPECT_THAT(played(2), testing::AllOf(testing::Ne(major), testing::Ne(minor))) << "its own chords on the new degrees";

  // Preset 2 is still the current one after the last playing, so the edit goes there.
  chords->setIntParamById(ChordSeq::kType, 0, 3);
  const std::vector<int> own = played(2);
  chords->setCurrPreset(0);
  // Copying a scale that doesn't change anything must not fit the chords afresh, or the type set
  // by hand would be lost.
  chords->copyParamValueToAllPreset(kMnQuantizeModeID, 0);
  EXPECT_EQ(played(2), own) << "the scale was there already";
}

TEST_F(Sequencers, AKeyThatIsUndoneInAnotherPresetPlaysThere) {
  numPresets = 2;
  fromLibrary<GateSeq>("GateSeq");
  auto* generator = fromLibrary<StandardModule>("NoteGen");
  generator->setCurrPreset(0);
  // Written into preset 1 while preset 0 plays, so the module can't react at once and has to take
  // the key over when the preset changes.
  generator->setParamByIdForPreset(NoteGen::kKey, 0, 1, 5);
  EXPECT_THAT(begun(play(0.9)), ElementsAre(60));
  generator->setCurrPreset(1);
  EXPECT_THAT(begun(play(0.9)), ElementsAre(65));
}

TEST_F(Sequencers, ARateThatWaitsForTheBeatStaysWithItsPreset) {
  numPresets = 2;
  NoteSequencer* notes = fromLibrary("MonoNote");
  notes->setCurrPreset(0);
  run(true);
  passUntil(0.3);
  // While the clock runs, a new rate waits for the beat; the preset changes before that comes.
  notes->setIntParamById(kSeqClockDivModeID, 3);
  notes->setCurrPreset(1);
  passUntil(2.3);
  // Preset 1 keeps its quarter-beat steps: the waiting rate must not land in the preset that
  // happens to be current at the beat.
  EXPECT_EQ(notes->getFloatParamById(kSeqBeatsPerStepID), 0.25f);
  notes->setCurrPreset(0);
  passUntil(4.3);
  // Back in preset 0, mode 3 is in force with its 1/16 beat.
  EXPECT_EQ(notes->getFloatParamById(kSeqBeatsPerStepID), 0.0625f);
}

TEST_F(Sequencers, AHostSeesTheMainParametersOfANoteSequencer) {
  NoteSequencer* notes = fromLibrary("MonoNote");
  ArrayList* params = ArrayList::newArray(mm());
  notes->addAuParamsToMap(params);
  // Pins the count, so a parameter that is added to the host's list or falls out of it is noticed
  // here.
  EXPECT_EQ(params->size(), 19u);
}

TEST_F(Sequencers, SettingsArriveWholeWhileStepsAreSelected) {
  DrumSeq *from = fromLibrary<DrumSeq>("DrumSeq"), *to = fromLibrary<DrumSeq>("DrumSeq");
  for (unsigned step : {1, 2}) {
    for (unsigned lane : {kNsGateLenID, kDsStepValues1ID}) from->setFloatParamById(lane, step, 0.1f * float(step));
    // Selected steps move together when one is edited by hand. If loading did the same, the value
    // for step 2 would shift step 1.
    to->setIntParamById(kSeqStepSelectID, step, 1);
  }
  to->loadParamValuesFromModule(from);
  for (unsigned step : {1, 2})
    for (unsigned lane : {kNsGateLenID, kDsStepValues1ID})
      EXPECT_EQ(to->getFloatParamById(lane, step), 0.1f * float(step));
}

TEST_F(Sequencers, OnlyAHandMovesSelectedStepsAlong) {
  auto* steps = fromLibrary<ControlSeq>("CtlSeq");
  const auto values = [&] {
    std::vector<float> all;
    for (unsigned step = 0; step < 4; ++step) all.push_back(steps->getFloatParamById(kSeqStepValueID, step));
    return all;
  };
  for (unsigned step = 0; step < 4; ++step) {
    steps->setFloatParamById(kSeqStepValueID, step, float(4 + step));
    steps->setIntParamById(kSeqStepSelectID, step, 1);
  }
  const auto setFirst = [&](float value) {
    // Goes by the command that an edit on the screen sends. The direct setters above write one
    // step and leave the other selected ones alone.
    domain->sendCommand(
        ParamChangeCommand::newSetParamCmd(mm(), {}, steps->getEntityId(), kSeqStepValueID, 0, value, 0));
  };
  setFirst(5);
  // Raising step 0 from 4 to 5 raises the three others by the same 1; setting it back lowers them
  // again.
  EXPECT_THAT(values(), ElementsAre(5, 6, 7, 8));
  setFirst(4);

  Preset& preset = *steps->currPreset();
  // Records 0, 3, 6 and 9 for step 0 over four beats and then plays that back, so the step changes
  // without a hand.
  for (int beat = 0; beat < 4; ++beat) preset.rtaRecordParamChange(beat, 0, 1, kSeqStepValueID, 0, float(3 * beat));
  preset.rtaEndRecordings(4);
  preset.getRtaTrack(kSeqStepValueID, 0)->setState(RtaEventTrack::kPlaying);
  // A second source of changes without a hand, which modulates step 2.
  const ModulatedParam modulated(steps, kSeqStepValueID, 2);
  std::set<float> played;
  run(true);
  for (int round = 0; round < 10; ++round)
    for (const float value : {-12.f, 12.f, 0.f}) {
      modulated.write(value);
      passUntil(4.0 * round + 1 + (value + 12) / 12);
      played.insert(steps->getFloatParamById(kSeqStepValueID, 0));
    }
  // Step 0 must have been seen to move, or the unmoved steps below would prove nothing.
  EXPECT_GT(played.size(), 1u);
  // The last modulation written is 0, so step 2 reads its own 6; step 3 is touched by neither
  // source and has to keep its 7.
  EXPECT_EQ(values()[2], 6);
  EXPECT_EQ(values()[3], 7);
}

TEST_F(Sequencers, AShiftTurnsTheZoneAtOnce) {
  auto* steps = fromLibrary<ControlSeq>("CtlSeq");
  const auto values = [&] {
    std::string all;
    for (unsigned step = 0; step < 6; ++step) all += char('a' + int(steps->getFloatParamById(kSeqStepValueID, step)));
    return all;
  };
  for (unsigned step = 0; step < 16; ++step) steps->setFloatParamById(kSeqStepValueID, step, float(step % 12));
  steps->setIntParamById(kSeqEndStepID, 3);
  steps->shiftAllStepsLeft();
  // Only steps 0 to 3 turn: the a that falls out on the left comes back at step 3, and e and f
  // stay.
  EXPECT_EQ(values(), "bcdaef");
  // The first turn to the right undoes the left one; the second brings d to the front.
  for (int twice = 0; twice < 2; ++twice) steps->shiftAllStepsRight();
  EXPECT_EQ(values(), "dabcef");
  steps->shiftAllStepsLeft();
  // A start behind the end makes a zone that wraps: 14, 15, 0, 1, holding 2, 3, 0, 1.
  steps->setIntParamById(kSeqStartStepID, 14);
  steps->setIntParamById(kSeqEndStepID, 1);
  steps->shiftAllStepsLeft();
  // After the turn they hold 3, 0, 1, 2. Steps 0 and 1 are therefore b and c, and step 2 outside
  // the zone keeps its own c.
  EXPECT_EQ(values(), "bccdef");
  EXPECT_EQ(steps->getFloatParamById(kSeqStepValueID, 14), 3);
  EXPECT_EQ(steps->getFloatParamById(kSeqStepValueID, 15), 0);
}

TEST_F(Sequencers, SettingsBringTheirRangeAndKeepTheTarget) {
  auto *from = fromLibrary<ControlSeq>("ModSeq"), *to = fromLibrary<ControlSeq>("ModSeq");
  from->setIntParamById(kSeqRangeID, music::kCustomRange);
  // The values must be judged by the range that comes with them, whatever range the receiver had
  // before.
  from->setFloatParamById(kModMax, 9);
  for (unsigned step = 0; step < 4; ++step) from->setFloatParamById(kSeqStepValueID, step, float(3 + step));
  from->setIntParamById(kModTargetModule, 77);
  to->loadParamValuesFromModule(from);
  for (unsigned step = 0; step < 4; ++step) EXPECT_EQ(to->getFloatParamById(kSeqStepValueID, step), float(3 + step));
  // The target belongs to the place of a module in its stack and not to its sound, so the 77 is
  // left behind.
  EXPECT_EQ(to->getIntParamById(kModTargetModule), 0);
}

TEST_F(Sequencers, NoKeyIsRecordedIntoSettingsThatWereJustLoaded) {
  NoteSequencer *from = fromLibrary("MonoNote"), *to = fromLibrary("MonoNote");
  from->setIntParamById(kSeqCurrStepID, 5);
  from->setIntParamById(kSeqMidiInputModeID, kInputRealtimeRec);
  // Both modules are armed or both are not; after loading the receiver must be disarmed in either
  // case, though it takes over the input mode.
  for (const int armed : {0, 1}) {
    from->setIntParamById(kSeqRecOnID, armed);
    to->setIntParamById(kSeqRecOnID, armed);
    to->loadParamValuesFromModule(from);
    EXPECT_EQ(to->getIntParamById(kSeqMidiInputModeID), kInputRealtimeRec);
    EXPECT_EQ(to->getIntParamById(kSeqRecOnID), 0);
    // The source stands on step 5. That is a position and not a setting, so it isn't taken over.
    EXPECT_EQ(to->currStep(), 0) << "it plays on in time";
  }
}

TEST_F(Sequencers, RecThatWasSwitchedOffIsOffInEveryPreset) {
  NoteSequencer* notes = fromLibrary("MonoNote");
  notes->setIntParamById(kSeqRecOnID, 1);
  // The copy takes the armed state along, so now two presets have it on.
  notes->dupPreset(1);
  ASSERT_EQ(notes->getIntParamById(kSeqRecOnID), 1);
  notes->setIntParamById(kSeqRecOnID, 0);
  notes->setCurrPreset(0);
  EXPECT_EQ(notes->getIntParamById(kSeqRecOnID), 0) << "the next notes would overwrite the take";
}

TEST_F(Sequencers, AResetGivesWhatTheLibraryHas) {
  for (const char* type : {"PtchSeq", "VelSeq", "ModSeq", "ChordSeq", "MatrixArp", "MonoNote"}) {
    auto *fresh = fromLibrary<Sequencer>(type), *used = fromLibrary<Sequencer>(type);
    // Several rounds, so that few parameters are left at their defaults by chance.
    for (int i = 0; i < 4; ++i) command(used, kSeqRandomize);
    used->setIntParamById(kSeqTriggerQuantizeID, 0);
    used->setAllParamsToDefault();
    // Compares item by item with an untouched module. Cable lists and parameters marked as never
    // reset are exempt.
    for (const ParamMeta* meta : fresh->getModuleMeta()->paramMetas())
      for (unsigned i = 0; i < fresh->currPreset()->getNumItems(meta->paramId); ++i)
        if (meta->type != kPortRefListParam && !(meta->flags & kPfNeverReset)) {
          EXPECT_EQ(used->getFloatParamById(meta->paramId, i), fresh->getFloatParamById(meta->paramId, i))
              << type << ", " << textOf(meta->displayName) << " " << i;
        }
  }
}

TEST_F(Sequencers, AClickedStepComesAsOftenAsItIsRepeated) {
  auto* notes = fromLibrary("MonoNote");
  notes->setFloatParamById(kSeqStepValueID, 9, 7);
  notes->setFloatParamById(kNsGateLenID, 9, 0.5f);
  notes->setFloatParamById(kNsStepRepeatID, 9, 3);
  run(true);
  passUntil(0.6);
  // Step 9 is far from the one that plays, so its note can come only from this choice.
  notes->setIntParamById(kSeqCurrStepID, 9);
  passUntil(2.5);
  // A value of 7 above note 60 is 67, and 67 % 12 is 7; taking the remainder leaves the octave
  // open.
  const auto ofThatStep = [](const Sent& note) { return note.isOn() && note.bytes[1] % 12 == 7; };
  EXPECT_EQ(std::ranges::count_if(sent(), ofThatStep), 3);
}

TEST_F(Sequencers, NewStepsAreAsLongAsTheOthers) {
  auto* notes = fromLibrary("MonoNote");
  notes->setIntParamById(kNsStepLengthModeID, kStepLengthByFactor);
  notes->setIntParamById(kSeqSizeID, 32);
  // Step 20 is one of those that the longer sequence adds. Its factor must be 1, as a new step
  // with 0 would have no length.
  EXPECT_EQ(notes->getFloatParamById(kNsStepLenID, 20), 1);
}

TEST_F(Sequencers, SettingsBringEveryStepOfALongSequence) {
  for (const char* type : {"PolyNote", "GridSeq", "ChordSeq", "DrumSeq", "MatrixArp", "GateSeq"}) {
    auto *from = fromLibrary<Sequencer>(type), *to = fromLibrary<Sequencer>(type);
    from->setIntParamById(kSeqSizeID, 32);
    // The end lies before the last step, so steps 28 to 31 don't play. They are compared all the
    // same.
    from->setIntParamById(kSeqEndStepID, 27);
    for (int i = 0; i < 4; ++i) command(from, kSeqRandomize);
    to->loadParamValuesFromModule(from);
    EXPECT_EQ(to->getIntParamById(kSeqEndStepID), 27) << type;
    std::vector<unsigned> lanes{kSeqStepValueID};
    // Takes the lanes from the module itself, so each type is checked with its own. The tag lane
    // of the chords is left out of the comparison.
    std::ranges::remove_copy(from->patternLanes(), std::back_inserter(lanes), ChordSeq::kTag);
    for (const unsigned lane : lanes)
      for (unsigned step = 0; step < 32; ++step)
        ASSERT_TRUE(to->getParamById(lane, step) == from->getParamById(lane, step))
            << type << ", parameter " << lane << ", step " << step;
  }
}

TEST_F(Sequencers, DrumsAreRecordedAsTheyArePlayed) {
  DrumSeq* drums = fromLibrary<DrumSeq>("DrumSeq");
  Keys* keys = keysFor(drums);
  drums->clearSequence();
  drums->setIntParamById(kSeqRecModeID, kRealtimeRecording);
  drums->setIntParamById(kSeqRecOnID, 1);
  const int first = drums->getNoteNumForTrack(0), second = drums->getNoteNumForTrack(1);
  run(true);
  // Just after step 1 began at 0.25, so the hit belongs there.
  passUntil(0.26);
  keys->moves = {{first, true}};
  passUntil(0.68);
  // At 0.68 step 3 at 0.75 is nearer than step 2, and the stroke is both down and up before it.
  keys->moves = {{second, true}, {second, false}};  // late: it is heard with the next step
  passUntil(1);
  drums->setIntParamById(kSeqRecOnID, 0);
  pass();
  // The strength of the hit is the velocity with which the keys are played.
  EXPECT_EQ(drums->hitOf(0, 1), 0.5f);
  EXPECT_EQ(drums->hitOf(1, 3), 0.5f);
  const std::vector<Sent> notes = sent();
  EXPECT_THAT(begun(notes), ElementsAre(first, second));
  // Two ons and two offs: no drum sounds twice, once as a key and once as a step, and the first
  // ends though its key is still down.
  EXPECT_EQ(notes.size(), 4u);
}

TEST_F(Sequencers, DoublingTakesTheControllersAlong) {
  auto* poly = fromLibrary<NoteSetSequencer>("PolyNote");
  draw(poly, 1, {60});
  poly->setFloatParamById(kMnCc1ID, 1, 0.7f);
  poly->setIntParamById(kSeqDoubleSeqID, 1);
  EXPECT_TRUE(poly->bitValueForNoteNum(60, 17));
  // Sixteen steps become 32 with the second half a copy, so step 1 is found again at 17, with its
  // controller as well as its notes.
  EXPECT_EQ(poly->getFloatParamById(kMnCc1ID, 17), 0.7f);
}

TEST_F(Sequencers, RandomChordsStayInTune) {
  NoteSequencer* chords = fromLibrary("ChordSeq");
  for (int i = 0; i < 100; ++i) command(chords, kSeqRandomize);
  // This lane shifts a chord as a whole; any value but 0 would move it off the notes of its scale.
  for (unsigned step = 0; step < 16; ++step) EXPECT_EQ(chords->getFloatParamById(kSeqStepValueID, step), 0);
}

TEST_F(Sequencers, ChordsAreRecordedAfterAKeyWasLost) {
  auto* poly = fromLibrary<NoteSetSequencer>("PolyNote");
  const auto key = [&](unsigned type, float note) {
    poly->addPerfCtlrEvent(MidiEvent::newMidiEvent(mm(), type, 0, note, 0.5f));
    pass();
  };
  poly->setIntParamById(kSeqMidiInputModeID, kInputStepRec);
  key(kNoteOn, 50);
  // The mode changes while key 50 is down, so the step recorder never sees the release and could
  // go on waiting for it.
  poly->setIntParamById(kSeqMidiInputModeID, kInputOff);
  key(kNoteOff, 50);
  poly->setIntParamById(kSeqMidiInputModeID, kInputStepRec);
  // Both keys go down before either comes up, which makes one chord. The step is finished with the
  // last release.
  for (const unsigned type : {kNoteOn, kNoteOff})
    for (const float note : {60.f, 64.f}) key(type, note);
  // If 50 still counted as held, the chord would never be complete and the cursor would stay at 0.
  EXPECT_EQ(poly->getIntParamById(kSeqCursorID), 1);
  EXPECT_THAT(begun(play(0.2)), ElementsAre(60, 64));
}

TEST_F(Sequencers, AFileArrivesWithAllItsNotes) {
  auto* poly = fromLibrary<NoteSetSequencer>("PolyNote");
  std::vector<FileNote> chords;
  // 64 steps, each with a chord that holds 60 twice and has a velocity of its own. Sixty-fourths
  // are exact as floats, so they can be compared for equality.
  for (int step = 0; step < 64; ++step)
    for (int note : {48, 52, 55, 60, 60}) chords.push_back({step / 4.0, note + step % 12, float(step + 1) / 64});
  import(poly, chords);
  RealtimeFaults counted;
  // From here the handing over is watched. The first import was made without this, and the second
  // has to find its room ready.
  faults = &counted;
  import(poly, chords);
  import(poly, {});
  faults = nullptr;
  EXPECT_EQ(counted.total(), 0);
  // The last import was empty, so finding all notes here also shows that a file without notes
  // leaves the sequence as it is.
  for (int step = 0; step < 64; ++step) {
    for (int note : {48, 52, 55, 60}) EXPECT_TRUE(poly->bitValueForNoteNum(note + step % 12, step)) << step;
    EXPECT_EQ(poly->getFloatParamById(kNsVelocityID, step), float(step + 1) / 64);
  }

  NoteSequencer* mono = fromLibrary("MonoNote");
  import(mono, {{0, 62}, {0.25, 75}, { 0.5, 93 }});
  // The highest note, 93, is 33 above 60. Range 2 reaches to 48 and so takes in all three.
  EXPECT_EQ(mono->getIntParamById(kSeqRangeID), 2);
}

TEST_F(Sequencers, DrumsThatNoTrackPlaysTakeTheFreeTracks) {
  NoteSequencer* drums = fromLibrary("DrumSeq");
  const auto noteOf = [&](unsigned track) {
    return drums->getIntParamById(kNsBasePitchNoteID, track) + 12 * drums->getIntParamById(kNsBasePitchOctaveID, track);
  };
  const int first = noteOf(0);
  import(drums, {{0, 90}, {0.25, first}, {0.5, 95}, {0.75, 64}, { 1, 95 }});
  // Track 0 keeps its note because the file plays it. The free tracks go first to 95, which occurs
  // twice, and then to 64 and 90 with one stroke each, the lower one first.
  EXPECT_THAT((std::array{noteOf(0), noteOf(1), noteOf(2), noteOf(3)}), ElementsAre(first, 95, 64, 90));
}

// Whatever happens ----------------------------------------------------------------------------------------------------

class AnySequencer : public Sequencers, public testing::WithParamInterface<const char*> {
 protected:
  // A number from 0 to n - 1; n has to be above 0.
  int upTo(int n) { return int(random() % unsigned(n)); }
  // Any value for any item of a parameter that a musician can reach.
  void turnSomething(StandardModule* module) {
    const ArrayList* params = module->getModuleMeta()->getParamMetaList();
    const auto* param = params->get<ParamMeta>(size_t(upTo(int(params->size()))));
    if ((param->type != kIntParam && param->type != kFloatParam) || param->paramId == kSeqBeatsPerStepID) return;
    // A parameter without items still has index 0, and the minimum of 1 keeps upTo from dividing
    // by 0.
    const unsigned id = param->paramId, index = unsigned(upTo(std::max(1, int(param->numIndexedItems))));
    const float min = param->minValue.asFloat(), max = param->maxValue.asFloat();
    // Seventeen evenly spaced points with both ends included, so the limits come up often.
    const float value = min + (max - min) * float(upTo(17)) / 16;
    param->type == kIntParam ? module->setIntParamById(id, index, int(value))
                             : module->setFloatParamById(id, index, value);
  }
  // Stands before the generator, which is built from it, as members are initialized in the order
  // of their declaration.
  const unsigned seed = testSeed();
  std::mt19937 random{seed};
};

// Adds random handling to the random settings. Its tests need instances of their own, since the
// tests of the base class aren't inherited.
class AnyNoteSequencer : public AnySequencer {
 protected:
  // Does one random thing that a player, a host or the stack might do. The numbers without a case
  // do nothing, so some passes go by undisturbed.
  void meddle(NoteSequencer* notes, Keys* keys) {
    const auto set = [&](unsigned id, int value) { notes->setIntParamById(id, value); };
    // Only four different keys, so that they often meet a note that is sounding already.
    const int key = 36 + upTo(4) * 2;
    switch (upTo(32)) {
      case 0:
        // Running three times out of four, as a stopped sequencer would begin few notes.
        return run(upTo(4));
      case 1:
        clock->locate(upTo(64) / 4.0);
        return notes->locate(clock->getCurrBeat());
      case 2:
        return notes->reset();
      case 3:
        return notes->setTimelineMute(!upTo(4));
      case 4:
        notes->setCurrPreset(unsigned(upTo(3)));
        return notes->updateConnections();
      case 5:
        return set(StandardModule::kBypass, !upTo(4));
      case 6:
        return set(kSeqRunStateID, upTo(4) != 0);
      case 7:
        return set(kNsMainMuteID, !upTo(4));
      case 8:
        // Two times out of three the plain mode; otherwise one of the three that are played by
        // keys, whose numbers follow each other.
        return set(kSeqRunModeID, upTo(3) ? music::kPlayNormal : music::kMidiPlay + upTo(3));
      case 9:
        return set(kSeqRecOnID, upTo(2));
      case 10:
        return set(kSeqRecModeID, upTo(2));
      case 11:
        return set(kSeqMidiInputModeID, upTo(4));  // keys that pass through are their player's to end
      case 12:
      case 13:
        // Strokes and releases come without regard to each other, so a key may go down twice or
        // come up without having been down.
        return keys->moves.push_back({key, upTo(2)});
      case 14:
        return notes->setProperty(kPropModuleSize, 0, Integer::newInteger(mm(), 1 + upTo(16)), nullptr);
      case 15:
        return command(notes, kSeqPlayStep, Integer::newInteger(mm(), upTo(16)));
      case 16:
        return command(notes, kSeqStopStep);
      case 17:
        return command(notes, upTo(8) ? kEvolveXEvent + upTo(3) : kSeqRandomize);
      case 18:
        // The lengths 0, 0.5 and 1 give an empty step, a normal note and a tie.
        return notes->setFloatParamById(kNsGateLenID, unsigned(upTo(16)), float(upTo(3)) / 2);
      case 19:
        return notes->setFloatParamById(kNsHumanizeID, float(upTo(2)));
      case 20:
        return set(kSeqClockDivModeID, 6);
      case 21:
      case 22:
      case 23:
      case 24:
        turnSomething(notes);
        // A random setting may have turned on passing keys through. Such a note is ended by its
        // player, who here may never let go, and the count at the end would be wrong.
        if (notes->getIntParamById(kSeqMidiInputModeID) == kInputThru) set(kSeqMidiInputModeID, kInputOff);
    }
  }
};

TEST_P(AnyNoteSequencer, EndsEveryNote) {
  SCOPED_TRACE("seed " + std::to_string(seed));
  numPresets = 3;
  NoteSequencer* notes = fromLibrary(GetParam());
  Keys* keys = keysFor(notes);
  Listener* heard = add<Listener>(~0u, false);
  cable(notes, kNsMidiOutPortID, heard, kNsMidiInPortID);
  // The meddling changes between three presets; without the cables in each, the listener would
  // miss notes and their ends.
  for (StandardModule* module : std::initializer_list<StandardModule*>{notes, keys})
    module->copyAllRoutingsToAllPresets();
  command(notes, kSeqRandomize);
  // Room made beforehand. Clearing the list after each pass keeps it, so pressing keys needn't ask
  // for memory.
  keys->moves.reserve(64);

  // Notes that are on, counted by channel and key, as one key may sound on several channels at
  // once.
  std::map<std::pair<unsigned, int>, int> sounding;
  int begun = 0;
  const auto listen = [&] {
    pass();
    for (const auto& event : std::exchange(heard->heard, {})) {
      int& count = sounding[{event.channel, int(event.data2)}];
      if (event.type == kNoteOn) ++count, ++begun;
      // A spare note-off is harmless and mustn't go below 0, where it would hide a later note that
      // never ends.
      if (event.type == kNoteOff && count > 0) --count;
      if (event.type == kNoteOn && (event.data2 < 0 || event.data2 > 127)) ADD_FAILURE() << "note " << event.data2;
    }
  };
  // At least 3000 rounds, and up to 30000 when chance has let fewer than 20 notes begin.
  for (int i = 0; i < 3000 || (begun < 20 && i < 30000); ++i) {
    meddle(notes, keys);
    // One pass in four is split at a random place, so that events also fall on the borders of
    // uneven blocks.
    splitNext = upTo(4) ? 0 : unsigned(upTo(64));
    listen();
  }
  // Notes that still sound must be ended by the removal; the listener stays in place to hear that
  // in the last round.
  remove(notes);
  listen();
  // Without enough notes the empty counts below would say little.
  EXPECT_GE(begun, 20);
  for (const auto& [note, count] : sounding)
    EXPECT_EQ(count, 0) << "note " << note.second << " on channel " << note.first + 1;
}

TEST_P(AnyNoteSequencer, PlaysAndEvolvesWithoutTheSystemsHelp) {
  NoteSequencer* notes = fromLibrary(GetParam());
  notes->setIntParamById(kSeqRunModeID, music::kPlayNormal);
  notes->setIntParamById(kSeqClockDivModeID, 6);
  command(notes, kSeqRandomize);
  run(true);
  RealtimeFaults counted;
  for (int i = 0; i < 600; ++i) {
    // The first half is a warm-up in which memory may still be fetched; counting starts when the
    // module has been through its usual work.
    if (i == 300) faults = &counted;
    {
      // Covers the calls made here; the collecting of MIDI further down stays outside it.
      std::optional<RealtimeScope> realtime;
      if (faults) realtime.emplace(*faults);
      // Goes through the three kinds of evolving in turn, one in each pass.
      notes->evolve(i % 3, 1);
      if (dynamic_cast<ChordSeq*>(notes)) notes->setIntParamById(ChordSeq::kFamily, upTo(8), upTo(6));
    }
    pass();
    sent();
  }
  faults = nullptr;
  EXPECT_EQ(counted.total(), 0);
}

TEST_P(AnySequencer, DoublesToItsFullLengthWithoutTheSystemsHelp) {
  auto* module = fromLibrary<Sequencer>(GetParam());
  command(module, kSeqRandomize);
  run(true);
  // Doubles until another doubling would exceed the most steps allowed. From 16 the lengths before
  // each call are 16, 32 and so on.
  for (int steps = module->activeZone().count(); 2 * steps <= music::kMostSteps; steps *= 2) {
    // Lets the memory manager do its upkeep outside the watched part, so that each doubling starts
    // with its stores in order.
    mm()->service();
    RealtimeFaults counted;
    {
      const RealtimeScope realtime(counted);
      module->doubleSequence();
    }
    EXPECT_EQ(counted.total(), 0) << "from " << steps << " steps";
    pass();
    sent();
  }
}

TEST_P(AnySequencer, SurvivesDamagedNumbers) {
  SCOPED_TRACE("seed " + std::to_string(seed));
  auto* module = fromLibrary<Sequencer>(GetParam());
  const ArrayList* params = module->getModuleMeta()->getParamMetaList();
  // The first four are integers and the last four floats, which is how they are picked further
  // down.
  const ParamValue damage[] = {1 << 30, -7, INT32_MIN, INT32_MAX, 1e20f, -1e20f, 1e-30f, std::nanf("")};
  command(module, kSeqRandomize);
  run(true);
  for (unsigned row = 0; row < params->size(); ++row) {
    const auto* param = params->get<ParamMeta>(row);
    if (param->type != kIntParam && param->type != kFloatParam) continue;
    // Also gives the module a size beyond the usual 1 to 16, on either side.
    module->setProperty(kPropModuleSize, 0, Integer::newInteger(mm(), upTo(2) ? 17 : -1), nullptr);
    // Each parameter gets a bad integer, a bad float and then its initial value again, so that it
    // is back in order before the next one is damaged.
    for (const ParamValue value : {damage[upTo(4)], damage[4 + upTo(4)], param->initialValue}) {
      // Writes straight into the preset, past the module's own setters, as a damaged file would
      // bring the numbers in.
      for (unsigned i = 0; i < std::max(1u, unsigned(param->numIndexedItems)); ++i)
        module->currPreset()->setParamById(param->paramId, i, value);
      // Mostly somewhere in the first 4 beats, but once in eight times at a beat so large that a
      // step count from it exceeds 32 bits.
      module->locate(upTo(8) ? upTo(16) / 4.0 : 1e12);
      module->evolve(upTo(3), 1);
      // There is nothing to compare afterwards: the test is passed if the module gets through this
      // with each kind of number.
      pass();
    }
  }
}

// Each type here runs through both suites, so a new note sequencer needs just its library name in
// this list.
constexpr const char* kNoteSequencers[] = {"MonoNote", "PolyNote",  "GridSeq",  "ChordSeq",
                                           "DrumSeq",  "MatrixSeq", "MatrixArp"};
const auto kByName = [](const auto& info) { return std::string(info.param); };
INSTANTIATE_TEST_SUITE_P(Notes, AnyNoteSequencer, testing::ValuesIn(kNoteSequencers), kByName);
INSTANTIATE_TEST_SUITE_P(Notes, AnySequencer, testing::ValuesIn(kNoteSequencers), kByName);
// The signal sequencers send no notes, so they join only the suite that doesn't listen for any. It
// has instances already and needs a second prefix.
INSTANTIATE_TEST_SUITE_P(Signals, AnySequencer, testing::Values("GateSeq", "PtchSeq"), kByName);

}  // namespace
}  // namespace quarlo_module
