/*
 * Plays MIDI and OSC messages into a running program and reads back what they did to the mix, the
 * engine's main settings and the chosen bank of stacks. The fixture's constructor plugs the
 * controller in and saves a set-up that ties its notes and controllers to keys, so that a test can
 * begin with a message. Stacks count from 1, with eight to a bank: the first fader stands for
 * stack 1 or, a bank further, stack 9.
 */
#include "model/remote/mixer_ctlr_spec.h"

#include "model/engine/app_engine.h"
#include "support/controller_fixture.h"

namespace quarlo_model {
namespace {

using namespace quarlo_event;

class MixerControllers : public ControllerFixture {
 protected:
  static constexpr int kVolumeKey = 100, kMuteKey = 132, kSoloKey = 148, kNextPresetKey = 308;
  static constexpr unsigned kMute = 58, kSolo = 113;
  MixerControllers() {
    plugIn();
    save([&](MemoryManager* mm) {
      ControllerSpec* spec = newSetup(mm, 16, "Box");
      for (int i = 0; i < 8; ++i) learn(spec, kVolumeKey + i, kControlChange, 10 + i);
      // Notes 60 to 63 choose a bank. 61 is kSetBank + 1, the second one, which puts stack 10 in
      // the place of stack 2 under controller 11.
      for (int i = 0; i < 4; ++i) learn(spec, MixerCtlrSpec::kSetBank + i, kNoteOn, 60 + i);
      learn(spec, 1, kControlChange, 7);
      learn(spec, 3, kNoteOn, 50);
      learn(spec, kMuteKey, kNoteOn, 36);
      learn(spec, kMuteKey + 1, kControlChange, 42);
      learn(spec, kSoloKey, kControlChange, 40);
      learn(spec, kNextPresetKey, kControlChange, 41);
      return spec;
    });
  }
  // A release can be a note-off or a note-on with a velocity of 0, which mean the same in MIDI.
  void press(uint8_t note, uint8_t release = 0x80) {
    play({0x90, note, 100});
    play({release, note, 0});
  }
};

TEST_F(MixerControllers, FadersAndButtonsMoveTheMix) {
  play({0xB0, 10, 64});
  EXPECT_NEAR(volume(), 110 * 64 / 127.0, 1e-3);
  // Mute and solo last as long as these buttons are held, whereas main mute below changes over at
  // the press and takes no notice of the release.
  play({0x90, 36, 100});
  EXPECT_EQ(mix()->getIntParamById(kMute), 1);
  play({0x80, 36, 0});
  EXPECT_EQ(mix()->getIntParamById(kMute), 0);
  play({0xB0, 40, 127});
  EXPECT_EQ(mix()->getIntParamById(kSolo), 1);
  play({0xB0, 40, 0});
  EXPECT_EQ(mix()->getIntParamById(kSolo), 0);

  // Reads within the engine's domain. The value comes as a Float or an Integer, and both end up as
  // float, so a switch can be compared with 1 or 0.
  const auto property = [this](unsigned id) {
    const quarlo_base::DomainScope scope(app->getEngine());
    const Object* value = app->getEngine().getProperty(id, 0, nullptr);
    const auto* number = dynamic_cast<const quarlo_base::Float*>(value);
    return number ? number->getFloatValue() : float(dynamic_cast<const quarlo_base::Integer&>(*value).getIntValue());
  };
  play({0xB0, 7, 127});
  EXPECT_NEAR(property(kMainVolume), 110, 1e-4);
  press(50);
  EXPECT_EQ(property(kMainMute), 1);
  press(50, 0x90);  // with a velocity of 0
  EXPECT_EQ(property(kMainMute), 0);

  play({0xB0, 41, 127});  // there is no next preset
  EXPECT_EQ(session()->getGroup(1)->getCurrPresetNum(), 0u);

  // Each message asks for something other than what the steps above have left, such as position 32
  // where the fader stood at 64. The cast makes a failure print the number of the note or
  // controller, not a character.
  for (const std::vector<uint8_t>& message :
       {std::vector<uint8_t>{0xB0, 10, 32}, {0x90, 36, 100}, {0xB0, 40, 127}, {0xB0, 7, 64}, {0x90, 50, 100}})
    EXPECT_TRUE(edits(message)) << int(message[1]);
}

// It has no place for its takes.
TEST_F(MixerControllers, ArmNoProjectWithoutAFile) {
  save([&](MemoryManager* mm) {
    ControllerSpec* spec = newSetup(mm, 16, "Box");
    learn(spec, MixerCtlrSpec::kAudioRecKey, kNoteOn, 70);
    learn(spec, 5, kNoteOn, 71);
    return spec;
  });
  const auto armed = [this] {
    const quarlo_base::DomainScope scope(app->getEngine());
    const auto isOn = [](const Object* value) {
      return dynamic_cast<const quarlo_base::Integer&>(*value).getIntValue();
    };
    // Two switches in one number: 10 is the stack alone, 1 the main one alone and 11 both.
    return 10 * isOn(session()->getGroup(1)->getProperty(kGroupAudioRecEnable, 0, nullptr)) +
           isOn(app->getEngine().getProperty(kMainRecEnable, 0, nullptr));
  };
  forget();
  for (const uint8_t button : {70, 71}) play({0x90, button, 100});
  EXPECT_EQ(armed(), 0);
  EXPECT_EQ(count(kUserError), 2u);
  send(saveCommand(folder / "Song.kmp"));
  for (const uint8_t button : {70, 71}) play({0x90, button, 100});
  EXPECT_EQ(armed(), 11);
}

// The stacks of a bank keep their volumes until their faders have come back to where they were left.
TEST_F(MixerControllers, FadersPickUpTheirStacksAfterABankChange) {
  while (session()->getNumGroups() < 11) addStack("More");
  const auto move = [this](uint8_t position) { play({0xB0, 11, position}); };
  move(100);
  press(61);
  // This fader has not moved stack 10 before, so the stack follows at once, to 110 * 20 / 127 =
  // 17.3, while stack 2 keeps its 86.6.
  move(20);
  EXPECT_NEAR(volume(2), 110 * 100 / 127.0, 1e-3);
  EXPECT_NEAR(volume(10), 110 * 20 / 127.0, 1e-3);
  press(60);
  // Stack 2 was left at 100 and the fader stands at 20, so 30 and 70 fall short. 101 passes the
  // mark, and from there the stack follows down to 90.
  for (const uint8_t position : {30, 70}) move(position);
  EXPECT_NEAR(volume(2), 110 * 100 / 127.0, 1e-3);
  for (const uint8_t position : {101, 90}) move(position);
  EXPECT_NEAR(volume(2), 110 * 90 / 127.0, 1e-3);
  EXPECT_NEAR(volume(10), 110 * 20 / 127.0, 1e-3);

  press(60);  // the same bank: they are where they are
  move(91);
  EXPECT_NEAR(volume(2), 110 * 91 / 127.0, 1e-3);
}

TEST_F(MixerControllers, ASoloThatIsHeldEndsOnItsOwnStack) {
  while (session()->getNumGroups() < 11) addStack("More");
  play({0xB0, 40, 127});
  press(61);
  // The button stands for stack 9 by now, but its release has to reach the stack where the solo
  // began, or stack 1 would stay solo after the button is up.
  play({0xB0, 40, 0});
  EXPECT_EQ(mix(1)->getIntParamById(kSolo), 0);
}

// They send 127 and 0 in turn.
TEST_F(MixerControllers, ButtonsThatStayInWorkOnTheChosenBank) {
  while (session()->getNumGroups() < 11) addStack("More");
  play({0xB0, 42, 127});
  press(61);
  // Unlike the release of a held solo, this 0 must leave stack 2 as it is.
  play({0xB0, 42, 0});
  EXPECT_EQ(mix(2)->getIntParamById(kMute), 1);
  play({0xB0, 42, 127});
  EXPECT_EQ(mix(10)->getIntParamById(kMute), 1);
}

TEST_F(MixerControllers, OtherProgramsStepThroughBanks) {
  while (session()->getNumGroups() < 10) addStack("More");
  const UdpPeer tablet;
  const unsigned port = UdpPeer::freePort();
  save([&](MemoryManager* mm) {
    ControllerSpec* spec = newSetup(mm, 17, "Tablet");
    spec->oscPortNum = port;
    spec->setupOscParamDefault(MixerCtlrSpec::kPrevBank, "/prev");
    spec->setupOscParamDefault(MixerCtlrSpec::kNextBank, "/next");
    spec->setupOscParamDefault(kVolumeKey, "/1");
    return spec;
  });
  // Hides the fixture's send(), which takes commands.
  const auto send = [&](const char* address, float value) {
    tablet.send(port, oscMessage(address, value));
    run();
  };
  // Nine stacks make two banks. If /prev went round from the first to the second, /next would lead
  // back to the first, and /1 would move stack 1 instead of stack 9.
  for (const char* button : {"/prev", "/next"})
    for (const float value : {1.f, 0.f}) send(button, value);
  send("/1", 0.5f);
  EXPECT_FLOAT_EQ(volume(9), 55);
  send("/prev", 1);
  // A value beyond 1 ends at the top of the range, 110.
  send("/1", 9);
  EXPECT_FLOAT_EQ(volume(1), 110);
}

}  // namespace
}  // namespace quarlo_model
