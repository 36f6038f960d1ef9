/*
 * Tests when a waiting preset is due under each sync mode, how many samples a track is delayed,
 * and how a render pass is cut in two. A cut changes the shared context only while its PassPart
 * lives, so each part has a block of its own.
 */
#include "model/rack/document/preset_timing.h"

#include "model/media/pass_part.h"
#include "model/rack/document/track_delay.h"
#include "support/domain_fixture.h"

using namespace quarlo_model;

namespace {

TEST(PresetTiming, PresetsBeginWhereTheirModeSays) {
  const auto firstDue = [](int mode, int presetLength) {  // in beats, with bars of four
    PresetTiming timing;
    for (int beat = 0; beat < 20; ++beat) {
      timing.beatBegan(0);
      if (beat % 4 == 0) timing.barBegan();
      timing.countBeat(presetLength);
      if (beat == 2) timing.roundBegan();
      // takeDue() must come first in the condition, so that what is due at beat 0 is taken there
      // and doesn't show up at beat 1.
      if (timing.takeDue(mode) && beat > 0) return beat;
    }
    return -1;
  };
  EXPECT_EQ(firstDue(kSyncAtOnce, 4), -1);  // never waits
  EXPECT_EQ(firstDue(kSyncBeat, 4), 1);
  EXPECT_EQ(firstDue(kSyncBar, 4), 4);
  // The round begins at beat 2, after that beat was counted, so the seventh beat from there is 2 +
  // 7 = 9.
  EXPECT_EQ(firstDue(kGroupPresetSyncPresetLen, 7), 9);
  EXPECT_EQ(firstDue(kGroupPresetSyncPresetLen, 0), -1);
  PresetTiming quiet;
  EXPECT_FALSE(quiet.takeDue(kSyncBeat));
}

TEST(TrackDelay, LinesUpStacks) {
  // 10 - 4 = 6 ms are 264.6 samples, cut to 264. The outer parentheses keep the macro from
  // splitting at the commas in the braces.
  EXPECT_EQ((TrackDelay{.module = 4, .base = 10}.samples(44100)), 264u);
  EXPECT_EQ((TrackDelay{.module = 10, .base = 10}.samples(44100)), 0u);
  // 12 - 10 - 5 is -3, and a negative delay becomes 0.
  EXPECT_EQ((TrackDelay{.module = 10, .userOffset = -5, .base = 12}.samples(44100)), 0u);
}

class PassSplits : public DomainFixture {};

TEST_F(PassSplits, LoseNoFrame) {
  RenderContext* context = RenderContext::newRenderContext(mm(), nullptr);
  context->setRates(44100, 8, 512);
  context->audioFrames = 509;  // not a multiple of the control rate
  context->controlFrames = 64;
  context->sampleTime = 1000;
  for (unsigned at : {12u, 63u, 64u, 900u}) {
    unsigned first = 0;
    {
      const auto part = PassPart::before(*context, at);
      // Read while the part lives, since its end puts the context back.
      first = context->audioFrames;
      EXPECT_EQ(context->controlFrames, std::min(at, 64u));
    }
    {
      const auto part = PassPart::from(*context, at);
      EXPECT_EQ(context->sampleTime, 1000 + first);
      EXPECT_EQ(context->audioFrameOffset, first);
      EXPECT_EQ(first + context->audioFrames, 509u);
      // At 64 and 900 the first part takes the whole pass and nothing is left for this one.
      EXPECT_EQ(context->controlFrames, 64 - std::min(at, 64u));
    }
    EXPECT_EQ(context->audioFrames, 509u);
    EXPECT_EQ(context->controlFrames, 64u);
    EXPECT_EQ(context->sampleTime, 1000u);
    EXPECT_EQ(context->controlFrameOffset + context->audioFrameOffset, 0u);
  }
}

}  // namespace
