/*
 * Lets module tests render a stack without the real engine. TestStack holds the module list and
 * records what modules report to it. StackFixture puts two nested patchbays around it, the
 * engine's and the session's, and put() takes a module through the set-up it needs before it can
 * render. A test then calls render() for each pass, which calls the modules in list order.
 */
#pragma once
#include "model/media/pass_part.h"
#include "model/rack/module/module_stack.h"
#include "support/domain_fixture.h"

// A stack without a project, on an engine of 8 control frames a pass (64 samples at 48 kHz), driven by hand.
class TestStack : public quarlo_base::Class<TestStack, quarlo_model::ModuleStack> {
 public:
  static constexpr quarlo_base::ClassInfo kClass{quarlo_base::typeCode("tstk"), "TestStack", "TestStack"};
  void initSelf() override { modules = quarlo_base::ArrayList::newArray(mm()); }
  const quarlo_base::ArrayList* getModuleList() const override { return modules; }
  void handleMidiEvent(quarlo_event::MidiEvent*) override { ++midiEventsSeen; }

  // Keeps the clip for the test to look at and has no other clip to give in exchange.
  quarlo_model::MidiClip* swapMidiClip(quarlo_model::MidiClip* clip) override {
    recorded = clip;
    return nullptr;
  }

  quarlo_model::StandardModule* getMasterClock() const override { return masterClock; }
  void sequencerLapped(quarlo_model::StandardModule*, double beat, quarlo_model::RenderContext*) override {
    laps.push_back(beat);
  }

  quarlo_model::StandardModule* masterClock = nullptr;
  std::vector<double> laps;
  quarlo_base::Ref<quarlo_model::MidiClip> recorded;
  quarlo_base::Ref<quarlo_base::ArrayList> modules;
  int midiEventsSeen = 0;
};

class StackFixture : public DomainFixture {
 protected:
  StackFixture() {
    using namespace quarlo_model;
    // 64 samples over 8 control frames make 8 samples for a control frame.
    context->setRates(48000, 8, 64);
    wholePass();
    engine = Patchbay::newPatchbay(mm(), context, nullptr, kEnginePatchbay);
    // The session's patchbay is made with the engine's as its parent, so the engine's has to exist
    // first.
    session = Patchbay::newPatchbay(mm(), context, engine, kSessionPatchbay);
    stack->setPatchbay(session);
  }
  ~StackFixture() override {
    while (!stack->modules->isEmpty()) remove(0);
    stack = nullptr;
  }

  // A new module at the end of the stack, or at a place in it, ready to render and connected as its type wants it.
  template <class Type>
  Type* add(size_t index = ~0u, bool autoConnect = true) {
    Type* module = Type::newModule(mm());
    put(module, index, autoConnect);
    return module;
  }
  void put(quarlo_model::StandardModule* module, size_t index = ~0u, bool autoConnect = true) {
    stack->modules->insert(module, index);
    module->setGroup(stack);
    module->preProdSetup(context);
    // The number of presets is set before connecting, so that the routings copied below have the
    // presets to go to.
    module->setMinNumPresets(numPresets);
    module->setCurrPreset(0);
    session->addModule(module);
    module->setInRenderLoop(true);
    if (autoConnect) {
      module->autoConnect();
      module->copyAllRoutingsToAllPresets();
    }
    module->updateConnections();
    module->initProductionData();
  }
  void remove(size_t index) {
    // This reference keeps the module alive after the list has dropped it, for the last call
    // below.
    const quarlo_base::Ref<quarlo_model::StandardModule> module =
        stack->modules->get<quarlo_model::StandardModule>(index);
    module->willBeDeleted();
    session->removeModule(module);
    stack->modules->removeItemAt(index);
    module->removeFromDomain();
  }
  quarlo_model::StandardModule* module(size_t i) { return stack->modules->get<quarlo_model::StandardModule>(i); }

  // One pass; in two parts when there is a control frame to split it at.
  void render(unsigned splitAt = 0) {
    // The patchbays nest: the engine's opens the pass first and closes it last. beforeStack runs
    // once between them and the modules, even when the pass is split.
    engine->preRender(context);
    session->preRender(context);
    if (beforeStack) beforeStack();
    // With splitAt 3 the modules render twice, first the control frames before 3, then those from
    // 3 on. With 0 this block is skipped and the second covers the pass from its start. The braces
    // end the first part before the second begins.
    if (splitAt) {
      const auto first = quarlo_model::PassPart::before(*context, splitAt);
      renderModules();
    }
    {
      const auto rest = quarlo_model::PassPart::from(*context, splitAt);
      renderModules();
    }
    session->postRender(context);
    engine->postRender(context);
  }
  void renderModules() {
    for (const auto& item : *stack->modules) {
      auto* module = as<quarlo_model::StandardModule>(item.get());
      // A module finishes its three steps before the next one starts, so later modules can use
      // what earlier ones have put out in the same pass.
      module->preRender(context);
      module->render(context);
      module->postRender(context);
    }
  }
  void wholePass() {
    context->controlFrames = context->controlBufferLength;
    context->audioFrames = context->audioBufferLength;
  }

  unsigned numPresets = 1;
  std::function<void()> beforeStack;  // fills what devices would bring
  quarlo_base::Ref<quarlo_model::RenderContext> context = quarlo_model::RenderContext::newRenderContext(mm(), nullptr);
  quarlo_base::Ref<quarlo_model::Patchbay> engine, session;
  quarlo_base::Ref<TestStack> stack = TestStack::make(mm());
};
