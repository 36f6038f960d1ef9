#include "model/modules/hosted/wrapped_effects.h"

#include "support/sound_fixture.h"
#include "support/sound_probes.h"

using namespace quarlo_module;

class WrappedEffects : public SoundFixture {
 protected:
  WrappedEffects() : SoundFixture(48000, 512) {}
  template <class Effect>
  Effect* insert() {
    source = add<SoundSource>(~0u, false);
    auto* effect = add<Effect>(~0u, false);
    tap = add<SoundTap>(~0u, false);
    cable(source, SoundSource::kAudioOut, effect, CustomAu::kAudioIn);
    cable(effect, CustomAu::kAudioOut, tap, SoundTap::kAudioIn);
    return effect;
  }
  const std::vector<float>& hear(size_t numFrames) {
    for (tap->clear(); tap->left.size() < numFrames;) pass();
    return tap->left;
  }
  static float click(unsigned, long frame) { return frame == 0; }
  SoundSource* source = nullptr;
  SoundTap* tap = nullptr;
};

TEST_F(WrappedEffects, DynamicsSettlesOnItsCurve) {
  auto* dynamics = insert<DynamicsAu>();
  source->play([](unsigned, long) { return 1.f; });
  EXPECT_NEAR(hear(24000).back(), 0.19182, 1e-4);
  dynamics->setFloatParamById(DynamicsAu::kThreshold, -20);
  dynamics->setFloatParamById(DynamicsAu::kHeadroom, 5);
  source->play([](unsigned, long) { return 0.5f; });
  EXPECT_NEAR(hear(4800).back(), 0.17169, 1e-4);
}

TEST_F(WrappedEffects, PitchIsShiftedUpAndDown) {
  auto* shifter = insert<PitchAu>();
  shifter->setFloatParamById(PitchAu::kDryWet, 100);
  source->play([](unsigned, long frame) { return sineAt(440, frame, 48000); });
  for (float cents : {700.f, -1200.f, 1200.f}) {
    shifter->setFloatParamById(PitchAu::kPitch, cents);
    hear(4800);
    EXPECT_NEAR(pitchOf(hear(24000), 48000), 440 * std::exp2(cents / 1200), 1);
  }
}

TEST_F(WrappedEffects, ReverbRingsAfterItsPreDelayUntilItIsReset) {
  auto* reverb = insert<ReverbAu>();
  reverb->setFloatParamById(ReverbAu::kDryWet, 100);
  source->play(click);
  const std::span<const float> tail = hear(48000);
  EXPECT_EQ(peakOf(tail.first(715)), 0);
  EXPECT_NE(tail[715], 0);
  EXPECT_GT(peakOf(tail.last(4800)), 0);
  EXPECT_LT(peakOf(tail.last(4800)), peakOf(tail) / 10);
  EXPECT_NE(tap->left, tap->right);
  command(reverb, quarlo_event::kClockReset);
  settle();
  EXPECT_EQ(peakOf(hear(2048)), 0);
  reverb->setFloatParamById(ReverbAu::kDryWet, 0);
  source->play(click);
  EXPECT_EQ(hear(2048)[0], 1);
  EXPECT_EQ(peakOf(std::span(tap->left).subspan(1)), 0);
}

TEST_F(WrappedEffects, ReverbStaysFiniteAtTheEndsOfItsRanges) {
  auto* reverb = insert<ReverbAu>();
  source->play([](unsigned, long frame) { return sineAt(440, frame); });
  for (float value : {-1e9f, 1e9f})
    for (unsigned id = ReverbAu::kSmallLargeMix; id <= ReverbAu::kFilterGain; ++id) {
      reverb->setFloatParamById(id, value);
      EXPECT_LT(peakOf(hear(1024)), 100) << id;
    }
}

TEST_F(WrappedEffects, EachParameterOfTheReverbChangesTheSound) {
  auto* reverb = insert<ReverbAu>();
  const auto answer = [&] {
    command(reverb, quarlo_event::kClockReset);
    settle();
    source->play(click);
    return hear(8192);
  };
  reverb->setFloatParamById(ReverbAu::kFilterGain, 6);  // a flat filter has no frequency to hear
  std::vector<float> before = answer();
  ASSERT_TRUE(answer() == before);
  for (const ParamDecl& param : std::span(ReverbAu::kParams).subspan(CustomAu::kParams.size())) {
    reverb->setFloatParamById(param.id, std::lerp(param.minValue, param.maxValue, 0.25f));
    const std::vector<float> after = answer();
    EXPECT_FALSE(after == before) << param.name;
    before = after;
  }
}
