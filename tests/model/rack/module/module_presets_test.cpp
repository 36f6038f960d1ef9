// What becomes of a module's values: by presets, by resets, by chance, and by what a controller recorded.
#include <cmath>
#include <map>

#include "model/rack/module/auto_evolve.h"
#include "model/rack/module/module_type.h"
#include "support/stack_fixture.h"

namespace quarlo_model {
namespace {

// A module whose four parameters differ in their flags, so a test can see which values belong to
// one preset, which are shared by all and which outlive a reset. What it is told ends up in one
// string, changes, which a test clears just before the call that it looks at.
class Values final : public ModuleType<Values> {
 public:
  static constexpr ModuleDecl kClass{typeCode("tval"), "Values", "Values", "Values", "Test_Values"};
  enum Param : unsigned { kLevel = 3, kSteps, kShared, kMode };
  static constexpr auto kParams =
      extend(StandardModule::kParams, {
                                          floatParam(kLevel, "Level", kPfAssignable, 0, 1, 0.5f),
                                          floatParam(kSteps, "Steps", kPfList, 0, 1, 0, 4),
                                          intParam(kShared, "Shared", kPfAllPresets, 0, 9, 1),
                                          intParam(kMode, "Mode", kPfEditorSetting, 0, 9, 2),
                                      });
  static constexpr std::array<PortDecl, 0> kPorts{};

  bool moduleIsStatic() const override { return isStatic; }
  // Logs id, dot, index and a space, so index 2 of parameter 4 gives "4.2 ". The call then goes on
  // to StandardModule, so logging takes nothing away from the normal handling.
  void setParamChanged(unsigned id, int index, ParamValue value, int64_t refNum) override {
    changes += std::to_string(id) + "." + std::to_string(index) + " ";
    StandardModule::setParamChanged(id, index, value, refNum);
  }
  // No space follows the number: transformations 1 and 2 in one go leave "12".
  void performTransformation(int number, ParamValueArray*) override { changes += std::to_string(number); }

  std::string changes;
  bool isStatic = false;
};

class ModulePresets : public StackFixture {
 protected:
  static void SetUpTestSuite() { Values::createModuleMeta(); }
  // Four presets with the levels 0.1, 0.2, 0.3 and 0.4: A to D.
  ModulePresets() {
    module->setFloatParamById(Values::kLevel, 0.1f);
    for (unsigned n = 1; n < 4; ++n) {
      // The snapshot has to come first, since it fills preset n from the current values; a level
      // written before it would be lost. Preset 0 stays the current one throughout.
      module->snapshotPreset(n);
      module->setParamByIdForPreset(Values::kLevel, 0, n, float(n + 1) * 0.1f);
    }
  }
  std::string order() const {
    std::string letters;
    // Rounding is needed because 0.3f * 10 need not be exactly 3. A level of 0.3 gives 'A' + 3 -
    // 1, which is 'C'.
    for (unsigned n = 0; n < module->numPresets(); ++n)
      letters += char('A' + std::lround(module->getParamByIdForPreset(Values::kLevel, 0, n).asFloat() * 10) - 1);
    return letters;
  }
  Values* module = add<Values>();
};

TEST_F(ModulePresets, SwitchingTellsWhatDiffersAndMovingKeepsAll) {
  module->setParamByIdForPreset(Values::kSteps, 2, 1, 0.7f);
  module->changes.clear();
  module->setCurrPreset(1);
  // Level goes from 0.1 to 0.2 and step 2 from 0 to 0.7. What is equal in both presets is not
  // reported.
  EXPECT_EQ(module->changes, "3.0 4.2 ");
  // The target is a place counted before the preset is taken out: A lands in front of the preset
  // that stood at 2, so ABCD turns into BACD and not into BCAD.
  module->movePreset(0, 2);
  EXPECT_EQ(order(), "BACD");
  module->movePreset(2, 0);
  EXPECT_EQ(order(), "CBAD");
  module->deletePreset(1);
  EXPECT_EQ(order(), "CAD");
}

TEST_F(ModulePresets, StaticModulesHaveOne) {
  Values* other = Values::newModule(mm());
  // Has to be set before the calls below. A static module then ignores the wish for four presets,
  // the switch to preset 2 and the deletion of its last preset.
  other->isStatic = true;
  other->setMinNumPresets(4);
  other->setCurrPreset(2);
  other->deletePreset(0);
  EXPECT_EQ(other->numPresets(), 1u);
  EXPECT_EQ(other->currPresetNum(), 0u);
  other->removeFromDomain();
}

TEST_F(ModulePresets, ValuesAreSharedCopiedAndReset) {
  module->setIntParamById(Values::kShared, 7);
  // Written while preset 0 is current, read from preset 3: kPfAllPresets gives all presets the
  // same value.
  EXPECT_EQ(module->getParamByIdForPreset(Values::kShared, 0, 3).asInt(), 7);
  module->copyParamValueToAllPreset(Values::kLevel, 0);
  EXPECT_EQ(order(), "AAAA");
  module->setIntParamById(Values::kMode, 8);
  // The 2 is the index and the 1 the value, so there is something for the reset to clear.
  module->setFloatParamById(Values::kSteps, 2, 1);
  module->setAllParamsToDefault();
  EXPECT_FLOAT_EQ(module->getFloatParamById(Values::kLevel), 0.5f);
  EXPECT_FLOAT_EQ(module->getFloatParamById(Values::kSteps, 2), 0);
  EXPECT_EQ(module->getIntParamById(Values::kMode), 8) << "a setting of the editor";
}

TEST_F(ModulePresets, TheLessProbableNeverHappensAlone) {
  module->setupEvolution();
  // The last number is a percentage. One draw serves both settings: under 20 both happen, from 20
  // to 70 only the second, above that neither, which makes 20, 50 and 30 percent of the passes.
  module->addEvolveSetting(0, 1, 20);
  module->addEvolveSetting(0, 2, 70);
  std::map<std::string, int> seen;
  for (int i = 0; i < 10000; ++i) {
    module->changes.clear();
    module->evolve(0, 1);
    ++seen[module->changes];
  }
  // Checked before the lookups below, because operator[] on a map adds a key that isn't there. A
  // size of 3 also proves that "1" alone never came up.
  ASSERT_EQ(seen.size(), 3u);
  // The margins are about five standard deviations wide (40 for 2000 hits in 10000), so chance
  // alone hardly ever fails the test.
  EXPECT_NEAR(seen["12"], 2000, 200);
  EXPECT_NEAR(seen["2"], 5000, 250);
  EXPECT_NEAR(seen[""], 3000, 250);
}

TEST(AutoEvolveTest, CountsBeatsAndBars) {
  AutoEvolve evolve;
  const int amounts[] = {3, 100, 101};  // every third beat, every bar, every second bar
  for (int d = 0; d < 3; ++d) evolve.setAmount(d, amounts[d]);
  std::string due[3];
  for (int beat = 1; beat <= 12; ++beat) {
    // A bar is counted on beats 4, 8 and 12, so every second bar comes due once in twelve beats,
    // on beat 8.
    evolve.count(true, beat % 4 == 0);
    for (int d = 0; d < 3; ++d)
      if (evolve.take(d)) due[d] += std::to_string(beat) + " ";
  }
  EXPECT_EQ(due[0], "3 6 9 12 ");
  EXPECT_EQ(due[1], "4 8 12 ");
  EXPECT_EQ(due[2], "8 ");
}

// A track begins with the value that there was before the controller moved it, also when it takes the place of another.
TEST_F(ModulePresets, ControllersAreRecorded) {
  context->clockBuffer = MediaBuffer::newBuffer(mm(), kClockPort, 8, 8);
  // The controller's move is timed by the clock buffer, so the beat is written there before the
  // position is handed over.
  const auto move = [&](double beat, float position) {
    context->clockBuffer->beats()[0] = beat;
    module->handleMidiCcAssign(Values::kLevel, 0, position);
  };
  // The second round records over the track that the first one left behind, and must give the same
  // result.
  for (const unsigned take : {1u, 2u}) {
    context->rtaRecState = kRtaRecording;
    context->rtaStartTime = 4;
    context->rtaRecNumber = take;
    module->setFloatParamById(Values::kLevel, 0.9f);  // by hand in the window: not recorded
    EXPECT_EQ(module->currPreset()->hasRtaTracks(), take == 2);
    move(5, 0.2f);
    move(6, 0.3f);
    RtaEventTrack* track = module->currPreset()->getRtaTrack(Values::kLevel, 0);
    ASSERT_TRUE(track);
    // The 0.9 from before the first move, then 0.2 at beat 5 and 0.3 at beat 6.
    EXPECT_EQ(track->getNumberOfEvents(), 3u);
    context->rtaRecState = kRtaEnded;
    context->rtaEndTime = 8;
    context->transportRunning = true;
    // This pass closes the take, so it has to run between setting kRtaEnded with the end time and
    // clearing the state.
    render();
    context->rtaRecState = 0;
    // The take spans beats 4 to 8 and repeats every four beats. Beat 13.5 lies 1.5 beats into a
    // round, after the move at 5 and before the one at 6, so it plays 0.2; beat 16.5 is in the
    // next round and starts over with 0.9.
    for (const auto& [beat, level] :
         {std::pair(12.5, 0.9f), std::pair(13.5, 0.2f), std::pair(14.5, 0.3f), std::pair(16.5, 0.9f)}) {
      for (unsigned i = 0; i < context->controlFrames; ++i) context->clockBuffer->beats()[i] = beat;
      render();
      EXPECT_FLOAT_EQ(module->getFloatParamById(Values::kLevel), level) << take << ", " << beat;
    }
  }
}

}  // namespace
}  // namespace quarlo_model
