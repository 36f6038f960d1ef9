#include "model/library/module_library.h"
#include "oc_ctl/editors/editor_classes.h"
#include "walk/studio.h"

using namespace quarlo_model;

namespace {

class EveryModule : public Studio {};

// Whatever the library offers can be added, plays, and is seen.
TEST_F(EveryModule, StandsInAStackWithItsPanel) {
  startProgram();
  hand.key(session().window(), "Space");
  for (const LibraryCategory& category : libraryCategories()) {
    for (const LibraryEntry& entry : category.entries) {
      if (!entry.kind || entry.flags & kHiddenEntry || entry.setting) continue;
      rack().insertModuleWithRef(entry.refString, 1, 0);
      program->finishPass();
      settle();
      KCModuleCtlr* panel = editor(entry.refString);
      ASSERT_TRUE(panel) << entry.refString;
      panel->setDetailVisible(true);
      run(0.2);
      savePicture(std::string("every-") + entry.refString);
      const int modules = stack().stackCtlr().numModules();
      stack().deleteModule(panel->moduleEid());
      program->finishPass();
      settle();
      EXPECT_EQ(stack().stackCtlr().numModules(), modules - 1) << entry.refString;
    }
  }
}

}  // namespace
