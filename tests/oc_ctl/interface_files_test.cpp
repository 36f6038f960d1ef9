#include <gtest/gtest.h>

#include <filesystem>

#include "platform/ui/interface_file.h"
#include "support/qt_app.h"
#include "views/kv_view_classes.h"
#include "views/resources.h"

namespace {

// What the text of a panel gets wrong shows here: unknown classes, controls over each other or outside their parent.
struct InterfaceFiles : ui::QtTest {};
TEST_F(InterfaceFiles, LoadClean) {
  addKVViewClasses();
  int files = 0;
  for (const auto& entry : std::filesystem::directory_iterator(resourcePath("views"))) {
    if (entry.path().extension() != ".view") continue;
    ++files;
    const auto file = ui::InterfaceFile::load(entry.path());
    EXPECT_FALSE(file.views().empty()) << entry.path().filename();
    for (const std::string& mistake : file.mistakes()) ADD_FAILURE() << mistake;
  }
  EXPECT_GT(files, 10);
}

}  // namespace
