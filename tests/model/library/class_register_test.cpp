#include "model/library/class_register.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>

#include "model/rack/module/kalei_model_object.h"
#include "model/runtime/base/binary_stream.h"
#include "model/runtime/base/text_stream.h"
#include "support/domain_fixture.h"

namespace quarlo_model {
namespace {

using namespace quarlo_base;

// New objects of all classes are written, read, and written again: the same in both formats.
class RegisteredClasses : public DomainFixture {
 protected:
  RegisteredClasses() {
    registerClasses();
    domain->setLogLevel(kLogPanic);
  }
  ~RegisteredClasses() override {
    for (Object* o : everything)
      if (isEntity(o)) static_cast<Entity*>(o)->removeFromDomain();
  }
  static bool isEntity(Object* o) { return dynamic_cast<Entity*>(o); }  // takes a new id where it is read
  Object* keep(Object* o) {
    everything.emplace_back(o);
    return o;
  }
  std::vector<Ref<Object>> everything;
};

TEST_F(RegisteredClasses, SurviveBinaryStreams) {
  for (const ObjectMeta& meta : streamableClasses()) {
    SCOPED_TRACE(meta.info->name);
    BinaryObjectOutputStream out, again;
    ASSERT_NE(out.writeObject(keep(meta.create(mm()))), 0u);
    BinaryObjectInputStream in(mm(), out.bytes());
    in.setBuildNumber(207);
    Object* read = in.readAllObjectsFor(meta.info->typeCode);
    ASSERT_TRUE(read);
    EXPECT_EQ(&read->classInfo(), meta.info);
    EXPECT_NE(again.writeObject(keep(read)), 0u);
    EXPECT_TRUE(isEntity(read) || std::ranges::equal(out.bytes(), again.bytes()));
  }
}

TEST_F(RegisteredClasses, SurviveTextFiles) {
  const std::string path = std::filesystem::temp_directory_path() / "registered_classes.txt";
  const auto linesOf = [&](const auto& objects) {
    TextFileObjectOutputStream out(path);
    for (Object* o : objects) out.writeObject(o);
    EXPECT_EQ(out.close(), 0);
    std::vector<std::string> lines;
    std::ifstream file(path);
    for (std::string line; std::getline(file, line);) lines.push_back(line);
    return lines;
  };
  std::vector<Object*> originals, read;
  for (const ObjectMeta& meta : streamableClasses()) {
    originals.push_back(keep(meta.create(mm())));
    if (auto* named = dynamic_cast<KaleiModelObject*>(originals.back()))
      named->name = String::newFromCString(mm(), "A");
  }
  const auto lines = linesOf(originals);
  TextFileObjectInputStream in(mm(), path);
  while (Object* o = in.readObject())  // what an object refers to comes before it
    if (read.size() < originals.size() && &o->classInfo() == &originals[read.size()]->classInfo())
      read.push_back(keep(o));
  ASSERT_EQ(read.size(), originals.size());
  const auto again = linesOf(read);
  ASSERT_EQ(again.size(), lines.size());
  const auto isOfEntity = [](const std::string& line) { return line.find(":") != std::string::npos; };
  for (size_t i = 0; i < lines.size(); ++i) EXPECT_TRUE(isOfEntity(lines[i]) || lines[i] == again[i]) << lines[i];
  std::filesystem::remove(path);
}

}  // namespace
}  // namespace quarlo_model
