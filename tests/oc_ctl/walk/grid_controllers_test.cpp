// A musician sets a pad controller up and edits with it; the window that mirrors a controller.
#include <gmock/gmock.h>

#include <filesystem>

#include "model/media/files/kalei_file_utils.h"
#include "model/modules/sequencers/param_ids.h"
#include "model/remote/setup_types.h"
#include "model/runtime/events/remote_events.h"
#include "oc_ctl/app/main_menu.h"
#include "oc_ctl/remote/kc_remote_ctlr.h"
#include "oc_ctl/support/studio.h"
#include "support/pad_device.h"
#include "views/kv_label.h"
#include "views/kv_menu_button.h"
#include "views/kv_slider.h"
#include "views/kv_slider_row2.h"

namespace {

// Of the stack that is shown.
float faderIn(const ui::View& view) {
  // The fader is known by its range, up to 110, and not by a tag. The search goes depth first and
  // ends at the first match.
  if (const auto* slider = dynamic_cast<const KVSlider*>(&view); slider && slider->maxValue() == 110)
    return slider->floatValue();
  // Stands for "none found" and keeps the loop going. Hidden subviews are passed over, so a fader
  // in a stack that is not shown cannot answer.
  float found = -1;
  for (const auto& inside : view.subviews())
    if (found < 0 && !inside->hiddenOrInHidden()) found = faderIn(*inside);
  return found;
}

// Runs the whole walk once for each make of pad grid, with a simulated device on the Studio's
// MIDI.
class PadWalk : public Studio, public testing::WithParamInterface<PadDevice::Make> {
 protected:
  // Controller specs lie on disk and would outlast the program, so they are removed for the next
  // make to start without a setup.
  ~PadWalk() override { std::filesystem::remove_all(quarlo_model::KaleiFileUtils::getPathnameForControllerSpecs()); }
  void plugIn() {
    // emplace drops a device from an earlier call and builds a new one, so this can be called
    // again after the program is restarted.
    pads.emplace(*midi, GetParam(), "Pads", [this] { settle(); });
    // Makes with an odd number release pads by note off and the even ones do not, so both ways are
    // run across the makes.
    pads->releasesByNoteOff = GetParam() % 2;
    pads->plugIn();
  }
  void setUpInWindow() {
    // Tags of the menu buttons inside the window's content view.
    enum { kAddMenu = 0, kInput = 2, kOutput = 4 };
    program->menuChosen(kControllerSetup);
    program->finishPass();
    settle();
    ui::Window& window = *hand.window("Controller Setup");
    const auto choose = [&](int tag, const std::string& title) {
      hand.choose(*findIn<KVMenuButton>(*window.contentView(), tag), title);
    };
    const auto types = quarlo_model::setupTypes();
    // The number of a PadDevice::Make must also be the type of an entry in setupTypes(); the
    // entry's name completes the menu title.
    choose(kAddMenu, std::string("Add Setup: ") +
                         std::ranges::find(types, unsigned(GetParam()), &quarlo_model::SetupType::type)->name);
    choose(kInput, "Pads");
    choose(kOutput, "Pads");
    savePicture(window, "controller-setup-pads-" + std::to_string(GetParam()));
    // The comma keeps both calls in the loop, so the press of Save is worked off before Close is
    // pressed.
    for (const char* button : {"Save", "Close"}) hand.pressButton(window, button), program->finishPass();
    pads->wait();
  }
  std::optional<PadDevice> pads;
};

TEST_P(PadWalk, SlowFromTheSetUpToTheNextStart) {
  // Two unlit rows with the spaces around them. A picture is eight rows of eight pads, here 1 + 2
  // + 1 + 2 + 2.
  const std::string dark = " ........ ........ ";
  startProgram();
  plugIn();
  KCModuleCtlr& panel = addModule("Qz05_MonoNote");
  const int musicStack = stack().groupId();
  setUpInWindow();
  EXPECT_EQ(pads->picture(), "R......." + dark + "........" + dark + "........ ........");

  // Another stack is shown first; otherwise the next check would hold without the tap having done
  // anything.
  rack().showGroupStackWithId(int(application->getEngine().getSession(0)->getGroup(0)->getGroupId()), true);
  pads->tap(0, 0);
  EXPECT_EQ(stack().groupId(), musicStack);
  EXPECT_EQ(pads->picture(), "AAAAGAAA" + dark + "........" + dark + "........ G...G...");

  // The result is dropped on purpose: what was sent up to here must not be mixed with the answer
  // to the next tap.
  pads->heard();
  pads->tap(3, 2);
  if (GetParam() != PadDevice::Rgb) {
    // A MIDI note on, its note number and its velocity in hex. The same pad goes by note 50, 70 or
    // 53, depending on the make.
    const char* light = GetParam() == PadDevice::Classic ? "90 32 3C"
                        : GetParam() == PadDevice::Push  ? "90 46 15"
                                                         : "90 35 4C";
    EXPECT_THAT(pads->heard(), testing::StartsWith(light));
  }
  auto& intervals = panel.out<KVSliderRow2>("_pitchRow");
  EXPECT_EQ(intervals.stepValueAt(2), 7);
  EXPECT_EQ(panel.out<KVSliderRow2>("_gateRow").stepValueAt(2), 0.5f);
  // The same pad again mutes the step, and a third tap brings it back, so the picture compared
  // later includes it.
  pads->tap(3, 2);
  EXPECT_EQ(pads->row(3), "........") << "muted";
  pads->tap(3, 2);

  // A 32nd of the width is the middle of the first of 16 steps: in a row 320 wide, x is 10 in a
  // column of 20.
  hand.click(intervals, {intervals.frame().w / 32, intervals.frame().h * 0.7});
  pads->wait();
  EXPECT_NE(pads->pad(7, 0), 'G') << "the pads follow the panel";
  const std::string edited = pads->picture(), path = folder.path() + "/Pads.kmp";

  saveProjectAs(path);
  endProgram();
  startProgram(path);
  plugIn();
  // The device is a new one and starts at the choice of stacks, so the stack is opened again
  // before the pictures are compared.
  pads->tap(0, 0);
  EXPECT_EQ(pads->picture(), edited);

  EXPECT_EQ(session().currentPanel(), KCSessionCtlr::Panel::Rack);
  pads->button(PadDevice::Presets);  // on the RGB grid the only way to the mixer
  EXPECT_EQ(session().currentPanel(), KCSessionCtlr::Panel::Mixer) << "the window follows the pads";
  // Leaves the mixer, so that the next button has something to change.
  session().navigateToView(KCSessionCtlr::Panel::Timeline);
  pads->button(PadDevice::Mixer);
  EXPECT_EQ(session().currentPanel(), KCSessionCtlr::Panel::Mixer);
  // Cleared so that the mark found after the tap can come from that tap alone.
  session().setDocEdited(false);
  pads->tap(3, 0);
  EXPECT_TRUE(session().edited()) << "closing would ask";
  pads->button(PadDevice::Nav);
  pads->tap(0, 0);
  EXPECT_EQ(session().currentPanel(), KCSessionCtlr::Panel::Rack);
  // The level tapped in the mixer is read back from the stack's own fader in the rack.
  EXPECT_EQ(faderIn(*session().window().contentView()), 60);
}
INSTANTIATE_TEST_SUITE_P(Grids, PadWalk, testing::ValuesIn(PadDevice::kAll));

// Stands for a manager, and knows only its status.
struct StandInKnobs : quarlo_base::Class<StandInKnobs, quarlo_base::Entity> {
  static constexpr quarlo_base::ClassInfo kClass{quarlo_base::typeCode("knbs"), "StandInKnobs", "StandInKnobs"};
  // Answers any request with a new status. Its entries cover the display's cases: an empty one, a
  // plain parameter, one with an index and an id that is not known.
  Object* getProperty(unsigned, int, Object*) override {
    auto* status = quarlo_model::RemoteStatus::make(mm());
    status->currGroupId = group;
    status->currModuleId = module;
    status->currSectionIndex = 2;
    status->addParamStatus(-1, 0, 0);
    status->addParamStatus(quarlo_module::kSeqStartStepID, 0, 0);
    status->addParamStatus(quarlo_module::kNsGateLenID, 16, 0.25f);
    status->addParamStatus(99999, 0, 0);
    return status;
  }
  unsigned group = 0, module = 0;
};

TEST_F(Studio, TheControllerDisplayShowsAStatus) {
  using namespace quarlo_model;
  startProgram();
  KCModuleCtlr& panel = addModule("Qz05_MonoNote");
  program->menuChosen(kControllerDisplay);
  KCRemoteCtlr& display = program->remoteCtlr();
  EXPECT_TRUE(display.hudVisible());
  const auto texts = [&] {
    std::string all;
    // The labels are joined in the order of the subviews, so a check covers their order as well as
    // their texts.
    for (const auto& view : display.bodyView()->subviews()[0]->subviews())
      all += as<KVLabel>(*view).stringValue() + "|";
    return all;
  };
  settle();
  EXPECT_THAT(texts(), testing::StartsWith("Stack:|<Stack>|Module:|<Mod>|Page:|<Page>|Section:|Sec|Param|Val|"));

  quarlo_base::Ref<StandInKnobs> knobs;
  {
    const quarlo_base::DomainScope inEngine(application->getEngine());
    knobs = StandInKnobs::make(application->getEngine().mm());
    knobs->init(-1, quarlo_primitive::kRemoteEntity);
    knobs->group = unsigned(stack().groupId());
    knobs->module = panel.modelEid().id;
  }
  // The message carries just a reference to the entity. The display has to find it by id and ask
  // it for the status itself.
  auto* answer = quarlo_event::PropertyChangedMessage::make(display.mm());
  answer->propertyId = kEngineRemoteManager;
  answer->value = quarlo_base::EntityRef::newEntityRef(display.mm(), knobs->getEntityId());
  display.propertyChanged(*answer);
  program->finishPass();
  settle();
  // Indexes count from 0 and the display from 1: section 2 of eight steps is 2 * 8 + 1 = 17 to 24,
  // start step 0 is 1, and gate length 16 is GateLen.17.
  EXPECT_THAT(texts(), testing::HasSubstr(panel.moduleName() +
                                          "|Page:|1|Section:|17-24|--|--|StartStep|1|GateLen.17| 0.25|?|?|--"));
  savePicture(*hand.window("Controller Display"), "controller-display");
  hand.window("Controller Display")->close();
  EXPECT_FALSE(display.hudVisible());

  const quarlo_base::DomainScope inEngine(application->getEngine());
  // The exchange lets the last reference go inside this scope. knobs was declared earlier and
  // would otherwise be released after the scope has closed.
  std::exchange(knobs, nullptr)->removeFromDomain();
}

}  // namespace
