// The keyboard module, played from the pads.
#include <gmock/gmock.h>

#include "support/grid_fixture.h"

namespace quarlo_module {
namespace {

using testing::_;
using testing::ElementsAre;

// Plays the keyboard module from a simulated pad device and reads what leaves as MIDI. Presses go
// through the device, a wait lets the engine handle them, and the notes or messages sent are then
// compared. Those lists hold just what came since the last look, so each check also consumes its
// messages.
class KeyboardPage : public GridFixture {
 protected:
  void press(uint8_t velocity = 127) { pads->press(3, 4, velocity), wait(10); }
  void release() { pads->release(3, 4), wait(10); }
};

TEST_F(KeyboardPage, PadsThatFeelNothingPlayAtTheBaseVelocity) {
  edit("Qz05_Keyboard", PadDevice::Classic);
  EXPECT_EQ(pads->picture(), ".gg.ggg. YYYYYYYY .gg.ggg. YYYYYYY. .gg.ggg. YYYYYYY. .gg.ggg. YYYYYYY.");
  EXPECT_EQ(pads->scenes(), "G.......");
  press();
  EXPECT_EQ(pads->pad(3, 4), 'R');
  // Column 4 of a white row that starts at C is G: 60 + 7 = 67. The velocity is 95 although the
  // press carried 127.
  EXPECT_THAT(notes(), ElementsAre(ElementsAre(0x90, 67, 95)));
  release();
  EXPECT_EQ(pads->pad(3, 4), 'Y');
  EXPECT_THAT(notes(), ElementsAre(ElementsAre(0x80, 67, _)));
}

TEST_F(KeyboardPage, ThePushGivesVelocityAndItsStrip) {
  edit("Qz05_Keyboard", PadDevice::Push);
  press(40);
  EXPECT_THAT(notes(), ElementsAre(ElementsAre(0x90, 67, 40)));
  pads->send({0xE0, 0x00, 0x60});
  wait(10);
  EXPECT_THAT(midi->sent(midi->destinations()[0].address),
              ElementsAre(testing::Field(&platform::TimedMidi::bytes, ElementsAre(0xE0, _, 0x60))));
}

TEST_F(KeyboardPage, TheStripIsInTheMiddleAgainWhateverIsLeft) {
  addStack("Two");
  addModule("Qz05_GateSeq", 2);
  edit("Qz05_Keyboard", PadDevice::Push);
  // Keeps the high byte of each pitch bend: 0x40 is the middle, 0x60 is above it.
  const auto bends = [&] {
    wait(10);
    std::vector<int> all;
    for (const auto& message : midi->sent(midi->destinations()[0].address))
      if (message.bytes[0] == 0xE0) all.push_back(message.bytes[2]);
    return all;
  };
  // Unplugging comes last, because the rounds before it still need the device.
  const std::pair<const char*, std::function<void()>> deeds[] = {
      {"for the mixer", [&] { pads->button(PadDevice::Mixer); }},
      {"for another module", [&] { pads->button(PadDevice::Nav), pads->tap(0, 1); }},
      {"by its cable", [&] { pads->unplug(); }}};
  for (const auto& [name, leave] : deeds) {
    pads->button(PadDevice::Nav);
    pads->tap(0, 0);
    pads->send({0xE0, 0x00, 0x60});
    EXPECT_THAT(bends(), ElementsAre(0x60)) << name;
    leave();
    EXPECT_THAT(bends(), ElementsAre(0x40)) << name;
    // The strip is let go while the keyboard is not shown; the next round expects 0x60 alone, so
    // this must send no bend.
    pads->send({0xE0, 0x00, 0x40});
  }
}

TEST_F(KeyboardPage, APedalStaysDownUntilAnotherModuleIsChosen) {
  const auto isSustain = [](int value) {
    return ElementsAre(testing::Field(&platform::TimedMidi::bytes, ElementsAre(0xB0, 64, value)));
  };
  addStack("Two");
  addModule("Qz05_GateSeq", 2);
  edit("Qz05_Keyboard", PadDevice::Push);
  pads->control(64, 127);
  // Opening the navigation page is not yet a choice, so the pedal's 127 stands alone here; the 0
  // follows the tap on the other module.
  pads->button(PadDevice::Nav);
  wait(10);
  EXPECT_THAT(midi->sent(midi->destinations()[0].address), isSustain(127));
  pads->tap(0, 1);
  wait(10);
  EXPECT_THAT(midi->sent(midi->destinations()[0].address), isSustain(0));
}

TEST_F(KeyboardPage, LeavingItEndsAHeldKey) {
  edit("Qz05_Keyboard");
  press();
  pads->button(PadDevice::Mixer);
  // The key ended with the page, so this late release must not add a second note-off.
  release();
  EXPECT_THAT(notes(), ElementsAre(ElementsAre(0x90, 67, _), ElementsAre(0x80, 67, _)));
}

}  // namespace
}  // namespace quarlo_module
