// What the musician does to a stack while a plug-in is still opening.
#include "model/modules/hosted/generic_au_module.h"
#include "oc_ctl/song/song_fixture.h"
#include "support/fake_units.h"

namespace {

// A studio whose one plug-in does not finish opening while trialsWait is set. Tests add, move,
// delete or save in that time, then call pluginsOpen and compare the order of modules with what
// the musician would expect.
class SlowPlugins : public Studio {
 protected:
  static constexpr const char *kSynth = "aumu_slow_Test", *kSequencer = "Qz05_MonoNote", *kEffect = "Qz05_AudioDelay",
                              *kHint = "Qz05_Placeholder", *kInput = "Qz05_GroupIn", *kOutput = "Qz05_GroupOut";
  // The factory has to be in place before startProgram, which uses it. The unique_ptr is handed
  // on, and units is just a borrowed pointer for switching the waiting on and off, valid as long
  // as the program keeps the object.
  SlowPlugins() {
    makeUnits = [this] {
      auto made = std::make_unique<FakeUnits>(
          std::vector{FakeUnits::unit(platform::kInstrumentUnit, "slow", "Test", "Test: Slow")});
      units = made.get();
      return made;
    };
    startProgram();
    units->trialsWait = true;
  }
  quarlo_model::Group& engineStack() { return *application->getEngine().getSession(0)->getGroup(1); }
  void add(const char* type, int offset = -1) {  // -1: with a double click in the library
    rack().insertModuleWithRef(type, offset, 0);
    settle();
  }
  void remove(const char* type) {
    stack().deleteModule(editor(type)->moduleEid());
    settle();
  }
  // Ends the waiting and runs for half a second, so that what was held back can arrive in the
  // stack.
  void pluginsOpen() {
    units->trialsWait = false;
    run(0.5);
  }
  // Also checks, module by module, that the panel stands at the same place as in the engine, and
  // that both counts agree. A call is therefore useful even if its result is dropped.
  std::vector<std::string> types() {  // in the engine; the panels stand as its modules do
    std::vector<std::string> found;
    for (unsigned i = 0; i < engineStack().getNumModules(); ++i) {
      const auto* module = engineStack().getModule(i);
      EXPECT_EQ(stack().stackCtlr().positionOf(module->getEntityId()), int(i)) << module->nameText();
      found.push_back(textOf(module->getModuleMeta()->refString));
    }
    EXPECT_EQ(stack().stackCtlr().numModules(), int(found.size()));
    return found;
  }
  using Types = std::vector<std::string>;

  FakeUnits* units = nullptr;
};

TEST_F(SlowPlugins, TakeThePlaceOfTheirHintWhateverIsAddedMeanwhile) {
  for (const char* type : {kSynth, kSequencer, kEffect}) add(type);
  EXPECT_TRUE(editor(kHint)) << "nothing has come";
  pluginsOpen();
  // The synth was asked for first but comes last; it still has to stand between the sequencer and
  // the effect.
  EXPECT_EQ(types(), (Types{kInput, kSequencer, kSynth, kEffect, kOutput}));
  hand.key(session().window(), "Space");
  float peak = 0;
  // Runs about one second in blocks and keeps the highest sample, which shows that the late synth
  // is really wired to the output.
  for (int i = 0; i < kSampleRate / kFrames; ++i) {
    device->run(kFrames);
    peak = std::max(peak, std::ranges::max(device->output(1)));
  }
  EXPECT_GT(peak, 0);
}

TEST_F(SlowPlugins, AreNotInWhatWasSavedMeanwhile) {
  add(kSynth);
  saveProjectAs(folder / "Song.kmp");
  EXPECT_FALSE(session().edited());
  pluginsOpen();
  // The synth arrived after the file was written, so the project again differs from it.
  EXPECT_TRUE(session().edited());
}

TEST_F(SlowPlugins, StandWhereTheyAreOfUseWithoutHints) {
  while (editor(kHint)) remove(kHint);
  // Two effects are added while the synth is pending; it has to come before both.
  for (const char* type : {kSynth, kEffect, kSequencer, kEffect}) add(type);
  pluginsOpen();
  EXPECT_EQ(types(), (Types{kInput, kSequencer, kSynth, kEffect, kEffect, kOutput}));
}

TEST_F(SlowPlugins, KeepTheNeighbourBeforeWhichTheyWereDropped) {
  while (editor(kHint)) remove(kHint);
  units->trialsWait = false;
  for (const char* type : {"Qz05_Lfo", "Qz05_Keyboard", kEffect}) add(type);
  units->trialsWait = true;
  // The synth is dropped at the place of the delay, and then another module goes while it is
  // pending. Such a removal can shift places, so a remembered number would not do: the synth has
  // to end up directly before the delay.
  add(kSynth, stack().stackCtlr().positionOf(editor(kEffect)->moduleEid()));
  remove("Qz05_Lfo");
  pluginsOpen();
  EXPECT_EQ(types(), (Types{kInput, "Qz05_Keyboard", kSynth, kEffect, kOutput}));
}

TEST_F(SlowPlugins, StandBeforeTheOutputWhenTheyAreMovedAsAnotherGoes) {
  units->trialsWait = false;
  for (const char* type : {"Qz05_Lfo", kSynth, kEffect}) add(type);
  while (editor(kHint)) remove(kHint);
  auto& column = stack().stackCtlr();
  stack().deleteModule(editor("Qz05_Lfo")->moduleEid());
  // There is no settling after the deletion, so the place just behind the delay is worked out
  // while the LFO is still going. The synth must not slip behind the output.
  column.moveModuleWithEid(editor(kSynth)->moduleEid(), column.positionOf(editor(kEffect)->moduleEid()) + 1);
  settle();
  EXPECT_EQ(types(), (Types{kInput, kEffect, kSynth, kOutput}));
}

// The musician can delete a module at any moment of another's coming.
TEST_F(SlowPlugins, PanelsStandAsTheModulesDo) {
  // Each round deletes the LFO one engine block and one dispatcher pass later than the round
  // before, from none to seven, and so meets the keyboard at different points of its arrival.
  for (int passes = 0; passes < 8; ++passes) {
    add("Qz05_Lfo");
    rack().insertModuleWithRef("Qz05_Keyboard", -1, 0);
    program->finishPass();
    for (int i = 0; i < passes; ++i) {
      device->run(kFrames);
      application->getDispatcher().pass(0);
    }
    remove("Qz05_Lfo");
    types();
  }
}

}  // namespace
