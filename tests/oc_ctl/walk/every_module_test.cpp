/*
 * Adds modules to a running program and checks that each gets a panel and that its panel and the
 * engine agree. One test goes through the library's entries one by one, adding a module, opening
 * its details, taking a picture and deleting it again. The other makes settings through the panel
 * and reads them back from the module in the engine.
 */
#include "model/library/module_library.h"
#include "model/modules/io/midi_endpoints.h"
#include "oc_ctl/editors/editor_classes.h"
#include "oc_ctl/support/studio.h"
#include "platform/ui/text_field.h"
#include "views/kv_label.h"
#include "views/kv_menu_button.h"

using namespace quarlo_model;

namespace {

class EveryModule : public Studio {};

// Whatever the library offers can be added, plays, and is seen.
TEST_F(EveryModule, StandsInAStackWithItsPanel) {
  startProgram();
  // Starts the project, so that modules are added and deleted while it plays.
  hand.key(session().window(), "Space");
  for (const LibraryCategory& category : libraryCategories()) {
    for (const LibraryEntry& entry : category.entries) {
      // Hidden entries and those with a setting are passed over.
      if (entry.flags & kHiddenEntry || entry.setting) continue;
      rack().insertModuleWithRef(entry.refString, 1, 0);
      program->finishPass();
      settle();
      KCModuleCtlr* panel = editor(entry.refString);
      ASSERT_TRUE(panel) << entry.refString;
      panel->setDetailVisible(true);
      run(0.2);
      savePicture(std::string("every-") + entry.refString);
      // Counted with the module in place, so one less is expected after the deletion.
      const int modules = stack().stackCtlr().numModules();
      stack().deleteModule(panel->moduleEid());
      program->finishPass();
      settle();
      EXPECT_EQ(stack().stackCtlr().numModules(), modules - 1) << entry.refString;
    }
  }
}

TEST_F(EveryModule, ConnectsAndIsNamedInItsPanel) {
  startProgram();
  for (const char* type : {"Qz05_MidiOut", "Qz05_OscIn"}) addModule(type);
  // Finds the engine's module by the id that its panel holds, in the group at index 1.
  const auto moduleOf = [&](const char* type) {
    return application->getEngine().getSession(0)->getGroup(1)->getModuleByModId(unsigned(editor(type)->moduleId()));
  };
  auto& output = editor("Qz05_MidiOut")->out<KVMenuButton>("midiOutMenu");
  hand.choose(output, "Synth");
  EXPECT_EQ(output.selectedItemTitle(), "Synth");
  EXPECT_EQ(moduleOf("Qz05_MidiOut")->getPortRefList(quarlo_module::MidiOut::kMidiOut)->size(), 1u);

  auto& address = editor("Qz05_OscIn")->out<KVLabel>("oscAddrLabel");
  // Has to be ready before editViewItem(), which opens the dialog.
  hand.inNextDialog([&](ui::Window& window) {
    firstIn<ui::TextField>(*window.contentView(), [](auto& f) { return f.editable(); })->setText("/my/knob");
    hand.pressInDialog("OK");
  });
  editor("Qz05_OscIn")->editViewItem(address);
  settle();
  EXPECT_EQ(address.stringValue(), "/my/knob");
  const Ref<Object> told = moduleOf("Qz05_OscIn")->getProperty(1106, 0, nullptr);
  EXPECT_EQ(textOf(told), "/my/knob");
}

}  // namespace
