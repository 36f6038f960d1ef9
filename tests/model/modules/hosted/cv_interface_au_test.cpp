/*
 * Runs the module for control-voltage units against fake units inside the whole program. The
 * fixture offers a voice, an effect and a unit that fails to open, and the tests add them by
 * reference string, then read their output buses sample by sample. They cover the scaling of
 * parameters to voltages, presets that the unit changes by itself, wiring on insertion, and ports
 * that must outlive an absent unit. Several tests save and reopen the project, after which the
 * module has to be fetched again through hostedIn().
 */
#include "model/modules/hosted/cv_interface_au.h"

#include <gmock/gmock.h>

#include "model/media/files/kalei_file_utils.h"
#include "platform/files.h"
#include "support/fake_units.h"
#include "support/hosted_fixture.h"

namespace quarlo_module {
namespace {

class CvUnits : public HostedFixture {
 protected:
  CvUnits()
      : HostedFixture([] {
          std::vector<FakeUnits::Unit> units = {
              FakeUnits::unit(platform::kInstrumentUnit, "SWvc", "ExSl", "CV: Voice", {0, 6, false, false, {}}),
              FakeUnits::unit(platform::kMusicEffectUnit, "SWdc", "ExSl", "CV: DC"),
              FakeUnits::unit(platform::kInstrumentUnit, "Volt", "Motu", "CV: Ramps")};
          // Applies to the last entry, "Volt", which is listed but cannot be opened.
          units.back().opens = false;
          return std::make_unique<FakeUnits>(std::move(units));
        }) {}
  ~CvUnits() override { platform::removeFile(KaleiFileUtils::getPathnameForAuInfoCache()); }

  std::vector<float> firstThree(GenericAuModule* module, unsigned bus) {
    // One pass goes by before reading, so that a parameter just set has reached the output.
    guardedRun(1);
    const std::vector<float> all = output(module, 1, bus);
    return {all.begin(), all.begin() + 3};
  }
};

// The fake's "Offset" has the number of the first input's parameter.
TEST_F(CvUnits, AConnectedInputMovesItsParameterAndTheAcKindMakesACarrierOfIt) {
  using testing::ElementsAre;
  askFor("Qz05_FaderBox");
  StandardModule* faders = stack()->getModule(stack()->getNumModules() - 2);
  GenericAuModule* voice = add("aumu_SWvc_ExSl_AC");
  ASSERT_TRUE(dynamic_cast<CvInterfaceAu*>(voice));
  EXPECT_TRUE(voice->getPortByParamId(GenericAuModule::kMidiIn)->isConnected());
  EXPECT_FALSE(voice->getPortByParamId(GenericAuModule::kAudioOut)->isConnected());

  setParam(voice, GenericAuModule::kFirstUnitParam + unsigned(FakeUnit::kOffset), 0.5f);
  // The sign flips from sample to sample because of the AC kind. The size 0.75 fits a bipolar
  // parameter moved into the range from 0 to 1: (0.5 + 1) / 2. The next bus keeps 0.5 as it is.
  EXPECT_THAT(firstThree(voice, 2), ElementsAre(0.75f, -0.75f, 0.75f));
  EXPECT_THAT(firstThree(voice, 3), ElementsAre(0.5f, -0.5f, 0.5f)) << "never bipolar";
  {
    // The port and its connection are changed directly on the model, so the engine's domain is
    // entered first.
    const quarlo_base::DomainScope scope(app->getEngine());
    voice->addPortRefParam(CvInterfaceAu::kFirstCvIn, faders->getPort(kCvPort, kOutputPort, 0)->getPortRef());
    voice->updateConnections();
  }
  EXPECT_THAT(firstThree(voice, 0), ElementsAre(0.5f, -0.5f, 0.5f));

  save(folder / "Song.kmp");
  reopen(folder / "Song.kmp");
  EXPECT_THAT(firstThree(hostedIn(), 0), ElementsAre(0.5f, -0.5f, 0.5f));
  setParam(hostedIn(), StandardModule::kBypass, 1);
  EXPECT_THAT(firstThree(hostedIn(), 0), testing::Each(0));
  EXPECT_EQ(faults.total(), 0);
}

TEST_F(CvUnits, APresetThatTheUnitChoosesItselfBecomesTheModulesWithoutAGap) {
  GenericAuModule* voice = add("aumu_SWvc_ExSl");
  const auto choose = [&](const char* name, float offset) {
    as<FakeUnit>(*voice->unit()).chooseOwnPreset(name, offset);
    // Recording starts right after the choice and compares every sample, so even a single wrong
    // one between the old and new offset fails.
    EXPECT_THAT(record(voice, 4), testing::Each(offset)) << "a voltage must not drop";
    EXPECT_EQ(presetName(voice), name);
    const int tag = voice->getIntParamById(GenericAuModule::kPresetTag);
    const std::string* stored = voice->getAuPresetMetaForTag(tag)->getClassInfo();
    EXPECT_TRUE(stored && *stored == voice->unit()->stateText(name));
    return tag;
  };
  EXPECT_EQ(choose("Bass", 0.25f), 0) << "one state for all presets";

  // From here the stack's presets hold separate unit states. Choices made under preset 1 must get
  // tag 1 and replace each other, while preset 0 still brings back "Bass" with 0.25.
  voice->setStaticPresets(false);
  copyStackPreset();
  selectStackPreset(1);
  EXPECT_EQ(choose("Lead", 0.5f), 1) << "the first preset keeps its own";
  EXPECT_EQ(choose("Pad", 0.75f), 1);
  selectStackPreset(0);
  ASSERT_TRUE(runUntil([&] { return voice->unit()->param(FakeUnit::kOffset) == 0.25f; }));
  EXPECT_EQ(presetName(voice), "Bass");
  EXPECT_EQ(faults.total(), 0);
}

TEST_F(CvUnits, TheEffectDoesNotInsertItself) {
  GenericAuModule* dc = add("aumf_SWdc_ExSl");
  ASSERT_TRUE(dc);
  EXPECT_FALSE(dc->getPortByParamId(GenericAuModule::kAudioIn)->isConnected());
  EXPECT_FALSE(dc->getPortByParamId(GenericAuModule::kAudioOut)->isConnected());
}

TEST_F(CvUnits, AProjectKeepsThePortsOfAUnitThatIsNotHere) {
  add("aumu_Volt_Motu");
  // The second round saves a project that was itself read from a file, so the port names must come
  // through storage twice without the unit to ask.
  for (const char* name : {"Song.kmp", "Again.kmp"}) {
    save(folder / name);
    reopen(folder / name);
  }
  const ModuleMeta& meta = *hostedIn()->getModuleMeta();
  const auto nameOf = [&](unsigned id) { return meta.getPortMetaForParamId(id)->name->str(); };
  EXPECT_FALSE(hostedIn()->unit());
  EXPECT_EQ(nameOf(GenericAuModule::kAudioOut), "Audio Thru");
  EXPECT_EQ(nameOf(GenericAuModule::kAudioOut + 12), "Audio/CV Out 12");
  // The offset counts from zero and the name from one, so 23 belongs to "Ramp 24".
  EXPECT_EQ(nameOf(CvInterfaceAu::kFirstCvIn + 23), "Ramp 24");
}

}  // namespace
}  // namespace quarlo_module
