// The sound-bank synth, played through its panel.
#include "platform/units/machine/fluid_bank_synth.h"

#include "oc_ctl/support/studio.h"
#include "platform/files.h"
#include "views/kv_label.h"
#include "views/kv_menu_button.h"

namespace {

// Starts the program with the bank synth as its units and works the panel through clicks and
// menus. The factory in makeUnits must be set before startProgram().
class BankSynthPanel : public Studio {
 protected:
  BankSynthPanel() {
    makeUnits = platform::FluidBankSynth::newFormat;
    startProgram();
    rack().insertModuleWithRef("Qz05_DlsSynth", -1, 0);
    run(0.5);
  }
  KCModuleCtlr& panel() { return *editor("Qz05_DlsSynth"); }
  void load(const std::string& path) {
    // The name is given before the click, since the click opens the dialog that takes it.
    hand.nameFileInDialog(path);
    hand.click(panel().out<KVView>("_loadBankBtn"));
    run(0.5);
  }
  std::string shown(const char* menu) { return panel().out<KVMenuButton>(menu).selectedItemTitle(); }
  std::string bankLabel() { return panel().out<KVLabel>("_bankNameLbl").stringValue(); }
};

TEST_F(BankSynthPanel, ShowsWhatThePartsPlayAndOneErrorAtATime) {
  const std::string bank = folder / "Mine.SF2";
  platform::copyFile("/usr/share/sounds/sf2/TimGM6mb.sf2", bank);
  platform::writeFile(folder / "Bad.sf2", "no bank");
  load(bank);
  hand.choose(panel().out<KVView>("_part2Menu"), "Flute TB");
  // Two failures in a row must leave one prefix and the path of the bank that loaded before, not a
  // prefix in front of a prefix.
  load(folder / "Bad.sf2");
  load(folder / "Bad.sf2");
  EXPECT_EQ(bankLabel(), "ERROR LOADING BANK: " + bank);
  load(bank);
  EXPECT_EQ(bankLabel(), bank);
  EXPECT_EQ(shown("_part2Menu"), "Flute TB");

  saveProjectAs(folder / "Song.kmp");
  // Starting again from the file shows that bank and parts come from the saved project and not
  // from memory.
  endProgram();
  startProgram(folder / "Song.kmp");
  run(0.5);
  EXPECT_EQ(bankLabel(), bank);
  EXPECT_EQ(panel().out<KVMenuButton>("_part1Menu").numItems(), 136);
  EXPECT_EQ(shown("_part2Menu"), "Flute TB");
  EXPECT_EQ(shown("_part10Menu"), "Standard");
  savePicture("bank_synth");
}

}  // namespace
