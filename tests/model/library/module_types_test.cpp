// What every module type must do, present and future: whatever has a kind in the library is tried here.
#include <set>

#include "model/base/binary_stream.h"
#include "model/base/text_stream.h"
#include "model/library/class_register.h"
#include "model/library/module_library.h"
#include "support/realtime_guard.h"
#include "support/scratch_folder.h"
#include "support/stack_fixture.h"

namespace quarlo_model {
namespace {

struct TypeRow {
  const LibraryEntry* entry;
};
void PrintTo(const TypeRow& row, std::ostream* out) { *out << row.entry->refString; }

std::vector<TypeRow> allTypes(bool plugin) {
  std::vector<TypeRow> types;
  for (const LibraryCategory& category : libraryCategories())
    for (const LibraryEntry& entry : category.entries)
      if (entry.kind && !(entry.flags & (plugin ? kOnlyProgram : kOnlyPlugin))) types.push_back({&entry});
  return types;
}

class EveryModuleType : public StackFixture, public testing::WithParamInterface<TypeRow> {
 protected:
  EveryModuleType() {
    domain->setLogLevel(quarlo_base::kLogPanic);
    registerClasses();
    registerModuleClasses(false);
  }
  StandardModule* newModule() {
    const ModuleKind& kind = *GetParam().entry->kind;
    const ModuleMeta* meta = lookupModuleMetaByRef(GetParam().entry->refString);
    return kind.make(mm(), meta ? meta : kind.describe());
  }
};

TEST_P(EveryModuleType, RendersUnconnectedAndSplitWithoutAskingTheSystem) {
  put(newModule(), ~0u, false);
  for (int pass = 0; pass < 10; ++pass) render(pass == 4 ? 3 : 0);
  domain->finishPass();
  RealtimeFaults faults;
  {
    const RealtimeScope realtime(faults);
    for (int pass = 0; pass < 10; ++pass) {
      render(pass == 4 ? 3 : 0);
      domain->finishPass();
    }
  }
  EXPECT_EQ(faults.total(), 0);
}

TEST_P(EveryModuleType, IsTheSameAfterGoingThroughFiles) {
  const auto written = [](StandardModule* module) {
    testing::internal::CaptureStdout();
    quarlo_base::BinaryObjectOutputStream out;
    out.writeMagicNumber(typeCode("kpb2"));
    out.writeObject(module);
    // What fields() refers to, subObjects() has to name too, or it is lost.
    EXPECT_EQ(testing::internal::GetCapturedStdout().find("no ref num"), std::string::npos);
    return std::vector<uint8_t>(out.bytes().begin(), out.bytes().end());
  };
  const auto read = [this](const std::vector<uint8_t>& bytes) {
    quarlo_base::BinaryObjectInputStream in(mm(), bytes);
    in.readMagicNumber();
    in.setBuildNumber(207);
    Ref<StandardModule> module;
    while (Object* object = in.readObject()) module = dynamic_cast<StandardModule*>(object);
    EXPECT_EQ(in.getError(), 0u);
    if (module) module->fileWasLoaded();
    return module;
  };
  Ref<StandardModule> module = newModule();
  const auto first = written(module);
  module->removeFromDomain();
  module = read(first);
  ASSERT_TRUE(module);
  const auto second = written(module);
  module->removeFromDomain();
  module = read(second);
  ASSERT_TRUE(module);
  EXPECT_EQ(written(module), second);
  EXPECT_TRUE(module->checkDomainForAll(domain->getDomainId()));
  module->removeFromDomain();
}

INSTANTIATE_TEST_SUITE_P(Library, EveryModuleType, testing::ValuesIn(allTypes(false)),
                         [](const auto& info) { return std::string(info.param.entry->refString).substr(5); });

TEST(ModuleTypes, PortsBelongToParametersThatNameThem) {
  for (const TypeRow& row : allTypes(false)) {
    const ModuleMeta* meta = lookupModuleMetaByRef(row.entry->refString);
    if (!meta) meta = row.entry->kind->describe();
    for (const Ref<Object>& item : *meta->getPortMetaList()) {
      const auto* port = static_cast<const PortMeta*>(item.get());
      const ParamMeta* connections = port->paramId ? meta->getParamMetaForParamId(port->paramId) : nullptr;
      if (!port->paramId) continue;
      ASSERT_TRUE(connections) << row.entry->refString << " port " << port->getName()->getCString();
      EXPECT_EQ(connections->type, kPortRefListParam) << row.entry->refString;
      EXPECT_EQ(connections->minValue.asInt(), int(port->portId)) << row.entry->refString << " " << port->paramId;
    }
  }
}

}  // namespace
}  // namespace quarlo_model
