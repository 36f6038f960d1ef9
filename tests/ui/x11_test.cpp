// A window on a real display. The test starts itself again below a display of its own, and works the mouse from
// outside.
#include <gmock/gmock.h>

#include <chrono>
#include <clocale>
#include <cstdlib>
#include <future>

#include "platform/ui/buttons.h"
#include "platform/ui/guest.h"
#include "platform/ui/pop_up_button.h"
#include "platform/ui/text_field.h"
#include "platform/ui/timer.h"
#include "platform/ui/window.h"
#include "support/host_window.h"
#include "support/own_display.h"
#include "support/qt_app.h"

namespace ui {
namespace {

// A plain run skips the X11Window and X11Guest tests because of their DISABLED_ prefix; these two
// run them.
TEST(X11, PassesOnARealDisplay) { EXPECT_TRUE(passOnOwnDisplay("X11Window.*")); }
TEST(X11, PassesInsideAHostSlow) { EXPECT_TRUE(passOnOwnDisplay("X11Guest.*")); }

struct Source : View {
  using View::View;
  void mouseDown(const Event&) override {}
  void mouseDragged(const Event&) override {
    // The first move starts the drag; the later ones of the same press must not start another.
    if (std::exchange(dragged, true)) return;
    Pasteboard data;
    data.data.push_back({"Module", "Qz05_Lfo"});
    auto image = Image::draw({40, 20}, [](Canvas& c) { c.fill(Rect{0, 0, 40, 20}, {1, 1, 0}); });
    // The answer is what became of the drag, so it is kept for the test to compare with what the
    // target took.
    result = beginDrag(std::move(data), image, {0, 0}, DragOp::Copy);
  }
  void mouseUp(const Event&) override { ++ups; }
  void drawRect(Canvas& canvas, Rect dirty) override { canvas.fill(dirty, {0, 0.5f, 0}); }
  bool dragged = false;
  int ups = 0;
  DragOp result = DragOp::None;
};

struct Target : View {
  using View::View;
  void init() override { registerForDraggedTypes({"Module"}); }
  DragOp draggingUpdated(const DragInfo&) override { return DragOp::Copy; }
  bool performDragOperation(const DragInfo& info) override {
    // Module is the one type registered here, so a drop that arrives has data under that name.
    taken = *info.data.dataFor("Module");
    source = info.source;
    return true;
  }
  bool acceptsFirstResponder() const override { return true; }
  void mouseDown(const Event& e) override { clicks.push_back(e.clicks), mods = e.mods; }
  void scrollWheel(const Event& e) override { wheel += e.dy; }
  void keyDown(const Event& e) override { keys += e.keys; }
  void drawRect(Canvas& canvas, Rect dirty) override { canvas.fill(dirty, {0, 0, 0.5f}); }
  std::string taken;
  View* source = nullptr;
  std::vector<int> clicks;
  uint32_t mods = 0;
  double wheel = 0;
  std::u32string keys;
};

struct X11Window : QtTest {
  X11Window() {
    panel->addSubview(source);
    panel->addSubview(target);
    panel->addSubview(field);
    panel->addSubview(choice);
    panel->addSubview(button);
    choice->setTitles({"Inherit", "Custom", "Other"});
    window->setContentView(panel);
    window->setPosition({100, 100});
    window->show();
    // Gives the window time to come up before the mouse is sent to places on it.
    wait(0.3);
  }
  // Serves events until the time is over. The timer is told to run on in modal loops, or it would
  // rest while a dialog is open.
  static void wait(double seconds) {
    bool over = false;
    Timer end(
        seconds, false, [&] { over = true; }, true);
    while (!over) App::pump();
  }
  // Gives a point of a view as the screen coordinates xdotool takes. Views count y from the bottom
  // and the screen from the top, so y is taken from the height. With the window at 100 100, the
  // target's {20, 20} is {220, 30} in the window and "320 270" on the screen.
  static std::string place(const View& view, Point at) {
    const Point p = view.toWindow(at), corner = view.window()->position();
    return std::to_string(int(corner.x + p.x)) + " " + std::to_string(int(corner.y + view.window()->size().h - p.y));
  }
  // Runs beside us, so that menus, drags and modal loops can take what it sends.
  static void hand(const std::string& script) {
    // The brackets make one command of a script that has semicolons and loops. What std::system
    // returns is then the status of the script's last command.
    auto done = std::async(std::launch::async, [&] { return std::system(("( " + script + " )").c_str()); });
    while (done.wait_for(std::chrono::seconds(0)) != std::future_status::ready) wait(0.01);
    EXPECT_EQ(done.get(), 0);
    wait(0.2);
  }

  Ref<View> panel = make<View>(Rect{0, 0, 400, 200});
  Ref<Source> source = make<Source>(Rect{10, 10, 80, 60});
  Ref<Target> target = make<Target>(Rect{200, 10, 80, 60});
  Ref<TextField> field = make<TextField>(Rect{10, 100, 150, 22});
  Ref<PopUpButton> choice = make<PopUpButton>(Rect{200, 100, 150, 24});
  Ref<PushButton> button = make<PushButton>(Rect{10, 150, 90, 24}, "Open");
  Ref<Window> window = Window::open({400, 200}, "Test");
};

TEST_F(X11Window, DISABLED_TakesClicksKeysAndTheWheel) {
  const std::string at = "xdotool mousemove " + place(*target, {20, 20});
  hand(at + " click 1 click 1 key a Up ctrl+s Return");
  EXPECT_THAT(target->clicks, testing::ElementsAre(1, 2));
  // The Ctrl of ctrl+s isn't part of the character: the view gets a plain s.
  EXPECT_EQ(target->keys, (std::u32string{U'a', UpArrow, U's', Return}));
  // Button 4 is one turn up and 5 one down: 1 + 1 - 1 + 1 makes 2. The last turn comes with Alt
  // held, which Qt reports as a sideways one, and must still count as up.
  hand(
      "xdotool keydown ctrl keydown alt click 1 keyup alt keyup ctrl click 4 click 4 click 5 keydown alt click 4 keyup "
      "alt");
  EXPECT_EQ(target->mods, Control | Option);
  EXPECT_EQ(target->wheel, 2);
}

TEST_F(X11Window, DISABLED_ATextFieldIsEditedInPlace) {
  int actions = 0;
  field->setText("Lead");
  field->action = [&] { ++actions; };
  // The click lies to the right of "Lead", so the cursor goes behind the last letter and the
  // typing is added there.
  hand("xdotool mousemove " + place(*field, {140, 10}) + " click 1 type ' Synth'");
  EXPECT_EQ(field->text(), "Lead Synth");
  EXPECT_TRUE(field->isEditing());
  EXPECT_EQ(actions, 0);
  if (!pictures().empty()) window->picture()->save(pictures() + "/editing.png");
  hand("xdotool key Return");
  EXPECT_FALSE(field->isEditing());
  EXPECT_EQ(actions, 1);
  // Escape gives the edit up: the x is lost, and the action, which Return had brought, stays away.
  hand("xdotool mousemove " + place(*field, {140, 10}) + " click 1 type 'x'; xdotool key Escape");
  EXPECT_EQ(field->text(), "Lead Synth");
  EXPECT_EQ(actions, 1);
}

TEST_F(X11Window, DISABLED_AMenuChooses) {
  int actions = 0;
  choice->action = [&] { ++actions; };
  const std::string open = "xdotool mousemove " + place(*choice, {20, 10}) + " click 1; sleep 0.2; ";
  // The menu opens with no entry marked: the first Down goes to Inherit, the second to Custom.
  hand(open + "xdotool key Down Down Return");
  EXPECT_EQ(choice->selectedTitle(), "Custom");
  hand(open + "xdotool key Escape");
  EXPECT_EQ(actions, 1);
}

TEST_F(X11Window, DISABLED_ADragCarriesPrivateData) {
  // The drag starts at x = 30 in the panel and goes 8 times 24 to the right, to 222, which is
  // inside the target at 200 to 280. It goes in small steps with pauses, so that the window sees
  // the mouse moving on the way.
  hand("xdotool mousemove " + place(*source, {20, 20}) +
       " mousedown 1; for i in 1 2 3 4 5 6 7 8; do xdotool mousemove_relative 24 0;"
       " sleep 0.05; done; xdotool mouseup 1");
  EXPECT_EQ(target->taken, "Qz05_Lfo");
  EXPECT_EQ(target->source, source.get());
  EXPECT_EQ(source->result, DragOp::Copy);
  // The drag took the mouse over, and yet the source must hear of one release, so that it isn't
  // left pressed.
  EXPECT_EQ(source->ups, 1);
}

TEST_F(X11Window, DISABLED_AModalPanelTakesAllInput) {
  auto inside = make<View>(Rect{0, 0, 200, 80});
  auto ok = make<PushButton>(Rect{100, 10, 90, 24}, "OK");
  ok->setKey(Return);
  ok->action = [] { Window::stopModal(7); };
  inside->addSubview(ok);
  auto dialog = Window::panel({200, 80}, "Dialog");
  dialog->setContentView(inside);
  // Far from the main window, so that the dialog doesn't cover the target: the click there can be
  // lost only because the dialog is modal.
  dialog->setPosition({700, 400});
  int result = 0, ticks = 0;
  Timer tick(0.02, true, [&] { ++ticks; });
  button->action = [&] {
    ticks = 0;
    result = dialog->runModal();
    // The ticking timer wasn't told to run in modal loops, so it must not have moved since it was
    // set to 0. After the dialog it has to go on, which the last line of the test checks.
    EXPECT_EQ(ticks, 0);
  };
  hand("xdotool mousemove " + place(*button, {20, 10}) + " click 1; sleep 0.3; xdotool mousemove " +
       place(*target, {20, 20}) + " click 1; sleep 0.1; xdotool mousemove " + place(*ok, {20, 10}) + " click 1");
  EXPECT_EQ(result, 7);
  EXPECT_TRUE(target->clicks.empty());
  EXPECT_FALSE(dialog->visible());
  EXPECT_GT(ticks, 0);
}

// Inside the window of a host that has no toolkit: the windows have a thread of their own.
struct X11Guest : testing::Test {
  // The windows and views are made on the windows' thread, so the test's own thread reaches them
  // through Guest::call. They are made in the scope of the tenant that TearDown evicts.
  void SetUp() override {
    setenv("LC_ALL", "C.UTF-8", true);  // which Qt would make the process's
    ASSERT_TRUE(Guest::start());
    Guest::call([this] {
      const TenantScope scope(tenant);
      const auto panel = make<View>(Rect{0, 0, 400, 200});
      // Both views fill the upper half: y from 100 to 200 counted from the bottom is 0 to 100 from
      // the top. So the host's (50, 50) is on the source and (250, 50) on the target.
      panel->addSubview(source = make<Source>(Rect{0, 100, 100, 100}));
      panel->addSubview(target = make<Target>(Rect{200, 100, 100, 100}));
      window = Window::inside(host.id(), {400, 200});
      window->setContentView(panel);
      window->show();
    });
    host.hand(300, 150, "");
  }
  void TearDown() override {
    // The window is let go in this callback and not left to the fixture's destructor, which runs
    // on the test's thread. Some tests have evicted the tenant already, so a second call must do
    // no harm.
    Guest::evict(tenant, [this] { window = nullptr; });
  }

  HostWindow host{400, 200, 50, 40};
  std::shared_ptr<Tenant> tenant = std::make_shared<Tenant>();
  Ref<Window> window;
  Ref<Source> source;
  Ref<Target> target;
};

TEST_F(X11Guest, DISABLED_LeavesTheHostItsLocaleAndEnvironment) {
  EXPECT_STREQ(std::setlocale(LC_ALL, nullptr), "C");
  EXPECT_EQ(std::getenv("QT_NO_GLIB"), nullptr);
  EXPECT_FALSE(Guest::onWindowsThread());
}

TEST_F(X11Guest, DISABLED_TakesKeysAfterAClickAndCanPassThemOn) {
  host.hand(250, 50, "click 1 sleep 0.1 key a");
  // The click has given the inner window the keyboard, so the host sees nothing of the key until
  // it is passed on.
  EXPECT_EQ(host.takeKeyPresses(), 0);
  Guest::call([this] {
    EXPECT_EQ(target->keys, U"a");
    window->surface()->passKeyToHost();
    window->surface()->hostSize();  // the server has seen it
  });
  EXPECT_EQ(host.takeKeyPresses(), 1);
}

TEST_F(X11Guest, DISABLED_ADropReachesTheWindowAndNotItsHost) {
  host.drag(50, 50, 250, 50);
  Guest::call([this] {
    EXPECT_EQ(target->taken, "Qz05_Lfo");
    EXPECT_EQ(source->result, DragOp::Copy);
  });
}

TEST_F(X11Guest, DISABLED_SeesWhatBecomesOfTheHostsWindow) {
  host.resize(500, 300);
  Guest::call([this] { EXPECT_EQ(window->surface()->hostSize(), (Size{500, 300})); });
  host.hide();
  // A hidden host has no size to give, which is told apart from a size of nothing.
  Guest::call([this] { EXPECT_FALSE(window->surface()->hostSize()); });
}

TEST_F(X11Guest, DISABLED_ATenantEndsOnlyAfterItsLoopsAndThoseInsideThem) {
  std::vector<std::string> ended;
  std::promise<void> allRun;
  const auto runDialog = [&](const std::string& name, const std::function<void()>& inside) {
    const auto dialog = Window::panel({200, 80}, name);
    // Posted before the loop starts, so it runs inside that loop. This is how the dialogs and the
    // menu come to lie one within the other.
    Guest::post(inside);
    dialog->runModal();
    ended.push_back(name);
  };
  const auto runMenu = [&] {
    Guest::post([&] { allRun.set_value(); });
    popUpMenu({MenuEntry{"Item", 1, true, false, "", {}}}, {}, *target, [](auto) {});
    ended.push_back("menu");
  };
  // Posted and not called: the dialog blocks the windows' thread, and the test's thread must stay
  // free to evict the tenant.
  Guest::post([&] {
    const TenantScope scope(tenant);
    runDialog("own", [&] {
      const TenantScope neighbour(std::make_shared<Tenant>());
      runDialog("neighbour's", runMenu);
    });
    // Queued in the tenant's scope just before it leaves, so it must be dropped. The pump at the
    // end would bring it out if it had stayed.
    App::later([&] { ended.push_back("too late"); });
    tenant->leave();
  });
  allRun.get_future().wait();
  Guest::evict(tenant, [&] { ended.push_back("tenant"); });
  Guest::call(App::pump);
  // The tenant's own dialog is the outermost loop and can't return before those it contains. So
  // the menu and the neighbour's dialog end first, though the neighbour isn't evicted, and the
  // callback of evict comes last.
  EXPECT_THAT(ended, testing::ElementsAre("menu", "neighbour's", "own", "tenant"));
}

TEST_F(X11Guest, DISABLED_ATenantEndsWithTheQuestionsThatWait) {
  std::promise<void> asked;
  Guest::call([&] {
    const TenantScope scope(tenant);
    App::later([&] {
      // Fulfilled from inside the first dialog's loop, so the tenant is evicted while one question
      // is open and two still wait behind it.
      Guest::post([&] { asked.set_value(); });
      Window::panel({200, 80}, "First")->runModal();
    });
    for (int i = 0; i < 2; ++i) App::later([] { Window::panel({200, 80}, "Next")->runModal(); });
  });
  asked.get_future().wait();
  Guest::evict(tenant, [this] { tenant->leave(); });
  Guest::call([] {
    App::pump();
    // Had the waiting questions stayed, ending the first would have opened the next.
    EXPECT_FALSE(App::modal());
  });
}

TEST_F(X11Guest, DISABLED_TakesNoClicksWhileItsDialogRuns) {
  host.hand(250, 50, "click 1");
  Guest::post([this] {
    const TenantScope scope(tenant);
    const auto dialog = Window::panel({200, 80}, "Dialog");
    dialog->setPosition({700, 400});
    dialog->runModal();
  });
  // The pause lets the dialog come up. It stands away from the target, so the click does fall on
  // the target and must be ignored.
  host.hand(250, 50, "sleep 0.3 click 1");
  Guest::call([this] { EXPECT_EQ(target->clicks.size(), 1u); });
  // The callback is empty, so the window stays open: ending the dialog is enough for the next
  // click to count again.
  Guest::evict(tenant, [] {});
  host.hand(250, 50, "click 1");
  Guest::call([this] { EXPECT_EQ(target->clicks.size(), 2u); });
}

TEST_F(X11Guest, DISABLED_ATenantEndsInTheMiddleOfADrag) {
  host.hand(50, 50, "mousedown 1 mousemove_relative 20 0 sleep 0.1 mousemove_relative 20 0");
  Guest::call([this] { EXPECT_TRUE(tenant->busy()); });
  // This has to end the drag's own loop, in which the source is still waiting for beginDrag to
  // return. The button comes up later over the target's place, and nothing may be dropped by then.
  Guest::evict(tenant, [this] { window = nullptr; });
  host.hand(250, 50, "mouseup 1");
  EXPECT_EQ(target->taken, "");
}

}  // namespace
}  // namespace ui
