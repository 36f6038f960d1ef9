#include "model/rack/composite/composite_mod.h"
#include "support/domain_fixture.h"

namespace quarlo_module {
namespace {

class Composites : public DomainFixture {};

TEST_F(Composites, ShowParametersOfTheModulesInside) {
  ParamMeta* level = ParamMeta::newParamMeta(mm(), "Level", 54);
  ModuleMeta* inside = ModuleMeta::newModuleMeta(mm());
  inside->addParamMeta(level);
  inside->setupParamMetaMap();

  const Ref<CompModMeta> composite = CompModMeta::newCompModMeta(mm(), "Layers", "Test_Layers");
  composite->copyParamFromModuleMeta(200, 54, *inside, 1);
  composite->addParamMapping(200, 2, 54);
  EXPECT_EQ(composite->getParamMapping(200)->size(), 2u);
  EXPECT_EQ(composite->getParamMapping(54), nullptr);

  const Ref<ModuleMeta> meta = CompositeMod::createModuleMeta(mm(), composite);
  EXPECT_TRUE(meta->getParamMetaForParamId(200)->has(kPfFromSubModule));
  const Ref<CompositeMod> module = CompositeMod::make(mm());
  module->init();
  module->initWithMeta(meta);
  module->setFloatParamById(200, 0.5f);
  EXPECT_EQ(module->getFloatParamById(200), 0.5f);
  module->removeFromDomain();

  SubModMeta* sub = SubModMeta::newSubModMeta(mm(), "A", "Test_A", 1);
  sub->setValueForParamId(5, 2.5f);
  EXPECT_EQ(sub->getValueForParamId(5), ParamValue(2.5f));
  EXPECT_EQ(sub->getValueForParamId(6), ParamValue(0));
}

}  // namespace
}  // namespace quarlo_module
