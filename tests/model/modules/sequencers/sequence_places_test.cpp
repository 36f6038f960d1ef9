// Wherever a sequence is sent, it plays what it would have played there. SETTINGS=200 tries as many a type.
#include <cmath>

#include "model/library/module_library.h"
#include "model/modules/cv/processors/time_shifters.h"
#include "model/modules/sequencers/drum/drum_seq.h"
#include "model/modules/sequencers/gate/gate_seq.h"
#include "model/modules/sequencers/poly/note_set_sequencer.h"
#include "support/scratch_folder.h"
#include "support/sound_fixture.h"
#include "support/test_seed.h"

namespace quarlo_module {
namespace {

// The division of two integers comes first: 11025 / 8 is 1378, and half of that is 689 frames to a
// beat. The tolerance of 4 frames is thus about 0.0058 beats.
constexpr double kFramesPerBeat = 11025 / 8 / 2.0;
constexpr double kTolerance = 4 / kFramesPerBeat;  // beats
constexpr double kStepStart = 0.01;                // a place so soon in a step plays it from its start

// Keeps what a cable carries as notes: a signal is a note for as long as it has one value.
class Heard final : public ModuleType<Heard> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("hrds"), "HeardSeq", "HeardSeq"}, "Heard", "Test_HeardSeq"};
  enum Param : unsigned { kMidiIn = 43, kCvIn = 44, kClockIn = 45 };
  static constexpr auto kParams =
      extend(StandardModule::kParams,
             {portParam(kMidiIn, "MIDI", 0), portParam(kCvIn, "CV", 0), portParam(kClockIn, "Clock", 0)});
  // The last field ties a port to the param id by which render() reads it and the fixture wires
  // it.
  static constexpr PortDecl kPorts[] = {{"MIDI", kMidiPort, kInputPort, 0, kMidiIn},
                                        {"CV", kCvPort, kInputPort, 0, kCvIn},
                                        {"Clock", kClockPort, kInputPort, 0, kClockIn}};
  struct Note {
    // A MIDI note number, or a signal's value in thousandths. 0 stands for silence, as start()
    // drops it.
    int number;
    double from, to;  // beats
  };

  // Walks the control frames in order and dates what it finds by the beat on the clock input. A
  // jump is dealt with before the events of its frame, so these already count for the new round.
  void render(RenderContext* context) override {
    MidiEvent** in = midiOf(context, kMidiIn);
    for (unsigned i = 0; i < context->controlFrames; ++i) {
      const double beat = beatsOf(context, kClockIn)[i];
      // One frame moves the beat by about 0.0015, so a difference above 0.01 is a locate, a loop
      // or a reset.
      if (std::fabs(beat - last) > 0.01) beginAt(beat);
      last = beat;
      for (const MidiEvent* event = in[i]; event; event = event->getNextEvent()) {
        if (event->isNoteOnEquivalent()) start(int(event->getNoteNum()), beat);
        if (event->isNoteOffEquivalent()) end(int(event->getNoteNum()), beat);
      }
      // Rounding to thousandths keeps tiny changes from splitting a note: 0.5 becomes 500, and
      // what rounds to 0 is silence.
      const int value = int(std::round(1000 * cvOf(context, kCvIn)[i]));
      if (value != signal) end(signal, beat), start(value, beat);
      signal = value;
    }
  }
  void beginAt(double beat) {  // another place: what sounds there is heard there
    // Open notes are cut at the last beat before the jump and go on in the new round from the new
    // beat. This needs the old value of last, so render() sets that only afterwards.
    for (Note& note : open) {
      rounds.back().push_back({note.number, note.from, last});
      note.from = beat;
    }
    rounds.emplace_back();
  }
  void start(int number, double beat) {
    if (number) open.push_back({number, beat, beat});
  }
  // Closes the oldest open note of that number. An end without a start is ignored, which also
  // covers the signal 0 that start() never stored.
  void end(int number, double beat) {
    const auto note = std::ranges::find(open, number, &Note::number);
    if (note == open.end()) return;
    rounds.back().push_back({number, note->from, beat});
    open.erase(note);
  }
  // Hands over the rounds so far and begins afresh. beginAt(last) closes the open notes at the
  // present beat; the empty round it adds is dropped again. Notes that still sound stay open and
  // count from here on in the next take.
  std::vector<std::vector<Note>> take() {
    beginAt(last);
    rounds.pop_back();
    return std::exchange(rounds, {{}});
  }

  // Holds at least one round at all times, since end() and beginAt() write to the last one.
  std::vector<std::vector<Note>> rounds{{}};
  std::vector<Note> open;
  double last = -1;
  int signal = 0;
};

// Plays one type of sequencer through a clock offset into a Heard. The tests keep a reference in
// played and then let matches() compare it with what is heard after a locate, a loop, a change or
// a late preset.
class SequencePlaces : public SoundFixture, public testing::WithParamInterface<const char*> {
 protected:
  SequencePlaces() : SoundFixture(11025, 1024) {
    library.readLibrary(mm(), platform::Settings(folder.path() + "/settings"), false);
    sequencer = as<Sequencer>(library.newModule("Qz05_" + std::string(GetParam())));
    put(sequencer);
    offset = as<ClockOffset>(library.newModule("Qz05_ClockOffset"));
    put(offset, 1, false);
    // The sequencer's clock input is emptied first, so that its clock comes through the offset
    // alone.
    sequencer->clearPortRefList(kSeqClockInPortID);
    sequencer->updateConnections(kSeqClockInPortID);
    wire(offset, ClockOffset::kClockIn, module(0)->getPort(kClockPort, kOutputPort, 0));
    cable(offset, ClockOffset::kClockOut, sequencer, kSeqClockInPortID);
    heard = add<Heard>(~0u, false);
    if (sequencer->isNoteSequencer()) {
      cable(sequencer, kNsMidiOutPortID, heard, Heard::kMidiIn);
    } else {
      cable(sequencer, kSeqCtlOutPortID, heard, Heard::kCvIn);
    }
    // Heard takes the clock from module 0 directly, not from the offset, so its beats are those of
    // the song even when the sequencer runs ahead or behind.
    wire(heard, Heard::kClockIn, module(0)->getPort(kClockPort, kOutputPort, 0));
    sequencer->setIntParamById(kSeqRunModeID, music::kPlayNormal);
    sequencer->setIntParamById(kSeqMidiTransposeID, 0);
    clock->setResetOnStop(true);
  }

  // Lets three more passes go by after the clock has stopped, then throws away what was heard, so
  // that nothing from before gets into the next take.
  void stop() {
    run(false);
    for (int i = 0; i < 3; ++i) pass();
    heard->take();
  }

  // Gives 0 to n - 1, so n must be above 0.
  int upTo(int n) { return int(random() % unsigned(n)); }
  template <class T>
  T oneOf(std::initializer_list<T> values) {
    // A value listed twice is twice as likely. The whole list is worked out before the choice, so
    // an upTo() in it uses up a random number even if another value is taken.
    return values.begin()[upTo(int(values.size()))];
  }
  void set(unsigned id, int value) { sequencer->setIntParamById(id, value); }

  void chooseOrder() {
    const int size = sequencer->seqSize();
    set(kSeqStartStepID, upTo(size));
    set(kSeqEndStepID, upTo(size));
    set(kSeqDirectionID, upTo(4));
    set(kSeqLengthID, oneOf({0, 0, 1 + upTo(20)}));
  }
  // Remembers start, end, direction and length for putting them back later, in shuffled order so
  // that the result may not depend on which is set first. The skip flags go into skipped, which
  // has room for 24 steps. The size is not in the list.
  std::vector<std::pair<unsigned, int>> currentOrder() {
    std::vector<std::pair<unsigned, int>> order;
    for (const unsigned id : {kSeqStartStepID, kSeqEndStepID, kSeqDirectionID, kSeqLengthID})
      order.emplace_back(id, sequencer->getIntParamById(id));
    std::ranges::shuffle(order, random);
    for (int step = 0; step < sequencer->seqSize(); ++step) skipped[step] = sequencer->getSkipValue(step);
    return order;
  }
  void loop(int from, int to) {  // bars
    // The clock's loop bars count from 1, ours from 0. With to equal to from, as in loop(0, 0),
    // the loop mode goes off.
    clock->setProperty(GrooveClock::kTransLoopStart, 0, Integer::newInteger(mm(), from + 1), nullptr);
    clock->setProperty(GrooveClock::kTransLoopEnd, 0, Integer::newInteger(mm(), to + 1), nullptr);
    clock->setProperty(GrooveClock::kTransLoopMode, 0, Integer::newInteger(mm(), to > from), nullptr);
  }
  // Fills each step with random values of the kinds its type of sequencer has. The lists favour
  // plain values, so that odd ones turn up among ordinary steps. The step count must be set
  // before.
  void chooseSteps() {
    set(kSeqHardSyncID, oneOf({0, 0, 0, 1 + upTo(8)}));
    set(kSeqClockDivModeID, oneOf({6, 6, 7, 9, 11, 12}));
    const auto lane = [&](unsigned id, int step, float value) {
      sequencer->setFloatParamById(id, unsigned(step), value);
    };
    for (int step = 0; step < sequencer->seqSize(); ++step) {
      // True for one draw in six, so about a sixth of the steps are skipped.
      sequencer->setIntParamById(kSeqStepSkipValueID, unsigned(step), !upTo(6));
      lane(kSeqStepValueID, step, dynamic_cast<GateSeq*>(sequencer) ? oneOf({0.f, 0.4f, 0.7f, 1.f}) : float(upTo(12)));
      if (!sequencer->isNoteSequencer()) continue;
      lane(kNsGateLenID, step, oneOf({0.f, 0.4f, 0.7f, 1.f}));
      // The length mode decides what the number means, so it is asked before a length is drawn.
      lane(kNsStepLenID, step,
           sequencer->getIntParamById(kNsStepLengthModeID) ? oneOf({1.f, 1.f, 2.f})
                                                           : oneOf({6.f, 9.f, 12.f, 12.f, 13.f}));
      lane(kNsStepRepeatID, step, oneOf({1.f, 1.f, 1.f, 2.f, 3.f}));
      lane(kNsDivideID, step, oneOf({1.f, 1.f, 2.f, 3.f}));
      lane(kNsGrooveID, step, oneOf({0.f, 0.f, 0.5f, -0.4f}));
      if (dynamic_cast<DrumSeq*>(sequencer)) {
        if (sequencer->getFloatParamById(kNsGateLenID, unsigned(step)) == 1)
          lane(kNsGateLenID, step, 0.7f);  // after a gate that stays open a step starts no hits
        for (const unsigned track : {unsigned(kDsStepValues1ID), kDsStepValues1ID + 1u})
          lane(track, step, float(upTo(2)));
      } else if (auto* sets = dynamic_cast<NoteSetSequencer*>(sequencer)) {
        // Emptied first, or the notes of the setting before would stay; then come none, one or two
        // new ones.
        sets->setNotes(step, {});
        for (int i = upTo(3); i > 0; --i) sets->setNoteValue(step, 60 + upTo(12));
      } else if (sequencer->getModuleMeta()->getParamMetaForParamId(kPnPitchBitmap1ID)) {
        // The two bits may fall on the same pitch, which leaves a single note.
        sequencer->setIntParamById(kPnPitchBitmap1ID, unsigned(step), 1 << upTo(12) | 1 << upTo(12));
      }
    }
  }

  // Lists the notes that touch the given stretch, for the failure message.
  static std::string textOf(const std::vector<Heard::Note>& notes, double from, double to) {
    std::string text;
    for (const auto& note : notes)
      if (note.to > from && note.from < to) {
        char line[64];
        std::snprintf(line, sizeof line, "%d %.3f-%.3f, ", note.number, note.from, note.to);
        text += line;
      }
    return text;
  }
  // What is heard from one beat to another is what was played there.
  bool matches(const std::vector<Heard::Note>& notes, double from, double to, const char* what) {
    constexpr double kLongestStep = 3;  // the first one makes up for what its clock is ahead or behind
    const bool isOffset = offset->getFloatParamById(ClockOffset::kOffsetBeats) != 0;
    // With an offset the comparison leaves out notes that begin in the first 3 beats; without one
    // it starts at once.
    const double compared = from + (isOffset ? kLongestStep : 0);
    // Asks whether each note of one list has a partner in the other, with the same number and with
    // both ends within the slack. Both lists are clipped to the stretch first.
    const auto haveAll = [&](const std::vector<Heard::Note>& some, const std::vector<Heard::Note>& all) {
      return std::ranges::all_of(some, [&](const Heard::Note& note) {
        const double begin = std::max(note.from, from), end = std::min(note.to, to);
        if (begin < compared) return true;
        // Within 0.01 of the start the slack grows from about 0.0058 to 0.0158 beats, because a
        // place that near to a step's start plays the step from its start.
        const double slack = kTolerance + (begin < from + kStepStart ? kStepStart : 0);
        // Notes shorter than twice the slack pass unseen. So do notes outside the stretch, whose
        // clipped length is negative.
        return end - begin < 2 * slack || std::ranges::any_of(all, [&](const Heard::Note& other) {
                 return note.number == other.number && std::fabs(std::max(other.from, from) - begin) < slack &&
                        std::fabs(std::min(other.to, to) - end) < slack;
               });
      });
    };
    // Asked both ways: one finds notes that are missing, the other notes that are too many.
    if (haveAll(played, notes) && haveAll(notes, played)) return true;
    ADD_FAILURE() << what << ", from " << from << "\nplayed " << textOf(played, from, from + 4) << "\nheard  "
                  << textOf(notes, from, from + 4);
    return false;
  }

  // Members are made in this order and destroyed in reverse, so the folder outlives the library
  // that was read with its path.
  ScratchFolder folder;
  ModuleLibrary library;
  Sequencer* sequencer;
  ClockOffset* offset;
  Heard* heard;
  std::vector<Heard::Note> played;
  std::array<bool, 24> skipped{};
  const unsigned seed = testSeed();
  // Must stay below seed, which it is initialised from.
  std::mt19937 random{seed};
};

TEST_P(SequencePlaces, SoundAsIfItHadPlayedUpToThere) {
  constexpr double kBeats = 64;
  // Without SETTINGS there are 4 tries. Text that is no number counts as 0, and then the check at
  // the end fails because no notes were played.
  const char* many = std::getenv("SETTINGS");
  size_t notesPlayed = 0;
  for (int setting = 0; setting < (many ? std::atoi(many) : 4); ++setting) {
    set(kSeqSizeID, oneOf({16, 16, 24}));
    chooseOrder();
    chooseSteps();
    offset->setFloatParamById(ClockOffset::kOffsetBeats, oneOf({0.f, 0.f, 0.1f, -0.1f, 0.3f}));
    stop();
    run(true);
    passUntil(kBeats);
    // The reference for the three comparisons below: beats 0 to 64, played without a jump.
    played = heard->take().back();
    notesPlayed += played.size();
    stop();
    char text[200];
    const auto now = [&](unsigned id) { return sequencer->getIntParamById(id); };
    std::snprintf(text, sizeof text,
                  "setting %d, steps %d to %d of %d, direction %d, reset after %d, hard sync %d, rate %d", setting,
                  now(kSeqStartStepID), now(kSeqEndStepID), now(kSeqSizeID), now(kSeqDirectionID), now(kSeqLengthID),
                  now(kSeqHardSyncID), now(kSeqClockDivModeID));
    SCOPED_TRACE(text);

    run(true);
    passUntil(upTo(8));
    // Half the time a whole beat, else a hundredth of one. The last place is 55.99, so the stretch
    // compared ends at 63.49, still inside the reference.
    const double place = upTo(2) ? upTo(56) : upTo(5600) / 100.0;
    clock->locate(place);
    passUntil(place + 8);
    if (!matches(heard->take().back(), place, place + 7.5, "after a locate")) return;
    stop();

    // At most bar 13 plus 3 bars, which is bar 16 or beat 64, just where the reference ends.
    const int bar = upTo(14), bars = 1 + upTo(3);
    loop(bar, bar + bars);
    clock->locate(4.0 * bar);
    pass();
    heard->take();
    run(true);
    for (int round = 0; round < 3;) {
      const double before = clock->getCurrBeat();
      pass();
      // The beat falls back only when the loop wraps, so this counts the wraps.
      round += clock->getCurrBeat() < before;
    }
    auto rounds = heard->take();
    // The last round had only begun when the third wrap was seen, so it can't be compared in full.
    rounds.pop_back();
    loop(0, 0);
    stop();
    for (const auto& notes : rounds)
      if (!matches(notes, 4 * bar, 4 * (bar + bars), "in a loop")) return;

    // From here another size and order are played for a while and then taken back while the clock
    // stands. Nothing of them may be left in what follows.
    const auto order = currentOrder();
    const int size = sequencer->seqSize();
    set(kSeqSizeID, size + upTo(8));
    chooseOrder();
    run(true);
    passUntil(upTo(8));
    stop();
    set(kSeqSizeID, size);
    for (const auto& [id, value] : order) set(id, value);
    for (int step = 0; step < sequencer->seqSize(); ++step)  // one that was an end meanwhile
      sequencer->setIntParamById(kSeqStepSkipValueID, unsigned(step), skipped[step]);
    run(true);
    passUntil(8);
    if (!matches(heard->take().back(), 0, 7.5, "after a change while it stood")) return;
    stop();
  }
  // Two empty lists would match each other, so this makes sure that there was something to
  // compare.
  EXPECT_GT(notesPlayed, 100u);
}

// A preset that comes between two beats counts as come on the one that was meant, and in an arrangement or a playlist
// when it was its turn.
TEST_P(SequencePlaces, SoundAsIfTheirPresetHadBegunInTime) {
  // The reference of 40 beats is long enough: the latest place is about 24, which less 6.5 and
  // plus 7.5 needs about 25.
  constexpr double kBeats = 40, kClipStart = 6.5, kEntryStart = 7, kEarly = 0.25;
  const auto setStack = [&](unsigned id, int value) {
    stack->setProperty(id, 0, Integer::newInteger(mm(), value), nullptr);
  };
  const auto switchOffAndOn = [&] {
    setStack(kGroupBypass, 1);
    passUntil(clock->getCurrBeat() + upTo(400) / 100.0);
    setStack(kGroupBypass, 0);
  };
  const auto locate = [&] { clock->locate(8 + upTo(1600) / 100.0); };
  // What makes the preset come late, with the mode of the stack in which it happens.
  const struct {
    const char* name;
    int arrangeMode;
    std::function<void()> happens;
  } kCauses[] = {{"the stack was off", kLive, switchOffAndOn},
                 {"the current preset was deleted", kLive, [&] { stack->deletePreset(stack->getCurrPresetNum()); }},
                 {"the arrangement was switched on", kArrangement, [] {}},
                 {"a locate into a clip", kArrangement, locate},
                 {"the stack was off in a clip", kArrangement, switchOffAndOn},
                 {"a locate into a playlist", kPlaylistMode, locate}};
  for (const auto& cause : kCauses) {
    SCOPED_TRACE(cause.name);
    chooseOrder();
    chooseSteps();
    set(kSeqHardSyncID, 0);
    offset->setFloatParamById(ClockOffset::kOffsetBeats, oneOf({0.f, 0.f, 0.1f, -0.1f}));
    stop();
    run(true);
    passUntil(kBeats);
    played = heard->take().back();
    stop();

    stack->snapshotPreset();
    // A first entry of 7 beats puts the second one's turn at beat 7 in a playlist, while the block
    // below begins at 6.5 in the arrangement.
    stack->getPresetDetail(0)->lengthInBeats = int(kEntryStart);
    stack->getPresetTimeline()->addPresetBlock(stack->getPresetDetail(1)->presetId, kClipStart, 99, false);
    run(true);
    // At beat 8 or later both the clip and the second entry have already begun.
    passUntil(8 + upTo(400) / 100.0);
    setStack(kGroupArrangeMode, cause.arrangeMode);
    cause.happens();
    // Where the sequence should count from. In live mode that is the beat meant: 9.6 gives 9,
    // while 9.8 is within a quarter of the next beat and gives 10.
    const double place = clock->getCurrBeat(), start = cause.arrangeMode == kArrangement ? kClipStart
                                                       : cause.arrangeMode == kPlaylistMode
                                                           ? kEntryStart
                                                           : std::floor(place + kEarly);
    heard->take();
    passUntil(place + 8);
    auto notes = heard->take().back();
    // Moved so that the start becomes beat 0, where the reference began.
    for (auto& note : notes) note.from -= start, note.to -= start;
    // The result is not looked at, so the other causes still run after a failure.
    matches(notes, std::max(0.0, place - start) + 0.05, place - start + 7.5, "after that");
    stop();
    setStack(kGroupArrangeMode, kLive);
    stack->getPresetTimeline()->clear();
    // The cause that deletes the current preset can leave just one, and then there is no second to
    // delete.
    if (stack->getNumPresets() > 1) stack->deletePreset(1);
  }
}

INSTANTIATE_TEST_SUITE_P(Types, SequencePlaces,
                         testing::Values("MonoNote", "PolyNote", "GridSeq", "ChordSeq", "DrumSeq", "MatrixSeq",
                                         "MatrixArp", "GateSeq", "CtlSeq"),
                         [](const auto& info) { return std::string(info.param); });

}  // namespace
}  // namespace quarlo_module
