// Hosted units as the musician meets them: in the browser, on their panel, in their window.
#include "model/media/files/kalei_file_utils.h"
#include "oc_ctl/browser/browser_rules.h"
#include "oc_ctl/browser/browser_tree.h"
#include "oc_ctl/browser/kc_browser_ctlr.h"
#include "oc_ctl/editors/hosted/kc_generic_au_ctlr.h"
#include "oc_ctl/routing/kc_routing_ctlr.h"
#include "oc_ctl/support/studio.h"
#include "platform/ui/outline_view.h"
#include "support/fake_units.h"
#include "support/lv2_folder.h"
#include "support/within.h"
#include "views/kv_button.h"
#include "views/kv_item_picker.h"
#include "views/kv_label.h"
#include "views/kv_menu_button.h"
#include "views/kv_number_box.h"
#include "views/kv_slider.h"

namespace {

// Runs the whole program with a plug-in folder of its own. Lv2Folder is the first base, so it is
// built before Studio and outlives it, which the catalogue made from setup() relies on.
class UnitPanels : protected Lv2Folder, public Studio {
 protected:
  using M = quarlo_module::GenericAuModule;
  // The cache is a file and would outlast the fixture, so units found in one test could turn up in
  // the next.
  ~UnitPanels() override { platform::removeFile(quarlo_model::KaleiFileUtils::getPathnameForAuInfoCache()); }

  // Ends the running program before the next one starts, so every panel, module or view fetched
  // earlier is gone and must be looked up again. An empty project name starts without a project.
  // The assertion leaves only this helper, not the test that called it.
  void restart(const std::string& project = {}) {
    endProgram();
    startProgram(project);
    ASSERT_TRUE(waitFor([&] { return program->sessionCtlr() && session().window().visible(); }));
  }
  // The bundles are linked before the restart, since the new program builds its catalogue while
  // starting. The factory stays in makeUnits, so later calls of restart() find the same units
  // until a test replaces it. An empty list serves tests that have put in their own plug-ins.
  void restartWith(std::initializer_list<const char*> bundles) {
    for (const char* name : bundles) link(name);
    makeUnits = [this] { return std::make_unique<platform::Lv2Catalogue>(setup()); };
    restart();
  }
  // Steps the program until the condition holds, and gives up with false after 60 seconds. The
  // settle after success lets work set off by the awaited change finish before the test looks
  // further.
  bool waitFor(const std::function<bool()>& done) {
    const auto step = [this] { settle(); };
    if (!stepUntil(done, step, 60)) return false;
    settle();
    return true;
  }
  // Turns a plug-in's URI into the reference the rack inserts by: kind, subtype and maker joined
  // by underscores. The effect "gain" by "Buss", for one, is "aufx_gain_Buss".
  static std::string refOf(platform::UnitKind kind, const char* uri) {
    const platform::UnitId id = platform::lv2UnitId(kind, uri);
    return quarlo_model::AudioUnitMeta::getRefStringForCompDesc({id.kind, id.subtype, id.maker});
  }
  // Inserting does not give a panel at once, so this waits for one before handing it out. The
  // reference must name a unit the catalogue has, and the result holds only until the module is
  // deleted or the program restarts.
  KCModuleCtlr& addUnit(const std::string& refString) {
    rack().insertModuleWithRef(refString, -1, 0);
    waitFor([&] { return editor(refString); });
    return *editor(refString);
  }
  // Looks the module up in the running engine by the panel's entity id. The panel must belong to a
  // hosted unit, as the cast is dereferenced directly.
  M& moduleOf(const KCModuleCtlr& panel) {
    return *dynamic_cast<M*>(application->getEngine().findEntity(panel.moduleEid()));
  }
  // Opens the unit's own window and finds it by its title, which is made of the group's and the
  // module's names.
  ui::Window& openWindowOf(KCModuleCtlr& panel) {
    hand.click(panel.out<KVButton>("_editBtn"));
    settle();
    return *Hand::window("Kaleidorum : " + panel.groupName() + " : " + panel.moduleName());
  }
  static std::string presetName(KCModuleCtlr& panel) { return panel.out<KVLabel>("_presetNameLbl").stringValue(); }
};

TEST_F(UnitPanels, AnEffectFromTheLibraryIsSetInItsWindowWhichFollowsAModulator) {
  constexpr const char* kAmplifier = "aufx_vssx_pj2f";
  restartWith({"eg-amp"});
  rack().browserCtlr().setBrowseMode(BrowseMode::Modules, nullptr);
  EXPECT_TRUE(rack().browserCtlr().shownTree().root().searchChildrenForPath(kAmplifier));
  auto& library = *allIn<ui::OutlineView>(*session().window().contentView()).at(0);
  // Both levels must be open, or the unit would have no row to click.
  library.setExpandedNames({"AudioUnit FX", "AudioUnit FX/Unknown"});
  // Rows are 20 high and y grows upwards, so the middle of the sixth row lies 5.5 * 20 = 110 below
  // the top edge.
  const ui::Point sixthRow{100, library.frame().h - 5.5 * 20};
  library.mouseDown({.at = library.toWindow(sixthRow), .clicks = 2, .keys = {}});
  ASSERT_TRUE(waitFor([&] { return editor(kAmplifier); }));
  KCModuleCtlr& panel = *editor(kAmplifier);
  M& amplifier = moduleOf(panel);
  EXPECT_TRUE(amplifier.getPortByParamId(M::kAudioOut)->isConnected());
  EXPECT_TRUE(panel.out<KVButton>("_loadFactoryPresetBtn").hidden());

  // Cleared first, so that the edited mark checked below can only come from typing in the unit's
  // window.
  session().setDocEdited(false);
  ui::Window& window = openWindowOf(panel);
  hand.click(*allIn<KVNumberBox>(*window.contentView()).at(0));
  for (const char* key : {"-", "6", "Return"}) hand.key(window, key);
  settle();
  EXPECT_TRUE(session().edited());
  // One frame goes straight through the unit, past the engine. At -6 dB the gain is 10^(-6/20) =
  // 0.501187, and 0.25 * 0.501187 = 0.125297.
  const float in[] = {0.25f}, *inputs[] = {in};
  float out[1], *outputs[] = {out};
  amplifier.unit()->process(inputs, outputs, 1, {});
  EXPECT_NEAR(out[0], 0.125297, 1e-6);

  ASSERT_EQ(panel.getParamMenu()->itemWithTag(M::kFirstUnitParam)->title(), "Gain");
  // The answer is prepared before the call that brings up the dialog.
  hand.inNextDialog([&](ui::Window& dialog) {
    findIn<KVMenuButton>(*dialog.contentView(), -100)->selectItemWithTitle("LFO");
    hand.pressInDialog("OK");
  });
  panel.runAddModulationDialogFor(M::kFirstUnitParam, 0);
  hand.key(session().window(), "Space");
  const KVSlider& slider = *allIn<KVSlider>(*window.contentView()).at(0);
  // A set drops repeated values, so more than three entries mean that the slider keeps moving; a
  // single jump to a new value would give only two.
  std::set<float> places;
  EXPECT_TRUE(waitFor([&] { return places.insert(slider.floatValue()), places.size() > 3; }));

  // The title is copied while the window still exists, because deleting the module should take the
  // window away and leave the reference useless.
  const std::string title = window.title();
  stack().deleteModule(panel.moduleEid());
  settle();
  EXPECT_FALSE(Hand::window(title));
}

TEST_F(UnitPanels, SlowPresetsAreChosenSavedLoadedAndRemembered) {
  constexpr unsigned kDecay = 10001;
  restartWith({"mda"});
  const std::string dx = refOf(platform::kInstrumentUnit, "http://drobilla.net/plugins/mda/DX10");
  // A pointer rather than a reference, because restarting replaces the panel. The lambdas below
  // capture the variable itself and so follow it to the new one.
  KCModuleCtlr* panel = &addUnit(dx);
  const auto decayBecomes = [&](float value) {
    return waitFor([&] { return std::abs(moduleOf(*panel).getFloatParamById(kDecay) - value) < 1e-6; });
  };
  // Leaves an answer for the preset dialog, then clicks the button that opens it.
  const auto pick = [&](int number) {
    hand.inNextDialog([&](ui::Window& dialog) {
      allIn<KVItemPicker>(*dialog.contentView()).at(0)->setSelectedItem(number);
      hand.pressInDialog("OK");
    });
    hand.click(panel->out<KVButton>("_loadFactoryPresetBtn"));
  };
  EXPECT_EQ(presetName(*panel), "Untitled");
  pick(14);
  EXPECT_TRUE(decayBecomes(0.24f));
  EXPECT_EQ(presetName(*panel), "Koto");
  panel->setDetailVisible(true);
  savePicture("hosted-unit");
  savePicture(openWindowOf(*panel), "hosted-unit-window");

  hand.pressInDialog("Export");
  hand.click(panel->out<KVButton>("_savePresetBtn"));
  // The exported file is named after the preset now shown, "Koto".
  const std::string file = panel->preferredExportPath() + "/Koto.aupreset";
  EXPECT_TRUE(file.ends_with("/Audio/Presets/David Robillard/MDA DX10/Koto.aupreset")) << file;
  ASSERT_TRUE(waitFor([&] { return platform::factsOf(file).exists; }));
  // Another preset moves the decay away from 0.24, so that finding 0.24 again proves that the file
  // was loaded.
  pick(0);
  EXPECT_TRUE(waitFor([&] { return moduleOf(*panel).getFloatParamById(kDecay) != 0.24f; }));
  hand.nameFileInDialog(file);
  hand.click(panel->out<KVButton>("_loadPresetBtn"));
  EXPECT_TRUE(decayBecomes(0.24f));

  // 0.5 differs from the preset's 0.24. After the restart the value must therefore come from the
  // project, while the preset's name is still remembered.
  panel->setParam(0.5f, kDecay);
  saveProjectAs(folder / "Song.kmp");
  restart(folder / "Song.kmp");
  panel = editor(dx);
  EXPECT_TRUE(decayBecomes(0.5f));
  EXPECT_EQ(presetName(*panel), "Koto");

  // Without the catalogue of linked bundles the project still opens and keeps a panel for the
  // unit, but there is no window to offer.
  makeUnits = nullptr;
  restart(folder / "Song.kmp");
  EXPECT_EQ(presetName(*editor(dx)), "Plugin Not Available");
  EXPECT_TRUE(editor(dx)->out<KVButton>("_editBtn").hidden());
  savePicture("hosted-unit-missing");
}

TEST_F(UnitPanels, AfterACrashASynthSoundsAsItDid) {
  addOwnPlugin("own");
  const std::string own = refOf(platform::kInstrumentUnit, uriOf("own").c_str());
  constexpr unsigned kLevel = M::kFirstUnitParam + 1;
  restartWith({});
  KCModuleCtlr* panel = &addUnit(own);
  // The first pass has no project file, the second has one. In both, the work kept by the engine
  // must win over whatever was saved.
  for (const std::string project : {"", "Song.kmp"}) {
    SCOPED_TRACE(project);
    const std::string path = project.empty() ? "" : folder / project;
    panel->setParam(0.25f, kLevel);
    settle();
    if (!path.empty()) saveProjectAs(path);
    // Set after saving, so the file holds 0.25 and only the kept work holds 0.75.
    panel->setParam(0.75f, kLevel);
    session().setDocEdited(true);
    settle();
    application->getEngine().keepWork();
    settle();
    // The question comes while the program starts, so its answer has to be ready before the
    // restart.
    hand.pressInDialog("Recover");
    restart(path);
    panel = editor(own);
    ASSERT_TRUE(panel);
    EXPECT_EQ(moduleOf(*panel).getFloatParamById(kLevel), 0.75f);
  }
}

TEST_F(UnitPanels, WhenOneHangsTheOthersKeepTheirSound) {
  for (const char* name : {"own", "other"}) addOwnPlugin(name);
  // The plug-in hangs only while a file named "now" lies in its bundle, so it can load and run
  // normally until the test writes that file.
  setFault("other", "hang in run");
  const std::string own = refOf(platform::kInstrumentUnit, uriOf("own").c_str()), hangsNow = bundle("other") + "/now";
  constexpr unsigned kLevel = M::kFirstUnitParam + 1;
  restartWith({});
  addUnit(own).setParam(0.75f, kLevel);
  addUnit(refOf(platform::kInstrumentUnit, uriOf("other").c_str()));
  session().setDocEdited(true);
  settle();

  platform::writeFile(hangsNow, "");
  // The device runs on a thread of its own, since this call does not return while the unit hangs
  // and the test has to go on meanwhile.
  std::thread audio([this] { device->run(kFrames); });
  quarlo_model::AppEngine& engine = application->getEngine();
  EXPECT_TRUE(within(30, [&] { return engine.secondsOfSilence() > quarlo_model::Engine::kStandstillSeconds; }));
  bool isKept = false;
  // The request is posted and then carried out by pass(0) on this thread. The callback writes to a
  // local variable, and the check right after shows that it has run by then, with the audio still
  // stuck.
  application->getDispatcher().postCall([&] {
    application->getDispatcher().keepWorkOf(engine, engine.getSession(0), [&](bool kept) { isKept = kept; });
  });
  application->getDispatcher().pass(0);
  EXPECT_TRUE(isKept);
  // Removing the file lets the unit go on. This must come before the join, which would otherwise
  // wait for a thread that can't finish.
  platform::removeFile(hangsNow);
  audio.join();

  hand.pressInDialog("Recover");
  restart();
  ASSERT_TRUE(editor(own));
  EXPECT_EQ(moduleOf(*editor(own)).getFloatParamById(kLevel), 0.75f);
}

TEST_F(UnitPanels, SlowTheLibraryOpensOneFolderOfAMakerAndTheBrowserLoadsPresets) {
  constexpr unsigned kDecay = 10001;
  restartWith({"mda", "eg-sampler"});
  auto& library = *allIn<ui::OutlineView>(*session().window().contentView()).at(0);
  // Rows count from 0 at the top. Row 4, for instance, is clicked 4.5 * 20 = 90 below the top
  // edge.
  const auto clickRow = [&](int row, double x, int clicks) {
    const ui::Point at{x, library.frame().h - (row + 0.5) * 20};
    library.mouseDown({.at = library.toWindow(at), .clicks = clicks, .keys = {}});
  };
  library.setExpandedNames({"AudioUnit Synth", "AudioUnit FX"});
  // Measured with both kinds open but the maker's folders closed. Were the effects to open along
  // with the synths, 32 rows of 20 would ask for 640 more.
  const double shortList = library.frame().h;
  constexpr int kFirstMakerRow = 4;
  clickRow(kFirstMakerRow, 22, 1);
  ASSERT_EQ(library.expandedNames().size(), 3u);
  EXPECT_EQ(library.frame().h, shortList) << "the same maker's 32 effects have stayed in their folder";
  clickRow(kFirstMakerRow + 1, 100, 2);
  const std::string dx = refOf(platform::kInstrumentUnit, "http://drobilla.net/plugins/mda/DX10");
  ASSERT_TRUE(waitFor([&] { return editor(dx); }));
  KCModuleCtlr& panel = *editor(dx);

  const std::string file = panel.preferredExportPath() + "/Long.aupreset";
  panel.setParam(0.9f, kDecay);
  panel.startExportPresetToPath(file);
  ASSERT_TRUE(waitFor([&] { return platform::factsOf(file).exists; }));
  // Moved from the exported 0.9 to 0.1, so that only loading the preset can bring 0.9 back.
  panel.setParam(0.1f, kDecay);
  hand.click(panel.out<KVView>("_presetWell"));
  settle();
  ui::OutlineView& presets = rack().browserCtlr().shownTree().outline();
  // Rows here are 18 high: 9 below the top is the middle of the first, 27 that of the second,
  // which is there once the first has been opened.
  hand.doubleClick(presets, {100, presets.frame().h - 9});  // "User Presets"
  savePicture("hosted-unit-trees");
  hand.doubleClick(presets, {100, presets.frame().h - 27});
  EXPECT_TRUE(waitFor([&] { return presetName(panel) == "Long"; }));
  EXPECT_FLOAT_EQ(moduleOf(panel).getFloatParamById(kDecay), 0.9f);
  platform::removeFile(file);
}

TEST_F(UnitPanels, SwitchesAndMenusSetTheirParameters) {
  restartWith({"fat1"});
  KCModuleCtlr& panel = addUnit(refOf(platform::kMusicEffectUnit, "http://gareus.org/oss/lv2/fat1"));
  const platform::Unit& unit = *moduleOf(panel).unit();
  // Reads from the unit itself, not from the panel, so a control that changes only its own look
  // would fail. The unit must have a parameter of that kind, as the search result is used
  // unchecked.
  const auto valueOfFirst = [&](platform::UnitParam::Kind kind) {
    return unit.param(std::ranges::find(unit.facts().params, kind, &platform::UnitParam::kind)->id);
  };
  ui::Window& window = openWindowOf(panel);
  savePicture(window, "hosted-unit-kinds");
  hand.choose(*allIn<KVMenuButton>(*window.contentView()).at(0), "Manual");
  EXPECT_EQ(valueOfFirst(platform::UnitParam::kChoice), 2);
  const float before = valueOfFirst(platform::UnitParam::kToggle);
  hand.click(*allIn<KVButton>(*window.contentView()).at(0));
  // Compared with the value before, so the test holds whether the switch starts at 0 or 1.
  EXPECT_EQ(valueOfFirst(platform::UnitParam::kToggle), 1 - before);
}

TEST_F(UnitPanels, TheUserIsAskedOnlyWhereThereIsAChoiceOfBuses) {
  makeUnits = [] {
    using Channels = std::vector<platform::UnitBuses::Channels>;
    return std::make_unique<FakeUnits>(std::vector{
        FakeUnits::unit(platform::kInstrumentUnit, "drum", "Buss", "Buss: Drums",
                        {0, 4, false, true, Channels{{0, 2}}}),
        FakeUnits::unit(platform::kEffectUnit, "duck", "Buss", "Buss: Duck", {2, 1, false, false, Channels{{2, 2}}}),
        FakeUnits::unit(platform::kEffectUnit, "gain", "Buss", "Buss: Gain")});
  };
  restart();
  // A new module lands one place before the end of its group, so in a group of five it has index
  // 3. The group needs at least two modules, or the unsigned subtraction would wrap round.
  const auto lastPorts = [&](quarlo_primitive::PortMode mode) {
    const auto* group = application->getEngine().getSession(0)->getGroup(1);
    return group->getModule(group->getNumModules() - 2)->getNumPorts(quarlo_primitive::kAudioPort, mode);
  };
  const auto add = [&](const char* refString) {
    rack().insertModuleWithRef(refString, -1, 0);
    run(0.5);
  };
  add("aufx_gain_Buss");
  ASSERT_TRUE(editor("aufx_gain_Buss"));  // with the description that all share
  // No dialog answer is prepared here: both inputs of this unit are simply taken.
  add("aufx_duck_Buss");
  EXPECT_EQ(lastPorts(quarlo_primitive::kInputPort), 2u);

  hand.inNextDialog([&](ui::Window& dialog) {
    savePicture(dialog, "hosted-unit-buses");
    EXPECT_TRUE(allIn<KVMenuButton>(*dialog.contentView()).at(0)->selectItemWithTitle("No Input, 1 Stereo Output"));
    hand.pressInDialog("OK");
  });
  add("aumu_drum_Buss");
  settle();
  ASSERT_EQ(lastPorts(quarlo_primitive::kOutputPort), 1u);
  // This time the dialog's own suggestion is accepted, which gives all four outputs.
  hand.pressInDialog("OK");
  add("aumu_drum_Buss");
  settle();
  EXPECT_EQ(lastPorts(quarlo_primitive::kOutputPort), 4u);

  const auto numModules = [&] { return application->getEngine().getSession(0)->getGroup(1)->getNumModules(); };
  const unsigned before = numModules();
  // The two inserts below both ask about buses before the program has run in between, so this
  // handler has to give OK twice.
  hand.inNextDialog([&](ui::Window& dialog) {
    hand.pressInDialog("OK");
    hand.pressButton(dialog, "OK");
  });
  for (int i = 0; i < 2; ++i) rack().insertModuleWithRef("aumu_drum_Buss", -1, 0);
  run(0.5);
  settle();
  EXPECT_EQ(numModules(), before + 2) << "two ask at once";
  // Finds the newest module's panel in either column, the stack's or the routing's, by its module
  // id.
  const auto lastPanelIn = [&](KCStackCtlr& column) {
    const auto* group = application->getEngine().getSession(0)->getGroup(1);
    return column.getModuleCtlrForModId(int(group->getModule(group->getNumModules() - 2)->getModuleId()));
  };
  // Ports are numbered on from kAudioOut, so an offset of 2 is the output shown as "Audio Out 3
  // (s)" below.
  constexpr unsigned kThirdOutput = M::kAudioOut + 2;
  playToOutput(*lastPanelIn(stack().stackCtlr()), kThirdOutput);

  saveProjectAs(folder / "Song.kmp");
  restart(folder / "Song.kmp");
  EXPECT_EQ(lastPorts(quarlo_primitive::kOutputPort), 4u);
  const auto& drums = as<KCModRoutingCtlr>(*lastPanelIn(stack().routingCtlr()));
  const auto& cables =
      drums.connectionsOfPort(*std::ranges::find(drums.ports(), "Audio Out 3 (s)", &KCModRoutingCtlr::Port::name));
  // Exactly one cable to the group's output shows that the reloaded unit got its third output
  // back, and its connection with it.
  EXPECT_EQ(std::ranges::count(cables, stack().groupOutEid().id, &quarlo_primitive::PortRef::moduleId), 1);
}

}  // namespace
