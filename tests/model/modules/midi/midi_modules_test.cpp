/*
 * Writes MIDI bytes into a chain of modules and compares what a listener hears at its end, again
 * as bytes in hex. A source sends one message per control frame, the modules under test stand
 * between it and the listener, and play runs passes until everything written has gone through.
 * Much of it is about notes that must end where they began, even if settings, presets, cables or
 * the chain change while keys are down. The generators are driven by faders or their own settings
 * instead, and the listener serves them in the same way.
 */
#include <gmock/gmock.h>

#include <deque>
#include <map>
#include <random>
#include <set>

#include "model/modules/cv/sources/fader_box.h"
#include "model/modules/io/text_modules.h"
#include "model/modules/midi/button_box.h"
#include "model/modules/midi/controller_gens.h"
#include "model/modules/midi/inserts/midi_filters.h"
#include "model/modules/midi/inserts/note_processor.h"
#include "model/modules/midi/inserts/quantizers.h"
#include "model/modules/midi/keyboard.h"
#include "model/modules/midi/midi_switch.h"
#include "model/modules/midi/midi_to_ctl.h"
#include "model/modules/midi/prog_change.h"
#include "support/sound_fixture.h"

namespace {

using namespace quarlo_module;
using testing::ElementsAre;
using Bytes = std::vector<uint8_t>;

// MIDI that the test writes: one event a control frame.
class WrittenMidi final : public ModuleType<WrittenMidi> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("wrmd"), "WrittenMidi", "WrittenMidi"}, "Written", "Test_WrittenMidi"};
  enum Param : unsigned { kOut = 188 };
  static constexpr auto kParams = extend(StandardModule::kParams, {portParam(kOut, "Out", 0)});
  static constexpr PortDecl kPorts[] = {{"Out", kMidiPort, kOutputPort, 0, kOut}};
  // What does not fit into the pass stays in the queue for the next one, so a long list of
  // messages keeps its order.
  void render(RenderContext* context) override {
    for (unsigned i = 0; i < context->controlFrames && !waiting.empty(); ++i, waiting.pop_front()) {
      MidiEvent* event = MidiEvent::newBlankEvent(mm());
      event->fillFromMidiData(waiting.front());
      addMidiEvent(midiOf(context, kOut)[i], event);
    }
  }
  std::deque<Bytes> waiting;
};

// A source, the modules under test, a listener.
class MidiModules : public SoundFixture {
 protected:
  // The two modules are created by the initializers of the members below, which run before this
  // body, so the cable finds both. Without an insert, the source plays straight to the listener.
  MidiModules() : SoundFixture(48000) { cable(source, WrittenMidi::kOut, listener, NoteInsert::kMidiIn); }
  template <class Type>
  Type* insert() {
    // The listener's place in the stack goes to the new module, which lands behind the inserts
    // added before and connects itself into the chain.
    return add<Type>(size_t(stack->getIndexForModule(listener)));
  }
  template <class Type>
  Type* between(unsigned input) {  // for those that don't put themselves into the chain
    // Takes the source off the chain first, or the listener would go on hearing it directly beside
    // the module.
    source->clearPortRefList(WrittenMidi::kOut);
    source->updateConnections();
    Type* module = add<Type>(size_t(stack->getIndexForModule(listener)), false);
    // An input of 0 leaves the source unconnected, for modules that make their own MIDI.
    if (input) cable(source, WrittenMidi::kOut, module, input);
    if (module->getPort(kMidiPort, kOutputPort, 0)) cable(module, NoteInsert::kMidiOut, listener, NoteInsert::kMidiIn);
    return module;
  }
  // What comes out for these, as the wire has it.
  std::string play(std::vector<Bytes> messages = {}, int passes = 1) {
    // The loop below runs at least the given number of passes, and longer while messages are
    // waiting.
    source->waiting.insert(source->waiting.end(), messages.begin(), messages.end());
    while (passes-- > 0 || !source->waiting.empty()) pass();
    std::string text;
    // Empties the listener, so the next call returns only what comes after this one.
    for (const Listener::Heard& heard : std::exchange(listener->heard, {})) {
      uint8_t bytes[16];
      // The listener keeps numbers rather than bytes, so each event is built again and written out
      // as it would go over the wire.
      const unsigned count =
          MidiEvent::newMidiEvent(mm(), heard.type, heard.channel, heard.data2, heard.data3)->writeMidiToBuffer(bytes);
      for (unsigned i = 0; i < count; ++i)
        text += {"0123456789ABCDEF"[bytes[i] >> 4], "0123456789ABCDEF"[bytes[i] & 15], ' '};
    }
    // Cuts the last space. For an empty text, size() - 1 wraps round to the largest number, and
    // substr then returns the empty text.
    return text.substr(0, text.size() - 1);
  }

  WrittenMidi* source = add<WrittenMidi>(~0u, false);
  Listener* listener = add<Listener>(~0u, false);
};

TEST_F(MidiModules, AtTheirInitialSettingsInsertsChangeNothing) {
  // All five stand in one chain, so the messages must come through each of them unchanged.
  insert<NoteProcessor>(), insert<NoteQuantizer>(), insert<ProgQuantizer>(), insert<MidiFilter>(), insert<NoteFilter>();
  EXPECT_EQ(play({{0x92, 0x3D, 0x7F}, {0xB3, 0x07, 0x21}, {0xE0, 0x00, 0x60}, {0xC1, 0x05}, {0x82, 0x3D, 0x11}}),
            "92 3D 7F B3 07 21 E0 00 60 C1 05 82 3D 11");
}

// Plays random notes while parameters, presets and the splitting of passes change at random, then
// removes the module. Each note that began at the listener must have ended. The seed is fixed, so
// a failure can be repeated.
TEST_F(MidiModules, NoNoteHangsWhateverIsDoneMeanwhile) {
  numPresets = 2;
  std::mt19937 random(21);
  const auto below = [&](size_t count) { return unsigned(random() % count); };
  const std::function<StandardModule*()> makers[] = {
      [&] { return insert<NoteProcessor>(); }, [&] { return insert<NoteQuantizer>(); },
      [&] { return insert<ProgQuantizer>(); }, [&] { return insert<PelgScale>(); },
      [&] { return insert<MidiFilter>(); },    [&] { return insert<NoteFilter>(); }};
  for (const auto& make : makers) {
    StandardModule* module = make();
    std::vector<Bytes> held;
    for (int round = 0; round < 150; ++round) {
      held.push_back({uint8_t(0x90 + below(3)), uint8_t(30 + below(40)), uint8_t(1 + below(127))});
      source->waiting.push_back(held.back());
      // Once six keys are down one of them is released, so five are still held when the module is
      // removed.
      if (held.size() > 5) {
        const auto note = held.begin() + below(held.size());
        // A note-on status less 0x10 is the note-off of the same channel: 0x92 becomes 0x82.
        source->waiting.push_back({uint8_t((*note)[0] - 0x10), (*note)[1], 64});
        held.erase(note);
      }
      const ArrayList& metas = *module->getModuleMeta()->getParamMetaList();
      // Lists of cables are left out, as changing one would take the module out of the chain.
      if (const auto* meta = metas.get<ParamMeta>(below(metas.size())); meta->type != kPortRefListParam) {
        const unsigned item = meta->isIndexed() ? below(12) : 0;
        // Sets the parameter the way a controller would, to 0, 0.25, 0.5, 0.75 or 1 of its range.
        module->handleMidiCcAssign(meta->paramId, item, float(below(5)) / 4);
      }
      if (!below(10)) module->setCurrPreset(below(2));
      splitNext = below(3);
      pass();
    }
    remove(module);  // with keys down
    for (const Bytes& note : held) source->waiting.push_back({uint8_t(note[0] - 0x10), note[1], 64});
    pass();
    std::map<std::pair<unsigned, int>, int> sounding;
    for (const Listener::Heard& event : std::exchange(listener->heard, {})) {
      int& count = sounding[{event.channel, int(event.data2)}];
      // Stops at zero, so that a note-off too many cannot make up for a later note that hangs.
      count = event.type == kNoteOn ? count + 1 : std::max(count - 1, 0);
    }
    // Without this, a module that let nothing through would pass the test.
    EXPECT_GT(sounding.size(), 5u);
    EXPECT_THAT(sounding, testing::Each(testing::Pair(testing::_, 0))) << &make - makers;
  }
}

// Of those that pass every note on: the Pelgram scale drops what is not in it.
TEST_F(MidiModules, NoNoteHangsWhileInsertsAreMoved) {
  // The inserts take the places 2 to 6 in the stack.
  constexpr int kFirst = 2, kInserts = 5, kMajor = 1;
  insert<NoteProcessor>(), insert<ProgQuantizer>(), insert<MidiFilter>(), insert<NoteFilter>();
  insert<NoteQuantizer>()->setIntParamById(Quantizer::kScale, kMajor);
  std::mt19937 random(21);
  for (int round = 0; round < 200; ++round) {
    const auto note = uint8_t(40 + random() % 30);
    source->waiting.push_back({0x90, note, 100});
    pass();
    // Any insert can be moved, and the target can be one place past the last, which is 7. The move
    // happens while the note is down, so its note-off meets the chain in another order than its
    // note-on.
    const int from = kFirst + int(random() % kInserts);
    auto* move =
        ModelEditCommand::newMoveModuleCmd(mm(), {}, stack->getEntityId(), module(size_t(from))->getEntityId(), 0);
    move->setIndex(from);
    move->setIndex2(kFirst + int(random() % (kInserts + 1)));
    domain->sendCommand(move);
    pass();
    source->waiting.push_back({0x80, note, 64});
    pass();
    std::set<int> sounding;
    int ons = 0;
    for (const Listener::Heard& event : std::exchange(listener->heard, {}))
      event.type == kNoteOn ? (++ons, void(sounding.insert(int(event.data2)))) : void(sounding.erase(int(event.data2)));
    // One note-on means that the note went through the chain exactly once: none shows a break, two
    // a second path.
    ASSERT_EQ(ons, 1) << "the chain is whole, round " << round;
    ASSERT_THAT(sounding, testing::IsEmpty()) << round;
  }
}

TEST_F(MidiModules, AQuantizedNoteEndsUnderBypass) {
  auto* quantizer = insert<NoteQuantizer>();
  quantizer->setIntParamById(Quantizer::kKey, 2);
  quantizer->setIntParamById(Quantizer::kScale, 1);
  // In this scale 0x3F is moved up to 0x40. The quantizer has to remember that, because its
  // note-off arrives as 0x3F under bypass and still has to end 0x40.
  EXPECT_EQ(play({{0x90, 0x3F, 0x64}}), "90 40 64");
  quantizer->setIntParamById(StandardModule::kBypass, 1);
  EXPECT_EQ(play({{0x80, 0x3F, 0x40}}), "80 40 40");
}

// Step 0 is raised by one when the melody rises and lowered by one when it falls, and step 4 is
// muted. The first 60 gives 61. The muted 64 is not heard, but the next 60 comes down from it and
// gives 59. The single note-off for 60 then ends both.
TEST_F(MidiModules, TheCustomScaleTellsRisingFromFalling) {
  auto* scale = insert<ProgQuantizer>();
  scale->setIntParamById(Quantizer::kMapMode, int(Quantizer::kDualMap));
  scale->setIntParamById(Quantizer::kAscendingMap, 0, 1);
  scale->setIntParamById(Quantizer::kDescendingMap, 0, -1);
  scale->setIntParamById(Quantizer::kNoteMute, 4, 1);
  EXPECT_EQ(play({{0x90, 60, 1}, {0x90, 64, 1}, {0x90, 60, 1}, {0x80, 64, 0}, {0x80, 60, 0}, {0xB0, 123, 0}}),
            "90 3D 01 90 3B 01 80 3D 00 80 3B 40 B0 7B 00");
}

TEST(PelgramScale, DecodingUndoesEncoding) {
  EXPECT_EQ(PelgScale::imageOf(106, PelgScale::kEncodeUpper), 126);
  EXPECT_EQ(PelgScale::imageOf(16, PelgScale::kEncodeLower), 5);
  // Adding 1 to a mode for the upper part must give that for the lower, so these enumerators have
  // to stay next to each other.
  for (const int lower : {0, 1}) {
    int images = 0;
    // Starts below and ends above the range of MIDI notes, so numbers outside it are tried too. A
    // note without an image is skipped, and 64 must remain.
    for (int note = -1; note < 130; ++note) {
      const auto image = PelgScale::imageOf(note, PelgScale::kEncodeUpper + lower);
      if (!image) continue;
      ++images;
      EXPECT_EQ(PelgScale::imageOf(*image, PelgScale::kDecodeUpper + lower), note);
    }
    EXPECT_EQ(images, 64);
  }
}

TEST_F(MidiModules, ASeedDecidesTheSameWayAgain) {
  auto* processor = insert<NoteProcessor>();
  processor->setIntParamById(NoteProcessor::kProbability, 50);
  processor->setFloatParamById(NoteProcessor::kPitchRandom, 12);
  for (int round = 0; round < 2; ++round) {
    // Setting the seed starts the random sequence again, even when the number is the same as
    // before. Both rounds therefore let the same two of the eight notes through, shifted from 60
    // to 50 and 48.
    processor->setIntParamById(NoteProcessor::kSeed, 7);
    EXPECT_EQ(play(std::vector<Bytes>(8, {0x90, 60, 0x64})), "90 32 64 90 30 64");
  }
  processor->setIntParamById(NoteProcessor::kMute, 1);
  // Two rounds left two notes each sounding, so the mute has to send four note-offs.
  EXPECT_EQ(play(), "80 32 40 80 30 40 80 32 40 80 30 40");

  processor->setIntParamById(NoteProcessor::kMute, 0);
  const Ref<NoteProcessor> loaded = fromFile(processor);
  remove(processor);
  // The processor read from a file is cloned once more, so the seed has to survive both ways to
  // give the same notes again.
  put(cloneOf(loaded), size_t(stack->getIndexForModule(listener)));
  loaded->removeFromDomain();
  play();  // the keys that are down end with their cables
  EXPECT_EQ(play(std::vector<Bytes>(8, {0x90, 60, 0x64})), "90 32 64 90 30 64");
}

TEST_F(MidiModules, AnUnchangedNoteIsNotDoubled) {
  // The input is now passed on beside the result. Where both are the same note, only one may be
  // sent, and eight characters are one message of three bytes. All velocities are tried, as a
  // rounding error in one of them would make the two differ.
  insert<NoteProcessor>()->setIntParamById(NoteProcessor::kMuteInput, 0);
  for (uint8_t velocity = 1; velocity < 128; ++velocity)
    EXPECT_EQ(play({{0x90, 60, velocity}}).size(), 8u) << int(velocity);
}

// The pedal goes down and the wheel up, then a setting changes their way or blocks them. Their
// later movements must still take the old way, or the receiver would be left with a held pedal and
// a bent wheel.
TEST_F(MidiModules, PedalAndWheelComeBackWhereTheyWent) {
  auto* filter = insert<MidiFilter>();
  for (const auto& [setting, value] : std::initializer_list<std::pair<unsigned, int>>{
           {MidiFilter::kChannelOut, 3}, {MidiFilter::kPassCc, 0}, {MidiFilter::kPassPitchBend, 0}}) {
    const int before = filter->getIntParamById(setting);
    // Channels count from 1 in the setting and from 0 in the status byte, so 3 is written as "2".
    // The first round leaves it at 3 for those that follow.
    const std::string channel = filter->getIntParamById(MidiFilter::kChannelOut) ? "2" : "0";
    EXPECT_EQ(play({{0xB0, 64, 127}, {0xE0, 0, 0x60}}), "B" + channel + " 40 7F E" + channel + " 00 60");
    filter->setIntParamById(setting, value);
    EXPECT_EQ(play({{0xE0, 0, 0x50}, {0xB0, 64, 0}, {0xE0, 0, 0x40}}),
              "E" + channel + " 00 50 B" + channel + " 40 00 E" + channel + " 00 40");
    // The two switches are turned on again, so that each round tests its own setting alone.
    if (setting != MidiFilter::kChannelOut) filter->setIntParamById(setting, before);
  }
}

// Each note comes round as two, in every pass.
TEST_F(MidiModules, ACircleOfCablesFloodsNothing) {
  auto* filter = insert<MidiFilter>();
  auto* processor = insert<NoteProcessor>();
  processor->setIntParamById(NoteProcessor::kMuteInput, 0);
  processor->setFloatParamById(NoteProcessor::kPitchOffset, 1);
  // Closes the circle: what the processor sends goes back into the filter before it.
  cable(processor, NoteInsert::kMidiOut, filter, NoteInsert::kMidiIn);
  source->waiting.push_back({0x90, 30, 100});
  for (int i = 0; i < 200; ++i) {
    listener->heard.clear();
    pass();
    // The notes would double without end, so the number in a pass has to be limited. The check
    // after the loop makes sure that the circle was really running.
    ASSERT_LT(listener->heard.size(), 4000u) << i;
  }
  EXPECT_GT(listener->heard.size(), 100u);
  source->clearPortRefList(WrittenMidi::kOut);  // whoever hears it pulls the first cable at hand
  source->updateConnections();
  for (int i = 0; i < 50; ++i) {
    listener->heard.clear();
    pass();
    ASSERT_LT(listener->heard.size(), 4000u) << i;
  }
  remove(filter);
  // Takes what is still on its way once the circle is broken. After that nothing more may come.
  play();
  EXPECT_EQ(play(), "");
}

TEST_F(MidiModules, FiltersJudgeByKindChannelAndRange) {
  auto* kinds = insert<MidiFilter>();
  auto* notes = insert<NoteFilter>();
  kinds->setIntParamById(MidiFilter::kPassPitchBend, 0);
  kinds->setIntParamById(ChannelFilter::kChannelIn, 3);
  kinds->setIntParamById(ChannelFilter::kChannelOut, 16);
  notes->setIntParamById(NoteFilter::kMinNote, 60);
  notes->setFloatParamById(NoteFilter::kMinVelocity, 0.5f);
  // The controller on channel 3 comes out on 16, the other channel's does not, and the wheel is
  // blocked. Note 59 is too low and note 60 at velocity 9 too soft. The note-off of 60 passes
  // although its velocity is 0, since the limit for velocity must not hold back the end of a note.
  EXPECT_EQ(
      play({{0xB2, 1, 2}, {0xB0, 1, 2}, {0xE2, 0, 0}, {0x92, 59, 99}, {0x92, 60, 9}, {0x82, 59, 0}, {0x82, 60, 0}}),
      "BF 01 02 8F 3C 00");
}

TEST_F(MidiModules, TheSwitchEndsTheNotesOfTheInputThatAPresetLeaves) {
  numPresets = 2;
  auto* chooser = between<MidiSwitch>(MidiSwitch::kInA);
  // The other preset listens to another input than the one the source is cabled to. There are two
  // presets, so ^ 1 always gives the other.
  chooser->setParamByIdForPreset(MidiSwitch::kChoice, 0, chooser->currPresetNum() ^ 1, 2);
  EXPECT_EQ(play({{0x90, 60, 1}}), "90 3C 01");
  chooser->setCurrPreset(chooser->currPresetNum() ^ 1);
  // The first note ends, and the new one is not heard because its input is no longer chosen.
  EXPECT_THAT(play({{0x90, 62, 1}}), testing::MatchesRegex("80 3C .."));
}

TEST_F(MidiModules, TheKeyboardLatchesAndLetsGo) {
  numPresets = 2;
  auto* keys = between<Keyboard>(Keyboard::kMidiIn);
  keys->setIntParamById(Keyboard::kHold, 1);
  // With hold on, pressing a key again releases it. The note-off repeats the velocity that the
  // note began with.
  EXPECT_EQ(play({{0x90, 48, 1}, {0x90, 52, 2}, {0x90, 48, 1}, {0x90, 52, 1}}), "90 30 01 90 34 02 80 30 01 80 34 02");
  keys->setIntParamById(Keyboard::kHold, 0);
  EXPECT_EQ(play({{0x90, 48, 1}, {0x80, 48, 0}, {0x90, 48, 3}}), "90 30 01 80 30 01 90 30 03");
  keys->setIntParamById(Keyboard::kOctave, 4);
  // The octave moves the key that is down from 48 to 60: the old pitch ends and the new one
  // begins. The note-off for 48 must then end 60.
  EXPECT_EQ(play({{0x80, 48, 0}}), "80 30 03 90 3C 03 80 3C 03");

  play({{0x90, 50, 1}});
  keys->setCurrPreset(keys->currPresetNum() ^ 1);
  keys->setCurrPreset(keys->currPresetNum() ^ 1);
  EXPECT_EQ(play(), "80 32 01") << "a key that was down stays in no preset";
}

TEST_F(MidiModules, AKeyOfThePanelStaysInAPresetOnlyWithHold) {
  numPresets = 2;
  auto* keys = between<Keyboard>(0);
  for (const int hold : {0, 1}) {
    keys->setIntParamById(Keyboard::kHold, hold);
    keys->setIntParamById(Keyboard::kSlotOffset, 0, 24);
    EXPECT_EQ(play(), "90 3C 5F");
    keys->setCurrPreset(keys->currPresetNum() ^ 1);
    EXPECT_EQ(play(), "80 3C 5F");
    keys->setCurrPreset(keys->currPresetNum() ^ 1);
    // Coming back to the preset brings the key back only if it was latched. Without hold it would
    // sound with no one to release it.
    EXPECT_EQ(play(), hold ? "90 3C 5F" : "");
  }
}

TEST_F(MidiModules, ButtonsEndTheNoteThatTheyBegan) {
  auto* buttons = between<ButtonBox>(0);
  for (unsigned n : {0u, 2u}) {
    buttons->setIntParamById(ButtonBox::kMode, n, int(ButtonBox::kRadioA));
    buttons->setIntParamById(ButtonBox::kMessage, n, int(ButtonBox::kSendsNote));
    buttons->setIntParamById(ButtonBox::kNumber, n, int(60 + n));
  }
  buttons->setIntParamById(ButtonBox::kState, 2, 1);
  EXPECT_EQ(play(), "90 3E 7F");
  buttons->setIntParamById(ButtonBox::kState, 0, 1);
  // Both buttons are in one radio group, so pressing the first releases the third. The new note
  // begins before the old one ends.
  EXPECT_EQ(play(), "90 3C 7F 80 3E 40");
  buttons->setIntParamById(ButtonBox::kChannel, 0, 5);
  // The button now sends on another channel, but the note began on the first and has to end there.
  EXPECT_EQ(play(), "80 3C 40");
}

TEST_F(MidiModules, AFaderBecomesControllers) {
  auto* faders = add<FaderBox>(1, false);
  auto* cc = between<CcGen>(0);
  cable(faders, FaderBox::kCvOut, cc, CcGen::kCvIn1);
  cc->setIntParamById(CcGen::kController, 0, 74);
  cc->setFloatParamById(CcGen::kLow, 0, 20);
  cc->setFloatParamById(CcGen::kHigh, 0, 100);
  cc->setIntParamById(CcGen::kMute, 0, 0);
  // The fader's range from -1 to 1 is spread over 20 to 100: 0 gives 60, or 3C, and 0.5 gives 80,
  // or 50.
  for (const auto& [value, bytes] :
       {std::pair{-1.f, "B0 4A 14"}, {0, "B0 4A 3C"}, {1, "B0 4A 64"}, {0.5f, "B0 4A 50"}}) {
    faders->setFloatParamById(FaderBox::kTarg, 0, value);
    EXPECT_EQ(play({}, 10), bytes);
  }
  auto* nrpn = between<NrpnGen>(0);
  cable(faders, FaderBox::kCvOut, nrpn, NrpnGen::kCvIn2);
  nrpn->setIntParamById(NrpnGen::kMsb, 1, 1);
  nrpn->setIntParamById(NrpnGen::kLsb, 1, 2);
  nrpn->setIntParamById(NrpnGen::kMute, 1, 0);
  // The fader still stands at 0.5. The number of the NRPN goes first, in controllers 63 and 62,
  // since the value in 06 and 26 applies to the number chosen last.
  EXPECT_EQ(play({}, 10), "B0 63 01 B0 62 02 B0 06 40 B0 26 40");
  cable(faders, FaderBox::kCvOut, between<PitchBender>(0), PitchBender::kCvIn);
  // Half of the way up from the centre is 8192 + 4096 = 12288, which is sent as 00 60.
  EXPECT_EQ(play({}, 10), "E0 00 60");
}

TEST_F(MidiModules, AnInputThatStandsDoesNotHurryTheOther) {
  auto* faders = add<FaderBox>(1, false);
  auto* cc = between<CcGen>(0);
  for (unsigned n : {0u, 1u}) {
    cable(faders, FaderBox::kCvOut + n, cc, CcGen::kCvIn1 + n);
    cc->setIntParamById(CcGen::kMute, n, 0);
  }
  play();
  faders->setFloatParamById(FaderBox::kGlideBeats, 0, 2);
  faders->setFloatParamById(FaderBox::kTarg, 0, 1);
  // 750 passes of 64 frames are one second, in which the gliding input may send about 20 messages.
  // The second input is connected but stands still, and must not raise that number.
  for (int i = 0; i < 750; ++i) pass(64);
  EXPECT_NEAR(double(listener->heard.size()), 20, 1);
}

TEST_F(MidiModules, AProgramIsSentOnceAtFirstAndThenWhenAsked) {
  auto* program = between<ProgChange>(0);
  // Three passes bring a single set of messages: the two halves of the bank, then the program.
  EXPECT_EQ(play({}, 3), "B0 00 00 B0 20 00 C0 00");
  program->setIntParamById(ProgChange::kWithBank, 0);
  program->setIntParamById(ProgChange::kProgram, 128);
  program->setIntParamById(ProgChange::kSendNow, 1);
  command(program, kClockReset);
  // The request and the clock's reset each send the program once, now without a bank. Programs
  // count from 1 here, so 128 becomes 7F.
  EXPECT_EQ(play(), "C0 7F C0 7F");
}

TEST_F(MidiModules, MidiBecomesControlSignals) {
  auto* cv = between<MidiToCtl>(MidiToCtl::kMidiIn);
  // With -1 the module listens to all channels, so the notes on channels 0 and 5 both count.
  cv->setIntParamById(MidiToCtl::kChannel, -1);
  cv->setIntParamById(MidiToCtl::kCcNumber, 1, 7);
  cv->setIntParamById(MidiToCtl::kCcMode, 1, int(MidiToCtl::kRelative));
  play({{0x90, 50, 127}, {0x95, 55, 127}, {0xB0, 7, 64}});
  // The messages arrive one control frame apart, and the gate shows the number of keys down: one,
  // two, and still two after the controller.
  EXPECT_THAT(std::span(cv->cvOf(context, MidiToCtl::kGateOut), 3), ElementsAre(1, 2, 2));
  EXPECT_EQ(cv->cvOf(context, MidiToCtl::kNoteOut)[63], 55);
  EXPECT_EQ(cv->cvOf(context, MidiToCtl::kCcBOut)[63], 0.01f);
  EXPECT_EQ(cv->floatValue(MidiToCtl::kCcLed, 1), 1);
  cv->setIntParamById(MidiToCtl::kChannel, 0);
  play({}, 11);
  EXPECT_EQ(cv->cvOf(context, MidiToCtl::kGateOut)[0], 0) << "the other channel's note-off will not be heard";
  EXPECT_EQ(cv->floatValue(MidiToCtl::kCcLed, 1), 0);
}

TEST_F(MidiModules, ACommentSurvivesAFileAndIsNotSharedWithACopy) {
  auto* comment = add<CommentMod>();
  // The text mixes a real line break with the characters ^p, and both must come back as they were.
  comment->setProperty(CommentMod::kPropText, 0, String::newFromCString(mm(), "a ^pb^p\nc"), nullptr);
  for (const Ref<CommentMod>& copy : {fromFile(comment), Ref<CommentMod>(cloneOf(comment))}) {
    EXPECT_EQ(copy->getText()->view(), "a ^pb^p\nc");
    // A copy must own its text, or editing one comment would change the other.
    EXPECT_NE(copy->getText(), comment->getText());
    copy->removeFromDomain();
  }
}

}  // namespace
