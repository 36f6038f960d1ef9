/*
 * Builds composite modules from a description and checks the modules and parameters inside them. A
 * CompModMeta lists the inner modules by tag and reference string and maps outer parameter ids to
 * inner ones; createModuleMeta turns it into the meta that a CompositeMod is initialized with. The
 * inner modules appear only when createSubModules asks its callback for a prototype of each.
 */
#include "model/rack/composite/composite_mod.h"
#include "model/rack/stack_io/placeholder.h"
#include "support/domain_fixture.h"

namespace quarlo_module {
namespace {

enum Param : unsigned { kLevelInside = 54, kLevel = 200 };  // of the module inside, and as the composite shows it

class Composites : public DomainFixture {
 protected:
  Composites() : DomainFixture(quarlo_base::kDispatcherDomain) {}
};

TEST_F(Composites, MakeTheModulesInsideFromPrototypes) {
  domain->setLogLevel(quarlo_base::kLogPanic);
  Placeholder::createModuleMeta();
  const Ref<Placeholder> prototype = Placeholder::newModule(mm());
  CompModMeta* composite = CompModMeta::newCompModMeta(mm(), "Layers", "Test_Layers");
  composite->subModMetaList->add(SubModMeta::newSubModMeta(mm(), "A", "Test_Unknown", 1));
  composite->subModMetaList->add(SubModMeta::newSubModMeta(mm(), "B", "Test_Known", 2));
  const Ref<ModuleMeta> meta = CompositeMod::createModuleMeta(mm(), composite);
  const Ref<CompositeMod> module = CompositeMod::make(mm());
  module->init();
  module->initWithMeta(meta);
  // Set before the inner modules exist, this count must still reach them: the one with tag 2 ends
  // up with three presets as well.
  module->setMinNumPresets(3);

  // The callback returns null for a reference string it does not know. That leaves tag 1 empty and
  // does not keep tag 2 from being made.
  module->createSubModules(RenderContext::newRenderContext(mm(), nullptr), [&](std::string_view refString) {
    return refString == "Test_Known" ? prototype.get() : nullptr;
  });
  module->initProductionData();
  EXPECT_FALSE(module->getSubModuleByTag(1));
  const StandardModule* inside = module->getSubModuleByTag(2);
  ASSERT_TRUE(inside);
  EXPECT_NE(inside->getEntityId().scope, module->getEntityId().scope);
  EXPECT_TRUE(inside->isInRenderLoop());
  EXPECT_EQ(inside->numPresets(), 3u);
  module->removeFromDomain();
  prototype->removeFromDomain();
}

TEST_F(Composites, ShowParametersOfTheModulesInside) {
  ParamMeta* level = ParamMeta::newParamMeta(mm(), "Level", kLevelInside);
  ModuleMeta* inside = ModuleMeta::newModuleMeta(mm());
  inside->addParamMeta(level);
  inside->setupParamMetaMap();

  const Ref<CompModMeta> composite = CompModMeta::newCompModMeta(mm(), "Layers", "Test_Layers");
  // The copy also makes the first mapping, to tag 1. With the one added for tag 2, a single outer
  // parameter drives two inner ones.
  composite->copyParamFromModuleMeta(kLevel, kLevelInside, *inside, 1);
  composite->addParamMapping(kLevel, 2, kLevelInside);
  EXPECT_EQ(composite->getParamMapping(kLevel)->size(), 2u);
  // Mappings are found by the outer id 200 only; the inner id 54 leads to none.
  EXPECT_EQ(composite->getParamMapping(kLevelInside), nullptr);

  const Ref<ModuleMeta> meta = CompositeMod::createModuleMeta(mm(), composite);
  EXPECT_TRUE(meta->getParamMetaForParamId(kLevel)->has(kPfFromSubModule));
  const Ref<CompositeMod> module = CompositeMod::make(mm());
  module->init();
  module->initWithMeta(meta);
  module->setFloatParamById(kLevel, 0.5f);
  EXPECT_EQ(module->getFloatParamById(kLevel), 0.5f);
  module->removeFromDomain();

  SubModMeta* sub = SubModMeta::newSubModMeta(mm(), "A", "Test_A", 1);
  sub->setValueForParamId(5, 2.5f);
  EXPECT_EQ(sub->getValueForParamId(5), ParamValue(2.5f));
  // An id without a stored value reads as 0.
  EXPECT_EQ(sub->getValueForParamId(6), ParamValue(0));
}

}  // namespace
}  // namespace quarlo_module
