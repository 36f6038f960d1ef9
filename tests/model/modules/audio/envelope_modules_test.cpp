/*
 * Tests modules that shape or follow control signals: an envelope started by a trigger, a follower
 * that turns audio into a level, and a node that moves a parameter of another module. A player
 * module defined here feeds them constant values and records the parameter changes it receives, so
 * it can serve as source and as target. The blocks are 64 frames at 48000, which lets the tests
 * give times as counts of passes.
 */
#include "model/modules/audio/audio_envelope.h"
#include "model/modules/audio/env_follower.h"
#include "model/modules/cv/param_mod_node.h"
#include "support/sound_fixture.h"

namespace quarlo_module {
namespace {

// Plays whatever the test puts into it.
class Player final : public ModuleType<Player> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("tply"), "Player", "Player"}, "Player", "Test_Player"};
  enum Param : unsigned { kSteps = 21, kChannel = 35, kCvOut = 254, kAudioOut = 193 };
  static constexpr auto kParams =
      extend(StandardModule::kParams, {intParam(kSteps, "Steps", kPfList | kPfNotify | kPfOneBased, 0, 15, 0, 4),
                                       intParam(kChannel, "Channel", kPfNotify, 0, 15, 0), portParam(kCvOut, "CV", 0),
                                       portParam(kAudioOut, "Audio", 0)});
  static constexpr PortDecl kPorts[] = {{"CV Out", kCvPort, kOutputPort, 0, kCvOut},
                                        {"Audio Out", kAudioPort, kOutputPort, 0, kAudioOut, 2}};
  // Control ports hold one value per control frame and audio ports one per sample, so the two are
  // filled to different lengths.
  void render(RenderContext* context) override {
    std::fill_n(getMediaBuffer(context, kCvPort, kOutputPort, 0)->cv(), context->controlFrames, cv);
    for (unsigned c = 0; c < 2; ++c) std::ranges::fill(getAudioBuffer(context, kOutputPort, 0)->frames(c), audio[c]);
  }
  // The old value is dropped and the new one kept as an integer; tests compare the list to see
  // what was sent and how often.
  void paramWasSet(unsigned id, int index, ParamValue, ParamValue value) override {
    changes.push_back({id, index, value.asInt()});
  }
  float cv = 0, audio[2] = {};
  struct Change {
    unsigned id;
    int index, value;
    // Lets the tests compare whole lists of changes with one EXPECT_EQ.
    bool operator==(const Change&) const = default;
  };
  std::vector<Change> changes;
};

class EnvelopeModules : public SoundFixture {
 protected:
  EnvelopeModules() : SoundFixture(48000, 64) {}
  // Runs once, before the first test of the suite, so the metas exist by the time modules are
  // added.
  static void SetUpTestSuite() {
    Player::createModuleMeta();
    AudioEnvelope::createModuleMeta();
    EnvFollower::createModuleMeta();
  }
};

TEST_F(EnvelopeModules, ATriggerStartsAndEndsTheEnvelope) {
  auto* player = add<Player>();
  auto* envelope = add<AudioEnvelope>();
  wire(player, Player::kCvOut, envelope->getPort(kCvPort, kInputPort, 0));
  envelope->setFloatParamById(AudioEnvelope::kAttack, -20);  // 0.1 s: 75 passes
  envelope->setFloatParamById(AudioEnvelope::kSustain, 0.25f);
  const auto heard = [&] { return envelope->getAudioBuffer(context, kOutputPort, 0); };
  player->cv = 1;
  for (int i = 0; i < 37; ++i) pass();
  // The attack rises with the cube of time: 37 of 75 passes give 0.493³, about 0.12, at the last
  // frame of the block.
  EXPECT_NEAR(heard()->channel(0)[63], std::pow(37 / 75.0, 3), 1e-3);
  EXPECT_EQ(heard()->channel(1)[63], heard()->channel(0)[63]);
  for (int i = 0; i < 250; ++i) pass();
  // Decay has ended by now, and the sustain level must be met exactly.
  EXPECT_EQ(heard()->channel(0)[0], 0.25f);
  player->cv = 0;
  // Eighty passes are about 107 ms, after which the release has to be at true zero.
  for (int i = 0; i < 80; ++i) pass();
  EXPECT_EQ(heard()->channel(1)[0], 0);
}

TEST_F(EnvelopeModules, TheFollowerAddsItsChannels) {
  auto* player = add<Player>();
  auto* follower = add<EnvFollower>();
  wire(player, Player::kAudioOut, follower->getPort(kAudioPort, kInputPort, 0));
  follower->setFloatParamById(EnvFollower::kAttack, 10);
  const auto out = [&] { return follower->getMediaBuffer(context, kCvPort, kOutputPort, 0)->cv(); };
  player->audio[0] = 1;
  for (int i = 0; i < 60; ++i) pass();
  // One time constant reaches 1 - 1/e, about 0.632.
  EXPECT_NEAR(out()[0], 1 - std::exp(-1.0), 0.01);  // after 480 control frames
  for (int i = 0; i < 1000; ++i) pass();
  EXPECT_NEAR(out()[0], 1, 1e-3);
  // 1 and -1 cancel, so the output falls to 0. That holds only if the channels are added before
  // the level is taken; adding two levels would not give 0.
  player->audio[1] = -1;
  for (int i = 0; i < 1000; ++i) pass();
  EXPECT_NEAR(out()[0], 0, 1e-3);
  follower->setIntParamById(EnvFollower::kBypass, 1);
  pass();
  // The last of the block's 8 control frames: bypass has to clear the buffer to its end.
  EXPECT_EQ(out()[7], 0);
}

TEST_F(EnvelopeModules, ASignalMovesAParameterOfAnotherModule) {
  auto* owner = add<Player>();
  auto* target = add<Player>();
  context->setRates(44100, 8, 64);
  auto graph = Ref<quarlo_node::NodeGraph>(quarlo_node::NodeGraph::newNodeGraph(mm()));
  quarlo_node::ParamModNode* node = quarlo_node::ParamModNode::newParamModNode(mm(), graph);
  node->setParentModule(owner);
  node->setModuleId(target->getModuleId());
  // Counted from one, so the change arrives with index 1.
  node->setParamIndex(2);
  node->setParamId(Player::kSteps);
  node->setAutoScale(true);
  node->setMinMaxFromParamMeta();
  EXPECT_EQ(node->getMinValue(), 1);  // as the musician sees it
  EXPECT_EQ(node->getMaxValue(), 16);

  const auto play = [&](float value, int frames) {
    // One control frame per call, as value points to a single float.
    context->controlFrames = 1;
    for (int i = 0; i < frames; ++i) node->renderFloatPM(context, &value);
  };
  // At 44100 / 8 control frames a second 100 ms are 551.25, so 552 calls still send nothing and
  // the next one does.
  play(1, 552);  // 100 ms of control frames
  EXPECT_TRUE(target->changes.empty());
  play(1, 1);
  // With scaling on, -1 to 1 covers the stored range 0 to 15, so 1 arrives as 15 and the -1
  // further down as 0.
  EXPECT_EQ(target->changes, (std::vector<Player::Change>{{Player::kSteps, 1, 15}}));
  play(1, 2000);  // a constant sends nothing
  play(-1, 1);
  EXPECT_EQ(target->changes.size(), 2u);
  EXPECT_EQ(target->changes.back(), (Player::Change{Player::kSteps, 1, 0}));

  node->setAutoScale(false);
  node->setParamId(Player::kChannel);
  node->setMinMaxFromParamMeta();
  play(7.5f, 1000);
  // Unscaled, 7.5 is rounded to 8. This parameter is no list, so its index is 0.
  EXPECT_EQ(target->changes.back(), (Player::Change{Player::kChannel, 0, 8}));
  // An unknown parameter sends nothing, and an unknown module leaves the node with id 0. The count
  // stays at the three changes so far: 15, 0 and 8.
  node->setParamId(9999);
  play(3, 1000);
  node->setModuleId(777);
  node->setParamId(Player::kSteps);
  EXPECT_EQ(node->getModuleId(), 0u);
  EXPECT_EQ(target->changes.size(), 3u);

  node->setModuleId(target->getModuleId());
  node->setParamId(Player::kChannel);
  // The node has to forget its target before that is gone, or the next render would reach into a
  // deleted module.
  node->moduleWillBeDeleted(target);
  EXPECT_EQ(node->getModuleId(), 0u);
  play(3, 1000);
  EXPECT_EQ(target->changes.size(), 3u);
}

}  // namespace
}  // namespace quarlo_module
