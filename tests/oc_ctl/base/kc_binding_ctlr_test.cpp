// The kinds of controls, on a panel whose module is played by the test.
#include "oc_ctl/editors/facets.h"
#include "support/editor_fixture.h"
#include "views/kv_button.h"
#include "views/kv_knob.h"
#include "views/kv_label.h"
#include "views/kv_led.h"

using namespace quarlo_model;

namespace {

// Of a type that nobody knows: its descriptions come with the module.
class TestPanel : public KCBindingCtlr {
 public:
  TestPanel(entityId module, KCController* parent) : KCBindingCtlr("Panel", module, parent, "Nobody_Knows") {}
  // The outlets are taken after the base is set up. Their names are what the controls refer to,
  // with "#" standing for a number from 1: "led#" taken twice finds led1 and led2.
  void init() override {
    KCBindingCtlr::init();
    takeOutletsOf(ui::InterfaceFile::parse(R"(
KVBox body 400x300
  row 0,0
    KVXyPad pad 100x100
    KVEnvelope shape 100x100
    KVAudioWaveform wave 100x50
    KVLed led1 10x10
    KVLed led2 10x10
    KVKnob knob 30x30
    KVLabel name1 50x16
    KVLabel name2 50x16
    KVButton go1 50x16
    KVButton go2 50x16
    KVButton flag 50x16
)",
                                           "test"));
  }
  ui::Ref<ui::View> bodyView() const override { return find("body"); }
  // Keeps the edits instead of passing them on, so that a test can look at both the command and
  // its revert.
  void registerUndoableCommand(const UndoableEdit& edit, const std::string&) override { edits.push_back(edit); }
  std::vector<UndoableEdit> edits;
};

class BoundControls : public EditorFixture {
 protected:
  // The 40 parameters cover the ids that the tests bind, the highest being 24.
  enum : unsigned { kNames = 1021, kFlag = 1022, kGo = 1700, kNumParams = 40 };

  ~BoundControls() override { panel = nullptr; }
  // Plays the opening of a panel: the controls are bound, the views are filled and the requests
  // reach the module, which then answers with its parameter descriptions.
  void make(std::initializer_list<Control> controls) {
    panel = ui::make<TestPanel>(module->getEntityId(), main.get());
    for (const Control& control : controls) panel->setup(control);
    panel->updateViewsFromBindings();
    settle();
    // Ids 1 to 20 come first, then 21 to 40. The panel must add the second block to the first, so
    // that it knows 40 in the end.
    for (const unsigned first : {1u, 21u})  // in two blocks
      tell(kPropParamMetaList, 0, [&](MemoryManager* mm) {
        ArrayList* list = ArrayList::newArray(mm);
        for (unsigned id = first; id < first + kNumParams / 2; ++id) list->add(ParamMeta::newParamMeta(mm, "P", id));
        return list;
      });
  }
  // Sends a property change as the module would. The value is built inside the engine with its own
  // memory manager, which is why a function is passed and not a finished object, and settle() then
  // lets the panel take it in.
  void tell(unsigned property, int index, const std::function<Object*(MemoryManager*)>& value) {
    inEngine([&] {
      auto* mm = engine.getMemoryManager();
      engine.sendMessage(PropertyChangedMessage::newMsg(mm, module->getEntityId(), uiDomain.getEntityId(), property,
                                                        Integer::newInteger(mm, index), value(mm)));
      engine.finishPass();
    });
    settle();
  }
  ui::Ref<TestPanel> panel;
};

TEST_F(BoundControls, AViewOfSeveralParametersShowsAndSetsEach) {
  make({xyPad<1, 2, 3, 4>("pad", 1), envelope<5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16>("shape"),
        waveform<21, 22, 23>("wave"), led("led#", param(24, 2)).times(2)});
  EXPECT_EQ(module->all<PropertyCommand>(kGetProperty).back()->propertyId, kPropParamMetaList);
  EXPECT_EQ(panel->paramMetas().size(), kNumParams);
  // Each entry is parameter, element and value. The pad shows element 1, so the 0.9 for element 0
  // of parameter 3 leaves its target at 0.5, yet the panel remembers it. The lamps start at
  // element 2, so element 3 lights led2.
  report({{2, 1, 0.25f}, {3, 1, 0.5f}, {3, 0, 0.9f}, {5, 0, 2.f}, {10, 0, 0.75f}, {22, 0, 30.f}, {24, 3, 1.f}});
  EXPECT_EQ(panel->out<KVXyPad>("pad").currPoint().y, 0.25);
  EXPECT_EQ(panel->out<KVXyPad>("pad").targPoint().x, 0.5);
  EXPECT_EQ(panel->out<KVEnvelope>("shape").value(KVEnvelope::Attack), 2);
  EXPECT_EQ(panel->out<KVEnvelope>("shape").value(KVEnvelope::Sustain), 0.75);
  EXPECT_EQ(panel->out<KVAudioWaveform>("wave").markerValue(KVAudioWaveform::LoopStart), 30);
  EXPECT_FALSE(panel->out<KVLed>("led1").intValue());
  EXPECT_TRUE(panel->out<KVLed>("led2").intValue());
  EXPECT_EQ(panel->knownValue(3).asFloat(), 0.9f);

  // The fourth tag of the pad belongs to parameter 4, and the change must go to element 1 like the
  // rest of the pad.
  panel->viewChangedFloatValue(panel->out<KVXyPad>("pad").getTagAtIndex(3), 0.125f);
  ASSERT_EQ(sets().size(), 1u);
  EXPECT_EQ(sets()[0]->paramId, 4u);
  EXPECT_EQ(sets()[0]->index, 1u);
}

TEST_F(BoundControls, AControlTurnsToAnotherElement) {
  make({knob("knob", param(1, 0), 0, 1)});
  // Moves all bindings to element 3, whose value the panel does not have yet, so it must ask the
  // module for it.
  panel->updateIndexesForAllBindings([](unsigned, int) { return 3; });
  settle();
  EXPECT_EQ(module->all<ParamChangeCommand>(kGetParam).back()->index, 3u);
  // The second report is for the element the knob has left, and must not move it.
  report({{1, 3, 0.25f}, {1, 0, 1.f}});
  EXPECT_EQ(panel->out<KVKnob>("knob").floatValue(), 0.25f);

  // The knob keeps its tag and changes its parameter. From here on reports for parameter 1 pass it
  // by, and a turn sets parameter 2.
  panel->setBindingParam(panel->tagOf("knob"), 2, 1);
  report({{2, 1, 0.75f}, {1, 3, 0.f}});
  EXPECT_EQ(panel->out<KVKnob>("knob").floatValue(), 0.75f);
  panel->viewChangedFloatValue(panel->tagOf("knob"), 0.5f);
  EXPECT_EQ(sets().back()->paramId, 2u);
  EXPECT_NE(sets().back()->getUndoRefNum(), 0) << "the module keeps what was there";
  // The same number in the command and in the edit lets undo find the value that the module kept.
  EXPECT_EQ(panel->edits.back().command->getUndoRefNum(), sets().back()->getUndoRefNum());
}

TEST_F(BoundControls, PropertiesAndEventsNameTheirElement) {
  make({value("name#", property(kNames), "Pad #").editable().times(2), push("go#", event(kGo, 4)).times(2),
        toggle("flag", property(kFlag, 1))});
  panel->subscribeToPropertyChange(kNames);
  settle();
  tell(kNames, 1, [](MemoryManager* mm) { return String::newFromCString(mm, "Cutoff"); });
  // Nothing was told for element 0, so its label falls back to the text "Pad #" with its own
  // number.
  EXPECT_EQ(panel->out<KVLabel>("name1").stringValue(), "Pad 1");
  EXPECT_EQ(panel->out<KVLabel>("name2").stringValue(), "Cutoff");

  panel->out<KVLabel>("name2").setLabel("Drive", true);
  panel->viewChangedIntValue(panel->tagOf("go2"), 1);
  settle();
  const PropertyCommand* renamed = module->all<PropertyCommand>(kSetProperty).back();
  EXPECT_EQ(textOf(renamed->getValue()), "Drive");
  EXPECT_EQ(intOf(renamed->getArg()), 1);
  // The events count up from the argument given: go1 sends 4 and go2 sends 5.
  EXPECT_EQ(intOf(module->all<StandardCommand>(kGo).at(0)->getArg()), 5);

  // The button is switched first and then announced, so the revert must hold the value from
  // before, not the one now shown.
  panel->out<KVButton>("flag").setIntValue(1);
  panel->viewChangedIntValue(panel->tagOf("flag"), 1);
  // The renaming and the push above have left no edit.
  ASSERT_EQ(panel->edits.size(), 1u);
  const auto& revert = as<PropertyCommand>(*panel->edits[0].revert);
  // The fallback of -1 tells a revert without a value from one that holds 0.
  EXPECT_EQ(intOf(revert.getValue(), -1), 0);
  EXPECT_EQ(revert.getIndex(), 1);
}

}  // namespace
