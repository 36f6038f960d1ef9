// Modules wired by hand, against the real engine.
#include <algorithm>

#include "oc_ctl/routing/kc_routing_ctlr.h"
#include "views/kv_cable_view.h"
#include "views/kv_tabs_button.h"
#include "walk/studio.h"

using namespace quarlo_primitive;

namespace {

class Routing : public Studio {
 protected:
  Routing() {
    startProgram();
    add("Qz05_Lfo");
    add("Qz05_MonoNote");
    stack().showStackTab(1);
    settle();
  }
  void add(const std::string& refString) {
    rack().insertModuleWithRef(refString, -1, 0);
    program->finishPass();
    settle();
  }
  KCRoutingCtlr& cables() { return stack().routingCtlr(); }
  ui::Ref<KCModRoutingCtlr> panel(const std::string& refString) {
    return std::dynamic_pointer_cast<KCModRoutingCtlr>(cables().getModuleCtlrForRefString(refString));
  }
  static const KCModRoutingCtlr::Port& port(const KCModRoutingCtlr& panel, const std::string& name) {
    return *std::ranges::find(panel.ports(), name, &KCModRoutingCtlr::Port::name);
  }
  quarlo_model::StandardModule* module(int id) {
    return application->getEngine().getSession(0)->getPatchbay()->findModule(unsigned(id));
  }
  void pull(const KVPortView& from, const KVPortView& to) {
    hand.press(from, from.socket());
    hand.moveTo(from, from.socket() + ui::Point{10, 0});
    hand.moveTo(to, to.socket());
    hand.release();
  }
};

TEST_F(Routing, CablesArePulledFromPortToPort) {
  auto& lfo = *panel("Qz05_Lfo");
  auto& sequencer = *panel("Qz05_MonoNote");
  const auto& out = port(lfo, "LFO Out");
  const auto& in = port(sequencer, "Velocity In");
  const auto connections = [&] {
    return module(lfo.moduleId())->getPort(kCvPort, kOutputPort, 0)->getNumConnectedPorts();
  };
  ASSERT_EQ(connections(), 0u);
  pull(*out.view, *in.view);
  EXPECT_EQ(connections(), 1u);
  EXPECT_TRUE(module(sequencer.moduleId())->isPortConnected(kCvPort, kInputPort, unsigned(in.ref.portId)));
  EXPECT_EQ(out.view->toolTip(), "LFO Out (CV output)\nConnected to MonoNote : Velocity In");
  savePicture("routing-connected");

  hand.key(session().window(), "Ctrl+Z");
  EXPECT_EQ(connections(), 0u);
  hand.key(session().window(), "Ctrl+Shift+Z");
  EXPECT_EQ(connections(), 1u);

  hand.press(*in.view, in.view->socket());  // its end comes off, and is let go over nothing
  hand.moveTo(*in.view, in.view->socket() - ui::Point{60, 20});
  savePicture("routing-pulled");
  hand.release();
  EXPECT_EQ(connections(), 0u);
  pull(*in.view, *out.view);
  EXPECT_EQ(connections(), 1u) << "in the other direction too";
}

}  // namespace
