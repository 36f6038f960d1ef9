// The transport's dialogs against the real engine.
#include "model/modules/clock/groove_clock.h"
#include "oc_ctl/app/main_menu.h"
#include "oc_ctl/support/studio.h"
#include "oc_ctl/transport/kc_rta_report_ctlr.h"
#include "platform/ui/text_field.h"
#include "support/stored_setup.h"
#include "views/kv_button.h"
#include "views/kv_knob.h"
#include "views/kv_label.h"
#include "views/kv_list_view.h"
#include "views/kv_menu_button.h"
#include "views/kv_multi_button.h"

namespace {

// Works the transport's dialogs by hand and checks the outcome on two sides: in the labels of the
// bar, and in the parameters of the engine's master clock. The program starts in the constructor,
// so a test can use the session from its first line on.
class Transport : protected StoredSetup, public Studio {
 protected:
  Transport() { startProgram(); }
  KCTransportCtlr& bar() { return session().transportCtlr(); }
  quarlo_model::StandardModule& clock() { return *application->getEngine().getSession(0)->getMasterClock(); }
};

TEST_F(Transport, SyncIsSetUpInADialog) {
  hand.doubleClick(bar().out<ui::View>("_extSyncLabel"));
  ui::Window* window = hand.window("Sync Setup");
  ASSERT_TRUE(window);
  settle();
  const auto modes = allIn<KVMultiButton>(*window->contentView());
  const auto menus = allIn<KVMenuButton>(*window->contentView());
  // The controls are picked by their position in these lists, so a changed layout has to fail
  // here, before an index means another control.
  ASSERT_EQ(modes.size(), 3u);
  ASSERT_EQ(menus.size(), 6u);
  // Three quarters of the width, 75 of 100 pixels, lies in the segment whose value is 1.
  hand.click(*modes[0], {modes[0]->frame().w * 0.75, 9});  // "MTC"
  EXPECT_EQ(clock().getIntParamById(quarlo_module::GrooveClock::kSyncModeIn), 1);
  hand.click(*modes[2], {modes[2]->frame().w * 0.75, 9});
  EXPECT_EQ(clock().getIntParamById(quarlo_module::GrooveClock::kSyncModeOut2), 1);
  hand.choose(*menus[0], "Keys");
  hand.choose(*menus[1], "Synth");
  EXPECT_EQ(menus[1]->selectedItemTitle(), "Synth");
  const auto* refs = clock().getPortRefList(188);
  ASSERT_TRUE(refs);
  EXPECT_TRUE(namesPort(refs->get(0).asPortRef()));
  savePicture(*window, "sync-setup");
  hand.choose(*menus[1], "None");
  EXPECT_FALSE(namesPort(refs->get(0).asPortRef()));
}

TEST_F(Transport, AutomationIsRecordedPlayedAndThrownAway) {
  auto& level = addModule("Qz05_Lfo").out<KVKnob>("_levelAKnob");
  hand.chooseInContextualMenu(level, "Learn MIDI CC");
  // 0xB0 is a control change on the first MIDI channel. It arrives while the knob is learning, so
  // the same controller moves the knob in the loop below.
  play({0xB0, kKnob, 64});

  auto& status = bar().out<KVButton>("_rtaCountBtn");
  hand.click(status);
  ui::Window* window = hand.window("Real-Time Automation");
  ASSERT_TRUE(window);
  hand.key(*window, "Space");
  const auto buttons = allIn<KVButton>(*window->contentView());
  hand.click(*buttons.at(0));  // "Record"
  bool recorded = false;
  std::string beats;
  // The last value sent is 24 * 5 = 120, still within the 127 a MIDI data byte can hold.
  for (int i = 0; i < 25; ++i) {
    play({0xB0, kKnob, uint8_t(i * 5)});
    recorded |= status.label() == "RTA REC";
    const std::string state = allIn<ui::TextField>(*window->contentView()).back()->text();
    // A digit is added only when it differs from the last one: "beat 1", "beat 1", "beat 2" give
    // "12". A take longer than one bar would give "12341".
    if (state.starts_with("Recording, beat") && !beats.ends_with(state.back())) beats += state.back();
  }
  EXPECT_TRUE(recorded);
  EXPECT_EQ(beats, "1234");
  run(3);
  EXPECT_EQ(status.label(), "RTA: 1 tr");
  savePicture(*window, "automation");
  savePicture("automation-bar");
  rack().duplicateGroup();
  settle();
  run(1);
  EXPECT_EQ(status.label(), "RTA: 2 tr");
  // The answer is laid out before the question is asked. The deleted group takes its track along,
  // so the count falls back to 1.
  hand.pressInDialog("OK");
  rack().confirmDeleteGroup();
  settle();
  EXPECT_EQ(status.label(), "RTA: 1 tr");

  const auto rows = allIn<KVListItem>(*window->contentView());
  ASSERT_EQ(rows.size(), 1u);
  const auto inRow = allIn<KVButton>(*rows[0]);
  ASSERT_EQ(inRow.size(), 2u);
  hand.click(*inRow[1]);
  settle();
  EXPECT_EQ(status.label(), "");
}

TEST_F(Transport, ATakeOfAutomationEndsWithTheSongAndWithItsProject) {
  const auto shown = [&] { return bar().out<KVButton>("_rtaCountBtn").label(); };
  const auto command = [&](int item) {
    program->menuChosen(item);
    settle();
  };
  command(kAutomation);
  KVButton& record = *allIn<KVButton>(*hand.window("Real-Time Automation")->contentView()).at(0);
  // A click queues the take and the next one calls it off. The odd number of clicks leaves it
  // queued for the start below.
  for (const char* state : {"RTA Q'd", "", "RTA Q'd"}) {
    hand.click(record);
    EXPECT_EQ(shown(), state) << "the song stands";
  }
  command(kStartStop);
  EXPECT_EQ(shown(), "RTA REC");
  command(kStartStop);
  EXPECT_EQ(shown(), "");
  EXPECT_FALSE(record.intValue());

  hand.click(record);
  command(kStartStop);
  EXPECT_EQ(shown(), "RTA REC");
  // The project is replaced in the middle of a take, and the start after it must not go on
  // recording.
  command(kNewProject);
  command(kStartStop);
  run(0.6);
  EXPECT_EQ(shown(), "");
}

}  // namespace
