/*
 * Follows a colour change through a panel's style: set in the table being edited, shown on the
 * view, sent to the module as a property, and read back from that property's maps.
 */
#include "model/runtime/base/hash_map.h"
#include "oc_ctl/dialogs/kc_style_ctlr.h"
#include "support/editor_fixture.h"
#include "views/kv_module_bg_view.h"

using quarlo_base::HashMap;

namespace {

class StyleEditor : public EditorFixture {
 protected:
  void open() {
    describeLibrary();
    addModule("Qz05_MonoNote", "MonoNote");
    show();
  }
  KVBox& body() { return editor->out<KVModuleBgView>("_bodyView"); }
};

TEST_F(StyleEditor, ChangesAreSeenAtOnceStoredAndFoundAgain) {
  open();
  const auto dialog = editor->styleCtlrForView(&body());
  ASSERT_TRUE(dialog);
  EXPECT_EQ(dialog, editor->styleCtlrForView(&body())) << "one for each view";
  dialog->run();
  const ui::Color green{0, 0.5f, 0};
  // Writing to the table alone doesn't repaint; the update after it carries the colour to the
  // view.
  dialog->editedTable()->setAttribute(green, style::BgColor, dialog->scope(), dialog->area());
  editor->updateViewsForNewStyle(*dialog);
  EXPECT_EQ(*body().backgroundColor(), green);

  editor->saveStyleEdits();
  settle();
  const auto stored = module->all<quarlo_event::PropertyCommand>(quarlo_event::kSetProperty);
  ASSERT_FALSE(stored.empty());
  EXPECT_EQ(stored.back()->propertyId, 4010u);
  const auto* maps = dynamic_cast<const HashMap*>(stored.back()->getValue());
  ASSERT_TRUE(maps);
  // Colour and table are wiped, so green can return only from the stored maps.
  body().setBackgroundColor(ui::Color{});
  body().setStyleTable(nullptr);
  const auto& play = editor->out<KVView>("_playStopMBtn");
  // Remembered to show that restoring the background's table leaves other controls alone.
  const auto before = play.backgroundColor();
  editor->out<KVBox>("_headerView").addSubview(ui::make<KVBox>());  // as a later version's header might have
  editor->setupStyleTablesFromHashMap(*maps);
  EXPECT_EQ(play.backgroundColor(), before) << "the background's table is not the panel's";
  EXPECT_EQ(*body().backgroundColor(), green);
}

}  // namespace
