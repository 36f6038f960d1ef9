// What the header of every module offers, against the real engine.
#include "model/module/param_detail.h"
#include "oc_ctl/editors/kv_mapping_list_item.h"
#include "support/stored_setup.h"
#include "views/kv_button.h"
#include "views/kv_knob.h"
#include "views/kv_list_view.h"
#include "views/kv_menu_button.h"
#include "views/kv_number_box.h"
#include "walk/studio.h"

namespace {

class ModuleHeader : StoredSetup, public Studio {
 protected:
  ModuleHeader() {
    startProgram();
    rack().insertModuleWithRef("Qz05_Lfo", -1, 0);
    program->finishPass();
    settle();
    panel = editor("Qz05_Lfo");
  }
  quarlo_model::StandardModule& module() {
    auto* stackModel = application->getEngine().getSession(0)->getGroup(1);
    return *stackModel->getModule(unsigned(stack().stackCtlr().positionOf(panel->moduleEid())));
  }
  void inDetailMenu(const std::string& title) { hand.choose(panel->out<ui::View>("_detailMenu"), title); }
  KCModuleCtlr* panel = nullptr;
};

KVMappingListItem* rowOf(ui::View& view, unsigned paramId) {
  if (auto* row = dynamic_cast<KVMappingListItem*>(&view); row && row->paramId == paramId) return row;
  for (const auto& inside : view.subviews())
    if (auto* found = rowOf(*inside, paramId)) return found;
  return nullptr;
}

TEST_F(ModuleHeader, AKnobIsLearnedSeenChangedAndLetGo) {
  constexpr unsigned kLevel = 112;
  auto& level = panel->out<KVKnob>("_levelAKnob");
  hand.chooseInContextualMenu(level, "Learn MIDI CC");
  play({0xB0, 21, 64});
  play({0xB0, 21, 32});
  EXPECT_NEAR(level.floatValue(), 32 / 127.f, 0.01f);

  inDetailMenu("Edit MIDI/OSC Mappings");
  settle();
  ui::Window* window = hand.window("MIDI/OSC Mappings for Stack 1 LFO");
  ASSERT_TRUE(window);
  KVMappingListItem* row = rowOf(*window->contentView(), kLevel);
  ASSERT_TRUE(row);
  auto& number = *findIn<KVNumberBox>(*row, KVMappingListItem::MidiNumber);
  auto& type = *findIn<KVMenuButton>(*row, KVMappingListItem::MidiType);
  EXPECT_EQ(type.selectedItemTitle(), "MIDI CC");
  EXPECT_EQ(number.intValue(), 21);
  savePicture(*window, "mappings");

  hand.click(*findIn<KVButton>(*row, KVMappingListItem::MidiLearn));
  play({0x90, 60, 100});
  EXPECT_EQ(type.selectedItemTitle(), "MIDI Note");
  EXPECT_EQ(module().getParamDetailById(kLevel, 0, false)->midiAssnNum, 60);
  const float before = level.floatValue();
  play({0xB0, 21, 127});
  EXPECT_EQ(level.floatValue(), before) << "the controller has let go";

  hand.choose(type, "None");
  play({0x90, 60, 100});
  EXPECT_EQ(level.floatValue(), before);
  EXPECT_EQ(module().getParamDetailById(kLevel, 0, false)->midiAssnType, quarlo_model::kNoAssignment);
}

}  // namespace
