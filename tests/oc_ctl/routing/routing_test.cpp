// Modules wired by hand, against the real engine.
#include <algorithm>

#include "oc_ctl/routing/kc_routing_ctlr.h"
#include "oc_ctl/support/studio.h"
#include "views/kv_cable_view.h"
#include "views/kv_menu_button.h"
#include "views/kv_module_scroll_view.h"

using namespace quarlo_primitive;

namespace {

// Starts each test with two modules added and the stack's routing tab open. The helpers look at
// both sides: ports and cables as they are drawn, and the engine's modules, which tell whether a
// connection was really made.
class Routing : public Studio {
 protected:
  Routing() {
    startProgram();
    // Tall enough for the ports to be within reach without scrolling; the test about scrolling
    // makes the window small again.
    session().window().setSize({1280, 1040});
    addModule("Qz05_Lfo");
    addModule("Qz05_MonoNote");
    stack().showStackTab(1);
    settle();
  }
  KCRoutingCtlr& cables() { return stack().routingCtlr(); }
  ui::Ref<KCModRoutingCtlr> panel(const std::string& refString) {
    return std::dynamic_pointer_cast<KCModRoutingCtlr>(cables().getModuleCtlrForRefString(refString));
  }
  // The name has to exist, as the result of the search is used unchecked. The port lives in the
  // panel's own list, so the reference is good only as long as the panel.
  static const KCModRoutingCtlr::Port& port(const KCModRoutingCtlr& panel, const std::string& name) {
    return *std::ranges::find(panel.ports(), name, &KCModRoutingCtlr::Port::name);
  }
  quarlo_model::StandardModule* module(int id) {
    return application->getEngine().getSession(0)->getPatchbay()->findModule(unsigned(id));
  }
  void pull(const KVPortView& from, const KVPortView& to) {
    hand.press(from, from.socket());
    // A short move first, so that the drag begins at the port it started from before the pointer
    // jumps to the other one.
    hand.moveTo(from, from.socket() + ui::Point{10, 0});
    hand.moveTo(to, to.socket());
    hand.release();
  }
};

TEST_F(Routing, CablesArePulledFromPortToPort) {
  savePicture("routing-start");
  auto& lfo = *panel("Qz05_Lfo");
  auto& sequencer = *panel("Qz05_MonoNote");
  const auto& out = port(lfo, "LFO Out");
  const auto& in = port(sequencer, "Velocity In");
  // Asks the engine and not the view, so a cable that is only drawn does not count.
  const auto connections = [&] {
    return module(lfo.moduleId())->getPort(kCvPort, kOutputPort, 0)->getNumConnectedPorts();
  };
  ASSERT_EQ(connections(), 0u);
  pull(*out.view, *in.view);
  EXPECT_EQ(connections(), 1u);
  EXPECT_TRUE(module(sequencer.moduleId())->isPortConnected(kCvPort, kInputPort, unsigned(in.ref.portId)));
  EXPECT_EQ(out.view->toolTip(), "LFO Out (CV output)\nConnected to MonoNote : Velocity In");
  savePicture("routing-connected");

  // The same module has a panel here and an editor in the other tab, and closing one must leave
  // the other alone.
  hand.click(lfo.out<ui::View>("_minimizeBtn"));
  EXPECT_FALSE(lfo.bodyVisible());
  EXPECT_TRUE(stack().stackCtlr().getModuleCtlrForModId(lfo.moduleId())->bodyVisible()) << "its editor stays open";
  savePicture("routing-closed");
  hand.click(lfo.out<ui::View>("_minimizeBtn"));

  hand.key(session().window(), "Ctrl+Z");
  EXPECT_EQ(connections(), 0u);
  hand.key(session().window(), "Ctrl+Shift+Z");
  EXPECT_EQ(connections(), 1u);

  hand.press(*in.view, in.view->socket());  // its end comes off, and is let go over nothing
  hand.moveTo(*in.view, in.view->socket() - ui::Point{60, 20});
  savePicture("routing-pulled");
  hand.release();
  EXPECT_EQ(connections(), 0u);
  // Pulled from input to output this time; the order of the ends must not matter.
  pull(*in.view, *out.view);
  EXPECT_EQ(connections(), 1u) << "in the other direction too";
}

TEST_F(Routing, LongStacksScrollUnderACable) {
  session().window().setSize({1280, 600});
  settle();
  const ui::ScrollView& column = *cables().cableView().enclosingScrollView();
  const auto& out = port(*panel("Qz05_GroupIn"), "Clock");
  const auto& in = port(*panel("Qz05_GroupOut"), "Clock");
  // If the port were in sight from the start, the test would not show that anything scrolled.
  ASSERT_TRUE(in.view->visibleRect().empty());
  hand.press(*out.view, out.view->socket());
  hand.moveTo(*out.view, out.view->socket() + ui::Point{20, 0});
  hand.moveTo(column, {400, 5});
  // The pointer rests near the edge of the column with the cable in hand, and the column has to go
  // on scrolling by itself meanwhile.
  run(2);
  EXPECT_FALSE(in.view->visibleRect().empty());
  hand.moveTo(*in.view, in.view->socket());
  hand.release();
  EXPECT_TRUE(module(in.ref.moduleId)->isPortConnected(kClockPort, kInputPort, 0));
}

// A cable that is chosen by a click has a button that takes it away; so have the keys.
TEST_F(Routing, CablesAreTakenAwayWhereTheyHang) {
  auto& view = cables().cableView();
  const auto midiIn = [&] {
    return module(panel("Qz05_MonoNote")->moduleId())->isPortConnected(kMidiPort, kInputPort, 0);
  };
  const auto& in = port(*panel("Qz05_MonoNote"), "MIDI In");
  const auto cable = [&] {
    return *std::ranges::find_if(view.cables(), [&](const auto& c) { return c.input.lock() == in.view; });
  };
  ASSERT_TRUE(midiIn());
  // Worked out once while the cable exists. Looking the cable up again after it is gone would find
  // nothing to measure, while the point stays valid for the cable that undo brings back.
  const ui::Point middle = view.middleOf(cable());
  hand.click(view, middle);
  EXPECT_TRUE(midiIn()) << "the first click only chooses";
  savePicture("routing-chosen");
  hand.click(view, middle);
  EXPECT_FALSE(midiIn());
  hand.key(session().window(), "Ctrl+Z");
  EXPECT_TRUE(midiIn());
  hand.click(view, middle);
  hand.key(session().window(), "Backspace");
  EXPECT_FALSE(midiIn());
}

// Its menu offers what fits, wherever it is.
TEST_F(Routing, PortsHaveMenusOfTheirPartners) {
  auto& sequencer = *panel("Qz05_MonoNote");
  const auto& out = port(sequencer, "MIDI Out");
  const auto numPartners = [&] {
    return module(sequencer.moduleId())->getPort(kMidiPort, kOutputPort, 0)->getNumConnectedPorts();
  };
  // One cable is there from the start, to the stack's output; the menu adds a second and keeps the
  // first.
  EXPECT_EQ(numPartners(), 1u);
  hand.chooseInContextualMenu(*out.view, "Synth");
  EXPECT_EQ(numPartners(), 2u);
  EXPECT_EQ(out.view->partner(), "Synth");
  EXPECT_EQ(out.view->toolTip(), "MIDI Out (MIDI output)\nConnected to Stack Output : MIDI, Synth");
  savePicture("routing-outside");
  // Takes away two cables at once, and a single undo has to bring both back.
  hand.chooseInContextualMenu(*out.view, "Disconnect All");
  EXPECT_EQ(numPartners(), 0u);
  hand.key(session().window(), "Ctrl+Z");
  EXPECT_EQ(numPartners(), 2u) << "one step";
}

// A port for one cable changes its partner, and undo gives the old one back.
TEST_F(Routing, APortForOneCableChangesItsPartner) {
  auto& input = *panel("Qz05_GroupIn");
  const auto& in = port(*panel("Qz05_GroupOut"), "Clock");
  // Gives a name only if there is exactly one connection, so a port that kept its old partner
  // beside the new one would fail as well.
  const auto partner = [&]() -> std::string {
    const auto* port = module(in.ref.moduleId)->getPort(kClockPort, kInputPort, 0);
    return port->getNumConnectedPorts() == 1 ? port->getConnectedPort(0u)->nameText() : "";
  };
  pull(*port(input, "Clock").view, *in.view);
  EXPECT_EQ(partner(), "Clock");
  hand.chooseInContextualMenu(*in.view, "Groove Clock");  // of another stack
  EXPECT_EQ(partner(), "Groove Clock");
  EXPECT_EQ(in.view->partner(), "Clock : Master Clock : Groove Clock");
  savePicture("routing-other-stack");
  KCGroupCtlr& clockStack = *rack().groups().front();
  // The label names the stack of the partner and has to follow its new name once the layout is
  // updated. The renaming must not get in the way of undo, which still takes back the change of
  // cable.
  clockStack.updateGroupName("Time", clockStack.groupColor());
  stack().updateLayout();
  settle();
  EXPECT_EQ(in.view->partner(), "Time : Master Clock : Groove Clock");
  hand.key(session().window(), "Ctrl+Z");
  EXPECT_EQ(partner(), "Clock");
  hand.key(session().window(), "Ctrl+Shift+Z");
  EXPECT_EQ(partner(), "Groove Clock");
}

TEST_F(Routing, AChoiceThatChangesNothingIsNoStep) {
  auto& output = *panel("Qz05_GroupOut");
  const auto& menu = output.out<KVMenuButton>("_audioOutMenu");
  const std::string mix = menu.selectedItemTitle();
  ASSERT_NE(mix, "None");
  hand.choose(menu, "None");
  hand.key(session().window(), "Ctrl+Z");
  // The undo has already brought this choice back, so choosing it again changes nothing. If it
  // were recorded as a step or dropped the connection, the last check would fail.
  hand.choose(menu, mix);
  hand.key(session().window(), "Ctrl+Z");  // there is no more to take back in the menu
  EXPECT_TRUE(module(output.moduleId())->isPortConnected(kAudioPort, kOutputPort, 0));
}

TEST_F(Routing, AChoiceThatWasTakenBackCanBeMadeAgain) {
  auto& output = *panel("Qz05_GroupOut");
  const auto& menu = output.out<KVMenuButton>("_audioOutMenu");
  const std::string mix = menu.selectedItemTitle();
  const auto choose = [&](const std::string& title) {
    hand.choose(menu, title);
    settle();
  };
  choose("None");
  choose(mix);
  // Undo changes the connection without the menu being used. If the menu went on remembering mix
  // as its last choice, choosing it again would look like no change and connect nothing.
  hand.key(session().window(), "Ctrl+Z");
  settle();
  EXPECT_EQ(menu.selectedItemTitle(), "None");
  choose(mix);
  EXPECT_TRUE(module(output.moduleId())->isPortConnected(kAudioPort, kOutputPort, 0));
}

// Cables are those of the preset, and go where their modules go.
TEST_F(Routing, CablesFollowTheModel) {
  auto& view = cables().cableView();
  const auto& in = port(*panel("Qz05_MonoNote"), "Velocity In");
  const auto isConnected = [&] {
    return std::ranges::any_of(view.cables(), [&](const auto& cable) { return cable.input.lock() == in.view; });
  };
  pull(*port(*panel("Qz05_Lfo"), "LFO Out").view, *in.view);
  EXPECT_TRUE(isConnected());

  stack().dupPreset();  // the second has one cable less
  program->finishPass();
  settle();
  auto& sequencer = *module(in.ref.moduleId);
  // Cleared in the model for the preset with index 1 alone, with no gesture in the view, so the
  // drawn cables can learn of it only through the change of preset.
  sequencer.clearPortRefListForPreset(in.connections->getParamId(), 1);
  stack().setPreset(0);
  program->finishPass();
  // Time for the change of preset to take effect; the cables are compared only after it.
  run(2.2);
  EXPECT_TRUE(isConnected());
  stack().setPreset(1);
  program->finishPass();
  run(2.2);
  EXPECT_FALSE(isConnected());
  stack().setPreset(0);
  program->finishPass();
  run(2.2);
  EXPECT_TRUE(isConnected());

  stack().deleteModule(panel("Qz05_Lfo")->moduleEid());
  program->finishPass();
  settle();
  EXPECT_FALSE(isConnected());
}

// What was wired is there the next day.
TEST_F(Routing, CablesAreSaved) {
  pull(*port(*panel("Qz05_Lfo"), "LFO Out").view, *port(*panel("Qz05_MonoNote"), "Velocity In").view);
  hand.chooseInContextualMenu(*port(*panel("Qz05_MonoNote"), "MIDI Out").view, "Synth");
  // Counted before the program ends. Everything after the restart is looked up again, since the
  // old panels and ports went with the old program.
  const size_t numCables = cables().cableView().cables().size();
  const std::string song = folder.path() + "/Song.kmp";
  hand.nameFileInDialog(song);
  hand.key(session().window(), "Ctrl+Shift+S");
  settle();
  endProgram();
  startProgram(song);
  stack().showStackTab(1);
  settle();
  EXPECT_EQ(cables().cableView().cables().size(), numCables);
  EXPECT_EQ(port(*panel("Qz05_MonoNote"), "MIDI Out").view->partner(), "Synth");
  EXPECT_EQ(port(*panel("Qz05_Lfo"), "LFO Out").view->toolTip(),
            "LFO Out (CV output)\nConnected to MonoNote : Velocity In");
}

TEST_F(Routing, ModulesAreDroppedBetweenTheEndsOfTheStack) {
  const auto offsetAt = [&](double y) {
    auto& column = as<KVModuleScrollView>(*cables().cableView().enclosingScrollView());
    cables().dragTargetRectForPoint({300, y}, 1, "Qz05_Lfo");
    return column.moduleInsertOffset();
  };
  // The top would lie before the stack's input, so the first slot is 1. The far end gives the
  // position of the output, which keeps the new module in front of it.
  EXPECT_EQ(offsetAt(2), 1);
  EXPECT_EQ(offsetAt(950), stack().stackCtlr().positionOf(panel("Qz05_GroupOut")->moduleEid()));
}

TEST_F(Routing, CablesCanBeHiddenButForThoseOfAPort) {
  auto& view = cables().cableView();
  const auto& clock = port(*panel("Qz05_GroupIn"), "Clock");
  const auto numSeen = [&] {
    // A hidden cable cannot be hit, so trying each one at its middle counts those that are seen.
    return std::ranges::count_if(view.cables(), [&](const auto& cable) { return view.hitTest(view.middleOf(cable)); });
  };
  const auto numCables = std::ssize(view.cables());
  ASSERT_GE(numCables, 4);
  EXPECT_EQ(numSeen(), numCables);
  hand.click(*cables().stackBox()->subviews()[0]->subviews()[0]);
  EXPECT_EQ(numSeen(), 0);
  hand.click(*clock.view);
  // Two cables hang on this port, and only they show while it is chosen.
  EXPECT_EQ(numSeen(), 2);
  savePicture("routing-one-port");
  hand.click(*panel("Qz05_Lfo")->bodyView(), {300, 5});  // anywhere else
  EXPECT_EQ(numSeen(), 0);
  stack().showStackTab(0);
  stack().showStackTab(1);
  EXPECT_EQ(numSeen(), numCables) << "whoever comes back sees all";
}

TEST_F(Routing, SlotsTakeWhatTheyAskForAndCanBeClosed) {
  const auto slots = [&] { return cables().getNumModsWithSimilarRefString("Qz05_Placeholder"); };
  ASSERT_EQ(slots(), 2);  // an instrument's, and an effect's
  // Held by a reference of its own, so the panel stays alive while its close button removes it
  // from the stack.
  const auto slot = panel("Qz05_Placeholder");
  // aumu is the Audio Unit type for instruments and aumf the one for effects that take MIDI; this
  // slot is the instrument's and has to refuse the other, as well as a module that is no Audio
  // Unit.
  EXPECT_TRUE(slot->isPlaceholderFor("Qz05_aumu_dls_appl"));
  EXPECT_FALSE(slot->isPlaceholderFor("Qz05_aumf_dly_appl"));
  EXPECT_FALSE(slot->isPlaceholderFor("Qz05_PolyNote"));
  hand.click(slot->out<ui::View>("_closeBtn"));
  EXPECT_EQ(slots(), 1);
}

}  // namespace
