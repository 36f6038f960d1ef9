// The mixer on the real engine.
#include "model/modules/audio/sine_osc.h"
#include "model/music/gain.h"
#include "oc_ctl/mixer/kv_mix_channel_scroll_view.h"
#include "oc_ctl/mixer/small_mix_strips.h"
#include "oc_ctl/song/song_fixture.h"
#include "views/kv_button.h"
#include "views/kv_menu_button.h"
#include "views/kv_slider.h"
#include "views/kv_tabs_button.h"

namespace {

// Checks the mixer against the other places that show or play the same stacks: the rack, the
// tracks and the engine. moveFader() changes a value the way a hand would, and order() reads the
// stacks' order while it checks that all four places agree on it. Place 0 holds the clock's stack,
// which must stay first, so the tests move the stacks from place 1 on. Loudness is measured at the
// device's output, after the whole way through the engine.
class Mixer : public Song {
 protected:
  // Each call begins a gesture of its own, so two moves are two undo steps. The fader gets the
  // value first, then its controller is told.
  void moveFader(KCBindingCtlr& panel, const char* outlet, float to) {
    auto& fader = panel.out<KVSlider>(outlet);
    ui::App::newGesture();
    fader.setFloatValue(to);
    panel.viewChangedFloatValue(fader.tag(), to);
    did();
  }
  static float level(KCBindingCtlr& panel) { return panel.out<KVSlider>("_volumeSlider").floatValue(); }
  std::vector<int> order() {
    std::vector<int> ids;
    for (size_t i = 0; i < mixer().strips().size(); ++i) {
      ids.push_back(strip(i).groupId());
      EXPECT_EQ(track(i).groupId(), ids.back());
      EXPECT_EQ(rack().groups()[i]->groupId(), ids.back());
      EXPECT_EQ(int(engineStack(i).getGroupId()), ids.back());
    }
    return ids;
  }
};

TEST_F(Mixer, AllPanelsShowOneFaderThatIsUndoneAndSaved) {
  savePicture("rack-with-strip");
  session().navigateToView(Panel::Mixer);
  EXPECT_FALSE(session().edited());
  moveFader(strip(), "_volumeSlider", 80);
  EXPECT_FLOAT_EQ(level(track()), 80);
  EXPECT_FLOAT_EQ(level(*editor("Qz05_GroupOut")), 80);
  // This fader holds decibels and the mixer's a position, so values are converted before they are
  // compared.
  KCBindingCtlr& small = *stack().groupPresetCtlr().mixStrip();
  EXPECT_NEAR(level(small), music::faderMMtoDB(80), 0.01);
  moveFader(small, "_volumeSlider", -20);
  EXPECT_NEAR(level(strip()), music::dBToFaderMM(-20), 0.01);
  command(kUndo);
  EXPECT_FLOAT_EQ(level(strip()), 80);

  moveFader(mixer(), "_mainVolumeSlider", 70);
  hand.click(mixer().out<ui::View>("_mainMuteBtn"));
  // Takes back the mute only; the main fader must still be at 70 after the song is reopened.
  command(kUndo);
  EXPECT_EQ(mixer().out<KVButton>("_mainMuteBtn").intValue(), 0);
  hand.choose(strip().out<ui::View>("_arrangeModeMenu"), "PLYL");
  savePicture("mixer");
  saveAndReopen();
  EXPECT_FLOAT_EQ(level(strip()), 80);
  EXPECT_FLOAT_EQ(mixer().out<KVSlider>("_mainVolumeSlider").floatValue(), 70);
  EXPECT_EQ(track().out<KVMenuButton>("_arrangeModeMenu").selectedItemTitle(), "PLYL");
}

TEST_F(Mixer, SlowFadersPanAndMuteAreHeard) {
  endProgram();
  // The setting is written between two runs of the program, so that the next start reads it.
  platform::Settings(folder.path() + "/settings").set("EnableExtras", true);
  startProgram();
  KCModuleCtlr& sine = addModule("Qz05_SineOsc");
  // The oscillator is joined straight to the stack's output module, with nothing between them that
  // could change the level.
  const quarlo_primitive::PortRef stackOutput{quarlo_primitive::kAudioPort, quarlo_primitive::kInputPort, 0,
                                              int16_t(stack().groupOutEid().id)};
  sine.sendCommand(quarlo_event::ParamChangeCommand::newParamChangeCmd(
      sine.mm(), quarlo_event::kAddPortRef, sine.eid(), sine.moduleEid(), quarlo_module::SineOsc::kAudioOut, 0,
      stackOutput, 0));
  // A second passes first, so that a change has taken full effect; then the highest sample of 50
  // blocks is taken.
  const auto peak = [this](unsigned channel) {
    did();
    run(1);
    float highest = 0;
    for (int pass = 0; pass < 50; ++pass) {
      device->run(kFrames);
      for (const float sample : device->output(channel)) highest = std::max(highest, std::abs(sample));
    }
    return highest;
  };
  const float full = peak(0);
  ASSERT_NEAR(full, 1, 0.001);
  session().navigateToView(Panel::Mixer);
  moveFader(strip(), "_volumeSlider", 80);
  EXPECT_NEAR(peak(0) / full, 0.482, 0.001);
  moveFader(mixer(), "_mainVolumeSlider", 80);
  // Both faders now stand at 80 and their gains multiply: 0.482 times 0.482 is about 0.232.
  EXPECT_NEAR(peak(0) / full, 0.233, 0.001);
  savePicture("mixer-playing");
  for (int i = 0; i < 2; ++i) command(kUndo);
  // At 0.5 the first channel is halved and the second keeps its full level.
  strip().viewChangedFloatValue(strip().tagOf("_panKnob"), 0.5f);
  EXPECT_NEAR(peak(0) / full, 0.5, 0.001);
  EXPECT_NEAR(peak(1) / full, 1, 0.001);
  hand.click(strip().out<ui::View>("_muteBtn"));
  EXPECT_EQ(peak(1), 0);
  session().window().setSize({1216, 600});
  savePicture("mixer-muted-low");
  session().navigateToView(Panel::Rack);
  savePicture("rack-low");
  EXPECT_TRUE(dynamic_cast<KCGroupMiniMixCtlr*>(stack().groupPresetCtlr().mixStrip()));

  session().navigateToView(Panel::Mixer);
  hand.click(strip().out<ui::View>("_muteBtn"));
  ASSERT_GT(peak(1), 0.9f);
  hand.pressInDialog("OK");
  command(kDeleteStack);  // while its meters move
  EXPECT_EQ(peak(1), 0);
  EXPECT_EQ(order().size(), 1u);
}

TEST_F(Mixer, TheMasterNeedsAFileToRecordAndRemembersItsOutput) {
  session().navigateToView(Panel::Mixer);
  // The answer must be ready before the click that opens the dialog.
  hand.pressInDialog("Ok");
  hand.click(mixer().out<ui::View>("_mainRecBtn"));
  EXPECT_EQ(mixer().out<KVButton>("_mainRecBtn").intValue(), 0);
  auto& output = mixer().out<KVMenuButton>("_mainOutMenu");
  EXPECT_EQ(output.numItems(), 2);  // no buses
  EXPECT_EQ(output.selectedItemTitle(), "Out 1-2");
  hand.choose(output, "None");
  EXPECT_EQ(program->settings().number("AudioMainOutId"), -999);
}

TEST_F(Mixer, AStripIsDraggedToAnotherPlaceButNotBeforeTheClock) {
  for (int i = 0; i < 2; ++i) command(kDuplicateStack);
  session().navigateToView(Panel::Mixer);
  const std::vector<int> before = order();
  ASSERT_EQ(before.size(), 4u);
  const auto drag = [&](size_t from, size_t onto) {
    hand.drop(strip(from).out<ui::View>("_groupLbl"), {50, 2}, *strip(onto).bodyView(), {50, 300});
    settle();
  };
  drag(3, 1);
  // The stack from place 3 takes place 1, and those from 1 and 2 move on by one.
  const std::vector<int> moved{before[0], before[3], before[1], before[2]};
  EXPECT_EQ(order(), moved);
  // A drop on place 0 would put a stack before the clock's, so the order must stay as it is.
  drag(2, 0);
  // Seven bytes under the right type are no stack's data and must be refused.
  ui::Pasteboard damaged;
  damaged.data.emplace_back(KVMixChannelScrollView::kStackDragType, std::string(7, '\1'));
  EXPECT_FALSE(
      mixer().scrollView().performDragOperation({damaged, strip(1).bodyView()->toWindow(ui::Point{5, 5}), {}}));
  EXPECT_FALSE(mixer().moveGroupChannelFrom(3, 1, before[3]));  // that stack is no longer there
  did();
  EXPECT_EQ(order(), moved);
  hand.pressInDialog("OK");
  command(kDeleteStack);
  EXPECT_EQ(order().size(), 3u);
}

TEST_F(Mixer, ATabIsDraggedToAnotherPlaceToo) {
  for (int i = 0; i < 2; ++i) command(kDuplicateStack);
  const std::vector<int> before = order();
  // The fader of the stack that will be dragged is moved first, which gives the undo history a
  // step from before the drag.
  moveFader(strip(3), "_volumeSlider", 80);
  auto& tabs = *allIn<KVTabsButton>(*rack().boxView()).front();
  const auto middle = [&](int tab) {
    return ui::Point{tabs.getTabItem(tab)->baseOffset() + tabs.getTabItem(tab)->tabWidth() / 2, 12};
  };
  hand.drop(tabs, middle(3), tabs, middle(1));
  const std::vector<int> moved{before[0], before[3], before[1], before[2]};
  EXPECT_EQ(order(), moved);
  EXPECT_EQ(stack().groupId(), before[3]) << "it stays in sight";
  EXPECT_EQ(tabs.intValue(), 1);
  command(kUndo);
  EXPECT_NE(level(strip(1)), 80);
}

TEST_F(Mixer, SlowAStripIsDraggedInARowThatIsScrolledAndItsPlaceIsSaved) {
  for (int i = 0; i < 11; ++i) command(kDuplicateStack);
  session().navigateToView(Panel::Mixer);
  mixer().scrollView().scrollTo({400, 0});
  const auto names = [&] {
    std::vector<std::string> all;
    for (const auto& group : rack().groups()) all.push_back(group->groupName());
    return all;
  };
  std::vector<std::string> moved = names();
  ASSERT_NE(moved[12], moved[10]);
  // Thirteen stacks stand at places 0 to 12. The rotation brings the last one to place 10 and
  // moves 10 and 11 on by one. Had the two names compared above been equal, a wrong order could
  // pass.
  std::rotate(moved.begin() + 10, moved.begin() + 12, moved.end());
  hand.drop(strip(12).out<ui::View>("_groupLbl"), {50, 2}, *strip(10).bodyView(), {50, 300});
  settle();
  EXPECT_EQ(names(), moved);
  saveAndReopen();
  run(1);
  EXPECT_EQ(names(), moved);
}

}  // namespace
