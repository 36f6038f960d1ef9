// The live sampler as a sampler and a slicer, and the kit.
#include <gmock/gmock.h>

#include <fstream>

#include "model/runtime/events/midi_event.h"
#include "support/other_programs.h"
#include "support/sampler_fixture.h"
#include "support/test_data.h"

namespace quarlo_module {
namespace {

using namespace quarlo_event;
using testing::ElementsAre;

class LiveSampler : public SamplerFixture {
 protected:
  // Two seconds of 440 Hz at amplitude 0.5. Its 44100 frames a second differ from kRate, so tests
  // that measure its pitch also test the conversion of rates.
  std::string sine() {
    return soundFile(
        "sine.aiff", 88200, [](long i) { return 0.5f * sineAt(440, i); }, 44100);
  }
  // The name comes from the value alone, so two lengths of one level within a test would ask for
  // the same file name.
  std::string level(float value, unsigned frames = kRate) {
    return soundFile(std::to_string(value) + ".aiff", frames, [=](long) { return value; });
  }
  // A sample's value is its position in the file, from 0 to just under 1, so what is heard tells
  // where the head is: 0.76 is frame 36480 of 48000.
  std::string ramp() {
    return soundFile("ramp.aiff", kRate, [](long i) { return float(i) / kRate; });
  }
  // Returns the last of 2048 frames, which is why tests with the ramp add 2047 / kRate to the
  // start they expect. Velocity 0 lets the note go, and the result is then what is left after the
  // release.
  float soundOfNote(float note, float velocity = 1) {  // once its attack is over
    source()->note(note, velocity);
    return listen(2048).back();
  }
  // Searches from the end for the last sample above 0.01, so a gap inside the sound counts and the
  // silence after it does not. Pure silence gives 0.
  static size_t lengthOf(const std::vector<float>& sound) {
    return size_t(sound.rend() -
                  std::find_if(sound.rbegin(), sound.rend(), [](float x) { return std::abs(x) > 0.01f; }));
  }
};

// Note 72 is an octave above 60, so 440 becomes 880. Dividing the peak by 0.5, the amplitude in
// the file, leaves the gain of the velocity. The zone's level is in decibels: 0.5 * 0.27665 is
// about -17.2.
TEST_F(LiveSampler, NotesHaveTheirPitchAndLevel) {
  begin();
  listenTo(kPropSliceTempo);
  load(0, {sine()});
  // The file's two seconds are four beats at 120 beats a minute.
  EXPECT_FLOAT_EQ(as<Float>(lastNotice(kPropSliceTempo))->getFloatValue(), 120);
  set(kTrackPitch, 0, 1);
  guarded = true;
  soundOfNote(72, 64.f / 127);
  const std::vector<float> sound = listen(kRate / 2);
  EXPECT_NEAR(pitchOf(sound, kRate), 880, 0.01);
  EXPECT_NEAR(peakOf(sound) / 0.5f, 0.27665, 1e-4);
  EXPECT_EQ(tap()->right.back(), tap()->left.back());
  EXPECT_NEAR(get(kZoneLevels, 1), 20 * std::log10(0.5 * 0.27665), 2);
  EXPECT_EQ(faults.total(), 0);
}

// A cross-fade of 0.5 shortens a lap to 0.75 of the loop, so the loop has to run at 0.75 of its
// speed to last as long as before: 440 becomes 330. The loop starts one second in, at frame 48000.
// The first measurement ends at frame 26048, still ahead of it, and the next begins at 50048,
// inside it.
TEST_F(LiveSampler, OnlyTheLoopIsSlowedToKeepItsLap) {
  begin();
  load(0, {sine()});
  const std::pair<unsigned, ParamValue> settings[] = {
      {kBoundsMode, kFreeBounds}, {kLoopStart, 50.f}, {kLoopMode, 1}, {kCrossFade, 0.5f}, {kConstLoopPitch, 1}};
  for (const auto& [id, value] : settings) set(id, 0, value);
  soundOfNote(60);
  EXPECT_NEAR(pitchOf(listen(kRate / 2), kRate), 440, 0.01);
  play(kRate / 2);
  EXPECT_NEAR(pitchOf(listen(kRate / 4), kRate), 330, 0.01);
}

// With a cross-fade of 1 a lap would take half the loop, 50 frames; at half speed it takes 100
// again. The saw rises through zero once in 100 frames, so the distance between rises shows the
// period.
TEST_F(LiveSampler, AShortLoopHasItsPitchFromTheFirstLapOn) {
  constexpr int kLap = 100, kLoopFrame = 4800;
  begin();
  load(0, {soundFile("saw.aiff", kRate, [](long i) { return float(i % kLap) / kLap - 0.5f; })});
  // Bounds are set in percent of the buffer: frame 4800 of 48000 is 10.
  const auto percent = [](int frame) { return 100.f * float(frame) / kRate; };
  const std::pair<unsigned, ParamValue> settings[] = {{kBoundsMode, kFreeBounds},
                                                      {kLoopStart, percent(kLoopFrame)},
                                                      {kLoopEnd, percent(kLoopFrame + kLap)},
                                                      {kLoopMode, 1},
                                                      {kCrossFade, 1.f},
                                                      {kConstLoopPitch, 1}};
  for (const auto& [id, value] : settings) set(id, 0, value);
  source()->note(60, 1);
  const std::vector<float> sound = listen(kLoopFrame + 12 * kLap);
  std::vector<size_t> rises;
  // The search starts at the loop's first frame, so that a wrong pitch in the first lap is not
  // missed.
  for (size_t i = kLoopFrame; i + 1 < sound.size(); ++i)
    if (sound[i] < 0 && sound[i + 1] >= 0) rises.push_back(i);
  ASSERT_GE(rises.size(), 10u);
  for (size_t i = 1; i < rises.size(); ++i) EXPECT_NEAR(double(rises[i] - rises[i - 1]), kLap, 2) << i;
}

TEST_F(LiveSampler, PlaysAnM4aFile) {
  begin();
  load(0, {testData("aac.m4a")});
  set(kPlay, 0, 1);
  play(2048);
  const std::vector<float> sound = listen(kRate / 4);
  // AAC is lossy, so pitch and peak get wider margins here than those of the AIFF files.
  EXPECT_NEAR(pitchOf(sound, kRate), 440, 1);
  EXPECT_NEAR(peakOf(sound), 0.5, 0.1);
}

// The sine is made at kRate, recorded into buffer 0, and a stretch of it is cut into buffer 1 with
// a zone of its own. If either buffer were given a wrong rate, its zone would miss 440.
TEST_F(LiveSampler, ARecordingAndACutOfItKeepTheirPitch) {
  begin();
  command(kMakeBlankBuffer, real(1), whole(0));
  settle();
  source()->play([](unsigned, long i) { return sineAt(440, i, kRate); });
  hold(kRecOn, kRate / 2);
  command(kAddZoneAndBuffer, stretch(10, 40, kFreeZone), whole(0));
  settle();
  for (unsigned zone : {0, 1}) {
    set(kPlay, zone, 1);
    EXPECT_NEAR(pitchOf(listen(kRate / 4), kRate), 440, 0.01) << zone;
    set(kPlay, zone, 0);
    // Time for the stopped zone to fade out; its remainder would otherwise mix into the next
    // measurement.
    play(1024);
  }
  EXPECT_EQ(get(kZoneBuffer, 1), 1);
}

TEST_F(LiveSampler, ALoopsPeriodIsItsLengthLessTheCrossFadeAtAnyBlockSize) {
  begin();
  load(0, {ramp()});
  // The period is length * (1 - crossFade / 2). 100 percent is 48000 frames, which a cross-fade of
  // 0.5 makes 36000 and one of 1 makes 24000; 0.25 percent is 120 frames, and 90 with a cross-fade
  // of 0.5. Direction and block size must not matter.
  const struct {
    unsigned block;
    float length, crossFade;
    int backwards;
    unsigned period;
  } cases[] = {{512, 100, 0, 0, 48000},  {64, 100, 0.5f, 0, 36000}, {480, 100, 0.5f, 1, 36000},
               {1024, 100, 1, 0, 24000}, {512, 0.25f, 0.5f, 0, 90}, {512, 0.25f, 0, 1, 120}};
  for (const auto& [size, length, crossFade, backwards, period] : cases) {
    // This is the fixture's block size; the field is bound as size so as not to hide it.
    block = size;
    set(kLoopLength, 0, length);
    set(kCrossFade, 0, crossFade);
    set(kDirection, 0, backwards);
    set(kPlay, 0, 1);
    play(24000);
    const std::vector<float> sound = listen(2 * std::max(period, 1200u));
    float difference = 0;
    // Compares each sample with the one a period earlier, so a lap that is one frame too long or
    // too short adds up to a visible difference on the ramp.
    for (size_t i = period; i < sound.size(); ++i)
      difference = std::max(difference, std::abs(sound[i] - sound[i - period]));
    EXPECT_LT(difference, 1e-6) << period;
    // Silence would repeat perfectly as well, so there has to be a sound. The limit follows the
    // length, since a short loop at the start of the ramp stays quiet: 120 frames reach about
    // 0.0025, and 0.001 is asked for.
    EXPECT_GT(peakOf(sound), length / 250) << period;
    // Without a cross-fade the ramp drops from its end to its start at once, so the step is
    // checked just where a fade should hide it.
    if (crossFade > 0) {
      EXPECT_LT(largestStep(sound), 1e-3) << period;
    }
    set(kPlay, 0, 0);
    play(1024);
  }
}

// The zone is started by kPlay, then by the transport, then by a controller. Two copies at once
// would give 0.5; the limit of 0.26 leaves a little room for the fade of a restart.
TEST_F(LiveSampler, AZoneIsHeardOnceHoweverOftenItIsStarted) {
  begin();
  load(0, {level(0.25f, 4 * kRate)});
  set(kLinkToTransport, 0, 1);
  set(kPlay, 0, 1);
  play(4800);
  inEngine([&] { session()->getMasterClock()->setParamById(GrooveClock::kRunState, 0, 1); });
  EXPECT_LE(peakOf(listen(9600)), 0.26f);
  EXPECT_EQ(tap()->left.back(), 0.25f);
  inEngine([&] {
    const auto turned = [&](float value) { return MidiEvent::newCcEvent(sampler()->mm(), 0, 20, value); };
    sampler()->learnMidiAssignForParam(turned(0), kPlay, 0);
    // Three values of one turn of the knob, all above the middle, reach the sampler with no audio
    // between them. The level must not move at all, so the peak is compared exactly.
    for (const float value : {0.6f, 0.7f, 0.8f}) sampler()->handleEvent(turned(value));
  });
  EXPECT_EQ(peakOf(listen(9600)), 0.25f);
}

TEST_F(LiveSampler, JumpsAreFadedAndAOneShotEndsByItself) {
  begin();
  load(0, {ramp()});
  set(kPlay, 0, 1);
  play(9600);
  set(kScrub, 0, 75.f);
  // Frame 36000 is 0.75, and 480 frames later the ramp is at 0.76.
  EXPECT_NEAR(listen(480).back(), 0.76f, 1e-3);
  set(kLoopLength, 0, 50.f);  // behind the head
  // The loop now ends at 0.5, so the head at 0.76 goes back to the start and is at 0.01 after 480
  // frames.
  EXPECT_NEAR(listen(480).back(), 0.01f, 1e-3);
  set(kLoopMode, 0, 0);
  // 480 of the loop's 24000 frames have been played, and the rest sounds once. The zone then
  // switches its own kPlay off.
  EXPECT_NEAR(double(lengthOf(listen(kRate))), 24000 - 480, 3);
  EXPECT_EQ(get(kPlay), 0);
  // Ending at about 0.5 without a fade would be a step of that size.
  EXPECT_LE(largestStep(tap()->left), 0.01f);
}

// At half speed the two seconds take four, while the pitch stays at 440. The extra quarter of a
// second lets the end be seen.
TEST_F(LiveSampler, SpeedAndPitchCanBeSetApart) {
  begin();
  load(0, {sine()});
  guarded = true;
  set(kLoopMode, 0, 0);
  set(kSpeedPitchMode, 0, 1);
  set(kSpeed, 0, 0.5f);
  settle();
  set(kPlay, 0, 1);
  const std::vector<float> sound = listen(4 * kRate + kRate / 4);
  EXPECT_NEAR(pitchOf(std::span(sound).first(3 * kRate), kRate), 440, 1);
  EXPECT_NEAR(double(lengthOf(sound)), 4 * kRate, kRate / 20);
  // Stretching must not delay the start: 600 frames are enough to come near the peak of 0.5.
  EXPECT_GT(peakOf(std::span(sound).first(600)), 0.4f) << "it is late";
  set(kSpeedPitchMode, 0, 0);
  settle();
  EXPECT_EQ(faults.total(), 0);
}

TEST_F(LiveSampler, TuningAndBoundsFollowEachOther) {
  begin();
  struct Value {
    unsigned id;
    float value;
  };
  // -13.25 semitones are an octave, a semitone and 25 cents down. Speed 2 is 12 semitones up, and
  // -24 semitones are a quarter of the speed. Tuning stops at 24, so 30 does not get through. A
  // start at 80 leaves a length of 20 at most.
  const struct {
    std::vector<Value> sets, results;
  } cases[] = {
      {{{kCoarseTune, -13.25f}}, {{kOctaveOffset, -1}, {kIntervalOffset, -1}, {kDetune, -25}}},
      {{{kCoarseTune, 5}, {kOctaveOffset, -1}}, {{kCoarseTune, -7}, {kIntervalOffset, 5}}},
      {{{kSpeed, 2}}, {{kCoarseTune, 12}}},
      {{{kCurrZoneHalfSpeed, 1}}, {{kCoarseTune, 0}, {kSpeed, 1}}},
      {{{kCurrZoneSpeed, 0}}, {{kCoarseTune, -24}}},
      {{{kSpeedPitchMode, 1}, {kCoarseTune, 30}}, {{kCoarseTune, 24}, {kOctaveOffset, 2}, {kSpeed, 0.25f}}},
      {{{kLoopLength, 40}, {kSampleStart, 80}}, {{kLoopLength, 20}}},
      {{{kBoundsMode, 1}, {kLoopStart, 20}, {kLoopEnd, 10}}, {{kSampleStart, 10}, {kLoopStart, 10}}},
      {{{kCurrBufferInputLevel, 50}}, {{kInputLevel, 50}, {kFeedback, 100}}},
      {{{kCurrBufferMuteAll, 1}}, {{kZoneMute, 1}}},
  };
  // The rows run on one sampler without a reset, so their order matters: half speed gives 1
  // because the row before left 2, and the speed of 0.25 stays from the row that tuned to -24.
  for (const auto& [sets, results] : cases) {
    for (const auto& [id, value] : sets) set(id, 0, value);
    settle();
    for (const auto& [id, value] : results) EXPECT_FLOAT_EQ(get(id), value) << id << " after " << sets.back().id;
  }
}

// The ramp makes the output gain times position: 0.4824 is the gain, 0.75 the start that the
// modulation gives at full velocity. The second round checks that a voice used before starts in
// the same place.
TEST_F(LiveSampler, NewVoicesGetAllOfTheirZone) {
  begin();
  load(0, {ramp()});
  set(kZoneVolume, 0, 80.f);
  set(kModSource1, 0, kFromVelocity);
  set(kModDestination1, 0, kToSampleStart);
  set(kModAmount1, 0, 0.5f);
  set(kZoneNumVoices, 0, 1);
  settle();
  for (int again = 0; again < 2; ++again) {
    EXPECT_NEAR(soundOfNote(60), 0.4824 * (0.75 + 2047. / kRate), 1e-3);
    soundOfNote(60, 0);
  }
  set(kZoneMute, 0, 1);
  set(kZoneNumVoices, 0, 4);
  settle();
  // The zone was muted before its number of voices grew, so the new voices have to take over the
  // mute as well.
  EXPECT_NEAR(soundOfNote(60), 0, 1e-6);
}

// Note 60 must move the start just as its neighbours do. Pitch tracking is off because a semitone
// would change the distance covered in 2047 frames by about 0.0025, more than the tolerance.
TEST_F(LiveSampler, EveryNoteNumberMovesTheStart) {
  begin();
  load(0, {ramp()});
  set(kTrackPitch, 0, 0);
  set(kModSource1, 0, kFromNoteNumber);
  set(kModDestination1, 0, kToSampleStart);
  for (const float amount : {0.f, 0.01f}) {
    set(kModAmount1, 0, amount);
    for (const float note : {59, 60, 61}) {
      EXPECT_NEAR(soundOfNote(note), (amount > 0 ? 0.5 : 0) + 2047. / kRate, 1e-3) << note;
      soundOfNote(note, 0);
    }
  }
}

TEST_F(LiveSampler, NoChangeUnderAHeldNoteLeavesItHanging) {
  begin();
  load(0, {level(0.25f)});
  const std::function<void()> changes[] = {
      [&] { command(kMoveZone, whole(1), whole(0)); },
      [&] { command(kDeleteZone, whole(0)); },
      [&] { set(kMaxNote, 1, 10); },
      [&] { set(kMidiChannel, 1, 5); },
      [&] { set(kMidiInputMode, 1, kMidiTransposes); },
      [&] { set(MultiSampler::kBypass, 0, 1); },
  };
  // Both new zones play the buffer of 0.25, hence 0.5 for one note. Deleting needs settle() inside
  // the loop, since its condition waits for the number of zones to fall.
  for (const auto& change : changes) {
    while (sampler()->numZones()) command(kDeleteZone, whole(0)), settle();
    for (int i = 0; i < 2; ++i) command(kAddZone);
    settle();
    EXPECT_EQ(soundOfNote(60), 0.5f);
    change();
    play(512);
    soundOfNote(60, 0);
    set(MultiSampler::kBypass, 0, 0);
    // Bypass has been lifted by now, or its own silence could hide a note that still hangs. The
    // pointer difference prints the index of the change.
    EXPECT_EQ(peakOf(listen(512)), 0) << &change - changes;
  }
  set(kPlay, 0, 1);
  set(kBaseNote, 0, 70);
  set(kPlay, 0, 0);
  // A zone started by kPlay has to stop by it, though its base note changed in between.
  EXPECT_EQ(listen(2048).back(), 0);
}

// 5000 frames and twice 2500 make 10000, so the appended zones start at 50 and 75 percent and are
// 25 long. A file that cannot be read must leave the audio as it is.
TEST_F(LiveSampler, FilesBecomeZonesAndAllComeBackAfterAnAppend) {
  begin();
  load(0, {level(0.25f, 5000)});
  load(0, {level(0.5f, 2500), level(0.75f, 2500)}, kAppendToBufferWithZones);
  const std::vector<float> audio = audioOf(0);
  ASSERT_EQ(sampler()->numZones(), 3u);
  EXPECT_THAT((std::array{get(kSampleStart, 1), get(kLoopLength, 1), get(kSampleStart, 2)}), ElementsAre(50, 25, 75));

  load(0, {folder / "missing.wav"});
  EXPECT_THAT(userError(), testing::HasSubstr("could not read the audio file"));
  EXPECT_TRUE(audioOf(0) == audio);
  save(folder / "Song.kmp");
  close();
  open(folder / "Song.kmp");
  EXPECT_TRUE(audioOf(0) == audio);
}

// Bounds are in percent, so an append that grows the buffer from 5000 to 10000 and then 15000
// frames has to rescale those of the earlier zones.
TEST_F(LiveSampler, AnAppendLeavesTheEarlierZonesTheirSamples) {
  begin();
  set(kMidiInputMode, 0, kMidiOff);
  const auto soundOfZones = [&] {
    std::vector<float> levels;
    for (unsigned zone = 0; zone < sampler()->numZones(); ++zone) {
      set(kPlay, zone, 1);
      const std::vector<float> sound = listen(20000);
      levels.push_back(sound.back());
      // The levels rise from zone to zone, so one that ran on into the next would peak above its
      // last sample. 20000 frames are several laps of each zone.
      EXPECT_LE(peakOf(sound), sound.back()) << zone;
      set(kPlay, zone, 0);
      play(1024);
    }
    return levels;
  };
  load(0, {level(0.125f, 5000)});
  load(0, {level(0.25f, 2500), level(0.5f, 2500)}, kAppendToBufferWithZones);
  EXPECT_THAT(soundOfZones(), ElementsAre(0.125f, 0.25f, 0.5f));
  load(0, {level(0.75f, 5000)}, kAppendToBufferWithZones);
  EXPECT_THAT(soundOfZones(), ElementsAre(0.125f, 0.25f, 0.5f, 0.75f));
}

TEST_F(LiveSampler, AnAppendOfAnotherRateKeepsThePitchAfterReopening) {
  begin();
  load(0, {sine()});
  load(0, {level(0, 4800)}, kAppendToBuffer);
  save(folder / "Song.kmp");
  close();
  open(folder / "Song.kmp");
  soundOfNote(60);
  // The sine came at 44100; played as if it were at 48000 it would sound at about 479.
  EXPECT_NEAR(pitchOf(listen(9600), kRate), 440, 0.01);
}

// The assignment has to move with zone 3, to index 1 and then 0, and go when its zone is deleted.
// The controller's 0 to 1 covers volumes of 0 to 120, so 0.5 gives 60.
TEST_F(LiveSampler, ALearnedControllerFollowsItsZone) {
  begin();
  for (int i = 0; i < 3; ++i) command(kAddZone);
  settle();
  const auto controller = [&](float value) {
    return MidiEvent::newMidiEvent(sampler()->mm(), kControlChange, 0, 7, value);
  };
  const auto volumesAfter = [&](float value) {
    // The move or deletion must be complete before the controller is turned.
    settle();
    inEngine([&] { sampler()->handleEvent(controller(value)); });
    std::vector<float> volumes;
    for (unsigned zone = 0; zone < sampler()->numZones(); ++zone) volumes.push_back(get(kZoneVolume, zone));
    return volumes;
  };
  inEngine([&] { sampler()->learnMidiAssignForParam(controller(0), kZoneVolume, 3); });
  EXPECT_THAT(volumesAfter(0), ElementsAre(100, 100, 100, 0));
  command(kMoveZone, whole(3), whole(1));
  EXPECT_THAT(volumesAfter(1), ElementsAre(100, 120, 100, 100));
  command(kDeleteZone, whole(0));
  EXPECT_THAT(volumesAfter(0.5f), ElementsAre(60, 100, 100));
  command(kDeleteZone, whole(0));
  EXPECT_THAT(volumesAfter(0), ElementsAre(100, 100));
}

TEST_F(LiveSampler, AnAnswerFindsItsBufferAfterAMove) {
  begin();
  load(0, {level(0.25f)});
  command(kAddBuffer);
  settle();
  command(kMakeBlankBuffer, real(1), whole(1));
  // Sent without waiting for the blank buffer, so its answer must find the buffer at index 0,
  // where it has gone. The zone keeps its audio and therefore points to 1.
  command(kMoveBuffer, whole(1), whole(0));
  settle();
  EXPECT_EQ(audioOf(0).size(), 49152u);
  EXPECT_EQ(get(kZoneBuffer, 0), 1);
  EXPECT_EQ(sampler()->currentBuffer(), 1);
  command(kMakeBlankBuffer, real(2), whole(0));
  // Here the buffer is gone before its audio arrives. The one that takes its index must not
  // receive it, so 0.25 is still heard.
  command(kDeleteBuffer, whole(0));
  settle();
  EXPECT_EQ(soundOfNote(60), 0.25f);
  command(kMakeBlankBuffer, real(1e4f), whole(0));
  settle();
  EXPECT_THAT(userError(), testing::HasSubstr("cannot allocate a 10000 second buffer"));
}

TEST_F(LiveSampler, AProjectThatCountsTooManyZonesOpens) {
  begin();
  for (int i = 0; i < 6; ++i) command(kAddZone), command(kAddBuffer);
  save(folder / "Song.kmp");
  close();
  std::string project = contentOf(folder / "Song.kmp");
  // Searching from the sampler's tag on avoids an equal text earlier in the project. Both counts
  // are 7: the one there at first and six added.
  const size_t counts = project.find(",7,7,", project.find("\"lvsp\""));
  ASSERT_NE(counts, project.npos);
  platform::writeFile(folder / "Song.kmp", project.replace(counts, 5, ",0,2147483648,"));
  // 2147483648 is one more than a signed 32-bit number holds. The seven zones must open in spite
  // of the counts, and one buffer must remain.
  open(folder / "Song.kmp");
  ASSERT_TRUE(sampler());
  EXPECT_EQ(sampler()->numZones(), 7u);
  EXPECT_EQ(sampler()->numBuffers(), 1u);
}

TEST_F(LiveSampler, AFreedSliceOutlivesTheNextSlicing) {
  begin();
  listenTo(kPropSlicesChanged);
  load(0, {soundFile("level.aiff", kRate, [](long) { return 0.5f; })});
  command(kApplySliceEdits, whole(0), listOf({real(0), real(50)}));
  settle();
  forget();
  inEngine([&] { sampler()->checkFlipSliceZoneToFree(2); });
  settle();
  EXPECT_TRUE(lastNotice(kPropSlicesChanged)) << "the editor's slices are no longer the zones";
  command(kApplySliceEdits, whole(0), listOf({real(0), real(25)}));
  settle();
  // The zone of the whole sound, the freed slice and two new ones. The freed slice keeps index 2
  // and its start at 50, and the new slice at 25 goes behind it.
  ASSERT_EQ(sampler()->numZones(), 4u);
  EXPECT_EQ(get(kSampleStart, 2), 50);
  EXPECT_EQ(get(kSampleStart, 3), 25);
}

TEST_F(LiveSampler, SlicesGetZonesAndAClipThatPlaysThem) {
  begin();
  listenTo(kPropMidiClipPath);
  // Four steps of 12000 frames at 0.125, 0.25, 0.375 and 0.5, so the level tells which slice is
  // playing. Note 38 is the third from 36: 0.375.
  load(0, {soundFile("steps.aiff", kRate, [](long i) { return float(i / 12000 + 1) / 8; })});
  set(kMidiInputMode, 0, kMidiOff);
  set(kSliceMode, 0, kSliceByGrid);
  set(kNumSlices, 0, 4);
  command(kRunSliceAnalysis, whole(0));
  settle();
  const auto* analysis = find<StandardMessage>(kSliceAnalysis);
  ASSERT_TRUE(analysis);
  guarded = true;
  command(kApplySliceEdits, whole(0), [&](MemoryManager*) { return analysis->getValue()->clone(); });
  settle();
  ASSERT_EQ(sampler()->numZones(), 5u);
  EXPECT_STREQ(sampler()->getZoneInfo(3)->name->getCString(), "S3");
  source()->note(38, 1);
  const std::vector<float> sound = listen(kRate / 2);
  EXPECT_EQ(peakOf(sound), 0.375f);
  EXPECT_NEAR(double(lengthOf(sound)), 12000, 10);
  EXPECT_EQ(faults.total(), 0);

  ASSERT_TRUE(lastNotice(kPropMidiClipPath));
  const std::string clip = as<String>(lastNotice(kPropMidiClipPath))->str();
  const std::string csv = outputOf("midicsv '" + clip + "'");
  // Four slices of equal length lie 960 ticks apart, and the clip ends one slice after the last
  // note, at 3840.
  for (const char* line : {" 0, Note_on_c, 0, 36, 89", " 960, Note_on_c, 0, 37, 89", " 1920, Note_on_c, 0, 38, 89",
                           " 2880, Note_on_c, 0, 39, 89", " 3840, End_track"})
    EXPECT_THAT(csv, testing::HasSubstr(line));

  forget();
  // 17 slices do not fit into 16 zones, so the request is refused as a whole: the five zones stay
  // and no clip is made.
  command(kApplySliceEdits, whole(0), listOf(std::vector(17, real(5))));
  settle();
  EXPECT_EQ(userError(), "Velmora can hold at most 16 zones.");
  EXPECT_EQ(sampler()->numZones(), 5u);
  EXPECT_FALSE(lastNotice(kPropMidiClipPath));
  // Out of order and partly before the beginning: the slices are sorted, so the one at 50 comes
  // last, in zone 2.
  command(kApplySliceEdits, whole(0), listOf({real(50), real(-3)}));
  settle();
  ASSERT_EQ(sampler()->numZones(), 3u);
  EXPECT_EQ(get(kSampleStart, 2), 50);
  close();
  EXPECT_FALSE(platform::factsOf(clip).exists);
}

// A kit starts with one part and gets two more, with levels of 0.125, 0.25 and 0.375 on notes 36
// to 38.
TEST_F(LiveSampler, AKitsPartsKeepToThemselvesUnlessTheyShareAMuteGroup) {
  begin(SampleKit::kClass.refString);
  for (int i = 0; i < 2; ++i) command(kAddBuffer);
  settle();
  for (unsigned part = 0; part < 3; ++part) {
    EXPECT_EQ(sampler()->getZoneInfo(part)->name->str(), "Part " + std::to_string(part + 1));
    load(int(part), {level(float(part + 1) / 8)});
    for (unsigned id : {kMinNote, kMaxNote}) set(id, part, int(36 + part));
  }
  EXPECT_EQ(soundOfNote(38), 0.375f);
  command(kDeleteBuffer, whole(0));
  // Deleting part 0 moves the sounding part to another index; it must go on without a dip, and its
  // note must still be able to end it.
  EXPECT_THAT(listen(2048), testing::Each(0.375f));
  EXPECT_EQ(soundOfNote(38, 0), 0);

  // After the deletion these are the parts on notes 37 and 38. Sharing a group, each cuts the
  // other off; together they would give 0.625.
  for (unsigned part : {0, 1}) set(kZoneMuteGroup, part, 3);
  EXPECT_EQ(soundOfNote(38), 0.375f);
  EXPECT_EQ(soundOfNote(37), 0.25f);
  EXPECT_EQ(soundOfNote(37), 0.25f);
  EXPECT_EQ(soundOfNote(38), 0.375f);

  const ModuleMeta* meta = sampler()->getModuleMeta();
  EXPECT_STREQ(meta->getParamMetaForParamId(kZoneVolume)->displayName->getCString(), "Volume");
  EXPECT_FALSE(meta->getParamMetaForParamId(kCurrBufferRec));
}

}  // namespace
}  // namespace quarlo_module
