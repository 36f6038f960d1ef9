/*
 * Plays samplers, a drum kit and a wavetable oscillator in a small patch and checks pitch, level
 * and timing in the recorded output. The fixture puts a source of notes, bend and control values
 * before the module under test and a recording tap after it. A test inserts a module, hands it a
 * sample as a message, queues notes and then runs blocks until the tap holds enough frames. Notes
 * and commands take effect in the passes that follow, so the order of queuing and listening
 * matters. The last tests feed odd values to many kinds of module and count realtime faults while
 * voices are stolen.
 */
#include "model/library/module_library.h"
#include "model/media/recordings/sample_events.h"
#include "model/modules/audio/cv_to_audio.h"
#include "model/modules/audio/effects/audio_feedback.h"
#include "model/modules/audio/effects/filters.h"
#include "model/modules/audio/oscillator/wave_oscil.h"
#include "model/modules/audio/switches/switch_module.h"
#include "model/modules/samplers/players/audio_player.h"
#include "model/modules/samplers/players/audio_sampler.h"
#include "model/modules/samplers/players/drum_kit.h"
#include "model/music/gain.h"
#include "platform/files.h"
#include "support/other_programs.h"
#include "support/scratch_folder.h"
#include "support/sound_fixture.h"
#include "support/sound_probes.h"

namespace quarlo_module {
namespace {

using namespace quarlo_event;
using Id = PlayerIds;
// The tests that play this file skip themselves when it can't be read.
constexpr const char* kKickFile = "/usr/share/hydrogen/data/drumkits/GMRockKit/Kick-Hardest.wav";

// The source and the tap are added before the module under test, which insert puts at position 2.
// The two presets are what the preset tests switch between.
class Players : public SoundFixture {
 protected:
  explicit Players(unsigned samples = 512) : SoundFixture(44100, samples) {
    numPresets = 2;
    keys = add<SoundSource>();
    tap = add<SoundTap>();
  }
  template <class Type>
  Type* insert() {
    return add<Type>(2);
  }
  // As the dispatcher answers.
  void give(StandardModule* module, int place, const WholeSample& sample) {
    // The place picks the kit's part or the oscillator's wave. One constant path serves for every
    // sample, and the oscillator's file test expects to read it back.
    auto* numbers = ParamValueArray::newArray(mm());
    numbers->set(kReadSampleRate, sample.rate);
    numbers->set(kReadBuffer, place);
    auto *paths = ArrayList::newArray(mm()), *arguments = ArrayList::newArray(mm());
    paths->add(String::newFromCString(mm(), "/sounds/a.wav"));
    arguments->add(numbers);
    arguments->add(paths);
    module->handleEvent(StandardMessage::newStandardMsg(mm(), kReadAudioFile, {}, {}, arguments, sample.audio));
  }
  WholeSample sample(unsigned length, float rate, const std::function<float(long)>& play) {
    WholeSample made{MediaBufferAudio::newBuffer(mm(), length, 1), nullptr, rate};
    for (unsigned i = 0; i < length; ++i) made.audio->channel(0)[i] = play(i);
    return made;
  }
  WholeSample tone() {
    return sample(48000, 48000, [](long i) { return 0.1f * sineAt(440, i, 48000); });
  }
  WholeSample level(float value) {
    return sample(44100, 44100, [=](long) { return value; });
  }
  void listen(size_t count) {
    // Runs whole blocks, so the tap may hold more than was asked for: listen(1) records one block,
    // and listen(1000) with blocks of 512 records 1024 frames. What was recorded before is
    // dropped.
    for (tap->clear(); tap->left.size() < count;) pass();
  }
  // The second call clears the tap, so the first 2000 frames, with the attack in them, are left
  // out of what is measured.
  void hearSettled() { listen(2000), listen(4000); }
  void hearNote(float note, float velocity = 1) {
    keys->note(note, velocity);
    hearSettled();
    // The note-off waits for the next pass, so the tap still holds the sound of the held key.
    keys->note(note, 0);
  }
  bool isSilent() {
    // A release gets 1500 frames to die away, then one more block must be exactly zero.
    listen(1500), listen(1);
    return peakOf(tap->left) == 0;
  }

  SoundSource* keys;
  SoundTap* tap;
};

TEST_F(Players, TheSynthPlaysItsSampleOverTheKeyboard) {
  auto* synth = insert<AudioPlayer>();
  give(synth, 0, tone());
  // Key 60 plays the sample at its own pitch, though it was recorded at 48000 and plays at 44100.
  // Key 67 is seven semitones up: 440 * 2^(7/12) = 659.26.
  for (const auto& [note, hertz] : {std::pair{60.f, 440.0}, {67.f, 659.26}, {72.f, 880.0}}) {
    hearNote(note);
    EXPECT_NEAR(pitchOf(tap->left), hertz, 0.02);
    EXPECT_NEAR(peakOf(tap->left), 0.125, 0.001);
    EXPECT_EQ(tap->left, tap->right);
  }
  // With filter mode 0 the peak is the sample's own 0.1 instead of 0.125. A full bend down over a
  // range of two semitones gives 440 * 2^(-2/12) = 392.
  synth->setIntParamById(Id::kFilterMode, 0);
  synth->setIntParamById(AudioPlayer::kBendRangeDown, 2);
  keys->bend(-1);
  hearNote(60);
  EXPECT_NEAR(pitchOf(tap->left), 392.00, 0.02);
  EXPECT_NEAR(peakOf(tap->left), 0.1, 0.0002);
  hearNote(61, 0.5f);
  // Level isn't proportional to velocity: half the velocity leaves about 0.27 of the peak.
  EXPECT_NEAR(peakOf(tap->left), 0.02738, 0.0001);
  EXPECT_TRUE(isSilent());
}

TEST_F(Players, APresetBringsItsOwnModulationAmount) {
  auto* synth = insert<AudioPlayer>();
  give(synth, 0, tone());
  synth->setIntParamById(Id::kModSource, 1, Id::kFromVelocity);
  synth->setIntParamById(Id::kModDestination, 1, Id::kToTuning);
  synth->setFloatParamById(Id::kModAmount, 1, 0.5f);
  // The copy comes first, so that the amount of preset 1 is the last thing written to it.
  synth->copyAllParamValuesToAllPresets(false);
  synth->setParamByIdForPreset(Id::kModAmount, 1, 1, -0.5f);
  hearNote(60);
  // Full velocity times an amount of 0.5 raises the tone one octave, from 440 to 880; the -0.5 of
  // preset 1 lowers it by one, to 220.
  EXPECT_NEAR(pitchOf(tap->left), 880, 0.1);
  synth->setCurrPreset(1);
  hearNote(60);
  EXPECT_NEAR(pitchOf(tap->left), 220, 0.1);
}

TEST_F(Players, NoNoteHangs) {
  auto* synth = insert<AudioPlayer>();
  give(synth, 0, tone());
  synth->setIntParamById(Id::kRunState, 1);
  EXPECT_FALSE(isSilent());
  // The base note moves between start and stop, and the stop must still end the voice that was
  // started under the old one.
  synth->setIntParamById(Id::kBaseNote, 50);
  synth->setIntParamById(Id::kRunState, 0);
  EXPECT_TRUE(isSilent());

  hearNote(60);
  // hearNote leaves its note-off queued, so the single pass under bypass is the one that receives
  // it. If bypass swallowed it, the voice would sound on afterwards.
  synth->setIntParamById(StandardModule::kBypass, 1);  // over the note-off
  pass();
  synth->setIntParamById(StandardModule::kBypass, 0);
  EXPECT_TRUE(isSilent());

  synth->setIntParamById(Id::kAutoStart, 1);
  run(true);
  EXPECT_FALSE(isSilent());
  run(false);
  EXPECT_TRUE(isSilent());
}

TEST_F(Players, StopEndsTheSoundWithoutAClick) {
  // The sample is a constant level, so any jump between neighbouring frames comes from the stop
  // itself. A step may be at most 4% of the loud level, so a fall to zero must take at least 25
  // frames, and it must be complete when the recording ends.
  const auto expectFade = [&](StandardModule* module) {
    give(module, 0, level(0.5f));
    keys->note(60, 1);
    hearSettled();
    const float loud = tap->left.back();
    EXPECT_GT(loud, 0.4f);
    command(module, kClockReset);
    listen(1000);
    for (size_t i = 1; i < tap->left.size(); ++i) ASSERT_NEAR(tap->left[i], tap->left[i - 1], 0.04 * loud) << i;
    EXPECT_EQ(tap->left.back(), 0);
    // The next module is then heard alone.
    remove(module);
  };
  expectFade(insert<AudioPlayer>());
  auto* kit = insert<DrumKit>();
  // The first part is narrowed to key 60, the one that expectFade plays.
  kit->setIntParamById(DrumKit::kMinNote, 0, 60);
  kit->setIntParamById(DrumKit::kMaxNote, 0, 60);
  expectFade(kit);
}

TEST_F(Players, TheWheelComesToRestUnderBypass) {
  auto* synth = insert<AudioPlayer>();
  give(synth, 0, tone());
  keys->bend(1);
  pass();
  synth->setIntParamById(StandardModule::kBypass, 1);
  // The wheel returns while the synth is bypassed. If that were missed, the next note would play
  // above 440.
  keys->bend(0);
  pass();
  synth->setIntParamById(StandardModule::kBypass, 0);
  hearNote(60);
  EXPECT_NEAR(pitchOf(tap->left), 440, 0.02);
}

TEST_F(Players, AVoicesLfoCountsTheBeatsOfNow) {
  auto* synth = insert<AudioPlayer>();
  give(synth, 0, level(0.1f));
  synth->setIntParamById(Id::kModSource, Id::kFromLfo);
  synth->setIntParamById(Id::kModDestination, Id::kToCutoff);
  synth->setFloatParamById(Id::kModAmount, 1);
  synth->setFloatParamById(Id::kCutoff, 60);
  synth->setIntParamById(Id::kLfoWaveform, music::LfoOscillator::kSine);
  synth->setIntParamById(Id::kLfoUnit, music::kSixteenths);
  synth->setFloatParamById(Id::kLfoFrequency, 1);
  const auto cyclesInASecond = [&] {  // above note 69 the filter lifts the level
    keys->note(60, 1);
    // The first call passes over the onset, and the second records a little over one second, so
    // the cycles found are cycles per second.
    listen(2000), listen(44100);
    keys->note(60, 0);
    // The sound is a constant level that swings only with the filter. Taking 0.11 away puts the
    // swing around zero, so that it can be measured like a pitch.
    for (float& sample : tap->left) sample -= 0.11f;
    const double cycles = pitchOf(tap->left);
    EXPECT_TRUE(isSilent());
    return cycles;
  };
  // One cycle per sixteenth at 60 beats a minute is 4 cycles a second; the 8 found first belong to
  // twice that tempo.
  EXPECT_NEAR(cyclesInASecond(), 8, 0.1);
  clock->setFloatParamById(GrooveClock::kTempo, 60);
  pass();
  EXPECT_NEAR(cyclesInASecond(), 4, 0.1);
}

TEST_F(Players, AModulatedVoiceIsTheSameInAHostsOddBlocks) {
  auto* synth = insert<AudioPlayer>();
  give(synth, 0, tone());
  synth->setIntParamById(Id::kModSource, Id::kFromVelocity);
  synth->setIntParamById(Id::kModDestination, Id::kToTuning);
  synth->setFloatParamById(Id::kModAmount, 0.5f);
  synth->setFloatParamById(Id::kCutoff, 40);
  synth->setFloatParamById(Id::kCutoffAdjust, 30);
  keys->note(60, 1);
  hearSettled();
  const double level = levelAt(tap->left, 880);
  // The reference level came from even blocks of 512. One turn of the inner loop adds 472 frames
  // in seven uneven blocks, so 17 turns are needed to pass 8000.
  for (tap->clear(); tap->left.size() < 8000;)
    for (unsigned frames : {1, 2, 3, 441, 5, 7, 13}) pass(frames);
  EXPECT_NEAR(pitchOf(tap->left), 880, 0.05);
  EXPECT_NEAR(levelAt(tap->left, 880), level, level / 500);
}

TEST_F(Players, BoundsStayInOrderAndReachTheVoices) {
  using music::ClipBounds;
  auto* synth = insert<AudioPlayer>();
  auto* kit = insert<DrumKit>();
  // In the first case the links carry both loop points along: the start moves by 20, so 20 and 80
  // become 40 and 100. Unlinked, the synth moves a neighbour just as far as order requires. The
  // kit keeps the loop's length: a loop start raised from 20 to 30 takes the end from 80 to 90,
  // and one set to 50 would take it to 110, which is held at 100.
  const struct {
    StandardModule* module;
    bool linked;
    ClipBounds before;
    unsigned id;
    float value;
    ClipBounds after;
  } cases[] = {{synth, true, {10, 20, 80}, Id::kSampleStart, 30, {30, 40, 100}},
               {synth, false, {0, 20, 80}, Id::kSampleStart, 30, {30, 30, 80}},
               {synth, false, {30, 30, 80}, Id::kLoopEnd, 25, {25, 25, 25}},
               {kit, false, {0, 20, 80}, Id::kSampleStart, 30, {30, 30, 90}},
               {kit, false, {0, 20, 80}, Id::kLoopStart, 50, {0, 50, 100}},
               {synth, false, {10, 20, 80}, Id::kLoopStart, 5, {5, 5, 80}}};
  for (const auto& c : cases) {
    const unsigned part = c.module == kit ? 3 : 0;
    for (unsigned link : {AudioPlayer::kLinkLoopStart, AudioPlayer::kLinkLoopEnd})
      synth->setIntParamById(link, c.linked);
    // Setting one bound may move the others, so they are written from first to last and the value
    // under test comes after all three.
    c.module->setFloatParamById(Id::kSampleStart, part, c.before.sampleStart);
    c.module->setFloatParamById(Id::kLoopStart, part, c.before.loopStart);
    c.module->setFloatParamById(Id::kLoopEnd, part, c.before.loopEnd);
    c.module->setFloatParamById(c.id, part, c.value);
    const auto value = [&](unsigned id) { return c.module->getFloatParamById(id, part); };
    // The failure message gives the index of the case, which works because c is a reference into
    // the array and not a copy.
    EXPECT_EQ((ClipBounds{value(Id::kSampleStart), value(Id::kLoopStart), value(Id::kLoopEnd)}), c.after) << &c - cases;
  }
  remove(kit);
  // The last case left the synth's start at 5, that is 5% of the sample. The ramp of 10000 frames
  // then starts at frame 500, and 1000 frames later it reads 1500 / 10000 = 0.15.
  give(synth, 0, sample(10000, 44100, [](long i) { return float(i) / 10000; }));
  synth->setIntParamById(Id::kFilterMode, 0);
  listen(1);
  synth->setIntParamById(Id::kRunState, 1);
  listen(1024);
  EXPECT_NEAR(tap->left[1000], 0.15, 1e-4);
}

TEST_F(Players, ThePlainSamplerSounds) {
  auto* sampler = insert<AudioSampler>();
  give(sampler, 0, tone());
  // Key 60 is twelve semitones above this base note, hence 880 from a tone of 440.
  sampler->setFloatParamById(AudioSampler::kFullBaseNote, 48);
  hearNote(60);
  EXPECT_NEAR(pitchOf(tap->right), 880, 0.05);
  EXPECT_NEAR(peakOf(tap->right), 0.1, 0.001);

  // Ends on preset 0, with auto start set in both presets.
  for (unsigned preset : {1, 0}) {
    sampler->setCurrPreset(preset);
    sampler->setIntParamById(Id::kAutoStart, 1);
  }
  run(true);
  EXPECT_FALSE(isSilent());
  // The voice was started under preset 0, and the stop must reach it although the current preset
  // says that nothing runs.
  sampler->setCurrPreset(1);  // which shows "Stop"
  run(false);
  EXPECT_TRUE(isSilent());
}

// The first number is the block size in frames, the second the splitNext value for the block with
// the hit.
class DrumHit : public Players, public testing::WithParamInterface<std::pair<unsigned, unsigned>> {
 protected:
  DrumHit() : Players(GetParam().first) {}
};

TEST_P(DrumHit, IsTheFile) {
  WholeSample kick;
  // The expected frames come from another program's reading of the file, not from the reader under
  // test.
  const std::vector<float> reference = samplesBySox<float>(kKickFile);
  if (reference.empty()) GTEST_SKIP() << "no drum samples, or no sox";
  ASSERT_EQ(kick.read(mm(), kKickFile), 0);
  auto* kit = insert<DrumKit>();
  auto* ownOut = add<SoundTap>();
  cable(kit, DrumKit::kFirstPartOut, ownOut, SoundTap::kAudioIn);
  kit->setIntParamById(DrumKit::kMinNote, 0, 36);
  give(kit, 0, kick);
  pass();
  ownOut->clear();
  // A control frame is eight audio frames, so the hit at 3 begins at audio frame 24. The note-off
  // at 9 must not cut it: the whole file is expected.
  keys->note(36, 1, 3);
  keys->note(36, 0, 9);
  splitNext = GetParam().second;
  listen(1);
  EXPECT_EQ(kit->intValue(Id::kRunState, 0), 1);
  while (tap->left.size() < 21000) pass();

  ASSERT_EQ(reference.size(), 19732u);
  const float attack[] = {0.01166f, 0.09328f, 0.31481f, 0.74622f};
  for (size_t i = 0; i < tap->left.size(); ++i) {
    // Before frame 24 the unsigned difference wraps to a huge number, so those frames fall outside
    // the reference and silence is expected, as it is after the end.
    const size_t n = i - 24;
    // The first four frames are scaled by the voice's short attack.
    const float expected = n < reference.size() ? reference[n] * (n < 4 ? attack[n] : 1) : 0;
    // Outside the hit the main output must be exactly zero, while within it small rounding is
    // allowed.
    ASSERT_NEAR(tap->left[i], expected, n < reference.size() ? 1e-4 : 0) << i;
    ASSERT_NEAR(ownOut->right[i], expected, 1e-4) << i;
  }
  for (int notice = 0; notice < 4; ++notice) kit->notifyChangedParams();
  EXPECT_EQ(kit->intValue(Id::kRunState, 0), 0);
}
// With the hit at control frame 3 and its note-off at 9, the value 2 lies ahead of both and 5 lies
// between them.
INSTANTIATE_TEST_SUITE_P(BlocksAndSplits, DrumHit,
                         testing::Values(std::pair(512u, 0u), std::pair(64u, 0u), std::pair(512u, 2u),
                                         std::pair(512u, 5u)));

TEST_F(Players, TheLoudestKickLeavesTheFilterFinite) {
  WholeSample kick;
  if (kick.read(mm(), kKickFile)) GTEST_SKIP() << "no drum samples";
  auto* kit = insert<DrumKit>();
  add<MultiFilter>(3)->setFloatParamById(MultiFilter::kCutoff, 120);
  // The file is made four times as loud before the kit gets it, to drive the filter into its
  // clipper.
  for (float& sample : kick.audio->frames(0)) sample *= 4;
  give(kit, 0, kick);
  listen(8000);
  kit->setIntParamById(Id::kRunState, 0, 1);
  listen(20000);
  EXPECT_NEAR(peakOf(tap->left), 0.9428, 0.001) << "the top of its clipper";
}

TEST_F(Players, APadsShortHitSoundsThoughEveryVoiceStillRings) {
  auto* kit = insert<DrumKit>();
  give(kit, 0, level(0.01f));
  // Each ringing voice adds 0.01, so the level counts the voices. The last hit is one more than
  // there are voices: it must take one over, and the sum stays where it was.
  for (unsigned hit = 1; hit <= SampleInstrument::kVoices + 1; ++hit) {
    keys->note(0, 1, 3);
    keys->note(0, 0, 9);
    listen(1500);
    EXPECT_NEAR(tap->left.back(), 0.01 * std::min(hit, SampleInstrument::kVoices), 1e-4) << hit;
  }
  // In a loop, a voice that missed its note-off would hold on, so silence shows that the note-off
  // at frame 9 also reached the voice that was taken over.
  kit->setIntParamById(Id::kLoopMode, 0, 1);
  kit->setFloatParamById(Id::kRelease, 0, -30);
  EXPECT_TRUE(isSilent()) << "it was released like the others";
}

TEST_F(Players, LitLampsInStoredSettingsPlayNothing) {
  auto* kit = insert<DrumKit>();
  give(kit, 0, level(0.1f));
  keys->note(0, 1);
  pass();
  const Ref<DrumKit> stored = fromFile(kit);
  ASSERT_EQ(stored->intValue(Id::kRunState, 0), 1);
  // The notes are silenced after the copy with the lit run state was stored, so any sound after
  // loading must have been started by the stored values.
  command(kit, kMidiPanic);
  kit->loadParamValuesFromModule(stored);
  stored->removeFromDomain();
  EXPECT_TRUE(isSilent());
}

TEST_F(Players, EachHeldNoteOfAChordSounds) {
  constexpr float kFirst[] = {40, 44, 47, 52, 56}, kSecond[] = {41, 45, 48, 53, 57};
  auto* synth = insert<AudioPlayer>();
  give(synth, 0, level(0.01f));
  // The sample lasts one second and the test listens for longer, so it has to loop.
  synth->setIntParamById(Id::kLoopMode, 1);
  synth->setFloatParamById(Id::kSustain, 1);
  synth->setFloatParamById(Id::kRelease, 0);  // a second
  for (float note : kFirst) keys->note(note, 1);
  hearSettled();
  const float five = tap->left.back();
  // Between control frames 3 and 5 all ten keys are down. After 50000 frames the one-second
  // releases are over, and the level must again be that of five notes; one lost voice would take
  // away 0.01.
  for (float note : kSecond) keys->note(note, 1, 3);
  for (float note : kFirst) keys->note(note, 0, 5);  // legato
  listen(50000);
  EXPECT_NEAR(tap->left.back(), five, 1e-5);
}

// A cymbal rings for longer than eight hits, and a closed hi-hat ends an open one just where it begins.
TEST_F(Players, AHitAndItsChokeComeInTimeThoughEveryVoiceRings) {
  auto* kit = insert<DrumKit>();
  // 1395 control frames are 21 blocks of 64 and 51 more. As 51 and 64 share no factor, the 24 hits
  // fall at 24 different places in a block.
  constexpr long kEighth = 1378 + 17;  // control frames: each hit elsewhere in its block
  // Eight loud frames mark the onset, and the faint tail of 150000 frames outlasts 13 further
  // hits.
  give(kit, 0, sample(150000, 44100, [](long i) { return i < 8 ? 0.1f : 0.001f; }));
  for (int hit = 1; hit <= 24; ++hit) {
    keys->note(0, 1, hit * kEighth);
    keys->note(0, 0, hit * kEighth + 9);
  }
  listen(25 * kEighth * 8);
  for (int hit = 1; hit <= 24; ++hit) {
    const auto around = std::span(tap->left).subspan(size_t(hit * kEighth * 8 - 600), 1200);
    const auto onset = std::ranges::find_if(around, [](float value) { return value > 0.05f; });
    // The window opens 600 frames before the hit. The attack scales the loud 0.1 to about 0.031 in
    // its third frame and 0.075 in its fourth, so 0.05 is first passed at 603, even with the faint
    // tails of earlier hits added.
    EXPECT_EQ(onset - around.begin(), 603) << hit;
  }
}

TEST_F(Players, PartsHaveRangesOutputsAndChokes) {
  auto* kit = insert<DrumKit>();
  auto* third = add<SoundTap>();
  cable(kit, DrumKit::kFirstPartOut + 2, third, SoundTap::kAudioIn);
  // Each part gets one key and a level of its own, so a sum tells which parts sound: keys 42 and
  // 43 give 0.03 + 0.04 = 0.07.
  for (unsigned part = 0; part < DrumKit::kParts; ++part) {
    kit->setIntParamById(DrumKit::kMinNote, part, int(40 + part));
    kit->setIntParamById(DrumKit::kMaxNote, part, int(40 + part));
    give(kit, int(part), level(0.01f * float(part + 1)));
  }
  const auto expectLevels = [&](double main, double own) {
    listen(2000);
    EXPECT_NEAR(tap->right.back(), main, 1e-4);
    EXPECT_NEAR(third->left.back(), own, 1e-4);
  };
  keys->note(42, 1), keys->note(43, 1);
  expectLevels(0.07, 0.03);
  // Mute and main volume act on the main output alone. What is left there is 0.04 at -20 dB, or
  // 0.004, while the part's own output keeps its 0.03.
  kit->setIntParamById(DrumKit::kPartMute, 2, 1);
  kit->setFloatParamById(DrumKit::kMainVolume, music::dBToFaderMM(-20));
  expectLevels(0.004, 0.03);
  kit->setIntParamById(DrumKit::kChoke, 3, 1);
  keys->note(43, 1);
  // Key 43 now rings twice, 2 * 0.004, and has choked the third part.
  expectLevels(0.008, 0);
  third->clear();
  // In audio frames the hit falls at 64 and the choking hit at 320. 110 frames after the last full
  // one, the third part must be at zero.
  keys->note(42, 1, 8), keys->note(43, 1, 40);
  listen(512);
  EXPECT_EQ(third->left[63], 0);
  EXPECT_NEAR(third->left[319], 0.03, 1e-4) << "until the hit that chokes it";
  EXPECT_EQ(third->left[319 + 110], 0);
  keys->note(42, 1);
  // Key 43 has been struck three times by now, hence 3 * 0.004 on the main output.
  expectLevels(0.012, 0.03);
  kit->setIntParamById(StandardModule::kBypass, 1);
  expectLevels(0, 0);
}

// The oscillator ------------------------------------------------------------------------------------------------------

class Oscillator : public Players {
 protected:
  // The member initializer has already inserted the oscillator when this body runs.
  Oscillator() { oscillator->setIntParamById(WaveOscil::kTuningMode, WaveOscil::kFree); }
  void loadCycle(int wave) {
    // 100 frames of 441 Hz at 44100 are exactly one cycle.
    give(oscillator, wave, sample(100, 44100, [](long i) { return sineAt(441, i); }));
  }
  void build() {
    command(oscillator, WaveOscil::kBuildWavetable);
    settle();
  }
  void useFile(unsigned property, const std::string& path) {
    oscillator->setProperty(property, 0, String::newFromCString(mm(), path), nullptr);
    settle();
  }
  double pitchAt(float note) {
    oscillator->setFloatParamById(WaveOscil::kAbsoluteTuning, note);
    // The first 20000 frames after the new tuning are dropped before the pitch is measured.
    listen(20000), listen(8000);
    EXPECT_EQ(tap->left, tap->right);
    return pitchOf(tap->left);
  }
  WaveOscil* oscillator = insert<WaveOscil>();
  ScratchFolder folder;
};

TEST_F(Oscillator, PlaysWhatItBuildsInTuneAcrossTheOctaves) {
  EXPECT_TRUE(isSilent());
  // One wave is enough for a table that plays over the whole range: note 21 is three octaves below
  // note 57, and 440 / 8 = 55.
  loadCycle(3);
  build();
  EXPECT_NEAR(pitchAt(57), 440, 0.1);
  EXPECT_NEAR(levelAt(tap->left, 440), 1, 0.01);
  EXPECT_NEAR(pitchAt(21), 55, 0.1);
  for (int wave = 0; wave < 11; ++wave) loadCycle(wave);
  build();
  EXPECT_NEAR(pitchAt(60) / pitchAt(59), std::exp2(1 / 12.), 0.001);

  oscillator->setIntParamById(WaveOscil::kTuningMode, WaveOscil::kTrack);
  oscillator->setIntParamById(WaveOscil::kOctaveOffset, 5);
  cable(keys, SoundSource::kCvOut, oscillator, WaveOscil::kPitchIn);
  keys->cv = 45;
  // The 0 goes to the absolute tuning, which tracking must ignore: the pitch comes from the
  // cable's 45 and the octave offset.
  EXPECT_NEAR(pitchAt(0), 440, 0.1);
}

TEST_F(Oscillator, CutsATableFromARecordingOfANoteForEachOctave) {
  // Each note is quieter than the one before, and its overtone crosses zero inside its cycle.
  constexpr long kRecordingRate = 8192, kNoteFrames = 2 * kRecordingRate;
  // The sum crosses zero four times a cycle: at 0 and 0.5, and near 0.29 and 0.71 where the
  // overtone outweighs the fundamental. A cut at a wrong crossing would give a shifted waveform.
  const auto noteAt = [](long octave, double cycles) {
    return float((std::sin(2 * M_PI * cycles) / 2 + std::sin(4 * M_PI * cycles)) / double(2 + octave));
  };
  const auto recording = [&](long i) {
    // Each note sounds for one second and is followed by one of silence. The shift doubles the
    // pitch from note to note: 8, 16 and 32 Hz.
    const long octave = i / kNoteFrames, frame = i % kNoteFrames;
    return frame < kRecordingRate ? noteAt(octave, double(frame << octave) * 8 / kRecordingRate) : 0;
  };
  loadCycle(5);
  build();
  const WaveTable* built = oscillator->getWaveTable();
  oscillator->parseAudio();
  settle();
  EXPECT_EQ(oscillator->getWaveTable(), built) << "there are no such notes";

  give(oscillator, 0, sample(3 * kNoteFrames, kRecordingRate, recording));
  oscillator->setProperty(WaveOscil::kAudioWaveNumber, 0, quarlo_base::Integer::newInteger(mm(), 0), nullptr);
  oscillator->parseAudio();
  settle();
  const WaveSeries& series = *oscillator->getWaveTable()->getWaveSeries(0);
  ASSERT_EQ(series.numWaveforms(), 3u);
  for (unsigned octave = 0; octave < 3; ++octave) {
    const std::span<const float> cycle = series.getWaveform(octave)->samples();
    ASSERT_EQ(cycle.size(), 2048u);
    for (size_t i = 0; i < cycle.size(); i += 64)  // the fifth crossing is one of the overtone
      ASSERT_NEAR(cycle[i], noteAt(octave, 0.5 + double(i) / 2048), 0.01) << octave << " " << i;
    EXPECT_EQ(oscillator->sampleAt(octave).frames(), 2048u);
  }
  // Wave 5 was loaded at the start; the waves cut from the recording replace the old set and have
  // no path.
  EXPECT_FALSE(oscillator->sampleAt(5).audio);
  EXPECT_FALSE(oscillator->pathOf(0));
  pitchAt(57);
  // The fundamental has amplitude 1/2 and the third note is divided by 2 + 2, so 0.125 shows that
  // note 57 plays the third waveform.
  EXPECT_NEAR(levelAt(tap->left, 440), 0.5 / 4, 0.01);
}

TEST_F(Oscillator, ItsTableGoesThroughFilesAndABadOneChangesNothing) {
  loadCycle(0);
  build();
  useFile(WaveOscil::kPropExportWavetable, folder / "Sine.kwt");
  const Ref<WaveOscil> stored = fromFile(oscillator);
  EXPECT_EQ(stored->getWaveTable()->waveformFor(0, 0)->samples().size(), 4096u);
  EXPECT_EQ(stored->pathOf(0)->view(), "/sounds/a.wav");
  stored->removeFromDomain();

  // A fresh oscillator has no table of its own, so what it plays must come from the file. It needs
  // its tuning mode set again.
  remove(oscillator);
  oscillator = insert<WaveOscil>();
  oscillator->setIntParamById(WaveOscil::kTuningMode, WaveOscil::kFree);
  useFile(WaveOscil::kPropImportWavetable, folder / "Sine.kwt");
  EXPECT_NEAR(pitchAt(57), 440, 0.1);

  const std::string good = platform::readFile(folder / "Sine.kwt", 1 << 20).value();
  std::string boastful = good;
  boastful.replace(boastful.find("4096,"), 4, "4294967295");
  const WaveTable* table = oscillator->getWaveTable();
  // Half a file, a length far beyond the data, a different opening tag of the same six characters,
  // and nothing at all. The table must remain the same object each time.
  for (const std::string& bad :
       {good.substr(0, good.size() / 2), boastful, "\"kpt1\"" + good.substr(6), std::string()}) {
    std::ofstream(folder / "Bad.kwt") << bad;
    useFile(WaveOscil::kPropImportWavetable, folder / "Bad.kwt");
    EXPECT_EQ(oscillator->getWaveTable(), table);
  }
}

// Whatever comes ------------------------------------------------------------------------------------------------------

TEST_F(Players, EverySoundModuleStaysFiniteWhateverItsValuesSlow) {
  // The seed is fixed, so a failure can be repeated.
  std::mt19937 chance(19);
  const float odd[] = {NAN, INFINITY, -INFINITY, 1e30f, -1e30f, -1,   0,    1,   0.01f,
                       50,  100,      1001,      1003,  1004,   5001, 5007, 5020};
  keys->play([](unsigned side, long frame) { return 4 * sineAt(300 + side, frame); });
  keys->cv = 0.7f;
  for (const LibraryCategory& category : libraryCategories()) {
    for (const LibraryEntry& entry : category.entries) {
      if (entry.flags & kOnlyPlugin) continue;  // their descriptions would replace the program's
      StandardModule* module = entry.kind->make(mm(), entry.kind->describe());
      const bool isPlayer = dynamic_cast<SamplePlayer*>(module);
      if (!dynamic_cast<NodeModule*>(module) && !dynamic_cast<SwitchModule*>(module) &&
          !dynamic_cast<CvToAudio*>(module) && !dynamic_cast<AudioFeedback*>(module) &&
          !dynamic_cast<AudioRecorder*>(module)) {
        // This module was made but never put into the patch, so it is taken out of the domain
        // directly.
        module->removeFromDomain();
        continue;
      }
      SCOPED_TRACE(entry.refString);
      put(module, 2, isPlayer);
      for (const Ref<Object>& item : *module->getModuleMeta()->getPortMetaList()) {
        const auto* port = as<const PortMeta>(item.get());
        // Audio and control outputs both lead to the tap, so a bad value from either one shows.
        if (port->portMode == kOutputPort && port->portType == kAudioPort)
          cable(module, port->paramId, tap, SoundTap::kAudioIn);
        if (port->portMode == kOutputPort && port->portType == kCvPort)
          cable(module, port->paramId, tap, SoundTap::kCvIn);
        if (port->portMode != kInputPort || (port->portType != kAudioPort && port->portType != kCvPort)) continue;
        cable(keys, port->portType == kCvPort ? SoundSource::kCvOut : SoundSource::kAudioOut, module, port->paramId);
      }
      const ArrayList& params = *module->getModuleMeta()->getParamMetaList();
      for (int round = 0; round < 60; ++round) {
        if (round % 10 == 0) {
          // Places run from -1 to 11, so one lies below the first. The next sample goes to place
          // 0, so that one is filled for certain.
          give(module, int(chance() % 13) - 1,
               sample(1 + chance() % 3000, 8000, [](long i) { return sineAt(999, i); }));
          give(module, 0, sample(1 + chance() % 300, 96000, [](long i) { return sineAt(999, i); }));
          command(module, WaveOscil::kBuildWavetable);
          settle();
          module->setCurrPreset(chance() % 2);
        }
        for (int edit = 0; edit < 12; ++edit) {
          // Parameter 0 is left out, and the list must hold at least two, or the remainder would
          // divide by zero.
          const auto* param = params.get<ParamMeta>(1 + chance() % (params.size() - 1));
          if (param->type == kPortRefListParam) continue;
          const ParamValue value = odd[chance() % std::size(odd)];
          module->setParamById(param->paramId, chance() % std::max(param->numIndexedItems, 1u),
                               param->type == kFloatParam ? value : ParamValue(value.asInt()));
        }
        // Eight notes in nine are ordinary keys; the others are one of the first six odd values,
        // all of them infinite, not a number or far out of range. A third of the velocities are 0,
        // which are note-offs.
        keys->note(chance() % 9 ? float(chance() % 128) : odd[chance() % 6], float(chance() % 3) / 2, chance() % 64);
        splitNext = chance() % 2 * (chance() % 64);
        listen(1);
        // One value that is infinite or not a number spoils the whole sum, so a single test covers
        // all three.
        ASSERT_TRUE(std::isfinite(peakOf(tap->left) + peakOf(tap->right) + tap->cv)) << round;
      }
      command(module, kMidiPanic);
      // The second block is the one judged, which leaves the first for the sound to end. Modules
      // that aren't players may still pass on the source's sound.
      listen(1), listen(1);
      EXPECT_TRUE(!isPlayer || peakOf(tap->left) == 0);
      remove(module);
    }
  }
}

TEST_F(Players, SamplesArriveAndNotesAreStolenWithoutAskingTheSystem) {
  // The tap stores what it hears, and growing storage may allocate, so it is taken out before
  // faults are counted.
  remove(tap);
  auto* kit = insert<DrumKit>();
  RealtimeFaults counted;
  for (int round = 0; round < 12; ++round) {
    for (int note = 0; note < 12; ++note) keys->note(float(40 + note), 1, note);
    // The sample is made outside the realtime scope, because only its arrival is under test.
    const WholeSample next = level(0.1f);
    {
      std::optional<RealtimeScope> realtime;
      if (faults) realtime.emplace(counted);
      give(kit, round % 8, next);
    }
    pass();
    // The first four rounds go uncounted. Rounds 4 to 11 are counted and cover each of the eight
    // places once.
    if (round == 3) faults = &counted;
  }
  // The counter is a local, so the pointer to it is cleared before it goes away.
  faults = nullptr;
  EXPECT_EQ(counted.total(), 0);
}

}  // namespace
}  // namespace quarlo_module
