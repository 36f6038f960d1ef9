// Panels against the real engine.
#include "model/modules/clock/groove_clock.h"
#include "oc_ctl/editors/sequencers/kc_mono_note_ctlr.h"
#include "oc_ctl/support/studio.h"
#include "views/kv_label.h"
#include "views/kv_menu_button.h"
#include "views/kv_multi_button.h"
#include "views/kv_number_box.h"

namespace {

// Starts each test with a running program and a MonoNote in Stack 1. module() reads the engine's
// model, so checks made with it do not rely on what a panel shows.
class Panels : public Studio {
 protected:
  Panels() {
    startProgram();
    addModule("Qz05_MonoNote");
  }
  quarlo_model::StandardModule& module(unsigned position) {
    return *application->getEngine().getSession(0)->getGroup(1)->getModule(position);
  }
};

TEST_F(Panels, ARunModeIsHeardWhileTheDialogIsOpen) {
  auto* sequencer = dynamic_cast<KCMonoNoteCtlr*>(editor("Qz05_MonoNote"));
  ASSERT_TRUE(sequencer);
  // -1 is no loop mode here, so a dialog that never opened cannot pass for one that changed
  // nothing.
  int loopBefore = -1, loopThen = -1;
  hand.inNextDialog([&](ui::Window& window) {
    savePicture(window, "run-mode");
    // The mode is read before and after the click while the dialog is still open. A change applied
    // at closing would leave loopThen at 1.
    loopBefore = module(1).getIntParamById(quarlo_module::kSeqLoopModeID);
    auto* loop = findIn<KVMultiButton>(*window.contentView(), 9);
    ASSERT_TRUE(loop);
    hand.click(*loop, {5, 5});  // "Off"
    loopThen = module(1).getIntParamById(quarlo_module::kSeqLoopModeID);
    // Ends the dialog by a code and not through one of its buttons, so no button can be what
    // applies the mode.
    ui::Window::stopModal(2);
  });
  hand.click(sequencer->out<ui::View>("_editPlayRecModeBtn"));
  EXPECT_EQ(loopBefore, 1);
  EXPECT_EQ(loopThen, 0) << "at once, and whatever closes the dialog";
}

TEST_F(Panels, TheTransportFollowsWhoLeads) {
  auto& bar = session().transportCtlr();
  auto& play = bar.out<KVMultiButton>("_transMBtn");
  auto& tempo = bar.out<KVNumberBox>("_bpmNumBox");
  auto& loop = bar.out<ui::View>("_transLoopStateBtn");
  // What the bar allows for each sync status: at 1 nothing, at 2 just the tempo, at 0 everything.
  // 0 comes last, because the Space key below needs a transport that is free to play.
  const struct {
    int status;
    bool plays, setsTempo, loops;
  } kCases[] = {{1, false, false, false}, {2, false, true, false}, {0, true, true, true}};
  for (const auto& c : kCases) {
    // The status is handed straight to the bar, so no outside clock is needed.
    bar.updateParamId(quarlo_module::GrooveClock::kExtSyncStatus, 0, c.status, 0);
    EXPECT_EQ(play.enabled(), c.plays) << c.status;
    EXPECT_EQ(tempo.enabled() && !tempo.readonly(), c.setsTempo) << c.status;
    EXPECT_EQ(!loop.hidden(), c.loops) << c.status;
  }
  const auto isRunning = [&] {
    return application->getEngine().getSession(0)->getMasterClock()->getIntParamById(
        quarlo_module::GrooveClock::kRunState);
  };
  hand.key(session().window(), "Space");
  EXPECT_EQ(isRunning(), 1);
  hand.key(session().window(), "Space");
  EXPECT_EQ(isRunning(), 0);

  // The bar number is shown after the engine has taken the jump, hence the pass before it is read.
  bar.locateToBar(5);
  program->finishPass();
  settle();
  EXPECT_EQ(bar.out<KVNumberBox>("_barValueNumBox").intValue(), 5);
}

TEST_F(Panels, MenusOfPortsHaveDevicesAndBuses) {
  // Titles are joined one to a line, so without buses the whole menu can be compared, order
  // included. With buses a search for one line is enough.
  const auto titles = [&](quarlo_primitive::PortType type, bool withBuses) {
    std::string all;
    const auto& menu = program->portMenus().menuFor(type, quarlo_primitive::kInputPort, withBuses);
    for (int i = 0; i < menu->numItems(); ++i) all += menu->itemAtIndex(i)->title() + "\n";
    return all;
  };
  EXPECT_EQ(titles(quarlo_primitive::kMidiPort, false), "None\nSynth\n");
  EXPECT_TRUE(titles(quarlo_primitive::kMidiPort, true).find("MIDI Bus 1\n") != std::string::npos);
  EXPECT_TRUE(titles(quarlo_primitive::kAudioPort, true).find("Out 1-2\n") != std::string::npos)
      << titles(quarlo_primitive::kAudioPort, true);
}

TEST_F(Panels, TheLoadIsShownInThreeColours) {
  auto& bar = session().transportCtlr();
  auto& label = bar.out<KVLabel>("_cpuLabel");
  // 0.7 is still normal and 0.75 is not. Red and blue are alike for the two upper levels, so green
  // tells them apart: after the loop the label still has the colour of 0.9.
  for (const auto& [load, text, red, blue] : {std::tuple{0.5f, "CPU:  50", 0.85f, 0.85f},
                                              {0.7f, "CPU:  70", 0.85f, 0.85f},
                                              {0.75f, "CPU:  75", 1.f, 0.f},
                                              {0.9f, "CPU:  90", 1.f, 0.f}}) {
    // The load comes as a fraction in a message made by hand, so the real load of the machine has
    // no part in the result.
    auto* change = quarlo_event::PropertyChangedMessage::newMsg(bar.mm(), {}, bar.eid(), 6018, nullptr,
                                                                quarlo_base::Float::newFloat(bar.mm(), load));
    bar.handleEvent(change);
    EXPECT_EQ(label.stringValue(), text);
    EXPECT_FLOAT_EQ(label.textColor()->r, red) << load;
    EXPECT_FLOAT_EQ(label.textColor()->b, blue) << load;
  }
  EXPECT_EQ(label.textColor()->g, 0) << "too high is red";
}

TEST_F(Panels, ThePlaylistIsOneOfTheModes) {
  auto& panel = stack().groupPresetCtlr();
  // 18 beats are shown as bars and beats: 4 * 4 + 2 gives (4:2).
  panel.setPlaylistTotal(18);
  EXPECT_EQ(panel.out<KVLabel>("_playCountLbl").stringValue(), "(4:2)");
  // In another mode the count is hidden. The button has to set mode 3 in the engine and bring the
  // count back.
  panel.setArrangeMode(1);
  EXPECT_TRUE(panel.out<KVLabel>("_playCountLbl").hidden());
  hand.click(panel.out<ui::View>("_playlistOnOffBtn"));
  EXPECT_EQ(application->getEngine().getSession(0)->getGroup(1)->getArrangeMode(), 3);
  EXPECT_FALSE(panel.out<KVLabel>("_playCountLbl").hidden());
}

}  // namespace
