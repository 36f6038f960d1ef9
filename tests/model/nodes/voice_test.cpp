/*
 * Plays notes through a pool of two voices, reads samples through a ClipReader and filters sine
 * waves, and compares the frames that come out. In the pool tests note() hands events to the pool
 * and block() renders one block, while the pool calls back into the fixture to start, release and
 * report its voices. The filter tests build a new chain for each measurement and reduce half a
 * second of output to one peak.
 */
#include <gtest/gtest.h>

#include <numeric>

#include "model/nodes/filters/filter_nodes.h"
#include "model/nodes/routing_nodes.h"
#include "model/nodes/voices/audio_clip_node.h"
#include "model/nodes/voices/poly_node.h"
#include "support/node_fixture.h"

namespace quarlo_node {
namespace {

// Two voices that play a steady 1 at once and let it go within 48 frames.
class VoicePool : public NodeFixture, public VoiceOwner {
 protected:
  // Each voice is an envelope over a looped clip of ones, so the output equals the level of the
  // envelope. An attack of 0 gives 1 at once, and a release of 0.001 seconds is 48 frames at 48000
  // Hz. The members below already have their values when this body runs.
  VoicePool() {
    std::fill_n(sample->channel(0), kFrames, 1.f);
    pool->setOwnerModule(this);
    for (int i = 0; i < 2; ++i) {
      SynthNode* voice = SynthNode::newSynthNode(mm(), graph, pool);
      EnvelopeNode* envelope = EnvelopeNode::newEnvelopeNode(mm(), graph, audio(1), kAudioRate);
      envelope->setAttackParam(0);
      envelope->setReleaseParam(0.001f);
      AudioClipNode* clip = AudioClipNode::newAudioClipNode(mm(), graph, nullptr, nullptr);
      clip->setAudioBuffers(sample);
      clip->setLoopMode(true);
      voice->addAmpEnvSubNode(envelope);
      voice->addAmpEnvFanoutSubNode(FanoutNode::newFanoutNode(mm(), graph, kAudioRate, 1, envelope));
      voice->addSynthTailSubNode(clip);
    }
    graph->offlineSetup(context);
  }
  // Sub-node 0 is the envelope because the constructor adds it before the fanout and the clip.
  static EnvelopeNode* envelopeOf(SynthNode* voice) { return as<EnvelopeNode>(voice->getSubNode(0)); }
  void prepareSynthNodeNoteOn(SynthNode* voice, MidiEvent*) override { envelopeOf(voice)->triggerEnv(); }
  void prepareSynthNodeNoteOff(SynthNode* voice, MidiEvent*) override { envelopeOf(voice)->releaseEnv(); }
  void synthNodeDone(SynthNode* voice) override { doneZones.push_back(voice->getZone()); }

  void note(float number, float velocity, unsigned slot = 0, int zone = -1, unsigned channel = 0) {
    MidiEvent* event = MidiEvent::newNoteOnEvent(mm(), 0, number, velocity);
    event->setChannel(channel);
    event->setZone(zone);
    pool->handleMidiEvent(event, slot);
  }
  // The returned pointer refers to the shared buffer, so the next call overwrites what it shows.
  const float* block() {
    graph->preRender(context);
    pool->render(context, out);
    return out->channel(0);
  }
  std::vector<float> notes() const {
    std::vector<float> numbers;
    for (SynthNode* voice : pool->activeSynthNodes()) numbers.push_back(voice->getNoteNum());
    return numbers;
  }

  Ref<MediaBufferAudio> sample = audio(1), out = audio(2);
  PolyNode* pool = PolyNode::newPolyNode(mm(), graph);
  std::vector<int> doneZones;
};

TEST_F(VoicePool, ANoteWithinOneBlockSoundsFromItsSlotToItsRelease) {
  context->controlFrameOffset = 5;  // the second part of a pass
  context->audioFrameOffset = 40;
  // With eight audio frames to a control frame, slot 2 begins at 2 * 8 = 16 and slot 4 at 4 * 8 =
  // 32. The offsets above must not move these places, since slots count from the start of this
  // block.
  note(60, 1, 2);
  note(60, 0, 4);
  const float* sound = block();
  EXPECT_EQ(sound[15], 0);
  EXPECT_EQ(sound[16], 1);
  EXPECT_EQ(sound[31], 1);
  EXPECT_LT(sound[40], 1);
  EXPECT_GT(sound[63], 0.5f);
  EXPECT_EQ(context->audioFrames, kFrames);
  block();
  EXPECT_EQ(pool->getNumActiveVoices(), 0u);
}

TEST_F(VoicePool, ANoteWithoutALengthIsHeard) {
  note(60, 1, kControlFrames - 1);
  note(60, 0, kControlFrames - 1);
  EXPECT_EQ(block()[kFrames - 1], 1);
  EXPECT_GT(block()[0], 0.9f);
  EXPECT_EQ(pool->getNumActiveVoices(), 0u);
}

TEST_F(VoicePool, StealsTheNewestVoice) {
  // 60 and 61 get the two voices, so 62 has to wait for the voice of 61, the newer one. Later 63
  // waits for the voice of 62 in the same way, but its end comes first, so it never plays and only
  // 60 is left.
  for (float number : {60, 61, 62}) note(number, 1);
  block(), block();
  EXPECT_EQ(notes(), (std::vector{60.f, 62.f}));

  note(63, 1);
  note(63, 0);  // before it got its voice
  block(), block();
  EXPECT_EQ(notes(), (std::vector{60.f}));
}

TEST_F(VoicePool, ANoteThatWaitsForItsVoiceEndsOnlyWithItsOwnZone) {
  for (float number : {60, 61, 62}) note(number, 1, 0, 3);
  note(62, 0, 0, 4);
  block(), block();
  EXPECT_EQ(notes(), (std::vector{60.f, 62.f}));
}

TEST_F(VoicePool, TheRangeHoldsForNoteOnsOnly) {
  note(60, 1);
  block();
  // 60 is below the new minimum but already sounds. Its end has to pass all the same, or the voice
  // would be held for good.
  pool->setMinNoteNum(70);
  note(61, 1);
  note(60, 0);
  block();
  EXPECT_EQ(pool->getNumActiveVoices(), 0u);
}

TEST_F(VoicePool, ZonesEndTheirOwnNotes) {
  note(60, 1, 0, 3, PolyNode::kZoneTriggerChannel);
  note(60, 1, 0, 4);
  block();
  note(60, 0, 0, 3);
  block();
  EXPECT_EQ(doneZones, std::vector{3});
  EXPECT_EQ(std::ranges::distance(pool->activeSynthNodesForZone(4)), 1);
  pool->reset();
  pool->reset();
  for (float number : {1, 2, 3}) note(number, 1);
  EXPECT_EQ(notes(), (std::vector{1.f, 2.f}));  // no voice was freed twice
}

std::vector<float> readClip(music::ClipReader& reader, size_t frames) {
  std::vector<float> out(frames);
  reader.addTo(out.data(), nullptr, frames, 1);
  return out;
}

TEST(ClipReader, PlaysOnceBetweenItsBoundsOrLoops) {
  std::vector<float> ramp(10);
  std::iota(ramp.begin(), ramp.end(), 0.f);
  music::ClipReader reader;
  reader.setMotion(1.5, 0, false);
  // 20, 40 and 80 percent of ten samples are the positions 2, 4 and 8. At speed 1.5 the fifth step
  // reaches 8, the end. Without looping that gives silence; with it the position goes back by 8 -
  // 4 and goes on at 4 and 5.5.
  reader.setBounds({20, 40, 80});
  reader.setSample(ramp.data(), nullptr, ramp.size());
  EXPECT_EQ(readClip(reader, 6), (std::vector{2.f, 3.5f, 5.f, 6.5f, 0.f, 0.f}));
  EXPECT_TRUE(reader.hasEnded());
  reader.setLooping(true);
  reader.restart();
  EXPECT_EQ(readClip(reader, 6), (std::vector{2.f, 3.5f, 5.f, 6.5f, 4.f, 5.5f}));
}

TEST(ClipReader, ACrossFadeHidesTheSeam) {
  std::vector<float> ramp(100);
  std::iota(ramp.begin(), ramp.end(), 0.f);
  music::ClipReader reader;
  reader.setLooping(true);
  reader.setMotion(1, 0.5f, false);
  reader.setSample(ramp.data(), nullptr, ramp.size());
  // Without the fade the ramp would fall from 99 to 0 at the seam. A repeat after 75 frames
  // instead of 100 leaves 25 frames for the overlap.
  const std::vector<float> out = readClip(reader, 1000);
  for (size_t i = 1; i < out.size(); ++i) ASSERT_LT(std::fabs(out[i] - out[i - 1]), 4) << i;
  EXPECT_NEAR(out[500], out[575], 0.001);  // a turn is as much shorter as the seam is long
}

TEST(ClipReader, StaysInsideTheSample) {
  const float percents[] = {NAN, -50, 0, 0.01f, 50, 99, 100, 1e9f};
  for (size_t frames : {1, 2, 77}) {
    std::vector<float> guarded(frames + 2, 1);
    // The sample is all ones between two NaNs. A neighbour that is blended in, even with weight 0,
    // makes the result NaN, which equals neither 0 nor 1. The weights of a fade must also add up
    // to exactly 1.
    guarded.front() = guarded.back() = NAN;
    music::ClipReader reader;
    reader.setSample(&guarded[1], nullptr, frames);
    unsigned turn = 0;
    for (float start : percents)
      for (float loopStart : percents)
        for (float loopEnd : percents)
          for (double speed : {0.7, 1000.3, double(INFINITY), double(NAN)}) {
            reader.setLooping(++turn % 3);
            reader.setBounds({start, loopStart, loopEnd});
            reader.setMotion(speed, float(turn % 5) / 4, turn % 2);
            // In the other turns the reader carries its old position into the new bounds.
            if (turn % 7 == 0) reader.restart();
            reader.catchUpWithStart();
            for (float value : readClip(reader, 20)) ASSERT_TRUE(value == 0 || value == 1) << turn;
          }
  }
}

class Filters : public NodeFixture {
 protected:
  // The peak of the last tenth of half a second.
  float peakOf(unsigned mode, float cutoff, std::function<float(unsigned)> play) {
    context->setRates(44100, 8, kFrames);
    InputNode* input = InputNode::newInputNode(mm(), graph);
    filter = MultiFilterNode::newMultiFilterNode(mm(), graph, input, ConstNode::newConstNode(mm(), graph, kCvRate), {});
    filter->setFilterMode(mode);
    filter->setCutoff(cutoff);
    graph->offlineSetup(context);
    const Ref<MediaBufferAudio> in = audio(1), out = audio(2);
    input->setMediaBuffer(in);
    float peak = 0;
    for (unsigned frame = 0; frame < 22050; frame += kFrames) {
      for (unsigned i = 0; i < kFrames; ++i) in->channel(0)[i] = play(frame + i);
      filter->render(context, out);
      // NaN never equals itself, and one of the tests sends a NaN at frame 100, so the channels
      // are compared only once the filter has had time to recover.
      if (frame > 1000) {
        EXPECT_TRUE(std::ranges::equal(out->frames(0), out->frames(1)));
      }
      // Blocks up to frame 17640 set the peak back to 0, which leaves about 4410 frames, a tenth
      // of a second. std::max keeps the peak when the value is NaN, so an output stuck at NaN ends
      // as 0.
      for (float value : out->frames(0)) peak = frame > 17640 ? std::max(peak, std::fabs(value)) : 0;
    }
    return peak;
  }
  MultiFilterNode* filter = nullptr;
};

TEST_F(Filters, HaveTheirSlopes) {
  const float hertz[] = {100, 523, 2000};
  // Rows are the modes 1 to 3. Mode 1 passes 100 Hz at -0.45 dB, a factor of about 0.95, and
  // lowers 2000 Hz by 42.53 dB; mode 2 favours the high end and mode 3 the middle.
  const float decibels[][3] = {{-0.45f, -9.36f, -42.53f}, {-13.89f, 2.87f, 0.55f}, {-6.75f, -1.28f, -22.75f}};
  for (unsigned mode = 1; mode <= 3; ++mode) {
    for (int i = 0; i < 3; ++i) {
      const float peak = peakOf(mode, 60, [&](unsigned n) { return 0.01 * std::sin(2 * M_PI * hertz[i] * n / 44100); });
      EXPECT_NEAR(20 * std::log10(peak / 0.01), decibels[mode - 1][i], 0.1) << mode << " " << hertz[i];
    }
  }
}

TEST_F(Filters, SurviveLoudAndBrokenInput) {
  for (unsigned mode = 1; mode <= 3; ++mode) {
    const float peak = peakOf(mode, 120, [](unsigned n) { return n == 100 ? NAN : 20 * std::sin(float(n) / 9); });
    EXPECT_TRUE(peak > 0.5f && peak < 200) << peak;
  }
}

}  // namespace
}  // namespace quarlo_node
