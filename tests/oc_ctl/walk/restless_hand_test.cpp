// A child at the desk: whatever is clicked, typed and chosen in whatever order, the program goes on.
#include <random>

#include "oc_ctl/app/main_menu.h"
#include "oc_ctl/support/agreement.h"
#include "oc_ctl/support/studio.h"
#include "support/test_seed.h"

namespace {

// Plays with the program at random and checks after each step that the windows show what the
// engine holds. A step makes a project if none is open, or else picks a menu command, a module, a
// preset, a key or a touch with the mouse. The choices come from one generator seeded by the
// test's seed and parameter, dialog answers included, so a change in the number of draws changes
// the whole course. expectAgreement then compares both sides and reports only differences that
// last.
class RestlessHand : public Studio, public testing::WithParamInterface<unsigned> {
 protected:
  // An empty range counts as one, which gives 0 rather than a division by zero.
  size_t upTo(size_t count) { return random() % std::max<size_t>(count, 1); }
  template <class T, size_t N>
  T& oneOf(T (&all)[N]) {
    return all[upTo(N)];
  }
  ui::Ref<ui::View> someViewIn(ui::Window& window) {
    // Draws up to fifty times until a view can be seen. If none was hit the result is null, and
    // touch does nothing.
    const auto views = allIn<ui::View>(*window.contentView());
    for (int i = 0; i < 50; ++i)
      if (ui::View* view = views[upTo(views.size())]; !view->hiddenOrInHidden() && !view->visibleRect().empty())
        return view->ref<ui::View>();
    return nullptr;
  }
  void touch(ui::Window& window) {
    const ui::Ref<ui::View> view = someViewIn(window);  // it may be gone before the hand is
    if (!view) return;
    const ui::Rect seen = view->visibleRect();
    // Whole steps from the corner of the visible part: with a width of 80 the offset is 0 to 79,
    // so the press lands inside.
    const ui::Point at{seen.x + double(upTo(size_t(seen.w))), seen.y + double(upTo(size_t(seen.h)))};
    const bool drags = upTo(4) == 0;
    hand.press(*view, at, upTo(8) == 0 ? uint32_t(ui::Control) : 0);
    // The press may have taken the view out of its window, so it is asked again before dragging.
    // Each offset lies between -100 and 99.
    if (drags && view->window()) hand.moveTo(*view, at + ui::Point{double(upTo(200)) - 100, double(upTo(200)) - 100});
    hand.release();
  }
  // What moves by itself is always a moment ahead in the engine: only what stays different counts.
  void expectAgreement(int step) {
    const auto now = [this] {
      auto* project = application->getEngine().getSession(0);
      // Without a project on both sides there is nothing to compare, which counts as agreement.
      return program->sessionCtlr() && project ? disagreements(rack(), *project) : std::map<std::string, std::string>();
    };
    auto lasting = now();
    for (int look = 0; look < 3 && !lasting.empty(); ++look) {
      settle();
      const auto later = now();
      // A place is dropped when it agrees by now, and also when it differs in another way than
      // before: then it is moving, not stuck. What is left after three looks is a failure.
      std::erase_if(lasting,
                    [&](const auto& one) { return !later.contains(one.first) || later.at(one.first) != one.second; });
    }
    for (const auto& [place, what] : lasting) ADD_FAILURE() << "step " << step << ": " << place << " " << what;
  }
  // With seed 1 the two parameters give 1 and 2, with seed 2 they give 2 and 3.
  std::mt19937 random{testSeed() - 1 + GetParam()};
};

TEST_P(RestlessHand, SlowBreaksNothingAndWindowsShowWhatTheEngineHas) {
  static constexpr int kCommands[] = {kNewProject,      kUndo,          kRedo,       kPreferences,    kNewStack,
                                      kNewAuxStack,     kEditStack,     kStartStop,  kDuplicateStack, kDeleteStack,
                                      kExportStackFile, kAddModulation, kLocate,     kSyncSetup,      kAutomation,
                                      kNextPreset,      kPrevPreset,    kEditPreset, kUndoHistory,    kSwitchStackTab};
  const auto types = offeredModuleTypes();
  static constexpr const char* kKeys[] = {"7",   "Return",    "Escape", "Space", "Q",
                                          "Tab", "Backspace", "Ctrl+Z", "Delete"};
  startProgram();
  addModule("Qz05_MonoNote");
  for (int i = 0; i < 2; ++i) stack().dupPreset();
  hand.key(session().window(), "Space");  // from here on presets wait for their bar
  const auto answers = hand.answerByChance([this](size_t count) { return upTo(count); });
  // Ends at the first failure, since later steps would only repeat what already went wrong.
  for (int step = 0; step < 400 && !HasFailure(); ++step) {
    const auto open = Hand::windows();
    ui::Window* window = open.empty() ? nullptr : open[upTo(open.size())];
    // 0 is a command, 1 a module, 2 and 3 a key, and 19 a preset. 4 to 9 touch any open window,
    // and 10 to 18 the project's own. A 1 with no group or a full stack falls through to a key.
    const size_t what = upTo(20);
    if (!program->sessionCtlr())
      program->newProject();
    else if (what == 0)
      program->menuChosen(oneOf(kCommands));
    else if (what == 1 && rack().currGroupCtlr() && stack().stackCtlr().numModules() < 8)
      rack().insertModuleWithRef(types[upTo(types.size())], -1, 0);
    else if (what == 19 && rack().currGroupCtlr())
      stack().setPreset(int(upTo(size_t(stack().numPresets()))));
    else if (what < 4 && window)
      hand.key(*window, oneOf(kKeys));
    else
      touch(window && what < 10 ? *window : session().window());
    program->finishPass();
    settle();
    expectAgreement(step);
  }
}

INSTANTIATE_TEST_SUITE_P(Seeds, RestlessHand, testing::Values(1, 2));

}  // namespace
