// The panels of the units that make control voltages.
#include "oc_ctl/support/studio.h"
#include "support/fake_units.h"
#include "views/kv_label.h"
#include "views/kv_menu_button.h"

namespace {

class CvUnitPanels : public Studio {
 protected:
  // Puts two made-up units in place of the installed ones before the program starts. The codes
  // given here are the ones that return in kVoice and kRamps, by which the modules are inserted.
  CvUnitPanels() {
    makeUnits = [] {
      return std::make_unique<FakeUnits>(
          std::vector{FakeUnits::unit(platform::kInstrumentUnit, "SWvc", "ExSl", "CV: Voice"),
                      FakeUnits::unit(platform::kInstrumentUnit, "Volt", "Motu", "CV: Ramps")});
    };
    startProgram();
    session().window().setSize({1280, 1050});
    for (const char* type : {kVoice, kRamps}) rack().insertModuleWithRef(type, -1, 0);
    run(0.5);
  }
  static constexpr const char *kVoice = "aumu_SWvc_ExSl_AC", *kRamps = "aumu_Volt_Motu";
};

TEST_F(CvUnitPanels, EachPairOfOutputsHasAMenuThatIsRightAfterReopening) {
  auto& last = editor(kRamps)->out<KVMenuButton>("output13Menu");
  // Kept as a string, because the menu it comes from is gone once the program ends.
  const std::string bus = last.getKVMenu()->itemAtIndex(last.numItems() - 1)->title();
  hand.choose(last, bus);
  saveProjectAs(folder / "Song.kmp");
  endProgram();
  startProgram(folder / "Song.kmp");
  run(0.5);

  KCModuleCtlr &voice = *editor(kVoice), &ramps = *editor(kRamps);
  EXPECT_EQ(ramps.out<KVMenuButton>("output13Menu").selectedItemTitle(), bus);
  EXPECT_EQ(ramps.out<KVLabel>("output1Lbl").stringValue(), "Audio Thru");
  // A pair n is normally named for outputs 2n-1 and 2n, so pair 4 of the voice is 7-8. In the
  // ramps the first pair is the audio thru, which moves the others by one: pair 13 is 23-24.
  EXPECT_EQ(ramps.out<KVLabel>("output13Lbl").stringValue(), "Out 23-24");
  EXPECT_EQ(voice.out<KVLabel>("output4Lbl").stringValue(), "Out 7-8");
  // Three more rows of 20 each.
  EXPECT_EQ(ramps.bodyView()->frame().h - voice.bodyView()->frame().h, 3 * 20);
  EXPECT_TRUE(ramps.out<KVView>("polarityMenuBtn1").hidden());
  EXPECT_EQ(voice.out<KVMenuButton>("polarityMenuBtn3").selectedItemTitle(), "Bipolar");
  savePicture("cv_units");
}

}  // namespace
