/*
 * Plays test signals through the dynamics, pitch and reverb effects and measures what comes out. A
 * source, one effect and a tap are cabled in a row; a test chooses the source's signal, sets
 * parameters and lets the tap record as many frames as it needs. The typed tests put the same
 * demands on all three effects: finite output, both sides from a mono cable, a quiet stop and no
 * use of the heap in realtime work. The tap is cleared by each recording, so results must be read
 * or copied before the next one.
 */
#include "model/modules/hosted/wrapped_effects.h"

#include "support/sound_fixture.h"
#include "support/sound_probes.h"

using namespace quarlo_module;

class WrappedEffects : public SoundFixture {
 protected:
  WrappedEffects() : SoundFixture(48000, 512) {}
  // Builds the chain and remembers its source and tap for the other helpers. The false keeps the
  // modules from wiring themselves, so the two cables below are the ones that count.
  template <class Effect>
  Effect* insert(unsigned sourcePort = SoundSource::kAudioOut) {
    source = add<SoundSource>(~0u, false);
    auto* effect = add<Effect>(~0u, false);
    tap = add<SoundTap>(~0u, false);
    cable(source, sourcePort, effect, CustomAu::kAudioIn);
    cable(effect, CustomAu::kAudioOut, tap, SoundTap::kAudioIn);
    return effect;
  }
  // Records afresh in whole passes of 512 frames, so it can return more than was asked for: 4800
  // frames take ten passes and give 5120. The reference is to the tap's own buffer, which the next
  // call overwrites.
  const std::vector<float>& hear(size_t numFrames) {
    for (tap->clear(); tap->left.size() < numFrames;) pass();
    return tap->left;
  }
  // A single sample of 1 at frame 0, counted from the call of play.
  static float click(unsigned, long frame) { return frame == 0; }
  SoundSource* source = nullptr;
  SoundTap* tap = nullptr;
};

TEST_F(WrappedEffects, DynamicsSettlesOnItsCurve) {
  auto* dynamics = insert<DynamicsAu>();
  source->play([](unsigned, long) { return 1.f; });
  // The level needs time to settle, so half a second is played and only its last sample counts.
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
    // The first tenth of a second still holds sound from before the change and is thrown away.
    hear(4800);
    // 1200 cents are an octave: 700 turns 440 Hz into about 659, and -1200 into 220.
    EXPECT_NEAR(pitchOf(hear(24000), 48000), 440 * std::exp2(cents / 1200), 1);
  }
}

TEST_F(WrappedEffects, ReverbRingsAfterItsPreDelayUntilItIsReset) {
  auto* reverb = insert<ReverbAu>();
  reverb->setFloatParamById(ReverbAu::kDryWet, 100);
  hear(512);  // it glides there
  source->play(click);
  const std::span<const float> tail = hear(48000);
  // The mix is fully wet, so the click itself is not heard and the first echo arrives at sample
  // 715, about 15 ms later.
  EXPECT_EQ(peakOf(tail.first(715)), 0);
  EXPECT_NE(tail[715], 0);
  EXPECT_GT(peakOf(tail.last(4800)), 0);
  // The last tenth of a second must still ring, but at less than a tenth of the peak.
  EXPECT_LT(peakOf(tail.last(4800)), peakOf(tail) / 10);
  EXPECT_NE(tap->left, tap->right);
  source->play([](unsigned, long) { return 0.5f; });
  const float loud = hear(48000).back();
  source->play([](unsigned, long) { return 0.f; });
  // The reset comes together with silence at the input, so whatever is heard from here on is the
  // old tail. It may fade for 96 frames, which are 2 ms, and must then be exactly zero.
  command(reverb, quarlo_event::kClockReset);
  hear(2048);
  EXPECT_NEAR(tap->left[0], loud, 0.05 * std::fabs(loud)) << "it fades";
  EXPECT_EQ(peakOf(std::span(tap->left).subspan(96)), 0);
  reverb->setFloatParamById(ReverbAu::kDryWet, 0);
  hear(512);
  source->play(click);
  // Fully dry, the click has to pass unchanged and at once, with nothing after it.
  EXPECT_EQ(hear(2048)[0], 1);
  EXPECT_EQ(peakOf(std::span(tap->left).subspan(1)), 0);
}

TEST_F(WrappedEffects, PitchLeavesNoGapAndKeepsItsLagWhileItMoves) {
  auto* shifter = insert<PitchAu>();
  shifter->setFloatParamById(PitchAu::kDryWet, 100);
  source->play([](unsigned, long frame) { return sineAt(440, frame, 48000); });
  hear(4096);
  std::minstd_rand chance;
  // Jumps at random between an octave down, no shift and an octave up before each pass, without
  // clearing the tap in between.
  for (tap->clear(); tap->left.size() < 96000; pass())
    shifter->setFloatParamById(PitchAu::kPitch, float(chance() % 3) * 1200 - 1200);
  const std::span<const float> sound = tap->left;
  const float peak = peakOf(sound);
  // At 220 Hz, the lowest pitch here, half a period is 109 samples. A block of 128 therefore holds
  // a crest, and a lower peak means a gap.
  for (size_t at = 0; at + 128 < sound.size(); at += 128) ASSERT_GT(peakOf(sound.subspan(at, 128)), 0.9 * peak) << at;
  // A sine at 880 Hz, the highest pitch here, moves by at most 0.115 of its peak per sample, so
  // 0.13 leaves little room for a jump.
  for (size_t i = 1; i < sound.size(); ++i) ASSERT_LT(std::fabs(sound[i] - sound[i - 1]), 0.13 * peak) << i;

  shifter->setFloatParamById(PitchAu::kPitch, 0);
  source->play([](unsigned, long) { return 0.f; });
  // Flushes the sine out, so that the first sample above 0.5 must come from the step that follows.
  hear(4096);
  source->play([](unsigned, long) { return 1.f; });
  const auto lag = std::ranges::find_if(hear(4096), [](float sample) { return sample > 0.5f; }) - tap->left.begin();
  EXPECT_NEAR(lag, 0.041 * 48000, 0.006 * 48000) << "give or take half of the seeking range";
}

TEST_F(WrappedEffects, NoNewMixOrGainClicks) {
  // Compares the largest step between samples during a change with the larger of those at the two
  // steady settings. A slow sine has small steps of its own, so a click stands out.
  const auto clicks = [this]<class Effect>(Effect* effect, unsigned param, float from, float to) {
    source->play([](unsigned, long frame) { return 0.5f * sineAt(50, frame, 48000); });
    const auto stepAt = [&](float value) {
      effect->setFloatParamById(param, value);
      hear(48000);
      return largestStep(std::span(tap->left).last(24000));
    };
    // The order matters: measuring "to" first leaves the effect at "from", where the change below
    // has to start.
    const float after = stepAt(to), before = stepAt(from);
    // These 512 frames stay in the tap while more are added, so the seam between old and new
    // setting is part of what is measured.
    hear(512);
    effect->setFloatParamById(param, to);
    while (tap->left.size() < 4096) pass();
    return largestStep(tap->left) / std::max(before, after);
  };
  EXPECT_LT(clicks(insert<DynamicsAu>(), DynamicsAu::kGain, 0, 20), 3);
  EXPECT_LT(clicks(insert<PitchAu>(), PitchAu::kDryWet, 0, 100), 3);
  EXPECT_LT(clicks(insert<ReverbAu>(), ReverbAu::kDryWet, 0, 100), 3);
}

// Runs each test below once per effect type. The base depends on the type there, which is why its
// members are reached through this.
template <class Effect>
class EveryWrappedEffect : public WrappedEffects {};
using WrappedEffectTypes = testing::Types<DynamicsAu, PitchAu, ReverbAu>;
TYPED_TEST_SUITE(EveryWrappedEffect, WrappedEffectTypes);

// The reverb has 131,072 corners: a sample of them, and the two farthest.
TYPED_TEST(EveryWrappedEffect, StaysFiniteInTheCornersOfItsRanges) {
  auto* effect = this->template insert<TypeParam>();
  this->source->play([](unsigned, long frame) { return frame % 1500 < 900 ? sineAt(440, frame) : 0.f; });
  // The list begins with the parameters common to all CustomAu modules. They are skipped, leaving
  // the effect's own.
  const auto params = std::span(TypeParam::kParams).subspan(CustomAu::kParams.size());
  // Each parameter is one bit of the corner's number, so three parameters would give 8 corners.
  const unsigned numCorners = 1u << params.size(), numTried = std::min(numCorners, 200u);
  std::minstd_rand chance;
  for (unsigned n = 0; n < numTried; ++n) {
    // Few corners are tried one by one. Of many, the first is all minima, the last all maxima and
    // those between are drawn at random. Bits beyond the number of parameters are not looked at.
    const unsigned corner = n == numTried - 1 ? ~0u : numTried == numCorners || n == 0 ? n : unsigned(chance());
    // The values lie far outside the ranges, so a parameter ends at its limit. A sample that is no
    // number also fails the comparison below.
    for (size_t i = 0; i < params.size(); ++i) effect->setFloatParamById(params[i].id, corner >> i & 1 ? 1e9f : -1e9f);
    ASSERT_TRUE(std::ranges::all_of(this->hear(1024), [](float sample) { return std::fabs(sample) < 1000; })) << corner;
  }
}

TYPED_TEST(EveryWrappedEffect, HearsAMonoSourceOnBothSides) {
  auto* effect = this->template insert<TypeParam>(SoundSource::kMonoOut);
  // The right side of the source is silent, so an equal right output can only come from the mono
  // cable.
  this->source->play([](unsigned side, long) { return side ? 0.f : 0.01f; });
  for (const int bypass : {0, 1}) {
    effect->setIntParamById(StandardModule::kBypass, bypass);
    const float left = this->hear(512).front();
    EXPECT_GT(left, 0) << bypass;
    EXPECT_EQ(this->tap->right.front(), left) << bypass;
  }
}

TYPED_TEST(EveryWrappedEffect, StopLeavesASoundThatGoesOnInPeace) {
  auto* effect = this->template insert<TypeParam>();
  this->source->play([](unsigned, long frame) { return 0.5f * sineAt(200, frame, 48000); });
  const auto lastSecond = [this] { return std::span(this->hear(96000)).last(48000); };
  // The step is taken first because lastSecond fills the tap that the peak is then read from.
  const float step = largestStep(lastSecond()), peak = peakOf(this->tap->left);
  this->command(effect, quarlo_event::kClockReset);
  const std::vector<float>& sound = this->hear(48000);
  EXPECT_LT(largestStep(sound), 2 * step);  // a fade of 2 ms may add as much
  EXPECT_LT(peakOf(sound), 1.1f * peak);
}

TYPED_TEST(EveryWrappedEffect, LeavesTheHeapAloneAtANewRateAndAtItsEnd) {
  auto* effect = this->template insert<TypeParam>();
  this->source->play([](unsigned, long frame) { return sineAt(440, frame); });
  // The tap must not allocate while faults are counted; 12288 frames a round fit well within this.
  for (auto* side : {&this->tap->left, &this->tap->right}) side->reserve(65536);
  this->pass();
  RealtimeFaults counted;
  for (const double rate : {96000., 44100., 192000.}) {
    // The effect must see the new rate when it rebuilds its buffers. The old one is put back
    // afterwards, so that changeRate finds the project as it was.
    const double before = std::exchange(this->context->sampleRate, rate);
    {  // the effect alone: the buffers of a whole project may be more than the pools have ready
      const RealtimeScope realtime(counted);
      effect->reinitializeBuffers(this->context);
    }
    this->context->sampleRate = before;
    this->changeRate(rate);
    this->faults = &counted;
    EXPECT_GT(peakOf(this->hear(12288)), 0.01) << rate;
    this->faults = nullptr;
  }
  {
    const RealtimeScope realtime(counted);
    // Deleting the module and finishing the pass are counted as well, so the effect may not free
    // memory there.
    this->stack->deleteModule(effect->getEntityId(), false);
    this->domain->finishPass();
  }
  EXPECT_EQ(counted.total(), 0);
}

TEST_F(WrappedEffects, EachParameterOfTheReverbChangesTheSound) {
  auto* reverb = insert<ReverbAu>();
  // Clears the tail, lets the fade pass, and returns a copy of the answer to a click, which stays
  // valid when the tap is cleared.
  const auto answer = [&] {
    command(reverb, quarlo_event::kClockReset);
    hear(512);  // it fades
    source->play(click);
    return hear(8192);
  };
  reverb->setFloatParamById(ReverbAu::kFilterGain, 6);  // a flat filter has no frequency to hear
  std::vector<float> before = answer();
  // Two runs with equal settings must agree to the bit, or a difference further down would prove
  // nothing.
  ASSERT_TRUE(answer() == before);
  for (const ParamDecl& param : std::span(ReverbAu::kParams).subspan(CustomAu::kParams.size())) {
    // A quarter of the way up the range: 25 for one from 0 to 100. The setting stays, and each
    // answer is compared with that of the parameter before.
    reverb->setFloatParamById(param.id, std::lerp(param.minValue, param.maxValue, 0.25f));
    const std::vector<float> after = answer();
    EXPECT_FALSE(after == before) << param.name;
    before = after;
  }
}
