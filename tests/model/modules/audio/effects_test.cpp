/*
 * Runs effects between a test source and a tap and checks the samples that come out. The fixture
 * cables source to tap, and a test then inserts a module in front of the tap, sets its parameters,
 * gives the source a function to play and runs passes until the tap has heard enough. Delays are
 * checked by the place and level of their echoes, filters and ring modulation by the level at one
 * frequency, and the others by the value they settle on. Control signals and switches use the same
 * source and tap through their other ports.
 */
#include "model/modules/audio/audio_mixer.h"
#include "model/modules/audio/cv_to_audio.h"
#include "model/modules/audio/effects/audio_feedback.h"
#include "model/modules/audio/effects/filters.h"
#include "model/modules/audio/effects/levels.h"
#include "model/modules/audio/effects/mono_extract.h"
#include "model/modules/audio/effects/plain_delays.h"
#include "model/modules/audio/effects/ring_mod.h"
#include "model/modules/audio/effects/synced_delays.h"
#include "model/modules/audio/switches/audio_switch.h"
#include "model/modules/audio/switches/cv_switches.h"
#include "support/sound_fixture.h"
#include "support/sound_probes.h"

namespace quarlo_module {
namespace {

class Effects : public SoundFixture {
 protected:
  Effects() {
    source = add<SoundSource>();
    tap = add<SoundTap>();
    cable(source, SoundSource::kAudioOut, tap, SoundTap::kAudioIn);
  }
  // Putting the module at the tap's own index moves the tap behind it, so inserts made one after
  // another stand in the order they were made.
  template <class Type>
  Type* insert() {  // between the two, as it connects itself
    return add<Type>(size_t(stack->getIndexForModule(tap)));
  }
  // The number of inputs or outputs is part of the meta, so a switch is made by hand here and
  // given a meta of the wanted size before it goes into the stack.
  template <class Type>
  Type* insertSwitch(unsigned size) {
    Type* module = Type::make(mm());
    module->init();
    module->initWithMeta(Type::createModuleMeta(size));
    put(module, size_t(stack->getIndexForModule(tap)));
    return module;
  }
  // The level is captured by value, as the function plays on long after this call has returned.
  SoundSource* steady(float level) {
    auto* other = add<SoundSource>(1);
    other->play([level](unsigned, long) { return level; });
    return other;
  }
  void play(float left, float right) {
    source->play([=](unsigned side, long) { return side ? right : left; });
  }
  // Passes are whole blocks, so the tap can end up with more than count frames. Clearing it first
  // makes index 0 the first frame of this call.
  void listen(size_t count) {
    for (tap->clear(); tap->left.size() < count;) pass();
  }
  void impulse(float left, float right, size_t count) {
    source->play([=](unsigned side, long frame) { return frame ? 0 : side ? right : left; });
    listen(count);
  }
  using Echoes = std::vector<std::pair<size_t, float>>;
  // Samples up to 1e-4 count as silence. Echo places must match exactly, levels to 1e-5. The sizes
  // are asserted, not just expected, because the loop below indexes expected by what was heard.
  static void expectEchoes(const std::vector<float>& sound, const Echoes& expected) {
    Echoes heard;
    for (size_t i = 0; i < sound.size(); ++i)
      if (std::fabs(sound[i]) > 1e-4) heard.emplace_back(i, sound[i]);
    ASSERT_EQ(heard.size(), expected.size()) << testing::PrintToString(heard);
    for (size_t i = 0; i < heard.size(); ++i) {
      EXPECT_EQ(heard[i].first, expected[i].first);
      EXPECT_NEAR(heard[i].second, expected[i].second, 1e-5);
    }
  }
  void setTempo(float tempo) { clock->setFloatParamById(GrooveClock::kTempo, tempo); }

  SoundSource* source;
  SoundTap* tap;
};

TEST_F(Effects, TheDelayEchoesFromTheStart) {
  auto* delay = insert<AudioDelay>();
  impulse(1, 1, 50000);
  // At 120 beats a minute a sixteenth lasts 0.125 s, so three are 0.375 s or 16537.5 frames, cut
  // to 16537. From the second echo on, each has about a quarter of the level before.
  expectEchoes(tap->left, {{0, 0.5f}, {16537, 0.5f}, {33074, 0.123698f}, {49611, 0.030905f}});
  EXPECT_EQ(tap->left, tap->right);
  EXPECT_EQ(as<quarlo_base::Integer>(delay->getProperty(quarlo_module::kPropMaxDelayLength, 0, nullptr))->getIntValue(),
            40);
}

TEST_F(Effects, PingPongHearsBothSidesHoweverPassesAreSplit) {
  insert<PingPong>();
  // The impulse is on the right side alone, so whatever the left side plays must have crossed
  // over.
  source->play([](unsigned side, long frame) { return side && !frame ? 1.f : 0.f; });
  // The split is chosen anew before each pass: it begins at 1, grows by one for every 512 samples
  // heard and starts over after 60. An echo must not depend on where a pass was cut.
  for (tap->clear(); tap->left.size() < 51000; pass()) splitNext = 1 + unsigned(tap->left.size() / 512) % 60;
  expectEchoes(tap->left, {{16537, 0.125f}, {50123, 0.03125f}});
  expectEchoes(tap->right, {{0, 0.5f}, {33074, 0.0625f}});
}

TEST_F(Effects, BothDelaysFollowTheTempoAndTheRate) {
  // Three sixteenths at 90 beats a minute last half a second, which is 22050 frames at 44100 and
  // 24000 at 48000.
  setTempo(90);
  pass();
  auto* delay = insert<AudioDelay>();
  impulse(1, 0, 23000);
  expectEchoes(tap->left, {{0, 0.5f}, {22050, 0.5f}});
  remove(delay);
  insert<PingPong>();
  impulse(1, 0, 23000);
  // The first echo is on the left for this left impulse, just as it was for the right one in the
  // test above.
  expectEchoes(tap->left, {{0, 0.5f}, {22050, 0.125f}});
  changeRate(48000);
  impulse(1, 0, 25000);
  expectEchoes(tap->left, {{0, 0.5f}, {24000, 0.125f}});
}

TEST_F(Effects, OnlyAnEditCutsTheStoredLength) {
  auto* delay = insert<AudioDelay>();
  delay->setIntParamById(AudioDelay::kLength, 500);  // in this order settings are loaded
  delay->setIntParamById(AudioDelay::kBaseUnit, music::kDelayMillis);
  pass();
  // 500 is far beyond the 40 that sixteenths allow, and it was set before the unit became
  // milliseconds. Cutting it at once would lose a stored value while it is being loaded.
  EXPECT_EQ(delay->intValue(AudioDelay::kLength), 500);
  delay->setIntParamById(AudioDelay::kBaseUnit, music::kDelaySixteenths);
  pass();
  EXPECT_EQ(delay->intValue(AudioDelay::kLength), 40);
  // Forty sixteenths last 5 s at 120 beats a minute but 20 s at 30. The slower tempo must leave
  // the stored number alone, or going back to the old tempo would not bring back the old delay.
  setTempo(30);
  pass(), pass();
  EXPECT_EQ(delay->intValue(AudioDelay::kLength), 40);
}

TEST_F(Effects, APlainDelayGetsItsStoredValues) {
  describe<VarDelay>();
  VarDelay* delay = VarDelay::newModule(mm());
  // The length is set before the module enters the stack, so it has to survive being put there.
  delay->setFloatParamById(VarDelay::kLengthInMs, 10);
  put(delay, 2);
  source->clearPortRefList(SoundSource::kAudioOut);
  cable(source, SoundSource::kMonoOut, delay, VarDelay::kAudioIn);
  cable(delay, VarDelay::kAudioOut, tap, SoundTap::kAudioIn);
  source->updateConnections(SoundSource::kAudioOut);
  impulse(1, 0, 1000);
  // 10 ms are 441 frames. The impulse was on the source's left side and reaches the right through
  // the mono output.
  expectEchoes(tap->right, {{0, 0.5f}, {441, 0.5f}, {882, 0.125f}});
}

TEST_F(Effects, TheRingModulatorIsInTuneAtAnyRate) {
  insert<RingMod>()->setFloatParamById(RingMod::kWetDryMix, 100);
  // The rate changes while the module is already in place, so it must retune itself and not keep
  // the pitch worked out for the old rate.
  changeRate(48000);
  source->play([](unsigned, long frame) { return sineAt(1000, frame, 48000); });
  listen(48000);
  // Multiplying two sines gives their difference and their sum at half the level: 1000 with 92.5
  // makes 907.5 and 1092.5. With the mix at 100 nothing of the 1000 itself may remain.
  EXPECT_NEAR(levelAt(tap->left, 907.5, 48000), 0.5, 0.002);
  EXPECT_NEAR(levelAt(tap->right, 1092.5, 48000), 0.5, 0.002);
  EXPECT_NEAR(levelAt(tap->left, 1000, 48000), 0, 0.002);
}

TEST_F(Effects, AControlSignalMovesTheCutoff) {
  auto* filter = insert<MultiFilter>();
  source->play([](unsigned, long frame) { return 0.01f * sineAt(2000, frame); });
  // The first call lets the filter settle; the second clears the tap, so the level is measured on
  // steady sound.
  listen(4000), listen(4000);
  EXPECT_NEAR(20 * std::log10(levelAt(tap->left, 2000) / 0.01), -42.53, 0.1);
  cable(source, SoundSource::kCvOut, filter, MultiFilter::kAdjustIn);
  source->cv = 1;
  filter->setFloatParamById(MultiFilter::kCutoffAdjust, 48);
  listen(4000), listen(4000);
  // 0.008 of 0.01 is a loss of about 2 dB, against more than 42 dB before the control signal
  // opened the filter.
  EXPECT_GT(levelAt(tap->left, 2000), 0.008);
  EXPECT_EQ(tap->left, tap->right);
}

TEST_F(Effects, EveryInsertClosesTheChainBehindIt) {
  play(0.25f, 0.125f);
  const std::function<StandardModule*()> inserts[] = {
      [&] { return insert<MultiFilter>(); },   [&] { return insert<RingMod>(); },
      [&] { return insert<PanVol>(); },        [&] { return insert<CvAmp>(); },
      [&] { return insert<MonoExtract>(); },   [&] { return insert<PingPong>(); },
      [&] { return insert<AudioFeedback>(); }, [&] { return insertSwitch<AudioSwitch>(2); }};
  for (const auto& make : inserts) {
    StandardModule* effect = make();
    // Copied here, since the message after remove still needs it when the effect is gone.
    const std::string name = effect->getRefString()->str();
    effect->setIntParamById(StandardModule::kBypass, 1);
    listen(1);
    // A bypassed effect hands the right side through unchanged, except PanVol, which falls silent.
    EXPECT_EQ(tap->right.back(), dynamic_cast<PanVol*>(effect) ? 0 : 0.125f) << name;
    remove(effect);
    // With the effect gone the source must reach the tap again without a new cable.
    listen(1);
    EXPECT_EQ(tap->left.back(), 0.25f) << name;
  }
}

TEST_F(Effects, LevelsAreWhatTheirControlsSay) {
  const auto sound = [&] {
    // A tenth of a second, long enough for gliding levels to arrive before the last frame is read.
    listen(4410);
    return std::pair(std::round(tap->left.back() * 1000), std::round(tap->right.back() * 1000));
  };
  using Sides = std::pair<float, float>;  // in thousandths
  play(0.5f, 0.1f);
  auto* mono = insert<MonoExtract>();
  // Left is 500 and right 100, and each mode gives half of a mix: left, right, their sum, right
  // minus left, left minus right. Mode 3 makes (100 - 500) / 2 = -200.
  for (const auto& [mode, level] : {std::pair{0, 250}, {1, 50}, {2, 300}, {3, -200}, {4, 200}}) {
    mono->setIntParamById(MonoExtract::kExtractMode, mode);
    EXPECT_EQ(sound(), Sides(level, level));
  }
  remove(mono);

  auto* strip = insert<PanVol>();
  strip->setFloatParamById(PanVol::kPan, -1);
  EXPECT_EQ(sound(), Sides(500, 0));
  remove(strip);

  auto* vca = insert<CvAmp>();
  // Without a cable at its level input the amplifier is silent, not open.
  EXPECT_EQ(sound(), Sides(0, 0));
  cable(source, SoundSource::kCvOut, vca, CvAmp::kLevelIn);
  source->cv = 0.5f;
  EXPECT_EQ(sound(), Sides(250, 50));
  remove(vca);

  auto* assist = insert<AudioFeedback>();
  // The values fit x - x³/3: 0.5 gives 0.458, and 0.1 stays at 0.100 when rounded.
  EXPECT_EQ(sound(), Sides(458, 100));
  cable(source, SoundSource::kMonoOut, assist, AudioFeedback::kFeedbackIn);
  assist->setFloatParamById(AudioFeedback::kFeedbackLevel, 100);
  // The mono output adds the left side's 0.5 to both: 1.0 bends to 0.667 and 0.6 to 0.528.
  EXPECT_EQ(sound(), Sides(667, 528));
}

TEST_F(Effects, AControlSignalHoldsThroughBlocksTooShortToHaveItsFrames) {
  const auto expectSteady = [&](float level) {
    listen(4410);
    tap->clear();
    // Very short blocks stand around one of 441, so the held value must carry over in both
    // directions. A drop to zero in any of them would show, as every sample is compared.
    for (unsigned frames : {1, 2, 3, 441, 5, 7, 13, 1}) pass(frames);
    for (float sample : tap->right) ASSERT_NEAR(sample, level, 1e-4);
  };
  play(0.5f, 0.5f);
  source->cv = 0.5f;
  auto* vca = insert<CvAmp>();
  cable(source, SoundSource::kCvOut, vca, CvAmp::kLevelIn);
  expectSteady(0.25f);
  auto* converter = insert<CvToAudio>();
  cable(source, SoundSource::kCvOut, converter, CvToAudio::kRightIn);
  cable(converter, CvToAudio::kAudioOut, tap, SoundTap::kAudioIn);
  // The tap now hears the amplifier's 0.25 plus 0.5 from the converter.
  expectSteady(0.75f);
}

TEST_F(Effects, TheMixerSumsAndKeepsItsNames) {
  auto* mixer = insert<AudioMixer>();
  auto* converter = add<CvToAudio>(2);
  source->clearPortRefList(SoundSource::kAudioOut);
  source->updateConnections(SoundSource::kAudioOut);
  cable(mixer, AudioMixer::kAudioOut, tap, SoundTap::kAudioIn);
  cable(source, SoundSource::kMonoOut, mixer, AudioMixer::kFirstInput);
  cable(source, SoundSource::kCvOut, converter, CvToAudio::kRightIn);
  cable(converter, CvToAudio::kAudioOut, mixer, AudioMixer::kFirstInput + 3);
  play(0.25f, 0);
  source->cv = 0.5f;
  listen(4410);
  EXPECT_NEAR(tap->left.back(), 0.25, 1e-4);
  EXPECT_NEAR(tap->right.back(), 0.75, 1e-4);
  mixer->setIntParamById(AudioMixer::kMute, 0, 1);
  listen(4410);
  // The first input is silent now, leaving the 0.5 that comes in at the fourth.
  EXPECT_NEAR(tap->right.back(), 0.5, 1e-4);

  // Channels outside the mixer must neither crash it nor be stored; the name for 4000000 is looked
  // up again after the trip through the file.
  for (int channel : {2, -1, 4000000})
    mixer->setProperty(quarlo_module::kPropItemName, 0, String::newFromCString(mm(), "Bass"),
                       quarlo_base::Integer::newInteger(mm(), channel));
  const Ref<AudioMixer> copy = fromFile(mixer);
  EXPECT_EQ(as<String>(copy->getProperty(quarlo_module::kPropItemName, 2, nullptr))->view(), "Bass");
  EXPECT_FALSE(copy->getProperty(quarlo_module::kPropItemName, 4000000, nullptr));
  copy->removeFromDomain();
}

TEST_F(Effects, TheSwitchFadesToWhatWasChosenLast) {
  auto* selector = insertSwitch<AudioSwitch>(4);
  play(0.2f, 0.2f);
  cable(steady(0.4f), SoundSource::kAudioOut, selector, AudioSwitch::kFirstInput + 1);
  cable(steady(0.8f), SoundSource::kMonoOut, selector, AudioSwitch::kFirstInput + 2);
  pass();
  selector->setIntParamById(AudioSwitch::kSwitchValue, 1);
  listen(2000);
  // The fade lasts 30 ms, 1323 frames at 44100. The search is for exactly 0.4, so the fade has to
  // end on the input's own value.
  EXPECT_NEAR(double(std::ranges::find(tap->left, 0.4f) - tap->left.begin()), 1323, 1);

  // The second choice comes one pass into the first fade, and reset right after it. The last
  // choice must win, without a jump.
  selector->setIntParamById(AudioSwitch::kSwitchValue, 0);
  pass();
  selector->setIntParamById(AudioSwitch::kSwitchValue, 2);
  selector->reset();
  listen(3000);
  EXPECT_EQ(tap->right.back(), 0.8f);
  // Even 0.2 to 0.8 over 1323 frames is a step of only 0.00045.
  for (size_t i = 1; i < tap->left.size(); ++i) ASSERT_LT(std::fabs(tap->left[i] - tap->left[i - 1]), 0.001);
}

TEST_F(Effects, CvSwitchesStepWithTheClock) {
  auto* gather = insertSwitch<CvSwitch2>(8);
  auto* spread = insertSwitch<CvSwitchOut>(2);
  EXPECT_EQ(gather->size(), 8u);
  source->cv = 0.5f;
  cable(source, SoundSource::kCvOut, gather, CvSwitch2::kFirstInput + 1);
  cable(gather, CvSwitch2::kCvOut, spread, CvSwitchOut::kCvIn);
  // The signal enters the second input and leaves by the second output, so it is heard only while
  // both switches stand at step 1, from beat 2 to beat 4.
  cable(spread, CvSwitchOut::kFirstOutput + 1, tap, SoundTap::kCvIn);
  blockSamples = 512;
  for (StandardModule* module : std::initializer_list<StandardModule*>{gather, spread})
    module->setIntParamById(SwitchModule::kBeatLength, 2);
  run(true);
  passUntil(1.9);
  EXPECT_EQ(tap->cv, 0);
  passUntil(2.1);
  EXPECT_EQ(tap->cv, 0.5f);
  spread->setIntParamById(StandardModule::kBypass, 1);
  pass();
  EXPECT_EQ(tap->cv, 0);
  passUntil(5.1);
  // Two beats a step: 5.1 / 2 gives step 2.
  EXPECT_EQ(gather->intValue(SwitchModule::kSwitchValue), 2);

  command(gather, quarlo_event::kClockReset);  // half of the way to the next step
  passUntil(6.1);
  // Without the reset it would be step 3 here.
  EXPECT_EQ(gather->intValue(SwitchModule::kSwitchValue), 0);
}

}  // namespace
}  // namespace quarlo_module
