#include "model/events/standard.h"
#include "model/files/file_utils.h"
#include "platform/files.h"
#include "platform/folders.h"
#include "support/application_fixture.h"

namespace quarlo_model {
namespace {

using namespace quarlo_event;

class SampleTest : public ApplicationFixture {
 protected:
  void tell(unsigned type, uint16_t module, std::function<quarlo_base::Object*(MemoryManager*)> value) {
    {
      const quarlo_base::DomainScope scope(app->getUi());
      MemoryManager* mm = app->getUi().mm();
      app->getUi().sendMessage(StandardMessage::newStandardMsg(mm, type, {9, 4, 2, module}, dispatcher(), nullptr,
                                                               value ? value(mm) : nullptr));
      app->getUi().finishPass();
    }
    run();
  }
};

TEST_F(SampleTest, TheEngineKnowsWhatMemoryIsLeft) {
  const auto megabytes = [](float mb) {
    return [mb](MemoryManager* mm) { return quarlo_base::Float::newFloat(mm, mb); };
  };
  const auto available = [&] { return app->getEngine().getRenderContext()->availableSampleMemMB; };
  tell(1747, 1, megabytes(100));
  tell(1747, 2, megabytes(50));
  tell(1747, 1, megabytes(200));
  EXPECT_EQ(available(), 2048 - 250);
  tell(1749, 1, nullptr);
  EXPECT_EQ(available(), 2048 - 50);
}

TEST_F(SampleTest, OnlyTemporaryFilesAreDeleted) {
  const std::string temporary = platform::temporaryFolder() + "take.wav", mine = folder.path() + "/mine.wav",
                    disguised = platform::temporaryFolder() + "../../../../" + "x.wav";
  for (const std::string& path : {temporary, mine}) platform::writeFile(path, "x");
  tell(1750, 1, [&](MemoryManager* mm) {
    auto* paths = quarlo_base::ArrayList::newArray(mm);
    for (const std::string& path : {temporary, mine, platform::temporaryFolder() + "../../../.." + mine, disguised})
      paths->add(String::newFromCString(mm, path));
    return paths;
  });
  EXPECT_FALSE(platform::factsOf(temporary).exists);
  EXPECT_TRUE(platform::factsOf(mine).exists);
}

}  // namespace
}  // namespace quarlo_model
