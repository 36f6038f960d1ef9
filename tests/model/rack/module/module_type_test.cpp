/*
 * Takes a small module type from its declaration through presets, cloning, files and back. The
 * suite first registers the classes that a stream has to create and then the type's own
 * description; the tests build modules from these. Values are set by parameter id, copied into
 * presets, and written by a binary or a text stream. A module that was read needs fileWasLoaded
 * before its values are looked at, and one that stands in no stack is removed from the domain by
 * the test itself.
 */
#include "model/rack/module/module_type.h"

#include <gtest/gtest.h>

#include "model/runtime/base/binary_stream.h"
#include "model/runtime/base/text_stream.h"
#include "platform/files.h"
#include "support/domain_fixture.h"
#include "support/scratch_folder.h"

namespace quarlo_model {
namespace {

// A module as a newcomer writes one: a gain with a value for each of four steps.
class StepGain final : public ModuleType<StepGain> {
 public:
  static constexpr ModuleDecl kClass{typeCode("tsgn"), "StepGain", "StepGain", "Step Gain", "Test_StepGain"};
  // The ids are free numbers that calls and files go by. The place of a parameter in kParams, its
  // offset, is independent of them.
  enum Param : unsigned { kVolume = 437, kSteps = 21, kCurrentStep = 14, kCvIn = 83, kCvOut = 254 };
  static constexpr auto kParams =
      extend(StandardModule::kParams, {
                                          floatParam(kVolume, "Volume", kPfAssignable | kPfNotify, 0, 2, 1),
                                          intParam(kSteps, "Steps", kPfList | kPfRandomize, 0, 10, 5, 4),
                                          intParam(kCurrentStep, "Current Step", kPfNoPreset, 0, 3, 0),
                                      });
  static constexpr PortDecl kPorts[] = {{"CV In", kCvPort, kInputPort, 0, kCvIn},
                                        {"CV Out", kCvPort, kOutputPort, 0, kCvOut}};

  // Keeps the size of the last step, which shows that both the old and the new value arrive here.
  // A first change from the default 1 to 1.5 leaves 0.5.
  void paramWasSet(unsigned, int, ParamValue oldValue, ParamValue newValue) override {
    lastChange = newValue.asFloat() - oldValue.asFloat();
  }
  float lastChange = 0;
};
constexpr unsigned kSgVolumeOF = offsetOf(StepGain::kParams, StepGain::kVolume),
                   kSgStepsOF = offsetOf(StepGain::kParams, StepGain::kSteps);
// The parameters of StandardModule come first and take offset 0, so the module's own start at 1 in
// the order of kParams. A further standard parameter would shift them and stop the build here.
static_assert(kSgVolumeOF == 1 && kSgStepsOF == 2);

class ModuleTypeTest : public DomainFixture {
 protected:
  static void SetUpTestSuite() {
    // Besides the module itself, the streams have to create the lists, maps, strings, value arrays
    // and presets that it holds.
    const ObjectMeta metas[] = {StepGain::newMeta(), ArrayList::newMeta(),       HashMap::newMeta(),
                                String::newMeta(),   ParamValueArray::newMeta(), Preset::newMeta()};
    addObjectMetas(metas);
    StepGain::createModuleMeta();
  }
};

TEST_F(ModuleTypeTest, KeepsValuesInPresets) {
  StepGain* module = StepGain::newModule(mm());
  EXPECT_STREQ(module->nameText(), "Step Gain");
  // Only Steps has kPfRandomize, and each of its four indices counts as a pair of its own.
  EXPECT_EQ(module->getModuleMeta()->getRandomizationPairs().size(), 4u);
  module->setFloatParamById(StepGain::kVolume, 1.5f);
  EXPECT_FLOAT_EQ(module->lastChange, 0.5f);
  module->setIntParamById(StepGain::kSteps, 2, 9);
  // Preset 1 starts as a copy of the current values. The 0.25 is then written while preset 1 is
  // current, so preset 0 must still have its 1.5 after the switch back.
  module->snapshotPreset(1);
  module->setCurrPreset(1);
  module->setFloatParamById(StepGain::kVolume, 0.25f);
  module->setCurrPreset(0);
  EXPECT_FLOAT_EQ(module->getFloatParamByOffset(kSgVolumeOF), 1.5f);
  EXPECT_EQ(module->getIndexedIntParamByOffset(kSgStepsOF, 2), 9);
  // Index 1 was never set and still has the default 5, so writing index 2 did not touch its
  // neighbour.
  EXPECT_EQ(module->getIndexedIntParamByOffset(kSgStepsOF, 1), 5);
  module->removeFromDomain();
}

TEST_F(ModuleTypeTest, GoesThroughBothFormatsAndIsCloned) {
  Ref<StepGain> module = StepGain::newModule(mm());
  module->setIntParamById(StepGain::kSteps, 3, 7);
  module->setFloatParamById(StepGain::kVolume, 0.5f);
  module->snapshotPreset(1);
  Ref<StepGain> clone = cloneOf(module);
  EXPECT_EQ(clone->getIntParamById(StepGain::kSteps, 3), 7);
  clone->removeFromDomain();

  BinaryObjectOutputStream out;
  out.writeObject(module);
  module->removeFromDomain();
  module = nullptr;
  // Kept as a copy of its own, as it is both the input of the reader and the yardstick for the
  // second writing.
  const std::vector<uint8_t> bytes(out.bytes().begin(), out.bytes().end());

  BinaryObjectInputStream in(mm(), bytes);
  // The build number and the scope have to be known to the stream before it reads the first
  // object.
  in.setBuildNumber(207);
  in.setDefaultScope(0);
  Ref<StepGain> read = in.readAllFor<StepGain>();
  ASSERT_TRUE(read);
  EXPECT_EQ(in.getError(), 0u);
  read->fileWasLoaded();
  EXPECT_EQ(read->getIntParamById(StepGain::kSteps, 3), 7);
  EXPECT_EQ(read->numPresets(), 2u);

  BinaryObjectOutputStream again;
  again.writeObject(read);
  // Writing what was read gives the same bytes, so nothing was lost, added or reordered on the
  // way.
  EXPECT_EQ(std::vector<uint8_t>(again.bytes().begin(), again.bytes().end()), bytes);
  read->removeFromDomain();
}

TEST_F(ModuleTypeTest, DescriptionsKeepTheirFormInFiles) {
  const ScratchFolder folder;
  ModuleMeta* meta = ModuleMeta::newModuleMeta(mm());
  declareParam(meta, StandardModule::kParams[0]);
  declareParam(meta, floatParam(104, "Offset", kPfAssignable, -1, 1, 0));
  declarePort(meta, {"Clock In", kClockPort, kInputPort, 0, 211});
  // Comes after the last declareParam, so the map covers both parameters.
  meta->setupParamMetaMap();
  // Gives the last line of what the object writes. The file is closed before it is read back, so
  // that all of it is there. The search starts at size - 2 to skip the closing line break:
  // "a\nb\n" gives "b\n", and a text of one line is returned whole, since npos + 1 is 0.
  const auto lineOf = [&](Object* object) {
    const std::string path = folder / "line";
    TextFileObjectOutputStream out(path);
    out.writeObject(object);
    EXPECT_EQ(out.close(), 0);
    const std::string text = platform::readFile(path, 1 << 16).value_or("");
    return text.substr(text.rfind('\n', text.size() - 2) + 1);
  };
  EXPECT_EQ(lineOf(meta->portMetaList->get(0)), "\"prtm\",1,1,0,^,2,4,0,0,0,211,1,0,0,-1.000000,-1.000000,\n");
  EXPECT_EQ(lineOf(meta->paramMetaList->get(1)),
            "\"prmm\",1,1,0,^,2,0,104,4,0,0,0,0,0:-1.000,0:1.000,0:0.0,1,0,0,100,\n");
}

TEST_F(ModuleTypeTest, ATypeThatThisBuildDoesntKnowKeepsItsValues) {
  const ScratchFolder folder;
  const std::string path = folder / "Module.kmod";
  // Writes the module behind a magic number, takes it out of the domain and returns the text of
  // the file. The caller's reference keeps the object itself alive.
  const auto write = [&](StandardModule* module) {
    TextFileObjectOutputStream out(path);
    out.writeMagicNumber(typeCode("kpt1"));
    out.writeObject(module);
    EXPECT_EQ(out.close(), 0);
    module->removeFromDomain();
    return platform::readFile(path, 1 << 20).value_or("");
  };
  Ref<StepGain> module = StepGain::newModule(mm());
  module->setIntParamById(StepGain::kSteps, 3, 7);
  module->setFloatParamById(StepGain::kVolume, 0.5f);
  module->snapshotPreset(1);
  std::string stored = write(module);
  // Both names have 13 letters, so the text keeps its length. The loop ends because the new name
  // no longer matches the search.
  for (size_t at; (at = stored.find("Test_StepGain")) != std::string::npos;) stored.replace(at, 13, "Test_StepGone");
  platform::writeFile(path, stored);

  TextFileObjectInputStream in(mm(), path);
  // The number written ahead of the module has to be consumed before the first object can be read.
  in.readMagicNumber();
  // Emptied so that the result can only come from the file. The loop below keeps the last object
  // of the stream, and the cast gives null for one that is not a StepGain.
  module = nullptr;
  while (Object* object = in.readObject()) module = dynamic_cast<StepGain*>(object);
  ASSERT_TRUE(module);
  module->fileWasLoaded();
  EXPECT_EQ(module->getIntParamById(StepGain::kSteps, 3), 0) << "it has no parameters here";
  // Switching there and back would overwrite the stored values if they were replaced by what the
  // module knows; the comparison below shows that they survive.
  module->setCurrPreset(1);
  module->setCurrPreset(0);
  EXPECT_EQ(write(module), stored);
}

}  // namespace
}  // namespace quarlo_model
