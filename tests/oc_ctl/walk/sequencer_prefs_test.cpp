/*
 * Opens two preference panels over one MonoNote module and compares them with the module and with
 * each other. The channel is chosen in one panel and the port in the other; the module is then
 * read directly, and each panel is asked for the value that was set in the other one. A change
 * therefore has to travel through the module and back to both panels.
 */
#include "model/modules/sequencers/param_ids.h"
#include "oc_ctl/editors/sequencers/sequencer_prefs_ctlrs.h"
#include "oc_ctl/support/studio.h"
#include "views/kv_menu_button.h"
#include "views/kv_number_box.h"

namespace {

class SequencerPrefs : public Studio {};

TEST_F(SequencerPrefs, ShowAndSetTheModulesValues) {
  using namespace quarlo_module;
  startProgram();
  KCModuleCtlr& sequencer = addModule("Qz05_MonoNote");
  const auto* module = application->getEngine().getSession(0)->getGroup(1)->getModuleByModId(sequencer.moduleId());
  // The second argument is the value the item stands for: choosing "Drums" has to store 1 in the
  // module.
  program->midiOutputMenu()->addItemWithTitle("None", -1);
  program->midiOutputMenu()->addItemWithTitle("Synth", 0);
  program->midiOutputMenu()->addItemWithTitle("Drums", 1);
  const auto midi = ui::make<KCMidiPrefsCtlr>(sequencer, &stack());
  const auto all = ui::make<KCMonoNotePrefsCtlr>(sequencer, &stack());
  midi->show();
  all->show();
  settle();
  EXPECT_EQ(all->out<KVNumberBox>("ccKal2NumBox").intValue(), module->getIntParamById(kMnCcNumID, 1));
  EXPECT_EQ(all->out<KVNumberBox>("bendRangeNumBox").intValue(), module->getIntParamById(kMnBendRangeID));

  hand.choose(midi->out<KVMenuButton>("midiChannelMenu"), "5");
  hand.choose(all->out<KVMenuButton>("midiPortMenu"), "Drums");
  settle();
  EXPECT_EQ(module->getIntParamById(kMnMidiChannelID), 5);
  EXPECT_EQ(module->getIntParamById(kNsDirectMidiOutID), 1);
  EXPECT_EQ(all->out<KVMenuButton>("midiChannelMenu").selectedItemTitle(), "5");
  EXPECT_EQ(midi->out<KVMenuButton>("midiPortMenu").selectedItemTitle(), "Drums");
  for (const char* title : {"MIDI Settings", "MonoNote Settings"}) {
    // Closing is observed by the title: after OK no window with it may be found.
    savePicture(*Hand::window(title), title);
    hand.pressButton(*Hand::window(title), "OK");
    EXPECT_FALSE(Hand::window(title));
  }
}

}  // namespace
