/*
 * Writes modules to a file and reads them with KaleiFileUtils::readModule. A file yields a module
 * only with the right magic number and a wrapper around the module; others give null. The fixture
 * registers the types such a file can contain, and writes to one path that is removed after each
 * test.
 */
#include <unistd.h>

#include <filesystem>

#include "model/media/files/kalei_file_utils.h"
#include "model/rack/module/module_type.h"
#include "model/rack/module/module_wrapper.h"
#include "model/runtime/base/text_stream.h"
#include "support/domain_fixture.h"

namespace quarlo_model {
namespace {

class FileTestModule final : public ModuleType<FileTestModule> {
 public:
  static constexpr ModuleDecl kClass{typeCode("tfil"), "FileTest", "FileTest", "File Test", "Test_File"};
  enum Param : unsigned { kSteps = 21, kCvIn = 83 };
  static constexpr auto kParams = extend(StandardModule::kParams, {intParam(kSteps, "Steps", kPfList, 0, 10, 5, 4)});
  static constexpr PortDecl kPorts[] = {{"CV In", kCvPort, kInputPort, 0, kCvIn}};
};

class ModuleFiles : public DomainFixture {
 protected:
  // Reading creates objects by their type, so the containers, strings and presets inside a module
  // must be registered as well as the module.
  static void SetUpTestSuite() {
    const ObjectMeta metas[] = {FileTestModule::newMeta(), ArrayList::newMeta(),       HashMap::newMeta(),
                                String::newMeta(),         ParamValueArray::newMeta(), Preset::newMeta(),
                                ModuleWrapper::newMeta()};
    addObjectMetas(metas);
    FileTestModule::createModuleMeta();
  }
  void TearDown() override { ::unlink(path.c_str()); }
  // The array type admits only four characters and the closing zero, so a magic number of another
  // length does not compile.
  void write(const char (&magic)[5], Object* root) {
    TextFileObjectOutputStream out(path);
    out.writeMagicNumber(typeCode(magic));
    out.writeObject(root);
    ASSERT_EQ(out.close(), 0);
  }
  // The process id keeps test programs that run side by side from writing to the same file.
  const std::string path = "/tmp/module_file_" + std::to_string(::getpid()) + ".kmod";
};

TEST_F(ModuleFiles, GiveTheModuleBack) {
  Ref<FileTestModule> module = FileTestModule::newModule(mm());
  module->setIntParamById(FileTestModule::kSteps, 2, 9);
  write("kpt1", ModuleWrapper::newModuleWrapper(mm(), module));

  // A scope of its own gives the module that is read a new id, so it can be in the domain together
  // with the one it was written from.
  const unsigned scope = domain->getDirectory().allocNewScope();
  auto* read = dynamic_cast<FileTestModule*>(KaleiFileUtils::readModule(mm(), path, scope));
  ASSERT_TRUE(read);
  read->fileWasLoaded();
  EXPECT_EQ(read->getIntParamById(FileTestModule::kSteps, 2), 9);
  EXPECT_EQ(read->getEntityId().scope, scope);
  EXPECT_EQ(domain->findEntity(read->getEntityId()), read);
  read->removeFromDomain();
  EXPECT_FALSE(domain->findEntity(read->getEntityId()));
  module->removeFromDomain();
}

TEST_F(ModuleFiles, OtherFilesHoldNone) {
  Ref<FileTestModule> module = FileTestModule::newModule(mm());
  write("kpt1", module);  // as in a project
  const unsigned scope = domain->getDirectory().allocNewScope();
  EXPECT_FALSE(KaleiFileUtils::readModule(mm(), path, scope));
  // A refused read must not leave a module registered in the scope it was given.
  EXPECT_FALSE(domain->findEntity({uint16_t(domain->getDomainId()), uint16_t(scope), kModuleEntity, 1}));
  // Now the wrapper is right and the magic number is not. The last case is a path where no file
  // was written.
  write("kps1", ModuleWrapper::newModuleWrapper(mm(), module));
  EXPECT_FALSE(KaleiFileUtils::readModule(mm(), path, 0));
  EXPECT_FALSE(KaleiFileUtils::readModule(mm(), path + "x", 0));
  module->removeFromDomain();
}

}  // namespace
}  // namespace quarlo_model
